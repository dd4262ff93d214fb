// The operators that make a new Integer, and the shifts and searches of bits.
#include "gmp/integer.hpp"

namespace vtr::gmp {

View write_shifted(Limb* r, View a, Index bits) {
    if (a.size() == 0) return 0;
    const Index whole_limbs = bits / limb_bits;
    const int shift = bits % limb_bits;
    // Limbs move from the top down, so r may be where a lies; the low limbs are cleared only
    // afterwards, as they may still hold a.
    const Limb pushed_out = shift_left(r + whole_limbs, a.limbs(), a.size(), shift);
    // A shift by whole limbs has no room for this limb: 64 bits on one limb give room for two, and
    // this would be r[2].
    if (shift != 0) r[whole_limbs + a.size()] = pushed_out;
    std::fill_n(r, whole_limbs, 0);
    return {r, room_for_shifted(a, bits), a.negative()};
}

Integer operator+(View a, View b) {
    return Integer(room_for_sum(a, b), [&](Limb* r) { return write_sum(r, a, b); });
}

Integer operator*(View a, View b) {
    return Integer(room_for_product(a, b), [&](Limb* r) { return write_product(r, a, b); });
}

Integer operator<<(View a, Index bits) {
    return Integer(room_for_shifted(a, bits), [&](Limb* r) { return write_shifted(r, a, bits); });
}

Integer operator>>(View a, Index bits) {
    const Index dropped = std::min(bits / limb_bits, a.size());
    const Index size = a.size() - dropped;
    return Integer(size, [&](Limb* r) {
        shift_right(r, a.limbs() + dropped, size, bits % limb_bits);
        return View(r, size, a.negative());
    });
}

Integer bit_field(View a, Index from, Index count) {
    // Past this line from + count lies below the top bit, so the whole_limbs + 1 limbs read below
    // all belong to a.
    if (from + count >= a.bit_length()) return a >> from;
    const Index whole_limbs = count / limb_bits;
    const Limb top_mask = (Limb{1} << count % limb_bits) - 1;
    return Integer(whole_limbs + 1, [&](Limb* r) {
        shift_right(r, a.limbs() + from / limb_bits, whole_limbs + 1, from % limb_bits);
        // shift_right brought nothing into the top limb from the one above. For from = 60 and
        // count = 10 it left 4 bits; bits_from joins both limbs, and the mask keeps 10.
        r[whole_limbs] = a.bits_from(from + whole_limbs * limb_bits) & top_mask;
        return View(r, whole_limbs + 1, a.negative());
    });
}

Index find_bit(View a, Bit bit, Index from) {
    const Limb flip = bit == Bit::one ? 0 : ~Limb{0};
    Index i = from / limb_bits;
    Limb candidates = (a[i] ^ flip) & (~Limb{0} << from % limb_bits);
    while (candidates == 0) {
        // Only a search for a one gets here: above the top, flipped zeros are candidates at once.
        if (i >= a.size()) return nowhere;
        ++i;
        candidates = a[i] ^ flip;
    }
    return i * limb_bits + std::countr_zero(candidates);
}

}  // namespace vtr::gmp
