/* Level 1: operations on vectors.
 *
 * A vector of n elements with the increment inc takes 1 + (n - 1) |inc| places of its array; a negative
 * increment walks them from the last to the first. For n < 1 nothing is read or written, and a sum is zero.
 * With an increment of 0 every element is the first, and each step sees what the one before it stored. */
#ifndef VTR_BLAS_LEVEL1_H
#define VTR_BLAS_LEVEL1_H

#include <vtr/types.h>

/* y := x. */
#define VTR_COPY_PARAMETERS(T) const vtr_int *n, const T *x, const vtr_int *incx, T *y, const vtr_int *incy
VTR_API void vtr_blas_xscopy(VTR_COPY_PARAMETERS(float));
VTR_API void vtr_blas_xdcopy(VTR_COPY_PARAMETERS(double));
VTR_API void vtr_blas_xccopy(VTR_COPY_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_xzcopy(VTR_COPY_PARAMETERS(vtr_complex_double));

/* Exchanges x and y. */
#define VTR_SWAP_PARAMETERS(T) const vtr_int *n, T *x, const vtr_int *incx, T *y, const vtr_int *incy
VTR_API void vtr_blas_xsswap(VTR_SWAP_PARAMETERS(float));
VTR_API void vtr_blas_xdswap(VTR_SWAP_PARAMETERS(double));
VTR_API void vtr_blas_xcswap(VTR_SWAP_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_xzswap(VTR_SWAP_PARAMETERS(vtr_complex_double));

/* x := alpha x. Zero multiplies like any other factor, so NaN stays NaN. The last two scale a complex vector
 * by a real number. */
#define VTR_SCAL_PARAMETERS(Alpha, T) const vtr_int *n, const Alpha *alpha, T *x, const vtr_int *incx
VTR_API void vtr_blas_sscal(VTR_SCAL_PARAMETERS(float, float));
VTR_API void vtr_blas_dscal(VTR_SCAL_PARAMETERS(double, double));
VTR_API void vtr_blas_cscal(VTR_SCAL_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_blas_zscal(VTR_SCAL_PARAMETERS(vtr_complex_double, vtr_complex_double));
VTR_API void vtr_blas_csscal(VTR_SCAL_PARAMETERS(float, vtr_complex_float));
VTR_API void vtr_blas_zdscal(VTR_SCAL_PARAMETERS(double, vtr_complex_double));

/* y := alpha x + y. Neither vector is read or written for an alpha of zero. */
#define VTR_AXPY_PARAMETERS(T) \
    const vtr_int *n, const T *alpha, const T *x, const vtr_int *incx, T *y, const vtr_int *incy
VTR_API void vtr_blas_xsaxpy(VTR_AXPY_PARAMETERS(float));
VTR_API void vtr_blas_xdaxpy(VTR_AXPY_PARAMETERS(double));
VTR_API void vtr_blas_xcaxpy(VTR_AXPY_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_xzaxpy(VTR_AXPY_PARAMETERS(vtr_complex_double));

/* y := alpha x + beta y. Nothing is read or written for an alpha of zero and a beta of one. Otherwise x is
 * read for an alpha of zero too, so NaN stays NaN; y is not read for a beta of zero. */
#define VTR_AXPBY_PARAMETERS(T)                                                             \
    const vtr_int *n, const T *alpha, const T *x, const vtr_int *incx, const T *beta, T *y, \
        const vtr_int *incy
VTR_API void vtr_blas_saxpby(VTR_AXPBY_PARAMETERS(float));
VTR_API void vtr_blas_daxpby(VTR_AXPBY_PARAMETERS(double));
VTR_API void vtr_blas_caxpby(VTR_AXPBY_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zaxpby(VTR_AXPBY_PARAMETERS(vtr_complex_double));

/* The sum of x(i) y(i). dsdot forms and adds the products of floats in double precision. */
#define VTR_DOT_PARAMETERS(T) \
    const vtr_int *n, const T *x, const vtr_int *incx, const T *y, const vtr_int *incy
VTR_API float vtr_blas_xsdot(VTR_DOT_PARAMETERS(float));
VTR_API double vtr_blas_xddot(VTR_DOT_PARAMETERS(double));
VTR_API double vtr_blas_dsdot(VTR_DOT_PARAMETERS(float));

/* sb plus the sum of x(i) y(i), formed in double precision and rounded once. It is sb for n < 1. */
VTR_API float vtr_blas_sdsdot(const vtr_int* n, const float* sb, const float* x, const vtr_int* incx,
                              const float* y, const vtr_int* incy);

/* result := the sum of x(i) y(i) (dotu) or of conj(x(i)) y(i) (dotc). Those in single precision also return
 * the address `result`. */
#define VTR_COMPLEX_DOT_PARAMETERS(T) \
    T *result, const vtr_int *n, const T *x, const vtr_int *incx, const T *y, const vtr_int *incy
VTR_API vtr_complex_float* vtr_blas_cdotu(VTR_COMPLEX_DOT_PARAMETERS(vtr_complex_float));
VTR_API vtr_complex_float* vtr_blas_xcdotc(VTR_COMPLEX_DOT_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zdotu(VTR_COMPLEX_DOT_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_zdotc(VTR_COMPLEX_DOT_PARAMETERS(vtr_complex_double));

/* |re| + |im| of one number: its magnitude, as the routines below measure it. */
VTR_API float vtr_blas_scabs1(const vtr_complex_float* z);
VTR_API double vtr_blas_dcabs1(const vtr_complex_double* z);

/* The sum of the magnitudes of x. */
VTR_API float vtr_blas_sasum(const vtr_int* n, const float* x, const vtr_int* incx);
VTR_API double vtr_blas_dasum(const vtr_int* n, const double* x, const vtr_int* incx);
VTR_API float vtr_blas_scasum(const vtr_int* n, const vtr_complex_float* x, const vtr_int* incx);
VTR_API double vtr_blas_dzasum(const vtr_int* n, const vtr_complex_double* x, const vtr_int* incx);

/* The first position, counted from 1, of the largest magnitude in x; 0 unless n and incx are positive. With
 * NaN in x it is some position. */
VTR_API vtr_int vtr_blas_isamax(const vtr_int* n, const float* x, const vtr_int* incx);
VTR_API vtr_int vtr_blas_idamax(const vtr_int* n, const double* x, const vtr_int* incx);
VTR_API vtr_int vtr_blas_icamax(const vtr_int* n, const vtr_complex_float* x, const vtr_int* incx);
VTR_API vtr_int vtr_blas_izamax(const vtr_int* n, const vtr_complex_double* x, const vtr_int* incx);

/* The same for the smallest magnitude. */
VTR_API vtr_int vtr_blas_isamin(const vtr_int* n, const float* x, const vtr_int* incx);
VTR_API vtr_int vtr_blas_idamin(const vtr_int* n, const double* x, const vtr_int* incx);
VTR_API vtr_int vtr_blas_icamin(const vtr_int* n, const vtr_complex_float* x, const vtr_int* incx);
VTR_API vtr_int vtr_blas_izamin(const vtr_int* n, const vtr_complex_double* x, const vtr_int* incx);

/* The Euclidean norm of x. It overflows only if the result does. */
VTR_API float vtr_blas_snrm2(const vtr_int* n, const float* x, const vtr_int* incx);
VTR_API double vtr_blas_dnrm2(const vtr_int* n, const double* x, const vtr_int* incx);
VTR_API float vtr_blas_scnrm2(const vtr_int* n, const vtr_complex_float* x, const vtr_int* incx);
VTR_API double vtr_blas_dznrm2(const vtr_int* n, const vtr_complex_double* x, const vtr_int* incx);

/* Applies a plane rotation: (x, y) := (c x + s y, c y - conj(s) x). The cosine c is always real; the last two
 * take a real sine as well. */
#define VTR_ROT_PARAMETERS(T, Cosine, Sine) \
    const vtr_int *n, T *x, const vtr_int *incx, T *y, const vtr_int *incy, const Cosine *c, const Sine *s
VTR_API void vtr_blas_xsrot(VTR_ROT_PARAMETERS(float, float, float));
VTR_API void vtr_blas_xdrot(VTR_ROT_PARAMETERS(double, double, double));
VTR_API void vtr_blas_xcrot(VTR_ROT_PARAMETERS(vtr_complex_float, float, vtr_complex_float));
VTR_API void vtr_blas_xzrot(VTR_ROT_PARAMETERS(vtr_complex_double, double, vtr_complex_double));
VTR_API void vtr_blas_xcsrot(VTR_ROT_PARAMETERS(vtr_complex_float, float, float));
VTR_API void vtr_blas_xzdrot(VTR_ROT_PARAMETERS(vtr_complex_double, double, double));

/* Finds the rotation (c, s) that takes (a, b) to (r, 0), and stores r in a. A real b becomes a number from
 * which the rotation can be rebuilt: s if |a| > |b|, else 1 / c, or 1 if c is zero; for a = b = 0 it is 0.
 *
 * The complex routines square a and b without scaling them. Where such a square overflows they give NaN, and
 * an a so small that its squares vanish counts as zero. */
VTR_API void vtr_blas_srotg(float* a, float* b, float* c, float* s);
VTR_API void vtr_blas_drotg(double* a, double* b, double* c, double* s);
VTR_API void vtr_blas_crotg(vtr_complex_float* a, const vtr_complex_float* b, float* c, vtr_complex_float* s);
VTR_API void vtr_blas_zrotg(vtr_complex_double* a, const vtr_complex_double* b, double* c,
                            vtr_complex_double* s);

/* clang-format off */
/* Applies a modified rotation: (x, y) := (h11 x + h12 y, h21 x + h22 y). param holds five numbers: a flag,
 * h11, h21, h12 and h22. The flag says which of them are implied, and those are not read:
 *
 *     flag   h11   h21   h12   h22
 *      -2     1     0     0     1
 *      -1    read  read  read  read
 *       0     1    read  read   1
 *       1    read  -1     1    read
 */
/* clang-format on */
#define VTR_ROTM_PARAMETERS(T) \
    const vtr_int *n, T *x, const vtr_int *incx, T *y, const vtr_int *incy, const T *param
VTR_API void vtr_blas_srotm(VTR_ROTM_PARAMETERS(float));
VTR_API void vtr_blas_drotm(VTR_ROTM_PARAMETERS(double));

/* Finds the modified rotation that zeroes the second element of (sqrt(d1) x1, sqrt(d2) y1). It goes into
 * param, and d1, d2 and x1 take their values after the rotation. */
VTR_API void vtr_blas_srotmg(float* d1, float* d2, float* x1, const float* y1, float* param);
VTR_API void vtr_blas_drotmg(double* d1, double* d2, double* x1, const double* y1, double* param);

/* The remaining routines pair a sparse vector with a dense vector y. The sparse one has nz values x, and
 * value i belongs to y(indx(i)); positions count from 1. The values are taken in order, so a position may
 * repeat. */

/* y(indx(i)) += a x(i). Nothing happens for an a of zero. */
#define VTR_AXPYI_PARAMETERS(T) const vtr_int *nz, const T *a, const T *x, const vtr_int *indx, T *y
VTR_API void vtr_blas_saxpyi(VTR_AXPYI_PARAMETERS(float));
VTR_API void vtr_blas_daxpyi(VTR_AXPYI_PARAMETERS(double));
VTR_API void vtr_blas_caxpyi(VTR_AXPYI_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zaxpyi(VTR_AXPYI_PARAMETERS(vtr_complex_double));

/* The sum of x(i) y(indx(i)). */
VTR_API float vtr_blas_sdoti(const vtr_int* nz, const float* x, const vtr_int* indx, const float* y);
VTR_API double vtr_blas_ddoti(const vtr_int* nz, const double* x, const vtr_int* indx, const double* y);

/* result := the sum of x(i) y(indx(i)) (dotui) or of conj(x(i)) y(indx(i)) (dotci). */
#define VTR_COMPLEX_DOTI_PARAMETERS(T) \
    T *result, const vtr_int *nz, const T *x, const vtr_int *indx, const T *y
VTR_API void vtr_blas_cdotui(VTR_COMPLEX_DOTI_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zdotui(VTR_COMPLEX_DOTI_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_cdotci(VTR_COMPLEX_DOTI_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zdotci(VTR_COMPLEX_DOTI_PARAMETERS(vtr_complex_double));

/* Gathers: x(i) := y(indx(i)). */
#define VTR_GTHR_PARAMETERS(T) const vtr_int *nz, const T *y, T *x, const vtr_int *indx
VTR_API void vtr_blas_sgthr(VTR_GTHR_PARAMETERS(float));
VTR_API void vtr_blas_dgthr(VTR_GTHR_PARAMETERS(double));
VTR_API void vtr_blas_cgthr(VTR_GTHR_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgthr(VTR_GTHR_PARAMETERS(vtr_complex_double));

/* Gathers and clears: x(i) := y(indx(i)), then y(indx(i)) := 0. */
#define VTR_GTHRZ_PARAMETERS(T) const vtr_int *nz, T *y, T *x, const vtr_int *indx
VTR_API void vtr_blas_sgthrz(VTR_GTHRZ_PARAMETERS(float));
VTR_API void vtr_blas_dgthrz(VTR_GTHRZ_PARAMETERS(double));
VTR_API void vtr_blas_cgthrz(VTR_GTHRZ_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgthrz(VTR_GTHRZ_PARAMETERS(vtr_complex_double));

/* Scatters: y(indx(i)) := x(i). */
#define VTR_SCTR_PARAMETERS(T) const vtr_int *nz, const T *x, const vtr_int *indx, T *y
VTR_API void vtr_blas_ssctr(VTR_SCTR_PARAMETERS(float));
VTR_API void vtr_blas_dsctr(VTR_SCTR_PARAMETERS(double));
VTR_API void vtr_blas_csctr(VTR_SCTR_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zsctr(VTR_SCTR_PARAMETERS(vtr_complex_double));

/* Applies a plane rotation to the pairs (x(i), y(indx(i))). Nothing happens for c = 1 with s = 0. */
#define VTR_ROTI_PARAMETERS(T) const vtr_int *nz, T *x, const vtr_int *indx, T *y, const T *c, const T *s
VTR_API void vtr_blas_sroti(VTR_ROTI_PARAMETERS(float));
VTR_API void vtr_blas_droti(VTR_ROTI_PARAMETERS(double));

#endif
