// A node algorithm computes whole transforms of one special kind, without the planner and without the core
// library. A commit offers the node to a list of them in turn; the last in each list hands it to the planner.
#pragma once

#include "dft/node.hpp"

struct vtr_dft_algorithm {
    const char* name;
    // Answers 0 if it has taken the node. Any other answer leaves the node to the next algorithm.
    vtr_dft_status (*try_to_take)(const vtr_dft_algorithm* self, vtr_dft_node* node);
    // Frees the node's algorithm_data, which may be null. Missing if the algorithm keeps nothing there.
    void (*free_data)(void* data) = nullptr;
};

namespace vtr::dft {

using Algorithm = vtr_dft_algorithm;

// The answer of an algorithm that is not made for the node.
inline constexpr Status not_applicable = 100;

inline void free_algorithm_data(Node* node) {
    const Algorithm* holder = node->algorithm_record;
    if (holder && holder->free_data) holder->free_data(std::exchange(node->algorithm_data, nullptr));
}

// What an algorithm brings when it has all that it needs.
struct Takeover {
    vtr_dft_compute forward, backward;
    void* data = nullptr;
};

// Frees what the last commit has built, and commits the node to the algorithm.
inline Status take_node(Node* node, const Algorithm* algorithm, const Takeover& takeover) {
    node->release(node);
    node->algorithm_record = algorithm;
    if (algorithm->free_data) node->algorithm_data = takeover.data;
    mark_committed(node, takeover.forward, takeover.backward);
    return VTR_DFT_SUCCESS;
}

inline bool is_for_planner_only(const Node* node) { return node->flags & VTR_DFT_PLANNER_ONLY; }
inline bool is_one_transform(const Node* node) {
    return node->transform_count == 1 && node->working_transforms.count == 1;
}

// In algorithms/separate_parts.cpp; the first two serve both precisions.
extern const Algorithm separate_parts_by_dimensions, separate_parts_by_levels;

// Those of one precision, in algorithms/.
template <RealElement R>
struct Algorithms {
    static const Algorithm separate_parts;
    static const Algorithm short_line_by_kernel, short_line_by_spec;
    static const Algorithm complex_cube, real_cube;
    static const Algorithm long_real_line;
};
extern template struct Algorithms<float>;
extern template struct Algorithms<double>;

}  // namespace vtr::dft
