// Whole transforms of one short length, from memory to memory. They take any address and read all of their
// input before they write, so the two may overlap in any way. The scale is the last operation.
#pragma once

#include "common/vec.hpp"
#include "fft/complex_array.hpp"
#include "fft/generator.hpp"

namespace vtr::fft {

// The turn of a transform on complex numbers that lie in a register as they do in memory.
template <RealElement R>
VTR_INLINE auto quarter_turn(Direction direction) {
    using V = Vec<Complex<R>>;
    static constexpr R signs[] = {0.0, -0.0, 0.0, -0.0, 0.0};
    return [mask = Vec<R>::load(signs + (direction == Direction::backward)).template as<Complex<R>>()](V x)
               VTR_INLINE_LAMBDA { return flip_signs(swap_parts(x), mask); };
}

template <RealElement R, int N, class Roots = NearestRoots>
[[gnu::noinline]] void complex_codelet(const Complex<R>* in, Complex<R>* out, R scale, Direction direction) {
    using V = Vec<Complex<R>>;
    Generator<V, R, Roots>::template transform<N>(
        [=](int j) VTR_INLINE_LAMBDA { return in_register(V::template load<1>(in + j)); },
        quarter_turn<R>(direction),
        [=](int k, V value) VTR_INLINE_LAMBDA { (value * scale).template store<1>(out + k); });
}

// Where the parts R(k) and I(k) of the spectrum of n reals lie. An odd n has no R(n / 2).
enum class Layout {
    permuted,  // R0, R(n/2), R1, I1, ...
    packed,    // R0, R1, I1, ..., R(n/2)
    ccs,       // R0, 0, R1, I1, ..., R(n/2), 0; the zeros are written and never read
};

struct Spectrum {
    Index n;
    Layout layout;

    constexpr Index pairs() const { return (n - 1) / 2; }
    constexpr Index first_pair() const {
        return layout == Layout::ccs || (layout == Layout::permuted && n % 2 == 0) ? 2 : 1;
    }
    constexpr Index middle() const {
        return layout == Layout::permuted ? 1 : layout == Layout::packed ? n - 1 : n;
    }
    constexpr Index size() const { return layout == Layout::ccs ? n / 2 * 2 + 2 : n; }

    template <RealElement R>
    VTR_INLINE void store_ends(R* out, R first, R middle_value) const {
        store(out, first);
        if (n % 2 == 0) store(out + middle(), middle_value);
        if (layout == Layout::ccs) store(out + 1, 0);
        if (layout == Layout::ccs && n % 2 == 0) store(out + n + 1, 0);
    }
};

template <RealElement R, int N, class Roots = NearestRoots>
[[gnu::noinline]] void real_forward_codelet(const R* in, R* out, R scale, Layout layout) {
    const Spectrum spectrum{N, layout};
    const auto all =
        Generator<R, R, Roots>::template sums<N>([=](int j) VTR_INLINE_LAMBDA { return load(in + j); });
    spectrum.store_ends(out, all.c[0] * scale, all.c[N / 2] * scale);
    unroll<(N - 1) / 2>([&, pairs = out + spectrum.first_pair()](int p) VTR_INLINE_LAMBDA {
        store(pairs + 2 * p, all.c[p + 1] * scale), store(pairs + 2 * p + 1, (0 - all.s[p + 1]) * scale);
    });
}

// R - I is the Hartley transform of the signal.
template <RealElement R, int N, class Roots = NearestRoots>
[[gnu::noinline]] void real_backward_codelet(const R* in, R* out, R scale, Layout layout) {
    const Spectrum spectrum{N, layout};
    const auto all = Generator<R, R, Roots>::template sums<N>([&](int k) VTR_INLINE_LAMBDA {
        if (2 * k % N == 0) return load(in + (k == 0 ? 0 : spectrum.middle()));
        const R* pair = in + spectrum.first_pair() + 2 * (std::min(k, N - k) - 1);
        return 2 * k < N ? load(pair) - load(pair + 1) : load(pair) + load(pair + 1);
    });
    unroll<N>([&](int j) VTR_INLINE_LAMBDA { store(out + j, all.hartley(j) * scale); });
}

template <RealElement R>
using ComplexCodelet = void (*)(const Complex<R>* in, Complex<R>* out, R scale, Direction direction);
template <RealElement R>
using RealCodelet = void (*)(const R* in, R* out, R scale, Layout layout);

// Every length up to this one has codelets of each kind, and 32 has too. Complex doubles have all to 64.
inline constexpr int longest_common_codelet = 16, longest_codelet = 64;

// Null for a length that has none.
template <RealElement R>
ComplexCodelet<R> find_complex_codelet(Index n);
template <RealElement R>
RealCodelet<R> find_real_codelet(Index n, Direction direction);

// Unscaled, for the lengths 1 to 10: complex forward, complex backward, real forward, real backward. The
// spectrum of reals is permuted.
template <RealElement R>
using SmallCodeletTable = std::array<std::array<void (*)(const R* in, R* out), 10>, 4>;
extern const SmallCodeletTable<float> fft_small_codelet_table_s;
extern const SmallCodeletTable<double> fft_small_codelet_table_d;

// Every fourth length from 17 + Part on. Each part has a file of its own, so that they compile side by side.
template <int Part>
ComplexCodelet<double> find_long_codelet(Index n);

}  // namespace vtr::fft
