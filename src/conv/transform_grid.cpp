// The transform method at ranks 2 to 7. Both inputs are laid into grids of zeros and transformed in place,
// the spectra are multiplied and transformed back, and the window is copied out. So z is written only after x
// and y have been read.
#include <vtr/dft.h>

#include <cstring>

#include "conv/cyclic.hpp"
#include "dft/core_functions.hpp"
#include "fft/arrays.hpp"

namespace vtr::conv {
namespace {

// How a grid of A lies in memory, before and after its transform. The spectrum of n reals is n / 2 + 1
// complex numbers, so a row of reals has room for one or two more.
template <Element A>
struct Grid {
    using C = Complex<RealOf<A>>;

    int rank;
    Indices lengths;

    Array<C> spectrum(A* memory) const {
        Indices stored = lengths;
        if (!is_complex<A>) stored[0] = lengths[0] / 2 + 1;
        return Array<C>::dense(reinterpret_cast<C*>(memory), rank, stored);
    }

    // With the spare reals.
    Array<A> values(A* memory) const {
        Indices stored = lengths;
        if (!is_complex<A>) stored[0] = 2 * (lengths[0] / 2 + 1);
        return Array<A>::dense(memory, rank, stored);
    }

    Index elements_in_memory() const { return values(nullptr).count(); }
    Index points() const { return Array<A>::dense(nullptr, rank, lengths).count(); }
};

// The transforms of one grid, with the descriptor that they need.
template <Element A>
class GridTransform {
public:
    explicit GridTransform(const Grid<A>& grid) : grid_(grid) {}
    ~GridTransform() {
        if (node_) node_->destroy(node_);
    }
    GridTransform(const GridTransform&) = delete;
    GridTransform& operator=(const GridTransform&) = delete;

    // In place; the backward transform undoes the forward one. False if it has failed.
    bool run(Direction direction, A* memory) {
        if (!node_ && !create()) return false;
        // A descriptor of reals serves one direction, because its two sides have different strides.
        const bool is_ready = committed_for_ && (is_complex<A> || committed_for_ == direction);
        if (!is_ready && !commit(direction)) return false;
        const vtr_dft_compute compute =
            direction == Direction::forward ? node_->forward_compute : node_->backward_compute;
        return compute(node_, memory, nullptr, nullptr, nullptr) == VTR_DFT_SUCCESS;
    }

private:
    using OffsetAndStrides = std::array<vtr_int, 1 + VTR_CONV_MAX_RANK>;

    static OffsetAndStrides without_offset(const Indices& strides) {
        OffsetAndStrides all{};
        std::copy(strides.begin(), strides.end(), all.begin() + 1);
        return all;
    }

    bool create() {
        constexpr std::array create_in_precision{vtr_dft_dfti_create_srmd, vtr_dft_dfti_create_drmd,
                                                 vtr_dft_dfti_create_scmd, vtr_dft_dfti_create_dcmd};
        if (create_in_precision[precision_index<A>](&node_, grid_.rank, grid_.lengths.data()) !=
            VTR_DFT_SUCCESS)
            return false;
        dft::dft_call_bless_node_omp(node_);
        if (!is_complex<A>) node_->conjugate_even_storage = VTR_DFT_INTERLEAVED;
        return true;
    }

    bool commit(Direction direction) {
        const OffsetAndStrides of_values = without_offset(grid_.values(nullptr).strides);
        const OffsetAndStrides of_spectrum = without_offset(grid_.spectrum(nullptr).strides);
        const bool is_forward = direction == Direction::forward;
        const vtr_dft_methods& methods = *node_->methods;
        methods.set_input_strides(node_, is_forward ? of_values.data() : of_spectrum.data());
        methods.set_output_strides(node_, is_forward ? of_spectrum.data() : of_values.data());
        methods.set_scale(node_, 1.0 / grid_.points(), VTR_DFT_BACKWARD);
        committed_for_ = direction;
        return methods.commit(node_) == VTR_DFT_SUCCESS;
    }

    const Grid<A>& grid_;
    vtr_dft_node* node_ = nullptr;
    std::optional<Direction> committed_for_;
};

template <Element D, Element A>
Grid<A> grid_for(const Problem<D>& problem) {
    // Lengths of whole vectors pay for a line. Here each element more is multiplied by all the other lengths.
    constexpr Index length_factor = 2;
    Grid<A> grid{.rank = problem.rank(), .lengths = {}};
    for (int d = 0; d < grid.rank; ++d) {
        const Interval positions = problem.windows[d].span({0, problem.z.lengths[d]});
        const Index shortest = shortest_cycle(problem.x.lengths[d], problem.y.lengths[d], positions);
        grid.lengths[d] = fast_length(shortest, length_factor);
    }
    return grid;
}

template <Element D, Element A>
void extend_by_zeros(const Array<const D>& input, const Array<A>& values) {
    std::memset(values.first, 0, values.count() * sizeof(A));
    copy_array(input, values);
}

// The outputs among all positions.
template <Element D, Element A>
Array<const A> window_of(const Problem<D>& problem, Array<const A> result) {
    for (int d = 0; d < problem.rank(); ++d) {
        result.first += problem.windows[d].start * result.strides[d];
        result.lengths[d] = problem.z.lengths[d];
        if (result.lengths[d] > 1) result.strides[d] *= problem.windows[d].decimation;
    }
    return result;
}

}  // namespace

template <Element D, Element A>
Status compute_grid_by_transforms(Problem<D>& problem) {
    problem.turn_into(Job::convolution);
    const Grid<A> grid = grid_for<D, A>(problem);
    const WorkBuffer<A> x_memory(grid.elements_in_memory());
    const WorkBuffer<A> y_memory(grid.elements_in_memory());
    if (!x_memory || !y_memory) return VTR_CONV_NO_WORK_MEMORY;
    A* const x = x_memory.data();
    A* const y = y_memory.data();

    GridTransform<A> transform(grid);
    extend_by_zeros(problem.x, grid.values(x));
    if (!transform.run(Direction::forward, x)) return VTR_CONV_TRANSFORM_FAILED;
    extend_by_zeros(problem.y, grid.values(y));
    if (!transform.run(Direction::forward, y)) return VTR_CONV_TRANSFORM_FAILED;

    fft::multiply_into(grid.spectrum(x).first, grid.spectrum(y).first, grid.spectrum(y).count());
    if (!transform.run(Direction::backward, y)) return VTR_CONV_TRANSFORM_FAILED;

    copy_array(window_of<D, A>(problem, grid.values(y)), problem.z);
    return VTR_CONV_SUCCESS;
}

#define INSTANTIATE(D, A) template Status compute_grid_by_transforms<D, A>(Problem<D>&);
VTR_FOR_DATA_AND_ARITHMETIC(INSTANTIATE)

}  // namespace vtr::conv
