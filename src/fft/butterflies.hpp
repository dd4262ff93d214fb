// The short transform in the middle of a pass: generated for a small radix and a double loop for any other.
#pragma once

#include "fft/mixed_radix.hpp"

namespace vtr::fft {

// As a template argument: the radix is only known when the pass runs.
inline constexpr int any_radix = 0;

// put(k, X(k)) for the values x(0), x(1), ... of type V; `turn` as for the generator.
template <int Radix, class V, RealElement R>
VTR_INLINE void butterfly(const Pass<R>& pass, auto x, auto turn, auto put) {
    if constexpr (Radix != any_radix) {
        Generator<V, R>::template transform<Radix>(x, turn, put);
    } else {
        const Index n = pass.radix, half = n / 2;
        V sum[largest_radix / 2], difference[largest_radix / 2];
        const V first = x(0);
        V total = first;
        for (Index j = 0; j < half; ++j) {
            const V low = x(j + 1), high = x(n - 1 - j);
            sum[j] = low + high, difference[j] = low - high, total = total + sum[j];
        }
        put(0, total);
        for (Index k = 1; k <= half; ++k) {
            V c = first, s{};
            for (Index j = 0, angle = k; j < half; ++j, angle += angle + k < n ? k : k - n) {
                c = c + sum[j] * pass.roots[angle].re, s = s + difference[j] * pass.roots[angle].im;
            }
            put(k, c + turn(s)), put(n - k, c - turn(s));
        }
    }
}

}  // namespace vtr::fft
