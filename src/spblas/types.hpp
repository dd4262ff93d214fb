// Nearly every sparse routine exists in four precisions and two integer widths. These tables let one macro
// define all eight. It receives the start of the name, the precision letter, the element type and the integer
// type, and the first two stay apart because some names have a word between them:
//
//     #define DEFINE(start, p, T, I) void start##p##zeros(T* x, const I* n) { ... }
//     VTR_FOR_SPARSE_TYPES(DEFINE)       // vtr_spblas_szeros, vtr_spblas_lp64_szeros, vtr_spblas_dzeros, ...
#pragma once

#include <vtr/types.h>

// clang-format off
#define VTR_FOR_INTEGER_WIDTHS(X, p, T)  \
    X(vtr_spblas_,      p, T, int64_t)   \
    X(vtr_spblas_lp64_, p, T, int32_t)

#define VTR_FOR_SPARSE_TYPES(X)                      \
    VTR_FOR_INTEGER_WIDTHS(X, s, float)              \
    VTR_FOR_INTEGER_WIDTHS(X, d, double)             \
    VTR_FOR_INTEGER_WIDTHS(X, c, vtr_complex_float)  \
    VTR_FOR_INTEGER_WIDTHS(X, z, vtr_complex_double)
// clang-format on
