// The operations that treat each element on its own: copy, swap, scalings, updates and rotations. Each is a
// step, written once for a cursor (common/loops.hpp), that runs over contiguous and strided vectors alike.
#pragma once

#include <vtr/core.h>

#include "common/loops.hpp"

namespace vtr::blas {

// On one kind of processor the complex double kernels multiply by a factor of one, and never walk vectors
// with increment -1 the other way. That shows in last bits.
template <Element T>
bool takes_shortcuts() {
    constexpr int processor_without_shortcuts = 33;
    return !std::same_as<T, Complex<double>> ||
           vtr_serv_get_microarchitecture() != processor_without_shortcuts;
}

// body(vectors...) with pointers if the steps are all 1, or all -1 and `may_reverse()` allows it:
// walking both vectors the other way pairs the same elements.
template <class MayReverse, class Body, class... T>
VTR_INLINE auto with_contiguous(Index n, MayReverse may_reverse, Body&& body, Strided<T>... vectors) {
    const bool reverse = (... && (vectors.step == -1)) && may_reverse();
    return with_unit_steps(body, (reverse ? Strided<T>{vectors.at(n - 1), 1} : vectors)...);
}
inline constexpr auto always = [] { return true; };

// step(cursor, vectors...) over n elements. Strided ones go one by one, which is right for step 0 too.
// Aligned ones are for loops that count every instruction, and go eight vectors a round.
template <Element T, class Step, class... X>
VTR_INLINE void for_each_position(Index n, Step step, X... vectors) {
    const auto step_at = [=](auto at) { step(at, vectors...); };
    if constexpr ((... && std::is_pointer_v<X>)) {
        for_each_vector<T, 4>(n, step_at);
    } else if constexpr ((... && is_contiguous<X>)) {
        for_each_vector<T, 8>(n, step_at);
    } else {
        for_each_element(n, step_at);
    }
}

// The same for a step whose result does not depend on the way in which the vectors are walked.
template <Element T, class Step, class... U>
VTR_INLINE void elementwise(Index n, Step step, Strided<U>... vectors) {
    if (n <= 0) return;
    const auto loop = [=](auto... resolved) { for_each_position<T>(n, step, resolved...); };
    with_contiguous(n, always, loop, vectors...);
}

template <Element T>
void copy(Index n, Strided<const T> x, Strided<T> y) {
    const auto step = [](auto at, auto from, auto to) { at.store(to, at.load(from)); };
    elementwise<T>(n, step, x, y);
}

// (x, y) := map(x, y), where `map` takes two Vec<T> and returns a pair of them.
template <Element T, class Map>
VTR_INLINE void map_pairs(Index n, Strided<T> x, Strided<T> y, Map map) {
    const auto step = [=](auto at, auto first, auto second) {
        const auto [new_first, new_second] = map(at.load(first), at.load(second));
        at.store(first, new_first);
        at.store(second, new_second);
    };
    elementwise<T>(n, step, x, y);
}

template <Element T>
void swap(Index n, Strided<T> x, Strided<T> y) {
    map_pairs(n, x, y, [](Vec<T> u, Vec<T> v) { return std::pair{v, u}; });
}

// x := alpha x, for an alpha of x's type or a real one.
template <Element T, Element Factor>
void scale(Index n, Factor alpha, Strided<T> x) {
    const std::conditional_t<is_complex<Factor>, Multiplier<T>, Factor> factor(alpha);
    const auto step = [=](auto at, auto v) { at.store(v, factor * at.load(v)); };
    elementwise<T>(n, step, x);
}

// The same as the exported routines do it: in double precision a factor of one is not multiplied in.
template <Element T, Element Factor>
void scal(Index n, Factor alpha, Strided<T> x) {
    if (std::same_as<RealOf<T>, double> && is_one(alpha) && takes_shortcuts<Factor>()) return;
    scale(n, alpha, x);
}

// x := 0, without reading it.
template <Element T>
void clear(Index n, Strided<T> x) {
    const auto step = [](auto at, auto v) { at.store(v, Vec<T>::zero()); };
    elementwise<T>(n, step, x);
}

// y := beta y as products do it: not for a beta of one, and without reading y for a beta of zero.
template <Element T>
VTR_INLINE void apply_beta(Index n, T beta, Strided<T> y) {
    if (is_zero(beta)) {
        clear(n, y);
    } else if (!is_one(beta)) {
        scale(n, beta, y);
    }
}

// y + alpha x with the roundings of an update whose x is a vector of kind X. They differ in how the four real
// products of a complex term reach y.
template <class X, Element T>
VTR_INLINE Vec<T> plus_multiple(Vec<T> y, Vec<T> alpha, Vec<T> x) {
    if constexpr (std::same_as<T, Complex<float>>) {
        return add_product(y, x, alpha);
    } else if constexpr (std::same_as<T, Complex<double>> && is_contiguous<X>) {
        return add_product(y, alpha, x);
    } else {
        return y + x * alpha;
    }
}

// y += alpha x for pointers, Aligned or Strided vectors, whatever alpha is.
template <Element T, class X, class Y>
VTR_INLINE void add_multiple(Index n, T alpha, X x, Y y) {
    const auto step = [factor = Vec<T>::broadcast(alpha)](auto at, X from, Y to) {
        const Vec<T> value = is_complex<T> ? in_register(at.load(from)) : at.load(from);
        at.store(to, plus_multiple<X>(at.load(to), factor, value));
    };
    for_each_position<T>(n, step, x, y);
}

// y += alpha x, but nothing for an alpha of zero.
template <Element T>
void axpy(Index n, T alpha, Strided<const T> x, Strided<T> y) {
    if (n <= 0 || is_zero(alpha)) return;
    const auto add = [=]<class X, class Y>(X from, Y to) {
        // Only complex updates are short of instructions, not of bandwidth.
        if constexpr (is_complex<T> && is_contiguous<X>) {
            if (is_aligned(from) && is_aligned(to)) {
                add_multiple(n, alpha, Aligned{from}, Aligned{to});
                return;
            }
        }
        add_multiple(n, alpha, from, to);
    };
    with_contiguous(n, takes_shortcuts<T>, add, x, y);
}

// y := alpha x + beta y, without reading y for a beta of zero.
template <Element T>
void axpby(Index n, T alpha, Strided<const T> x, T beta, Strided<T> y) {
    if (is_zero(alpha) && is_one(beta)) return;
    const Vec<T> a = Vec<T>::broadcast(alpha);
    const Vec<T> b = Vec<T>::broadcast(beta);

    const auto replace = [=](auto at, auto from, auto to) { at.store(to, at.load(from) * a); };
    const auto combine = [=]<class X>(auto at, X from, auto to) {
        // In double precision this is the other way round from plus_multiple, on purpose.
        constexpr bool product_by_product =
            std::same_as<T, Complex<float>> || (std::same_as<T, Complex<double>> && !is_contiguous<X>);
        if constexpr (product_by_product) {
            at.store(to, add_product(at.load(from) * a, b, at.load(to)));
        } else {
            at.store(to, at.load(from) * a + at.load(to) * b);
        }
    };
    if (is_zero(beta)) {
        elementwise<T>(n, replace, x, y);
    } else {
        with_unit_steps([=](auto from, auto to) { for_each_position<T>(n, combine, from, to); }, x, y);
    }
}

// (x, y) := (c x + s y, c y - conj(s) x), for an s of the vectors' type or a real one.
template <Element T, Element Sine>
void rotate(Index n, Strided<T> x, Strided<T> y, RealOf<T> c, Sine s) {
    if constexpr (is_complex<Sine>) {
        const Vec<T> sine = Vec<T>::broadcast(s);
        const Vec<T> mirrored_sine = Vec<T>::broadcast(-conj(s));
        // The roundings are those of a contiguous update, whatever the steps.
        map_pairs(n, x, y, [=](Vec<T> u, Vec<T> v) {
            return std::pair{plus_multiple<T*>(c * u, sine, v), plus_multiple<T*>(c * v, mirrored_sine, u)};
        });
    } else {
        map_pairs(n, x, y, [=](Vec<T> u, Vec<T> v) { return std::pair{c * u + s * v, c * v - s * u}; });
    }
}

}  // namespace vtr::blas
