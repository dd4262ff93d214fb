#include "spblas/entries.hpp"

VTR_FOR_SPARSE_WIDTHS(DEFINE_KERNELS, c, COMPLEX, vtr_complex_float)
