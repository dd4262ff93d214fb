// The product of very long numbers in time n log n.
#pragma once

#include "gmp/limbs.hpp"

namespace vtr::gmp {

// r := a b modulo 2^(64 n) - 1, in n limbs, or in an + bn if those are fewer. n is a power of two from 8 on,
// and no factor has more than 2 n limbs. Only a product of zero is sure to give zero; another multiple of the
// modulus may give the modulus. Without memory the attempt fails.
void multiply_cyclically(Limb* r, Index n, const Limb* a, Index an, const Limb* b, Index bn);

}  // namespace vtr::gmp
