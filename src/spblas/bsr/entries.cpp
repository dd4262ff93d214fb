// The entries of <vtr/spblas/blocks.h>. Each turns its flags into a BlockKind and notes where its other
// arguments are. The names with cspblas have base 0, the others base 1.
#include <vtr/spblas/blocks.h>

#include "spblas/bsr/call.hpp"
#include "spblas/types.hpp"

// The parameter lists are fixed, and not every routine has a use for all of its own.
#pragma GCC diagnostic ignored "-Wunused-parameter"

using namespace vtr;
using namespace vtr::sparse;

namespace {

// Only the exact value VTR_BLOCKS_NOT_TRANSPOSED gives Op::none. An unknown value raises no error
// and counts as a request for the transpose.
Op read_notrans(Index notrans) { return notrans == VTR_BLOCKS_NOT_TRANSPOSED ? Op::none : Op::transpose; }
// The caller makes the comparison, because products and solves disagree about values other than 0
// and 1.
Uplo lower_if(bool lower) { return lower ? Uplo::lower : Uplo::upper; }
// With a unit diagonal the stored diagonal blocks are not read, so they may hold anything. The
// third choice, left_out, does not come from here but from symmetric.
DiagonalBlock stored_if(bool stored) { return stored ? DiagonalBlock::stored : DiagonalBlock::identity; }

// In the products, a flag is set only if it is 1.
BlockKind general(Index notrans) { return {.type = Type::general, .op = read_notrans(notrans)}; }

// A diagonal matrix is its own transpose and has no triangle to choose, so op and uplo keep their
// defaults. Without VTR_BLOCKS_NON_UNIT the matrix is the identity, and the product becomes C +=
// alpha B.
BlockKind diagonal(Index nonunit) {
    return {.type = Type::diagonal, .diagonal = stored_if(nonunit == VTR_BLOCKS_NON_UNIT)};
}

// The two flags fall back in different directions: a value that matches neither constant selects
// the upper triangle but keeps the diagonal. op stays Op::none because a symmetric matrix equals
// its transpose.
BlockKind symmetric(Index lower, Index with_diagonal) {
    return {.type = Type::symmetric,
            .uplo = lower_if(lower == VTR_BLOCKS_LOWER),
            .diagonal = with_diagonal == VTR_BLOCKS_WITHOUT_DIAGONAL ? DiagonalBlock::left_out
                                                                     : DiagonalBlock::stored};
}

// There is no flag for the diagonal, so it keeps the default, stored. That does not bring in the
// main diagonal: add_mirrored_triangle adds the entry at (r, r) for Type::symmetric alone.
BlockKind antisymmetric(Index lower) {
    return {.type = Type::antisymmetric, .uplo = lower_if(lower == VTR_BLOCKS_LOWER)};
}

// Each flag is compared with the constant that means set, so a 2 in all three asks for the
// transpose, the upper triangle and a unit diagonal.
BlockKind triangular(Index notrans, Index lower, Index nonunit) {
    return {.type = Type::triangular,
            .op = read_notrans(notrans),
            .uplo = lower_if(lower == VTR_BLOCKS_LOWER),
            .diagonal = stored_if(nonunit == VTR_BLOCKS_NON_UNIT)};
}

// In the solves, a flag is set unless it is 0.
BlockKind triangle_to_solve(Index lower, Index nonunit) {
    // The comparisons are with the constants for a cleared flag, the reverse of those in
    // triangular: here a 2 means lower and non-unit. Sharing one function would change the result
    // for such callers. op stays Op::none, as the solves have no flag for it.
    return {.type = Type::triangular,
            .uplo = lower_if(lower != VTR_BLOCKS_UPPER),
            .diagonal = stored_if(nonunit != VTR_BLOCKS_UNIT)};
}

}  // namespace

// clang-format off
#define DEFINE_GEMV(name, T, I)                                                                              \
    void name(VTR_BSR_GEMV_PARAMETERS(T, I)) {                                                               \
        bsr_replace_by_product<T, I>({                                                                       \
            .kind = {Type::general}, .base = 1, .first = first, .last = last, .lb = lb,                      \
            .val = val, .indx = indx, .pntrb = pntrb, .pntre = pntre, .b = x, .c = y});                      \
    }

// block_kind is pasted as an expression, so the flags are dereferenced at each call, while the
// other arguments travel on as unread pointers. As first stays null, the block rows run from 0 to
// *m - 1. index_base fixes the layout of the blocks and of the dense operands together. The macro
// parameters must not be called kind or base, or the preprocessor would replace the designators as
// well.
#define DEFINE_PRODUCT(name, PARAMETERS, block_kind, index_base, T, I)                                       \
    void name(PARAMETERS(T, I)) {                                                                            \
        bsr_product<T, I>({                                                                                  \
            .kind = block_kind, .base = index_base, .last = m, .n = n, .lb = lb, .alpha = alpha,             \
            .val = val, .indx = indx, .pntrb = pntrb, .pntre = pntre,                                        \
            .b = b, .ldb = ldb, .c = c, .ldc = ldc});                                                        \
    }

// These have base 1, and take one column whatever n is.
#define DEFINE_VECTOR_PRODUCT(name, PARAMETERS, block_kind, T, I)                                            \
    void name(PARAMETERS(T, I)) {                                                                            \
        bsr_product<T, I>({                                                                                  \
            .kind = block_kind, .base = 1, .last = m, .lb = lb, .alpha = alpha,                              \
            .val = val, .indx = indx, .pntrb = pntrb, .pntre = pntre, .b = b, .c = c});                      \
    }

// The solve works in place: x goes in as c, holding the right-hand sides, and comes out as the
// solution, so b, ldb and alpha stay null and must not be read. The two flags are dereferenced
// before the solver can look at the size, so they must be valid even when *m is 0.
#define DEFINE_SOLVE(name, solve, index_base, T, I)                                                          \
    void name(VTR_BLOCK_GAUSS_PARAMETERS(T, I)) {                                                            \
        solve<T, I>({                                                                                        \
            .kind = triangle_to_solve(*lower, *nonunit), .base = index_base, .last = m, .n = nrhs, .lb = lb, \
            .val = val, .indx = indx, .pntrb = pntrb, .pntre = pntre, .c = x, .ldc = ldx});                  \
    }

// The base 1 routine passes on neither nrhs nor ldx, and a null n counts as one column. It must
// therefore test for 0 itself, or it would still divide a column; with *nrhs = 3 it divides one.
// The base 0 routine passes nrhs on, so columns() yields the 0 and no test is needed here.
#define DEFINE_DIVISIONS(name, cspblas_name, T, I)                                                           \
    void name(VTR_BSR_INVDIAG_PARAMETERS(T, I)) {                                                            \
        if (*nrhs == 0) return;                                                                              \
        bsr_divide_by_diagonal<T, I>({                                                                       \
            .kind = {Type::diagonal}, .base = 1, .last = m, .lb = lb,                                        \
            .val = val, .indx = indx, .pntrb = pntrb, .pntre = pntre, .c = x});                              \
    }                                                                                                        \
    void cspblas_name(VTR_CSPBLAS_INVDIAG_PARAMETERS(T, I)) {                                                \
        bsr_divide_by_diagonal<T, I>({                                                                       \
            .kind = {Type::diagonal}, .base = 0, .last = m, .n = nrhs, .lb = lb,                             \
            .val = val, .indx = indx, .pntrb = pntrb, .pntre = pntre, .c = x, .ldc = ldx});                  \
    }

// Defines the whole set of routines for one element type T and index type I; p is the part of the
// name that tells them apart, so a p of d would give dbsrmmgen and cspblas_dbsrmmgen after the
// prefix. General and symmetric products honour n in both bases, but the diagonal, skew and
// triangular ones do so in base 0 alone. The flag expressions may contain commas only inside their
// parentheses. A line comment between the rows would swallow the rest of the macro, because the
// backslashes join the lines first.
#define DEFINE(start, p, T, I)                                                                               \
    DEFINE_GEMV(start##p##bsr1ng__f__gemvout_par, T, I)                                                      \
                                                                                                             \
    DEFINE_PRODUCT(start##p##bsrmmgen,           VTR_BSRMMGEN_PARAMETERS, general(*notrans), 1, T, I)        \
    DEFINE_PRODUCT(start##cspblas_##p##bsrmmgen, VTR_BSRMMGEN_PARAMETERS, general(*notrans), 0, T, I)        \
                                                                                                             \
    DEFINE_VECTOR_PRODUCT(start##p##bsrmmdiag,    VTR_BSRMMDIAG_PARAMETERS, diagonal(*nonunit), T, I)        \
    DEFINE_PRODUCT(start##cspblas_##p##bsrmmdiag, VTR_BSRMMDIAG_PARAMETERS, diagonal(*nonunit), 0, T, I)     \
                                                                                                             \
    DEFINE_PRODUCT(start##p##bsrmmsym, VTR_BSRMMSYM_PARAMETERS, symmetric(*lower, *with_diagonal), 1, T, I)  \
    DEFINE_PRODUCT(start##cspblas_##p##bsrmmsym, VTR_BSRMMSYM_PARAMETERS,                                    \
                   symmetric(*lower, *with_diagonal), 0, T, I)                                               \
                                                                                                             \
    DEFINE_VECTOR_PRODUCT(start##p##bsrmmskew, VTR_BSRMMSKEW_PARAMETERS, antisymmetric(*lower), T, I)        \
    DEFINE_PRODUCT(start##cspblas_##p##bsrmmskew, VTR_CSPBLAS_BSRMMSKEW_PARAMETERS,                          \
                   antisymmetric(*lower), 0, T, I)                                                           \
                                                                                                             \
    DEFINE_VECTOR_PRODUCT(start##p##bsrmmtr, VTR_BSRMMTR_PARAMETERS,                                         \
                          triangular(*notrans, *lower, *nonunit), T, I)                                      \
    DEFINE_PRODUCT(start##cspblas_##p##bsrmmtr, VTR_CSPBLAS_BSRMMTR_PARAMETERS,                              \
                   triangular(*notrans, *lower, *nonunit), 0, T, I)                                          \
                                                                                                             \
    DEFINE_SOLVE(start##p##bsr_gauss,         bsr_solve, 1, T, I)                                            \
    DEFINE_SOLVE(start##p##bsr_cspblas_gauss, bsr_solve, 0, T, I)                                            \
    DEFINE_SOLVE(start##p##bsc_gauss,         bsc_solve, 1, T, I)                                            \
    DEFINE_SOLVE(start##p##bsc_cspblas_gauss, bsc_solve, 0, T, I)                                            \
    DEFINE_DIVISIONS(start##p##bsr_invdiag, start##p##bsr_cspblas_invdiag, T, I)

// clang-format on

VTR_FOR_SPARSE_TYPES(DEFINE)
