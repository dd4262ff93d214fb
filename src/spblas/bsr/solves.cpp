// Triangular solves in BSR and BSC, and the division by the main diagonal. In BSR a segment collects the
// solved ones through the row parts of its block row; in BSC a solved segment is taken out of the others
// through column parts. A *line* is a block row of the one or a block column of the other.
#include "spblas/bsr/blocks.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

constexpr Index no_block = -1;

// A line as a solve sees it: the position of its diagonal block, and those of the blocks before and after.
struct CutLine {
    Interval before;
    Index diagonal;  // or no_block
    Interval after;
};

// Searches line i from one end for the first block that is not on that side of the diagonal. A solve with a
// stored diagonal takes that block for the diagonal one, whatever its index.
template <class AnyBsr>
VTR_INLINE CutLine cut_line(const AnyBsr& a, Index i, Direction search, DiagonalBlock diagonal) {
    const Interval line = a.row(i);
    const auto is_diagonal = [&](Index p) {
        return line.has(p) && (diagonal == DiagonalBlock::stored || a.column(p) == i);
    };
    if (search == Direction::forward) {
        Index p = line.first;
        while (p < line.end && a.column(p) < i) ++p;
        if (is_diagonal(p)) return {{line.first, p}, p, {p + 1, line.end}};
        return {{line.first, p}, no_block, {p, line.end}};
    }
    Index p = line.end - 1;
    while (p >= line.first && a.column(p) > i) --p;
    if (is_diagonal(p)) return {{line.first, p}, p, {p + 1, line.end}};
    return {{line.first, p + 1}, no_block, {p + 1, line.end}};
}

constexpr Direction direction_of(Uplo uplo) {
    return uplo == Uplo::lower ? Direction::forward : Direction::backward;
}

// The index that a substitution takes in this step.
constexpr Index index_at(Index step, Interval all, Uplo uplo) {
    return uplo == Uplo::lower ? all.first + step : all.end - 1 - step;
}

// A diagonal block that is missing counts as zero.
template <Element T, Layout L>
[[gnu::cold]] void divide_by_zero(Index order, DenseColumns<T, L> y) {
    for (Index r = 0; r < order; ++r) y.set(r, y[r] / zero<T>);
}

// Each row of the block collects the solved elements, from left to right.
template <Uplo Half, class AnyBlock, Element T, Layout L>
VTR_INLINE void solve_block_by_rows(AnyBlock block, DenseColumns<T, L> y) {
    for_each_index(block.order, [&](Index step) VTR_INLINE_LAMBDA {
        const Index r = index_at(step, {0, block.order}, Half);
        const Interval solved = beside_diagonal(Half, r, block.order);
        auto rest = y[r];
        for (Index c = solved.first; c < solved.end; ++c) rest = rest - y[c] * block(r, c);
        y.set(r, rest / load(block.at(r, r)));
    });
}

// Each solved element is taken out of the others at once.
template <Uplo Half, class AnyBlock, Element T, Layout L>
VTR_INLINE void solve_block_by_columns(AnyBlock block, DenseColumns<T, L> y) {
    for_each_index(block.order, [&](Index step) VTR_INLINE_LAMBDA {
        const Index c = index_at(step, {0, block.order}, Half);
        const Interval unsolved = beside_diagonal(other(Half), c, block.order);
        const auto solution = y[c] / load(block.at(c, c));
        y.set(c, solution);
        for (Index r = unsolved.first; r < unsolved.end; ++r) y.subtract(r, solution * block(r, c));
    });
}

// One column sums the products of a block row from zero and subtracts them once. Several row-major columns
// subtract them one by one.
template <class AnyBsr, Element T, Layout L>
VTR_INLINE void subtract_row_parts(const AnyBsr& a, Interval positions, DenseColumns<T, L> y,
                                   DenseColumns<T, L> y_i) {
    if constexpr (L == Layout::single) {
        for_each_piece_of_segment<T, L>(a.order, [&]<class Rows>(Rows rows) VTR_INLINE_LAMBDA {
            const auto sums = add_blocks(Rows::Sums::zero(), rows, a, positions, read_only(y), term::Plain{});
            rows.store(y_i, rows.load(y_i) - sums);
        });
    } else {
        add_row_parts(a, positions, read_only(y), y_i, term::Negated{});
    }
}

template <Uplo Half, class AnyBsr, Element T, Layout L>
VTR_KERNEL void solve_block_rows(const AnyBsr a, Interval lines, DiagonalBlock diagonal,
                                 DenseColumns<T, L> y) {
    for (Index step = 0; step < lines.size(); ++step) {
        const Index i = index_at(step, lines, Half);
        const CutLine line = cut_line(a, i, Direction::forward, diagonal);
        const DenseColumns<T, L> y_i = a.segment(y, i);
        subtract_row_parts(a, Half == Uplo::lower ? line.before : line.after, y, y_i);
        if (diagonal == DiagonalBlock::identity) continue;
        if (line.diagonal == no_block) {
            divide_by_zero(a.order, y_i);
        } else {
            solve_block_by_rows<Half>(a.block(line.diagonal), y_i);
        }
    }
}

// `transpose` is the BSC matrix read as BSR. The upper solve takes everything backward: the lines, the blocks
// of a line, and the columns of a block.
template <Uplo Half, class AnyBsr, Element T, Layout L>
VTR_KERNEL void solve_block_columns(const AnyBsr transpose, Interval lines, DiagonalBlock diagonal,
                                    DenseColumns<T, L> y) {
    for (Index step = 0; step < lines.size(); ++step) {
        const Index j = index_at(step, lines, Half);
        const CutLine line = cut_line(transpose, j, direction_of(Half), diagonal);
        const DenseColumns<T, L> y_j = transpose.segment(y, j);
        if (diagonal == DiagonalBlock::stored) {
            if (line.diagonal == no_block) {
                divide_by_zero(transpose.order, y_j);
            } else {
                solve_block_by_columns<Half>(transpose.block(line.diagonal).transposed(), y_j);
            }
        }
        const Interval others = Half == Uplo::lower ? line.after : line.before;
        for (Index k = 0; k < others.size(); ++k) {
            const Index p = index_at(k, others, Half);
            add_column_part<direction_of(Half)>(transpose.block(p), read_only(y_j),
                                                transpose.segment(y, transpose.column(p)), term::Negated{});
        }
    }
}

// solve(Constant<triangle>, matrix, some lines, some columns), until all lines are solved in all columns.
template <Element T, class I, class Solve>
void substitute(const BsrCall<T, I>& call, Solve solve) {
    if (call.is_empty()) return;
    const DenseOperands<T> dense = call.dense_operands();
    const Index order = load(call.lb);
    const auto solve_lines = [&](auto half, Interval lines) {
        if (dense.row_major) {
            const Bsr a(call, Constant<BlockLayout::by_rows>{}, order);
            for_each_column_group(dense, [&]<Layout L>(auto, DenseColumns<T, L> y) {
                if constexpr (L != Layout::single) solve(half, a, lines, y);
            });
            return;
        }
        with_block_layout(call.base, [&](auto layout) {
            with_order<2, 3, 4>(order, [&](auto any_order) {
                const Bsr a(call, layout, any_order);
                for (Index j = 0; j < dense.columns.end; ++j)
                    solve(half, a, lines, as_column(dense.column_of_c(j)));
            });
        });
    };
    with_constant<Uplo::lower, Uplo::upper>(call.kind.uplo, [&](auto half) {
        for_each_lot_of_rows(call.block_rows(), direction_of(half), order, dense.columns.size(),
                             [&](Interval lines) { solve_lines(half, lines); });
    });
}

// A block row without a diagonal block is left alone; of two, the first counts.
template <class AnyBsr, Element T, Layout L>
VTR_KERNEL void divide_by_main_diagonal(const AnyBsr a, Index m, DenseColumns<T, L> y) {
    for (Index i = 0; i < m; ++i) {
        const Interval row = a.row(i);
        Index p = row.first;
        while (p < row.end && a.column(p) != i) ++p;
        if (p >= row.end) continue;
        const DenseColumns<T, L> y_i = a.segment(y, i);
        for (Index r = 0; r < a.order; ++r) y_i.set(r, y_i[r] / load(a.block(p).at(r, r)));
    }
}

}  // namespace

template <Element T, class I>
void bsr_solve(const BsrCall<T, I>& call) {
    substitute(call, [&](auto half, const auto& a, Interval lines, auto y) {
        solve_block_rows<half>(a, lines, call.kind.diagonal, y);
    });
}

template <Element T, class I>
void bsc_solve(const BsrCall<T, I>& call) {
    substitute(call, [&](auto half, const auto& transpose, Interval lines, auto y) {
        solve_block_columns<half>(transpose, lines, call.kind.diagonal, y);
    });
}

template <Element T, class I>
void bsr_divide_by_diagonal(const BsrCall<T, I>& call) {
    if (call.is_empty()) return;
    with_block_layout(call.base, [&](auto layout) {
        const Bsr a(call, layout, Index{load(call.lb)});
        for_each_column_group(call.dense_operands(),
                              [&](auto, auto y) { divide_by_main_diagonal(a, call.block_rows().size(), y); });
    });
}

#define INSTANTIATE(start, p, T, I)                \
    template void bsr_solve(const BsrCall<T, I>&); \
    template void bsc_solve(const BsrCall<T, I>&); \
    template void bsr_divide_by_diagonal(const BsrCall<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
