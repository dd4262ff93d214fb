// The prime factors of a length, for the plans that cut a long line into rows and columns.
#pragma once

#include <span>

#include "common/basics.hpp"

namespace vtr::dft {

// No memory holds a longer line, and it could take seconds to find its factors.
inline constexpr Index longest_factored_line = Index{1} << 44;

class PrimeFactors {
public:
    // For 1 <= n <= longest_factored_line.
    explicit PrimeFactors(Index n) {
        for (Index divisor = 2; divisor <= n / divisor; ++divisor) {
            for (; n % divisor == 0; n /= divisor) factors_[count_++] = divisor;
        }
        if (n > 1) factors_[count_++] = n;
    }

    // Each as often as it divides n.
    std::span<const Index> ascending() const { return {factors_, count_}; }

private:
    Index factors_[63];
    size_t count_ = 0;
};

}  // namespace vtr::dft
