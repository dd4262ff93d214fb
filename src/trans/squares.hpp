// Loops for matrices that are in the cache. They work on "squares" of lanes x lanes elements, which are
// transposed in registers.
#pragma once

#include <bit>

#include "common/loops.hpp"
#include "trans/scaling.hpp"

namespace vtr::trans {

// to := scale(from) for `count` elements, in ascending order.
template <Element T>
VTR_INLINE void copy_vector(Index count, Scaling<T> auto scale, const T* from, T* to) {
    for_each_vector<T>(count, [=](auto at) { at.store(to, scale(at.load(from))); });
}

// B := scale(A), both m x n, in ascending order of addresses.
template <Element T>
VTR_INLINE void copy_columns(Index m, Index n, Scaling<T> auto scale, Matrix<const T> a, Matrix<T> b) {
    if (a.ld == m && b.ld == m) {  // without padding, all is one long column
        m *= n;
        n = 1;
    }
    for (Index j = 0; j < n; ++j) copy_vector<T>(m, scale, a.column(j), b.column(j));
}

// So many of `count` elements fill whole vectors.
template <Element T>
constexpr Index whole_vectors(Index count) {
    return count & -Vec<T>::lanes;
}

// One vector for each column.
template <Element T>
using Square = std::array<Vec<T>, Vec<T>::lanes>;

template <Element T>
VTR_INLINE void store_square(const Square<T>& square, Matrix<T> b) {
    unroll<Vec<T>::lanes>([&](int j) VTR_INLINE_LAMBDA { square[j].store(b.column(j)); });
}

// A "formula" is a matrix that is computed as it is read. It gives its block and its square from (i, j) on,
// and the elements of a column or a row that a cursor stands at. This one is scale(A), or its transpose.
template <Element T, bool Transposes, Scaling<T> Scale>
struct ScaledMatrix {
    Scale scale;
    Matrix<const T> a;

    VTR_INLINE ScaledMatrix block(Index i, Index j) const {
        return {scale, Transposes ? a.block(j, i) : a.block(i, j)};
    }
    VTR_INLINE Square<T> square(Index i, Index j) const {
        const Matrix<const T> stored = block(i, j).a;
        Square<T> columns = values_of<Vec<T>::lanes>(
            [&](int k) VTR_INLINE_LAMBDA { return scale(Vec<T>::load(stored.column(k))); });
        if constexpr (Transposes) transpose(columns);
        return columns;
    }
    template <int Count>
    VTR_INLINE Vec<T> in_column(Index j, Cursor<Count> at) const {
        return scale(Transposes ? at.load(a.row(j)) : at.load(a.column(j)));
    }
    template <int Count>
    VTR_INLINE Vec<T> in_row(Index i, Cursor<Count> at) const {
        return scale(Transposes ? at.load(a.column(i)) : at.load(a.row(i)));
    }
};

template <Element T, Scaling<T> Scale>
VTR_INLINE ScaledMatrix<T, /*Transposes=*/true, Scale> transpose_of(Scale scale, Matrix<const T> a) {
    return {scale, a};
}

// The sum of two formulas.
template <Element T, class First, class Second>
struct Sum {
    First first;
    Second second;

    VTR_INLINE Sum block(Index i, Index j) const { return {first.block(i, j), second.block(i, j)}; }
    VTR_INLINE Square<T> square(Index i, Index j) const {
        const Square<T> x = first.square(i, j), y = second.square(i, j);
        return values_of<Vec<T>::lanes>([&](int k) VTR_INLINE_LAMBDA { return x[k] + y[k]; });
    }
    template <int Count>
    VTR_INLINE Vec<T> in_column(Index j, Cursor<Count> at) const {
        return first.in_column(j, at) + second.in_column(j, at);
    }
    template <int Count>
    VTR_INLINE Vec<T> in_row(Index i, Cursor<Count> at) const {
        return first.in_row(i, at) + second.in_row(i, at);
    }
};

// B := formula, both m x n. Goes down the columns of B, and then along the edges that fill no square.
template <Element T, class Formula>
VTR_INLINE void evaluate_block(Index m, Index n, const Formula formula, Matrix<T> b) {
    constexpr int lanes = Vec<T>::lanes;
    const Index whole_m = whole_vectors<T>(m), whole_n = whole_vectors<T>(n);
    for (Index j = 0; j < whole_n; j += lanes) {
        for (Index i = 0; i < whole_m; i += lanes) store_square(formula.square(i, j), b.block(i, j));
    }
    for (Index j = whole_n; j < n; ++j) {
        for_each_vector<T, 1>(whole_m, [&](auto at) { at.store(b.column(j), formula.in_column(j, at)); });
    }
    for (Index i = whole_m; i < m; ++i) {
        for_each_vector<T, 1>(n, [&](auto at) { at.store(b.row(i), formula.in_row(i, at)); });
    }
}

// A long matrix is evaluated in pieces, each of which stays in the cache while the loops above pass over it.
inline constexpr Index longest_block = 512;

template <Element T, class Formula>
[[gnu::noinline]] void evaluate_in_pieces(Index m, Index n, const Formula formula, Matrix<T> b) {
    for_each_block(n, longest_block, [&](Index j, Index width) VTR_INLINE_LAMBDA {
        for_each_block(m, longest_block, [&](Index i, Index height) VTR_INLINE_LAMBDA {
            evaluate_block(height, width, formula.block(i, j), b.block(i, j));
        });
    });
}

// B := formula, both m x n.
template <Element T, class Formula>
VTR_INLINE void evaluate(Index m, Index n, const Formula formula, Matrix<T> b) {
    if (std::max(m, n) <= longest_block) {
        evaluate_block(m, n, formula, b);
    } else {
        evaluate_in_pieces(m, n, formula.block(0, 0), b);  // a copy, or the formula would live in memory
    }
}

inline constexpr Index cache_line = 64;

// How many cache lines that lie `ld` elements apart the first-level cache can hold. It has 64 sets of at
// least 8 lines, and the higher the power of two in the distance, the fewer sets the lines fall into.
template <Element T>
VTR_INLINE Index lines_in_cache(Index ld) {
    constexpr Index sets = 64, ways = 8;
    const int twos = std::countr_zero(uint64_t(ld * sizeof(T) | sets * cache_line));
    return std::min(sets * ways, sets * ways * cache_line >> twos);
}

// Whether squares are the fastest way to read the m x n matrix A along its rows. Else it takes tiles.
template <Element T>
VTR_INLINE bool suits_squares(Index m, Index n, Matrix<const T> a) {
    constexpr Index few = 8, cached_bytes = 2 << 20;
    if (std::min(m, n) <= few) return true;
    return m * n * Index(sizeof(T)) <= cached_bytes && n <= lines_in_cache<T>(a.ld);
}

}  // namespace vtr::trans
