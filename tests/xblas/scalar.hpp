// The arithmetic of the extended-precision products, one number at a time and with no step left out. Tests
// compare bits with it, and benchmarks build their plain loops from it.
#pragma once

#include <vtr/xblas.h>

#include "support/routines.hpp"

namespace vtr {

// The exported routines by element type.
template <Element T>
constexpr auto gemv_x =
    pick<T>(vtr_xblas_blas_sgemv_x, vtr_xblas_blas_dgemv_x, vtr_xblas_blas_cgemv_x, vtr_xblas_blas_zgemv_x);
template <Element T>
constexpr auto gemv2_x = pick<T>(vtr_xblas_blas_sgemv2_x, vtr_xblas_blas_dgemv2_x, vtr_xblas_blas_cgemv2_x,
                                 vtr_xblas_blas_zgemv2_x);
template <Element T>
constexpr auto gbmv_x =
    pick<T>(vtr_xblas_blas_sgbmv_x, vtr_xblas_blas_dgbmv_x, vtr_xblas_blas_cgbmv_x, vtr_xblas_blas_zgbmv_x);
template <Element T>
constexpr auto gbmv2_x = pick<T>(vtr_xblas_blas_sgbmv2_x, vtr_xblas_blas_dgbmv2_x, vtr_xblas_blas_cgbmv2_x,
                                 vtr_xblas_blas_zgbmv2_x);
template <Element T>
constexpr auto symv_x =
    pick<T>(vtr_xblas_blas_ssymv_x, vtr_xblas_blas_dsymv_x, vtr_xblas_blas_csymv_x, vtr_xblas_blas_zsymv_x);
template <Element T>
constexpr auto symv2_x = pick<T>(vtr_xblas_blas_ssymv2_x, vtr_xblas_blas_dsymv2_x, vtr_xblas_blas_csymv2_x,
                                 vtr_xblas_blas_zsymv2_x);

}  // namespace vtr

namespace vtr::scalar {

// An unevaluated sum of two doubles: `head` is the sum rounded to double and `tail` the part that
// rounding lost.
struct Pair {
    double head = 0, tail = 0;
};

inline Pair split(double a) {
    // The factor is 2^27 + 1, which cuts a into halves short enough for their products to be
    // exact. The product overflows from about 2^997 on, and infinity minus infinity then makes
    // both halves NaN. Simplifying c - (c - a) to a would undo the split.
    const double c = a * 134217729.0, high = c - (c - a);
    return {high, a - high};
}

VTR_INLINE Pair exact_product(double a, double b) {
    const auto [a1, a2] = split(a);
    const auto [b1, b2] = split(b);
    // Taking the rounded product from the largest partial product first, then adding the smaller
    // ones, leaves exactly its rounding error, barring overflow and underflow.
    const double p = a * b;
    return {p, (((a1 * b1 - p) + a1 * b2) + a2 * b1) + a2 * b2};
}

inline Pair exact_sum(double p, double q) {
    // `e` is what rounding `s` lost, whichever operand is larger. With 2^53 and 1, s is 2^53, v is
    // 0 and e is 1, so the pair holds the sum exactly.
    const double s = p + q, v = s - p, e = (q - v) + (p - (s - v)), head = s + e;
    return {head, e - (head - s)};
}

VTR_INLINE Pair operator+(Pair u, Pair v) {
    const double s1 = u.head + v.head, bv = s1 - u.head;
    double s2 = (v.head - bv) + (u.head - (s1 - bv));
    const double t1 = u.tail + v.tail, bw = t1 - u.tail;
    double t2 = (v.tail - bw) + (u.tail - (t1 - bw));
    // The error of the heads takes in the sum of the tails, and further down the error of the
    // tails; after each step the pair is renormalised, so that the tail stays small beside the
    // head.
    s2 += t1;
    const double h = s1 + s2;
    t2 += s2 - (h - s1);
    const double head = h + t2;
    return {head, t2 - (head - h)};
}

inline Pair operator-(Pair u) { return {-u.head, -u.tail}; }

inline Pair operator*(Pair u, double d) {
    const auto [c11, c21] = exact_product(u.head, d);
    // Only the product of the head keeps its error; that of u.tail * d is dropped.
    const double c2 = u.tail * d, t1 = c11 + c2, t2 = (c2 - (t1 - c11)) + c21, head = t1 + t2;
    return {head, t2 - (head - t1)};
}

// A real or complex number of type T, with parts of type Part: float, double or Pair.
template <Element T, class Part>
struct Number {
    using R = RealOf<T>;
    static constexpr bool is_extra = std::same_as<Part, Pair>;

    Part re{}, im{};

    VTR_INLINE static Number product(T a, T b) {
        if constexpr (!is_complex<T>) {
            return {real_product(a, b)};
        } else if constexpr (is_extra && std::same_as<R, float>) {
            // A product of two floats has at most 48 bits and is exact in double, so only the sum
            // needs its error kept.
            return {exact_sum(double(a.re) * b.re, -(double(a.im) * b.im)),
                    exact_sum(double(a.re) * b.im, double(a.im) * b.re)};
        } else {
            return {real_product(a.re, b.re) + -real_product(a.im, b.im),
                    real_product(a.im, b.re) + real_product(a.re, b.im)};
        }
    }

    VTR_INLINE static Part real_product(R a, R b) {
        if constexpr (!is_extra) {
            return Part(a) * Part(b);
        } else if constexpr (std::same_as<R, float>) {
            return {double(a) * b, 0};
        } else {
            return exact_product(a, b);
        }
    }

    VTR_INLINE Number operator+(Number other) const {
        if constexpr (is_complex<T>) {
            return {re + other.re, im + other.im};
        } else {
            return {re + other.re};
        }
    }

    VTR_INLINE Number operator*(T factor) const {
        if constexpr (is_complex<T>) {
            return {re * factor.re + -(im * factor.im), im * factor.re + re * factor.im};
        } else {
            return {re * factor};
        }
    }

    T rounded() const {
        if constexpr (is_complex<T>) {
            return {round(re), round(im)};
        } else {
            return round(re);
        }
    }

private:
    // The head alone is the pair rounded to double; for float it is rounded once more.
    static R round(Pair x) { return R(x.head); }
    static R round(double x) { return R(x); }
};

// body(the zero of the arithmetic that `prec` selects for T).
template <Element T>
void with_arithmetic(int32_t prec, auto body) {
    if (prec == VTR_XBLAS_EXTRA) {
        body(Number<T, Pair>{});
    } else if (prec == VTR_XBLAS_SINGLE) {
        // This is the precision of T itself, so double data gets the same arithmetic here as
        // below, where other values of prec end up too.
        body(Number<T, RealOf<T>>{});
    } else {
        body(Number<T, double>{});
    }
}

}  // namespace vtr::scalar
