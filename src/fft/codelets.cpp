// Finds the codelets: the short ones in a table of this file, and the others in long_codelets/.
#include "fft/codelet_table.hpp"

namespace vtr::fft {
namespace {

using ShortCodelets = CodeletTable<1, 1, longest_short_codelet>;

// find(Constant<part>) for the part of the long codelets that has this length.
template <class Find>
auto find_in_part(Index n, Find find) {
    // The list of parts below is written by hand, so changing long_codelet_parts alone must stop
    // the build.
    static_assert(long_codelet_parts == 4);
    // Needs n above longest_short_codelet: 17, 18, 19 and 20 give parts 0 to 3, and 21 gives part
    // 0 again.
    return with_constant<0, 1, 2, 3>((n - longest_short_codelet - 1) % long_codelet_parts, find);
}

// The direction is a template argument here, so that the pointer fits the two-argument type in
// SmallCodeletTable.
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
    // The table is indexed by n - 1 without a bounds check, so n = 0 would read before it.
    if (n <= longest_short_codelet) return ShortCodelets::find_complex<R>(n);
    // The remainder would give a part for any larger n, so the limit comes first. Length 40 goes
    // to part 3 in double and is null in float.
    if (n > longest_complex_codelet<R>) return nullptr;
    return find_in_part(n, [=]<int Part>(Constant<Part>) { return LongCodelets<Part, R>::find_complex(n); });
}

template <RealElement R>
RealCodelet<R> find_real_codelet(Index n, Direction direction) {
    if (n <= longest_short_codelet) return ShortCodelets::find_real<R>(n, direction);
    if (n > longest_real_codelet) return nullptr;
    return find_in_part(
        n, [=]<int Part>(Constant<Part>) { return LongCodelets<Part, R>::find_real(n, direction); });
}

// constinit has the table filled at compile time, so other static initialisers can already use it.
constinit const SmallCodeletTable<float> fft_small_codelet_table_s = small_codelet_table<float>;
constinit const SmallCodeletTable<double> fft_small_codelet_table_d = small_codelet_table<double>;

#define INSTANTIATE(p, R)                                      \
    template ComplexCodelet<R> find_complex_codelet<R>(Index); \
    template RealCodelet<R> find_real_codelet<R>(Index, Direction);
// The header only declares the two finders, so other files link to these instances.
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::fft
