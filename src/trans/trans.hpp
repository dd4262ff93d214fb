// Scaled copies, transpositions and sums of dense matrices, for the entries and for other families.
// All matrices are column-major; a row-major m x n matrix is the column-major n x m one. Nothing here
// allocates or fails, and nothing happens unless m and n are positive.
//
//     trans::copy<T>(trans::transposed, m, n, one<T>, {a, m}, {b, n});
//     trans::copy_in_place<T>(trans::transposed, m, n, scale, {a, m}, n);
#pragma once

#include "common/views.hpp"

namespace vtr::trans {

// What op(A) is. Unlike the Op of the BLAS, it can conjugate without transposing. It is one
// byte, since reading two that were written one by one would stall a small call.
struct Operation {
    bool transposes : 1 = false;
    bool conjugates : 1 = false;  // ignored for real data
};
inline constexpr Operation unchanged{};
inline constexpr Operation transposed{.transposes = true};

// B := alpha op(A) for an m x n matrix A that does not overlap B. A transposition with alpha = 1 does not
// multiply.
template <Element T>
void copy(Operation op, Index m, Index n, T alpha, Matrix<const T> a, Matrix<T> b);

// A matrix whose element (i, j) lies at i stride + j ld.
template <class T>
struct StridedMatrix {
    T* data;
    Index ld, stride;

    Strided<T> column(Index j) const { return {data + j * ld, stride}; }
    StridedMatrix transpose() const { return {.data = data, .ld = stride, .stride = ld}; }
};

// As `copy`.
template <Element T>
void copy_strided(Operation op, Index m, Index n, T alpha, StridedMatrix<const T> a, StridedMatrix<T> b);

// Replaces the m x n matrix A by alpha op(A) with the leading dimension `ldb`. Always multiplies. Places
// outside the result keep what they held. Does nothing if a leading dimension is shorter than its columns.
template <Element T>
void copy_in_place(Operation op, Index m, Index n, T alpha, Matrix<T> a, Index ldb);

// factor op(matrix)
template <Element T>
struct Term {
    T factor;
    Operation op;
    Matrix<const T> matrix;
};

// C := a + b, all m x n. C may be the matrix of a term that is not transposed.
template <Element T>
void add(Index m, Index n, const Term<T>& a, const Term<T>& b, Matrix<T> c);

}  // namespace vtr::trans
