// One part of the long codelets: part 0 has the lengths 17, 21, 25, ..., part 1 has 18, 22, 26, and so on.
// Each file beside this one instantiates one part.
#pragma once

#include "fft/codelets.hpp"

namespace vtr::fft {

template <int Part>
ComplexCodelet<double> find_long_codelet(Index n) {
    constexpr int shortest = longest_common_codelet + 1 + Part;
    constexpr int count = (longest_codelet - longest_common_codelet) / long_codelet_parts;
    static constexpr auto table = values_of<count>(
        []<int I>(Constant<I>) { return &complex_codelet<double, shortest + long_codelet_parts * I>; });
    return table[(n - shortest) / long_codelet_parts];
}

}  // namespace vtr::fft
