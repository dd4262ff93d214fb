/* Sums and products of two CSR matrices, and the sorting of rows.
 *
 * A matrix X is three arrays: its values x, their columns jx, and one position for each row and one more, ix.
 * Rows, columns and positions all count from 1. Row i is the positions ix(i) to ix(i + 1) - 1 of x and jx; it
 * is empty if its end is not above its start. Integers have 64 bits, in the names with lp64_ 32.
 *
 * The size of a sparse result C is not known beforehand. Whoever knows a bound makes one call, with the
 * request VTR_SPARSE_COUNT_AND_FILL and the bound as `capacity`. Everybody else makes two: VTR_SPARSE_COUNT,
 * then, with c and jc allocated and positions in ic, VTR_SPARSE_FILL. Only the first kind of call reads
 * `capacity`.
 *
 * `info` is 0 on success and VTR_SPARSE_NO_MEMORY without work memory. A positive value names the row in
 * which the capacity ran out; the rows before it are complete. The routines differ in the details: */
/* clang-format off */
/*                 a count leaves in ic           info for a full C     the rows of C
 *   mcsr_notr     the count of row i at i + 1    the row               in the order in which columns are met
 *   multcsr_trom  positions                      the row in its block  the same, or sorted
 *   multcsr_tr    positions                      the row plus 1        sorted, without zeros
 *   mcsradd_notr  the count of row i at i + 1    the row in the range  merged as A and B are stored
 *   mcsradd_tr    the count of row i at i + 1    the row               the same */
/* clang-format on */
#ifndef VTR_SPBLAS_OPERATIONS_H
#define VTR_SPBLAS_OPERATIONS_H

#include <vtr/types.h>

/* Values of `request`. */
enum { VTR_SPARSE_COUNT_AND_FILL = 0, VTR_SPARSE_COUNT = 1, VTR_SPARSE_FILL = 2 };

/* Values of `sort` in the sums: whose rows are sorted first, in place. Any other value sorts nothing. */
enum { VTR_SPARSE_SORT_NEITHER = 0, VTR_SPARSE_SORT_A = 1, VTR_SPARSE_SORT_B = 2, VTR_SPARSE_SORT_BOTH = 3 };

/* Values of `sort` in multcsr_trom. 1, 2 and 3 sort as well, and no other value does. */
enum { VTR_SPARSE_SORTED_RESULT = 0, VTR_SPARSE_UNSORTED_RESULT = -1 };

/* A value of `info`. */
enum { VTR_SPARSE_NO_MEMORY = -1 };

/* Sorts each of the rows first to last by column, in place and without work memory. Entries of one column
 * keep their order. The columns may have any base. */
#define VTR_SORTROW_PARAMETERS(T, I) const I *first, const I *last, const I *ia, I *ja, T *a
VTR_API void vtr_spblas_ssortrow(VTR_SORTROW_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dsortrow(VTR_SORTROW_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_csortrow(VTR_SORTROW_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zsortrow(VTR_SORTROW_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_ssortrow(VTR_SORTROW_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dsortrow(VTR_SORTROW_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_csortrow(VTR_SORTROW_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zsortrow(VTR_SORTROW_PARAMETERS(vtr_complex_double, int32_t));

/* Rows first to last of C := A B, where B has k columns. Rows may be unsorted and may repeat a column. Every
 * column that is met gets an entry, even if its terms cancel, and its terms are added in the order met.
 *
 * ia and ic are indexed by the number of the row, whatever the range. COUNT_AND_FILL puts its first entry at
 * position offset + 1; COUNT does not write ic(first); any other request fills. A k below 1 gives
 * VTR_SPARSE_NO_MEMORY. `sort` and `blocks` are not read. */
#define VTR_MCSR_NOTR_PARAMETERS(T, I)                                                                   \
    const I *first, const I *last, const I *k, const I *request, const I *sort, const T *a, const I *ja, \
        const I *ia, const T *b, const I *jb, const I *ib, T *c, I *jc, I *ic, const I *capacity,        \
        const I *offset, const I *blocks, I *info
VTR_API void vtr_spblas_smcsr_notr(VTR_MCSR_NOTR_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dmcsr_notr(VTR_MCSR_NOTR_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cmcsr_notr(VTR_MCSR_NOTR_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zmcsr_notr(VTR_MCSR_NOTR_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_smcsr_notr(VTR_MCSR_NOTR_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dmcsr_notr(VTR_MCSR_NOTR_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cmcsr_notr(VTR_MCSR_NOTR_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zmcsr_notr(VTR_MCSR_NOTR_PARAMETERS(vtr_complex_double, int32_t));

/* C := A^T B, or A^H B if `conjugate` is exactly 1. A is m x n and B is m x k; columns of A beyond n are
 * ignored. Entries and their terms are as in mcsr_notr.
 *
 * The rows of C come in n / block_size blocks, of which the last takes the remainder; a block size outside 1
 * to n stands for n. `blocks` is lowered to their number if it is above it. The block in which the capacity
 * runs out is not sorted. An unknown request forms nothing, but sets ic(1) and sorts what C holds. An m or k
 * below 1 gives VTR_SPARSE_NO_MEMORY.
 *
 * For the work memory the block size is a hint: smaller blocks may need less, if the rows of A are sorted. */
#define VTR_MULTCSR_TROM_PARAMETERS(T, I)                                                                \
    const I *conjugate, const I *m, const I *n, const I *k, const I *request, const I *sort,             \
        const I *block_size, const T *a, const I *ja, const I *ia, const T *b, const I *jb, const I *ib, \
        T *c, I *jc, I *ic, const I *capacity, I *blocks, I *info
VTR_API void vtr_spblas_smultcsr_trom(VTR_MULTCSR_TROM_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dmultcsr_trom(VTR_MULTCSR_TROM_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cmultcsr_trom(VTR_MULTCSR_TROM_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zmultcsr_trom(VTR_MULTCSR_TROM_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_smultcsr_trom(VTR_MULTCSR_TROM_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dmultcsr_trom(VTR_MULTCSR_TROM_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cmultcsr_trom(VTR_MULTCSR_TROM_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zmultcsr_trom(VTR_MULTCSR_TROM_PARAMETERS(vtr_complex_double, int32_t));

/* The same product, conjugated if `conjugate` is not 0, with sorted rows and without the sums that are zero.
 * A count includes those, so it gives a bound, and FILL writes ic again. An unknown request counts.
 *
 * `block_size` is only a hint for the work memory. If it or k is below 1, nothing is written, not even
 * `info`. */
#define VTR_MULTCSR_TR_PARAMETERS(T, I)                                                                 \
    const I *conjugate, const I *m, const I *n, const I *k, const I *request, const I *block_size,      \
        const T *a, const I *ja, const I *ia, const T *b, const I *jb, const I *ib, T *c, I *jc, I *ic, \
        const I *capacity, I *info
VTR_API void vtr_spblas_smultcsr_tr(VTR_MULTCSR_TR_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dmultcsr_tr(VTR_MULTCSR_TR_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cmultcsr_tr(VTR_MULTCSR_TR_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zmultcsr_tr(VTR_MULTCSR_TR_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_smultcsr_tr(VTR_MULTCSR_TR_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dmultcsr_tr(VTR_MULTCSR_TR_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cmultcsr_tr(VTR_MULTCSR_TR_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zmultcsr_tr(VTR_MULTCSR_TR_PARAMETERS(vtr_complex_double, int32_t));

/* Rows first to last of C := A B for a dense, column-major C of k columns; they are overwritten. If
 * `conjugate` is not 0, the values of A are conjugated; A is never transposed. */
#define VTR_CSRMULTD_KER_PARAMETERS(T, I)                                                                \
    const I *conjugate, const I *first, const I *last, const I *k, const T *a, const I *ja, const I *ia, \
        const T *b, const I *jb, const I *ib, T *c, const I *ldc
VTR_API void vtr_spblas_scsrmultd_ker(VTR_CSRMULTD_KER_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dcsrmultd_ker(VTR_CSRMULTD_KER_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_ccsrmultd_ker(VTR_CSRMULTD_KER_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zcsrmultd_ker(VTR_CSRMULTD_KER_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_scsrmultd_ker(VTR_CSRMULTD_KER_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dcsrmultd_ker(VTR_CSRMULTD_KER_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_ccsrmultd_ker(VTR_CSRMULTD_KER_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zcsrmultd_ker(VTR_CSRMULTD_KER_PARAMETERS(vtr_complex_double, int32_t));

/* last - first + 1 rows of C := A + beta B. ia, ib and ic are passed from the element of row `first` on.
 *
 * Two rows are merged as they are stored, so sorted rows give a sorted row; the columns may have any base.
 * Nothing is dropped, not even for a beta of zero. COUNT does not write ic(1). FILL ignores `sort`: the count
 * before it has sorted. An unknown request does nothing. */
#define VTR_MCSRADD_NOTR_PARAMETERS(T, I)                                                                    \
    const I *first, const I *last, const I *request, const I *sort, T *a, I *ja, const I *ia, const T *beta, \
        T *b, I *jb, const I *ib, T *c, I *jc, I *ic, const I *capacity, I *info
VTR_API void vtr_spblas_smcsradd_notr(VTR_MCSRADD_NOTR_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dmcsradd_notr(VTR_MCSRADD_NOTR_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cmcsradd_notr(VTR_MCSRADD_NOTR_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zmcsradd_notr(VTR_MCSRADD_NOTR_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_smcsradd_notr(VTR_MCSRADD_NOTR_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dmcsradd_notr(VTR_MCSRADD_NOTR_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cmcsradd_notr(VTR_MCSRADD_NOTR_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zmcsradd_notr(VTR_MCSRADD_NOTR_PARAMETERS(vtr_complex_double, int32_t));

/* C := A + beta B^T, or A + beta B^H if `conjugate` is not 0, in the manner of mcsradd_notr. A is m x n and B
 * is n x m; columns of B beyond m are ignored. If the rows of A are sorted, so are those of C, whatever the
 * order in B.
 *
 * `block_size` is a hint for the work memory: smaller blocks may need less, if the rows of B are sorted. A
 * value outside 1 to m stands for m. */
#define VTR_MCSRADD_TR_PARAMETERS(T, I)                                                                      \
    const I *conjugate, const I *m, const I *n, const I *request, const I *sort, T *a, I *ja, const I *ia,   \
        const T *beta, T *b, I *jb, const I *ib, T *c, I *jc, I *ic, const I *capacity, const I *block_size, \
        I *info
VTR_API void vtr_spblas_smcsradd_tr(VTR_MCSRADD_TR_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dmcsradd_tr(VTR_MCSRADD_TR_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cmcsradd_tr(VTR_MCSRADD_TR_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zmcsradd_tr(VTR_MCSRADD_TR_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_smcsradd_tr(VTR_MCSRADD_TR_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dmcsradd_tr(VTR_MCSRADD_TR_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cmcsradd_tr(VTR_MCSRADD_TR_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zmcsradd_tr(VTR_MCSRADD_TR_PARAMETERS(vtr_complex_double, int32_t));

#endif
