/* Solves A x = b by conjugate gradients, where A is the five-point Laplacian of a square grid in CSR storage
 * and b is chosen so that x is all ones.
 *
 *     cc conjugate_gradients.c $(pkg-config --cflags --libs vtr)
 */
#include <stdio.h>
#include <vtr/blas.h>
#include <vtr/spblas.h>

enum { SIDE = 100, N = SIDE * SIDE };

static const vtr_int n = N, step = 1;
static const double one = 1;

/* Row i is the entries row_starts[i] to row_starts[i + 1] - 1. Only the lower triangle is stored. */
static double values[3 * N];
static vtr_int columns[3 * N], row_starts[N + 1];

static void append(vtr_int row, vtr_int column, double value) {
    const vtr_int position = row_starts[row + 1]++;
    columns[position] = column;
    values[position] = value;
}

/* y := A x. The name reads: double, CSR, indices from 0, not transposed, symmetric, lower triangle, stored
 * diagonal. The kernel adds to y, for a range of rows that counts from 1. */
static void multiply(const double* x, double* y) {
    const vtr_int first_row = 1, last_row = N;
    vtr_spblas_dzeros(y, &n);
    vtr_spblas_dcsr0nslnc__mvout_par(&first_row, &last_row, &n, &one, values, columns, row_starts,
                                     row_starts + 1, x, y);
}

static double dot(const double* x, const double* y) { return vtr_blas_xddot(&n, x, &step, y, &step); }

/* y += factor x. */
static void add(double factor, const double* x, double* y) {
    vtr_blas_xdaxpy(&n, &factor, x, &step, y, &step);
}

int main(void) {
    static double ones[N], x[N], residual[N], direction[N], image[N];
    for (vtr_int i = 0; i < N; ++i) {
        row_starts[i + 1] = row_starts[i];
        if (i >= SIDE) append(i, i - SIDE, -1);
        if (i % SIDE > 0) append(i, i - 1, -1);
        append(i, i, 4);
        ones[i] = 1;
    }

    /* x starts as zero, so the first residual is b. */
    multiply(ones, residual);
    vtr_blas_xdcopy(&n, residual, &step, direction, &step);
    double square = dot(residual, residual);
    int iterations = 0;
    for (; square > 1e-20 && iterations < N; ++iterations) {
        multiply(direction, image);
        const double length = square / dot(direction, image);
        add(length, direction, x);
        add(-length, image, residual);

        const double next_square = dot(residual, residual);
        const double ratio = next_square / square;
        vtr_blas_daxpby(&n, &one, residual, &step, &ratio, direction, &step);
        square = next_square;
    }

    add(-1, ones, x);
    const double error = vtr_blas_dnrm2(&n, x, &step);
    printf("%d unknowns, %d iterations, error %.1e\n", N, iterations, error);
    return error < 1e-7 ? 0 : 1;
}
