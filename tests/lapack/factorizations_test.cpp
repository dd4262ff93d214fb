/*
 * Checks LU with complete pivoting, Cholesky, the symmetric indefinite factorization and a packed
 * rank-1 update. Operands are held as twins: the library works on one copy, a plain loop on the
 * other, and the two are compared bit by bit where the order of operations is fixed. Other tests
 * multiply the factors out and compare the product with the original matrix within a rounding
 * bound. The program also defines its own `vtr_lapack_dlabad`, steered by a global that a test
 * must put back to zero.
 */
#include <vtr/core.h>

#include "lapack/operands.hpp"

namespace {
// Zero leaves the caller's value alone; anything else is what the replacement below hands back as
// `small`.
double narrowed_small = 0;
}

// Replaces the core's routine, as any program may.
void vtr_lapack_dlabad(double* small, double*) {
    if (narrowed_small != 0) *small = narrowed_small;
}

namespace vtr::test {
namespace {

template <class T>
class Factorization : public testing::Test {};
TYPED_TEST_SUITE(Factorization, AllTypes);

template <class T>
class Indefinite : public testing::Test {};
TYPED_TEST_SUITE(Indefinite, RealTypes);

// Factors a matrix as it is constructed. The library overwrites its own operand and pivots, while
// the copies in the twins keep the input for a plain loop or a comparison.
template <Element T>
struct CompleteLu {
    Twins<T> a;
    TwinPivots rows, columns;
    // Not a result that the tests expect, so a routine that forgets to write it is noticed.
    Index info = -1;

    template <class ValueAt>
    CompleteLu(Index n, ValueAt value_at) : a(n, n, value_at), rows(n), columns(n) {
        LAPACK(, getc2)(&n, a.data(), a.ld(), rows.given.data(), columns.given.data(), &info);
    }
};

TYPED_TEST(Factorization, CompletePivotingReproducesTheMatrix) {
    using T = TypeParam;
    Random random;
    for (const Index n : {0, 1, 2, 3, 5, 8, 19}) {
        CompleteLu<T> lu(n, [&](Index, Index) { return random.value<T>(); });
        EXPECT_EQ(lu.info, 0);
        EXPECT_TRUE(lu.a.matrix().gaps_intact());

        // The library has not touched this copy, so it still holds the original matrix.
        const plain::Array<T> permuted = lu.a.array();
        // Repeats the interchanges in the order in which they were made. Pivots count from 1: a 3
        // at step 0 swaps row 0 with row 2. There are n - 1 steps, since the last pivot has no
        // choice left.
        for (Index k = 0; k < n - 1; ++k) {
            for (Index j = 0; j < n; ++j) std::swap(permuted(k, j), permuted(lu.rows.given[k] - 1, j));
            for (Index i = 0; i < n; ++i) std::swap(permuted(i, k), permuted(i, lu.columns.given[k] - 1));
        }
        for (Index j = 0; j < n; ++j) {
            for (Index i = 0; i < n; ++i) {
                // L has ones on its diagonal that are not stored, so on and above the diagonal the
                // element of U enters by itself. Below it the sum ends at k = j: element (2, 1) is
                // l20 * u01 + l21 * u11.
                Wide product = i <= j ? widen(lu.a(i, j)) : 0;
                for (Index k = 0; k < i && k <= j; ++k) product += widen(lu.a(i, k)) * widen(lu.a(k, j));
                ASSERT_TRUE(is_close(permuted(i, j), product, 8 * n)) << n;
            }
        }
    }
}

TYPED_TEST(Factorization, CompletePivotingChoosesAsThePlainLoop) {
    using T = TypeParam;
    Random random;
    // Ties and poison make the chosen pivot depend on the order of the search and on how each
    // comparison is written, so the pivots must match exactly and not just be good ones.
    const std::function<T(Index, Index)> matrices[] = {
        [&](Index, Index) { return random.value<T>(); },
        [&](Index, Index) { return number<T>(random.between(-1, 1)); },  // ties everywhere
        [](Index, Index) { return zero<T>; },
        [](Index, Index) { return one<T>; },  // of rank 1
        [&](Index i, Index j) { return i == 1 && j == 0 ? poison<T> : random.value<T>(); },
        [](Index, Index j) { return j == 0 ? zero<T> : poison<T>; },
        [](Index, Index) { return poison<T>; }};
    for (const auto& matrix : matrices) {
        for (const Index n : {1, 2, 3, 4, 7, 13}) {
            SCOPED_TRACE(testing::Message() << "matrix " << &matrix - matrices << ", n = " << n);
            CompleteLu<T> lu(n, matrix);
            EXPECT_EQ(lu.info, plain::getc2(n, lu.a.array(), lu.rows.copy.data(), lu.columns.copy.data()));
            EXPECT_EQ(lu.rows.values(), lu.rows.copy);
            EXPECT_EQ(lu.columns.values(), lu.columns.copy);
            // For complex types the test stops at `info` and the pivots; the bits of the factors
            // are compared for real types.
            if constexpr (!is_complex<T>) {
                EXPECT_TRUE(lu.a.agree());
            }
        }
    }
}

TEST(CompletePivoting, TakesItsConstantsFromTheCore) {
    // The second argument is the length of the text, which is not taken from a terminator: 1 for
    // "P", 12 for "safe minimum".
    EXPECT_EQ(vtr_lapack_slamch("P", 1), 0x1p-23f);
    EXPECT_EQ(vtr_lapack_slamch("safe minimum", 12), 0x1p-126f);
    // In a zero matrix each pivot is too small and gives way to the lower bound, so the last
    // element of the factors shows that bound directly.
    const auto replaced_pivot = [] {
        return CompleteLu<double>(2, [](Index, Index) { return 0.0; }).a(1, 1);
    };
    // The safe minimum over the precision, 2^-1022 / 2^-52 = 2^-970.
    EXPECT_EQ(replaced_pivot(), 0x1p-1022 / 0x1p-52);
    narrowed_small = 0.25;
    // The bound follows the replaced routine, so the factorization really calls it and has no
    // constant of its own.
    EXPECT_EQ(replaced_pivot(), 0.25);
    // The other tests share this global and would factor with the wrong bound.
    narrowed_small = 0;
}

// One triangle of a matrix, and filler in the other.
template <Element T, class ValueAt>
Twins<T> triangle(bool upper, Index n, ValueAt value_at) {
    // `value_at` is not called for the other triangle, so random values are drawn for the stored
    // one alone. A routine that writes to the filler is caught by `agree`.
    return {n, n, [&](Index i, Index j) { return (upper ? i <= j : i >= j) ? value_at(i, j) : filler<T>(); }};
}

// The imaginary parts of its diagonal are NaN.
template <Element T>
Twins<T> positive_definite(bool upper, Index n) {
    // Seeded with the order, so the same triangle and order give the same matrix in each test.
    Random random(n);
    return triangle<T>(upper, n,
                       [&](Index i, Index j) { return i == j ? number<T>(2 * n, nan) : random.value<T>(); });
}

// Factors the plain copy in place. The side is a template argument there, so the run-time flag has
// to choose between two instances.
template <Element T>
Index plain_cholesky(bool upper, Index n, Twins<T>& a) {
    return upper ? plain::potrf<true>(n, a.array()) : plain::potrf<false>(n, a.array());
}

TYPED_TEST(Factorization, CholeskyMatchesThePlainLoopAndReproducesTheMatrix) {
    using T = TypeParam;
    for (const bool upper : {false, true}) {
        for (const Index n : {-1, 0, 1, 2, 3, 4, 5, 6, 9, 17, 32, 45, 46, 64, 65, 93}) {
            SCOPED_TRACE(testing::Message() << "upper " << upper << ", n = " << n);
            Twins<T> a = positive_definite<T>(upper, n);
            const TestMatrix<T> before = a.matrix();
            // Success must leave this value as it is: the routine writes `info` when it fails.
            Index info = 77;
            potrf<T>(upper)(nullptr, &n, a.data(), a.ld(), &info);
            EXPECT_EQ(info, 77);
            plain_cholesky(upper, n, a);
            ASSERT_TRUE(a.agree());

            // Read as its conjugate transpose, an upper factor becomes a lower one, so one loop
            // checks both forms as L times its conjugate transpose.
            const char as_lower = upper ? 'C' : 'N';
            for (Index j = 0; j < n; j += 3) {
                for (Index i = j; i < n; ++i) {
                    Wide product = 0;
                    for (Index k = 0; k <= j; ++k)
                        product +=
                            a.matrix().wide(as_lower, i, k) * std::conj(a.matrix().wide(as_lower, j, k));
                    // The diagonal of the input has NaN as imaginary part, so its known real value
                    // 2n is used instead.
                    const T expected = i == j ? number<T>(2 * n) : narrow<T>(before.wide(as_lower, i, j));
                    ASSERT_TRUE(is_close(expected, product, 2 * n * (n + 2)));
                }
            }
        }
    }
}

TYPED_TEST(Factorization, CholeskyStopsAtAPivotThatIsNotPositive) {
    using T = TypeParam;
    for (const bool upper : {false, true}) {
        for (const Index n : {1, 3, 39, 40}) {
            // The first, a middle and the last pivot; for n = 1 the three are the same.
            for (const Index failing : {Index{0}, n / 2, n - 1}) {
                // None of these is greater than zero. NaN would slip past a test for `pivot <= 0`,
                // as comparisons with it are false.
                for (const double pivot : {-0.0, -1.0, nan}) {
                    SCOPED_TRACE(testing::Message() << "upper " << upper << ", " << failing << " of " << n);
                    Twins<T> a = positive_definite<T>(upper, n);
                    // The imaginary part of 1 must be ignored, like the NaN on the rest of the
                    // diagonal.
                    a.set(failing, failing, number<T>(pivot, 1));
                    Index info = 77;
                    potrf<T>(upper)(nullptr, &n, a.data(), a.ld(), &info);
                    // Counted from 1: with n = 39 the middle case fails at index 19 and reports
                    // 20.
                    EXPECT_EQ(info, failing + 1);

                    plain_cholesky(upper, n, a);
                    // Here the library has already applied the finished columns to those right of
                    // the failed pivot, which the plain loop has not. The test catches up: with n
                    // = 40 and a failure at 20, columns 21 to 39 receive the updates from columns
                    // 0 to 19.
                    if (std::same_as<T, Complex<double>> && !upper && n >= 40) {
                        const plain::Array<T> rest = a.array();
                        for (Index k = 0; k < failing; ++k) {
                            for (Index j = failing + 1; j < n; ++j) {
                                for (Index i = j; i < n; ++i) rest(i, j) -= rest(i, k) * conj(rest(j, k));
                                // Dropped after each step, so that no imaginary rounding residue
                                // enters the next one.
                                rest(j, j) = from_real<T>(real_part(rest(j, j)));
                            }
                        }
                    }
                    ASSERT_TRUE(a.agree());
                }
            }
        }
    }
}

TYPED_TEST(Indefinite, MatchesThePlainLoop) {
    using T = TypeParam;
    Random random;
    const std::function<T(Index, Index)> matrices[] = {
        [&](Index, Index) { return random.value<T>(); },
        [&](Index i, Index j) { return i == j ? 0 : random.value<T>(); },  // many blocks of order 2
        [&](Index, Index) { return random.small_integer<T>(1); },          // ties
        [&](Index i, Index j) { return i % 3 == 1 || j % 3 == 1 ? 0 : random.value<T>(); },  // zero columns
        [&](Index i, Index j) { return i == 2 && j == 2 ? poison<T> : random.value<T>(); },
        [&](Index i, Index j) { return i + j == 3 ? poison<T> : random.value<T>(); },
        [](Index, Index) { return poison<T>; }};
    for (const bool upper : {false, true}) {
        for (const auto& matrix : matrices) {
            for (const Index n : {0, 1, 2, 3, 4, 5, 9, 10, 21, 62}) {
                SCOPED_TRACE(testing::Message()
                             << "upper " << upper << ", matrix " << &matrix - matrices << ", n = " << n);
                Twins<T> a = triangle<T>(upper, n, matrix);
                TwinPivots pivots(n);
                // For n = 10 the routine starts with `info` already set, as if an earlier step had
                // failed.
                const Index info_before = n == 10 ? 7 : 0;
                Index info = info_before;
                sytrf<T>(upper)(nullptr, &n, a.data(), a.ld(), pivots.given.data(), &info);

                const auto plain_sytrf = upper ? plain::sytrf<true, T> : plain::sytrf<false, T>;
                const Index zero_column = plain_sytrf(n, a.array(), pivots.copy.data());
                // An earlier code wins over a zero column found now; with 0 on entry the zero
                // column is reported.
                EXPECT_EQ(info, info_before != 0 ? info_before : zero_column);
                ASSERT_EQ(pivots.values(), pivots.copy);
                ASSERT_TRUE(a.agree());
            }
        }
    }
}

// Multiplies the factors out, from the last step back to the first. In the upper triangle rows and columns
// are numbered from the other end, which makes it a lower one.
template <RealElement T>
std::vector<long double> multiply_out(bool upper, const TestMatrix<T>& factors,
                                      const std::vector<Index>& ipiv) {
    const Index n = factors.rows;
    // For n = 5 in the upper triangle 0 becomes 4 and 1 becomes 3. Applied twice it gives the
    // index back, so it serves in both directions.
    const auto renumbered = [&](Index i) { return upper ? n - 1 - i : i; };
    const auto stored = [&](Index i, Index j) { return factors(renumbered(i), renumbered(j)); };
    std::vector<long double> elements(n * n);
    const auto a = [&](Index i, Index j) -> long double& {
        return elements[renumbered(i) + n * renumbered(j)];
    };

    for (Index end = n; end > 0;) {
        // A positive code stands for a block of order 1, a negative one for a block of order 2
        // that also takes in the step before.
        const Index code = ipiv[renumbered(end - 1)];
        const Index first = code > 0 ? end - 1 : end - 2;
        for (Index j = first; j < end; ++j) {
            // Sets the diagonal block on both sides of the diagonal, since the products below need
            // whole rows and columns.
            for (Index i = j; i < end; ++i) a(i, j) = a(j, i) = stored(i, j);
        }
        // Multiplies by the multipliers from the left and then by their transpose from the right.
        // With a block of 4 and a multiplier of 0.5, the row step gives 2 beside the block and the
        // column step then 0.5 * 2 = 1 on the diagonal.
        for (Index k = first; k < end; ++k) {
            for (Index i = end; i < n; ++i) {
                for (Index j = 0; j < n; ++j) a(i, j) += stored(i, k) * a(k, j);
                for (Index j = 0; j < n; ++j) a(j, i) += stored(i, k) * a(j, k);
            }
        }
        // The factorization swaps before it eliminates, so going backwards the swap comes last.
        // The code counts from 1 in the matrix's own numbering and must be renumbered.
        const Index partner = renumbered(std::abs(code) - 1);
        for (Index j = 0; j < n; ++j) std::swap(a(end - 1, j), a(partner, j));
        for (Index i = 0; i < n; ++i) std::swap(a(i, end - 1), a(i, partner));
        end = first;
    }
    return elements;
}

TYPED_TEST(Indefinite, ReproducesTheMatrix) {
    using T = TypeParam;
    Random random;
    const Index n = 23;
    for (const bool upper : {false, true}) {
        Twins<T> a = triangle<T>(upper, n, [&](Index, Index) { return random.value<T>(); });
        TwinPivots pivots(n);
        Index info = 0;
        sytrf<T>(upper)(nullptr, &n, a.data(), a.ld(), pivots.given.data(), &info);
        EXPECT_EQ(info, 0);
        // Without a negative pivot the branch for blocks of order 2 would go unchecked.
        EXPECT_LT(std::ranges::min(pivots.values()), 0) << "no block of order 2 was tested";

        const auto product = multiply_out(upper, a.matrix(), pivots.values());
        // The product is full and symmetric, so its lower half is enough; for the upper triangle
        // the original element is found at (j, i).
        for (Index j = 0; j < n; ++j) {
            for (Index i = j; i < n; ++i)
                ASSERT_TRUE(is_close(upper ? a.array()(j, i) : a.array()(i, j), product[i + n * j], 8 * n));
        }
    }
}

TEST(PackedUpdate, MatchesThePlainLoopAndSkipsZeroColumns) {
    using T = Complex<float>;
    Random random;
    // The plain loop is told only whether the letter is U, so "x" has to act as lower.
    for (const char* uplo : {"U", "u", "L", "x"}) {
        for (const Index incx : {1, 2, -1, -3, 0}) {
            for (const Index n : {1, 2, 5, 11}) {
                // For n = 5 and a step of -3 this is 4 * 3 + 1 = 13. A step of 0 leaves a single
                // element that serves for each index.
                const Index extent = (n - 1) * std::abs(incx) + 1;
                Twins<T> x(extent, random), ap(n * (n + 1) / 2, random);
                // A zero, with a negative zero in it, at one end and poison at the other: the
                // column of the zero must be skipped, or the poison would spread into it. With a
                // step of 0 both would land on the same element.
                if (n == 5 && incx != 0) {
                    x.set(0, 0, {0, -0.0});
                    x.set(extent - 1, 0, poison<T>);
                }
                const T alpha = random.value<T>();
                vtr_lapack_ps_cspr(uplo, &n, &alpha, x.data(), &incx, ap.data());
                // The routine gets the start of the storage, the plain loop the first element in
                // logical order, which a negative step puts at the far end: offset 12 for n = 5
                // and a step of -3.
                plain::spr(is_letter(uplo, 'U'), n, alpha, x.copy() + (incx < 0 ? extent - 1 : 0), incx,
                           ap.copy());
                ASSERT_TRUE(ap.agree()) << uplo << ", n = " << n << ", incx = " << incx;
            }
        }
    }
    const Index n = 3, incx = 1;
    // With an alpha of zero the routine must return before it reads the vector or the matrix, both
    // null here.
    vtr_lapack_ps_cspr("U", &n, &zero<T>, nullptr, &incx, nullptr);
}

}  // namespace
}  // namespace vtr::test
