/* The solve with an incomplete factorization L D L^T of a real symmetric matrix, for preconditioners. */
#ifndef VTR_SPBLAS_LDL_H
#define VTR_SPBLAS_LDL_H

#include <vtr/types.h>

/* Values of `path`. Start with VTR_ILDLT_ANY_PIVOTS and keep the variable with its factor: a solve that meets
 * no 2 x 2 pivot changes it to VTR_ILDLT_SINGLE_PIVOTS. With that or any unknown value, neither
 * `off_diagonal` nor `pivot_mask` is read. */
enum { VTR_ILDLT_ANY_PIVOTS = 0, VTR_ILDLT_DO_NOTHING = 1, VTR_ILDLT_SINGLE_PIVOTS = 2 };

/* y := inverse(L D L^T) b, of order n. b is overwritten with inverse(L) b. All indices count from 0, and only
 * `path` has the width that the name tells. `unused` is not read.
 *
 * L has a unit diagonal. What lies below it is stored by columns: for p from positions[i] to
 * positions[i + 1] - 1, values[p] is L(rows[p], i).
 *
 * D has `diagonal` on its diagonal and consists of pivots of order 1 and 2. Row i belongs to a 2 x 2 pivot if
 * bit i % 32 of pivot_mask[i / 32] is set. For such a pivot in the rows i and i + 1:
 * - off_diagonal[i] is D(i, i + 1), which must not be zero;
 * - the positions of column i hold both columns of L, in pairs: values[p] is L(rows[p], i), and values[p + 1]
 *   is L(rows[p], i + 1);
 * - rows[p + 1] is not read;
 * - positions[i + 1] is read as the end of column i, and what it says of column i + 1 is ignored. */
#define VTR_ILDLT_SV_PARAMETERS(I)                                                                          \
    const int32_t *n, const double *values, const int32_t *positions, const int32_t *rows,                  \
        const double *diagonal, const double *off_diagonal, const void *unused, const uint32_t *pivot_mask, \
        double *b, double *y, I *path
VTR_API void vtr_spblas_vtr_ildlt_sv(VTR_ILDLT_SV_PARAMETERS(int64_t));
VTR_API void vtr_spblas_lp64_vtr_ildlt_sv(VTR_ILDLT_SV_PARAMETERS(int32_t));

#endif
