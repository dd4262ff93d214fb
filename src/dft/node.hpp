// The descriptor of a transform, which is also the record of each of its dimensions. The order of the fields
// is shared with the core library, which sets some of them.
#pragma once

#include "fft/fft.hpp"

namespace vtr::dft {

enum dft_status : int32_t { success = 0, out_of_memory = 1, internal_error = 7 };

// The values of the settings.
enum Setting : int32_t {
    committed = 30,
    uncommitted = 31,
    complex_domain = 32,
    real_domain = 33,
    single_precision = 35,
    double_precision = 36,
    interleaved = 39,
    packed_reals = 40,
    separate_parts = 42,
    in_place = 43,
    out_of_place = 44,
    ordered = 48,
    scrambled = 49,
    ccs_format = 54,
    pack_format = 55,
    permuted_format = 56,
    complex_format = 57,
};

// Strides and distances count elements.
struct dft_dimension_record {
    Index length, input_stride, output_stride;
};
struct dft_transform_record {
    Index count, input_distance, output_distance;
};
template <class Triple>
struct dft_triple_array {
    int32_t count;
    Triple* triples;
};

template <class T>
struct ByPrecision {
    T s, d;
};

struct dft_node;
struct dft_algorithm_record;
struct dft_algorithm_list;
struct dft_node_method_table;
struct dft_hook_block;
struct dft_thread_slot_array;

using Compute = dft_status (*)(dft_node* node, void** data);
using Hook = void (*)(dft_node* node);
// One contiguous line. A null work area is taken for the call, if one is needed.
using LineCompute = dft_status (*)(const void* in, void* out, const dft_node* node, void* work);
// A routine whose parameters only the one who installs it and the one who calls it know.
using Routine = void (*)();

struct alignas(16) dft_node {
    Compute forward_compute, backward_compute;
    const dft_algorithm_record* algorithm_record;
    void* algorithm_data;
    const dft_algorithm_list* algorithm_list;
    int32_t data_pointer_count;
    uint32_t flags;
    int32_t signature = 0x544644;  // "DFT"
    Setting commit_status = uncommitted;

    dft_triple_array<dft_dimension_record> user_dimensions;
    dft_triple_array<dft_transform_record> user_transforms;
    int32_t rank, working_rank;
    dft_triple_array<dft_dimension_record> working_dimensions;
    dft_triple_array<dft_transform_record> working_transforms;
    Hook release, destroy;
    const dft_node_method_table* methods;
    dft_hook_block* hooks;

    char name[10];  // not terminated
    int32_t config_word_1;
    Setting domain, precision;
    Index transform_count = 1;
    Setting complex_storage = interleaved, real_storage = separate_parts,
            conjugate_even_storage = packed_reals;
    Setting placement = in_place, packed_format = ccs_format;
    Index first_input_stride, first_output_stride;
    int32_t config_word_2, four_step_request;
    Setting ordering = ordered;
    int32_t config_word_4 = 53;
    Index dim_index, first_length;
    void* released_blocks[4];

    // The kernels read the first four, which a commit copies from the last two.
    double forward_scale_d, backward_scale_d;
    float forward_scale_s, backward_scale_s;
    double forward_scale = 1, backward_scale = 1;

    Index length_order, input_offset, output_offset, input_distance, output_distance;
    int32_t plan_flag;  // 0: a power-of-two kernel computes the lines; 1: a spec does
    Index problem_size;
    dft_node* next_dimension;

    struct Directions {
        LineCompute backward, forward;
    };
    ByPrecision<Directions> complex_line, threaded, line;
    ByPrecision<uint64_t> threaded_plan;
    ByPrecision<Routine> md_driver, md_forward, md_backward;
    struct SpecEntries {
        Routine backward, forward;
    };
    ByPrecision<SpecEntries> spec_entries;
    Index scratch_length;
    ByPrecision<fft::Spec*> complex_spec, split_spec, real_spec, scrambled_spec;
    uint64_t work_size, max_work_size;
    void *workspace, *twiddles;

    int32_t user_threads = 1, thread_count, requested_threads;
    int32_t compact_input;  // 1: a spectrum of reals comes in permuted, whatever packed_format says
    dft_thread_slot_array* thread_slots;
    void* four_step_data;
    Routine four_step_release;
    int32_t commit_query;
    void* bluestein_data;
    Routine bluestein_release;
};

template <RealElement R>
R scale_of(const dft_node* node, fft::Direction direction) {
    const bool forward = direction == fft::Direction::forward;
    if constexpr (sizeof(R) == 4) {
        return forward ? node->forward_scale_s : node->backward_scale_s;
    } else {
        return forward ? node->forward_scale_d : node->backward_scale_d;
    }
}

}  // namespace vtr::dft
