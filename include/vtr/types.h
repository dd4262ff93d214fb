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

/* Complex numbers have the layout of C's `float complex` and `double complex` and of C++'s std::complex, so a
 * pointer to those serves after a cast. */
typedef struct vtr_complex_float {
    float re, im;
} vtr_complex_float;

typedef struct vtr_complex_double {
    double re, im;
} vtr_complex_double;

#endif
