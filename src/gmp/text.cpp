// Numbers as text. In a base that is a power of two each digit is a field of bits. In any other base as many
// digits as fit a limb are a *group*, 19 in base 10, and the number is converted to the base of the groups
// first: a short one group by group, a long one in halves.
#include "gmp/text.hpp"

#include <array>
#include <cinttypes>
#include <cmath>
#include <cstdio>

#include "gmp/bits.hpp"
#include "gmp/divide.hpp"
#include "gmp/results.hpp"

namespace vtr::gmp {
namespace {

constexpr char digit_characters[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr uint32_t no_digit = std::numeric_limits<uint32_t>::max();

constexpr uint32_t digit_value(int character) {
    if (character >= '0' && character <= '9') return character - '0';
    if (character >= 'A' && character <= 'Z') return character - 'A' + 10;
    if (character >= 'a' && character <= 'z') return character - 'a' + 10;
    return no_digit;
}

// Writes the digits of a limb, at least one, so that they stop before `end`, and answers where they begin.
// Base is a Limb or a Constant, by which the compiler divides with a product.
template <class Base>
char* write_digits(Limb value, Base base, char* end) {
    do {
        *--end = digit_characters[value % base];
        value /= base;
    } while (value > 0);
    return end;
}

// A base from 2 on, and the conversion of short numbers.
class Radix {
public:
    // Numbers of up to so many groups are short.
    static constexpr Index most_short_groups = 24;

    explicit constexpr Radix(Limb base) : base_(base) {
        while (high_limb(wide_product(group_base_, base)) == 0) {
            group_base_ *= base;
            ++group_digits_;
        }
    }

    Limb group_base() const { return group_base_; }
    Index digits_in(Index groups) const { return groups * group_digits_; }
    Index groups_in(std::string_view digits) const {
        return (digits.size() + group_digits_ - 1) / group_digits_;
    }

    // Perhaps a few too many.
    Index groups_in(View a) const { return a.bit_length() / (std::bit_width(group_base_) - 1) + 1; }

    // Writes a >= 0 so that it stops before `end`, where zeros stand already, and answers its first digit.
    char* write_short(View a, char* end) const {
        Limb rest[most_short_groups];
        rest[0] = 0;
        std::copy_n(a.limbs(), a.size(), rest);
        for (Index size = a.size(); size > 1; size = trimmed(rest, size)) {
            write_limb(divide_by_limb(rest, rest, size, group_base_), end);
            end -= group_digits_;
        }
        return write_limb(rest[0], end);
    }

    Integer read_short(std::string_view digits) const {
        const Index groups = groups_in(digits);
        return Integer(groups, [&](Limb* r) {
            for (Index size = 0; size < groups; ++size) {
                // Only the first group may lack some digits.
                const Index length = digits.size() - digits_in(groups - size - 1);
                multiply_by_limb(r, r, size, group_base_);
                combine_limb<plus>(r, r, size + 1, read_limb(digits.substr(0, length)));
                digits.remove_prefix(length);
            }
            return View(r, groups);
        });
    }

private:
    char* write_limb(Limb value, char* end) const {
        if (base_ == 10) return write_digits(value, Constant<Limb{10}>{}, end);
        return write_digits(value, base_, end);
    }

    Limb read_limb(std::string_view digits) const {
        Limb value = 0;
        for (const char digit : digits) value = value * base_ + digit_value(digit);
        return value;
    }

    Limb base_;
    Limb group_base_ = 1;  // base^group_digits
    Index group_digits_ = 0;
};

Radix radix_for(Limb base) {
    constexpr Radix decimal(10);
    return base == 10 ? decimal : Radix(base);
}

// The conversion of long numbers. One of more than 2^level groups, and at most twice as many, is cut at the
// power of the base that has 2^level groups.
class Halving {
public:
    // For numbers of up to so many groups.
    Halving(const Radix& radix, Index groups) : radix_(radix) {
        powers_[0] = Integer(radix.group_base());
        for (int level = 1; level <= level_for(groups); ++level) {
            powers_[level] = powers_[level - 1] * powers_[level - 1];
        }
    }

    // As Radix::write_short, for an a that fits so many groups.
    char* write(View a, Index groups, char* end) const {
        if (Attempt::failed()) return end;
        if (groups <= Radix::most_short_groups) return radix_.write_short(a, end);

        const int level = level_for(groups);
        const Index lower_groups = Index{1} << level;
        const auto [upper, lower] = divide(a, powers_[level]);
        char* first_of_lower = write(lower, lower_groups, end);
        if (upper == 0) return first_of_lower;
        return write(upper, groups - lower_groups, end - radix_.digits_in(lower_groups));
    }

    Integer read(std::string_view digits) const {
        if (Attempt::failed()) return {};
        const Index groups = radix_.groups_in(digits);
        if (groups <= Radix::most_short_groups) return radix_.read_short(digits);

        const int level = level_for(groups);
        const size_t cut = digits.size() - radix_.digits_in(Index{1} << level);
        return read(digits.substr(0, cut)) * powers_[level] + read(digits.substr(cut));
    }

private:
    static int level_for(Index groups) { return std::bit_width(size_t(groups - 1)) - 1; }

    Radix radix_;
    std::array<Integer, 48> powers_;  // enough for any text that has an address
};

// All digits are below the base.
Integer read_digits(std::string_view digits, uint32_t base) {
    if (base == 1) return Integer(0);
    if (std::has_single_bit(base)) {
        const Index width = std::countr_zero(base);
        const Index count = digits.size();
        return assemble(count * width, [&](BitFields fields) {
            for (Index i = 0; i < count; ++i) fields.put(i * width, digit_value(digits[count - 1 - i]));
        });
    }
    const Radix radix = radix_for(base);
    const Index groups = radix.groups_in(digits);
    if (groups <= Radix::most_short_groups) return radix.read_short(digits);
    return Halving(radix, groups).read(digits);
}

// The base that the beginning of a text asks for. A prefix that is no digit is removed.
uint32_t take_base_prefix(std::string_view& text) {
    if (text.starts_with("0x") || text.starts_with("0X")) {
        text.remove_prefix(2);
        return 16;
    }
    return text.starts_with('0') ? 8 : 10;
}

// Collects characters whose number is not known beforehand.
class GrowingText {
public:
    // Answers false if memory is short.
    bool append(char character) {
        if (size_ == limbs_ * sizeof(Limb)) {
            Buffer larger(2 * limbs_);
            if (!larger) return false;
            std::copy_n(buffer_.data(), limbs_, larger.data());
            buffer_ = std::move(larger);
            limbs_ *= 2;
        }
        reinterpret_cast<char*>(buffer_.data())[size_++] = character;
        return true;
    }

    std::string_view view() const { return {reinterpret_cast<const char*>(buffer_.data()), size_}; }

private:
    size_t limbs_ = least_limbs;
    size_t size_ = 0;
    Buffer buffer_{least_limbs};
};

bool is_white_space(int character) { return character == ' ' || (character >= '\t' && character <= '\r'); }

void print_limbs(FILE* stream, const vtr_mpz& a) {
    for (Index i = std::abs(Index{a.size}) - 1; i >= 0; --i) std::fprintf(stream, "%016" PRIX64, a.limbs[i]);
}

}  // namespace

uint64_t digits_in_base(View a, Index base) {
    if (a == 0) return 1;
    base = std::max<Index>(base, 2);
    if (std::has_single_bit(size_t(base))) {
        const int width = std::countr_zero(size_t(base));
        return (a.bit_length() + width - 1) / width;
    }

    // Rounding can put the quotient of the logarithms below a whole number that it exceeds, by at most 2^-50
    // of its value. The margin outweighs that at every length.
    constexpr double margin = 1 + 0x1p-48;
    return a.bit_length() * std::log(2.0) / std::log(base) * margin + 1;
}

Text::Text(View a, int32_t signed_base) {
    const Limb base = signed_base == 0 ? 10 : std::abs(Index{signed_base});
    if (base < 2 || base > 36) return;

    const std::span<char> digits =
        std::has_single_bit(base) ? write_bit_fields(abs(a), base) : write_by_division(abs(a), base);
    if (Attempt::failed()) return;
    char* first = digits.data();
    if (a.negative()) *--first = '-';
    text_ = {first, digits.data() + digits.size()};
}

char* Text::make_room(Index digits) {
    const Index limbs = digits / sizeof(Limb) + 1;
    buffer_ = Buffer(limbs);
    if (!buffer_) return nullptr;
    return std::fill_n(reinterpret_cast<char*>(buffer_.data()), limbs * sizeof(Limb), '0');
}

std::span<char> Text::write_bit_fields(View a, Limb base) {
    const Index digits = digits_in_base(a, base);
    char* end = make_room(digits);
    if (!end) return {};
    const int width = std::countr_zero(base);
    for (Index i = 0; i < digits; ++i) end[-1 - i] = digit_characters[a.bits_from(i * width) & (base - 1)];
    return {end - digits, end};
}

std::span<char> Text::write_by_division(View a, Limb base) {
    const Radix radix = radix_for(base);
    const Index groups = radix.groups_in(a);
    char* end = make_room(radix.digits_in(groups));
    if (!end) return {};
    if (groups <= Radix::most_short_groups) return {radix.write_short(a, end), end};
    return {Halving(radix, groups).write(a, groups, end), end};
}

bool assign_parsed(vtr_mpz* r, std::string_view text, uint32_t base) {
    const size_t first = text.find_first_not_of(' ');
    if (first == text.npos) return false;
    text = text.substr(first, text.find_last_not_of(' ') + 1 - first);

    const bool negative = text.starts_with('-');
    if (negative || text.starts_with('+')) text.remove_prefix(1);
    if (base == 0) base = take_base_prefix(text);

    // Only the digits behind the last wrong character count, and then without the sign.
    size_t first_digit = text.size();
    while (first_digit > 0 && digit_value(text[first_digit - 1]) < base) --first_digit;
    const bool is_valid = first_digit == 0;
    const Integer magnitude = read_digits(text.substr(first_digit), base);
    return deliver(r, magnitude.view().with_sign(negative && is_valid)) && is_valid;
}

size_t read_number(vtr_mpz* r, FILE* stream, uint32_t base) {
    size_t skipped = 0;
    int next = std::getc(stream);
    for (; is_white_space(next); next = std::getc(stream)) ++skipped;

    GrowingText text;
    if (next == '-' || next == '+') {
        text.append(next);
        next = std::getc(stream);
    }
    const size_t sign_length = text.view().size();
    for (; digit_value(next) != no_digit; next = std::getc(stream)) {
        if (!text.append(next)) return 0;
    }
    std::ungetc(next, stream);

    const size_t length = text.view().size();
    if (length == sign_length || !assign_parsed(r, text.view(), base)) return 0;
    return skipped + length;
}

void print_rational(FILE* stream, const vtr_mpq* q) {
    if (q->num.size < 0) std::fputs("-", stream);
    if (q->num.size == 0) std::fputs("00000000", stream);
    print_limbs(stream, q->num);
    if (q->den.size == 1 && q->den.limbs[0] == 1) return;
    std::fputs(" / ", stream);
    if (q->den.size > 0) print_limbs(stream, q->den);
}

}  // namespace vtr::gmp
