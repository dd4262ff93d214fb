// The exported operations on bare arrays of limbs.
#include "gmp/bits.hpp"
#include "gmp/multiply.hpp"
#include "gmp/number_theory.hpp"

using namespace vtr;
using namespace vtr::gmp;

// The answer is the carry out of the top limb: adding 1 to a single limb of all ones stores 0 and
// returns 1.
Limb vtr_gmp___gmpn_add_1(Limb* r, const Limb* a, int32_t n, Limb b) {
    return combine_limb<plus>(r, a, n, b);
}
Limb vtr_gmp___gmpn_sub_1(Limb* r, const Limb* a, int32_t n, Limb b) {
    return combine_limb<minus>(r, a, n, b);
}
Limb vtr_gmp___gmpn_add_n(Limb* r, const Limb* a, const Limb* b, int32_t n) {
    return combine<plus>(r, a, b, n);
}
Limb vtr_gmp___gmpn_sub_n(Limb* r, const Limb* a, const Limb* b, int32_t n) {
    return combine<minus>(r, a, b, n);
}
// Here r is an operand as well as the result, so its n limbs must hold a number beforehand.
Limb vtr_gmp___gmpn_addmul_1(Limb* r, const Limb* a, int32_t n, Limb b) {
    return combine_multiple<plus>(r, a, n, b);
}
Limb vtr_gmp___gmpn_submul_1(Limb* r, const Limb* a, int32_t n, Limb b) {
    return combine_multiple<minus>(r, a, n, b);
}
int32_t vtr_gmp___gmpn_cmp(const Limb* a, const Limb* b, int32_t n) { return compare(a, b, n); }

void vtr_gmp___gmpn_mul_n(Limb* r, const Limb* a, const Limb* b, int32_t n) { multiply(r, a, n, b, n); }
// The product takes an + bn limbs, which r must have room for, apart from the limbs of a and b.
void vtr_gmp___gmpn_mul(Limb* r, const Limb* a, int32_t an, const Limb* b, int32_t bn) {
    multiply(r, a, an, b, bn);
}
Limb vtr_gmp_mpn_mul_basecase(Limb* r, const Limb* a, int32_t an, const Limb* b, int32_t bn) {
    // An empty factor makes the product zero. The limbs of the longer one are cleared, and none if
    // neither length is positive.
    if (an <= 0 || bn <= 0) {
        std::fill_n(r, std::max(an, bn), 0);
        return 0;
    }
    multiply(r, a, an, b, bn);
    // The top limb of the product: for lengths 3 and 2 it is r[4].
    return r[Index{an} + bn - 1];
}

Limb vtr_gmp_mpn_divmod_1(Limb* q, const Limb* a, int32_t n, Limb d) { return divide_by_limb(q, a, n, d); }
Limb vtr_gmp_mpn_mod_1(const Limb* a, int32_t n, Limb d) { return divide_by_limb(nullptr, a, n, d); }
int32_t vtr_gmp_mpn_incr_u(Limb* a, Limb increment) {
    // No length is passed in, so the bound is the greatest possible one. The caller must make sure
    // that some limb of the array absorbs the carry.
    combine_limb<plus>(a, a, most_limbs, increment);
    return 1;
}
// A zero a answers 0 whatever b is, although the Kronecker symbol of 0 over 1 is 1.
int32_t vtr_gmp_mpn_jacobi_base(Limb a, Limb b) { return a == 0 ? 0 : kronecker(a, b); }

uint32_t vtr_gmp_vtr_gmp_scan0(const Limb* a, int32_t n, uint32_t from) {
    // The limbs are read as one number without a sign.
    return as_word(find_bit(View(a, n), Bit::zero, from));
}
uint32_t vtr_gmp_vtr_gmp_scan1(const Limb* a, int32_t n, uint32_t from) {
    return as_word(find_bit(View(a, n), Bit::one, from));
}

// The carry of the low limbs is added into the high one, and a carry out of the high limb is lost.
void vtr_gmp_mpl_add_ssaaaa(Limb* high, Limb* low, Limb a_high, Limb a_low, Limb b_high, Limb b_low) {
    *high = a_high + b_high + overflows<plus>(a_low, b_low, low);
}
Limb vtr_gmp_mpl_umul_ppmm(Limb* high, Limb a, Limb b) {
    const DoubleLimb product = wide_product(a, b);
    *high = high_limb(product);
    // The conversion keeps the low half of the product, after the high half has been stored.
    return Limb(product);
}
