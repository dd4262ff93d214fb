// A number as its infinite string of bits in two's complement.
#pragma once

#include "gmp/integer.hpp"

namespace vtr::gmp {

// Negation keeps the bits up to the lowest 1 and inverts all above.
class TwosComplement {
public:
    explicit TwosComplement(View a) : a_(a), lowest_(a.negative() ? find_bit(a, 1) : nowhere) {}

    Limb limb(Index i) const {
        return i < lowest_ / limb_bits ? a_[i] : i == lowest_ / limb_bits ? -a_[i] : ~a_[i];
    }
    bool bit(Index position) const { return limb(position / limb_bits) >> position % limb_bits & 1; }

    Index find(bool wanted, Index from) const {
        if (!a_.negative() || (from <= lowest_ && (wanted || from < lowest_)))
            return find_bit(a_, wanted, from);
        return find_bit(a_, !wanted, std::max(from, lowest_ + 1));
    }

private:
    View a_;
    Index lowest_;
};

// operation(limb of a, limb of b) for all limbs.
Integer bitwise(View a, View b, auto operation) {
    const TwosComplement x(a), y(b);
    const Index size = size_of_sum(a, b);
    const bool negative = operation(x.limb(size), y.limb(size)) != 0;
    return {size, negative, [&](Limb* r) {
                const Limb flip = -Limb(negative);
                for (Index i = 0; i < size; ++i) r[i] = operation(x.limb(i), y.limb(i)) ^ flip;
                combine_limb<plus>(r, r, size, negative);
            }};
}

inline Index count_ones(View a) {
    if (a.negative()) return nowhere;
    Index count = 0;
    for (Index i = 0; i < a.size(); ++i) count += std::popcount(a[i]);
    return count;
}

}  // namespace vtr::gmp
