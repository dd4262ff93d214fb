// The block solves must give the bits of a substitution that goes element by element in the promised order,
// and their solutions must satisfy the dense system.
#include <vtr/spblas.h>

#include "block_matrices.hpp"

namespace vtr::test {
namespace {

// One variant of the triangular solve. The reference substitutions and the checks take from it
// which entries count and in which order, so a change here moves the expected bits and the
// poisoned entries together.
struct Solve {
    bool by_columns;  // BSC: the stored matrix, read as BSR, is the transpose
    Index base;
    bool lower, unit;

    std::string routine() const {
        return std::string(by_columns ? "?bsc" : "?bsr") + (base == 0 ? "_cspblas_gauss" : "_gauss");
    }

    // Whether entry (i, j) of the matrix is read.
    bool reads(Index i, Index j, Index lb) const {
        // With a unit diagonal the whole diagonal block is skipped, not just its diagonal: for lb
        // 2, entry (1, 0) has 1 / 2 == 0 / 2 and is not read even in a lower solve. With lb 1 the
        // same test works on block indices.
        return !(unit && i / lb == j / lb) && (i == j || lower == (i > j));
    }

    // 0 to n - 1 in the order of the substitution.
    std::vector<Index> steps(Index n) const {
        std::vector<Index> order;
        for (Index k = 0; k < n; ++k) order.push_back(lower ? k : n - 1 - k);
        return order;
    }
};

// Works in place: x holds the right-hand side at first, and the elements already passed hold their
// solution, which later rows read. With one_by_one each term is subtracted at once; otherwise the
// terms outside the diagonal block are summed first, which rounds differently.
template <Element T, class I>
void substitute_by_rows(const Solve& solve, const BlockMatrix<T, I>& a, bool one_by_one, std::vector<T>& x) {
    const Index lb = a.lb;
    for (const Index i : solve.steps(a.m)) {
        for (const Index r : solve.steps(lb)) {
            T& element = x[i * lb + r];
            T sum = zero<T>;
            Index diagonal = 0;
            for (Index p = a.row(i).first; p < a.row(i).end; ++p) {
                // The diagonal block may stand anywhere in its row. A unit solve may find none,
                // but then the index is not used.
                if (a.column(p) == i) diagonal = p;
                if (a.column(p) == i || !solve.reads(i, a.column(p), 1)) continue;
                for (Index c = 0; c < lb; ++c) {
                    const T term = a.entry(p, r, c) * x[a.column(p) * lb + c];
                    if (one_by_one) {
                        element -= term;
                    } else {
                        sum += term;
                    }
                }
            }
            element -= sum;
            if (solve.unit) continue;
            // Within the diagonal block the terms are subtracted singly in both modes. Only
            // elements solved before r are taken, because steps(lb) runs in the direction that
            // reads() allows.
            for (Index c = 0; c < lb; ++c) {
                if (c != r && solve.reads(r, c, lb)) element -= a.entry(diagonal, r, c) * x[i * lb + c];
            }
            element = divided(element, a.entry(diagonal, r, r));
        }
    }
}

// Plain substitution by the columns of the whole matrix.
template <Element T, class I>
void substitute_by_columns(const Solve& solve, const BlockMatrix<T, I>& transpose, std::vector<T>& x) {
    // When column j is reached, x[j] has received all its terms, so it is divided first and then
    // taken out of the remaining elements. The stored matrix is the transpose, hence element (i,
    // j) is asked for as (j, i).
    for (const Index j : solve.steps(x.size())) {
        if (!solve.unit) x[j] = divided(x[j], narrow<T>(transpose(j, j)));
        for (Index i = 0; i < Index(x.size()); ++i) {
            if (i != j && solve.reads(i, j, transpose.lb)) x[i] -= narrow<T>(transpose(j, i)) * x[j];
        }
    }
}

template <Element T, class I>
void check(const Solve& solve, Index order, Index columns) {
    SCOPED_TRACE((testing::Message() << full_name<T, I>(solve.routine())
                                     << (solve.lower ? " lower" : " upper") << (solve.unit ? " unit" : "")
                                     << ", lb " << order << ", nrhs " << columns));
    const Pattern with_diagonal = {{0, 1, 3, 4}, {1}, {0, 1, 2, 3, 4}, {0, 2, 3}, {1, 2, 3, 4}};
    // Block rows 1, 2 and 4 lack their diagonal block while 0 and 3 store one, so a unit solve
    // must both do without it and pass over it.
    const Pattern without = {{0, 1, 3, 4}, {}, {0, 1, 3, 4}, {0, 2, 3}, {1, 2, 3}};
    Random random;
    const BlockMatrix<T, I> a(solve.base, order, solve.unit ? without : with_diagonal, [&](Index i, Index j) {
        if (solve.by_columns) std::swap(i, j);
        if (!solve.reads(i, j, order)) return poison<T>;
        return i == j ? random.value<T>() + number<T>(3) : random.value<T>() * RealOf<T>(0.125);
    });
    const Index rows = a.m * order;
    const DenseMatrix<T, I> before(a.base, rows, columns, random), x = before;
    const I lower = solve.lower ? 2 : 0, nonunit = solve.unit ? 0 : -1;
    a.pass_to(solve.routine(), {&lower, &nonunit, &a.m, &x.n, &a.lb}, {x.data(), x.leading_dimension()});

    const auto expected = before.changed([&](std::vector<T>& column, Index) {
        if (solve.by_columns) {
            substitute_by_columns(solve, a, column);
        } else {
            substitute_by_rows(solve, a, x.row_major, column);
        }
    });
    ASSERT_TRUE(has_elements(x.stored, expected.stored));

    // Entries that are not read become those of the identity, so a unit diagonal block acts as an
    // identity block whatever is stored there.
    const auto element = [&](Index i, Index j) -> Wide {
        if (!solve.reads(i, j, order)) return i == j;
        return solve.by_columns ? a(j, i) : a(i, j);
    };
    for (Index i = 0; i < rows && order <= 5; ++i) {
        const Wide product =
            inner_product(i, 0, rows, element, [&](Index k, Index j) { return widen(x(k, j)); });
        ASSERT_TRUE(is_close(before(i, 0), product, 50));
    }
}

TYPED_TEST(Blocks, SolvesKeepTheirOrderOfOperations) {
    // The bits of the code are by_columns, base, lower and unit from the lowest up: 6 is a lower,
    // non-unit BSR solve with base 1.
    for (int code = 0; code < 16; ++code) {
        const Solve solve{.by_columns = (code & 1) != 0,
                          .base = code >> 1 & 1,
                          .lower = (code & 4) != 0,
                          .unit = (code & 8) != 0};
        for (const Index order : block_orders) {
            for (const Index columns : {1, 11}) {
                if (columns > 1 && order > 9) continue;
                check<TypeParam, int64_t>(solve, order, columns);
                check<TypeParam, int32_t>(solve, order, columns);
            }
        }
    }
}

TEST(BlockSolves, TheSearchForTheDiagonalBlockStaysInsideItsLine) {
    const struct {
        const char* routine;
        Index lower;
        Pattern pattern;
        // Starting from 8 with all blocks 2, a 4 is 8 / 2 and infinity is 8 / 0. In the first case
        // row 0 has only block 1, which serves as the diagonal and is not subtracted as well; 8 -
        // 2 * 4 would give 0.
        std::array<double, 2> expected;
    } cases[] = {
        // The block at which the search stops is taken for the diagonal one.
        {"?bsr_gauss", 0, {{1}, {1}}, {4, 4}},
        {"?bsr_gauss", 1, {{1, 0}, {1, 0}}, {4, 4}},
        {"?bsc_gauss", 0, {{0}, {0}}, {4, 4}},
        // If it finds none, the diagonal is zero.
        {"?bsr_gauss", 1, {{0}, {}}, {4, infinity}},
        {"?bsr_gauss", 0, {{0}, {0}}, {4, infinity}},
        {"?bsc_gauss", 1, {{0}, {0}}, {4, infinity}},
        {"?bsc_gauss", 0, {{1}, {1}}, {infinity, 4}},
    };
    for (const auto& c : cases) {
        const BlockMatrix<double, Index> a(1, 1, c.pattern, [](Index, Index) { return 2.0; });
        const Index nonunit = 1, nrhs = 1;
        std::array<double, 2> x = {8, 8};
        a.pass_to(c.routine, {&c.lower, &nonunit, &a.m, &nrhs, &a.lb}, {x.data()});
        EXPECT_EQ(x, c.expected) << c.routine << ", lower " << c.lower;
    }
}

// The arrays start with row 0, whose position is 1. Row 1 lies before it, at position 0.
TEST(BlockSolves, ALineMayBeStoredBeforeTheFirst) {
    // Positions count from pntrb[0], and val + 1 is passed as the start. Row 0 at position 1 thus
    // uses val[1] = 4 and gives 8 / 4 = 2; row 1 at position 0 lies one before the pointer, uses
    // val[0] = 2 and gives 4.
    const double val[] = {2, 4};
    const Index pntrb[] = {1, 0}, pntre[] = {2, 1}, nonunit = 1, m = 2, one_of_each = 1;
    for (const char* routine : {"?bsr_gauss", "?bsr_cspblas_gauss", "?bsc_gauss", "?bsc_cspblas_gauss"}) {
        const Index base = std::string(routine).ends_with("cspblas_gauss") ? 0 : 1;
        const Index indx[] = {base + 1, base};
        for (const Index lower : {0, 1}) {
            std::array<double, 2> x = {8, 8};
            call(find_function(full_name<double, Index>(routine)),
                 {&lower, &nonunit, &m, &one_of_each, &one_of_each, val + 1, indx + 1, pntrb, pntre, &x, &m});
            EXPECT_EQ(x, (std::array<double, 2>{2, 4})) << routine << ", lower " << lower;
        }
    }
}

template <Element T, class I>
void check_division(Index base, Index order, I nrhs) {
    Random random;
    // Row 0 has its diagonal block twice, at positions 1 and 3, of which the first counts; row 1
    // has none and must stay as it is.
    const Pattern pattern = {{2, 0, 1, 0}, {0, 2}, {2}};
    const BlockMatrix<T, I> a(base, order, pattern,
                              [&](Index i, Index j) { return i == j ? random.value<T>() : poison<T>; });
    const DenseMatrix<T, I> before(base, a.m * order, base == 0 ? std::max<I>(nrhs, 1) : 1, random),
        x = before;
    a.pass_to(base == 0 ? "?bsr_cspblas_invdiag" : "?bsr_invdiag", {&a.m, &nrhs, &a.lb},
              {x.data(), x.leading_dimension()});

    const auto expected = before.changed([&](std::vector<T>& column, Index) {
        // A negative count stops only the zero-based routine; the one-based one still divides its
        // single column.
        if (nrhs == 0 || (nrhs < 0 && base == 0)) return;
        for (Index r = 0; r < order; ++r) {
            column[r] = divided(column[r], a.entry(1, r, r));
            column[2 * order + r] = divided(column[2 * order + r], a.entry(a.row(2).first, r, r));
        }
    });
    EXPECT_TRUE(has_elements(x.stored, expected.stored))
        << "base " << base << ", lb " << order << ", nrhs " << nrhs;
}

TYPED_TEST(Blocks, DivisionTakesTheFirstDiagonalBlockOrNone) {
    for (const Index base : {0, 1}) {
        for (const Index order : {1, 3, 9}) {
            for (const int nrhs : {-3, 0, 1, 11}) {
                check_division<TypeParam, int64_t>(base, order, nrhs);
                check_division<TypeParam, int32_t>(base, order, nrhs);
            }
        }
    }
}

}  // namespace
}  // namespace vtr::test
