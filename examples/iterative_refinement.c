/* Solves a badly conditioned system to full accuracy by iterative refinement. Each round solves for the
 * residual b - A x, in which nearly all digits cancel: it only helps if that is computed in extra precision.
 */
#include <math.h>
#include <stdio.h>
#include <vtr/xblas.h>

enum { order = 10 };

/* Overwrites b with the solution, by elimination on a copy of A. A is positive definite and needs no
 * pivoting. */
static void solve(const double* a, double* b) {
    double u[order * order];
    for (int p = 0; p < order * order; ++p) u[p] = a[p];
    for (int k = 0; k < order; ++k) {
        for (int i = k + 1; i < order; ++i) {
            const double factor = u[i + k * order] / u[k + k * order];
            for (int j = k; j < order; ++j) u[i + j * order] -= factor * u[k + j * order];
            b[i] -= factor * b[k];
        }
    }
    for (int i = order - 1; i >= 0; --i) {
        for (int j = i + 1; j < order; ++j) b[i] -= u[i + j * order] * b[j];
        b[i] /= u[i + i * order];
    }
}

/* The largest error after some rounds whose residuals are computed in the precision `prec`. */
static double error_after_refinement(const double* a, const double* b, int32_t prec) {
    const int32_t trans = VTR_XBLAS_NO_TRANSPOSE;
    const vtr_int n = order, step = 1;
    const double minus_one = -1, one = 1;
    double x[order] = {0}, r[order], error = 0;
    for (int round = 0; round < 8; ++round) {
        for (int i = 0; i < order; ++i) r[i] = b[i];
        vtr_xblas_blas_dgemv_x(&trans, &n, &n, &minus_one, a, &n, x, &step, &one, r, &step, &prec);
        solve(a, r);
        for (int i = 0; i < order; ++i) x[i] += r[i];
    }
    for (int i = 0; i < order; ++i) error = fmax(error, fabs(x[i] - 1));
    return error;
}

int main(void) {
    /* 1 / (i + j + 1), scaled so that all elements are integers. The solution is all ones. */
    double a[order * order], b[order] = {0};
    for (int j = 0; j < order; ++j) {
        for (int i = 0; i < order; ++i) {
            a[i + j * order] = 232792560 / (i + j + 1);
            b[i] += a[i + j * order];
        }
    }
    const double in_double = error_after_refinement(a, b, VTR_XBLAS_DOUBLE);
    const double in_extra = error_after_refinement(a, b, VTR_XBLAS_EXTRA);
    printf("error with residuals in double precision: %.1e\n", in_double);
    printf("error with residuals in extra precision:  %.1e\n", in_extra);
    return in_extra < 1e-15 ? 0 : 1;
}
