// y := A x in BSR with base 1. An element is summed from zero, block by block and column by column.
#include "spblas/bsr/parts.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

template <class AnyBsr, Element T>
VTR_KERNEL void replace_by_row_sums(const AnyBsr a, Interval block_rows, const T* x, T* y) {
    for (Index i = block_rows.first; i < block_rows.end; ++i) {
        const Interval positions = a.row(i);
        for_each_piece_of_segment<T, Layout::single>(a.order, [&]<class Rows>(Rows rows) {
            const auto sums = add_blocks(Rows::Sums::zero(), rows, a, positions, as_column(x), term::Plain{});
            rows.store(a.segment(as_column(y), i), sums);
        });
    }
}

}  // namespace

template <Element T, class I>
void bsr_replace_by_product(const BsrCall<T, I>& call) {
    if (call.is_empty()) return;
    with_order<1, 2, 3, 4, 5, 6, 7, 8>(load(call.lb), [&](auto order) {
        Bsr a(call, Constant<BlockLayout::by_columns>{}, order);
        if (order >= 2 && order <= 6) a.ends = a.starts + 1;  // for these orders, callers need not pass pntre
        replace_by_row_sums(a, call.block_rows(), call.b, call.c);
    });
}

#define INSTANTIATE(start, p, T, I) template void bsr_replace_by_product(const BsrCall<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
