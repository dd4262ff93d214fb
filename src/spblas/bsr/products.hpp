// C += alpha op(A) B in BSR, for all types of matrix but the diagonal one. One walk takes the blocks in the
// order in which they are stored: those off the block diagonal by their row and column parts (parts.hpp),
// those on it by their triangle (diagonal_blocks.hpp). Which arithmetic a call gets, and so how it rounds, is
// part of the interface.
//
// Each precision has a file of its own that instantiates this, so that the four compile side by side.
#pragma once

#include <tuple>

#include "spblas/bsr/diagonal_blocks.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace bsr {

// The order in which a product with one column sums the column part of a block. The sum starts from y.
// clang-format off
template <Element T>
using ColumnSumInLanes = std::tuple_element_t<precision_index<T>, std::tuple<
    SumRule<8, fold::Halves>,                        // s
    SumRule<4, fold::Halves, Rest::after_fold, 8>,   // d
    SumRule<2, fold::InOrder, Rest::after_fold, 4>,  // c
    RunningSum>>;                                    // z
// clang-format on

// There are three kinds of arithmetic. Each names the terms of the row part, those of the column part, and
// the order in which the latter are summed.
template <Element T>
struct SeveralColumns {
    using RowTerm = term::AlphaWithEntry<T>;
    using ColumnTerm = term::AlphaWithEntry<T>;
    using ColumnSum = RunningSum;
};

// Alpha meets the entry in a sum that runs along the stored lines of a block, and x in one that runs across.
template <Element T, BlockLayout Stored>
struct OneColumn {
    using Along = term::AlphaWithEntry<T>;
    using Across = term::AlphaWithElement<T>;
    using RowTerm = std::conditional_t<Stored == BlockLayout::by_rows, Along, Across>;
    using ColumnTerm = std::conditional_t<Stored == BlockLayout::by_rows, Across, Along>;
    using ColumnSum = ColumnSumInLanes<T>;
};

// For some kernels with small blocks; see `sums_blocks_first`.
template <Element T>
struct BlockSumsFirst {
    using RowTerm = term::AlphaWithSum<T>;
    using ColumnTerm = term::AlphaWithSum<T>;
    using ColumnSum = RunningSum;
};

// The product of one matrix with one group of dense columns.
template <class Arithmetic, class AnyBsr, Element T, Layout L>
class Product {
public:
    Product(const AnyBsr& a, BlockKind kind, T alpha, DenseColumns<const T, L> x, DenseColumns<T, L> y)
        : a_(a), kind_(kind), x_(x), y_(y) {
        const T column_alpha = kind.type == Type::antisymmetric ? -alpha : alpha;
        row_term_.alpha = load_factor(&alpha);
        column_term_.alpha = load_factor(&column_alpha);
    }

    void add_block_row(Index i) const {
        const Interval row = a_.row(i);
        if (kind_.type == Type::general) {
            if (row.size() > 0) add_whole_blocks(i, row);
            return;
        }
        // Neighbouring blocks inside the triangle go together, so that y_i stays in registers.
        for (Index p = row.first; p < row.end;) {
            const Index first = p;
            while (p < row.end && is_inside_triangle(i, a_.column(p))) ++p;
            if (p > first) add_whole_blocks(i, {first, p});
            for (; p < row.end && !is_inside_triangle(i, a_.column(p)); ++p) {
                if (a_.column(p) == i) add_diagonal_block(a_.block(p), a_.segment(x_, i), a_.segment(y_, i));
            }
        }
    }

private:
    using Source = DenseColumns<const T, L>;
    using Target = DenseColumns<T, L>;
    using StoredBlock = decltype(std::declval<AnyBsr>().block(0));

    bool is_inside_triangle(Index i, Index j) const { return kind_.uplo == Uplo::lower ? j < i : j > i; }
    bool is_mirrored() const { return kind_.type == Type::symmetric || kind_.type == Type::antisymmetric; }

    // The row parts and the column parts write to different segments, so all of the former may come first.
    void add_whole_blocks(Index i, Interval positions) const {
        const bool transposed = kind_.op != Op::none;
        if (!transposed) add_row_parts(a_, positions, x_, a_.segment(y_, i), row_term_);
        if (transposed || is_mirrored()) add_column_parts(positions, a_.segment(x_, i));
    }

    void add_column_parts(Interval positions, Source x_i) const {
        using Rule = typename Arithmetic::ColumnSum;
        // In a block that is too small to fill the lanes, the rule gives a running sum.
        const bool in_lanes = Rule::lanes > 1 && a_.order >= Rule::step;
        for (Index p = positions.first; p < positions.end; ++p) {
            const Target y_j = a_.segment(y_, a_.column(p));
            if (in_lanes) {
                add_column_part_in_lanes<Rule>(a_.block(p), x_i.data, y_j.data, column_term_);
            } else {
                add_column_part(a_.block(p), x_i, y_j, column_term_);
            }
        }
    }

    void add_diagonal_block(StoredBlock block, Source x, Target y) const {
        if (kind_.diagonal == DiagonalBlock::left_out) return;
        if constexpr (term::sums_first<typename Arithmetic::RowTerm>) {
            with_constant<Uplo::lower, Uplo::upper>(
                kind_.uplo, [&](auto half) { add_completed_block<half>(block, row_term_, x, y); });
        } else if (is_mirrored()) {
            // It goes along the stored lines: in a column-major block, the rows of its transpose.
            if constexpr (AnyBsr::layout == BlockLayout::by_rows) {
                add_mirrored_triangle(block, kind_.type, kind_.uplo, row_term_, column_term_, x, y);
            } else {
                add_mirrored_triangle(block.transposed(), kind_.type, opposite(kind_.uplo), column_term_,
                                      row_term_, x, y);
            }
        } else if (kind_.diagonal == DiagonalBlock::identity) {
            add_identity(block.order, row_term_.alpha, x, y);
        } else if (kind_.op == Op::none) {
            add_triangle(block, kind_.uplo, row_term_, x, y);
        } else {
            add_triangle(block.transposed(), opposite(kind_.uplo), column_term_, x, y);
        }
    }

    AnyBsr a_;
    BlockKind kind_;
    Source x_;
    Target y_;
    typename Arithmetic::RowTerm row_term_;
    typename Arithmetic::ColumnTerm column_term_;
};

template <class Arithmetic, class AnyBsr, Element T, Layout L>
VTR_KERNEL void add_product(const AnyBsr& a, BlockKind kind, Interval rows, T alpha,
                            DenseColumns<const T, L> x, DenseColumns<T, L> y) {
    const Product<Arithmetic, AnyBsr, T, L> product(a, kind, alpha, x, y);
    for (Index i = rows.first; i < rows.end; ++i) product.add_block_row(i);
}

// Treats each column of B and C as a vector.
template <class Arithmetic, Element T, class I, class AnyBsr>
void multiply_column_by_column(const BsrCall<T, I>& call, const AnyBsr& a, const DenseOperands<T>& dense) {
    for_each_row_group(call, Direction::forward, [&](Interval rows) {
        for (Index j = dense.columns.first; j < dense.columns.end; ++j) {
            add_product<Arithmetic>(a, call.kind, rows, load(call.alpha), as_column(dense.column_of_b(j)),
                                    as_column(dense.column_of_c(j)));
        }
    });
}

template <Element T, class I, class AnyBsr>
void multiply_columns_together(const BsrCall<T, I>& call, const AnyBsr& a, const DenseOperands<T>& dense) {
    for_each_row_group(call, Direction::forward, [&](Interval rows) {
        for_each_column_group(dense, [&](auto x, auto y) {
            add_product<SeveralColumns<T>>(a, call.kind, rows, load(call.alpha), x, y);
        });
    });
}

// Two kernels have the arithmetic `BlockSumsFirst`: the symmetric mv for the orders 2 to 4, and the general
// product of base 1 for the orders 2 and 3.
template <Element T, class I>
bool sums_blocks_first(const BsrCall<T, I>& call, Index order) {
    if (call.is_symmetric_mv()) return order >= 2 && order <= 4;
    return call.kind.type == Type::general && call.base == 1 && order >= 2 && order <= 3;
}

template <Element T, class I, BlockLayout Stored>
void multiply(const BsrCall<T, I>& call, Constant<Stored> layout, const DenseOperands<T>& dense) {
    const Index order = load(call.lb);
    // The general product of base 1 gives each of its columns the bits of a product with one.
    const bool column_by_column =
        dense.columns.size() == 1 || (call.kind.type == Type::general && call.base == 1);
    if (!column_by_column) {
        with_order<1, 2>(order, [&](auto any_order) {
            multiply_columns_together(call, Bsr(call, layout, any_order), dense);
        });
    } else if (sums_blocks_first(call, order)) {
        with_constant<2, 3, 4>(order, [&](auto constant) {
            multiply_column_by_column<BlockSumsFirst<T>>(call, Bsr(call, layout, constant), dense);
        });
    } else {
        with_order<1, 2, 3, 4, 5, 6>(order, [&](auto any_order) {
            multiply_column_by_column<OneColumn<T, Stored>>(call, Bsr(call, layout, any_order), dense);
        });
    }
}

}  // namespace bsr

template <Element T, class I>
void bsr_product(const BsrCall<T, I>& call) {
    if (call.kind.type == Type::diagonal) {
        bsr_diagonal_product(call);
        return;
    }
    if (call.is_empty()) return;
    DenseOperands<T> dense = call.dense_operands();
    if (call.is_symmetric_mv() && call.kind.uplo == Uplo::upper) {
        // These x and y begin at the first block row of the range.
        const Index skipped = call.block_rows().first * load(call.lb);
        dense.b -= skipped;
        dense.c -= skipped;
    }
    with_block_layout(call.base, [&](auto layout) { bsr::multiply(call, layout, dense); });
}

}  // namespace vtr::sparse

#define INSTANTIATE(start, p, T, I) template void vtr::sparse::bsr_product(const vtr::sparse::BsrCall<T, I>&);
