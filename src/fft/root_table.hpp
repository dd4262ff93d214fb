// All n-th roots of unity from two tables of about sqrt(n) entries, at one complex product each. This is what
// keeps the making of twiddle factors as cheap as a transform or two.
//
// The coarse table holds every step-th root, and the fine one the small turns from there to its neighbours.
// With w = exp(2 pi i / n) and a step of 32:
//
//     w^100 = w^96 w^4 = w^96 + w^96 (w^4 - 1)
//
// The second term is small, and so are its rounding errors. The coarse root is held as a double and what
// that leaves over, so the only error that counts is that of the last addition.
#pragma once

#include "common/vec.hpp"

namespace vtr::fft {

class RootTable {
public:
    // The table lives in bytes(n) bytes of the caller's memory, at a multiple of 16.
    static size_t bytes(Index n);
    RootTable(Index n, void* memory) : RootTable(n, n - 1, memory) {}
    // The same for a caller who needs no root beyond number `last`.
    RootTable(Index n, Index last, void* memory);

    // exp(2 pi i k / n), for 0 <= k < n.
    VTR_INLINE Complex<double> operator[](Index k) const {
        const Index rounded_up = k + step_ / 2;
        const CoarseRoot& nearest = coarse_[rounded_up >> log2_step_];
        const Number turn_minus_one = fine_[rounded_up & (step_ - 1)];
        return (nearest.head + (nearest.head * turn_minus_one + nearest.remainder))[0];
    }

private:
    using Number = Vec<Complex<double>>;
    struct CoarseRoot {
        Number head, remainder;
    };

    int log2_step_;
    Index step_;
    Number* fine_;        // entry j is w^(j - step / 2) - 1
    CoarseRoot* coarse_;  // entry c is w^(c step)
};

}  // namespace vtr::fft
