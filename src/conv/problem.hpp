// What one execution has to compute, once its arguments have passed their checks, and the methods that do it.
// Throughout this folder D is the type of the data and A that of the arithmetic.
//
//     execute.cpp          from a task and its arguments to a Problem
//     direct.cpp           the direct method turns every problem into a correlation, for the kernels of
//                          direct_line.cpp (rank 1) and direct_grid.cpp (higher ranks)
//     automatic.cpp        the other modes choose between direct sums and transforms
//     transform_line.cpp   the transform method turns the problem into a convolution; at rank 1 in sections,
//     transform_grid.cpp   at higher ranks as a whole
#pragma once

#include "conv/array.hpp"

namespace vtr::conv {

using Status = vtr_conv_status;

enum class Job { convolution, correlation };

// The positions of the outputs along one dimension.
struct Window {
    Index start, decimation;

    Index position(Index k) const { return start + k * decimation; }

    // The positions from that of the first of some outputs to that of the last.
    Interval span(Interval outputs) const { return {position(outputs.first), position(outputs.end - 1) + 1}; }
};

template <Element D>
struct Problem {
    Job job;
    Array<const D> x, y;
    Array<D> z;
    std::array<Window, VTR_CONV_MAX_RANK> windows;

    int rank() const { return z.rank; }

    // A convolution is the correlation with a reversed x, and the other way round; only the positions are
    // counted from another place.
    void turn_into(Job wanted) {
        if (job == wanted) return;
        job = wanted;
        x.reverse();
        for (int d = 0; d < rank(); ++d) {
            const Index shift = x.lengths[d] - 1;
            windows[d].start += wanted == Job::convolution ? shift : -shift;
        }
    }

    // Makes x the input with fewer elements. Only a convolution allows that.
    void put_shorter_input_first() {
        if (x.count() > y.count()) std::swap(x, y);
    }
};

// The methods. Each may change the problem into another with the same result, and leaves z untouched when it
// fails.
template <Element D, Element A>
Status compute_directly(Problem<D>& problem);
template <Element D, Element A>
Status compute_by_faster_method(Problem<D>& problem);
template <Element D, Element A>
Status compute_line_by_transforms(Problem<D>& problem);
template <Element D, Element A>
Status compute_grid_by_transforms(Problem<D>& problem);

// The kernels of the direct method; the problem is a correlation. At rank 1 the order of the additions
// depends on the job that the caller has asked for.
template <Element D, Element A>
void correlate_line(const Problem<D>& problem, Job asked_for);
template <Element D, Element A>
void correlate_grid(const Problem<D>& problem);

// What correlate_grid costs, counted in terms that go side by side. For an x that is the smaller input.
template <Element D, Element A>
double cost_of_grid_correlation(const Problem<D>& problem);

// X(D, A) for all pairs.
// clang-format off
#define VTR_FOR_DATA_AND_ARITHMETIC(X)   \
    X(double, double)                    \
    X(float, double)                     \
    X(float, float)                      \
    X(Complex<double>, Complex<double>)  \
    X(Complex<float>, Complex<double>)   \
    X(Complex<float>, Complex<float>)
// clang-format on

}  // namespace vtr::conv
