/*
 * Compares the vector routines with plain models. For the elementwise operations and the sums,
 * for_each_pair builds a Pair for each mix of processor, increments and length. An elementwise
 * routine changes x and y, and the Pair then replays the same step on its own copies. Small
 * integers keep that arithmetic exact, so == suffices there. Other tests use fixed or random
 * values, and repeat the routine's order of additions where the result has to agree exactly. The
 * last ones find rotations and then apply them.
 */
#include <vtr/blas.h>

#include "support/arrays.hpp"
#include "support/environment.hpp"

namespace vtr::test {
namespace {

template <class T>
class Level1 : public testing::Test {};
TYPED_TEST_SUITE(Level1, AllTypes);

// Two vectors of small integers, and a plain model of their storage that goes element by element.
template <Element T>
struct Pair {
    Index n;
    TestVector<T> x, y, model_x, model_y;

    Pair(Index count, Index incx, Index incy, auto value)
        : n(count), x(n, incx, value, n % 4), y(n, incy, value, n % 3), model_x(x), model_y(y) {}

    // step(x_i, y_i) changes the two elements.
    testing::AssertionResult follows(auto step) {
        // Each step is stored before the next element is read. With an increment of zero all
        // elements are one, and every step builds on the last.
        for (Index i = 0; i < n; ++i) {
            Wide u = widen(model_x[i]), v = widen(model_y[i]);
            step(u, v);
            model_x.set(i, narrow<T>(u)), model_y.set(i, narrow<T>(v));
        }
        for (Index i = 0; i < n; ++i) {
            if (!(x[i] == model_x[i] && y[i] == model_y[i]))
                return testing::AssertionFailure() << "element " << i;
        }
        return testing::AssertionResult(x.gaps_intact() && y.gaps_intact());
    }
    Wide sum(auto term) const {
        Wide total = 0;
        for (Index i = 0; i < n; ++i) total += term(widen(x[i]), widen(y[i]));
        return total;
    }
};

template <Element T>
void for_each_pair(auto body) {
    Random random;
    for (const int32_t code : {0, 33}) {
        const PretendProcessor processor({.microarchitecture = code});
        for (const auto& [incx, incy] : {std::pair{1, 1}, {-1, -1}, {1, -1}, {2, -3}, {0, 1}, {1, 0}}) {
            for (const Index n : {-1, 0, 1, 2, 3, 7, 8, 15, 31, 45, 300}) {
                // With an increment of zero the steps pile up on one element: 300 factors of 2
                // would overflow a float, so longer vectors are left out.
                if (n > 7 && incx * incy == 0) continue;
                SCOPED_TRACE(testing::Message() << "n " << n << ", increments " << incx << " and " << incy);
                body(Pair<T>(n, incx, incy, [&](Index) { return random.small_integer<T>(2); }));
            }
        }
    }
}

// X and Y expand to a pointer and an increment, and expect the Pair to be called p.
#define X p.x.data(), &p.x.inc
#define Y p.y.data(), &p.y.inc

TYPED_TEST(Level1, ElementwiseOperations) {
    using T = TypeParam;
    using R = RealOf<T>;
    const T alpha = number<T>(2, -1), beta = number<T>(-1, 1);
    const Wide a = widen(alpha), b = widen(beta);
    const R c = 2, s = -1;
    const auto check = [](auto call, auto step) {
        for_each_pair<T>([&](Pair<T> p) {
            call(p);
            ASSERT_TRUE(p.follows(step));
        });
    };
    check([](auto& p) { BLAS(x, copy)(&p.n, X, Y); }, [](Wide& u, Wide& v) { v = u; });
    check([](auto& p) { BLAS(x, swap)(&p.n, X, Y); }, [](Wide& u, Wide& v) { std::swap(u, v); });
    check([&](auto& p) { BLAS(, scal)(&p.n, &alpha, X); }, [&](Wide& u, Wide&) { u *= a; });
    check([&](auto& p) { BLAS(x, axpy)(&p.n, &alpha, X, Y); }, [&](Wide& u, Wide& v) { v += a * u; });
    check(
        [&](auto& p) {
            BLAS(, axpby)
            (&p.n, &alpha, X, &beta, Y);
        },
        [&](Wide& u, Wide& v) { v = a * u + b * v; });

    const auto rotation = [&](Wide sine) {
        return [=](Wide& u, Wide& v) {
            // The pair is computed from the old u and v before tie assigns either; assigning u
            // first would spoil the new v.
            std::tie(u, v) = std::pair(widen(c) * u + sine * v, widen(c) * v - std::conj(sine) * u);
        };
    };
    check([&](auto& p) { BLAS(x, rot)(&p.n, X, Y, &c, &beta); }, rotation(b));
    if constexpr (is_complex<T>) {
        check([&](auto& p) { pick<T>(vtr_blas_xcsrot, vtr_blas_xzdrot)(&p.n, X, Y, &c, &s); }, rotation(s));
        check([&](auto& p) { pick<T>(vtr_blas_csscal, vtr_blas_zdscal)(&p.n, &c, X); },
              [](Wide& u, Wide&) { u *= 2; });
    } else {
        // The first five values go to the routine, the last four are the matrix they stand for,
        // column by column. NaN marks entries that the flag in front makes implicit: with flag 0
        // the diagonal is 1, with flag 1 the other two are 1 and -1, and with -2 it is the
        // identity.
        const R n = nan, forms[][9] = {{-2, n, n, n, n, 1, 0, 0, 1},
                                       {-1, 2, 1, -1, 3, 2, 1, -1, 3},
                                       {0, n, 2, 3, n, 1, 2, 3, 1},
                                       {1, 2, n, n, 3, 2, -1, 1, 3}};
        for (const R* h : forms) {
            check([&](auto& p) { pick<T>(vtr_blas_srotm, vtr_blas_drotm)(&p.n, X, Y, h); },
                  [&](Wide& u, Wide& v) {
                      std::tie(u, v) =
                          std::pair(widen(h[5]) * u + widen(h[7]) * v, widen(h[6]) * u + widen(h[8]) * v);
                  });
        }
    }
}

TYPED_TEST(Level1, SpecialFactors) {
    using T = TypeParam;
    const Index n = 1;
    T x = poison<T>, y = one<T>;
    // Each of the three calls meets the poison in x with a factor of zero, so x must be ignored;
    // the last one overwrites it with y.
    BLAS(x, axpy)(&n, &zero<T>, &x, &n, &y, &n);
    BLAS(, axpby)(&n, &zero<T>, &x, &n, &one<T>, &y, &n);
    BLAS(, axpby)(&n, &one<T>, &y, &n, &zero<T>, &x, &n);
    EXPECT_EQ(x, one<T>);

    x = number<T>(infinity, 1);
    BLAS(, scal)(&n, &one<T>, &x, &n);
    // Only single complex multiplies by one in full, where infinity * 0 turns the imaginary part
    // into NaN.
    EXPECT_EQ(is_nan(x), (std::same_as<T, Complex<float>>));
    BLAS(, scal)(&n, &zero<T>, &x, &n);
    EXPECT_TRUE(is_nan(x));
}

TYPED_TEST(Level1, Sums) {
    using T = TypeParam;
    for_each_pair<T>([](Pair<T> p) {
        const T product = narrow<T>(p.sum(std::multiplies{}));
        if constexpr (is_complex<T>) {
            T result;
            pick<T>(vtr_blas_cdotu, vtr_blas_zdotu)(&result, &p.n, X, Y);
            EXPECT_EQ(result, product);
            pick<T>(vtr_blas_xcdotc, vtr_blas_zdotc)(&result, &p.n, X, Y);
            EXPECT_EQ(result, narrow<T>(p.sum([](Wide u, Wide v) { return std::conj(u) * v; })));
        } else {
            EXPECT_EQ(pick<T>(vtr_blas_xsdot, vtr_blas_xddot)(&p.n, X, Y), product);
        }
        if constexpr (std::same_as<T, float>) {
            const float start = 0.5;
            EXPECT_EQ(vtr_blas_dsdot(&p.n, X, Y), product);
            EXPECT_EQ(vtr_blas_sdsdot(&p.n, &start, X, Y), product + start);
        }
        EXPECT_EQ(pick<T>(vtr_blas_sasum, vtr_blas_dasum, vtr_blas_scasum, vtr_blas_dzasum)(&p.n, X),
                  p.sum([](Wide u, Wide) { return Wide(std::abs(u.real()) + std::abs(u.imag())); }).real());

        // Scaled so that the squares would overflow.
        const long double scale = std::numeric_limits<RealOf<T>>::max() / 128;
        const Wide norm = std::sqrt(p.sum([](Wide u, Wide) { return Wide(std::norm(u)); }));
        // Read from the model, because with an increment of zero x[i] would already hold a scaled
        // value. Dividing the maximum by 128 leaves room for the norm itself, as long as that is
        // below 128 before scaling.
        for (Index i = 0; i < p.n; ++i) p.x.set(i, narrow<T>(widen(p.model_x[i]) * scale));
        const auto result =
            pick<T>(vtr_blas_snrm2, vtr_blas_dnrm2, vtr_blas_scnrm2, vtr_blas_dznrm2)(&p.n, X);
        EXPECT_TRUE(is_close(RealOf<T>(result / scale), norm, 4 * norm.real()));
    });
}

TEST(Level1Sums, KeepTheirOrderAtAnyAddress) {
    Random random;
    const Index n = 103, inc = 1;
    for (const size_t gap : {0, 4, 8, 9}) {
        const TestVector<double> x(n, 1, [&](Index) { return random.value<double>(); }, gap);
        const TestVector<float> y(n, 1, [&](Index) { return random.value<float>(); }, gap);
        double d[4] = {}, a[8] = {};
        float s[8] = {};
        for (Index i = 0; i < n; ++i) {
            // The double dot product runs four sums and the single one eight. dasum has eight up
            // to element 99 and then two, so 100, 101 and 102 go to a[0], a[1] and a[0].
            d[i % 4] += x[i] * x[i], s[i % 8] += y[i] * y[i];
            a[i < 100 ? i % 8 : i % 2] += std::abs(x[i]);
        }
        EXPECT_EQ(vtr_blas_xddot(&n, x.data(), &inc, x.data(), &inc), (d[0] + d[1]) + (d[2] + d[3]));
        EXPECT_EQ(vtr_blas_xsdot(&n, y.data(), &inc, y.data(), &inc), std::accumulate(s, s + 8, 0.0f));
        EXPECT_EQ(vtr_blas_dasum(&n, x.data(), &inc),
                  ((a[0] + a[2]) + (a[4] + a[6])) + ((a[1] + a[3]) + (a[5] + a[7])));
    }
}

TEST(Cabs1, AddsTheMagnitudesOfBothParts) {
    const Complex<float> single{-3, 4};
    const Complex<double> wide{5, -0x1p-50};
    EXPECT_EQ(vtr_blas_scabs1(&single), 7);
    EXPECT_EQ(vtr_blas_dcabs1(&wide), 5 + 0x1p-50);
}

// Zeros come first and in between, and the scale grows at even and at odd positions.
TEST(Dnrm2, FollowsItsRecurrenceValueByValue) {
    Random random;
    const auto value = [&](Index i) { return i < 3 || i % 7 == 0 ? 0 : i * random.value<double>(); };
    for (const Index inc : {1, 3}) {
        for (Index n = 1; n <= 60; ++n) {
            const TestVector<double> x(n, inc, value);
            double scale = 0;
            // The sum starts at 1, yet the first nonzero value multiplies it by 0 / size and so
            // drops it. If all values are zero, the result is 0 * sqrt(1).
            double sum = 1;
            for (Index i = 0; i < n; ++i) {
                const double size = std::abs(x[i]);
                if (size > scale) {
                    // The old scale is needed here, so it changes only afterwards. A 3 followed by
                    // a 4 gives 0.5625 + 1 = 1.5625, and 4 * 1.25 = 5.
                    sum = sum * (scale / size) * (scale / size) + 1;
                    scale = size;
                } else if (size != 0) {
                    sum += (size / scale) * (size / scale);
                }
            }
            EXPECT_EQ(vtr_blas_dnrm2(&n, x.data(), &inc), scale * std::sqrt(sum)) << n;
        }
    }
}

TYPED_TEST(Level1, SearchesFindTheFirstExtreme) {
    using T = TypeParam;
    const Index n = 300;
    for (const Index inc : {1, 3, 0, -1}) {
        for (const Index first : {0, 1, 63, 130, 257, 299}) {
            for (const bool largest : {true, false}) {
                const T extreme = largest ? number<T>(-9, 3) : number<T>(0.25, -0.5);
                TestVector<T> x(n, inc, [&](Index i) {
                    // The extreme comes back every 70 elements, and a later equal one must not
                    // win: first = 63 also puts it at 133, 203 and 273, and the answer is 64,
                    // counted from 1.
                    return i >= first && (i - first) % 70 == 0 ? extreme : number<T>(1 + i % 5, -1);
                });
                const auto search = largest ? BLAS(i, amax) : BLAS(i, amin);
                EXPECT_EQ(search(&n, x.data(), &inc), inc > 0 ? first + 1 : 0);
                x.set(first, poison<T>);
                // With a NaN in that place the result is left open, apart from not lying past the
                // end.
                EXPECT_LE(search(&n, x.data(), &inc), n);
            }
        }
    }
}

TYPED_TEST(Level1, SparseVectorsTakeRepeatedPositionsInOrder) {
    using T = TypeParam;
    using Values = std::array<T, 3>;
    const auto values = [](int a, int b, int c) {
        return Values{number<T>(a, a), number<T>(b, b), number<T>(c, c)};
    };
    const Index nz = 3, positions[] = {3, 1, 3};
    const T two = number<T>(2);
    Values x = values(1, 2, 3), y = values(10, 20, 30);
    if constexpr (is_complex<T>) {
        T sum;
        pick<T>(vtr_blas_cdotui, vtr_blas_zdotui)(&sum, &nz, x.data(), positions, y.data());
        // (1 + i)(1 + i) is 2i, so the integer products 30 + 20 + 90 count double and end up in
        // the imaginary part.
        EXPECT_EQ(sum, number<T>(0, 280));
        pick<T>(vtr_blas_cdotci, vtr_blas_zdotci)(&sum, &nz, x.data(), positions, y.data());
        EXPECT_EQ(sum, number<T>(280));
    } else {
        EXPECT_EQ(pick<T>(vtr_blas_sdoti, vtr_blas_ddoti)(&nz, x.data(), positions, y.data()), 140);
        Values u = x, v = y;
        pick<T>(vtr_blas_sroti, vtr_blas_droti)(&nz, u.data(), positions, v.data(), &two, &one<T>);
        // With c = 2 and s = 1, the first step turns (1, 30) into (32, 59), and the third starts
        // from that 59: 2 * 3 + 59 = 65 and 2 * 59 - 3 = 115.
        EXPECT_EQ(std::pair(u, v), std::pair(values(32, 14, 65), values(18, 20, 115)));
    }
    BLAS(, axpyi)(&nz, &two, x.data(), positions, y.data());
    EXPECT_EQ(y, values(14, 20, 38));
    BLAS(, gthr)(&nz, y.data(), x.data(), positions);
    EXPECT_EQ(x, values(38, 14, 38));
    BLAS(, gthrz)(&nz, y.data(), x.data(), positions);
    // The first visit to position 3 takes 38 and clears it, so the second finds 0.
    EXPECT_EQ(std::pair(x, y), std::pair(values(38, 14, 0), values(0, 20, 0)));
    BLAS(, sctr)(&nz, x.data(), positions, y.data());
    EXPECT_EQ(y, values(14, 20, 0));
}

TYPED_TEST(Level1, AFoundRotationZeroesTheSecondElement) {
    using T = TypeParam;
    for (const auto& [p, q] : {std::pair{3, 4}, {-4, 3}, {0, -2}, {2, 0}, {0, 0}}) {
        const T a = number<T>(p, q * p), b = number<T>(q, -q);
        T r = a, z = b, s;
        RealOf<T> c;
        BLAS(, rotg)(&r, &z, &c, &s);
        EXPECT_TRUE(is_close(r, widen(c) * widen(a) + widen(s) * widen(b), 50));
        EXPECT_TRUE(is_close(zero<T>, widen(c) * widen(b) - std::conj(widen(s)) * widen(a), 50));
        EXPECT_TRUE(is_close(one<T>, c * c + std::norm(widen(s)), 4));
        if constexpr (!is_complex<T>) {
            // z packs the rotation into one number. 3 and 4 give c = 3/5 and so z = 5/3, -4 and 3
            // give s itself, and 0 and -2 have c = 0, marked by 1.
            EXPECT_EQ(z, std::abs(p) > std::abs(q) || q == 0 ? s : c != 0 ? 1 / c : 1);
        }
    }
}

TEST(ModifiedRotation, ZeroesTheSecondElementAndKeepsTheNorm) {
    double cases[][5] = {
        {2, 1, 3, 1, 0}, {1, 2, 1, 3, 1}, {1e-20, 1e-21, 3, 1, -1}, {1e20, 3e30, 1, 2, -1}, {1, 0, 2, 3, -2}};
    for (auto [d1, d2, x1, y1, form] : cases) {
        const double norm = d1 * x1 * x1 + d2 * y1 * y1;
        const Index n = 1;
        // drotmg overwrites d1, d2 and x1, so x and y keep the old vector for drotm, which must
        // then turn x into the new x1.
        double x = x1, y = y1, h[] = {nan, nan, nan, nan, nan};
        vtr_blas_drotmg(&d1, &d2, &x1, &y1, h);
        vtr_blas_drotm(&n, &x, &n, &y, &n, h);
        EXPECT_EQ(h[0], form);
        EXPECT_NEAR(x / x1, 1, 1e-12);
        EXPECT_NEAR(d1 * x * x / norm, 1, 1e-12);
        // Weighted by d2, because in the last case d2 is 0 and y itself stays 3.
        EXPECT_NEAR(d2 * y * y / norm, 0, 1e-12);
    }
}

TEST(ModifiedRotation, EndsForInfiniteAndNegativeScales) {
    float cases[][2] = {{INFINITY, 1}, {1, INFINITY}, {1, -INFINITY}, {-1, 1}};
    for (auto [d1, d2] : cases) {
        float x1 = 1, y1 = 1, h[5] = {nan};
        // Bringing an infinite scale into range by repeated factors would never end, so returning
        // at all is part of the test.
        vtr_blas_srotmg(&d1, &d2, &x1, &y1, h);
        EXPECT_FALSE(std::isnan(h[0]));
    }
}

}  // namespace
}  // namespace vtr::test
