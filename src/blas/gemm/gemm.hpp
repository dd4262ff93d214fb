// The general matrix product as other families call it.
#pragma once

#include "common/views.hpp"

namespace vtr::blas {

// C := alpha a b + beta C, with C m x n, a m x k and b k x n. Nothing happens unless m and n are
// positive; C is not read when beta is zero, a and b not when alpha is. It cannot fail: without
// memory for its panels it works on the operands where they lie.
template <Element T>
void gemm(Index m, Index n, Index k, T alpha, Operand<T> a, Operand<T> b, T beta, Matrix<T> c);

// C := beta C for an m x n matrix. A beta of zero stores +0 without reading C; a beta of one is
// multiplied like any other.
template <Element T>
void scale_matrix(Index m, Index n, T beta, Matrix<T> c);

}  // namespace vtr::blas
