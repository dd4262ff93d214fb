// The rank-1 update of a complex matrix that is symmetric, not Hermitian (cspr).
#pragma once

#include "common/loops.hpp"

namespace vtr::lapack {

// x is a pointer or a Strided vector.
template <Element T, class X>
VTR_FLATTEN void add_symmetric_product(Index n, T alpha, X x, const Columns<T>& a) {
    const Multiplier<T> times_alpha(alpha);
    for (Index j = 0; j < n; ++j) {
        const Vec<T> x_j = Cursor<1>{j}.load(x);
        if (is_zero(x_j[0])) continue;

        const Multiplier<T> factor(times_alpha * x_j);
        const Interval rows = a.rows(j);
        const X from = x + rows.first;
        T* const column = a.column(j) + rows.first;
        for_each_vector<T, 1>(rows.size(),
                              [&](auto at) { at.store(column, at.load(column) + factor * at.load(from)); });
    }
}

// A += alpha x x^T in the stored triangle. A column whose element of x is zero is skipped.
template <Element T>
VTR_INLINE void symmetric_rank_1_update(Index n, T alpha, Strided<const T> x, const Columns<T>& a) {
    if (is_zero(alpha)) return;
    with_unit_steps([&](auto vector) VTR_INLINE_LAMBDA { add_symmetric_product(n, alpha, vector, a); }, x);
}

}  // namespace vtr::lapack
