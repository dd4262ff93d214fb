/* Level 1: operations on vectors. In the names, ? is one of s, d, c, z.
 *
 * For n < 1 nothing is read or written, and a sum is zero. With an increment of 0 every element is the
 * first, and each step sees what the one before it stored. */
#ifndef VTR_BLAS_LEVEL1_H
#define VTR_BLAS_LEVEL1_H

#include <vtr/types.h>

/* The parameters for one vector and for two. */
#define VTR_VECTOR(T, x) T *x, const vtr_int *inc##x
#define VTR_TWO_VECTORS(X, Y) VTR_VECTOR(X, x), VTR_VECTOR(Y, y)

#define VTR_DECLARE(p, T)                                                                                   \
    /* y := x; x and y exchanged. */                                                                        \
    VTR_API void vtr_blas_x##p##copy(const vtr_int* n, VTR_TWO_VECTORS(const T, T));                        \
    VTR_API void vtr_blas_x##p##swap(const vtr_int* n, VTR_TWO_VECTORS(T, T));                              \
    /* x := alpha x. Zero multiplies like any other factor. */                                              \
    VTR_API void vtr_blas_##p##scal(const vtr_int* n, const T* alpha, VTR_VECTOR(T, x));                    \
    /* y := alpha x + y; nothing for an alpha of zero. */                                                   \
    VTR_API void vtr_blas_x##p##axpy(const vtr_int* n, const T* alpha, VTR_TWO_VECTORS(const T, T));        \
    /* y := alpha x + beta y; y is not read for a beta of zero. */                                          \
    VTR_API void vtr_blas_##p##axpby(const vtr_int* n, const T* alpha, VTR_VECTOR(const T, x),              \
                                     const T* beta, VTR_VECTOR(T, y));                                      \
    /* The first position, from 1, of the largest or smallest |re| + |im|; 0 unless n and incx are */       \
    /* positive. With NaN in x it is some position. */                                                      \
    VTR_API vtr_int vtr_blas_i##p##amax(const vtr_int* n, VTR_VECTOR(const T, x));                          \
    VTR_API vtr_int vtr_blas_i##p##amin(const vtr_int* n, VTR_VECTOR(const T, x));                          \
                                                                                                            \
    /* A sparse vector is nz values x and their positions indx, from 1, in a dense y; they are taken in */  \
    /* order. y += a x; x := y; x := y and then y := 0; y := x. */                                          \
    VTR_API void vtr_blas_##p##axpyi(const vtr_int* nz, const T* a, const T* x, const vtr_int* indx, T* y); \
    VTR_API void vtr_blas_##p##gthr(const vtr_int* nz, const T* y, T* x, const vtr_int* indx);              \
    VTR_API void vtr_blas_##p##gthrz(const vtr_int* nz, T* y, T* x, const vtr_int* indx);                   \
    VTR_API void vtr_blas_##p##sctr(const vtr_int* nz, const T* x, const vtr_int* indx, T* y);
VTR_FOR_ALL_PRECISIONS(VTR_DECLARE)
#undef VTR_DECLARE

/* q and R are the real precision, p and C the complex one. */
#define VTR_DECLARE(q, R, p, C)                                                                           \
    VTR_API void vtr_blas_##p##q##scal(const vtr_int* n, const R* alpha, VTR_VECTOR(C, x));               \
                                                                                                          \
    /* Sums of x y; for dotci of conj(x) y. */                                                            \
    VTR_API R vtr_blas_x##q##dot(const vtr_int* n, VTR_TWO_VECTORS(const R, const R));                    \
    VTR_API R vtr_blas_##q##doti(const vtr_int* nz, const R* x, const vtr_int* indx, const R* y);         \
    VTR_API void vtr_blas_##p##dotui(C* result, const vtr_int* nz, const C* x, const vtr_int* indx,       \
                                     const C* y);                                                         \
    VTR_API void vtr_blas_##p##dotci(C* result, const vtr_int* nz, const C* x, const vtr_int* indx,       \
                                     const C* y);                                                         \
                                                                                                          \
    /* |re| + |im|, its sum over a vector, and the Euclidean norm, which overflows only if it must. */    \
    VTR_API R vtr_blas_##q##cabs1(const C* z);                                                            \
    VTR_API R vtr_blas_##q##asum(const vtr_int* n, VTR_VECTOR(const R, x));                               \
    VTR_API R vtr_blas_##q##p##asum(const vtr_int* n, VTR_VECTOR(const C, x));                            \
    VTR_API R vtr_blas_##q##nrm2(const vtr_int* n, VTR_VECTOR(const R, x));                               \
    VTR_API R vtr_blas_##q##p##nrm2(const vtr_int* n, VTR_VECTOR(const C, x));                            \
                                                                                                          \
    /* (x, y) := (c x + s y, c y - conj(s) x). */                                                         \
    VTR_API void vtr_blas_x##q##rot(const vtr_int* n, VTR_TWO_VECTORS(R, R), const R* c, const R* s);     \
    VTR_API void vtr_blas_x##p##rot(const vtr_int* n, VTR_TWO_VECTORS(C, C), const R* c, const C* s);     \
    VTR_API void vtr_blas_x##p##q##rot(const vtr_int* n, VTR_TWO_VECTORS(C, C), const R* c, const R* s);  \
    VTR_API void vtr_blas_##q##roti(const vtr_int* nz, R* x, const vtr_int* indx, R* y, const R* c,       \
                                    const R* s);                                                          \
    /* The rotation that takes (a, b) to (r, 0). a becomes r; a real b becomes s, or 1 / c, from which */ \
    /* the rotation can be rebuilt. */                                                                    \
    VTR_API void vtr_blas_##q##rotg(R* a, R* b, R* c, R* s);                                              \
    VTR_API void vtr_blas_##p##rotg(C* a, const C* b, R* c, C* s);                                        \
                                                                                                          \
    /* (x, y) := H (x, y). param is a flag and h11, h21, h12, h22. Flag -2: H is the identity; -1: all */ \
    /* four count; 0: h11 = h22 = 1; 1: h12 = 1 and h21 = -1. */                                          \
    VTR_API void vtr_blas_##q##rotm(const vtr_int* n, VTR_TWO_VECTORS(R, R), const R* param);             \
    /* The H that zeroes the second part of (sqrt(d1) x1, sqrt(d2) y1). */                                \
    VTR_API void vtr_blas_##q##rotmg(R* d1, R* d2, R* x1, const R* y1, R* param);
VTR_FOR_PRECISION_PAIRS(VTR_DECLARE)
#undef VTR_DECLARE

/* Sums of x y (u) and of conj(x) y (c). Those in single precision return `result`. */
VTR_API vtr_complex_float* vtr_blas_cdotu(vtr_complex_float* result, const vtr_int* n,
                                          VTR_TWO_VECTORS(const vtr_complex_float, const vtr_complex_float));
VTR_API vtr_complex_float* vtr_blas_xcdotc(vtr_complex_float* result, const vtr_int* n,
                                           VTR_TWO_VECTORS(const vtr_complex_float, const vtr_complex_float));
VTR_API void vtr_blas_zdotu(vtr_complex_double* result, const vtr_int* n,
                            VTR_TWO_VECTORS(const vtr_complex_double, const vtr_complex_double));
VTR_API void vtr_blas_zdotc(vtr_complex_double* result, const vtr_int* n,
                            VTR_TWO_VECTORS(const vtr_complex_double, const vtr_complex_double));

/* Summed in double precision; the second starts from sb and is rounded once. */
VTR_API double vtr_blas_dsdot(const vtr_int* n, VTR_TWO_VECTORS(const float, const float));
VTR_API float vtr_blas_sdsdot(const vtr_int* n, const float* sb, VTR_TWO_VECTORS(const float, const float));

#endif
