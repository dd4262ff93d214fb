// The exported operations on the bits of a number in two's complement.
#include "gmp/bits.hpp"

#include <functional>

#include "gmp/results.hpp"

using namespace vtr;
using namespace vtr::gmp;

namespace {

void assign_bitwise(vtr_mpz* r, View a, View b, std::invocable<Limb, Limb> auto operation) {
    // The result is built apart from the operands and delivered afterwards, so r may be a or b.
    const Attempt attempt;
    deliver(r, bitwise(a, b, operation));
}

void assign_bit(vtr_mpz* r, uint32_t position, Bit bit) {
    // Past this point the bit is known to differ, so the code below only has to flip it.
    if (TwosComplement(r).bit(position) == bit) return;
    // A negative number is stored as a magnitude, so one bit of its two's complement can change
    // many limbs. Adding or subtracting 2^position does the same: setting bit 0 of -4 gives -3,
    // and clearing its bit 2 gives -8.
    if (r->size < 0) {
        const Attempt attempt;
        const View change = bit == Bit::one ? 1 : -1;
        deliver(r, View(r) + (change << position));
        return;
    }
    const Index size = std::max<Index>(r->size, position / limb_bits + 1);
    if (!reserve(r, size)) return;
    // Limbs between the old size and the new one may hold leftovers and must be zero before the
    // flip.
    std::fill(r->limbs + r->size, r->limbs + size, 0);
    r->limbs[position / limb_bits] ^= Limb{1} << position % limb_bits;
    // Clearing the highest one can leave zero limbs on top, so the size goes through a View.
    set_size(r, View(r->limbs, size));
}

}  // namespace

void vtr_gmp___gmpz_and(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b) {
    assign_bitwise(r, a, b, std::bit_and());
}
void vtr_gmp___gmpz_ior(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b) {
    assign_bitwise(r, a, b, std::bit_or());
}
void vtr_gmp___gmpz_xor(vtr_mpz* r, const vtr_mpz* a, const vtr_mpz* b) {
    assign_bitwise(r, a, b, std::bit_xor());
}

void vtr_gmp___gmpz_setbit(vtr_mpz* r, uint32_t position) { assign_bit(r, position, Bit::one); }
void vtr_gmp___gmpz_clrbit(vtr_mpz* r, uint32_t position) { assign_bit(r, position, Bit::zero); }
int32_t vtr_gmp___gmpz_tstbit(const vtr_mpz* a, uint32_t position) {
    return TwosComplement(a).bit(position) == Bit::one;
}

uint32_t vtr_gmp___gmpz_scan0(const vtr_mpz* a, uint32_t from) {
    return as_word(TwosComplement(a).find(Bit::zero, from));
}
uint32_t vtr_gmp___gmpz_scan1(const vtr_mpz* a, uint32_t from) {
    return as_word(TwosComplement(a).find(Bit::one, from));
}

uint32_t vtr_gmp___gmpz_popcount(const vtr_mpz* a) { return as_word(count_ones(a)); }
uint32_t vtr_gmp___gmpz_hamdist(const vtr_mpz* a, const vtr_mpz* b) {
    const Attempt attempt;
    // Differing bits become ones: 5 and 3 give 6, so the distance is 2.
    const Integer differences = bitwise(a, b, std::bit_xor());
    return attempt.answer(as_word(count_ones(differences)));
}
