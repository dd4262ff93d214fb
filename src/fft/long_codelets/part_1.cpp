#include "fft/long_codelets/part.hpp"

template vtr::fft::ComplexCodelet<double> vtr::fft::find_long_codelet<1>(Index);
