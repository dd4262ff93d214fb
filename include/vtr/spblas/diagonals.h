/* Finds the positions that the triangular DIA solves of <vtr/spblas.h> take. */
#ifndef VTR_SPBLAS_DIAGONALS_H
#define VTR_SPBLAS_DIAGONALS_H

#include <vtr/types.h>

/* The values of `status`. */
enum {
    VTR_DIAGONAL_OK = 0,
    VTR_DIAGONAL_MISSING = -1 /* the solve would need the main diagonal, and it is not stored */
};

/* Looks through the ndiag ascending distances in idiag for the lower (l) or upper (u) triangle, whose main
 * diagonal is stored (n) or taken as ones (u). All five results are always written; positions count from 1.
 *
 * dfirst..dlast are the diagonals strictly inside the triangle, and go to the solve as they are. If there are
 * none the range is empty, except that _un then gives the position of the main diagonal, which the solves
 * understand. tfirst..tlast are the same with the main diagonal, or the place where it would be: the solve's
 * dmain is tlast for a lower triangle and tfirst for an upper one. After VTR_DIAGONAL_MISSING the positions
 * must not go to a solve: dmain would name another diagonal, or one that is not stored. */
/* clang-format off */
/*
 *   idiag = -3 -1 0 2 5     dfirst  dlast  tfirst  tlast
 *   _ln, _lu                  1       2      1       3
 *   _un, _uu                  4       5      3       5
 */
/* clang-format on */
#define VTR_FIND_DIAG_PARAMETERS(I) \
    const I *idiag, const I *ndiag, I *dfirst, I *dlast, I *tfirst, I *tlast, I *status
VTR_API void vtr_spblas_find_diag_par_ln(VTR_FIND_DIAG_PARAMETERS(int64_t));
VTR_API void vtr_spblas_find_diag_par_lu(VTR_FIND_DIAG_PARAMETERS(int64_t));
VTR_API void vtr_spblas_find_diag_par_un(VTR_FIND_DIAG_PARAMETERS(int64_t));
VTR_API void vtr_spblas_find_diag_par_uu(VTR_FIND_DIAG_PARAMETERS(int64_t));
VTR_API void vtr_spblas_lp64_find_diag_par_ln(VTR_FIND_DIAG_PARAMETERS(int32_t));
VTR_API void vtr_spblas_lp64_find_diag_par_lu(VTR_FIND_DIAG_PARAMETERS(int32_t));
VTR_API void vtr_spblas_lp64_find_diag_par_un(VTR_FIND_DIAG_PARAMETERS(int32_t));
VTR_API void vtr_spblas_lp64_find_diag_par_uu(VTR_FIND_DIAG_PARAMETERS(int32_t));

#endif
