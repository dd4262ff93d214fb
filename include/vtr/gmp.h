/* Signed integers of any length. examples/mersenne_primes.c is a whole program.
 *
 *     vtr_mpz x;
 *     vtr_gmp___gmpz_init_set_ui(&x, 12345);
 *     vtr_gmp___gmpz_pow_ui(&x, &x, 100);
 *     vtr_gmp___gmpz_out_str(stdout, 10, &x);
 *     vtr_gmp___gmpz_clear(&x);
 *
 * A record is initialised before its first use and cleared after its last; in between it grows as needed.
 * Results come first, and a result may be one of the operands. A name with _ui or _si takes an unsigned or
 * a signed word in place of a record; words, bit counts and bit positions have 32 bits.
 *
 * When memory is short, or a result would have 2^31 limbs, the result records keep their values and the
 * answer, if there is one, is 0. A product needs room only for itself and, if it replaces a factor and has
 * more than 512 limbs, for one copy. A divisor, modulus or degree of zero gives the result 0.
 *
 * Threads may share operands, but not results. */
#ifndef VTR_GMP_H
#define VTR_GMP_H

#include <stdio.h>
#include <vtr/types.h>

/* One digit in base 2^64. */
typedef uint64_t vtr_limb;

typedef struct vtr_mpz {
    int32_t alloc;   /* limbs in the block, at least 8 */
    int32_t size;    /* limbs in use, with the sign of the number; 0 for zero */
    vtr_limb* limbs; /* the magnitude, the least significant limb first */
} vtr_mpz;

/* The fraction num / den. */
typedef struct vtr_mpq {
    vtr_mpz num, den;
} vtr_mpq;

/* Makes r a record with the value 0. init2 gives it room for so many bits beforehand; array_init does that
 * for `count` consecutive records, each of which is cleared on its own. */
VTR_API void vtr_gmp___gmpz_init(vtr_mpz* r);
VTR_API void vtr_gmp___gmpz_init2(vtr_mpz* r, uint32_t bits);
VTR_API void vtr_gmp___gmpz_array_init(vtr_mpz* first, uint64_t count, uint32_t bits);

/* Frees the limbs of r, which must be initialised again before another use. */
VTR_API void vtr_gmp___gmpz_clear(vtr_mpz* r);

/* Gives r room for so many limbs, at least 8, and cuts a longer value to that many low limbs. The block never
 * shrinks. Answers 0. */
VTR_API int32_t vtr_gmp___gmpz_realloc(vtr_mpz* r, int32_t limbs);

/* Grows or shrinks the block of r to the limbs that so many bits take, at least 8. A value that needs more
 * limbs than those bits take becomes 0. */
VTR_API void vtr_gmp___gmpz_realloc2(vtr_mpz* r, uint32_t bits);

/* Exchanges two values without copying their limbs. */
VTR_API void vtr_gmp___gmpz_swap(vtr_mpz* a, vtr_mpz* b);

/* r := a. A double is rounded to the nearest integer, ties to even; one that is not finite leaves r as it
 * was. */
VTR_API void vtr_gmp___gmpz_set(vtr_mpz* r, const vtr_mpz* a);
VTR_API void vtr_gmp___gmpz_set_ui(vtr_mpz* r, uint32_t a);
VTR_API void vtr_gmp___gmpz_set_si(vtr_mpz* r, int32_t a);
VTR_API void vtr_gmp___gmpz_set_d(vtr_mpz* r, double a);

/* Initialises r and then sets it in the same way. */
VTR_API void vtr_gmp___gmpz_init_set(vtr_mpz* r, const vtr_mpz* a);
VTR_API void vtr_gmp___gmpz_init_set_ui(vtr_mpz* r, uint32_t a);
VTR_API void vtr_gmp___gmpz_init_set_si(vtr_mpz* r, int32_t a);
VTR_API void vtr_gmp___gmpz_init_set_d(vtr_mpz* r, double a);

/* The low 32 bits of |a|; get_si negates them for a negative a. */
VTR_API uint32_t vtr_gmp___gmpz_get_ui(const vtr_mpz* a);
VTR_API int32_t vtr_gmp___gmpz_get_si(const vtr_mpz* a);

/* a, cut toward zero to a double; an infinity for |a| >= 2^1024. The rounding mode plays no part, and no
 * floating-point exception is raised. */
VTR_API double vtr_gmp___gmpz_get_d(const vtr_mpz* a);

/* The d with 0.5 <= |d| < 1 for which d 2^exponent is a, cut toward zero. Both are 0 for an a of 0. The
 * exponent is right for numbers of fewer than 2^31 bits. */
VTR_API double vtr_gmp___gmpz_get_d_2exp(int32_t* exponent, const vtr_mpz* a);

/* Limb `index` of |a|, counted from the least significant; 0 if there is no such limb. */
VTR_API vtr_limb vtr_gmp___gmpz_getlimbn(const vtr_mpz* a, int32_t index);

/* The number of limbs in use. */
VTR_API int32_t vtr_gmp___gmpz_size(const vtr_mpz* a);

/* The sign of a: -1, 0 or 1. */
VTR_API int32_t vtr_gmp___gmpz_sgn(const vtr_mpz* a);

/* 1 if a lies in the range of the signed or unsigned type, else 0. An int and a long have 32 bits here, a
 * short has 16. */
VTR_API int32_t vtr_gmp___gmpz_fits_sint_p(const vtr_mpz* a);
VTR_API int32_t vtr_gmp___gmpz_fits_slong_p(const vtr_mpz* a);
VTR_API int32_t vtr_gmp___gmpz_fits_sshort_p(const vtr_mpz* a);
VTR_API int32_t vtr_gmp___gmpz_fits_uint_p(const vtr_mpz* a);
VTR_API int32_t vtr_gmp___gmpz_fits_ulong_p(const vtr_mpz* a);
VTR_API int32_t vtr_gmp___gmpz_fits_ushort_p(const vtr_mpz* a);

/* The sign of a - b: -1, 0 or 1. The comparison with a double is exact; NaN and subnormal doubles count as
 * zero. */
VTR_API int32_t vtr_gmp___gmpz_cmp(const vtr_mpz* a, const vtr_mpz* b);
VTR_API int32_t vtr_gmp___gmpz_cmp_ui(const vtr_mpz* a, uint32_t b);
VTR_API int32_t vtr_gmp___gmpz_cmp_si(const vtr_mpz* a, int32_t b);
VTR_API int32_t vtr_gmp___gmpz_cmp_d(const vtr_mpz* a, double b);

/* The sign of |a| - |b|, in the same way. */
VTR_API int32_t vtr_gmp___gmpz_cmpabs(const vtr_mpz* a, const vtr_mpz* b);
VTR_API int32_t vtr_gmp___gmpz_cmpabs_ui(const vtr_mpz* a, uint32_t b);
VTR_API int32_t vtr_gmp___gmpz_cmpabs_d(const vtr_mpz* a, double b);

/* r := -a, and r := |a|. */
VTR_API void vtr_gmp___gmpz_neg(vtr_mpz* r, const vtr_mpz* a);
VTR_API void vtr_gmp___gmpz_abs(vtr_mpz* r, const vtr_mpz* a);

/* r := a + b. */
VTR_API void vtr_gmp___gmpz_add(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);
VTR_API void vtr_gmp___gmpz_add_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b);

/* r := a - b. */
VTR_API void vtr_gmp___gmpz_sub(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);
VTR_API void vtr_gmp___gmpz_sub_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b);
VTR_API void vtr_gmp___gmpz_ui_sub(vtr_mpz* r, uint32_t a, const vtr_mpz* b);

/* r := a b. */
VTR_API void vtr_gmp___gmpz_mul(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);
VTR_API void vtr_gmp___gmpz_mul_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b);
VTR_API void vtr_gmp___gmpz_mul_si(vtr_mpz* r, const vtr_mpz* a, int32_t b);

/* r := a 2^bits. */
VTR_API void vtr_gmp___gmpz_mul_2exp(vtr_mpz* r, const vtr_mpz* a, uint32_t bits);

/* r := r + a b. */
VTR_API void vtr_gmp___gmpz_addmul(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);
VTR_API void vtr_gmp___gmpz_addmul_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b);

/* r := r - a b. */
VTR_API void vtr_gmp___gmpz_submul(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);
VTR_API void vtr_gmp___gmpz_submul_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b);

/* clang-format off */
/* Division: q := n / d, rounded, and r := n - q d, in two different records. The first letter of a name
 * tells how q is rounded:
 *
 *                             7 / 2        -7 / 2      the sign of r
 *     tdiv   toward zero    3, r =  1    -3, r = -1    that of n
 *     cdiv   up             4, r = -1    -3, r = -1    opposite to that of d
 *     fdiv   down           3, r =  1    -4, r =  1    that of d
 */
/* clang-format on */
VTR_API void vtr_gmp___gmpz_tdiv_qr(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d);
VTR_API void vtr_gmp___gmpz_cdiv_qr(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d);
VTR_API void vtr_gmp___gmpz_fdiv_qr(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d);

/* Only the quotient n / d, rounded toward zero (t), up (c) or down (f). */
VTR_API void vtr_gmp___gmpz_tdiv_q(vtr_mpz* q, const vtr_mpz* n, const vtr_mpz* d);
VTR_API void vtr_gmp___gmpz_cdiv_q(vtr_mpz* q, const vtr_mpz* n, const vtr_mpz* d);
VTR_API void vtr_gmp___gmpz_fdiv_q(vtr_mpz* q, const vtr_mpz* n, const vtr_mpz* d);

/* Only the remainder n - q d that belongs to that quotient. */
VTR_API void vtr_gmp___gmpz_tdiv_r(vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d);
VTR_API void vtr_gmp___gmpz_cdiv_r(vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d);
VTR_API void vtr_gmp___gmpz_fdiv_r(vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d);

/* Quotient and remainder of a division by a word, rounded in the same ways. Answers |r|. */
VTR_API uint32_t vtr_gmp___gmpz_tdiv_qr_ui(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, uint32_t d);
VTR_API uint32_t vtr_gmp___gmpz_cdiv_qr_ui(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, uint32_t d);
VTR_API uint32_t vtr_gmp___gmpz_fdiv_qr_ui(vtr_mpz* q, vtr_mpz* r, const vtr_mpz* n, uint32_t d);

/* Only the quotient by a word. Answers the magnitude of the remainder. */
VTR_API uint32_t vtr_gmp___gmpz_tdiv_q_ui(vtr_mpz* q, const vtr_mpz* n, uint32_t d);
VTR_API uint32_t vtr_gmp___gmpz_cdiv_q_ui(vtr_mpz* q, const vtr_mpz* n, uint32_t d);
VTR_API uint32_t vtr_gmp___gmpz_fdiv_q_ui(vtr_mpz* q, const vtr_mpz* n, uint32_t d);

/* Only the remainder by a word. Answers |r|. */
VTR_API uint32_t vtr_gmp___gmpz_tdiv_r_ui(vtr_mpz* r, const vtr_mpz* n, uint32_t d);
VTR_API uint32_t vtr_gmp___gmpz_cdiv_r_ui(vtr_mpz* r, const vtr_mpz* n, uint32_t d);
VTR_API uint32_t vtr_gmp___gmpz_fdiv_r_ui(vtr_mpz* r, const vtr_mpz* n, uint32_t d);

/* Answers the magnitude of the remainder by a word, and stores nothing. */
VTR_API uint32_t vtr_gmp___gmpz_tdiv_ui(const vtr_mpz* n, uint32_t d);
VTR_API uint32_t vtr_gmp___gmpz_cdiv_ui(const vtr_mpz* n, uint32_t d);
VTR_API uint32_t vtr_gmp___gmpz_fdiv_ui(const vtr_mpz* n, uint32_t d);

/* q := n / 2^bits, rounded toward zero (t), up (c) or down (f). The last is the shift of two's complement. */
VTR_API void vtr_gmp___gmpz_tdiv_q_2exp(vtr_mpz* q, const vtr_mpz* n, uint32_t bits);
VTR_API void vtr_gmp___gmpz_cdiv_q_2exp(vtr_mpz* q, const vtr_mpz* n, uint32_t bits);
VTR_API void vtr_gmp___gmpz_fdiv_q_2exp(vtr_mpz* q, const vtr_mpz* n, uint32_t bits);

/* r := n - q 2^bits for that quotient. */
VTR_API void vtr_gmp___gmpz_tdiv_r_2exp(vtr_mpz* r, const vtr_mpz* n, uint32_t bits);
VTR_API void vtr_gmp___gmpz_cdiv_r_2exp(vtr_mpz* r, const vtr_mpz* n, uint32_t bits);
VTR_API void vtr_gmp___gmpz_fdiv_r_2exp(vtr_mpz* r, const vtr_mpz* n, uint32_t bits);

/* r := n modulo |d|, from 0 to |d| - 1. mod_ui answers r too. */
VTR_API void vtr_gmp___gmpz_mod(vtr_mpz* r, const vtr_mpz* n, const vtr_mpz* d);
VTR_API uint32_t vtr_gmp___gmpz_mod_ui(vtr_mpz* r, const vtr_mpz* n, uint32_t d);

/* q := n / d for a d that is known to divide n. If it does not, the first acts as tdiv_q and the second as
 * fdiv_q_ui, whose answer it gives. */
VTR_API void vtr_gmp___gmpz_divexact(vtr_mpz* q, const vtr_mpz* n, const vtr_mpz* d);
VTR_API uint32_t vtr_gmp___gmpz_divexact_ui(vtr_mpz* q, const vtr_mpz* n, uint32_t d);

/* 1 if d, or 2^bits, divides n, else 0. Zero divides only zero. */
VTR_API int32_t vtr_gmp___gmpz_divisible_p(const vtr_mpz* n, const vtr_mpz* d);
VTR_API int32_t vtr_gmp___gmpz_divisible_ui_p(const vtr_mpz* n, uint32_t d);
VTR_API int32_t vtr_gmp___gmpz_divisible_2exp_p(const vtr_mpz* n, uint32_t bits);

/* 1 if d, or 2^bits, divides a - c, else 0. */
VTR_API int32_t vtr_gmp___gmpz_congruent_p(const vtr_mpz* a, const vtr_mpz* c, const vtr_mpz* d);
VTR_API int32_t vtr_gmp___gmpz_congruent_ui_p(const vtr_mpz* a, uint32_t c, uint32_t d);
VTR_API int32_t vtr_gmp___gmpz_congruent_2exp_p(const vtr_mpz* a, const vtr_mpz* c, uint32_t bits);

/* The operations on bits see a number in two's complement, so a negative one goes on with ones for ever.
 * Position 0 is the lowest. This is their answer for a bit that is never found and for an infinite count. */
#define VTR_GMP_INFINITE UINT32_MAX

/* r := a and b, a or b, a exclusive-or b, bit by bit. */
VTR_API void vtr_gmp___gmpz_and(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);
VTR_API void vtr_gmp___gmpz_ior(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);
VTR_API void vtr_gmp___gmpz_xor(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);

/* r := a with every bit inverted, which is -a - 1. */
VTR_API void vtr_gmp___gmpz_com(vtr_mpz* r, const vtr_mpz* a);

/* Sets one bit of r to 1, or to 0. */
VTR_API void vtr_gmp___gmpz_setbit(vtr_mpz* r, uint32_t position);
VTR_API void vtr_gmp___gmpz_clrbit(vtr_mpz* r, uint32_t position);

/* One bit of a: 0 or 1. */
VTR_API int32_t vtr_gmp___gmpz_tstbit(const vtr_mpz* a, uint32_t position);

/* The position of the first 0, or the first 1, at or above `from`; VTR_GMP_INFINITE if there is none. */
VTR_API uint32_t vtr_gmp___gmpz_scan0(const vtr_mpz* a, uint32_t from);
VTR_API uint32_t vtr_gmp___gmpz_scan1(const vtr_mpz* a, uint32_t from);

/* The number of ones in a; VTR_GMP_INFINITE for a negative a. */
VTR_API uint32_t vtr_gmp___gmpz_popcount(const vtr_mpz* a);

/* The number of positions at which a and b differ; VTR_GMP_INFINITE if just one of them is negative. */
VTR_API uint32_t vtr_gmp___gmpz_hamdist(const vtr_mpz* a, const vtr_mpz* b);

/* g := the greatest common divisor of a and b, never negative, and 0 for two zeros. gcd_ui also answers it
 * if it fits a word, else 0; its g may be null. */
VTR_API void vtr_gmp___gmpz_gcd(vtr_mpz* g, const vtr_mpz* a, const vtr_mpz* b);
VTR_API uint32_t vtr_gmp___gmpz_gcd_ui(vtr_mpz* g, const vtr_mpz* a, uint32_t b);

/* The same g, with cofactors for which s a + t b = g; t may be null. If a and b have one limb each, the
 * cofactors are those of Euclid's algorithm. Otherwise s is the sign of a where a divides b or b is 0, and
 * else the least s that is not negative. */
VTR_API void vtr_gmp___gmpz_gcdext(vtr_mpz* g, vtr_mpz* s, vtr_mpz* t, const vtr_mpz* a, const vtr_mpz* b);

/* r := the least common multiple of a and b, never negative, and 0 if either is. */
VTR_API void vtr_gmp___gmpz_lcm(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);
VTR_API void vtr_gmp___gmpz_lcm_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b);

/* r := the inverse of a modulo |m|, from 1 to |m| - 1, with the answer 1. If there is none, the answer is 0
 * and r stays as it was. */
VTR_API int32_t vtr_gmp___gmpz_invert(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* m);

/* The Kronecker symbol (a / b): -1, 0 or 1. For an odd b > 0 it is Jacobi's, for an odd prime Legendre's. */
VTR_API int32_t vtr_gmp___gmpz_jacobi(const vtr_mpz* a, const vtr_mpz* b);
VTR_API int32_t vtr_gmp___gmpz_kronecker_si(const vtr_mpz* a, int32_t b);
VTR_API int32_t vtr_gmp___gmpz_kronecker_ui(const vtr_mpz* a, uint32_t b);
VTR_API int32_t vtr_gmp___gmpz_si_kronecker(int32_t a, const vtr_mpz* b);
VTR_API int32_t vtr_gmp___gmpz_ui_kronecker(uint32_t a, const vtr_mpz* b);

/* r := base^exponent, where 0^0 is 1. */
VTR_API void vtr_gmp___gmpz_pow_ui(vtr_mpz* r, const vtr_mpz* base, uint32_t exponent);
VTR_API void vtr_gmp___gmpz_ui_pow_ui(vtr_mpz* r, uint32_t base, uint32_t exponent);

/* r := base^exponent modulo |m|, from 0 to |m| - 1; powm_mary is another name for powm. An exponent of 0
 * gives 1 unless m is 1. A negative exponent raises the inverse of the base; if there is none, r stays as it
 * was. The time depends on the operands, so these are not for secrets. */
VTR_API void vtr_gmp___gmpz_powm(vtr_mpz* r, const vtr_mpz* base, const vtr_mpz* exponent, const vtr_mpz* m);
VTR_API void vtr_gmp___gmpz_powm_ui(vtr_mpz* r, const vtr_mpz* base, uint32_t exponent, const vtr_mpz* m);
VTR_API void vtr_gmp_mpz_powm_mary(vtr_mpz* r, const vtr_mpz* base, const vtr_mpz* exponent,
                                   const vtr_mpz* m);

/* r := the root of that degree, or the square root, of a, rounded down. Answers 1 if it is exact, else 0. An
 * even root of a negative number is 0 and not exact. */
VTR_API int32_t vtr_gmp___gmpz_root(vtr_mpz* r, const vtr_mpz* a, uint32_t degree);
VTR_API int32_t vtr_gmp___gmpz_sqrt(vtr_mpz* r, const vtr_mpz* a);

/* r := that square root, and remainder := a - r^2. */
VTR_API void vtr_gmp___gmpz_sqrtrem(vtr_mpz* r, vtr_mpz* remainder, const vtr_mpz* a);

/* 1 if a is x^k for an integer x and some k >= 2, or for k = 2; else 0. */
VTR_API int32_t vtr_gmp___gmpz_perfect_power_p(const vtr_mpz* a);
VTR_API int32_t vtr_gmp___gmpz_perfect_square_p(const vtr_mpz* a);

/* r := a / f^k for the largest k that leaves no remainder. Answers k, which is 0 for an a of 0 and for an f
 * of 0, 1 or -1. The answer is right for a k below 2^32, and so for every a of up to 2^32 bits. */
VTR_API uint32_t vtr_gmp___gmpz_remove(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* f);

/* r := n!. */
VTR_API void vtr_gmp___gmpz_fac_ui(vtr_mpz* r, uint32_t n);

/* r := the binomial coefficient n (n - 1) ... (n - k + 1) / k!, also for a negative n. */
VTR_API void vtr_gmp___gmpz_bin_ui(vtr_mpz* r, const vtr_mpz* n, uint32_t k);
VTR_API void vtr_gmp___gmpz_bin_uiui(vtr_mpz* r, uint32_t n, uint32_t k);

/* r := the Fibonacci number F(n) of 0, 1, 1, 2, 3, ..., and before := F(n - 1), where F(-1) is 1. */
VTR_API void vtr_gmp___gmpz_fib_ui(vtr_mpz* r, uint32_t n);
VTR_API void vtr_gmp___gmpz_fib2_ui(vtr_mpz* r, vtr_mpz* before, uint32_t n);

/* r := the Lucas number L(n) of 2, 1, 3, 4, 7, ..., and before := L(n - 1), where L(-1) is -1. */
VTR_API void vtr_gmp___gmpz_lucnum_ui(vtr_mpz* r, uint32_t n);
VTR_API void vtr_gmp___gmpz_lucnum2_ui(vtr_mpz* r, vtr_mpz* before, uint32_t n);

/* The number of digits of |a| in a base from 2 on; 1 for zero. It is exact if the base is a power of two, and
 * else perhaps one too many. Zero limbs that a caller has left on top of a are dropped from its size. */
VTR_API uint64_t vtr_gmp___gmpz_sizeinbase(const vtr_mpz* a, int32_t base);

/* Writes a as text, in upper case and with a terminating zero, and answers the text. The base is |base|, from
 * 2 to 36, or 10 for 0; for any other the answer is null. `text` has room for sizeinbase + 2 bytes, or is
 * null: then the answer is a new block, which the caller gives back to the free hook; free() would abort:
 *
 *     char* text = vtr_gmp___gmpz_get_str(NULL, 10, &x);
 *     vtr_gmp___gmp_free_func_ptr()(text, strlen(text) + 1); */
VTR_API char* vtr_gmp___gmpz_get_str(char* text, int32_t base, const vtr_mpz* a);

/* r := the number in `text`: blanks, perhaps a sign, digits in either case, blanks. Base 0 means 16 after
 * "0x", 8 after "0" and else 10. Answers 0, or -1 for a failure: blanks alone and a lack of memory leave r as
 * it was, and after a wrong character r is the value of the digits behind the last wrong one. init_set_str
 * initialises r first. */
VTR_API int32_t vtr_gmp___gmpz_set_str(vtr_mpz* r, const char* text, uint32_t base);
VTR_API int32_t vtr_gmp___gmpz_init_set_str(vtr_mpz* r, const char* text, uint32_t base);

/* Writes the text of get_str to a stream, or for null to stdout. Answers the number of bytes, or 0 after a
 * failure. */
VTR_API size_t vtr_gmp___gmpz_out_str(FILE* stream, int32_t base, const vtr_mpz* a);

/* Skips white space in a stream, or for null in stdin, and hands a sign and all letters and digits that
 * follow to set_str. Answers the number of bytes read, or 0 after a failure. */
VTR_API size_t vtr_gmp___gmpz_inp_str(vtr_mpz* r, FILE* stream, int32_t base);

/* Prints "num / den", or num alone if den is 1, in 16 hexadecimal digits a limb whatever the base. Answers
 * 0. */
VTR_API int32_t vtr_gmp___gmpq_out_str(FILE* stream, int32_t base, const vtr_mpq* q);

/* For the `order` of the words in an array, and the `endian` order of the bytes in a word. An endian of 0
 * also puts the most significant byte first; any other value puts the least significant part first. */
enum { VTR_GMP_MOST_SIGNIFICANT_FIRST = 1, VTR_GMP_LEAST_SIGNIFICANT_FIRST = -1 };

/* r := the number, never negative, in `count` words of `size` bytes each. The top `nails` bits of each word
 * are ignored. */
VTR_API void vtr_gmp___gmpz_import(vtr_mpz* r, uint64_t count, int32_t order, int32_t size, int32_t endian,
                                   uint64_t nails, const void* words);

/* Writes |a| as such words, with zeros in the nails, and answers `words`. *count, unless count is null,
 * becomes their number: the bits of |a| over 8 size - nails, rounded up. For null `words` and an a other than
 * 0 the answer is a new block of *count times size bytes, to be given back like that of get_str. */
VTR_API void* vtr_gmp___gmpz_export(void* words, uint64_t* count, int32_t order, int32_t size, int32_t endian,
                                    uint64_t nails, const vtr_mpz* a);

/* All memory comes through three hooks. The allocate hook may answer null. A block is freed with the size
 * that it was asked for. The library itself never calls the reallocate hook. */
typedef void* vtr_gmp_allocate(size_t size);
typedef void* vtr_gmp_reallocate(void* block, size_t old_size, size_t new_size);
typedef void vtr_gmp_free(void* block, size_t size);

/* Sets the hooks for the whole process; null chooses the default. No record may be initialised, and no other
 * thread at work on integers, at that moment. */
VTR_API void vtr_gmp___gmp_set_memory_functions(vtr_gmp_allocate* allocate, vtr_gmp_reallocate* reallocate,
                                                vtr_gmp_free* release);

/* The hooks that are set. */
VTR_API vtr_gmp_allocate* vtr_gmp___gmp_allocate_func_ptr(void);
VTR_API vtr_gmp_reallocate* vtr_gmp___gmp_reallocate_func_ptr(void);
VTR_API vtr_gmp_free* vtr_gmp___gmp_free_func_ptr(void);

/* The default hooks: blocks from the memory service on 32-byte boundaries, or null. A block knows its own
 * size, so old_size and the size of a block to be freed are not used. A reallocation that fails leaves the
 * old block as it was. */
VTR_API void* vtr_gmp___gmp_default_allocate(size_t size);
VTR_API void* vtr_gmp___gmp_default_reallocate(void* block, size_t old_size, size_t new_size);
VTR_API void vtr_gmp___gmp_default_free(void* block, size_t size);

/* One temporary block for the whole process, from the default hooks. imptmpfree and imptmpmark both release
 * it, if there is one; a second imptmpmalloc before that does not. */
VTR_API void* vtr_gmp__imptmpmalloc(size_t size);
VTR_API void vtr_gmp__imptmpfree(void);
VTR_API void vtr_gmp__imptmpmark(void);

/* The rest works on bare arrays of limbs, the least significant first, which have no sign and never grow. */

/* r := a + b, and r := a - b, in n limbs; r may be a. Answers the carry or borrow, or b for n < 1. */
VTR_API vtr_limb vtr_gmp___gmpn_add_1(vtr_limb* r, const vtr_limb* a, int32_t n, vtr_limb b);
VTR_API vtr_limb vtr_gmp___gmpn_sub_1(vtr_limb* r, const vtr_limb* a, int32_t n, vtr_limb b);

/* r := a + b, and r := a - b, all of n limbs; r may be a or b. Answers the carry or borrow. */
VTR_API vtr_limb vtr_gmp___gmpn_add_n(vtr_limb* r, const vtr_limb* a, const vtr_limb* b, int32_t n);
VTR_API vtr_limb vtr_gmp___gmpn_sub_n(vtr_limb* r, const vtr_limb* a, const vtr_limb* b, int32_t n);

/* r := r + a b, and r := r - a b, in n limbs; r may be a. Answers the limb that is carried or borrowed. */
VTR_API vtr_limb vtr_gmp___gmpn_addmul_1(vtr_limb* r, const vtr_limb* a, int32_t n, vtr_limb b);
VTR_API vtr_limb vtr_gmp___gmpn_submul_1(vtr_limb* r, const vtr_limb* a, int32_t n, vtr_limb b);

/* The sign of a - b for two arrays of n limbs: -1, 0 or 1. */
VTR_API int32_t vtr_gmp___gmpn_cmp(const vtr_limb* a, const vtr_limb* b, int32_t n);

/* r := a b in 2 n, or an + bn, limbs that overlap neither factor. A count may be 0. These cannot fail:
 * without memory they are only slower. mul_basecase answers the top limb of r, or 0 if a count is 0. */
VTR_API void vtr_gmp___gmpn_mul_n(vtr_limb* r, const vtr_limb* a, const vtr_limb* b, int32_t n);
VTR_API void vtr_gmp___gmpn_mul(vtr_limb* r, const vtr_limb* a, int32_t an, const vtr_limb* b, int32_t bn);
VTR_API vtr_limb vtr_gmp_mpn_mul_basecase(vtr_limb* r, const vtr_limb* a, int32_t an, const vtr_limb* b,
                                          int32_t bn);

/* Answers the remainder of the n limbs of a by d. divmod_1 also writes n limbs of the quotient; q may be a.
 */
VTR_API vtr_limb vtr_gmp_mpn_divmod_1(vtr_limb* q, const vtr_limb* a, int32_t n, vtr_limb d);
VTR_API vtr_limb vtr_gmp_mpn_mod_1(const vtr_limb* a, int32_t n, vtr_limb d);

/* Adds to a[0] and carries as far as it takes; the caller knows that the sum fits. Answers 1. */
VTR_API int32_t vtr_gmp_mpn_incr_u(vtr_limb* a, vtr_limb increment);

/* The Jacobi symbol (a / b) for an odd b: -1, 0 or 1, and 0 for every a of 0. */
VTR_API int32_t vtr_gmp_mpn_jacobi_base(vtr_limb a, vtr_limb b);

/* The position of the first 0, or the first 1, at or above `from` in n limbs, which go on with zeros;
 * VTR_GMP_INFINITE if there is no such 1. */
VTR_API uint32_t vtr_gmp_vtr_gmp_scan0(const vtr_limb* a, int32_t n, uint32_t from);
VTR_API uint32_t vtr_gmp_vtr_gmp_scan1(const vtr_limb* a, int32_t n, uint32_t from);

/* (*high, *low) := (a_high, a_low) + (b_high, b_low) modulo 2^128. */
VTR_API void vtr_gmp_mpl_add_ssaaaa(vtr_limb* high, vtr_limb* low, vtr_limb a_high, vtr_limb a_low,
                                    vtr_limb b_high, vtr_limb b_low);

/* The product of two limbs: its high limb goes to *high, its low limb is the answer. */
VTR_API vtr_limb vtr_gmp_mpl_umul_ppmm(vtr_limb* high, vtr_limb a, vtr_limb b);

#endif
