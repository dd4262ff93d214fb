// LU factorization with complete pivoting (getc2). Pivots that are too small are replaced, so it always runs
// to its end.
#pragma once

#include <vtr/core.h>

#include "blas/level1/elementwise.hpp"
#include "blas/level2/level2.hpp"
#include "lapack/factorizations/pivot_search.hpp"

namespace vtr::lapack {

template <RealElement R>
struct MachineLimits {
    R epsilon;
    R smallest_pivot;
};

// From the core, whose routines a program may have replaced.
template <RealElement R>
MachineLimits<R> ask_machine_limits(R (*lamch)(const char*, Index), void (*labad)(R*, R*)) {
    const R epsilon = lamch("P", 1);
    R small = lamch("S", 1) / epsilon;
    R large = 1 / small;
    labad(&small, &large);
    return {epsilon, small};
}

template <RealElement R>
MachineLimits<R> machine_limits() {
    if constexpr (std::same_as<R, float>) {
        return ask_machine_limits(vtr_lapack_slamch, vtr_lapack_slabad);
    } else {
        return ask_machine_limits(vtr_lapack_dlamch, vtr_lapack_dlabad);
    }
}

template <RealElement R>
struct Candidate {
    Index row, column;
    R size;
};

// The largest element in the rows and columns `step` to n - 1, and of equal ones the last. If all are NaN it
// is the first of them, with the size 0.
template <Element T>
Candidate<RealOf<T>> find_complete_pivot(Index n, Matrix<T> a, Index step) {
    Candidate<RealOf<T>> best{.row = step, .column = step, .size = 0};
    for (Index j = step; j < n; ++j) {
        LargestMagnitude<T> in_column(-1);  // so that a column of NaN loses even against zeros
        in_column.include(n - step, a.at(step, j));
        if (in_column.value() >= best.size) {
            best.column = j;
            best.size = in_column.value();
        }
    }
    best.row = n - 1;
    while (best.row > step && magnitude(a(best.row, best.column)) != best.size) --best.row;
    return best;
}

// Divides the column below the pivot (i, i) by it, and updates the rest of the matrix.
template <Element T>
void eliminate_below(Index n, Matrix<T> a, Index i) {
    const Index rest = n - i - 1;
    const Divisor<T> pivot(a(i, i));
    T* const multipliers = a.at(i + 1, i);
    for_each_vector<T, 1>(rest, [&](auto at) { at.store(multipliers, at.load(multipliers) / pivot); });
    blas::general_update<T>(rest, rest, -one<T>, {multipliers, 1}, a.row(i) + (i + 1), Op::transpose,
                            a.block(i + 1, i + 1));
}

// Returns the last step, counted from 1, whose pivot was replaced, or 0. The exchanges are recorded from 1
// too.
template <Element T>
Index factor_with_complete_pivoting(Index n, Matrix<T> a, Index* row_exchanges, Index* column_exchanges) {
    using Real = RealOf<T>;
    const MachineLimits<Real> limits = machine_limits<Real>();
    if (n < 2) return 0;

    Real threshold = 0;
    Index last_replaced = 0;
    const auto replace_if_too_small = [&](Index i) {
        if (magnitude(a(i, i)) < threshold) {
            a.set(i, i, from_real<T>(threshold));
            last_replaced = i + 1;
        }
    };

    for (Index i = 0; i < n - 1; ++i) {
        const Candidate<Real> pivot = find_complete_pivot(n, a, i);
        if (i == 0) threshold = std::max(limits.epsilon * pivot.size, limits.smallest_pivot);

        if (pivot.row != i) blas::swap<T>(n, a.row(pivot.row), a.row(i));
        if (pivot.column != i) blas::swap<T>(n, {a.column(pivot.column), 1}, {a.column(i), 1});
        store(row_exchanges + i, pivot.row + 1);
        store(column_exchanges + i, pivot.column + 1);

        replace_if_too_small(i);
        eliminate_below(n, a, i);
    }
    replace_if_too_small(n - 1);
    return last_replaced;
}

}  // namespace vtr::lapack
