// The gathers and scatters of the line runner. Between neighbouring lines and contiguous rows they are
// transpositions, done in square tiles of one vector a side.
#include <cstring>

#include "dft/lines.hpp"

namespace vtr::dft {
namespace {

// Lines of elements of type T. The steps count reals, since complex numbers in a packed spectrum may be an
// odd number of reals apart.
template <Element T>
struct Block {
    RealOf<T>* first;
    Index stride, distance;

    T* at(Index element, Index line) const {
        return reinterpret_cast<T*>(first + element * stride + line * distance);
    }
    Block from(Index element, Index line) const { return {as_reals(at(element, line)), stride, distance}; }
    Block transposed() const { return {first, distance, stride}; }

    bool has_contiguous_lines() const { return stride == parts_of<T>; }
    bool has_adjacent_lines() const { return distance == parts_of<T>; }
};

template <Element T>
VTR_INLINE void move_element(const T* from, T* to) {
    std::memcpy(to, from, sizeof(T));
}

// By value, so that the loops keep the strides in registers. The callers take them by reference: to copy such
// a record just after it was written costs more than a short line.
template <Element T>
VTR_INLINE void move_along_lines(Block<T> from, Block<T> to, Index length, Index count) {
    for (Index line = 0; line < count; ++line) {
#pragma GCC unroll 4
        for (Index j = 0; j < length; ++j) move_element(from.at(j, line), to.at(j, line));
    }
}

template <Element T>
[[gnu::noinline]] void move_across_lines(const Block<T>& from, const Block<T>& to, Index length,
                                         Index count) {
    move_along_lines(from.transposed(), to.transposed(), count, length);
}

// Where lines are neighbours the inner loop goes across them, so that whole cache lines of the caller's array
// are used. That is the side with the larger stride, since the rows of a scratch area are contiguous. Two or
// three lines are worth the second function only if each of their elements has a cache line of its own.
template <Element T>
void move_one_by_one(const Block<T>& from, const Block<T>& to, Index length, Index count) {
    constexpr Index cache_line = 64 / sizeof(RealOf<T>);
    if (count > 1) {
        const Block<T>& array = std::abs(from.stride) > std::abs(to.stride) ? from : to;
        const Index stride = std::abs(array.stride);
        if (std::abs(array.distance) < stride && (count > 3 || stride >= cache_line)) {
            move_across_lines(from, to, length, count);
            return;
        }
    }
    move_along_lines(from, to, length, count);
}

// The vectors of the tile are so many reals apart.
template <Element T>
VTR_INLINE void transpose_tile(const RealOf<T>* from, Index from_step, RealOf<T>* to, Index to_step) {
    constexpr int lanes = Vec<T>::lanes;
    auto tile = values_of<lanes>([=](int i) VTR_INLINE_LAMBDA {
        return Vec<T>::load(reinterpret_cast<const T*>(from + i * from_step));
    });
    transpose(tile);
    unroll<lanes>([&](int i) VTR_INLINE_LAMBDA { tile[i].store(reinterpret_cast<T*>(to + i * to_step)); });
}

enum class Move { gather, scatter };

// Width adjacent lines of the caller's array, for a length that is a multiple of the lanes. The outer loop
// goes along the lines, so that each piece of the array is visited once.
template <Element T, Move Way, int Width>
[[gnu::noinline]] void transpose_strip(Block<T> array, Block<T> rows, Index length) {
    constexpr int lanes = Vec<T>::lanes;
    for (Index j = 0; j < length; j += lanes) {
        RealOf<T>* across = array.first + j * array.stride;
        RealOf<T>* along = rows.first + j * parts_of<T>;
        unroll<Width / lanes>([&](int tile) VTR_INLINE_LAMBDA {
            if constexpr (Way == Move::gather) {
                transpose_tile<T>(across + tile * lanes * parts_of<T>, array.stride, along, rows.distance);
            } else {
                transpose_tile<T>(along, rows.distance, across + tile * lanes * parts_of<T>, array.stride);
            }
            // One pointer that moves on: an address for each row would not fit the registers.
            along += opaque(lanes * rows.distance);
        });
    }
}

// Strips of Width lines, then of half as many and so on. Answers how many lines it has moved.
template <Element T, Move Way, int Width>
Index transpose_strips(Block<T> array, Block<T> rows, Index length, Index count) {
    Index done = 0;
    for (; done + Width <= count; done += Width) {
        transpose_strip<T, Way, Width>(array.from(0, done), rows.from(0, done), length);
    }
    if constexpr (Width > Vec<T>::lanes) {
        if (done < count) {
            done += transpose_strips<T, Way, Width / 2>(array.from(0, done), rows.from(0, done), length,
                                                        count - done);
        }
    }
    return done;
}

template <Element T, Move Way>
void transpose_block(Block<T> from, Block<T> to, Index length, Index count) {
    constexpr int widest = LineRunner<RealOf<T>>::block_width;
    const Block<T> array = Way == Move::gather ? from : to;
    const Block<T> rows = Way == Move::gather ? to : from;
    const Index tiled_length = round_down(length, Vec<T>::lanes);
    const Index tiled_count = transpose_strips<T, Way, widest>(array, rows, tiled_length, count);
    if (tiled_length < length) {
        move_one_by_one(from.from(tiled_length, 0), to.from(tiled_length, 0), length - tiled_length,
                        tiled_count);
    }
    if (tiled_count < count) {
        move_one_by_one(from.from(0, tiled_count), to.from(0, tiled_count), length, count - tiled_count);
    }
}

template <Element T>
void move_block(Block<T> from, Block<T> to, Index length, Index count) {
    if (from.has_contiguous_lines() && to.has_contiguous_lines()) {
        for (Index line = 0; line < count; ++line) {
            std::memcpy(to.at(0, line), from.at(0, line), length * sizeof(T));
        }
    } else if (count > 1 && from.has_adjacent_lines() && to.has_contiguous_lines()) {
        transpose_block<T, Move::gather>(from, to, length, count);
    } else if (count > 1 && from.has_contiguous_lines() && to.has_adjacent_lines()) {
        transpose_block<T, Move::scatter>(from, to, length, count);
    } else {
        move_one_by_one(from, to, length, count);
    }
}

}  // namespace

template <RealElement R>
void move_lines(const Line<R>& from, const Line<R>& to, Axis lines) {
    const auto move = [&]<Element T>(std::type_identity<T>, R* source, R* target) {
        move_block<T>({source, from.stride, lines.input_step}, {target, to.stride, lines.output_step},
                      from.length, lines.count);
    };
    if (from.is_interleaved() && to.is_interleaved()) {
        move(std::type_identity<Complex<R>>{}, from.re, to.re);
        return;
    }
    move(std::type_identity<R>{}, from.re, to.re);
    if (from.kind != LineKind::reals) move(std::type_identity<R>{}, from.im, to.im);
}

#define INSTANTIATE(p, R) template void move_lines<R>(const Line<R>&, const Line<R>&, Axis);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::dft
