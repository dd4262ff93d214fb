/*
 * Checks the exported matrix products against the expected result on small integers, against a
 * scalar model of the order of additions, and on special values. check_product is shared by the
 * general, the three-product and the real-A routines, and goes over kernel rows, operation
 * letters, shapes and failing allocations. A ProductCase holds the operands, runs the routine and
 * judges C. Where the order of the sums matters, A and B are first filled with random values, so
 * that another order can show in the last bits.
 */
#include <cfenv>

#include "blas/gemm/routines.hpp"

namespace vtr::test {
namespace {

template <class T>
class Gemm : public testing::Test {};
TYPED_TEST_SUITE(Gemm, AllTypes);
template <class T>
class ComplexGemm : public testing::Test {};
TYPED_TEST_SUITE(ComplexGemm, ComplexTypes);

// A transposed B of this shape has 256 as leading dimension.
constexpr Shape rows_256_apart = {1, 253, 70};

// Every remainder of rows and columns, and both sides of each threshold and block size.
std::vector<Shape> shapes() {
    std::vector<Shape> all = {{5, 3, 0},    {9, 9, 9},   {9, 10, 8},   {17, 9, 129}, {16, 5, 256},
                              {19, 6, 257}, {9, 9, 530}, {1031, 9, 9}, {9, 1030, 9}, {2003, 4, 5}};
    for (Index m = 1; m <= 25; ++m)
        all.push_back({m, 1 + m % 9, 1 + m % 7}), all.push_back({m, 4 + m % 4, 11});
    // Few rows with every group of columns, and short sums over more rows than are copied at a time.
    for (Index m = 1; m <= 8; ++m) all.push_back({m, 7, 3});
    for (Index k = 1; k <= 3; ++k) all.push_back({531, 2, k});
    all.push_back({7, 1, 77});
    // Few rows with a transposed B that is taken in slices, along its columns, or copied.
    all.push_back({1, 6, 1029});
    all.push_back({3, 521, 67});
    all.push_back(rows_256_apart);
    return all;
}

template <Element T, Element A = T>
void check_product(auto routine) {
    const T special[] = {zero<T>, number<T>(-0.0), one<T>, number<T>(2, 1)};
    for_each_row([&](int) {
        for (const char* ops : all_ops) {
            for (const Shape shape : shapes()) {
                ProductCase<T, A> product(ops, shape, number<T>(2, -1), number<T>(-3, 2), shape.m % 3);
                product.run(routine);
                ASSERT_TRUE(product.is_right());
            }
            for (const T alpha : special) {
                for (const T beta : special) {
                    for (const Shape shape : {Shape{1, 3, 5}, Shape{13, 9, 10}}) {
                        ProductCase<T, A> product(ops, shape, alpha, beta);
                        product.run(routine);
                        ASSERT_TRUE(product.is_right());
                    }
                }
            }
        }
        // With memory refused, the products still have to come out right, not just report a
        // failure.
        with_each_allocation_failing([&](auto&) {
            for (const Shape shape : {Shape{21, 13, 17}, Shape{41, 13, 37}}) {
                ProductCase<T, A> product("CT", shape);
                product.run(routine);
                EXPECT_TRUE(product.is_right());
            }
        });
    });

    // An m or n of zero or less leaves C alone, even though a beta of zero would otherwise clear
    // it. k is not among them, because with k = 0 beta still applies.
    for (Index ProductCase<T, A>::* size : {&ProductCase<T, A>::m, &ProductCase<T, A>::n}) {
        for (const Index value : {0, -1}) {
            ProductCase<T, A> product("NN", {9, 9, 9}, one<T>, zero<T>);
            product.*size = value;
            product.run(routine);
            EXPECT_TRUE(product.is_untouched());
        }
    }
}

TYPED_TEST(Gemm, IsExactOnIntegers) {
    using T = TypeParam;
    check_product<T>(BLAS(x, gemm));
}

TYPED_TEST(ComplexGemm, ByThreeRealProducts) {
    check_product<TypeParam>(pick<TypeParam>(vtr_blas_xcgemm3m, vtr_blas_xzgemm3m));
}

TYPED_TEST(ComplexGemm, WithRealA) {
    check_product<TypeParam, RealOf<TypeParam>>(pick<TypeParam>(vtr_blas_xscgemm, vtr_blas_xdzgemm));
}

TYPED_TEST(ComplexGemm, PlainKernelWithRealAAppliesBetaItself) {
    using T = TypeParam;
    for (const char* ops : all_ops) {
        for (const T beta : {zero<T>, one<T>, number<T>(2, 3)}) {
            ProductCase<T, RealOf<T>> product(ops, {11, 5, 6}, number<T>(1, 2), beta);
            product.run(pick<T>(vtr_blas_scgemm_pst, vtr_blas_dzgemm_pst));
            ASSERT_TRUE(product.is_right());
        }
    }
}

TYPED_TEST(Gemm, NanIsNeitherZeroNorOne) {
    using T = TypeParam;
    // NaN is unordered with every number, so a comparison written the wrong way round could take
    // it for 0 or 1 and skip the multiplication. The first and the last element of C must show it.
    for (const auto scalar : {&ProductCase<T>::alpha, &ProductCase<T>::beta}) {
        ProductCase<T> product("NN", {9, 5, 5});
        product.*scalar = poison<T>;
        product.run(BLAS(x, gemm));
        EXPECT_TRUE(is_nan(product.c(0, 0)) && is_nan(product.c(8, 4)));
    }
}

// What c(i, j) must become, to the bit, with an alpha and a beta of one.
template <Element T>
T in_stated_order(const ProductCase<T>& p, Index i, Index j, Index mu, Index kb) {
    T c = p.old_c(i, j);
    // With a single column the products are added straight to c, without a sum of their own for
    // each block.
    if (p.n == 1) {
        for (Index l = 0; l < p.k; ++l) c += p.a(i, l) * p.b(l, j);
        return c;
    }
    // Each block of kb steps is summed from zero and then added to c, so the split affects the
    // rounding: for k = 600, a kb of 256 would give 256, 256 and 88 steps.
    for (Index first = 0; first < p.k; first += kb) {
        T sum = zero<T>, by_imaginary = zero<T>;
        for (Index l = first; l < std::min(first + kb, p.k); ++l) {
            const T a = p.a(i, l), b = p.b(l, j);
            if constexpr (!is_complex<T>) {
                sum += a * b;
            } else if (i < round_down(p.m, mu)) {
                // Rows in full panels of mu keep the products with the real and with the imaginary
                // part of b in two sums, joined after the block. {-a.im, a.re} is i times a.
                sum += a * b.re;
                by_imaginary += T{-a.im, a.re} * b.im;
            } else {
                // The leftover rows use one sum and split a instead, adding a.re times b before
                // a.im times i b.
                sum = (sum + a.re * b) + a.im * T{-b.im, b.re};
            }
        }
        c += sum + by_imaginary;
    }
    return c;
}

TYPED_TEST(Gemm, ThinProductsHaveTheSameBitsWithoutMemory) {
    using T = TypeParam;
    for (const char* ops : all_ops) {
        const auto product = [&] {
            ProductCase<T> p(ops, rows_256_apart);
            for (auto* x : {&p.a, &p.b, &p.c}) {
                for (Index s = 0; s < x->rows * x->columns; ++s)
                    x->set(s % x->rows, s / x->rows, p.random.template value<T>());
            }
            p.run(BLAS(x, gemm));
            return p.c;
        };
        // The first run has memory and the second does not, so `memory` must be declared after
        // this line. Both runs have to draw the same random numbers.
        const TestMatrix<T> expected = product();
        const ShortOfMemory memory;
        EXPECT_TRUE(has_elements(product(), [&](Index i, Index j) { return expected(i, j); })) << ops;
    }
}

TYPED_TEST(Gemm, SumsInTheStatedOrderAtAnyAddress) {
    using T = TypeParam;
    for_each_row([](int row) {
        for (const Shape shape : {Shape{23, 7, 600}, Shape{23, 1, 11}, Shape{9, 5, 7}, Shape{3, 1, 11}}) {
            auto d = descriptor_of_row<T>(row);
            d.get_blks_size(&shape.m, &shape.n, &shape.k, &d);
            for (const size_t gap : {0, 3}) {
                ProductCase<T> p("NN", shape, one<T>, one<T>, gap);
                for (auto* x : {&p.a, &p.b}) {
                    for (Index s = 0; s < x->rows * x->columns; ++s)
                        x->set(s % x->rows, s / x->rows, p.random.template value<T>());
                }
                p.run(BLAS(x, gemm));
                EXPECT_TRUE(has_elements(
                    p.c, [&](Index i, Index j) { return in_stated_order(p, i, j, d.mu, d.kb); }));
            }
        }
    });
}

TEST(Sgemm, IgnoresWhatEarlierCallsLeftInItsPanels) {
    ProductCase<float> earlier("NN", {16, 4, 8}), product("NN", {13, 4, 8});
    // The earlier A has 16 rows and the later one 13, so stale infinities may sit in the padding
    // of a packed panel. Infinity times zero would raise FE_INVALID.
    for (Index l = 0; l < 8; ++l) earlier.a.set(15, l, infinity);
    earlier.run(vtr_blas_xsgemm);
    std::feclearexcept(FE_ALL_EXCEPT);
    product.run(vtr_blas_xsgemm);
    EXPECT_FALSE(std::fetestexcept(FE_INVALID));
    EXPECT_TRUE(product.is_right());
}

TEST(Mscale, MultipliesByOneAndStoresPositiveZero) {
    const Index size = 1;
    Complex<double> c{1, infinity};
    vtr_blas_dzgemm_mscale(&size, &size, &one<Complex<double>>, &c, &size);
    // (1 + inf i)(1 + 0i) multiplied out has the real part 1 - inf * 0, which is NaN, so a factor
    // of one must not be skipped.
    EXPECT_TRUE(std::isnan(c.re) && c.im == infinity);
    const Complex<double> negative_zero{-0.0, -0.0};
    // c holds a NaN by now, which multiplying by zero would keep; the zeros have to be stored.
    vtr_blas_zgemm_mscale(&size, &size, &negative_zero, &c, &size);
    EXPECT_TRUE(is_identical(c, zero<Complex<double>>));
}

}  // namespace
}  // namespace vtr::test
