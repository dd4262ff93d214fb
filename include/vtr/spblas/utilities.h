/* Small routines for programs that spread a sparse product over threads. A kernel that writes outside its own
 * rows needs a y of its own on each thread; the split routines add those partial results up, one after the
 * other. Integers have 64 bits, and 32 in the names with lp64_. */
#ifndef VTR_SPBLAS_UTILITIES_H
#define VTR_SPBLAS_UTILITIES_H

#include <vtr/types.h>

/* Adds elements first to last, counted from 1, of threads - 1 partial results to the same elements of y. The
 * partial results start at w, w + ld, w + 2 ld, ... Calls for disjoint ranges may run side by side. */
#define VTR_SPLIT_PARAMETERS(T, I) \
    const I *first, const I *last, const I *threads, const I *ld, const T *w, T *y
VTR_API void vtr_spblas_ssplit_par(VTR_SPLIT_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dsplit_par(VTR_SPLIT_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_csplit_par(VTR_SPLIT_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zsplit_par(VTR_SPLIT_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_ssplit_par(VTR_SPLIT_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dsplit_par(VTR_SPLIT_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_csplit_par(VTR_SPLIT_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zsplit_par(VTR_SPLIT_PARAMETERS(vtr_complex_double, int32_t));

/* After a symmetric product with the lower triangle: adds to the n elements of y the n elements that start at
 * w[t - 1] + (first - 1) n, for t = first to threads - 1. */
#define VTR_SPLIT_SYML_PARAMETERS(T, I) \
    const I *threads, const I *n, const I *first, const void *unused, const T *const *w, T *y
VTR_API void vtr_spblas_ssplit_syml_par(VTR_SPLIT_SYML_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dsplit_syml_par(VTR_SPLIT_SYML_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_csplit_syml_par(VTR_SPLIT_SYML_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zsplit_syml_par(VTR_SPLIT_SYML_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_ssplit_syml_par(VTR_SPLIT_SYML_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dsplit_syml_par(VTR_SPLIT_SYML_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_csplit_syml_par(VTR_SPLIT_SYML_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zsplit_syml_par(VTR_SPLIT_SYML_PARAMETERS(vtr_complex_double, int32_t));

/* After a symmetric product with the upper triangle: adds to the n elements of y the n elements that start at
 * w[t] + (count - t) stride, for t = 1 to count. w[0] is not read. */
#define VTR_SPLIT_SYMU_PARAMETERS(T, I) \
    const I *n, const I *stride, const I *count, const void *unused, const T *const *w, T *y
VTR_API void vtr_spblas_ssplit_symu_par(VTR_SPLIT_SYMU_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dsplit_symu_par(VTR_SPLIT_SYMU_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_csplit_symu_par(VTR_SPLIT_SYMU_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zsplit_symu_par(VTR_SPLIT_SYMU_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_ssplit_symu_par(VTR_SPLIT_SYMU_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dsplit_symu_par(VTR_SPLIT_SYMU_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_csplit_symu_par(VTR_SPLIT_SYMU_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zsplit_symu_par(VTR_SPLIT_SYMU_PARAMETERS(vtr_complex_double, int32_t));

/* Sets the n elements of x to zero. */
VTR_API void vtr_spblas_szeros(float* x, const int64_t* n);
VTR_API void vtr_spblas_dzeros(double* x, const int64_t* n);
VTR_API void vtr_spblas_czeros(vtr_complex_float* x, const int64_t* n);
VTR_API void vtr_spblas_zzeros(vtr_complex_double* x, const int64_t* n);
VTR_API void vtr_spblas_lp64_szeros(float* x, const int32_t* n);
VTR_API void vtr_spblas_lp64_dzeros(double* x, const int32_t* n);
VTR_API void vtr_spblas_lp64_czeros(vtr_complex_float* x, const int32_t* n);
VTR_API void vtr_spblas_lp64_zzeros(vtr_complex_double* x, const int32_t* n);

/* Sets the one element x to 1. */
VTR_API void vtr_spblas_sones(float* x);
VTR_API void vtr_spblas_dones(double* x);
VTR_API void vtr_spblas_cones(vtr_complex_float* x);
VTR_API void vtr_spblas_zones(vtr_complex_double* x);
VTR_API void vtr_spblas_lp64_sones(float* x);
VTR_API void vtr_spblas_lp64_dones(double* x);
VTR_API void vtr_spblas_lp64_cones(vtr_complex_float* x);
VTR_API void vtr_spblas_lp64_zones(vtr_complex_double* x);

/* x := 0 - x for one element, so that a zero of either sign becomes +0. */
VTR_API void vtr_spblas_sneones(float* x);
VTR_API void vtr_spblas_dneones(double* x);
VTR_API void vtr_spblas_cneones(vtr_complex_float* x);
VTR_API void vtr_spblas_zneones(vtr_complex_double* x);
VTR_API void vtr_spblas_lp64_sneones(float* x);
VTR_API void vtr_spblas_lp64_dneones(double* x);
VTR_API void vtr_spblas_lp64_cneones(vtr_complex_float* x);
VTR_API void vtr_spblas_lp64_zneones(vtr_complex_double* x);

/* flag := 0 if the one element x is zero, else 1. NaN is not zero. */
VTR_API void vtr_spblas_szerocheck(const float* x, int64_t* flag);
VTR_API void vtr_spblas_dzerocheck(const double* x, int64_t* flag);
VTR_API void vtr_spblas_czerocheck(const vtr_complex_float* x, int64_t* flag);
VTR_API void vtr_spblas_zzerocheck(const vtr_complex_double* x, int64_t* flag);
VTR_API void vtr_spblas_lp64_szerocheck(const float* x, int32_t* flag);
VTR_API void vtr_spblas_lp64_dzerocheck(const double* x, int32_t* flag);
VTR_API void vtr_spblas_lp64_czerocheck(const vtr_complex_float* x, int32_t* flag);
VTR_API void vtr_spblas_lp64_zzerocheck(const vtr_complex_double* x, int32_t* flag);

#endif
