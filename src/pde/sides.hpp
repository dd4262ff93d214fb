// The sides of a rectangle or a box: their conditions, and where their nodes lie in the grid.
#pragma once

#include "pde/problem.hpp"

namespace vtr::pde {

// The codes in int_param.
inline constexpr Index dirichlet = 0, neumann = 1, unknown_condition = -1;

template <RealElement R>
int side_count(const Problem<R>& problem) {
    return 2 * problem.axis_count();
}

template <RealElement R>
Index condition_of(const Problem<R>& problem, int side) {
    return problem.integers[VTR_PDE_SIDES + side];
}

template <RealElement R>
Index mask_bit(const Problem<R>& problem, int side) {
    return Index{1} << (side_count(problem) - 1 - side);
}

template <RealElement R>
bool is_mask_in_range(const Problem<R>& problem) {
    const Index mask = problem.integers[VTR_PDE_NEUMANN_MASK];
    return 0 <= mask && mask < Index{1} << side_count(problem);
}

// The conditions at the two ends of an axis, as the mask tells them.
struct Ends {
    bool starts_with_neumann, ends_with_neumann;

    template <RealElement R>
    static Ends of(const Problem<R>& problem, int axis) {
        const Index mask = problem.integers[VTR_PDE_NEUMANN_MASK];
        return {.starts_with_neumann = (mask & mask_bit(problem, 2 * axis)) != 0,
                .ends_with_neumann = (mask & mask_bit(problem, 2 * axis + 1)) != 0};
    }

    bool are_mixed() const { return starts_with_neumann != ends_with_neumann; }

    TrigType transform_type() const {
        if (are_mixed()) return TrigType::staggered_cosine;
        return starts_with_neumann ? TrigType::cosine : TrigType::sine;
    }

    // The nodes among 0 to n whose values are not given.
    Interval unknowns(Index n) const { return {starts_with_neumann ? 0 : 1, ends_with_neumann ? n + 1 : n}; }
};

// The nodes of one side, as lines that follow one another along the highest of the other axes. The side of a
// rectangle has lines of one node. The caller's values for the side lie in the same order, without gaps.
struct Side {
    Index first_node;  // in f
    Index inward;      // from a node to its neighbour inside
    Index line_count, line_stride;
    Index line_length, node_stride;

    template <RealElement R>
    static Side of(const Problem<R>& problem, int side) {
        const int axis = side / 2;
        const bool is_at_start = side % 2 == 0;
        const int highest_other = axis == problem.last_axis() ? axis - 1 : problem.last_axis();
        const int lowest_other = axis == 0 ? 1 : 0;
        return {.first_node = is_at_start ? 0 : problem.intervals(axis) * problem.stride(axis),
                .inward = is_at_start ? problem.stride(axis) : -problem.stride(axis),
                .line_count = problem.intervals(highest_other) + 1,
                .line_stride = problem.stride(highest_other),
                .line_length = problem.shape == Shape::box ? problem.intervals(lowest_other) + 1 : 1,
                .node_stride = problem.stride(lowest_other)};
    }

    // body(the node's place in f, its place among the side's values)
    template <class Body>
    void for_each_node(Body body) const {
        for (Index line = 0; line < line_count; ++line) {
            const Index start = first_node + line * line_stride;
            for (Index i = 0; i < line_length; ++i) body(start + i * node_stride, line * line_length + i);
        }
    }
};

}  // namespace vtr::pde
