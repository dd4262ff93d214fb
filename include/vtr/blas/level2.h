/* clang-format off */
/* Level 2: products, updates and solves of a matrix with vectors, in three kinds of storage. With i and j
 * counted from 0:
 *
 *     dense    A(i, j) is a[i + j lda].
 *     packed   The columns of one triangle, one after the other: n (n + 1) / 2 elements.
 *     band     A(i, j) is a[ku + i - j + j lda], for kl diagonals below the main one and ku above it, and
 *              lda > kl + ku. Of a triangle with k diagonals beside the main one, ku is k for the upper
 *              and 0 for the lower.
 *
 *     uplo     U: the upper triangle is stored.   Any other letter: the lower.
 *     trans    N: op(A) is A.  T: its transpose.  Any other letter: its conjugate transpose, A^H.
 *     diag     N: the stored diagonal counts.     Any other letter: the diagonal is ones.
 *
 * Not read: the other triangle, a unit diagonal, the corners of a band outside the matrix, the imaginary
 * parts of a Hermitian diagonal, y when beta is zero, A and x when alpha is. Nothing happens when a size
 * is below 1. A vector that is written must not have the increment 0. No routine takes memory. */
/* clang-format on */
#ifndef VTR_BLAS_LEVEL2_H
#define VTR_BLAS_LEVEL2_H

#include <vtr/types.h>

/* y := alpha op(A) x + beta y for a dense m x n matrix. For trans N, x has n elements and y has m; otherwise
 * it is the other way round. The last two multiply a real matrix by a complex vector. */
#define VTR_GEMV_PARAMETERS(A, T)                                                                          \
    const char *trans, const vtr_int *m, const vtr_int *n, const T *alpha, const A *a, const vtr_int *lda, \
        const T *x, const vtr_int *incx, const T *beta, T *y, const vtr_int *incy
VTR_API void vtr_blas_xsgemv(VTR_GEMV_PARAMETERS(float, float));
VTR_API void vtr_blas_xdgemv(VTR_GEMV_PARAMETERS(double, double));
VTR_API void vtr_blas_xcgemv(VTR_GEMV_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_blas_xzgemv(VTR_GEMV_PARAMETERS(vtr_complex_double, vtr_complex_double));
VTR_API void vtr_blas_scgemv(VTR_GEMV_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_dzgemv(VTR_GEMV_PARAMETERS(double, vtr_complex_double));

/* The same for an m x n band matrix. */
#define VTR_GBMV_PARAMETERS(T)                                                                          \
    const char *trans, const vtr_int *m, const vtr_int *n, const vtr_int *kl, const vtr_int *ku,        \
        const T *alpha, const T *a, const vtr_int *lda, const T *x, const vtr_int *incx, const T *beta, \
        T *y, const vtr_int *incy
VTR_API void vtr_blas_sgbmv(VTR_GBMV_PARAMETERS(float));
VTR_API void vtr_blas_dgbmv(VTR_GBMV_PARAMETERS(double));
VTR_API void vtr_blas_cgbmv(VTR_GBMV_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgbmv(VTR_GBMV_PARAMETERS(vtr_complex_double));

/* Two products in one pass over a dense m x n matrix: y1 := alpha A x1 + beta y1 and y2 := alpha A^H x2 +
 * beta y2. x1 and y2 have n elements, x2 and y1 have m. */
#define VTR_GEM2V_PARAMETERS(T)                                                                              \
    const vtr_int *m, const vtr_int *n, const T *alpha, const T *a, const vtr_int *lda, const T *x1,         \
        const vtr_int *incx1, const T *x2, const vtr_int *incx2, const T *beta, T *y1, const vtr_int *incy1, \
        T *y2, const vtr_int *incy2
VTR_API void vtr_blas_sgem2vu(VTR_GEM2V_PARAMETERS(float));
VTR_API void vtr_blas_dgem2vu(VTR_GEM2V_PARAMETERS(double));
VTR_API void vtr_blas_cgem2vc(VTR_GEM2V_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgem2vc(VTR_GEM2V_PARAMETERS(vtr_complex_double));

/* y := alpha A x + beta y for a dense matrix of order n that is real symmetric or complex Hermitian. */
#define VTR_SYMV_PARAMETERS(T)                                                                      \
    const char *uplo, const vtr_int *n, const T *alpha, const T *a, const vtr_int *lda, const T *x, \
        const vtr_int *incx, const T *beta, T *y, const vtr_int *incy
VTR_API void vtr_blas_xssymv(VTR_SYMV_PARAMETERS(float));
VTR_API void vtr_blas_xdsymv(VTR_SYMV_PARAMETERS(double));
VTR_API void vtr_blas_chemv(VTR_SYMV_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zhemv(VTR_SYMV_PARAMETERS(vtr_complex_double));

/* The same in packed storage. */
#define VTR_SPMV_PARAMETERS(T)                                                                        \
    const char *uplo, const vtr_int *n, const T *alpha, const T *ap, const T *x, const vtr_int *incx, \
        const T *beta, T *y, const vtr_int *incy
VTR_API void vtr_blas_sspmv(VTR_SPMV_PARAMETERS(float));
VTR_API void vtr_blas_dspmv(VTR_SPMV_PARAMETERS(double));
VTR_API void vtr_blas_chpmv(VTR_SPMV_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zhpmv(VTR_SPMV_PARAMETERS(vtr_complex_double));

/* The same in band storage. */
#define VTR_SBMV_PARAMETERS(T)                                                                            \
    const char *uplo, const vtr_int *n, const vtr_int *k, const T *alpha, const T *a, const vtr_int *lda, \
        const T *x, const vtr_int *incx, const T *beta, T *y, const vtr_int *incy
VTR_API void vtr_blas_ssbmv(VTR_SBMV_PARAMETERS(float));
VTR_API void vtr_blas_dsbmv(VTR_SBMV_PARAMETERS(double));
VTR_API void vtr_blas_chbmv(VTR_SBMV_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zhbmv(VTR_SBMV_PARAMETERS(vtr_complex_double));

/* For a dense triangle of order n, x := op(A) x (trmv) and x := inverse(op(A)) x (trsv). In a solve, a zero
 * on the diagonal gives infinities or NaN. */
#define VTR_TRMV_PARAMETERS(T)                                                                               \
    const char *uplo, const char *trans, const char *diag, const vtr_int *n, const T *a, const vtr_int *lda, \
        T *x, const vtr_int *incx
VTR_API void vtr_blas_xstrmv(VTR_TRMV_PARAMETERS(float));
VTR_API void vtr_blas_xdtrmv(VTR_TRMV_PARAMETERS(double));
VTR_API void vtr_blas_xctrmv(VTR_TRMV_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_xztrmv(VTR_TRMV_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_strsv(VTR_TRMV_PARAMETERS(float));
VTR_API void vtr_blas_dtrsv(VTR_TRMV_PARAMETERS(double));
VTR_API void vtr_blas_ctrsv(VTR_TRMV_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_ztrsv(VTR_TRMV_PARAMETERS(vtr_complex_double));

/* The same product (tpmv) and solve (tpsv) in packed storage. */
#define VTR_TPMV_PARAMETERS(T)                                                                  \
    const char *uplo, const char *trans, const char *diag, const vtr_int *n, const T *ap, T *x, \
        const vtr_int *incx
VTR_API void vtr_blas_stpmv(VTR_TPMV_PARAMETERS(float));
VTR_API void vtr_blas_dtpmv(VTR_TPMV_PARAMETERS(double));
VTR_API void vtr_blas_ctpmv(VTR_TPMV_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_ztpmv(VTR_TPMV_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_stpsv(VTR_TPMV_PARAMETERS(float));
VTR_API void vtr_blas_dtpsv(VTR_TPMV_PARAMETERS(double));
VTR_API void vtr_blas_ctpsv(VTR_TPMV_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_ztpsv(VTR_TPMV_PARAMETERS(vtr_complex_double));

/* The same product (tbmv) and solve (tbsv) in band storage. */
#define VTR_TBMV_PARAMETERS(T)                                                                             \
    const char *uplo, const char *trans, const char *diag, const vtr_int *n, const vtr_int *k, const T *a, \
        const vtr_int *lda, T *x, const vtr_int *incx
VTR_API void vtr_blas_stbmv(VTR_TBMV_PARAMETERS(float));
VTR_API void vtr_blas_dtbmv(VTR_TBMV_PARAMETERS(double));
VTR_API void vtr_blas_ctbmv(VTR_TBMV_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_ztbmv(VTR_TBMV_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_stbsv(VTR_TBMV_PARAMETERS(float));
VTR_API void vtr_blas_dtbsv(VTR_TBMV_PARAMETERS(double));
VTR_API void vtr_blas_ctbsv(VTR_TBMV_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_ztbsv(VTR_TBMV_PARAMETERS(vtr_complex_double));

/* One thread's share of trmv. x is nslice neighbouring elements of the whole vector, and `a` is the nslice x
 * n block of op(A) that holds all of their rows; it begins or ends with a triangle. xcopy holds,
 * contiguously, the n elements of the whole input that belong to the block's columns. */
#define VTR_TRMV_IN_THREAD_PARAMETERS(T)                                                                     \
    const char *uplo, const char *trans, const char *diag, const vtr_int *n, const T *a, const vtr_int *lda, \
        T *x, const vtr_int *incx, const vtr_int *nslice, const T *xcopy
VTR_API void vtr_blas_xstrmv_in_thread(VTR_TRMV_IN_THREAD_PARAMETERS(float));
VTR_API void vtr_blas_xdtrmv_in_thread(VTR_TRMV_IN_THREAD_PARAMETERS(double));
VTR_API void vtr_blas_xctrmv_in_thread(VTR_TRMV_IN_THREAD_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_xztrmv_in_thread(VTR_TRMV_IN_THREAD_PARAMETERS(vtr_complex_double));

/* A += alpha x y^T (ger, geru) or alpha x y^H (gerc) for a dense m x n matrix; x has m elements and y has n.
 * A column whose element of y is zero is skipped. */
#define VTR_GER_PARAMETERS(T)                                                                        \
    const vtr_int *m, const vtr_int *n, const T *alpha, const T *x, const vtr_int *incx, const T *y, \
        const vtr_int *incy, T *a, const vtr_int *lda
VTR_API void vtr_blas_sger(VTR_GER_PARAMETERS(float));
VTR_API void vtr_blas_dger(VTR_GER_PARAMETERS(double));
VTR_API void vtr_blas_cgeru(VTR_GER_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgeru(VTR_GER_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_cgerc(VTR_GER_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgerc(VTR_GER_PARAMETERS(vtr_complex_double));

/* A += alpha x x^H for a dense symmetric or Hermitian matrix of order n, with a real alpha. A column whose
 * element of x is zero is skipped. Unless alpha is zero, a Hermitian diagonal ends up real. */
#define VTR_SYR_PARAMETERS(Real, T)                                                               \
    const char *uplo, const vtr_int *n, const Real *alpha, const T *x, const vtr_int *incx, T *a, \
        const vtr_int *lda
VTR_API void vtr_blas_xssyr(VTR_SYR_PARAMETERS(float, float));
VTR_API void vtr_blas_xdsyr(VTR_SYR_PARAMETERS(double, double));
VTR_API void vtr_blas_cher(VTR_SYR_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_zher(VTR_SYR_PARAMETERS(double, vtr_complex_double));

/* The same in packed storage. */
#define VTR_SPR_PARAMETERS(Real, T) \
    const char *uplo, const vtr_int *n, const Real *alpha, const T *x, const vtr_int *incx, T *ap
VTR_API void vtr_blas_sspr(VTR_SPR_PARAMETERS(float, float));
VTR_API void vtr_blas_dspr(VTR_SPR_PARAMETERS(double, double));
VTR_API void vtr_blas_chpr(VTR_SPR_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_zhpr(VTR_SPR_PARAMETERS(double, vtr_complex_double));

/* A += alpha x y^H + conj(alpha) y x^H for a dense symmetric or Hermitian matrix of order n. A column whose
 * elements of x and y are both zero is skipped. Unless alpha is zero, a Hermitian diagonal ends up real. */
#define VTR_SYR2_PARAMETERS(T)                                                                       \
    const char *uplo, const vtr_int *n, const T *alpha, const T *x, const vtr_int *incx, const T *y, \
        const vtr_int *incy, T *a, const vtr_int *lda
VTR_API void vtr_blas_xssyr2(VTR_SYR2_PARAMETERS(float));
VTR_API void vtr_blas_xdsyr2(VTR_SYR2_PARAMETERS(double));
VTR_API void vtr_blas_cher2(VTR_SYR2_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zher2(VTR_SYR2_PARAMETERS(vtr_complex_double));

/* The same in packed storage. */
#define VTR_SPR2_PARAMETERS(T)                                                                       \
    const char *uplo, const vtr_int *n, const T *alpha, const T *x, const vtr_int *incx, const T *y, \
        const vtr_int *incy, T *ap
VTR_API void vtr_blas_sspr2(VTR_SPR2_PARAMETERS(float));
VTR_API void vtr_blas_dspr2(VTR_SPR2_PARAMETERS(double));
VTR_API void vtr_blas_chpr2(VTR_SPR2_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zhpr2(VTR_SPR2_PARAMETERS(vtr_complex_double));

/* One thread's share of syr: n columns that have `offset` more rows, above their diagonal block for uplo U
 * and below it otherwise. x has n + offset elements. */
#define VTR_SYR_IN_THREAD_PARAMETERS(T)                                                        \
    const char *uplo, const vtr_int *n, const T *alpha, const T *x, const vtr_int *incx, T *a, \
        const vtr_int *lda, const vtr_int *offset
VTR_API void vtr_blas_xssyr_in_thread(VTR_SYR_IN_THREAD_PARAMETERS(float));
VTR_API void vtr_blas_xdsyr_in_thread(VTR_SYR_IN_THREAD_PARAMETERS(double));

/* Likewise one thread's share of syr2. */
#define VTR_SYR2_IN_THREAD_PARAMETERS(T)                                                             \
    const char *uplo, const vtr_int *n, const T *alpha, const T *x, const vtr_int *incx, const T *y, \
        const vtr_int *incy, T *a, const vtr_int *lda, const vtr_int *offset
VTR_API void vtr_blas_xssyr2_in_thread(VTR_SYR2_IN_THREAD_PARAMETERS(float));
VTR_API void vtr_blas_xdsyr2_in_thread(VTR_SYR2_IN_THREAD_PARAMETERS(double));

#endif
