// The general plans: a record gets a spec of src/fft for its length, made without scaling, and line computes
// that run the spec and then multiply by the record's scale. A plan that fails leaves the record as it was.
#pragma once

#include <bit>

#include "dft/node.hpp"

namespace vtr::dft {

// Whether the planner makes a spec of this length.
template <RealElement R>
bool is_within_spec_limits(Index n) {
    const int highest_order = (std::has_single_bit(uint64_t(n)) ? 26 : 24) + std::same_as<R, float>;
    return uint64_t(n) <= uint64_t{1} << highest_order;
}

// The operations on the specs of any length for one kind of data.
template <RealElement R, fft::Data D>
using Specs = fft::SpecsByLength<R, D>;

template <RealElement R, fft::Data D>
struct FreeSpec {
    void operator()(fft::Spec* spec) const { Specs<R, D>::free(spec); }
};

// A spec that is not yet attached to a node.
template <RealElement R, fft::Data D>
struct OwnedSpec {
    std::unique_ptr<fft::Spec, FreeSpec<R, D>> spec;
    Index work_bytes = 0;

    // For n below 2^31.
    Status create(Index n, fft::Scaling scaling = fft::FFT_SCALE_NONE) {
        fft::Spec* made = nullptr;
        if (const fft::Status status = Specs<R, D>::create(&made, int32_t(n), scaling, 0)) {
            return status_from(status);
        }
        spec.reset(made);
        return status_from(Specs<R, D>::get_buffer_size(made, &work_bytes));
    }
};

template <RealElement R, fft::Data D>
struct GeneralPlan {
    // For the record's first_length. VTR_DFT_TOO_LONG beyond the limits.
    static Status make(Node* record);

    // Hands the record the spec and the line computes, and raises its work_size to what they need.
    static void attach(Node* record, OwnedSpec<R, D> made);

    static Status forward(const void* in, void* out, const Node* record, void* work);
    static Status backward(const void* in, void* out, const Node* record, void* work);
};

// Those of all kinds and of both precisions.
void free_specs(Node* record);

// Bluestein's convolution as the plan of a complex line of 2 <= n < 2^29 values. It takes its memory for each
// line, and needs no work area.
template <RealElement R>
Status make_bluestein_plan(Node* record);

// A scale of one touches nothing; one of zero multiplies like any other.
template <RealElement R>
void scale_reals(R scale, void* data, Index count) {
    if (scale == 1) return;
    R* x = static_cast<R*>(data);
    for_each_vector<R>(count, [=](auto at) { at.store(x, at.load(x) * scale); });
}

}  // namespace vtr::dft
