// The core's half of the Fourier transforms: the commit functions, which prepare a node for a planner; the
// compute functions, which a program replaces to use its threads; and the loader, by which the library finds
// both.
//
// libvtr_ks links this library and not the other way round. So its planners, drivers and allocator are weak
// symbols here, and null in a program without it.
#include <vtr/core.h>
#include <vtr/dft.h>
#include <vtr/service.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <span>
#include <string_view>
#include <utility>

// clang-format off
// X(commit function, planner)
#define FOR_COMMITS(X) \
    X(vtr_dft_commit_node_d_c2c_1d_omp, vtr_dft_commit_descriptor_core_d_c2c_1d) \
    X(vtr_dft_commit_node_d_c2c_md_omp, vtr_dft_commit_descriptor_core_d_c2c_md) \
    X(vtr_dft_commit_node_d_r2c_1d_omp, vtr_dft_commit_descriptor_core_d_r2c_1d) \
    X(vtr_dft_commit_node_d_r2c_md_omp, vtr_dft_commit_descriptor_core_d_r2c_md) \
    X(vtr_dft_commit_node_s_c2c_1d_omp, vtr_dft_commit_descriptor_core_s_c2c_1d) \
    X(vtr_dft_commit_node_s_c2c_md_omp, vtr_dft_commit_descriptor_core_s_c2c_md) \
    X(vtr_dft_commit_node_s_r2c_1d_omp, vtr_dft_commit_descriptor_core_s_r2c_1d) \
    X(vtr_dft_commit_node_s_r2c_md_omp, vtr_dft_commit_descriptor_core_s_r2c_md)

// X(compute function, driver)
#define FOR_COMPUTES_ON_ONE_ARRAY(X) \
    X(vtr_dft_compute_forward_z_par, vtr_dft_xzforward) \
    X(vtr_dft_compute_backward_z_par, vtr_dft_xzbackward) \
    X(vtr_dft_compute_forward_c_par, vtr_dft_xcforward) \
    X(vtr_dft_compute_backward_c_par, vtr_dft_xcbackward) \
    X(vtr_dft_compute_forward_d_par, vtr_dft_xdforward) \
    X(vtr_dft_compute_backward_d_par, vtr_dft_xdbackward) \
    X(vtr_dft_compute_forward_s_par, vtr_dft_xsforward) \
    X(vtr_dft_compute_backward_s_par, vtr_dft_xsbackward)

#define FOR_COMPUTES_ON_TWO_ARRAYS(X) \
    X(vtr_dft_compute_forward_dz_par, vtr_dft_xdzforward) \
    X(vtr_dft_compute_backward_zd_par, vtr_dft_xzdbackward) \
    X(vtr_dft_compute_forward_sc_par, vtr_dft_xscforward) \
    X(vtr_dft_compute_backward_cs_par, vtr_dft_xcsbackward) \
    X(vtr_dft_compute_forward_z_out_par, vtr_dft_xzforward_out) \
    X(vtr_dft_compute_backward_z_out_par, vtr_dft_xzbackward_out) \
    X(vtr_dft_compute_forward_c_out_par, vtr_dft_xcforward_out) \
    X(vtr_dft_compute_backward_c_out_par, vtr_dft_xcbackward_out) \
    X(vtr_dft_compute_forward_d_out_par, vtr_dft_xdforward_out) \
    X(vtr_dft_compute_backward_d_out_par, vtr_dft_xdbackward_out) \
    X(vtr_dft_compute_forward_s_out_par, vtr_dft_xsforward_out) \
    X(vtr_dft_compute_backward_s_out_par, vtr_dft_xsbackward_out) \
    X(vtr_dft_compute_forward_dz_out_par, vtr_dft_xdzforward_out) \
    X(vtr_dft_compute_backward_zd_out_par, vtr_dft_xzdbackward_out) \
    X(vtr_dft_compute_forward_sc_out_par, vtr_dft_xscforward_out) \
    X(vtr_dft_compute_backward_cs_out_par, vtr_dft_xcsbackward_out)
// clang-format on

#define FOR_ALL_FUNCTIONS(X) FOR_COMMITS(X) FOR_COMPUTES_ON_ONE_ARRAY(X) FOR_COMPUTES_ON_TWO_ARRAYS(X)

#define DECLARE_WEAK(function, callee) extern "C" [[gnu::weak]] decltype(callee) callee;
FOR_ALL_FUNCTIONS(DECLARE_WEAK)
extern "C" [[gnu::weak]] decltype(vtr_serv_vtr_calloc) vtr_serv_vtr_calloc;

namespace {

std::span<const vtr_dft_dimension> dimensions_of(const vtr_dft_node* node) {
    return {node->working_dimensions.triples, size_t(node->working_rank)};
}

// Whether the neighbours along a dimension lie closer together than those along the record's, in one array at
// least and farther apart in none. Untested strides may be of any size.
bool is_denser(const vtr_dft_dimension& dimension, const vtr_dft_node* record) {
    const double input = std::abs(double(dimension.input_stride));
    const double output = std::abs(double(dimension.output_stride));
    const double records_input = std::abs(double(record->first_input_stride));
    const double records_output = std::abs(double(record->first_output_stride));
    const bool is_closer = input < records_input || output < records_output;
    const bool is_farther = input > records_input || output > records_output;
    return is_closer && !is_farther;
}

// The record behind which a further dimension belongs, in a chain that ends with `last`. Complex data is
// sorted already. Real data keeps its first dimension, which is the one that is halved; but a denser one
// overtakes those before it, so that lines which are neighbours in memory are transformed together. That does
// not pay with few neighbours, such as the colours of an image.
vtr_dft_node* predecessor_of(const vtr_dft_dimension& dimension, const vtr_dft_node* head,
                             vtr_dft_node* last) {
    constexpr vtr_int fewest_neighbours = 16;
    if (head->domain != VTR_DFT_REAL_DOMAIN || dimension.length < fewest_neighbours) return last;
    vtr_dft_node* before = last;
    while (before != head && is_denser(dimension, before)) before = before->previous_dimension;
    return before;
}

// Hangs a record for each further dimension on the head. Only the head has the caller's scales.
vtr_dft_status chain_records(vtr_dft_node* head) {
    vtr_dft_node* last = head;
    for (const vtr_dft_dimension& dimension : dimensions_of(head).subspan(1)) {
        auto* record = static_cast<vtr_dft_node*>(vtr_serv_vtr_calloc(1, sizeof(vtr_dft_node), 16));
        if (!record) return VTR_DFT_OUT_OF_MEMORY;
        record->release = head->release;
        record->destroy = head->destroy;
        record->working_rank = head->working_rank;
        record->first_length = dimension.length;
        record->first_input_stride = dimension.input_stride;
        record->first_output_stride = dimension.output_stride;
        record->forward_scale_d = record->backward_scale_d = 1;
        record->forward_scale_s = record->backward_scale_s = 1;

        vtr_dft_node* before = predecessor_of(dimension, head, last);
        vtr_dft_node* next = std::exchange(before->next_dimension, record);
        record->previous_dimension = before;
        record->next_dimension = next;
        if (next) {
            next->previous_dimension = record;
        } else {
            last = record;
        }
    }
    return VTR_DFT_SUCCESS;
}

vtr_dft_status fill_sizes(vtr_dft_node* head) {
    vtr_int problem_size = 1;
    vtr_int longest = 1;
    for (const vtr_dft_dimension& dimension : dimensions_of(head)) {
        if (dimension.length < 1) return VTR_DFT_TOO_LONG;
        if (__builtin_mul_overflow(problem_size, dimension.length, &problem_size)) return VTR_DFT_TOO_LONG;
        longest = std::max(longest, dimension.length);
    }
    const vtr_int row_count = problem_size / head->first_length;
    for (vtr_dft_node* record = head; record; record = record->next_dimension) {
        record->length_order = std::bit_width(uint64_t(record->first_length)) - 1;
        record->first_half_length = record->first_length / 2 + 1;
        record->problem_size = problem_size;
        record->spectrum_size = head->first_half_length * row_count;
        record->scratch_length = longest;
    }
    return VTR_DFT_SUCCESS;
}

vtr_dft_status commit_with(vtr_dft_status (*planner)(vtr_dft_node*), vtr_dft_node* node) {
    if (!planner || !vtr_serv_vtr_calloc) return VTR_DFT_INTERNAL_ERROR;
    node->release(node);
    vtr_dft_status status = chain_records(node);
    if (status == VTR_DFT_SUCCESS) status = fill_sizes(node);
    if (status == VTR_DFT_SUCCESS) status = planner(node);
    if (status != VTR_DFT_SUCCESS) node->release(node);
    return status;
}

template <class Driver, class... Pointer>
vtr_dft_status compute_with(Driver* driver, vtr_dft_node** block, Pointer... data) {
    if (!driver) return VTR_DFT_INTERNAL_ERROR;
    const vtr_dft_node* node = *block;
    return driver(node, data..., node->transform_count, node->workspace);
}

}  // namespace

#define DEFINE_COMMIT(function, planner) \
    vtr_dft_status function(vtr_dft_node* node) { return commit_with(planner, node); }
FOR_COMMITS(DEFINE_COMMIT)

#define DEFINE_ON_ONE_ARRAY(function, driver) \
    vtr_dft_status function(vtr_dft_node** block, void* data) { return compute_with(driver, block, data); }
FOR_COMPUTES_ON_ONE_ARRAY(DEFINE_ON_ONE_ARRAY)

#define DEFINE_ON_TWO_ARRAYS(function, driver)                                 \
    vtr_dft_status function(vtr_dft_node** block, const void* in, void* out) { \
        return compute_with(driver, block, in, out);                           \
    }
FOR_COMPUTES_ON_TWO_ARRAYS(DEFINE_ON_TWO_ARRAYS)

vtr_dft_status vtr_dft_bless_node_omp(vtr_dft_node*) { return VTR_DFT_SUCCESS; }

// The system's loader fills in these addresses, and prefers a program's definition to the one above.
void* vtr_serv_load_thread_fun(const char* name) {
    struct NamedFunction {
        std::string_view name;
        void* address;
    };
#define NAMED(function, ...) {#function, reinterpret_cast<void*>(&function)},
    static const NamedFunction functions[] = {FOR_ALL_FUNCTIONS(NAMED) NAMED(vtr_dft_bless_node_omp)};

    if (!name) return nullptr;
    for (const NamedFunction& function : functions) {
        if (function.name == name) return function.address;
    }
    return nullptr;
}
