// One loop for each short length, around the straight-line transform of src/fft.
#include "dft/short_lines.hpp"

#include "dft/kernels.hpp"
#include "dft/plans.hpp"

namespace vtr::dft {
namespace {

// Runs V::lanes lines at once through the transform of length N, line first + l in lane l. Strides
// and steps count reals, since x and y point to R. N has to equal in.length, which is not looked
// at here.
template <RealElement R, int N>
void transform_lines_of(const Line<R>& in, const Line<R>& out, Axis lines, Direction direction, R scale) {
    using C = Complex<R>;
    using V = Vec<C>;
    const auto turn = fft::quarter_turn<R>(direction);
    const Index input_stride = in.stride;
    const Index output_stride = out.stride;
    const R* source = in.re;
    R* target = out.re;

    for (Index first = 0; first < lines.count; first += V::lanes) {
        // The last line of an odd count fills both halves of the register.
        const bool is_alone = first + 1 == lines.count;
        const Index next_source = is_alone ? 0 : lines.input_step;
        const Index next_target = is_alone ? 0 : lines.output_step;
        const R* x = source + first * lines.input_step;
        R* y = target + first * lines.output_step;
        const Index x_stride = opaque(input_stride);
        const Index y_stride = opaque(output_stride);

        const auto get = [=](int j) VTR_INLINE_LAMBDA {
            return in_register(V::gather(
                [=](int lane) { return reinterpret_cast<const C*>(x + j * x_stride + lane * next_source); }));
        };
        const auto put = [=](int k, V value) VTR_INLINE_LAMBDA {
            (value * scale).scatter([=](int lane) {
                return reinterpret_cast<C*>(y + k * y_stride + lane * next_target);
            });
        };
        fft::Generator<V, R>::template transform<N>(get, turn, put);
    }
}

}  // namespace

template <RealElement R>
std::optional<Direction> direction_of_own_line(LineCompute compute, Index n) {
    using Plan = GeneralPlan<R, fft::Data::complex>;
    if (compute == Plan::forward) return Direction::forward;
    if (compute == Plan::backward) return Direction::backward;

    // The power-of-two tables are indexed by the exponent: n = 8 ends in three zero bits, so order
    // is 3.
    const int order = std::countr_zero(uint64_t(n));
    for (const Direction direction : {Direction::forward, Direction::backward}) {
        // The numeric values of Direction serve as row numbers, so the enum and the tables must
        // keep the same order.
        const int row = int(direction);
        if constexpr (std::same_as<R, double>) {
            if (compute == dft_z_direct_table[row][n] || compute == dft_z_pow2_table[row][order]) {
                return direction;
            }
        } else {
            if (compute == dft_c_pow2_table[row][order]) return direction;
        }
    }
    return std::nullopt;
}

template <RealElement R>
void transform_short_lines(const Line<R>& in, const Line<R>& out, Axis lines, Direction direction, R scale) {
    // Entry i handles length i + 1, so length 8 is found at place 7. The index is not checked:
    // in.length has to lie between 1 and longest_short_line.
    static constexpr auto by_length =
        values_of<longest_short_line>([](auto i) { return &transform_lines_of<R, i + 1>; });
    by_length[in.length - 1](in, out, lines, direction, scale);
}

#define INSTANTIATE(p, R)                                                           \
    template std::optional<Direction> direction_of_own_line<R>(LineCompute, Index); \
    template void transform_short_lines<R>(const Line<R>&, const Line<R>&, Axis, Direction, R);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::dft
