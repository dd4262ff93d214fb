// The entries of the coded names in <vtr/spblas/names.h>. There is one macro here for each parameter list of
// <vtr/spblas.h>; it defines an entry that notes where its arguments are and calls the kernel of its format.
// Each precision has a file of its own that expands the table, so that the four compile side by side.
#pragma once

#include <vtr/spblas.h>

#include "spblas/call.hpp"
#include "spblas/types.hpp"

// The parameter lists are fixed, and not every kernel has a use for all of its own.
#pragma GCC diagnostic ignored "-Wunused-parameter"

// clang-format off
#define DEFINE_csr_mv_par(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_csr_mv_par(T, I)) {                                                \
        vtr::sparse::csr_product<T, I>({                                                        \
            .kind = letters, .first = first, .last = last, .m = m, .alpha = alpha,              \
            .values = val, .columns = indx, .row_starts = pntrb, .row_ends = pntre,             \
            .b = x, .c = y});                                                                   \
    }
#define DEFINE_csr_mv_seq(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_csr_mv_seq(T, I)) {                                                \
        vtr::sparse::csr_product<T, I>({                                                        \
            .kind = letters, .m = m, .alpha = alpha,                                            \
            .values = val, .columns = indx, .row_starts = pntrb, .row_ends = pntre,             \
            .b = x, .c = y});                                                                   \
    }
#define DEFINE_csr_mm_par(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_csr_mm_par(T, I)) {                                                \
        vtr::sparse::csr_product<T, I>({                                                        \
            .kind = letters, .first = first, .last = last, .m = m, .alpha = alpha,              \
            .values = val, .columns = indx, .row_starts = pntrb, .row_ends = pntre,             \
            .b = b, .ldb = ldb, .c = c, .ldc = ldc});                                           \
    }
#define DEFINE_csr_mm_seq(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_csr_mm_seq(T, I)) {                                                \
        vtr::sparse::csr_product<T, I>({                                                        \
            .kind = letters, .last = n, .m = m, .alpha = alpha,                                 \
            .values = val, .columns = indx, .row_starts = pntrb, .row_ends = pntre,             \
            .b = b, .ldb = ldb, .c = c, .ldc = ldc});                                           \
    }
#define DEFINE_csr_sv_seq(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_csr_sv_seq(T, I)) {                                                \
        vtr::sparse::csr_solve<T, I>({                                                          \
            .kind = letters, .m = m, .alpha = alpha,                                            \
            .values = val, .columns = indx, .row_starts = pntrb, .row_ends = pntre,             \
            .c = y});                                                                           \
    }
#define DEFINE_csr_sm_par(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_csr_sm_par(T, I)) {                                                \
        vtr::sparse::csr_solve<T, I>({                                                          \
            .kind = letters, .first = first, .last = last, .m = m, .alpha = alpha,              \
            .values = val, .columns = indx, .row_starts = pntrb, .row_ends = pntre,             \
            .c = c, .ldc = ldc});                                                               \
    }

#define DEFINE_coo_mv_par(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_coo_mv_par(T, I)) {                                                \
        vtr::sparse::coo_product<T, I>({                                                        \
            .kind = letters, .first = first, .last = last, .m = m, .alpha = alpha,              \
            .values = val, .columns = colind, .rows = rowind, .entries = nnz,                   \
            .b = x, .c = y});                                                                   \
    }
#define DEFINE_coo_mv_seq(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_coo_mv_seq(T, I)) {                                                \
        vtr::sparse::coo_product<T, I>({                                                        \
            .kind = letters, .m = m, .alpha = alpha,                                            \
            .values = val, .columns = colind, .rows = rowind, .entries = nnz,                   \
            .b = x, .c = y});                                                                   \
    }
#define DEFINE_coo_mm_par(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_coo_mm_par(T, I)) {                                                \
        vtr::sparse::coo_product<T, I>({                                                        \
            .kind = letters, .first = first, .last = last, .m = m, .alpha = alpha,              \
            .values = val, .columns = colind, .rows = rowind, .entries = nnz,                   \
            .b = b, .ldb = ldb, .c = c, .ldc = ldc});                                           \
    }
#define DEFINE_coo_sv_seq(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_coo_sv_seq(T, I)) {                                                \
        vtr::sparse::coo_solve<T, I>({                                                          \
            .kind = letters, .m = m, .alpha = alpha,                                            \
            .values = val, .columns = colind, .rows = rowind, .entries = nnz,                   \
            .c = y});                                                                           \
    }
#define DEFINE_coo_sm_par(name, letters, T, I)                                                  \
    void name(VTR_PARAMETERS_coo_sm_par(T, I)) {                                                \
        vtr::sparse::coo_solve<T, I>({                                                          \
            .kind = letters, .first = first, .last = last, .m = m, .alpha = alpha,              \
            .values = val, .columns = colind, .rows = rowind, .entries = nnz,                   \
            .c = c, .ldc = ldc});                                                               \
    }
// clang-format on

#define DEFINE_KERNEL(name, letters, list, T, I) DEFINE_##list(name, letters, T, I)
#define DEFINE_REAL_KERNELS(start, p, T, I) VTR_REAL_SPARSE_KERNELS(DEFINE_KERNEL, start##p, T, I)
#define DEFINE_COMPLEX_KERNELS(start, p, T, I) VTR_COMPLEX_SPARSE_KERNELS(DEFINE_KERNEL, start##p, T, I)
