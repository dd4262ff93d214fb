// The tables of the codelets.
#include "fft/codelets.hpp"

namespace vtr::fft {
namespace {

// codelet(Constant<n>) for the lengths that every kind has.
auto find_common(Index n, auto codelet) {
    static constexpr auto table =
        values_of<longest_common_codelet>([](auto i) { return decltype(codelet){}(Constant<i + 1>{}); });
    return n <= longest_common_codelet ? table[n - 1] : n == 32 ? codelet(Constant<32>{}) : nullptr;
}

template <RealElement R, int Row, int N>
void small_codelet(const R* in, R* out) {
    if constexpr (Row < 2) {
        complex_codelet<R, N>(reinterpret_cast<const Complex<R>*>(in), reinterpret_cast<Complex<R>*>(out), 1,
                              Direction(Row));
    } else {
        (Row == 2 ? real_forward_codelet<R, N> : real_backward_codelet<R, N>)(in, out, 1, Layout::permuted);
    }
}

template <RealElement R>
constexpr SmallCodeletTable<R> small_codelet_table = values_of<4>([]<int Row>(Constant<Row>) {
    return values_of<10>([](auto i) { return &small_codelet<R, Row, i + 1>; });
});

}  // namespace

template <RealElement R>
ComplexCodelet<R> find_complex_codelet(Index n) {
    if constexpr (std::same_as<R, double>) {
        constexpr auto parts = values_of<4>([](auto part) { return &find_long_codelet<part>; });
        if (n > longest_common_codelet && n <= longest_codelet)
            return parts[(n - longest_common_codelet - 1) % 4](n);
    }
    return find_common(n, [](auto length) { return &complex_codelet<R, length>; });
}

template <RealElement R>
RealCodelet<R> find_real_codelet(Index n, Direction direction) {
    if (direction == Direction::forward)
        return find_common(n, [](auto length) { return &real_forward_codelet<R, length>; });
    return find_common(n, [](auto length) { return &real_backward_codelet<R, length>; });
}

constinit const SmallCodeletTable<float> fft_small_codelet_table_s = small_codelet_table<float>;
constinit const SmallCodeletTable<double> fft_small_codelet_table_d = small_codelet_table<double>;

#define INSTANTIATE(p, R)                                      \
    template ComplexCodelet<R> find_complex_codelet<R>(Index); \
    template RealCodelet<R> find_real_codelet<R>(Index, Direction);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::fft
