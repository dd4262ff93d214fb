// The transpose of a CSR matrix, a block of its rows at a time, so that work memory is needed for one block
// only. Every row of the matrix has a cursor at its first entry that no block has taken yet. That takes
// sorted rows; a matrix without them is transposed in one block.
#pragma once

#include "common/work_buffer.hpp"
#include "spblas/counting_sort.hpp"
#include "spblas/operations/result.hpp"

namespace vtr::sparse {

// The transpose, or the conjugate transpose, of the first `rows` x `columns` of a matrix.
template <Element T, class I>
struct Transposed {
    ConstRows<T, I> stored;
    Index rows, columns;  // of the stored matrix
    bool conjugated;
    Index block_size;  // the caller's wish, at least 1

    // Each block visits all cursors, so very small blocks would make the time grow with rows x columns.
    // Blocks are therefore joined until they hold, on average, about one entry for each cursor. That costs
    // little memory unless the entries crowd into a few columns; at worst one block holds them all.
    Index columns_in_a_block() const {
        const Index entries_in_a_row = rows > 0 ? (stored.start(rows) - stored.start(0)) / rows : 0;
        const Index most_blocks = std::max<Index>(entries_in_a_row, 1);
        const Index wanted = round_up(columns / most_blocks + 1, std::min(block_size, columns));
        return wanted < columns && has_sorted_rows() ? wanted : columns;
    }

private:
    bool has_sorted_rows() const {
        for (Index i = 0; i < rows; ++i) {
            const Interval row = stored.row(i);
            for (Index p = row.first + 1; p < row.end; ++p) {
                if (stored.column(p) < stored.column(p - 1)) return false;
            }
        }
        return true;
    }
};

// One row of a transposed block is one column of the stored matrix.
template <Element T, class I>
struct TransposedBlock {
    Interval rows;            // of the whole transpose
    ConstRows<T, I> entries;  // its row 0 is row rows.first; a count gets no values
};

// Calls use(block) for the blocks of a transpose in ascending order, until one returns an Outcome that has
// failed. The rows of a block are sorted.
template <Element T, class I, class Use>
Outcome for_each_transposed_block(const Transposed<T, I> transposed, Request request, Use use) {
    const ConstRows<T, I> stored = transposed.stored;
    const Index m = transposed.rows, n = transposed.columns;
    if (n < 1 || request == Request::nothing) return {};

    const Index width = transposed.columns_in_a_block();
    const WorkBuffer<I> integers(std::max<Index>(m, 0) + width + 1);
    if (!integers) return {Outcome::no_memory, 0};
    I* const positions = integers.data();
    I* const cursors = positions + width + 1;
    for (Index i = 0; i < m; ++i) cursors[i] = stored.start(i);

    for (Index first = 0; first < n; first += width) {
        const Index end = std::min(first + width, n);

        // body(position, row in the block) for the entries that row i has in the block. Returns their end.
        // The last block steps over columns beyond n, since more of its entries may follow.
        const auto for_each_in_block = [=](Index i, auto body) VTR_INLINE_LAMBDA {
            const Index row_end = stored.start(i + 1);
            Index p = cursors[i];
            for (; p < row_end; ++p) {
                const Index j = stored.column(p);
                if (j < end) {
                    body(p, j - first);
                } else if (end < n) {
                    break;
                }
            }
            return p;
        };

        const CountingSort sort(positions, end - first, stored.base);
        for (Index i = 0; i < m; ++i) for_each_in_block(i, [=](Index, Index row) { sort.count(row); });
        const Index entries = sort.start_placing();

        const bool with_values = request != Request::count;
        const WorkBuffer<I> columns(entries);
        const WorkBuffer<T> values(with_values ? entries : 0);
        if (entries > 0 && (!columns || (with_values && !values))) return {Outcome::no_memory, first};

        const Rows<T, I> block{values.data(), columns.data(), positions};
        for (Index i = 0; i < m; ++i) {
            cursors[i] = for_each_in_block(i, [=](Index p, Index row) {
                const Index place = sort.place(row);
                block.set_column(place, i);
                if (with_values) block.set_value(place, conj_if(transposed.conjugated, stored.value(p)));
            });
        }

        const Outcome outcome = use(TransposedBlock<T, I>{{first, end}, block});
        if (outcome.failed()) return outcome;
    }
    return {};
}

}  // namespace vtr::sparse
