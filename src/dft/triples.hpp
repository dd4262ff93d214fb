// The arrays of dimensions and of transform levels in a node. Both hold triples of a count, an input step and
// an output step, and the commit treats them alike.
#pragma once

#include <algorithm>
#include <span>

#include "dft/node.hpp"
#include "dft/owned.hpp"

namespace vtr::dft {

template <class T>
concept TripleArray = std::same_as<T, vtr_dft_dimensions> || std::same_as<T, vtr_dft_levels>;

template <TripleArray Array>
auto triples_of(const Array& array) {
    return std::span(array.triples, array.count);
}

// Makes room for `count` triples, whose values are then unspecified. A failure changes nothing.
template <TripleArray Array>
bool resize(Array& array, int32_t count) {
    if (count > array.count) {
        auto larger = allocate_array<std::remove_pointer_t<decltype(array.triples)>>(count);
        if (!larger) return false;
        vtr_serv_vtr_free(array.triples);
        array.triples = larger.release();
    }
    array.count = count;
    return true;
}

template <TripleArray Array>
bool assign(Array& target, const Array& source) {
    if (!resize(target, source.count)) return false;
    std::ranges::copy(triples_of(source), target.triples);
    return true;
}

template <TripleArray Array>
void set_output_steps_to_input_steps(Array& array) {
    for (auto& [count, input_step, output_step] : triples_of(array)) output_step = input_step;
}

template <TripleArray Array>
void set_input_steps_to_output_steps(Array& array) {
    for (auto& [count, input_step, output_step] : triples_of(array)) input_step = output_step;
}

// An exchange sort, which is not stable. Programs can see the order that it gives to equal steps.
template <TripleArray Array>
void sort_by_input_step(Array& array) {
    const auto input_step_at = [&](int32_t i) {
        const auto [count, input_step, output_step] = array.triples[i];
        return input_step;
    };
    for (int32_t i = 0; i < array.count; ++i) {
        for (int32_t j = i + 1; j < array.count; ++j) {
            if (input_step_at(i) > input_step_at(j)) std::swap(array.triples[i], array.triples[j]);
        }
    }
}

template <TripleArray Array>
void remove_triple(Array& array, int32_t place) {
    std::copy(array.triples + place + 1, array.triples + array.count, array.triples + place);
    --array.count;
}

// Removes the triples whose count is 1, but never the last one that is left.
template <TripleArray Array>
void drop_units(Array& array) {
    for (int32_t i = array.count - 1; i >= 0 && array.count > 1; --i) {
        const auto [count, input_step, output_step] = array.triples[i];
        if (count == 1) remove_triple(array, i);
    }
}

// Joins each level with the one before it if it only continues that.
// So {2, 1, 1} and {3, 2, 2} become {6, 1, 1}.
inline void merge_levels(vtr_dft_levels& levels) {
    for (int32_t i = levels.count - 1; i > 0; --i) {
        vtr_dft_level& inner = levels.triples[i - 1];
        const vtr_dft_level outer = levels.triples[i];
        const bool continues = wrapping_product(inner.count, inner.input_distance) == outer.input_distance &&
                               wrapping_product(inner.count, inner.output_distance) == outer.output_distance;
        if (continues) {
            inner.count = wrapping_product(inner.count, outer.count);
            remove_triple(levels, i);
        }
    }
}

inline void simplify_levels(vtr_dft_levels& levels) {
    sort_by_input_step(levels);
    drop_units(levels);
    merge_levels(levels);
}

}  // namespace vtr::dft
