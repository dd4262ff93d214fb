// The Cholesky factorization A = L L^H (potrf), looking left: column j loses its products with all the
// finished columns, one by one, and is then multiplied by the reciprocal of its pivot's root.
//
// The upper triangle needs no code of its own. Read by rows, it is the lower triangle of conj(A), and the
// factor of that, written by rows, is U.
#pragma once

#include "common/loops.hpp"

namespace vtr::lapack {

// The stored triangle, seen as a lower one.
template <Element T, Uplo Stored>
struct AsLower {
    Matrix<T> stored;

    // A pointer, or a Strided row of the upper triangle.
    VTR_INLINE auto column(Index j) const {
        if constexpr (Stored == Uplo::lower) {
            return stored.column(j);
        } else {
            return stored.row(j);
        }
    }
    VTR_INLINE T* at(Index i, Index j) const { return element(column(j), i); }
};

// Subtracts the products of the first `finished` columns from some rows of column j, which stay in registers
// meanwhile: Vectors vectors of Lanes rows each. Where the rows do not fill them, the last vector overlaps
// the one before it, and both compute the same numbers.
template <int Vectors, int Lanes, Element T, Uplo Stored>
VTR_FLATTEN void update_block(AsLower<T, Stored> a, Interval rows, Index j, Index finished) {
    const auto cursor = [&](int v) {
        return Cursor<Lanes>{v < Vectors - 1 ? rows.first + v * Lanes : rows.end - Lanes};
    };
    auto block = values_of<Vectors>([&](int v) { return cursor(v).load(a.column(j)); });
    for (Index k = 0; k < finished; ++k) {
        const Multiplier<T> factor(conj(Vec<T>::template load<1>(a.at(j, k))));
        unroll<Vectors>([&](int v) { block[v] -= factor * cursor(v).load(a.column(k)); });
    }
    unroll<Vectors>([&](int v) { cursor(v).store(a.column(j), block[v]); });
}

// Subtracts them from all of column j, the rows j to n - 1.
template <Element T, Uplo Stored>
VTR_INLINE void update_column(Index n, AsLower<T, Stored> a, Index j, Index finished) {
    constexpr int lanes = Vec<T>::lanes;
    Interval rows{j, n};
    if (rows.size() < lanes) {
        with_constant<1, 2, 3>(rows.size(),
                               [&](auto count) { update_block<count, 1>(a, rows, j, finished); });
        return;
    }
    // Six at a time, so that the last block is neither short of a whole vector nor too small to hide the time
    // that a subtraction takes.
    for (; rows.size() > 8 * lanes; rows.first += 6 * lanes) {
        update_block<6, lanes>(a, {rows.first, rows.first + 6 * lanes}, j, finished);
    }
    const Index vectors = (rows.size() + lanes - 1) / lanes;
    with_constant<1, 2, 3, 4, 5, 6, 7, 8>(
        vectors, [&](auto count) { update_block<count, lanes>(a, rows, j, finished); });
}

// After a failure at column j, callers of the lower double complex routine find from this order on that the
// finished columns have been applied to all the later ones too.
template <Element T, Uplo Stored>
constexpr bool updates_rest_on_failure(Index n) {
    return std::same_as<T, Complex<double>> && Stored == Uplo::lower && n >= 40;
}

template <Element T, Uplo Stored>
[[gnu::cold]] void update_rest(Index n, AsLower<T, Stored> a, Index failed) {
    for (Index j = failed + 1; j < n; ++j) {
        update_column(n, a, j, failed);
        store(a.at(j, j), from_real<T>(real_part(load(a.at(j, j)))));
    }
}

// Returns 0, or the first column, counted from 1, whose pivot is not positive.
template <Element T, Uplo Stored>
Index factor_positive_definite(Index n, AsLower<T, Stored> a) {
    for (Index j = 0; j < n; ++j) {
        if (j > 0) update_column(n, a, j, j);

        const RealOf<T> pivot = load(as_reals(a.at(j, j)));
        if (pivot <= 0 || std::isnan(pivot)) {
            store(a.at(j, j), from_real<T>(pivot));
            if (j > 0 && updates_rest_on_failure<T, Stored>(n)) update_rest(n, a, j);
            return j + 1;
        }

        const RealOf<T> root = std::sqrt(pivot);
        const RealOf<T> reciprocal = 1 / root;
        store(a.at(j, j), from_real<T>(root));
        const auto below = a.column(j) + (j + 1);
        for_each_vector<T, 1>(n - j - 1, [&](auto at) { at.store(below, at.load(below) * reciprocal); });
    }
    return 0;
}

}  // namespace vtr::lapack
