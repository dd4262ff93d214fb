// Triangular products and solves, in place. The direction of the walk is all that makes that work: a
// product reaches each element of x while it is still an input, a solve once it is solved.
#include "blas/level2/level2.hpp"
#include "blas/level2/sweep.hpp"

namespace vtr::blas {
namespace {

// Element (i, j) of op(A).
template <Element T>
VTR_INLINE T element_of(const Triangle<T>& a, Index i, Index j) {
    // For the transposed forms the indices swap, so (i, j) must lie in the triangle of op(A), not
    // of A: with A stored as upper, transposed element (2, 0) is read from (0, 2).
    return a.op == Op::none ? a.stored(i, j) : conj_if(a.op == Op::conjugate_transpose, a.stored(j, i));
}

// body(sweep) with the half of the sweep that `op` needs: columns of A are added to x, or are rows of
// op(A) and multiply it.
template <Element T>
VTR_INLINE void with_sweep(const Triangle<T>& a, Strided<T> x, auto body) {
    // The diagonal is left out of the sweeps. The callers treat it themselves, since it may be an
    // implied one that must not be read.
    const auto off_diagonal = a.stored.half(a.uplo, 1);
    const auto choose = [&]<class X>(X v) {
        if (a.op == Op::none) return body(Sweep<T, T, X, Absent>{off_diagonal, v, {}});
        body(Sweep<T, T, Absent, X>{off_diagonal, {}, v, a.op == Op::conjugate_transpose});
    };
    with_unit_steps(choose, x);
}

// Take the upper triangle with rows (2, 3) and (0, 4), x = (1, 2), and groups of one column.
// Column 0 gives x[0] = 2 * 1 = 2. Column 1 still finds its input 2, sets x[1] = 8 and adds 3 * 2
// to x[0], which ends as 8.
template <Element T, class Sweep>
VTR_FLATTEN void multiply(const Triangle<T> a, Strided<T> x, Sweep sweep) {
    for_each_group<Sweep::widest>(a.n, a.is_upper(), [&](Index j, auto count) {
        const auto inputs = values_of<count>([&](int c) { return x[j + c]; });
        const auto own_term = [&](int c) {
            return a.diag == Diag::unit ? inputs[c] : element_of(a, j + c, j + c) * inputs[c];
        };
        // An updating sweep also adds to rows of its own group, so the diagonal terms must be
        // stored before it or they would wipe out those additions. A summing sweep reads the same
        // rows as inputs, so there the store has to wait.
        if constexpr (Sweep::updates) unroll<count>([&](int c) { x.set(j + c, own_term(c)); });
        const auto sums = sweep(j, inputs);
        if constexpr (Sweep::sums) unroll<count>([&](int c) { x.set(j + c, own_term(c) + sums[c].total()); });
    });
}

// The triangle of one group, by substitution.
template <Element T, size_t Count>
VTR_INLINE void solve_group(const Triangle<T>& a, Index j, std::array<T, Count>& x) {
    with_constant<true, false>(a.is_upper(), [&](auto upper) {
        // Substitution starts at the last row of an upper triangle and at the first of a lower
        // one: with Count = 4, step 0 is row 3 or row 0.
        const auto position = [&](int step) { return upper ? Count - 1 - step : step; };
        const Index reach = a.stored.above + a.stored.below;
        unroll<Count>([&](auto step) {
            const int r = position(step);
            unroll<step>([&](int earlier) {
                // A band stores nothing farther than reach from the diagonal, so such elements
                // must not be read. With reach 1, step 3 subtracts just the term of step 2.
                if (step - earlier <= reach)
                    x[r] -= element_of(a, j + r, j + position(earlier)) * x[position(earlier)];
            });
            if (a.diag == Diag::non_unit) x[r] = quotient(x[r], element_of(a, j + r, j + r));
        });
    });
}

template <Element T, class Sweep>
VTR_FLATTEN void solve(const Triangle<T> a, Strided<T> x, Sweep sweep) {
    for_each_group<Sweep::widest>(a.n, !a.is_upper(), [&](Index j, auto count) {
        // The sweep keeps clear of the group's own block, which solve_group handles. The rows are
        // those of the stored A, hence uplo and not is_upper(). For n = 10, j = 4 and count = 4
        // they are 0 to 3 or 8 to 9.
        sweep.a.all_rows = a.uplo == Uplo::upper ? Rows{0, j} : Rows{j + count, a.n};
        auto group = values_of<count>([&](int c) { return x[j + c]; });
        // Sums bring in the unknowns solved earlier, so they come before solve_group. Updates
        // carry the new solutions to the rows still unsolved, so they come after it, negated
        // because the sweep adds.
        if constexpr (Sweep::sums) {
            const auto sums = sweep(j, group);
            unroll<count>([&](int c) { group[c] -= sums[c].total(); });
        }
        solve_group(a, j, group);
        unroll<count>([&](int c) { x.set(j + c, group[c]); });
        if constexpr (Sweep::updates) sweep(j, values_of<count>([&](int c) { return -group[c]; }));
    });
}

}  // namespace

template <Element T>
void triangular_product(const Triangle<T>& a, Strided<T> x) {
    with_sweep(a, x, [&](auto sweep) { multiply(a, x, sweep); });
}

template <Element T>
void triangular_solve(const Triangle<T>& a, Strided<T> x) {
    with_sweep(a, x, [&](auto sweep) { solve(a, x, sweep); });
}

// Multiplies a slice of op(A), rows high and n wide, by the vector all. The slice is a triangle
// beside a rectangle of n - rows columns: the triangle stands left if op(A) is upper, right if
// lower. On entry x must hold the triangle's inputs.
template <Element T>
void triangular_slice(Uplo uplo, Op op, Diag diag, Index rows, Index n, Matrix<const T> block, const T* all,
                      Strided<T> x) {
    if (n <= 0) return;
    const Index others = n - rows;
    const bool upper = (uplo == Uplo::upper) == (op == Op::none);
    const auto from_column = [&](Index j) { return Operand<T>{op, block}.block(0, j).stored; };
    triangular_product<T>(
        {uplo, op, diag, rows, Columns<const T>::triangle(uplo, rows, from_column(upper ? 0 : others))}, x);

    // Height and width are those of the stored rectangle. With rows = 2, n = 5 and op(A) upper,
    // first is 2 and the rectangle is 2 by 3 for Op::none, 3 by 2 otherwise.
    const Index first = upper ? rows : 0, height = op == Op::none ? rows : others,
                width = rows + others - height;
    // This adds to x, so it must follow the triangular product, which overwrites x. If rows equals
    // n the rectangle is empty and general_product returns at once.
    general_product<T, T>(op, width, one<T>, Columns<const T>::dense(height, width, from_column(first)),
                          {all + first, 1}, one<T>, x);
}

#define INSTANTIATE(p, T)                                             \
    template void triangular_product(const Triangle<T>&, Strided<T>); \
    template void triangular_solve(const Triangle<T>&, Strided<T>);   \
    template void triangular_slice(Uplo, Op, Diag, Index, Index, Matrix<const T>, const T*, Strided<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
