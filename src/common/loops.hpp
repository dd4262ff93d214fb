// A loop over a vector and its remainder, written once. The caller's lambda receives a cursor and
// does its loads and stores through it, so one body serves whole vectors and the last elements,
// contiguous and strided operands:
//
//     for_each_vector<T>(n, [=](auto at) { at.store(y, at.load(y) + alpha * at.load(x)); });
#pragma once

#include "common/vec.hpp"
#include "common/views.hpp"

namespace vtr {

// Elements index to index + Count - 1 of every operand, in the first lanes of a vector. In the main part of a
// loop every fourth cursor is NewLine: it is a cache line further than the last such.
template <int Count, bool NewLine = false>
struct Cursor {
    static constexpr int count = Count;

    Index index;

    template <Element T>
    VTR_INLINE Vec<T> load(const T* x) const {
        return Vec<T>::template load<Count>(x + index);
    }
    template <class T>
    VTR_INLINE auto load(Strided<T> x) const {
        return Vec<std::remove_const_t<T>>::template gather<Count>([&](int i) { return x.at(index + i); });
    }
    template <class T>
    VTR_INLINE auto load(Aligned<T> x) const {
        if constexpr (Count * sizeof(T) == 16) {
            return Vec<std::remove_const_t<T>>::load_aligned(x.first + index);
        } else {
            return load(x.first);
        }
    }

    // Asks for the memory of x ahead of its use, once for each cache line.
    VTR_INLINE void prefetch(const auto* x) const {
        if constexpr (NewLine) __builtin_prefetch(x + index);
    }

    template <Element T>
    VTR_INLINE void store(Aligned<T> x, Vec<T> value) const {
        store(x.first, value);
    }
    template <Element T>
    VTR_INLINE void store(T* x, Vec<T> value) const {
        value.template store<Count>(x + index);
    }
    template <Element T>
    VTR_INLINE void store(Strided<T> x, Vec<T> value) const {
        value.template scatter<Count>([&](int i) { return x.at(index + i); });
    }
};

// The cursor's elements of a pointer or Strided vector, in the precision of A, which may be the higher one.
template <Element A, int Count, bool NewLine, class Vector>
VTR_INLINE Vec<A> load_as(Cursor<Count, NewLine> at, Vector from) {
    const auto values = at.load(from);
    if constexpr (std::same_as<decltype(values), const Vec<A>>) {
        return values;
    } else {
        return to_double(values).template as<A>();
    }
}

// The way back, into a vector of T.
template <Element T, int Count, bool NewLine, class Vector, Element A>
VTR_INLINE void store_as(Cursor<Count, NewLine> at, Vector to, Vec<A> values) {
    if constexpr (std::same_as<T, A>) {
        at.store(to, values);
    } else {
        at.store(to, to_single(values).template as<T>());
    }
}

// Covers elements 0 to n - 1 in ascending order: Unroll vectors a round, then single vectors, then
// single elements. An operand that is written must not have step 0.
template <Element T, int Unroll = 4, class Body>
VTR_FLATTEN VTR_INLINE void for_each_vector(Index n, Body body) {
    constexpr int lanes = Vec<T>::lanes;
    Index i = 0;
    if constexpr (Unroll > 1) {
        for (; i + Unroll * lanes <= n; i += Unroll * lanes) {
            unroll<Unroll>([&](auto u)
                               VTR_INLINE_LAMBDA { body(Cursor<lanes, (u % 4 == 0)>{i + u * lanes}); });
        }
    }
    for (; i + lanes <= n; i += lanes) body(Cursor<lanes>{i});
    if constexpr (lanes > 1) {
        for (; i < n; ++i) body(Cursor<1>{i});
    }
}

// As for_each_vector, from the last elements down to the first.
template <Element T, class Body>
VTR_FLATTEN VTR_INLINE void for_each_vector_descending(Index n, Body body) {
    constexpr int lanes = Vec<T>::lanes;
    Index end = n;
#pragma GCC unroll 4
    for (; end >= lanes; end -= lanes) body(Cursor<lanes>{end - lanes});
    for (; end > 0; --end) body(Cursor<1>{end - 1});
}

// Walks x[0] to x[n - 1] from both ends. body(at, a, b) receives a = x[j] and b = x[n - 1 - j] for the j of
// the cursor, and returns their new values as a pair. The middle one of an odd number is left alone.
template <RealElement R, class Body>
VTR_FLATTEN VTR_INLINE void for_each_mirrored_pair(Index n, R* x, Body body) {
    for_each_vector<R, 2>(n / 2, [&]<int Count, bool NewLine>(Cursor<Count, NewLine> at) {
        const Cursor<Count> mirrored{n - Count - at.index};
        const auto [a, b] = body(at, at.load(x), reverse_lanes(mirrored.load(x)));
        at.store(x, a);
        mirrored.store(x, reverse_lanes(b));
    });
}

// One element at a time in ascending order, each finished before the next is read: right for any step.
template <class Body>
VTR_FLATTEN VTR_INLINE void for_each_element(Index n, Body body) {
    for (Index i = 0; i < n; ++i) body(Cursor<1>{i});
}

// body(start, size) for the blocks of at most `block_size` that cover 0 to n - 1, in ascending order.
template <class Body>
VTR_INLINE void for_each_block(Index n, Index block_size, Body&& body) {
    for (Index start = 0; start < n; start += block_size) body(start, std::min(block_size, n - start));
}

// body(Constant<size>, first) for groups that cover the interval from its start: as many of the size Widest
// as fit, then at most one each of half that size, a quarter, and so on. With Widest = 8, 21 is 8 + 8 + 4
// + 1. What belongs to each column of such a group can stay in registers.
template <int Widest, class Body>
VTR_INLINE void for_each_group(Interval all, Body&& body) {
    for (; all.size() >= Widest; all.first += Widest) body(Constant<Widest>{}, all.first);
    if constexpr (Widest > 1) {
        if (all.size() > 0) for_each_group<Widest / 2>(all, body);
    }
}

}  // namespace vtr
