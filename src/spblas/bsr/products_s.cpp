/*
 * Instantiates `bsr_product` for `float`; the header's `INSTANTIATE` ignores the prefix `s`.
 */
#include "spblas/bsr/products.hpp"

VTR_FOR_INTEGER_WIDTHS(INSTANTIATE, s, float)
