// One checker for any descriptor. A Case says what a program would set; the checker lays the data out, runs
// the transform and compares every number with a direct sum in higher precision. Gaps hold NaN and must keep
// their bits, the arrays end at guard pages, and out of place the input must stay as it was.
#pragma once

#include <vtr/dft.h>

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "support/arrays.hpp"

namespace vtr::test {

enum class Form { complex, separate_parts, real_interleaved, real_ccs, real_packed, real_permuted };
inline constexpr Form all_forms[] = {Form::complex,  Form::separate_parts, Form::real_interleaved,
                                     Form::real_ccs, Form::real_packed,    Form::real_permuted};

inline bool is_real(Form form) { return form >= Form::real_interleaved; }
inline bool is_packed(Form form) { return form >= Form::real_ccs; }

enum class Way { forward, backward };
inline constexpr Way both_ways[] = {Way::forward, Way::backward};
inline constexpr int32_t both_precisions[] = {VTR_DFT_SINGLE_PRECISION, VTR_DFT_DOUBLE_PRECISION};
inline constexpr int32_t both_placements[] = {VTR_DFT_IN_PLACE, VTR_DFT_OUT_OF_PLACE};

// Where the signal or the spectrum lies, in its own elements.
struct Side {
    Index offset = 0;
    std::vector<Index> strides = {};
    Index distance = 0;
};

struct Case {
    std::vector<Index> lengths;
    Form form = Form::complex;
    int32_t precision = VTR_DFT_DOUBLE_PRECISION;
    int32_t placement = VTR_DFT_OUT_OF_PLACE;
    Way way = Way::forward;
    Index count = 1;
    double scale = 1;
    Side signal = {}, spectrum = {};  // dense without strides; in place, with room for the spectrum
    std::function<void(vtr_dft_node*)> adjust = {};  // further settings before the commit
};
std::ostream& operator<<(std::ostream& out, const Case& c);

// The case in both precisions, placements and directions.
std::vector<Case> variants_of(const Case& c);

// Gives the case strides in a random order and of either sign, with gaps, distances and offsets.
void scatter_layout(Case& c, Random& random);

struct DestroyNode {
    void operator()(vtr_dft_node* node) const { node->destroy(node); }
};
using NodeHandle = std::unique_ptr<vtr_dft_node, DestroyNode>;

// Null when memory is short.
NodeHandle make_node(const Case& c);
NodeHandle committed_node(const Case& c);

// Gives a node that has the lengths, the precision and the domain of the case all its other settings.
void apply_settings(const Case& c, vtr_dft_node* node);

// The arguments of a compute function after the node.
using DataPointers = std::array<void*, 4>;
vtr_dft_status compute(vtr_dft_node* node, Way way, const DataPointers& data);

// Whether transform(data) answers 0 and does what the case describes.
testing::AssertionResult computes_right(const Case& c,
                                        const std::function<vtr_dft_status(const DataPointers&)>& transform);
testing::AssertionResult computes_right(const Case& c, vtr_dft_node* node);
testing::AssertionResult computes_right(const Case& c);

}  // namespace vtr::test
