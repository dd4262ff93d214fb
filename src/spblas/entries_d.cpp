#include "spblas/entries.hpp"

VTR_FOR_INTEGER_WIDTHS(DEFINE_REAL_KERNELS, d, double)
