/* Products and solves with sparse matrices made of dense square blocks.
 *
 * BSR, block sparse rows: A has m block rows, and its blocks have lb rows and columns. Block row i, counted
 * from 0, has the blocks p = pntrb[i] - pntrb[0] to pntre[i] - pntrb[0] - 1. Block p stands in block column
 * indx[p], and its lb lb values start at val + p lb lb. BSC is the same by block columns, with block rows in
 * indx. */

/* clang-format off */
/*
 *                           indx from   BSR blocks     BSC blocks     B, C and X
 *   names with cspblas      0           row-major      column-major   row-major
 *   the others              1           column-major   row-major      column-major
 */
/* clang-format on */

/* One dense column (n or nrhs = 1) is a contiguous vector in all names, and its leading dimension is not
 * read. Integers have 64 bits, and 32 in the names with lp64_. Nothing happens unless m, n and lb are
 * positive, except where a routine says that it ignores one of them. Nothing is conjugated or checked, and an
 * alpha of zero is no shortcut.
 *
 * The products take the blocks of a row in any order, and a block that is stored twice counts twice. Blocks
 * and entries outside the triangle that a routine works on may be stored; they are not read. The symmetric
 * product with a vector has a coded name, and so stands in <vtr/spblas.h>. */
#ifndef VTR_SPBLAS_BLOCKS_H
#define VTR_SPBLAS_BLOCKS_H

#include <vtr/types.h>

/* The values of the flags. Any other value counts as 0 in notrans, lower and nonunit of the products, and as
 * 1 in with_diagonal and in the solves. */
enum {
    VTR_BLOCKS_TRANSPOSED = 0, /* notrans */
    VTR_BLOCKS_NOT_TRANSPOSED = 1,
    VTR_BLOCKS_UPPER = 0, /* lower */
    VTR_BLOCKS_LOWER = 1,
    VTR_BLOCKS_UNIT = 0, /* nonunit */
    VTR_BLOCKS_NON_UNIT = 1,
    VTR_BLOCKS_WITHOUT_DIAGONAL = 0, /* with_diagonal */
    VTR_BLOCKS_WITH_DIAGONAL = 1
};

/* y := A x for the block rows first..last, counted from 1; the rest of y is not touched, and m and alpha are
 * not read. For lb from 2 to 6 a block row ends where the next one starts, so pntrb has last + 1 elements and
 * pntre is not read. */
#define VTR_BSR_GEMV_PARAMETERS(T, I)                                                                    \
    const I *first, const I *last, const I *m, const I *lb, const T *alpha, const T *val, const I *indx, \
        const I *pntrb, const I *pntre, const T *x, T *y
VTR_API void vtr_spblas_sbsr1ng__f__gemvout_par(VTR_BSR_GEMV_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsr1ng__f__gemvout_par(VTR_BSR_GEMV_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsr1ng__f__gemvout_par(VTR_BSR_GEMV_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsr1ng__f__gemvout_par(VTR_BSR_GEMV_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsr1ng__f__gemvout_par(VTR_BSR_GEMV_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsr1ng__f__gemvout_par(VTR_BSR_GEMV_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsr1ng__f__gemvout_par(VTR_BSR_GEMV_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsr1ng__f__gemvout_par(VTR_BSR_GEMV_PARAMETERS(vtr_complex_double, int32_t));

/* C += alpha op(A) B for a general A, which need not be square. B and C have n columns. */
#define VTR_BSRMMGEN_PARAMETERS(T, I)                                                                   \
    const I *notrans, const I *m, const I *n, const I *lb, const T *alpha, const T *val, const I *indx, \
        const I *pntrb, const I *pntre, const T *b, const I *ldb, T *c, const I *ldc
VTR_API void vtr_spblas_sbsrmmgen(VTR_BSRMMGEN_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsrmmgen(VTR_BSRMMGEN_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsrmmgen(VTR_BSRMMGEN_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsrmmgen(VTR_BSRMMGEN_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsrmmgen(VTR_BSRMMGEN_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsrmmgen(VTR_BSRMMGEN_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsrmmgen(VTR_BSRMMGEN_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsrmmgen(VTR_BSRMMGEN_PARAMETERS(vtr_complex_double, int32_t));
VTR_API void vtr_spblas_cspblas_sbsrmmgen(VTR_BSRMMGEN_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_cspblas_dbsrmmgen(VTR_BSRMMGEN_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cspblas_cbsrmmgen(VTR_BSRMMGEN_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_cspblas_zbsrmmgen(VTR_BSRMMGEN_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_cspblas_sbsrmmgen(VTR_BSRMMGEN_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_dbsrmmgen(VTR_BSRMMGEN_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_cbsrmmgen(VTR_BSRMMGEN_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_zbsrmmgen(VTR_BSRMMGEN_PARAMETERS(vtr_complex_double, int32_t));

/* C += alpha D B, where D is the main diagonal of A, entry by entry. With a unit diagonal A is not read, and
 * all m lb rows get alpha B. The names without cspblas take one column, whatever n is. */
#define VTR_BSRMMDIAG_PARAMETERS(T, I)                                                                  \
    const I *nonunit, const I *m, const I *n, const I *lb, const T *alpha, const T *val, const I *indx, \
        const I *pntrb, const I *pntre, const T *b, const I *ldb, T *c, const I *ldc
VTR_API void vtr_spblas_sbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(vtr_complex_double, int32_t));
VTR_API void vtr_spblas_cspblas_sbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_cspblas_dbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cspblas_cbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_cspblas_zbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_cspblas_sbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_dbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_cbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_zbsrmmdiag(VTR_BSRMMDIAG_PARAMETERS(vtr_complex_double, int32_t));

/* C += alpha A B for the symmetric A that one triangle gives. Without the diagonal, the diagonal blocks add
 * nothing at all. */
#define VTR_BSRMMSYM_PARAMETERS(T, I)                                                                \
    const I *lower, const I *with_diagonal, const I *m, const I *n, const I *lb, const T *alpha,     \
        const T *val, const I *indx, const I *pntrb, const I *pntre, const T *b, const I *ldb, T *c, \
        const I *ldc
VTR_API void vtr_spblas_sbsrmmsym(VTR_BSRMMSYM_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsrmmsym(VTR_BSRMMSYM_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsrmmsym(VTR_BSRMMSYM_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsrmmsym(VTR_BSRMMSYM_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsrmmsym(VTR_BSRMMSYM_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsrmmsym(VTR_BSRMMSYM_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsrmmsym(VTR_BSRMMSYM_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsrmmsym(VTR_BSRMMSYM_PARAMETERS(vtr_complex_double, int32_t));
VTR_API void vtr_spblas_cspblas_sbsrmmsym(VTR_BSRMMSYM_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_cspblas_dbsrmmsym(VTR_BSRMMSYM_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cspblas_cbsrmmsym(VTR_BSRMMSYM_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_cspblas_zbsrmmsym(VTR_BSRMMSYM_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_cspblas_sbsrmmsym(VTR_BSRMMSYM_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_dbsrmmsym(VTR_BSRMMSYM_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_cbsrmmsym(VTR_BSRMMSYM_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_zbsrmmsym(VTR_BSRMMSYM_PARAMETERS(vtr_complex_double, int32_t));

/* c += alpha (T - T^T) b, where T is one triangle of A without the main diagonal. b and c are one column,
 * whatever n is. */
#define VTR_BSRMMSKEW_PARAMETERS(T, I)                                                                \
    const I *lower, const I *m, const I *n, const I *lb, const T *alpha, const T *val, const I *indx, \
        const I *pntrb, const I *pntre, const T *b, const I *ldb, T *c
VTR_API void vtr_spblas_sbsrmmskew(VTR_BSRMMSKEW_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsrmmskew(VTR_BSRMMSKEW_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsrmmskew(VTR_BSRMMSKEW_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsrmmskew(VTR_BSRMMSKEW_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsrmmskew(VTR_BSRMMSKEW_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsrmmskew(VTR_BSRMMSKEW_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsrmmskew(VTR_BSRMMSKEW_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsrmmskew(VTR_BSRMMSKEW_PARAMETERS(vtr_complex_double, int32_t));

/* C += alpha (T - T^T) B, the same for n columns. */
#define VTR_CSPBLAS_BSRMMSKEW_PARAMETERS(T, I)                                                        \
    const I *lower, const I *m, const I *n, const I *lb, const T *alpha, const T *val, const I *indx, \
        const I *pntrb, const I *pntre, const T *b, const I *ldb, T *c, const I *ldc
VTR_API void vtr_spblas_cspblas_sbsrmmskew(VTR_CSPBLAS_BSRMMSKEW_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_cspblas_dbsrmmskew(VTR_CSPBLAS_BSRMMSKEW_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cspblas_cbsrmmskew(VTR_CSPBLAS_BSRMMSKEW_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_cspblas_zbsrmmskew(VTR_CSPBLAS_BSRMMSKEW_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_cspblas_sbsrmmskew(VTR_CSPBLAS_BSRMMSKEW_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_dbsrmmskew(VTR_CSPBLAS_BSRMMSKEW_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_cbsrmmskew(VTR_CSPBLAS_BSRMMSKEW_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_zbsrmmskew(VTR_CSPBLAS_BSRMMSKEW_PARAMETERS(vtr_complex_double,
                                                                                 int32_t));

/* c += alpha op(T) b, where T is one triangle of A. b and c are one column, whatever n is. With a unit
 * diagonal, each diagonal block that is stored counts as a whole identity block, and one that is not stored
 * as zero. */
#define VTR_BSRMMTR_PARAMETERS(T, I)                                                                         \
    const I *notrans, const I *lower, const I *nonunit, const I *m, const I *n, const I *lb, const T *alpha, \
        const T *val, const I *indx, const I *pntrb, const I *pntre, const T *b, const I *ldb, T *c
VTR_API void vtr_spblas_sbsrmmtr(VTR_BSRMMTR_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsrmmtr(VTR_BSRMMTR_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsrmmtr(VTR_BSRMMTR_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsrmmtr(VTR_BSRMMTR_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsrmmtr(VTR_BSRMMTR_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsrmmtr(VTR_BSRMMTR_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsrmmtr(VTR_BSRMMTR_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsrmmtr(VTR_BSRMMTR_PARAMETERS(vtr_complex_double, int32_t));

/* C += alpha op(T) B, the same for n columns. */
#define VTR_CSPBLAS_BSRMMTR_PARAMETERS(T, I)                                                                 \
    const I *notrans, const I *lower, const I *nonunit, const I *m, const I *n, const I *lb, const T *alpha, \
        const T *val, const I *indx, const I *pntrb, const I *pntre, const T *b, const I *ldb, T *c,         \
        const I *ldc
VTR_API void vtr_spblas_cspblas_sbsrmmtr(VTR_CSPBLAS_BSRMMTR_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_cspblas_dbsrmmtr(VTR_CSPBLAS_BSRMMTR_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cspblas_cbsrmmtr(VTR_CSPBLAS_BSRMMTR_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_cspblas_zbsrmmtr(VTR_CSPBLAS_BSRMMTR_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_cspblas_sbsrmmtr(VTR_CSPBLAS_BSRMMTR_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_dbsrmmtr(VTR_CSPBLAS_BSRMMTR_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_cbsrmmtr(VTR_CSPBLAS_BSRMMTR_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_cspblas_zbsrmmtr(VTR_CSPBLAS_BSRMMTR_PARAMETERS(vtr_complex_double, int32_t));

/* X := inverse(T) X for nrhs right-hand sides, where T is one triangle of A, in BSR or BSC. The arrays of a
 * BSR matrix are those of its transpose in BSC, so the two together solve with T and with T^T. For T^T, turn
 * `lower` round: the transpose of a lower triangle is an upper one.
 *
 * The indices of a block row (in BSC, a block column) must ascend. With a unit diagonal, every diagonal block
 * counts as a whole identity block, stored or not. Otherwise it must be stored: the next block (in an upper
 * BSC solve, the previous one) is taken in its place, and if there is none, the solve divides by zero. */
#define VTR_BLOCK_GAUSS_PARAMETERS(T, I)                                                                   \
    const I *lower, const I *nonunit, const I *m, const I *nrhs, const I *lb, const T *val, const I *indx, \
        const I *pntrb, const I *pntre, T *x, const I *ldx
VTR_API void vtr_spblas_sbsr_gauss(VTR_BLOCK_GAUSS_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsr_gauss(VTR_BLOCK_GAUSS_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsr_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsr_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsr_gauss(VTR_BLOCK_GAUSS_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsr_gauss(VTR_BLOCK_GAUSS_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsr_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsr_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_double, int32_t));
VTR_API void vtr_spblas_sbsr_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsr_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsr_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsr_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsr_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsr_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsr_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsr_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_double, int32_t));
VTR_API void vtr_spblas_sbsc_gauss(VTR_BLOCK_GAUSS_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsc_gauss(VTR_BLOCK_GAUSS_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsc_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsc_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsc_gauss(VTR_BLOCK_GAUSS_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsc_gauss(VTR_BLOCK_GAUSS_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsc_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsc_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_double, int32_t));
VTR_API void vtr_spblas_sbsc_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsc_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsc_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsc_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsc_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsc_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsc_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsc_cspblas_gauss(VTR_BLOCK_GAUSS_PARAMETERS(vtr_complex_double, int32_t));

/* Divides each element of x by the entry of its row on the main diagonal of A. A block row without a diagonal
 * block is left alone; of two, the first counts. x is one vector for every nrhs but 0, for which nothing
 * happens. */
#define VTR_BSR_INVDIAG_PARAMETERS(T, I) \
    const I *m, const I *nrhs, const I *lb, const T *val, const I *indx, const I *pntrb, const I *pntre, T *x
VTR_API void vtr_spblas_sbsr_invdiag(VTR_BSR_INVDIAG_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsr_invdiag(VTR_BSR_INVDIAG_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsr_invdiag(VTR_BSR_INVDIAG_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsr_invdiag(VTR_BSR_INVDIAG_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsr_invdiag(VTR_BSR_INVDIAG_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsr_invdiag(VTR_BSR_INVDIAG_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsr_invdiag(VTR_BSR_INVDIAG_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsr_invdiag(VTR_BSR_INVDIAG_PARAMETERS(vtr_complex_double, int32_t));

/* The same for the rows of X, which has nrhs columns. */
#define VTR_CSPBLAS_INVDIAG_PARAMETERS(T, I)                                                             \
    const I *m, const I *nrhs, const I *lb, const T *val, const I *indx, const I *pntrb, const I *pntre, \
        T *x, const I *ldx
VTR_API void vtr_spblas_sbsr_cspblas_invdiag(VTR_CSPBLAS_INVDIAG_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dbsr_cspblas_invdiag(VTR_CSPBLAS_INVDIAG_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cbsr_cspblas_invdiag(VTR_CSPBLAS_INVDIAG_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zbsr_cspblas_invdiag(VTR_CSPBLAS_INVDIAG_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sbsr_cspblas_invdiag(VTR_CSPBLAS_INVDIAG_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dbsr_cspblas_invdiag(VTR_CSPBLAS_INVDIAG_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cbsr_cspblas_invdiag(VTR_CSPBLAS_INVDIAG_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zbsr_cspblas_invdiag(VTR_CSPBLAS_INVDIAG_PARAMETERS(vtr_complex_double,
                                                                                 int32_t));

#endif
