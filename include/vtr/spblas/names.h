/* The table of the sparse kernels with coded names; <vtr/spblas.h> explains the letters and has the parameter
 * lists. A row stands for every name that its sets of letters allow, in all precisions and both integer
 * widths. The first row, for one, has the bases 0 and 1, the ops n, t, c and s, and no triangle or diagonal
 * letter: vtr_spblas_dcsr0ng__c__mvout_par, vtr_spblas_lp64_zcsr1sg__f__mvout_par and 46 more. */
#ifndef VTR_SPBLAS_NAMES_H
#define VTR_SPBLAS_NAMES_H

#include <vtr/types.h>

/* clang-format off */
#define VTR_SPARSE_TABLE(ROW, ...) \
    /*  format bases type ops   parts      operation  parameter list */           \
    ROW(csr,   01,   g,   ntcs, whole,     mvout_par, csr_mv_par,      __VA_ARGS__) \
    ROW(csr,   01,   g,   ntcs, whole,     mmout_par, csr_mm_par,      __VA_ARGS__) \
    ROW(csr,   01,   s,   nc,   triangles, mvout_par, csr_mv_par,      __VA_ARGS__) \
    ROW(csr,   01,   s,   nc,   triangles, mmout_par, csr_mm_par,      __VA_ARGS__) \
    ROW(csr,   01,   h,   NT,   triangles, mvout_par, csr_mv_par,      __VA_ARGS__) \
    ROW(csr,   01,   h,   NT,   triangles, mmout_par, csr_mm_par,      __VA_ARGS__) \
    ROW(csr,   01,   a,   nc,   halves,    mvout_par, csr_mv_par,      __VA_ARGS__) \
    ROW(csr,   01,   a,   nc,   halves,    mmout_par, csr_mm_par,      __VA_ARGS__) \
    ROW(csr,   01,   d,   nc,   diagonal,  mvout_seq, csr_mv_seq,      __VA_ARGS__) \
    ROW(csr,   01,   d,   nc,   diagonal,  mmout_seq, csr_mm_seq,      __VA_ARGS__) \
    ROW(csr,   01,   d,   nc,   diagonal,  svout_seq, csr_sv_seq,      __VA_ARGS__) \
    ROW(csr,   01,   d,   nc,   diagonal,  smout_par, csr_sm_par,      __VA_ARGS__) \
    ROW(csr,   01,   d,   n,    identity,  mvout_seq, csr_mv_seq,      __VA_ARGS__) \
    ROW(csr,   01,   d,   n,    identity,  mmout_seq, csr_mm_seq,      __VA_ARGS__) \
    ROW(csr,   01,   t,   ns,   triangles, mvout_par, csr_mv_par,      __VA_ARGS__) \
    ROW(csr,   01,   t,   tc,   triangles, mvout_seq, csr_mv_seq,      __VA_ARGS__) \
    ROW(csr,   01,   t,   ntcs, triangles, mmout_par, csr_mm_par,      __VA_ARGS__) \
    ROW(csr,   01,   t,   ntcs, triangles, svout_seq, csr_sv_seq,      __VA_ARGS__) \
    ROW(csr,   01,   t,   ntcs, triangles, smout_par, csr_sm_par,      __VA_ARGS__) \
    ROW(coo,   01,   g,   ns,   whole,     mvout_par, coo_mv_par,      __VA_ARGS__) \
    ROW(coo,   01,   g,   ns,   whole,     mmout_par, coo_mm_par,      __VA_ARGS__) \
    ROW(coo,   01,   s,   ns,   triangles, mvout_par, coo_mv_par,      __VA_ARGS__) \
    ROW(coo,   01,   s,   ns,   triangles, mmout_par, coo_mm_par,      __VA_ARGS__) \
    ROW(coo,   01,   h,   N,    triangles, mvout_par, coo_mv_par,      __VA_ARGS__) \
    ROW(coo,   01,   h,   N,    triangles, mmout_par, coo_mm_par,      __VA_ARGS__) \
    ROW(coo,   01,   a,   ns,   halves,    mvout_par, coo_mv_par,      __VA_ARGS__) \
    ROW(coo,   01,   a,   ns,   halves,    mmout_par, coo_mm_par,      __VA_ARGS__) \
    ROW(coo,   01,   d,   ns,   diagonal,  mvout_seq, coo_mv_seq,      __VA_ARGS__) \
    ROW(coo,   01,   d,   ns,   diagonal,  mmout_par, coo_mm_par,      __VA_ARGS__) \
    ROW(coo,   01,   d,   ns,   diagonal,  svout_seq, coo_sv_seq,      __VA_ARGS__) \
    ROW(coo,   01,   d,   ns,   diagonal,  smout_par, coo_sm_par,      __VA_ARGS__) \
    ROW(coo,   01,   d,   n,    identity,  mvout_seq, coo_mv_seq,      __VA_ARGS__) \
    ROW(coo,   01,   d,   n,    identity,  mmout_par, coo_mm_par,      __VA_ARGS__) \
    ROW(coo,   01,   t,   ns,   triangles, mvout_par, coo_mv_par,      __VA_ARGS__) \
    ROW(coo,   01,   t,   ns,   triangles, mmout_par, coo_mm_par,      __VA_ARGS__) \
    ROW(coo,   01,   t,   ns,   triangles, svout_seq, coo_sv_seq,      __VA_ARGS__) \
    ROW(coo,   01,   t,   n_s,  triangles, smout_par, coo_sm_par,      __VA_ARGS__) \
    ROW(dia,   1,    g,   ntc,  whole,     mvout_par, dia_mv,          __VA_ARGS__) \
    ROW(dia,   1,    g,   ntc,  whole,     mmout_par, dia_mm,          __VA_ARGS__) \
    ROW(dia,   1,    s,   nc,   triangles, mvout_par, dia_mv,          __VA_ARGS__) \
    ROW(dia,   1,    s,   nc,   triangles, mmout_par, dia_mm,          __VA_ARGS__) \
    ROW(dia,   1,    h,   NT,   triangles, mvout_par, dia_mv,          __VA_ARGS__) \
    ROW(dia,   1,    h,   NT,   triangles, mmout_par, dia_mm,          __VA_ARGS__) \
    ROW(dia,   1,    a,   nc,   halves,    mvout_par, dia_mv,          __VA_ARGS__) \
    ROW(dia,   1,    a,   ntc,  halves,    mmout_par, dia_mm,          __VA_ARGS__) \
    ROW(dia,   1,    d,   nc,   diagonal,  mvout_par, dia_mv,          __VA_ARGS__) \
    ROW(dia,   1,    d,   nc,   diagonal,  mmout_par, dia_mm,          __VA_ARGS__) \
    ROW(dia,   1,    d,   nc,   diagonal,  svout_seq, dia_sv_diagonal, __VA_ARGS__) \
    ROW(dia,   1,    d,   nc,   diagonal,  smout_seq, dia_sm_diagonal, __VA_ARGS__) \
    ROW(dia,   1,    t,   ntc,  triangles, mvout_par, dia_mv,          __VA_ARGS__) \
    ROW(dia,   1,    t,   ntc,  triangles, mmout_par, dia_mm,          __VA_ARGS__) \
    ROW(dia,   1,    t,   ntc,  lu_uu,     svout_seq, dia_sv_unit,     __VA_ARGS__) \
    ROW(dia,   1,    t,   ntc,  un,        svout_seq, dia_sv_upper,    __VA_ARGS__) \
    ROW(dia,   1,    t,   ntc,  ln,        svout_seq, dia_sv_lower,    __VA_ARGS__) \
    ROW(dia,   1,    t,   ntc,  lu_uu,     smout_par, dia_sm_unit,     __VA_ARGS__) \
    ROW(dia,   1,    t,   ntc,  un,        smout_par, dia_sm_upper,    __VA_ARGS__) \
    ROW(dia,   1,    t,   ntc,  ln,        smout_par, dia_sm_lower,    __VA_ARGS__) \
    ROW(bsr,   01,   s,   n,    ln_un,     mvout_par, bsr_mv,          __VA_ARGS__)

/* The sets of bases: X(base, layout). */
#define VTR_BASES_1(X, ...)  X(1, f, __VA_ARGS__)
#define VTR_BASES_01(X, ...) X(0, c, __VA_ARGS__) X(1, f, __VA_ARGS__)

/* The sets of ops: X(op) for those of every precision, Z(op) for those of the complex ones only. */
#define VTR_OPS_n(X, Z, ...)    X(n, __VA_ARGS__)
#define VTR_OPS_N(X, Z, ...)    Z(n, __VA_ARGS__)
#define VTR_OPS_NT(X, Z, ...)   Z(n, __VA_ARGS__) Z(t, __VA_ARGS__)
#define VTR_OPS_nc(X, Z, ...)   X(n, __VA_ARGS__) Z(c, __VA_ARGS__)
#define VTR_OPS_ns(X, Z, ...)   X(n, __VA_ARGS__) Z(s, __VA_ARGS__)
#define VTR_OPS_n_s(X, Z, ...)  X(n, __VA_ARGS__) X(s, __VA_ARGS__)
#define VTR_OPS_tc(X, Z, ...)   X(t, __VA_ARGS__) Z(c, __VA_ARGS__)
#define VTR_OPS_ntc(X, Z, ...)  X(n, __VA_ARGS__) X(t, __VA_ARGS__) Z(c, __VA_ARGS__)
#define VTR_OPS_ntcs(X, Z, ...) X(n, __VA_ARGS__) X(t, __VA_ARGS__) Z(c, __VA_ARGS__) Z(s, __VA_ARGS__)

/* The sets of parts: X(triangle, diagonal). */
#define VTR_PARTS_whole(X, ...)     X(_, _, __VA_ARGS__)
#define VTR_PARTS_diagonal(X, ...)  X(_, n, __VA_ARGS__)
#define VTR_PARTS_identity(X, ...)  X(_, u, __VA_ARGS__)
#define VTR_PARTS_halves(X, ...)    X(l, _, __VA_ARGS__) X(u, _, __VA_ARGS__)
#define VTR_PARTS_ln(X, ...)        X(l, n, __VA_ARGS__)
#define VTR_PARTS_un(X, ...)        X(u, n, __VA_ARGS__)
#define VTR_PARTS_ln_un(X, ...)     X(l, n, __VA_ARGS__) X(u, n, __VA_ARGS__)
#define VTR_PARTS_lu_uu(X, ...)     X(l, u, __VA_ARGS__) X(u, u, __VA_ARGS__)
#define VTR_PARTS_triangles(X, ...) VTR_PARTS_ln_un(X, __VA_ARGS__) VTR_PARTS_lu_uu(X, __VA_ARGS__)

/* From a row to its names. Each step runs through one set, and puts the letters that it has chosen in front of the
 * other arguments: first the op, then the triangle and the diagonal, then the base and the layout. */
#define VTR_SPARSE_CHOOSE_OP(format, bases, type, ops, parts, operation, list, IF_COMPLEX, ...) \
    VTR_OPS_##ops(VTR_SPARSE_CHOOSE_PART, IF_COMPLEX, parts, bases, format, type, operation, list, __VA_ARGS__)
#define VTR_SPARSE_CHOOSE_PART(op, parts, bases, ...) \
    VTR_PARTS_##parts(VTR_SPARSE_CHOOSE_BASE, bases, op, __VA_ARGS__)
#define VTR_SPARSE_CHOOSE_BASE(triangle, diagonal, bases, ...) \
    VTR_BASES_##bases(VTR_SPARSE_NAME, triangle, diagonal, __VA_ARGS__)
#define VTR_SPARSE_NAME(base, layout, triangle, diagonal, op, format, type, operation, list, X, start, T, I) \
    X(start##format##base##op##type##triangle##diagonal##layout##__##operation, \
      #base #op #type #triangle #diagonal, list, T, I)
#define VTR_SPARSE_NOTHING(...)

/* X(name, its five letters from the base on, its parameter list, T, I) for all kernels of one precision and one
 * integer width, whose names begin with `start`. */
#define VTR_REAL_SPARSE_KERNELS(X, start, T, I) \
    VTR_SPARSE_TABLE(VTR_SPARSE_CHOOSE_OP, VTR_SPARSE_NOTHING, X, start, T, I)
#define VTR_COMPLEX_SPARSE_KERNELS(X, start, T, I) \
    VTR_SPARSE_TABLE(VTR_SPARSE_CHOOSE_OP, VTR_SPARSE_CHOOSE_PART, X, start, T, I)
/* clang-format on */

#endif
