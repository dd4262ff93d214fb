// Every routine is compared bit for bit with a scalar loop, and extra precision with sums of 113 bits.
#include <optional>
#include <span>

#include "support/arrays.hpp"
#include "xblas/scalar.hpp"

namespace vtr::test {
namespace {

template <class T>
class Xblas : public testing::Test {};
TYPED_TEST_SUITE(Xblas, AllTypes);

enum class Kind { general, band, symmetric, hermitian };

// A matrix as a routine is told about it. `code` is trans or uplo.
struct Shape {
    Kind kind;
    int32_t code;
    Index m, n, kl = 0, ku = 0;

    bool is_triangle() const { return kind == Kind::symmetric || kind == Kind::hermitian; }
    // An unknown trans code, such as 0, counts as a transposition, and element() does not
    // conjugate for it.
    bool transposed() const { return !is_triangle() && code != VTR_XBLAS_NO_TRANSPOSE; }
    Index rows() const { return transposed() ? n : m; }
    Index columns() const { return transposed() ? m : n; }
    Index stored_rows() const { return kind == Kind::band ? kl + ku + 1 : m; }

    // Whether place (r, c) of the array holds an element.
    bool stores(Index r, Index c) const {
        // Place (r, c) of a band array holds row r + c - ku of the matrix, the reverse of the
        // index in element(). With ku = 2, place (0, 1) stands for row -1 and holds nothing.
        if (kind == Kind::band) return Interval{0, m}.has(r + c - ku);
        return !is_triangle() || (code == VTR_XBLAS_UPPER ? r <= c : r >= c);
    }

    // Element (i, j) of op(A), unless it lies outside the band.
    template <Element T>
    std::optional<T> element(const TestMatrix<T>& a, Index i, Index j) const {
        if (is_triangle()) {
            // The mirrored elements are conjugated: with the lower triangle, element (0, 2) is the
            // conjugate of a(2, 0). An unknown uplo also reads the lower triangle but conjugates
            // where the upper one would, so then it is the stored elements below the diagonal that
            // are conjugated.
            const bool conjugated = kind == Kind::hermitian && (code == VTR_XBLAS_LOWER ? j > i : j < i);
            return conj_if(conjugated, stores(i, j) ? a(i, j) : a(j, i));
        }
        if (transposed()) std::swap(i, j);
        // Nothing instead of zero, because row_sum must skip the element: zero times an infinity
        // or NaN in x would make the sum NaN.
        if (kind == Kind::band && (i - j > kl || j - i > ku)) return std::nullopt;
        return conj_if(code == VTR_XBLAS_CONJUGATE_TRANSPOSE, a(kind == Kind::band ? ku + i - j : i, j));
    }
};

template <Element T>
struct Problem {
    Shape shape;
    bool has_tail;
    int32_t prec;
    T alpha, beta;
    TestMatrix<T> a;
    TestVector<T> x, tail, y;

    void call() {
        const auto& [kind, code, m, n, kl, ku] = shape;
        const auto call_one_of = [&](auto whole, auto split, auto... sizes) {
            if (has_tail) {
                split(&code, sizes..., &alpha, a.data(), &a.ld, x.data(), tail.data(), &x.inc, &beta,
                      y.data(), &y.inc, &prec);
            } else {
                whole(&code, sizes..., &alpha, a.data(), &a.ld, x.data(), &x.inc, &beta, y.data(), &y.inc,
                      &prec);
            }
        };
        if (kind == Kind::general) call_one_of(gemv_x<T>, gemv2_x<T>, &m, &n);
        if (kind == Kind::band) call_one_of(gbmv_x<T>, gbmv2_x<T>, &m, &n, &kl, &ku);
        if (kind == Kind::symmetric) call_one_of(symv_x<T>, symv2_x<T>, &n);
        if constexpr (is_complex<T>) {
            if (kind == Kind::hermitian) {
                call_one_of(pick<T>(vtr_xblas_blas_chemv_x, vtr_xblas_blas_zhemv_x),
                            pick<T>(vtr_xblas_blas_chemv2_x, vtr_xblas_blas_zhemv2_x), &n);
            }
        }
    }

    template <class Number>
    Number row_sum(Index i, const TestVector<T>& v) const {
        // Terms are added one at a time in the order of the columns, since another order would
        // round differently and the comparison is of bits.
        Number sum;
        for (Index j = 0; j < shape.columns(); ++j) {
            const std::optional<T> element = shape.element(a, i, j);
            if (!element) continue;
            Number term = Number::product(*element, v[j]);
            if constexpr (is_complex<T>) {
                // The diagonal of a Hermitian matrix counts as real. make_problem stores NaN as
                // its imaginary part, which must not be used, and taking it as 0 would still
                // differ: 0 times infinity is NaN.
                if (shape.kind == Kind::hermitian && i == j) {
                    term = {Number::real_product(element->re, v[j].re),
                            Number::real_product(element->re, v[j].im)};
                }
            }
            sum = sum + term;
        }
        return sum;
    }

    // What row i makes of its element of y.
    template <class Number>
    T expected(Index i, T old) const {
        // General matrices, and triangles without a tail, skip work for special factors. Bands,
        // and triangles with a tail, calculate in full, so a NaN in x reaches y even if alpha is
        // 0, unless beta is 1.
        const bool general = shape.kind == Kind::general,
                   has_shortcuts = general || (shape.is_triangle() && !has_tail);
        if (!general && is_zero(alpha) && is_one(beta)) return old;
        // Without columns a band leaves y as it is, while a general matrix still multiplies it by
        // beta.
        if (shape.kind == Kind::band && shape.columns() == 0) return old;
        const Number beta_y = Number::product(old, beta);
        if (has_shortcuts && is_zero(alpha)) {
            // Here y is not used, so a NaN in it disappears; the other kinds of matrix multiply it
            // by zero and keep the NaN.
            if (general && is_zero(beta)) return zero<T>;
            return is_complex<T> ? beta_y.rounded() : old * beta;
        }
        const Number head = row_sum<Number>(i, x), rest = has_tail ? row_sum<Number>(i, tail) : Number{};
        // Among the kinds with shortcuts, only a general matrix without a tail and with a nonzero
        // beta still multiplies by an alpha of one. Complex numbers show it: (infinity, 1) times
        // (1, -0.0) has a NaN imaginary part.
        if (has_shortcuts && is_one(alpha) && (is_zero(beta) || has_tail || !general)) {
            const Number sum = has_tail ? head + rest : head;
            return (is_zero(beta) ? sum : sum + beta_y).rounded();
        }
        Number scaled = head * alpha;
        // A triangle adds both sums before multiplying by alpha, the others multiply each sum
        // first; the two ways round differently.
        if (has_tail) scaled = shape.is_triangle() ? (head + rest) * alpha : scaled + rest * alpha;
        return (general && is_zero(beta) ? scaled : scaled + beta_y).rounded();
    }

    void check() {
        // Has to be worked out before call() overwrites y.
        TestVector<T> wanted = y;
        scalar::with_arithmetic<T>(prec, [&]<class Number>(Number) {
            // Where incy is 0 and the rows share one place, each starts from what the row before
            // it left in `wanted`.
            for (Index i = 0; i < y.n; ++i) wanted.set(i, expected<Number>(i, wanted[i]));
        });
        call();
        for (Index i = 0; i < y.n; ++i) {
            ASSERT_TRUE(is_identical(with_one_nan(y[i]), with_one_nan(wanted[i])))
                << "row " << i << " of kind " << int(shape.kind) << ", code " << shape.code << ", " << shape.m
                << " x " << shape.n << ", band " << shape.kl << ' ' << shape.ku << ", tail " << has_tail
                << ", prec " << prec << ", alpha " << alpha << ", beta " << beta;
        }
        ASSERT_TRUE(y.gaps_intact());
    }

    // Which NaN comes out is not compared, as its sign and payload can depend on the order of
    // operands. A part that is not NaN still has to match in all bits.
    static T with_one_nan(T value) {
        for (RealOf<T>& part : std::span(as_reals(&value), parts_of<T>)) {
            if (std::isnan(part)) part = nan;
        }
        return value;
    }
};

// With random data, and filler wherever nothing is to be read.
template <Element T>
Problem<T> make_problem(Shape shape, bool has_tail, int32_t prec, Index incx = 1, Index incy = 1) {
    static Random random;
    const auto any = [](Index) { return random.value<T>(); };
    const auto stored = [&](Index r, Index c) {
        // A place that holds no element gets a NaN, so that using it would show in the result.
        T value = shape.stores(r, c) ? random.value<T>() : filler<T>();
        if constexpr (is_complex<T>) {
            if (shape.kind == Kind::hermitian && r == c) value.im = nan;
        }
        return value;
    };
    const size_t gap = incx < 0;
    return {.shape = shape,
            .has_tail = has_tail,
            .prec = prec,
            .alpha = any(0),
            .beta = any(0),
            .a = {shape.stored_rows(), shape.n, stored, gap},
            .x = {shape.columns(), incx, any, gap},
            .tail = {shape.columns(), incx, any},
            .y = {shape.rows(), incy, any, gap}};
}

// The kinds of matrix that T has, with each code and an unknown one. A triangle takes the order m.
template <Element T>
std::vector<Shape> shapes_of(Index m, Index n, Index kl, Index ku) {
    std::vector<Shape> shapes;
    for (const int32_t trans : {111, 112, 113, 0}) {
        shapes.push_back({Kind::general, trans, m, n});
        shapes.push_back({Kind::band, trans, m, n, kl, ku});
    }
    for (const int32_t uplo : {121, 122, 0}) {
        shapes.push_back({Kind::symmetric, uplo, m, m});
        if (is_complex<T>) shapes.push_back({Kind::hermitian, uplo, m, m});
    }
    return shapes;
}

// body(shape, has_tail, prec) for all routines and precisions.
template <Element T>
void for_each_routine(Index m, Index n, Index kl, Index ku, auto body) {
    for (const Shape& shape : shapes_of<T>(m, n, kl, ku)) {
        for (const bool has_tail : {false, true}) {
            // 213 leads to the same arithmetic as 212 in with_arithmetic and takes its place for
            // the unknown codes, so three runs per shape still reach all four values.
            for (const int32_t prec : {211, shape.code == 0 ? 213 : 212, 214}) {
                // A failed ASSERT leaves only check(), not these loops, so the remaining runs have
                // to be skipped here.
                if (!testing::Test::HasFailure()) body(shape, has_tail, prec);
            }
        }
    }
}

// Around a vector, a group and a block of rows; bands that are narrow, wide, and wider than the matrix.
TYPED_TEST(Xblas, SumsEachRowInOrder) {
    struct Case {
        Index m, n, kl, ku, incx, incy;
    };
    // In the fourth case the band is wider than the matrix: 7 + 9 + 1 = 17 stored rows for 2 x 5.
    for (const Case c : {Case{0, 3, 0, 0, 1, 1},
                         {3, 0, 1, 0, 1, 1},
                         {1, 1, 0, 0, 1, 1},
                         {2, 5, 7, 9, 1, -1},
                         {5, 3, 1, 0, -1, 1},
                         {7, 9, 0, 2, 0, 2},
                         {9, 6, 2, 2, 2, 0},
                         {16, 16, 15, 15, 1, 1},
                         {23, 70, 3, 60, -3, -2},
                         {67, 67, 1, 1, 1, 1},
                         {101, 90, 30, 41, 1, 1},
                         {263, 275, 2, 5, 2, 1}}) {
        for_each_routine<TypeParam>(c.m, c.n, c.kl, c.ku, [&](Shape shape, bool has_tail, int32_t prec) {
            if (c.m > 200 && shape.code == 0) return;
            make_problem<TypeParam>(shape, has_tail, prec, c.incx, c.incy).check();
        });
    }
}

// Which shortcut a routine takes shows in whether NaN, infinity or the sign of a zero gets through.
TYPED_TEST(Xblas, TakesItsOwnShortcutsForZeroAndOne) {
    using T = TypeParam;
    const T factors[] = {zero<T>, number<T>(-0.0, -0.0), number<T>(1, -0.0), number<T>(-2.5, 1)};
    const T specials[] = {number<T>(0.3, 0.7), number<T>(infinity, 1), number<T>(-0.0, -0.0)};
    for_each_routine<T>(5, 5, 1, 1, [&](Shape shape, bool has_tail, int32_t prec) {
        const Problem<T> start = make_problem<T>(shape, has_tail, prec, 1, shape.code == 0 ? 0 : 1);
        for (const T alpha : factors) {
            for (const T beta : factors) {
                for (const T special : specials) {
                    Problem<T> problem = start;
                    problem.alpha = alpha;
                    problem.beta = beta;
                    for (Index j = 0; j < 5; ++j) {
                        // A special value of zero fills all of x, so that the sums consist of
                        // zeros and the sign of the result tells whether another zero was added:
                        // -0.0 + 0.0 is +0. Otherwise only x[3] is special.
                        if (j == 3 || is_zero(special)) problem.x.set(j, special);
                    }
                    if (is_zero(special)) problem.y.set(0, special);
                    problem.y.set(1, poison<T>);
                    // For complex types, multiplying this by (1, -0.0) makes the real part NaN, as
                    // infinity times zero does, which shows whether the multiplication by beta
                    // took place.
                    problem.y.set(4, number<T>(-1, infinity));
                    problem.check();
                }
            }
        }
    });
}

// y holds the rounded product, so that y - A x is nothing but rounding errors.
TYPED_TEST(Xblas, ExtraPrecisionFindsTheResidual) {
    using T = TypeParam;
    using Quad = __float128;
    const Index n = 40;
    for (const Shape& shape : shapes_of<T>(n, n, 9, 12)) {
        Problem<T> problem = make_problem<T>(shape, true, VTR_XBLAS_EXTRA);
        problem.alpha = -one<T>;
        problem.beta = one<T>;
        std::vector<Wide> residuals;
        // Scaled down to the size of the rounding errors of x, so that x and tail together form a
        // vector of about twice the precision.
        for (Index j = 0; j < n; ++j) problem.tail.set(j, problem.tail[j] * RealOf<T>(epsilon<T>));
        for (Index i = 0; i < n; ++i) {
            Quad re = 0, im = 0;
            for (Index j = 0; j < n; ++j) {
                Wide a = widen(shape.element(problem.a, i, j).value_or(zero<T>));
                if (shape.kind == Kind::hermitian && i == j) a = a.real();
                for (const Wide x : {widen(problem.x[j]), widen(problem.tail[j])}) {
                    re += Quad(a.real()) * Quad(x.real()) - Quad(a.imag()) * Quad(x.imag());
                    im += Quad(a.real()) * Quad(x.imag()) + Quad(a.imag()) * Quad(x.real());
                }
            }
            // Rounding to T leaves y within a rounding error of A (x + tail). The residual is that
            // error alone, which a calculation in the precision of T would lose among its own
            // errors.
            problem.y.set(i, number<T>(re, im));
            const Wide y = widen(problem.y[i]);
            residuals.emplace_back(Quad(y.real()) - re, Quad(y.imag()) - im);
        }
        // Also makes the call, after which problem.y holds the calculated residuals.
        problem.check();
        for (Index i = 0; i < n; ++i) EXPECT_TRUE(is_close(problem.y[i], residuals[i], n * epsilon<T>));
    }
}

TYPED_TEST(Xblas, BadArgumentsLeaveYAsItIs) {
    using T = TypeParam;
    for_each_routine<T>(4, 4, 1, 1, [](Shape shape, bool has_tail, int32_t prec) {
        const auto expect_no_change = [&](auto spoil) {
            Problem<T> problem = make_problem<T>(shape, has_tail, prec);
            const GuardedArray<T> before = problem.y.storage;
            spoil(problem);
            problem.call();
            EXPECT_TRUE(problem.y.storage == before);
        };
        expect_no_change([](Problem<T>& p) { p.prec = 210; });
        expect_no_change([](Problem<T>& p) { p.prec = 215; });
        expect_no_change([](Problem<T>& p) { p.a.ld = -1; });
        // Both are set because the triangular kinds pass only n to the routine.
        expect_no_change([](Problem<T>& p) { p.shape.m = p.shape.n = -1; });
        // A real general matrix is the exception: a leading dimension below m is accepted there,
        // and ColumnsMayOverlap relies on it.
        if (shape.kind != Kind::general || is_complex<T>) {
            expect_no_change([&](Problem<T>& p) { p.a.ld = shape.stored_rows() - 1; });
        }
        if (shape.kind == Kind::band) {
            expect_no_change([](Problem<T>& p) { p.shape.kl = -1; });
            expect_no_change([](Problem<T>& p) { p.shape.ku = -1; });
            // In 64 bits kl + ku + 1 would wrap round to -1, and a leading dimension checked
            // against that would pass.
            expect_no_change([](Problem<T>& p) { p.shape.kl = p.shape.ku = INT64_MAX; });
        }
    });
}

TEST(XblasReal, ColumnsMayOverlap) {
    const int32_t trans = VTR_XBLAS_NO_TRANSPOSE, prec = VTR_XBLAS_EXTRA;
    const Index m = 3, n = 2, unit = 1;
    // With leading dimension 1 the columns are 1 2 3 and 2 3 4, so the first row gives 1 * 1 + 2 *
    // 10 = 21.
    const double a[] = {1, 2, 3, 4}, x[] = {1, 10}, alpha = 1, beta = 0;
    double y[3];
    vtr_xblas_blas_dgemv_x(&trans, &m, &n, &alpha, a, &unit, x, &unit, &beta, y, &unit, &prec);
    EXPECT_TRUE(std::ranges::equal(y, std::array{21, 32, 43}));
}

TEST(XblasReal, ExtraPrecisionCannotSplitHugeFactors) {
    const int32_t trans = VTR_XBLAS_NO_TRANSPOSE, prec = VTR_XBLAS_EXTRA;
    const Index m = 2, unit = 1;
    // Splitting multiplies by 2^27 + 1: 2^996 stays just below overflow, while 1.4e300 becomes
    // infinite and its halves NaN, though the product with x would only be about 2.1.
    const double a[] = {0x1p996, 1.4e300}, x = 0x1p-996, alpha = 1, beta = 0;
    double y[2];
    vtr_xblas_blas_dgemv_x(&trans, &m, &unit, &alpha, a, &m, &x, &unit, &beta, y, &unit, &prec);
    EXPECT_EQ(y[0], 1);
    EXPECT_TRUE(is_nan(y[1]));
}

}  // namespace
}  // namespace vtr::test
