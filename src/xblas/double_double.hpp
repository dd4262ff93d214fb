// Numbers of about 106 bits, each the unevaluated sum of two doubles, built from plain double operations.
// Every type here holds two independent numbers, one in each lane of its vectors. Results depend on the
// order of the operations to the last bit, so the parentheses are part of the interface.
#pragma once

#include "common/vec.hpp"

namespace vtr::xblas {

using Doubles = Vec<double>;

// head + tail, where the head is that sum rounded to double.
struct DoubleDouble {
    Doubles head, tail;
};

// a + b and its rounding error.
VTR_INLINE DoubleDouble two_sum(Doubles a, Doubles b) {
    const Doubles sum = a + b;
    const Doubles share_of_b = sum - a;
    return {sum, (b - share_of_b) + (a - (sum - share_of_b))};
}

// The same in half the operations, if `large` is known to be the larger.
VTR_INLINE DoubleDouble normalized(Doubles large, Doubles small) {
    const Doubles sum = large + small;
    return {sum, small - (sum - large)};
}

VTR_INLINE DoubleDouble operator+(DoubleDouble u, DoubleDouble v) {
    const DoubleDouble heads = two_sum(u.head, v.head);
    const DoubleDouble tails = two_sum(u.tail, v.tail);
    const DoubleDouble partial = normalized(heads.head, heads.tail + tails.head);
    return normalized(partial.head, tails.tail + partial.tail);
}

VTR_INLINE DoubleDouble operator-(DoubleDouble u, DoubleDouble v) {
    return u + DoubleDouble{-v.head, -v.tail};
}

// A double with its halves of 26 bits, whose products are exact. Above 1.34e300 the halves are NaN.
struct SplitDouble {
    Doubles value, high, low;

    VTR_INLINE explicit SplitDouble(Doubles x) : value(x) {
        const Doubles shifted = x * (0x1p27 + 1);
        high = shifted - (shifted - x);
        low = x - high;
    }
};

// The exact product.
VTR_INLINE DoubleDouble operator*(SplitDouble a, SplitDouble b) {
    const Doubles product = a.value * b.value;
    return {product, (((a.high * b.high - product) + a.high * b.low) + a.low * b.high) + a.low * b.low};
}

VTR_INLINE DoubleDouble operator*(DoubleDouble u, SplitDouble factor) {
    const DoubleDouble of_head = SplitDouble(u.head) * factor;
    const DoubleDouble partial = normalized(of_head.head, u.tail * factor.value);
    return normalized(partial.head, partial.tail + of_head.tail);
}

// Single-precision data has it easier: the product of two floats fits into one double.
struct WidenedFloat {
    Doubles value;
};
struct FloatProduct {
    Doubles value;
};

VTR_INLINE FloatProduct operator*(WidenedFloat a, WidenedFloat b) { return {a.value * b.value}; }

VTR_INLINE DoubleDouble operator+(FloatProduct p, FloatProduct q) {
    const DoubleDouble sum = two_sum(p.value, q.value);
    return normalized(sum.head, sum.tail);
}

VTR_INLINE DoubleDouble operator-(FloatProduct p, FloatProduct q) { return p + FloatProduct{-q.value}; }

// The bits of u + DoubleDouble{p, 0}, without the operations that only add zeros.
VTR_INLINE DoubleDouble operator+(DoubleDouble u, FloatProduct p) {
    const DoubleDouble heads = two_sum(u.head, p.value);
    const DoubleDouble partial = normalized(heads.head, heads.tail + u.tail);
    return normalized(partial.head, partial.tail);
}

}  // namespace vtr::xblas
