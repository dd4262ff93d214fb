// The rank-1 update of a complex matrix that is symmetric, not Hermitian (cspr).
#pragma once

#include "common/loops.hpp"

namespace vtr::lapack {

// A += alpha x x^T in the stored triangle. A column whose element of x is zero is skipped.
template <Element T>
VTR_FLATTEN VTR_INLINE void symmetric_rank_1_update(Index n, T alpha, Strided<const T> x, Columns<T> a) {
    if (is_zero(alpha)) return;
    const Multiplier<T> times_alpha(alpha);
    const auto update_columns = [&](auto vector) {
        for (Index j = 0; j < n; ++j) {
            if (is_zero(x[j])) continue;
            const Multiplier<T> factor(times_alpha * Cursor<1>{j}.load(vector));
            const Interval rows = a.rows(j);
            const auto from = vector + rows.first;
            T* const column = a.column(j) + rows.first;
            for_each_vector<T, 1>(
                rows.size(), [&](auto at) { at.store(column, at.load(column) + factor * at.load(from)); });
        }
    };
    with_unit_steps(update_columns, x);
}

}  // namespace vtr::lapack
