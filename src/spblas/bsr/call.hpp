// One call of a kernel for block storage: what it is to compute, and the addresses of its arguments. An
// argument is read only when it is needed, because callers may pass anything for the others.
#pragma once

#include "spblas/columns.hpp"

namespace vtr::sparse {

// What a stored block on the block diagonal stands for.
enum class DiagonalBlock {
    stored,    // its triangle, or in a diagonal matrix its main diagonal
    identity,  // it is not read
    left_out,
};

// How the stored blocks make the matrix op(A).
struct BlockKind {
    Type type;
    Op op = Op::none;
    Uplo uplo = Uplo::lower;
    DiagonalBlock diagonal = DiagonalBlock::stored;
};

// Arguments that a routine does not have are null.
template <Element T, class I>
struct BsrCall {
    BlockKind kind;
    Index base;  // 0: row-major blocks and dense operands; 1: column-major ones
    const I *first = nullptr, *last = nullptr;  // block rows; without `first` they start at 1
    const I* n = nullptr;                       // dense columns; null for one
    const I* lb = nullptr;
    const T* alpha = nullptr;
    const T* val = nullptr;
    const I *indx = nullptr, *pntrb = nullptr, *pntre = nullptr;
    const T* b = nullptr;  // or x
    const I* ldb = nullptr;
    T* c = nullptr;  // or y, or the right-hand sides of a solve
    const I* ldc = nullptr;

    // Whether this is the symmetric kernel with a coded name: it takes vectors and a range of block rows.
    bool is_symmetric_mv() const { return kind.type == Type::symmetric && first != nullptr; }
    Index columns() const { return n ? load(n) : 1; }
    Interval block_rows() const { return {first ? Index{load(first)} - 1 : 0, load(last)}; }
    bool is_empty() const { return columns() < 1 || block_rows().size() < 1 || load(lb) < 1; }

    // One column is a contiguous vector in both bases.
    DenseOperands<T> dense_operands() const {
        if (columns() == 1) return {.b = b, .c = c};
        return {.b = b,
                .ldb = ldb ? load(ldb) : 0,
                .c = c,
                .ldc = load(ldc),
                .columns = {0, columns()},
                .row_major = base == 0};
    }
};

// C += alpha op(A) B. With a range of block rows it is the symmetric product with a vector.
template <Element T, class I>
void bsr_product(const BsrCall<T, I>& call);

// The same for the main diagonal of A alone; `bsr_product` passes such calls on to it.
template <Element T, class I>
void bsr_diagonal_product(const BsrCall<T, I>& call);

// y := A x
template <Element T, class I>
void bsr_replace_by_product(const BsrCall<T, I>& call);

// C := inverse(A) C for a triangular A.
template <Element T, class I>
void bsr_solve(const BsrCall<T, I>& call);
template <Element T, class I>
void bsc_solve(const BsrCall<T, I>& call);

// C := inverse(D) C for the main diagonal D of A.
template <Element T, class I>
void bsr_divide_by_diagonal(const BsrCall<T, I>& call);

}  // namespace vtr::sparse
