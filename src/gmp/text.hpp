// To and from text. <vtr/gmp.h> has the contracts.
#pragma once

#include <span>
#include <string_view>

#include "gmp/integer.hpp"

namespace vtr::gmp {

// Exact for a power of two as base, else perhaps one too many.
uint64_t digits_in_base(View a, Index base);

// The text of a number, for one scope. It is empty for a base that has no digits, and if memory is short.
class Text {
public:
    Text(View a, int32_t signed_base);
    Text(const Text&) = delete;

    std::string_view view() const { return text_; }

private:
    // Takes room for so many digits and a sign, all filled with '0', and answers its end; or null.
    char* make_room(Index digits);

    // These answer the digits of a >= 0 without leading zeros, with room for a sign in front.
    std::span<char> write_bit_fields(View a, Limb base);
    std::span<char> write_by_division(View a, Limb base);

    Buffer buffer_;
    std::string_view text_;
};

// r := the number in the text. Answers whether all of it was a number, and was delivered.
bool assign_parsed(vtr_mpz* r, std::string_view text, uint32_t base);

// Answers the number of bytes read, or 0 after a failure.
size_t read_number(vtr_mpz* r, FILE* stream, uint32_t base);

void print_rational(FILE* stream, const vtr_mpq* q);

}  // namespace vtr::gmp
