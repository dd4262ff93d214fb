// Common divisors, powers, roots and the combinatorial numbers. <vtr/gmp.h> has the contracts.
#pragma once

#include <optional>

#include "gmp/integer.hpp"

namespace vtr::gmp {

// In gcd.cpp.

Integer gcd(View a, View b);
Integer lcm(View a, View b);

// s a + t b = g
struct Bezout {
    Integer g, s, t;
};
Bezout extended_gcd(View a, View b);

// No answer if a has no inverse modulo m.
inline Index room_for_inverse(View m) { return m.size() + 1; }
std::optional<View> write_inverse(Limb* r, View a, View m);

int kronecker(View a, View b);

// In powers.cpp.

Integer power(View base, uint32_t exponent);

// No answer for a negative exponent if the base has no inverse.
std::optional<Integer> modular_power(View base, View exponent, View m);

struct Removal {
    Integer rest;
    Index count;
};
Removal remove_factors(View a, View factor);

// In roots.cpp.

struct SquareRoot {
    Integer value, remainder;
};
SquareRoot square_root(View a);

struct Root {
    Integer value;
    bool is_exact;
};
Root root(View a, uint32_t degree);

bool is_power(View a, uint32_t degree);
bool is_perfect_power(View a);

// In sequences.cpp.

Integer factorial(uint32_t n);
Integer binomial(View n, uint32_t k);

// Numbers n and n - 1 of a sequence.
struct Neighbours {
    Integer number, before;
};
Neighbours fibonacci(uint32_t n);
Neighbours lucas(uint32_t n);

}  // namespace vtr::gmp
