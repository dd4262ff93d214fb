// The triangular solve in BSR. A segment collects the solved ones through the row parts of its block row, and
// is then solved with the diagonal block.
#include "spblas/bsr/substitution.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

// Each row of the block collects the solved elements, from left to right.
template <Uplo Half, class AnyBlock, Element T, Layout L>
void solve_block_by_rows(AnyBlock block, DenseColumns<T, L> y) {
    for_each_index(block.order, [&](Index step) {
        const Index r = index_at(step, {0, block.order}, Half);
        const Interval solved = beside_diagonal(Half, r, block.order);
        auto rest = y[r];
        for (Index c = solved.first; c < solved.end; ++c) rest -= y[c] * block(r, c);
        y.set(r, rest / load(block.at(r, r)));
    });
}

// One column sums the products of a block row from zero and subtracts them once. Several row-major columns
// subtract them one by one.
template <class AnyBsr, Element T, Layout L>
void subtract_row_parts(const AnyBsr& a, Interval positions, DenseColumns<T, L> y, DenseColumns<T, L> y_i) {
    if constexpr (L == Layout::single) {
        for_each_piece_of_segment<T, L>(a.order, [&]<class Rows>(Rows rows) {
            const auto sums = add_blocks(Rows::Sums::zero(), rows, a, positions, read_only(y), term::Plain{});
            rows.store(y_i, rows.load(y_i) - sums);
        });
    } else {
        add_row_parts(a, positions, read_only(y), y_i, term::Negated{});
    }
}

// The prefetch_length of a solve that starts at the last of these block rows, of which there is at least one.
template <Element T, class AnyBsr>
Index length_to_prefetch(const AnyBsr& a, Interval lines) {
    const Index blocks = a.row(lines.end - 1).end - a.row(lines.first).first;
    return prefetch_length<T>(blocks * a.order * a.order, lines.size(), 512);
}

template <Uplo Half, class AnyBsr, Element T, Layout L>
VTR_KERNEL void solve_block_rows(const AnyBsr a, Interval lines, DiagonalBlock diagonal,
                                 DenseColumns<T, L> y) {
    const Index prefetched = Half == Uplo::upper ? length_to_prefetch<T>(a, lines) : 0;
    for (Index step = 0; step < lines.size(); ++step) {
        const Index i = index_at(step, lines, Half);
        const CutLine line = cut_line(a, i, Direction::forward, diagonal);
        const DenseColumns<T, L> y_i = a.segment(y, i);
        prefetch_before(a.block(a.row(i).first).data, prefetched);
        subtract_row_parts(a, Half == Uplo::lower ? line.before : line.after, y, y_i);
        if (diagonal == DiagonalBlock::identity) continue;
        if (line.diagonal == no_block) {
            divide_by_zero(a.order, y_i);
        } else {
            solve_block_by_rows<Half>(a.block(line.diagonal), y_i);
        }
    }
}

}  // namespace

template <Element T, class I>
void bsr_solve(const BsrCall<T, I>& call) {
    substitute(call, [&](auto half, const auto& a, Interval lines, auto y) {
        solve_block_rows<half>(a, lines, call.kind.diagonal, y);
    });
}

#define INSTANTIATE(start, p, T, I) template void bsr_solve(const BsrCall<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
