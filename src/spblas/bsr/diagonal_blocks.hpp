// Products with a block on the block diagonal, of which only one triangle may be read. x and y are the
// segments of its block row.
#pragma once

#include "spblas/bsr/parts.hpp"

namespace vtr::sparse {

// y += T x for the triangle T of the block, with its diagonal.
template <class AnyBlock, class Term, Element T, Layout L>
void add_triangle(AnyBlock block, Uplo uplo, Term term, DenseColumns<const T, L> x, DenseColumns<T, L> y) {
    for_each_index(block.order, [&](Index r) {
        const Interval columns = uplo == Uplo::lower ? Interval{0, r + 1} : Interval{r, block.order};
        auto sum = y[r];
        for (Index c = columns.first; c < columns.end; ++c) {
            sum += term.element(x[c]) * term.entry(block(r, c));
        }
        y.set(r, sum);
    });
}

// The same for a triangle and its mirror image, row by row. An entry makes both its updates at once: the
// direct one in its row, the mirrored one in its column. The diagonal entry, which only a symmetric block
// has, comes last.
template <class AnyBlock, class Direct, class Mirrored, Element T, Layout L>
void add_mirrored_triangle(AnyBlock block, Type type, Uplo uplo, Direct direct, Mirrored mirrored,
                           DenseColumns<const T, L> x, DenseColumns<T, L> y) {
    for_each_index(block.order, [&](Index r) {
        const Interval columns = beside_diagonal(uplo, r, block.order);
        const auto x_r = mirrored.element(x[r]);
        auto sum = y[r];
        for (Index c = columns.first; c < columns.end; ++c) {
            y.add(c, x_r * mirrored.entry(block(r, c)));
            sum += direct.element(x[c]) * direct.entry(block(r, c));
        }
        if (type == Type::symmetric) sum += direct.element(x[r]) * direct.entry(block(r, r));
        y.set(r, sum);
    });
}

// A small symmetric block is completed from its mirror image, and then counts as the row part of a whole one.
template <Uplo Half, Element T, BlockLayout Stored, int Order, class Term>
void add_completed_block(Block<T, Stored, std::integral_constant<int, Order>> block, Term term,
                         DenseColumns<const T, Layout::single> x, DenseColumns<T, Layout::single> y) {
    T entries[Order * Order];
    for_each_index(block.order, [&](Index c) {
        for_each_index(block.order, [&](Index r) {
            const bool is_stored = Half == Uplo::lower ? r >= c : r <= c;
            entries[r + c * Order] = load(is_stored ? block.at(r, c) : block.at(c, r));
        });
    });
    const Block<T, BlockLayout::by_columns, Constant<Order>> whole{entries, block.order};
    const SegmentRows<T, Layout::single, Order> rows{0};
    rows.store(y, add_block(rows.load(y), rows, whole, x, term));
}

}  // namespace vtr::sparse
