// The algorithms of level 2. The storage of the matrix is a run-time matter, a Columns view; n is always
// the number of its columns. Nothing happens to a matrix without rows or columns.
#pragma once

#include "common/views.hpp"

namespace vtr::blas {

// y := alpha op(A) x + beta y
template <Element T, Element A>
void general_product(Op op, Index n, T alpha, Columns<const A> a, Strided<const T> x, T beta, Strided<T> y);

// y1 := alpha A x1 + beta y1 and y2 := alpha A^H x2 + beta y2
template <Element T>
void two_products(Index n, T alpha, Columns<const T> a, Strided<const T> x1, Strided<const T> x2, T beta,
                  Strided<T> y1, Strided<T> y2);

// y := alpha A x + beta y for the symmetric or Hermitian matrix that has this triangle.
template <Element T>
void self_adjoint_product(Uplo uplo, Index n, T alpha, Columns<const T> a, Strided<const T> x, T beta,
                          Strided<T> y);

template <Element T>
struct Triangle {
    Uplo uplo;
    Op op;
    Diag diag;
    Index n;
    Columns<const T> stored;

    // Of op(A).
    bool is_upper() const { return (uplo == Uplo::upper) == (op == Op::none); }
};

// x := op(A) x, and x := inverse(op(A)) x
template <Element T>
void triangular_product(const Triangle<T>& a, Strided<T> x);
template <Element T>
void triangular_solve(const Triangle<T>& a, Strided<T> x);

// x := block `all`, for a block of `rows` x n of op(A) that begins or ends with a triangle. `all`
// holds the triangle's inputs too, and x holds them on entry.
template <Element T>
void triangular_slice(Uplo uplo, Op op, Diag diag, Index rows, Index n, Matrix<const T> block, const T* all,
                      Strided<T> x);

// A += alpha x y^T, or alpha x y^H
template <Element T>
void general_update(Index m, Index n, T alpha, Strided<const T> x, Strided<const T> y, bool conjugate,
                    Matrix<T> a);

// n columns of one triangle of a symmetric or Hermitian matrix, with `offset` rows beyond their
// diagonal block.
template <Element T>
struct Trapezoid {
    Uplo uplo;
    Index n, offset;
    Columns<T> stored;  // only asked where its columns lie
};

// A += alpha x x^H, and A += alpha x y^H + conj(alpha) y x^H
template <Element T>
void rank_1_update(RealOf<T> alpha, Strided<const T> x, const Trapezoid<T>& a);
template <Element T>
void rank_2_update(T alpha, Strided<const T> x, Strided<const T> y, const Trapezoid<T>& a);

}  // namespace vtr::blas
