// Products with a symmetric or Hermitian matrix, and updates of one. X' is the mirror image of X: its
// transpose where the matrix is symmetric, and its conjugate transpose where it is Hermitian.
#pragma once

#include "common/views.hpp"

namespace vtr::blas {

enum class Symmetry { symmetric, hermitian };

// A matrix A = A', by one triangle.
template <class T>
struct SelfAdjoint {
    Symmetry symmetry;
    Uplo uplo;
    Matrix<T> stored;

    bool hermitian() const { return symmetry == Symmetry::hermitian; }
    Op mirror() const { return hermitian() ? Op::conjugate_transpose : Op::transpose; }

    // The stored rows of column j, for a matrix of order n.
    Interval rows(Index j, Index n) const {
        return uplo == Uplo::upper ? Interval{0, j + 1} : Interval{j, n};
    }

    // The matrix from its diagonal element j on.
    SelfAdjoint from(Index j) const { return {symmetry, uplo, stored.block(j, j)}; }
};

// C := alpha A B + beta C, or alpha B A + beta C, for m x n matrices B and C.
template <Element T>
void self_adjoint_product(Side side, Index m, Index n, T alpha, const SelfAdjoint<const T>& a,
                          Matrix<const T> b, T beta, Matrix<T> c);

enum class Rank { k, two_k };

// What an update of order n adds: with P = alpha X Y', that is P for rank k and P + P' for rank 2k.
template <Element T>
struct UpdateTerms {
    Rank rank;
    Index k;  // X and Y are n x k
    T alpha;
    Matrix<const T> x, y;
    bool mirrored;  // x and y hold X' and Y'
};

// C := terms + beta C. A Hermitian C takes a real beta.
template <Element T>
void self_adjoint_update(Index n, const UpdateTerms<T>& terms, T beta, const SelfAdjoint<T>& c);

}  // namespace vtr::blas
