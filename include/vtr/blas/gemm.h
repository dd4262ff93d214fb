/* General matrix products, C := alpha op(A) op(B) + beta C. C is m x n, op(A) m x k and op(B) k x n;
 * op is the identity for the letter N, the transpose for T and the conjugate transpose for any other.
 *
 * Nothing happens unless m and n are positive. With beta zero C is not read, with alpha zero A and B
 * are not. No product can fail: without work memory it is only slower. */
#ifndef VTR_BLAS_GEMM_H
#define VTR_BLAS_GEMM_H

#include <vtr/types.h>

/* The thirteen parameters of a product whose A has elements of type A, and all else of type T. */
#define VTR_GEMM_PARAMETERS(A, T)                                                                            \
    const char *transa, const char *transb, const vtr_int *m, const vtr_int *n, const vtr_int *k,            \
        const T *alpha, const A *a, const vtr_int *lda, const T *b, const vtr_int *ldb, const T *beta, T *c, \
        const vtr_int *ldc

VTR_API void vtr_blas_xsgemm(VTR_GEMM_PARAMETERS(float, float));
VTR_API void vtr_blas_xdgemm(VTR_GEMM_PARAMETERS(double, double));
VTR_API void vtr_blas_xcgemm(VTR_GEMM_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_blas_xzgemm(VTR_GEMM_PARAMETERS(vtr_complex_double, vtr_complex_double));

/* By three real products in place of four. That saves up to a quarter of the time; in return the
 * error of an imaginary part is small against the whole element, not against that part. */
VTR_API void vtr_blas_xcgemm3m(VTR_GEMM_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_blas_xzgemm3m(VTR_GEMM_PARAMETERS(vtr_complex_double, vtr_complex_double));

/* With a real A. */
VTR_API void vtr_blas_xscgemm(VTR_GEMM_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_xdzgemm(VTR_GEMM_PARAMETERS(double, vtr_complex_double));

#endif
