#pragma once

#include "fft/codelets.hpp"

namespace vtr::fft {

template <int Part>
ComplexCodelet<double> find_long_codelet(Index n) {
    constexpr int first = longest_common_codelet + 1 + Part;
    static constexpr auto table = values_of<(longest_codelet - longest_common_codelet) / 4>(
        [](auto i) { return &complex_codelet<double, first + 4 * i>; });
    return table[(n - first) / 4];
}

}  // namespace vtr::fft
