#include "spblas/entries.hpp"

VTR_FOR_INTEGER_WIDTHS(DEFINE_COMPLEX_KERNELS, z, vtr_complex_double)
