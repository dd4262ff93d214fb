// Common divisors, powers, roots and the combinatorial numbers. <vtr/gmp.h> has the contracts.
#pragma once

#include <optional>

#include "gmp/integer.hpp"

namespace vtr::gmp {

Integer gcd(View a, View b);
Integer lcm(View a, View b);

struct Bezout {
    Integer g, s, t;
};
Bezout extended_gcd(View a, View b);

std::optional<Integer> invert(View a, View m);
int kronecker(View a, View b);

Integer power(View base, uint32_t exponent);
std::optional<Integer> modular_power(View base, View exponent, View m);

struct Root {
    Integer value;
    bool exact;
};
Root root(View a, uint32_t degree);
bool is_power(View a, uint32_t degree);
bool is_perfect_power(View a);

struct Removal {
    Integer rest;
    Index count;
};
Removal remove_factors(View a, View factor);

Integer factorial(uint32_t n);
Integer binomial(View n, uint32_t k);

// Numbers n and n - 1 of a sequence.
struct Neighbours {
    Integer number, before;
};
Neighbours fibonacci(uint32_t n);
Neighbours lucas(uint32_t n);

}  // namespace vtr::gmp
