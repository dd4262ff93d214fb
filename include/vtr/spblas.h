/* Sparse BLAS: products and triangular solves in the CSR and COO formats.
 *
 *     vtr_spblas_[lp64_] d csr 1 n t l u f __ mv out_ par
 *     |                  | |   | | | | | |    |       par: works on the range first..last; seq: on all
 *     |                  | |   | | | | | |    mv, mm: y += alpha op(A) x; sv, sm: y := inverse(op(A)) y
 *     |                  | |   | | | | | c with base 0: dense blocks are row-major; f with 1: column-major
 *     |                  | |   | | | | diagonal: n stored, u ones
 *     |                  | |   | | | triangle that counts: l, u; entries of the other may be stored
 *     |                  | |   | | g general, s symmetric, h Hermitian, a antisymmetric, d diagonal, t
 * triangular |                  | |   | op: n A, t its transpose, s its conjugate, c both (for a and d the
 * conjugate) |                  | |   index of the first row and column |                  | format |
 * precision integers have 64 bits, with lp64_ 32
 *
 * A letter that does not apply is _. <vtr/spblas/names.h> lists the combinations that exist.
 *
 * CSR: row i is the positions pntrb[i] - pntrb[0] to pntre[i] - pntrb[0] - 1 of val and indx. COO: nnz
 * entries in any order. Ranges count from 1 in both bases. They select columns in mm and sm, rows in CSR mv
 * and entries in COO mv; there the triangular kernels and the general ones of base 0 take all entries, and a
 * unit diagonal is added in every call. Kernels that write outside their rows need a y of their own on each
 * thread. In csr?nsun mv, x and y begin at row `first`.
 *
 * Alpha has no shortcut, and only the diagonal CSR solves apply it. Most CSR products add a whole row and
 * take back what does not count, so a huge or NaN entry there does harm. CSR solves want the columns of a row
 * in ascending order. A diagonal entry that is missing counts as zero, but the COO diagonal solves skip its
 * row. An argument that a kernel has no use for is not read. */
#ifndef VTR_SPBLAS_H
#define VTR_SPBLAS_H

#include <vtr/spblas/names.h>
#include <vtr/types.h>

#define VTR_RANGE(I) const I *first, const I *last
#define VTR_CSR(T, I) const T *alpha, const T *val, const I *indx, const I *pntrb, const I *pntre
#define VTR_COO(T, I) \
    const I *m, const I *n, const T *alpha, const T *val, const I *rowind, const I *colind, const I *nnz
#define VTR_BLOCKS(T, I) const T *b, const I *ldb, T *c, const I *ldc

/* m is the number of rows of A. n is read only by csr_mm_seq, as the number of columns of the blocks. */
#define VTR_PARAMETERS_csr_mv_par(T, I) VTR_RANGE(I), const I *m, VTR_CSR(T, I), const T *x, T *y
#define VTR_PARAMETERS_csr_mv_seq(T, I) const I *m, VTR_CSR(T, I), const T *x, T *y
#define VTR_PARAMETERS_csr_mm_par(T, I) VTR_RANGE(I), const I *m, const I *n, VTR_CSR(T, I), VTR_BLOCKS(T, I)
#define VTR_PARAMETERS_csr_mm_seq(T, I) const I *m, const I *n, VTR_CSR(T, I), VTR_BLOCKS(T, I)
#define VTR_PARAMETERS_csr_sv_seq(T, I) const I *m, VTR_CSR(T, I), T *y
#define VTR_PARAMETERS_csr_sm_par(T, I) \
    VTR_RANGE(I), const I *m, const I *n, VTR_CSR(T, I), T *c, const I *ldc
#define VTR_PARAMETERS_coo_mv_par(T, I) VTR_RANGE(I), VTR_COO(T, I), const T *x, T *y
#define VTR_PARAMETERS_coo_mv_seq(T, I) VTR_COO(T, I), const T *x, T *y
#define VTR_PARAMETERS_coo_mm_par(T, I) VTR_RANGE(I), VTR_COO(T, I), VTR_BLOCKS(T, I)
#define VTR_PARAMETERS_coo_sv_seq(T, I) VTR_COO(T, I), const T *x, T *y
#define VTR_PARAMETERS_coo_sm_par(T, I) VTR_RANGE(I), VTR_COO(T, I), T *c, const I *ldc

#define VTR_DECLARE_KERNEL(name, letters, parameters, T, I) \
    VTR_API void name(VTR_PARAMETERS_##parameters(T, I));
#define VTR_DECLARE(prefix, kind, T, I)                                                                   \
    VTR_FOR_##kind##_SPARSE_KERNELS(VTR_DECLARE_KERNEL, prefix, T, I) \
 \
    /* Adding up the results of threads, one after the other. y(first..last) += the threads - 1 vectors that */ \
    /* lie ld apart in w. */ \
    VTR_API void prefix##split_par(VTR_RANGE(I), const I* threads, const I* ld, const T* w, T* y);                                   \
    /* y(1..n) += w[t - 1] from element (first - 1) n on, for t = first..threads - 1. */                  \
    VTR_API void prefix##split_syml_par(const I* threads, const I* n, const I* first, const void* unused, \
                                        const T* const* w, T* y);                                         \
    /* y(1..n) += w[t] from element (count - t) stride on, for t = 1..count. */                           \
    VTR_API void prefix##split_symu_par(const I* n, const I* stride, const I* count, const void* unused,  \
                                        const T* const* w, T* y);                                         \
                                                                                                          \
    /* x := 1; x := 0 - x; flag := (x != 0); n elements := 0. */                                          \
    VTR_API void prefix##ones(T* x);                                                                      \
    VTR_API void prefix##neones(T* x);                                                                    \
    VTR_API void prefix##zerocheck(const T* x, I* flag);                                                  \
    VTR_API void prefix##zeros(T* x, const I* n);
VTR_FOR_SPARSE_TYPES(VTR_DECLARE)
#undef VTR_DECLARE
#undef VTR_DECLARE_KERNEL

#define VTR_DECLARE(prefix, kind, T, I)                                                                      \
    /* y := A x for some rows. pntrb has m + 1 elements; alpha and pntre are not read. */                    \
    VTR_API void prefix##csr1ng__f__gemvout_par(VTR_PARAMETERS_csr_mv_par(T, I));                            \
    /* y += A x for the symmetric A of which one triangle is stored. A row's diagonal entry is its first, or \
     */                                                                                                      \
    /* with diagonal_last its last. The m + 1 row pointers are positions in val and indx, from 0. */         \
    VTR_API void prefix##csrsymmvs(const I* diagonal_last, const I* m, const T* val, const I* indx,          \
                                   const I* rows, const T* x, T* y, const void* unused, const I* base);
VTR_FOR_SPARSE_WIDTHS(VTR_DECLARE, d, REAL, double)
#undef VTR_DECLARE

#endif
