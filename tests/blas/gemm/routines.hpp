// The exported routines of the matrix product, by element type.
#pragma once

#include <vtr/blas.h>

#include "support/environment.hpp"
#include "support/products.hpp"

namespace vtr::test {

template <Element T>
auto descriptor_of_row(int row) {
    auto d = pick<T>(vtr_sgemm_descriptor{}, vtr_dgemm_descriptor{}, vtr_cgemm_descriptor{},
                     vtr_zgemm_descriptor{});
    EXPECT_EQ(BLAS(, gemm_get_kernel)(row, &d), 0);
    return d;
}

inline int kernel_rows() {
    int32_t count = 0;
    vtr_blas_sgemm_num_kernels(&count);
    return count;
}

inline void for_each_row(auto body) {
    for (int row = 0; row < kernel_rows(); ++row) {
        SCOPED_TRACE("kernel row " + std::to_string(row));
        const PretendProcessor processor({.kernel_row = row});
        body(row);
    }
}

// Letters in both cases; an unknown one is the conjugate transpose.
inline constexpr const char* all_ops[] = {"NN", "nT", "NC", "Tn", "tt", "TC", "CN", "ct", "Xc", "NX"};

}  // namespace vtr::test
