// Transforms give a cyclic convolution: the positions beyond its length wrap round onto the first ones. This
// file finds lengths at which that spoils no output, and at which the transforms are fast.
#pragma once

#include <bit>

#include "conv/problem.hpp"
#include "fft/codelets.hpp"

namespace vtr::conv {

// Tuning constants: at rank 1 a section is at least so long, and so many times as long as the filter.
inline constexpr Index shortest_section = 512;
inline constexpr Index filters_in_a_section = 4;

// The shortest cyclic convolution of nx and ny elements that has the right values at some positions.
inline Index shortest_cycle(Index nx, Index ny, Interval positions) {
    const Index all_positions = nx + ny - 1;
    return std::max({nx, ny, positions.end, all_positions - positions.first});
}

// A product of the factors 2, 3 and 5, from n on, that is a multiple of `factor` unless it is short. A power
// of two costs less for each element, so it is taken even if it is somewhat longer than the first such
// product.
inline Index fast_length(Index n, Index factor) {
    const Index multiple = n <= fft::longest_real_codelet ? 1 : factor;
    const Index power_of_two = std::bit_ceil(size_t(n));
    Index shortest = power_of_two;
    for (Index fives = multiple; fives < shortest; fives *= 5) {
        for (Index threes = fives; threes < shortest; threes *= 3) {
            Index length = threes;
            while (length < n) length *= 2;
            shortest = std::min(shortest, length);
        }
    }
    return power_of_two <= shortest + shortest / 8 ? power_of_two : shortest;
}

}  // namespace vtr::conv
