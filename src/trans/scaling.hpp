// What happens to an element on its way from source to result. The loops of this family take such a
// "scaling" as a function from a vector to a vector, so that they are written once for all of them.
#pragma once

#include "common/vec.hpp"
#include "trans/trans.hpp"

namespace vtr::trans {

// (re, 0 - im). Unlike `conj`, which flips a sign bit, this turns both zeros into +0.
template <ComplexElement C>
VTR_INLINE Vec<C> conjugate_by_subtraction(Vec<C> x) {
    const Vec<C> negated = Vec<C>::zero() - x;
    if constexpr (Vec<C>::lanes == 2) {
        return shuffle<0, 5, 2, 7>(x, negated);
    } else {
        return shuffle<0, 3>(x, negated);
    }
}

// x or its conjugate, without a multiplication.
template <Element T, bool Conjugates = false>
struct Unscaled {
    VTR_INLINE Vec<T> operator()(Vec<T> x) const {
        if constexpr (Conjugates) {
            return conjugate_by_subtraction(x);
        } else {
            return x;
        }
    }
};

// alpha times x or its conjugate.
template <Element T, bool Conjugates>
struct Scaled {
    Multiplier<T> alpha;

    VTR_INLINE Vec<T> operator()(Vec<T> x) const { return alpha * Unscaled<T, Conjugates>{}(x); }
};

template <class F, class T>
concept Scaling = std::is_invocable_r_v<Vec<T>, F, Vec<T>>;

// body(Constant<whether op conjugates elements of type T>).
template <Element T, class Body>
VTR_INLINE void with_conjugation(Operation op, Body body) {
    if constexpr (is_complex<T>) {
        with_constant<true, false>(bool(op.conjugates), body);
    } else {
        body(Constant<false>{});
    }
}

// body(the scaling that conjugates as op says and multiplies by alpha).
template <Element T, class Body>
VTR_INLINE void with_scaling(Operation op, T alpha, Body body) {
    with_conjugation<T>(
        op, [&](auto conjugates) VTR_INLINE_LAMBDA { body(Scaled<T, conjugates>{Multiplier<T>(alpha)}); });
}

}  // namespace vtr::trans
