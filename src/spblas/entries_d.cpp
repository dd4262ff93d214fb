#include "spblas/entries.hpp"

VTR_FOR_SPARSE_WIDTHS(DEFINE_KERNELS, d, REAL, double)
