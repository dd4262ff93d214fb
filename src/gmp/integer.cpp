// Sums and shifts.
#include "gmp/integer.hpp"

namespace vtr::gmp {

bool write_sum(Limb* r, View a, View b) {
    const bool adds = a.negative() == b.negative();
    if (adds ? a.size() < b.size() : abs(a) < abs(b)) std::swap(a, b);
    r[a.size()] = adds ? combine<plus>(r, a.limbs(), a.size(), b.limbs(), b.size())
                       : combine<minus>(r, a.limbs(), a.size(), b.limbs(), b.size());
    return a.negative();
}

void write_shifted(Limb* r, View a, Index bits) {
    const Index whole = bits / limb_bits;
    const Limb out = shift_left(r + whole, a.limbs(), a.size(), bits % limb_bits);
    if (bits % limb_bits != 0) r[whole + a.size()] = out;
    std::fill_n(r, whole, 0);
}

Integer operator+(View a, View b) {
    const bool negative = abs(a) < abs(b) ? b.negative() : a.negative();
    return {size_of_sum(a, b), negative, [&](Limb* r) { write_sum(r, a, b); }};
}

Integer operator*(View a, View b) {
    return {a.size() + b.size(), a.negative() != b.negative(),
            [&](Limb* r) { multiply(r, a.limbs(), a.size(), b.limbs(), b.size()); }};
}

Integer operator<<(View a, Index bits) {
    return {size_of_shifted(a, bits), a.negative(), [&](Limb* r) { write_shifted(r, a, bits); }};
}

Integer operator>>(View a, Index bits) {
    const Index dropped = std::min(bits / limb_bits, a.size()), size = a.size() - dropped;
    return {size, a.negative(),
            [&](Limb* r) { shift_right(r, a.limbs() + dropped, size, bits % limb_bits); }};
}

Integer low_bits(View a, Index bits) {
    if (bits >= a.bit_length()) return Integer(a);
    const Index whole = bits / limb_bits;
    return {whole + 1, a.negative(), [&](Limb* r) {
                *std::copy_n(a.limbs(), whole, r) = a[whole] & ((Limb{1} << bits % limb_bits) - 1);
            }};
}

Index find_bit(View a, bool bit, Index from) {
    const Limb flip = bit ? 0 : ~Limb{0};
    Index i = from / limb_bits;
    Limb candidates = (a[i] ^ flip) & ~Limb{0} << from % limb_bits;
    while (candidates == 0) {
        if (i >= a.size()) return nowhere;
        candidates = a[++i] ^ flip;
    }
    return i * limb_bits + std::countr_zero(candidates);
}

}  // namespace vtr::gmp
