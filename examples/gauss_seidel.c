/* Finds how a loaded square membrane sags, by Gauss-Seidel sweeps on a matrix that is stored by diagonals. */
#include <math.h>
#include <stdio.h>
#include <vtr/spblas.h>

enum { SIDE = 15, POINTS = SIDE * SIDE, DIAGONALS = 5 };

/* A parabola that is zero just outside the grid. */
static double arch(int i) { return (i + 1.0) * (SIDE - i); }

int main(void) {
    /* Each point is tied to its four neighbours. Entries that would lie outside the matrix are not read. */
    const int64_t m = POINTS, ndiag = DIAGONALS, distances[DIAGONALS] = {-SIDE, -1, 0, 1, SIDE};
    static double values[DIAGONALS * POINTS], load[POINTS], sag[POINTS], step[POINTS];
    for (int p = 0; p < POINTS; ++p) {
        const int row = p / SIDE, column = p % SIDE;
        values[0 * POINTS + p] = -1;
        values[1 * POINTS + p] = column > 0 ? -1 : 0;
        values[2 * POINTS + p] = 4;
        values[3 * POINTS + p] = column < SIDE - 1 ? -1 : 0;
        values[4 * POINTS + p] = -1;
        load[p] = 2 * (arch(row) + arch(column)); /* so that the answer is arch(row) arch(column) */
    }

    /* Where the lower triangle stands among the distances. */
    int64_t dfirst, dlast, tfirst, dmain, status;
    vtr_spblas_find_diag_par_ln(distances, &ndiag, &dfirst, &dlast, &tfirst, &dmain, &status);
    if (status != VTR_DIAGONAL_OK) return 1;

    /* A sweep is sag += inverse(lower triangle of A) (load - A sag). */
    const double minus_one = -1;
    double largest_step = 1;
    int sweeps = 0;
    for (; largest_step > 1e-9 && sweeps < 5000; ++sweeps) {
        for (int p = 0; p < POINTS; ++p) step[p] = load[p];
        vtr_spblas_ddia1ng__f__mvout_par(NULL, NULL, &m, &m, &minus_one, values, &m, distances, &ndiag, sag,
                                         step);
        vtr_spblas_ddia1ntlnf__svout_seq(&m, values, &m, distances, step, &dfirst, &dlast, NULL, &dmain);
        largest_step = 0;
        for (int p = 0; p < POINTS; ++p) {
            sag[p] += step[p];
            largest_step = fmax(largest_step, fabs(step[p]));
        }
    }

    int wrong = 0;
    for (int p = 0; p < POINTS; ++p) wrong += !(fabs(sag[p] - arch(p / SIDE) * arch(p % SIDE)) < 1e-6);
    printf("After %d sweeps the middle sags by %.4f; %d points are wrong.\n", sweeps, sag[POINTS / 2], wrong);
    return wrong != 0;
}
