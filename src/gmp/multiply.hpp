// The product of two arrays of limbs, at any length.
#pragma once

#include "gmp/limbs.hpp"

namespace vtr::gmp {

// r := a b in an + bn limbs that overlap neither factor. It cannot fail: with less memory it is slower.
void multiply(Limb* r, const Limb* a, Index an, const Limb* b, Index bn);

}  // namespace vtr::gmp
