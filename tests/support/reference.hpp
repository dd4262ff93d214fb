// What results are measured against: arithmetic in a higher precision, test values, and comparisons
// that say where and by how much a result is off.
#pragma once

#include <gtest/gtest.h>

#include <complex>
#include <cstring>
#include <limits>
#include <random>

#include "support/routines.hpp"

template <vtr::ComplexElement C>
std::ostream& operator<<(std::ostream& out, C x) {
    return out << '(' << x.re << ", " << x.im << ')';
}

namespace vtr::test {

using RealTypes = testing::Types<float, double>;
using ComplexTypes = testing::Types<Complex<float>, Complex<double>>;
using AllTypes = testing::Types<float, double, Complex<float>, Complex<double>>;

// References compute in this type whatever the element type is.
using Wide = std::complex<long double>;

inline Wide widen(RealElement auto x) { return {x, 0}; }
inline Wide widen(ComplexElement auto x) { return {x.re, x.im}; }

// re + i im as a T; a real T drops im.
template <Element T>
constexpr T number(long double re, long double im = 0) {
    if constexpr (is_complex<T>) {
        return {RealOf<T>(re), RealOf<T>(im)};
    } else {
        return T(re);
    }
}

template <Element T>
T narrow(Wide x) {
    return number<T>(x.real(), x.imag());
}

template <Element T>
inline constexpr long double epsilon = std::numeric_limits<RealOf<T>>::epsilon();
inline constexpr double infinity = std::numeric_limits<double>::infinity();
inline constexpr double nan = std::numeric_limits<double>::quiet_NaN();

// For places that must not be read, and for places that must not be written.
template <Element T>
inline constexpr T poison = number<T>(nan, nan);
template <Element T>
inline constexpr T sentinel = number<T>(-7777, 5555);

// Whether any part is NaN.
template <Element T>
bool is_nan(T x) {
    return !(x == x);
}

template <class T>
bool same_bits(const T& a, const T& b) {
    return std::memcmp(&a, &b, sizeof(T)) == 0;
}

// The same numbers in every run.
class Random {
public:
    explicit Random(uint64_t seed = 1) : engine_(seed) {}

    uint64_t bits() { return engine_(); }
    Index between(Index lowest, Index highest) { return lowest + Index(bits() % (highest - lowest + 1)); }

    // Each part in [-1, 1), with all its digits in use.
    template <Element T>
    T value() {
        return number_from<T>([&] { return int64_t(bits()) * 0x1p-63L; });
    }

    // Each part an integer of at most `largest`: sums of products of these are exact in any order.
    template <Element T>
    T small_integer(int largest = 3) {
        return number_from<T>([&] { return between(-largest, largest); });
    }

private:
    template <Element T>
    static T number_from(auto part) {
        const long double re = part();
        return number<T>(re, part());
    }

    std::mt19937_64 engine_;
};

// Whether `actual` is within `roundings` times T's epsilon of `expected`. For a sum, pass the number
// of its terms times their size. NaN is never close.
template <Element T>
testing::AssertionResult is_close(T actual, Wide expected, long double roundings) {
    const long double allowed = roundings * epsilon<T>, squared_error = std::norm(widen(actual) - expected);
    if (squared_error <= allowed * allowed) return testing::AssertionSuccess();
    return testing::AssertionFailure() << actual << " is " << std::sqrt(squared_error) << " away from "
                                       << expected << "; allowed is " << allowed;
}

template <class T>
testing::AssertionResult is_identical(T actual, T expected) {
    if (same_bits(actual, expected)) return testing::AssertionSuccess();
    return testing::AssertionFailure() << actual << " differs in its bits from " << expected;
}

}  // namespace vtr::test
