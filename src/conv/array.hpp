// An operand of up to seven dimensions, and the one copy that packs, reverses, widens and narrows operands.
#pragma once

#include <vtr/conv.h>

#include <functional>
#include <limits>
#include <optional>

#include "common/loops.hpp"
#include "common/work_buffer.hpp"

namespace vtr::conv {

// One number for each dimension. Those beyond the rank mean nothing.
using Indices = std::array<Index, VTR_CONV_MAX_RANK>;

// a b for positive numbers, or the largest Index. With strides of 0 a few bytes make an input of any size, so
// counts of elements do overflow.
inline Index saturated_product(Index a, Index b) {
    Index product;
    return __builtin_mul_overflow(a, b, &product) ? std::numeric_limits<Index>::max() : product;
}

// Moves `index` on like an odometer whose wheels are the dimensions from `first` on, the first the fastest.
// False when it has come round to zero again.
VTR_INLINE bool advance(Indices& index, const Indices& lengths, int first, int rank) {
    for (int d = first; d < rank; ++d) {
        if (++index[d] < lengths[d]) return true;
        index[d] = 0;
    }
    return false;
}

// A view, which owns nothing. Strides count elements, and may be negative or zero.
template <class T>
struct Array {
    T* lowest;  // the address of the array as a caller passes it
    T* first;   // that of element (0, ..., 0)
    int rank;
    Indices lengths, strides;

    // Without gaps, and with dimension 0 running fastest.
    static Array dense(T* data, int rank, const Indices& lengths) {
        Array array{.lowest = data, .first = data, .rank = rank, .lengths = lengths, .strides = {1}};
        for (int d = 1; d < rank; ++d)
            array.strides[d] = saturated_product(array.strides[d - 1], lengths[d - 1]);
        return array;
    }

    Index count() const {
        Index product = lengths[0];
        for (int d = 1; d < rank; ++d) product = saturated_product(product, lengths[d]);
        return product;
    }

    // The address behind the highest element.
    T* end() const {
        T* highest = lowest;
        for (int d = 0; d < rank; ++d) highest += (lengths[d] - 1) * std::abs(strides[d]);
        return highest + 1;
    }

    // How far the element at `index` lies from the one whose indices from dimension `from` on are zero.
    Index offset(const Indices& index, int from) const {
        Index sum = 0;
        for (int d = from; d < rank; ++d) sum += index[d] * strides[d];
        return sum;
    }

    // The row that starts at element 0. A row runs along dimension 0.
    Strided<T> first_row() const { return {first, strides[0]}; }

    // Reverses the order of the elements in every dimension; none of them moves.
    void reverse() {
        for (int d = 0; d < rank; ++d) {
            first += (lengths[d] - 1) * strides[d];
            strides[d] = -strides[d];
        }
    }

    // Keeps only the elements with some indices in dimension d.
    void keep(int d, Interval indices) {
        const Index dropped_below = strides[d] < 0 ? lengths[d] - indices.end : indices.first;
        lowest += dropped_below * std::abs(strides[d]);
        first += indices.first * strides[d];
        lengths[d] = indices.size();
    }

    operator Array<const T>() const { return {lowest, first, rank, lengths, strides}; }
};

// Whether the ranges of their addresses meet.
template <class T>
bool share_memory(const Array<const T>& input, const Array<T>& output) {
    const std::less<const T*> below;
    return below(input.lowest, output.end()) && below(output.lowest, input.end());
}

// Copies n elements in ascending order, and converts them if the two precisions differ.
template <class From, Element To>
void copy_row(Index n, Strided<From> from, Strided<To> to) {
    using Wider = std::conditional_t<(sizeof(From) > sizeof(To)), std::remove_const_t<From>, To>;
    const auto copy = [n](auto source, auto target) {
        for_each_vector<Wider>(n, [=](auto at) { store_as<To>(at, target, load_as<Wider>(at, source)); });
    };
    with_unit_steps(copy, from, to);
}

// The same for all elements of an array, row by row. `to` has at least the lengths of `from`.
template <class From, Element To>
void copy_array(const Array<From>& from, const Array<To>& to) {
    Indices row{};
    do {
        const Strided<From> source{from.first + from.offset(row, 1), from.strides[0]};
        const Strided<To> target{to.first + to.offset(row, 1), to.strides[0]};
        copy_row(from.lengths[0], source, target);
    } while (advance(row, from.lengths, 1, from.rank));
}

// The memory of a dense copy of an input, which may or may not be made.
template <Element T>
class DenseCopy {
public:
    // Copies the input and turns it into a view of the copy. False when memory is short.
    [[nodiscard]] bool replace(Array<const T>& input) {
        const WorkBuffer<T>& buffer = buffer_.emplace(input.count());
        if (!buffer) return false;
        const auto copy = Array<T>::dense(buffer.data(), input.rank, input.lengths);
        copy_array(input, copy);
        input = copy;
        return true;
    }

private:
    std::optional<WorkBuffer<T>> buffer_;
};

}  // namespace vtr::conv
