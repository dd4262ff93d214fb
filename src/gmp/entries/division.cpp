// The exported divisions and tests of divisibility. In the functions at the top a null record stands for a
// result that is not wanted.
#include "gmp/divide.hpp"
#include "gmp/results.hpp"

using namespace vtr;
using namespace vtr::gmp;

namespace {

// For a d that is a word, and so lies in no record. The quotient is written straight into its record. Answers
// the magnitude of the remainder.
Limb assign_division_by_limb(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, View d, Rounding rounding) {
    // Room is made before the View of n is taken, because q or r may be n and its limbs may move.
    // The quotient never needs more limbs than n, even when rounded away from zero: a d of 1
    // leaves no remainder to round, and a larger d leaves space for the extra one. On failure the
    // answer is 0 and no result is stored.
    if ((q && !reserve(q, View(n).size())) || (r && !reserve(r, 1))) return 0;

    // If no quotient is wanted, one limb with the same sign and remainder stands in for n.
    View dividend(n);
    // For n = -17 and d = 5 the residue is 2, so -2 is divided instead. Rounded down, both leave
    // the remainder 3.
    if (!q) {
        const Limb residue = divide_by_limb(nullptr, dividend.limbs(), dividend.size(), d[0]);
        dividend = View(residue).with_sign(dividend.negative());
    }

    Limb unwanted_quotient;
    Limb remainder;
    // The remainder goes to a local first, because r may be null or may be n, whose limbs are
    // still being read.
    const DivisionViews found =
        write_division_by_limb(q ? q->limbs : &unwanted_quotient, &remainder, dividend, d, rounding);
    if (q) set_size(q, found.quotient);
    if (r) {
        r->limbs[0] = remainder;
        // The record gets the remainder with its sign, while the caller gets the magnitude. For 17
        // by 5 rounded up, the quotient is 4, r becomes -3 and the answer is 3.
        set_size(r, found.remainder);
    }
    return remainder;
}

void assign_division(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, View d, Rounding rounding) {
    const Attempt attempt;
    if (d.size() == 1) {
        // The single limb is copied out as a word because d may be the same record as q or r,
        // which are about to be grown and overwritten.
        assign_division_by_limb(q, r, n, View(d[0]).with_sign(d.negative()), rounding);
    } else if (r) {
        // Both results are finished before either is delivered, so q and r may be the same records
        // as n and d. Here q may be null.
        with_division(n, d, rounding,
                      [&](View quotient, View remainder) { deliver({{q, quotient}, {r, remainder}}); });
    } else {
        // Without r, only the quotient is asked for. Here q must not be null, so a caller has to
        // want at least one result.
        with_quotient(n, d, rounding, [&](View quotient) { deliver(q, quotient); });
    }
}

// Divides by 2^bits. For n = -5 and 1 bit, truncated and ceiling give -2, and floor gives -3.
void assign_shifted_quotient(vtr_mpz* q, View n, Index bits, Rounding rounding) {
    const Attempt attempt;
    deliver(q, shifted_quotient(n, bits, rounding));
}

// The counterpart of the shifted quotient: for n = -5 and 1 bit, truncated and ceiling leave -1,
// and floor leaves 1.
void assign_shifted_remainder(vtr_mpz* r, View n, Index bits, Rounding rounding) {
    const Attempt attempt;
    deliver(r, shifted_remainder(n, bits, rounding));
}

}  // namespace

// The remainder takes the sign of n: -7 by 2 gives -3 and -1.
void vtr_gmp___gmpz_tdiv_qr(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d) {
    assign_division(q, r, n, d, Rounding::truncated);
}
// The remainder is zero or has the sign opposite to d: 7 by 2 gives 4 and -1.
void vtr_gmp___gmpz_cdiv_qr(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d) {
    assign_division(q, r, n, d, Rounding::ceiling);
}
// The remainder is zero or has the sign of d: -7 by 2 gives -4 and 1.
void vtr_gmp___gmpz_fdiv_qr(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d) {
    assign_division(q, r, n, d, Rounding::floor);
}

void vtr_gmp___gmpz_tdiv_q(vtr_mpz* q, const vtr_mpz* n, const vtr_mpz* d) {
    assign_division(q, nullptr, n, d, Rounding::truncated);
}
void vtr_gmp___gmpz_cdiv_q(vtr_mpz* q, const vtr_mpz* n, const vtr_mpz* d) {
    assign_division(q, nullptr, n, d, Rounding::ceiling);
}
void vtr_gmp___gmpz_fdiv_q(vtr_mpz* q, const vtr_mpz* n, const vtr_mpz* d) {
    assign_division(q, nullptr, n, d, Rounding::floor);
}

void vtr_gmp___gmpz_tdiv_r(vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d) {
    assign_division(nullptr, r, n, d, Rounding::truncated);
}
void vtr_gmp___gmpz_cdiv_r(vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d) {
    assign_division(nullptr, r, n, d, Rounding::ceiling);
}
void vtr_gmp___gmpz_fdiv_r(vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d) {
    assign_division(nullptr, r, n, d, Rounding::floor);
}

uint32_t vtr_gmp___gmpz_tdiv_qr_ui(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(q, r, n, d, Rounding::truncated);
}
uint32_t vtr_gmp___gmpz_cdiv_qr_ui(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(q, r, n, d, Rounding::ceiling);
}
uint32_t vtr_gmp___gmpz_fdiv_qr_ui(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(q, r, n, d, Rounding::floor);
}

uint32_t vtr_gmp___gmpz_tdiv_q_ui(vtr_mpz* q, const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(q, nullptr, n, d, Rounding::truncated);
}
uint32_t vtr_gmp___gmpz_cdiv_q_ui(vtr_mpz* q, const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(q, nullptr, n, d, Rounding::ceiling);
}
uint32_t vtr_gmp___gmpz_fdiv_q_ui(vtr_mpz* q, const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(q, nullptr, n, d, Rounding::floor);
}

uint32_t vtr_gmp___gmpz_tdiv_r_ui(vtr_mpz* r, const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(nullptr, r, n, d, Rounding::truncated);
}
uint32_t vtr_gmp___gmpz_cdiv_r_ui(vtr_mpz* r, const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(nullptr, r, n, d, Rounding::ceiling);
}
uint32_t vtr_gmp___gmpz_fdiv_r_ui(vtr_mpz* r, const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(nullptr, r, n, d, Rounding::floor);
}

// With neither result wanted, no record is grown or written, and only the magnitude of the
// remainder is worked out.
uint32_t vtr_gmp___gmpz_tdiv_ui(const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(nullptr, nullptr, n, d, Rounding::truncated);
}
uint32_t vtr_gmp___gmpz_cdiv_ui(const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(nullptr, nullptr, n, d, Rounding::ceiling);
}
uint32_t vtr_gmp___gmpz_fdiv_ui(const vtr_mpz* n, uint32_t d) {
    return assign_division_by_limb(nullptr, nullptr, n, d, Rounding::floor);
}

void vtr_gmp___gmpz_tdiv_q_2exp(vtr_mpz* q, const vtr_mpz* n, uint32_t bits) {
    assign_shifted_quotient(q, n, bits, Rounding::truncated);
}
void vtr_gmp___gmpz_cdiv_q_2exp(vtr_mpz* q, const vtr_mpz* n, uint32_t bits) {
    assign_shifted_quotient(q, n, bits, Rounding::ceiling);
}
void vtr_gmp___gmpz_fdiv_q_2exp(vtr_mpz* q, const vtr_mpz* n, uint32_t bits) {
    assign_shifted_quotient(q, n, bits, Rounding::floor);
}

void vtr_gmp___gmpz_tdiv_r_2exp(vtr_mpz* r, const vtr_mpz* n, uint32_t bits) {
    assign_shifted_remainder(r, n, bits, Rounding::truncated);
}
void vtr_gmp___gmpz_cdiv_r_2exp(vtr_mpz* r, const vtr_mpz* n, uint32_t bits) {
    assign_shifted_remainder(r, n, bits, Rounding::ceiling);
}
void vtr_gmp___gmpz_fdiv_r_2exp(vtr_mpz* r, const vtr_mpz* n, uint32_t bits) {
    assign_shifted_remainder(r, n, bits, Rounding::floor);
}

void vtr_gmp___gmpz_mod(vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d) {
    // Dividing by the magnitude of d and rounding down puts the remainder between 0 and |d| - 1.
    // For -7 and -3 it is 2.
    assign_division(nullptr, r, n, abs(d), Rounding::floor);
}
uint32_t vtr_gmp___gmpz_mod_ui(vtr_mpz* r, const vtr_mpz* n, uint32_t d) {
    return vtr_gmp___gmpz_fdiv_r_ui(r, n, d);
}

void vtr_gmp___gmpz_divexact(vtr_mpz* q, const vtr_mpz* n, const vtr_mpz* d) {
    // This is the ordinary truncated division, so nothing here depends on d really dividing n.
    vtr_gmp___gmpz_tdiv_q(q, n, d);
}
uint32_t vtr_gmp___gmpz_divexact_ui(vtr_mpz* q, const vtr_mpz* n, uint32_t d) {
    // An exact division has no remainder, so the rounding chosen does not matter and the answer is
    // 0.
    return vtr_gmp___gmpz_fdiv_q_ui(q, n, d);
}

int32_t vtr_gmp___gmpz_divisible_p(const vtr_mpz* n, const vtr_mpz* d) {
    const Attempt attempt;
    return attempt.answer(divides(d, n));
}
int32_t vtr_gmp___gmpz_divisible_ui_p(const vtr_mpz* n, uint32_t d) {
    // Going through the congruence with 0 also covers d = 0, which divides only 0.
    return vtr_gmp___gmpz_congruent_ui_p(n, 0, d);
}
// 12 ends in two zero bits, so it is divisible by 2^2 but not by 2^3.
int32_t vtr_gmp___gmpz_divisible_2exp_p(const vtr_mpz* n, uint32_t bits) { return trailing_zeros(n) >= bits; }

int32_t vtr_gmp___gmpz_congruent_p(const vtr_mpz* a, const vtr_mpz* c, const vtr_mpz* d) {
    const Attempt attempt;
    // Two numbers are congruent modulo d exactly when d divides their difference.
    return attempt.answer(divides(d, View(a) - c));
}
int32_t vtr_gmp___gmpz_congruent_ui_p(const vtr_mpz* a, uint32_t c, uint32_t d) {
    // Modulo 0 only equal numbers are congruent. This has to be settled first, because the next
    // line divides by d.
    if (d == 0) return View(a) == c;
    // Rounding down keeps the remainder from 0 to d - 1 for a negative a too, so it can be
    // compared with c % d. For a = -3, c = 12 and d = 5 both are 2.
    return vtr_gmp___gmpz_fdiv_ui(a, d) == c % d;
}
int32_t vtr_gmp___gmpz_congruent_2exp_p(const vtr_mpz* a, const vtr_mpz* c, uint32_t bits) {
    const Attempt attempt;
    // The sign of the difference does not matter: 3 - 11 = -8 ends in three zero bits, so 3 and 11
    // are congruent modulo 2^3.
    return attempt.answer(trailing_zeros(View(a) - c) >= bits);
}
