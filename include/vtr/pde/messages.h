/* The messages of the Poisson and Helmholtz solvers. Their words come from the catalogue of libvtr_core, so a
 * program changes them by defining vtr_serv_vtr_get_msg (vtr/core.h). */
#ifndef VTR_PDE_MESSAGES_H
#define VTR_PDE_MESSAGES_H

#include <vtr/types.h>

/* The codes that the solvers report. 0 to 899 and 10000 to 10899 are errors, all others warnings. */
enum {
    VTR_PDE_MESSAGE_NX = 0, /* a number of intervals is below 1 */
    VTR_PDE_MESSAGE_NY = 1,
    VTR_PDE_MESSAGE_NZ = 11,
    VTR_PDE_MESSAGE_X_EXTENT = 3, /* an extent is not positive */
    VTR_PDE_MESSAGE_Y_EXTENT = 4,
    VTR_PDE_MESSAGE_Z_EXTENT = 18,
    VTR_PDE_MESSAGE_Y_STEP = 15,        /* a commit that skips the setup finds a step that is not positive */
    VTR_PDE_MESSAGE_Z_STEP = 33,        /* prints as an unknown code */
    VTR_PDE_MESSAGE_RECTANGLE_MASK = 5, /* the Neumann mask is out of range, as after an unknown letter */
    VTR_PDE_MESSAGE_BOX_MASK = 19,
    VTR_PDE_MESSAGE_MASK_IN_SOLVE = 13,
    VTR_PDE_MESSAGE_SIDE_AX = 6, /* the code of a side is neither 0 nor 1 */
    VTR_PDE_MESSAGE_SIDE_BX = 7,
    VTR_PDE_MESSAGE_SIDE_AY = 8,
    VTR_PDE_MESSAGE_SIDE_BY = 9,
    VTR_PDE_MESSAGE_SIDE_AZ = 20,
    VTR_PDE_MESSAGE_SIDE_BZ = 21,
    VTR_PDE_MESSAGE_RECTANGLE_SIDES = 10, /* the codes of the sides contradict the mask */
    VTR_PDE_MESSAGE_BOX_SIDES = 22,
    VTR_PDE_MESSAGE_SEQUENCE = 12,
    VTR_PDE_MESSAGE_X_COMMIT = 24, /* the commit of a transform has failed */
    VTR_PDE_MESSAGE_Y_COMMIT = 30,
    VTR_PDE_MESSAGE_RECTANGLE_FREE = 14,
    VTR_PDE_MESSAGE_BOX_FREE = 32,
    VTR_PDE_MESSAGE_EIGENVALUES = 26, /* a step is zero */
    VTR_PDE_MESSAGE_MEMORY = 27,
    VTR_PDE_MESSAGE_SINGULAR = 900,
    VTR_PDE_MESSAGE_POSITIONS = 903, /* they differ from those that the commit wrote; also on the sphere */
    VTR_PDE_MESSAGE_NEGATIVE_Q = 904,

    VTR_PDE_MESSAGE_SPHERE_NX = 10000,
    VTR_PDE_MESSAGE_SPHERE_NY = 10001, /* from the solve; the commit reports VTR_PDE_MESSAGE_NY */
    VTR_PDE_MESSAGE_SPHERE_ODD_NX = 10202,
    VTR_PDE_MESSAGE_SPHERE_X_EXTENT = 10003,
    VTR_PDE_MESSAGE_SPHERE_Y_EXTENT = 10004,
    VTR_PDE_MESSAGE_SPHERE_Y_STEP = 10015,
    VTR_PDE_MESSAGE_SPHERE_WARNING_SWITCH = 10009,
    VTR_PDE_MESSAGE_SPHERE_SEQUENCE = 10012,
    VTR_PDE_MESSAGE_SPHERE_FIRST_COMMIT = 10024,
    VTR_PDE_MESSAGE_SPHERE_SECOND_COMMIT = 10030,
    VTR_PDE_MESSAGE_SPHERE_FIRST_FREE = 10014,
    VTR_PDE_MESSAGE_SPHERE_SECOND_FREE = 10032,
    VTR_PDE_MESSAGE_SPHERE_SCALING = 10016, /* the step of the longitude is zero */
    VTR_PDE_MESSAGE_SPHERE_EIGENVALUES = 10026,
    VTR_PDE_MESSAGE_SPHERE_MEMORY = 10027,
    VTR_PDE_MESSAGE_SPHERE_SINGULAR = 10900,
    VTR_PDE_MESSAGE_SPHERE_NEGATIVE_Q = 10904
};

/* Puts the message of a code together, with the values that it shows from a problem's arrays. If the
 * problem's switch for errors or warnings is positive the message goes to standard output; if not, it is
 * appended to VTR_Poisson_Library_Log.txt in the current directory. _c and _f take their texts from two parts
 * of the catalogue, which read alike. text and text_length are not read. */
#define VTR_PRINT_DIAGNOSTICS_PARAMETERS(R) \
    const vtr_int *code, const vtr_int *int_param, const R *real_param, const char *text, vtr_int text_length
VTR_API void vtr_pdepl_s_pl_print_diagnostics_c(VTR_PRINT_DIAGNOSTICS_PARAMETERS(float));
VTR_API void vtr_pdepl_d_pl_print_diagnostics_c(VTR_PRINT_DIAGNOSTICS_PARAMETERS(double));
VTR_API void vtr_pdepl_s_pl_print_diagnostics_f(VTR_PRINT_DIAGNOSTICS_PARAMETERS(float));
VTR_API void vtr_pdepl_d_pl_print_diagnostics_f(VTR_PRINT_DIAGNOSTICS_PARAMETERS(double));

#endif
