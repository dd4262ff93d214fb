// The tridiagonal solvers of <vtr/lapack.h> for pivoted and for positive definite factors.
#include <vtr/lapack.h>

#include "lapack/tridiagonal/pivoted.hpp"
#include "lapack/tridiagonal/positive_definite.hpp"

using namespace vtr;
using namespace vtr::lapack;

namespace {

// Translates integer codes and raw pointers into the typed arguments of the tridiagonal solvers,
// which do all the arithmetic. Only the gtsv wrapper reports a result: 0, or the row, counted from
// 1, of a zero pivot.
Op op_of_code(Index itrans) {
    if (itrans == VTR_GTTS2_PLAIN) return Op::none;
    // Every remaining code lands here. The solver takes the same transposed path for both, and
    // conjugates the coefficients only for this one.
    return itrans == VTR_GTTS2_TRANSPOSED ? Op::transpose : Op::conjugate_transpose;
}

Uplo uplo_of_code(Index iuplo) { return iuplo == VTR_PTTS2_UPPER ? Uplo::upper : Uplo::lower; }

}  // namespace

// The braces fill PivotedFactors by position. The dl, d, du and du2 pointers share one type there,
// so a swapped pair would still compile.
#define DEFINE(p, T)                                                                                      \
    void vtr_lapack_ps_##p##gtts2(VTR_GTTS2_PARAMETERS(T)) {                                              \
        solve_with_pivoted_factors<T>(op_of_code(*itrans), {*n, dl, d, du, du2, ipiv}, *nrhs, {b, *ldb}); \
    }
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE(p, T)                                                         \
    void vtr_lapack_ps_##p##gtsv_small(VTR_GTSV_PARAMETERS(T)) {             \
        *info = solve_with_pivoting<T>({*n, dl, d, du}, *nrhs, {b, *ldb});   \
    }                                                                        \
    void vtr_lapack_ps_##p##ptts2(VTR_PTTS2_PARAMETERS(T)) {                 \
        solve_positive_definite<T>(Uplo::lower, *n, d, e, *nrhs, {b, *ldb}); \
    }
VTR_FOR_REAL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE(p, T)                                                                  \
    void vtr_lapack_ps_##p##ptts2(VTR_COMPLEX_PTTS2_PARAMETERS(T, RealOf<T>)) {       \
        solve_positive_definite<T>(uplo_of_code(*iuplo), *n, d, e, *nrhs, {b, *ldb}); \
    }
VTR_FOR_COMPLEX_PRECISIONS(DEFINE)
#undef DEFINE
