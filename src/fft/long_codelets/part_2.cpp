/*
 * Generates the long codelets of lengths 19, 23, 27 and so on, up to each table's last length.
 */
#include "fft/long_codelets/part.hpp"

template struct vtr::fft::LongCodelets<2, float>;
template struct vtr::fft::LongCodelets<2, double>;
