// Product with the main diagonal of a BSR matrix, and division by it. The other entries of the diagonal
// blocks are not read.
#include "spblas/bsr/blocks.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

// Every diagonal block that is stored counts.
template <class AnyBsr, class AnyFactor, class Add>
void add_main_diagonal(const AnyBsr a, Index m, AnyFactor alpha, Add add) {
    for (Index i = 0; i < m; ++i) {
        const Interval row = a.row(i);
        for (Index p = row.first; p < row.end; ++p) {
            if (a.column(p) != i) continue;
            const auto block = a.block(p);
            for (Index r = 0; r < a.order; ++r) add(i * a.order + r, block(r, r) * alpha);
        }
    }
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
void bsr_diagonal_product(const BsrCall<T, I>& call) {
    if (call.is_empty()) return;
    const Index m = call.block_rows().size(), order = load(call.lb);
    if (call.kind.diagonal == DiagonalBlock::identity) {
        add_identity(m * order, load_factor(call.alpha), call.dense_operands());
        return;
    }
    with_block_layout(call.base, [&](auto layout) {
        run_diagonal_kernel(call.dense_operands(), [&](auto add) {
            add_main_diagonal(Bsr(call, layout, order), m, load_factor(call.alpha), add);
        });
    });
}

template <Element T, class I>
void bsr_divide_by_diagonal(const BsrCall<T, I>& call) {
    if (call.is_empty()) return;
    with_block_layout(call.base, [&](auto layout) {
        const Bsr a(call, layout, Index{load(call.lb)});
        for_each_column_group(call.dense_operands(), [&](auto /*no B*/, auto y) {
            divide_by_main_diagonal(a, call.block_rows().size(), y);
        });
    });
}

#define INSTANTIATE(start, p, T, I)                           \
    template void bsr_diagonal_product(const BsrCall<T, I>&); \
    template void bsr_divide_by_diagonal(const BsrCall<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
