/*
 * Instantiates `bsr_product` for `vtr_complex_float`, using the `INSTANTIATE` that products.hpp
 * defines.
 */
#include "spblas/bsr/products.hpp"

VTR_FOR_INTEGER_WIDTHS(INSTANTIATE, c, vtr_complex_float)
