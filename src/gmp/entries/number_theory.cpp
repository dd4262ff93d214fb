// The exported common divisors, symbols, powers, roots and combinatorial numbers. Each is one Attempt, whose
// results are delivered at the end.
#include "gmp/number_theory.hpp"

#include "gmp/results.hpp"

using namespace vtr;
using namespace vtr::gmp;

namespace {

// r := compute(operands)
template <class... T>
void assign_result(vtr_mpz* r, Integer (*compute)(T...), std::type_identity_t<T>... operands) {
    // The types T come from compute alone, so each record or word is converted to the parameter
    // type compute expects. The result is a separate Integer, so r may also be an operand.
    const Attempt attempt;
    deliver(r, compute(operands...));
}

int32_t answer_symbol(View a, View b) {
    const Attempt attempt;
    // The symbol passes through the Attempt on its way out, since no record takes a result here.
    return attempt.answer(kronecker(a, b));
}

void assign_modular_power(vtr_mpz* r, View base, View exponent, View m) {
    const Attempt attempt;
    const std::optional<Integer> result = modular_power(base, exponent, m);
    // If there is no result, r keeps its old value.
    if (result) deliver(r, *result);
}

void assign_neighbours(vtr_mpz* r, vtr_mpz* before, Neighbours (*sequence)(uint32_t), uint32_t n) {
    const Attempt attempt;
    const Neighbours found = sequence(n);
    // Both numbers come from one calculation and are delivered together. A null before means that
    // the neighbour is not wanted.
    deliver({{r, found.number}, {before, found.before}});
}

}  // namespace

void vtr_gmp___gmpz_gcd(vtr_mpz* g, const vtr_mpz* a, const vtr_mpz* b) { assign_result(g, gcd, a, b); }

uint32_t vtr_gmp___gmpz_gcd_ui(vtr_mpz* g, const vtr_mpz* a, uint32_t b) {
    const Attempt attempt;
    const Integer divisor = gcd(a, b);
    // The divisor is stored first, so g receives it even if it is too large for the answer. That
    // can happen when b is 0, as the divisor is then the magnitude of a. An answer of 0 means that
    // it does not fit in 32 bits or could not be stored.
    if (!deliver(g, divisor) || divisor > UINT32_MAX) return 0;
    return divisor.view()[0];
}

void vtr_gmp___gmpz_gcdext(vtr_mpz* g, vtr_mpz* s, vtr_mpz* t, const vtr_mpz* a, const vtr_mpz* b) {
    const Attempt attempt;
    const Bezout found = extended_gcd(a, b);
    // The three results satisfy g = a s + b t, and they are delivered together so that any of the
    // records may also be an operand.
    deliver({{g, found.g}, {s, found.s}, {t, found.t}});
}

void vtr_gmp___gmpz_lcm(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b) { assign_result(r, lcm, a, b); }
void vtr_gmp___gmpz_lcm_ui(vtr_mpz* r, const vtr_mpz* a, uint32_t b) { assign_result(r, lcm, a, b); }

int32_t vtr_gmp___gmpz_invert(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* m) {
    const Attempt attempt;
    // This stays false if no scratch memory can be had and the function below never runs.
    bool is_delivered = false;
    with_scratch<ordinary_limbs + 1>(room_for_inverse(m), [&](Limb* scratch) {
        const std::optional<View> inverse = write_inverse(scratch, a, m);
        // The inverse lies in scratch memory and must be delivered before that is given up. Modulo
        // 7 the inverse of 3 is 5, and the answer is 1. Modulo 4 the number 2 has none, so r is
        // left alone and the answer is 0.
        is_delivered = inverse && deliver(r, *inverse);
    });
    return is_delivered;
}

int32_t vtr_gmp___gmpz_jacobi(const vtr_mpz* a, const vtr_mpz* b) { return answer_symbol(a, b); }
int32_t vtr_gmp___gmpz_kronecker_si(const vtr_mpz* a, int32_t b) { return answer_symbol(a, b); }
int32_t vtr_gmp___gmpz_kronecker_ui(const vtr_mpz* a, uint32_t b) { return answer_symbol(a, b); }
int32_t vtr_gmp___gmpz_si_kronecker(int32_t a, const vtr_mpz* b) { return answer_symbol(a, b); }
int32_t vtr_gmp___gmpz_ui_kronecker(uint32_t a, const vtr_mpz* b) { return answer_symbol(a, b); }

void vtr_gmp___gmpz_pow_ui(vtr_mpz* r, const vtr_mpz* base, uint32_t exponent) {
    // The base is converted to the operand type of power, so this entry and the one for two words
    // share one calculation.
    assign_result(r, power, base, exponent);
}
void vtr_gmp___gmpz_ui_pow_ui(vtr_mpz* r, uint32_t base, uint32_t exponent) {
    assign_result(r, power, base, exponent);
}

void vtr_gmp___gmpz_powm(vtr_mpz* r, const vtr_mpz* base, const vtr_mpz* exponent, const vtr_mpz* m) {
    assign_modular_power(r, base, exponent, m);
}
void vtr_gmp___gmpz_powm_ui(vtr_mpz* r, const vtr_mpz* base, uint32_t exponent, const vtr_mpz* m) {
    assign_modular_power(r, base, exponent, m);
}
// The same calculation as for the other two modular powers, with the same treatment of a missing
// result.
void vtr_gmp_mpz_powm_mary(vtr_mpz* r, const vtr_mpz* base, const vtr_mpz* exponent, const vtr_mpz* m) {
    assign_modular_power(r, base, exponent, m);
}

int32_t vtr_gmp___gmpz_root(vtr_mpz* r, const vtr_mpz* a, uint32_t degree) {
    const Attempt attempt;
    const Root found = root(a, degree);
    // The answer is 1 only if the root was stored and is exact. The cube root of 27 gives 3 and 1,
    // while 30 gives 3 and 0.
    return deliver(r, found.value) && found.is_exact;
}

// The answer tells whether a is a perfect square, as it does for any exact root.
int32_t vtr_gmp___gmpz_sqrt(vtr_mpz* r, const vtr_mpz* a) { return vtr_gmp___gmpz_root(r, a, 2); }

void vtr_gmp___gmpz_sqrtrem(vtr_mpz* r, vtr_mpz* remainder, const vtr_mpz* a) {
    const Attempt attempt;
    const SquareRoot found = square_root(a);
    // The results satisfy a = value^2 + remainder: 17 gives 4 and 1.
    deliver({{r, found.value}, {remainder, found.remainder}});
}

int32_t vtr_gmp___gmpz_perfect_power_p(const vtr_mpz* a) {
    const Attempt attempt;
    return attempt.answer(is_perfect_power(a));
}

int32_t vtr_gmp___gmpz_perfect_square_p(const vtr_mpz* a) {
    const Attempt attempt;
    // Only a yes or no is needed, so no root is delivered.
    return attempt.answer(is_power(a, 2));
}

uint32_t vtr_gmp___gmpz_remove(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* f) {
    const Attempt attempt;
    const Removal removal = remove_factors(a, f);
    // Removing 2 from 24 leaves 3 and answers 3, the number of factors taken out. If the rest
    // cannot be stored, the answer is 0, so the count never describes a result that r lacks.
    return deliver(r, removal.rest) ? removal.count : 0;
}

void vtr_gmp___gmpz_fac_ui(vtr_mpz* r, uint32_t n) { assign_result(r, factorial, n); }
void vtr_gmp___gmpz_bin_ui(vtr_mpz* r, const vtr_mpz* n, uint32_t k) { assign_result(r, binomial, n, k); }
// The word n is converted to the same operand type as a record, so both binomials run the same
// code.
void vtr_gmp___gmpz_bin_uiui(vtr_mpz* r, uint32_t n, uint32_t k) { assign_result(r, binomial, n, k); }

void vtr_gmp___gmpz_fib_ui(vtr_mpz* r, uint32_t n) { assign_neighbours(r, nullptr, fibonacci, n); }
// For n = 10 this gives 55 in r and 34 in before.
void vtr_gmp___gmpz_fib2_ui(vtr_mpz* r, vtr_mpz* before, uint32_t n) {
    assign_neighbours(r, before, fibonacci, n);
}
void vtr_gmp___gmpz_lucnum_ui(vtr_mpz* r, uint32_t n) { assign_neighbours(r, nullptr, lucas, n); }
// For n = 5 this gives 11 in r and 7 in before.
void vtr_gmp___gmpz_lucnum2_ui(vtr_mpz* r, vtr_mpz* before, uint32_t n) {
    assign_neighbours(r, before, lucas, n);
}
