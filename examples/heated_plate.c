/* The steady temperature of a plate that is heated from within. Its left and right edges are held at 20
 * degrees, and the other two are insulated. The heating is chosen so that the answer is known, and the error
 * should fall to a quarter whenever the mesh step is halved. */
#include <math.h>
#include <stdio.h>
#include <vtr/pde.h>

enum { FINEST = 256 };
#define PI 3.14159265358979323846

/* On the plate [0, 2] x [0, 1]. */
static double warming(double x, double y) { return 30 * sin(PI * x / 2) * (2 + cos(PI * y)); }
static double heating(double x, double y) { /* -Laplace(warming) */
    return PI * PI / 4 * warming(x, y) + 30 * PI * PI * sin(PI * x / 2) * cos(PI * y);
}

/* The largest error on a grid of nx by nx / 2 intervals, or NaN if a call has failed. */
static double error_on_grid(vtr_int nx) {
    static double f[(FINEST + 1) * (FINEST / 2 + 1)];
    const vtr_int ny = nx / 2;
    const double origin = 0, width = 2, height = 1, q = 0, h = width / nx;
    double held[FINEST / 2 + 1], no_flux[FINEST + 1] = {0};
    double real_param[VTR_PDE_REAL_PARAM_SIZE(FINEST, FINEST / 2)], worst = 0;
    vtr_int int_param[VTR_PDE_INT_PARAM_SIZE], stat, free_stat;
    vtr_dft_node* handle = NULL;

    for (int j = 0; j <= ny; ++j) {
        held[j] = 20;
        for (int i = 0; i <= nx; ++i) f[i + j * (nx + 1)] = heating(i * h, j * h);
    }

    vtr_pdepl_d_init_helmholtz_2d(&origin, &width, &origin, &height, &nx, &ny, "DDNN", &q, int_param,
                                  real_param, &stat);
    vtr_pdepl_d_commit_helmholtz_2d(f, held, held, no_flux, no_flux, &handle, int_param, real_param, &stat);
    if (stat == VTR_PDE_SUCCESS) {
        vtr_pdepl_d_helmholtz_2d(f, held, held, no_flux, no_flux, &handle, int_param, real_param, &stat);
    }
    vtr_pdepl_free_helmholtz_2d(&handle, int_param, &free_stat);
    if (stat != VTR_PDE_SUCCESS) return NAN;

    for (int j = 0; j <= ny; ++j) {
        for (int i = 0; i <= nx; ++i) {
            const double error = fabs(f[i + j * (nx + 1)] - 20 - warming(i * h, j * h));
            if (isnan(error) || error > worst) worst = error;
        }
    }
    printf("%3d x %3d intervals: the hottest point has %.4f degrees, the largest error is %.1e\n", (int)nx,
           (int)ny, f[nx / 2], worst);
    return worst;
}

int main(void) {
    double coarser_error = error_on_grid(16);
    for (vtr_int nx = 32; nx <= FINEST; nx *= 2) {
        const double error = error_on_grid(nx);
        const int is_second_order = fabs(coarser_error / error - 4) < 0.1;
        if (!is_second_order) return 1;
        coarser_error = error;
    }
    return 0;
}
