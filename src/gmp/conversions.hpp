// To and from text, doubles and arrays of words. <vtr/gmp.h> has the contracts.
#pragma once

#include <optional>
#include <string_view>

#include "gmp/integer.hpp"

namespace vtr::gmp {

uint64_t digits_in_base(View a, Index base);

// The text of a number, for one scope. It is empty for a base that has no digits.
class Text {
public:
    Text(View a, int32_t base);
    std::string_view view() const { return {reinterpret_cast<const char*>(buffer_.data()) + start_, size_}; }

private:
    Buffer buffer_;
    size_t start_ = 0, size_ = 0;
};

struct Parsed {
    Integer value;
    bool valid;
};
// No answer for blanks alone.
std::optional<Parsed> parse(std::string_view text, uint32_t base);

size_t read_number(vtr_mpz* r, FILE* stream, uint32_t base);
void print_rational(FILE* stream, const vtr_mpq* q);

// a / 2^bit_length, cut to a double.
double fraction_of(View a);
double to_double(View a);
Integer nearest_integer(double finite);
int compare(View a, double d);

struct WordLayout {
    int32_t order, size, endian;
    uint64_t nails;

    // 0 for a layout that has no room.
    Index bits_a_word() const { return size > 0 && nails < 8 * uint64_t(size) ? 8 * Index{size} - nails : 0; }
    Index words_for(View a) const {
        return bits_a_word() > 0 ? (a.bit_length() + bits_a_word() - 1) / bits_a_word() : 0;
    }
};
Integer from_words(const uint8_t* words, uint64_t count, WordLayout layout);
void to_words(uint8_t* words, View a, WordLayout layout);

}  // namespace vtr::gmp
