/* Four rods cool down, with their ends held at 0 degrees. Each time step of the heat equation is a
 * tridiagonal system with the same matrix, so it is factored once, and then solved for all rods at once in
 * every step. */
#include <math.h>
#include <stdio.h>
#include <vtr/lapack.h>

enum { POINTS = 99, RODS = 4, STEPS = 200 };

/* At the start rod r has r + 1 half waves of a sine. It keeps that shape as it cools. */
static double phase_per_point(int rod) { return acos(-1) * (rod + 1) / (POINTS + 1); }

int main(void) {
    const vtr_int n = POINTS, rods = RODS;
    const double ratio = 0.5; /* diffusivity times the time step, over the square of the spacing */
    double lower[POINTS - 1], diagonal[POINTS], upper[POINTS - 1];
    double temperature[RODS][POINTS]; /* each rod is one column of the right-hand sides */
    double worst_error = 0;
    vtr_int info;

    for (int rod = 0; rod < RODS; ++rod) {
        for (int i = 0; i < POINTS; ++i) temperature[rod][i] = 100 * sin(phase_per_point(rod) * (i + 1));
    }

    /* The implicit step: new(i) - ratio (new(i - 1) - 2 new(i) + new(i + 1)) = old(i). */
    for (int i = 0; i < POINTS; ++i) diagonal[i] = 1 + 2 * ratio;
    for (int i = 0; i < POINTS - 1; ++i) lower[i] = upper[i] = -ratio;
    vtr_lapack_ps_ddttrfb(&n, lower, diagonal, upper, &info);
    if (info != 0) {
        fprintf(stderr, "the pivot of row %d is zero\n", (int)info);
        return 1;
    }

    for (int step = 0; step < STEPS; ++step) {
        vtr_lapack_ps_xddttrsb("N", &n, &rods, lower, diagonal, upper, &temperature[0][0], &n, &info);
    }

    /* A sine is an eigenvector of the matrix, so every step divides it by its eigenvalue. */
    for (int rod = 0; rod < RODS; ++rod) {
        const double eigenvalue = 1 + 2 * ratio * (1 - cos(phase_per_point(rod)));
        const double amplitude = 100 * pow(eigenvalue, -STEPS);
        double hottest = 0;
        for (int i = 0; i < POINTS; ++i) {
            const double error = fabs(temperature[rod][i] - amplitude * sin(phase_per_point(rod) * (i + 1)));
            if (isnan(error) || error > worst_error) worst_error = error;
            hottest = fmax(hottest, temperature[rod][i]);
        }
        printf("rod %d has cooled from 100 to %.2f degrees\n", rod + 1, hottest);
    }
    printf("largest error: %.1e degrees\n", worst_error);
    return worst_error < 1e-10 ? 0 : 1;
}
