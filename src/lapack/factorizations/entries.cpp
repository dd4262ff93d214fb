// The small factorizations of <vtr/lapack.h>, and the packed update. They differ in when they write `info`.
#include <vtr/lapack.h>

#include "lapack/factorizations/cholesky.hpp"
#include "lapack/factorizations/complete_pivoting.hpp"
#include "lapack/factorizations/indefinite.hpp"
#include "lapack/factorizations/packed_update.hpp"

#pragma GCC diagnostic ignored "-Wunused-parameter"  // the header names them unused_...

using namespace vtr;
using namespace vtr::lapack;

// Defines the entry points, which read sizes through pointers, wrap each array with its leading
// dimension as a matrix view and call the shared templates. The getc2 entries store their result
// in `info` even when it is 0. The potrf entries write only a failing column, and the sytrf
// entries only a zero column while `info` is still 0, so callers of these two must set `info`
// beforehand.
#define DEFINE(p, T)                                                         \
    void vtr_lapack_ps_##p##getc2(VTR_GETC2_PARAMETERS(T)) {                 \
        *info = factor_with_complete_pivoting<T>(*n, {a, *lda}, ipiv, jpiv); \
    }
// With n = 3 and the pivots of steps 1 and 3 replaced, `info` ends as 3, since the last
// replacement wins.
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE_POTRF(name, T, uplo)                                                            \
    void vtr_lapack_ps_##name(VTR_POTRF_PARAMETERS(T)) {                                       \
        const Index failed_column = factor_positive_definite(*n, AsLower<T, uplo>{{a, *lda}}); \
        if (failed_column != 0) *info = failed_column;                                         \
    }
#define DEFINE(p, T)                               \
    DEFINE_POTRF(p##potrf_l_small, T, Uplo::lower) \
    DEFINE_POTRF(p##potrf_u_small, T, Uplo::upper)
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE_SYTRF(name, T, uplo)                                                          \
    void vtr_lapack_ps_##name(VTR_SYTRF_PARAMETERS(T)) {                                     \
        const Index zero_column = IndefiniteFactorization<T, uplo>(*n, {a, *lda}).run(ipiv); \
        if (zero_column != 0 && *info == 0) *info = zero_column;                             \
    }
#define DEFINE(p, T)                               \
    DEFINE_SYTRF(p##sytrf_l_small, T, Uplo::lower) \
    DEFINE_SYTRF(p##sytrf_u_small, T, Uplo::upper)
VTR_FOR_REAL_PRECISIONS(DEFINE)
#undef DEFINE

void vtr_lapack_ps_cspr(const char* uplo, const vtr_int* n, const vtr_complex_float* alpha,
                        const vtr_complex_float* x, const vtr_int* incx, vtr_complex_float* ap) {
    // Leaves before alpha, x or ap is read.
    if (*n < 1) return;
    // Packed columns follow one another without gaps: for n = 3 they hold 1, 2 and 3 elements in
    // the upper triangle, 3, 2 and 1 in the lower.
    const auto a = Columns<vtr_complex_float>::packed_triangle(read_uplo(uplo), *n, ap);
    symmetric_rank_1_update(*n, load(alpha), read_vector(x, *n, incx), a);
}
