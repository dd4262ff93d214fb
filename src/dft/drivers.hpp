// The drivers compute whole transforms of a planned node on the calling thread. Their pointers have the
// offsets added already.
#pragma once

#include "dft/passes.hpp"

namespace vtr::dft {

// `count` transforms with the strides and distances of the node. With separate parts, `in` and `out` address
// two pointers each.
struct BatchCall {
    const void* in;
    void* out;
    Strides output_strides;  // a transform in place may have only those of the input
    Index count;
    void* work;
};

// One plane with strides of the caller's choice, which count the elements of their side.
struct PlaneCall {
    const void* in;
    void* out;
    Index input_strides[2];
    Index output_strides[2];
    void* work;
};

template <RealElement R>
struct Drivers {
    static Status complex_batch(const Node* head, Direction direction, const BatchCall& call);
    static Status complex_plane(const Node* head, PlaneLines lines, const PlaneCall& call);

    // The spectrum is packed if its elements are reals, and else interleaved.
    static Status real_batch(const Node* head, Direction direction, Elements spectrum, const BatchCall& call);
    static Status real_plane(const Node* head, Direction direction, Elements spectrum, const PlaneCall& call);

    // The planes of a share of real data with an interleaved spectrum.
    static Status real_planes(Direction direction, const Array<R>& in, const Array<R>& out, Index share,
                              void* work);
};

}  // namespace vtr::dft
