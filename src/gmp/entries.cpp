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

uint32_t as_position(Index position) { return std::min<Index>(position, UINT32_MAX); }

// Delivers the wanted results and answers the low word of |r|.
uint32_t division(Out q, Out r, View n, View d, Rounding rounding) {
    const Attempt attempt;
    const auto [quotient, remainder] = divide(n, d, rounding);
    return deliver({{q, quotient}, {r, remainder}}) ? remainder.view()[0] : 0;
}

// A number of one limb with n's sign and n's remainders by d.
View short_residue(View n, Limb d) {
    return View(divide_by_limb(nullptr, n.limbs(), n.size(), d)).with_sign(n.negative());
}

bool divides(View d, View n) { return d == 0 ? n == 0 : divide(n, d).remainder == 0; }

bool deliver_optional(Out r, const std::optional<Integer>& value) { return value && deliver({{r, *value}}); }
void deliver_both(Out r, Out before, const Neighbours& pair) {
    deliver({{r, pair.number}, {before, pair.before}});
}

void change_bit(Out r, uint32_t position, bool bit) {
    if (TwosComplement(r).bit(position) == bit) return;
    if (r->size < 0) return void(deliver({{r, View(r) + (View(bit ? 1 : -1) << position)}}));
    const Index size = std::max<Index>(r->size, position / limb_bits + 1);
    if (!reserve(r, size)) return;
    std::fill(r->limbs + r->size, r->limbs + size, 0);
    r->limbs[position / limb_bits] ^= Limb{1} << position % limb_bits;
    set_size(r, size, false);
}

}  // namespace

// The body of an entry: `statement` as one attempt; r := value; an answer that is 0 after a failure.
#define DO(statement)      \
    const Attempt attempt; \
    statement
#define SET(value) DO(deliver({{r, value}}))
#define ANSWER(value) DO(const auto answer = value; return Attempt::failed() ? 0 : answer)

void VTR_MPZ(set)(Out r, In a) { DO(if (r != a) assign(r, a)); }
void VTR_MPZ(set_ui)(Out r, uint32_t a) { SET(a); }
void VTR_MPZ(set_si)(Out r, int32_t a) { SET(a); }
void VTR_MPZ(set_d)(Out r, double a) { DO(if (std::isfinite(a)) deliver({{r, nearest_integer(a)}})); }
#define DEFINE(name, Source) \
    void VTR_MPZ(init_##name)(Out r, Source a) { VTR_MPZ(init)(r), VTR_MPZ(name)(r, a); }
VTR_FOR_SOURCES(DEFINE)
#undef DEFINE

uint32_t VTR_MPZ(get_ui)(In a) { return View(a)[0]; }
int32_t VTR_MPZ(get_si)(In a) { return View(a)[0] * View(a).sign(); }
double VTR_MPZ(get_d)(In a) { return to_double(a); }
double VTR_MPZ(get_d_2exp)(int32_t* exponent, In a) {
    return *exponent = View(a).bit_length(), fraction_of(a);
}
Limb VTR_MPZ(getlimbn)(In a, int32_t index) { return index < 0 ? 0 : View(a)[index]; }
int32_t VTR_MPZ(size)(In a) { return std::abs(a->size); }
int32_t VTR_MPZ(sgn)(In a) { return View(a).sign(); }

#define DEFINE(name, Type)                                                                                 \
    int32_t VTR_MPZ(fits_##name##_p)(In a) {                                                               \
        return View(a) >= std::numeric_limits<Type>::min() && View(a) <= std::numeric_limits<Type>::max(); \
    }
VTR_FOR_RANGES(DEFINE)
#undef DEFINE

int32_t VTR_MPZ(cmp)(In a, In b) { return compare(a, b); }
int32_t VTR_MPZ(cmp_ui)(In a, uint32_t b) { return compare(a, View(b)); }
int32_t VTR_MPZ(cmp_si)(In a, int32_t b) { return compare(a, View(b)); }
int32_t VTR_MPZ(cmp_d)(In a, double b) { return compare(a, b); }
int32_t VTR_MPZ(cmpabs)(In a, In b) { return compare(abs(a), abs(b)); }
int32_t VTR_MPZ(cmpabs_ui)(In a, uint32_t b) { return compare(abs(a), View(b)); }
int32_t VTR_MPZ(cmpabs_d)(In a, double b) { return compare(abs(a), std::fabs(b)); }

void VTR_MPZ(neg)(Out r, In a) { DO(assign(r, -View(a))); }
void VTR_MPZ(abs)(Out r, In a) { DO(assign(r, abs(a))); }
void VTR_MPZ(add)(Out r, In a, In b) { assign_sum<plus>(r, a, b); }
void VTR_MPZ(sub)(Out r, In a, In b) { assign_sum<minus>(r, a, b); }
void VTR_MPZ(add_ui)(Out r, In a, uint32_t b) { assign_sum<plus>(r, a, b); }
void VTR_MPZ(sub_ui)(Out r, In a, uint32_t b) { assign_sum<minus>(r, a, b); }
void VTR_MPZ(ui_sub)(Out r, uint32_t a, In b) { assign_sum<minus>(r, a, b); }
void VTR_MPZ(mul)(Out r, In a, In b) { DO(assign_product(r, a, b)); }
void VTR_MPZ(mul_ui)(Out r, In a, uint32_t b) { DO(assign_product(r, a, b)); }
void VTR_MPZ(mul_si)(Out r, In a, int32_t b) { DO(assign_product(r, a, b)); }
void VTR_MPZ(mul_2exp)(Out r, In a, uint32_t b) { assign_shifted(r, a, b); }
void VTR_MPZ(addmul)(Out r, In a, In b) { SET(r + View(a) * b); }
void VTR_MPZ(submul)(Out r, In a, In b) { SET(r - View(a) * b); }
void VTR_MPZ(addmul_ui)(Out r, In a, uint32_t b) { SET(r + View(a) * b); }
void VTR_MPZ(submul_ui)(Out r, In a, uint32_t b) { SET(r - View(a) * b); }

#define DEFINE(x, how)                                                                                   \
    void VTR_MPZ(x##div_qr)(Out q, Out r, In n, In d) { division(q, r, n, d, Rounding::how); }           \
    void VTR_MPZ(x##div_q)(Out q, In n, In d) { division(q, nullptr, n, d, Rounding::how); }             \
    void VTR_MPZ(x##div_r)(Out r, In n, In d) { division(nullptr, r, n, d, Rounding::how); }             \
    uint32_t VTR_MPZ(x##div_qr_ui)(Out q, Out r, In n, uint32_t d) {                                     \
        return division(q, r, n, d, Rounding::how);                                                      \
    }                                                                                                    \
    uint32_t VTR_MPZ(x##div_q_ui)(Out q, In n, uint32_t d) {                                             \
        return division(q, nullptr, n, d, Rounding::how);                                                \
    }                                                                                                    \
    uint32_t VTR_MPZ(x##div_r_ui)(Out r, In n, uint32_t d) {                                             \
        return division(nullptr, r, short_residue(n, d), d, Rounding::how);                              \
    }                                                                                                    \
    uint32_t VTR_MPZ(x##div_ui)(In n, uint32_t d) { return VTR_MPZ(x##div_r_ui)(nullptr, n, d); }        \
    void VTR_MPZ(x##div_q_2exp)(Out r, In n, uint32_t d) { SET(shifted_quotient(n, d, Rounding::how)); } \
    void VTR_MPZ(x##div_r_2exp)(Out r, In n, uint32_t d) { SET(shifted_remainder(n, d, Rounding::how)); }
VTR_FOR_ROUNDINGS(DEFINE)
#undef DEFINE

void VTR_MPZ(mod)(Out r, In n, In d) { SET(modulo(n, d)); }
void VTR_MPZ(divexact)(Out q, In n, In d) { VTR_MPZ(tdiv_q)(q, n, d); }
uint32_t VTR_MPZ(mod_ui)(Out r, In n, uint32_t d) { return VTR_MPZ(fdiv_r_ui)(r, n, d); }
uint32_t VTR_MPZ(divexact_ui)(Out q, In n, uint32_t d) { return VTR_MPZ(fdiv_q_ui)(q, n, d); }
int32_t VTR_MPZ(divisible_p)(In n, In d) { ANSWER(divides(d, n)); }
int32_t VTR_MPZ(divisible_ui_p)(In n, uint32_t d) { return VTR_MPZ(congruent_ui_p)(n, 0, d); }
int32_t VTR_MPZ(divisible_2exp_p)(In n, uint32_t d) { return find_bit(n, 1) >= d; }
int32_t VTR_MPZ(congruent_p)(In a, In c, In d) { ANSWER(divides(d, View(a) - c)); }
int32_t VTR_MPZ(congruent_ui_p)(In a, uint32_t c, uint32_t d) {
    return d == 0 ? View(a) == c : VTR_MPZ(fdiv_ui)(a, d) == c % d;
}
int32_t VTR_MPZ(congruent_2exp_p)(In a, In c, uint32_t d) { ANSWER(find_bit(View(a) - c, 1) >= d); }

void VTR_MPZ (and)(Out r, In a, In b) { SET(bitwise(a, b, std::bit_and())); }
void VTR_MPZ(ior)(Out r, In a, In b) { SET(bitwise(a, b, std::bit_or())); }
void VTR_MPZ (xor)(Out r, In a, In b) { SET(bitwise(a, b, std::bit_xor())); }
void VTR_MPZ(com)(Out r, In a) { assign_sum<minus>(r, -1, a); }
void VTR_MPZ(setbit)(Out r, uint32_t position) { DO(change_bit(r, position, 1)); }
void VTR_MPZ(clrbit)(Out r, uint32_t position) { DO(change_bit(r, position, 0)); }
int32_t VTR_MPZ(tstbit)(In a, uint32_t position) { return TwosComplement(a).bit(position); }
uint32_t VTR_MPZ(scan0)(In a, uint32_t from) { return as_position(TwosComplement(a).find(0, from)); }
uint32_t VTR_MPZ(scan1)(In a, uint32_t from) { return as_position(TwosComplement(a).find(1, from)); }
uint32_t VTR_MPZ(popcount)(In a) { return as_position(count_ones(a)); }
uint32_t VTR_MPZ(hamdist)(In a, In b) { ANSWER(as_position(count_ones(bitwise(a, b, std::bit_xor())))); }

void VTR_MPZ(gcd)(Out r, In a, In b) { SET(gcd(a, b)); }
void VTR_MPZ(lcm)(Out r, In a, In b) { SET(lcm(a, b)); }
void VTR_MPZ(lcm_ui)(Out r, In a, uint32_t b) { SET(lcm(a, b)); }
uint32_t VTR_MPZ(gcd_ui)(Out g, In a, uint32_t b) {
    const Attempt attempt;
    const Integer divisor = gcd(a, b);
    return deliver({{g, divisor}}) && divisor <= UINT32_MAX ? divisor.view()[0] : 0;
}
void VTR_MPZ(gcdext)(Out g, Out s, Out t, In a, In b) {
    const Attempt attempt;
    const Bezout found = extended_gcd(a, b);
    deliver({{g, found.g}, {s, found.s}, {t, found.t}});
}
int32_t VTR_MPZ(invert)(Out r, In a, In m) { ANSWER(deliver_optional(r, invert(a, m))); }
int32_t VTR_MPZ(jacobi)(In a, In b) { ANSWER(kronecker(a, b)); }
int32_t VTR_MPZ(kronecker_si)(In a, int32_t b) { ANSWER(kronecker(a, b)); }
int32_t VTR_MPZ(kronecker_ui)(In a, uint32_t b) { ANSWER(kronecker(a, b)); }
int32_t VTR_MPZ(si_kronecker)(int32_t a, In b) { ANSWER(kronecker(a, b)); }
int32_t VTR_MPZ(ui_kronecker)(uint32_t a, In b) { ANSWER(kronecker(a, b)); }

void VTR_MPZ(pow_ui)(Out r, In base, uint32_t exponent) { SET(power(base, exponent)); }
void VTR_MPZ(ui_pow_ui)(Out r, uint32_t base, uint32_t exponent) { SET(power(base, exponent)); }
void VTR_MPZ(powm)(Out r, In base, In exponent, In m) {
    DO(deliver_optional(r, modular_power(base, exponent, m)));
}
void VTR_MPZ(powm_ui)(Out r, In base, uint32_t exponent, In m) {
    DO(deliver_optional(r, modular_power(base, exponent, m)));
}
void vtr_gmp_mpz_powm_mary(Out r, In base, In exponent, In m) { VTR_MPZ(powm)(r, base, exponent, m); }

int32_t VTR_MPZ(root)(Out r, In a, uint32_t degree) {
    const Attempt attempt;
    const auto [value, exact] = root(a, degree);
    return deliver({{r, value}}) && exact;
}
int32_t VTR_MPZ(sqrt)(Out r, In a) { return VTR_MPZ(root)(r, a, 2); }
void VTR_MPZ(sqrtrem)(Out r, Out remainder, In a) {
    const Attempt attempt;
    const Integer x = root(a, 2).value;
    deliver({{r, x}, {remainder, a - x * x}});
}
int32_t VTR_MPZ(perfect_power_p)(In a) { ANSWER(is_perfect_power(a)); }
int32_t VTR_MPZ(perfect_square_p)(In a) { ANSWER(is_power(a, 2)); }
uint32_t VTR_MPZ(remove)(Out r, In a, In f) {
    const Attempt attempt;
    const auto [rest, count] = remove_factors(a, f);
    return deliver({{r, rest}}) ? count : 0;
}

void VTR_MPZ(fac_ui)(Out r, uint32_t n) { SET(factorial(n)); }
void VTR_MPZ(bin_ui)(Out r, In n, uint32_t k) { SET(binomial(n, k)); }
void VTR_MPZ(bin_uiui)(Out r, uint32_t n, uint32_t k) { SET(binomial(n, k)); }
void VTR_MPZ(fib_ui)(Out r, uint32_t n) { SET(fibonacci(n).number); }
void VTR_MPZ(lucnum_ui)(Out r, uint32_t n) { SET(lucas(n).number); }
void VTR_MPZ(fib2_ui)(Out r, Out before, uint32_t n) { DO(deliver_both(r, before, fibonacci(n))); }
void VTR_MPZ(lucnum2_ui)(Out r, Out before, uint32_t n) { DO(deliver_both(r, before, lucas(n))); }

// The one operation that changes an operand: it drops zero limbs that a caller has left on top.
uint64_t VTR_MPZ(sizeinbase)(In a, int32_t base) {
    if (View(a).size() != std::abs(a->size)) set_size(const_cast<Out>(a), std::abs(a->size), a->size < 0);
    return digits_in_base(a, base);
}

char* VTR_MPZ(get_str)(char* text, int32_t base, In a) {
    const Attempt attempt;
    const Text written(a, base);
    const size_t size = written.view().size();
    if (size == 0 || (!text && !(text = static_cast<char*>(allocate_bytes(size + 1))))) return nullptr;
    text[written.view().copy(text, size)] = 0;
    return text;
}
int32_t VTR_MPZ(set_str)(Out r, const char* text, uint32_t base) {
    const Attempt attempt;
    const auto parsed = parse(text, base);
    return parsed && deliver({{r, parsed->value}}) && parsed->valid ? 0 : -1;
}
int32_t VTR_MPZ(init_set_str)(Out r, const char* text, uint32_t base) {
    return VTR_MPZ(init)(r), VTR_MPZ(set_str)(r, text, base);
}

size_t VTR_MPZ(out_str)(FILE* stream, int32_t base, In a) {
    const Attempt attempt;
    const Text written(a, base);
    return std::fwrite(written.view().data(), written.view().size(), 1, stream ? stream : stdout) *
           written.view().size();
}
size_t VTR_MPZ(inp_str)(Out r, FILE* stream, int32_t base) {
    ANSWER(read_number(r, stream ? stream : stdin, base));
}
int32_t vtr_gmp___gmpq_out_str(FILE* stream, int32_t, const vtr_mpq* q) {
    return print_rational(stream, q), 0;
}

void VTR_MPZ(import)(Out r, uint64_t count, int32_t order, int32_t size, int32_t endian, uint64_t nails,
                     const void* words) {
    SET(from_words(static_cast<const uint8_t*>(words), count, {order, size, endian, nails}));
}
void* VTR_MPZ(export)(void* words, uint64_t* count, int32_t order, int32_t size, int32_t endian,
                      uint64_t nails, In a) {
    const WordLayout layout{order, size, endian, nails};
    const Index needed = layout.words_for(a);
    size_t bytes;
    if (!words && needed > 0 && !__builtin_mul_overflow(needed, size, &bytes)) words = allocate_bytes(bytes);
    if (words) to_words(static_cast<uint8_t*>(words), a, layout);
    if (count) *count = words ? needed : 0;
    return words;
}
