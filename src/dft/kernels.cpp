/*
 * Supplies line computes of fixed length and puts them into records. Tables built at compile time
 * hold one function for each direction and each length or power of two. An install function looks
 * up the column for the record's first_length and stores the forward and backward pointers in the
 * record. A later call through such a pointer reads its scale from the record it is given, and for
 * complex lengths above 128 also the twiddles and work_size, so make_pow2_twiddles must have run
 * on that record first.
 */
#include "dft/kernels.hpp"

#include "common/work_buffer.hpp"
#include "dft/plans.hpp"

namespace vtr::dft {
namespace {

using fft::complex_codelet;
using fft::Layout;
using fft::Root;
using Z = Complex<double>;

// The constants of the power-of-two kernels, which an impulse shows to the bit: the roots at the angles
// 2 pi k / 128 as double arithmetic gives them, but for one cosine that is a place higher, and the square
// root of one half, which is the nearest double as sine and as cosine.
struct StoredRoots {
    // Rounds the angle to the nearest k, so that a small error in it does not matter: pi / 4 gives
    // 16.5, which is cut to k = 16. Cutting rounds to the nearest only for angles that are not
    // negative.
    static constexpr Root at(long double angle) {
        const int k = angle * 64 / std::numbers::pi + 0.5;
        const Root root = fft::root_by_series(2 * std::numbers::pi * k / 128);
        if (k == 15) return {0.7409511253549592, root.sine};
        if (k == 16) return {root.cosine, root.cosine};
        return root;
    }
};

template <Direction Way, int N>
Status direct(const void* in, void* out, const Node* record, void* work) {
    // One misaligned side is enough to leave the codelet. The general plan then runs with the same
    // record and work area, so the record has to be prepared for it as well.
    if (!is_aligned(in) || !is_aligned(out)) {
        using Plan = GeneralPlan<double, fft::Data::complex>;
        const LineCompute general = Way == Direction::forward ? Plan::forward : Plan::backward;
        return general(in, out, record, work);
    }
    fft::find_complex_codelet<double>(N)(static_cast<const Z*>(in), static_cast<Z*>(out),
                                         scale_of<double>(record, Way), Way);
    return VTR_DFT_SUCCESS;
}

template <RealElement R, Direction Way, int N>
Status complex_power_of_two(const void* in, void* out, const Node* record, void* work) {
    using C = Complex<R>;
    const R scale = scale_of<R>(record, Way);
    const C* x = static_cast<const C*>(in);
    C* y = static_cast<C*>(out);
    // True for 2 complex doubles and for 2 or 4 complex floats.
    if constexpr (N * sizeof(C) <= 32) {
        C scaled[N];  // the shortest ones scale their input
        for (int j = 0; j < N; ++j) scaled[j] = load(x + j) * scale;
        complex_codelet<R, N, StoredRoots>(scaled, y, 1, Way);
    } else if constexpr (N <= longest_kernel_without_twiddles) {
        complex_codelet<R, N, StoredRoots>(x, y, scale, Way);
    } else {
        // Takes memory only if the caller passed no work area. Otherwise the size is 0 and the
        // buffer is not tested.
        const WorkBuffer<std::byte> own(work ? 0 : record->work_size);
        if (!work && !own) return VTR_DFT_OUT_OF_MEMORY;
        // Only doubles get here, since the table for floats ends at length 16. That matches
        // make_pow2_twiddles, which builds its table for doubles.
        static_cast<const fft::MixedRadix<R>*>(record->twiddles)->run(x, y, Way, work ? work : own.data());
        scale_reals(scale, y, 2 * N);
    }
    return VTR_DFT_SUCCESS;
}

template <RealElement R, Direction Way, int N>
Status real_power_of_two(const void* in, void* out, const Node* record, void*) {
    const R scale = scale_of<R>(record, Way);
    const R* x = static_cast<const R*>(in);
    R* y = static_cast<R*>(out);
    if constexpr (Way == Direction::forward) {
        fft::real_forward_codelet<R, N, StoredRoots>(x, y, scale, spectrum_layout(record));
    } else {
        const Layout layout = record->compact_input == 1 ? Layout::permuted : spectrum_layout(record);
        // With N = 8 a ccs spectrum has 5 complex numbers, or 10 reals. The signal fills y[0] to
        // y[7], which leaves y[8] and y[9] for the step below.
        fft::real_backward_codelet<R, N, StoredRoots>(x, y, scale, layout);
        // In place the whole line is scaled, also the two reals that the signal leaves of the spectrum.
        if (in == out && layout == Layout::ccs && is_in_place(record)) scale_reals(scale, y + N, 2);
    }
    return VTR_DFT_SUCCESS;
}

// kernel(Constant<direction>, Constant<i>) for i from First to Last, and null below.
template <int First, int Last>
constexpr auto kernel_table(auto kernel) {
    // The outer index is the direction as an integer, the same cast that install_from uses for its
    // lookup.
    return values_of<2>([=]<int Way>(Constant<Way>) {
        return values_of<Last + 1>([=]<int I>(Constant<I> i) -> LineCompute {
            if constexpr (I >= First) return kernel(Constant<Direction(Way)>{}, i);
            return nullptr;
        });
    });
}

template <RealElement R, class Table>
void install_from(const Table& table, Index column, vtr_dft_lines& lines) {
    for (const Direction direction : {Direction::forward, Direction::backward}) {
        in_direction<R>(lines, direction) = table[int(direction)][column];
    }
}

// Exact only for powers of two: 1024 gives 10, but 12 would give 2 and so select the kernel of
// length 4.
int order_of(Index power_of_two) { return std::countr_zero(uint64_t(power_of_two)); }

}  // namespace

constinit const decltype(dft_z_direct_table) dft_z_direct_table =
    kernel_table<2, longest_direct_kernel>([](auto way, auto n) { return &direct<way, n>; });
constinit const PowerOfTwoTable<10> dft_z_pow2_table =
    kernel_table<1, 10>([](auto way, auto order) { return &complex_power_of_two<double, way, 1 << order>; });
constinit const PowerOfTwoTable<4> dft_c_pow2_table =
    kernel_table<1, 4>([](auto way, auto order) { return &complex_power_of_two<float, way, 1 << order>; });
constinit const PowerOfTwoTable<6> dft_d_pow2_table =
    kernel_table<1, 6>([](auto way, auto order) { return &real_power_of_two<double, way, 1 << order>; });
constinit const PowerOfTwoTable<6> dft_s_pow2_table =
    kernel_table<1, 6>([](auto way, auto order) { return &real_power_of_two<float, way, 1 << order>; });

// The new table is complete before the old one is released, so running out of memory leaves the
// record's twiddles and work_size as they were.
Status make_pow2_twiddles(Node* record, Index n) {
    void* memory = vtr_serv_vtr_malloc(fft::MixedRadix<double>::bytes(n), 64);
    if (!memory) return VTR_DFT_OUT_OF_MEMORY;
    record->work_size = fft::MixedRadix<double>::build(n, memory)->work_bytes();
    vtr_serv_vtr_free(std::exchange(record->twiddles, memory));
    return VTR_DFT_SUCCESS;
}

void install_direct_kernels(Node* record) {
    install_from<double>(dft_z_direct_table, record->first_length, record->complex_line);
}

template <RealElement R>
Status install_complex_power_of_two_kernels(Node* record) {
    const Index n = record->first_length;
    // Goes first because it is the one step that can fail. The line computes are then still the
    // earlier ones.
    if (n > longest_kernel_without_twiddles) {
        if (const Status status = make_pow2_twiddles(record, n)) return status;
    }
    if constexpr (std::same_as<R, double>) {
        install_from<R>(dft_z_pow2_table, order_of(n), record->complex_line);
    } else {
        install_from<R>(dft_c_pow2_table, order_of(n), record->complex_line);
    }
    record->plan_flag = 0;
    return VTR_DFT_SUCCESS;
}

template <RealElement R>
void install_real_power_of_two_kernels(Node* record) {
    // One reference can name either table, as both end at order 6 and hold plain LineCompute
    // pointers. The complex tables differ in size and so in type, which is why they need a branch
    // at compile time.
    const PowerOfTwoTable<6>& table = std::same_as<R, double> ? dft_d_pow2_table : dft_s_pow2_table;
    install_from<R>(table, order_of(record->first_length), record->line);
    record->compact_input = reads_compact_spectrum(record);
    record->plan_flag = 0;
}

#define INSTANTIATE(p, R)                                           \
    template Status install_complex_power_of_two_kernels<R>(Node*); \
    template void install_real_power_of_two_kernels<R>(Node*);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::dft
