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

// Repeats the steps of the elimination on the n rows of a strip.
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

// Their transposes, from the last step to the first.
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

// L, P and U as callers pass them.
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

// The elimination, which turns A into U. The second superdiagonal takes the place of the subdiagonal.
template <RealElement R>
struct PivotingElimination {
    Index n;
    R* lower;
    R* diagonal;
    R* upper;

    // Makes `count` steps from row `first` on, and records them as the LowerFactor of the rows from there on.
    // Returns the number of steps made, which is smaller if a pivot is zero.
    VTR_INLINE Index make_steps(Index first, Index count, R* multipliers, Index* pivot_rows) const {
        R pivot = load(diagonal + first);
        for (Index step = 0; step < count; ++step) {
            const Index i = first + step;
            const bool has_second_superdiagonal = i < n - 2;
            const R below = load(lower + i);
            const R right = load(upper + i);
            const R next_diagonal = load(diagonal + i + 1);

            R multiplier;
            if (magnitude(pivot) >= magnitude(below)) {
                if (pivot == 0) return step;
                pivot_rows[step] = step + 1;
                multiplier = below / pivot;
                pivot = next_diagonal - multiplier * right;
                if (has_second_superdiagonal) store(lower + i, 0);
            } else {
                pivot_rows[step] = step + 2;
                multiplier = pivot / below;
                pivot = right - multiplier * next_diagonal;
                store(diagonal + i, below);
                store(upper + i, next_diagonal);
                if (has_second_superdiagonal) {
                    const R next_right = load(upper + i + 1);
                    store(lower + i, next_right);
                    store(upper + i + 1, 0 - multiplier * next_right);
                }
            }
            multipliers[step] = multiplier;
            store(diagonal + i + 1, pivot);
        }
        return count;
    }
};

// Solves A X = B. The caller has no room for L, so it is formed and applied to B a few steps at a time.
// Returns 0, or the row, counted from 1, of a zero pivot; B has then had all the steps before it.
template <RealElement R>
Index solve_with_pivoting(const PivotingElimination<R>& a, Index columns, Matrix<R> b) {
    const Index n = a.n;
    if (n < 1) return 0;

    constexpr Index steps_at_a_time = 128;
    R multipliers[steps_at_a_time];
    Index pivot_rows[steps_at_a_time];
    for (Index first = 0; first < n - 1; first += steps_at_a_time) {
        const Index wanted = std::min(steps_at_a_time, n - 1 - first);
        const Index made = a.make_steps(first, wanted, multipliers, pivot_rows);
        for_each_strip(columns, b, [&](auto strip) {
            solve_lower(made + 1, LowerFactor<R>{{multipliers}, pivot_rows}, strip.from_row(first));
        });
        if (made < wanted) return first + made + 1;
    }
    if (load(a.diagonal + n - 1) == 0) return n;

    const UpperFactor<R, ByDivision<R>> u{.diagonal = {a.diagonal}, .first = {a.upper}, .second = {a.lower}};
    for_each_strip(columns, b, [&](auto strip) { solve_upper<Op::none>(n, u, strip); });
    return 0;
}

}  // namespace vtr::lapack
