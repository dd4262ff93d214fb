// Complex lines that fit the registers need no scratch area and no call for each: straight-line code takes
// them from wherever they lie. In single precision it does two at a time, one in each half of a register.
#pragma once

#include "dft/lines.hpp"

namespace vtr::dft {

inline constexpr int longest_short_line = 16;

// The direction of a line compute that is one of this library's own for ordered complex lines of length n.
// Only such a one may be replaced by the function below; a program's own has to be called.
template <RealElement R>
std::optional<Direction> direction_of_own_line(LineCompute compute, Index n);

// For interleaved lines. A line may replace its own input.
template <RealElement R>
void transform_short_lines(const Line<R>& in, const Line<R>& out, Axis lines, Direction direction, R scale);

}  // namespace vtr::dft
