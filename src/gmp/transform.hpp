// The product of very long numbers in time n log n.
#pragma once

#include "gmp/limbs.hpp"

namespace vtr::gmp {

// As `multiply`, but without memory the attempt fails.
void multiply_by_transform(Limb* r, const Limb* a, Index an, const Limb* b, Index bn);

}  // namespace vtr::gmp
