// DIA stores a matrix by diagonals. The distance of a diagonal is column minus row, and its values stand in
// the order of their rows, so that some at one end lie outside the matrix and are never read:
//
//         a b .         distance  -1   0   1
//     A = c d e         row 0      *   a   b
//         . f g         row 1      c   d   e
//                       row 2      f   g   *
//
// The kernels see every stored diagonal as a diagonal of op(A), and so treat A and its transpose alike.
#pragma once

#include "spblas/columns.hpp"

namespace vtr::sparse {

// The addresses of the arguments of one call. Those that its name does not have are null.
template <Element T, class I>
struct DiaCall {
    Kind kind;  // its base is not read: a distance has none, and B and C are always column-major
    const I *first = nullptr, *last = nullptr;  // columns of B and C; without `first` they start at 1
    const I *m = nullptr, *k = nullptr;         // rows and columns of op(A)
    const T* alpha = nullptr;
    const T* val = nullptr;
    const I *lval = nullptr, *idiag = nullptr, *ndiag = nullptr;
    const T* b = nullptr;  // or x
    const I* ldb = nullptr;
    T* c = nullptr;  // or y
    const I* ldc = nullptr;
    // Positions in idiag, for a triangular solve.
    const I *dfirst = nullptr, *dlast = nullptr, *dmain = nullptr;

    bool has_vectors() const { return ldc == nullptr; }

    DenseOperands<T> dense_operands() const {
        if (has_vectors()) return {.b = b, .c = c};
        return {.b = b,
                .ldb = ldb ? load(ldb) : 0,
                .c = c,
                .ldc = load(ldc),
                .columns = {first ? Index{load(first)} - 1 : 0, load(last)}};
    }
};

template <Element T, class I>
void dia_product(const DiaCall<T, I>& call);
template <Element T, class I>
void dia_solve(const DiaCall<T, I>& call);

// Row i of a matrix has values[i] in column i + distance.
template <Element T>
struct Diagonal {
    const T* values;
    Index distance;

    // The same entries as a diagonal of the transpose.
    Diagonal transposed() const { return {values - distance, -distance}; }

    // The rows in which it meets these columns.
    Interval rows_meeting(Interval columns) const {
        return {columns.first - distance, columns.end - distance};
    }
};

// The stored diagonals of a matrix with at most `order` rows and columns. Positions count from 0.
template <Element T, class I>
class Diagonals {
public:
    Diagonals(const DiaCall<T, I>& call, Index order)
        : values_{call.val, load(call.lval)}, distances_(call.idiag), outside_(order + 1) {}

    // A caller may list any distance. One far outside the matrix is brought nearer, so that no index
    // overflows.
    Diagonal<T> operator[](Index p) const {
        return {values(p), std::clamp<Index>(load(distances_ + p), -outside_, outside_)};
    }
    const T* values(Index p) const { return values_.column(p); }

    bool ascend_strictly(Interval positions) const {
        for (Index p = positions.first + 1; p < positions.end; ++p) {
            if (load(distances_ + p - 1) >= load(distances_ + p)) return false;
        }
        return true;
    }

private:
    Matrix<const T> values_;
    const I* distances_;
    Index outside_;
};

// For the kernels of type d: body(values) for every stored diagonal of distance 0, in turn.
template <Element T, class I, class Body>
void for_each_main_diagonal(const DiaCall<T, I>& call, Body body) {
    const Index count = load(call.ndiag);
    for (Index p = 0; p < count; ++p) {
        if (load(call.idiag + p) == 0) body(call.val + p * load(call.lval));
    }
}

}  // namespace vtr::sparse
