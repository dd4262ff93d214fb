// A Poisson or Helmholtz problem as its caller holds it, and the steps that all four shapes share: where
// things lie in the two arrays, the embedded transforms, the eigenvalue tables and the checks before a solve.
//
// Every solver works alike. Along all axes but the last, a trigonometric transform turns the second
// difference into a multiplication by an eigenvalue. What is left for each *mode*, each frequency or pair of
// frequencies, is a tridiagonal system along the last axis (elimination.hpp). The backward transforms then
// give the solution.
#pragma once

#include <cmath>
#include <span>

#include "pde/transform.hpp"

namespace vtr::pde {

enum class Shape { rectangle, box, sphere_patch, periodic_sphere };

// The regions of real_param, in the order in which they lie there and stand in int_param.
enum Region {
    x_eigenvalues,
    y_table,  // eigenvalues in a box, the sines of the polar angles on a sphere
    first_transform,
    second_transform,
    region_count
};

// What a commit is asked to do.
struct CommitSteps {
    bool is_valid;  // the status word allows a commit at all
    bool setup, boundary, scaling;

    bool any() const { return setup || boundary || scaling; }
};

// The tolerance that an init stores.
template <RealElement R>
constexpr R standard_tolerance(Shape shape) {
    return R(std::same_as<R, float> && shape != Shape::box ? 1e-4 : 1e-10);
}

// The angles t(k) of an eigenvalue table for n intervals, whose entry k is (2 ratio sin t(k))^2 + shift.
enum class Angles {
    equal_ends,  // pi k / 2 n, for two Dirichlet or two Neumann ends
    mixed_ends,  // pi (2 k + 1) / 4 n
    periodic     // pi k / n
};

// Operations that return a Status have reported a failure, and leave the status word to the entries.
template <RealElement R>
struct Problem {
    Shape shape;
    Entries<Index> integers;
    Entries<R> reals;
    std::array<Handle, 2> handles = {};

    bool is_sphere() const { return shape == Shape::sphere_patch || shape == Shape::periodic_sphere; }
    int axis_count() const { return shape == Shape::box ? 3 : 2; }
    int last_axis() const { return axis_count() - 1; }
    int transform_count() const { return shape == Shape::box || shape == Shape::periodic_sphere ? 2 : 1; }

    Index intervals(int axis) const { return integers[VTR_PDE_INTERVALS + axis]; }
    R step(int axis) const { return reals[VTR_PDE_STEPS + axis]; }
    R q() const { return reals[VTR_PDE_Q]; }
    bool counts_as_zero(R value) const { return std::abs(value) <= reals[VTR_PDE_TOLERANCE]; }

    // How far neighbours along an axis lie apart in f. For axis_count(), that is the number of nodes.
    Index stride(int axis) const { return axis == 0 ? 1 : stride(axis - 1) * (intervals(axis - 1) + 1); }

    // Both follow from the sizes. The positions in int_param are only for the caller's eyes.
    Entries<R> table(Region region) const;
    Transform<R> transform(int which) const;

    void report(Index message) const { report_for_problem<R>(message, integers, reals); }
    Status fail(Index message, Status status) const {
        report(message);
        return status;
    }

    // The part of an init that does not depend on the shape.
    void init(std::span<const Index> sizes, std::span<const R> extents, R q) const;

    // The steps of a commit. `messages` has a code for each axis.
    CommitSteps requested_steps() const;
    Status check_sizes(std::span<const Index> messages) const;
    Status divide_extents(std::span<const Index> messages) const;
    void write_positions() const;
    Status warn_of_negative_q() const;
    Status commit_transforms(std::array<TrigType, 2> types) const;
    void fill_eigenvalues(int axis, Angles angles, R shift) const;

    // VTR_PDE_SUCCESS or VTR_PDE_WARNING if a solve may go ahead.
    Status check_before_solve() const;

    // For a singular problem: warns, and takes from u its mean over the nodes. Tells whether warnings are on.
    bool warn_and_remove_mean(R* u) const;
};

// For either precision.
Status free_problem(Shape shape, Entries<Index> integers, std::array<Handle, 2> handles);

}  // namespace vtr::pde
