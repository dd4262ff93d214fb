// Init and commit of a problem on a sphere. The commit multiplies the equation of row j by sin(theta(j)) h^2,
// where h is the step of the polar angle, which makes the system of each mode symmetric.
#include <numbers>

#include "pde/lines.hpp"
#include "pde/sphere.hpp"

namespace vtr::pde {
namespace {

// The spare entry after the eigenvalues remembers q as it was last scaled, so that a commit for another
// right-hand side does not scale it again.
template <RealElement R>
R* last_scaled_q(const Problem<R>& problem) {
    return problem.table(x_eigenvalues).first + problem.intervals(0) + 1;
}

template <RealElement R>
Status make_transforms(const Problem<R>& problem) {
    const Index warning_switch = problem.integers[VTR_PDE_WARNING_SWITCH];
    if (warning_switch != 0 && warning_switch != 1) {
        return problem.fail(VTR_PDE_MESSAGE_SPHERE_WARNING_SWITCH, VTR_PDE_BAD_PARAMETER);
    }
    problem.write_positions();
    store(last_scaled_q(problem), 0);
    if (problem.shape == Shape::periodic_sphere) {
        // The entry after the transforms' stand-in data, as for a patch. It shows if the commit fails.
        problem.table(x_eigenvalues).set(problem.intervals(0) / 2 + 1, 0);
    }
    const Status warning = problem.warn_of_negative_q();
    if (const Status status = problem.commit_transforms({TrigType::sine, TrigType::cosine})) return status;
    return warning;
}

// While real_param still holds the extents. The roundings are fixed, as those of the eigenvalues are.
template <RealElement R>
void fill_sines(const Problem<R>& problem) {
    const Index n = problem.intervals(1);
    const R first_angle = problem.reals[VTR_PDE_FIRST_ANGLE];
    const R last_angle = first_angle + problem.reals[VTR_PDE_STEPS + 1];
    const R step = (last_angle - first_angle) / R(n);
    const Entries<R> sines = problem.table(y_table);
    for (Index j = 0; j <= n; ++j) sines.set(j, R(std::sin(double(R(j) * step + first_angle))));
}

template <RealElement R>
Status make_steps_and_tables(const Problem<R>& problem) {
    constexpr Index extent_messages[] = {VTR_PDE_MESSAGE_SPHERE_X_EXTENT, VTR_PDE_MESSAGE_SPHERE_Y_EXTENT};
    fill_sines(problem);
    if (const Status status = problem.divide_extents(extent_messages)) return status;
    if (problem.step(0) == 0) return problem.fail(VTR_PDE_MESSAGE_SPHERE_EIGENVALUES, VTR_PDE_ZERO_STEP);
    const Angles angles = problem.shape == Shape::periodic_sphere ? Angles::periodic : Angles::equal_ends;
    problem.fill_eigenvalues(0, angles, 0);
    return VTR_PDE_SUCCESS;
}

template <RealElement R>
Status scale_equation(const Problem<R>& problem, R* f) {
    if (problem.step(0) == 0) return problem.fail(VTR_PDE_MESSAGE_SPHERE_SCALING, VTR_PDE_ZERO_STEP);
    const R h = problem.step(1);
    if (problem.q() != load(last_scaled_q(problem))) problem.reals.set(VTR_PDE_Q, problem.q() * h * h);
    store(last_scaled_q(problem), problem.q());

    const Entries<R> sines = problem.table(y_table);
    const Index row_length = problem.stride(1);
    for (Index j = 0; j <= problem.intervals(1); ++j) {
        scale_line(row_length, f + j * row_length, sines[j] * (h * h));
    }
    return VTR_PDE_SUCCESS;
}

}  // namespace

template <RealElement R>
void init_polar_range(const Problem<R>& problem, R first_angle, R last_angle) {
    const R tolerance = standard_tolerance<R>(problem.shape);
    const bool is_globe = problem.shape == Shape::periodic_sphere && std::abs(first_angle) <= tolerance &&
                          std::abs(std::numbers::pi_v<R> - last_angle) <= tolerance;
    problem.integers.set(VTR_PDE_IS_BAND, !is_globe);
    problem.reals.set(VTR_PDE_FIRST_ANGLE, first_angle);
}

template <RealElement R>
Status commit_sphere(const Problem<R>& problem, R* f) {
    constexpr Index size_messages[] = {VTR_PDE_MESSAGE_SPHERE_NX, VTR_PDE_MESSAGE_NY};
    const bool is_periodic = problem.shape == Shape::periodic_sphere;
    const CommitSteps steps = problem.requested_steps();
    if (!steps.is_valid) return problem.fail(VTR_PDE_MESSAGE_SPHERE_SEQUENCE, VTR_PDE_OUT_OF_SEQUENCE);
    if (!steps.any() && !is_periodic) return VTR_PDE_SUCCESS;
    if (const Status status = problem.check_sizes(size_messages)) return status;
    if (is_periodic && problem.intervals(0) % 2 != 0) {
        return problem.fail(VTR_PDE_MESSAGE_SPHERE_ODD_NX, VTR_PDE_BAD_PARAMETER);
    }

    const Status outcome = steps.setup ? make_transforms(problem) : Status{VTR_PDE_SUCCESS};
    if (outcome < 0) return outcome;

    if (steps.setup || is_periodic) {
        if (const Status status = make_steps_and_tables(problem)) return status;
    }
    if (steps.scaling) {
        if (!steps.setup && !(problem.step(1) > 0)) {
            return problem.fail(VTR_PDE_MESSAGE_SPHERE_Y_STEP, VTR_PDE_BAD_PARAMETER);
        }
        if (const Status status = scale_equation(problem, f)) return status;
    }
    return outcome;
}

#define INSTANTIATE(p, R)                                    \
    template void init_polar_range(const Problem<R>&, R, R); \
    template Status commit_sphere(const Problem<R>&, R*);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::pde
