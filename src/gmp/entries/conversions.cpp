// The exported conversions: doubles, text, streams and arrays of words.
#include "gmp/conversions.hpp"

#include <cmath>
#include <cstdio>

#include "gmp/results.hpp"
#include "gmp/text.hpp"

using namespace vtr;
using namespace vtr::gmp;

void vtr_gmp___gmpz_set_d(vtr_mpz* r, double a) {
    const Attempt attempt;
    // Infinities and NaN have no integer value and leave r unchanged.
    if (std::isfinite(a)) deliver(r, nearest_integer(a));
}

void vtr_gmp___gmpz_init_set_d(vtr_mpz* r, double a) {
    // After this call r is a valid record even if a is not finite and nothing is assigned.
    vtr_gmp___gmpz_init(r);
    vtr_gmp___gmpz_set_d(r, a);
}

double vtr_gmp___gmpz_get_d(const vtr_mpz* a) { return to_double(a); }

// The number equals the fraction times 2 to the exponent: 12 has 4 bits, so it is 0.75 times 2^4.
double vtr_gmp___gmpz_get_d_2exp(int32_t* exponent, const vtr_mpz* a) {
    *exponent = View(a).bit_length();
    return fraction_of(a);
}

int32_t vtr_gmp___gmpz_cmp_d(const vtr_mpz* a, double b) { return compare(a, b); }
// Both signs are dropped before comparing, so -3 counts as greater than 2.5.
int32_t vtr_gmp___gmpz_cmpabs_d(const vtr_mpz* a, double b) { return compare(abs(a), std::fabs(b)); }

// The one operation that changes an operand: it drops zero limbs that a caller has left on top.
uint64_t vtr_gmp___gmpz_sizeinbase(const vtr_mpz* a, int32_t base) {
    const View value(a);
    // The record is written only if its size really differs from the trimmed one. An operand
    // without zero limbs on top is left untouched.
    if (value.size() != std::abs(a->size)) set_size(const_cast<vtr_mpz*>(a), value);
    return digits_in_base(value, base);
}

char* vtr_gmp___gmpz_get_str(char* text, int32_t base, const vtr_mpz* a) {
    const Attempt attempt;
    const Text written(a, base);
    const size_t length = written.view().size();
    // An empty text means there is nothing to hand out, and the caller's buffer stays as it was.
    if (length == 0) return nullptr;
    // Without a buffer from the caller, one is allocated that fits exactly: "-ff" takes 4 bytes
    // with its terminator. A buffer that is passed in must have that much room, since its size is
    // not known here.
    if (!text) text = static_cast<char*>(allocate_bytes(length + 1));
    if (!text) return nullptr;
    written.view().copy(text, length);
    // The copy from a string_view adds no terminator.
    text[length] = 0;
    return text;
}

int32_t vtr_gmp___gmpz_set_str(vtr_mpz* r, const char* text, uint32_t base) {
    const Attempt attempt;
    return assign_parsed(r, text, base) ? 0 : -1;
}

int32_t vtr_gmp___gmpz_init_set_str(vtr_mpz* r, const char* text, uint32_t base) {
    // The record is initialised even when the text is then refused with -1.
    vtr_gmp___gmpz_init(r);
    return vtr_gmp___gmpz_set_str(r, text, base);
}

size_t vtr_gmp___gmpz_out_str(FILE* stream, int32_t base, const vtr_mpz* a) {
    const Attempt attempt;
    const Text written(a, base);
    const std::string_view text = written.view();
    if (text.empty()) return 0;
    // The text is written as a single item, so fwrite answers 1 only if all of it went out. A
    // partial write is reported as 0.
    const bool is_written = std::fwrite(text.data(), text.size(), 1, stream ? stream : stdout) == 1;
    return is_written ? text.size() : 0;
}

size_t vtr_gmp___gmpz_inp_str(vtr_mpz* r, FILE* stream, int32_t base) {
    const Attempt attempt;
    return read_number(r, stream ? stream : stdin, base);
}

int32_t vtr_gmp___gmpq_out_str(FILE* stream, int32_t /* base */, const vtr_mpq* q) {
    print_rational(stream, q);
    return 0;
}

void vtr_gmp___gmpz_import(vtr_mpz* r, uint64_t count, int32_t order, int32_t size, int32_t endian,
                           uint64_t nails, const void* words) {
    const Attempt attempt;
    const WordLayout layout(order, size, endian, nails);
    deliver(r, layout.read(static_cast<const uint8_t*>(words), count));
}

void* vtr_gmp___gmpz_export(void* words, uint64_t* count, int32_t order, int32_t size, int32_t endian,
                            uint64_t nails, const vtr_mpz* a) {
    const WordLayout layout(order, size, endian, nails);
    const Index needed = layout.words_for(a);
    // Zero needs no words, so with a null buffer nothing is allocated, and the answer is null with
    // a count of 0.
    if (!words && needed > 0) {
        size_t bytes;
        // The byte count is checked before allocating. A negative size also counts as overflow,
        // because the product does not fit size_t.
        const bool is_too_large = __builtin_mul_overflow(needed, size, &bytes);
        if (!is_too_large) words = allocate_bytes(bytes);
    }
    if (words) layout.write(static_cast<uint8_t*>(words), a);
    // A count of 0 beside a null answer can therefore also mean that the allocation was refused or
    // failed.
    if (count) *count = words ? needed : 0;
    return words;
}
