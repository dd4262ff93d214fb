// What operations ask of the hooks and of the stack.
#include "gmp/numbers.hpp"
#include "support/environment.hpp"
#include "support/stack.hpp"

namespace vtr::test {
namespace {

struct Case {
    const char* name;
    std::function<void()> call;
};

TEST_F(Integers, OrdinaryLengthsNeedNoMemory) {
    for (const Index n : {3, 16, 32, 100, 256}) {
        const Z shorter = random_number(random, n / 2 + 1, false), a = random_number(random, n, false);
        // The quotient is multiplied back and 1 is added, so this number leaves remainder 1 on
        // division by `shorter` and an inverse must exist. With 17 and 5 it would be 3 * 5 + 1 =
        // 16.
        const Z coprime = OF(add_ui, OF(mul, OF(tdiv_q, a, shorter), shorter), 1);
        Z q, r;
        // Even the square of 256 limbs takes 512, so the results have room beforehand and a
        // request during a call would be for working space.
        vtr_gmp___gmpz_realloc(q, 1000);
        vtr_gmp___gmpz_realloc(r, 1000);
        const Case cases[] = {
            {"square in place", [&] { vtr_gmp___gmpz_mul(r, r, r); }},
            {"mul in place", [&] { vtr_gmp___gmpz_mul(r, r, shorter); }},
            {"mul_ui in place", [&] { vtr_gmp___gmpz_mul_ui(r, r, 3); }},
            {"addmul", [&] { vtr_gmp___gmpz_addmul(r, a, shorter); }},
            {"fdiv_q_ui", [&] { vtr_gmp___gmpz_fdiv_q_ui(r, r, 1000); }},
            {"cdiv_qr", [&] { vtr_gmp___gmpz_cdiv_qr(q, r, a, shorter); }},
            {"mod", [&] { vtr_gmp___gmpz_mod(r, a, shorter); }},
            {"invert", [&] { EXPECT_EQ(vtr_gmp___gmpz_invert(r, shorter, coprime), 1); }},
            {"gcd", [&] { vtr_gmp___gmpz_gcd(r, shorter, coprime); }},
        };
        for (const auto& [name, call] : cases) {
            r = a;
            // Cleared after the assignment, so that the count covers nothing but the call.
            requests.clear();
            call();
            EXPECT_EQ(requests.size(), 0u) << name << ' ' << n;
        }
    }
}

TEST_F(Integers, AShiftedZeroNeedsNoMemory) {
    const Z zero;
    Z r(12345);
    // From here the hook refuses. A shift that reserved room by its distance would ask for
    // 1,000,000 / 64 = 15,625 limbs, although the result has none.
    allowed = 0;
    vtr_gmp___gmpz_mul_2exp(r, zero, 1'000'000);
    EXPECT_EQ(r, zero);
}

TEST_F(Integers, LoopsDoNotAskForMemoryInEachRound) {
    for (const Index n : {32, 200}) {
        const Z a = random_number(random, n, false), exponent = random_number(random, 4, false);
        // The Jacobi symbol needs an odd lower operand, while the power gets an even modulus,
        // which Montgomery reduction cannot take directly.
        const Z even = OF(mul_2exp, random_number(random, n - 1, false), 1), odd = OF(add_ui, even, 1);
        Z r = a;
        requests.clear();
        vtr_gmp___gmpz_jacobi(a, odd);
        vtr_gmp___gmpz_powm(r, a, exponent, even);
        // One bound for both calls together. The exponent has four limbs, so at least 193 bits,
        // and one request per squaring would go far beyond 12.
        EXPECT_LE(requests.size(), 12u) << n;
    }
}

TEST_F(Integers, AProductIsAddedInPlace) {
    Z sum = random_number(random, 10'000, false);
    // The two updates add 35 and take away 15, which leaves 20 more than before.
    const Z five(5), seven(7), expected = OF(add_ui, sum, 20);
    // One limb is spare for a carry out of the top.
    vtr_gmp___gmpz_realloc(sum, 10'001);
    requests.clear();
    vtr_gmp___gmpz_addmul(sum, five, seven);
    vtr_gmp___gmpz_submul_ui(sum, five, 3);
    EXPECT_EQ(requests.size(), 0u);
    EXPECT_EQ(sum, expected);

    // 2^575 fills nine limbs exactly. Its square, 2^1150, needs 18, and the expected allocation of
    // 19 leaves one for a carry.
    const Z factor = OF(mul_2exp, Z(1), 9 * 64 - 1);
    Z r(1);
    vtr_gmp___gmpz_addmul(r, factor, factor);
    EXPECT_EQ(r.alloc, 19);
}

TEST_F(Integers, AResultThatCannotBeHeldIsRefusedAtOnce) {
    Z r(12345);
    // Still fits in 32 bits, but the smallest result here, F(n), has about 2.8 thousand million
    // bits, some 350 MB, against a limit of 64 MiB.
    const uint32_t n = 4'000'000'000;
    const Case cases[] = {
        {"10^n", [&] { vtr_gmp___gmpz_ui_pow_ui(r, 10, n); }},
        {"2^n", [&] { vtr_gmp___gmpz_ui_pow_ui(r, 2, n); }},
        {"n!", [&] { vtr_gmp___gmpz_fac_ui(r, n); }},
        {"F(n)", [&] { vtr_gmp___gmpz_fib_ui(r, n); }},
        {"n over n / 2", [&] { vtr_gmp___gmpz_bin_uiui(r, n, n / 2); }},
    };
    for (const auto& [name, call] : cases) {
        largest_block = 64 << 20;
        allowed = 10;  // ends a computation that should not have begun
        requests.clear();
        call();
        // A single request, and that one too large, shows that the size was known before any work
        // was done.
        EXPECT_TRUE(requests.size() == 1 && requests[0] > largest_block) << name;
        // The `Z(12345)` in the comparison gets its limbs from the same hooks, so the quota is
        // lifted first.
        allowed = INT64_MAX;
        EXPECT_EQ(r, Z(12345)) << name;
    }
}

TEST_F(Integers, TheDeepestCallsStayWithin32KiBOfStack) {
    if (frames_are_inflated) GTEST_SKIP() << "frames are larger under the sanitizers";
    const Z a = random_number(random, 30'000, false), toom = random_number(random, 3699, false);
    const Z power_of_three = OF(ui_pow_ui, 3, 1'000'000), three(3), square = OF(mul, toom, toom);
    const Z modulus = random_number(random, 256, false), half = random_number(random, 128, false);
    // 30,000 limbs are 1,920,000 bits or about 578,000 decimal digits, so the text fits with its
    // terminator.
    std::string text(600'000, 0);
    Z r;
    vtr_gmp___gmpz_realloc(r, a.size + toom.size);
    const Case cases[] = {
        {"sqrt", [&] { vtr_gmp___gmpz_sqrt(r, a); }},
        {"root", [&] { vtr_gmp___gmpz_root(r, a, 3); }},
        {"perfect_power_p", [&] { vtr_gmp___gmpz_perfect_power_p(square); }},
        {"fib_ui", [&] { vtr_gmp___gmpz_fib_ui(r, 30'000'000); }},
        {"fac_ui", [&] { vtr_gmp___gmpz_fac_ui(r, 100'000); }},
        {"remove", [&] { vtr_gmp___gmpz_remove(r, power_of_three, three); }},
        {"invert", [&] { vtr_gmp___gmpz_invert(r, half, modulus); }},
        {"text", [&] { vtr_gmp___gmpz_set_str(r, vtr_gmp___gmpz_get_str(text.data(), 10, a), 10); }},
        {"mul in little memory",
         [&] {
             // Blocks above 3,125 limbs are now refused, so the product must manage with less
             // working space. The limit is not raised again, which is why this case stands last.
             largest_block = 25'000;
             vtr_gmp___gmpz_mul(r, a, toom);
         }},
    };
    for (const auto& [name, call] : cases) EXPECT_LE(stack_used_by(call), 32u * 1024) << name;
}

}  // namespace
}  // namespace vtr::test
