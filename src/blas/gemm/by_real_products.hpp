// Complex products that run on the real kernels.
#pragma once

#include <array>

#include "blas/gemm/gemm.hpp"

namespace vtr::blas {

// By three real products: with T1 = Re a Re b, T2 = Im a Im b and T3 = (Re a + Im a)(Re b + Im b),
// a b is T1 - T2 + i (T3 - T1 - T2).
template <ComplexElement C>
void gemm3m(const Product<C>& product);

// With a real a, by two: a Re (alpha b) and a Im (alpha b).
template <ComplexElement C>
void mixed_gemm(const Product<C, RealOf<C>>& product);

// The four work matrices that callers of the mixed product's copies may ask for, from one allocation,
// which is returned. All are null when memory is short.
template <RealElement R>
void* allocate_mixed_buffers(std::array<R**, 4> buffers);

}  // namespace vtr::blas
