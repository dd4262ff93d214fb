// How results reach the caller's records. Most are computed apart and copied in at the end: so a result may
// be an operand, and a record changes completely or not at all. Sums, shifts and products, where the copy
// would cost as much as the work, are written in place.
#pragma once

#include <initializer_list>

#include "gmp/integer.hpp"

namespace vtr::gmp {

// For a value whose limbs stand in the record already.
inline void set_size(vtr_mpz* r, View value) { r->size = value.negative() ? -value.size() : value.size(); }

// A null record is not wanted. The value must not lie in a record that has to grow.
struct Delivery {
    vtr_mpz* record;
    View value;
};

// Sets all the records, or none if the attempt has failed or one cannot grow. Answers whether it did.
inline bool deliver(std::initializer_list<Delivery> all) {
    if (Attempt::failed()) return false;
    for (const auto& [r, value] : all) {
        if (r && !reserve(r, value.size())) return false;
    }
    for (const auto& [r, value] : all) {
        if (!r) continue;
        if (r->limbs != value.limbs()) std::copy_n(value.limbs(), value.size(), r->limbs);
        set_size(r, value);
    }
    return true;
}

inline bool deliver(vtr_mpz* r, View value) { return deliver({Delivery{r, value}}); }

}  // namespace vtr::gmp
