// The frame of the direct method: it turns the problem into a correlation, packs scattered inputs where that
// pays, and calls a kernel. The kernels choose their order of additions by the strides that they see, so
// the tests for a copy decide on last bits too, and are no tuning constants.
#include "conv/problem.hpp"

namespace vtr::conv {
namespace {

// Above rank 1 the stride of dimension 0 is not looked at.
template <Element D>
bool counts_as_dense(const Array<const D>& input) {
    if (input.rank == 1) return input.strides[0] == 1;
    const Indices dense_strides = Array<const D>::dense(nullptr, input.rank, input.lengths).strides;
    for (int d = 1; d < input.rank; ++d) {
        if (input.strides[d] != dense_strides[d]) return false;
    }
    return true;
}

}  // namespace

template <Element D, Element A>
Status compute_directly(Problem<D>& problem) {
    const Job asked_for = problem.job;
    if (asked_for == Job::convolution) problem.put_shorter_input_first();
    problem.turn_into(Job::correlation);

    // An element of y is used up to nz nx / ny times, and one of x up to nz ny / nx times.
    const Index nx = problem.x.count();
    const Index ny = problem.y.count();
    const Index nz = problem.z.count();
    bool pack_x, pack_y;
    if (asked_for == Job::convolution) {
        pack_x = true;
        pack_y = saturated_product(nz, nx) > saturated_product(2, ny) && !counts_as_dense(problem.y);
    } else {
        const bool pays = saturated_product(nz, nx) >= saturated_product(2, ny) &&
                          saturated_product(nz, ny) >= saturated_product(2, nx);
        pack_x = pays && !counts_as_dense(problem.x);
        pack_y = pays && !counts_as_dense(problem.y);
    }

    DenseCopy<D> x_copy, y_copy;
    if (pack_x && !x_copy.replace(problem.x)) return VTR_CONV_NO_WORK_MEMORY;
    if (pack_y && !y_copy.replace(problem.y)) return VTR_CONV_NO_WORK_MEMORY;

    if (problem.rank() == 1) {
        correlate_line<D, A>(problem, asked_for);
    } else {
        correlate_grid<D, A>(problem);
    }
    return VTR_CONV_SUCCESS;
}

#define INSTANTIATE(D, A) template Status compute_directly<D, A>(Problem<D>&);
VTR_FOR_DATA_AND_ARITHMETIC(INSTANTIATE)

}  // namespace vtr::conv
