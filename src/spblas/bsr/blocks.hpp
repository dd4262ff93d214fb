// BSR is CSR with a dense square block in place of each entry. The blocks have `order` rows and columns. A
// *segment* is the piece of a vector, or the rows of a dense matrix, that belongs to one block row or column.
//
//         a b e f          order 2, base 1:   pntrb = 1 3    pntre = 3 4    indx = 1 2 2
//     A = c d g h                             val   = a c b d   e g f h   i k j l
//         . . i j
//         . . k l          Base 0 has the same blocks by rows: a b c d   e f g h   i j k l
//
// This file has the views of such a matrix. The layout is always a constant, and so is a small order.
#pragma once

#include "spblas/bsr/call.hpp"

namespace vtr::sparse {

// An order is an Index or, so that the loops over small blocks unroll, a Constant.
template <class Order>
inline constexpr bool is_constant = !std::same_as<Order, Index>;

// body(order as a Constant) if it is in the list, else body(order).
template <int... Constants, class Body>
void with_order(Index order, Body body) {
    with_constant<Constants..., 0>(order, [&](auto constant) {
        if constexpr (constant == 0) {
            body(order);
        } else {
            body(constant);
        }
    });
}

// body(0), ..., body(order - 1)
template <class Order, class Body>
void for_each_index(Order order, Body body) {
    if constexpr (is_constant<Order>) {
#pragma GCC unroll 8
        for (Index k = 0; k < Order::value; ++k) body(k);
    } else {
        for (Index k = 0; k < order; ++k) body(k);
    }
}

enum class BlockLayout { by_rows, by_columns };

constexpr BlockLayout transposed_layout(BlockLayout layout) {
    return layout == BlockLayout::by_rows ? BlockLayout::by_columns : BlockLayout::by_rows;
}

// body(Constant<the layout of the blocks in that base>)
template <class Body>
void with_block_layout(Index base, Body body) {
    if (base == 0) {
        body(Constant<BlockLayout::by_rows>{});
    } else {
        body(Constant<BlockLayout::by_columns>{});
    }
}

template <Element T, BlockLayout Stored, class Order>
struct Block {
    const T* data;
    Order order;

    // A pointer, or Strided.
    auto column(Index c) const {
        if constexpr (Stored == BlockLayout::by_columns) {
            return data + c * order;
        } else {
            return Strided<const T>{data + c, order};
        }
    }
    const T* at(Index r, Index c) const { return element(column(c), r); }
    Factor<T> operator()(Index r, Index c) const { return load_factor(at(r, c)); }
    Block<T, transposed_layout(Stored), Order> transposed() const { return {data, order}; }
};

// The matrix of a call. The arrays of a BSC matrix are those of its transpose in BSR.
template <Element T, class I, BlockLayout Stored, class Order>
struct Bsr {
    static constexpr BlockLayout layout = Stored;
    static constexpr Index base = Stored == BlockLayout::by_rows ? 0 : 1;

    const T* values;
    const I *columns, *starts, *ends;
    Index origin;
    Order order;

    Bsr(const BsrCall<T, I>& call, Constant<Stored>, Order block_order)
        : values(call.val),
          columns(call.indx),
          starts(call.pntrb),
          ends(call.pntre),
          origin(load(starts)),
          order(block_order) {}

    // The positions of the blocks in block row i.
    Interval row(Index i) const { return {load(starts + i) - origin, load(ends + i) - origin}; }
    Index column(Index p) const { return load(columns + p) - base; }
    Block<T, Stored, Order> block(Index p) const { return {values + p * order * order, order}; }

    template <class U, Layout L>
    DenseColumns<U, L> segment(DenseColumns<U, L> x, Index i) const {
        return x.from_row(i * order);
    }
};

constexpr Uplo opposite(Uplo uplo) { return uplo == Uplo::lower ? Uplo::upper : Uplo::lower; }

// The columns beside the diagonal in row r of a triangular block.
inline Interval beside_diagonal(Uplo uplo, Index r, Index order) {
    return uplo == Uplo::lower ? Interval{0, r} : Interval{r + 1, order};
}

// body(some block rows) until all rows of the call are done, taking them from one end. With several dense
// columns they are so few that their blocks stay in the cache while all columns pass over them.
template <Element T, class I, class Body>
void for_each_row_group(const BsrCall<T, I>& call, Direction direction, Body body) {
    constexpr Index cached_entries = 256;  // counting one block for each row
    const Index order = load(call.lb);
    Interval rows = call.block_rows();
    const Index group =
        call.columns() == 1 ? rows.size() : std::max<Index>(1, cached_entries / order / order);
    while (rows.size() > 0) body(rows.take(std::min(group, rows.size()), direction == Direction::forward));
}

template <class T>
DenseColumns<T, Layout::single> as_column(T* x) {
    return {x, 1, 0};
}

template <Element T, Layout L>
DenseColumns<const T, L> read_only(DenseColumns<T, L> y) {
    return {y.data, y.down, y.across};
}

}  // namespace vtr::sparse
