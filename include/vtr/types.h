/* The types and markers that every header of the library shares. */
#ifndef VTR_TYPES_H
#define VTR_TYPES_H

#include <stddef.h>
#include <stdint.h>

/* Marks a name that the library exports. */
#ifdef __cplusplus
#define VTR_API extern "C" __attribute__((visibility("default")))
#else
#define VTR_API extern __attribute__((visibility("default")))
#endif

/* Sizes, increments, leading dimensions and indices. */
typedef int64_t vtr_int;

typedef struct vtr_complex_float {
    float re, im;
} vtr_complex_float;

typedef struct vtr_complex_double {
    double re, im;
} vtr_complex_double;

/* X(precision letter, element type) for each precision. */
#define VTR_FOR_REAL_PRECISIONS(X) X(s, float) X(d, double)
#define VTR_FOR_COMPLEX_PRECISIONS(X) X(c, vtr_complex_float) X(z, vtr_complex_double)
#define VTR_FOR_ALL_PRECISIONS(X) VTR_FOR_REAL_PRECISIONS(X) VTR_FOR_COMPLEX_PRECISIONS(X)

/* X(real letter, real type, complex letter, complex type) for single and for double precision. */
#define VTR_FOR_PRECISION_PAIRS(X) X(s, float, c, vtr_complex_float) X(d, double, z, vtr_complex_double)

#endif
