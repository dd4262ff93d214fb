// A limb is one digit of a number in base 2^64. These are the loops over arrays of limbs, the least
// significant first: sums, multiples, shifts and division by one limb. A result may be one of the operands.
// Counts below 1 do nothing.
//
// The loops that carry are assembly, because the compiler cannot keep a carry in its flag.
#pragma once

#include <vtr/gmp.h>

#include <algorithm>
#include <bit>

#include "common/basics.hpp"

namespace vtr::gmp {

using Limb = vtr_limb;
__extension__ using DoubleLimb = unsigned __int128;
inline constexpr int limb_bits = 64;

constexpr Limb high_limb(DoubleLimb x) { return x >> limb_bits; }
constexpr DoubleLimb joined(Limb high, Limb low) { return DoubleLimb{high} << limb_bits | low; }
constexpr DoubleLimb wide_product(Limb a, Limb b) { return DoubleLimb{a} * b; }
constexpr Index limbs_for(Index bits) { return (bits + limb_bits - 1) / limb_bits; }

// The size without zero limbs on top.
constexpr Index trimmed(const Limb* a, Index n) {
    while (n > 0 && a[n - 1] == 0) --n;
    return n;
}

// The sign of a - b.
constexpr int compare(const Limb* a, const Limb* b, Index n) {
    for (Index i = n - 1; i >= 0; --i) {
        if (a[i] != b[i]) return a[i] < b[i] ? -1 : 1;
    }
    return 0;
}

// Whether an operation adds or subtracts.
enum Sign { plus, minus };

// *result := a + b or a - b modulo 2^64; answers the carry or borrow.
template <Sign S>
VTR_INLINE bool overflows(Limb a, Limb b, Limb* result) {
    if constexpr (S == plus) {
        return __builtin_add_overflow(a, b, result);
    } else {
        return __builtin_sub_overflow(a, b, result);
    }
}

// r := a + b or a - b; answers the carry or borrow. The first n % 4 limbs go one by one, the others
// four a round. lea, dec and jrcxz leave the carry flag alone.
template <Sign S>
inline Limb combine(Limb* r, const Limb* a, const Limb* b, Index n) {
    if (n <= 0) return 0;
    Limb t;
    Limb singles = n % 4;
    bool carry;
    asm volatile(R"(
        .macro limb offset
            mov \offset(%[a]), %[t]
            .if %c[subtract]; sbb \offset(%[b]), %[t]; .else; adc \offset(%[b]), %[t]; .endif
            mov %[t], \offset(%[r])
        .endm
        .macro advance bytes
            lea \bytes(%[a]), %[a]; lea \bytes(%[b]), %[b]; lea \bytes(%[r]), %[r]
            dec %%rcx
        .endm
            clc
            jrcxz 2f
        1:  limb 0; advance 8; jnz 1b
        2:  mov %[rounds], %%rcx
            jrcxz 4f
        3:  limb 0; limb 8; limb 16; limb 24; advance 32; jnz 3b
        4:
        .purgem limb; .purgem advance)"
                 : [r] "+&r"(r), [a] "+&r"(a), [b] "+&r"(b), [t] "=&r"(t), "+&c"(singles), "=@ccc"(carry)
                 : [rounds] "r"(n / 4), [subtract] "i"(S == minus)
                 : "memory");
    return carry;
}

// The same for a b of one limb, which is the answer if there are no limbs.
template <Sign S>
inline Limb combine_limb(Limb* r, const Limb* a, Index n, Limb b) {
    Index i = 0;
    for (; i < n && b != 0; ++i) b = overflows<S>(a[i], b, r + i);
    if (r != a && i < n) std::copy(a + i, a + n, r + i);
    return b;
}

// The same for a b of bn <= an limbs.
template <Sign S>
inline Limb combine(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    return combine_limb<S>(r + bn, a + bn, an - bn, combine<S>(r, a, b, bn));
}

// r += a v or r -= a v; answers what is carried out or borrowed. Four products are formed and joined in
// one carry chain, and meet r in a second.
template <Sign S>
inline Limb combine_multiple(Limb* r, const Limb* a, Index n, Limb v) {
    Limb carry = 0;
    for (; n >= 4; n -= 4, a += 4, r += 4) {
        Limb l0, l1, l2, h0, h1, h2;
        asm volatile(R"(
            mov   (%[a]), %%rax; mul %[v]; mov %%rax, %[l0]; mov %%rdx, %[h0]
            mov  8(%[a]), %%rax; mul %[v]; mov %%rax, %[l1]; mov %%rdx, %[h1]
            mov 16(%[a]), %%rax; mul %[v]; mov %%rax, %[l2]; mov %%rdx, %[h2]
            mov 24(%[a]), %%rax; mul %[v]
            add %[carry], %[l0]; adc %[h0], %[l1]; adc %[h1], %[l2]; adc %[h2], %%rax; adc $0, %%rdx
            .if %c[subtract]
                sub %[l0], (%[r]); sbb %[l1], 8(%[r]); sbb %[l2], 16(%[r]); sbb %%rax, 24(%[r])
            .else
                add %[l0], (%[r]); adc %[l1], 8(%[r]); adc %[l2], 16(%[r]); adc %%rax, 24(%[r])
            .endif
            adc $0, %%rdx; mov %%rdx, %[carry])"
                     : [carry] "+r"(carry), [l0] "=&r"(l0), [l1] "=&r"(l1), [l2] "=&r"(l2), [h0] "=&r"(h0),
                       [h1] "=&r"(h1), [h2] "=&r"(h2)
                     : [a] "r"(a), [r] "r"(r), [v] "r"(v), [subtract] "i"(S == minus)
                     : "rax", "rdx", "memory");
    }
    for (Index i = 0; i < n; ++i) {
        const DoubleLimb product = wide_product(a[i], v) + carry;
        carry = high_limb(product) + overflows<S>(r[i], product, r + i);
    }
    return carry;
}

// r := a v in n + 1 limbs.
inline void multiply_by_limb(Limb* r, const Limb* a, Index n, Limb v) {
    Limb carry = 0;
    for (Index i = 0; i < n; ++i) {
        const DoubleLimb product = wide_product(a[i], v);
        carry = high_limb(product) + overflows<plus>(Limb(product), carry, r + i);
    }
    r[n] = carry;
}

// The highest `count` bits of x, for 0 <= count < 64.
constexpr Limb top_bits(Limb x, int count) { return x >> 1 >> (limb_bits - 1 - count); }

// r := a 2^shift for 0 <= shift < 64, where r >= a or they are apart; answers the bits pushed out.
inline Limb shift_left(Limb* r, const Limb* a, Index n, int shift) {
    if (n <= 0) return 0;
    const Limb out = top_bits(a[n - 1], shift);
    for (Index i = n - 1; i > 0; --i) r[i] = a[i] << shift | top_bits(a[i - 1], shift);
    r[0] = a[0] << shift;
    return out;
}

// r := a / 2^shift, where r <= a or they are apart.
inline void shift_right(Limb* r, const Limb* a, Index n, int shift) {
    for (Index i = 0; i + 1 < n; ++i) {
        const Limb from_above = a[i + 1] << 1 << (limb_bits - 1 - shift);  // in two steps, for a shift of 0
        r[i] = a[i] >> shift | from_above;
    }
    if (n > 0) r[n - 1] = a[n - 1] >> shift;
}

// 1 / odd modulo 2^64. Each step doubles the number of right bits, and odd itself has three.
constexpr Limb inverse_of_limb(Limb odd) {
    Limb inverse = odd;
    for (int step = 0; step < 5; ++step) inverse *= 2 - odd * inverse;
    return inverse;
}

// dividend / d by the processor's own division, for a quotient that fits a limb.
inline Limb narrow_quotient(DoubleLimb dividend, Limb d) {
    Limb low = dividend;
    Limb high = high_limb(dividend);
    asm("div %[d]" : "+a"(low), "+d"(high) : [d] "r"(d) : "cc");
    return low;
}

// Division by a limb with its top bit set, as two multiplications. The reciprocal is (2^128 - 1) / d without
// its leading 1.
class Reciprocal {
public:
    explicit Reciprocal(Limb d) : d_(d), inverse_(narrow_quotient(joined(~d, ~Limb{0}), d)) {}

    // (rest 2^64 + low) / d for a rest below d; the remainder replaces it.
    Limb divide(Limb& rest, Limb low) const {
        const DoubleLimb estimate = wide_product(inverse_, rest) + joined(rest, low);
        Limb q = high_limb(estimate) + 1;
        rest = low - q * d_;

        // q is one too large too often for a branch, so a mask of all ones corrects it.
        const Limb too_large = -Limb(rest > Limb(estimate));
        q += too_large;
        rest += too_large & d_;
        if (rest >= d_) [[unlikely]] {
            ++q;
            rest -= d_;
        }
        return q;
    }

private:
    Limb d_, inverse_;
};

// q := a / d, unless q is null; answers the remainder. A d of zero gives zeros.
inline Limb divide_by_limb(Limb* q, const Limb* a, Index n, Limb d) {
    if (d == 0 || n <= 0) {
        if (q && n > 0) std::fill_n(q, n, 0);
        return 0;
    }
    if (n == 1) {
        const Limb dividend = a[0];
        if (q) q[0] = dividend / d;
        return dividend % d;
    }

    // Both numbers are shifted until d has its top bit set, a on the fly.
    const int shift = std::countl_zero(d);
    const Reciprocal reciprocal(d << shift);
    Limb rest = top_bits(a[n - 1], shift);
    for (Index i = n - 1; i >= 0; --i) {
        const Limb from_below = i > 0 ? top_bits(a[i - 1], shift) : 0;
        const Limb digit = reciprocal.divide(rest, a[i] << shift | from_below);
        if (q) q[i] = digit;
    }
    return rest >> shift;
}

}  // namespace vtr::gmp
