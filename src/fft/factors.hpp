// Which lengths are transformed by passes, and the factors that give the order of a scrambled spectrum.
// Callers can see both, the limits in the status of a very long transform. The radices of the passes are
// others: mixed_radix_plan.cpp chooses them.
#pragma once

#include <bit>
#include <span>

#include "fft/passes.hpp"

namespace vtr::fft {

template <RealElement R>
struct LengthLimits {
    static constexpr bool in_double = std::same_as<R, double>;

    // No length may have a prime factor above this, but for its last factor ...
    static constexpr Index largest_divisor = in_double ? 90 : 50;
    // ... which may be larger if the others fill whole vectors.
    static constexpr Index largest_last_factor(Index n) {
        return n % Vec<R>::lanes == 0 ? largest_radix : largest_divisor;
    }

    // The other lengths go through a convolution, if they are below this.
    static constexpr Index convolved_below = Index{1} << (in_double ? 25 : 26);

    // Up to here a scrambled spectrum has the natural order.
    static constexpr Index scrambled_above = in_double ? 5000 : 2000;
};

class Factors {
public:
    bool empty() const { return count_ == 0; }
    std::span<const Index> all() const { return {values_, count_}; }
    void append(Index factor) { values_[count_++] = factor; }

private:
    size_t count_ = 0;
    Index values_[20];  // enough below 2^31, since only one is below 3
};

// A 2 if the 4s leave one, the 4s, and the odd primes in ascending order: 6240 is 2 4 4 3 5 13. There are
// none if n is an odd prime or has a factor beyond the limits.
template <RealElement R>
Factors factorise(Index n) {
    Factors factors;
    Index rest = n;
    const auto take = [&](Index factor) {
        factors.append(factor);
        rest /= factor;
    };
    if (std::countr_zero(size_t(n)) % 2 == 1) take(2);
    while (rest % 4 == 0) take(4);
    for (Index d = 3; d * d <= rest; d += 2) {
        if (d > LengthLimits<R>::largest_divisor) return {};
        while (rest % d == 0 && d * d <= rest) take(d);
    }
    if (factors.empty() || rest > LengthLimits<R>::largest_last_factor(n)) return {};
    if (rest > 1) take(rest);
    return factors;
}

}  // namespace vtr::fft
