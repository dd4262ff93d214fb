// How a caller's operands are stored. A view is a pointer and a few integers, passed by value; it
// owns nothing. A view of `const T` only reads.
#pragma once

#include "common/options.hpp"

namespace vtr {

// A vector whose element i lies at first + i step. The step may be negative or zero.
template <class T>
struct Strided {
    using Value = std::remove_const_t<T>;

    T* first;
    Index step;

    T* at(Index i) const { return first + i * step; }
    Value operator[](Index i) const { return load(at(i)); }
    void set(Index i, Value value) const { store(at(i), value); }

    // The vector from element i on, as for a pointer.
    Strided operator+(Index i) const { return {at(i), step}; }
    operator Strided<const T>() const { return {first, step}; }
};

// A vector of n >= 1 elements as callers pass it: by its lowest address, which for a negative
// increment is that of the last element.
template <class T>
Strided<T> strided(T* lowest, Index n, Index increment) {
    return {increment < 0 ? lowest - (n - 1) * increment : lowest, increment};
}

// A dense column-major matrix.
template <class T>
struct Matrix {
    using Value = std::remove_const_t<T>;

    T* data;
    Index ld;

    T* at(Index i, Index j) const { return data + i + j * ld; }
    Value operator()(Index i, Index j) const { return load(at(i, j)); }
    void set(Index i, Index j, Value value) const { store(at(i, j), value); }

    T* column(Index j) const { return at(0, j); }
    Strided<T> row(Index i) const { return {at(i, 0), ld}; }

    // The matrix from element (i, j) on.
    Matrix block(Index i, Index j) const { return {at(i, j), ld}; }
    operator Matrix<const T>() const { return {data, ld}; }
};

// op(X) for a dense matrix X that is only read.
template <class T>
struct Operand {
    Op op;
    Matrix<const T> stored;

    T operator()(Index i, Index j) const {
        const T value = op == Op::none ? stored(i, j) : stored(j, i);
        return op == Op::conjugate_transpose ? conj(value) : value;
    }

    // Without the conjugation.
    Strided<const T> column(Index j) const {
        return op == Op::none ? Strided<const T>{stored.column(j), 1} : stored.row(j);
    }
    bool conjugated() const { return op == Op::conjugate_transpose; }

    // op(X) from its element (i, j) on.
    Operand block(Index i, Index j) const {
        return {op, op == Op::none ? stored.block(i, j) : stored.block(j, i)};
    }
};

// As entries receive it.
template <Element T>
Operand<T> read_operand(const char* option, const T* x, const Index* ld) {
    return {read_op<T>(option), {x, *ld}};
}

}  // namespace vtr
