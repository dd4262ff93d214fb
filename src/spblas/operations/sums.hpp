// Sums of two CSR matrices. A row of the sum is a merge of the two rows as they are stored; a transposed B is
// turned into rows first, a block at a time.
#pragma once

#include "spblas/operations/row_sort.hpp"
#include "spblas/operations/transposed_blocks.hpp"

namespace vtr::sparse {

// A term of a sum, whose rows the caller may want sorted before they are used.
template <Element T, class I>
struct Summand {
    Rows<T, I> matrix;
    bool wants_sorting;

    void sort_if_wanted(Interval rows) const {
        if (wants_sorting) sort_rows(matrix, rows);
    }
};

// Merges the entries `from_a` of A and `from_b` of B until one of the rows is used up, and leaves in the two
// intervals what remains. emit(column, value) is called for each entry of A + beta B and may return false to
// stop the merge; `value` is a function, so that a count reads no values.
template <Element T, class I, class Emit>
VTR_INLINE bool merge_rows(ConstRows<T, I> a, Interval& from_a, T beta, ConstRows<T, I> b, Interval& from_b,
                           Emit emit) {
    while (from_a.first < from_a.end && from_b.first < from_b.end) {
        const Index p = from_a.first, q = from_b.first;
        const Index a_column = a.column(p), b_column = b.column(q);
        if (a_column == b_column) {
            if (!emit(a_column, [&] { return beta * b.value(q) + a.value(p); })) return false;
            ++from_a.first;
            ++from_b.first;
        } else if (a_column < b_column) {
            if (!emit(a_column, [&] { return a.value(p); })) return false;
            ++from_a.first;
        } else {
            if (!emit(b_column, [&] { return beta * b.value(q); })) return false;
            ++from_b.first;
        }
    }
    return true;
}

inline Index entries_in(Interval positions) { return std::max<Index>(positions.size(), 0); }

// Some rows of C := A + beta B. Row i of C takes row i - b_offset of `b`.
template <Element T, class I>
VTR_FLATTEN Outcome add_rows(const ConstRows<T, I> a, const T beta, const ConstRows<T, I> b, Index b_offset,
                             Interval rows, const Result<T, I> result) {
    const auto count_row = [&](Index i) {
        Interval from_a = a.row(i), from_b = b.row(i - b_offset);
        Index merged = 0;
        merge_rows(a, from_a, beta, b, from_b, [&](Index, auto /*value*/) {
            ++merged;
            return true;
        });
        return merged + entries_in(from_a) + entries_in(from_b);
    };

    const auto fill_row = [&](Index i, Index start) -> RowEnd {
        const Rows<T, I> c = result.c;
        Interval from_a = a.row(i), from_b = b.row(i - b_offset);
        Index end = start;
        const bool fits = merge_rows(a, from_a, beta, b, from_b, [&](Index column, auto value) {
            if (end >= result.capacity) return false;
            c.set_entry(end++, column, value());
            return true;
        });
        if (!fits) return std::nullopt;

        // What remains of the longer row is written whole or not at all.
        const Index remaining = entries_in(from_a) + entries_in(from_b);
        if (remaining == 0) return end;
        if (end + remaining > result.capacity) return std::nullopt;
        for (Index p = from_a.first; p < from_a.end; ++p) c.set_entry(end++, a.column(p), a.value(p));
        for (Index q = from_b.first; q < from_b.end; ++q) c.set_entry(end++, b.column(q), beta * b.value(q));
        return end;
    };

    return result.form_rows(rows, count_row, fill_row);
}

// C := A + beta B, with m rows. A row is sorted only when its turn has come.
template <Element T, class I>
Outcome add(const Summand<T, I>& a, T beta, const Summand<T, I>& b, Index m, const Result<T, I>& result) {
    if (result.request == Request::count_and_fill) result.c.set_start(0, 0);

    const Index rows_a_step = a.wants_sorting || b.wants_sorting ? 1 : m;
    for (Index i = 0; i < m; i += rows_a_step) {
        const Interval rows{i, i + rows_a_step};
        a.sort_if_wanted(rows);
        b.sort_if_wanted(rows);
        const Outcome outcome = add_rows<T, I>(a.matrix, beta, b.matrix, 0, rows, result);
        if (outcome.failed()) return outcome;
    }
    return {};
}

// C := A + beta B^T. A is sorted in the caller's blocks, each when its turn has come.
template <Element T, class I>
Outcome add_transposed(const Summand<T, I>& a, T beta, const Transposed<T, I>& b,
                       const Result<T, I>& result) {
    if (result.request == Request::count_and_fill) result.c.set_start(0, 0);

    return for_each_transposed_block(b, result.request, [&](const TransposedBlock<T, I>& block) -> Outcome {
        for (Index i = block.rows.first; i < block.rows.end; i += b.block_size) {
            const Interval rows = Interval{i, i + b.block_size}.within(block.rows);
            a.sort_if_wanted(rows);
            const Outcome outcome =
                add_rows<T, I>(a.matrix, beta, block.entries, block.rows.first, rows, result);
            if (outcome.failed()) return outcome;
        }
        return {};
    });
}

}  // namespace vtr::sparse
