// The inner kernel: a packed block of A times a block of B, tile by tile. Each panel of B meets all
// panels of A. The first of these tiles spreads every value of B into all lanes of a vector, and keeps the
// vectors in a buffer that fits the first-level cache; the others only have to multiply.
#pragma once

#include "blas/gemm/panels.hpp"

namespace vtr::blas {

// A block of B, packed or in place: real j of step l of panel q lies at
// data + q panel_stride + l step + j across.
template <RealElement R>
struct BlockOfB {
    const R* data;
    Index panel_stride, step, across;
    Index last_step;  // in a last panel of fewer than nu columns

    BlockOfB from_panel(Index q) const {
        return {data + q * panel_stride, panel_stride, step, across, last_step};
    }
};

template <int Row = 0, Element T>
BlockOfB<RealOf<T>> packed_b(Index n, Panels<const T> panels) {
    using Traits = GemmTraits<T, Row>;
    return {.data = as_reals(panels.data),
            .panel_stride = panels.stride * parts_of<T>,
            .step = 4,
            .across = 1,
            .last_step = Traits::b_width(n % Traits::nu) * parts_of<T>};
}

template <RealElement R>
BlockOfB<R> b_in_place(const Operand<R>& b) {
    const Index step = b.op == Op::none ? 1 : b.stored.ld;
    const Index across = b.op == Op::none ? b.stored.ld : 1;
    return {
        .data = b.stored.data, .panel_stride = 4 * across, .step = step, .across = across, .last_step = step};
}

enum class Update { add, replace };

// C += a b, or C := a b without reading it, for an m x n block. Each element's sum is complete
// before C is added.
template <Element T, bool ShuffledRows = false>
void multiply_block(Index m, Index n, Index k, Panels<const T> a, const BlockOfB<RealOf<T>>& b, Update update,
                    Matrix<T> c);

}  // namespace vtr::blas
