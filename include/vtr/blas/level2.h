/* Level 2: products, updates and solves of a matrix with vectors, in three kinds of storage.
 *
 *     dense    A(i, j) is a[i + j lda]
 *     packed   the columns of one triangle, one after the other
 *     band     A(i, j) is a[ku + i - j + j lda]; of a triangle, ku is k for the upper and 0 for the lower
 *
 * uplo U is the upper triangle, any other letter the lower; trans N is A, T its transpose, any other
 * letter its conjugate transpose; diag N uses the stored diagonal, any other letter ones.
 *
 * Not read: the other triangle, a unit diagonal, the corners of a band outside the matrix, the imaginary
 * parts of a Hermitian diagonal, y when beta is zero, A and x when alpha is. Nothing happens when a size
 * is below 1. A vector that is written must not have the increment 0. No routine takes memory. */
#ifndef VTR_BLAS_LEVEL2_H
#define VTR_BLAS_LEVEL2_H

#include <vtr/blas/level1.h>

#define VTR_MATRIX(T) T *a, const vtr_int *lda
/* y := alpha op(A) x + beta y ends with these. */
#define VTR_X_BETA_Y(T) VTR_VECTOR(const T, x), const T *beta, VTR_VECTOR(T, y)
#define VTR_TRIANGLE const char *uplo, const char *trans, const char *diag, const vtr_int *n

/* X(name, type of A, type of all else): y := alpha op(A) x + beta y for an m x n matrix. */
/* clang-format off */
#define VTR_FOR_GEMV(X)                               \
    X(xsgemv, float, float)                           \
    X(xdgemv, double, double)                         \
    X(xcgemv, vtr_complex_float, vtr_complex_float)   \
    X(xzgemv, vtr_complex_double, vtr_complex_double) \
    X(scgemv, float, vtr_complex_float)               \
    X(dzgemv, double, vtr_complex_double)
/* clang-format on */
#define VTR_DECLARE(name, A, T)                                                                         \
    VTR_API void vtr_blas_##name(const char* trans, const vtr_int* m, const vtr_int* n, const T* alpha, \
                                 VTR_MATRIX(const A), VTR_X_BETA_Y(T));
VTR_FOR_GEMV(VTR_DECLARE)
#undef VTR_DECLARE

#define VTR_DECLARE(p, T)                                                                                   \
    /* The same for a band of kl diagonals below the main one and ku above. */                              \
    VTR_API void vtr_blas_##p##gbmv(const char* trans, const vtr_int* m, const vtr_int* n,                  \
                                    const vtr_int* kl, const vtr_int* ku, const T* alpha,                   \
                                    VTR_MATRIX(const T), VTR_X_BETA_Y(T));                                  \
                                                                                                            \
    /* x := op(A) x for a triangle: dense, packed, band. */                                                 \
    VTR_API void vtr_blas_x##p##trmv(VTR_TRIANGLE, VTR_MATRIX(const T), VTR_VECTOR(T, x));                  \
    VTR_API void vtr_blas_##p##tpmv(VTR_TRIANGLE, const T* ap, VTR_VECTOR(T, x));                           \
    VTR_API void vtr_blas_##p##tbmv(VTR_TRIANGLE, const vtr_int* k, VTR_MATRIX(const T), VTR_VECTOR(T, x)); \
                                                                                                            \
    /* One thread's share of a dense one: x is nslice neighbouring entries of the vector, and `a` the */    \
    /* nslice x n block of op(A) that holds all of their rows. xcopy has the n input values that belong */  \
    /* to its columns. */                                                                                   \
    VTR_API void vtr_blas_x##p##trmv_in_thread(VTR_TRIANGLE, VTR_MATRIX(const T), VTR_VECTOR(T, x),         \
                                               const vtr_int* nslice, const T* xcopy);                      \
                                                                                                            \
    /* x := inverse(op(A)) x. A zero on the diagonal gives infinities or NaN. */                            \
    VTR_API void vtr_blas_##p##trsv(VTR_TRIANGLE, VTR_MATRIX(const T), VTR_VECTOR(T, x));                   \
    VTR_API void vtr_blas_##p##tpsv(VTR_TRIANGLE, const T* ap, VTR_VECTOR(T, x));                           \
    VTR_API void vtr_blas_##p##tbsv(VTR_TRIANGLE, const vtr_int* k, VTR_MATRIX(const T), VTR_VECTOR(T, x));
VTR_FOR_ALL_PRECISIONS(VTR_DECLARE)
#undef VTR_DECLARE

/* X(start of the dense names, of the packed, of the band ones, the two products' name, T, its real type) */
/* clang-format off */
#define VTR_FOR_SELF_ADJOINT(X)                         \
    X(xssy, ssp, ssb, sgem2vu, float, float)            \
    X(xdsy, dsp, dsb, dgem2vu, double, double)          \
    X(che, chp, chb, cgem2vc, vtr_complex_float, float) \
    X(zhe, zhp, zhb, zgem2vc, vtr_complex_double, double)
/* clang-format on */
#define VTR_DECLARE(dense, packed, band, two_products, T, R)                                                 \
    /* y := alpha A x + beta y for a symmetric or Hermitian A: xdsymv, dspmv, dsbmv, zhemv, ... */           \
    VTR_API void vtr_blas_##dense##mv(const char* uplo, const vtr_int* n, const T* alpha,                    \
                                      VTR_MATRIX(const T), VTR_X_BETA_Y(T));                                 \
    VTR_API void vtr_blas_##packed##mv(const char* uplo, const vtr_int* n, const T* alpha, const T* ap,      \
                                       VTR_X_BETA_Y(T));                                                     \
    VTR_API void vtr_blas_##band##mv(const char* uplo, const vtr_int* n, const vtr_int* k, const T* alpha,   \
                                     VTR_MATRIX(const T), VTR_X_BETA_Y(T));                                  \
                                                                                                             \
    /* A += alpha x x^H, and A += alpha x y^H + conj(alpha) y x^H. A column whose own elements of x and y */ \
    /* are zero is skipped. Unless alpha is zero, a Hermitian diagonal ends up real. */                      \
    VTR_API void vtr_blas_##dense##r(const char* uplo, const vtr_int* n, const R* alpha,                     \
                                     VTR_VECTOR(const T, x), VTR_MATRIX(T));                                 \
    VTR_API void vtr_blas_##packed##r(const char* uplo, const vtr_int* n, const R* alpha,                    \
                                      VTR_VECTOR(const T, x), T* ap);                                        \
    VTR_API void vtr_blas_##dense##r2(const char* uplo, const vtr_int* n, const T* alpha,                    \
                                      VTR_TWO_VECTORS(const T, const T), VTR_MATRIX(T));                     \
    VTR_API void vtr_blas_##packed##r2(const char* uplo, const vtr_int* n, const T* alpha,                   \
                                       VTR_TWO_VECTORS(const T, const T), T* ap);                            \
                                                                                                             \
    /* y1 := alpha A x1 + beta y1 and y2 := alpha A^H x2 + beta y2, in one pass over an m x n matrix. */     \
    VTR_API void vtr_blas_##two_products(                                                                    \
        const vtr_int* m, const vtr_int* n, const T* alpha, VTR_MATRIX(const T), VTR_VECTOR(const T, x1),    \
        VTR_VECTOR(const T, x2), const T* beta, VTR_VECTOR(T, y1), VTR_VECTOR(T, y2));
VTR_FOR_SELF_ADJOINT(VTR_DECLARE)
#undef VTR_DECLARE

/* One thread's share of a symmetric update: n columns that have `offset` more rows, above their diagonal
 * block for uplo U and below it otherwise. The vectors have n + offset elements. */
#define VTR_DECLARE(p, T)                                                                                    \
    VTR_API void vtr_blas_x##p##syr_in_thread(const char* uplo, const vtr_int* n, const T* alpha,            \
                                              VTR_VECTOR(const T, x), VTR_MATRIX(T), const vtr_int* offset); \
    VTR_API void vtr_blas_x##p##syr2_in_thread(const char* uplo, const vtr_int* n, const T* alpha,           \
                                               VTR_TWO_VECTORS(const T, const T), VTR_MATRIX(T),             \
                                               const vtr_int* offset);
VTR_FOR_REAL_PRECISIONS(VTR_DECLARE)
#undef VTR_DECLARE

/* X(name, T, whether y is conjugated): A += alpha x y^T, or alpha x y^H. Columns where y is zero are skipped.
 */
/* clang-format off */
#define VTR_FOR_GER(X)              \
    X(sger, float, 0)               \
    X(dger, double, 0)              \
    X(cgeru, vtr_complex_float, 0)  \
    X(cgerc, vtr_complex_float, 1)  \
    X(zgeru, vtr_complex_double, 0) \
    X(zgerc, vtr_complex_double, 1)
/* clang-format on */
#define VTR_DECLARE(name, T, conjugated)                                             \
    VTR_API void vtr_blas_##name(const vtr_int* m, const vtr_int* n, const T* alpha, \
                                 VTR_TWO_VECTORS(const T, const T), VTR_MATRIX(T));
VTR_FOR_GER(VTR_DECLARE)
#undef VTR_DECLARE

#endif
