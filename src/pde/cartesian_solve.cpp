// The solve of a rectangle or a box. A *slice* is all nodes with the same index along the last axis: a row of
// a rectangle, a plane of a box. Each slice is transformed while it is in the cache, the modes are eliminated
// across the slices, and each slice is transformed back. Nodes on a Dirichlet side hold leftovers until the
// very end, and never enter a result.
#include <limits>
#include <numbers>

#include "common/work_buffer.hpp"
#include "pde/cartesian.hpp"
#include "pde/elimination.hpp"
#include "pde/lines.hpp"
#include "pde/sides.hpp"
#include "trans/trans.hpp"

namespace vtr::pde {
namespace {

// Between the n + 1 nodes of a line along a transformed axis and its modes:
//
//     ends   transform           modes at      the commit has halved
//     D D    sine                1 to n - 1
//     N N    cosine              0 to n        nodes 0 and n
//     N D    staggered cosine    0 to n - 1    node 0
//     D N    as N D, on the reversed line
template <RealElement R>
class LineTransform {
public:
    LineTransform(const Problem<R>& problem, int axis)
        : n_(problem.intervals(axis)), ends_(Ends::of(problem, axis)), transform_(problem.transform(axis)) {}

    Index node_count() const { return n_ + 1; }
    Interval unknowns() const { return ends_.unknowns(n_); }
    Interval modes() const { return ends_.are_mixed() ? Interval{0, n_} : unknowns(); }

    Status run(Direction direction, R* line) const {
        const TrigType type = ends_.transform_type();
        const bool is_reversed = ends_.are_mixed() && ends_.ends_with_neumann;
        if (direction == Direction::forward) {
            if (ends_.starts_with_neumann) scale_value(line, 2);
            if (ends_.ends_with_neumann) scale_value(line + n_, 2);
            if (is_reversed) reverse_line(n_ + 1, line);
        }
        const Status status = transform_.run_kernel(type, direction, line);
        if (direction == Direction::backward && is_reversed) reverse_line(n_ + 1, line);
        return status;
    }

    // Some columns of a matrix, each of which is a line.
    Status run(Direction direction, Matrix<R> lines, Interval which) const {
        for (Index j = which.first; j < which.end; ++j) {
            if (const Status status = run(direction, lines.column(j))) return status;
        }
        return VTR_PDE_SUCCESS;
    }

private:
    Index n_;
    Ends ends_;
    Transform<R> transform_;
};

// The eigenvalues along an axis, those along x with q h^2 added. An entry of the table is larger by `share`,
// which leaves a small eigenvalue few digits, and on a thin domain none, so the small ones are formed again.
// An entry that differs from this by more than roundings was changed by the caller, and counts as it is.
template <RealElement R>
void read_eigenvalues(const Problem<R>& problem, int axis, R share, R* eigenvalues) {
    // Above this an entry leaves its eigenvalue about six digits, in double precision nine.
    constexpr double small = std::same_as<R, float> ? 0.25 : 1e-6;

    const Index n = problem.intervals(axis);
    const R* const entries = problem.table(axis == 0 ? x_eigenvalues : y_table).first;
    for_each_vector<R>(n + 1,
                       [=](auto at) { at.store(eigenvalues, at.load(entries) - Vec<R>::broadcast(share)); });

    const double h = problem.step(problem.last_axis());
    const double scaled_q = axis == 0 ? problem.q() * h * h : 0;
    const double twice_ratio = 2 * h / problem.step(axis);
    const double angle_step = std::numbers::pi / 2 / double(n);
    const double first_angle = Ends::of(problem, axis).are_mixed() ? angle_step / 2 : 0;
    for (Index k = 0; k <= n; ++k) {
        // The sine in R, because those in single precision take much less time.
        const double root = twice_ratio * std::sin(R(first_angle + double(k) * angle_step));
        const double eigenvalue = root * root + scaled_q;
        if (eigenvalue > small) break;  // they ascend
        const double roundings =
            4 * std::numeric_limits<R>::epsilon() * (share + root * root + std::abs(scaled_q));
        if (std::abs(eigenvalues[k] - eigenvalue) <= roundings) eigenvalues[k] = R(eigenvalue);
    }
}

// What the solve needs to know of the slices of a rectangle...
template <RealElement R>
class RectangleSlices {
public:
    explicit RectangleSlices(const Problem<R>& problem) : problem_(problem), x_(problem, 0) {}

    Index workspace_size() const { return 0; }

    // What the forward and the backward transform together multiply by.
    R round_trip_factor() const { return 2 * R(x_.node_count() - 1); }

    // The places in a slice from the first mode to the last, and the eigenvalue for each.
    Interval modes() const { return x_.modes(); }
    void list_eigenvalues(R* eigenvalues, R* /* workspace */) const {
        read_eigenvalues<R>(problem_, 0, 2, eigenvalues);
    }

    // The eigenvalue of place 0, rounded as the test for a singular problem wants it.
    R lowest_eigenvalue() const { return problem_.table(x_eigenvalues)[0] - 2; }

    Status transform(Direction direction, R* row, R* /* workspace */) const { return x_.run(direction, row); }

private:
    const Problem<R>& problem_;
    LineTransform<R> x_;
};

// ...and the same of a box.
template <RealElement R>
class BoxSlices {
public:
    explicit BoxSlices(const Problem<R>& problem) : problem_(problem), x_(problem, 0), y_(problem, 1) {}

    Index workspace_size() const { return lines_at_once * gathered_pitch(); }

    R round_trip_factor() const { return 4 * R(x_.node_count() - 1) * R(y_.node_count() - 1); }

    // A plane is eliminated as one long row, so that a small box fills its vectors too. The leftovers between
    // the modes come along, with an eigenvalue that can bring no zero pivot.
    Interval modes() const {
        const Index row = x_.node_count();
        return {y_.modes().first * row + x_.modes().first, (y_.modes().end - 1) * row + x_.modes().end};
    }
    void list_eigenvalues(R* eigenvalues, R* workspace) const {
        R* const along_x = eigenvalues;  // in row 0, which is therefore the last to be filled
        R* const along_y = workspace;
        read_eigenvalues<R>(problem_, 0, 1, along_x);
        read_eigenvalues<R>(problem_, 1, 1, along_y);

        const Interval x_modes = x_.modes();
        const Index row = x_.node_count();
        for (Index j = y_.node_count() - 1; j >= 0; --j) {
            for (Index i = 0; i < row; ++i) {
                eigenvalues[j * row + i] = x_modes.has(i) ? along_x[i] + along_y[j] : 1;
            }
        }
    }

    R lowest_eigenvalue() const { return problem_.table(x_eigenvalues)[0] - 2 + problem_.table(y_table)[0]; }

    Status transform(Direction direction, R* values, R* workspace) const {
        const Matrix<R> plane{values, x_.node_count()};
        if (direction == Direction::forward) {
            if (const Status status = x_.run(direction, plane, y_.unknowns())) return status;
            return transform_along_y(direction, plane, workspace);
        }
        if (const Status status = transform_along_y(direction, plane, workspace)) return status;
        return x_.run(direction, plane, y_.unknowns());
    }

private:
    // Lines along y are gathered into the workspace, a cache line of neighbours at a time.
    static constexpr Index lines_at_once = 64 / sizeof(R);
    Index gathered_pitch() const { return round_up(y_.node_count(), Vec<R>::lanes); }

    Status transform_along_y(Direction direction, Matrix<R> plane, R* workspace) const {
        const Matrix<R> gathered{workspace, gathered_pitch()};
        const Interval x_modes = x_.modes();
        for (Index i = x_modes.first; i < x_modes.end; i += lines_at_once) {
            const Index count = std::min(lines_at_once, x_modes.end - i);
            trans::copy<R>(trans::transposed, count, y_.node_count(), 1, plane.block(i, 0), gathered);
            if (const Status status = y_.run(direction, gathered, {0, count})) return status;
            trans::copy<R>(trans::transposed, y_.node_count(), count, 1, gathered, plane.block(i, 0));
        }
        return VTR_PDE_SUCCESS;
    }

    const Problem<R>& problem_;
    LineTransform<R> x_, y_;
};

// The second difference over n intervals, with the halved rows of Neumann ends.
template <RealElement R>
struct SecondDifference {
    Index n;

    Row<R> operator()(Index j) const {
        const R weight = j == 0 || j == n ? 0.5 : 1;
        return {.to_previous = R(j == 0 ? 0 : 1),
                .to_next = R(j == n ? 0 : 1),
                .weight = weight,
                .eigenvalue_factor = weight,
                .shift = 0};
    }
};

template <RealElement R, class Slices>
Status solve_homogeneous(const Problem<R>& problem, const Slices& slices, R* f) {
    using Systems = Elimination<R, SecondDifference<R>>;
    const Index n = problem.intervals(problem.last_axis());
    const Index slice_size = problem.stride(problem.last_axis());
    const Matrix<R> grid{f, slice_size};

    // The transforms and the elimination take turns with the scratch.
    const Index scratch_size = std::max(slices.workspace_size(), Systems::workspace_size(n + 1, slice_size));
    const WorkBuffer<R> work(scratch_size + slice_size);
    if (!work) return problem.fail(VTR_PDE_MESSAGE_MEMORY, VTR_PDE_OUT_OF_MEMORY);
    R* const scratch = work.data();
    R* const eigenvalues = scratch + scratch_size;
    if (!is_mask_in_range(problem)) return problem.fail(VTR_PDE_MESSAGE_MASK_IN_SOLVE, VTR_PDE_BAD_PARAMETER);

    const Interval rows = Ends::of(problem, problem.last_axis()).unknowns(n);
    const auto transform_slices = [&](Direction direction) -> Status {
        for (Index j = rows.first; j < rows.end; ++j) {
            if (const Status status = slices.transform(direction, grid.column(j), scratch)) return status;
        }
        return VTR_PDE_SUCCESS;
    };
    const bool is_all_neumann = problem.integers[VTR_PDE_NEUMANN_MASK] == (1 << side_count(problem)) - 1;
    const bool is_singular = is_all_neumann && problem.counts_as_zero(slices.lowest_eigenvalue());

    if (const Status status = transform_slices(Direction::forward)) return status;

    const Systems systems({n}, grid, slices.round_trip_factor(), scratch);
    Interval regular_modes = slices.modes();
    if (is_singular) {
        if (const Status status = systems.solve_singular_mode(rows)) return status;
        regular_modes.first = 1;
    }
    slices.list_eigenvalues(eigenvalues, scratch);
    if (const Status status = systems.solve(rows, regular_modes, eigenvalues)) return status;

    if (const Status status = transform_slices(Direction::backward)) return status;

    const bool has_warned = is_singular && problem.warn_and_remove_mean(f);
    return has_warned && problem.shape == Shape::rectangle ? VTR_PDE_WARNING : VTR_PDE_SUCCESS;
}

template <RealElement R>
void write_dirichlet_values(const Problem<R>& problem, R* u, const BoundaryValues<R>& boundary) {
    for (int side = 0; side < side_count(problem); ++side) {
        if (condition_of(problem, side) != dirichlet) continue;
        const R* const values = boundary[side];
        Side::of(problem, side).for_each_node([=](Index node, Index place) {
            store(u + node, load(values + place));
        });
    }
}

}  // namespace

template <RealElement R>
Status solve_cartesian(const Problem<R>& problem, R* f, const BoundaryValues<R>& boundary) {
    const Status checked = problem.check_before_solve();
    if (checked < 0) return checked;

    const Status solved = problem.shape == Shape::box
                              ? solve_homogeneous(problem, BoxSlices(problem), f)
                              : solve_homogeneous(problem, RectangleSlices(problem), f);
    if (solved < 0) return solved;
    write_dirichlet_values(problem, f, boundary);
    return std::max(checked, solved);
}

template Status solve_cartesian(const Problem<float>&, float*, const BoundaryValues<float>&);
template Status solve_cartesian(const Problem<double>&, double*, const BoundaryValues<double>&);

}  // namespace vtr::pde
