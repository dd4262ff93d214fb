/*
 * Turns big integers into text, stream output, doubles and arrays of words, and compares the
 * results with values built by simple arithmetic or written out by hand. Text, streams and word
 * arrays make a round trip, so the output of one call becomes the input of the next. Memory that
 * the library allocates for text or words goes back through its own free function together with
 * the exact byte count.
 */
#include <cerrno>
#include <cfenv>
#include <cfloat>

#include "gmp/numbers.hpp"

namespace vtr::test {
namespace {

std::string text_of(const Z& a, int base) {
    // A null destination makes the call allocate the text. The copy has to be taken before the
    // release, and the size given back includes the terminating zero.
    char* text = vtr_gmp___gmpz_get_str(nullptr, base, a);
    if (!text) return "null";
    const std::string copy = text;
    vtr_gmp___gmp_free_func_ptr()(text, copy.size() + 1);
    return copy;
}

TEST_F(Integers, TextGoesThereAndBackInEveryBase) {
    for (int base = 2; base <= 36; ++base) {
        for (const Index digits : {1, 20, 64, 456, 457, 1300, 5000}) {
            std::string text = "-1";
            Z expected(-1);
            for (Index i = 1; i < digits; ++i) {
                // Digits come in stretches of 300: random ones, then zeros, then the highest
                // digit. In base 10, digits 300 to 599 are 0 and 600 to 899 are 9.
                const int digit = i / 300 % 3 == 1   ? 0
                                  : i / 300 % 3 == 2 ? base - 1
                                                     : random.between(0, base - 1);
                text += char(digit < 10 ? '0' + digit : 'A' + digit - 10);
                // The number is negative, so a new digit is subtracted: in base 10, -1 followed by
                // 3 becomes -10 - 3 = -13.
                vtr_gmp___gmpz_mul_ui(expected, expected, base),
                    vtr_gmp___gmpz_sub_ui(expected, expected, digit);
            }
            ASSERT_EQ(OF(set_str, text.c_str(), base), expected) << base << ' ' << digits;
            ASSERT_EQ(text_of(expected, -base), text);
            ASSERT_LE(vtr_gmp___gmpz_sizeinbase(expected, base) - digits,
                      std::has_single_bit(unsigned(base)) ? 0u : 1u);
        }
    }
    EXPECT_EQ(text_of(Z(0), 0) + text_of(Z(5), 1) + text_of(Z(5), 37), "0nullnull");
    EXPECT_EQ(text_of(OF(sub_ui, OF(ui_pow_ui, 10, 608), 1), 10), std::string(608, '9'));
    char own_buffer[4];
    EXPECT_EQ(vtr_gmp___gmpz_get_str(own_buffer, 16, Z(-255)), own_buffer);
    EXPECT_STREQ(own_buffer, "-FF");
}

// 10^59632978 lies so closely below 2^198096465 that the rounded quotient of the logarithms misses a digit.
TEST_F(Integers, NoDigitIsMissedNextToAPowerOfTheBase) {
    // 10^59632978 has 59632979 digits, so this number has at least as many. The estimate may be
    // higher but not lower, or buffers sized by it would be too short.
    const Z a = OF(sub_ui, OF(mul_2exp, Z(1), 198'096'465), 1);
    EXPECT_GE(vtr_gmp___gmpz_sizeinbase(a, 10), 59'632'979u);
}

TEST_F(Integers, ZeroLimbsOnTopAreDroppedWhenDigitsAreCounted) {
    Z a(-255);
    a.size = -2;
    EXPECT_EQ(vtr_gmp___gmpz_sizeinbase(a, 16), 2u);
    EXPECT_EQ(a, Z(-255));
}

TEST_F(Integers, ParsingKnowsPrefixesAndStopsAtWrongCharacters) {
    // After a wrong character the result holds only the digits to the right of the last one: "-1
    // 23" gives 23, and "129" in base 8 gives 0 because the 9 comes last. Blanks alone leave the
    // result as it was, at 7.
    const std::tuple<const char*, uint32_t, int, int> cases[] = {
        {"  -0x1f ", 0, 0, -31}, {"+017", 0, 0, 15},    {"0", 0, 0, 0},     {"-", 10, 0, 0},
        {"   ", 10, -1, 7},      {"-1 23", 10, -1, 23}, {"\t5", 10, -1, 5}, {"129", 8, -1, 0},
        {"zZ", 100, 0, 3535},    {"000", 1, 0, 0}};
    for (const auto& [text, base, answer, value] : cases) {
        constexpr int unchanged = 7;
        Z r(unchanged);
        EXPECT_EQ(vtr_gmp___gmpz_set_str(r, text, base), answer) << text;
        EXPECT_EQ(r, Z(value)) << text;
        vtr_gmp___gmpz_clear(r);
        EXPECT_EQ(vtr_gmp___gmpz_init_set_str(r, text, base), answer) << text;
        EXPECT_EQ(r, Z(value == unchanged ? 0 : value)) << text;
    }
}

TEST_F(Integers, Streams) {
    FILE* file = std::tmpfile();
    const Z a = random_number(random, 30, false, true), num(-255), den(3);
    const vtr_mpq q{num, den};
    std::fputs(" \n", file);
    const size_t written = vtr_gmp___gmpz_out_str(file, 7, a);
    std::fputs(",", file);
    EXPECT_EQ(vtr_gmp___gmpq_out_str(file, 10, &q), 0);
    std::rewind(file);

    Z r;
    // The count includes the two blanks before the number. The comma ends the number but stays in
    // the stream, so the second read finds no digits and leaves r alone, and fgets still sees the
    // comma.
    EXPECT_EQ(vtr_gmp___gmpz_inp_str(r, file, 7), written + 2);
    EXPECT_EQ(vtr_gmp___gmpz_inp_str(r, file, 7), 0u);
    EXPECT_EQ(r, a);
    char rest[80];
    EXPECT_STREQ(std::fgets(rest, sizeof rest, file), ",-00000000000000FF / 0000000000000003");
    std::fclose(file);
}

TEST_F(Integers, Doubles) {
    // Rounding goes down, not towards zero: -0.75 becomes -1 and -3.5 becomes -4.
    const std::pair<double, Small> rounded[] = {{0.5, 0},          {-0.75, -1}, {2.5, 2},
                                                {-3.5, -4},        {1e-320, 0}, {0x1.8p100, Small{3} << 99},
                                                {infinity, 12345}, {nan, 12345}};
    for (const auto& [d, expected] : rounded) EXPECT_EQ(OF(set_d, d), Z(expected)) << d;
    EXPECT_EQ(initialised(vtr_gmp___gmpz_init_set_d, -2.75), Z(-3));

    const Z odd(-(Small{1} << 80) + 1), huge = OF(mul_2exp, Z(1), 1024);
    int32_t exponent;
    // 2^80 - 1 needs 80 bits and a double holds 53, so the excess is cut off. Rounding to nearest
    // would give -0x1p80.
    EXPECT_EQ(std::pair(vtr_gmp___gmpz_get_d(odd), vtr_gmp___gmpz_get_d(huge)),
              std::pair(-0x1.fffffffffffffp79, infinity));
    EXPECT_EQ(vtr_gmp___gmpz_get_d_2exp(&exponent, Z(-6)), -0.75);
    EXPECT_EQ(exponent, 3);

    // The comparison is exact: odd lies below its own truncated double, although converting it
    // first would make the two equal.
    const std::tuple<Z, double, int> compared[] = {{odd, -0x1.fffffffffffffp79, -1},
                                                   {odd, -0x1p80, 1},
                                                   {2, 2.5, -1},
                                                   {3, 2.5, 1},
                                                   {-4, -4.0, 0},
                                                   {huge, 1e308, 1},
                                                   {huge, infinity, -1},
                                                   {0, nan, 0}};
    for (const auto& [a, d, sign] : compared) EXPECT_EQ(vtr_gmp___gmpz_cmp_d(a, d), sign) << d;
}

TEST_F(Integers, DoublesBeyondTheRangeIgnoreTheFloatingPointState) {
    const Z huge = OF(mul_2exp, Z(1), 2000), minus_huge = OF(neg, huge);
    const Z largest_finite = OF(sub_ui, OF(mul_2exp, Z(1), 1024), 1);
    // FE_TONEAREST comes last so that the default mode is in force again when the test ends.
    for (const int mode : {FE_TOWARDZERO, FE_DOWNWARD, FE_UPWARD, FE_TONEAREST}) {
        std::fesetround(mode);
        std::feclearexcept(FE_ALL_EXCEPT);
        errno = 0;
        const std::tuple values(vtr_gmp___gmpz_get_d(huge), vtr_gmp___gmpz_get_d(minus_huge),
                                vtr_gmp___gmpz_get_d(largest_finite));
        const std::tuple signs(vtr_gmp___gmpz_cmp_d(huge, DBL_MAX),
                               vtr_gmp___gmpz_cmp_d(minus_huge, -DBL_MAX),
                               vtr_gmp___gmpz_cmpabs_d(minus_huge, 1.0));
        // Flags and errno are read before the values are compared, so that the comparisons cannot
        // disturb them.
        EXPECT_EQ(std::pair(std::fetestexcept(FE_ALL_EXCEPT), errno), std::pair(0, 0));
        EXPECT_EQ(values, std::tuple(infinity, -infinity, DBL_MAX));
        EXPECT_EQ(signs, std::tuple(1, -1, 1));
    }
}

TEST_F(Integers, WordsThatArePlainBytes) {
    const Z a((Small{0x0908} << 56) + 0x07060504030201);
    using Bytes = std::vector<uint8_t>;
    const std::tuple<int32_t, int32_t, int32_t, Bytes> cases[] = {
        {-1, 6, -1, {1, 2, 3, 4, 5, 6, 7, 8, 9, 0, 0, 0}},
        {1, 6, 1, {0, 0, 0, 9, 8, 7, 6, 5, 4, 3, 2, 1}},
        {-1, 1, 1, {1, 2, 3, 4, 5, 6, 7, 8, 9}},
        {1, 1, -1, {9, 8, 7, 6, 5, 4, 3, 2, 1}},
        {-1, 3, 0, {3, 2, 1, 6, 5, 4, 9, 8, 7}}};
    for (const auto& [order, size, endian, expected] : cases) {
        // The filler shows whether export really writes the padding: nine bytes in two words of
        // six leave three to be zeroed.
        Bytes bytes(expected.size(), 0xa5);
        uint64_t count;
        vtr_gmp___gmpz_export(bytes.data(), &count, order, size, endian, 0, a);
        EXPECT_EQ(bytes, expected);
        EXPECT_EQ(OF(import, count, order, size, endian, 0, expected.data()), a);
    }
}

TEST_F(Integers, WordArrays) {
    uint8_t bytes[4];
    uint64_t count;
    // Four nail bits leave 12 of the 16 bits in a word, so 0xabcdef splits into 0xdef and 0xabc.
    // The sign is not exported.
    vtr_gmp___gmpz_export(bytes, &count, -1, 2, 0, 4, Z(-0xabcdef));
    EXPECT_TRUE(count == 2 && same_bits(bytes, {0x0d, 0xef, 0x0a, 0xbc}));
    bytes[0] |= 0xf0;
    EXPECT_EQ(OF(import, 2, -1, 2, 1, 4, +bytes), Z(0xabcdef));
    EXPECT_EQ(OF(import, 2, 1, 2, -1, 0, +bytes), Z(0xeffdbc0a));
    EXPECT_EQ(OF(import, 2, 1, 2, 1, 16, +bytes), Z(0));
    // 2^62 words of 8 bytes are 2^65 bytes, a product that overflows 64 bits. The array has only
    // four bytes, so the call must give up before it reads.
    EXPECT_EQ(OF(import, uint64_t{1} << 62, 1, 8, 1, 0, +bytes), Z(12345));

    const Z a = random_number(random, 9, false);
    // The pair {20, 70} leaves 90 value bits in a word, more than a 64-bit limb holds, while {1,
    // 7} leaves a single bit in each byte.
    for (const auto& [size, nails] : {std::pair{1, 7}, {3, 9}, {8, 0}, {20, 70}}) {
        void* words = vtr_gmp___gmpz_export(nullptr, &count, 1, size, -1, nails, a);
        EXPECT_EQ(OF(import, count, 1, size, -1, nails, words), a);
        vtr_gmp___gmp_free_func_ptr()(words, count * size);
    }
}

}  // namespace
}  // namespace vtr::test
