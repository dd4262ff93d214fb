// The older descriptor. This library only makes it; nothing here computes with it.
#include <vtr/service.h>

#include "dft/node.hpp"

using namespace vtr;
using namespace vtr::dft;

namespace {

// Only the first record gets these. In the others the same fields stay zero from the allocation.
void set_default_settings(vtr_dft_legacy_descriptor& first) {
    first.commit_status = VTR_DFT_UNCOMMITTED;
    first.transform_count = 1;
    first.complex_storage = VTR_DFT_INTERLEAVED;
    first.real_storage = VTR_DFT_SEPARATE_PARTS;
    first.conjugate_even_storage = VTR_DFT_PACKED_REALS;
    first.placement = VTR_DFT_IN_PLACE;
    first.packed_format = VTR_DFT_CCS_FORMAT;
    first.ordering = VTR_DFT_ORDERED;
    first.config_word_4 = default_config_word_4;
    first.thread_words[0] = first.thread_words[1] = 1;
}

}  // namespace

// Makes one zeroed block with a record for each dimension, linked in both directions. The handle
// is written only on success.
vtr_dft_status vtr_dft_create_descriptor_md(vtr_dft_legacy_descriptor** handle, int32_t precision,
                                            int32_t domain, int32_t rank, const vtr_int* lengths) {
    if (rank < 1) return VTR_DFT_OUT_OF_MEMORY;  // no block of so many records can be had
    if (domain == VTR_DFT_REAL_DOMAIN && rank > 3) return VTR_DFT_UNSUPPORTED;
    auto* records = static_cast<vtr_dft_legacy_descriptor*>(
        vtr_serv_vtr_calloc(rank, sizeof(vtr_dft_legacy_descriptor), 16));
    if (!records) return VTR_DFT_OUT_OF_MEMORY;

    Index total_length = 1;
    Index total_stored_length = 1;
    for (int32_t d = 0; d < rank; ++d) {
        vtr_dft_legacy_descriptor& record = records[d];
        record.signature = node_signature;
        record.rank = rank;
        record.dim_index = d;
        record.length = lengths[d];
        // Only the first dimension is cut to half and one more, in either domain: a length of 8
        // stores 5.
        record.stored_length = d == 0 ? lengths[d] / 2 + 1 : lengths[d];
        // Taken before the product grows, so it counts the elements that one step in this
        // dimension passes over. Lengths 4 and 6 give strides 1 and 4, and the stored lengths 3
        // and 6 multiply to 18.
        record.input_stride = record.output_stride = total_length;
        record.forward_scale_s = record.backward_scale_s = 1;
        record.forward_scale_d = record.backward_scale_d = 1;
        record.previous = d > 0 ? &record - 1 : nullptr;
        record.next = d + 1 < rank ? &record + 1 : nullptr;

        total_length = wrapping_product(total_length, record.length);
        total_stored_length = wrapping_product(total_stored_length, record.stored_length);
        record.total_length = total_length;
        record.total_stored_length = total_stored_length;
    }

    vtr_dft_legacy_descriptor& first = records[0];
    set_default_settings(first);
    first.precision = precision;
    first.domain = domain;
    // Replaces the first record's own running product, 4 in that example, by the product over all
    // dimensions, 24. Later records keep the product up to and including their dimension.
    first.total_length = total_length;
    first.total_stored_length = total_stored_length;
    *handle = records;
    return VTR_DFT_SUCCESS;
}

// The number of data pointers a transform takes: 1 or 2 by placement, and twice that for complex
// data in separate parts. The real_storage setting has no influence, although its default is
// separate parts.
int32_t vtr_dft_determine_nioargs(const vtr_dft_legacy_descriptor* descriptor) {
    const int32_t sides = descriptor->placement == VTR_DFT_OUT_OF_PLACE ? 2 : 1;
    const bool parts_are_separate =
        descriptor->domain == VTR_DFT_COMPLEX_DOMAIN && descriptor->complex_storage == VTR_DFT_SEPARATE_PARTS;
    return parts_are_separate ? 2 * sides : sides;
}
