// Init and commit of a rectangle or a box. The commit multiplies the equation by h^2, where h is the step of
// the last axis, and moves the boundary values into f, so that the solve finds only homogeneous conditions.
//
// A Dirichlet value goes to the equation of its neighbour inside. A Neumann node has an equation of its own,
// in which the neighbour outside is the one inside plus twice the step times the derivative; it is halved to
// keep the system symmetric.
#include "pde/cartesian.hpp"
#include "pde/lines.hpp"
#include "pde/sides.hpp"

namespace vtr::pde {
namespace {

// A side with an unknown letter makes the mask negative, whatever the others are.
template <RealElement R>
Index mask_from_conditions(const Problem<R>& problem) {
    Index mask = 0;
    for (int side = 0; side < side_count(problem); ++side) {
        if (condition_of(problem, side) == neumann) mask += mask_bit(problem, side);
        if (condition_of(problem, side) == unknown_condition) mask -= 100;
    }
    return mask;
}

Index condition_from_letter(char letter) {
    if (letter == 'D' || letter == 'd') return dirichlet;
    if (letter == 'N' || letter == 'n') return neumann;
    return unknown_condition;
}

// Fails with the message for the problem's shape.
template <RealElement R>
Status refuse(const Problem<R>& problem, Index rectangle_message, Index box_message) {
    return problem.fail(problem.shape == Shape::box ? box_message : rectangle_message, VTR_PDE_BAD_PARAMETER);
}

template <RealElement R>
Status check_conditions(const Problem<R>& problem) {
    constexpr Index messages[] = {VTR_PDE_MESSAGE_SIDE_AX, VTR_PDE_MESSAGE_SIDE_BX, VTR_PDE_MESSAGE_SIDE_AY,
                                  VTR_PDE_MESSAGE_SIDE_BY, VTR_PDE_MESSAGE_SIDE_AZ, VTR_PDE_MESSAGE_SIDE_BZ};
    if (!is_mask_in_range(problem)) {
        return refuse(problem, VTR_PDE_MESSAGE_RECTANGLE_MASK, VTR_PDE_MESSAGE_BOX_MASK);
    }
    for (int side = 0; side < side_count(problem); ++side) {
        const Index condition = condition_of(problem, side);
        if (condition != dirichlet && condition != neumann) {
            return problem.fail(messages[side], VTR_PDE_BAD_PARAMETER);
        }
    }
    return VTR_PDE_SUCCESS;
}

// The entries of a mode add up to the diagonal of its system: its eigenvalues, q h^2, and the 2 of the second
// difference along the last axis, which a box shares between its two tables.
template <RealElement R>
Status fill_eigenvalue_tables(const Problem<R>& problem) {
    for (int axis = 0; axis < problem.last_axis(); ++axis) {
        if (problem.step(axis) == 0) return problem.fail(VTR_PDE_MESSAGE_EIGENVALUES, VTR_PDE_ZERO_STEP);
    }
    const R h = problem.step(problem.last_axis());
    const R share = problem.shape == Shape::box ? 1 : 2;
    for (int axis = 0; axis < problem.last_axis(); ++axis) {
        const Angles angles = Ends::of(problem, axis).are_mixed() ? Angles::mixed_ends : Angles::equal_ends;
        problem.fill_eigenvalues(axis, angles, axis == 0 ? problem.q() * (h * h) + share : share);
    }
    return VTR_PDE_SUCCESS;
}

template <RealElement R>
Status set_up(const Problem<R>& problem) {
    constexpr Index extent_messages[] = {VTR_PDE_MESSAGE_X_EXTENT, VTR_PDE_MESSAGE_Y_EXTENT,
                                         VTR_PDE_MESSAGE_Z_EXTENT};
    if (const Status status = check_conditions(problem)) return status;
    if (problem.integers[VTR_PDE_NEUMANN_MASK] != mask_from_conditions(problem)) {
        return refuse(problem, VTR_PDE_MESSAGE_RECTANGLE_SIDES, VTR_PDE_MESSAGE_BOX_SIDES);
    }
    if (const Status status = problem.divide_extents(extent_messages)) return status;
    problem.write_positions();
    const Status warning = problem.warn_of_negative_q();

    const std::array types = {Ends::of(problem, 0).transform_type(), Ends::of(problem, 1).transform_type()};
    if (const Status status = problem.commit_transforms(types)) return status;
    if (const Status status = fill_eigenvalue_tables(problem)) return status;
    return warning;
}

template <RealElement R>
void add_dirichlet_values(const Problem<R>& problem, int side_number, Entries<R> f, Entries<const R> values) {
    const int axis = side_number / 2;
    const R ratio = problem.step(problem.last_axis()) / problem.step(axis);
    R factor = axis == problem.last_axis() ? 1 : ratio * ratio;

    // Across a single interval the neighbour may be a Neumann node, whose equation is about to be halved. It
    // has the Dirichlet node as its neighbour on both sides.
    const int opposite_side = side_number ^ 1;
    if (problem.intervals(axis) == 1 && condition_of(problem, opposite_side) == neumann) factor *= 2;

    const Side side = Side::of(problem, side_number);
    side.for_each_node([=](Index node, Index place) {
        f.set(node + side.inward, f[node + side.inward] + factor * values[place]);
    });
}

template <RealElement R>
void add_neumann_values(const Problem<R>& problem, int side_number, Entries<R> f, Entries<const R> values) {
    const int axis = side_number / 2;
    const bool is_last_axis = axis == problem.last_axis();
    const R h = problem.step(problem.last_axis());
    const R factor = is_last_axis ? h : h * h / problem.step(axis);

    // A derivative counts twice. In the first and the last line, that of the next line stands in for one of
    // the two, except on the bottom and top of a box.
    const Side side = Side::of(problem, side_number);
    const bool averages_at_ends = problem.shape == Shape::rectangle || !is_last_axis;
    const Index start_of_last_line = (side.line_count - 1) * side.line_length;
    side.for_each_node([=](Index node, Index place) {
        Index partner = place;
        if (averages_at_ends && place < side.line_length) partner += side.line_length;
        if (averages_at_ends && place >= start_of_last_line) partner -= side.line_length;
        f.set(node, f[node] + factor * (values[place] + values[partner]));
    });
}

// The order of the sides decides what the edges and corners hold afterwards, which callers can see.
template <RealElement R>
void move_boundary_into_f(const Problem<R>& problem, Entries<R> f, const BoundaryValues<R>& boundary) {
    const auto add_values = [&](int side) {
        if (condition_of(problem, side) == neumann) {
            add_neumann_values(problem, side, f, {boundary[side]});
        } else {
            add_dirichlet_values(problem, side, f, {boundary[side]});
        }
    };
    const auto clear_if_dirichlet = [&](int side) {
        if (condition_of(problem, side) != dirichlet) return;
        Side::of(problem, side).for_each_node([=](Index node, Index) { f.set(node, 0); });
    };
    const auto add_and_clear = [&](int side) {
        add_values(side);
        clear_if_dirichlet(side);
    };

    enum { ax, bx, ay, by, az, bz };
    if (problem.shape == Shape::rectangle) {
        for (const int side : {ay, by}) clear_if_dirichlet(side);
        for (const int side : {ay, by}) add_values(side);
        for (const int side : {ax, bx}) add_and_clear(side);
    } else {
        for (const int side : {ax, bx, ay, by, az, bz}) add_and_clear(side);
    }
    for (int side = 0; side < side_count(problem); ++side) {
        if (condition_of(problem, side) != neumann) continue;
        Side::of(problem, side).for_each_node([=](Index node, Index) { f.set(node, f[node] / 2); });
    }
}

}  // namespace

template <RealElement R>
void init_sides(const Problem<R>& problem, const char* letters) {
    for (int side = 0; side < side_count(problem); ++side) {
        problem.integers.set(VTR_PDE_SIDES + side, condition_from_letter(letters[side]));
    }
    problem.integers.set(VTR_PDE_NEUMANN_MASK, mask_from_conditions(problem));
}

template <RealElement R>
Status commit_cartesian(const Problem<R>& problem, R* f, const BoundaryValues<R>& boundary) {
    constexpr Index size_messages[] = {VTR_PDE_MESSAGE_NX, VTR_PDE_MESSAGE_NY, VTR_PDE_MESSAGE_NZ};
    const CommitSteps steps = problem.requested_steps();
    if (!steps.is_valid) return problem.fail(VTR_PDE_MESSAGE_SEQUENCE, VTR_PDE_OUT_OF_SEQUENCE);
    if (!steps.any()) return VTR_PDE_SUCCESS;
    if (const Status status = problem.check_sizes(size_messages)) return status;

    const Status outcome = steps.setup ? set_up(problem) : Status{VTR_PDE_SUCCESS};
    if (outcome < 0) return outcome;

    if (steps.scaling) {
        const R h = problem.step(problem.last_axis());
        if (!steps.setup && !(h > 0)) return refuse(problem, VTR_PDE_MESSAGE_Y_STEP, VTR_PDE_MESSAGE_Z_STEP);
        scale_line(problem.stride(problem.axis_count()), f, h * h);
    }
    if (steps.boundary) {
        if (const Status status = check_conditions(problem)) return status;
        move_boundary_into_f(problem, {f}, boundary);
    }
    return outcome;
}

#define INSTANTIATE(p, R)                                     \
    template void init_sides(const Problem<R>&, const char*); \
    template Status commit_cartesian(const Problem<R>&, R*, const BoundaryValues<R>&);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::pde
