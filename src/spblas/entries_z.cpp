#include "spblas/entries.hpp"

VTR_FOR_SPARSE_WIDTHS(DEFINE_KERNELS, z, COMPLEX, vtr_complex_double)
