/*
 * Checks the triangular, symmetric and Hermitian matrix routines of vtr_blas against results
 * worked out in the test itself or by a related routine. for_each_size supplies the shapes,
 * triangle and self_adjoint build inputs whose unused half holds filler, and from_side or
 * inner_product gives expected elements in a wide type. The routines overwrite an operand, so its
 * old contents are copied before the call. Small integers serve where the value matters, random
 * values where the order of rounding does. The last test measures stack use.
 */
#include <vtr/blas.h>

#include "support/environment.hpp"
#include "support/products.hpp"
#include "support/stack.hpp"

namespace vtr::test {
namespace {

template <class T>
class Level3 : public testing::Test {};
TYPED_TEST_SUITE(Level3, AllTypes);

// body(order of the triangle, the other size); last without any memory.
void for_each_size(auto body) {
    // The second size gives both wide and tall shapes: order 2 goes with 11, order 3 with 5 and
    // order 9 with 2. It is at least 1 here; an empty other side comes from the list below.
    for (Index order = 0; order <= 9; ++order) body(order, 1 + (order * 5) % 11);
    for (const auto& [order, other] : {std::pair{17, 0}, {17, 4}, {33, 17}, {70, 9}, {270, 5}, {13, 71}})
        body(order, other);
    // Stays in scope for the two calls below, so a size that should run with memory belongs above
    // this line.
    const ShortOfMemory memory;
    body(75, 9);
    body(30, 40);
}

// The diagonal belongs to both triangles. Any letter but 'U' means the lower one, so the tests may
// pass 'l', but a lower-case 'u' would be taken for lower.
bool in_triangle(char uplo, Index i, Index j) { return uplo == 'U' ? i <= j : i >= j; }

// Small integers in one triangle, diagonal(i) on its diagonal, and filler in the other.
template <Element T>
TestMatrix<T> triangle(char uplo, Index n, Random& random, auto diagonal) {
    const auto value = [&](Index i, Index j) {
        return i == j ? diagonal(i) : in_triangle(uplo, i, j) ? random.small_integer<T>() : filler<T>();
    };
    return {n, n, value, size_t(n % 3)};
}

// The columns of one triangle of a, one after the other.
template <Element T>
GuardedArray<T> packed(char uplo, const TestMatrix<T>& a) {
    GuardedArray<T> columns(a.rows * (a.rows + 1) / 2, zero<T>);
    // Going column by column, a running place needs no formula. For order 3 the upper triangle
    // comes out as (0,0), (0,1), (1,1), (0,2), (1,2), (2,2), and the lower one as (0,0), (1,0),
    // (2,0), (1,1), (2,1), (2,2).
    Index place = 0;
    for (Index j = 0; j < a.rows; ++j) {
        for (Index i = 0; i < a.rows; ++i) {
            if (in_triangle(uplo, i, j)) columns.set(place++, a(i, j));
        }
    }
    return columns;
}

// The product of a and b in the order that `side` says; the inner size is `order`.
Wide from_side(char side, Index i, Index j, Index order, auto a, const auto& b) {
    const auto other = [&](Index r, Index c) { return widen(b(r, c)); };
    return side == 'L' ? inner_product(i, j, order, a, other) : inner_product(i, j, order, other, a);
}

TYPED_TEST(Level3, TriangularProductsAndTheSolvesThatUndoThem) {
    using T = TypeParam;
    Random random;
    for_each_size([&](Index order, Index other) {
        // Bit 0 of variant picks the side, bit 1 the triangle, bit 2 the diagonal, and the rest
        // the operation: 13 gives 'r', 'U', 'U', 't'. Letters of both cases occur, so the routines
        // have to accept both.
        for (int variant = 0; variant < 24; ++variant) {
            const char side = "Lr"[variant % 2], uplo = "Ul"[variant / 2 % 2], diag = "nU"[variant / 4 % 2],
                       op = "NtC"[variant / 8];
            const Index m = side == 'L' ? order : other, n = side == 'L' ? other : order;
            SCOPED_TRACE(testing::Message() << side << uplo << op << diag << ' ' << m << " x " << n);
            const auto a = triangle<T>(
                uplo, order, random, [&](Index i) { return diag == 'U' ? poison<T> : exact_divisor<T>(i); });
            // An element of op(a). Under a transpose it is stored at (j, i), so the triangle test
            // swaps the indexes: with 'U' and 't', op_a(2, 0) comes from (0, 2), while op_a(0, 2)
            // is 0. A unit diagonal gives 1 before a is looked at, because poison is stored there.
            const auto op_a = [&](Index i, Index j) {
                return i == j && diag == 'U'                                     ? 1
                       : in_triangle(uplo, op == 'N' ? i : j, op == 'N' ? j : i) ? a.wide(op, i, j)
                                                                                 : 0;
            };
            // variant / 3 changes out of step with the letters, so alpha is not tied to one of
            // them. The inverse of 2 is 1/2 and that of 2 + 2i is (1 - i) / 4, both exact in
            // binary.
            const T alpha = (order + variant / 3) % 2 ? number<T>(2, 2) : one<T>,
                    inverse = quotient(one<T>, alpha);
            const auto old = integer_matrix<T>(m, n, random, order % 5), b = old;

            BLAS(x, trmm)(&side, &uplo, &op, &diag, &m, &n, &alpha, a.data(), &a.ld, b.data(), &b.ld);
            ASSERT_TRUE(has_elements(b, [&](Index i, Index j) {
                return narrow<T>(widen(alpha) * from_side(side, i, j, order, op_a, old));
            }));
            // Has to come before the solve, which overwrites the b that this result is compared
            // with. The temporary from packed lives until the call returns.
            if constexpr (!is_complex<T>) {
                const auto again = old;
                pick<T>(vtr_blas_xsptrmm, vtr_blas_xdptrmm)(&side, &uplo, &op, &diag, &m, &n, &alpha,
                                                            packed(uplo, a).data(), again.data(), &b.ld);
                ASSERT_TRUE(has_elements(again, b));
            }
            // b now holds alpha times the product of op(a) and old, so a solve that scales by 1 /
            // alpha has to bring old back.
            BLAS(x, trsm)(&side, &uplo, &op, &diag, &m, &n, &inverse, a.data(), &a.ld, b.data(), &b.ld);
            ASSERT_TRUE(has_elements(b, old));
        }
    });
}

TYPED_TEST(Level3, TriangularAlphaZeroReadsNothingAndInfinityStaysWhereItBelongs) {
    using T = TypeParam;
    Random random;
    const Index m = 9, n = 21;
    const auto a = triangle<T>('U', n, random, exact_divisor<T>);
    for (const auto routine : {BLAS(x, trmm), BLAS(x, trsm)}) {
        auto b = integer_matrix<T>(m, n, random);
        // With an upper triangle on the right, column j of the result depends only on columns 0 to
        // j of b. Infinity in column 14 must not reach columns 0 to 13, where even a
        // multiplication by zero would leave NaN.
        for (Index i = 0; i < m; ++i) b.set(i, 14, number<T>(infinity));
        routine("R", "U", "N", "N", &m, &n, &one<T>, a.data(), &a.ld, b.data(), &b.ld);
        for (Index j = 0; j < 14; ++j) EXPECT_TRUE(std::isfinite(magnitude(b(0, j))));

        // The null pointer makes a read of the triangle fail. b still holds non-finite numbers,
        // and zero times infinity is NaN, so the zeros have to be stored, not reached by scaling.
        routine("L", "U", "N", "N", &m, &n, &zero<T>, nullptr, &a.ld, b.data(), &b.ld);
        EXPECT_TRUE(has_elements(b, [](Index, Index) { return zero<T>; }));
    }
}

TYPED_TEST(Level3, NarrowPanelsOnTheRightKeepTheirOrder) {
    using T = TypeParam;
    Random random;
    const Index m = 5, n = 7;
    const auto value = [&](Index, Index) { return random.value<T>(); };
    const TestMatrix<T> a(n, n, value), old(m, n, value), product = old, solved = old;
    const T alpha = random.value<T>();
    BLAS(x, trmm)("R", "L", "N", "N", &m, &n, &alpha, a.data(), &a.ld, product.data(), &old.ld);
    EXPECT_TRUE(has_elements(product, [&](Index i, Index j) {
        // Sums of random values round differently in each order. Here alpha goes into the
        // coefficient first, and the terms are added from k = j upwards.
        T sum = zero<T>;
        for (Index k = j; k < n; ++k) sum += old(i, k) * (alpha * a(k, j));
        return sum;
    }));
    BLAS(x, trsm)("R", "L", "N", "N", &m, &n, &alpha, a.data(), &a.ld, solved.data(), &old.ld);
    EXPECT_TRUE(has_elements(solved, [&](Index i, Index j) {
        // Column j of X * a = alpha * old needs the columns to its right, so k runs from the last
        // down to j + 1; column 6 needs none. Those columns are read from solved, the routine's
        // own result.
        T rest = alpha * old(i, j), sum = zero<T>;
        for (Index k = n - 1; k > j; --k) rest -= a(k, j) * solved(i, k), sum += a(k, j) * solved(i, k);
        // Doubles subtract the whole sum once and multiply by the reciprocal of the diagonal. The
        // other types subtract term by term and divide. The two ways round differently.
        return std::same_as<T, double> ? (alpha * old(i, j) - sum) * quotient(one<T>, a(j, j))
                                       : quotient(rest, a(j, j));
    }));
}

TEST(Ctrsm, DividesByASubnormalDiagonal) {
    using C = Complex<float>;
    const Index m = 1, n = 6;
    // 2^-140 is below the smallest normal float, 2^-126, and its reciprocal 2^140 is beyond the
    // largest, just under 2^128. The quotient 2^-139 / 2^-140 = 2 is an ordinary number.
    const TestMatrix<C> a(n, n, [](Index i, Index j) { return number<C>(i == j ? 0x1p-140 : 0); });
    const TestMatrix<C> b(m, n, [](Index, Index) { return number<C>(0x1p-139); });
    vtr_blas_xctrsm("R", "U", "C", "N", &m, &n, &one<C>, a.data(), &a.ld, b.data(), &b.ld);
    EXPECT_TRUE(has_elements(b, [](Index, Index) { return number<C>(2); }));
}

// A reciprocal would miss the first by a bit, and overflow for the second.
TEST(Dtrsm, DividesFromTheLeftForFewRowsOrColumns) {
    for (const double diagonal : {49.0, 1e-310}) {
        for (const auto& [m, n] : {std::pair<Index, Index>{1, 1}, {2, 1}, {3, 9}, {8, 3}, {21, 2}}) {
            for (const char* op : {"N", "T"}) {
                // A checkerboard of ones and zeros, so each right-hand side is the diagonal itself
                // or 0. In double, 49 * (1 / 49) falls just short of 1, and 1 / 1e-310 exceeds the
                // largest number, about 1.8e308.
                const auto solution = [](Index i, Index j) { return double((i + j + 1) % 2); };
                const TestMatrix<double> a(m, m, [&](Index i, Index j) { return i == j ? diagonal : 0; });
                const TestMatrix<double> b(m, n, [&](Index i, Index j) { return diagonal * solution(i, j); });
                vtr_blas_xdtrsm("L", "U", op, "N", &m, &n, &one<double>, a.data(), &a.ld, b.data(), &b.ld);
                EXPECT_TRUE(has_elements(b, solution)) << op << ' ' << m << " x " << n;
            }
        }
    }
}

TYPED_TEST(Level3, AProductFromTheLeftScalesBFirst) {
    using T = TypeParam;
    Random random;
    const auto value = [&](Index, Index) { return random.value<T>(); };
    const T alpha = random.value<T>();
    // Multiplies once with alpha and once with alpha already worked into a or b. Since (alpha * a)
    // * b and a * (alpha * b) round differently, scales_a has to name the order that the routine
    // uses.
    const auto check = [&](Index m, Index n, bool scales_a, auto multiply) {
        const TestMatrix<T> a(m, m, value);
        const TestMatrix<T> b(m, n, value);
        const TestMatrix<T> scaled_a(m, m,
                                     [&](Index i, Index j) { return scales_a ? alpha * a(i, j) : a(i, j); });
        const TestMatrix<T> scaled_b(m, n,
                                     [&](Index i, Index j) { return scales_a ? b(i, j) : alpha * b(i, j); });
        multiply(alpha, a, b);
        multiply(one<T>, scaled_a, scaled_b);
        EXPECT_TRUE(has_elements(b, scaled_b)) << m << " x " << n;
    };
    const auto by_dense = [](const auto& factor, const auto& a, const auto& b) {
        BLAS(x, trmm)("L", "U", "N", "N", &b.rows, &b.columns, &factor, a.data(), &a.ld, b.data(), &b.ld);
    };
    const auto by_packed = [](const auto& factor, const auto& a, const auto& b) {
        pick<T>(vtr_blas_xsptrmm, vtr_blas_xdptrmm)("L", "U", "N", "N", &b.rows, &b.columns, &factor,
                                                    packed('U', a).data(), b.data(), &b.ld);
    };
    for (const auto& [m, n] :
         {std::pair<Index, Index>{1, 5}, {3, 5}, {4, 4}, {8, 3}, {8, 5}, {9, 5}, {270, 5}}) {
        // A small triangle of doubles takes alpha into its coefficients instead.
        const bool scales_a = std::same_as<T, double> && m <= 8;
        check(m, n, scales_a, by_dense);
        // The packed routine scales a only if both sizes are at least 4 as well. For doubles, 8 x
        // 5 scales a in both routines, 8 x 3 only in the dense one, and 9 x 5 in neither.
        if constexpr (!is_complex<T>) check(m, n, scales_a && std::min(m, n) >= 4, by_packed);
    }
}

TEST(Strmm, AlphaTimesAMayLieOutOfRange) {
    const Index order = 1;
    // factor is both alpha and the one element of a. In the first case alpha * a would be 2^140
    // and overflow, but alpha * b is 2^-30, and times a gives 2^40. In the second alpha * a would
    // be 2^-160 and vanish, while 2^20 * 2^-80 gives 2^-60.
    for (const auto& [factor, input, product] :
         {std::array{0x1p70f, 0x1p-100f, 0x1p40f}, {0x1p-80f, 0x1p100f, 0x1p-60f}}) {
        float b = input;
        vtr_blas_xstrmm("L", "U", "N", "N", &order, &order, &factor, &factor, &order, &b, &order);
        EXPECT_EQ(b, product);
        b = input;
        vtr_blas_xsptrmm("L", "U", "N", "N", &order, &order, &factor, &factor, &b, &order);
        EXPECT_EQ(b, product);
    }
}

// A block on the diagonal skips some tiles, and has to cut a long k as the general product does.
TYPED_TEST(Level3, AnUpdateHasTheBitsOfTheGeneralProduct) {
    using T = TypeParam;
    Random random;
    const Index n = 23;
    for (const Index k : {40, 300, 530}) {
        const TestMatrix<T> a(n, k, [&](Index, Index) { return random.value<T>(); });
        const TestMatrix<T> whole(n, n, [](Index, Index) { return filler<T>(); });
        // Has to be copied before gemm fills whole. Each c starts from this filler, which must
        // survive in one triangle and be overwritten in the other, although beta is zero.
        const TestMatrix<T> untouched = whole;
        BLAS(x, gemm)
        ("N", "T", &n, &n, &k, &one<T>, a.data(), &a.ld, a.data(), &a.ld, &zero<T>, whole.data(), &whole.ld);
        for (const char uplo : {'U', 'L'}) {
            const TestMatrix<T> c = untouched;
            BLAS(x, syrk)(&uplo, "N", &n, &k, &one<T>, a.data(), &a.ld, &zero<T>, c.data(), &c.ld);
            const auto expected = [&](Index i, Index j) {
                return in_triangle(uplo, i, j) ? whole(i, j) : untouched(i, j);
            };
            EXPECT_TRUE(has_elements(c, expected)) << uplo << k;
        }
    }
}

// F is the type of the factors that keep a matrix symmetric or Hermitian.
template <Element T, Element F>
struct SymmetryCheck {
    static constexpr bool hermitian = !std::same_as<T, F>;
    Random random;

    static Wide mirror(Wide x) { return hermitian ? std::conj(x) : x; }
    // Reads the full matrix from one stored triangle: with 'U', (2, 0) is the mirror of (0, 2).
    // The Hermitian diagonal is handled first and only its real part is used, because self_adjoint
    // stores NaN as the imaginary part.
    static Wide whole(const TestMatrix<T>& a, char uplo, Index i, Index j) {
        if (i == j && hermitian) return real_part(a(i, i));
        return in_triangle(uplo, i, j) ? widen(a(i, j)) : mirror(widen(a(j, i)));
    }
    TestMatrix<T> self_adjoint(char uplo, Index n) {
        return triangle<T>(uplo, n, random,
                           [&](Index i) { return number<T>(i % 5 - 2, hermitian ? nan : 1); });
    }
    // A routine must not read an operand whose factor is zero, so all of x becomes filler then. s
    // counts down the columns: with 3 rows, s = 7 is row 1, column 2. The unused half of a
    // triangle holds the same filler already, so checks that it is unchanged still work.
    template <Element U>
    static void poison_if_zero(U factor, TestMatrix<T>& x) {
        for (Index s = 0; is_zero(factor) && s < x.rows * x.columns; ++s)
            x.set(s % x.rows, s / x.rows, filler<T>());
    }

    // body(uplo, first or second letter, alpha, beta)
    static void for_each_variant(auto body) {
        // The callers turn these sizes into numbers. For complex types beta becomes 3 + i, 0, 2 +
        // i and 1; the halved imaginary part rounds down to 0 in the last, so it is exactly one.
        for (const auto& [alpha, beta] : {std::pair{2, 3}, {1, 0}, {0, 2}, {-1, 1}}) {
            for (int variant = 0; variant < 4; ++variant) body("Ul"[variant % 2], variant < 2, alpha, beta);
        }
    }

    void product(auto routine, Index order, Index other) {
        for_each_variant([&](char uplo, bool left, int alpha_size, int beta_size) {
            const T alpha = number<T>(alpha_size, alpha_size), beta = number<T>(beta_size, beta_size / 2);
            const char side = left ? 'L' : 'r';
            auto a = self_adjoint(uplo, order);
            auto b = integer_matrix<T>(left ? order : other, left ? other : order, random),
                 c = integer_matrix<T>(b.rows, b.columns, random);
            // Copied before the poisoning, because the expected sums read these and would
            // otherwise multiply a zero factor by filler.
            const auto old_a = a, old_b = b, old = c;
            poison_if_zero(alpha, a), poison_if_zero(alpha, b), poison_if_zero(beta, c);
            routine(&side, &uplo, &b.rows, &b.columns, &alpha, a.data(), &a.ld, b.data(), &b.ld, &beta,
                    c.data(), &c.ld);
            ASSERT_TRUE(has_elements(
                c,
                [&](Index i, Index j) {
                    const Wide sum = from_side(
                        side, i, j, order, [&](Index r, Index s) { return whole(old_a, uplo, r, s); }, old_b);
                    return narrow<T>(widen(alpha) * sum + widen(beta) * widen(old(i, j)));
                }))
                << side << uplo << order;
        });
    }

    // call(uplo, trans, n, k, alpha, a, lda, b, ldb, beta, c, ldc)
    template <Element Alpha>
    void update(bool twice, auto call, Index n, Index k) {
        // Alpha is F for a rank k update and T for a rank 2k one: a single Hermitian product needs
        // a real factor, but the sum of p and its mirror stays Hermitian with a complex one.
        for_each_variant([&](char uplo, bool plain, int alpha_size, int beta_size) {
            const Alpha alpha = number<Alpha>(alpha_size, alpha_size);
            const F beta = number<F>(beta_size, beta_size / 2);
            const char op = plain ? 'N' : hermitian ? 'C' : 'T';
            const auto value = [&](Index, Index) { return random.small_integer<T>(); };
            auto a = operand_for<T>(op, n, k, value), b = twice ? operand_for<T>(op, n, k, value) : a,
                 c = self_adjoint(uplo, n);
            const auto old_a = a, old_b = b, old = c;
            poison_if_zero(alpha, a), poison_if_zero(alpha, b), poison_if_zero(beta, c);
            call(&uplo, &op, &n, &k, &alpha, a.data(), &a.ld, b.data(), &b.ld, &beta, c.data(), &c.ld);

            // alpha times row i of op(a) times the mirrored row j of op(b). The second half of a
            // rank 2k update is the mirror of p(j, i), which conjugates alpha too in the Hermitian
            // case.
            const auto p = [&](Index i, Index j) {
                return widen(alpha) * inner_product(
                                          i, j, k, [&](Index r, Index l) { return old_a.wide(op, r, l); },
                                          [&](Index l, Index s) { return mirror(old_b.wide(op, s, l)); });
            };
            ASSERT_TRUE(has_elements(c,
                                     [&](Index i, Index j) {
                                         // The other triangle keeps its filler. With k = 0 and
                                         // beta one nothing may change at all, so even the NaN
                                         // parts of a Hermitian diagonal stay.
                                         if (!in_triangle(uplo, i, j) || (k == 0 && is_one(beta)))
                                             return old(i, j);
                                         return narrow<T>(p(i, j) + (twice ? mirror(p(j, i)) : 0) +
                                                          widen(beta) * whole(old, uplo, i, j));
                                     }))
                << uplo << op << n;
        });
    }

    void rank_k(auto routine, Index n, Index k) {
        // Fits a rank k routine to the argument list of update. The two unnamed arguments are b
        // and its leading dimension; rest is beta, c and the leading dimension of c.
        const auto without_b = [&](auto uplo, auto op, auto order, auto depth, auto alpha, auto a, auto lda,
                                   auto, auto,
                                   auto... rest) { routine(uplo, op, order, depth, alpha, a, lda, rest...); };
        update<F>(false, without_b, n, k);
    }
};

// With c and he this makes the test che, which calls vtr_blas_xchemm, vtr_blas_xcherk,
// vtr_blas_xcher2k and vtr_blas_cherk_pst. One check object serves all sizes, so its random
// numbers run on from size to size.
#define CHECK_SYMMETRY(p, kind, T, F)                                      \
    TEST(Symmetric, p##kind) {                                             \
        SymmetryCheck<T, F> check;                                         \
        for_each_size([&](Index order, Index other) {                      \
            check.product(vtr_blas_x##p##kind##mm, order, other);          \
            check.rank_k(vtr_blas_x##p##kind##rk, order, other);           \
            check.update<T>(true, vtr_blas_x##p##kind##r2k, order, other); \
        });                                                                \
        check.rank_k(vtr_blas_##p##kind##rk_pst, 37, 5);                   \
    }
CHECK_SYMMETRY(s, sy, float, float)
CHECK_SYMMETRY(d, sy, double, double)
CHECK_SYMMETRY(c, sy, Complex<float>, Complex<float>)
CHECK_SYMMETRY(z, sy, Complex<double>, Complex<double>)
CHECK_SYMMETRY(c, he, Complex<float>, float)
CHECK_SYMMETRY(z, he, Complex<double>, double)

TEST(Symmetric, OfOrderFour) { SymmetryCheck<double, double>().rank_k(vtr_blas_dsyrk_4k, 4, 13); }

TEST(Stack, TheDeepestCallsOfLevel3StayWithin32KiB) {
    if (frames_are_inflated) GTEST_SKIP() << "frames are larger under the sanitizers";
    // All numbers are zero, so the columns of a result may overlap: their leading dimension is one.
    using Z = Complex<double>;
    const Index order = 2100, few = 3, more = 9, one_place = 1;
    const double factor = 1;
    // The packed triangle of dptrmm takes up all of a. With a leading dimension of one, the last
    // element of c is at 2 * 2099 = 4198, within its 4200 places.
    std::vector<double> a(order * (order + 1) / 2), b(order * more);
    std::vector<Z> x(order * few), c(2 * order);
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"zherk",
         [&] {
             vtr_blas_xzherk("L", "N", &order, &few, &factor, x.data(), &order, &factor, c.data(),
                             &one_place);
         }},
        {"zsyr2k",
         [&] {
             vtr_blas_xzsyr2k("L", "N", &order, &few, &one<Z>, x.data(), &order, x.data(), &order, &one<Z>,
                              c.data(), &one_place);
         }},
        {"dsymm",
         [&] {
             vtr_blas_xdsymm("R", "U", &more, &order, &factor, a.data(), &one_place, b.data(), &more, &factor,
                             b.data(), &more);
         }},
        {"dptrmm",
         [&] { vtr_blas_xdptrmm("L", "U", "N", "N", &order, &more, &factor, a.data(), b.data(), &order); }},
    };
    for (const auto& [name, call] : cases) {
        EXPECT_LE(stack_used_by(call), 32u * 1024) << name;
        // Ends with this pass of the loop, so the first measurement of the next case has memory
        // again.
        const ShortOfMemory memory;
        EXPECT_LE(stack_used_by(call), 32u * 1024) << name << " without work memory";
    }
}

}  // namespace
}  // namespace vtr::test
