/*
 * Checks complex multiplication and division at the edges of the number range, with hand-worked
 * quotients first and then random ones compared with the wide type and with scaled copies of
 * themselves.
 */
#include "support/reference.hpp"

namespace vtr::test {
namespace {

using C = Complex<float>;
using Z = Complex<double>;

TEST(ComplexProduct, DoesNotRepairInfinities) {
    // The imaginary part is infinity * 0 + 1 * 1, which is NaN.
    const Z product = Z{infinity, 1} * one<Z>;
    EXPECT_EQ(product.re, infinity);
    EXPECT_TRUE(is_nan(product.im));
}

TEST(ComplexQuotient, OnlyTheResultCanOverflowOrUnderflow) {
    // Squaring the parts of 1e200 + 1e200i would overflow, and those of 1e-200 would vanish, yet
    // the quotients are ordinary. Only 1e300 / 1e-300 is itself out of range.
    const struct {
        Z x, d, expected;
    } cases[] = {
        {{1e200, 0}, {1e200, 1e200}, {0.5, -0.5}},  {{1e-200, 1e-200}, {1e-200, 1e-200}, {1, 0}},
        {{1e300, 1e-300}, {1, 0}, {1e300, 1e-300}}, {{0x1p-1074, 0}, {0, 0x1p-1074}, {0, -1}},
        {{1e300, 0}, {1e-300, 0}, {infinity, 0}},   {{0, 0}, {1e300, 1}, {0, 0}},
    };
    for (const auto& [x, d, expected] : cases) EXPECT_EQ(quotient(x, d), expected) << x << " / " << d;
    EXPECT_EQ(quotient(C{1e30f, 0}, C{1e30f, 1e30f}), (C{0.5f, -0.5f}));
    EXPECT_TRUE(is_nan(quotient(Z{1e300, 1}, zero<Z>)));
}

TEST(ComplexQuotient, HasTheSameDigitsAtEveryScale) {
    Random random;
    for (int trial = 0; trial < 1000; ++trial) {
        const Z x = random.value<Z>(), d = random.value<Z>();
        ASSERT_TRUE(is_close(quotient(x, d), widen(x) / widen(d), 4 * std::abs(widen(x) / widen(d))));
        // A power of two changes just the exponents, so the digits must agree exactly. Each way of
        // dividing is compared with itself, not with the other.
        for (const double scale : {0x1p-900, 0x1p900}) {
            ASSERT_TRUE(is_identical(quotient(x * scale, d * scale), quotient(x, d)));
            ASSERT_TRUE(is_identical(quotient<Division::by_reciprocal>(x * scale, d * scale),
                                     quotient<Division::by_reciprocal>(x, d)));
        }
    }
}

}  // namespace
}  // namespace vtr::test
