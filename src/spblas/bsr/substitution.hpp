// What the triangular solves in BSR and BSC share: the order of the steps, the search for the diagonal block,
// and the choice of a kernel. A *line* is a block row of the one format or a block column of the other.
#pragma once

#include <limits>

#include "common/prefetch.hpp"
#include "spblas/bsr/parts.hpp"

namespace vtr::sparse {

// No position: a line may be stored before the first one, and then has negative positions.
inline constexpr Index no_block = std::numeric_limits<Index>::min();

// A line as a solve sees it: the position of its diagonal block, and those of the blocks before and after.
struct CutLine {
    Interval before;
    Index diagonal;  // or no_block
    Interval after;
};

// Searches line i for its diagonal block: forward past the indices below i, or backward past those above i. A
// solve with a stored diagonal takes the block at which the search stops, whatever its index.
template <class AnyBsr>
CutLine cut_line(const AnyBsr& a, Index i, Direction search, DiagonalBlock diagonal) {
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

// The index that a substitution takes in this step: a lower one ascends, an upper one descends.
constexpr Index index_at(Index step, Interval all, Uplo uplo) {
    return uplo == Uplo::lower ? all.first + step : all.end - 1 - step;
}

// A diagonal block that is missing counts as zero.
template <Element T, Layout L>
[[gnu::cold]] void divide_by_zero(Index order, DenseColumns<T, L> y) {
    for (Index r = 0; r < order; ++r) y.set(r, y[r] / zero<T>);
}

// solve(matrix, dense columns) for all columns of a call.
template <Element T, class I, class Solve>
void for_all_columns(const BsrCall<T, I>& call, Solve solve) {
    const DenseOperands<T> dense = call.dense_operands();
    const Index order = load(call.lb);
    if (dense.row_major) {
        const Bsr a(call, Constant<BlockLayout::by_rows>{}, order);
        for_each_column_group(dense, [&](auto /*no B*/, auto y) { solve(a, y); });
        return;
    }
    with_block_layout(call.base, [&](auto layout) {
        with_order<1, 2, 3, 4>(order, [&](auto any_order) {
            const Bsr a(call, layout, any_order);
            for (Index j = 0; j < dense.columns.end; ++j) solve(a, as_column(dense.column_of_c(j)));
        });
    });
}

// solve(Constant<triangle>, matrix, some lines, dense columns), until all lines are solved in all columns.
template <Element T, class I, class Solve>
void substitute(const BsrCall<T, I>& call, Solve solve) {
    if (call.is_empty()) return;
    with_constant<Uplo::lower, Uplo::upper>(call.kind.uplo, [&](auto half) {
        for_each_row_group(call, direction_of(half), [&](Interval lines) {
            for_all_columns(call, [&](const auto& a, auto y) { solve(half, a, lines, y); });
        });
    });
}

}  // namespace vtr::sparse
