/* Dense BLAS in four precisions: s and d real, c and z complex.
 *
 * Every argument is passed by address. Matrices are column-major with a leading dimension. A vector
 * is passed by its lowest address, also when its increment is negative. Of an option only the first
 * letter counts, in either case. Operands may lie at any address, and the same data with the same sizes
 * and steps gives the same bits wherever it lies. The routines check no arguments and start no threads. */
#ifndef VTR_BLAS_H
#define VTR_BLAS_H

#include <vtr/blas/gemm.h>
#include <vtr/blas/gemm_by_parts.h>
#include <vtr/blas/gemm_kernels.h>
#include <vtr/blas/level1.h>
#include <vtr/blas/level2.h>
#include <vtr/blas/level3.h>

#endif
