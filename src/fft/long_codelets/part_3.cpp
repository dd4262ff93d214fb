/*
 * Generates the long codelets whose lengths are multiples of four, from 20 = 17 + 3 upwards.
 */
#include "fft/long_codelets/part.hpp"

template struct vtr::fft::LongCodelets<3, float>;
template struct vtr::fft::LongCodelets<3, double>;
