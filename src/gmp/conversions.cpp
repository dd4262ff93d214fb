#include "gmp/conversions.hpp"

#include <array>
#include <cinttypes>
#include <cmath>
#include <cstdio>

namespace vtr::gmp {
namespace {

constexpr char digit_characters[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";
constexpr uint32_t no_digit = std::numeric_limits<uint32_t>::max();

constexpr uint32_t digit_value(int character) {
    const int letter = character | 0x20;
    return character >= '0' && character <= '9' ? character - '0'
           : letter >= 'a' && letter <= 'z'     ? letter - 'a' + 10
                                                : no_digit;
}

// A number of so many bits that begins as zero; fill(put) calls put(position, some bits) within them.
Integer assemble(Index bits, auto fill) {
    const Index size = bits / limb_bits + 2;
    return {size, false, [&](Limb* r) {
                std::fill_n(r, size, 0);
                fill([r](Index position, Limb field) {
                    r[position / limb_bits] |= field << position % limb_bits;
                    r[position / limb_bits + 1] |= top_bits(field, position % limb_bits);
                });
            }};
}

// Conversion by halves. As many digits as fit a limb are a group; a number of up to 2^(level + 1) groups
// is cut at the power for 2^level of them.
class Radix {
public:
    Radix(Limb base, Index digits) : base_(base) {
        for (; high_limb(wide_product(group_base_, base)) == 0; group_base_ *= base) ++group_digits_;
        powers_[0] = Integer(group_base_);
        for (int level = 1; digits > short_text() && (group_digits_ << level) < digits; ++level)
            powers_[level] = powers_[level - 1] * powers_[level - 1];
    }

    // a >= 0 has at most `digits` digits. They go before `end`, where zeros stand already.
    void write(View a, char* end, Index digits) const {
        if (Attempt::failed()) return;
        if (digits > short_text()) {
            const int level = level_for(digits);
            const Index low = group_digits_ << level;
            const auto [upper, lower] = divide(a, powers_[level]);
            write(lower, end, low);
            return write(upper, end - low, digits - low);
        }
        Limb rest[short_groups];
        std::copy_n(a.limbs(), a.size(), rest);
        for (Index size = a.size(), done = 0; size > 0; size = trimmed(rest, size), done += group_digits_) {
            char* place = end - done;
            for (Limb group = divide_by_limb(rest, rest, size, group_base_); group > 0; group /= base_)
                *--place = digit_characters[group % base_];
        }
    }

    Integer read(std::string_view digits) const {
        if (Index(digits.size()) > short_text()) {
            const int level = level_for(digits.size());
            const size_t cut = digits.size() - (group_digits_ << level);
            return read(digits.substr(0, cut)) * powers_[level] + read(digits.substr(cut));
        }
        const Index groups = (digits.size() + group_digits_ - 1) / group_digits_;
        return {groups, false, [&](Limb* r) {
                    for (Index size = 0; size < groups; ++size) {
                        Limb group = 0;
                        for (; Index(digits.size()) > (groups - size - 1) * group_digits_;
                             digits.remove_prefix(1))
                            group = group * base_ + digit_value(digits[0]);
                        r[size] = combine_multiple<plus>(r, r, size, group_base_ - 1);
                        combine_limb<plus>(r, r, size + 1, group);
                    }
                }};
    }

private:
    static constexpr Index short_groups = 24;

    Index short_text() const { return short_groups * group_digits_; }
    int level_for(Index digits) const { return std::bit_width(size_t((digits - 1) / group_digits_)) - 1; }

    Limb base_, group_base_ = 1;
    Index group_digits_ = 0;
    std::array<Integer, 36> powers_;
};

Integer read_digits(std::string_view digits, uint32_t base) {
    if (base == 1) return {};
    if (!std::has_single_bit(base)) return Radix(base, digits.size()).read(digits);
    const Index width = std::countr_zero(base), count = digits.size();
    return assemble(count * width, [&](auto put) {
        for (Index i = 0; i < count; ++i) put(i * width, digit_value(digits[count - 1 - i]));
    });
}

// body(place of the byte, position of its bits, mask of those that count) for all bytes of `count` words.
void for_each_byte(Index count, WordLayout layout, auto body) {
    const Index bits = layout.bits_a_word();
    for (Index w = 0; w < count; ++w) {
        const Index start = (layout.order == 1 ? count - 1 - w : w) * layout.size;
        for (Index b = 0; b < layout.size; ++b) {
            const Index used = std::clamp<Index>(bits - 8 * b, 0, 8);
            body(start + (layout.endian == 1 || layout.endian == 0 ? layout.size - 1 - b : b),
                 w * bits + std::min(8 * b, bits), (1 << used) - 1);
        }
    }
}

void print_limbs(FILE* stream, const vtr_mpz& a) {
    for (Index i = std::abs(Index{a.size}) - 1; i >= 0; --i) std::fprintf(stream, "%016" PRIX64, a.limbs[i]);
}

}  // namespace

uint64_t digits_in_base(View a, Index base) {
    if (a == 0) return 1;
    base = std::max<Index>(base, 2);
    const int width = std::countr_zero(size_t(base));
    if (base >> width == 1) return (a.bit_length() + width - 1) / width;
    return a.bit_length() * std::log(2.0) / std::log(base) + 1;
}

Text::Text(View a, int32_t signed_base) {
    const Index base = signed_base == 0 ? 10 : std::abs(Index{signed_base});
    if (base < 2 || base > 36) return;
    const Index digits = digits_in_base(a, base) + 1;  // a digit more than any rounding could lose
    if (!(buffer_ = Buffer(digits / sizeof(Limb) + 1))) return;

    char *first = reinterpret_cast<char*>(buffer_.data()), *end = first + digits + 1;
    std::fill(first, end, '0');
    if (const int width = std::countr_zero(size_t(base)); base >> width == 1) {
        for (Index i = 0; i < digits; ++i)
            end[-1 - i] = digit_characters[a.bits_from(i * width) & (base - 1)];
    } else {
        Radix(base, digits).write(abs(a), end, digits);
    }
    if (Attempt::failed()) return;
    char* start = std::find_if(first, end - 1, [](char digit) { return digit != '0'; });
    if (a.negative()) *--start = '-';
    start_ = start - first, size_ = end - start;
}

std::optional<Parsed> parse(std::string_view text, uint32_t base) {
    const size_t last = text.find_last_not_of(' ');
    if (last == text.npos) return std::nullopt;
    text.remove_suffix(text.size() - last - 1);
    text.remove_prefix(text.find_first_not_of(' '));

    const bool negative = text[0] == '-';
    if (negative || text[0] == '+') text.remove_prefix(1);
    if (base == 0) {
        base = text.size() < 2 || text[0] != '0' ? 10 : (text[1] | 0x20) == 'x' ? 16 : 8;
        if (base == 16) text.remove_prefix(2);
    }
    const size_t wrong = text.rend() - std::find_if(text.rbegin(), text.rend(),
                                                    [&](char c) { return digit_value(c) >= base; });
    Integer magnitude = read_digits(text.substr(wrong), base);
    return Parsed{negative && wrong == 0 ? Integer(-magnitude) : std::move(magnitude), wrong == 0};
}

size_t read_number(vtr_mpz* r, FILE* stream, uint32_t base) {
    size_t skipped = 0, size = 0, room = least_limbs * sizeof(Limb);
    int next = std::getc(stream);
    for (; next == ' ' || (next >= '\t' && next <= '\r'); next = std::getc(stream)) ++skipped;

    Buffer buffer(least_limbs);
    const auto text = [&] { return reinterpret_cast<char*>(buffer.data()); };
    for (; digit_value(next) != no_digit || (size == 0 && (next == '-' || next == '+'));
         next = std::getc(stream)) {
        if (size + 1 == room) {
            Buffer larger((room *= 2) / sizeof(Limb));
            if (!larger) return 0;
            std::copy_n(text(), size, reinterpret_cast<char*>(larger.data()));
            buffer = std::move(larger);
        }
        text()[size++] = next;
    }
    std::ungetc(next, stream);
    text()[size] = 0;
    return size > 0 && digit_value(text()[size - 1]) != no_digit &&
                   vtr_gmp___gmpz_set_str(r, text(), base) == 0
               ? skipped + size
               : 0;
}

void print_rational(FILE* stream, const vtr_mpq* q) {
    std::fputs(q->num.size < 0 ? "-" : q->num.size == 0 ? "00000000" : "", stream);
    print_limbs(stream, q->num);
    if (q->den.size == 1 && q->den.limbs[0] == 1) return;
    std::fputs(" / ", stream);
    if (q->den.size > 0) print_limbs(stream, q->den);
}

double fraction_of(View a) {
    const Index kept = std::min<Index>(a.bit_length(), std::numeric_limits<double>::digits);
    return a.sign() * std::ldexp(double(a.bits_from(a.bit_length() - kept)), -kept);
}

double to_double(View a) { return std::ldexp(fraction_of(a), std::min<Index>(a.bit_length(), 2000)); }

Integer nearest_integer(double finite) {
    int exponent;
    const double whole = finite - std::remainder(finite, 1.0);
    const auto significand = int64_t(std::ldexp(std::frexp(whole, &exponent), 53));
    return exponent >= 53 ? View(significand) << (exponent - 53) : View(significand) >> (53 - exponent);
}

// Cutting to a double keeps the order, so only a tie needs a second look.
int compare(View a, double d) {
    if (std::isinf(d)) return d < 0 ? 1 : -1;
    if (!std::isnormal(d)) return a.sign();
    if (const double cut = to_double(a); cut != d) return cut < d ? -1 : 1;
    return find_bit(a, 1) < a.bit_length() - std::numeric_limits<double>::digits ? a.sign() : 0;
}

Integer from_words(const uint8_t* words, uint64_t count, WordLayout layout) {
    if (layout.bits_a_word() == 0) return {};
    const Index bits =
        std::min<DoubleLimb>(wide_product(count, layout.bits_a_word()), most_limbs * limb_bits);
    return assemble(bits, [&](auto put) {
        for_each_byte(count, layout,
                      [&](Index place, Index position, int mask) { put(position, words[place] & mask); });
    });
}

void to_words(uint8_t* words, View a, WordLayout layout) {
    for_each_byte(layout.words_for(a), layout, [&](Index place, Index position, int mask) {
        words[place] = a.bits_from(position) & mask;
    });
}

}  // namespace vtr::gmp
