// The tables of the codelets. Taking a codelet's address here is what has the compiler write it.
#include "fft/codelets.hpp"

namespace vtr::fft {
namespace {

// For the lengths that every kind of codelet has. CodeletOf is a function from Constant<n> to the codelet.
template <class CodeletOf>
auto find_common_codelet(Index n, CodeletOf codelet_of) -> decltype(codelet_of(Constant<1>{})) {
    static constexpr auto table =
        values_of<longest_common_codelet>([]<int I>(Constant<I>) { return CodeletOf{}(Constant<I + 1>{}); });
    if (n <= longest_common_codelet) return table[n - 1];
    if (n == 32) return codelet_of(Constant<32>{});
    return nullptr;
}

template <RealElement R, Direction Way, int N>
void small_complex_codelet(const R* in, R* out) {
    complex_codelet<R, N>(reinterpret_cast<const Complex<R>*>(in), reinterpret_cast<Complex<R>*>(out), 1,
                          Way);
}

template <RealElement R, Direction Way, int N>
void small_real_codelet(const R* in, R* out) {
    if constexpr (Way == Direction::forward) {
        real_forward_codelet<R, N>(in, out, 1, Layout::permuted);
    } else {
        real_backward_codelet<R, N>(in, out, 1, Layout::permuted);
    }
}

template <RealElement R>
constexpr SmallCodeletTable<R> small_codelet_table = {
    values_of<10>([]<int I>(Constant<I>) { return &small_complex_codelet<R, Direction::forward, I + 1>; }),
    values_of<10>([]<int I>(Constant<I>) { return &small_complex_codelet<R, Direction::backward, I + 1>; }),
    values_of<10>([]<int I>(Constant<I>) { return &small_real_codelet<R, Direction::forward, I + 1>; }),
    values_of<10>([]<int I>(Constant<I>) { return &small_real_codelet<R, Direction::backward, I + 1>; }),
};

}  // namespace

template <RealElement R>
ComplexCodelet<R> find_complex_codelet(Index n) {
    if constexpr (std::same_as<R, double>) {
        if (n > longest_common_codelet && n <= longest_codelet) {
            constexpr auto finders = values_of<long_codelet_parts>(
                []<int Part>(Constant<Part>) { return &find_long_codelet<Part>; });
            const Index part = (n - longest_common_codelet - 1) % long_codelet_parts;
            return finders[part](n);
        }
    }
    return find_common_codelet(n, []<int N>(Constant<N>) { return &complex_codelet<R, N>; });
}

template <RealElement R>
RealCodelet<R> find_real_codelet(Index n, Direction direction) {
    if (direction == Direction::forward)
        return find_common_codelet(n, []<int N>(Constant<N>) { return &real_forward_codelet<R, N>; });
    return find_common_codelet(n, []<int N>(Constant<N>) { return &real_backward_codelet<R, N>; });
}

constinit const SmallCodeletTable<float> fft_small_codelet_table_s = small_codelet_table<float>;
constinit const SmallCodeletTable<double> fft_small_codelet_table_d = small_codelet_table<double>;

#define INSTANTIATE(p, R)                                      \
    template ComplexCodelet<R> find_complex_codelet<R>(Index); \
    template RealCodelet<R> find_real_codelet<R>(Index, Direction);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::fft
