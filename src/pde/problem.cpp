// The steps that all shapes share. Positions in real_param count from 1, as int_param shows them; entries
// count from 0.
#include "pde/problem.hpp"

#include <vtr/core.h>

#include <numbers>

#include "common/ordered_sum.hpp"
#include "pde/lines.hpp"

namespace vtr::pde {
namespace {

constexpr Index transform_blocks[] = {VTR_PDE_FIRST_TRANSFORM, VTR_PDE_SECOND_TRANSFORM};

// The first and the last position of a region. Both are 0 for a region that the shape does not have.
struct Positions {
    Index first = 0, last = 0;
};
using Layout = std::array<Positions, region_count>;

template <RealElement R>
Index transform_length(const Problem<R>& problem, int which) {
    return problem.shape == Shape::periodic_sphere ? problem.intervals(0) / 2 : problem.intervals(which);
}

template <RealElement R>
Layout layout_of(const Problem<R>& problem) {
    Layout layout;
    Index next_position = 6;
    const auto append = [&](int region, Index size) {
        layout[region] = {next_position, next_position + size - 1};
        next_position += size;
    };
    const Index spare_entries = problem.is_sphere() ? 1 : 0;
    append(x_eigenvalues, problem.intervals(0) + 1 + spare_entries);
    if (problem.shape != Shape::rectangle) append(y_table, problem.intervals(1) + 1 + spare_entries);
    for (int which = 0; which < problem.transform_count(); ++which) {
        append(first_transform + which, 3 * transform_length(problem, which) / 2 + 1);
    }
    return layout;
}

template <RealElement R>
bool has_positions_of_commit(const Problem<R>& problem) {
    const Layout layout = layout_of(problem);
    for (int region = 0; region < region_count; ++region) {
        const auto [first, last] = layout[region];
        const Entries<Index> stored = problem.integers + VTR_PDE_POSITIONS + 2 * region;
        if (first != 0 && (stored[0] != first || stored[1] != last)) return false;
    }
    return true;
}

// A handle is looked at only when the length shows that a commit has come as far as its transform.
template <RealElement R>
bool has_transforms(const Problem<R>& problem) {
    for (int which = 0; which < problem.transform_count(); ++which) {
        const Index length = problem.integers[transform_blocks[which] + VTR_TRIG_LENGTH];
        if (length != transform_length(problem, which)) return false;
    }
    for (int which = 0; which < problem.transform_count(); ++which) {
        if (!problem.handles[which] || !*problem.handles[which]) return false;
    }
    return true;
}

}  // namespace

template <RealElement R>
Entries<R> Problem<R>::table(Region region) const {
    return reals + (layout_of(*this)[region].first - 1);
}

// The tables follow the tolerance directly, not from entry 2 on as those of a transform on its own: the
// region has no room for one more.
template <RealElement R>
Transform<R> Problem<R>::transform(int which) const {
    const Entries<R> block = table(Region(first_transform + which));
    return {.integers = integers + transform_blocks[which],
            .reals = block,
            .tables = block.first + 1,
            .handle = handles[which]};
}

template <RealElement R>
void Problem<R>::init(std::span<const Index> sizes, std::span<const R> extents, R q) const {
    for (int axis = 0; axis < axis_count(); ++axis) {
        integers.set(VTR_PDE_INTERVALS + axis, sizes[axis]);
        reals.set(VTR_PDE_STEPS + axis, extents[axis]);
    }
    reals.set(VTR_PDE_Q, q);
    reals.set(VTR_PDE_TOLERANCE, standard_tolerance<R>(shape));
    integers.set(VTR_PDE_ERROR_SWITCH, 1);
    integers.set(VTR_PDE_WARNING_SWITCH, 1);
    integers.set(VTR_PDE_C_STYLE, 1);

    Index threads = 1;
    Status ignored = VTR_PDE_SUCCESS;
    vtr_pdepl_pl_get_max_thread(&threads, &ignored);
    integers.set(VTR_PDE_THREADS, threads);
}

// Each decimal digit of the status word is 0, or 9 to skip a step.
template <RealElement R>
CommitSteps Problem<R>::requested_steps() const {
    const Index word = integers[VTR_PDE_STATUS];
    const bool setup = word % 10 != 9;
    const bool boundary = word / 10 % 10 != 9;
    const bool scaling = word / 100 != 9;
    const Index skipped = (setup ? 0 : VTR_PDE_SKIP_SETUP) + (boundary ? 0 : VTR_PDE_SKIP_BOUNDARY) +
                          (scaling ? 0 : VTR_PDE_SKIP_SCALING);
    return {.is_valid = word == skipped, .setup = setup, .boundary = boundary, .scaling = scaling};
}

template <RealElement R>
Status Problem<R>::check_sizes(std::span<const Index> messages) const {
    for (int axis = 0; axis < axis_count(); ++axis) {
        if (intervals(axis) < 1) return fail(messages[axis], VTR_PDE_BAD_PARAMETER);
    }
    return VTR_PDE_SUCCESS;
}

template <RealElement R>
Status Problem<R>::divide_extents(std::span<const Index> messages) const {
    for (int axis = 0; axis < axis_count(); ++axis) {
        const R extent = reals[VTR_PDE_STEPS + axis];
        if (!(extent > 0)) return fail(messages[axis], VTR_PDE_BAD_PARAMETER);
        reals.set(VTR_PDE_STEPS + axis, extent / R(intervals(axis)));
    }
    return VTR_PDE_SUCCESS;
}

template <RealElement R>
void Problem<R>::write_positions() const {
    // A patch in double precision also shows the two zeros of the transform that it does not have.
    const bool shows_all = shape == Shape::sphere_patch && std::same_as<R, double>;
    const Layout layout = layout_of(*this);
    for (int region = 0; region < region_count; ++region) {
        if (layout[region].first == 0 && !shows_all) continue;
        integers.set(VTR_PDE_POSITIONS + 2 * region, layout[region].first);
        integers.set(VTR_PDE_POSITIONS + 2 * region + 1, layout[region].last);
    }
}

template <RealElement R>
Status Problem<R>::warn_of_negative_q() const {
    if (q() < 0) {
        report(is_sphere() ? VTR_PDE_MESSAGE_SPHERE_NEGATIVE_Q : VTR_PDE_MESSAGE_NEGATIVE_Q);
        return VTR_PDE_WARNING;
    }
    return VTR_PDE_SUCCESS;
}

template <RealElement R>
Status Problem<R>::commit_transforms(std::array<TrigType, 2> types) const {
    // The commit of a transform wants data whose ends are 0. A table that is yet to be filled stands in.
    const auto data_for = [&](int which) {
        return table(shape == Shape::box && which == 1 ? y_table : x_eigenvalues);
    };
    for (int which = 0; which < transform_count(); ++which) {
        const Index n = transform_length(*this, which);
        data_for(which).set(0, 0);
        data_for(which).set(n, 0);

        const Transform<R> embedded = transform(which);
        embedded.init(n, Index(types[which]));
        embedded.integers.set(VTR_TRIG_ERROR_SWITCH, integers[VTR_PDE_ERROR_SWITCH]);
        embedded.integers.set(VTR_TRIG_WARNING_SWITCH, integers[VTR_PDE_WARNING_SWITCH]);
        embedded.integers.set(VTR_TRIG_C_STYLE, integers[VTR_PDE_C_STYLE]);
        embedded.integers.set(VTR_TRIG_USER_THREADS, integers[VTR_PDE_THREADS]);
    }

    constexpr Index flat_messages[] = {VTR_PDE_MESSAGE_X_COMMIT, VTR_PDE_MESSAGE_Y_COMMIT};
    constexpr Index sphere_messages[] = {VTR_PDE_MESSAGE_SPHERE_FIRST_COMMIT,
                                         VTR_PDE_MESSAGE_SPHERE_SECOND_COMMIT};
    for (int which = 0; which < transform_count(); ++which) {
        if (transform(which).commit(data_for(which).first) != VTR_PDE_SUCCESS) {
            return fail(is_sphere() ? sphere_messages[which] : flat_messages[which],
                        VTR_PDE_TRANSFORM_FAILED);
        }
    }
    return VTR_PDE_SUCCESS;
}

// The eigenvalues are those of the second difference along `axis`, times the squared step of the last axis.
// Callers can read the table, so its roundings are fixed: all is formed in R, except the sine itself.
template <RealElement R>
void Problem<R>::fill_eigenvalues(int axis, Angles angles, R shift) const {
    const Index n = intervals(axis);
    R span = std::numbers::pi_v<R>;
    if (angles == Angles::equal_ends) span /= 2;
    if (angles == Angles::mixed_ends) span /= 4;
    const R angle_step = span / R(n);
    const R twice_ratio = 2 * step(last_axis()) / step(axis);

    const Entries<R> eigenvalues = table(axis == 0 ? x_eigenvalues : y_table);
    for (Index k = 0; k <= n; ++k) {
        const R angle = R(angles == Angles::mixed_ends ? 2 * k + 1 : k) * angle_step;
        const R root = R(std::sin(double(angle))) * twice_ratio;
        eigenvalues.set(k, root * root + shift);
    }
}

template <RealElement R>
Status Problem<R>::check_before_solve() const {
    constexpr Index flat_sizes[] = {VTR_PDE_MESSAGE_NX, VTR_PDE_MESSAGE_NY, VTR_PDE_MESSAGE_NZ};
    constexpr Index sphere_sizes[] = {VTR_PDE_MESSAGE_SPHERE_NX, VTR_PDE_MESSAGE_SPHERE_NY};
    const Index out_of_sequence = is_sphere() ? VTR_PDE_MESSAGE_SPHERE_SEQUENCE : VTR_PDE_MESSAGE_SEQUENCE;

    const Status last_status = integers[VTR_PDE_STATUS];
    if (last_status != VTR_PDE_SUCCESS && last_status != VTR_PDE_WARNING) {
        return fail(out_of_sequence, VTR_PDE_OUT_OF_SEQUENCE);
    }
    if (const Status status = is_sphere() ? check_sizes(sphere_sizes) : check_sizes(flat_sizes)) {
        return status;
    }
    if (!has_transforms(*this)) return fail(out_of_sequence, VTR_PDE_OUT_OF_SEQUENCE);
    if (!has_positions_of_commit(*this)) {
        report(VTR_PDE_MESSAGE_POSITIONS);
        return VTR_PDE_WARNING;
    }
    return VTR_PDE_SUCCESS;
}

template <RealElement R>
bool Problem<R>::warn_and_remove_mean(R* u) const {
    report(is_sphere() ? VTR_PDE_MESSAGE_SPHERE_SINGULAR : VTR_PDE_MESSAGE_SINGULAR);

    // In blocks, because one long sum in single precision would lose most of its digits.
    constexpr Index block_size = 1024;
    const Index nodes = stride(axis_count());
    double sum = 0;
    for_each_block(nodes, block_size, [&](Index start, Index size) {
        sum += ordered_sum<R, SumRule<4 * Vec<R>::lanes>>(size, [=](auto at) { return at.load(u + start); });
    });
    const Vec<R> mean = Vec<R>::broadcast(R(sum / nodes));
    for_each_vector<R>(nodes, [=](auto at) { at.store(u, at.load(u) - mean); });
    return integers[VTR_PDE_WARNING_SWITCH] != 0;
}

template struct Problem<float>;
template struct Problem<double>;

Status free_problem(Shape shape, Entries<Index> integers, std::array<Handle, 2> handles) {
    // No message of a free shows a real.
    const Problem<double> problem{.shape = shape, .integers = integers, .reals = {nullptr}};
    const auto release = [&](int which) {
        return free_transform(integers + transform_blocks[which], handles[which]) == VTR_PDE_SUCCESS;
    };
    const auto fail = [&](Index message) { return problem.fail(message, VTR_PDE_TRANSFORM_FAILED); };

    const bool is_first_freed = release(0);
    if (shape == Shape::rectangle) {
        if (!is_first_freed) return fail(VTR_PDE_MESSAGE_RECTANGLE_FREE);
    } else if (shape == Shape::box) {
        const bool is_second_freed = release(1);
        if (!is_first_freed || !is_second_freed) return fail(VTR_PDE_MESSAGE_BOX_FREE);
    } else {
        if (!is_first_freed) return fail(VTR_PDE_MESSAGE_SPHERE_FIRST_FREE);
        if (shape == Shape::periodic_sphere && !release(1)) return fail(VTR_PDE_MESSAGE_SPHERE_SECOND_FREE);
    }
    return VTR_PDE_SUCCESS;
}

}  // namespace vtr::pde
