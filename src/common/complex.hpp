// The four element types and their arithmetic. A complex number is the plain pair of the public
// headers, and its product is the textbook one: four rounded products and two rounded sums, with
// none of the repairs of infinities that make std::complex slow.
#pragma once

#include <cmath>
#include <concepts>

#include "common/basics.hpp"
#include "common/wide_range.hpp"

namespace vtr {

template <class T>
concept RealElement = std::same_as<T, float> || std::same_as<T, double>;
template <class T>
concept ComplexElement = std::same_as<T, vtr_complex_float> || std::same_as<T, vtr_complex_double>;
template <class T>
concept Element = RealElement<T> || ComplexElement<T>;

template <class T>
inline constexpr bool is_complex = ComplexElement<T>;

// Reals in one element.
template <class T>
inline constexpr int parts_of = is_complex<T> ? 2 : 1;

template <RealElement R>
using Complex = std::conditional_t<std::same_as<R, float>, vtr_complex_float, vtr_complex_double>;
template <Element T>
using RealOf =
    std::conditional_t<std::same_as<T, float> || std::same_as<T, vtr_complex_float>, float, double>;

// Lists for the entries, whose names differ in a precision letter: X(letter, element type).
#define VTR_FOR_REAL_PRECISIONS(X) X(s, float) X(d, double)
#define VTR_FOR_COMPLEX_PRECISIONS(X) X(c, vtr_complex_float) X(z, vtr_complex_double)
#define VTR_FOR_ALL_PRECISIONS(X) VTR_FOR_REAL_PRECISIONS(X) VTR_FOR_COMPLEX_PRECISIONS(X)

// X(real letter, real type, complex letter, complex type) for single and for double precision.
#define VTR_FOR_PRECISION_PAIRS(X) X(s, float, c, vtr_complex_float) X(d, double, z, vtr_complex_double)

// T's place in the order s, d, c, z.
template <Element T>
inline constexpr int precision_index = 2 * is_complex<T> + std::same_as<RealOf<T>, double>;

}  // namespace vtr

// The operators stand beside their types, in the global namespace, so that every lookup finds them.
// clang-format off
template <vtr::ComplexElement C> VTR_INLINE constexpr C operator+(C a, C b) { return {a.re + b.re, a.im + b.im}; }
template <vtr::ComplexElement C> VTR_INLINE constexpr C operator-(C a, C b) { return {a.re - b.re, a.im - b.im}; }
template <vtr::ComplexElement C> VTR_INLINE constexpr C operator-(C a) { return {-a.re, -a.im}; }
template <vtr::ComplexElement C> VTR_INLINE constexpr C operator*(C a, decltype(C::re) r) { return {a.re * r, a.im * r}; }
template <vtr::ComplexElement C> VTR_INLINE constexpr C operator*(decltype(C::re) r, C a) { return a * r; }
template <vtr::ComplexElement C> VTR_INLINE constexpr C operator*(C a, C b) {
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
template <vtr::ComplexElement C> VTR_INLINE constexpr C& operator+=(C& a, C b) { return a = a + b; }
template <vtr::ComplexElement C> VTR_INLINE constexpr C& operator-=(C& a, C b) { return a = a - b; }
template <vtr::ComplexElement C> VTR_INLINE constexpr bool operator==(C a, C b) { return a.re == b.re && a.im == b.im; }
// clang-format on

namespace vtr {

// A real number as an element of any type.
template <Element T>
constexpr T from_real(RealOf<T> value) {
    if constexpr (is_complex<T>) {
        return {value, 0};
    } else {
        return value;
    }
}

template <Element T>
inline constexpr T zero = from_real<T>(0);
template <Element T>
inline constexpr T one = from_real<T>(1);

// -0 counts as zero; NaN is neither zero nor one.
template <Element T>
constexpr bool is_zero(T x) {
    return x == zero<T>;
}
template <Element T>
constexpr bool is_one(T x) {
    return x == one<T>;
}

constexpr auto real_part(RealElement auto x) { return x; }
constexpr auto real_part(ComplexElement auto x) { return x.re; }

// Flips the sign bit of the imaginary part.
constexpr auto conj(RealElement auto x) { return x; }
template <ComplexElement C>
constexpr C conj(C x) {
    return {x.re, -x.im};
}

template <bool Conjugate, Element T>
constexpr T conj_if(T x) {
    return Conjugate ? conj(x) : x;
}

template <Element T>
constexpr T conj_if(bool conjugate, T x) {
    return conjugate ? conj(x) : x;
}

// |re| + |im|
inline auto magnitude(RealElement auto x) { return std::fabs(x); }
inline auto magnitude(ComplexElement auto x) { return std::fabs(x.re) + std::fabs(x.im); }

// The sum of x y, or of conj(x) y, from the sums of (xr yr, xi yi) and of (xi yr, xr yi).
template <ComplexElement C>
constexpr C join_sums(C straight, C crossed, bool conjugate) {
    if (conjugate) return {straight.re + straight.im, crossed.im - crossed.re};
    return {straight.re - straight.im, crossed.im + crossed.re};
}

// An array of n complex numbers is an array of 2n reals.
template <Element T>
RealOf<T>* as_reals(T* x) {
    return reinterpret_cast<RealOf<T>*>(x);
}
template <Element T>
const RealOf<T>* as_reals(const T* x) {
    return reinterpret_cast<const RealOf<T>*>(x);
}

// The two ways to finish x conj(d) / |d|^2. They differ in the last bit.
enum class Division { twice, by_reciprocal };

template <Division How, class Number, ComplexElement C>
C quotient_in(C x, C d) {
    using R = RealOf<C>;
    const Number xr(x.re), xi(x.im), dr(d.re), di(d.im);
    const Number re = xr * dr + xi * di, im = xi * dr - xr * di, norm = dr * dr + di * di;
    if constexpr (How == Division::twice) {
        return {R(double(re / norm)), R(double(im / norm))};
    } else {
        const Number reciprocal = Number(1) / norm;
        return {R(double(re * reciprocal)), R(double(im * reciprocal))};
    }
}

template <Division How>
[[gnu::noinline, gnu::cold]] Complex<double> quotient_of_extremes(Complex<double> x, Complex<double> d) {
    return quotient_in<How, WideRange>(x, d);
}

// x / d. A complex quotient follows the plain formula, with 53 bits and an exponent range in which
// nothing but the result can overflow or underflow. A zero divisor gives infinities or NaN.
template <Division How = Division::twice, Element T>
T quotient(T x, T d) {
    if constexpr (!is_complex<T>) {
        return x / d;
    } else if constexpr (std::same_as<RealOf<T>, float>) {
        return quotient_in<How, double>(x, d);
    } else {
        // Counted, so that the four tests cost one branch.
        const int safe_parts =
            squares_safely(x.re) + squares_safely(x.im) + squares_safely(d.re) + squares_safely(d.im);
        if (safe_parts == 4) [[likely]] {
            return quotient_in<How, double>(x, d);
        }
        return quotient_of_extremes<How>(x, d);
    }
}

}  // namespace vtr
