// The tridiagonal routines as scalar loops on one column, as plain_loops.hpp has the dense ones.
#pragma once

#include "lapack/plain_loops.hpp"

namespace vtr::plain {

// With a column b, the inward sweeps of dtsvb too.
template <Element T>
Index dttrfb(Index n, T* dl, T* d, const T* du, T* b = nullptr) {
    const auto invert = [&](Index i) {
        // The second test catches NaN, which differs from itself. A pivot that passes is replaced
        // by its reciprocal, so the solves multiply by d.
        if (is_zero(d[i]) || !(d[i] == d[i])) return false;
        d[i] = quotient < sizeof(T) == 16 ? Division::by_reciprocal : Division::twice > (one<T>, d[i]);
        return true;
    };
    // Elimination runs from both ends to this row. For n = 5 it takes rows 0, 4, 1, 3 and then 2.
    const Index meeting = n / 2;
    for (Index i = 0, j = n - 1; i < meeting; ++i, --j) {
        if (!invert(i)) return i + 1;
        dl[i] = dl[i] * d[i];
        d[i + 1] -= dl[i] * du[i];
        if (b) b[i + 1] -= b[i] * dl[i];

        // Happens for even n only, where the lower half is one row shorter: n = 4 takes rows 0, 3,
        // 1 and then 2.
        if (j == meeting) break;
        if (!invert(j)) return j + 1;
        dl[j - 1] = dl[j - 1] * d[j];
        d[j - 1] -= dl[j - 1] * du[j - 1];
        // Below the meeting row b is scaled on the way in, above it only on the way out, so
        // substitute_outward multiplies by d in its first loop alone.
        if (b) {
            b[j] = b[j] * d[j];
            b[j - 1] -= du[j - 1] * b[j];
        }
    }
    if (!invert(meeting)) return meeting + 1;
    if (b) b[meeting] = b[meeting] * d[meeting];
    return 0;
}

// The outward sweeps of dtsvb and of dttrsb.
template <Element T>
void substitute_outward(Index n, const T* dl, const T* d, const T* du, T* b) {
    // Both loops start next to the middle element, which must hold its final value by now. They
    // share nothing else.
    for (Index i = n / 2 - 1; i >= 0; --i) b[i] = (b[i] - du[i] * b[i + 1]) * d[i];
    for (Index i = n / 2 + 1; i < n; ++i) b[i] -= dl[i - 1] * b[i - 1];
}

template <Element T>
void dttrsb(Index n, const T* dl, const T* d, const T* du, T* b, bool bottom_term_first) {
    const Index meeting = n / 2;
    const auto top_sweep = [&] {
        for (Index i = 1; i <= meeting; ++i) b[i] -= dl[i - 1] * b[i - 1];
    };
    // The two inward sweeps meet only in b[meeting], where each subtracts a term. The flag sets
    // which term goes first, and so how the result rounds.
    if (!bottom_term_first) top_sweep();
    for (Index i = n - 1; i > meeting; --i) {
        b[i] = b[i] * d[i];
        b[i - 1] -= du[i - 1] * b[i];
    }
    if (bottom_term_first) top_sweep();
    b[meeting] = b[meeting] * d[meeting];
    substitute_outward(n, dl, d, du, b);
}

// dl and du as dttrfb leaves them.
template <bool Conjugate, Element T>
void dttrsb_transposed(Index n, const T* dl, const T* d, const T* du, T* b) {
    for (Index i = n - 1; i > n / 2; --i) b[i - 1] -= conj_if<Conjugate>(dl[i - 1]) * b[i];
    b[0] = b[0] * conj_if<Conjugate>(d[0]);
    // One loop does two jobs: up to n / 2 it finishes the elimination from the top, and beyond
    // that it substitutes outward to the bottom.
    for (Index i = 1; i < n; ++i)
        b[i] = (b[i] - conj_if<Conjugate>(du[i - 1]) * b[i - 1]) * conj_if<Conjugate>(d[i]);
    for (Index i = n / 2 - 1; i >= 0; --i) b[i] -= conj_if<Conjugate>(dl[i]) * b[i + 1];
}

// Records the steps in `multipliers` and `ipiv` too, if they are given, which makes factors for gtts2.
template <Element T>
Index gtsv(Index n, Index nrhs, T* dl, T* d, T* du, Array<T> b, T* multipliers = nullptr,
           Index* ipiv = nullptr) {
    for (Index i = 0; i < n - 1; ++i) {
        // Equal magnitudes stay in place. A NaN on either side fails the test and leads to an
        // exchange.
        const bool stays = magnitude(d[i]) >= magnitude(dl[i]);
        if (stays && is_zero(d[i])) return i + 1;
        const T factor = stays ? quotient(dl[i], d[i]) : quotient(d[i], dl[i]);
        if (stays) {
            d[i + 1] -= factor * du[i];
            // From here on dl[i] holds the second superdiagonal, which fills in when rows are
            // exchanged. It has n - 2 elements, hence the test.
            if (i < n - 2) dl[i] = zero<T>;
        } else {
            d[i] = dl[i];
            std::swap(du[i], d[i + 1]);
            d[i + 1] -= factor * du[i];
            if (i < n - 2) {
                dl[i] = du[i + 1];
                // Subtracting from zero is not the same as a minus sign: a product of +0 gives +0
                // here, where negation would give -0.
                du[i + 1] = zero<T> - factor * dl[i];
            }
        }
        for (Index j = 0; j < nrhs; ++j) {
            if (!stays) std::swap(b(i, j), b(i + 1, j));
            b(i + 1, j) -= factor * b(i, j);
        }
        // Needs `ipiv` as well, since both are written. The index is 1-based, i + 1 for no
        // exchange and i + 2 for one.
        if (multipliers) {
            multipliers[i] = factor;
            ipiv[i] = stays ? i + 1 : i + 2;
        }
    }
    // Without this last pivot there is no back substitution, and b is left as the elimination made
    // it.
    if (is_zero(d[n - 1])) return n;
    for (Index j = 0; j < nrhs; ++j) {
        for (Index i = n - 1; i >= 0; --i) {
            T sum = b(i, j);
            if (i + 1 < n) sum -= du[i] * b(i + 1, j);
            if (i + 2 < n) sum -= dl[i] * b(i + 2, j);
            b(i, j) = quotient(sum, d[i]);
        }
    }
    return 0;
}

// The type of the reciprocals in gtts2, and the product with one of them.
template <Element T>
using Reciprocal = std::conditional_t<is_complex<T>, Complex<double>, T>;

template <Element To, Element From>
To converted(From x) {
    if constexpr (is_complex<To>) {
        return {RealOf<To>(x.re), RealOf<To>(x.im)};
    } else {
        return x;
    }
}

template <Element T>
Reciprocal<T> reciprocal(T d) {
    return quotient(one<Reciprocal<T>>, converted<Reciprocal<T>>(d));
}

// For complex types the product is formed in double precision and rounded to T at the end. Real
// types multiply in their own precision.
template <Element T>
T times_reciprocal(T x, Reciprocal<T> r) {
    return converted<T>(converted<Reciprocal<T>>(x) * r);
}

// divide(i, x) is x / d(i), by whichever way.
template <Element T, class Divide>
void gtts2(Index n, const T* dl, Divide divide, const T* du, const T* du2, const Index* ipiv, T* b) {
    for (Index i = 0; i < n - 1; ++i) {
        // Any value but i + 1 means an exchange with the next row.
        if (ipiv[i] != i + 1) std::swap(b[i], b[i + 1]);
        b[i + 1] -= dl[i] * b[i];
    }
    b[n - 1] = divide(n - 1, b[n - 1]);
    if (n > 1) b[n - 2] = divide(n - 2, b[n - 2] - du[n - 2] * b[n - 1]);
    for (Index i = n - 3; i >= 0; --i) b[i] = divide(i, (b[i] - du[i] * b[i + 1]) - du2[i] * b[i + 2]);
}

template <Element T, class Divide>
void gtts2_transposed(bool conjugate, Index n, const T* dl, Divide divide, const T* du, const T* du2,
                      const Index* ipiv, T* b) {
    for (Index i = 0; i < n; ++i) {
        if (i >= 1) b[i] -= conj_if(conjugate, du[i - 1]) * b[i - 1];
        if (i >= 2) b[i] -= conj_if(conjugate, du2[i - 2]) * b[i - 2];
        b[i] = divide(i, b[i]);
    }
    // Undoes the forward steps of gtts2 in reverse, so the exchange follows the subtraction here.
    for (Index i = n - 2; i >= 0; --i) {
        b[i] -= conj_if(conjugate, dl[i]) * b[i + 1];
        if (ipiv[i] != i + 1) std::swap(b[i], b[i + 1]);
    }
}

template <Element T>
T divided_by_real(T x, RealOf<T> d) {
    if constexpr (is_complex<T>) {
        return {x.re / d, x.im / d};
    } else {
        return x / d;
    }
}

// Solves with unit bidiagonal factors around a real diagonal. `upper` decides which of the two
// sweeps conjugates e, and for real types it changes nothing.
template <Element T, class Divide>
void ptts2(bool upper, Index n, Divide divide, const T* e, T* b) {
    for (Index i = 0; i < n - 1; ++i) b[i + 1] -= conj_if(upper, e[i]) * b[i];
    b[n - 1] = divide(n - 1, b[n - 1]);
    for (Index i = n - 2; i >= 0; --i) b[i] = divide(i, b[i]) - conj_if(!upper, e[i]) * b[i + 1];
}

}  // namespace vtr::plain
