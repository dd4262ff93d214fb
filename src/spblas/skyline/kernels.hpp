// Products and solves in skyline storage, which <vtr/spblas/skyline.h> draws. A profile is a dense vector, so
// it acts as a row through a dot product and as a column through an axpy. R stands for the lower triangular
// matrix whose rows are the profiles: the stored triangle if that is the lower one, and otherwise its
// transpose.
#pragma once

#include "blas/level1/elementwise.hpp"
#include "blas/level1/reductions.hpp"
#include "spblas/columns.hpp"

namespace vtr::sparse {

template <Element T>
struct Profile {
    const T* values;
    Index first, length;  // values[0] belongs to index `first`

    Profile without_diagonal() const { return {values, first, length - 1}; }
    T diagonal() const { return load(values + length - 1); }

    // The product of the profile, as a row, with the vector x.
    T times(const T* x) const {
        if constexpr (is_complex<T>) {
            return blas::dot<T>(length, {x + first, 1}, {values, 1}, /*conjugate=*/false);
        } else {
            return blas::dot<T>(length, {x + first, 1}, {values, 1});
        }
    }

    // y += factor times the profile, as a column.
    void add_to(T* y, T factor) const { blas::axpy<T>(length, factor, {values, 1}, {y + first, 1}); }
};

template <Element T, class I>
struct Skyline {
    Index m;
    const T* values;
    const I* pointers;

    Profile<T> profile(Index i) const {
        const Index start = load(pointers + i), length = load(pointers + i + 1) - start;
        return {values + (start - load(pointers)), i + 1 - length, length};
    }
};

// Whether op(A) is R or its transpose.
enum class ProfilesAre { rows, columns };

enum class StoredDiagonal { counts, is_ignored };

// The dense side of C += alpha A B.
template <Element T>
struct SkylineOperands {
    Index n;
    T alpha;
    Matrix<const T> b;
    Matrix<T> c;

    // C += factor S B, where S is zero but for a profile in row i, or in column i.
    VTR_INLINE void add_row(Profile<T> row, Index i, T factor) const {
        for (Index j = 0; j < n; ++j) c.set(i, j, c(i, j) + row.times(b.column(j)) * factor);
    }
    VTR_INLINE void add_column(Profile<T> column, Index i, T factor) const {
        for (Index j = 0; j < n; ++j) column.add_to(c.column(j), factor * b(i, j));
    }
};

template <Element T>
Profile<T> part_that_counts(Profile<T> profile, StoredDiagonal diagonal) {
    return diagonal == StoredDiagonal::counts ? profile : profile.without_diagonal();
}

template <Element T, class I>
void add_triangular_product(const Skyline<T, I> a, ProfilesAre form, StoredDiagonal diagonal,
                            const SkylineOperands<T> dense) {
    for (Index i = 0; i < a.m; ++i) {
        const Profile<T> profile = part_that_counts(a.profile(i), diagonal);
        if (form == ProfilesAre::rows) {
            dense.add_row(profile, i, dense.alpha);
        } else {
            dense.add_column(profile, i, dense.alpha);
        }
    }
}

// The matrix is R - R^T if the profiles are rows, and R^T - R if they are columns.
template <Element T, class I>
void add_antisymmetric_product(const Skyline<T, I> a, ProfilesAre form, const SkylineOperands<T> dense) {
    const T row_factor = form == ProfilesAre::rows ? dense.alpha : zero<T> - dense.alpha;
    for (Index i = 0; i < a.m; ++i) {
        const Profile<T> profile = a.profile(i).without_diagonal();
        if (profile.length < 1) continue;
        dense.add_row(profile, i, row_factor);
        dense.add_column(profile, i, zero<T> - row_factor);
    }
}

template <Element T, class I>
void add_symmetric_product(const Skyline<T, I> a, StoredDiagonal diagonal, const SkylineOperands<T> dense) {
    for (Index i = 0; i < a.m; ++i) {
        const Profile<T> profile = a.profile(i);
        dense.add_row(part_that_counts(profile, diagonal), i, dense.alpha);
        dense.add_column(profile.without_diagonal(), i, dense.alpha);
    }
}

// y := inverse(R) y from the top, or inverse(R^T) y from the bottom. A diagonal that is ignored is all ones.
template <Element T, class I>
void solve_triangle(const Skyline<T, I> a, ProfilesAre form, StoredDiagonal diagonal, T* y) {
    const auto divided = [diagonal](T x, Profile<T> profile) {
        return diagonal == StoredDiagonal::counts ? quotient<division<T>>(x, profile.diagonal()) : x;
    };
    if (form == ProfilesAre::rows) {
        for (Index i = 0; i < a.m; ++i) {
            const Profile<T> row = a.profile(i);
            store(y + i, divided(load(y + i) - row.without_diagonal().times(y), row));
        }
    } else {
        for (Index i = a.m - 1; i >= 0; --i) {
            const Profile<T> column = a.profile(i);
            const T solved = divided(load(y + i), column);
            column.without_diagonal().add_to(y, zero<T> - solved);
            store(y + i, solved);
        }
    }
}

}  // namespace vtr::sparse
