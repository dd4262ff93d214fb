/* Signed integers of any length.
 *
 * A record is initialised before its first use and cleared after its last. Results come first, and a
 * result may be one of the operands. Words (_ui, _si), bit counts and positions have 32 bits.
 *
 * When memory is short, or a result would have 2^31 limbs, the result records keep their values and the
 * answer, if there is one, is 0. A product only needs room for itself. A divisor, modulus or degree of
 * zero gives the result 0. */
#ifndef VTR_GMP_H
#define VTR_GMP_H

#include <stdio.h>
#include <vtr/types.h>

typedef uint64_t vtr_limb;

typedef struct vtr_mpz {
    int32_t alloc;   /* limbs in the block, at least 8 */
    int32_t size;    /* limbs in use, with the sign of the number */
    vtr_limb* limbs; /* the least significant first */
} vtr_mpz;

typedef struct vtr_mpq {
    vtr_mpz num, den;
} vtr_mpq;

/* All memory comes through three hooks; null chooses the default. A block is freed with the size that it
 * was asked for. The library never calls the second hook. */
typedef void* vtr_gmp_allocate(size_t size);
typedef void* vtr_gmp_reallocate(void* block, size_t old_size, size_t new_size);
typedef void vtr_gmp_free(void* block, size_t size);
VTR_API void vtr_gmp___gmp_set_memory_functions(vtr_gmp_allocate*, vtr_gmp_reallocate*, vtr_gmp_free*);
VTR_API vtr_gmp_allocate* vtr_gmp___gmp_allocate_func_ptr(void);
VTR_API vtr_gmp_reallocate* vtr_gmp___gmp_reallocate_func_ptr(void);
VTR_API vtr_gmp_free* vtr_gmp___gmp_free_func_ptr(void);
VTR_API vtr_gmp_allocate vtr_gmp___gmp_default_allocate;
VTR_API vtr_gmp_reallocate vtr_gmp___gmp_default_reallocate;
VTR_API vtr_gmp_free vtr_gmp___gmp_default_free;

/* One temporary block for the whole process, and two names for releasing it. */
VTR_API void* vtr_gmp__imptmpmalloc(size_t size);
VTR_API void vtr_gmp__imptmpfree(void);
VTR_API void vtr_gmp__imptmpmark(void);

/* VTR_MPZ(add) is vtr_gmp___gmpz_add. */
#define VTR_MPZ(name) vtr_gmp___gmpz_##name

/* Records. realloc cuts a value to so many limbs; realloc2 makes one that does not fit zero. */
VTR_API void VTR_MPZ(init)(vtr_mpz* r);
VTR_API void VTR_MPZ(init2)(vtr_mpz* r, uint32_t bits);
VTR_API void VTR_MPZ(array_init)(vtr_mpz* first, uint64_t count, uint32_t bits);
VTR_API void VTR_MPZ(clear)(vtr_mpz* r);
VTR_API int32_t VTR_MPZ(realloc)(vtr_mpz* r, int32_t limbs);
VTR_API void VTR_MPZ(realloc2)(vtr_mpz* r, uint32_t bits);
VTR_API void VTR_MPZ(swap)(vtr_mpz* a, vtr_mpz* b);

/* Setting, with or without initialising first. A double is rounded to the nearest integer, ties to even;
 * one that is not finite changes nothing. */
#define VTR_FOR_SOURCES(X) X(set, const vtr_mpz*) X(set_ui, uint32_t) X(set_si, int32_t) X(set_d, double)
#define VTR_DECLARE(name, Source) \
    VTR_API void VTR_MPZ(name)(vtr_mpz * r, Source a), VTR_MPZ(init_##name)(vtr_mpz * r, Source a);
VTR_FOR_SOURCES(VTR_DECLARE)
#undef VTR_DECLARE

/* Getting: the low 32 bits of the magnitude, for _si with the sign applied; a double cut toward zero, for
 * _2exp between 0.5 and 1 times 2^exponent. */
VTR_API uint32_t VTR_MPZ(get_ui)(const vtr_mpz* a);
VTR_API int32_t VTR_MPZ(get_si)(const vtr_mpz* a);
VTR_API double VTR_MPZ(get_d)(const vtr_mpz* a);
VTR_API double VTR_MPZ(get_d_2exp)(int32_t* exponent, const vtr_mpz* a);
VTR_API vtr_limb VTR_MPZ(getlimbn)(const vtr_mpz* a, int32_t index);
VTR_API int32_t VTR_MPZ(size)(const vtr_mpz* a);
VTR_API int32_t VTR_MPZ(sgn)(const vtr_mpz* a);

/* Whether the value lies in the range of a type; long has 32 bits. */
/* clang-format off */
#define VTR_FOR_RANGES(X)                                 \
    X(sint, int32_t) X(slong, int32_t) X(sshort, int16_t) \
    X(uint, uint32_t) X(ulong, uint32_t) X(ushort, uint16_t)
/* clang-format on */
#define VTR_DECLARE(name, Type) VTR_API int32_t VTR_MPZ(fits_##name##_p)(const vtr_mpz* a);
VTR_FOR_RANGES(VTR_DECLARE)
#undef VTR_DECLARE

/* -1, 0 or 1. NaN and subnormal doubles count as zero. */
VTR_API int32_t VTR_MPZ(cmp)(const vtr_mpz*a, const vtr_mpz*b),
    VTR_MPZ(cmpabs)(const vtr_mpz*a, const vtr_mpz*b);
VTR_API int32_t VTR_MPZ(cmp_ui)(const vtr_mpz*a, uint32_t b), VTR_MPZ(cmpabs_ui)(const vtr_mpz*a, uint32_t b);
VTR_API int32_t VTR_MPZ(cmp_d)(const vtr_mpz*a, double b), VTR_MPZ(cmpabs_d)(const vtr_mpz*a, double b);
VTR_API int32_t VTR_MPZ(cmp_si)(const vtr_mpz* a, int32_t b);

/* The shapes that most operations have. */
typedef void vtr_mpz_unary(vtr_mpz* r, const vtr_mpz* a);
typedef void vtr_mpz_binary(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b);
typedef void vtr_mpz_with_word(vtr_mpz* r, const vtr_mpz* a, uint32_t b);

/* Arithmetic. addmul and submul change r by a b; mul_2exp multiplies by 2^b. */
VTR_API vtr_mpz_unary VTR_MPZ(neg), VTR_MPZ(abs);
VTR_API vtr_mpz_binary VTR_MPZ(add), VTR_MPZ(sub), VTR_MPZ(mul), VTR_MPZ(addmul), VTR_MPZ(submul);
VTR_API vtr_mpz_with_word VTR_MPZ(add_ui), VTR_MPZ(sub_ui), VTR_MPZ(mul_ui), VTR_MPZ(addmul_ui),
    VTR_MPZ(submul_ui), VTR_MPZ(mul_2exp);
VTR_API void VTR_MPZ(ui_sub)(vtr_mpz* r, uint32_t a, const vtr_mpz* b);
VTR_API void VTR_MPZ(mul_si)(vtr_mpz* r, const vtr_mpz* a, int32_t b);

/* Division with the quotient q truncated (t), rounded up (c) or rounded down (f), and r = n - q d. The
 * divisor is a record, a word or 2^word. With a word the answer is |r|. */
typedef uint32_t vtr_mpz_word_division(vtr_mpz* result, const vtr_mpz* n, uint32_t d);
#define VTR_FOR_ROUNDINGS(X) X(t, truncated) X(c, ceiling) X(f, floor)
#define VTR_DECLARE(x, rounding)                                                                    \
    VTR_API void VTR_MPZ(x##div_qr)(vtr_mpz * q, vtr_mpz * r, const vtr_mpz* n, const vtr_mpz* d);  \
    VTR_API vtr_mpz_binary VTR_MPZ(x##div_q), VTR_MPZ(x##div_r);                                    \
    VTR_API uint32_t VTR_MPZ(x##div_qr_ui)(vtr_mpz * q, vtr_mpz * r, const vtr_mpz* n, uint32_t d); \
    VTR_API vtr_mpz_word_division VTR_MPZ(x##div_q_ui), VTR_MPZ(x##div_r_ui);                       \
    VTR_API uint32_t VTR_MPZ(x##div_ui)(const vtr_mpz* n, uint32_t d);                              \
    VTR_API vtr_mpz_with_word VTR_MPZ(x##div_q_2exp), VTR_MPZ(x##div_r_2exp);
VTR_FOR_ROUNDINGS(VTR_DECLARE)
#undef VTR_DECLARE

/* The remainder that is never negative, and the quotient where it is known to be exact. */
VTR_API vtr_mpz_binary VTR_MPZ(mod), VTR_MPZ(divexact);
VTR_API vtr_mpz_word_division VTR_MPZ(mod_ui), VTR_MPZ(divexact_ui);

/* Whether d, or 2^d, divides n, or a - c. Zero divides only zero. */
VTR_API int32_t VTR_MPZ(divisible_p)(const vtr_mpz* n, const vtr_mpz* d);
VTR_API int32_t VTR_MPZ(divisible_ui_p)(const vtr_mpz*n, uint32_t d),
    VTR_MPZ(divisible_2exp_p)(const vtr_mpz*n, uint32_t d);
VTR_API int32_t VTR_MPZ(congruent_p)(const vtr_mpz* a, const vtr_mpz* c, const vtr_mpz* d);
VTR_API int32_t VTR_MPZ(congruent_ui_p)(const vtr_mpz* a, uint32_t c, uint32_t d);
VTR_API int32_t VTR_MPZ(congruent_2exp_p)(const vtr_mpz* a, const vtr_mpz* c, uint32_t d);

/* Bits, in two's complement. A search that finds nothing and a count that is infinite give UINT32_MAX. */
VTR_API vtr_mpz_binary VTR_MPZ(and), VTR_MPZ(ior), VTR_MPZ(xor);
VTR_API vtr_mpz_unary VTR_MPZ(com);
VTR_API void VTR_MPZ(setbit)(vtr_mpz*r, uint32_t position), VTR_MPZ(clrbit)(vtr_mpz*r, uint32_t position);
VTR_API int32_t VTR_MPZ(tstbit)(const vtr_mpz* a, uint32_t position);
VTR_API uint32_t VTR_MPZ(scan0)(const vtr_mpz*a, uint32_t from),
    VTR_MPZ(scan1)(const vtr_mpz*a, uint32_t from);
VTR_API uint32_t VTR_MPZ(popcount)(const vtr_mpz* a);
VTR_API uint32_t VTR_MPZ(hamdist)(const vtr_mpz* a, const vtr_mpz* b);

/* Common divisors and multiples, never negative. gcd_ui answers the result if it fits, else 0; its g may
 * be null. gcdext makes s a + t b = g; its t may be null. */
VTR_API vtr_mpz_binary VTR_MPZ(gcd), VTR_MPZ(lcm);
VTR_API vtr_mpz_with_word VTR_MPZ(lcm_ui);
VTR_API uint32_t VTR_MPZ(gcd_ui)(vtr_mpz* g, const vtr_mpz* a, uint32_t b);
VTR_API void VTR_MPZ(gcdext)(vtr_mpz* g, vtr_mpz* s, vtr_mpz* t, const vtr_mpz* a, const vtr_mpz* b);

/* 1, and the inverse of a between 1 and |m| - 1; or 0, and r as it was. */
VTR_API int32_t VTR_MPZ(invert)(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* m);

/* The Kronecker symbol (a / b). */
VTR_API int32_t VTR_MPZ(jacobi)(const vtr_mpz* a, const vtr_mpz* b);
VTR_API int32_t VTR_MPZ(kronecker_si)(const vtr_mpz*a, int32_t b),
    VTR_MPZ(kronecker_ui)(const vtr_mpz*a, uint32_t b);
VTR_API int32_t VTR_MPZ(si_kronecker)(int32_t a, const vtr_mpz*b),
    VTR_MPZ(ui_kronecker)(uint32_t a, const vtr_mpz*b);

/* Powers, and powers modulo |m|. A negative exponent raises the inverse; if there is none, r stays. The
 * time depends on the operands, so they are not for secrets. */
VTR_API vtr_mpz_with_word VTR_MPZ(pow_ui);
VTR_API void VTR_MPZ(ui_pow_ui)(vtr_mpz* r, uint32_t base, uint32_t exponent);
typedef void vtr_mpz_modular_power(vtr_mpz* r, const vtr_mpz* base, const vtr_mpz* exponent,
                                   const vtr_mpz* m);
VTR_API vtr_mpz_modular_power VTR_MPZ(powm), vtr_gmp_mpz_powm_mary;
VTR_API void VTR_MPZ(powm_ui)(vtr_mpz* r, const vtr_mpz* base, uint32_t exponent, const vtr_mpz* m);

/* Roots, rounded down; the answer says whether it is exact. An even root of a negative number is 0. */
VTR_API int32_t VTR_MPZ(root)(vtr_mpz* r, const vtr_mpz* a, uint32_t degree);
VTR_API int32_t VTR_MPZ(sqrt)(vtr_mpz* r, const vtr_mpz* a);
VTR_API void VTR_MPZ(sqrtrem)(vtr_mpz* r, vtr_mpz* remainder, const vtr_mpz* a);
VTR_API int32_t VTR_MPZ(perfect_power_p)(const vtr_mpz*a), VTR_MPZ(perfect_square_p)(const vtr_mpz*a);

/* a without its factors f, and their number; none for an a of 0 and an f of 0, 1 or -1. */
VTR_API uint32_t VTR_MPZ(remove)(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* f);

/* Factorials, binomial coefficients, Fibonacci and Lucas numbers; `before` is number n - 1. */
VTR_API void VTR_MPZ(fac_ui)(vtr_mpz*r, uint32_t n), VTR_MPZ(fib_ui)(vtr_mpz*r, uint32_t n),
    VTR_MPZ(lucnum_ui)(vtr_mpz*r, uint32_t n);
VTR_API void VTR_MPZ(fib2_ui)(vtr_mpz*r, vtr_mpz*before, uint32_t n),
    VTR_MPZ(lucnum2_ui)(vtr_mpz*r, vtr_mpz*before, uint32_t n);
VTR_API vtr_mpz_with_word VTR_MPZ(bin_ui);
VTR_API void VTR_MPZ(bin_uiui)(vtr_mpz* r, uint32_t n, uint32_t k);

/* The digits of the magnitude: exact for a power of two as base, else perhaps one too many. */
VTR_API uint64_t VTR_MPZ(sizeinbase)(const vtr_mpz* a, int32_t base);

/* Text in upper case, in the base |base| from 2 to 36, or 10 for 0; null for any other. `text` has room for
 * sizeinbase + 2 bytes, or is null for a block of exactly the right size from the allocate hook. */
VTR_API char* VTR_MPZ(get_str)(char* text, int32_t base, const vtr_mpz* a);

/* Blanks around the number are skipped. Base 0 is 16 after 0x, 8 after 0, else 10. Answers 0, or -1 for no
 * text, no memory or a wrong character; then r is the value of the digits behind the last wrong one. */
VTR_API int32_t VTR_MPZ(set_str)(vtr_mpz*r, const char*text, uint32_t base),
    VTR_MPZ(init_set_str)(vtr_mpz*r, const char*text, uint32_t base);

/* The same on a stream, by default the standard one. Reading skips white space and takes a sign and all
 * letters and digits that follow. The answer is the number of bytes, or 0 after a failure. */
VTR_API size_t VTR_MPZ(out_str)(FILE* stream, int32_t base, const vtr_mpz* a);
VTR_API size_t VTR_MPZ(inp_str)(vtr_mpz* r, FILE* stream, int32_t base);

/* Prints "num / den", or num alone over 1, in 16 hexadecimal digits a limb whatever the base. Answers 0. */
VTR_API int32_t vtr_gmp___gmpq_out_str(FILE* stream, int32_t base, const vtr_mpq* q);

/* The magnitude as `count` words of `size` bytes, whose top `nails` bits are unused. Order 1 puts the most
 * significant word first; endian 1 and 0 the most significant byte. Null `words` are allocated. */
VTR_API void VTR_MPZ(import)(vtr_mpz* r, uint64_t count, int32_t order, int32_t size, int32_t endian,
                             uint64_t nails, const void* words);
VTR_API void* VTR_MPZ(export)(void* words, uint64_t* count, int32_t order, int32_t size, int32_t endian,
                              uint64_t nails, const vtr_mpz* a);

/* Arrays of n limbs. The answer is the carry or borrow. r may be an operand, except in a product. */
#define VTR_MPN(name) vtr_gmp___gmpn_##name
typedef vtr_limb vtr_mpn_with_limb(vtr_limb* r, const vtr_limb* a, int32_t n, vtr_limb b);
typedef vtr_limb vtr_mpn_binary(vtr_limb* r, const vtr_limb* a, const vtr_limb* b, int32_t n);
VTR_API vtr_mpn_with_limb VTR_MPN(add_1), VTR_MPN(sub_1), VTR_MPN(addmul_1), VTR_MPN(submul_1);
VTR_API vtr_mpn_binary VTR_MPN(add_n), VTR_MPN(sub_n);
VTR_API int32_t VTR_MPN(cmp)(const vtr_limb* a, const vtr_limb* b, int32_t n);
VTR_API void VTR_MPN(mul_n)(vtr_limb* r, const vtr_limb* a, const vtr_limb* b, int32_t n);
VTR_API void VTR_MPN(mul)(vtr_limb* r, const vtr_limb* a, int32_t an, const vtr_limb* b, int32_t bn);
/* Answers the top limb of the product. */
VTR_API vtr_limb vtr_gmp_mpn_mul_basecase(vtr_limb* r, const vtr_limb* a, int32_t an, const vtr_limb* b,
                                          int32_t bn);
/* These answer the remainder. */
VTR_API vtr_mpn_with_limb vtr_gmp_mpn_divmod_1;
VTR_API vtr_limb vtr_gmp_mpn_mod_1(const vtr_limb* a, int32_t n, vtr_limb d);
/* Adds to a[0] and carries as far as it takes. Answers 1. */
VTR_API int32_t vtr_gmp_mpn_incr_u(vtr_limb* a, vtr_limb increment);
/* The Jacobi symbol for an odd b; 0 for an a of 0. */
VTR_API int32_t vtr_gmp_mpn_jacobi_base(vtr_limb a, vtr_limb b);
/* The first 0 or 1 from a position on. */
VTR_API uint32_t vtr_gmp_vtr_gmp_scan0(const vtr_limb*a, int32_t n, uint32_t from),
    vtr_gmp_vtr_gmp_scan1(const vtr_limb*a, int32_t n, uint32_t from);
/* A sum of numbers of two limbs; and the product of two limbs, whose low half is the answer. */
VTR_API void vtr_gmp_mpl_add_ssaaaa(vtr_limb* high, vtr_limb* low, vtr_limb a_high, vtr_limb a_low,
                                    vtr_limb b_high, vtr_limb b_low);
VTR_API vtr_limb vtr_gmp_mpl_umul_ppmm(vtr_limb* high, vtr_limb a, vtr_limb b);

#endif
