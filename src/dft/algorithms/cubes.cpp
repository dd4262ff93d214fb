// The algorithms for one small dense cube, complex or real: three passes of straight-line code, without a
// plan and without memory other than the stack.
#include "dft/algorithm.hpp"
#include "dft/data.hpp"
#include "dft/short_lines.hpp"
#include "dft/triples.hpp"

namespace vtr::dft {
namespace {

constexpr Index longest_side = 10;

bool is_one_small_cube(const Node* node) {
    const Index side = node->first_length;
    const auto has_side = [=](const vtr_dft_dimension& dimension) { return dimension.length == side; };
    return node->working_rank == 3 && 1 <= side && side <= longest_side &&
           std::ranges::all_of(triples_of(node->working_dimensions), has_side) && is_one_transform(node) &&
           node->complex_storage == VTR_DFT_INTERLEAVED && is_unscaled(node);
}

// Whether the rows follow each other at these strides, and the planes without a further gap.
bool has_row_strides(const Node* node, Index input, Index output) {
    const Index side = node->first_length;
    const vtr_dft_dimension* dimensions = node->working_dimensions.triples;
    return has_unit_strides(node) && dimensions[1].input_stride == input &&
           dimensions[1].output_stride == output && dimensions[2].input_stride == side * input &&
           dimensions[2].output_stride == side * output;
}

// Dimensions 2 and 1 of `side` planes of `side` rows of `width` complex numbers. Only the first pass reads
// `in`.
template <RealElement R>
void transform_across_rows(R* in, R* out, Index side, Index width, Direction direction) {
    const Index row = 2 * width;
    const Index plane = side * row;
    transform_short_lines<R>(Line<R>::of_complex(in, side, plane), Line<R>::of_complex(out, side, plane),
                             {side * width, 2, 2}, direction, 1);
    for (Index p = 0; p < side; ++p) {
        const Line<R> column = Line<R>::of_complex(out + p * plane, side, row);
        transform_short_lines<R>(column, column, {width, 2, 2}, direction, 1);
    }
}

template <RealElement R, Direction Way>
Status compute_complex_cube(Node* node, void* in, void* out, void*, void*) {
    const Operands<R> data = complex_operands<R>(node, in, out);
    const Index side = node->first_length;
    const Axis rows{side * side, 2 * side, 2 * side};
    transform_short_lines<R>(Line<R>::of_complex(data.in, side, 2), Line<R>::of_complex(data.out, side, 2),
                             rows, Way, 1);
    transform_across_rows(data.out, data.out, side, side, Way);
    return VTR_DFT_SUCCESS;
}

template <RealElement R>
Status try_complex_cube(const Algorithm* self, Node* node) {
    if (!is_one_small_cube(node) || !has_row_strides(node, node->first_length, node->first_length)) {
        return not_applicable;
    }
    return take_node(
        node, self,
        {compute_complex_cube<R, Direction::forward>, compute_complex_cube<R, Direction::backward>});
}

// A row of reals has the room of its spectrum. All input is read, into the stack, before any output is
// written.
template <RealElement R, Direction Way>
Status compute_real_cube(Node* node, void* in, void* out, void*, void*) {
    const Operands<R> data = real_operands<R>(node, Way, in, out, 2);
    const Index side = node->first_length;
    const Index width = side / 2 + 1;
    const fft::RealCodelet<R> codelet = fft::find_real_codelet<R>(side, Way);
    const auto transform_rows = [=](const R* from, R* to) {
        for (Index r = 0; r < side * side; ++r) {
            codelet(from + 2 * width * r, to + 2 * width * r, 1, fft::Layout::ccs);
        }
    };

    alignas(64) R half_done[(longest_side + 2) * longest_side * longest_side];
    if constexpr (Way == Direction::forward) {
        transform_rows(data.in, half_done);
        transform_across_rows(half_done, data.out, side, width, Way);
    } else {
        transform_across_rows(data.in, half_done, side, width, Way);
        transform_rows(half_done, data.out);
    }
    return VTR_DFT_SUCCESS;
}

// The strides may be those of either direction: both describe the same two arrays, and both directions work.
template <RealElement R>
Status try_real_cube(const Algorithm* self, Node* node) {
    if (!is_one_small_cube(node)) return not_applicable;
    const Index width = node->first_length / 2 + 1;
    if (!has_row_strides(node, 2 * width, width) && !has_row_strides(node, width, 2 * width)) {
        return not_applicable;
    }
    return take_node(node, self,
                     {compute_real_cube<R, Direction::forward>, compute_real_cube<R, Direction::backward>});
}

}  // namespace

template <RealElement R>
const Algorithm Algorithms<R>::complex_cube{"complex cube", try_complex_cube<R>};
template <RealElement R>
const Algorithm Algorithms<R>::real_cube{"real cube", try_real_cube<R>};

#define INSTANTIATE(p, R)                                 \
    template const Algorithm Algorithms<R>::complex_cube; \
    template const Algorithm Algorithms<R>::real_cube;
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::dft
