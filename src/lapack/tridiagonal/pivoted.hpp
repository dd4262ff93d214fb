// Tridiagonal systems with partial pivoting, A = P L U: the solve with given factors (gtts2), and the
// elimination that solves as it goes (gtsv). Exchanges of neighbouring rows give U a second superdiagonal.
#pragma once

#include "lapack/tridiagonal/diagonal.hpp"

namespace vtr::lapack {

// L and P. Step i exchanges the rows i and i + 1 or not, and then subtracts a multiple of the first from the
// second.
template <Element T>
struct LowerFactor {
    Coefficients<T> multipliers;
    const Index* pivot_rows;  // counted from 1

    bool exchanges(Index i) const { return load(pivot_rows + i) != i + 1; }
};

// U. Its diagonal is a way to divide: ByDivision or ByReciprocals.
template <Element T, class Diagonal>
struct UpperFactor {
    Diagonal diagonal;
    Coefficients<T> first;   // U(i, i + 1)
    Coefficients<T> second;  // U(i, i + 2)
};

template <Element T, int Width>
VTR_FLATTEN void solve_lower(Index n, LowerFactor<T> l, Strip<T, Width> b) {
    auto current = b[0];
    for (Index i = 0; i < n - 1; ++i) {
        const auto next = b[i + 1];
        if (l.exchanges(i)) {
            b.set(i, next);
            current = current - l.multipliers[i] * next;
        } else {
            b.set(i, current);
            current = next - l.multipliers[i] * current;
        }
    }
    b.set(n - 1, current);
}

template <Element T, int Width>
VTR_FLATTEN void solve_lower_transposed(Index n, LowerFactor<T> l, Strip<T, Width> b) {
    auto current = b[n - 1];
    for (Index i = n - 2; i >= 0; --i) {
        const auto updated = b[i] - l.multipliers[i] * current;
        if (l.exchanges(i)) {
            b.set(i + 1, updated);
        } else {
            b.set(i + 1, current);
            current = updated;
        }
    }
    b.set(0, current);
}

// Solves with U from the last row up, or with its transpose from the first row down.
template <Op O, Element T, class Diagonal, int Width>
VTR_FLATTEN void solve_upper(Index n, UpperFactor<T, Diagonal> u, Strip<T, Width> b) {
    const auto row_of = [&](Index step) { return O == Op::none ? n - 1 - step : step; };
    // The element that joins row i to the row solved `distance` steps earlier stands in the upper of the two.
    const auto joining = [](Index i, Index distance) { return O == Op::none ? i : i - distance; };
    const auto finish = [&](Index i, const Row<T, Width>& sum) {
        const auto solution = u.diagonal.divide(i, sum);
        b.set(i, solution);
        return solution;
    };

    auto before_last = finish(row_of(0), b[row_of(0)]);
    if (n == 1) return;
    auto last = finish(row_of(1), b[row_of(1)] - u.first[joining(row_of(1), 1)] * before_last);
    for (Index step = 2; step < n; ++step) {
        const Index i = row_of(step);
        const auto sum = (b[i] - u.first[joining(i, 1)] * last) - u.second[joining(i, 2)] * before_last;
        before_last = last;
        last = finish(i, sum);
    }
}

template <Element T>
struct PivotedFactors {
    Index n;
    const T* multipliers;
    const T* diagonal;
    const T* first_superdiagonal;
    const T* second_superdiagonal;
    const Index* pivot_rows;
};

// Solves op(A) X = B.
template <Element T>
void solve_with_pivoted_factors(Op op, const PivotedFactors<T>& a, Index columns, Matrix<T> b) {
    if (a.n < 1 || columns < 1) return;
    const bool conjugated = op == Op::conjugate_transpose;
    const LowerFactor<T> l{{a.multipliers, conjugated}, a.pivot_rows};

    with_best_division(
        a.n, columns, ByDivision<T>{a.diagonal, conjugated}, [&]<class Diagonal>(Diagonal diagonal) {
            const UpperFactor<T, Diagonal> u{
                diagonal, {a.first_superdiagonal, conjugated}, {a.second_superdiagonal, conjugated}};
            for_each_strip(columns, b, [&](auto strip) {
                if (op == Op::none) {
                    solve_lower(a.n, l, strip);
                    solve_upper<Op::none>(a.n, u, strip);
                } else {
                    solve_upper<Op::transpose>(a.n, u, strip);
                    solve_lower_transposed(a.n, l, strip);
                }
            });
        });
}

// Turns A into U and applies the same steps to B. The second superdiagonal takes the place of the
// subdiagonal, so the multipliers are kept nowhere. Returns 0, or the row, counted from 1, of a zero pivot.
template <RealElement R>
Index eliminate_with_pivoting(Index n, R* lower, R* diagonal, R* upper, Index columns, Matrix<R> b) {
    R pivot = load(diagonal);
    for (Index i = 0; i < n - 1; ++i) {
        const bool has_second_superdiagonal = i < n - 2;
        const R below = load(lower + i);
        const R right = load(upper + i);
        const R next_diagonal = load(diagonal + i + 1);

        if (magnitude(pivot) >= magnitude(below)) {
            if (pivot == 0) return i + 1;
            const R multiplier = below / pivot;
            pivot = next_diagonal - multiplier * right;
            if (has_second_superdiagonal) store(lower + i, 0);
            for (Index j = 0; j < columns; ++j) b.set(i + 1, j, b(i + 1, j) - multiplier * b(i, j));
        } else {
            const R multiplier = pivot / below;
            pivot = right - multiplier * next_diagonal;
            store(diagonal + i, below);
            store(upper + i, next_diagonal);
            if (has_second_superdiagonal) {
                const R next_right = load(upper + i + 1);
                store(lower + i, next_right);
                store(upper + i + 1, 0 - multiplier * next_right);
            }
            for (Index j = 0; j < columns; ++j) {
                const R in_pivot_row = b(i + 1, j);
                b.set(i + 1, j, b(i, j) - multiplier * in_pivot_row);
                b.set(i, j, in_pivot_row);
            }
        }
        store(diagonal + i + 1, pivot);
    }
    return pivot == 0 ? n : 0;
}

// Solves A X = B, with the result of `eliminate_with_pivoting`.
template <RealElement R>
Index solve_with_pivoting(Index n, R* lower, R* diagonal, R* upper, Index columns, Matrix<R> b) {
    if (n < 1) return 0;
    const Index zero_pivot = eliminate_with_pivoting(n, lower, diagonal, upper, columns, b);
    if (zero_pivot != 0) return zero_pivot;

    const UpperFactor<R, ByDivision<R>> u{.diagonal = {diagonal}, .first = {upper}, .second = {lower}};
    for_each_strip(columns, b, [&](auto strip) { solve_upper<Op::none>(n, u, strip); });
    return 0;
}

}  // namespace vtr::lapack
