// The life of a node: its creation, its methods other than the commit, its release and its end.
#include <vtr/core.h>

#include <atomic>
#include <cstring>

#include "dft/algorithm.hpp"
#include "dft/plans.hpp"
#include "dft/triples.hpp"

namespace vtr::dft {
namespace {

// The field itself is set to null as its block goes, so a later release doesn't hand the same
// block to the service a second time.
template <class T>
void free_block(T*& block) {
    vtr_serv_vtr_free(std::exchange(block, nullptr));
}

// For the four-step and the Bluestein plan, which each bring the function that ends them.
template <class Plan>
void release_plan(Node* node, Plan*& plan, void (*&release_function)(Node*)) {
    // Both arguments are references to fields of the node. The plan's function is called while the
    // node still points to the plan, and only then are both fields cleared, so a second call stops
    // here.
    if (!plan || !release_function) return;
    release_function(node);
    plan = nullptr;
    release_function = nullptr;
}

// Gives back what the node holds beyond its description and leaves it uncommitted. The user's and
// the working arrays, the scales and the settings stay, so the node can be changed and committed
// again. Each field is emptied as it is freed, which lets the setters and destroy call this on a
// node that has been released before.
void release(Node* node) {
    free_block(node->thread_slots);
    free_block(node->workspace);
    free_block(node->twiddles);
    // The next record is detached before it is destroyed. If its own release is this function, it
    // does the same with its successor, and so the whole chain goes.
    if (Node* next = std::exchange(node->next_dimension, nullptr)) next->destroy(next);
    free_algorithm_data(node);
    release_plan(node, node->four_step_data, node->four_step_release);
    release_plan(node, node->bluestein_data, node->bluestein_release);
    free_specs(node);
    // The loop variable is a reference to the pointer, so that free_block clears the slot in the
    // node and not a copy of it.
    for (void*& block : node->released_blocks) free_block(block);

    node->work_size = 0;
    node->max_work_size = 0;
    node->compact_input = 0;
    node->complex_line = {};
    node->line = {};
    mark_uncommitted(node);
}

// Also ends a node that is only half built. Until set_defaults or copy has filled in release, that
// pointer is null from the zeroed allocation and is skipped. The release comes first because it
// reads the node's fields, and the node's own memory goes last.
void destroy(Node* node) {
    if (!node) return;
    if (node->release) node->release(node);
    vtr_serv_vtr_free(node->user_dimensions.triples);
    vtr_serv_vtr_free(node->user_transforms.triples);
    vtr_serv_vtr_free(node->working_dimensions.triples);
    vtr_serv_vtr_free(node->working_transforms.triples);
    vtr_serv_vtr_free(node);
}

// The destroy function is set at once because the deleter of OwnedNode calls it through the node.
// The zeros make every other pointer null, so an early return at any later point can free what has
// been attached so far.
OwnedNode allocate_zeroed_node() {
    OwnedNode node(static_cast<Node*>(vtr_serv_vtr_calloc(1, sizeof(Node), 16)));
    if (node) node->destroy = destroy;
    return node;
}

// The fields that the methods for the input and those for the output differ in.
struct Side {
    Index Node::* offset;
    Index vtr_dft_dimension::* stride;
    Index Node::* distance;
    Index vtr_dft_level::* level_distance;
};
constexpr Side input{&Node::input_offset, &vtr_dft_dimension::input_stride, &Node::input_distance,
                     &vtr_dft_level::input_distance};
constexpr Side output{&Node::output_offset, &vtr_dft_dimension::output_stride, &Node::output_distance,
                      &vtr_dft_level::output_distance};

// The caller's array has rank + 1 entries: the offset, then one stride for each dimension. For
// rank 2 that is offset, stride of dimension 0, stride of dimension 1.
template <const Side& side>
Status get_strides(const Node* node, Index* offset_and_strides) {
    offset_and_strides[0] = node->*side.offset;
    for (int32_t d = 0; d < node->rank; ++d) {
        offset_and_strides[d + 1] = node->user_dimensions.triples[d].*side.stride;
    }
    return VTR_DFT_SUCCESS;
}

template <const Side& side>
Status set_strides(Node* node, const Index* offset_and_strides) {
    // What a commit built rests on the old strides, so it is dropped before they change, and the
    // node has to be committed again.
    node->release(node);
    node->*side.offset = offset_and_strides[0];
    for (int32_t d = 0; d < node->rank; ++d) {
        node->user_dimensions.triples[d].*side.stride = offset_and_strides[d + 1];
    }
    return VTR_DFT_SUCCESS;
}

template <const Side& side>
Status get_distance(const Node* node, Index* distance) {
    *distance = node->user_transforms.triples[0].*side.level_distance;
    return VTR_DFT_SUCCESS;
}

// The distance is kept twice: in the first level, where get_distance reads it, and in the node's
// own field, which copy_settings carries over. Both must change together.
template <const Side& side>
Status set_distance(Node* node, Index distance) {
    node->user_transforms.triples[0].*side.level_distance = distance;
    node->*side.distance = distance;
    return VTR_DFT_SUCCESS;
}

Status get_transform_count(const Node* node, Index* count) {
    *count = node->user_transforms.triples[0].count;
    return VTR_DFT_SUCCESS;
}

// Kept in two places for the same reason as the distances.
Status set_transform_count(Node* node, Index count) {
    node->user_transforms.triples[0].count = count;
    node->transform_count = count;
    return VTR_DFT_SUCCESS;
}

Status get_lengths(const Node* node, Index* lengths) {
    for (int32_t d = 0; d < node->rank; ++d) lengths[d] = node->user_dimensions.triples[d].length;
    return VTR_DFT_SUCCESS;
}

// Copies no more than the size of the stored name and adds no terminator. If the caller's buffer
// is longer, its remaining characters are left as they were.
Status get_name(const Node* node, char* name, size_t count) {
    std::copy_n(node->name, std::min(count, sizeof node->name), name);
    return VTR_DFT_SUCCESS;
}

// The stored name is always filled to its full size. With a count of 3, positions 0 to 2 come from
// the caller and all later ones take the fill character; a name that is too long is cut.
Status set_name(Node* node, const char* name, size_t count, int32_t fill) {
    for (size_t i = 0; i < sizeof node->name; ++i) node->name[i] = i < count ? name[i] : char(fill);
    return VTR_DFT_SUCCESS;
}

bool names_a_scale(int32_t which) { return which == VTR_DFT_FORWARD || which == VTR_DFT_BACKWARD; }

Status get_scale(const Node* node, double* scale, int32_t which) {
    if (!names_a_scale(which)) return VTR_DFT_BAD_VALUE;
    *scale = which == VTR_DFT_FORWARD ? node->forward_scale : node->backward_scale;
    return VTR_DFT_SUCCESS;
}

Status set_scale(Node* node, double scale, int32_t which) {
    if (!names_a_scale(which)) return VTR_DFT_BAD_VALUE;
    double& stored = which == VTR_DFT_FORWARD ? node->forward_scale : node->backward_scale;
    // Setting the value that is already there keeps the commit. The reference stays good across
    // the release, which neither frees the node nor touches its scales.
    if (scale != stored) node->release(node);
    stored = scale;
    return VTR_DFT_SUCCESS;
}

// Copies the description of a transform, not its committed state: plans, workspaces and compute
// functions keep the zeros of the new node. The handle is written only on success.
Status copy(const Node* source, Node** handle) {
    OwnedNode node = allocate_zeroed_node();
    if (!node) return VTR_DFT_OUT_OF_MEMORY;
    const bool has_arrays = assign(node->user_dimensions, source->user_dimensions) &&
                            assign(node->user_transforms, source->user_transforms) &&
                            assign(node->working_dimensions, source->working_dimensions) &&
                            assign(node->working_transforms, source->working_transforms);
    // The owner destroys the new node here. Its release is still null, so only the arrays assigned
    // so far and the node itself are freed.
    if (!has_arrays) return VTR_DFT_OUT_OF_MEMORY;

    copy_settings(source, node.get());
    node->signature = source->signature;
    node->algorithm_list = source->algorithm_list;
    node->release = source->release;
    node->destroy = source->destroy;
    node->methods = source->methods;
    node->hooks = source->hooks;
    node->rank = source->rank;
    node->working_rank = source->working_rank;
    node->data_pointer_count = source->data_pointer_count;
    node->requested_threads = source->requested_threads;
    node->user_threads = source->user_threads;
    node->forward_scale = source->forward_scale;
    node->backward_scale = source->backward_scale;
    *handle = node.release();
    return VTR_DFT_SUCCESS;
}

constexpr vtr_dft_methods methods{
    .commit = commit,
    .recommit = recommit,
    .get_input_strides = get_strides<input>,
    .get_output_strides = get_strides<output>,
    .set_input_strides = set_strides<input>,
    .set_output_strides = set_strides<output>,
    .get_lengths = get_lengths,
    .get_name = get_name,
    .set_name = set_name,
    .get_scale = get_scale,
    .set_scale = set_scale,
    .copy = copy,
    .get_input_distance = get_distance<input>,
    .get_output_distance = get_distance<output>,
    .get_transform_count = get_transform_count,
    .set_input_distance = set_distance<input>,
    .set_output_distance = set_distance<output>,
    .set_transform_count = set_transform_count,
};

// One record shared by all nodes that set_defaults prepares, so a hook changed here is changed for
// each of them.
constinit vtr_dft_hooks hooks_of_the_process{};

Index second_level_cache_size() { return vtr_serv_get_cache_size(0); }

// Nodes may be made on several threads at once.
void offer_cache_size_hook() {
    Index (*empty)() = nullptr;
    // The hook is stored only if the slot is still null. A failed exchange needs no answer, since
    // it means that a hook is already in place.
    std::atomic_ref(hooks_of_the_process.cache_size).compare_exchange_strong(empty, second_level_cache_size);
}

void set_defaults(Node* node) {
    node->signature = node_signature;
    node->commit_status = VTR_DFT_UNCOMMITTED;
    node->release = release;
    node->methods = &methods;
    node->hooks = &hooks_of_the_process;
    node->transform_count = 1;
    node->complex_storage = VTR_DFT_INTERLEAVED;
    node->real_storage = VTR_DFT_SEPARATE_PARTS;
    node->conjugate_even_storage = VTR_DFT_PACKED_REALS;
    node->placement = VTR_DFT_IN_PLACE;
    node->packed_format = VTR_DFT_CCS_FORMAT;
    node->ordering = VTR_DFT_ORDERED;
    node->config_word_4 = default_config_word_4;
    node->forward_scale = 1;
    node->backward_scale = 1;
    node->user_threads = 1;
}

// One transform of a dense array.
bool set_shape(Node* node, std::span<const Index> lengths) {
    node->rank = lengths.size();
    if (!resize(node->user_dimensions, node->rank) || !resize(node->user_transforms, 1)) return false;
    // The first dimension is the contiguous one: lengths 4, 3, 2 give strides 1, 4, 12.
    Index stride = 1;
    for (int32_t d = 0; d < node->rank; ++d) {
        node->user_dimensions.triples[d] = {
            .length = lengths[d], .input_stride = stride, .output_stride = stride};
        stride = wrapping_product(stride, lengths[d]);
    }
    node->user_transforms.triples[0] = {.count = 1, .input_distance = 0, .output_distance = 0};
    return assign(node->working_dimensions, node->user_dimensions) &&
           assign(node->working_transforms, node->user_transforms);
}

}  // namespace

// A setting added to the node has to be added here too, or copies lose it. Rank, scales, lengths
// and strides are not included, so the caller has to provide them.
void copy_settings(const Node* from, Node* to) {
    to->precision = from->precision;
    to->domain = from->domain;
    to->placement = from->placement;
    to->ordering = from->ordering;
    to->complex_storage = from->complex_storage;
    to->real_storage = from->real_storage;
    to->conjugate_even_storage = from->conjugate_even_storage;
    to->packed_format = from->packed_format;
    to->four_step_request = from->four_step_request;
    to->config_word_4 = from->config_word_4;
    to->transform_count = from->transform_count;
    to->input_offset = from->input_offset;
    to->output_offset = from->output_offset;
    to->input_distance = from->input_distance;
    to->output_distance = from->output_distance;
}

}  // namespace vtr::dft

using namespace vtr::dft;

vtr_dft_status vtr_dft_dfti_create_node(vtr_dft_node** handle, int32_t precision, int32_t domain,
                                        int32_t rank, const vtr_int* lengths) {
    if (rank < 1) return VTR_DFT_OUT_OF_MEMORY;  // no array of so many dimensions can be had
    const std::span all_lengths(lengths, rank);
    if (std::ranges::count(all_lengths, 0) > 0) return VTR_DFT_BAD_ARGUMENT;

    OwnedNode node = allocate_zeroed_node();
    // The shape comes before the defaults, so on failure release is still null and destroy frees
    // just the arrays and the node.
    if (!node || !set_shape(node.get(), all_lengths)) return VTR_DFT_OUT_OF_MEMORY;
    set_defaults(node.get());
    node->precision = precision;
    node->domain = domain;
    offer_cache_size_hook();
    *handle = node.release();
    return VTR_DFT_SUCCESS;
}

vtr_dft_status vtr_dft_free_allocated_buffers(vtr_dft_node* node) {
    const Algorithm* holder = node->commit_status == VTR_DFT_COMMITTED ? node->algorithm_record : nullptr;
    // An algorithm with a free_data function of its own keeps its data here. Only without one is
    // algorithm_data taken to be a Node, as the cast below requires.
    if (holder && holder->free_data) return VTR_DFT_SUCCESS;
    // The field is cleared before the held node is destroyed, so a repeated call finds nothing to
    // do.
    if (auto* held = static_cast<Node*>(std::exchange(node->algorithm_data, nullptr))) held->destroy(held);
    return VTR_DFT_SUCCESS;
}

vtr_dft_status vtr_dft_dfti_get_version_string(char* text, size_t count) {
    char version[198] = {};
    vtr_serv_getversionstring_c(version, sizeof version);
    // Without a terminator in the buffer, the search ends at its full 198 characters. The caller
    // gets at most count characters, and no terminator is added.
    const size_t length = std::ranges::find(version, '\0') - version;
    std::copy_n(version, std::min(count, length), text);
    return VTR_DFT_SUCCESS;
}
