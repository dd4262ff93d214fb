// The algorithms for complex data in two arrays. Only one of them computes: it takes a batch of lines, and
// shares it out among the program's threads. The other two reduce a node to children that are such batches:
//
//     several dimensions    one child for each; the other dimensions join the levels of its batch
//     several levels        one child without the outermost level, called in a loop
#include "dft/algorithm.hpp"
#include "dft/core_functions.hpp"
#include "dft/data.hpp"
#include "dft/lines.hpp"
#include "dft/plans.hpp"
#include "dft/triples.hpp"

namespace vtr::dft {
namespace {

using fft::Data;

bool is_offered(const Node* node) { return has_separate_parts(node) && !is_for_planner_only(node); }

// Threads get whole groups of lines: as many as have their elements in one cache line, on a side with a
// stride.
template <RealElement R>
Index lines_per_group(const Node* node) {
    const auto on_side = [](Index stride, Index distance) -> Index {
        constexpr Index cache_line = 64 / sizeof(R);
        if (stride == 1 || distance < -cache_line || distance > cache_line) return 1;
        return cache_line / std::max<Index>(std::abs(distance), 1);
    };
    return std::max(on_side(node->first_input_stride, node->input_distance),
                    on_side(node->first_output_stride, node->output_distance));
}

// One for each group, or for each contiguous line; but short lines go together to fill 256 bytes of each
// array.
template <RealElement R>
Index proposed_shares(const Node* node) {
    if (node->first_output_stride != 1) return node->transform_count / lines_per_group<R>(node);
    constexpr Index short_line = 256 / sizeof(R);
    return node->transform_count * std::min(node->first_length, short_line) / short_line;
}

template <RealElement R>
struct BatchJob {
    const Node* node;
    SeparateOperands<R> data;
    LineCompute line;
};

template <RealElement R>
Status transform_share(int32_t index, int32_t count, void* arguments) {
    const auto& [node, data, line] = *static_cast<const BatchJob<R>*>(arguments);
    if (node->transform_count < 1) return VTR_DFT_SUCCESS;
    const Index group = lines_per_group<R>(node);
    const Interval groups = share_of(round_up(node->transform_count, group) / group, index, count);
    const Interval lines =
        Interval{groups.first * group, groups.end * group}.within({0, node->transform_count});
    if (lines.size() < 1) return VTR_DFT_SUCCESS;

    const WorkBuffer<std::byte> work(node->work_size);
    if (node->work_size > 0 && !work) return VTR_DFT_OUT_OF_MEMORY;
    const Axis axis{lines.size(), node->input_distance, node->output_distance};
    const Line<R> in = Line<R>::of_parts(data.in, node->first_length, node->first_input_stride);
    const Line<R> out = Line<R>::of_parts(data.out, node->first_length, node->first_output_stride);
    return LineRunner<R>().run(in.shifted(lines.first * axis.input_step),
                               out.shifted(lines.first * axis.output_step), axis,
                               LineCall{line, node, work.data()});
}

template <RealElement R, Direction Way>
Status compute_batch(Node* node, void* re_in, void* im_in, void* re_out, void* im_out) {
    BatchJob<R> job{node, separate_operands<R>(node, re_in, im_in, re_out, im_out),
                    in_direction<R>(node->complex_line, Way)};
    return run_in_parallel(node, proposed_shares<R>(node), transform_share<R>, &job);
}

template <RealElement R>
Status try_batch(const Algorithm* self, Node* node) {
    if (!is_offered(node) || node->working_rank != 1 || node->working_transforms.count != 1) {
        return not_applicable;
    }
    if (node->first_length < 1 || node->first_length > INT32_MAX) return not_applicable;
    OwnedSpec<R, Data::split> made;
    if (const Status status = made.create(node->first_length)) return status;
    take_node(node, self, {compute_batch<R, Direction::forward>, compute_batch<R, Direction::backward>});
    GeneralPlan<R, Data::split>::attach(node, std::move(made));
    return VTR_DFT_SUCCESS;
}

// A child for one dimension of its parent, with room for so many levels; null when memory is short. It is
// committed by `recommit`, so that only its working arrays count.
OwnedNode make_child(const Node* parent, vtr_dft_dimension dimension, int32_t level_count) {
    Node* made = nullptr;
    vtr_dft_dfti_create_node(&made, parent->precision, parent->domain, 1, &dimension.length);
    OwnedNode child(made);
    if (!child || !resize(child->working_transforms, level_count)) return nullptr;
    child->working_dimensions.triples[0] = dimension;
    child->algorithm_list = parent->algorithm_list;
    child->complex_storage = VTR_DFT_SEPARATE_PARTS;
    child->requested_threads = parent->thread_count;
    child->user_threads = parent->user_threads;
    return child;
}

// For the one child that reads the parent's input.
void inherit_placement_and_scales(const Node* parent, Node* child) {
    child->placement = parent->placement;
    child->forward_scale = parent->forward_scale;
    child->backward_scale = parent->backward_scale;
}

// The four pointers of a compute call, in either precision. In place the last two repeat the first two.
class PartPointers {
public:
    PartPointers(const Node* node, void* re_in, void* im_in, void* re_out, void* im_out)
        : real_bytes_(node->precision == VTR_DFT_SINGLE_PRECISION ? sizeof(float) : sizeof(double)),
          in_{re_in, im_in},
          out_{re_out, im_out} {
        if (is_in_place(node)) out_ = in_;
        advance(node->input_offset, is_in_place(node) ? node->input_offset : node->output_offset);
    }

    void advance(Index input_reals, Index output_reals) {
        for (void*& part : in_) part = static_cast<std::byte*>(part) + input_reals * real_bytes_;
        for (void*& part : out_) part = static_cast<std::byte*>(part) + output_reals * real_bytes_;
    }

    // A child in place works on the output.
    Status compute_with(Node* child, Direction direction) const {
        const vtr_dft_compute compute =
            direction == Direction::forward ? child->forward_compute : child->backward_compute;
        if (is_in_place(child)) return compute(child, out_[0], out_[1], nullptr, nullptr);
        return compute(child, in_[0], in_[1], out_[0], out_[1]);
    }

private:
    Index real_bytes_;
    std::array<void*, 2> in_, out_;
};

// The algorithm_data is the child.
template <Direction Way>
Status compute_by_levels(Node* node, void* re_in, void* im_in, void* re_out, void* im_out) {
    const vtr_dft_level outermost = triples_of(node->working_transforms).back();
    const PartPointers first(node, re_in, im_in, re_out, im_out);
    for (Index t = 0; t < outermost.count; ++t) {
        PartPointers data = first;
        data.advance(t * outermost.input_distance, t * outermost.output_distance);
        if (const Status status = data.compute_with(static_cast<Node*>(node->algorithm_data), Way)) {
            return status;
        }
    }
    return VTR_DFT_SUCCESS;
}

Status try_by_levels(const Algorithm* self, Node* node) {
    const int32_t inner_levels = node->working_transforms.count - 1;
    if (!is_offered(node) || node->working_rank != 1 || inner_levels < 1) return not_applicable;
    OwnedNode child = make_child(node, node->working_dimensions.triples[0], inner_levels);
    if (!child) return VTR_DFT_OUT_OF_MEMORY;
    std::copy_n(node->working_transforms.triples, inner_levels, child->working_transforms.triples);
    inherit_placement_and_scales(node, child.get());
    if (const Status status = child->methods->recommit(child.get())) return status;
    return take_node(
        node, self,
        {compute_by_levels<Direction::forward>, compute_by_levels<Direction::backward>, child.release()});
}

void destroy_child(void* data) {
    if (Node* child = static_cast<Node*>(data)) child->destroy(child);
}

// The algorithm_data of a node of several dimensions: its children, from dimension 0 on.
struct ChildList {
    OwnedNode child;
    Owned<ChildList> next;
};

template <Direction Way>
Status compute_by_dimensions(Node* node, void* re_in, void* im_in, void* re_out, void* im_out) {
    const PartPointers data(node, re_in, im_in, re_out, im_out);
    for (const auto* link = static_cast<const ChildList*>(node->algorithm_data); link;
         link = link->next.get()) {
        if (const Status status = data.compute_with(link->child.get(), Way)) return status;
    }
    return VTR_DFT_SUCCESS;
}

// All but the child of dimension 0 work in place on the output, and do not scale.
OwnedNode make_child_for_dimension(const Node* parent, int32_t d) {
    const auto dimensions = triples_of(parent->working_dimensions);
    const auto levels = triples_of(parent->working_transforms);
    OwnedNode child = make_child(parent, dimensions[d], dimensions.size() + levels.size());
    if (!child) return nullptr;

    vtr_dft_level* own_levels = child->working_transforms.triples;
    for (size_t i = 0; i < dimensions.size(); ++i) {
        own_levels[i] = {dimensions[i].length, dimensions[i].input_stride, dimensions[i].output_stride};
    }
    own_levels[d].count = 1;
    std::ranges::copy(levels, own_levels + dimensions.size());

    if (d == 0) {
        inherit_placement_and_scales(parent, child.get());
    } else {
        set_input_steps_to_output_steps(child->working_dimensions);
        set_input_steps_to_output_steps(child->working_transforms);
    }
    simplify_levels(child->working_transforms);
    return child;
}

Status try_by_dimensions(const Algorithm* self, Node* node) {
    if (!is_offered(node) || node->working_rank == 1) return not_applicable;
    Owned<ChildList> children;
    for (int32_t d = node->working_rank - 1; d >= 0; --d) {
        OwnedNode child = make_child_for_dimension(node, d);
        Owned<ChildList> link = allocate_object<ChildList>();
        if (!child || !link) return VTR_DFT_OUT_OF_MEMORY;
        if (const Status status = child->methods->recommit(child.get())) return status;
        *link = {.child = std::move(child), .next = std::move(children)};
        children = std::move(link);
    }
    return take_node(node, self,
                     {compute_by_dimensions<Direction::forward>, compute_by_dimensions<Direction::backward>,
                      children.release()});
}

}  // namespace

constinit const Algorithm separate_parts_by_dimensions{"separate parts by dimensions", try_by_dimensions,
                                                       free_object<ChildList>};
constinit const Algorithm separate_parts_by_levels{"separate parts by levels", try_by_levels, destroy_child};

template <RealElement R>
const Algorithm Algorithms<R>::separate_parts{"separate parts", try_batch<R>};

#define INSTANTIATE(p, R) template const Algorithm Algorithms<R>::separate_parts;
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::dft
