// Doubles are put together from their bit fields, so that the rounding mode plays no part and no exception is
// raised. Words go byte by byte, unless they are a plain string of bytes.
#include "gmp/conversions.hpp"

#include <cmath>

#include "gmp/bits.hpp"

namespace vtr::gmp {
namespace {

constexpr int significand_bits = std::numeric_limits<double>::digits;

// The leading bits of a as a fraction between 0.5 and 1, times 2^exponent, which must be in range.
double scaled_leading_bits(View a, Index exponent) {
    // Zero has no leading 1, so taking away the implied bit below would wrap around.
    if (a == 0) return 0;
    const Index surplus = a.bit_length() - significand_bits;
    // The result has 53 bits with the top one set. A longer number loses its low bits; a shorter
    // one, which fits in one limb, is moved up: 5 has a surplus of -50 and becomes 5 * 2^50.
    const Limb significand = surplus >= 0 ? a.bits_from(surplus) : a[0] << -surplus;

    constexpr int fraction_bits = significand_bits - 1;
    constexpr Index exponent_field_of_one_half = 1022;
    const Limb sign_field = a.negative() ? 1 : 0;
    const Limb exponent_field = exponent_field_of_one_half + exponent;
    // The format implies the leading 1, so it is taken away. For 5 with exponent 3 the fields are
    // 1025 and 2^50, which read as 2^2 * (1 + 1/4).
    const Limb fraction_field = significand - (Limb{1} << fraction_bits);
    return std::bit_cast<double>(sign_field << 63 | exponent_field << fraction_bits | fraction_field);
}

}  // namespace

double fraction_of(View a) { return scaled_leading_bits(a, 0); }

double to_double(View a) {
    constexpr double infinity = std::numeric_limits<double>::infinity();
    // A number of 1024 bits still gets the exponent field 1022 + 1024 = 2046, the largest of a
    // finite double. One bit more would reach the field of infinities and NaNs.
    if (a.bit_length() > std::numeric_limits<double>::max_exponent)
        return a.negative() ? -infinity : infinity;
    return scaled_leading_bits(a, a.bit_length());
}

// Every operation here is exact.
Integer nearest_integer(double finite) {
    // The remainder is measured from the nearest integer, and in a tie from the even one: 2.5
    // becomes 2, and 3.5 becomes 4.
    const double whole = finite - std::remainder(finite, 1.0);
    int exponent;
    const double fraction = std::frexp(whole, &exponent);
    const View significand = int64_t(std::ldexp(fraction, significand_bits));
    const int shift = exponent - significand_bits;
    // The right shift drops nothing but zeros, because `whole` has no fraction: 2 arrives as 2^52
    // with a shift of -51.
    return shift >= 0 ? significand << shift : significand >> -shift;
}

int compare(View a, double d) {
    if (std::isinf(d)) return d < 0 ? 1 : -1;
    if (!std::isnormal(d)) return a.sign();

    // Cutting to a double keeps the order, so only a tie needs a second look.
    const double cut = to_double(a);
    if (cut != d) return cut < d ? -1 : 1;
    // A 1 below the leading 53 bits puts a further from zero than d. 2^53 + 1 is cut to 2^53, but
    // has no trailing zeros and one surplus bit, so it is the greater. A zero does not get here,
    // since d is normal.
    const bool has_lost_bits = trailing_zeros(a) < a.bit_length() - significand_bits;
    return has_lost_bits ? a.sign() : 0;
}

WordLayout::WordLayout(int32_t order, int32_t size, int32_t endian, uint64_t nails) : bytes_a_word_(size) {
    // The size is tested first, because a negative one would turn into a huge unsigned number. A
    // layout without room is marked by 0 bits a word, which words_for must catch before it
    // divides.
    const bool has_room = size > 0 && nails < 8 * uint64_t(size);
    bits_a_word_ = has_room ? 8 * bytes_a_word_ - nails : 0;

    const bool is_big_endian = endian == VTR_GMP_MOST_SIGNIFICANT_FIRST || endian == 0;
    byte_order_ = is_big_endian ? First::most_significant : First::least_significant;
    word_order_ =
        order == VTR_GMP_MOST_SIGNIFICANT_FIRST ? First::most_significant : First::least_significant;
}

Index WordLayout::words_for(View a) const {
    if (bits_a_word_ == 0) return 0;
    // Rounded up: 30 bits in words of 29 take (30 + 28) / 29 = 2 words, and zero takes none.
    return (a.bit_length() + bits_a_word_ - 1) / bits_a_word_;
}

bool WordLayout::is_byte_string(First first) const {
    const bool has_nails = bits_a_word_ != 8 * bytes_a_word_;
    // The order of bytes does not matter in words of one byte.
    return !has_nails && word_order_ == first && (byte_order_ == first || bytes_a_word_ == 1);
}

void WordLayout::for_each_byte(Index count, std::invocable<Index, Index, uint8_t> auto body) const {
    for (Index word = 0; word < count; ++word) {
        const Index word_place = word_order_ == First::least_significant ? word : count - 1 - word;
        for (Index byte = 0; byte < bytes_a_word_; ++byte) {
            const Index byte_place =
                byte_order_ == First::least_significant ? byte : bytes_a_word_ - 1 - byte;
            // Nails can fill whole bytes. A word of 2 bytes with 10 nails has 6 bits, so its upper
            // byte gets bits_below = 6, bits_used = 0 and an empty mask; without the minimum the
            // count would be negative.
            const Index bits_below = std::min(8 * byte, bits_a_word_);
            const Index bits_used = std::min<Index>(bits_a_word_ - bits_below, 8);
            body(word_place * bytes_a_word_ + byte_place, word * bits_a_word_ + bits_below,
                 (1 << bits_used) - 1);
        }
    }
}

Integer WordLayout::read(const uint8_t* words, uint64_t count) const {
    if (bits_a_word_ == 0) return Integer(0);

    // A longer number is refused just as one of this length is.
    const Index bits = std::min<DoubleLimb>(wide_product(count, bits_a_word_), most_limbs * limb_bits);
    return assemble(bits, [&](BitFields fields) {
        // Both copies below rely on limbs that lie in memory with their lowest byte first. Bytes
        // that they do not reach keep the zeros from assemble.
        auto* bytes = reinterpret_cast<uint8_t*>(fields.limbs);
        if (is_byte_string(First::least_significant)) {
            std::copy_n(words, bits / 8, bytes);
        } else if (is_byte_string(First::most_significant)) {
            std::reverse_copy(words, words + bits / 8, bytes);
        } else {
            for_each_byte(count, [&](Index place, Index position, uint8_t mask) {
                fields.put(position, words[place] & mask);
            });
        }
    });
}

void WordLayout::write(uint8_t* words, View a) const {
    const Index count = words_for(a);
    if (count == 0) return;

    const auto* bytes = reinterpret_cast<const uint8_t*>(a.limbs());
    const Index used = (a.bit_length() + 7) / 8;
    // The padding belongs at the most significant end, whichever that is. 20 bits in a word of 4
    // bytes use 3 and leave 1.
    const Index padding = count * bytes_a_word_ - used;
    if (is_byte_string(First::least_significant)) {
        std::copy_n(bytes, used, words);
        std::fill_n(words + used, padding, 0);
    } else if (is_byte_string(First::most_significant)) {
        std::fill_n(words, padding, 0);
        std::reverse_copy(bytes, bytes + used, words + padding);
    } else {
        for_each_byte(count, [&](Index place, Index position, uint8_t mask) {
            // Nails are written too, as zeros, because the mask leaves them out.
            words[place] = a.bits_from(position) & mask;
        });
    }
}

}  // namespace vtr::gmp
