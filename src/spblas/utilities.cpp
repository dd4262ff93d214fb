// The routines of <vtr/spblas/utilities.h>: sums of the partial results of threads, and operations on
// scalars.
#include <vtr/spblas/utilities.h>

#include "blas/level1/elementwise.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

template <Element T>
void add_vector(Index n, const T* w, T* y) {
    // Each call is a full pass over y, so adding k partial results loads and stores every element
    // of y k times.
    for_each_vector<T>(n, [=](auto at) { at.store(y, at.load(y) + at.load(w)); });
}

// The first thread has written into y itself, so there is one partial result less than there are threads.
template <Element T>
void add_partial_results(Interval elements, Index threads, Matrix<const T> partial_results, T* y) {
    // The interval is zero-based and half-open. An empty or reversed one leaves y as it is.
    if (elements.size() < 1) return;
    for (Index t = 0; t < threads - 1; ++t) {
        // Column t of the partial results is added over the given rows only, with the same offset
        // in w and y. With 4 threads the columns are 0, 1 and 2; with one thread nothing is added.
        add_vector(elements.size(), partial_results.at(elements.first, t), y + elements.first);
    }
}

template <Element T>
void add_lower_partial_results(Index threads, Index n, Index first, const T* const* partial_results, T* y) {
    // Here y already points to the block that is to be summed, so only the partial results are
    // offset. `first` counts from 1, since t - 1 is used as an index.
    if (n < 1) return;
    // With threads = 4, first = 2 and n = 10, this adds partial_results[1] + 10 and
    // partial_results[2] + 10. If `first` equals `threads`, nothing is added.
    for (Index t = first; t < threads; ++t) add_vector(n, partial_results[t - 1] + (first - 1) * n, y);
}

template <Element T>
void add_upper_partial_results(Index n, Index stride, Index count, const T* const* partial_results, T* y) {
    if (n < 1) return;
    // The offset shrinks as t grows: with count = 3 and stride = 10, the offsets for t = 1, 2, 3
    // are 20, 10 and 0. partial_results[0] is not read.
    for (Index t = 1; t <= count; ++t) add_vector(n, partial_results[t] + (count - t) * stride, y);
}

}  // namespace
}  // namespace vtr::sparse

using namespace vtr;
using namespace vtr::sparse;

#pragma GCC diagnostic ignored "-Wunused-parameter"

// split_par receives a one-based inclusive range, so 3 to 5 becomes the interval {2, 5}. ones and
// neones touch a single element, and zerocheck sets the flag to 1 for a value that is not zero.
#define DEFINE(start, p, T, I)                                                           \
    void start##p##split_par(VTR_SPLIT_PARAMETERS(T, I)) {                               \
        add_partial_results<T>({Index{*first} - 1, *last}, *threads, {w, *ld}, y);       \
    }                                                                                    \
    void start##p##split_syml_par(VTR_SPLIT_SYML_PARAMETERS(T, I)) {                     \
        add_lower_partial_results(*threads, *n, *first, w, y);                           \
    }                                                                                    \
    void start##p##split_symu_par(VTR_SPLIT_SYMU_PARAMETERS(T, I)) {                     \
        add_upper_partial_results(*n, *stride, *count, w, y);                            \
    }                                                                                    \
    void start##p##zeros(T* x, const I* n) { blas::apply_beta<T>(*n, zero<T>, {x, 1}); } \
    void start##p##ones(T* x) { store(x, one<T>); }                                      \
    void start##p##neones(T* x) { store(x, zero<T> - load(x)); }                         \
    void start##p##zerocheck(const T* x, I* flag) { *flag = !is_zero(load(x)); }
VTR_FOR_SPARSE_TYPES(DEFINE)
