#include "dft/kernels.hpp"

#include "blas/level1/elementwise.hpp"
#include "common/work_buffer.hpp"

namespace vtr::dft {
namespace {

using namespace fft;
using Z = Complex<double>;

// The constants of the power-of-two kernels, which an impulse shows to the bit: the roots at the angles
// 2 pi k / 128 as double arithmetic gives them, and one cosine a place higher.
struct StoredRoots {
    static constexpr Root at(long double angle) {
        const int k = angle * 64 / std::numbers::pi + 0.5;
        const Root root = root_by_series(2 * std::numbers::pi * k / 128);
        return {k == 15 ? 0.7409511253549592 : root.cosine, root.sine};
    }
};

// A scale of zero multiplies like any other.
[[gnu::noipa]] void scale_line(double scale, Z* y, Index n) {
    if (scale != 1) blas::scale(n, scale, Strided<Z>{y, 1});
}

dft_status general(Direction direction, const void* in, void* out, const dft_node* node, void* work) {
    const auto transform =
        direction == Direction::forward ? fft_dft_forward_complex_d : fft_dft_backward_complex_d;
    const Status status =
        transform(static_cast<const Z*>(in), static_cast<Z*>(out), node->complex_spec.d, work);
    if (status != FFT_STATUS_OK) return status == FFT_STATUS_NO_MEMORY ? out_of_memory : internal_error;
    scale_line(scale_of<double>(node, direction), static_cast<Z*>(out), node->first_length);
    return success;
}

template <Direction Way, int N>
dft_status direct(const void* in, void* out, const dft_node* node, void* work) {
    if (!is_aligned(in) || !is_aligned(out)) return general(Way, in, out, node, work);
    find_complex_codelet<double>(N)(static_cast<const Z*>(in), static_cast<Z*>(out),
                                    scale_of<double>(node, Way), Way);
    return success;
}

template <RealElement R, Direction Way, int N>
dft_status complex_power_of_two(const void* in, void* out, const dft_node* node, void* work) {
    using C = Complex<R>;
    const R scale = scale_of<R>(node, Way);
    const C* x = static_cast<const C*>(in);
    C* y = static_cast<C*>(out);
    if constexpr (N == 2 || sizeof(R) == 4) {
        C scaled[N];  // the shortest ones scale their input
        for (int j = 0; j < N; ++j) scaled[j] = load(x + j) * scale;
        complex_codelet<R, N, StoredRoots>(scaled, y, 1, Way);
    } else if constexpr (N <= 128) {
        complex_codelet<R, N, StoredRoots>(x, y, scale, Way);
    } else {
        const WorkBuffer<std::byte> own(work ? 0 : node->work_size);
        if (!work && !own) return out_of_memory;
        static_cast<const MixedRadix<R>*>(node->twiddles)->run(x, y, Way, work ? work : own.data());
        scale_line(scale, y, N);
    }
    return success;
}

template <RealElement R, Direction Way, int N>
dft_status real_power_of_two(const void* in, void* out, const dft_node* node, void*) {
    const R scale = scale_of<R>(node, Way);
    const bool permuted =
        node->packed_format == permuted_format || (Way == Direction::backward && node->compact_input == 1);
    const Layout layout = permuted                             ? Layout::permuted
                          : node->packed_format == pack_format ? Layout::packed
                                                               : Layout::ccs;
    const auto codelet = Way == Direction::forward ? real_forward_codelet<R, N, StoredRoots>
                                                   : real_backward_codelet<R, N, StoredRoots>;
    R* y = static_cast<R*>(out);
    codelet(static_cast<const R*>(in), y, scale, layout);
    // In place the whole array is scaled, also the two reals that the signal leaves of the spectrum.
    if (Way == Direction::backward && layout == Layout::ccs && node->placement == in_place && scale != 1) {
        for (const int j : {N, N + 1}) store(y + j, load(y + j) * scale);
    }
    return success;
}

// kernel(Constant<direction>, Constant<i>) for i from First to Last, and null below.
template <int First, int Last>
constexpr auto kernel_table(auto kernel) {
    return values_of<2>([=]<int Way>(Constant<Way>) {
        return values_of<Last + 1>([=]<int I>(Constant<I> i) -> LineCompute {
            if constexpr (I >= First) return kernel(Constant<Direction(Way)>{}, i);
            return nullptr;
        });
    });
}

}  // namespace

dft_status dft_z_general_forward(const void* in, void* out, const dft_node* node, void* work) {
    return general(Direction::forward, in, out, node, work);
}
dft_status dft_z_general_backward(const void* in, void* out, const dft_node* node, void* work) {
    return general(Direction::backward, in, out, node, work);
}

constinit const decltype(dft_z_direct_table) dft_z_direct_table =
    kernel_table<2, 64>([](auto way, auto n) { return &direct<way, n>; });
constinit const PowerOfTwoTable<10> dft_z_pow2_table =
    kernel_table<1, 10>([](auto way, auto order) { return &complex_power_of_two<double, way, 1 << order>; });
constinit const PowerOfTwoTable<2> dft_c_pow2_table =
    kernel_table<1, 2>([](auto way, auto order) { return &complex_power_of_two<float, way, 1 << order>; });
constinit const PowerOfTwoTable<6> dft_d_pow2_table =
    kernel_table<1, 6>([](auto way, auto order) { return &real_power_of_two<double, way, 1 << order>; });
constinit const PowerOfTwoTable<6> dft_s_pow2_table =
    kernel_table<1, 6>([](auto way, auto order) { return &real_power_of_two<float, way, 1 << order>; });

dft_status make_pow2_twiddles(dft_node* node, Index n) {
    void* memory = vtr_serv_vtr_malloc(MixedRadix<double>::bytes(n), 64);
    if (!memory) return out_of_memory;
    node->work_size = MixedRadix<double>::build(n, memory)->work_bytes();
    node->twiddles = memory;
    return success;
}

}  // namespace vtr::dft
