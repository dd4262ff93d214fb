// The entry of every name in the table: it notes where its arguments are and calls the kernel of its format.
// Each precision has a file of its own that expands this, so that they compile side by side.
#pragma once

#include <vtr/spblas.h>

#include "spblas/call.hpp"

// The parameter lists are fixed, and not every kernel has a use for all of its own.
#pragma GCC diagnostic ignored "-Wunused-parameter"

#define RANGE .first = first, .last = last
#define CSR .m = m, .alpha = alpha, .values = val, .columns = indx, .row_starts = pntrb, .row_ends = pntre
#define COO .m = m, .alpha = alpha, .values = val, .columns = colind, .rows = rowind, .entries = nnz
#define VECTORS .b = x, .c = y
#define BLOCKS .b = b, .ldb = ldb, .c = c, .ldc = ldc

// clang-format off
#define BODY_csr_mv_par(RUN, ...) RUN(__VA_ARGS__, csr_product, RANGE, CSR, VECTORS)
#define BODY_csr_mv_seq(RUN, ...) RUN(__VA_ARGS__, csr_product, CSR, VECTORS)
#define BODY_csr_mm_par(RUN, ...) RUN(__VA_ARGS__, csr_product, RANGE, CSR, BLOCKS)
#define BODY_csr_mm_seq(RUN, ...) RUN(__VA_ARGS__, csr_product, .last = n, CSR, BLOCKS)
#define BODY_csr_sv_seq(RUN, ...) RUN(__VA_ARGS__, csr_solve,   CSR, .c = y)
#define BODY_csr_sm_par(RUN, ...) RUN(__VA_ARGS__, csr_solve,   RANGE, CSR, .c = c, .ldc = ldc)
#define BODY_coo_mv_par(RUN, ...) RUN(__VA_ARGS__, coo_product, RANGE, COO, VECTORS)
#define BODY_coo_mv_seq(RUN, ...) RUN(__VA_ARGS__, coo_product, COO, VECTORS)
#define BODY_coo_mm_par(RUN, ...) RUN(__VA_ARGS__, coo_product, RANGE, COO, BLOCKS)
#define BODY_coo_sv_seq(RUN, ...) RUN(__VA_ARGS__, coo_solve,   COO, .c = y)
#define BODY_coo_sm_par(RUN, ...) RUN(__VA_ARGS__, coo_solve,   RANGE, COO, .c = c, .ldc = ldc)
// clang-format on

#define RUN_KERNEL(T, I, letters, kernel, ...) vtr::sparse::kernel<T, I>({.kind = letters, __VA_ARGS__})
#define DEFINE_KERNEL(name, letters, parameters, T, I) \
    void name(VTR_PARAMETERS_##parameters(T, I)) { BODY_##parameters(RUN_KERNEL, T, I, letters); }
#define DEFINE_KERNELS(prefix, kind, T, I) VTR_FOR_##kind##_SPARSE_KERNELS(DEFINE_KERNEL, prefix, T, I)
