// A number as a string of bits: read in two's complement, although it is stored as sign and magnitude, or put
// together from fields.
#pragma once

#include "gmp/integer.hpp"

namespace vtr::gmp {

// Negation keeps the bits up to the lowest 1 and inverts all above it:
//
//      44   ...000101 100
//     -44   ...111010 100
class TwosComplement {
public:
    explicit TwosComplement(View a) : a_(a), last_kept_(a.negative() ? trailing_zeros(a) : nowhere) {}

    Limb limb(Index i) const {
        if (i < last_kept_ / limb_bits) return a_[i];
        if (i == last_kept_ / limb_bits) return -a_[i];
        return ~a_[i];
    }

    Bit bit(Index position) const { return Bit((limb(position / limb_bits) >> position % limb_bits) & 1); }

    // The first position from `from` on that has this bit, or `nowhere`.
    Index find(Bit wanted, Index from) const {
        const bool is_among_kept = wanted == Bit::one ? from <= last_kept_ : from < last_kept_;
        if (is_among_kept) return find_bit(a_, wanted, from);
        const Bit opposite = wanted == Bit::one ? Bit::zero : Bit::one;
        return find_bit(a_, opposite, std::max(from, last_kept_ + 1));
    }

private:
    View a_;
    Index last_kept_;  // the position above which the bits are those of the magnitude inverted
};

// operation(limb of a, limb of b) for all limbs.
Integer bitwise(View a, View b, std::invocable<Limb, Limb> auto operation) {
    const TwosComplement x(a);
    const TwosComplement y(b);
    const Index size = std::max(a.size(), b.size()) + 1;
    const bool negative = operation(x.limb(size), y.limb(size)) != 0;
    return Integer(size, [&](Limb* r) {
        // The magnitude of a negative result is its bits inverted, plus 1.
        const Limb flip = negative ? ~Limb{0} : 0;
        for (Index i = 0; i < size; ++i) r[i] = operation(x.limb(i), y.limb(i)) ^ flip;
        if (negative) combine_limb<plus>(r, r, size, 1);
        return View(r, size, negative);
    });
}

// `nowhere` stands for the infinitely many of a negative number.
inline Index count_ones(View a) {
    if (a.negative()) return nowhere;
    Index count = 0;
    for (Index i = 0; i < a.size(); ++i) count += std::popcount(a[i]);
    return count;
}

// Limbs that begin as zeros and take fields of bits at any position.
struct BitFields {
    Limb* limbs;

    void put(Index position, Limb field) const {
        const int shift = position % limb_bits;
        limbs[position / limb_bits] |= field << shift;
        limbs[position / limb_bits + 1] |= top_bits(field, shift);
    }
};

// The number that fill(fields) puts together, at positions up to `bits`.
Integer assemble(Index bits, std::invocable<BitFields> auto fill) {
    const Index size = bits / limb_bits + 2;
    return Integer(size, [&](Limb* r) {
        std::fill_n(r, size, 0);
        fill(BitFields{r});
        return View(r, size);
    });
}

// A position or a count of bits as the entries answer it.
inline uint32_t as_word(Index bits) { return std::min<Index>(bits, VTR_GMP_INFINITE); }

}  // namespace vtr::gmp
