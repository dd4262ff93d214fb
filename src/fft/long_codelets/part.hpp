// One part of the long codelets: part 0 has the lengths 17, 21, 25, ..., part 1 has 18, 22, 26, and so on.
// Each file beside this one instantiates one part.
#pragma once

#include "fft/codelet_table.hpp"

namespace vtr::fft {

template <int Part, int Last>
using LongCodeletTable = CodeletTable<longest_short_codelet + 1 + Part, long_codelet_parts, Last>;

template <int Part, RealElement R>
ComplexCodelet<R> LongCodelets<Part, R>::find_complex(Index n) {
    return LongCodeletTable<Part, longest_complex_codelet<R>>::template find_complex<R>(n);
}

template <int Part, RealElement R>
RealCodelet<R> LongCodelets<Part, R>::find_real(Index n, Direction direction) {
    return LongCodeletTable<Part, longest_real_codelet>::template find_real<R>(n, direction);
}

}  // namespace vtr::fft
