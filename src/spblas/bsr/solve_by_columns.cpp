// The triangular solve in BSC. A segment is solved with the diagonal block, and is then taken out of the
// others by the blocks of its block column. Read as BSR, the arrays hold the transpose, so those are column
// parts.
#include "spblas/bsr/substitution.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

// Each solved element is taken out of the others at once.
template <Uplo Half, class AnyBlock, Element T, Layout L>
void solve_block_by_columns(AnyBlock block, DenseColumns<T, L> y) {
    for_each_index(block.order, [&](Index step) {
        const Index c = index_at(step, {0, block.order}, Half);
        const Interval unsolved = beside_diagonal(opposite(Half), c, block.order);
        const auto solution = y[c] / load(block.at(c, c));
        y.set(c, solution);
        for (Index r = unsolved.first; r < unsolved.end; ++r) y.subtract(r, solution * block(r, c));
    });
}

// The upper solve takes everything backward: the lines, the blocks of a line, and the columns of a block.
template <Uplo Half, class AnyBsr, Element T, Layout L>
VTR_KERNEL void solve_block_columns(const AnyBsr transpose, Interval lines, DiagonalBlock diagonal,
                                    DenseColumns<T, L> y) {
    // The upper solve reads such columns forward, but from the last. The processor foresees shorter ones.
    const bool columns_fill_cache_lines = transpose.order * sizeof(T) >= 64;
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
            if (Half == Uplo::upper && columns_fill_cache_lines) {
                prefetch_before(transpose.block(p).data, transpose.order * transpose.order);
            }
            add_column_part<direction_of(Half)>(transpose.block(p), read_only(y_j),
                                                transpose.segment(y, transpose.column(p)), term::Negated{});
        }
    }
}

}  // namespace

template <Element T, class I>
void bsc_solve(const BsrCall<T, I>& call) {
    substitute(call, [&](auto half, const auto& transpose, Interval lines, auto y) {
        solve_block_columns<half>(transpose, lines, call.kind.diagonal, y);
    });
}

#define INSTANTIATE(start, p, T, I) template void bsc_solve(const BsrCall<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
