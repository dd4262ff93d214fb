// A sparse vector against a dense one. Positions may repeat, so each element is finished before the
// next is read.
#pragma once

#include "common/ordered_sum.hpp"

namespace vtr::blas {

// The elements of a dense vector at some positions, which count from 1.
template <class T>
struct Selection {
    Index count;
    const Index* positions;
    T* dense;

    T* at(Index i) const { return dense + (load(positions + i) - 1); }

    // body(the sparse vector's element, the dense one's), both as addresses.
    template <class U, class Body>
    void for_each(U* sparse, Body body) const {
        for (Index i = 0; i < count; ++i) body(sparse + i, at(i));
    }
};

template <Element T>
void sparse_axpy(T alpha, const T* x, Selection<T> y) {
    if (!is_zero(alpha)) y.for_each(x, [=](const T* u, T* v) { store(v, load(v) + alpha * load(u)); });
}

// The sum of x y, or of conj(x) y. Real terms go to two sums in turn.
template <Element T>
T sparse_dot(const T* x, Selection<const T> y, bool conjugate = false) {
    return ordered_sum<T, SumRule<is_complex<T> ? 1 : 2>>(y.count, [=](auto at) {
        const auto selected = Vec<T>::template gather<at.count>([&](int i) { return y.at(at.index + i); });
        return conj_if(conjugate, at.load(x)) * selected;
    });
}

template <Element T>
void gather(Selection<const T> y, T* x) {
    y.for_each(x, [](T* u, const T* v) { store(u, load(v)); });
}

// x := y, and then y := 0
template <Element T>
void gather_and_clear(Selection<T> y, T* x) {
    y.for_each(x, [](T* u, T* v) {
        store(u, load(v));
        store(v, zero<T>);
    });
}

template <Element T>
void scatter(const T* x, Selection<T> y) {
    y.for_each(x, [](const T* u, T* v) { store(v, load(u)); });
}

template <RealElement R>
void sparse_rotate(R* x, Selection<R> y, R c, R s) {
    if (c == 1 && s == 0) return;
    y.for_each(x, [=](R* u, R* v) {
        const R first = load(u);
        const R second = load(v);
        store(u, c * first + s * second);
        store(v, (0 - s * first) + c * second);
    });
}

}  // namespace vtr::blas
