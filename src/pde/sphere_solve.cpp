// The solve of a problem on a sphere: the inner rows are transformed along the longitude, and the modes are
// eliminated along the polar angle. Rows 0 and ny are edges, where u = 0, unless they are poles. A pole is a
// single point, so u is constant along its row, and only mode 0 of a periodic problem has an unknown there.
#include <limits>

#include "common/work_buffer.hpp"
#include "pde/elimination.hpp"
#include "pde/lines.hpp"
#include "pde/sphere.hpp"

namespace vtr::pde {
namespace {

// Between the nx + 1 nodes of a row and its modes. There and back multiplies by 2 nx.
//
// A patch has the sine transform, with the modes at 1 to nx - 1. A periodic row is split in place into its
// even part, for the cosine transform, and its odd part, for the sine transform. With p = nx / 2:
//
//     place          0     1 ... p - 1     p     p + 1 ... nx - 1
//     frequency      0     1 ... p - 1     p       1  ...  p - 1
//                    \------ cosines ------/     \--- sines ----/
template <RealElement R>
class RowTransform {
public:
    explicit RowTransform(const Problem<R>& problem)
        : nx_(problem.intervals(0)),
          is_periodic_(problem.shape == Shape::periodic_sphere),
          sines_(problem.transform(0)),
          cosines_(problem.transform(is_periodic_ ? 1 : 0)) {}

    Index frequency_at(Index place) const {
        return is_periodic_ && place > nx_ / 2 ? place - nx_ / 2 : place;
    }

    Status forward(R* row) const {
        if (!is_periodic_) return sines_.run_kernel(TrigType::sine, Direction::forward, row);
        form_sums_and_differences(row);
        scale_value(row, 2);  // these two nodes are their own mirror images
        scale_value(row + nx_ / 2, 2);
        return transform_both_parts(row);
    }

    Status backward(R* row) const {
        if (!is_periodic_) {
            store(row + nx_, 0);
            return sines_.run_kernel(TrigType::sine, Direction::backward, row);
        }
        if (const Status status = transform_both_parts(row)) return status;
        form_sums_and_differences(row);
        store(row + nx_, load(row));
        return VTR_PDE_SUCCESS;
    }

private:
    // Of nodes i and nx - i. This both splits a row and joins its parts.
    void form_sums_and_differences(R* row) const {
        for_each_mirrored_pair(nx_ - 1, row + 1,
                               [](auto, Vec<R> a, Vec<R> b) { return VecPair<R>{a + b, a - b}; });
    }

    // Both kernels are their own inverses. The odd part lies reversed, which only turns the signs of some
    // modes.
    Status transform_both_parts(R* row) const {
        R* const middle = row + nx_ / 2;
        const R last_of_even_part = load(middle);  // the sine kernel clears this place
        if (const Status status = sines_.run_kernel(TrigType::sine, Direction::forward, middle)) {
            return status;
        }
        store(middle, last_of_even_part);
        return cosines_.run_kernel(TrigType::cosine, Direction::forward, row);
    }

    Index nx_;
    bool is_periodic_;
    Transform<R> sines_;
    Transform<R> cosines_;  // used only if periodic
};

// The cap around a pole reaches half a step, so its area is an eighth of that of the next row.
template <RealElement R>
constexpr R share_of_pole = R(1) / 8;

// The rows along the polar angle. Rows 0 and n are asked for only where they are poles.
template <RealElement R>
struct PolarDifference {
    Index n;
    Entries<R> sines;
    R q;  // as the commit has scaled it

    R coupling(Index j) const { return j == 0 || j > n ? 0 : (sines[j - 1] + sines[j]) / 2; }

    Row<R> operator()(Index j) const {
        const bool is_at_pole = j == 0 || j == n;
        const Index next_to_pole = j == 0 ? 1 : n - 1;
        const R weight = is_at_pole ? share_of_pole<R> * sines[next_to_pole] : sines[j];
        return {.to_previous = coupling(j),
                .to_next = coupling(j + 1),
                .weight = weight,
                .eigenvalue_factor = is_at_pole ? 0 : 1 / weight,
                .shift = q * weight};
    }
};

// Whether row j, the first or the last, is a pole and not an edge.
template <RealElement R>
bool is_pole(const Problem<R>& problem, Index j) {
    if (problem.shape != Shape::periodic_sphere || problem.intervals(1) == 1) return false;
    if (problem.integers[VTR_PDE_IS_BAND] == 0) return true;

    // An angle that stands for pi has been rounded several times, so its sine is not 0. It stays a pole when
    // the caller lowers the tolerance for the sake of a small q.
    constexpr R sine_of_rounded_pi = 16 * std::numeric_limits<R>::epsilon();
    const R sine = problem.table(y_table)[j];
    return problem.counts_as_zero(sine) || std::abs(sine) <= sine_of_rounded_pi;
}

// The rows in which mode 0 is unknown: the inner ones, and the poles.
template <RealElement R>
Interval rows_with_poles(const Problem<R>& problem) {
    const Index ny = problem.intervals(1);
    return {is_pole(problem, 0) ? 0 : 1, is_pole(problem, ny) ? ny + 1 : ny};
}

// `grid` has the modes of the inner rows. Leaves those of the solution, and mode 0 in the rows of poles.
template <RealElement R>
Status eliminate(const Problem<R>& problem, Matrix<R> grid, const R* eigenvalues, R* workspace) {
    const Index nx = problem.intervals(0);
    const Index ny = problem.intervals(1);
    const Interval rows_of_mode_0 = rows_with_poles(problem);
    const bool is_singular = rows_of_mode_0.size() == ny + 1 && problem.counts_as_zero(problem.q());
    const auto systems_for = [&](R q) {
        const PolarDifference<R> difference{.n = ny, .sines = problem.table(y_table), .q = q};
        return Elimination(difference, grid, 2 * R(nx), workspace);
    };

    if (const Status status = systems_for(problem.q()).solve({1, ny}, {1, nx}, eigenvalues)) return status;
    if (problem.shape != Shape::periodic_sphere) return VTR_PDE_SUCCESS;

    // The commit has multiplied f by a sine of 0 at a pole, which therefore borrows from the next row.
    if (rows_of_mode_0.has(0)) grid.set(0, 0, share_of_pole<R> * grid(0, 1));
    if (rows_of_mode_0.has(ny)) grid.set(0, ny, share_of_pole<R> * grid(0, ny - 1));
    if (is_singular) return systems_for(0).solve_singular_mode(rows_of_mode_0);
    return systems_for(problem.q()).solve(rows_of_mode_0, {0, 1}, eigenvalues);
}

template <RealElement R>
Status solve_checked(const Problem<R>& problem, R* f) {
    const Index nx = problem.intervals(0);
    const Index ny = problem.intervals(1);
    const Matrix<R> grid{f, nx + 1};
    const RowTransform<R> transform(problem);

    const Index scratch_size = Elimination<R, PolarDifference<R>>::workspace_size(ny + 1, nx);
    const WorkBuffer<R> work(scratch_size + nx);
    if (!work) return problem.fail(VTR_PDE_MESSAGE_SPHERE_MEMORY, VTR_PDE_OUT_OF_MEMORY);
    R* const eigenvalues = work.data() + scratch_size;
    const Entries<R> by_frequency = problem.table(x_eigenvalues);
    for (Index place = 0; place < nx; ++place) {
        eigenvalues[place] = by_frequency[transform.frequency_at(place)];
    }

    for (Index j = 1; j < ny; ++j) {
        if (const Status status = transform.forward(grid.column(j))) return status;
    }
    if (const Status status = eliminate(problem, grid, eigenvalues, work.data())) return status;
    for (Index j = 1; j < ny; ++j) {
        if (const Status status = transform.backward(grid.column(j))) return status;
    }
    for (const Index j : {Index{0}, ny}) {
        fill_line(nx + 1, grid.column(j), is_pole(problem, j) ? grid(0, j) : R(0));
    }

    const bool loses_mean = problem.shape == Shape::periodic_sphere && problem.counts_as_zero(problem.q());
    const bool has_warned = loses_mean && problem.warn_and_remove_mean(f);
    return has_warned ? VTR_PDE_WARNING : VTR_PDE_SUCCESS;
}

}  // namespace

template <RealElement R>
Status solve_sphere(const Problem<R>& problem, R* f) {
    const Status checked = problem.check_before_solve();
    if (checked < 0) return checked;
    const Status solved = solve_checked(problem, f);
    return solved < 0 ? solved : std::max(checked, solved);
}

template Status solve_sphere(const Problem<float>&, float*);
template Status solve_sphere(const Problem<double>&, double*);

}  // namespace vtr::pde
