/* The pieces of the complex products that work through real ones: gemm3m and the product with a real A. They
 * move blocks between complex matrices and real matrices of their parts. */
#ifndef VTR_BLAS_GEMM_BY_PARTS_H
#define VTR_BLAS_GEMM_BY_PARTS_H

#include <vtr/blas/gemm_kernels.h>

/* Copies the m x n block of op(X) that starts at row i0 and column j0, counted from 0, into three real
 * matrices with the leading dimension m: the real parts, the imaginary parts and their sums. The last letter
 * is op: n for X itself, t for its transpose, c for its conjugate transpose. copya and copyb do the same. */
#define VTR_GEMM3M_COPY_PARAMETERS(Real, T) \
    vtr_int m, vtr_int n, const T *x, vtr_int ldx, vtr_int i0, vtr_int j0, Real *re, Real *im, Real *sum
VTR_API void vtr_blas_cgemm3m_copyan(VTR_GEMM3M_COPY_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_zgemm3m_copyan(VTR_GEMM3M_COPY_PARAMETERS(double, vtr_complex_double));
VTR_API void vtr_blas_cgemm3m_copyat(VTR_GEMM3M_COPY_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_zgemm3m_copyat(VTR_GEMM3M_COPY_PARAMETERS(double, vtr_complex_double));
VTR_API void vtr_blas_cgemm3m_copyac(VTR_GEMM3M_COPY_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_zgemm3m_copyac(VTR_GEMM3M_COPY_PARAMETERS(double, vtr_complex_double));
VTR_API void vtr_blas_cgemm3m_copybn(VTR_GEMM3M_COPY_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_zgemm3m_copybn(VTR_GEMM3M_COPY_PARAMETERS(double, vtr_complex_double));
VTR_API void vtr_blas_cgemm3m_copybt(VTR_GEMM3M_COPY_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_zgemm3m_copybt(VTR_GEMM3M_COPY_PARAMETERS(double, vtr_complex_double));
VTR_API void vtr_blas_cgemm3m_copybc(VTR_GEMM3M_COPY_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_zgemm3m_copybc(VTR_GEMM3M_COPY_PARAMETERS(double, vtr_complex_double));

/* The product of <vtr/blas/gemm.h> with a real A, without packing and without a shortcut for an alpha of
 * zero. */
VTR_API void vtr_blas_scgemm_pst(VTR_GEMM_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_dzgemm_pst(VTR_GEMM_PARAMETERS(double, vtr_complex_double));

/* C := beta C for an m x n matrix. C is not read for a beta of zero. */
VTR_API void vtr_blas_scgemm_mscale(VTR_GEMM_MSCALE_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_dzgemm_mscale(VTR_GEMM_MSCALE_PARAMETERS(vtr_complex_double));

/* W := alpha op(B) for a k x n matrix op(B). The real matrix W has 2 n columns: the real and the imaginary
 * parts of each column in turn. */
#define VTR_GEMM1_COPYB_PARAMETERS(Real, T)                                                          \
    const char *transb, const vtr_int *k, const vtr_int *n, const T *b, const vtr_int *ldb, Real *w, \
        const vtr_int *ldw, const T *alpha
VTR_API void vtr_blas_scgemm1_copyb(VTR_GEMM1_COPYB_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_dzgemm1_copyb(VTR_GEMM1_COPYB_PARAMETERS(double, vtr_complex_double));

/* C := W + beta C for an m x n matrix C and a W of that form. */
#define VTR_GEMM1_COPYC_B_BWD_PARAMETERS(Real, T)                                                    \
    const vtr_int *m, const vtr_int *n, T *c, const vtr_int *ldc, const Real *w, const vtr_int *ldw, \
        const T *beta
VTR_API void vtr_blas_scgemm1_copyc_b_bwd(VTR_GEMM1_COPYC_B_BWD_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_dzgemm1_copyc_b_bwd(VTR_GEMM1_COPYC_B_BWD_PARAMETERS(double, vtr_complex_double));

/* W := alpha op(B) for a k x n matrix op(B). From here on W is two real matrices, wre and wim, with the same
 * leading dimension. */
#define VTR_MIXED_GEMM_COPYB_PARAMETERS(Real, T)                                                       \
    const char *transb, const vtr_int *k, const vtr_int *n, const T *b, const vtr_int *ldb, Real *wre, \
        Real *wim, const vtr_int *ldw, const T *alpha
VTR_API void vtr_blas_scgemm_copyb(VTR_MIXED_GEMM_COPYB_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_dzgemm_copyb(VTR_MIXED_GEMM_COPYB_PARAMETERS(double, vtr_complex_double));

/* C := W + beta C for an m x n matrix. */
#define VTR_GEMM2_COPYC_B_BWD_PARAMETERS(Real, T)                                                   \
    const vtr_int *m, const vtr_int *n, T *c, const vtr_int *ldc, const Real *wre, const Real *wim, \
        const vtr_int *ldw, const T *beta
VTR_API void vtr_blas_scgemm2_copyc_b_bwd(VTR_GEMM2_COPYC_B_BWD_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_dzgemm2_copyc_b_bwd(VTR_GEMM2_COPYC_B_BWD_PARAMETERS(double, vtr_complex_double));

/* C := W for an m x n matrix. */
#define VTR_GEMM_COPYC_BWD_PARAMETERS(Real, T)                                                      \
    const vtr_int *m, const vtr_int *n, T *c, const vtr_int *ldc, const Real *wre, const Real *wim, \
        const vtr_int *ldw
VTR_API void vtr_blas_scgemm_copyc_bwd(VTR_GEMM_COPYC_BWD_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_dzgemm_copyc_bwd(VTR_GEMM_COPYC_BWD_PARAMETERS(double, vtr_complex_double));

/* W := C for an m x n matrix. */
#define VTR_GEMM_COPYC_FWD_PARAMETERS(Real, T)                                                \
    const vtr_int *m, const vtr_int *n, const T *c, const vtr_int *ldc, Real *wre, Real *wim, \
        const vtr_int *ldw
VTR_API void vtr_blas_scgemm_copyc_fwd(VTR_GEMM_COPYC_FWD_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_dzgemm_copyc_fwd(VTR_GEMM_COPYC_FWD_PARAMETERS(double, vtr_complex_double));

/* Four work buffers at multiples of 4096 bytes, from one allocation, `raw`: p1 and p2 have 20,000,000 bytes
 * each, p3 and p4 have 128 x 5000 reals. All five are null when memory is short. */
#define VTR_GEMM_GETBUFS_PARAMETERS(Real)                                                            \
    const void *unused1, const void *unused2, const void *unused3, void **raw, Real **p1, Real **p2, \
        Real **p3, Real **p4
VTR_API void vtr_blas_scgemm_getbufs(VTR_GEMM_GETBUFS_PARAMETERS(float));
VTR_API void vtr_blas_dzgemm_getbufs(VTR_GEMM_GETBUFS_PARAMETERS(double));

/* Gives that allocation back. */
VTR_API void vtr_blas_scgemm_freebufs(void* raw);
VTR_API void vtr_blas_dzgemm_freebufs(void* raw);

#endif
