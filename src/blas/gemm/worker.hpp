// The blocked worker: it cuts a product into blocks that fit the caches and has the routines of a
// descriptor pack and multiply them.
#pragma once

#include "blas/gemm/descriptor.hpp"
#include "blas/gemm/gemm.hpp"

namespace vtr::blas {

// Packed panels end in zeros up to a multiple of ku. An inner kernel that a caller has put into a descriptor
// may rely on a depth that includes them; the library's own need not multiply them.
enum class Depth { padded, exact };

// `path` is a vtr_gemm_path; an operand that the caller has packed has its panel stride as leading
// dimension. False, with C untouched, when the row lacks the path or a given panel's partner got no
// memory.
template <Element T>
bool run_worker(const Product<T>& product, int32_t path, Descriptor<T>& d, Depth depth = Depth::padded);

}  // namespace vtr::blas
