/* Solvers of the Helmholtz equation -Laplace(u) + q u = f, which for q = 0 is Poisson's, on a rectangle, a
 * box or a sphere; and the six sine and cosine transforms on which they are built. The solution is that of
 * the usual difference scheme, right to second order in the mesh step, and N nodes take time N log N.
 *
 *     vtr_int int_param[VTR_PDE_INT_PARAM_SIZE], stat;
 *     double real_param[VTR_PDE_REAL_PARAM_SIZE(NX, NY)];
 *     vtr_dft_node* handle = NULL;
 *     vtr_pdepl_d_init_helmholtz_2d(&ax, &bx, &ay, &by, &nx, &ny, "DDNN", &q, int_param, real_param, &stat);
 *     vtr_pdepl_d_commit_helmholtz_2d(f, bd_ax, bd_bx, bd_ay, bd_by, &handle, int_param, real_param, &stat);
 *     vtr_pdepl_d_helmholtz_2d(f, bd_ax, bd_bx, bd_ay, bd_by, &handle, int_param, real_param, &stat);
 *     ... f holds u ...
 *     vtr_pdepl_free_helmholtz_2d(&handle, int_param, &stat);
 *
 * d is double and s single precision. All the state of a problem or a transform lies with the caller: in
 * int_param, real_param and the handles, which a commit fills with descriptors of Fourier transforms and
 * which should start as null. Every routine ends by writing its status to *stat and to the status word in
 * int_param. Errors and warnings are also put into words: see vtr/pde/messages.h. */
#ifndef VTR_PDE_H
#define VTR_PDE_H

#include <vtr/dft/node.h>
#include <vtr/pde/messages.h>
#include <vtr/types.h>

/* The statuses. After a positive one the work is done. */
enum {
    VTR_PDE_SUCCESS = 0,
    VTR_PDE_WARNING = 1,
    VTR_PDE_SETTING_REPLACED = 10,    /* by the commit of a transform; with a warning as well it is 11 */
    VTR_PDE_ZERO_STEP = -2,           /* a mesh step is zero */
    VTR_PDE_OUT_OF_MEMORY = -3,       /* a solve has no workspace; f is untouched */
    VTR_PDE_BAD_PARAMETER = -100,     /* a size, type, boundary condition, extent, step or switch */
    VTR_PDE_ZERO_DIVISOR = -200,      /* a zero pivot, which a negative q can bring, or a spoilt table */
    VTR_PDE_TRANSFORM_FAILED = -1000, /* a transform beneath: a single interval, empty handle, no memory */
    VTR_PDE_OUT_OF_SEQUENCE = -10000  /* the status word forbids the call, or no commit has run */
};

/* The entries of a problem's int_param. After the init a caller may change the status word, the switches and
 * the style of the messages. */
enum {
    VTR_PDE_STATUS = 0,
    VTR_PDE_ERROR_SWITCH = 1,     /* positive, as at first: print on standard output; 0: be silent; */
    VTR_PDE_WARNING_SWITCH = 2,   /* negative: append to VTR_Poisson_Library_Log.txt */
    VTR_PDE_NEUMANN_MASK = 3,     /* a bit for each side, set for Neumann; the first side has the highest */
    VTR_PDE_IS_BAND = 3,          /* on the sphere: 0 for a periodic problem from pole to pole, else 1 */
    VTR_PDE_SIDES = 4,            /* a code for each side: 0 Dirichlet, 1 Neumann, -1 an unknown letter */
    VTR_PDE_INTERVALS = 10,       /* nx, ny and nz */
    VTR_PDE_POSITIONS = 13,       /* where four tables start and end in real_param, counted from 1 */
    VTR_PDE_C_STYLE = 21,         /* nonzero, as at first, chooses the _c printers and 0 the _f printers */
    VTR_PDE_THREADS = 22,         /* handed on to the transforms as VTR_TRIG_USER_THREADS */
    VTR_PDE_FIRST_TRANSFORM = 40, /* the int_param of the transforms beneath */
    VTR_PDE_SECOND_TRANSFORM = 60,
    VTR_PDE_INT_PARAM_SIZE = 71 /* with one handle, 51 are enough */
};

/* The entries of a problem's real_param. */
enum {
    VTR_PDE_STEPS = 0,       /* the extents along x, y and z, which the commit turns into mesh steps */
    VTR_PDE_FIRST_ANGLE = 2, /* on the sphere: ay */
    VTR_PDE_Q = 3,           /* on the sphere the commit multiplies it by the square of the polar step */
    VTR_PDE_TOLERANCE = 4    /* 1e-10; in single precision 1e-4, except for a box */
};

/* clang-format off */
/* A size of real_param that serves every problem. The least sizes, with divisions rounding down, are
 *
 *     rectangle   nx + 7 + 3 nx / 2                     sph_np   nx + ny + 10 + 3 nx / 2
 *     box         nx + ny + 9 + 3 nx / 2 + 3 ny / 2     sph_p    nx + ny + 11 + 2 (3 nx / 4) */
/* clang-format on */
#define VTR_PDE_REAL_PARAM_SIZE(nx, ny) (5 * ((nx) + (ny)) / 2 + 11)

/* Write one of these, or a sum of them, into the status word before a commit to have only part of it done.
 * VTR_PDE_SKIP_SETUP prepares another right-hand side for a problem that has been committed. */
enum { VTR_PDE_SKIP_SETUP = 9, VTR_PDE_SKIP_BOUNDARY = 90, VTR_PDE_SKIP_SCALING = 900 };

/* Describes a problem on the rectangle [ax, bx] x [ay, by] with nx >= 2 by ny >= 1 intervals, or on a box
 * with nx >= 2, ny >= 2 and nz >= 1. bctype has a letter in either case for each side, in the order ax, bx,
 * ay, by, az, bz: D where u is given (Dirichlet), N where its outward derivative is (Neumann). An init never
 * fails; the commit refuses what is wrong. */
#define VTR_INIT_RECTANGLE_PARAMETERS(R)                                                      \
    const R *ax, const R *bx, const R *ay, const R *by, const vtr_int *nx, const vtr_int *ny, \
        const char *bctype, const R *q, vtr_int *int_param, R *real_param, vtr_int *stat
VTR_API void vtr_pdepl_s_init_helmholtz_2d(VTR_INIT_RECTANGLE_PARAMETERS(float));
VTR_API void vtr_pdepl_d_init_helmholtz_2d(VTR_INIT_RECTANGLE_PARAMETERS(double));
#define VTR_INIT_BOX_PARAMETERS(R)                                                                   \
    const R *ax, const R *bx, const R *ay, const R *by, const R *az, const R *bz, const vtr_int *nx, \
        const vtr_int *ny, const vtr_int *nz, const char *bctype, const R *q, vtr_int *int_param,    \
        R *real_param, vtr_int *stat
VTR_API void vtr_pdepl_s_init_helmholtz_3d(VTR_INIT_BOX_PARAMETERS(float));
VTR_API void vtr_pdepl_d_init_helmholtz_3d(VTR_INIT_BOX_PARAMETERS(double));

/* The commit checks the problem and makes its transforms and tables (the setup), scales f and adds the
 * boundary values to it. f has a value for every node, the sides included, with x running fastest: node
 * (i, j, k) is f[i + (nx + 1) (j + (ny + 1) k)]. Each bd_ array has the nodes of its side in the same order.
 *
 * - The status word must be 0 or a request to skip. Clear it after a call that ended with a warning.
 * - A negative q is a warning.
 * - A second whole commit needs a new init, also after a free, because it divides the extents again. A commit
 *   never frees the descriptor of an earlier one.
 * - At the two ends of a Neumann side the mean of two neighbouring values is used; in a box, only at the ends
 *   along z. Errors then fall by about 3 to 4 when the step is halved. */
#define VTR_RECTANGLE_PARAMETERS(R)                                                               \
    R *f, const R *bd_ax, const R *bd_bx, const R *bd_ay, const R *bd_by, vtr_dft_node **xhandle, \
        vtr_int *int_param, R *real_param, vtr_int *stat
VTR_API void vtr_pdepl_s_commit_helmholtz_2d(VTR_RECTANGLE_PARAMETERS(float));
VTR_API void vtr_pdepl_d_commit_helmholtz_2d(VTR_RECTANGLE_PARAMETERS(double));
#define VTR_BOX_PARAMETERS(R)                                                                             \
    R *f, const R *bd_ax, const R *bd_bx, const R *bd_ay, const R *bd_by, const R *bd_az, const R *bd_bz, \
        vtr_dft_node **xhandle, vtr_dft_node **yhandle, vtr_int *int_param, R *real_param, vtr_int *stat
VTR_API void vtr_pdepl_s_commit_helmholtz_3d(VTR_BOX_PARAMETERS(float));
VTR_API void vtr_pdepl_d_commit_helmholtz_3d(VTR_BOX_PARAMETERS(double));

/* The solve replaces f, as a commit has left it, by u at every node. To keep f, pass one copy of it to both.
 * The status word must be 0 or 1. Where Dirichlet sides meet, the later one counts. Positions in int_param
 * that differ from those of the commit are a warning, and do no harm. A zero pivot gives VTR_PDE_ZERO_DIVISOR
 * without a message, and spoils f.
 *
 * With Neumann conditions all round and q = 0 the problem is singular. The solve then takes from f the
 * constant that makes it solvable, and returns the u whose mean over the nodes is 0. It prints a warning; a
 * rectangle ends with 1 if the warning switch is on, and otherwise the status is 0.
 *
 * With Neumann conditions all round a small q counts as 0 as well, and then u lacks its mean. That is so when
 * q h^2 is within real_param[VTR_PDE_TOLERANCE], h being the step of the last direction. In single precision,
 * q = 1 on a unit square with more than 100 intervals is that small. Lower the tolerance after the init if
 * such a q is meant; but in single precision a q h^2 below 1.2e-7, or 6e-8 in a box, always counts as 0. */
VTR_API void vtr_pdepl_s_helmholtz_2d(VTR_RECTANGLE_PARAMETERS(float));
VTR_API void vtr_pdepl_d_helmholtz_2d(VTR_RECTANGLE_PARAMETERS(double));
VTR_API void vtr_pdepl_s_helmholtz_3d(VTR_BOX_PARAMETERS(float));
VTR_API void vtr_pdepl_d_helmholtz_3d(VTR_BOX_PARAMETERS(double));

/* Describes a problem on the unit sphere, with nx intervals of the longitude phi in [ax, bx] and ny >= 1 of
 * the polar angle theta in [ay, by], which is 0 and pi at the poles. The equation is
 *
 *     -(sin(theta) u_theta)_theta / sin(theta) - u_phi_phi / sin(theta)^2 + q u = f.
 *
 * sph_p is periodic in the longitude and needs an even nx >= 4; sph_np is not, and needs nx >= 2. There are
 * no boundary values: u = 0 on every edge. A pole of a periodic problem is no edge; ay or by counts as a pole
 * when its sine is 0 within real_param[VTR_PDE_TOLERANCE] or within rounding. */
#define VTR_INIT_SPHERE_PARAMETERS(R)                                                                     \
    const R *ax, const R *bx, const R *ay, const R *by, const vtr_int *nx, const vtr_int *ny, const R *q, \
        vtr_int *int_param, R *real_param, vtr_int *stat
VTR_API void vtr_pdepl_s_init_sph_np(VTR_INIT_SPHERE_PARAMETERS(float));
VTR_API void vtr_pdepl_d_init_sph_np(VTR_INIT_SPHERE_PARAMETERS(double));
VTR_API void vtr_pdepl_s_init_sph_p(VTR_INIT_SPHERE_PARAMETERS(float));
VTR_API void vtr_pdepl_d_init_sph_p(VTR_INIT_SPHERE_PARAMETERS(double));

/* As the commit of a rectangle; node (i, j) is f[i + (nx + 1) j].
 *
 * - The warning switch must be 0 or 1: a negative one is refused.
 * - VTR_PDE_SKIP_SCALING leaves q unscaled along with f. Otherwise q is scaled once, however often f is.
 * - With VTR_PDE_SKIP_SETUP the periodic kind keeps its transforms but makes its steps and tables anew: write
 *   the two extents to real_param[0] and real_param[1] again first. */
#define VTR_SPH_NP_PARAMETERS(R) R *f, vtr_dft_node **handle, vtr_int *int_param, R *real_param, vtr_int *stat
VTR_API void vtr_pdepl_s_commit_sph_np(VTR_SPH_NP_PARAMETERS(float));
VTR_API void vtr_pdepl_d_commit_sph_np(VTR_SPH_NP_PARAMETERS(double));
#define VTR_SPH_P_PARAMETERS(R) \
    R *f, vtr_dft_node **handle1, vtr_dft_node **handle2, vtr_int *int_param, R *real_param, vtr_int *stat
VTR_API void vtr_pdepl_s_commit_sph_p(VTR_SPH_P_PARAMETERS(float));
VTR_API void vtr_pdepl_d_commit_sph_p(VTR_SPH_P_PARAMETERS(double));

/* As the solve of a rectangle. The values of f in rows 0 and ny and in column nx, and for sph_np in column 0,
 * are not used. Whenever q h^2 is within the tolerance, h being the polar step, the periodic kind takes the
 * mean over the nodes from u, even on a band, and ends with 1 if the warning switch is on. */
VTR_API void vtr_pdepl_s_sph_np(VTR_SPH_NP_PARAMETERS(float));
VTR_API void vtr_pdepl_d_sph_np(VTR_SPH_NP_PARAMETERS(double));
VTR_API void vtr_pdepl_s_sph_p(VTR_SPH_P_PARAMETERS(float));
VTR_API void vtr_pdepl_d_sph_p(VTR_SPH_P_PARAMETERS(double));

/* Frees the descriptors of a problem of either precision, whatever its status, and nulls the handles. An
 * empty handle gives VTR_PDE_TRANSFORM_FAILED; a box then still frees its other one, and sph_p stops. */
VTR_API void vtr_pdepl_free_helmholtz_2d(vtr_dft_node** xhandle, vtr_int* int_param, vtr_int* stat);
VTR_API void vtr_pdepl_free_helmholtz_3d(vtr_dft_node** xhandle, vtr_dft_node** yhandle, vtr_int* int_param,
                                         vtr_int* stat);
VTR_API void vtr_pdepl_free_sph_np(vtr_dft_node** handle, vtr_int* int_param, vtr_int* stat);
VTR_API void vtr_pdepl_free_sph_p(vtr_dft_node** handle1, vtr_dft_node** handle2, vtr_int* int_param,
                                  vtr_int* stat);

/* clang-format off */
/* The trigonometric transforms of length n >= 2. Each replaces f[k] by a sum over j, where j and k have the
 * same range. A term marked ' counts half at j = 0 and at j = n. The forward transform is 2 / n times its sum
 * and the backward one is its sum, so that each undoes the other.
 *
 *   type  range      forward                             backward                            should be 0
 *   0     1 to n-1   f[j] sin(pi j k / n)                the same                            f[0], f[n]
 *   1     0 to n     f[j]' cos(pi j k / n)               the same
 *   2     0 to n-1   f[j]' cos(pi j (2k+1) / 2n)         f[j] cos(pi (2j+1) k / 2n)          f[n]
 *   3     1 to n     f[j]' sin(pi j (2k-1) / 2n)         f[j] sin(pi (2j-1) k / 2n)          f[0]
 *   4     0 to n-1   f[j] cos(pi (2j+1) (2k+1) / 4n)     the same
 *   5     0 to n-1   f[j] sin(pi (2j+1) (2k+1) / 4n)     the same
 *
 * f has n + 1 values, for types 4 and 5 only n. Type 0 clears f[0]. The other values outside the range are
 * multiplied by 1 / n forward and, except in type 0, by 1 / 2 backward. */
/* clang-format on */
enum {
    VTR_TRIG_SINE = 0,
    VTR_TRIG_COSINE = 1,
    VTR_TRIG_STAGGERED_COSINE = 2,
    VTR_TRIG_STAGGERED_SINE = 3,
    VTR_TRIG_DOUBLY_STAGGERED_COSINE = 4,
    VTR_TRIG_DOUBLY_STAGGERED_SINE = 5
};

/* The entries of a transform's int_param. A caller may change any of them between init and commit. */
enum {
    VTR_TRIG_LENGTH = 0,
    VTR_TRIG_ERROR_SWITCH = 1,   /* positive, as at first: print on standard output; 0: be silent; */
    VTR_TRIG_WARNING_SWITCH = 2, /* negative: append to VTR_Trig_Transforms_Log.txt */
    VTR_TRIG_TYPE = 5,
    VTR_TRIG_STATUS = 6,
    VTR_TRIG_MAKE_TABLES = 7,  /* 1 at first; with 0 a commit only checks, and keeps tables and handle */
    VTR_TRIG_C_STYLE = 8,      /* 1 at first; 0 chooses another set of texts in the catalogue */
    VTR_TRIG_USER_THREADS = 9, /* how many threads may use the handle at once, each with its own int_param */
    VTR_TRIG_RAW = 10,         /* nonzero: both directions give twice their sum, nothing outside the range is
                                  checked or scaled, and type 3 finds its values at f[0] to f[n - 1] */
    VTR_TRIG_INT_PARAM_SIZE = 11
};

/* A transform's real_param has a tolerance for the values that should be 0, and tables from entry 2 on. This
 * size serves every type. Type 0 needs only n / 2 + 2, type 1 n + 2, and types 2 and 3 need 3 n / 2 + 2. */
enum { VTR_TRIG_TOLERANCE = 0 };
#define VTR_TRIG_REAL_PARAM_SIZE(n) (5 * (n) / 2 + 2)

/* Describes a transform, and never fails. The tolerance starts as 1e-12 n, in single precision as 1e-5 n.
 * This routine and the following ones each have two names, with one and with two underscores. */
#define VTR_INIT_TRIG_PARAMETERS(R) \
    const vtr_int *n, const vtr_int *type, vtr_int *int_param, R *real_param, vtr_int *stat
VTR_API void vtr_pdett_s_init_trig_transform(VTR_INIT_TRIG_PARAMETERS(float));
VTR_API void vtr_pdett_d_init_trig_transform(VTR_INIT_TRIG_PARAMETERS(double));
VTR_API void vtr_pdett__s_init_trig_transform(VTR_INIT_TRIG_PARAMETERS(float));
VTR_API void vtr_pdett__d_init_trig_transform(VTR_INIT_TRIG_PARAMETERS(double));

/* Makes the tables, and a descriptor in the handle; one that is already there is not freed. Of f only the
 * values that should be 0 are read: one beyond the tolerance is VTR_PDE_WARNING. A negative number of
 * threads, or a negative tolerance that is needed, is set back and adds VTR_PDE_SETTING_REPLACED.
 *
 * Commit, forward and backward run only while the status word is 0. After a commit that ended with 1, 10 or
 * 11 all is ready, but the caller must clear that word. */
#define VTR_TRIG_PARAMETERS(R) R *f, vtr_dft_node **handle, vtr_int *int_param, R *real_param, vtr_int *stat
VTR_API void vtr_pdett_s_commit_trig_transform(VTR_TRIG_PARAMETERS(float));
VTR_API void vtr_pdett_d_commit_trig_transform(VTR_TRIG_PARAMETERS(double));
VTR_API void vtr_pdett__s_commit_trig_transform(VTR_TRIG_PARAMETERS(float));
VTR_API void vtr_pdett__d_commit_trig_transform(VTR_TRIG_PARAMETERS(double));

/* Transform f in place, and take no memory. After VTR_PDE_TRANSFORM_FAILED or VTR_PDE_ZERO_DIVISOR, f is
 * spoilt. */
VTR_API void vtr_pdett_s_forward_trig_transform(VTR_TRIG_PARAMETERS(float));
VTR_API void vtr_pdett_d_forward_trig_transform(VTR_TRIG_PARAMETERS(double));
VTR_API void vtr_pdett__s_forward_trig_transform(VTR_TRIG_PARAMETERS(float));
VTR_API void vtr_pdett__d_forward_trig_transform(VTR_TRIG_PARAMETERS(double));
VTR_API void vtr_pdett_s_backward_trig_transform(VTR_TRIG_PARAMETERS(float));
VTR_API void vtr_pdett_d_backward_trig_transform(VTR_TRIG_PARAMETERS(double));
VTR_API void vtr_pdett__s_backward_trig_transform(VTR_TRIG_PARAMETERS(float));
VTR_API void vtr_pdett__d_backward_trig_transform(VTR_TRIG_PARAMETERS(double));

/* Frees the descriptor of a transform of either precision, whatever its status, and nulls the handle. An
 * empty handle gives VTR_PDE_TRANSFORM_FAILED. */
VTR_API void vtr_pdett_free_trig_transform(vtr_dft_node** handle, vtr_int* int_param, vtr_int* stat);
VTR_API void vtr_pdett__free_trig_transform(vtr_dft_node** handle, vtr_int* int_param, vtr_int* stat);

#endif
