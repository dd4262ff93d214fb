// Choosing an exported routine by element type, for tests and benchmarks.
#pragma once

#include <tuple>

#include "common/complex.hpp"

namespace vtr {

// The one of four routines that belongs to T: pick<T>(vtr_blas_xsgemm, ..., vtr_blas_xzgemm).
template <Element T>
constexpr auto pick(auto s, auto d, auto c, auto z) {
    return std::get<precision_index<T>>(std::tuple(s, d, c, z));
}
// The one of two that belongs to T's precision.
template <Element T>
constexpr auto pick(auto in_single, auto in_double) {
    return pick<T>(in_single, in_double, in_single, in_double);
}

// BLAS(x, copy) is vtr_blas_xdcopy where T is double.
#define BLAS(prefix, name)                                                                      \
    pick<T>(vtr_blas_##prefix##s##name, vtr_blas_##prefix##d##name, vtr_blas_##prefix##c##name, \
            vtr_blas_##prefix##z##name)

}  // namespace vtr
