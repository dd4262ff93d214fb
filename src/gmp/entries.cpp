// The exported operations on integers. Each that may need memory is one Attempt.
#include <cmath>
#include <cstdio>
#include <functional>

#include "gmp/bits.hpp"
#include "gmp/conversions.hpp"
#include "gmp/number_theory.hpp"
#include "gmp/results.hpp"

using namespace vtr;
using namespace vtr::gmp;

namespace {

using Out = vtr_mpz*;
using In = const vtr_mpz*;

// Positions are wider than the answer, so those that do not fit, and `nowhere`, become UINT32_MAX.
uint32_t as_position(Index position) { return std::min<Index>(position, UINT32_MAX); }

// Delivers the wanted results and answers the low word of |r|.
uint32_t division(Out q, Out r, View n, View d, Rounding rounding) {
    const Attempt attempt;
    // Both results are complete before either is delivered, so q and r may be the same numbers as
    // n and d. A null q or r stands for a result that is not wanted.
    const auto [quotient, remainder] = divide(n, d, rounding);
    // The remainder by a divisor of 32 bits fits the answer whole. Its sign is lost: 17 by 5 with
    // the quotient rounded up to 4 leaves -3, and the answer is 3.
    return deliver({{q, quotient}, {r, remainder}}) ? remainder.view()[0] : 0;
}

// A number of one limb with n's sign and n's remainders by d.
View short_residue(View n, Limb d) {
    // The residue differs from n by a multiple of d, so it has the same remainder in each rounding
    // mode, and no quotient needs to be stored. For -17 and 5 it is -2, which leaves 3 under
    // floor, as -17 does.
    return View(divide_by_limb(nullptr, n.limbs(), n.size(), d)).with_sign(n.negative());
}

// Zero divides nothing but zero, and is settled before any division. The sign of the remainder
// plays no part.
bool divides(View d, View n) { return d == 0 ? n == 0 : divide(n, d).remainder == 0; }

// Without a value r keeps what it had, and the answer is false, just as when the delivery fails.
bool deliver_optional(Out r, const std::optional<Integer>& value) { return value && deliver({{r, *value}}); }
void deliver_both(Out r, Out before, const Neighbours& pair) {
    deliver({{r, pair.number}, {before, pair.before}});
}

void change_bit(Out r, uint32_t position, bool bit) {
    // Everything below relies on a bit that really changes. This also keeps r from growing when a
    // 0 above its top is cleared.
    if (TwosComplement(r).bit(position) == bit) return;
    // As the bit is known to differ, adding or subtracting its weight changes it without a carry
    // into others. Clearing bit 2 of -44, which ends in 010100, gives -44 - 4 = -48, which ends in
    // 010000.
    if (r->size < 0) return void(deliver({{r, View(r) + (View(bit ? 1 : -1) << position)}}));
    // The number grows if the bit lies above its limbs: position 130 is in limb 2, so at least 3
    // limbs are needed.
    const Index size = std::max<Index>(r->size, position / limb_bits + 1);
    if (!reserve(r, size)) return;
    // The limbs that were added must be zeros before one of their bits is flipped. The range is
    // empty if r has not grown.
    std::fill(r->limbs + r->size, r->limbs + size, 0);
    r->limbs[position / limb_bits] ^= Limb{1} << position % limb_bits;
    // Clearing the highest 1 can leave zero limbs on top, which set_size drops.
    set_size(r, size, false);
}

}  // namespace

// The body of an entry: `statement` as one attempt; r := value; an answer that is 0 after a failure.
#define DO(statement)      \
    const Attempt attempt; \
    statement
// The value is complete before r is written, so r may be one of its operands. The macro expands to
// two statements and has to be the whole body of a function.
#define SET(value) DO(deliver({{r, value}}))
// Failure is asked about after the value has been computed, since the computation is what may
// fail.
#define ANSWER(value) DO(const auto answer = value; return Attempt::failed() ? 0 : answer)

// A number assigned to itself needs no work.
void vtr_gmp___gmpz_set(Out r, In a) { DO(if (r != a) assign(r, a)); }
void vtr_gmp___gmpz_set_ui(Out r, uint32_t a) { SET(a); }
void vtr_gmp___gmpz_set_si(Out r, int32_t a) { SET(a); }
// Infinities and NaNs have no nearest integer, so they leave r as it was.
void vtr_gmp___gmpz_set_d(Out r, double a) { DO(if (std::isfinite(a)) deliver({{r, nearest_integer(a)}})); }
// r has to be a valid number before the setter runs, because a setter may look at the limbs that r
// already owns. If the setter fails, r is still initialized.
#define DEFINE(name, Source) \
    void vtr_gmp___gmpz_init_##name(Out r, Source a) { vtr_gmp___gmpz_init(r), vtr_gmp___gmpz_##name(r, a); }
DEFINE(set, In)
DEFINE(set_ui, uint32_t)
DEFINE(set_si, int32_t)
DEFINE(set_d, double)
#undef DEFINE

uint32_t vtr_gmp___gmpz_get_ui(In a) { return View(a)[0]; }
// The product is cut to its low 32 bits, so a longer number keeps its sign but loses its upper
// part: -(2^32 + 5) gives -5.
int32_t vtr_gmp___gmpz_get_si(In a) { return View(a)[0] * View(a).sign(); }
double vtr_gmp___gmpz_get_d(In a) { return to_double(a); }
double vtr_gmp___gmpz_get_d_2exp(int32_t* exponent, In a) {
    // The two belong together, as a is the fraction times 2^exponent: 5 gives 0.625 and 3. Zero
    // gives 0 for both.
    return *exponent = View(a).bit_length(), fraction_of(a);
}
Limb vtr_gmp___gmpz_getlimbn(In a, int32_t index) { return index < 0 ? 0 : View(a)[index]; }
// The sign of the size field is the sign of the number, so the count of limbs is its absolute
// value.
int32_t vtr_gmp___gmpz_size(In a) { return std::abs(a->size); }
int32_t vtr_gmp___gmpz_sgn(In a) { return View(a).sign(); }

// Both limits are compared as numbers of any length, so nothing is cut first. The lower limit of
// the unsigned types is 0, which rules out negative numbers.
#define DEFINE(name, Type)                                                                                 \
    int32_t vtr_gmp___gmpz_fits_##name##_p(In a) {                                                         \
        return View(a) >= std::numeric_limits<Type>::min() && View(a) <= std::numeric_limits<Type>::max(); \
    }
DEFINE(sint, int32_t)
DEFINE(slong, int32_t)
DEFINE(sshort, int16_t)
DEFINE(uint, uint32_t)
DEFINE(ulong, uint32_t)
DEFINE(ushort, uint16_t)
#undef DEFINE

int32_t vtr_gmp___gmpz_cmp(In a, In b) { return compare(a, b); }
// The explicit View selects the comparison of two integers. A plain integer argument would prefer
// the overload for doubles, since that takes a built-in conversion.
int32_t vtr_gmp___gmpz_cmp_ui(In a, uint32_t b) { return compare(a, View(b)); }
int32_t vtr_gmp___gmpz_cmp_si(In a, int32_t b) { return compare(a, View(b)); }
int32_t vtr_gmp___gmpz_cmp_d(In a, double b) { return compare(a, b); }
int32_t vtr_gmp___gmpz_cmpabs(In a, In b) { return compare(abs(a), abs(b)); }
int32_t vtr_gmp___gmpz_cmpabs_ui(In a, uint32_t b) { return compare(abs(a), View(b)); }
// Taking the absolute value of b also turns a negative infinity into a positive one, which is
// greater than any integer.
int32_t vtr_gmp___gmpz_cmpabs_d(In a, double b) { return compare(abs(a), std::fabs(b)); }

void vtr_gmp___gmpz_neg(Out r, In a) { DO(assign(r, -View(a))); }
void vtr_gmp___gmpz_abs(Out r, In a) { DO(assign(r, abs(a))); }
void vtr_gmp___gmpz_add(Out r, In a, In b) { assign_sum<plus>(r, a, b); }
void vtr_gmp___gmpz_sub(Out r, In a, In b) { assign_sum<minus>(r, a, b); }
void vtr_gmp___gmpz_add_ui(Out r, In a, uint32_t b) { assign_sum<plus>(r, a, b); }
void vtr_gmp___gmpz_sub_ui(Out r, In a, uint32_t b) { assign_sum<minus>(r, a, b); }
void vtr_gmp___gmpz_ui_sub(Out r, uint32_t a, In b) { assign_sum<minus>(r, a, b); }
void vtr_gmp___gmpz_mul(Out r, In a, In b) { DO(assign_product(r, a, b)); }
void vtr_gmp___gmpz_mul_ui(Out r, In a, uint32_t b) { DO(assign_product(r, a, b)); }
void vtr_gmp___gmpz_mul_si(Out r, In a, int32_t b) { DO(assign_product(r, a, b)); }
void vtr_gmp___gmpz_mul_2exp(Out r, In a, uint32_t b) { assign_shifted(r, a, b); }
// In the next four, View(a) makes a number of a pointer, for which the language has no product.
// The old r is read before the sum is delivered, and r may also be a or b.
void vtr_gmp___gmpz_addmul(Out r, In a, In b) { SET(r + View(a) * b); }
void vtr_gmp___gmpz_submul(Out r, In a, In b) { SET(r - View(a) * b); }
void vtr_gmp___gmpz_addmul_ui(Out r, In a, uint32_t b) { SET(r + View(a) * b); }
void vtr_gmp___gmpz_submul_ui(Out r, In a, uint32_t b) { SET(r - View(a) * b); }

// The entries that need a quotient divide n itself; those for the remainder by a word first reduce
// n to one limb. The ones named _ui answer the absolute value of the remainder, also where they
// deliver it with a sign.
#define DEFINE(x, how)                                                                                 \
    void vtr_gmp___gmpz_##x##div_qr(Out q, Out r, In n, In d) { division(q, r, n, d, Rounding::how); } \
    void vtr_gmp___gmpz_##x##div_q(Out q, In n, In d) { division(q, nullptr, n, d, Rounding::how); }   \
    void vtr_gmp___gmpz_##x##div_r(Out r, In n, In d) { division(nullptr, r, n, d, Rounding::how); }   \
    uint32_t vtr_gmp___gmpz_##x##div_qr_ui(Out q, Out r, In n, uint32_t d) {                           \
        return division(q, r, n, d, Rounding::how);                                                    \
    }                                                                                                  \
    uint32_t vtr_gmp___gmpz_##x##div_q_ui(Out q, In n, uint32_t d) {                                   \
        return division(q, nullptr, n, d, Rounding::how);                                              \
    }                                                                                                  \
    uint32_t vtr_gmp___gmpz_##x##div_r_ui(Out r, In n, uint32_t d) {                                   \
        return division(nullptr, r, short_residue(n, d), d, Rounding::how);                            \
    }                                                                                                  \
    uint32_t vtr_gmp___gmpz_##x##div_ui(In n, uint32_t d) {                                            \
        return vtr_gmp___gmpz_##x##div_r_ui(nullptr, n, d);                                            \
    }                                                                                                  \
    void vtr_gmp___gmpz_##x##div_q_2exp(Out r, In n, uint32_t d) {                                     \
        SET(shifted_quotient(n, d, Rounding::how));                                                    \
    }                                                                                                  \
    void vtr_gmp___gmpz_##x##div_r_2exp(Out r, In n, uint32_t d) {                                     \
        SET(shifted_remainder(n, d, Rounding::how));                                                   \
    }
DEFINE(t, truncated)
DEFINE(c, ceiling)
DEFINE(f, floor)
#undef DEFINE

void vtr_gmp___gmpz_mod(Out r, In n, In d) { SET(modulo(n, d)); }
// With no remainder all rounding modes agree, so any of them would do. Where n is not a multiple,
// this one truncates and the variant for a word takes the floor: -7 by 2 gives -3 here and -4
// there.
void vtr_gmp___gmpz_divexact(Out q, In n, In d) { vtr_gmp___gmpz_tdiv_q(q, n, d); }
uint32_t vtr_gmp___gmpz_mod_ui(Out r, In n, uint32_t d) { return vtr_gmp___gmpz_fdiv_r_ui(r, n, d); }
uint32_t vtr_gmp___gmpz_divexact_ui(Out q, In n, uint32_t d) { return vtr_gmp___gmpz_fdiv_q_ui(q, n, d); }
int32_t vtr_gmp___gmpz_divisible_p(In n, In d) { ANSWER(divides(d, n)); }
int32_t vtr_gmp___gmpz_divisible_ui_p(In n, uint32_t d) { return vtr_gmp___gmpz_congruent_ui_p(n, 0, d); }
// 2^d divides n if the lowest 1 is at position d or above. 40 has it at position 3, so 8 divides
// it and 16 does not.
int32_t vtr_gmp___gmpz_divisible_2exp_p(In n, uint32_t d) { return find_bit(n, 1) >= d; }
// A d of 0 asks whether a and c are equal, because zero divides nothing but a difference of zero.
int32_t vtr_gmp___gmpz_congruent_p(In a, In c, In d) { ANSWER(divides(d, View(a) - c)); }
int32_t vtr_gmp___gmpz_congruent_ui_p(In a, uint32_t c, uint32_t d) {
    // A modulus of 0 means equality, and c % 0 would be undefined. Otherwise floor gives a
    // remainder from 0 to d - 1, which can be compared with that of c: for -3 and 12 with d = 5
    // both are 2.
    return d == 0 ? View(a) == c : vtr_gmp___gmpz_fdiv_ui(a, d) == c % d;
}
int32_t vtr_gmp___gmpz_congruent_2exp_p(In a, In c, uint32_t d) { ANSWER(find_bit(View(a) - c, 1) >= d); }

void vtr_gmp___gmpz_and(Out r, In a, In b) { SET(bitwise(a, b, std::bit_and())); }
void vtr_gmp___gmpz_ior(Out r, In a, In b) { SET(bitwise(a, b, std::bit_or())); }
void vtr_gmp___gmpz_xor(Out r, In a, In b) { SET(bitwise(a, b, std::bit_xor())); }
// In two's complement the inverted bits of a are -1 - a, so 44 becomes -45.
void vtr_gmp___gmpz_com(Out r, In a) { assign_sum<minus>(r, -1, a); }
void vtr_gmp___gmpz_setbit(Out r, uint32_t position) { DO(change_bit(r, position, 1)); }
void vtr_gmp___gmpz_clrbit(Out r, uint32_t position) { DO(change_bit(r, position, 0)); }
int32_t vtr_gmp___gmpz_tstbit(In a, uint32_t position) { return TwosComplement(a).bit(position); }
// A number may have no such bit left, as -1 has no 0 and a positive number has no 1 above its top.
// The answer is then UINT32_MAX.
uint32_t vtr_gmp___gmpz_scan0(In a, uint32_t from) { return as_position(TwosComplement(a).find(0, from)); }
uint32_t vtr_gmp___gmpz_scan1(In a, uint32_t from) { return as_position(TwosComplement(a).find(1, from)); }
// A negative number has infinitely many ones, and answers UINT32_MAX.
uint32_t vtr_gmp___gmpz_popcount(In a) { return as_position(count_ones(a)); }
uint32_t vtr_gmp___gmpz_hamdist(In a, In b) {
    // The differing bits are the ones of the exclusive or. Operands of unlike sign differ in
    // infinitely many, so they answer UINT32_MAX. The exclusive or needs memory, hence the
    // attempt.
    ANSWER(as_position(count_ones(bitwise(a, b, std::bit_xor()))));
}

void vtr_gmp___gmpz_gcd(Out r, In a, In b) { SET(gcd(a, b)); }
void vtr_gmp___gmpz_lcm(Out r, In a, In b) { SET(lcm(a, b)); }
void vtr_gmp___gmpz_lcm_ui(Out r, In a, uint32_t b) { SET(lcm(a, b)); }
uint32_t vtr_gmp___gmpz_gcd_ui(Out g, In a, uint32_t b) {
    const Attempt attempt;
    const Integer divisor = gcd(a, b);
    // If b is 0, the divisor is |a| and may be too long for the answer. g still receives it, and
    // the answer is 0.
    return deliver({{g, divisor}}) && divisor <= UINT32_MAX ? divisor.view()[0] : 0;
}
void vtr_gmp___gmpz_gcdext(Out g, Out s, Out t, In a, In b) {
    const Attempt attempt;
    const Bezout found = extended_gcd(a, b);
    // All three are delivered after the last use of a and b, so any of the results may replace an
    // operand.
    deliver({{g, found.g}, {s, found.s}, {t, found.t}});
}
// No inverse and a failure look the same to the caller: the answer is 0.
int32_t vtr_gmp___gmpz_invert(Out r, In a, In m) { ANSWER(deliver_optional(r, invert(a, m))); }
// The Kronecker symbol extends the Jacobi symbol and agrees with it wherever that is defined, so
// one function serves all five entries.
int32_t vtr_gmp___gmpz_jacobi(In a, In b) { ANSWER(kronecker(a, b)); }
int32_t vtr_gmp___gmpz_kronecker_si(In a, int32_t b) { ANSWER(kronecker(a, b)); }
int32_t vtr_gmp___gmpz_kronecker_ui(In a, uint32_t b) { ANSWER(kronecker(a, b)); }
int32_t vtr_gmp___gmpz_si_kronecker(int32_t a, In b) { ANSWER(kronecker(a, b)); }
int32_t vtr_gmp___gmpz_ui_kronecker(uint32_t a, In b) { ANSWER(kronecker(a, b)); }

void vtr_gmp___gmpz_pow_ui(Out r, In base, uint32_t exponent) { SET(power(base, exponent)); }
void vtr_gmp___gmpz_ui_pow_ui(Out r, uint32_t base, uint32_t exponent) { SET(power(base, exponent)); }
void vtr_gmp___gmpz_powm(Out r, In base, In exponent, In m) {
    // Where modular_power finds no value, r stays as it was, and the caller is told nothing, since
    // the result of deliver_optional is dropped here.
    DO(deliver_optional(r, modular_power(base, exponent, m)));
}
void vtr_gmp___gmpz_powm_ui(Out r, In base, uint32_t exponent, In m) {
    DO(deliver_optional(r, modular_power(base, exponent, m)));
}
void vtr_gmp_mpz_powm_mary(Out r, In base, In exponent, In m) { vtr_gmp___gmpz_powm(r, base, exponent, m); }

int32_t vtr_gmp___gmpz_root(Out r, In a, uint32_t degree) {
    const Attempt attempt;
    const auto [value, exact] = root(a, degree);
    // A root that could not be delivered is not reported as exact.
    return deliver({{r, value}}) && exact;
}
int32_t vtr_gmp___gmpz_sqrt(Out r, In a) { return vtr_gmp___gmpz_root(r, a, 2); }
void vtr_gmp___gmpz_sqrtrem(Out r, Out remainder, In a) {
    const Attempt attempt;
    const Integer x = root(a, 2).value;
    // The remainder is computed from a before r is written, so r may be a. For 20 the root is 4
    // and the remainder 20 - 16 = 4.
    deliver({{r, x}, {remainder, a - x * x}});
}
int32_t vtr_gmp___gmpz_perfect_power_p(In a) { ANSWER(is_perfect_power(a)); }
int32_t vtr_gmp___gmpz_perfect_square_p(In a) { ANSWER(is_power(a, 2)); }
uint32_t vtr_gmp___gmpz_remove(Out r, In a, In f) {
    const Attempt attempt;
    const auto [rest, count] = remove_factors(a, f);
    // The count goes with the delivered number, so a failure answers 0 and not a count that r does
    // not match.
    return deliver({{r, rest}}) ? count : 0;
}

void vtr_gmp___gmpz_fac_ui(Out r, uint32_t n) { SET(factorial(n)); }
void vtr_gmp___gmpz_bin_ui(Out r, In n, uint32_t k) { SET(binomial(n, k)); }
void vtr_gmp___gmpz_bin_uiui(Out r, uint32_t n, uint32_t k) { SET(binomial(n, k)); }
void vtr_gmp___gmpz_fib_ui(Out r, uint32_t n) { SET(fibonacci(n).number); }
void vtr_gmp___gmpz_lucnum_ui(Out r, uint32_t n) { SET(lucas(n).number); }
void vtr_gmp___gmpz_fib2_ui(Out r, Out before, uint32_t n) { DO(deliver_both(r, before, fibonacci(n))); }
void vtr_gmp___gmpz_lucnum2_ui(Out r, Out before, uint32_t n) { DO(deliver_both(r, before, lucas(n))); }

// The one operation that changes an operand: it drops zero limbs that a caller has left on top.
uint64_t vtr_gmp___gmpz_sizeinbase(In a, int32_t base) {
    // The value stays the same and the size field shrinks, although a is passed as const. A number
    // with zero limbs on top must therefore lie in memory that can be written.
    if (View(a).size() != std::abs(a->size)) set_size(const_cast<Out>(a), std::abs(a->size), a->size < 0);
    return digits_in_base(a, base);
}

char* vtr_gmp___gmpz_get_str(char* text, int32_t base, In a) {
    const Attempt attempt;
    const Text written(a, base);
    const size_t size = written.view().size();
    // An empty text means that there is nothing to deliver, and is settled before any allocation.
    // A buffer from the caller must have room for the sign, the digits and the final zero; one
    // allocated here passes to the caller.
    if (size == 0 || (!text && !(text = static_cast<char*>(allocate_bytes(size + 1))))) return nullptr;
    // copy answers the number of characters it wrote, which is where the final zero belongs.
    text[written.view().copy(text, size)] = 0;
    return text;
}
int32_t vtr_gmp___gmpz_set_str(Out r, const char* text, uint32_t base) {
    const Attempt attempt;
    const auto parsed = parse(text, base);
    // The order matters: r receives the parsed value before its validity is looked at, so it can
    // change even though the answer is -1. If parse gives nothing, r is left alone.
    return parsed && deliver({{r, parsed->value}}) && parsed->valid ? 0 : -1;
}
int32_t vtr_gmp___gmpz_init_set_str(Out r, const char* text, uint32_t base) {
    // r is initialized even if the text is refused, so the caller has to clear it in either case.
    return vtr_gmp___gmpz_init(r), vtr_gmp___gmpz_set_str(r, text, base);
}

size_t vtr_gmp___gmpz_out_str(FILE* stream, int32_t base, In a) {
    const Attempt attempt;
    const Text written(a, base);
    // The text is written as one item, so fwrite answers 1 or 0. The product is thus the full
    // length, or 0 if any part of it could not be written.
    return std::fwrite(written.view().data(), written.view().size(), 1, stream ? stream : stdout) *
           written.view().size();
}
size_t vtr_gmp___gmpz_inp_str(Out r, FILE* stream, int32_t base) {
    ANSWER(read_number(r, stream ? stream : stdin, base));
}
int32_t vtr_gmp___gmpq_out_str(FILE* stream, int32_t, const vtr_mpq* q) {
    return print_rational(stream, q), 0;
}

void vtr_gmp___gmpz_import(Out r, uint64_t count, int32_t order, int32_t size, int32_t endian, uint64_t nails,
                           const void* words) {
    SET(from_words(static_cast<const uint8_t*>(words), count, {order, size, endian, nails}));
}
void* vtr_gmp___gmpz_export(void* words, uint64_t* count, int32_t order, int32_t size, int32_t endian,
                            uint64_t nails, In a) {
    const WordLayout layout{order, size, endian, nails};
    // This is 0 for a zero and for a layout whose words have no room. Nothing is then allocated,
    // and a null `words` stays null.
    const Index needed = layout.words_for(a);
    size_t bytes;
    // If the number of bytes overflows, `words` stays null, as it does when there is no memory. An
    // array allocated here passes to the caller.
    if (!words && needed > 0 && !__builtin_mul_overflow(needed, size, &bytes)) words = allocate_bytes(bytes);
    if (words) to_words(static_cast<uint8_t*>(words), a, layout);
    // The count is 0 whenever there is no array, so it does not promise words that were not
    // written.
    if (count) *count = words ? needed : 0;
    return words;
}
