// The arithmetic of a call. Its numbers are vectors whose lanes belong to different rows, so that each row
// keeps its own order of summation. It has three kinds of them, for which `*` and `+` do the right thing:
//
//                                  Factor (from A, x, y, beta)    Alpha          Sum
//     float or double              Vec                            Vec            Vec
//     extra, for float data        WidenedFloat                   SplitDouble    DoubleDouble
//     extra, for double data       SplitDouble                    SplitDouble    DoubleDouble
//
// For complex data each is a pair of these, one for the real parts and one for the imaginary parts.
#pragma once

#include "common/loops.hpp"
#include "xblas/double_double.hpp"

namespace vtr::xblas {

template <class Number>
struct Parts {
    Number re, im;
};

template <class A, class B>
VTR_INLINE auto operator+(Parts<A> a, Parts<B> b) -> Parts<decltype(a.re + b.re)> {
    return {a.re + b.re, a.im + b.im};
}

template <class A, class B>
VTR_INLINE auto operator*(Parts<A> a, Parts<B> b) -> Parts<decltype(a.re * b.re + a.im * b.im)> {
    return {a.re * b.re - a.im * b.im, a.im * b.re + a.re * b.im};
}

// A real factor multiplies each part; no product with an imaginary zero is formed.
template <class Number>
VTR_INLINE auto times_real(Parts<Number> x, Number real) -> Parts<decltype(real * real)> {
    return {real * x.re, real * x.im};
}

// The nearest number of the precision that the lanes have.
template <RealElement R>
VTR_INLINE Vec<R> rounded(Vec<R> x) {
    return x;
}
VTR_INLINE Doubles rounded(DoubleDouble x) { return x.head; }

// The real numbers of one row of the table above. Lane is float or double.
template <RealElement R>
struct Plain {
    using Lane = R;
    using Factor = Vec<R>;
    using Alpha = Vec<R>;
    using Sum = Vec<R>;
};

template <RealElement Data>
struct Extra {
    using Lane = double;
    using Factor = std::conditional_t<std::same_as<Data, float>, WidenedFloat, SplitDouble>;
    using Alpha = SplitDouble;
    using Sum = DoubleDouble;
};

// Elements of type T, computed with Reals, which is Plain or Extra.
template <Element T, class Reals>
struct Arithmetic {
    template <class Number>
    using RealOrParts = std::conditional_t<is_complex<T>, Parts<Number>, Number>;

    using Data = T;
    using Lane = typename Reals::Lane;
    using RealFactor = typename Reals::Factor;
    using Factor = RealOrParts<RealFactor>;
    using Alpha = RealOrParts<typename Reals::Alpha>;
    using Sum = RealOrParts<typename Reals::Sum>;
    using Lanes = RealOrParts<Vec<Lane>>;  // data as it is read

    static constexpr int lanes = Vec<Lane>::lanes;

    // Count elements of a vector (a pointer or Strided) from i on. Count is `lanes`, or 1 for the same
    // element in all lanes.
    template <int Count, class Vector>
    VTR_INLINE static Lanes read(Vector x, Index i) {
        if constexpr (is_complex<T>) {
            constexpr int half = lanes / 2;
            const Vec<Lane> first = load_reals<std::min(Count, half)>(x, i);
            const Vec<Lane> second = Count == 1 ? first : load_reals<half>(x, i + half);
            if constexpr (lanes == 4) {
                return {shuffle<0, 2, 4, 6>(first, second), shuffle<1, 3, 5, 7>(first, second)};
            } else {
                return {shuffle<0, 2>(first, second), shuffle<1, 3>(first, second)};
            }
        } else {
            return load_reals<Count>(x, i);
        }
    }

    // The real part of an element, in all lanes.
    VTR_INLINE static RealFactor read_real_part(const T* address) {
        return RealFactor{Vec<Lane>::broadcast(load(as_reals(address)))};
    }

    // Makes data ready to be multiplied, as a Factor or as an Alpha.
    template <class Number = Factor>
    VTR_INLINE static Number prepare(Lanes x) {
        if constexpr (is_complex<T>) {
            using Part = decltype(Number::re);
            return {Part{x.re}, Part{x.im}};
        } else {
            return Number{x};
        }
    }

    // Rounds the first Count lanes and writes them to y from element i on.
    template <int Count>
    VTR_INLINE static void write(Sum sum, Strided<T> y, Index i) {
        unroll<Count>([&](int lane) VTR_INLINE_LAMBDA {
            if constexpr (is_complex<T>) {
                y.set(i + lane, {RealOf<T>(rounded(sum.re)[lane]), RealOf<T>(rounded(sum.im)[lane])});
            } else {
                y.set(i + lane, T(rounded(sum)[lane]));
            }
        });
    }

private:
    // The parts of complex data stay side by side.
    template <int Count, class Vector>
    VTR_INLINE static Vec<Lane> load_reals(Vector x, Index i) {
        using Wide = std::conditional_t<is_complex<T>, Complex<Lane>, Lane>;
        return load_as<Wide>(Cursor<Count>{i}, x).template as<Lane>();
    }
};

}  // namespace vtr::xblas
