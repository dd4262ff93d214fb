// A *codelet* is a whole transform of one short length in straight-line code, from memory to memory. Codelets
// take any address and read all of their input before they write, so the two may overlap in any way. The
// scale is their last operation.
#pragma once

#include "common/vec.hpp"
#include "fft/complex_array.hpp"
#include "fft/generator.hpp"
#include "fft/spectrum.hpp"

namespace vtr::fft {

// The function that multiplies interleaved complex numbers by -i forward and by i backward. The two differ
// only in a mask of signs, so one piece of code serves both directions.
template <RealElement R>
VTR_INLINE auto quarter_turn(Direction direction) {
    using V = Vec<Complex<R>>;
    static constexpr R alternating_signs[] = {0.0, -0.0, 0.0, -0.0, 0.0};
    const int start = direction == Direction::forward ? 0 : 1;
    const V signs = Vec<R>::load(alternating_signs + start).template as<Complex<R>>();
    return [signs](V x) VTR_INLINE_LAMBDA { return flip_signs(swap_parts(x), signs); };
}

template <RealElement R, int N, class Roots = NearestRoots>
[[gnu::noinline]] void complex_codelet(const Complex<R>* in, Complex<R>* out, R scale, Direction direction) {
    using V = Vec<Complex<R>>;
    const auto input = [=](int j) VTR_INLINE_LAMBDA { return in_register(V::template load<1>(in + j)); };
    const auto put = [=](int k, V value) VTR_INLINE_LAMBDA { (value * scale).template store<1>(out + k); };
    Generator<V, R, Roots>::template transform<N>(input, quarter_turn<R>(direction), put);
}

template <RealElement R, int N, class Roots = NearestRoots>
[[gnu::noinline]] void real_forward_codelet(const R* in, R* out, R scale, Layout layout) {
    const auto input = [=](int j) VTR_INLINE_LAMBDA { return load(in + j); };
    const Sums<R, N> sums = Generator<R, R, Roots>::template sums<N>(input);

    const Spectrum spectrum{N, layout};
    spectrum.store_ends(out, sums.c[0] * scale, sums.c[N / 2] * scale);
    R* pairs = out + spectrum.first_pair();
    unroll_from<1, (N - 1) / 2>([&](int k) VTR_INLINE_LAMBDA {
        R* pair = pairs + 2 * (k - 1);
        store(pair, sums.c[k] * scale);
        store(pair + 1, (0 - sums.s[k]) * scale);  // a sum of zero gives +0, which -S would not
    });
}

// Re X - Im X is the Hartley transform of the signal, which is its own inverse.
template <RealElement R, int N, class Roots = NearestRoots>
[[gnu::noinline]] void real_backward_codelet(const R* in, R* out, R scale, Layout layout) {
    const Spectrum spectrum{N, layout};
    const auto hartley = [&](int k) VTR_INLINE_LAMBDA {
        if (k == 0) return load(in);
        if (2 * k == N) return load(in + spectrum.middle());
        const R* pair = in + spectrum.first_pair() + 2 * (std::min(k, N - k) - 1);
        const R re = load(pair);
        const R im = load(pair + 1);
        return 2 * k < N ? re - im : re + im;
    };
    const Sums<R, N> sums = Generator<R, R, Roots>::template sums<N>(hartley);
    unroll<N>([&](int j) VTR_INLINE_LAMBDA { store(out + j, sums.hartley(j) * scale); });
}

template <RealElement R>
using ComplexCodelet = void (*)(const Complex<R>* in, Complex<R>* out, R scale, Direction direction);
template <RealElement R>
using RealCodelet = void (*)(const R* in, R* out, R scale, Layout layout);

// The longest codelet of each kind. Up to it every length has one, but for a few even numbers of reals.
template <RealElement R>
inline constexpr int longest_complex_codelet = std::same_as<R, double> ? 64 : 32;
inline constexpr int longest_real_codelet = 32;

// For n >= 1; null for a length that has none.
template <RealElement R>
ComplexCodelet<R> find_complex_codelet(Index n);
template <RealElement R>
RealCodelet<R> find_real_codelet(Index n, Direction direction);

// Unscaled transforms of the lengths 1 to 10, as table[kind][n - 1]. The kinds are complex forward, complex
// backward, real forward and real backward. The spectrum of reals is permuted.
template <RealElement R>
using SmallCodeletTable = std::array<std::array<void (*)(const R* in, R* out), 10>, 4>;
extern const SmallCodeletTable<float> fft_small_codelet_table_s;
extern const SmallCodeletTable<double> fft_small_codelet_table_d;

// The codelets above this length are dealt out to some files in turn, so that they compile side by side.
inline constexpr int longest_short_codelet = 16;
inline constexpr int long_codelet_parts = 4;

// Finds those of one file.
template <int Part, RealElement R>
struct LongCodelets {
    static ComplexCodelet<R> find_complex(Index n);
    static RealCodelet<R> find_real(Index n, Direction direction);
};

}  // namespace vtr::fft
