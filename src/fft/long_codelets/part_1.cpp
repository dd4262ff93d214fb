/*
 * Generates the long codelets of lengths 2 modulo 4, for float and double.
 */
#include "fft/long_codelets/part.hpp"

template struct vtr::fft::LongCodelets<1, float>;
template struct vtr::fft::LongCodelets<1, double>;
