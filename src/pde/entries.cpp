// The exported names of the solvers, their printers and the trigonometric transforms.
#include "pde/cartesian.hpp"
#include "pde/sphere.hpp"

using namespace vtr;
using namespace vtr::pde;

namespace {

// Each Helmholtz and sphere call that returns a status ends here, so that the same value reaches
// both the caller's stat and the VTR_PDE_STATUS entry of int_param. The trigonometric transforms
// below do not come this way: they assign only to stat.
void finish(Status status, Index* int_param, Index* stat) {
    store(int_param + VTR_PDE_STATUS, status);
    store(stat, status);
}

// The parameter names used in the body, such as ax and bctype, come from the macro in the
// signature, so the two must change together. Scalars arrive as pointers and are read through
// them.
template <RealElement R>
void init_rectangle(VTR_INIT_RECTANGLE_PARAMETERS(R)) {
    // The problem is a local object, built anew in each call. What init works out must therefore
    // be kept in the caller's two arrays. No handle is given, since init comes before the commit
    // that takes one.
    const Problem<R> problem{Shape::rectangle, {int_param}, {real_param}};
    // Only the lengths of the sides go in, not their position: ax = 1 and bx = 3 give 2, as do ax
    // = 0 and bx = 2.
    problem.init(std::array{*nx, *ny}, std::array{*bx - *ax, *by - *ay}, *q);
    init_sides(problem, bctype);
    // This has to stay last, so that nothing the steps above write to int_param can replace the
    // status.
    finish(VTR_PDE_SUCCESS, int_param, stat);
}

template <RealElement R>
void init_box(VTR_INIT_BOX_PARAMETERS(R)) {
    const Problem<R> problem{Shape::box, {int_param}, {real_param}};
    // The counts and the lengths must list the axes in the same order, x, y, z, because they are
    // matched by position alone.
    problem.init(std::array{*nx, *ny, *nz}, std::array{*bx - *ax, *by - *ay, *bz - *az}, *q);
    init_sides(problem, bctype);
    finish(VTR_PDE_SUCCESS, int_param, stat);
}

// Both spherical problems have the same parameters, so the entry point tells them apart by the
// shape. There is no bctype among them, and init_sides is not called.
template <RealElement R>
void init_sphere(Shape shape, VTR_INIT_SPHERE_PARAMETERS(R)) {
    const Problem<R> problem{shape, {int_param}, {real_param}};
    problem.init(std::array{*nx, *ny}, std::array{*bx - *ax, *by - *ay}, *q);
    // The length by - ay is not enough on a sphere: the ranges 0 to 1 and 1 to 2 are equally long
    // but lie differently to the poles. The two ends are therefore handed over themselves.
    init_polar_range(problem, *ay, *by);
    finish(VTR_PDE_SUCCESS, int_param, stat);
}

// A transform on its own has its tables from entry 2 on.
template <RealElement R>
Transform<R> read_transform(Index* int_param, R* real_param, Handle handle) {
    // The handle is null when the call is for init, so init must not reach for a descriptor
    // through it. Commit and compute get the caller's handle.
    return {.integers = {int_param}, .reals = {real_param}, .tables = real_param + 2, .handle = handle};
}

}  // namespace

// Here p only enters the names and R only the parameter lists. The templates are called without a
// type and deduce it from the pointers, so a wrapper cannot pick the wrong precision. With p = d
// the first name is vtr_pdepl_d_init_helmholtz_2d.
#define DEFINE_INITS(p, R)                                                                           \
    void vtr_pdepl_##p##_init_helmholtz_2d(VTR_INIT_RECTANGLE_PARAMETERS(R)) {                       \
        init_rectangle(ax, bx, ay, by, nx, ny, bctype, q, int_param, real_param, stat);              \
    }                                                                                                \
    void vtr_pdepl_##p##_init_helmholtz_3d(VTR_INIT_BOX_PARAMETERS(R)) {                             \
        init_box(ax, bx, ay, by, az, bz, nx, ny, nz, bctype, q, int_param, real_param, stat);        \
    }                                                                                                \
    void vtr_pdepl_##p##_init_sph_np(VTR_INIT_SPHERE_PARAMETERS(R)) {                                \
        init_sphere(Shape::sphere_patch, ax, bx, ay, by, nx, ny, q, int_param, real_param, stat);    \
    }                                                                                                \
    void vtr_pdepl_##p##_init_sph_p(VTR_INIT_SPHERE_PARAMETERS(R)) {                                 \
        init_sphere(Shape::periodic_sphere, ax, bx, ay, by, nx, ny, q, int_param, real_param, stat); \
    }
VTR_FOR_REAL_PRECISIONS(DEFINE_INITS)

// A commit and a solve have the same parameters, and `verb` is one of these two words. For a rectangle in
// double precision the functions are vtr_pdepl_d_commit_helmholtz_2d and vtr_pdepl_d_helmholtz_2d.
#define DEFINE_FOR_ALL_SHAPES(prefix, verb, R)                                                             \
    void prefix##helmholtz_2d(VTR_RECTANGLE_PARAMETERS(R)) {                                               \
        const Problem<R> problem{Shape::rectangle, {int_param}, {real_param}, {xhandle}};                  \
        finish(verb##_cartesian(problem, f, {bd_ax, bd_bx, bd_ay, bd_by}), int_param, stat);               \
    }                                                                                                      \
    void prefix##helmholtz_3d(VTR_BOX_PARAMETERS(R)) {                                                     \
        const Problem<R> problem{Shape::box, {int_param}, {real_param}, {xhandle, yhandle}};               \
        finish(verb##_cartesian(problem, f, {bd_ax, bd_bx, bd_ay, bd_by, bd_az, bd_bz}), int_param, stat); \
    }                                                                                                      \
    void prefix##sph_np(VTR_SPH_NP_PARAMETERS(R)) {                                                        \
        const Problem<R> problem{Shape::sphere_patch, {int_param}, {real_param}, {handle}};                \
        finish(verb##_sphere(problem, f), int_param, stat);                                                \
    }                                                                                                      \
    void prefix##sph_p(VTR_SPH_P_PARAMETERS(R)) {                                                          \
        const Problem<R> problem{Shape::periodic_sphere, {int_param}, {real_param}, {handle1, handle2}};   \
        finish(verb##_sphere(problem, f), int_param, stat);                                                \
    }
#define DEFINE_COMMITS_AND_SOLVES(p, R)                       \
    DEFINE_FOR_ALL_SHAPES(vtr_pdepl_##p##_commit_, commit, R) \
    DEFINE_FOR_ALL_SHAPES(vtr_pdepl_##p##_, solve, R)
VTR_FOR_REAL_PRECISIONS(DEFINE_COMMITS_AND_SOLVES)

void vtr_pdepl_free_helmholtz_2d(vtr_dft_node** xhandle, vtr_int* int_param, vtr_int* stat) {
    // Freeing needs no real_param and hence no R, so one function without a precision letter
    // serves all precisions. free_problem is an argument of finish and is done before the new
    // status is written to int_param.
    finish(free_problem(Shape::rectangle, {int_param}, {xhandle}), int_param, stat);
}

void vtr_pdepl_free_helmholtz_3d(vtr_dft_node** xhandle, vtr_dft_node** yhandle, vtr_int* int_param,
                                 vtr_int* stat) {
    // The handles must stand in the order in which commit and solve list them, x before y. The z
    // axis has none, as the last axis is left to the elimination.
    finish(free_problem(Shape::box, {int_param}, {xhandle, yhandle}), int_param, stat);
}

void vtr_pdepl_free_sph_np(vtr_dft_node** handle, vtr_int* int_param, vtr_int* stat) {
    finish(free_problem(Shape::sphere_patch, {int_param}, {handle}), int_param, stat);
}

// Unlike the patch above, the periodic sphere has two handles, and both are released in this one
// call.
void vtr_pdepl_free_sph_p(vtr_dft_node** handle1, vtr_dft_node** handle2, vtr_int* int_param, vtr_int* stat) {
    finish(free_problem(Shape::periodic_sphere, {int_param}, {handle1, handle2}), int_param, stat);
}

// The word given as style is used twice, as the end of the name and as an enumerator of Style, so
// it must be valid as both. The last two parameters have no names because the body ignores them.
// int_param is const here, and no status is stored.
#define DEFINE_PRINTER(p, R, style)                                                                  \
    void vtr_pdepl_##p##_pl_print_diagnostics_##style(const vtr_int* code, const vtr_int* int_param, \
                                                      const R* real_param, const char*, vtr_int) {   \
        print_for_problem<R>(*code, Style::style, {int_param}, {real_param});                        \
    }
// For p = d this gives the names ending in d_pl_print_diagnostics_c and d_pl_print_diagnostics_f,
// which differ only in the Style they pass.
#define DEFINE_PRINTERS(p, R) DEFINE_PRINTER(p, R, c) DEFINE_PRINTER(p, R, f)
VTR_FOR_REAL_PRECISIONS(DEFINE_PRINTERS)

#define DEFINE_TRANSFORM(prefix, R)                                                            \
    void prefix##_init_trig_transform(VTR_INIT_TRIG_PARAMETERS(R)) {                           \
        *stat = read_transform(int_param, real_param, nullptr).init(*n, *type);                \
    }                                                                                          \
    void prefix##_commit_trig_transform(VTR_TRIG_PARAMETERS(R)) {                              \
        *stat = read_transform(int_param, real_param, handle).commit(f);                       \
    }                                                                                          \
    void prefix##_forward_trig_transform(VTR_TRIG_PARAMETERS(R)) {                             \
        *stat = read_transform(int_param, real_param, handle).compute(Direction::forward, f);  \
    }                                                                                          \
    void prefix##_backward_trig_transform(VTR_TRIG_PARAMETERS(R)) {                            \
        *stat = read_transform(int_param, real_param, handle).compute(Direction::backward, f); \
    }
#define DEFINE_UNDER_BOTH_NAMES(p, R) DEFINE_TRANSFORM(vtr_pdett_##p, R) DEFINE_TRANSFORM(vtr_pdett__##p, R)
VTR_FOR_REAL_PRECISIONS(DEFINE_UNDER_BOTH_NAMES)

void vtr_pdett_free_trig_transform(vtr_dft_node** handle, vtr_int* int_param, vtr_int* stat) {
    *stat = free_transform({int_param}, handle);
}

// The same function under the name with two underscores. It is written out by hand because
// DEFINE_TRANSFORM puts a precision letter into its names and freeing has none; the two bodies
// must be kept alike.
void vtr_pdett__free_trig_transform(vtr_dft_node** handle, vtr_int* int_param, vtr_int* stat) {
    *stat = free_transform({int_param}, handle);
}
