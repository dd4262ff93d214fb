// The line runner on a record's line computes.
#include "dft/lines.hpp"

#include "dft/short_lines.hpp"

namespace vtr::dft {

template <RealElement R>
Status LineRunner<R>::run(const Line<R>& in, const Line<R>& out, Axis lines, const LineCall& call) {
    if (lines.count < 1) return VTR_DFT_SUCCESS;
    if (!call.compute) return VTR_DFT_INTERNAL_ERROR;
    if (in.length <= longest_short_line && in.is_interleaved() && out.is_interleaved()) {
        // If the compute is recognised as the library's own for this length, all lines are done
        // together without calling it. The scale must then be read from the record here.
        if (const std::optional<Direction> direction = direction_of_own_line<R>(call.compute, in.length)) {
            transform_short_lines(in, out, lines, *direction, scale_of<R>(call.record, *direction));
            return VTR_DFT_SUCCESS;
        }
    }
    return run(in, out, lines, [call](const void* from, void* to, Index) {
        return call.compute(from, to, call.record, call.work);
    });
}

template <RealElement R>
Status LineRunner<R>::run(const Line<R>& in, const Line<R>& out, Axes& axes, const LineCall& call) {
    // The densest axis becomes the inner run, so that neighbouring lines can share a block. This
    // uses up part of the caller's axes.
    const Axis neighbours = axes.take_densest();
    return axes.for_each_position([&](Index input_offset, Index output_offset) {
        return run(in.shifted(input_offset), out.shifted(output_offset), neighbours, call);
    });
}

template <RealElement R>
bool LineRunner<R>::grow(Index reals) {
    if (large_scratch_.emplace(reals)) {
        capacity_ = reals;
        return true;
    }
    // scratch_row asks only whether a large buffer is present, not whether it has memory. An empty
    // one must go, and the capacity must fall back to the small area with it.
    large_scratch_.reset();
    capacity_ = small_scratch_reals;
    return false;
}

template class LineRunner<float>;
template class LineRunner<double>;

}  // namespace vtr::dft
