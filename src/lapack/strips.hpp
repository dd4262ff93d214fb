// A recurrence down a column waits for its own result at every row, and leaves most of the processor idle. So
// it runs on a strip of neighbouring columns at once, with one column in each lane of a few vectors:
//
//                 |<------ strip ------>|
//     row i - 1    .  .  .  .  .  .  .  .
//     row i       [a  b][c  d][e  f][g  h]     a Row of eight doubles
//
// A recurrence is written as for one column, with Rows in the place of numbers, and gives the same bits.
#pragma once

#include "common/loops.hpp"

namespace vtr::lapack {

// One row of a strip, in registers.
template <Element T, int Width>
struct Row {
    static constexpr int per_vector = std::min(Width, Vec<T>::lanes);
    static constexpr int count = Width / per_vector;

    std::array<Vec<T>, count> vectors;

    // The row whose vector v is vector_at(v).
    template <class VectorAt>
    VTR_INLINE static Row of(VectorAt vector_at) {
        return {values_of<count>(vector_at)};
    }

    // The row with `function` applied to each vector.
    template <class Function>
    VTR_INLINE Row map(Function function) const {
        return of([&](int v) VTR_INLINE_LAMBDA { return function(vectors[v]); });
    }

    VTR_INLINE friend Row operator+(const Row& x, const Row& y) {
        return of([&](int v) VTR_INLINE_LAMBDA { return x.vectors[v] + y.vectors[v]; });
    }
    VTR_INLINE friend Row operator-(const Row& x, const Row& y) {
        return of([&](int v) VTR_INLINE_LAMBDA { return x.vectors[v] - y.vectors[v]; });
    }
    VTR_INLINE friend Row operator*(RealOf<T> factor, const Row& x) {
        return x.map([&](Vec<T> vector) VTR_INLINE_LAMBDA { return factor * vector; });
    }
    VTR_INLINE friend Row operator*(const Multiplier<T>& factor, const Row& x) {
        return x.map([&](Vec<T> vector) VTR_INLINE_LAMBDA { return factor * vector; });
    }
};

// The first Width columns of a matrix.
template <Element T, int Width>
struct Strip {
    using Row = lapack::Row<T, Width>;

    Matrix<T> matrix;

    Strip from_row(Index i) const { return {matrix.block(i, 0)}; }

    VTR_INLINE Row operator[](Index i) const {
        return Row::of([&](int v) VTR_INLINE_LAMBDA { return columns_of_vector(v).load(matrix.row(i)); });
    }

    VTR_INLINE void set(Index i, const Row& row) const {
        unroll<Row::count>([&](int v) VTR_INLINE_LAMBDA {
            // g++ 14 would split a vector of which only some lanes are stored, and a recurrence would then
            // pass it on through memory.
            columns_of_vector(v).store(matrix.row(i), in_register(row.vectors[v]));
        });
    }

private:
    VTR_INLINE static Cursor<Row::per_vector> columns_of_vector(int v) { return {v * Row::per_vector}; }
};

// body(strip) for strips that cover so many columns of a matrix, from left to right or back. No Row has more
// than four vectors, so that a body can hold three of them.
template <Direction Order = Direction::forward, Element T, class Body>
VTR_INLINE void for_each_strip(Index columns, Matrix<T> a, Body body) {
    constexpr int widest = std::min(8, 4 * Vec<T>::lanes);
    for_each_group<widest>({0, columns}, [&](auto width, Index done) VTR_INLINE_LAMBDA {
        const Index j = Order == Direction::forward ? done : columns - done - width;
        body(Strip<T, width>{a.block(0, j)});
    });
}

// An array of the factors by which a recurrence multiplies its rows, conjugated or not.
template <Element T>
struct Coefficients {
    const T* values;
    bool conjugated = false;

    VTR_INLINE Multiplier<T> operator[](Index i) const {
        return Multiplier<T>(conj_if(conjugated, Vec<T>::template load<1>(values + i)));
    }
};

}  // namespace vtr::lapack
