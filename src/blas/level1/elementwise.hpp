// The operations that treat each element on its own: copy, swap, scalings, updates and rotations.
#pragma once

#include <vtr/core.h>

#include "common/loops.hpp"

namespace vtr::blas {

// For one processor code the complex double kernels take fewer shortcuts, which shows in last bits.
template <Element T>
bool takes_shortcuts() {
    return !std::same_as<T, Complex<double>> || vtr_serv_get_microarchitecture() != 33;
}

// body(vectors...) with pointers if the steps are all 1, or all -1 and `may_reverse()` allows it:
// walking both vectors the other way pairs the same elements.
template <class... T>
VTR_INLINE auto with_contiguous(Index n, auto may_reverse, auto&& body, Strided<T>... vectors) {
    if ((... && (vectors.step == -1)) && may_reverse()) ((vectors = {vectors.at(n - 1), 1}), ...);
    return with_unit_steps(body, vectors...);
}
inline constexpr auto always = [] { return true; };

// body(cursor, vectors...) over n elements. Strided ones go one by one, which is right for step 0 too.
// Aligned ones are for loops that count every instruction, and go eight vectors a round.
template <Element T, class... X>
VTR_INLINE void for_each_position(Index n, auto body, X... vectors) {
    const auto step = [=](auto at) { body(at, vectors...); };
    if constexpr ((... && is_contiguous<X>)) {
        for_each_vector<T, (... && std::is_pointer_v<X>) ? 4 : 8>(n, step);
    } else {
        for_each_element(n, step);
    }
}

template <Element T, class... U>
VTR_INLINE void elementwise(Index n, auto body, Strided<U>... vectors) {
    if (n > 0)
        with_contiguous(
            n, always, [=](auto... x) { for_each_position<T>(n, body, x...); }, vectors...);
}

template <Element T>
void copy(Index n, Strided<const T> x, Strided<T> y) {
    elementwise<T>(
        n, [](auto at, auto from, auto to) { at.store(to, at.load(from)); }, x, y);
}

// (x, y) := map(x, y), a pair of vectors.
template <Element T>
VTR_INLINE void map_pairs(Index n, Strided<T> x, Strided<T> y, auto map) {
    const auto step = [=](auto at, auto first, auto second) {
        const auto [new_first, new_second] = map(at.load(first), at.load(second));
        at.store(first, new_first);
        at.store(second, new_second);
    };
    elementwise<T>(n, step, x, y);
}

template <Element T>
void swap(Index n, Strided<T> x, Strided<T> y) {
    map_pairs(n, x, y, [](auto u, auto v) { return std::pair{v, u}; });
}

// x := alpha x, for an alpha of x's type or a real one.
template <Element T, Element Factor>
void scale(Index n, Factor alpha, Strided<T> x) {
    const auto factor = [&] {
        if constexpr (is_complex<Factor>) {
            return Multiplier(alpha);
        } else {
            return alpha;
        }
    }();
    elementwise<T>(
        n, [=](auto at, auto v) { at.store(v, factor * at.load(v)); }, x);
}

// The same where a factor of one is known to change nothing: in double precision.
template <Element T, Element Factor>
void scal(Index n, Factor alpha, Strided<T> x) {
    if (sizeof(RealOf<T>) == 8 && is_one(alpha) && takes_shortcuts<Factor>()) return;
    scale(n, alpha, x);
}

// y := beta y as products do it: not for a beta of one, and without reading y for a beta of zero.
template <Element T>
void apply_beta(Index n, T beta, Strided<T> y) {
    if (is_zero(beta)) {
        elementwise<T>(
            n, [](auto at, auto v) { at.store(v, Vec<T>::zero()); }, y);
    } else if (!is_one(beta)) {
        scale(n, beta, y);
    }
}

// y += alpha x for pointers or Strided vectors, whatever alpha is.
template <Element T, class X, class Y>
VTR_INLINE void add_multiple(Index n, T alpha, X x, Y y) {
    const auto step = [factor = Vec<T>::broadcast(alpha)](auto at, X from, Y to) {
        const Vec<T> value = is_complex<T> ? in_register(at.load(from)) : at.load(from);
        if constexpr (std::same_as<T, Complex<float>>) {
            at.store(to, add_product(at.load(to), value, factor));
        } else if constexpr (is_complex<T> && is_contiguous<X>) {
            at.store(to, add_product(at.load(to), factor, value));
        } else {
            at.store(to, at.load(to) + value * factor);
        }
    };
    for_each_position<T>(n, step, x, y);
}

template <Element T>
void axpy(Index n, T alpha, Strided<const T> x, Strided<T> y) {
    if (n <= 0 || is_zero(alpha)) return;
    const auto add = [=]<class X>(X from, auto to) {
        // Only complex updates are short of instructions, not of bandwidth.
        if constexpr (is_complex<T> && is_contiguous<X>) {
            if (is_aligned(from) && is_aligned(to)) return add_multiple(n, alpha, Aligned{from}, Aligned{to});
        }
        add_multiple(n, alpha, from, to);
    };
    with_contiguous(n, takes_shortcuts<T>, add, x, y);
}

template <Element T>
void axpby(Index n, T alpha, Strided<const T> x, T beta, Strided<T> y) {
    if (is_zero(alpha) && is_one(beta)) return;
    const Vec<T> a = Vec<T>::broadcast(alpha), b = Vec<T>::broadcast(beta);
    if (is_zero(beta))
        return elementwise<T>(
            n, [=](auto at, auto from, auto to) { at.store(to, at.load(from) * a); }, x, y);

    const auto step = [=]<class X>(auto at, X from, auto to) {
        if constexpr (is_complex<T> && !(sizeof(T) == 16 && is_contiguous<X>)) {
            at.store(to, add_product(at.load(from) * a, b, at.load(to)));
        } else {
            at.store(to, at.load(from) * a + at.load(to) * b);
        }
    };
    with_unit_steps([=](auto from, auto to) { for_each_position<T>(n, step, from, to); }, x, y);
}

// (x, y) := (c x + s y, c y - conj(s) x), for an s of the vectors' type or a real one.
template <Element T, Element Sine>
void rotate(Index n, Strided<T> x, Strided<T> y, RealOf<T> c, Sine s) {
    if constexpr (is_complex<Sine>) {
        const auto add = [](Vec<T> sum, Vec<T> v, T factor) {
            const auto w = Vec<T>::broadcast(factor);
            return sizeof(T) == 8 ? add_product(sum, v, w) : add_product(sum, w, v);
        };
        map_pairs(n, x, y, [=](auto u, auto v) {
            return std::pair{add(c * u, v, s), add(c * v, u, -conj(s))};
        });
    } else {
        map_pairs(n, x, y, [=](auto u, auto v) { return std::pair{c * u + s * v, c * v - s * u}; });
    }
}

}  // namespace vtr::blas
