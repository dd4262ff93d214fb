/* Sparse BLAS: products and triangular solves in the CSR, COO, DIA and BSR formats. The headers
 * below <vtr/spblas/> add sums and products of CSR matrices, conversions, skyline storage and an LDL solve.
 *
 * Most kernels have a coded name, which this header explains and declares; <vtr/spblas/names.h> lists the
 * combinations that exist. All other names stand letter for letter here or in the headers included below. */

/* clang-format off */
/*
 *   vtr_spblas_ [lp64_] d csr 1 n t l u f __ mv out_ par
 *                |      | |   | | | | | |    |       |
 *                |      | |   | | | | | |    |       par  works on the range first..last
 *                |      | |   | | | | | |    |       seq  works on everything
 *                |      | |   | | | | | |    |
 *                |      | |   | | | | | |    mv  y += alpha op(A) x     sv  y := inverse(op(A)) y
 *                |      | |   | | | | | |    mm  C += alpha op(A) B     sm  C := inverse(op(A)) C
 *                |      | |   | | | | | |
 *                |      | |   | | | | | layout of B and C: c row-major (base 0), f column-major (base 1)
 *                |      | |   | | | | diagonal: n as stored, u all ones
 *                |      | |   | | | triangle that counts: l lower, u upper; the other may be stored too
 *                |      | |   | | type: g general, s symmetric, h Hermitian, a antisymmetric,
 *                |      | |   | |       d diagonal, t triangular
 *                |      | |   | op: n A itself, t its transpose, s its conjugate, c its conjugate
 *                |      | |   |     transpose (for the types s, a and d: its conjugate)
 *                |      | |   base: the index of the first row and column, 0 or 1
 *                |      | format: csr, coo, dia, bsr
 *                |      precision: s float, d double, c vtr_complex_float, z vtr_complex_double
 *                integers have 32 bits; without lp64_ they have 64
 *
 * A letter that does not apply is _. Four names, read in full:
 *
 * Double precision, CSR with indices from 0, A itself, general: y += alpha A x for the rows first..last.
 *
 *   void vtr_spblas_dcsr0ng__c__mvout_par(
 *       const int64_t* first, const int64_t* last, const int64_t* m, const double* alpha, const double* val,
 *       const int64_t* indx, const int64_t* pntrb, const int64_t* pntre, const double* x, double* y);
 *
 * 32-bit integers, single precision, CSR with indices from 1, transposed, triangular, lower, with ones on
 * the diagonal: solves L^T z = y, and leaves z in y.
 *
 *   void vtr_spblas_lp64_scsr1ttluf__svout_seq(
 *       const int32_t* m, const float* alpha, const float* val, const int32_t* indx, const int32_t* pntrb,
 *       const int32_t* pntre, float* y);
 *
 * Double complex, COO with indices from 1, A itself, Hermitian, given by its upper triangle and its stored
 * diagonal: C += alpha A B for the columns first..last of the column-major B and C.
 *
 *   void vtr_spblas_zcoo1nhunf__mmout_par(
 *       const int64_t* first, const int64_t* last, const int64_t* m, const int64_t* n,
 *       const vtr_complex_double* alpha, const vtr_complex_double* val, const int64_t* rowind,
 *       const int64_t* colind, const int64_t* nnz, const vtr_complex_double* b, const int64_t* ldb,
 *       vtr_complex_double* c, const int64_t* ldc);
 *
 * Double precision, DIA, A itself, symmetric, given by its lower triangle and its stored diagonal:
 * y += alpha A x.
 *
 *   void vtr_spblas_ddia1nslnf__mvout_par(
 *       const int64_t* first, const int64_t* last, const int64_t* m, const int64_t* k, const double* alpha,
 *       const double* val, const int64_t* lval, const int64_t* idiag, const int64_t* ndiag, const double* x,
 *       double* y);
 */
/* clang-format on */

/* In all formats:
 * - Every argument is passed by address, and one that a kernel has no use for is not read.
 * - Inputs and outputs must not overlap.
 * - Entries that are stored twice are added, but a solve wants each entry of the main diagonal once.
 * - Ranges count from 1 in both bases and include `last`.
 * - In mm and sm they select columns of B and C, so that calls for disjoint ranges may run side by side.
 * - An mv kernel that writes outside its own rows needs a y of its own on each thread.
 * - An alpha of zero is no shortcut: a NaN in A or x still reaches y, though not always by a unit diagonal.
 * - Of the solves, only those of CSR with type d apply alpha.
 * - In the names with lp64_, the number of entries in a sparse result must fit 32 bits.
 * - Nothing is checked: a zero on the diagonal gives infinities or NaN.
 *
 * Below, each format has its parameter lists, with T for the element type and I for the integer type. */
#ifndef VTR_SPBLAS_H
#define VTR_SPBLAS_H

#include <vtr/spblas/blocks.h>
#include <vtr/spblas/conversions.h>
#include <vtr/spblas/diagonals.h>
#include <vtr/spblas/ldl.h>
#include <vtr/spblas/names.h>
#include <vtr/spblas/operations.h>
#include <vtr/spblas/skyline.h>
#include <vtr/spblas/utilities.h>
#include <vtr/types.h>

/* CSR, compressed sparse rows. A has m rows. Row i, counted from 0, has the values val[p] in the columns
 * indx[p], for p from pntrb[i] - pntrb[0] to pntre[i] - pntrb[0] - 1.
 *
 * The range of mv selects rows. In csr?nsun mv, x and y begin at row `first`. n is read only by the mm
 * kernels without a range, as the number of columns of B and C.
 *
 * Most products add a whole row and take back what does not count, so a huge or NaN entry in the other
 * triangle does harm. The solves want the columns of a row in ascending order and, unless the diagonal is all
 * ones, every diagonal entry: a missing one does not count as zero, but an entry beside it may be taken in
 * its place. */
#define VTR_PARAMETERS_csr_mv_par(T, I)                                                                     \
    const I *first, const I *last, const I *m, const T *alpha, const T *val, const I *indx, const I *pntrb, \
        const I *pntre, const T *x, T *y
#define VTR_PARAMETERS_csr_mv_seq(T, I) \
    const I *m, const T *alpha, const T *val, const I *indx, const I *pntrb, const I *pntre, const T *x, T *y
#define VTR_PARAMETERS_csr_mm_par(T, I)                                                                 \
    const I *first, const I *last, const I *m, const I *n, const T *alpha, const T *val, const I *indx, \
        const I *pntrb, const I *pntre, const T *b, const I *ldb, T *c, const I *ldc
#define VTR_PARAMETERS_csr_mm_seq(T, I)                                                                  \
    const I *m, const I *n, const T *alpha, const T *val, const I *indx, const I *pntrb, const I *pntre, \
        const T *b, const I *ldb, T *c, const I *ldc
#define VTR_PARAMETERS_csr_sv_seq(T, I) \
    const I *m, const T *alpha, const T *val, const I *indx, const I *pntrb, const I *pntre, T *y
#define VTR_PARAMETERS_csr_sm_par(T, I)                                                                 \
    const I *first, const I *last, const I *m, const I *n, const T *alpha, const T *val, const I *indx, \
        const I *pntrb, const I *pntre, T *c, const I *ldc

/* y := A x for the rows first..last, with indices from 1. A row ends where the next one starts, so pntrb has
 * m + 1 elements; m, alpha and pntre are not read. */
VTR_API void vtr_spblas_dcsr1ng__f__gemvout_par(VTR_PARAMETERS_csr_mv_par(double, int64_t));
VTR_API void vtr_spblas_lp64_dcsr1ng__f__gemvout_par(VTR_PARAMETERS_csr_mv_par(double, int32_t));

/* y += A x for a symmetric A of order m, of which only one triangle is stored. Row i has the positions
 * rows[i] to rows[i + 1] - 1 of val and indx, counted from 0; the columns in indx count from `base`. A row's
 * diagonal entry, if it has one, is its first, or its last if diagonal_last is not 0. */
#define VTR_CSRSYMMVS_PARAMETERS(I)                                                                       \
    const I *diagonal_last, const I *m, const double *val, const I *indx, const I *rows, const double *x, \
        double *y, const void *unused, const I *base
VTR_API void vtr_spblas_dcsrsymmvs(VTR_CSRSYMMVS_PARAMETERS(int64_t));
VTR_API void vtr_spblas_lp64_dcsrsymmvs(VTR_CSRSYMMVS_PARAMETERS(int32_t));

/* COO, coordinates. A has m rows and nnz entries in any order: val[p] stands in row rowind[p] and column
 * colind[p]. n is not read, nor is the x of sv.
 *
 * The range of mv selects entries, but the triangular kernels and the general ones of base 0 take all entries
 * whatever it is. A unit diagonal is added in every call.
 *
 * A triangular solve sorts its entries by rows in every call, so CSR is the format for repeated solves. A
 * diagonal entry that is missing counts as zero there, whereas the solves of type d skip its row. */
#define VTR_PARAMETERS_coo_mv_par(T, I)                                                                   \
    const I *first, const I *last, const I *m, const I *n, const T *alpha, const T *val, const I *rowind, \
        const I *colind, const I *nnz, const T *x, T *y
#define VTR_PARAMETERS_coo_mv_seq(T, I)                                                                   \
    const I *m, const I *n, const T *alpha, const T *val, const I *rowind, const I *colind, const I *nnz, \
        const T *x, T *y
#define VTR_PARAMETERS_coo_mm_par(T, I)                                                                   \
    const I *first, const I *last, const I *m, const I *n, const T *alpha, const T *val, const I *rowind, \
        const I *colind, const I *nnz, const T *b, const I *ldb, T *c, const I *ldc
#define VTR_PARAMETERS_coo_sv_seq(T, I)                                                                   \
    const I *m, const I *n, const T *alpha, const T *val, const I *rowind, const I *colind, const I *nnz, \
        const T *x, T *y
#define VTR_PARAMETERS_coo_sm_par(T, I)                                                                   \
    const I *first, const I *last, const I *m, const I *n, const T *alpha, const T *val, const I *rowind, \
        const I *colind, const I *nnz, T *c, const I *ldc

/* DIA, diagonals; only with base 1. There are ndiag stored diagonals in any order. Diagonal p, counted from
 * 0, has the distance idiag[p], column minus row, and its entry in row i, counted from 0, is val[p lval + i].
 * Entries outside the matrix are not read, nor are the diagonals outside the triangle. A distance listed
 * twice counts twice.
 *
 * op(A) has m rows and k columns; with the types s, h and a, both x and y must have max(m, k) elements, and
 * with a unit diagonal x must. Type d does not read k. mv does all rows, whatever its range is. For type a
 * with op t, the triangle in the name is that of the transpose. */
#define VTR_PARAMETERS_dia_mv(T, I)                                                                     \
    const I *first, const I *last, const I *m, const I *k, const T *alpha, const T *val, const I *lval, \
        const I *idiag, const I *ndiag, const T *x, T *y
#define VTR_PARAMETERS_dia_mm(T, I)                                                                     \
    const I *first, const I *last, const I *m, const I *k, const T *alpha, const T *val, const I *lval, \
        const I *idiag, const I *ndiag, const T *b, const I *ldb, const void *unused, T *c, const I *ldc

/* The DIA solves of type d divide by every stored diagonal of distance 0 in turn. C has n columns. */
#define VTR_PARAMETERS_dia_sv_diagonal(T, I) \
    const I *m, const T *val, const I *lval, const I *idiag, const I *ndiag, T *y
#define VTR_PARAMETERS_dia_sm_diagonal(T, I) \
    const I *m, const I *n, const T *val, const I *lval, const I *idiag, const I *ndiag, T *c, const I *ldc

/* The DIA solves of type t want ascending distances. They take the positions in idiag, counted from 1, that
 * the finders of <vtr/spblas/diagonals.h> report: dfirst..dlast for the diagonals strictly inside the
 * triangle, and dmain for the main one. ndiag is not read. The lists are for the letters lu and uu (unit), un
 * (upper) and ln (lower). */
#define VTR_PARAMETERS_dia_sv_unit(T, I) \
    const I *m, const T *val, const I *lval, const I *idiag, T *y, const I *dfirst, const I *dlast
#define VTR_PARAMETERS_dia_sv_upper(T, I)                                                           \
    const I *m, const T *val, const I *lval, const I *idiag, T *y, const I *dfirst, const I *dlast, \
        const I *dmain
#define VTR_PARAMETERS_dia_sv_lower(T, I)                                                           \
    const I *m, const T *val, const I *lval, const I *idiag, T *y, const I *dfirst, const I *dlast, \
        const void *unused, const I *dmain
#define VTR_PARAMETERS_dia_sm_unit(T, I)                                                                    \
    const I *first, const I *last, const I *m, const T *val, const I *lval, const I *idiag, const I *ndiag, \
        T *c, const I *ldc, const I *dfirst, const I *dlast
#define VTR_PARAMETERS_dia_sm_upper(T, I)                                                                   \
    const I *first, const I *last, const I *m, const T *val, const I *lval, const I *idiag, const I *ndiag, \
        T *c, const I *ldc, const I *dfirst, const I *dlast, const I *dmain
#define VTR_PARAMETERS_dia_sm_lower(T, I)                                                                   \
    const I *first, const I *last, const I *m, const T *val, const I *lval, const I *idiag, const I *ndiag, \
        T *c, const I *ldc, const I *dfirst, const I *dlast, const void *unused, const I *dmain

/* BSR, block sparse rows with blocks of order lb, as <vtr/spblas/blocks.h> describes; its other routines
 * stand there. Base 0 has row-major blocks, base 1 column-major ones. The range selects block rows, and m is
 * not read. With the upper triangle, x and y begin at block row `first`. */
#define VTR_PARAMETERS_bsr_mv(T, I)                                                                      \
    const I *first, const I *last, const I *m, const I *lb, const T *alpha, const T *val, const I *indx, \
        const I *pntrb, const I *pntre, const T *x, T *y

/* The declarations of all coded names. */
#define VTR_DECLARE_KERNEL(name, letters, list, T, I) VTR_API void name(VTR_PARAMETERS_##list(T, I));
/* clang-format off */
VTR_REAL_SPARSE_KERNELS(VTR_DECLARE_KERNEL, vtr_spblas_s, float, int64_t)
VTR_REAL_SPARSE_KERNELS(VTR_DECLARE_KERNEL, vtr_spblas_d, double, int64_t)
VTR_COMPLEX_SPARSE_KERNELS(VTR_DECLARE_KERNEL, vtr_spblas_c, vtr_complex_float, int64_t)
VTR_COMPLEX_SPARSE_KERNELS(VTR_DECLARE_KERNEL, vtr_spblas_z, vtr_complex_double, int64_t)
VTR_REAL_SPARSE_KERNELS(VTR_DECLARE_KERNEL, vtr_spblas_lp64_s, float, int32_t)
VTR_REAL_SPARSE_KERNELS(VTR_DECLARE_KERNEL, vtr_spblas_lp64_d, double, int32_t)
VTR_COMPLEX_SPARSE_KERNELS(VTR_DECLARE_KERNEL, vtr_spblas_lp64_c, vtr_complex_float, int32_t)
VTR_COMPLEX_SPARSE_KERNELS(VTR_DECLARE_KERNEL, vtr_spblas_lp64_z, vtr_complex_double, int32_t)
/* clang-format on */
#undef VTR_DECLARE_KERNEL

#endif
