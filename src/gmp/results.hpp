// How results reach the caller's records. Most are computed apart and copied in at the end: so a result may
// be an operand, and a record changes completely or not at all. Sums, shifts and products, where the copy
// would cost as much as the work, are written in place.
#pragma once

#include <initializer_list>

#include "gmp/integer.hpp"

namespace vtr::gmp {

inline void set_size(vtr_mpz* r, Index limbs, bool negative) {
    r->size = (negative ? -1 : 1) * trimmed(r->limbs, limbs);
}

// A null record is not wanted. The value must not lie in a record that has to grow.
struct Delivery {
    vtr_mpz* record;
    View value;
};

// Whether it was done.
inline bool deliver(std::initializer_list<Delivery> all) {
    if (Attempt::failed()) return false;
    for (const auto& [r, value] : all) {
        if (r && !reserve(r, value.size())) return false;
    }
    for (const auto& [r, value] : all) {
        if (!r) continue;
        if (r->limbs != value.limbs()) std::copy_n(value.limbs(), value.size(), r->limbs);
        set_size(r, value.size(), value.negative());
    }
    return true;
}

// The same for one record, whose limbs above the value are cleared.
inline void assign(vtr_mpz* r, View value) {
    if (deliver({{r, value}})) std::fill(r->limbs + value.size(), r->limbs + r->alloc, 0);
}

// Below, operands are records or words, because growing r may move the limbs that a View would look at.

template <Sign S>
void assign_sum(vtr_mpz* r, auto a, auto b) {
    const Index size = size_of_sum(a, b);
    if (reserve(r, size)) set_size(r, size, write_sum(r->limbs, a, S == plus ? View(b) : -View(b)));
}

inline void assign_shifted(vtr_mpz* r, const vtr_mpz* a, Index bits) {
    const Index size = size_of_shifted(a, bits);
    if (!reserve(r, size)) return;
    write_shifted(r->limbs, a, bits);
    set_size(r, size, a->size < 0);
}

void assign_product(vtr_mpz* r, const vtr_mpz* a, auto b) {
    const Index size = View(a).size() + View(b).size();
    if (View(a) == 0 || View(b) == 0) return set_size(r, 0, false);
    if (!reserve(r, size)) return;
    const View x(a), y(b);
    if (x.limbs() == r->limbs || y.limbs() == r->limbs) {
        deliver({{r, x * y}});
    } else {
        multiply(r->limbs, x.limbs(), x.size(), y.limbs(), y.size());
        set_size(r, size, x.negative() != y.negative());
    }
}

}  // namespace vtr::gmp
