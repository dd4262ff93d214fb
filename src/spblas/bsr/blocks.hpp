// BSR is CSR with a dense square block in place of each entry. The blocks have `order` rows and columns, and
// a *segment* is the piece of a vector, or the rows of a dense matrix, that belongs to one block row or
// column.
//
// A block B in block row i and block column j can act in two ways:
//
//     its row part       y_i += B x_j       all blocks of a block row add to the same segment
//     its column part    y_j += B^T x_i     each block adds to a segment of its own
//
// A product with A takes the row parts, one with its transpose the column parts, and one with a symmetric
// matrix both. The solves subtract them. This file has the two, for every layout and every place of alpha.
#pragma once

#include "common/ordered_sum.hpp"
#include "spblas/bsr/call.hpp"
#include "spblas/strips.hpp"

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

constexpr BlockLayout other(BlockLayout layout) {
    return layout == BlockLayout::by_rows ? BlockLayout::by_columns : BlockLayout::by_rows;
}

// body(Constant<the layout of the blocks in that base>)
template <class Body>
void with_block_layout(Index base, Body body) {
    with_constant<BlockLayout::by_rows, BlockLayout::by_columns>(
        base == 0 ? BlockLayout::by_rows : BlockLayout::by_columns, body);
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
    Block<T, other(Stored), Order> transposed() const { return {data, order}; }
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

    template <class Dense>
    Dense segment(Dense x, Index i) const {
        return x.from_row(i * order);
    }
};

// The ways to make a term of an entry a and an element x. They round differently, so each kernel says which
// it takes. The term is entry(a) times element(x).
namespace term {

// a x
struct Plain {
    auto entry(auto a) const { return a; }
    auto element(auto x) const { return x; }
};

// -a x
struct Negated : Plain {
    auto entry(auto a) const { return -a; }
};

// (a alpha) x
template <Element T>
struct AlphaWithEntry : Plain {
    Factor<T> alpha;
    auto entry(auto a) const { return a * alpha; }
};

// a (alpha x)
template <Element T>
struct AlphaWithElement : Plain {
    Factor<T> alpha;
    auto element(auto x) const { return x * alpha; }
};

// a x, but the terms that one block has for an element are summed first, and alpha times their sum is added.
template <Element T>
struct AlphaWithSum : Plain {
    Factor<T> alpha;
};

template <class Term>
inline constexpr bool sums_first = false;
template <Element T>
inline constexpr bool sums_first<AlphaWithSum<T>> = true;

}  // namespace term

// Rows first to first + Count - 1 of a segment, as they lie in registers. With several columns, each row has
// registers of its own.
template <Element T, Layout L, int Count>
struct SegmentRows {
    using Sums = Values<typename DenseColumns<T, L>::Row, Count>;

    Index first;

    Sums load(DenseColumns<T, L> y) const {
        return Sums::of([&](int r) { return y[first + r]; });
    }
    void store(DenseColumns<T, L> y, Sums sums) const {
        unroll<Count>([&](int r) { y.set(first + r, sums.registers[r]); });
    }

    // The terms that column c of a block has for these rows.
    template <class AnyBlock, class Term>
    Sums terms(AnyBlock block, Index c, DenseColumns<const T, L> x, Term term) const {
        const auto element = term.element(x[c]);
        return Sums::of(
            [&](int r) { return element * term.entry(Vec<T>::template load<1>(block.at(first + r, c))); });
    }
};

// With one column, neighbouring rows share a register.
template <Element T, int Count>
struct SegmentRows<T, Layout::single, Count> {
    using Sums = typename Strip<T, Count>::Elements;

    Index first;

    Sums load(DenseColumns<T, Layout::single> y) const { return Strip<T, Count>::load(y.data + first); }
    void store(DenseColumns<T, Layout::single> y, Sums sums) const {
        Strip<T, Count>::store(y.data + first, sums);
    }

    template <class AnyBlock, class Term>
    Sums terms(AnyBlock block, Index c, DenseColumns<const T, Layout::single> x, Term term) const {
        const Vec<T> element = term.element(Vec<T>::template load<1>(x.data + c));
        const Sums entries = Strip<T, Count>::load(block.column(c) + first);
        return Sums::of([&](int r) { return term.entry(entries.registers[r]) * element; });
    }
};

// body(SegmentRows) for all rows of a segment, as many at a time as fit into half of the registers.
template <Element T, Layout L, class Order, class Body>
void for_each_piece_of_segment(Order order, Body body) {
    const auto piece = [&](Index first, auto size) { body(SegmentRows<T, L, size>{first}); };
    if constexpr (is_constant<Order>) {
        piece(0, order);
    } else if constexpr (L == Layout::single) {
        for_each_piece<8, 4, 3, 2, 1>({0, order}, piece);
    } else {
        for_each_piece<4, 3, 2, 1>({0, order}, piece);
    }
}

enum class Direction { forward, backward };

// sums + those rows of B x, column by column.
template <Direction Columns = Direction::forward, class Rows, class AnyBlock, class Dense, class Term>
typename Rows::Sums add_block(typename Rows::Sums sums, Rows rows, AnyBlock block, Dense x, Term term) {
    if constexpr (term::sums_first<Term>) {
        auto block_sums = rows.terms(block, 0, x, term);
        for_each_index(block.order, [&](Index c) {
            if (c > 0) block_sums += rows.terms(block, c, x, term);
        });
        sums += block_sums * term.alpha;
    } else {
        for_each_index(block.order, [&](Index step) {
            const Index c = Columns == Direction::forward ? step : block.order - 1 - step;
            sums += rows.terms(block, c, x, term);
        });
    }
    return sums;
}

// sums + those rows of the row parts of the blocks at these positions.
template <class Rows, class AnyBsr, class Dense, class Term>
typename Rows::Sums add_blocks(typename Rows::Sums sums, Rows rows, const AnyBsr& a, Interval positions,
                               Dense x, Term term) {
    for (Index p = positions.first; p < positions.end; ++p) {
        sums = add_block(sums, rows, a.block(p), a.segment(x, a.column(p)), term);
    }
    return sums;
}

// Adds the row parts of the blocks at these positions to the segment y_i of their block row.
template <class AnyBsr, Element T, Layout L, class Term>
void add_row_parts(const AnyBsr& a, Interval positions, DenseColumns<const T, L> x, DenseColumns<T, L> y_i,
                   Term term) {
    for_each_piece_of_segment<T, L>(a.order, [&](auto rows) {
        rows.store(y_i, add_blocks(rows.load(y_i), rows, a, positions, x, term));
    });
}

// y_j += B^T x_i
template <Direction Rows = Direction::forward, class AnyBlock, Element T, Layout L, class Term>
void add_column_part(AnyBlock block, DenseColumns<const T, L> x_i, DenseColumns<T, L> y_j, Term term) {
    for_each_piece_of_segment<T, L>(block.order, [&](auto rows) {
        rows.store(y_j, add_block<Rows>(rows.load(y_j), rows, block.transposed(), x_i, term));
    });
}

// The columns beside the diagonal in row r of a triangular block.
inline Interval beside_diagonal(Uplo uplo, Index r, Index order) {
    return uplo == Uplo::lower ? Interval{0, r} : Interval{r + 1, order};
}

constexpr Uplo other(Uplo uplo) { return uplo == Uplo::lower ? Uplo::upper : Uplo::lower; }

// body(some block rows), taking them from one end. Several dense columns pass over each lot while its blocks
// are in the cache.
template <class Body>
void for_each_lot_of_rows(Interval rows, Direction direction, Index order, Index columns, Body body) {
    const Index lot = columns == 1 ? rows.size() : std::max<Index>(1, 256 / order / order);
    while (rows.size() > 0) body(rows.take(std::min(lot, rows.size()), direction == Direction::forward));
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
