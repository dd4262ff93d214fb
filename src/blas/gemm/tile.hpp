// The tile kernel, where a matrix product spends its time: two vectors of A times four reals of B, in
// eight sums that stay in registers while k runs. It is the same for all four precisions, because
// two complex columns of B are four reals too; only what becomes of the sums differs.
//
//                     b0    b1    b2    b3       each in every lane of a vector
//     a, vector 0    s00   s10   s20   s30
//     a, vector 1    s01   s11   s21   s31
#pragma once

#include "common/vec.hpp"

namespace vtr::blas {

template <Element T, int Vectors, int Columns>
using Tile = std::array<std::array<Vec<T>, Vectors>, Columns>;

// Vector by vector: cleared as a whole, a tile would live in memory.
template <Element T, int Vectors, int Columns>
VTR_INLINE Tile<T, Vectors, Columns> zero_tile() {
    Tile<T, Vectors, Columns> tile;
    unroll<Vectors * Columns>([&](int s)
                                  VTR_INLINE_LAMBDA { tile[s / Vectors][s % Vectors] = Vec<T>::zero(); });
    return tile;
}

// The sums over l < k of a(l, v) b(l, j), each from +0 in ascending l. b returns a reference to a
// vector that is ready in memory, or the value of one that it has to make.
//
// A multiply overwrites one of its operands, and the processor has only so many loads and so many
// instructions a cycle. The first two columns are therefore loaded and used up, while the last two
// stay in memory and use up A: a step is 8 multiplies and 8 adds in 24 instructions, with 8 loads.
template <RealElement R, int Vectors, int Columns, class A, class B>
VTR_INLINE Tile<R, Vectors, Columns> multiply_tile(Index k, A a, B b) {
    constexpr bool b_is_expanded = std::is_reference_v<decltype(b(0, 0))>;
    auto sums = zero_tile<R, Vectors, Columns>();
    const auto step = [&](Index l) VTR_INLINE_LAMBDA {
        std::array<Vec<R>, Vectors> rows;
        unroll<Vectors>([&](int v) VTR_INLINE_LAMBDA { rows[v] = in_register(a(l, v)); });
        unroll<Columns>([&](auto j) VTR_INLINE_LAMBDA {
            if constexpr (j < 2 || !b_is_expanded) {
                const Vec<R> column = in_register(b(l, j));
                unroll<Vectors>([&](int v) VTR_INLINE_LAMBDA { multiply_add(sums[j][v], column, rows[v]); });
            } else {
                unroll<Vectors>(
                    [&](int v) VTR_INLINE_LAMBDA { multiply_add_from_memory(sums[j][v], rows[v], b(l, j)); });
            }
        });
    };
    // The odd steps come first: behind the main loop they would make g++ copy sums inside it.
    constexpr int unrolled = b_is_expanded ? 4 : 2;
    Index l = 0;
    for (; l < k % unrolled; ++l) step(l);
    for (; l < k; l += unrolled) unroll<unrolled>([&](int u) VTR_INLINE_LAMBDA { step(l + u); });
    return sums;
}

// The same for elements of any type; b(l, j) counts reals. A complex column leaves the sums of
// a Re b and of a Im b, which are put together once, at the end.
template <Element T, int Vectors, int Columns, class A, class B>
VTR_INLINE Tile<T, Vectors, Columns> tile_product(Index k, A a, B b) {
    const auto sums = multiply_tile<RealOf<T>, Vectors, Columns * parts_of<T>>(k, a, b);
    if constexpr (is_complex<T>) {
        Tile<T, Vectors, Columns> product;
        unroll<Columns>([&](int j) VTR_INLINE_LAMBDA {
            unroll<Vectors>([&](int v) VTR_INLINE_LAMBDA {
                product[j][v] = subtract_add(sums[2 * j][v].template as<T>(),
                                             swap_parts(sums[2 * j + 1][v].template as<T>()));
            });
        });
        return product;
    } else {
        return sums;
    }
}

// The a(l, v) of a packed panel.
template <Element T>
VTR_INLINE auto steps_of_panel(const T* panel) {
    using V = Vec<RealOf<T>>;
    return [reals = as_reals(panel)](Index l, int v)
               VTR_INLINE_LAMBDA { return V::load_aligned(reals + (2 * l + v) * V::lanes); };
}

}  // namespace vtr::blas
