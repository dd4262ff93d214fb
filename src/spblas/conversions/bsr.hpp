// Between CSR and BSR. The blocks of a BSR matrix are indexed as the entries of a CSR matrix are.
#pragma once

#include "common/work_buffer.hpp"
#include "spblas/compressed_rows.hpp"

namespace vtr::sparse {

template <Element T, class I>
struct StoredBlocks {
    CompressedRows<T, I> index;  // its rows, columns and positions count blocks
    Index order, stride;

    T* block(Index position) const { return index.values + position * stride; }

    // Blocks are row-major in base 0 and column-major in any other.
    Strided<T> row_of_block(Index position, Index r) const {
        if (index.base == 0) return {block(position) + r * order, 1};
        return {block(position) + r, order};
    }
};

// What a conversion writes of its result.
enum class BlockOutput { count, pattern, all };

inline Index blocks_covering(Index m, Index order) { return m > 0 ? (m - 1) / order + 1 : 0; }

// Returns the number of blocks. `latest` has room for an integer for each block column.
//
// It holds the position of the latest block in that column. A position before the start of the block row at
// hand stems from an earlier one, so nothing has to be cleared between block rows.
template <BlockOutput Output, Element T, class I>
Index csr_to_bsr(const CompressedRows<T, I> csr, Index m, const StoredBlocks<T, I> bsr, Index* latest) {
    const Index order = bsr.order;
    std::fill_n(latest, blocks_covering(m, order), -1);
    if (Output != BlockOutput::count) bsr.index.set_start(0, 0);

    Index blocks = 0;
    for (Index block_row = 0; block_row < blocks_covering(m, order); ++block_row) {
        const Index first_block = blocks, top = block_row * order;
        for (Index r = 0; r < std::min(order, m - top); ++r) {
            csr.for_each_in_row(top + r, [&](Index p, Index j) {
                const Index block_column = j / order;
                Index position = latest[block_column];
                if (position < first_block) {
                    position = blocks++;
                    latest[block_column] = position;
                    if (Output != BlockOutput::count) bsr.index.set_column(position, block_column);
                    if (Output == BlockOutput::all) set_to_zero(bsr.block(position), order * order);
                }
                if (Output == BlockOutput::all) bsr.row_of_block(position, r).set(j % order, csr.value(p));
            });
        }
        if (Output != BlockOutput::count) bsr.index.set_end(block_row, blocks);
    }
    return blocks;
}

// The values of the blocks are read only if they are written or tested.
template <Element T, class I>
void bsr_to_csr(const StoredBlocks<T, I> bsr, Index block_rows, Zeros zeros, bool with_values,
                const CompressedRows<T, I> csr) {
    const Index order = bsr.order;
    Index entries = 0;
    csr.set_start(0, 0);
    for (Index block_row = 0; block_row < block_rows; ++block_row) {
        for (Index r = 0; r < order; ++r) {
            bsr.index.for_each_in_row(block_row, [&](Index position, Index block_column) {
                for (Index c = 0; c < order; ++c) {
                    const auto value = [&] { return bsr.row_of_block(position, r)[c]; };
                    if (zeros == Zeros::skip && is_zero(value())) continue;
                    if (with_values) csr.set_value(entries, value());
                    csr.set_column(entries++, block_column * order + c);
                }
            });
            csr.set_end(block_row * order + r, entries);
        }
    }
}

}  // namespace vtr::sparse
