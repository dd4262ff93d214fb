/* Fits a cubic to noisy measurements by least squares, from dense BLAS calls alone: the normal equations
 * A'A c = A'y, a Cholesky factorization of A'A, and two triangular solves.
 *
 *     cc least_squares.c $(pkg-config --cflags --libs vtr) -lm
 */
#include <math.h>
#include <stdio.h>
#include <vtr/blas.h>

enum { POINTS = 1000, TERMS = 4 };

/* Every argument goes by address, so constants need names. */
static const vtr_int points = POINTS, terms = TERMS, step = 1;
static const double zero = 0, one = 1;

/* Overwrites the upper triangle of a positive definite matrix with U, where U'U is that matrix. */
static void factorize(vtr_int n, double* u) {
    for (vtr_int j = 0; j < n; ++j) {
        double* column = u + j * n;
        vtr_blas_dtrsv("Upper", "Transposed", "Non-unit", &j, u, &n, column, &step);
        column[j] = sqrt(column[j] - vtr_blas_xddot(&j, column, &step, column, &step));
    }
}

int main(void) {
    const double truth[TERMS] = {2, -1, 0.5, 3};

    /* Column j of A holds the j-th powers of the points; matrices are stored column by column. */
    static double a[TERMS * POINTS], y[POINTS];
    for (int i = 0; i < POINTS; ++i) {
        const double t = -1 + 2.0 * i / (POINTS - 1);
        const double noise = 0.01 * sin(1.0 * i * i);
        y[i] = noise;
        for (int j = 0; j < TERMS; ++j) {
            a[i + j * POINTS] = pow(t, j);
            y[i] += truth[j] * pow(t, j);
        }
    }

    /* U := A'A and c := A'y. */
    double u[TERMS * TERMS], c[TERMS];
    vtr_blas_xdsyrk("Upper", "Transposed", &terms, &points, &one, a, &points, &zero, u, &terms);
    vtr_blas_xdgemv("Transposed", &points, &terms, &one, a, &points, y, &step, &zero, c, &step);

    /* c := inverse(U'U) c. */
    factorize(terms, u);
    vtr_blas_dtrsv("Upper", "Transposed", "Non-unit", &terms, u, &terms, c, &step);
    vtr_blas_dtrsv("Upper", "Not transposed", "Non-unit", &terms, u, &terms, c, &step);

    int right = 1;
    for (int j = 0; j < TERMS; ++j) {
        printf("coefficient of t^%d: %8.4f, truly %4.1f\n", j, c[j], truth[j]);
        right &= fabs(c[j] - truth[j]) < 0.01;
    }
    return right ? 0 : 1;
}
