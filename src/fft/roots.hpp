// Roots of unity, for constants and for tables. The angle is reduced in integers, exactly, to the first
// eighth of the circle; so a root is right to its last bit, and roots that should be equal are.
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

constexpr Root root_by_series(long double angle) {
    Root root{1, 1};
    for (int k = 24; k > 0; k -= 2) {
        root.cosine = 1 - root.cosine * angle * angle / (k * (k - 1));
        root.sine = 1 - root.sine * angle * angle / (k * (k + 1));
    }
    return {root.cosine, root.sine * angle};
}

// How a root in the first eighth is found.
struct NearestRoots {
    static constexpr Root at(long double angle) {
        if (std::is_constant_evaluated()) return root_by_series(angle);
        const double head = angle, cosine = std::cos(head), sine = std::sin(head);
        return {cosine - (angle - head) * sine, sine + (angle - head) * cosine};
    }
};

// exp(2 pi i k / n), for k >= 0.
template <class Roots = NearestRoots>
constexpr Root unit_root(Index k, Index n) {
    const Index eighth = 8 * (k % n) / n, into_eighth = 8 * (k % n) % n;
    auto [cosine, sine] =
        Roots::at(std::numbers::pi_v<long double> / 4 * (eighth % 2 ? n - into_eighth : into_eighth) / n);
    if ((eighth + 1) & 2) std::swap(cosine, sine);
    return {(eighth + 2) & 4 ? -cosine : cosine, eighth & 4 ? -sine : sine};
}

}  // namespace vtr::fft
