// The eight kinds of node with their lists of algorithms, and the commit, which brings a node's shape into a
// normal form and offers it to its list.
#include "dft/algorithm.hpp"
#include "dft/core_functions.hpp"
#include "dft/triples.hpp"

namespace vtr::dft {
namespace {

// The two member pointers pick one commit function out of the core's table: first the group for
// complex or real data, then the member for one or several dimensions. As template arguments they
// leave a function with the plain signature that an Algorithm holds.
template <RealElement R, CoreCommits CoreFunctions::* Commits, CoreFunction CoreCommits::* Function>
Status hand_to_core(const Algorithm* self, Node* node) {
    // A program's own commit function may not know of the algorithm that held the node before.
    mark_uncommitted(node);
    // An Algorithm can bring its own function to free its data, as the short line by spec does, so
    // the data goes while the record still names the algorithm that made it.
    free_algorithm_data(node);
    node->algorithm_record = self;
    const CoreFunction& commit_node = in_precision<R>(core_functions).*Commits.*Function;
    return commit_node(node);
}

// Each list ends with the planner and a null.
template <RealElement R>
struct Lists {
    using Of = Algorithms<R>;

    template <CoreCommits CoreFunctions::* Commits, CoreFunction CoreCommits::* Function>
    static constexpr Algorithm planner{"planner", hand_to_core<R, Commits, Function>};

    // The order is the order of trial, and the first to succeed keeps the node. The kernel stands
    // before the spec: in single precision an unscaled plain line of 8 stops at the kernel, while
    // one scaled by 1/8 backward is refused there and offered to the spec.
    static constexpr const Algorithm* complex_1d[] = {
        &separate_parts_by_dimensions,
        &separate_parts_by_levels,
        &Of::separate_parts,
        &Of::short_line_by_kernel,
        &Of::short_line_by_spec,
        &planner<&CoreFunctions::complex_commits, &CoreCommits::one_dimension>,
        nullptr,
    };
    // The create function fixes the list, not the working rank. A node made with several
    // dimensions stays with this one even if dropping lengths of 1 leaves it a single line.
    static constexpr const Algorithm* complex_md[] = {
        &separate_parts_by_dimensions,
        &separate_parts_by_levels,
        &Of::separate_parts,
        &Of::complex_cube,
        &planner<&CoreFunctions::complex_commits, &CoreCommits::several_dimensions>,
        nullptr,
    };
    static constexpr const Algorithm* real_1d[] = {
        &Of::long_real_line,
        &planner<&CoreFunctions::real_commits, &CoreCommits::one_dimension>,
        nullptr,
    };
    static constexpr const Algorithm* real_md[] = {
        &Of::real_cube,
        &planner<&CoreFunctions::real_commits, &CoreCommits::several_dimensions>,
        nullptr,
    };
};

template <RealElement R>
Status create(Node** handle, int32_t domain, const Algorithm* const* list, int32_t rank,
              const Index* lengths) {
    if (!handle) return VTR_DFT_BAD_VALUE;
    if (rank < 1) return VTR_DFT_BAD_ARGUMENT;
    const Status status = vtr_dft_dfti_create_node(handle, precision_code<R>, domain, rank, lengths);
    // The lists are static, so the node only points at its list and does not own it.
    if (status == VTR_DFT_SUCCESS) (*handle)->algorithm_list = list;
    return status;
}

// The fields that the algorithms and the planner read.
void fill_working_fields(Node* node) {
    // For complex data the dimensions have been sorted by now, so this need not be the caller's
    // first one.
    const vtr_dft_dimension first = node->working_dimensions.triples[0];
    node->working_rank = node->working_dimensions.count;
    node->first_length = first.length;
    node->first_input_stride = first.input_stride;
    node->first_output_stride = first.output_stride;

    const vtr_dft_level batch = node->working_transforms.triples[0];
    node->transform_count = batch.count;
    node->input_distance = batch.input_distance;
    node->output_distance = batch.output_distance;

    node->forward_scale_d = node->forward_scale;
    node->backward_scale_d = node->backward_scale;
    node->forward_scale_s = float(node->forward_scale);
    node->backward_scale_s = float(node->backward_scale);

    const vtr_dft_hooks& hooks = *node->hooks;
    // A request of 0 means that the hook decides. If the hook answers 8, the count is 8; without a
    // hook it becomes 1. A request of 4 is kept and the hook is not asked. The maximum also turns
    // a negative number into 1.
    const bool asks_hook = node->requested_threads == 0 && hooks.thread_count;
    node->thread_count = std::max(asks_hook ? hooks.thread_count() : node->requested_threads, 1);
    node->commit_query = hooks.commit_query ? hooks.commit_query() : 0;
}

}  // namespace

Status commit(Node* node) {
    // The normal form is made on copies, so the user's lists stay as they were set and each commit
    // starts from them again.
    if (!assign(node->working_dimensions, node->user_dimensions) ||
        !assign(node->working_transforms, node->user_transforms)) {
        node->release(node);
        return VTR_DFT_OUT_OF_MEMORY;
    }
    // Real data keeps its order and its lengths of 1: its first dimension is the one that is halved.
    if (node->domain == VTR_DFT_COMPLEX_DOMAIN) {
        // In place the results lie where the input lay, so the caller's output steps are
        // overwritten. This comes first so that sorting and simplifying work on the steps that are
        // really used.
        if (is_in_place(node)) {
            set_output_steps_to_input_steps(node->working_dimensions);
            set_output_steps_to_input_steps(node->working_transforms);
        }
        // A complex transform of several dimensions gives the same result in whatever order they
        // are taken, and a length of 1 changes nothing, so dimensions may be reordered and
        // dropped.
        sort_by_input_step(node->working_dimensions);
        drop_units(node->working_dimensions);
        simplify_levels(node->working_transforms);
    }
    return recommit(node);
}

// Starts from the working lists and never reads the user's, so changes made to the working lists
// are kept, and the working fields are filled from them anew.
Status recommit(Node* node) {
    fill_working_fields(node);
    // Without a list there is nothing to try, and filling in the fields is the whole commit.
    if (!node->algorithm_list) return VTR_DFT_SUCCESS;

    Status status = VTR_DFT_SUCCESS;
    bool memory_was_short = false;
    for (const Algorithm* const* place = node->algorithm_list; *place; ++place) {
        const Algorithm* algorithm = *place;
        // Any answer but success passes the node on to the next algorithm, even a real failure
        // such as a lack of memory. That one is remembered, because the next answer overwrites
        // `status`.
        status = algorithm->try_to_take(algorithm, node);
        if (status == VTR_DFT_SUCCESS) return status;
        memory_was_short |= status == VTR_DFT_OUT_OF_MEMORY;
    }
    // Reached only when no algorithm took the node. `status` then holds the answer of the last one
    // tried, the planner in the lists above.
    node->release(node);
    // The planner refuses what only an algorithm can compute, but the reason to report is the algorithm's.
    return memory_was_short ? VTR_DFT_OUT_OF_MEMORY : status;
}

}  // namespace vtr::dft

using namespace vtr::dft;

// `kind` is pasted into the name of a list in Lists, so it must be complex or real and must agree
// with `domain`, which is passed separately.
#define DEFINE_CREATE(R, kind, domain, create_1d, create_md)                  \
    Status create_1d(Node** handle, vtr_int length) {                         \
        return create<R>(handle, domain, Lists<R>::kind##_1d, 1, &length);    \
    }                                                                         \
    Status create_md(Node** handle, int32_t rank, const vtr_int* lengths) {   \
        return create<R>(handle, domain, Lists<R>::kind##_md, rank, lengths); \
    }
DEFINE_CREATE(float, complex, VTR_DFT_COMPLEX_DOMAIN, vtr_dft_dfti_create_sc1d, vtr_dft_dfti_create_scmd)
DEFINE_CREATE(double, complex, VTR_DFT_COMPLEX_DOMAIN, vtr_dft_dfti_create_dc1d, vtr_dft_dfti_create_dcmd)
DEFINE_CREATE(float, real, VTR_DFT_REAL_DOMAIN, vtr_dft_dfti_create_sr1d, vtr_dft_dfti_create_srmd)
DEFINE_CREATE(double, real, VTR_DFT_REAL_DOMAIN, vtr_dft_dfti_create_dr1d, vtr_dft_dfti_create_drmd)
