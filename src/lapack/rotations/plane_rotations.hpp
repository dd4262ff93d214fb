// Plane rotations in bulk: a sequence of them applied to the rows of a matrix (lasr), and a vector of them
// applied to as many pairs of numbers (lartv).
#pragma once

#include "lapack/strips.hpp"

namespace vtr::lapack {

// The rows of rotation k, of a sequence on m rows.
enum class Plane {
    variable,  // k and k + 1
    top,       // 0 and k + 1
    bottom,    // k and m - 1
};

// Each rotation shares one row with the next. That row is carried in registers, so a rotation loads one row
// and stores one.
template <Plane P, Direction D, Element T, int Width>
VTR_FLATTEN void rotate_strip(Index m, const RealOf<T>* cosines, const RealOf<T>* sines, Strip<T, Width> a) {
    constexpr bool forward = D == Direction::forward;
    // Which of its two rows a rotation gets from the one before it, and which it hands to the next.
    constexpr bool receives_upper = P == Plane::top || (P == Plane::variable && forward);
    constexpr bool hands_on_upper = P == Plane::top || (P == Plane::variable && !forward);

    auto carried = a[receives_upper ? 0 : m - 1];
    for (Index step = 0; step < m - 1; ++step) {
        const Index k = forward ? step : m - 2 - step;
        const RealOf<T> c = load(cosines + k);
        const RealOf<T> s = load(sines + k);
        const auto upper = receives_upper ? carried : a[k];
        const auto lower = receives_upper ? a[k + 1] : carried;
        if constexpr (hands_on_upper) {
            a.set(k + 1, c * lower - s * upper);
            carried = c * upper + s * lower;
        } else {
            a.set(k, c * upper + s * lower);
            carried = c * lower - s * upper;
        }
    }
    a.set(hands_on_upper ? 0 : m - 1, carried);
}

// Applies m - 1 rotations to the rows of the m x n matrix A.
template <Plane P, Direction D, Element T>
void rotate_rows(Index m, Index n, const RealOf<T>* cosines, const RealOf<T>* sines, Matrix<T> a) {
    if (m < 2) return;
    // Strips in the order of their rows: the processor foresees a walk through memory that never turns round.
    for_each_strip<D>(n, a, [&](auto strip) { rotate_strip<P, D>(m, cosines, sines, strip); });
}

// (x, y) := (c x + s y, c y - conj(s) x), element by element.
template <Element T>
void rotate_pairs(Index n, Strided<T> x, Strided<T> y, Strided<const RealOf<T>> cosines,
                  Strided<const T> sines) {
    // The loop body for vectors that are all pointers or all Strided.
    const auto rotation = [](auto first, auto second, auto all_cosines, auto all_sines) {
        return [=](auto at) VTR_INLINE_LAMBDA {
            const Vec<T> u = at.load(first);
            const Vec<T> v = at.load(second);
            const Vec<RealOf<T>> c = at.load(all_cosines);
            const Vec<T> s = at.load(all_sines);
            at.store(first, c * u + v * s);
            at.store(second, c * v - u * conj(s));
        };
    };
    if (x.step == 0 || y.step == 0) {
        for_each_element(n, rotation(x, y, cosines, sines));
    } else {
        with_unit_steps([&](auto... vectors) { for_each_vector<T, 1>(n, rotation(vectors...)); }, x, y,
                        cosines, sines);
    }
}

}  // namespace vtr::lapack
