// The tridiagonal solvers of <vtr/lapack.h> that eliminate from both ends.
#include <vtr/lapack.h>

#include "lapack/tridiagonal/two_ended.hpp"

using namespace vtr;
using namespace vtr::lapack;

namespace {

// Relies on d holding the reciprocals of the pivots and dl the multipliers that the factorization
// left there.
template <Element T>
void dttrsb(VTR_DTTRSB_PARAMETERS(T)) {
    *info = 0;
    if (is_letter(trans, 'N')) {
        solve_from_both_ends<T>(Op::none, {.n = *n, .lower = dl, .diagonal = d, .upper = du}, *nrhs,
                                {b, *ldb});
    } else if (is_letter(trans, 'T') || is_letter(trans, 'C')) {
        solve_from_both_ends<T>(read_op<T>(trans), {.n = *n, .lower = du, .diagonal = d, .upper = dl}, *nrhs,
                                {b, *ldb});
    }
}

// A positive info is the first bad pivot in elimination order, not the topmost: for n = 4 the rows
// are tested as 1, 4, 2, 3.
template <Element T>
void dtsvb(VTR_DTSVB_PARAMETERS(T)) {
    // Only a view, so factoring overwrites the caller's dl and d.
    const TwoEndedMatrix<T> a{*n, dl, d, du};
    if (*nrhs == 0) {
        *info = 0;
    } else if (*nrhs == 1) {
        *info = factor_and_solve_from_both_ends(a, b);
    } else {
        *info = factor_from_both_ends(a);
        // After a failed pivot b is still untouched here, while the single-column route may have
        // changed it. T is spelled out because deduction ignores the conversion to const elements.
        if (*info == 0) solve_from_both_ends<T>(Op::none, a, *nrhs, {b, *ldb});
    }
}

}  // namespace

// The braced matrix gives nothing to deduce T from, so it is named.
#define DEFINE(p, T)                                            \
    void vtr_lapack_ps_##p##dttrfb(VTR_DTTRFB_PARAMETERS(T)) {  \
        *info = factor_from_both_ends<T>({*n, dl, d, du});      \
    }                                                           \
    void vtr_lapack_ps_x##p##dttrsb(VTR_DTTRSB_PARAMETERS(T)) { \
        dttrsb(trans, n, nrhs, dl, d, du, b, ldb, info);        \
    }                                                           \
    void vtr_lapack_ps_##p##dtsvb(VTR_DTSVB_PARAMETERS(T)) { dtsvb(n, nrhs, dl, d, du, b, ldb, info); }
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE
