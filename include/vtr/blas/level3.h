/* Level 3 with a symmetric, Hermitian or triangular matrix.
 *
 * Such a matrix is given by one triangle: the upper for uplo U, else the lower. The other triangle is
 * neither read nor written. The symmetric routines (sy) never conjugate; the Hermitian ones (he) ignore the
 * imaginary parts of a diagonal. Below, X' is the transpose of X for sy and its conjugate transpose for he.
 *
 * Side L has A on the left, of order m; any other letter on the right, of order n. With beta zero C is not
 * read; with alpha zero A and B are not. No routine can fail: without work memory it is only slower. */
#ifndef VTR_BLAS_LEVEL3_H
#define VTR_BLAS_LEVEL3_H

#include <vtr/types.h>

/* C := alpha A B + beta C, or alpha B A + beta C, for A = A'. B and C are m x n. */
#define VTR_SYMM_PARAMETERS(T)                                                                          \
    const char *side, const char *uplo, const vtr_int *m, const vtr_int *n, const T *alpha, const T *a, \
        const vtr_int *lda, const T *b, const vtr_int *ldb, const T *beta, T *c, const vtr_int *ldc
VTR_API void vtr_blas_xssymm(VTR_SYMM_PARAMETERS(float));
VTR_API void vtr_blas_xdsymm(VTR_SYMM_PARAMETERS(double));
VTR_API void vtr_blas_xcsymm(VTR_SYMM_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_xzsymm(VTR_SYMM_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_xchemm(VTR_SYMM_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_xzhemm(VTR_SYMM_PARAMETERS(vtr_complex_double));

/* The rank-k update of C = C' of order n. For trans N, C := alpha A A' + beta C with an n x k matrix A; for
 * any other letter, C := alpha A' A + beta C with a k x n one. The Hermitian forms take real factors.
 *
 * With beta one and nothing to add C is not touched; otherwise a Hermitian diagonal ends up real. A negative
 * k does nothing. */
#define VTR_SYRK_PARAMETERS(T, Factor)                                                            \
    const char *uplo, const char *trans, const vtr_int *n, const vtr_int *k, const Factor *alpha, \
        const T *a, const vtr_int *lda, const Factor *beta, T *c, const vtr_int *ldc
VTR_API void vtr_blas_xssyrk(VTR_SYRK_PARAMETERS(float, float));
VTR_API void vtr_blas_xdsyrk(VTR_SYRK_PARAMETERS(double, double));
VTR_API void vtr_blas_xcsyrk(VTR_SYRK_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_blas_xzsyrk(VTR_SYRK_PARAMETERS(vtr_complex_double, vtr_complex_double));
VTR_API void vtr_blas_xcherk(VTR_SYRK_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_blas_xzherk(VTR_SYRK_PARAMETERS(vtr_complex_double, double));

/* The same, but a negative k counts as 0. */
VTR_API void vtr_blas_ssyrk_pst(VTR_SYRK_PARAMETERS(float, float));
VTR_API void vtr_blas_dsyrk_pst(VTR_SYRK_PARAMETERS(double, double));
VTR_API void vtr_blas_csyrk_pst(VTR_SYRK_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_blas_zsyrk_pst(VTR_SYRK_PARAMETERS(vtr_complex_double, vtr_complex_double));
VTR_API void vtr_blas_cherk_pst(VTR_SYRK_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_blas_zherk_pst(VTR_SYRK_PARAMETERS(vtr_complex_double, double));

/* The same as dsyrk_pst, but any n other than 0 counts as 4. */
VTR_API void vtr_blas_dsyrk_4k(VTR_SYRK_PARAMETERS(double, double));

/* The rank-2k update of C = C' of order n: C := P + P' + beta C. For trans N, P = alpha A B' with n x k
 * matrices A and B; for any other letter, P = alpha A' B with k x n ones. The Hermitian forms take a real
 * beta. */
#define VTR_SYR2K_PARAMETERS(T, Beta)                                                                    \
    const char *uplo, const char *trans, const vtr_int *n, const vtr_int *k, const T *alpha, const T *a, \
        const vtr_int *lda, const T *b, const vtr_int *ldb, const Beta *beta, T *c, const vtr_int *ldc
VTR_API void vtr_blas_xssyr2k(VTR_SYR2K_PARAMETERS(float, float));
VTR_API void vtr_blas_xdsyr2k(VTR_SYR2K_PARAMETERS(double, double));
VTR_API void vtr_blas_xcsyr2k(VTR_SYR2K_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_blas_xzsyr2k(VTR_SYR2K_PARAMETERS(vtr_complex_double, vtr_complex_double));
VTR_API void vtr_blas_xcher2k(VTR_SYR2K_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_blas_xzher2k(VTR_SYR2K_PARAMETERS(vtr_complex_double, double));

/* B := alpha op(A) B, or alpha B op(A), for a triangle A and an m x n matrix B. op(A) is A for transa N, its
 * transpose for T and its conjugate transpose for any other letter. With diag U the diagonal is ones and is
 * not read; with diag N the stored one counts. From the left alpha scales B first, except in the d routine
 * for m <= 8; there, and from the right, it goes into each term. */
#define VTR_TRMM_PARAMETERS(T)                                                                  \
    const char *side, const char *uplo, const char *transa, const char *diag, const vtr_int *m, \
        const vtr_int *n, const T *alpha, const T *a, const vtr_int *lda, T *b, const vtr_int *ldb
VTR_API void vtr_blas_xstrmm(VTR_TRMM_PARAMETERS(float));
VTR_API void vtr_blas_xdtrmm(VTR_TRMM_PARAMETERS(double));
VTR_API void vtr_blas_xctrmm(VTR_TRMM_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_xztrmm(VTR_TRMM_PARAMETERS(vtr_complex_double));

/* The same with the inverse of op(A): solves op(A) X = alpha B, or X op(A) = alpha B, and leaves X in B. A
 * zero on the diagonal gives infinities or NaN.
 *
 * The s, c and z routines always divide by the diagonal. So does the d routine from the left when B has fewer
 * than four rows or fewer than four columns. Otherwise it may multiply by the reciprocal, which can differ in
 * the last bit, and overflows for a diagonal element below about 5.6e-309. */
VTR_API void vtr_blas_xstrsm(VTR_TRMM_PARAMETERS(float));
VTR_API void vtr_blas_xdtrsm(VTR_TRMM_PARAMETERS(double));
VTR_API void vtr_blas_xctrsm(VTR_TRMM_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_xztrsm(VTR_TRMM_PARAMETERS(vtr_complex_double));

/* The product of trmm with a packed triangle: ap holds its columns, one after the other. From the left this d
 * routine scales B first for m < 4 and for n < 4 too. */
#define VTR_PTRMM_PARAMETERS(T)                                                                 \
    const char *side, const char *uplo, const char *transa, const char *diag, const vtr_int *m, \
        const vtr_int *n, const T *alpha, const T *ap, T *b, const vtr_int *ldb
VTR_API void vtr_blas_xsptrmm(VTR_PTRMM_PARAMETERS(float));
VTR_API void vtr_blas_xdptrmm(VTR_PTRMM_PARAMETERS(double));

#endif
