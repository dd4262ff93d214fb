// The general matrix product as other families call it.
#pragma once

#include "common/views.hpp"

namespace vtr::blas {

// C := alpha a b + beta C, with C m x n, a m x k and b k x n. Only a may be real where the rest is not.
template <Element T, Element A = T>
struct Product {
    Index m, n, k;
    T alpha;
    Operand<A> a;
    Operand<T> b;
    T beta;
    Matrix<T> c;
};

// Nothing happens unless m and n are positive; C is not read when beta is zero, a and b not when alpha
// is. It cannot fail: without memory for its panels it works on the operands where they lie.
template <Element T>
void gemm(const Product<T>& product);

// The same for a square C of which only one triangle is wanted; the other is left with arbitrary values.
// Meant for a few dozen rows, which are packed as one block.
template <Element T>
void gemm_for_triangle(Uplo uplo, const Product<T>& product);

// The product on the operands where they lie: no packing, no memory, and no shortcut for alpha zero.
template <Element T, Element A>
void small_gemm(const Product<T, A>& product);

// The same with a beta of one in place of the product's.
template <Element T, Element A>
void add_small_product(const Product<T, A>& product);

// C := beta C for an m x n matrix. A beta of zero stores +0 without reading C; a beta of one is
// multiplied like any other.
template <Element T>
void scale_matrix(Index m, Index n, T beta, Matrix<T> c);

// The same, but a beta of one leaves C alone.
template <Element T>
void apply_beta(Index m, Index n, T beta, Matrix<T> c) {
    if (!is_one(beta)) scale_matrix(m, n, beta, c);
}

}  // namespace vtr::blas
