// Products and solves in skyline storage, which <vtr/spblas/skyline.h> draws. A profile is a dense vector, so
// it acts as a row through a dot product and as a column through an axpy. R stands for the lower triangular
// matrix whose rows are the profiles: the stored triangle if that is the lower one, and otherwise its
// transpose.
#pragma once

#include "blas/level1/elementwise.hpp"
#include "blas/level1/reductions.hpp"
#include "common/prefetch.hpp"
#include "spblas/columns.hpp"

namespace vtr::sparse {

template <Element T>
void add_to_element(T* y, Index i, T term) {
    store(y + i, load(y + i) + term);
}

template <Element T>
struct Profile {
    // Up to this length a plain loop is done before the vector kernels have started.
    static constexpr Index longest_for_plain_loop = 7;

    const T* values;
    Index first, length;  // values[0] belongs to index `first`

    Profile without_diagonal() const { return {values, first, length - 1}; }
    T diagonal() const { return load(values + length - 1); }

    // The product of the profile, as a row, with the vector x.
    VTR_INLINE T times(const T* x) const {
        if (length <= longest_for_plain_loop) {
            T sum = zero<T>;
            for (Index k = 0; k < length; ++k) sum += load(x + first + k) * load(values + k);
            return sum;
        }
        if constexpr (is_complex<T>) {
            return blas::dot<T>(length, {x + first, 1}, {values, 1}, /*conjugate=*/false);
        } else {
            return blas::dot<T>(length, {x + first, 1}, {values, 1});
        }
    }

    // y += factor times the profile, as a column. Unlike in axpy, a factor of zero is no shortcut: a NaN
    // must reach the result whichever triangle is stored.
    VTR_INLINE void add_to(T* y, T factor) const {
        if (length > longest_for_plain_loop) {
            blas::add_multiple(length, factor, values, y + first);
        } else {
            for (Index k = 0; k < length; ++k) add_to_element(y, first + k, load(values + k) * factor);
        }
    }

    // Both of these in one pass over the profile.
    VTR_INLINE T times_and_add_to(const T* x, T* y, T factor) const {
        if (length <= longest_for_plain_loop) {
            T sum = zero<T>;
            for (Index k = 0; k < length; ++k) {
                const T element = load(values + k);
                sum += load(x + first + k) * element;
                add_to_element(y, first + k, element * factor);
            }
            return sum;
        }
        const auto term = [*this, x, y, factors = Vec<T>::broadcast(factor)](auto at) {
            const Vec<T> elements = at.load(values);
            at.store(y + first, at.load(y + first) + elements * factors);
            return at.load(x + first) * elements;
        };
        return ordered_sum<T, SumRule<2 * Vec<T>::lanes, fold::Halves>>(length, term);
    }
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

    // The prefetch_length of a solve that starts at the last profile.
    VTR_INLINE Index length_to_prefetch() const {
        return m > 0 ? prefetch_length<T>(load(pointers + m) - load(pointers), m) : 0;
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
};

// body(i, profile i, x, y) for every profile and every pair of columns x of B and y of C. A strip of profiles
// meets all columns while it is in the cache, and each column takes the profiles in ascending order.
template <Element T, class I, class Body>
VTR_INLINE void for_each_profile(const Skyline<T, I> a, const SkylineOperands<T>& dense, Body body) {
    constexpr Index profiles_in_a_strip = 32;
    for_each_block(a.m, profiles_in_a_strip, [&](Index first, Index count) {
        for (Index j = 0; j < dense.n; ++j) {
            const T* const x = dense.b.column(j);
            T* const y = dense.c.column(j);
            for (Index i = first; i < first + count; ++i) body(i, a.profile(i), x, y);
        }
    });
}

template <Element T, class I>
VTR_KERNEL void add_triangular_product(const Skyline<T, I> a, ProfilesAre form, StoredDiagonal diagonal,
                                       const SkylineOperands<T> dense) {
    for_each_profile(a, dense, [&](Index i, Profile<T> whole, const T* x, T* y) {
        const Profile<T> profile = diagonal == StoredDiagonal::counts ? whole : whole.without_diagonal();
        if (form == ProfilesAre::rows) {
            add_to_element(y, i, profile.times(x) * dense.alpha);
        } else {
            profile.add_to(y, dense.alpha * load(x + i));
        }
    });
}

// The matrix is R - R^T if the profiles are rows, and R^T - R if they are columns.
template <Element T, class I>
VTR_KERNEL void add_antisymmetric_product(const Skyline<T, I> a, ProfilesAre form,
                                          const SkylineOperands<T> dense) {
    const T row_factor = form == ProfilesAre::rows ? dense.alpha : zero<T> - dense.alpha;
    const T column_factor = zero<T> - row_factor;
    for_each_profile(a, dense, [&](Index i, Profile<T> profile, const T* x, T* y) {
        if (profile.length <= 1) return;
        const T sum = profile.without_diagonal().times_and_add_to(x, y, column_factor * load(x + i));
        add_to_element(y, i, sum * row_factor);
    });
}

template <Element T, class I>
VTR_KERNEL void add_symmetric_product(const Skyline<T, I> a, StoredDiagonal diagonal,
                                      const SkylineOperands<T> dense) {
    for_each_profile(a, dense, [&](Index i, Profile<T> profile, const T* x, T* y) {
        const T x_i = load(x + i);
        T sum = profile.without_diagonal().times_and_add_to(x, y, x_i * dense.alpha);
        if (diagonal == StoredDiagonal::counts) sum += x_i * profile.diagonal();
        add_to_element(y, i, sum * dense.alpha);
    });
}

// y := inverse(R) y from the top, or inverse(R^T) y from the bottom. A diagonal that is ignored is all ones.
template <Element T, class I>
VTR_KERNEL void solve_triangle(const Skyline<T, I> a, ProfilesAre form, StoredDiagonal diagonal, T* y) {
    const auto divided = [diagonal](T x, Profile<T> profile) {
        return diagonal == StoredDiagonal::counts ? quotient<division<T>>(x, profile.diagonal()) : x;
    };
    if (form == ProfilesAre::rows) {
        for (Index i = 0; i < a.m; ++i) {
            const Profile<T> row = a.profile(i);
            store(y + i, divided(load(y + i) - row.without_diagonal().times(y), row));
        }
    } else {
        const Index prefetched = a.length_to_prefetch();
        for (Index i = a.m - 1; i >= 0; --i) {
            const Profile<T> column = a.profile(i);
            prefetch_before(column.values, prefetched);
            const T solved = divided(load(y + i), column);
            column.without_diagonal().add_to(y, zero<T> - solved);
            store(y + i, solved);
        }
    }
}

}  // namespace vtr::sparse
