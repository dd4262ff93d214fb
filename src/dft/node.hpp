// The node of <vtr/dft/node.h> as templates read it: a field by precision and direction, and the few
// questions that every floor asks of a record.
//
//     create --> commit --> a node algorithm takes the whole transform              (algorithms/)
//                      \--> libvtr_core chains the records --> planner.cpp gives each its line computes
//     compute --> dispatch.cpp --> drivers --> passes --> the line runner (lines.hpp) --> line computes
#pragma once

#include <vtr/dft.h>

#include "fft/fft.hpp"

namespace vtr::dft {

using Node = vtr_dft_node;
using Status = vtr_dft_status;
using LineCompute = vtr_dft_line;

inline constexpr int32_t node_signature = 0x544644;  // "DFT"
inline constexpr int32_t default_config_word_4 = 53;

// The short cuts that the planner allows a dispatcher, in `flags`.
enum Flag : uint32_t {
    is_one_line = 1,         // one contiguous line on one thread
    calls_plane_driver = 2,  // one plane, and the whole workspace is the call's
    calls_line = 4,          // one line, and the whole workspace is the call's
};

template <RealElement R>
inline constexpr int32_t precision_code =
    std::same_as<R, float> ? VTR_DFT_SINGLE_PRECISION : VTR_DFT_DOUBLE_PRECISION;

// The member s or d of a field that exists in both precisions.
template <RealElement R, class Field>
auto& in_precision(Field& field) {
    if constexpr (std::same_as<R, float>) {
        return field.s;
    } else {
        return field.d;
    }
}

// The member forward or backward of that.
template <RealElement R, class Field>
auto& in_direction(Field& field, Direction direction) {
    auto& pair = in_precision<R>(field);
    return direction == Direction::forward ? pair.forward : pair.backward;
}

template <RealElement R>
R scale_of(const Node* record, Direction direction) {
    const bool forward = direction == Direction::forward;
    if constexpr (std::same_as<R, float>) {
        return forward ? record->forward_scale_s : record->backward_scale_s;
    } else {
        return forward ? record->forward_scale_d : record->backward_scale_d;
    }
}

inline bool is_in_place(const Node* node) { return node->placement == VTR_DFT_IN_PLACE; }
inline bool is_real(const Node* node) { return node->domain == VTR_DFT_REAL_DOMAIN; }
inline bool is_unscaled(const Node* node) { return node->forward_scale == 1 && node->backward_scale == 1; }
inline bool has_unit_strides(const Node* node) {
    return node->first_input_stride == 1 && node->first_output_stride == 1;
}
inline bool has_separate_parts(const Node* node) {
    return !is_real(node) && node->complex_storage == VTR_DFT_SEPARATE_PARTS;
}
inline bool has_interleaved_spectrum(const Node* node) {
    return node->conjugate_even_storage == VTR_DFT_INTERLEAVED;
}

// The reals in one element of the spectrum of real data, as its strides and offsets count them.
inline Index reals_per_spectrum_element(const Node* node) { return has_interleaved_spectrum(node) ? 2 : 1; }

// How the caller holds the spectrum of a real line. Interleaved complex numbers lie as the CCS format does.
inline fft::Layout spectrum_layout(const Node* record) {
    if (has_interleaved_spectrum(record)) return fft::Layout::ccs;
    if (record->packed_format == VTR_DFT_PACK_FORMAT) return fft::Layout::packed;
    if (record->packed_format == VTR_DFT_PERMUTED_FORMAT) return fft::Layout::permuted;
    return fft::Layout::ccs;
}

// Out of place, a backward transform of several dimensions parks its half-done rows in the output, which has
// no room for the two zeros of the CCS layout. So there the backward line computes read the permuted one.
inline bool reads_compact_spectrum(const Node* record) {
    return record->working_rank > 1 && !is_in_place(record) && spectrum_layout(record) == fft::Layout::ccs;
}

// How the record's backward line compute reads a spectrum.
inline fft::Layout backward_line_layout(const Node* record) {
    return reads_compact_spectrum(record) ? fft::Layout::permuted : spectrum_layout(record);
}

inline Status status_from(fft::Status status) {
    if (status == fft::FFT_STATUS_OK) return VTR_DFT_SUCCESS;
    return status == fft::FFT_STATUS_NO_MEMORY ? VTR_DFT_OUT_OF_MEMORY : VTR_DFT_INTERNAL_ERROR;
}

// Takes away the compute functions, and frees nothing.
inline void mark_uncommitted(Node* node) {
    node->commit_status = VTR_DFT_UNCOMMITTED;
    node->forward_compute = nullptr;
    node->backward_compute = nullptr;
    node->flags &= ~is_one_line;
}

// The one place that installs compute functions.
inline void mark_committed(Node* node, vtr_dft_compute forward, vtr_dft_compute backward) {
    node->forward_compute = forward;
    node->backward_compute = backward;
    node->data_pointer_count = (is_in_place(node) ? 1 : 2) * (has_separate_parts(node) ? 2 : 1);
    node->commit_status = VTR_DFT_COMMITTED;
}

// What a copy takes from its source, and a record from its head.
void copy_settings(const Node* from, Node* to);

// The first two methods.
Status commit(Node* node);
Status recommit(Node* node);

// Lengths are not tested when a descriptor is made, so their products may overflow.
inline Index wrapping_product(Index a, Index b) { return Index(uint64_t(a) * uint64_t(b)); }

struct DestroyNode {
    void operator()(Node* node) const { node->destroy(node); }
};
using OwnedNode = std::unique_ptr<Node, DestroyNode>;

}  // namespace vtr::dft
