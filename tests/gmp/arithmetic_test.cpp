/*
 * Checks the big integer functions by their exported names. Values that fit are compared with
 * 128-bit machine integers over many signs and sizes; longer ones with a plain product, with
 * residues modulo two primes, or with identities such as q * d + r = n. The OF macro and result()
 * give an operation a record that already holds 12345, which makes accumulating operations and
 * untouched results visible. The later tests cover single limb functions, how records grow and
 * shrink, and what operations do when memory is limited or refused.
 */
#include <vtr/service.h>

#include <numeric>

#include "gmp/numbers.hpp"

namespace vtr::test {
namespace {

// Values at and around the limits of 16, 32 and 64 bits. None is larger in size than 3 * 2^100, so
// sums, differences and shifts by 13 bits fit into Small. Products may not, and have to be checked
// where they are formed.
std::vector<Small> small_values() {
    std::vector<Small> values;
    for (const Small size : {Small{1}, Small{2}, Small{3}, Small{12}, Small{1} << 15, Small{1} << 31,
                             (Small{1} << 32) - 1, Small{1} << 62, (Small{1} << 63) + 5}) {
        values.push_back(size), values.push_back(-size);
    }
    for (const Small value :
         {Small{0}, Small{1} << 64, -(Small{1} << 64), (Small{1} << 64) - 1, -(Small{3} << 100)})
        values.push_back(value);
    return values;
}

using BinaryOperation = void(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);

// The operation on fresh records, and with each operand as its result.
void expect_binary(BinaryOperation* operation, const Z& a, const Z& b, const Z& expected) {
    // `first` is both result and left operand, `second` both result and right operand, so an
    // operation that writes its result before it has read its operands fails here.
    Z first = a, second = b;
    operation(first, first, b), operation(second, a, second);
    EXPECT_EQ(result(operation, a, b), expected) << a << " and " << b;
    EXPECT_TRUE(first == expected && second == expected) << a << " and " << b;
}

int sign_of(Small x) { return (x > 0) - (x < 0); }
Small magnitude_of(Small x) { return x < 0 ? -x : x; }

TEST_F(Integers, AgreeWithWordsForAllSigns) {
    for (const Small x : small_values()) {
        const Z a(x);
        const Small magnitude = magnitude_of(x);
        // One limb for any value but zero, and a second one from 2^64 on.
        EXPECT_EQ(vtr_gmp___gmpz_size(a), (magnitude > 0) + (magnitude >> 64 > 0));
        // The words of this interface have 32 bits. get_si keeps the low bits of the two's
        // complement and get_ui those of the magnitude: for -(2^32 - 1) they give 1 and
        // 4294967295.
        EXPECT_EQ(std::tuple(vtr_gmp___gmpz_get_si(a), vtr_gmp___gmpz_get_ui(a), vtr_gmp___gmpz_sgn(a)),
                  std::tuple(int32_t(x), uint32_t(magnitude), sign_of(x)));
        // Limbs are those of the magnitude, and an index below 0 or past the end reads as 0.
        EXPECT_EQ(std::tuple(vtr_gmp___gmpz_getlimbn(a, -1), vtr_gmp___gmpz_getlimbn(a, 0),
                             vtr_gmp___gmpz_getlimbn(a, 1), vtr_gmp___gmpz_getlimbn(a, 2)),
                  std::tuple(0ul, vtr_limb(magnitude), vtr_limb(magnitude >> 64), 0ul));

        const bool is_signed_word = x == int32_t(x), is_word = x == uint32_t(x);
        EXPECT_EQ(vtr_gmp___gmpz_fits_sint_p(a), is_signed_word);
        EXPECT_EQ(vtr_gmp___gmpz_fits_slong_p(a), is_signed_word);
        EXPECT_EQ(vtr_gmp___gmpz_fits_sshort_p(a), x == int16_t(x));
        EXPECT_EQ(vtr_gmp___gmpz_fits_uint_p(a), is_word);
        EXPECT_EQ(vtr_gmp___gmpz_fits_ulong_p(a), is_word);
        EXPECT_EQ(vtr_gmp___gmpz_fits_ushort_p(a), x == uint16_t(x));
        if (is_signed_word) {
            EXPECT_EQ(std::pair(OF(set_si, x), initialised(vtr_gmp___gmpz_init_set_si, x)), std::pair(a, a));
        }
        if (is_word) {
            EXPECT_EQ(std::pair(OF(set_ui, x), initialised(vtr_gmp___gmpz_init_set_ui, x)), std::pair(a, a));
        }
    }
}

TEST_F(Integers, AgreeWithMachineIntegersForAllSigns) {
    for (const Small x : small_values()) {
        const Z a(x);
        EXPECT_EQ(std::tuple(OF(neg, a), OF(abs, a), OF(com, a), OF(mul_2exp, a, 13)),
                  std::tuple(Z(-x), Z(magnitude_of(x)), Z(~x), Z(x * 8192)));
        for (const Small y : small_values()) {
            const Z b(y);
            expect_binary(vtr_gmp___gmpz_add, a, b, x + y);
            expect_binary(vtr_gmp___gmpz_sub, a, b, x - y);
            expect_binary(vtr_gmp___gmpz_and, a, b, x & y);
            expect_binary(vtr_gmp___gmpz_ior, a, b, x | y);
            expect_binary(vtr_gmp___gmpz_xor, a, b, x ^ y);
            EXPECT_EQ(std::pair(vtr_gmp___gmpz_cmp(a, b), vtr_gmp___gmpz_cmpabs(a, b)),
                      std::pair(sign_of(x - y), sign_of(magnitude_of(x) - magnitude_of(y))));
            // Zero divides nothing but zero; that case is split off because n % 0 is undefined.
            // The congruence with -15 asks whether x + 15 is a multiple of y.
            const auto is_multiple = [&](Small n) { return int32_t(y == 0 ? n == 0 : n % y == 0); };
            EXPECT_EQ(std::pair(vtr_gmp___gmpz_divisible_p(a, b), vtr_gmp___gmpz_congruent_p(a, Z(-15), b)),
                      std::pair(is_multiple(x), is_multiple(x + 15)));
            EXPECT_EQ(vtr_gmp___gmpz_congruent_2exp_p(a, b, 31), (x - y) % (Small{1} << 31) == 0);
            Small product;
            // Skips the rest for products that overflow or whose top two bits differ. What remains
            // lies between -2^126 and 2^126, which leaves room to add or subtract 12345 below.
            if (__builtin_mul_overflow(x, y, &product) || product >> 126 != product >> 127) continue;
            expect_binary(vtr_gmp___gmpz_mul, a, b, product);
            // Dividing by zero is expected to give 0.
            expect_binary(vtr_gmp___gmpz_divexact, product, b, y == 0 ? 0 : x);
            EXPECT_EQ(std::pair(OF(addmul, a, b), OF(submul, a, b)),
                      std::pair(Z(12345 + product), Z(12345 - product)));
            if (y == int32_t(y)) {
                EXPECT_EQ(std::pair(OF(mul_si, a, y), vtr_gmp___gmpz_cmp_si(a, y)),
                          std::pair(Z(product), vtr_gmp___gmpz_cmp(a, b)));
            }
            // The functions below take an unsigned 32-bit word, so a negative or larger y cannot
            // be passed to them.
            if (y != uint32_t(y)) continue;
            EXPECT_EQ(
                std::tuple(OF(add_ui, a, y), OF(sub_ui, a, y), OF(ui_sub, y, a), OF(mul_ui, a, y),
                           OF(addmul_ui, a, y), OF(submul_ui, a, y)),
                std::tuple(Z(x + y), Z(x - y), Z(y - x), Z(product), Z(12345 + product), Z(12345 - product)));
            // The versions for words are held against the general ones. divexact_ui is also called
            // where the division leaves a remainder, and must then round down as fdiv_q does.
            EXPECT_EQ(std::tuple(OF(gcd_ui, a, y), OF(lcm_ui, a, y), OF(mod_ui, a, y), OF(divexact_ui, a, y)),
                      std::tuple(OF(gcd, a, b), OF(lcm, a, b), OF(mod, a, b), OF(fdiv_q, a, b)));
            EXPECT_EQ(std::pair(vtr_gmp___gmpz_cmp_ui(a, y), vtr_gmp___gmpz_cmpabs_ui(a, y)),
                      std::pair(sign_of(x - y), sign_of(magnitude_of(x) - y)));
            EXPECT_EQ(std::pair(vtr_gmp___gmpz_divisible_ui_p(a, y), vtr_gmp___gmpz_congruent_ui_p(a, 15, y)),
                      std::pair(is_multiple(x), is_multiple(x - 15)));
        }
    }
}

// `direction` is where a quotient that is not exact goes: down, toward zero or up.
std::pair<Small, Small> divided(Small n, Small d, int direction) {
    // Both results are expected to be 0 for a zero divisor.
    if (d == 0) return {0, 0};
    // C++ division truncates, so q is corrected by one step when there is a remainder and the
    // exact quotient lies on the side of `direction`. For -7 / 5 and -1, q goes from -1 to -2 and
    // the remainder is 3. A direction of 0 equals neither sign and leaves q truncated.
    const Small q = n / d + (n % d != 0 && ((n < 0) != (d < 0) ? -1 : 1) == direction ? direction : 0);
    return {q, n - q * d};
}

// The letter x completes the function names. Division by a word returns the size of the remainder
// without its sign: 7 / 5 rounded up gives q = 2, r = -3 and the answer 3. The last call of the
// inner loop writes the quotient over the divisor and the remainder over the dividend, so a and b
// are of no use after it.
#define CHECK_ROUNDING(x, direction)                                                                       \
    for (const Small n : small_values()) {                                                                 \
        for (const Small d : small_values()) {                                                             \
            const auto [q, r] = divided(n, d, direction);                                                  \
            Z a(n), b(d);                                                                                  \
            expect_binary(vtr_gmp___gmpz_##x##div_q, a, b, q);                                             \
            expect_binary(vtr_gmp___gmpz_##x##div_r, a, b, r);                                             \
            if (d == uint32_t(d)) {                                                                        \
                const uint32_t answer = magnitude_of(r);                                                   \
                Z only_q, only_r, both_q = a, both_r;                                                      \
                EXPECT_EQ(std::tuple(vtr_gmp___gmpz_##x##div_q_ui(only_q, a, d),                           \
                                     vtr_gmp___gmpz_##x##div_r_ui(only_r, a, d),                           \
                                     vtr_gmp___gmpz_##x##div_qr_ui(both_q, both_r, both_q, d),             \
                                     vtr_gmp___gmpz_##x##div_ui(a, d)),                                    \
                          std::tuple(answer, answer, answer, answer));                                     \
                EXPECT_EQ(std::tuple(only_q, only_r, both_q, both_r), std::tuple(Z(q), Z(r), Z(q), Z(r))); \
            }                                                                                              \
            vtr_gmp___gmpz_##x##div_qr(b, a, a, b);                                                        \
            EXPECT_EQ(std::pair(b, a), std::pair(Z(q), Z(r)));                                             \
        }                                                                                                  \
        for (const int k : {0, 1, 63, 64, 65, 120}) {                                                      \
            const auto [q, r] = divided(n, Small{1} << k, direction);                                      \
            EXPECT_EQ(std::pair(OF(x##div_q_2exp, Z(n), k), OF(x##div_r_2exp, Z(n), k)),                   \
                      std::pair(Z(q), Z(r)));                                                              \
            EXPECT_EQ(vtr_gmp___gmpz_divisible_2exp_p(Z(n), k), r == 0);                                   \
        }                                                                                                  \
    }

TEST_F(Integers, DivideWithEachRounding) {
    CHECK_ROUNDING(f, -1)
    CHECK_ROUNDING(t, 0)
    CHECK_ROUNDING(c, 1)
    expect_binary(vtr_gmp___gmpz_mod, Z(-7), Z(-5), 3);
    Z r;
    // The modulus is never negative: -7 = -2 * 5 + 3.
    EXPECT_EQ(vtr_gmp___gmpz_mod_ui(r, Z(-7), 5), 3u);
    // An inexact division rounds down here and returns the remainder that is left.
    EXPECT_EQ(vtr_gmp___gmpz_divexact_ui(r, Z(-7), 5), 3u);
}

TEST_F(Integers, HaveTheBitsOfTwosComplement) {
    for (const Small x : small_values()) {
        for (const uint32_t i : {0, 1, 2, 31, 63, 64, 65, 100, 101, 102, 125}) {
            Z set(x), cleared(x);
            vtr_gmp___gmpz_setbit(set, i), vtr_gmp___gmpz_clrbit(cleared, i);
            // Negative numbers act as if their sign bit went on without end, just as the shifts
            // and masks on Small treat them.
            EXPECT_EQ(std::pair(set, cleared), std::pair(Z(x | Small{1} << i), Z(x & ~(Small{1} << i))));
            EXPECT_EQ(vtr_gmp___gmpz_tstbit(Z(x), i), int(x >> i & 1));
            // Finds the first bit of the given value from position i up. A number that is not
            // negative has no 1 above its top bit, and a negative one has no 0 there; both cases
            // give UINT32_MAX.
            const auto first = [&](int bit) {
                for (uint32_t j = i; j < 128; ++j) {
                    if ((x >> j & 1) == bit) return j;
                }
                return UINT32_MAX;
            };
            EXPECT_EQ(std::pair(vtr_gmp___gmpz_scan0(Z(x), i), vtr_gmp___gmpz_scan1(Z(x), i)),
                      std::pair(first(0), first(1)));
        }
    }
    // The three ones of 7 << 63 lie on both sides of a limb boundary. A negative number has
    // endlessly many ones, which UINT32_MAX stands for.
    EXPECT_EQ(std::pair(vtr_gmp___gmpz_popcount(Z(Small{7} << 63)), vtr_gmp___gmpz_popcount(Z(-7))),
              std::pair(3u, UINT32_MAX));
    // -8 ends in 000 and -1 in 111, and above that they agree, so 3 bits differ. With different
    // signs the number of differing bits has no end.
    EXPECT_EQ(std::pair(vtr_gmp___gmpz_hamdist(Z(-1), Z(-8)), vtr_gmp___gmpz_hamdist(Z(-1), Z(8))),
              std::pair(3u, UINT32_MAX));
}

// A plain loop for short factors; for long ones, residues modulo two primes.
testing::AssertionResult is_product(const Z& r, const Z& a, const Z& b) {
    __extension__ using Wider = unsigned __int128;
    // The limbs are indexed from 0 to size, and a negative number has a negative size, so both
    // factors must not be negative. Up to this amount of work the full product is formed limb by
    // limb.
    if (Index{a.size} * b.size < 200'000) {
        std::vector<vtr_limb> limbs(a.size + b.size);
        for (int i = 0; i < a.size; ++i) {
            Wider carry = 0;
            // The carry cannot overflow: (2^64 - 1)^2 plus two further values of 2^64 - 1 is
            // exactly 2^128 - 1. The assignment to the limb keeps the low 64 bits, and the shift
            // passes on the rest.
            for (int j = 0; j < b.size; ++j, carry >>= 64)
                limbs[i + j] = carry += Wider{a.limbs[i]} * b.limbs[j] + limbs[i + j];
            limbs[i + b.size] = carry;
        }
        Z expected;
        expected.set_limbs(limbs, false);
        return testing::AssertionResult(r == expected) << a.size << " x " << b.size;
    }
    for (const vtr_limb p : {0xffffffffffffffc5, 0x9e3779b97f4a7c55}) {
        const auto residue = [&](const Z& x) {
            Wider sum = 0;
            // Works from the top limb down. The sum stays below p, which is less than 2^64, so it
            // can be shifted by 64 bits without loss.
            for (int i = x.size; i-- > 0;) sum = (sum << 64 | x.limbs[i]) % p;
            return sum;
        };
        if (residue(a) * residue(b) % p != residue(r))
            return testing::AssertionFailure() << a.size << " x " << b.size;
    }
    return testing::AssertionSuccess();
}

TEST_F(Integers, MultiplyAndDivideAtEveryLength) {
    std::vector<Index> sizes(60);
    std::iota(sizes.begin(), sizes.end(), 1);
    // After every length up to 60 the sizes grow by about a fifth, which reaches 17000 without
    // trying each one.
    for (double size = 61; size < 17000; size *= 1.19) sizes.push_back(size);
    for (const Index n : sizes) {
        // From equal factors to very uneven ones. For n = 1 the third entry is 0 limbs, so a zero
        // factor is covered as well. The ninefold length is replaced by a single limb once n
        // reaches 4000.
        for (const Index m : {n, n + 1, n + n / 2 - 1, 2 * n + 3, n < 4000 ? 9 * n : 1}) {
            const bool extreme = random.bits() % 2;
            const Z a = random_number(random, n, extreme), b = random_number(random, m, extreme),
                    product = OF(mul, a, b);
            ASSERT_TRUE(is_product(product, a, b));
            // Has to be smaller than a to be a valid remainder: either a - 1, the largest one
            // possible, or a number one limb shorter.
            const Z rest = extreme ? OF(sub_ui, a, 1) : random_number(random, n - 1, true);
            Z q, r;
            // Dividing b * a + rest by a must give back b and rest, so the product checked above
            // also serves to check the division.
            vtr_gmp___gmpz_tdiv_qr(q, r, OF(add, product, rest), a);
            ASSERT_TRUE(q == b && r == rest) << m << " x " << n;
        }
        // Passes the same record as both factors, which asks for a square. The second value is
        // 2^(64 * n) - 1, a number with every bit set.
        for (const Z& a : {random_number(random, n, true), OF(sub_ui, OF(mul_2exp, Z(1), 64 * n), 1)})
            ASSERT_TRUE(is_product(OF(mul, a, a), a, a));
    }
}

// Lengths just above a power of two, at the ends of that range, and with a factor longer than the transform.
TEST_F(Integers, ProductsThatWrapAroundTheirTransform) {
    const std::pair<Index, Index> shapes[] = {{4096, 4096},  {4097, 4096}, {4097, 4097}, {6144, 6144},
                                              {6145, 6144},  {8192, 1000}, {8193, 1000}, {9000, 2100},
                                              {16384, 4097}, {24001, 3000}};
    for (const auto& [an, bn] : shapes) {
        const auto all_ones = [](Index n) { return OF(sub_ui, OF(mul_2exp, Z(1), 64 * n), 1); };
        // The last value has a single bit set, the top one of its `an` limbs; all_ones is the
        // opposite extreme with no zero bit.
        for (const Z& a : {random_number(random, an, true), all_ones(an), OF(mul_2exp, Z(1), 64 * an - 1)}) {
            for (const Z& b : {random_number(random, bn, false), all_ones(bn)})
                ASSERT_TRUE(is_product(OF(mul, a, b), a, b));
        }
    }
}

TEST_F(Integers, AProductInLittleMemoryUsesWhatThereIs) {
    const Z a = random_number(random, 16385, false), b = random_number(random, 16385, true);
    for (const size_t largest : {1'000'000, 200'000, 20'000, 0}) {
        Z r;
        // Room for the result is made while memory is still plentiful, so the limit set next bears
        // on temporary memory alone.
        vtr_gmp___gmpz_realloc(r, a.size + b.size);
        largest_block = largest;
        requests.clear();
        vtr_gmp___gmpz_mul(r, a, b);
        EXPECT_TRUE(is_product(r, a, b));

        // Being right is not enough: some request must have been within the limit and above a
        // quarter of it, such as 60'000 of 200'000 bytes. A method that gives up on temporary
        // memory too early fails this. With a limit of 0 there is nothing to look for.
        const auto is_granted_and_large = [&](size_t size) { return size <= largest && size > largest / 4; };
        EXPECT_TRUE(largest == 0 || std::ranges::any_of(requests, is_granted_and_large)) << largest;
        // Lifts the limit so that the next round can allocate its result.
        largest_block = SIZE_MAX;
    }
}

// From the top half of the divisor such a quotient seems to be one bit longer than it is.
TEST_F(Integers, QuotientsJustBelowAPowerOfTwo) {
    for (const uint32_t bits : {6400, 25600}) {
        const Z power = OF(mul_2exp, Z(1), bits);
        Z random_limbs = random_number(random, bits / 64, false);
        // Sets the top bit, so that the divisor has exactly `bits` bits whatever the random limbs
        // were.
        vtr_gmp___gmpz_setbit(random_limbs, bits - 1);
        // Clears the lower half of the divisor by subtracting it and then adds 1, so below the top
        // half only the lowest bit is set.
        const Z nearly_empty_half =
            OF(add_ui, OF(sub, random_limbs, OF(tdiv_r_2exp, random_limbs, bits / 2)), 1);
        for (const Z& d : {random_limbs, nearly_empty_half}) {
            for (const Z& q : {OF(sub_ui, power, 1), OF(sub_ui, power, 2)}) {
                // The two ends of the range that a remainder can take.
                for (const Z& r : {Z(0), OF(sub_ui, d, 1)}) {
                    Z quotient, remainder;
                    vtr_gmp___gmpz_tdiv_qr(quotient, remainder, OF(add, OF(mul, q, d), r), d);
                    EXPECT_EQ(std::pair(quotient, remainder), std::pair(q, r));
                }
            }
        }
    }
}

// The top limbs cannot settle the quotient where the remainder is next to 0 or to d.
TEST_F(Integers, ShortQuotientsOfLongNumbers) {
    for (int round = 0; round < 200; ++round) {
        // The quotient has 0 to 4 limbs against 40 in the divisor. With none it is zero, and n is
        // then just the remainder.
        const Z d = random_number(random, 40, round % 2), q = random_number(random, round % 5, round % 3);
        // All of these are below d: the two ends of the range, the value next to 0, the middle,
        // and one that is 150 bits shorter than d.
        for (const Z& rest : {Z(0), Z(1), OF(sub_ui, d, 1), OF(tdiv_q_2exp, d, 1), OF(tdiv_q_2exp, d, 150)}) {
            // Rounding up adds 1 exactly when there is a remainder.
            const Z n = OF(add, OF(mul, q, d), rest), rounded_up = OF(add_ui, q, rest.size != 0);
            ASSERT_EQ(OF(tdiv_q, n, d), q);
            ASSERT_EQ(OF(cdiv_q, n, d), rounded_up);
            // Rounding -n / d down is the same as rounding n / d up and changing the sign.
            ASSERT_EQ(OF(fdiv_q, OF(neg, n), d), OF(neg, rounded_up));
        }
    }
}

TEST_F(Integers, CorrectEveryEstimateOfAQuotientLimb) {
    for (int round = 0; round < 30'000; ++round) {
        const Z n = random_number(random, 2 + round % 6, true),
                d = random_number(random, 1 + round % 4, true);
        Z q, r;
        vtr_gmp___gmpz_tdiv_qr(q, r, n, d);
        // A remainder from 0 to d - 1 together with q * d + r = n fixes both results, so no second
        // division is needed as a reference.
        ASSERT_TRUE(r.size >= 0 && vtr_gmp___gmpz_cmp(r, d) < 0 && OF(add, OF(mul, q, d), r) == n)
            << n << " / " << d;
    }
}

TEST(Limbs, CarryBorrowAndScan) {
    vtr_limb a[] = {~0ull, ~0ull, ~0ull, ~0ull, 5}, r[10] = {}, high, low;
    // Adding 1 to four limbs of ones gives four zeros and a carry. Over no limbs at all, sub_1
    // hands back the 9 it could not subtract.
    EXPECT_EQ(std::pair(vtr_gmp___gmpn_add_1(r, a, 4, 1), vtr_gmp___gmpn_sub_1(r, r, 0, 9)),
              std::pair(1ul, 9ul));
    // The next calls build on each other through r, so their order is fixed. From zero, r becomes
    // -a modulo 2^320 with a borrow, then 0 again with a carry, then 3 * a; dividing by 3 restores
    // a for the comparison.
    EXPECT_EQ(vtr_gmp___gmpn_submul_1(r, a, 5, 1), 1u);
    EXPECT_EQ(vtr_gmp___gmpn_add_n(r, r, a, 5), 1u);
    EXPECT_EQ(vtr_gmp___gmpn_addmul_1(r, a, 5, 3), 0u);
    EXPECT_EQ(vtr_gmp_mpn_mod_1(r, 5, 7), 5u);
    EXPECT_EQ(vtr_gmp_mpn_divmod_1(r, r, 5, 3), 0u);
    EXPECT_EQ(std::tuple(vtr_gmp___gmpn_cmp(r, a, 5), vtr_gmp___gmpn_cmp(a, a + 1, 4),
                         vtr_gmp___gmpn_cmp(a + 1, a, 4)),
              std::tuple(0, 1, -1));
    // The low limbs cancel. Then 5 - (2^64 - 1) wraps around to 6 and leaves a borrow.
    EXPECT_EQ(vtr_gmp___gmpn_sub_n(r, a + 3, a, 2), 1u);
    EXPECT_EQ(std::pair(r[0], r[1]), std::pair(0ul, 6ul));
    // 5 * (2^128 - 1) has 4 as its top limb, and that limb is the return value.
    EXPECT_EQ(vtr_gmp_mpn_mul_basecase(r, a + 4, 1, a, 2), 4u);
    // The first two limbs are all ones, so the first 0 is taken to lie right behind them at bit
    // 128. The last limb is 5, which sets bits 256 and 258: a search from 257 finds 258, and one
    // from 259 finds nothing.
    EXPECT_EQ(std::tuple(vtr_gmp_vtr_gmp_scan0(a, 2, 3), vtr_gmp_vtr_gmp_scan1(a, 5, 257),
                         vtr_gmp_vtr_gmp_scan1(a, 5, 259)),
              std::tuple(128u, 258u, UINT32_MAX));
    // Adding 2 turns the lowest limb into 1, and the carry runs through three limbs of ones until
    // the 5 becomes 6.
    EXPECT_EQ(vtr_gmp_mpn_incr_u(a, 2), 1);
    EXPECT_EQ(std::tuple(a[0], a[3], a[4]), std::tuple(1ul, 0ul, 6ul));
    // The low words add up to 2^64 + 2, so 2 stays and a carry brings the high word to 1 + 2 + 1 =
    // 4.
    vtr_gmp_mpl_add_ssaaaa(&high, &low, 1, ~0ull, 2, 3);
    EXPECT_EQ(std::pair(high, low), std::pair(4ul, 2ul));
    EXPECT_EQ(vtr_gmp_mpl_umul_ppmm(&high, ~0ull, ~0ull), 1u);
    EXPECT_EQ(high, ~1ull);
}

TEST(Limbs, ProductsOfAllOnes) {
    const vtr_limb a[] = {~0ull, ~0ull, 5};
    std::array<vtr_limb, 4> r{};
    // (6 * 2^64 - 1) * (2^64 - 1) is 6 * 2^128 - 7 * 2^64 + 1, hence the limbs 1, -7 and 5. The
    // fourth limb lies beyond the product and must stay 0.
    vtr_gmp___gmpn_mul(r.data(), a + 1, 2, a, 1);
    EXPECT_EQ(r, (std::array{1ul, -7ul, 5ul, 0ul}));
    // (2^128 - 1)^2 is 2^256 - 2^129 + 1, which gives the four limbs 1, 0, -2 and ~0.
    vtr_gmp___gmpn_mul_n(r.data(), a, a, 2);
    EXPECT_EQ(r, (std::array{1ul, 0ul, -2ul, ~0ul}));
}

TEST(Limbs, AProductWithAnEmptyFactorIsZero) {
    const vtr_limb a[] = {3, 4};
    for (const auto& [an, bn] : {std::pair{2, 0}, {0, 2}}) {
        vtr_limb r[] = {7, 7, 7};
        EXPECT_EQ(vtr_gmp_mpn_mul_basecase(r, a, an, a, bn), 0u);
        // The two limbs that the product covers are cleared, whichever factor is empty, and the
        // third keeps its 7.
        EXPECT_EQ(std::tuple(r[0], r[1], r[2]), std::tuple(0ul, 0ul, 7ul));
    }
}

TEST_F(Integers, RecordsBeginWithRoomAndWithoutAValue) {
    vtr_mpz records[4];
    vtr_gmp___gmpz_init2(records, 512);
    vtr_gmp___gmpz_array_init(records + 1, 3, 513);
    for (vtr_mpz& r : records) {
        // Bits are rounded up to whole limbs: 512 need 8 and 513 need 9.
        EXPECT_EQ(std::pair(r.alloc, r.size), std::pair(&r == records ? 8 : 9, 0));
        vtr_gmp___gmpz_clear(&r);
    }
}

TEST_F(Integers, RecordsGrowAndShrinkAsTheirFieldsShow) {
    Z a = random_number(random, 20, false, true), r;
    EXPECT_EQ(r.alloc, 8);
    vtr_gmp___gmpz_add(r, a, a);
    // A sum gets one limb more than its longer operand has, for a possible carry.
    EXPECT_EQ(r.alloc, 21);
    // Asks for fewer limbs than the value has. The value is cut to 10 limbs and keeps its sign,
    // while `alloc` goes on showing 21.
    EXPECT_EQ(vtr_gmp___gmpz_realloc(r, 10), 0);
    EXPECT_EQ(std::tuple(r.alloc, r.size, r.limbs[10]), std::tuple(21, -10, 0ul));
    // 640 bits are exactly the 10 limbs in use, so the value survives and this time `alloc`
    // follows. The 576 bits asked for next are one limb too few, and the value becomes 0.
    vtr_gmp___gmpz_realloc2(r, 640);
    EXPECT_EQ(std::pair(r.alloc, r.size), std::pair(10, -10));
    vtr_gmp___gmpz_realloc2(r, 576);
    EXPECT_EQ(std::pair(r.alloc, r.size), std::pair(9, 0));

    const vtr_limb* const limbs = a.limbs;
    // Swapping exchanges the fields and not the limbs, so r ends up with the very pointer that a
    // had.
    vtr_gmp___gmpz_swap(a, r);
    EXPECT_EQ(std::tuple(r.alloc, r.size, r.limbs), std::tuple(20, -20, limbs));
    EXPECT_EQ(std::pair(a.alloc, a.size), std::pair(9, 0));
}

TEST(IntegerMemory, DefaultBlocksAreAlignedAndKeepTheirContents) {
    EXPECT_EQ(std::tuple(vtr_gmp___gmp_allocate_func_ptr(), vtr_gmp___gmp_reallocate_func_ptr(),
                         vtr_gmp___gmp_free_func_ptr()),
              std::tuple(&vtr_gmp___gmp_default_allocate, &vtr_gmp___gmp_default_reallocate,
                         &vtr_gmp___gmp_default_free));
    auto* block = static_cast<char*>(vtr_gmp___gmp_allocate_func_ptr()(3));
    std::strcpy(block, "ab");
    // The old size is given as 0 although the block holds 3 bytes, and the text must survive all
    // the same. The contents must therefore not depend on that argument.
    block = static_cast<char*>(vtr_gmp___gmp_reallocate_func_ptr()(block, 0, 5000));
    EXPECT_EQ(block, align_up(block, 32));
    EXPECT_STREQ(block, "ab");
    vtr_gmp___gmp_free_func_ptr()(block, 0);
}

TEST(IntegerMemory, TheTemporaryBlockIsReleasedOnce) {
    int32_t blocks;
    const int64_t bytes = vtr_serv_vtr_memstat(&blocks);
    for (const auto release : {vtr_gmp__imptmpfree, vtr_gmp__imptmpmark}) {
        EXPECT_TRUE(vtr_gmp__imptmpmalloc(10));
        release();
        // The second call finds nothing left to release. If it gave the block back again, the
        // count of bytes would no longer match the one taken at the start.
        release();
        EXPECT_EQ(vtr_serv_vtr_memstat(&blocks), bytes);
    }
}

TEST_F(Integers, WithoutMemoryAResultIsRightOrUnchanged) {
    const Z a = random_number(random, 30, false), b = random_number(random, 11, false, true),
            large = random_number(random, 700, false);
    const std::string digits(900, '7');
    const std::function<void(Z&)> operations[] = {
        [&](Z& r) { vtr_gmp___gmpz_mul(r, large, large); },
        [&](Z& r) { vtr_gmp___gmpz_fdiv_q(r, a, b); },
        [&](Z& r) { vtr_gmp___gmpz_gcdext(r, r, r, a, b); },
        [&](Z& r) { vtr_gmp___gmpz_powm_ui(r, b, 77, a); },
        [&](Z& r) { vtr_gmp___gmpz_root(r, a, 3); },
        [&](Z& r) { vtr_gmp___gmpz_bin_uiui(r, 1500, 700); },
        [&](Z& r) { vtr_gmp___gmpz_set_str(r, digits.c_str(), 10); },
        [&](Z& r) { vtr_gmp___gmpz_remove(r, a, b); },
        [&](Z& r) { vtr_gmp___gmpz_sqrt(r, a); },
        [&](Z& r) { vtr_gmp___gmpz_submul(r, large, large); },
        [&](Z& r) { vtr_gmp___gmpz_invert(r, a, large); },
        [&](Z& r) { vtr_gmp___gmpz_fib_ui(r, 5000); },
    };
    for (const auto& operation : operations) {
        // Computed without a limit, as the reference for all the runs below.
        const Z expected = result(operation);
        // Allows 0 allocations, then 1, and so on, until a run goes through without a refusal. In
        // this way each allocation of an operation gets its turn to be the one that fails.
        for (int64_t limit = 0, refused = 1; refused; ++limit) {
            Z r(12345);
            allowed = limit;
            operation(r);
            // A count below zero means that some allocation was refused. The same statement lifts
            // the limit again, before the comparisons that follow.
            refused = std::exchange(allowed, INT64_MAX) < 0;
            // An unchanged result is accepted only after a refusal. For the multiplication, first
            // in the list, it is accepted only if not even one allocation was allowed; with one or
            // more it has to find the product.
            ASSERT_TRUE(r == expected ||
                        (refused && r == Z(12345) && (limit == 0 || &operation != operations)))
                << &operation - operations << ' ' << limit;
        }
    }
    // A power far too long to be stored must leave the record as it was.
    EXPECT_EQ(OF(pow_ui, large, UINT32_MAX), Z(12345));
}

}  // namespace
}  // namespace vtr::test
