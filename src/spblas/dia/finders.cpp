// The finders of <vtr/spblas/diagonals.h>: where the diagonals of a triangle stand in an ascending list of
// distances. Positions count from 1 here, as they do for the caller.
#include <vtr/spblas/diagonals.h>

#include <algorithm>

#include "common/options.hpp"

namespace vtr::sparse {
namespace {

// The positions are written even when the status reports a missing diagonal, so a caller must
// check the status before using them.
template <class I>
void find_triangle(Uplo uplo, Diag diag, VTR_FIND_DIAG_PARAMETERS(I)) {
    const I count = load(ndiag);
    // Stops at the first distance that is not negative, so the list must ascend: -2 0 1 gives
    // below = 1.
    I below = 0;
    while (below < count && load(idiag + below) < 0) ++below;
    // The bound is tested first, since an empty list or one with only negative distances leaves
    // nothing to read here.
    const bool has_main_diagonal = below < count && load(idiag + below) == 0;
    const I main_position = below + 1;  // or where it would be

    // With no negative distance, dfirst = 1 and dlast = 0, an empty range.
    if (uplo == Uplo::lower) {
        *dfirst = 1;
        *dlast = below;
        *tfirst = 1;
        *tlast = main_position;
    } else {
        // For the list -1 0, a unit diagonal gives dfirst = 3 and dlast = 2, an empty range, while
        // the other case is capped at 2.
        if (diag == Diag::unit) {
            *dfirst = has_main_diagonal ? main_position + 1 : main_position;
        } else {
            *dfirst = std::min<I>(main_position + 1, count);
        }
        *dlast = count;
        *tfirst = main_position;
        *tlast = count;
    }
    *status = has_main_diagonal || diag == Diag::unit ? VTR_DIAGONAL_OK : VTR_DIAGONAL_MISSING;
}

}  // namespace
}  // namespace vtr::sparse

#define DEFINE(name, uplo, diag, I)                                                                       \
    void name(VTR_FIND_DIAG_PARAMETERS(I)) {                                                              \
        vtr::sparse::find_triangle(vtr::Uplo::uplo, vtr::Diag::diag, idiag, ndiag, dfirst, dlast, tfirst, \
                                   tlast, status);                                                        \
    }
// The names with lp64 take 32-bit integers, the others 64-bit ones.
DEFINE(vtr_spblas_find_diag_par_ln, lower, non_unit, int64_t)
DEFINE(vtr_spblas_find_diag_par_lu, lower, unit, int64_t)
DEFINE(vtr_spblas_find_diag_par_un, upper, non_unit, int64_t)
DEFINE(vtr_spblas_find_diag_par_uu, upper, unit, int64_t)
DEFINE(vtr_spblas_lp64_find_diag_par_ln, lower, non_unit, int32_t)
DEFINE(vtr_spblas_lp64_find_diag_par_lu, lower, unit, int32_t)
DEFINE(vtr_spblas_lp64_find_diag_par_un, upper, non_unit, int32_t)
DEFINE(vtr_spblas_lp64_find_diag_par_uu, upper, unit, int32_t)
