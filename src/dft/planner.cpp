// The planner gives each record of a chain the line computes that suit its length, and makes the head ready
// to compute. libvtr_core calls it for every node that no node algorithm has taken.
#include "dft/dispatch.hpp"
#include "dft/four_step.hpp"
#include "dft/kernels.hpp"
#include "dft/plans.hpp"
#include "dft/threads.hpp"
#include "dft/triples.hpp"

namespace vtr::dft {
namespace {

using fft::Data;

// The longest complex doubles that get a power-of-two kernel.
struct KernelLimits {
    Index rank_1;
    Index rank_2[2];       // dimension 0, dimension 1
    Index higher_rank[2];  // any other dimension, dimension 1
};
// clang-format off
constexpr KernelLimits in_place_on_one_thread          = {1024, {512, 256}, {512, 256}};
constexpr KernelLimits out_of_place_on_one_thread      = {1024, {256, 256}, { 32,  64}};
constexpr KernelLimits in_place_on_several_threads     = { 128, { 64,  64}, { 32,  64}};
constexpr KernelLimits out_of_place_on_several_threads = { 128, {128, 128}, { 32,  64}};
// clang-format on

constexpr Index longest_single_complex_kernel = 4;
// The real kernels of 64 are slower than the spec.
constexpr Index longest_real_kernel = 32;
constexpr Index shortest_four_step_order = 16;

template <RealElement R>
Index longest_complex_kernel(const Node* head, const Node* record) {
    if (std::same_as<R, float>) return longest_single_complex_kernel;
    const KernelLimits& on_one = is_in_place(head) ? in_place_on_one_thread : out_of_place_on_one_thread;
    const KernelLimits& on_several =
        is_in_place(head) ? in_place_on_several_threads : out_of_place_on_several_threads;
    const KernelLimits& limits = head->thread_count > 1 || head->user_threads > 1 ? on_several : on_one;
    if (head->working_rank == 1) return limits.rank_1;
    const int place = record->dim_index == 1 ? 1 : 0;
    return head->working_rank == 2 ? limits.rank_2[place] : limits.higher_rank[place];
}

bool suits_power_of_two_kernel(const Node* head, Index n, Index longest) {
    return std::has_single_bit(uint64_t(n)) && 2 <= n && n <= longest && has_unit_strides(head);
}

// The direct kernels take aligned data and leave the rest to the general plan. So that the address does not
// change the result, they are only used where that plan runs the same codelet.
bool suits_direct_kernel(Index n) {
    return n <= longest_direct_kernel && !std::has_single_bit(uint64_t(n)) &&
           fft::ComplexTransform<double>::codelet_for(n) != nullptr;
}

// Only such a line can take the four-step method or Bluestein's.
bool is_ordered_contiguous_line(const Node* head) {
    return head->working_rank == 1 && head->ordering == VTR_DFT_ORDERED && has_unit_strides(head);
}

template <RealElement R>
Status plan_four_steps(Node* head) {
    if (head->length_order < shortest_four_step_order) return VTR_DFT_NO_SPLIT;
    if (const Status status = make_four_step_plan<R>(head)) return status;
    install_four_step_lines<R>(head);
    // It takes its own memory, so no caller needs a share of the workspace.
    if (head->transform_count == 1) head->flags |= calls_line;
    return VTR_DFT_SUCCESS;
}

// The four-step method if the length has factors, and else Bluestein's.
template <RealElement R>
Status plan_beyond_spec_limits(Node* head) {
    if (!is_ordered_contiguous_line(head)) return VTR_DFT_TOO_LONG;
    const Status four_steps = plan_four_steps<R>(head);
    if (four_steps == VTR_DFT_SUCCESS || std::has_single_bit(uint64_t(head->first_length))) return four_steps;
    const Status bluestein = make_bluestein_plan<R>(head);
    return bluestein == VTR_DFT_TOO_LONG && four_steps == VTR_DFT_OUT_OF_MEMORY ? four_steps : bluestein;
}

template <RealElement R>
Status plan_complex_record(Node* head, Node* record) {
    in_precision<R>(record->threaded) = {};
    if (has_separate_parts(head)) return GeneralPlan<R, Data::split>::make(record);

    const Index n = record->first_length;
    if (!is_within_spec_limits<R>(n)) return plan_beyond_spec_limits<R>(head);
    // A request that cannot be met leaves the line to the usual plans.
    const bool wants_four_steps = head->four_step_request == 1 && is_ordered_contiguous_line(head);
    if (wants_four_steps && plan_four_steps<R>(head) == VTR_DFT_SUCCESS) return VTR_DFT_SUCCESS;

    if (suits_power_of_two_kernel(head, n, longest_complex_kernel<R>(head, record))) {
        return install_complex_power_of_two_kernels<R>(record);
    }
    if (head->ordering != VTR_DFT_ORDERED) return GeneralPlan<R, Data::scrambled>::make(record);

    // The direct kernels need the general plan too, for data that is not aligned.
    if (const Status status = GeneralPlan<R, Data::complex>::make(record)) return status;
    if (std::same_as<R, double> && suits_direct_kernel(n)) install_direct_kernels(record);
    return VTR_DFT_SUCCESS;
}

// Further dimensions are complex, but for the one or two columns of a plane that stay real.
template <RealElement R>
Status plan_real_record(const Node* head, Node* record) {
    if (record != head) {
        if (const Status status = GeneralPlan<R, Data::complex>::make(record)) return status;
    }
    if (!suits_power_of_two_kernel(head, record->first_length, longest_real_kernel)) {
        return GeneralPlan<R, Data::real>::make(record);
    }
    install_real_power_of_two_kernels<R>(record);
    return VTR_DFT_SUCCESS;
}

bool are_two_to_one(Index a, Index b) { return a == 2 * __int128_t(b) || b == 2 * __int128_t(a); }

// Whether the drivers can compute what the settings describe.
Status check_settings(const Node* head) {
    if (head->working_transforms.count > 1) return VTR_DFT_UNSUPPORTED;
    if (has_separate_parts(head) && (head->working_rank > 1 || head->ordering != VTR_DFT_ORDERED)) {
        return VTR_DFT_UNSUPPORTED;
    }
    if (!is_real(head)) return VTR_DFT_SUCCESS;

    if (!has_interleaved_spectrum(head)) {
        const bool is_packed_format =
            VTR_DFT_CCS_FORMAT <= head->packed_format && head->packed_format <= VTR_DFT_PERMUTED_FORMAT;
        return is_packed_format && head->working_rank <= 2 ? VTR_DFT_SUCCESS : VTR_DFT_UNSUPPORTED;
    }
    if (is_in_place(head)) {
        if (!are_two_to_one(head->input_offset, head->output_offset)) return VTR_DFT_BAD_VALUE;
        for (const vtr_dft_dimension& dimension : triples_of(head->user_dimensions).subspan(1)) {
            if (!are_two_to_one(dimension.input_stride, dimension.output_stride)) return VTR_DFT_BAD_VALUE;
        }
    }
    return VTR_DFT_SUCCESS;
}

bool is_single_line(const Node* head) { return head->working_rank == 1 && head->transform_count == 1; }

template <RealElement R>
void settle_threads_and_flags(Node* head) {
    // One line has work for several threads only if the program has brought a way to divide it.
    const bool program_divides_line = !is_real(head) && (in_precision<R>(head->threaded).forward ||
                                                         in_precision<R>(head->threaded_plan) != 0);
    if (head->thread_count < 1 || (is_single_line(head) && !program_divides_line)) head->thread_count = 1;
    settle_thread_count(head, is_real(head) ? sizeof(R) : sizeof(Complex<R>));

    head->flags &= ~(is_one_line | calls_plane_driver | calls_line);
    if (head->thread_count != 1 || head->transform_count != 1) return;
    const bool has_whole_workspace = head->user_threads == 1;
    if (head->working_rank == 1 && has_unit_strides(head)) {
        head->flags |= is_one_line;
        if (has_whole_workspace) head->flags |= calls_line;
    }
    if (head->working_rank == 2 && has_whole_workspace) head->flags |= calls_plane_driver;
}

template <RealElement R>
Status plan_records(Node* head) {
    Node* record = head;
    for (Index d = 0; d < head->working_rank; ++d) {
        copy_settings(head, record);
        record->config_word_1 = head->config_word_1;
        record->config_word_2 = head->config_word_2;
        record->dim_index = d;
        const Status status =
            is_real(head) ? plan_real_record<R>(head, record) : plan_complex_record<R>(head, record);
        if (status != VTR_DFT_SUCCESS) return status;

        head->max_work_size = std::max(head->max_work_size, record->work_size);
        if (record != head) record->commit_status = VTR_DFT_COMMITTED;
        record = record->next_dimension;
    }
    return VTR_DFT_SUCCESS;
}

// The node tells its domain and its rank, so the eight entries differ in the precision alone.
template <RealElement R>
Status plan(Node* head) {
    mark_uncommitted(head);
    if (const Status status = check_settings(head)) return status;
    settle_threads_and_flags<R>(head);

    const bool is_planned_by_program =
        is_single_line(head) && head->thread_count > 1 && !has_separate_parts(head);
    if (!is_planned_by_program) {
        if (const Status status = plan_records<R>(head)) return status;
    }
    if (const Status status = allocate_workspace(head)) return status;
    install_dispatchers<R>(head);
    return VTR_DFT_SUCCESS;
}

}  // namespace
}  // namespace vtr::dft

using vtr::dft::plan;

#define DEFINE(p, R)                                                                                         \
    vtr_dft_status vtr_dft_commit_descriptor_core_##p##_c2c_1d(vtr_dft_node* node) { return plan<R>(node); } \
    vtr_dft_status vtr_dft_commit_descriptor_core_##p##_c2c_md(vtr_dft_node* node) { return plan<R>(node); } \
    vtr_dft_status vtr_dft_commit_descriptor_core_##p##_r2c_1d(vtr_dft_node* node) { return plan<R>(node); } \
    vtr_dft_status vtr_dft_commit_descriptor_core_##p##_r2c_md(vtr_dft_node* node) { return plan<R>(node); }
VTR_FOR_REAL_PRECISIONS(DEFINE)
