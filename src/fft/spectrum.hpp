// Where the spectrum of n reals lies in an array of reals. X(n - k) is the conjugate of X(k), so only X(0) to
// X(n / 2) are held. X(0) is real, and so is the *middle* X(n / 2) of an even n; the others are *pairs*.
#pragma once

#include "common/complex.hpp"

namespace vtr::fft {

// With X(k) = Rk + i Ik:
enum class Layout {
    //           n = 6                       n = 5
    permuted,  // R0 R3 R1 I1 R2 I2           R0 R1 I1 R2 I2
    packed,    // R0 R1 I1 R2 I2 R3           R0 R1 I1 R2 I2
    ccs,       // R0 0  R1 I1 R2 I2 R3 0      R0 0  R1 I1 R2 I2     the zeros are written and never read
};

struct Spectrum {
    Index n;
    Layout layout;

    constexpr bool has_middle() const { return n % 2 == 0; }
    constexpr Index pairs() const { return (n - 1) / 2; }

    // In reals: the length of the array, the place of R1 and that of the middle.
    constexpr Index size() const { return layout == Layout::ccs ? n / 2 * 2 + 2 : n; }
    constexpr Index first_pair() const {
        const bool second_is_taken = layout == Layout::ccs || (layout == Layout::permuted && has_middle());
        return second_is_taken ? 2 : 1;
    }
    constexpr Index middle() const {
        if (layout == Layout::permuted) return 1;
        return layout == Layout::packed ? n - 1 : n;
    }

    // Writes everything but the pairs.
    template <RealElement R>
    VTR_INLINE void store_ends(R* out, R first, R middle_value) const {
        store(out, first);
        if (has_middle()) store(out + middle(), middle_value);
        if (layout == Layout::ccs) {
            store(out + 1, 0);
            if (has_middle()) store(out + n + 1, 0);
        }
    }
};

}  // namespace vtr::fft
