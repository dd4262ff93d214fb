// The algorithms of level 2, as the entries and other families call them. The storage of the matrix is a
// run-time matter, a Columns view; n is always the number of its columns. Nothing happens to a matrix without
// rows or columns.
#pragma once

#include "blas/level1/elementwise.hpp"
#include "common/views.hpp"

namespace vtr::blas {

// y += alpha op(A) x, whatever alpha is, for a matrix that has rows and columns. A dense one may be real
// where all else is complex.
template <Element T, Element A>
void add_dense_product(Op op, Index m, Index n, T alpha, Matrix<const A> a, Strided<const T> x, Strided<T> y);
template <Element T>
void add_band_product(Op op, Index n, T alpha, const Columns<const T>& a, Strided<const T> x, Strided<T> y);

// y := alpha op(A) x + beta y for a dense matrix or a band.
template <Element T, Element A>
VTR_INLINE void general_product(Op op, Index n, T alpha, const Columns<const A>& a, Strided<const T> x,
                                T beta, Strided<T> y) {
    const Index m = a.all_rows.end;
    if (m <= 0 || n <= 0) return;
    apply_beta(op == Op::none ? m : n, beta, y);
    if (is_zero(alpha)) return;
    if (a.storage == Storage::dense) {
        add_dense_product<T, A>(op, m, n, alpha, {a.data, a.step}, x, y);
    } else if constexpr (std::same_as<T, A>) {
        add_band_product(op, n, alpha, a, x, y);
    }
}

// y1 := alpha A x1 + beta y1 and y2 := alpha A^H x2 + beta y2
template <Element T>
void two_products(Index m, Index n, T alpha, Matrix<const T> a, Strided<const T> x1, Strided<const T> x2,
                  T beta, Strided<T> y1, Strided<T> y2);

// y := alpha A x + beta y for the symmetric or Hermitian matrix that has this triangle.
template <Element T>
void self_adjoint_product(Uplo uplo, Index n, T alpha, const Columns<const T>& a, Strided<const T> x, T beta,
                          Strided<T> y);

// op(A) for a triangular matrix A of order n.
template <Element T>
struct Triangle {
    Uplo uplo;  // of A as it is stored
    Op op;
    Diag diag;
    Index n;
    Columns<const T> stored;

    static Triangle dense(Uplo uplo, Op op, Diag diag, Index n, Matrix<const T> a) {
        return {
            .uplo = uplo, .op = op, .diag = diag, .n = n, .stored = Columns<const T>::triangle(uplo, n, a)};
    }

    // Of op(A).
    bool is_upper() const { return (uplo == Uplo::upper) == (op == Op::none); }
    bool conjugated() const { return op == Op::conjugate_transpose; }
    T diagonal(Index j) const { return conj_if(conjugated(), stored(j, j)); }
};

// x := op(A) x, and x := inverse(op(A)) x
template <Element T>
void triangular_product(const Triangle<T>& a, Strided<T> x);
template <Element T>
void triangular_solve(const Triangle<T>& a, Strided<T> x);

// Some neighbouring rows of a dense triangular product. `block` is the `rows` x n part of op(A) that holds
// them: a triangle and then a rectangle if op(A) is upper, else the other way round. x := block times
// `inputs`, where x holds on entry a copy of the inputs that belong to the triangle.
template <Element T>
void triangular_slice(Uplo uplo, Diag diag, Index rows, Index n, Operand<T> block, const T* inputs,
                      Strided<T> x);

// A += alpha x op(y) for an m x n matrix, where op transposes or also conjugates. A column whose element of y
// is zero is skipped.
template <Element T>
void general_update(Index m, Index n, T alpha, Strided<const T> x, Strided<const T> y, Op op, Matrix<T> a);

// n columns of one triangle of a symmetric or Hermitian matrix, with `offset` more rows: above their diagonal
// block in the upper triangle, below it in the lower.
template <Element T>
struct Trapezoid {
    Uplo uplo;
    Index n, offset;
    Columns<T> stored;  // only asked where its columns lie
};

// A += alpha x x^H, and A += alpha x y^H + conj(alpha) y x^H. A column whose factors are zero is skipped.
template <Element T>
void rank_1_update(RealOf<T> alpha, Strided<const T> x, const Trapezoid<T>& a);
template <Element T>
void rank_2_update(T alpha, Strided<const T> x, Strided<const T> y, const Trapezoid<T>& a);

}  // namespace vtr::blas
