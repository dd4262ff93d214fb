// The symmetric and Hermitian routines of level 3 on the recursion of halving.hpp. A block on the diagonal is
// a full square for a moment, on the stack, so that the matrix product can serve it too.
#include "blas/level3/symmetric.hpp"

#include "blas/level1/elementwise.hpp"
#include "blas/level3/halving.hpp"

namespace vtr::blas {
namespace {

// The recursion stops at this order, so a block handed to a leaf always fits a Square. At 24, a
// square of Complex<double> holds 576 values instead of 1024, which bounds the stack that a leaf
// takes.
template <Element T>
constexpr Index leaf_size = std::same_as<T, Complex<double>> ? 24 : 32;

template <Element T>
struct Square {
    alignas(64) T values[leaf_size<T> * leaf_size<T>];

    // Columns lie n apart, not leaf_size apart, so a small block is contiguous. n must not exceed
    // leaf_size.
    Matrix<T> of_order(Index n) { return {values, n}; }
};

// The lines `range` of C += alpha times the same lines of B, mixed by their diagonal block of A.
template <Element T>
[[gnu::noinline]] void add_diagonal_block(Lines lines, T alpha, const SelfAdjoint<const T>& a, Interval range,
                                          Matrix<const T> b, Matrix<T> c) {
    const Index n = range.size();
    const SelfAdjoint<const T> block = a.from(range.first);
    Square<T> square;
    const Matrix<T> full = square.of_order(n);
    for (Index j = 0; j < n; ++j) {
        const Interval rows = block.rows(j, n);
        for (Index i = rows.first; i < rows.end; ++i) {
            const T value = block.stored(i, j);
            // Each stored element fills two places. In a Hermitian upper triangle, 2 + 3i at (0,
            // 1) puts 2 - 3i at (1, 0).
            full.set(j, i, conj_if(block.hermitian(), value));
            full.set(i, j, value);
        }
        // A Hermitian diagonal is real by definition, so an imaginary part stored there must not
        // enter the product.
        if (block.hermitian()) full.set(j, j, from_real<T>(real_part(full(j, j))));
    }
    // Both halves are now filled in, so the block needs no operation from either side.
    lines.add<T>(alpha, {Op::none, full}, b, range, c, range);
}

template <Element T>
void make_diagonal_real(const SelfAdjoint<T>& c, Index j) {
    c.stored.set(j, j, from_real<T>(real_part(c.stored(j, j))));
}

// C := beta C
template <Element T>
void scale_triangle(Index n, T beta, const SelfAdjoint<T>& c) {
    // Only the stored rows of each column are touched; the other triangle of C keeps its contents.
    for (Index j = 0; j < n; ++j) {
        const Interval rows = c.rows(j, n);
        T* const column = c.stored.at(rows.first, j);
        if (c.hermitian()) {
            // A real beta scales real and imaginary parts alike, so the column is treated as twice
            // as many reals.
            apply_beta(rows.size() * parts_of<T>, real_part(beta), Strided{as_reals(column), 1});
            make_diagonal_real(c, j);
        } else {
            apply_beta(rows.size(), beta, Strided{column, 1});
        }
    }
}

// The matrix product target := alpha X(rows) Y(columns)' + beta target.
template <Element T>
VTR_INLINE Product<T> block_of_terms(const UpdateTerms<T>& terms, Op mirror, Interval rows, Interval columns,
                                     T beta, Matrix<T> target) {
    // Exactly one of the two factors gets the mirror. If x holds X', mirroring it gives X back,
    // and y is already Y'. Block offsets count in the matrix after the operation, so they are the
    // same in both cases.
    const Operand<T> x{terms.mirrored ? mirror : Op::none, terms.x};
    const Operand<T> y_mirrored{terms.mirrored ? Op::none : mirror, terms.y};
    return {.m = rows.size(),
            .n = columns.size(),
            .k = terms.k,
            .alpha = terms.alpha,
            .a = x.block(rows.first, 0),
            .b = y_mirrored.block(0, columns.first),
            .beta = beta,
            .c = target};
}

// Adds the terms to the diagonal block `range` of C.
template <Element T>
[[gnu::noinline]] void update_diagonal_block(const UpdateTerms<T>& terms, const SelfAdjoint<T>& c,
                                             Interval range) {
    const Index n = range.size();
    const bool adds_mirror = terms.rank == Rank::two_k;
    Square<T> square;
    const Matrix<T> p = square.of_order(n);
    // A beta of zero makes the product overwrite the square, which has not been filled before.
    const Product<T> product = block_of_terms(terms, c.mirror(), range, range, zero<T>, p);
    // For rank 2k the whole of P is needed, since P' is read from its other half. For rank k the
    // stored triangle is enough.
    if (adds_mirror) {
        gemm(product);
    } else {
        gemm_for_triangle(c.uplo, product);
    }

    const SelfAdjoint<T> block = c.from(range.first);
    for (Index j = 0; j < n; ++j) {
        const Interval rows = block.rows(j, n);
        for_each_vector<T, 1>(rows.size(), [&](auto at) {
            at.index += rows.first;
            Vec<T> sum = at.load(block.stored.column(j)) + at.load(p.column(j));
            // Place i of row j is P(j, i), which, conjugated if Hermitian, is P'(i, j). One square
            // thus yields both terms.
            if (adds_mirror) sum += conj_if(block.hermitian(), at.load(p.row(j)));
            at.store(block.stored.column(j), sum);
        });
        if (block.hermitian()) make_diagonal_real(block, j);
    }
}

}  // namespace

template <Element T>
void self_adjoint_product(Side side, Index m, Index n, T alpha, const SelfAdjoint<const T>& a,
                          Matrix<const T> b, T beta, Matrix<T> c) {
    if (m <= 0 || n <= 0) return;
    // Beta is dealt with once, for all of C, because every later product adds with a beta of one.
    // With an alpha of zero, A and B are never read.
    apply_beta(m, n, beta, c);
    if (is_zero(alpha)) return;

    const Lines lines = Lines::of(side, m, n);
    const auto add = [&](Interval source, Interval target) {
        // From the left the block has the target as its rows, from the right as its columns, which
        // turns the comparison round. With a lower triangle from the left, source 0..16 and target
        // 16..32 lie below the diagonal, so the block is stored; the opposite direction reads the
        // same elements through the mirror.
        const bool in_upper = (side == Side::left) == (target.first < source.first);
        const bool is_stored = in_upper == (a.uplo == Uplo::upper);
        const Operand<T> whole{is_stored ? Op::none : a.mirror(), a.stored};
        lines.add(alpha, lines.coupling(whole, source.first, target.first), b, source, c, target);
    };
    const auto leaf = [&](Interval range) { add_diagonal_block(lines, alpha, a, range, b, c); };
    // The recursion meets each pair of pieces once, but both couple to each other, so both
    // directions are added here.
    const auto rectangle = [&](Interval first, Interval second) {
        add(first, second);
        add(second, first);
    };
    visit_triangle({0, lines.count}, leaf_size<T>, Visit::ascending, leaf, rectangle);
}

template <Element T>
void self_adjoint_update(Index n, const UpdateTerms<T>& terms, T beta, const SelfAdjoint<T>& c) {
    const bool adds = terms.k > 0 && !is_zero(terms.alpha);
    // Without terms and with a beta of one, C is not touched at all, not even to clear the
    // imaginary parts of a Hermitian diagonal.
    if (n <= 0 || (!adds && is_one(beta))) return;
    scale_triangle(n, beta, c);
    if (!adds) return;

    const auto leaf = [&](Interval range) { update_diagonal_block(terms, c, range); };
    const auto rectangle = [&](Interval rows, Interval columns) {
        const Matrix<T> target = c.stored.block(rows.first, columns.first);
        gemm(block_of_terms(terms, c.mirror(), rows, columns, one<T>, target));
        if (terms.rank == Rank::two_k) {
            // Conjugating P moves the conjugate onto alpha as well: 1 + 2i becomes 1 - 2i.
            // `mirrored` stays valid after the swap, since it describes x and y alike.
            UpdateTerms<T> mirror_image = terms;  // P' = alpha' Y X'
            mirror_image.alpha = conj_if(c.hermitian(), terms.alpha);
            std::swap(mirror_image.x, mirror_image.y);
            gemm(block_of_terms(mirror_image, c.mirror(), rows, columns, one<T>, target));
        }
    };
    // In this order the earlier piece of a rectangle is the rows of its stored half.
    const Visit order = c.uplo == Uplo::upper ? Visit::ascending : Visit::descending;
    // For a lower triangle of order 40 the cut is at 24, and the descending order gives rows
    // 24..40 and columns 0..24, which lie below the diagonal.
    visit_triangle({0, n}, leaf_size<T>, order, leaf, rectangle);
}

#define INSTANTIATE(p, T)                                                                                   \
    template void self_adjoint_product(Side, Index, Index, T, const SelfAdjoint<const T>&, Matrix<const T>, \
                                       T, Matrix<T>);                                                       \
    template void self_adjoint_update(Index, const UpdateTerms<T>&, T, const SelfAdjoint<T>&);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
