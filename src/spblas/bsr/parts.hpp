// A block B in block row i and block column j can act in two ways:
//
//     its row part       y_i += B x_j       all blocks of a block row add to the same segment
//     its column part    y_j += B^T x_i     each block adds to a segment of its own
//
// A product with A takes the row parts, one with its transpose the column parts, and one with a symmetric
// matrix both; the solves subtract them. In both parts some rows of the segment of y stay in registers, and
// take their terms by ascending index of x.
#pragma once

#include "common/ordered_sum.hpp"
#include "spblas/bsr/blocks.hpp"
#include "spblas/bsr/terms.hpp"
#include "spblas/strips.hpp"

namespace vtr::sparse {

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

// Covers the rows with as many pieces of the first size as fit, then with the next size, and so on:
// body(first row, Constant<size>). The last size must be 1. Unlike the halves of `for_each_group`, the sizes
// may include 3, which takes a block of that order in one pass.
template <int Size, int... Smaller, class Body>
void for_each_piece(Interval rows, Body body) {
    for (; rows.size() >= Size; rows.first += Size) body(rows.first, Constant<Size>{});
    if constexpr (sizeof...(Smaller) > 0) {
        if (rows.size() > 0) for_each_piece<Smaller...>(rows, body);
    }
}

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

// The same for one column, with each sum in the lanes of a SumRule.
template <class Rule, class AnyBlock, Element T, class Term>
void add_column_part_in_lanes(AnyBlock block, const T* x_i, T* y_j, Term term) {
    for (Index c = 0; c < block.order; ++c) {
        const auto terms = [&](auto at) {
            return term.entry(at.load(block.column(c))) * term.element(at.load(x_i));
        };
        store(y_j + c, ordered_sum<T, Rule>(block.order, terms, load(y_j + c)));
    }
}

}  // namespace vtr::sparse
