/*
 * Checks divisors, Jacobi and Kronecker symbols, powers, roots and number sequences, either
 * through laws that the results must obey or against slow reference calculations made with simpler
 * operations. Random operands vary with the loop counters, while tables of fixed cases pin down
 * the results for zero, negative and other special arguments. Several calls store a result in one
 * of their own operands, so an input that is overwritten too early shows up as a wrong answer.
 */
#include "gmp/numbers.hpp"

namespace vtr::test {
namespace {

TEST_F(Integers, CommonDivisorsHaveCofactorsAndInverses) {
    for (int round = 0; round < 2000; ++round) {
        const auto number = [&](int most) {
            return random_number(random, random.between(0, most), round % 2, random.bits() % 2);
        };
        const Z common = round % 3 ? Z(1) : number(2), a = OF(mul, common, number(round % 40)),
                b = OF(mul, common, number(round % 7));
        Z g = a, s = b, t, inverse;
        vtr_gmp___gmpz_gcdext(g, s, t, g, s);
        ASSERT_TRUE(g.size >= 0 && vtr_gmp___gmpz_divisible_p(a, g) && vtr_gmp___gmpz_divisible_p(b, g));
        ASSERT_EQ(OF(add, OF(mul, s, a), OF(mul, t, b)), g);
        ASSERT_EQ(OF(gcd, a, b), g);
        ASSERT_EQ(OF(mul, OF(lcm, a, b), g), OF(abs, OF(mul, a, b)));
        // A modulus of 1 or -1 counts as having no inverse, although the common divisor is 1.
        // Where none exists, the product below is expected to reduce to 0 instead of 1.
        const bool exists = g == Z(1) && vtr_gmp___gmpz_cmpabs_ui(b, 1) > 0;
        ASSERT_EQ(vtr_gmp___gmpz_invert(inverse, a, b), exists);
        ASSERT_TRUE(inverse == OF(mod, inverse, b) && OF(mod, OF(mul, inverse, a), b) == Z(exists));
    }
    const Small big = Small{1} << 64;
    // Many cofactor pairs satisfy the identity, so these rows fix the exact choice. In the first,
    // 240 * -9 + 46 * 47 = -2160 + 2162 = 2.
    const Small cases[][5] = {{240, 46, 2, -9, 47},
                              {-5, 5, 5, 0, 1},
                              {-3, 3 * big, 3, -1, 0},
                              {big, -3, 1, 1, big / 3},
                              {0, 0, 0, 0, 0}};
    for (const auto& c : cases) {
        Z g, s, t;
        vtr_gmp___gmpz_gcdext(g, s, t, Z(c[0]), Z(c[1]));
        EXPECT_EQ(std::tuple(g, s, t), std::tuple(Z(c[2]), Z(c[3]), Z(c[4])));
    }
    // The common divisor of 2^64 + 1 and 0 is 2^64 + 1 itself, which does not fit the returned
    // word, so 0 is returned.
    EXPECT_EQ(
        std::pair(vtr_gmp___gmpz_gcd_ui(nullptr, Z(big), 24), vtr_gmp___gmpz_gcd_ui(nullptr, Z(big + 1), 0)),
        std::pair(8u, 0u));
}

// By its definition: multiplicative in b, and for an odd prime whether a is a square.
int kronecker(int a, int b) {
    if (b == 0) return a * a == 1;
    if (b < 0) return (a < 0 ? -1 : 1) * kronecker(a, -b);
    if (b == 1) return 1;
    int p = 2;
    while (b % p != 0) ++p;
    // For p = 2 and odd a, the symbol is 1 when a is 1 or 7 modulo 8, which is when its square is
    // 1 modulo 16; a = 3 gives 9 and so -1. For an odd prime, -1 is only a start that the next
    // line turns into 1 if it finds a root: a = 2 and p = 7 have 3 * 3 - 2 = 7.
    int symbol = a % p == 0 ? 0 : p == 2 && (a * a) % 16 == 1 ? 1 : -1;
    for (int x = 1; p > 2 && x < p; ++x) symbol = (x * x - a) % p == 0 ? 1 : symbol;
    return symbol * kronecker(a, b / p);
}

TEST_F(Integers, KroneckerSymbols) {
    for (int a = -30; a <= 30; ++a) {
        for (int b = -30; b <= 30; ++b) {
            const int expected = kronecker(a, b);
            ASSERT_EQ(std::tuple(vtr_gmp___gmpz_jacobi(Z(a), Z(b)), vtr_gmp___gmpz_si_kronecker(a, Z(b)),
                                 vtr_gmp___gmpz_kronecker_si(Z(a), b)),
                      std::tuple(expected, expected, expected))
                << a << " / " << b;

            // A negative number becomes a large word or limb.
            ASSERT_EQ(std::pair(vtr_gmp___gmpz_ui_kronecker(a, Z(b)), vtr_gmp___gmpz_kronecker_ui(Z(a), b)),
                      std::pair(vtr_gmp___gmpz_jacobi(Z(uint32_t(a)), Z(b)),
                                vtr_gmp___gmpz_jacobi(Z(a), Z(uint32_t(b)))))
                << a << " / " << b;
            if (a != 0 && b % 2 != 0) {
                ASSERT_EQ(vtr_gmp_mpn_jacobi_base(a, b),
                          vtr_gmp___gmpz_jacobi(Z(vtr_limb(a)), Z(vtr_limb(b))))
                    << a << " / " << b;
            }
        }
    }
    // The symbol of 0 over 1 is 1, but this function gives 0, so the comparison in the loop would
    // not hold for a = 0.
    EXPECT_EQ(vtr_gmp_mpn_jacobi_base(0, 1), 0);
    const Z prime = OF(sub_ui, OF(ui_pow_ui, 2, 521), 1), half = OF(tdiv_q_2exp, prime, 1);
    for (int round = 0; round < 20; ++round) {
        const Z a = random_number(random, 12, false);
        // By Euler's criterion, a^((p - 1) / 2) equals the symbol modulo an odd prime p. The mod
        // turns a symbol of -1 into p - 1, the form in which powm returns it.
        EXPECT_EQ(OF(mod, Z(vtr_gmp___gmpz_jacobi(a, prime)), prime), OF(powm, a, half, prime));
    }
}

// The symbol is multiplicative in b. Numbers at which carries run also have huge and borderline quotients.
TEST_F(Integers, KroneckerSymbolsOfLongNumbersSplitIntoThoseOfWords) {
    for (int round = 0; round < 1000; ++round) {
        const Z a = random_number(random, 1 + round % 9, round % 2, round % 5 == 0);
        Z b(1);
        int expected = 1;
        for (int factor = 0; factor < round % 100; ++factor) {
            const int primes[] = {3, 101, 103, 107, 109, 113, 251, 257};
            const int p = primes[random.bits() % 8];
            vtr_gmp___gmpz_mul_ui(b, b, p);
            expected *= kronecker(vtr_gmp___gmpz_fdiv_ui(a, p), p);
        }
        ASSERT_EQ(vtr_gmp___gmpz_jacobi(a, b), expected) << a << " / " << b;
    }
}

TEST_F(Integers, ModularPowersAreRepeatedProducts) {
    for (const Index size : {1, 2, 5, 13, 31, 260}) {
        for (int variant = 0; variant < 4; ++variant) {
            Z m = random_number(random, size, variant / 2, size % 2), expected(1);
            variant % 2 ? vtr_gmp___gmpz_setbit(m, 0) : vtr_gmp___gmpz_clrbit(m, 0);
            const Z base = random_number(random, size + 1, false, variant == 1),
                    exponent = random_number(random, 1 + variant % 3, true);
            // Squares from the top bit down and multiplies by the base where a bit is set:
            // exponent 5, binary 101, goes from base to base^2 to base^5. Zero bits above the
            // exponent only square 1. The result must be finished before powm below overwrites m.
            for (int bit = 191; bit >= 0; --bit) {
                expected = OF(
                    mod,
                    OF(mul, OF(mul, expected, expected), vtr_gmp___gmpz_tstbit(exponent, bit) ? base : Z(1)),
                    m);
            }
            vtr_gmp___gmpz_powm(m, base, exponent, m);
            EXPECT_EQ(m, expected) << size << ' ' << variant;
        }
    }
    // A negative exponent needs an inverse: 3 * 5 = 15 is 1 modulo 7, but 2 has none modulo 8.
    // With exponent 0, modulus 1 gives 0 while modulus 0 gives 1.
    const int cases[][4] = {{3, -1, 7, 5}, {2, -1, 8, 12345}, {5, 0, 1, 0}, {0, 0, 9, 1}, {5, 3, 0, 0},
                            {7, 5, 1, 0},  {6, 2, 9, 0},      {5, 0, 0, 1}, {-2, 3, 5, 2}};
    for (const auto& [base, exponent, m, expected] : cases) {
        EXPECT_EQ(OF(powm, Z(base), Z(exponent), Z(m)), Z(expected));
        EXPECT_EQ(result(vtr_gmp_mpz_powm_mary, Z(base), Z(exponent), Z(m)), Z(expected));
        if (exponent >= 0) {
            EXPECT_EQ(OF(powm_ui, Z(base), exponent, Z(m)), Z(expected));
        }
    }
}

TEST_F(Integers, RootsAreRoundedDown) {
    for (const uint32_t degree : {2, 3, 5, 64, 1001}) {
        for (const Z& x : {Z(2), Z(3), Z(1'000'003), random_number(random, 2, true),
                           random_number(random, degree < 9 ? 90 : 1, false)}) {
            // For x = 1, exact - 1 is 0, whose root is exact, so the check for an inexact root
            // would not hold.
            if (x == Z(1)) continue;
            const Z exact = OF(pow_ui, x, degree);
            Z r;
            EXPECT_TRUE(vtr_gmp___gmpz_root(r, exact, degree) && r == x);
            EXPECT_TRUE(!vtr_gmp___gmpz_root(r, OF(sub_ui, exact, 1), degree) && r == OF(sub_ui, x, 1));
            // The complement is -exact - 1. Its odd root lies just below -x and is rounded down to
            // -x - 1: x = 2 and degree 3 turn -9 into -3. An even root of a negative number is
            // expected to be 0.
            EXPECT_TRUE(!vtr_gmp___gmpz_root(r, OF(com, exact), degree) &&
                        r == (degree % 2 ? OF(com, x) : Z(0)));
            EXPECT_TRUE(vtr_gmp___gmpz_perfect_power_p(exact));
        }
    }
    EXPECT_EQ(std::tuple(OF(root, Z(5), UINT32_MAX), OF(root, Z(-5), UINT32_MAX), OF(root, Z(5), 0)),
              std::tuple(Z(1), Z(-2), Z(0)));
    Z a(99), rest;
    vtr_gmp___gmpz_sqrtrem(a, rest, a);
    EXPECT_EQ(std::pair(a, rest), std::pair(Z(9), Z(18)));
    vtr_gmp___gmpz_sqrtrem(a, rest, Z(-5));
    EXPECT_EQ(std::pair(a, rest), std::pair(Z(0), Z(-5)));

    std::vector<int> powers, squares;
    for (int n = -40; n <= 40; ++n) {
        if (vtr_gmp___gmpz_perfect_power_p(Z(n))) powers.push_back(n);
        if (vtr_gmp___gmpz_perfect_square_p(Z(n))) squares.push_back(n);
    }
    EXPECT_EQ(powers, (std::vector{-32, -27, -8, -1, 0, 1, 4, 8, 9, 16, 25, 27, 32, 36}));
    EXPECT_EQ(squares, (std::vector{0, 1, 4, 9, 16, 25, 36}));
}

TEST_F(Integers, SquareRootsOfEveryBitLengthHaveTheirRemainders) {
    for (int bits = 1; bits <= 600; ++bits) {
        const Z all_ones = OF(sub_ui, OF(mul_2exp, Z(1), bits), 1), lowest = OF(mul_2exp, Z(1), bits - 1);
        const Z any = OF(ior, lowest, OF(and, all_ones, random_number(random, 10, bits % 2)));
        for (const Z& x : {lowest, any, all_ones}) {
            // The largest possible remainder is 2x, because x^2 + 2x + 1 is already the next
            // square.
            for (const Z& rest : {Z(0), Z(1), x, OF(mul_ui, x, 2)}) {
                const Z a = OF(add, OF(mul, x, x), rest);
                Z root, remainder;
                vtr_gmp___gmpz_sqrtrem(root, remainder, a);
                ASSERT_EQ(std::pair(root, remainder), std::pair(x, rest));
                ASSERT_TRUE(vtr_gmp___gmpz_sqrt(remainder, a) == (rest == Z(0)) && remainder == x);
            }
        }
    }
}

TEST_F(Integers, PowersAreRepeatedProducts) {
    for (const Z& base : {Z(0), Z(-2), Z(10), Z(-7), Z(Small{3} << 64)}) {
        Z expected(1);
        for (uint32_t exponent = 0; exponent < 70; ++exponent) {
            ASSERT_EQ(OF(pow_ui, base, exponent), expected) << base << ' ' << exponent;
            expected = OF(mul, expected, base);
        }
    }
}

TEST_F(Integers, FactorsAreRemoved) {
    for (const uint32_t count : {0, 1, 2, 7, 1000}) {
        Z a = OF(mul_si, OF(pow_ui, Z(-6), count), -10);
        // The sign has to come out right for odd counts too: -6 * -10 = 60, and one division gives
        // back -10, which 6 does not divide.
        EXPECT_EQ(vtr_gmp___gmpz_remove(a, a, Z(-6)), count);
        EXPECT_EQ(a, Z(-10));
    }
    // Division by 1 or -1 could go on forever and by 0 is impossible, so the number has to stay as
    // it is.
    for (const int factor : {0, 1, -1}) EXPECT_EQ(OF(remove, Z(8), Z(factor)), Z(8));
    EXPECT_EQ(OF(remove, Z(0), Z(2)), Z(0));
}

TEST_F(Integers, SequencesFollowTheirRecurrences) {
    // The values before index 0 come from running the recurrences backwards: 1 - 0 = 1 for the
    // first sequence and 1 - 2 = -1 for the second.
    Z factorial(1), f(0), f_before(1), l(2), l_before(-1), r, before;
    for (uint32_t n = 0; n < 300; ++n) {
        ASSERT_EQ(std::tuple(OF(fac_ui, n), OF(fib_ui, n), OF(lucnum_ui, n)), std::tuple(factorial, f, l));
        vtr_gmp___gmpz_fib2_ui(r, before, n);
        ASSERT_TRUE(r == f && before == f_before);
        vtr_gmp___gmpz_lucnum2_ui(r, before, n);
        ASSERT_TRUE(r == l && before == l_before);
        factorial = OF(mul_ui, factorial, n + 1);
        f_before = std::exchange(f, OF(add, f, f_before)), l_before = std::exchange(l, OF(add, l, l_before));

        // Pascal's rule is checked for tops from -100 to 199, which includes negative tops and k
        // beyond the top. The cast comes before the subtraction because n is unsigned and would
        // wrap.
        const Z top(Small(n) - 100);
        const uint32_t k = n * 7 % 130;
        ASSERT_EQ(OF(add, OF(bin_ui, top, k), OF(bin_ui, top, k + 1)), OF(bin_ui, OF(add_ui, top, 1), k + 1));
    }
    // The first value is (-3)(-4)(-5) / 6 = -10. In the last, choosing all but one of n things can
    // be done in n ways.
    EXPECT_EQ(std::tuple(OF(bin_ui, Z(-3), 3), OF(bin_uiui, 52, 5), OF(bin_uiui, UINT32_MAX, UINT32_MAX - 1)),
              std::tuple(Z(-10), Z(2598960), Z(UINT32_MAX)));
}

}  // namespace
}  // namespace vtr::test
