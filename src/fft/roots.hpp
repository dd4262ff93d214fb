// Single roots of unity, in extended precision, at compile time or at run time. The angle is reduced in
// integers, exactly, to the first eighth of the circle; so a root rounds to the nearest double, and roots
// that should be equal are. Whoever needs many roots of one order takes them from root_table.hpp.
#pragma once

#include <cmath>
#include <numbers>

#include "common/complex.hpp"

namespace vtr::fft {

struct Root {
    long double cosine, sine;
};

template <RealElement R>
constexpr Complex<R> rounded(Root root) {
    return {R(root.cosine), R(root.sine)};
}

// Entry k is 1 / k!. Up to pi / 4 the next terms of the series are below the last bit of a long double.
inline constexpr auto inverse_factorials = [] {
    std::array<long double, 20> inverses{};
    long double factorial = 1;
    for (size_t k = 0; k < inverses.size(); ++k) {
        inverses[k] = 1 / factorial;
        factorial *= k + 1;
    }
    return inverses;
}();

// Taylor's series by Horner's rule, for an angle from 0 to pi / 4.
constexpr Root root_by_series(long double angle) {
    const long double square = angle * angle;
    long double cosine = 0;
    long double sine_over_angle = 0;
    for (int k = inverse_factorials.size() - 2; k >= 0; k -= 2) {
        cosine = inverse_factorials[k] - square * cosine;
        sine_over_angle = inverse_factorials[k + 1] - square * sine_over_angle;
    }
    return {cosine, sine_over_angle * angle};
}

// How a root in the first eighth is found. Kernels that promise other constants bring a type of their own.
struct NearestRoots {
    static constexpr Root at(long double angle) { return root_by_series(angle); }
};

// exp(2 pi i k / n), for k >= 0.
template <class Roots = NearestRoots>
constexpr Root unit_root(Index k, Index n) {
    // The angle is eighth + into_eighth / n eighths of a turn. The odd eighths mirror the even ones.
    const Index eighth = 8 * k / n % 8;
    const Index into_eighth = 8 * k % n;
    const Index from_axis = eighth % 2 == 0 ? into_eighth : n - into_eighth;
    const auto [large, small] = Roots::at(std::numbers::pi_v<long double> / 4 * from_axis / n);
    switch (eighth) {
    case 0: return {large, small};
    case 1: return {small, large};
    case 2: return {-small, large};
    case 3: return {-large, small};
    case 4: return {-large, -small};
    case 5: return {-small, -large};
    case 6: return {small, -large};
    default: return {large, -small};
    }
}

}  // namespace vtr::fft
