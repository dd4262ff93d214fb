/* Level 3 with a symmetric, Hermitian or triangular matrix.
 *
 * Such a matrix is given by one triangle: the upper for uplo U, else the lower. The other triangle is
 * neither read nor written. The symmetric routines never conjugate; the Hermitian ones do not read the
 * imaginary parts of a diagonal. Side L has A on the left, of order m; any other letter on the right, of
 * order n. With beta zero C is not read; with alpha zero A and B are not. No routine can fail: without
 * work memory it is only slower. */
#ifndef VTR_BLAS_LEVEL3_H
#define VTR_BLAS_LEVEL3_H

#include <vtr/types.h>

/* X(precision letter, sy or he, element type, the type of the factors that keep C so) */
/* clang-format off */
#define VTR_FOR_SYMMETRIES(X)                        \
    X(s, sy, float, float)                           \
    X(d, sy, double, double)                         \
    X(c, sy, vtr_complex_float, vtr_complex_float)   \
    X(z, sy, vtr_complex_double, vtr_complex_double) \
    X(c, he, vtr_complex_float, float)               \
    X(z, he, vtr_complex_double, double)
/* clang-format on */

#define VTR_SYMM_PARAMETERS(T)                                                                          \
    const char *side, const char *uplo, const vtr_int *m, const vtr_int *n, const T *alpha, const T *a, \
        const vtr_int *lda, const T *b, const vtr_int *ldb, const T *beta, T *c, const vtr_int *ldc
#define VTR_SYRK_PARAMETERS(T, F)                                                                        \
    const char *uplo, const char *trans, const vtr_int *n, const vtr_int *k, const F *alpha, const T *a, \
        const vtr_int *lda, const F *beta, T *c, const vtr_int *ldc
#define VTR_SYR2K_PARAMETERS(T, F)                                                                       \
    const char *uplo, const char *trans, const vtr_int *n, const vtr_int *k, const T *alpha, const T *a, \
        const vtr_int *lda, const T *b, const vtr_int *ldb, const F *beta, T *c, const vtr_int *ldc

/* Below, ' is the transpose for sy and the conjugate transpose for he. */
#define VTR_DECLARE(p, kind, T, F)                                                                        \
    /* C := alpha A B + beta C, or alpha B A + beta C, for A = A'. B and C are m x n. */                  \
    VTR_API void vtr_blas_x##p##kind##mm(VTR_SYMM_PARAMETERS(T));                                         \
                                                                                                          \
    /* For C = C' of order n: C := alpha A A' + beta C with an n x k matrix A for trans N, else */        \
    /* C := alpha A' A + beta C with a k x n one. With beta one and nothing to add C is not touched; */   \
    /* otherwise a Hermitian diagonal ends up real. A negative k does nothing; in _pst it counts as 0. */ \
    VTR_API void vtr_blas_x##p##kind##rk(VTR_SYRK_PARAMETERS(T, F));                                      \
    VTR_API void vtr_blas_##p##kind##rk_pst(VTR_SYRK_PARAMETERS(T, F));                                   \
                                                                                                          \
    /* Likewise C := P + P' + beta C, with P = alpha A B' or alpha A' B. */                               \
    VTR_API void vtr_blas_x##p##kind##r2k(VTR_SYR2K_PARAMETERS(T, F));
VTR_FOR_SYMMETRIES(VTR_DECLARE)
#undef VTR_DECLARE

/* The rank-k update in which any n but 0 counts as 4. */
VTR_API void vtr_blas_dsyrk_4k(VTR_SYRK_PARAMETERS(double, double));

#define VTR_TRIANGULAR_PARAMETERS(T)                                                            \
    const char *side, const char *uplo, const char *transa, const char *diag, const vtr_int *m, \
        const vtr_int *n, const T *alpha

#define VTR_DECLARE(p, T)                                                                                \
    /* B := alpha op(A) B, or alpha B op(A). With diag U the diagonal is ones and is not read. */        \
    VTR_API void vtr_blas_x##p##trmm(VTR_TRIANGULAR_PARAMETERS(T), const T* a, const vtr_int* lda, T* b, \
                                     const vtr_int* ldb);                                                \
    /* The same with the inverse of op(A). A zero on the diagonal gives infinities or NaN. */            \
    VTR_API void vtr_blas_x##p##trsm(VTR_TRIANGULAR_PARAMETERS(T), const T* a, const vtr_int* lda, T* b, \
                                     const vtr_int* ldb);
VTR_FOR_ALL_PRECISIONS(VTR_DECLARE)
#undef VTR_DECLARE

/* The product with a packed triangle: its columns, one after the other. */
VTR_API void vtr_blas_xsptrmm(VTR_TRIANGULAR_PARAMETERS(float), const float* ap, float* b,
                              const vtr_int* ldb);
VTR_API void vtr_blas_xdptrmm(VTR_TRIANGULAR_PARAMETERS(double), const double* ap, double* b,
                              const vtr_int* ldb);

#endif
