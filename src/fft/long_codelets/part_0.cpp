/*
 * Generates, in single and double precision, the long codelets whose lengths leave remainder 1
 * modulo 4.
 */
#include "fft/long_codelets/part.hpp"

template struct vtr::fft::LongCodelets<0, float>;
template struct vtr::fft::LongCodelets<0, double>;
