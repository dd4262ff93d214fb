// The dense LAPACK routines as scalar loops that take one column or one sum at a time, with every rounding
// where the library promises it. The tests compare bits with them, and the benchmarks times.
#pragma once

#include <algorithm>
#include <limits>

#include "common/complex.hpp"

namespace vtr::plain {

// A column-major matrix whose elements are aligned.
template <class T>
struct Array {
    T* data;
    // Elements from one column's start to the next: with ld 5, element (2, 3) is data[17].
    Index ld;

    T& operator()(Index i, Index j) const { return data[i + j * ld]; }
};

// Applies m - 1 rotations to the rows of each column. Rotation k pairs rows k and k + 1 for plane
// 'v', rows 0 and k + 1 for 't', and rows k and m - 1 for 'b'. Successive pairs share a row, so
// the steps must keep their order. With m below 2 there is no step.
template <Element T>
void lasr(char plane, char direction, Index m, Index n, const RealOf<T>* c, const RealOf<T>* s, Array<T> a) {
    for (Index j = 0; j < n; ++j) {
        for (Index step = 0; step < m - 1; ++step) {
            const Index k = direction == 'f' ? step : m - 2 - step;
            T& upper = a(plane == 't' ? 0 : k, j);
            T& lower = a(plane == 'b' ? m - 1 : k + 1, j);
            const T x = upper, y = lower;
            upper = c[k] * x + s[k] * y;
            lower = c[k] * y - s[k] * x;
        }
    }
}

template <Element T>
void lartv(Index n, T* x, Index incx, T* y, Index incy, const RealOf<T>* c, const T* s, Index incc) {
    for (Index i = 0; i < n; ++i) {
        // Both elements are read before either is written, since the second formula needs the old
        // x. With an increment of 0 the same element is rotated again for each i, so the pairs
        // can't be reordered.
        const T u = x[i * incx], v = y[i * incy];
        x[i * incx] = c[i * incc] * u + s[i * incc] * v;
        y[i * incy] = c[i * incc] * v - conj(s[i * incc]) * u;
    }
}

// rot2 and rot3 on the columns of A; w holds w2 and w3.
template <int Order, Element T>
void rot(Index n, Array<T> a, T tau, const T* w) {
    for (Index i = 0; i < n; ++i) {
        T sum = a(i, 0);
        for (int j = 1; j < Order; ++j) sum += w[j - 1] * a(i, j);
        // One product with tau serves every column: the first has a weight of 1, the others take s
        // times the conjugate of their weight.
        const T s = tau * sum;
        a(i, 0) -= s;
        for (int j = 1; j < Order; ++j) a(i, j) -= s * conj(w[j - 1]);
    }
}

// `multiples` is room for as many elements as v has.
template <bool FromLeft, Element T>
void larfx(Index order, Index lines, const T* v, T tau, Array<T> c, T* multiples) {
    // Swaps the indices so that one loop covers both sides: a line is a column of C from the left
    // and a row from the right.
    const auto at = [=](Index i, Index line) -> T& { return FromLeft ? c(i, line) : c(line, i); };
    // The reflector is then the single number 1 - tau v conj(v). It is formed first and multiplied
    // once, which rounds differently from the general path, and `multiples` stays unwritten.
    if (order == 1) {
        const T factor = one<T> - (tau * v[0]) * conj(v[0]);
        for (Index line = 0; line < lines; ++line) at(0, line) = factor * at(0, line);
        return;
    }
    // From the right the conjugate belongs here, from the left in the sum below. Both give the
    // reflector I - tau v v^H.
    for (Index i = 0; i < order; ++i) multiples[i] = tau * conj_if<!FromLeft>(v[i]);
    for (Index line = 0; line < lines; ++line) {
        T sum = conj_if<FromLeft>(v[0]) * at(0, line);
        for (Index i = 1; i < order; ++i) sum += conj_if<FromLeft>(v[i]) * at(i, line);
        for (Index i = 0; i < order; ++i) at(i, line) -= multiples[i] * sum;
    }
}

// LU factorization in place with complete pivoting. ipiv and jpiv get 1-based indices, and their
// last entries are not written because the last step exchanges nothing. The result is 0, or the
// 1-based index of the last pivot that had to be replaced.
template <Element T>
Index getc2(Index n, Array<T> a, Index* ipiv, Index* jpiv) {
    using Limits = std::numeric_limits<RealOf<T>>;
    RealOf<T> smallest = 0;
    Index info = 0;
    for (Index k = 0; k < n; ++k) {
        if (k < n - 1) {
            RealOf<T> largest = 0;
            Index row = k, column = k;
            for (Index j = k; j < n; ++j) {
                for (Index i = k; i < n; ++i) {
                    // With >= the last of several equal elements wins, counted down the columns
                    // from left to right. A NaN fails the comparison and is not chosen.
                    if (magnitude(a(i, j)) >= largest) {
                        largest = magnitude(a(i, j));
                        row = i;
                        column = j;
                    }
                }
            }
            // The bound comes from the largest element of the whole matrix and is set once. For n
            // = 1 it stays 0, so a lone pivot is kept even if it is zero.
            if (k == 0) smallest = std::max(Limits::epsilon() * largest, Limits::min() / Limits::epsilon());
            for (Index j = 0; j < n; ++j) std::swap(a(k, j), a(row, j));
            for (Index i = 0; i < n; ++i) std::swap(a(i, k), a(i, column));
            ipiv[k] = row + 1;
            jpiv[k] = column + 1;
        }
        if (magnitude(a(k, k)) < smallest) {
            a(k, k) = from_real<T>(smallest);
            info = k + 1;
        }
        for (Index i = k + 1; i < n; ++i) a(i, k) = quotient(a(i, k), a(k, k));
        for (Index j = k + 1; j < n; ++j) {
            const T factor = a(k, j);
            // The skip shows in the results: an infinite a(i, k) times a zero factor would make
            // the element NaN.
            if (is_zero(factor)) continue;
            for (Index i = k + 1; i < n; ++i) a(i, j) -= a(i, k) * factor;
        }
    }
    return info;
}

// Cholesky factorization of one triangle. Column j of the lower factor, or row j of the upper one,
// first subtracts the products of all finished ones and is then scaled by the reciprocal of its
// pivot.
template <bool Upper, Element T>
Index potrf(Index n, Array<T> a) {
    for (Index j = 0; j < n; ++j) {
        for (Index i = j; i < n; ++i) {
            T& element = Upper ? a(j, i) : a(i, j);
            T sum = element;
            for (Index k = 0; k < j; ++k) sum -= Upper ? conj(a(k, j)) * a(k, i) : a(i, k) * conj(a(j, k));
            element = sum;
        }
        const RealOf<T> pivot = real_part(a(j, j));
        a(j, j) = from_real<T>(pivot > 0 ? std::sqrt(pivot) : pivot);
        // Written this way round so that NaN stops it too. The pivot is then stored without a
        // root, and the rest of column or row j holds its sums unscaled.
        if (!(pivot > 0)) return j + 1;
        const RealOf<T> reciprocal = 1 / real_part(a(j, j));
        for (Index i = j + 1; i < n; ++i) {
            T& element = Upper ? a(j, i) : a(i, j);
            element = element * reciprocal;
        }
    }
    return 0;
}

// The steps of sytrf. The rows and columns `first` to end - 1 are those not yet factored.
template <bool Upper, RealElement R>
struct BunchKaufman {
    Array<R> a;
    Index first, end;

    R& symmetric(Index i, Index j) const {
        return Upper ? a(std::min(i, j), std::max(i, j)) : a(std::max(i, j), std::min(i, j));
    }

    // The largest magnitude off the diagonal in column j, and the first row that has it.
    std::pair<R, Index> search(Index j) const {
        std::pair<R, Index> best{0, j};
        for (Index i = first; i < end; ++i) {
            if (i != j && std::abs(symmetric(i, j)) > best.first) best = {std::abs(symmetric(i, j)), i};
        }
        return best;
    }

    // Swaps rows and columns p and q within the stored triangle. Element (p, q) is its own mirror
    // image and stays. The loop spans the whole window, so this has to run before `first` or `end`
    // moves past the pivot.
    void exchange(Index p, Index q) const {
        if (p == q) return;
        for (Index i = first; i < end; ++i) {
            if (i != p && i != q) std::swap(symmetric(i, p), symmetric(i, q));
        }
        std::swap(a(p, p), a(q, q));
    }

    void eliminate_single(Index k) const {
        constexpr Index block = sizeof(R) == 8 ? 8 : 4;
        const R r = 1 / a(k, k);
        for (Index j = first; j < end; ++j) {
            // Rows in full blocks above the diagonal block round as (a r) b, the others as a (r
            // b). With doubles and end = 20, column 13 uses the first form for rows 0 to 7 and the
            // second for 8 to 13; column 17 lies past 16 and uses only the second.
            const Index rows_above_block = Upper && j < round_down(end, block) ? round_down(j, block) : 0;
            const R unscaled = a(j, k), scaled = r * unscaled;
            for (Index i = 0; i < rows_above_block; ++i) a(i, j) -= (a(i, k) * r) * unscaled;
            for (Index i = Upper ? rows_above_block : j; i < (Upper ? j + 1 : end); ++i)
                a(i, j) -= a(i, k) * scaled;
        }
        for (Index i = first; i < end; ++i) a(i, k) *= r;
    }

    // With the columns k and k + 1.
    void eliminate_pair(Index k) const {
        const R off = symmetric(k, k + 1), d22 = a(k, k) / off, d11 = a(k + 1, k + 1) / off;
        const R r = 1 / (a(k, k) * d11 - off);
        // Row j of the two pivot columns is overwritten once column j is done. The later columns
        // must still find their unscaled rows, so the upper case runs from the end upwards and the
        // lower one from the start downwards.
        for (Index step = 0; step < end - first; ++step) {
            const Index j = Upper ? end - 1 - step : first + step;
            const R left = (d11 * a(j, k) - a(j, k + 1)) * r, right = (a(j, k + 1) * d22 - a(j, k)) * r;
            for (Index i = Upper ? 0 : j; i < (Upper ? j + 1 : end); ++i) {
                a(i, j) = (a(i, j) - a(i, k) * left) - a(i, k + 1) * right;
            }
            a(j, k) = left;
            a(j, k + 1) = right;
        }
    }
};

template <bool Upper, RealElement R>
Index sytrf(Index n, Array<R> a, Index* ipiv) {
    const R alpha = R((1 + std::sqrt(17.0)) / 8);
    BunchKaufman<Upper, R> steps{a, 0, n};
    Index info = 0;
    while (steps.first < steps.end) {
        const Index k = Upper ? steps.end - 1 : steps.first;
        const R diagonal = std::abs(a(k, k));
        const auto [column_max, row] = steps.search(k);
        // A NaN on the diagonal fails the comparison, which leaves column_max to decide.
        const bool is_zero_column = (diagonal > column_max ? diagonal : column_max) == 0;
        Index partner = k, size = 1;
        if (!is_zero_column && !(diagonal >= alpha * column_max)) {
            // Say diagonal = 1, column_max = 2 and row_max = 4. Then 1 is below alpha * 2 = 1.28,
            // but not below 1.28 * 0.5 = 0.64, so the pivot stays where it is.
            const R row_max = steps.search(row).first;
            if (!(diagonal >= (alpha * column_max) * (column_max / row_max))) {
                partner = row;
                size = std::abs(a(row, row)) >= row_max * alpha ? 1 : 2;
            }
        }

        const Index later = Upper ? k - size + 1 : k + size - 1;
        steps.exchange(later, partner);
        // A pair is marked by the same negative index in both places. In an upper triangle with k
        // = 4 and partner 1, rows 3 and 1 change places and ipiv[3] = ipiv[4] = -2.
        ipiv[k] = ipiv[later] = size == 1 ? partner + 1 : -(partner + 1);
        // The window shrinks after the exchange and before the elimination, which updates only
        // what is left in it.
        steps.first += Upper ? 0 : size;
        steps.end -= Upper ? size : 0;
        if (is_zero_column) {
            if (info == 0) info = k + 1;
        } else if (size == 1) {
            steps.eliminate_single(k);
        } else {
            steps.eliminate_pair(std::min(k, later));
        }
    }
    return info;
}

// x(i) is x[i incx].
template <Element T>
void spr(bool upper, Index n, T alpha, const T* x, Index incx, T* ap) {
    for (Index j = 0; j < n; ++j) {
        const Index first = upper ? 0 : j, count = upper ? j + 1 : n - j;
        if (!is_zero(x[j * incx])) {
            const T factor = alpha * x[j * incx];
            for (Index i = 0; i < count; ++i) ap[i] += x[(first + i) * incx] * factor;
        }
        // Packed columns have different lengths, for n = 3 they are 1, 2, 3 in the upper case and
        // 3, 2, 1 in the lower. A column skipped for a zero in x must be stepped over all the
        // same.
        ap += count;
    }
}

// The last `width` columns of an upper triangle of order n, or the first of a lower one.
struct Panel {
    bool upper;
    Index n, width;

    Index first_column() const { return upper ? n - width : 0; }
    Index end_column() const { return first_column() + width; }
    Index first_row(Index j) const { return upper ? 0 : j; }
    Index end_row(Index j) const { return upper ? j + 1 : n; }
    bool has(Index i, Index j) const {
        return first_column() <= j && j < end_column() && first_row(j) <= i && i < end_row(j);
    }
    // Columns pair up from the right end of an upper panel, and an odd width leaves its first
    // column single: with n = 7 and width = 3, column 4 is single and 5 and 6 are a pair.
    bool is_paired_upper(Index j) const { return upper && j >= first_column() + width % 2; }
};

// y += alpha S x. Unlike the others, this one rounds in an order of its own.
template <Element T>
void symv_nb(Panel panel, T alpha, Array<T> a, const T* x, T* y) {
    for (Index j = panel.first_column(); j < panel.end_column(); ++j) {
        const T factor = alpha * x[j];
        T sum = zero<T>;
        // Each element off the diagonal is used twice, as itself for y[i] and conjugated for y[j].
        // The diagonal is left out here because it counts once, with its real part alone.
        for (Index i = panel.upper ? 0 : j + 1; i < (panel.upper ? j : panel.n); ++i) {
            y[i] += a(i, j) * factor;
            sum += conj(a(i, j)) * x[i];
        }
        y[j] += real_part(a(j, j)) * factor + alpha * sum;
    }
}

template <Element T>
void syr2_nb(Panel panel, T alpha, const T* x, const T* y, Array<T> a) {
    for (Index j = panel.first_column(); j < panel.end_column(); ++j) {
        const T s = alpha * conj(y[j]), t = conj(alpha * x[j]);
        const Index first = panel.first_row(j), end = panel.end_row(j);
        if (panel.is_paired_upper(j)) {
            // In paired columns the two products are added to each other first, which can give
            // other last bits than adding them to the element one by one.
            for (Index i = first; i < end; ++i) a(i, j) = a(i, j) + (x[i] * s + y[i] * t);
        } else {
            for (Index i = first; i < end; ++i) a(i, j) = (a(i, j) + x[i] * s) + y[i] * t;
        }
        a(j, j) = from_real<T>(real_part(a(j, j)));
    }
}

template <Element T>
void syr2k_nb(Panel panel, Index k, Array<T> a, Array<T> b, Array<T> c) {
    for (Index j = panel.first_column(); j < panel.end_column(); ++j) {
        for (Index i = panel.first_row(j); i < panel.end_row(j); ++i) {
            const bool in_fours = std::same_as<T, Complex<double>> && panel.is_paired_upper(j) && i != j;
            T sum = c(i, j);
            Index l = 0;
            // With k = 6 this takes the products with b for l = 3, 2, 1, 0, then those with a in
            // the same order. The terms 4 and 5 alternate in the loop below.
            for (; in_fours && l + 4 <= k; l += 4) {
                for (Index t = l + 3; t >= l; --t) sum -= a(i, t) * conj(b(j, t));
                for (Index t = l + 3; t >= l; --t) sum -= b(i, t) * conj(a(j, t));
            }
            for (; l < k; ++l) sum = (sum - a(i, l) * conj(b(j, l))) - b(i, l) * conj(a(j, l));
            c(i, j) = sum;
        }
    }
}

}  // namespace vtr::plain
