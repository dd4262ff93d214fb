// The skyline kernels against dense products, for all settings of their switches.
#include "spblas/forms.hpp"

namespace vtr::test::forms {
namespace {

// Holds one random lower triangle twice: dense in `lower` for the reference, and packed row by row
// through `values` and `pointers` for the kernels. `triangle` gives the elements that a setting of
// the switches stands for, and `add_product` multiplies them out.
class SparseSkyline : public EveryForm {
protected:
    static constexpr Index m = 40, n = 3, ldb = m + 5, ldc = m + 2;
    using Elements = std::function<Number(Index, Index)>;

    Number lower[m][m] = {};  // its rows are the profiles
    // Counting starts at 5, so row i begins at element pointers[i] - 5 of what `values` builds.
    Integers pointers = {5};
    const Number alpha = form.is_complex() ? Number(2, -1) : 2;
    const Numbers b = random_numbers(ldb * n), c = random_numbers(ldc * n);

    SparseSkyline() {
        for (Index i = 0; i < m; ++i) {
            // Every fifth row holds its diagonal alone; the others reach back at least half way.
            // Row 7 may start at 3, which moves the pointer on by 7 + 1 - 3 = 5.
            const Index first = i % 5 == 0 ? i : random.between(0, i / 2);
            for (Index j = first; j < i; ++j) lower[i][j] = random_number();
            // Division by -2 and by 1 - i is exact, so solutions can be compared for equality.
            lower[i][i] = form.is_complex() && i % 2 ? Number(1, -1) : -2;
            pointers.push_back(pointers.back() + i + 1 - first);
        }
    }

    // A diagonal that must not be read holds NaN.
    NumberArray values(Index with_diagonal) const {
        Numbers all;
        for (Index i = 0; i < m; ++i) {
            // Copies the profile without its diagonal, which follows as its last element: of 5
            // elements in row 7, these are columns 3 to 6.
            all.insert(all.end(), &lower[i][i] + 1 - (pointers[i + 1] - pointers[i]), &lower[i][i]);
            all.push_back(with_diagonal ? lower[i][i] : nan);
        }
        return {form, all};
    }

    // op(A) for the stored triangle, with `diagonal` in place of a diagonal that does not count.
    Elements triangle(Index transpose, Index upper, Index with_diagonal, Number diagonal) const {
        return [=, this](Index i, Index j) {
            if (i == j && !with_diagonal) return diagonal;
            // Taken as upper, the stored rows are columns, which amounts to a transposition, and a
            // second one cancels it. The switches come as 2 and -1, both set but unequal, hence
            // the bool().
            return bool(transpose) == bool(upper) ? lower[i][j] : lower[j][i];
        };
    }

    // sum + factor A B
    Numbers add_product(Numbers sum, Number factor, const Elements& a) const {
        // Rows m to ldc - 1 keep what `sum` came with, so comparing whole arrays also catches
        // writes between the columns.
        for (Index k = 0; k < n; ++k) {
            for (Index i = 0; i < m; ++i) {
                for (Index j = 0; j < m; ++j) sum[i + k * ldc] += factor * a(i, j) * b[j + k * ldb];
            }
        }
        return sum;
    }

private:
    Numbers random_numbers(Index count) {
        Numbers numbers(count);
        for (Number& number : numbers) number = random_number();
        return numbers;
    }
};
INSTANTIATE_TEST_SUITE_P(, SparseSkyline, all_forms(), testing::PrintToStringParamName());

TEST_P(SparseSkyline, TriangularProductAndSolve) {
    for (const Index transpose : {0, 2}) {
        for (const Index upper : {0, -1}) {
            for (const Index with_diagonal : {0, 3}) {
                const NumberArray result(form, c);
                call("?skymmgk", transpose, nullptr, m, n, upper, with_diagonal, alpha, values(with_diagonal),
                     pointers, NumberArray(form, b), ldb, result, ldc);
                // A diagonal that does not count is 0 in the product, but 1 in the solve below.
                EXPECT_EQ(result.read(), add_product(c, alpha, triangle(transpose, upper, with_diagonal, 0)));

                // Multiplying b by the matrix first gives a right-hand side whose solution is
                // known to be b.
                const Numbers product =
                    add_product(Numbers(ldc * n), 1, triangle(transpose, upper, with_diagonal, 1));
                const NumberArray y(form, Numbers(product.begin(), product.begin() + m));
                call("?skysvk", transpose, nullptr, upper, with_diagonal, m, values(with_diagonal), pointers,
                     y);
                EXPECT_EQ(y.read(), Numbers(b.begin(), b.begin() + m));
            }
        }
    }
}

TEST_P(SparseSkyline, AntisymmetricProduct) {
    for (const Index transpose : {0, 2}) {
        for (const Index upper : {0, -1}) {
            const Elements half = triangle(transpose, upper, 0, 0);
            const NumberArray result(form, c);
            call("?skymmkk", transpose, nullptr, m, n, upper, alpha, values(0), pointers,
                 NumberArray(form, b), ldb, result, ldc);
            // Either switch alone swaps i and j in `half` and so flips the sign; both together
            // restore it.
            EXPECT_EQ(result.read(),
                      add_product(c, alpha, [&](Index i, Index j) { return half(i, j) - half(j, i); }));
        }
    }
}

TEST_P(SparseSkyline, SymmetricProduct) {
    for (const Index with_diagonal : {0, 3}) {
        const Elements half = triangle(0, 0, with_diagonal, 0);
        const NumberArray result(form, c);
        call("?skymmsk", nullptr, m, n, with_diagonal, alpha, values(with_diagonal), pointers,
             NumberArray(form, b), ldb, result, ldc);
        // Elements above the diagonal come from their mirror image: (2, 7) reads lower[7][2].
        EXPECT_EQ(result.read(), add_product(c, alpha, [&](Index i, Index j) {
                      return half(std::max(i, j), std::min(i, j));
                  }));
    }
    call("?skymmsk", nullptr, 0, n, 1, alpha, nullptr, nullptr, nullptr, ldb, nullptr, ldc);
}

// Only the last profile reaches beyond the diagonal, with a NaN at its start. As a column it is multiplied by
// zero, and must still spoil element 0 of the result.
TEST_P(SparseSkyline, AFactorOfZeroIsNoShortcut) {
    for (const Index order : {3, 20}) {
        SCOPED_TRACE(order);
        Integers starts;
        for (Index i = 0; i < order; ++i) starts.push_back(i);
        // For order 3 the pointers are 0, 1, 2, 5 and the elements 1, 1, NaN, 1, 1, which puts the
        // NaN in row 2, column 0.
        starts.push_back(2 * order - 1);
        Numbers elements(2 * order - 1, 1);
        elements[order - 1] = nan;

        const NumberArray a(form, elements);
        const Numbers zeros(order);
        const NumberArray x(form, zeros);
        const NumberArray triangular(form, zeros), antisymmetric(form, zeros), symmetric(form, zeros);
        const NumberArray solution(form, zeros);
        // Transposed, the NaN stands in row 0 and meets the last element of x, a zero. A kernel
        // that skips zero factors would leave 0 there.
        call("?skymmgk", 1, nullptr, order, 1, 0, 1, alpha, a, starts, x, order, triangular, order);
        call("?skymmkk", 1, nullptr, order, 1, 0, alpha, a, starts, x, order, antisymmetric, order);
        call("?skymmsk", nullptr, order, 1, 1, alpha, a, starts, x, order, symmetric, order);
        call("?skysvk", 1, nullptr, 0, 1, order, a, starts, solution);

        EXPECT_TRUE(std::isnan(triangular.read()[0].real()));
        EXPECT_TRUE(std::isnan(antisymmetric.read()[0].real()));
        EXPECT_TRUE(std::isnan(symmetric.read()[0].real()));
        EXPECT_TRUE(std::isnan(solution.read()[0].real()));
    }
}

}  // namespace
}  // namespace vtr::test::forms
