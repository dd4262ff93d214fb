#include "spblas/entries.hpp"

VTR_FOR_SPARSE_WIDTHS(DEFINE_KERNELS, s, REAL, float)
