/* The table of all sparse kernels; <vtr/spblas.h> explains the letters. A row stands for every name that
 * its sets of letters allow, in both bases, all precisions and both integer widths. */
#ifndef VTR_SPBLAS_NAMES_H
#define VTR_SPBLAS_NAMES_H

#include <vtr/types.h>

/* clang-format off */
#define VTR_SPARSE_TABLE(ROW, ...) \
    /*  format type ops   parts      operation  parameters */           \
    ROW(csr,   g,   ntcs, whole,     mvout_par, csr_mv_par, __VA_ARGS__) \
    ROW(csr,   g,   ntcs, whole,     mmout_par, csr_mm_par, __VA_ARGS__) \
    ROW(csr,   s,   nc,   triangles, mvout_par, csr_mv_par, __VA_ARGS__) \
    ROW(csr,   s,   nc,   triangles, mmout_par, csr_mm_par, __VA_ARGS__) \
    ROW(csr,   h,   NT,   triangles, mvout_par, csr_mv_par, __VA_ARGS__) \
    ROW(csr,   h,   NT,   triangles, mmout_par, csr_mm_par, __VA_ARGS__) \
    ROW(csr,   a,   nc,   halves,    mvout_par, csr_mv_par, __VA_ARGS__) \
    ROW(csr,   a,   nc,   halves,    mmout_par, csr_mm_par, __VA_ARGS__) \
    ROW(csr,   d,   nc,   diagonal,  mvout_seq, csr_mv_seq, __VA_ARGS__) \
    ROW(csr,   d,   nc,   diagonal,  mmout_seq, csr_mm_seq, __VA_ARGS__) \
    ROW(csr,   d,   nc,   diagonal,  svout_seq, csr_sv_seq, __VA_ARGS__) \
    ROW(csr,   d,   nc,   diagonal,  smout_par, csr_sm_par, __VA_ARGS__) \
    ROW(csr,   d,   n,    identity,  mvout_seq, csr_mv_seq, __VA_ARGS__) \
    ROW(csr,   d,   n,    identity,  mmout_seq, csr_mm_seq, __VA_ARGS__) \
    ROW(csr,   t,   ns,   triangles, mvout_par, csr_mv_par, __VA_ARGS__) \
    ROW(csr,   t,   tc,   triangles, mvout_seq, csr_mv_seq, __VA_ARGS__) \
    ROW(csr,   t,   ntcs, triangles, mmout_par, csr_mm_par, __VA_ARGS__) \
    ROW(csr,   t,   ntcs, triangles, svout_seq, csr_sv_seq, __VA_ARGS__) \
    ROW(csr,   t,   ntcs, triangles, smout_par, csr_sm_par, __VA_ARGS__) \
    ROW(coo,   g,   ns,   whole,     mvout_par, coo_mv_par, __VA_ARGS__) \
    ROW(coo,   g,   ns,   whole,     mmout_par, coo_mm_par, __VA_ARGS__) \
    ROW(coo,   s,   ns,   triangles, mvout_par, coo_mv_par, __VA_ARGS__) \
    ROW(coo,   s,   ns,   triangles, mmout_par, coo_mm_par, __VA_ARGS__) \
    ROW(coo,   h,   N,    triangles, mvout_par, coo_mv_par, __VA_ARGS__) \
    ROW(coo,   h,   N,    triangles, mmout_par, coo_mm_par, __VA_ARGS__) \
    ROW(coo,   a,   ns,   halves,    mvout_par, coo_mv_par, __VA_ARGS__) \
    ROW(coo,   a,   ns,   halves,    mmout_par, coo_mm_par, __VA_ARGS__) \
    ROW(coo,   d,   ns,   diagonal,  mvout_seq, coo_mv_seq, __VA_ARGS__) \
    ROW(coo,   d,   ns,   diagonal,  mmout_par, coo_mm_par, __VA_ARGS__) \
    ROW(coo,   d,   ns,   diagonal,  svout_seq, coo_sv_seq, __VA_ARGS__) \
    ROW(coo,   d,   ns,   diagonal,  smout_par, coo_sm_par, __VA_ARGS__) \
    ROW(coo,   d,   n,    identity,  mvout_seq, coo_mv_seq, __VA_ARGS__) \
    ROW(coo,   d,   n,    identity,  mmout_par, coo_mm_par, __VA_ARGS__) \
    ROW(coo,   t,   ns,   triangles, mvout_par, coo_mv_par, __VA_ARGS__) \
    ROW(coo,   t,   ns,   triangles, mmout_par, coo_mm_par, __VA_ARGS__) \
    ROW(coo,   t,   ns,   triangles, svout_seq, coo_sv_seq, __VA_ARGS__) \
    ROW(coo,   t,   n_s,  triangles, smout_par, coo_sm_par, __VA_ARGS__)

/* The sets of ops: X for those of every precision, Z for those of the complex ones only. */
#define VTR_OPS_n(X, Z, ...)    X(n, __VA_ARGS__)
#define VTR_OPS_N(X, Z, ...)    Z(n, __VA_ARGS__)
#define VTR_OPS_NT(X, Z, ...)   Z(n, __VA_ARGS__) Z(t, __VA_ARGS__)
#define VTR_OPS_nc(X, Z, ...)   X(n, __VA_ARGS__) Z(c, __VA_ARGS__)
#define VTR_OPS_ns(X, Z, ...)   X(n, __VA_ARGS__) Z(s, __VA_ARGS__)
#define VTR_OPS_n_s(X, Z, ...)  X(n, __VA_ARGS__) X(s, __VA_ARGS__)
#define VTR_OPS_tc(X, Z, ...)   X(t, __VA_ARGS__) Z(c, __VA_ARGS__)
#define VTR_OPS_ntcs(X, Z, ...) VTR_OPS_ns(X, Z, __VA_ARGS__) VTR_OPS_tc(X, Z, __VA_ARGS__)

/* The sets of parts: X(triangle, diagonal). */
#define VTR_PARTS_whole(X, ...)     X(_, _, __VA_ARGS__)
#define VTR_PARTS_diagonal(X, ...)  X(_, n, __VA_ARGS__)
#define VTR_PARTS_identity(X, ...)  X(_, u, __VA_ARGS__)
#define VTR_PARTS_halves(X, ...)    X(l, _, __VA_ARGS__) X(u, _, __VA_ARGS__)
#define VTR_PARTS_triangles(X, ...) X(l, n, __VA_ARGS__) X(l, u, __VA_ARGS__) X(u, n, __VA_ARGS__) X(u, u, __VA_ARGS__)

/* From a row to its names, one set of letters at a time. */
#define VTR_SPARSE_ROW(format, type, ops, parts, operation, parameters, Z, ...) \
    VTR_OPS_##ops(VTR_SPARSE_OP, Z, parts, format, type, operation, parameters, __VA_ARGS__)
#define VTR_SPARSE_OP(op, parts, ...) VTR_PARTS_##parts(VTR_SPARSE_PART, op, __VA_ARGS__)
#define VTR_SPARSE_NO_OP(...)
#define VTR_SPARSE_PART(...) VTR_SPARSE_NAME(0, c, __VA_ARGS__) VTR_SPARSE_NAME(1, f, __VA_ARGS__)
#define VTR_SPARSE_NAME(base, layout, triangle, diagonal, op, format, type, operation, parameters, X, prefix, T, I) \
    X(prefix##format##base##op##type##triangle##diagonal##layout##__##operation, #base #op #type #triangle #diagonal, parameters, T, I)

/* X(name, its five letters from the base on, parameters, T, I) for all kernels whose names start so. */
#define VTR_REAL_SPARSE_KERNELS(X, prefix, T, I)    VTR_SPARSE_TABLE(VTR_SPARSE_ROW, VTR_SPARSE_NO_OP, X, prefix, T, I)
#define VTR_COMPLEX_SPARSE_KERNELS(X, prefix, T, I) VTR_SPARSE_TABLE(VTR_SPARSE_ROW, VTR_SPARSE_OP, X, prefix, T, I)
/* clang-format on */

#endif
