// The entries of the coded names in <vtr/spblas/names.h>. There is one macro here for each parameter list of
// <vtr/spblas.h>; it defines an entry that notes where its arguments are and calls the kernel of its format.
// Each precision has a file of its own that expands the table, so that the four compile side by side.
#pragma once

#include <vtr/spblas.h>

#include "spblas/bsr/call.hpp"
#include "spblas/call.hpp"
#include "spblas/dia/diagonals.hpp"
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

// The DIA kernels do not read the base.
#define ASSERT_BASE_1(letters) static_assert(letters[0] == '1', "DIA storage has no base 0")

#define DEFINE_dia_mv(name, letters, T, I)                                                      \
    void name(VTR_PARAMETERS_dia_mv(T, I)) {                                                    \
        ASSERT_BASE_1(letters);                                                                 \
        vtr::sparse::dia_product<T, I>({                                                        \
            .kind = letters, .m = m, .k = k, .alpha = alpha,                                    \
            .val = val, .lval = lval, .idiag = idiag, .ndiag = ndiag,                           \
            .b = x, .c = y});                                                                   \
    }
#define DEFINE_dia_mm(name, letters, T, I)                                                      \
    void name(VTR_PARAMETERS_dia_mm(T, I)) {                                                    \
        ASSERT_BASE_1(letters);                                                                 \
        vtr::sparse::dia_product<T, I>({                                                        \
            .kind = letters, .first = first, .last = last, .m = m, .k = k, .alpha = alpha,      \
            .val = val, .lval = lval, .idiag = idiag, .ndiag = ndiag,                           \
            .b = b, .ldb = ldb, .c = c, .ldc = ldc});                                           \
    }
#define DEFINE_dia_sv_diagonal(name, letters, T, I)                                             \
    void name(VTR_PARAMETERS_dia_sv_diagonal(T, I)) {                                           \
        ASSERT_BASE_1(letters);                                                                 \
        vtr::sparse::dia_solve<T, I>({                                                          \
            .kind = letters, .m = m,                                                            \
            .val = val, .lval = lval, .idiag = idiag, .ndiag = ndiag,                           \
            .c = y});                                                                           \
    }
#define DEFINE_dia_sm_diagonal(name, letters, T, I)                                             \
    void name(VTR_PARAMETERS_dia_sm_diagonal(T, I)) {                                           \
        ASSERT_BASE_1(letters);                                                                 \
        vtr::sparse::dia_solve<T, I>({                                                          \
            .kind = letters, .last = n, .m = m,                                                 \
            .val = val, .lval = lval, .idiag = idiag, .ndiag = ndiag,                           \
            .c = c, .ldc = ldc});                                                               \
    }

// The three lists of a triangular DIA solve differ only in whether and where they have dmain.
#define DEFINE_DIA_SV(name, letters, list, main_position, T, I)                                 \
    void name(VTR_PARAMETERS_##list(T, I)) {                                                    \
        ASSERT_BASE_1(letters);                                                                 \
        vtr::sparse::dia_solve<T, I>({                                                          \
            .kind = letters, .m = m,                                                            \
            .val = val, .lval = lval, .idiag = idiag,                                           \
            .c = y, .dfirst = dfirst, .dlast = dlast, .dmain = main_position});                 \
    }
#define DEFINE_DIA_SM(name, letters, list, main_position, T, I)                                 \
    void name(VTR_PARAMETERS_##list(T, I)) {                                                    \
        ASSERT_BASE_1(letters);                                                                 \
        vtr::sparse::dia_solve<T, I>({                                                          \
            .kind = letters, .first = first, .last = last, .m = m,                              \
            .val = val, .lval = lval, .idiag = idiag,                                           \
            .c = c, .ldc = ldc, .dfirst = dfirst, .dlast = dlast, .dmain = main_position});     \
    }
#define DEFINE_dia_sv_unit(name, letters, T, I)  DEFINE_DIA_SV(name, letters, dia_sv_unit, nullptr, T, I)
#define DEFINE_dia_sv_upper(name, letters, T, I) DEFINE_DIA_SV(name, letters, dia_sv_upper, dmain, T, I)
#define DEFINE_dia_sv_lower(name, letters, T, I) DEFINE_DIA_SV(name, letters, dia_sv_lower, dmain, T, I)
#define DEFINE_dia_sm_unit(name, letters, T, I)  DEFINE_DIA_SM(name, letters, dia_sm_unit, nullptr, T, I)
#define DEFINE_dia_sm_upper(name, letters, T, I) DEFINE_DIA_SM(name, letters, dia_sm_upper, dmain, T, I)
#define DEFINE_dia_sm_lower(name, letters, T, I) DEFINE_DIA_SM(name, letters, dia_sm_lower, dmain, T, I)

#define DEFINE_bsr_mv(name, letters, T, I)                                                      \
    void name(VTR_PARAMETERS_bsr_mv(T, I)) {                                                    \
        constexpr vtr::sparse::Kind kind = letters;                                             \
        vtr::sparse::bsr_product<T, I>({                                                        \
            .kind = {.type = kind.type, .uplo = kind.uplo()}, .base = kind.base,                \
            .first = first, .last = last, .lb = lb, .alpha = alpha,                             \
            .val = val, .indx = indx, .pntrb = pntrb, .pntre = pntre,                           \
            .b = x, .c = y});                                                                   \
    }
// clang-format on

#define DEFINE_KERNEL(name, letters, list, T, I) DEFINE_##list(name, letters, T, I)
#define DEFINE_REAL_KERNELS(start, p, T, I) VTR_REAL_SPARSE_KERNELS(DEFINE_KERNEL, start##p, T, I)
#define DEFINE_COMPLEX_KERNELS(start, p, T, I) VTR_COMPLEX_SPARSE_KERNELS(DEFINE_KERNEL, start##p, T, I)
