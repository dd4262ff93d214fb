// Double precision without its limits on the exponent, for the rare complex quotient whose
// intermediate values would overflow or underflow. Every operation rounds to 53 bits as a double
// does, so this slow road and the fast one give the same digits.
#pragma once

#include <algorithm>
#include <cmath>

namespace vtr {

inline constexpr double smallest_safe = 0x1p-500, largest_safe = 0x1p500;

// Whether products of two such numbers, their sums and the reciprocals of those fit a double.
inline bool squares_safely(double x) {
    const double size = std::fabs(x);
    return size <= largest_safe && (size >= smallest_safe || size == 0);
}

class WideRange {
public:
    [[gnu::cold, gnu::noinline]] explicit WideRange(double value, int exponent = 0) {
        fraction_ = std::frexp(value, &exponent_);
        exponent_ = value == 0 ? exponent_of_zero : exponent_ + exponent;
    }

    explicit operator double() const { return std::ldexp(fraction_, exponent_); }

    friend WideRange operator*(WideRange a, WideRange b) {
        return WideRange(a.fraction_ * b.fraction_, a.exponent_ + b.exponent_);
    }
    friend WideRange operator/(WideRange a, WideRange b) {
        return WideRange(a.fraction_ / b.fraction_, a.exponent_ - b.exponent_);
    }
    [[gnu::cold]] friend WideRange operator+(WideRange a, WideRange b) {
        const int exponent = std::max(a.exponent_, b.exponent_);
        return WideRange(a.fraction_at(exponent) + b.fraction_at(exponent), exponent);
    }
    friend WideRange operator-(WideRange a, WideRange b) {
        b.fraction_ = -b.fraction_;
        return a + b;
    }

private:
    // Below every other exponent, so that a zero never shifts the digits out of the other term of a sum.
    static constexpr int exponent_of_zero = -1'000'000;

    double fraction_at(int exponent) const { return std::ldexp(fraction_, exponent_ - exponent); }

    double fraction_;
    int exponent_;
};

}  // namespace vtr
