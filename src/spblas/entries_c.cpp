#include "spblas/entries.hpp"

VTR_FOR_INTEGER_WIDTHS(DEFINE_COMPLEX_KERNELS, c, vtr_complex_float)
