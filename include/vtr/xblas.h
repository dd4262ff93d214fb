/* Products of a matrix and a vector, y := alpha op(A) x + beta y, in a precision that the caller chooses for
 * each call. Their main use is the residual b - A x of iterative refinement, where nearly all digits cancel.
 * The routines with a 2 in their name take x in twice the precision, as the sum of a head and a tail.
 *
 * Matrices are column-major. A vector with a negative increment is passed by its lowest address, which is
 * that of its last element; with an increment of 0 all its elements are one and the same. y must not overlap
 * A or x. Each element of y is one running sum along its row of op(A), so its bits are the same on every
 * machine. No routine allocates memory or reports anything.
 *
 * The routines differ in what a factor of zero spares. What is read can bring NaN into y.
 */
/* clang-format off */
/*                     A and x are not read    y is not read                  alpha = 0, beta = 1
 *     gemv, gemv2     if alpha = 0            if beta = 0                    multiplies y by 1
 *     symv, hemv      if alpha = 0            if beta = 0 and alpha = 1      does nothing
 *     gbmv, gbmv2,
 *     symv2, hemv2    -                       -                              does nothing
 */
/* clang-format on */
#ifndef VTR_XBLAS_H
#define VTR_XBLAS_H

#include <vtr/types.h>

/* `trans`: what op(A) is. Any other code means the transpose. */
#define VTR_XBLAS_NO_TRANSPOSE 111
#define VTR_XBLAS_TRANSPOSE 112
#define VTR_XBLAS_CONJUGATE_TRANSPOSE 113

/* `uplo`: the triangle of A that is stored. With any other code the lower one is read. */
#define VTR_XBLAS_UPPER 121
#define VTR_XBLAS_LOWER 122

/* `prec`: the least precision of the products and sums; none is below that of the data. With any other code
 * nothing happens. Extra precision has about 106 bits, but gives NaN for an infinity, for an overflow and for
 * a factor above 1.34e300. */
#define VTR_XBLAS_SINGLE 211
#define VTR_XBLAS_DOUBLE 212
#define VTR_XBLAS_INDIGENOUS 213 /* the widest of the processor's vectors: double */
#define VTR_XBLAS_EXTRA 214

/* For a general m x n matrix. If x is empty, y still becomes beta y. Nothing happens if lda is below m
 * (complex data) or below 0 (real data, whose columns may overlap). */
#define VTR_GEMV_X_PARAMETERS(T)                                                                       \
    const int32_t *trans, const vtr_int *m, const vtr_int *n, const T *alpha, const T *a,              \
        const vtr_int *lda, const T *x, const vtr_int *incx, const T *beta, T *y, const vtr_int *incy, \
        const int32_t *prec
VTR_API void vtr_xblas_blas_sgemv_x(VTR_GEMV_X_PARAMETERS(float));
VTR_API void vtr_xblas_blas_dgemv_x(VTR_GEMV_X_PARAMETERS(double));
VTR_API void vtr_xblas_blas_cgemv_x(VTR_GEMV_X_PARAMETERS(vtr_complex_float));
VTR_API void vtr_xblas_blas_zgemv_x(VTR_GEMV_X_PARAMETERS(vtr_complex_double));

/* The same with x = head_x + tail_x. */
#define VTR_GEMV2_X_PARAMETERS(T)                                                                       \
    const int32_t *trans, const vtr_int *m, const vtr_int *n, const T *alpha, const T *a,               \
        const vtr_int *lda, const T *head_x, const T *tail_x, const vtr_int *incx, const T *beta, T *y, \
        const vtr_int *incy, const int32_t *prec
VTR_API void vtr_xblas_blas_sgemv2_x(VTR_GEMV2_X_PARAMETERS(float));
VTR_API void vtr_xblas_blas_dgemv2_x(VTR_GEMV2_X_PARAMETERS(double));
VTR_API void vtr_xblas_blas_cgemv2_x(VTR_GEMV2_X_PARAMETERS(vtr_complex_float));
VTR_API void vtr_xblas_blas_zgemv2_x(VTR_GEMV2_X_PARAMETERS(vtr_complex_double));

/* For an m x n band matrix with kl diagonals below the main one and ku above. Element (i, j) lies at
 * a[ku + i - j + j lda], and no other place is read. Nothing happens if m or n is 0, if kl or ku is negative,
 * or if lda is not above kl + ku. */
#define VTR_GBMV_X_PARAMETERS(T)                                                                        \
    const int32_t *trans, const vtr_int *m, const vtr_int *n, const vtr_int *kl, const vtr_int *ku,     \
        const T *alpha, const T *a, const vtr_int *lda, const T *x, const vtr_int *incx, const T *beta, \
        T *y, const vtr_int *incy, const int32_t *prec
VTR_API void vtr_xblas_blas_sgbmv_x(VTR_GBMV_X_PARAMETERS(float));
VTR_API void vtr_xblas_blas_dgbmv_x(VTR_GBMV_X_PARAMETERS(double));
VTR_API void vtr_xblas_blas_cgbmv_x(VTR_GBMV_X_PARAMETERS(vtr_complex_float));
VTR_API void vtr_xblas_blas_zgbmv_x(VTR_GBMV_X_PARAMETERS(vtr_complex_double));

/* The same with x = head_x + tail_x. */
#define VTR_GBMV2_X_PARAMETERS(T)                                                                   \
    const int32_t *trans, const vtr_int *m, const vtr_int *n, const vtr_int *kl, const vtr_int *ku, \
        const T *alpha, const T *a, const vtr_int *lda, const T *head_x, const T *tail_x,           \
        const vtr_int *incx, const T *beta, T *y, const vtr_int *incy, const int32_t *prec
VTR_API void vtr_xblas_blas_sgbmv2_x(VTR_GBMV2_X_PARAMETERS(float));
VTR_API void vtr_xblas_blas_dgbmv2_x(VTR_GBMV2_X_PARAMETERS(double));
VTR_API void vtr_xblas_blas_cgbmv2_x(VTR_GBMV2_X_PARAMETERS(vtr_complex_float));
VTR_API void vtr_xblas_blas_zgbmv2_x(VTR_GBMV2_X_PARAMETERS(vtr_complex_double));

/* For a symmetric n x n matrix, of which only one triangle is read. Nothing is conjugated. Nothing happens if
 * lda is below n. */
#define VTR_SYMV_X_PARAMETERS(T)                                                                       \
    const int32_t *uplo, const vtr_int *n, const T *alpha, const T *a, const vtr_int *lda, const T *x, \
        const vtr_int *incx, const T *beta, T *y, const vtr_int *incy, const int32_t *prec
VTR_API void vtr_xblas_blas_ssymv_x(VTR_SYMV_X_PARAMETERS(float));
VTR_API void vtr_xblas_blas_dsymv_x(VTR_SYMV_X_PARAMETERS(double));
VTR_API void vtr_xblas_blas_csymv_x(VTR_SYMV_X_PARAMETERS(vtr_complex_float));
VTR_API void vtr_xblas_blas_zsymv_x(VTR_SYMV_X_PARAMETERS(vtr_complex_double));

/* The same with x = head_x + tail_x. */
#define VTR_SYMV2_X_PARAMETERS(T)                                                                           \
    const int32_t *uplo, const vtr_int *n, const T *alpha, const T *a, const vtr_int *lda, const T *head_x, \
        const T *tail_x, const vtr_int *incx, const T *beta, T *y, const vtr_int *incy, const int32_t *prec
VTR_API void vtr_xblas_blas_ssymv2_x(VTR_SYMV2_X_PARAMETERS(float));
VTR_API void vtr_xblas_blas_dsymv2_x(VTR_SYMV2_X_PARAMETERS(double));
VTR_API void vtr_xblas_blas_csymv2_x(VTR_SYMV2_X_PARAMETERS(vtr_complex_float));
VTR_API void vtr_xblas_blas_zsymv2_x(VTR_SYMV2_X_PARAMETERS(vtr_complex_double));

/* As symv, for a Hermitian matrix. The imaginary parts of its diagonal are not read. With an unknown `uplo`,
 * the lower triangle is taken for that of the conjugate of A. */
VTR_API void vtr_xblas_blas_chemv_x(VTR_SYMV_X_PARAMETERS(vtr_complex_float));
VTR_API void vtr_xblas_blas_zhemv_x(VTR_SYMV_X_PARAMETERS(vtr_complex_double));

/* The same with x = head_x + tail_x. */
VTR_API void vtr_xblas_blas_chemv2_x(VTR_SYMV2_X_PARAMETERS(vtr_complex_float));
VTR_API void vtr_xblas_blas_zhemv2_x(VTR_SYMV2_X_PARAMETERS(vtr_complex_double));

#endif
