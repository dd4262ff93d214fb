// C += alpha op(A) B in BSR, for all types of matrix but the diagonal one. One walk takes the blocks in the
// order in which they are stored: those off the diagonal by their row and column parts (blocks.hpp), those on
// it by their triangle. An element takes the terms of a block by ascending index, and where alpha enters a
// term is part of the interface. Each precision has a file of its own that instantiates this, so that the
// four compile side by side.
#pragma once

#include <tuple>

#include "spblas/bsr/blocks.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace bsr {

// The order in which one column sums the column part of a block, starting from the element of y.
template <Element T>
using ColumnSumInLanes =
    std::tuple_element_t<precision_index<T>, std::tuple<SumRule<8, fold::Halves>,                        // s
                                                        SumRule<4, fold::Halves, Rest::after_fold, 8>,   // d
                                                        SumRule<2, fold::InOrder, Rest::after_fold, 4>,  // c
                                                        RunningSum>>;                                    // z

// The three kinds of arithmetic: the terms of the row part, those of the column part, and the order of its
// sums.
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
        // Neighbouring blocks inside the triangle go together, so that y_i stays in registers for all of
        // them.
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

    // If there are both parts, they write to different segments, so all row parts may come first.
    void add_whole_blocks(Index i, Interval positions) const {
        if (kind_.op == Op::none) add_row_parts(a_, positions, x_, a_.segment(y_, i), row_term_);
        if (kind_.op == Op::none && !is_mirrored()) return;

        const Source x_i = a_.segment(x_, i);
        for (Index p = positions.first; p < positions.end; ++p) {
            const Target y_j = a_.segment(y_, a_.column(p));
            if constexpr (Arithmetic::ColumnSum::lanes > 1) {
                if (a_.order >= Arithmetic::ColumnSum::step) {
                    add_column_part_in_lanes(a_.block(p), x_i.data, y_j.data);
                    continue;
                }
            }
            add_column_part(a_.block(p), x_i, y_j, column_term_);
        }
    }

    void add_column_part_in_lanes(StoredBlock block, const T* x_i, T* y_j) const {
        for (Index c = 0; c < block.order; ++c) {
            const auto terms = [&](auto at) {
                return column_term_.entry(at.load(block.column(c))) * column_term_.element(at.load(x_i));
            };
            store(y_j + c, ordered_sum<T, typename Arithmetic::ColumnSum>(block.order, terms, load(y_j + c)));
        }
    }

    void add_diagonal_block(StoredBlock block, Source x, Target y) const {
        if (kind_.diagonal == DiagonalBlock::left_out) return;
        if constexpr (term::sums_first<typename Arithmetic::RowTerm>) {
            add_completed_block(block, x, y);
        } else if (kind_.diagonal == DiagonalBlock::identity) {
            add_identity(block.order, row_term_.alpha, x, y);
        } else if (!is_mirrored()) {
            if (kind_.op == Op::none) {
                add_triangle(block, kind_.uplo, row_term_, x, y);
            } else {
                add_triangle(block.transposed(), other(kind_.uplo), column_term_, x, y);
            }
        } else if constexpr (AnyBsr::layout == BlockLayout::by_rows) {
            add_mirrored_triangle(block, kind_.uplo, row_term_, column_term_, x, y);
        } else {
            add_mirrored_triangle(block.transposed(), other(kind_.uplo), column_term_, row_term_, x, y);
        }
    }

    template <class AnyBlock, class Term>
    static void add_triangle(AnyBlock block, Uplo uplo, Term term, Source x, Target y) {
        for_each_index(block.order, [&](Index r) {
            const Interval columns = uplo == Uplo::lower ? Interval{0, r + 1} : Interval{r, block.order};
            auto sum = y[r];
            for (Index c = columns.first; c < columns.end; ++c)
                sum += term.element(x[c]) * term.entry(block(r, c));
            y.set(r, sum);
        });
    }

    // Goes along the stored lines, which are the rows of `lines`. An entry makes both its updates at once,
    // and the diagonal entry of a line comes last.
    template <class AnyBlock, class Along, class Across>
    void add_mirrored_triangle(AnyBlock lines, Uplo uplo, Along along, Across across, Source x,
                               Target y) const {
        for_each_index(lines.order, [&](Index r) {
            const Interval columns = beside_diagonal(uplo, r, lines.order);
            const auto x_r = across.element(x[r]);
            auto sum = y[r];
            for (Index c = columns.first; c < columns.end; ++c) {
                y.add(c, x_r * across.entry(lines(r, c)));
                sum += x[c] * along.entry(lines(r, c));
            }
            if (kind_.type == Type::symmetric) sum += x[r] * along.entry(lines(r, r));
            y.set(r, sum);
        });
    }

    // A symmetric diagonal block as a whole one: what lies outside its triangle is read from the mirror
    // image.
    void add_completed_block(StoredBlock block, Source x, Target y) const {
        with_constant<Uplo::lower, Uplo::upper>(kind_.uplo, [&](auto uplo) {
            constexpr int order = decltype(block.order)::value;
            T entries[order * order];
            const Block<T, BlockLayout::by_columns, Constant<order>> whole{entries, {}};
            unroll<order * order>([&](int k) {
                const int r = k % order, c = k / order;
                const bool is_stored = uplo == Uplo::lower ? r >= c : r <= c;
                entries[k] = load(is_stored ? block.at(r, c) : block.at(c, r));
            });
            const SegmentRows<T, L, order> rows{0};
            rows.store(y, add_block(rows.load(y), rows, whole, x, row_term_));
        });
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
    for_each_lot_of_rows(
        call.block_rows(), Direction::forward, a.order, dense.columns.size(), [&](Interval rows) {
            for (Index j = dense.columns.first; j < dense.columns.end; ++j) {
                add_product<Arithmetic>(a, call.kind, rows, load(call.alpha), as_column(dense.column_of_b(j)),
                                        as_column(dense.column_of_c(j)));
            }
        });
}

template <Element T, class I, class AnyBsr>
void multiply_columns_together(const BsrCall<T, I>& call, const AnyBsr& a, const DenseOperands<T>& dense) {
    for_each_lot_of_rows(call.block_rows(), Direction::forward, a.order, dense.columns.size(),
                         [&](Interval rows) {
                             for_each_column_group(dense, [&](auto x, auto y) {
                                 add_product<SeveralColumns<T>>(a, call.kind, rows, load(call.alpha), x, y);
                             });
                         });
}

// Only the symmetric product with a vector has a range. It sums first for the orders 2 to 4, the general one
// of base 1 for 2 and 3.
template <Element T, class I>
bool sums_blocks_first(const BsrCall<T, I>& call, Index order) {
    if (call.has_range()) return order >= 2 && order <= 4;
    return call.kind.type == Type::general && call.base == 1 && order >= 2 && order <= 3;
}

template <Element T, class I, BlockLayout Stored>
void multiply(const BsrCall<T, I>& call, Constant<Stored> layout, const DenseOperands<T>& dense) {
    const Index order = load(call.lb);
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
    if (call.has_range() && call.kind.uplo == Uplo::upper) {
        // These x and y begin at the first block row of the range.
        const Index skipped = call.block_rows().first * load(call.lb);
        dense.b -= skipped;
        dense.c -= skipped;
    }
    with_block_layout(call.base, [&](auto layout) { bsr::multiply(call, layout, dense); });
}

}  // namespace vtr::sparse

#define INSTANTIATE(start, p, T, I) template void vtr::sparse::bsr_product(const vtr::sparse::BsrCall<T, I>&);
