// From the pointers that a compute function is called with to the first elements of its input and its output.
#pragma once

#include "dft/node.hpp"

namespace vtr::dft {

template <RealElement R>
struct Operands {
    R* in;
    R* out;
};

// Interleaved complex data, or one of the two arrays of separate parts; an element has so many reals.
template <RealElement R>
Operands<R> complex_operands(const Node* node, void* in, void* out, Index element_reals = 2) {
    R* first_input = static_cast<R*>(in) + element_reals * node->input_offset;
    if (is_in_place(node)) return {first_input, first_input};
    return {first_input, static_cast<R*>(out) + element_reals * node->output_offset};
}

// Each side is an array of two pointers, as line computes and drivers take it.
template <RealElement R>
struct SeparateOperands {
    R* in[2];
    R* out[2];
};

template <RealElement R>
SeparateOperands<R> separate_operands(const Node* node, void* re_in, void* im_in, void* re_out,
                                      void* im_out) {
    const Operands<R> re = complex_operands<R>(node, re_in, re_out, 1);
    const Operands<R> im = complex_operands<R>(node, im_in, im_out, 1);
    return {.in = {re.in, im.in}, .out = {re.out, im.out}};
}

// Real data and its spectrum, whose elements have so many reals. In place a packed spectrum lies where the
// signal does, while an interleaved one has its own offset.
template <RealElement R>
Operands<R> real_operands(const Node* node, Direction direction, void* in, void* out, Index spectrum_reals) {
    const bool forward = direction == Direction::forward;
    R* first_input = static_cast<R*>(in) + (forward ? 1 : spectrum_reals) * node->input_offset;
    if (is_in_place(node) && spectrum_reals == 1) return {first_input, first_input};
    R* output_array = static_cast<R*>(is_in_place(node) ? in : out);
    return {first_input, output_array + (forward ? spectrum_reals : 1) * node->output_offset};
}

}  // namespace vtr::dft
