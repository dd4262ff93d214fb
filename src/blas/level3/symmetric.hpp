// Products with a symmetric or Hermitian matrix, and updates of one.
#pragma once

#include "common/views.hpp"

namespace vtr::blas {

// A matrix that equals its transpose, or with `hermitian` its conjugate transpose, by one triangle.
template <class T>
struct SelfAdjoint {
    bool hermitian;
    Uplo uplo;
    Matrix<T> stored;

    Op mirror() const { return hermitian ? Op::conjugate_transpose : Op::transpose; }
    Interval rows(Index j, Index n) const {
        return uplo == Uplo::upper ? Interval{0, j + 1} : Interval{j, n};
    }
};

// C := alpha A B + beta C, or alpha B A + beta C
template <Element T>
void self_adjoint_product(Side side, Index m, Index n, T alpha, SelfAdjoint<const T> a, Matrix<const T> b,
                          T beta, Matrix<T> c);

// X and Y are n x k; with `mirrored`, x and y hold X' and Y'. ' mirrors as the updated matrix does.
template <Element T>
struct UpdateTerms {
    bool mirrored;
    Index k;
    T alpha;
    Matrix<const T> x, y;
    bool twice;
};

// C := P + beta C, or with `twice` P + P' + beta C, for P = alpha X Y'. A Hermitian C takes a real beta.
template <Element T>
void self_adjoint_update(Index n, const UpdateTerms<T>& terms, T beta, SelfAdjoint<T> c);

}  // namespace vtr::blas
