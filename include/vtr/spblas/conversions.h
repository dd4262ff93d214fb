/* Conversions between CSR and the dense, COO, CSC, DIA, skyline and BSR formats, in both directions.
 *
 * The CSR side is `values`, `columns` and `row_positions`, which has one element for each row and one more.
 * Columns and positions count from the base, 0 or 1: row i, counted from 0, is the elements
 * row_positions[i] - base to row_positions[i + 1] - base - 1 of the other two arrays. Its entries may come in
 * any order. Integers have 64 bits, in the names with lp64_ 32.
 *
 * `job` is six integers that say what to do. The codes for its output, and the statuses in `info`, differ
 * from one conversion to the next and stand with each. An `info` of 0 is success.
 *
 * Values are copied as they are. Of two entries in one place, COO and CSC keep both and the other formats the
 * later. Where zeros are skipped, -0 is skipped too, but NaN is not. */
#ifndef VTR_SPBLAS_CONVERSIONS_H
#define VTR_SPBLAS_CONVERSIONS_H

#include <vtr/types.h>

/* The elements of `job`. "First" and "second" are the two formats in the order of the routine's name. */
enum {
    VTR_JOB_DIRECTION = 0,
    VTR_JOB_FIRST_BASE = 1,
    VTR_JOB_SECOND_BASE = 2,
    VTR_JOB_PART = 3,
    VTR_JOB_CAPACITY = 4, /* the number of values that the result can hold */
    VTR_JOB_OUTPUT = 5,
    VTR_JOB_LENGTH = 6
};

/* Directions: from the first format to the second, and back. Except in dnscsr, all but 0 go back. */
enum { VTR_CONVERT_FORWARD = 0, VTR_CONVERT_BACK = 1 };

/* Parts of a matrix. The triangles include the diagonal. */
enum { VTR_CONVERT_LOWER = 0, VTR_CONVERT_UPPER = 1, VTR_CONVERT_WHOLE = 2 };

/* Dense and CSR, m x n. The dense side is row-major for base 0 and column-major for base 1.
 *
 * Forward, the elements of the part that are not zero become entries. Going back, the part is cleared and
 * then every entry is written, also those outside it. An unknown direction does nothing; an unknown part is
 * empty going back, and forward only row_positions[0] is written.
 *
 * `info` is 0 or the row, counted from 1, in which the conversion stopped: forward because the capacity ran
 * out, going back because a column lies outside the matrix. */
enum { VTR_DNSCSR_POSITIONS = 0, VTR_DNSCSR_ALL = 1 }; /* the output, forward */
#define VTR_DNSCSR_PARAMETERS(T, I)                                                                        \
    const I *job, const I *m, const I *n, T *dense, const I *lda, T *values, I *columns, I *row_positions, \
        I *info
VTR_API void vtr_spblas_vtr_sdnscsr(VTR_DNSCSR_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_vtr_ddnscsr(VTR_DNSCSR_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_vtr_cdnscsr(VTR_DNSCSR_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_vtr_zdnscsr(VTR_DNSCSR_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_vtr_sdnscsr(VTR_DNSCSR_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_ddnscsr(VTR_DNSCSR_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_vtr_cdnscsr(VTR_DNSCSR_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_zdnscsr(VTR_DNSCSR_PARAMETERS(vtr_complex_double, int32_t));

/* CSR and COO, with m rows. `nnz` is the number of entries: written forward, read going back. Entries keep
 * their order within a row, unless the direction asks for rows sorted by column; that sorts whatever
 * `columns` and `values` hold even if only positions are put out. After a status other than 0 nothing else is
 * written.
 *
 * Entries in one place stay apart. With base 1, the product of the CSR matrix and the identity through
 * mcsr_notr of <vtr/spblas/operations.h> adds them up. */
enum { VTR_CSRCOO_BACK_AND_SORT = 2 }; /* a third direction */
/* The output, forward. The capacity is always checked. */
enum { VTR_CSRCOO_ROWS = 1, VTR_CSRCOO_ROWS_AND_COLUMNS = 2, VTR_CSRCOO_ALL = 3 };
/* The output, going back. VTR_CSRCOO_ALL and any unknown value give all without a look at the capacity. */
enum {
    VTR_CSRCOO_ALL_WITHIN_CAPACITY = 0,
    VTR_CSRCOO_POSITIONS = 1,
    VTR_CSRCOO_COPY_ENTRIES = 2 /* columns and values in the order of the COO side; no positions, no sort */
};
enum { VTR_CSRCOO_NO_ROOM = 1, VTR_CSRCOO_UNKNOWN_OUTPUT = 2 }; /* info */
#define VTR_CSRCOO_PARAMETERS(T, I)                                                                        \
    const I *job, const I *m, T *values, I *columns, I *row_positions, I *nnz, T *coo_values, I *coo_rows, \
        I *coo_columns, I *info
VTR_API void vtr_spblas_vtr_scsrcoo(VTR_CSRCOO_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_vtr_dcsrcoo(VTR_CSRCOO_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_vtr_ccsrcoo(VTR_CSRCOO_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_vtr_zcsrcoo(VTR_CSRCOO_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_vtr_scsrcoo(VTR_CSRCOO_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_dcsrcoo(VTR_CSRCOO_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_vtr_ccsrcoo(VTR_CSRCOO_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_zcsrcoo(VTR_CSRCOO_PARAMETERS(vtr_complex_double, int32_t));

/* CSR and CSC, m x m. CSC is the CSR form of the transpose, so this also transposes. The rows or columns of
 * the result are sorted. `info` is always 0. */
enum { VTR_CSRCSC_PATTERN = 0, VTR_CSRCSC_ALL = 1 }; /* the output: without values, or with them */
#define VTR_CSRCSC_PARAMETERS(T, I)                                                            \
    const I *job, const I *m, T *values, I *columns, I *row_positions, T *csc_values, I *rows, \
        I *column_positions, I *info
VTR_API void vtr_spblas_vtr_scsrcsc(VTR_CSRCSC_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_vtr_dcsrcsc(VTR_CSRCSC_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_vtr_ccsrcsc(VTR_CSRCSC_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_vtr_zcsrcsc(VTR_CSRCSC_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_vtr_scsrcsc(VTR_CSRCSC_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_dcsrcsc(VTR_CSRCSC_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_vtr_ccsrcsc(VTR_CSRCSC_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_zcsrcsc(VTR_CSRCSC_PARAMETERS(vtr_complex_double, int32_t));

/* CSR and DIA, m x m. For each d below ndiag, dia_values[d lval + i] is the element (i, i + distances[d]).
 * lval is at least m.
 *
 * Forward, the diagonals are those that the caller lists, or all that hold an entry, of which there can be
 * 2m - 1. Then `distances` and `ndiag` are written, the fullest diagonal first and equally full ones by
 * rising distance. Each diagonal is cleared over all lval elements. Entries on no listed diagonal are
 * dropped, or collected in the CSR matrix `rest`, which has the second base of `job`. Without work memory the
 * conversion is only slower.
 *
 * Going back, the entries of a row come in the order of `distances`. */
/* The output, forward: the sum of one choice from each line. */
enum { VTR_CSRDIA_LISTED_DIAGONALS = 0, VTR_CSRDIA_CHOOSE_DIAGONALS = 10 };
enum { VTR_CSRDIA_DROP_REST = 0, VTR_CSRDIA_COLLECT_REST = 1 };
/* The output, going back. */
enum { VTR_CSRDIA_SKIP_ZEROS = 0, VTR_CSRDIA_KEEP_ZEROS = 1 };
#define VTR_CSRDIA_PARAMETERS(T, I)                                                                  \
    const I *job, const I *m, T *values, I *columns, I *row_positions, T *dia_values, const I *lval, \
        I *distances, I *ndiag, T *rest_values, I *rest_columns, I *rest_row_positions
VTR_API void vtr_spblas_vtr_scsrdia(VTR_CSRDIA_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_vtr_dcsrdia(VTR_CSRDIA_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_vtr_ccsrdia(VTR_CSRDIA_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_vtr_zcsrdia(VTR_CSRDIA_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_vtr_scsrdia(VTR_CSRDIA_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_dcsrdia(VTR_CSRDIA_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_vtr_ccsrdia(VTR_CSRDIA_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_zcsrdia(VTR_CSRDIA_PARAMETERS(vtr_complex_double, int32_t));

/* CSR and the skyline storage of <vtr/spblas/skyline.h>, m x m. The part is the lower triangle for
 * VTR_CONVERT_LOWER and otherwise the upper one.
 *
 * Forward, entries of the other triangle are ignored. The skyline has pointers[m] - pointers[0] values. If
 * these exceed the capacity only the pointers are written, and those of a lower triangle then count from 1
 * whatever the base. Going back, zeros are skipped and the rows come out sorted.
 *
 * `info` is written only forward with VTR_CSRSKY_ALL. */
enum { VTR_CSRSKY_ALL = 0, VTR_CSRSKY_POINTERS = 1 }; /* the output, forward */
enum { VTR_CSRSKY_NO_ROOM = 1 };                      /* info */
#define VTR_CSRSKY_PARAMETERS(T, I) \
    const I *job, const I *m, T *values, I *columns, I *row_positions, T *skyline_values, I *pointers, I *info
VTR_API void vtr_spblas_vtr_scsrsky(VTR_CSRSKY_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_vtr_dcsrsky(VTR_CSRSKY_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_vtr_ccsrsky(VTR_CSRSKY_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_vtr_zcsrsky(VTR_CSRSKY_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_vtr_scsrsky(VTR_CSRSKY_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_dcsrsky(VTR_CSRSKY_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_vtr_ccsrsky(VTR_CSRSKY_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_zcsrsky(VTR_CSRSKY_PARAMETERS(vtr_complex_double, int32_t));

/* CSR and BSR with blocks of order lb. Block p, counted from 0, is the first lb^2 elements from
 * bsr_values[p block_stride] on, row-major for BSR base 0 and column-major for base 1. The elements between
 * blocks are not touched.
 *
 * Forward, the matrix is m x m and is padded with zeros to whole blocks; the blocks of a block row come in
 * the order in which they are met. Going back, m is the number of BLOCK rows, and `info` is always 0. */
enum {
    VTR_CSRBSR_COUNT = -1,  /* the output, forward only: the number of blocks, in block_row_positions[0] */
    VTR_CSRBSR_PATTERN = 0, /* all but the values */
    VTR_CSRBSR_ALL = 1
};
enum { VTR_CSRBSR_KEEP_ZEROS = 0, VTR_CSRBSR_SKIP_ZEROS = 1 }; /* the part, going back */
/* info: no work memory; lb is below 1; block_stride is below lb^2. Nothing else is written then. */
enum { VTR_CSRBSR_NO_MEMORY = -1, VTR_CSRBSR_BAD_ORDER = 1, VTR_CSRBSR_BAD_STRIDE = 2 };
#define VTR_CSRBSR_PARAMETERS(T, I)                                                                        \
    const I *job, const I *m, const I *lb, const I *block_stride, T *values, I *columns, I *row_positions, \
        T *bsr_values, I *block_columns, I *block_row_positions, I *info
VTR_API void vtr_spblas_vtr_scsrbsr(VTR_CSRBSR_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_vtr_dcsrbsr(VTR_CSRBSR_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_vtr_ccsrbsr(VTR_CSRBSR_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_vtr_zcsrbsr(VTR_CSRBSR_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_vtr_scsrbsr(VTR_CSRBSR_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_dcsrbsr(VTR_CSRBSR_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_vtr_ccsrbsr(VTR_CSRBSR_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_vtr_zcsrbsr(VTR_CSRBSR_PARAMETERS(vtr_complex_double, int32_t));

#endif
