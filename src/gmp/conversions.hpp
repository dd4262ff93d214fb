// To and from doubles and arrays of words. <vtr/gmp.h> has the contracts.
#pragma once

#include "gmp/integer.hpp"

namespace vtr::gmp {

// a / 2^bit_length, and a itself, cut toward zero.
double fraction_of(View a);
double to_double(View a);

Integer nearest_integer(double finite);

// The sign of a - d.
int compare(View a, double d);

// How a number lies in an array of words.
class WordLayout {
public:
    // From the arguments of the entries.
    WordLayout(int32_t order, int32_t size, int32_t endian, uint64_t nails);

    // 0 for a layout whose words have no room.
    Index words_for(View a) const;

    Integer read(const uint8_t* words, uint64_t count) const;

    // Fills words_for(a) words.
    void write(uint8_t* words, View a) const;

private:
    enum class First { least_significant, most_significant };

    // Whether the words are simply all bytes of the number, in this order.
    bool is_byte_string(First first) const;

    // body(its place in the array, the position of its bits in the number, the mask of those that are no
    // nails) for each byte of so many words.
    void for_each_byte(Index count, std::invocable<Index, Index, uint8_t> auto body) const;

    Index bytes_a_word_;
    Index bits_a_word_;  // without the nails
    First word_order_;
    First byte_order_;
};

}  // namespace vtr::gmp
