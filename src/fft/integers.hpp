// The arithmetic of lengths and indices: factors, residues, and numbers written in mixed radices.
#pragma once

#include <cstdint>
#include <span>

#include "common/basics.hpp"

namespace vtr::fft {

// 1 for n = 1.
constexpr int smallest_prime_factor(int n) {
    for (int p = 2; p * p <= n; ++p) {
        if (n % p == 0) return p;
    }
    return n;
}

// The highest power of the prime p that divides n.
constexpr int power_in(int n, int p) { return n % p == 0 ? p * power_in(n / p, p) : 1; }

constexpr int power_modulo(int base, int exponent, int n) {
    int power = 1;
    for (int i = 0; i < exponent; ++i) power = power * base % n;
    return power;
}

// A number whose powers are all residues but 0 modulo the odd prime p. For 7 it is 3: 1, 3, 2, 6, 4, 5.
constexpr int primitive_root(int p) {
    for (int candidate = 2;; ++candidate) {
        int order = 1;
        for (int power = candidate; power != 1; power = power * candidate % p) ++order;
        if (order == p - 1) return candidate;
    }
}

// The number below a b that leaves the remainder j by a and l by b, for coprime a and b.
constexpr int with_remainders(int j, int a, int l, int b) {
    int number = j;
    while (number % b != l) number += a;
    return number;
}

// Writes each number below the product of the radices in those radices, the first one for its lowest digit,
// and reads the digits in the opposite order: table[number] is what that gives, times `unit`.
//
//     radices 2, 3:    number         0  1  2  3  4  5        = d0 + 2 d1
//                      table / unit   0  3  1  4  2  5        = 3 d0 + d1
inline void fill_digit_reversal(std::span<const Index> radices, Index unit, uint32_t* table) {
    Index weight = unit;
    for (const Index radix : radices) weight *= radix;

    table[0] = 0;
    Index filled = 1;
    for (const Index radix : radices) {
        weight /= radix;
        for (Index digit = 1; digit < radix; ++digit) {
            for (Index i = 0; i < filled; ++i) table[digit * filled + i] = table[i] + digit * weight;
        }
        filled *= radix;
    }
}

}  // namespace vtr::fft
