// Products of two CSR matrices, row by row: row i of A B is the sum of a(i, t) times row t of B over the
// entries of row i of A. A transposed A is turned into rows first, a block at a time.
#pragma once

#include "spblas/operations/row_sort.hpp"
#include "spblas/operations/transposed_blocks.hpp"

namespace vtr::sparse {

// Forms rows of products with one B of k columns.
//
// To tell whether a column already has an entry in the row at hand, entries are numbered on through all rows,
// and each column is marked with the number of its latest entry. A mark below the first number of the row
// stems from an earlier row, so marks never have to be cleared.
template <Element T, class I>
class RowMultiplier {
public:
    RowMultiplier(ConstRows<T, I> b, Index k) : b_(b), k_(k), marks_(k) {
        if (marks_) std::fill_n(marks_.data(), k, -1);
    }

    // False without work memory, and for a k below 1.
    explicit operator bool() const { return bool(marks_); }

    // The number of entries of row i of A B. No value is read.
    Index count(const ConstRows<T, I> a, Index i) {
        const ConstRows<T, I> b = b_;
        Index* const marks = marks_.data();
        // One number serves the whole row, since no entry has to be found again.
        const Index number = next_number_++;
        Index entries = 0;
        a.for_each_in_row(i, [&](Index, Index t) {
            b.for_each_in_row(t, [&](Index, Index j) {
                entries += marks[j] != number;
                marks[j] = number;
            });
        });
        return entries;
    }

    // Writes row i of A B to c from position `start` on, its columns in the order in which they are met.
    RowEnd fill(const ConstRows<T, I> a, Index i, const Rows<T, I> c, Index start, Index capacity) {
        const ConstRows<T, I> b = b_;
        Index* const marks = marks_.data();
        const Index number_to_position = start - next_number_;
        const Interval a_row = a.row(i);
        Index end = start;
        for (Index p = a_row.first; p < a_row.end; ++p) {
            const T factor = a.value(p);
            const Interval b_row = b.row(a.column(p));
            for (Index q = b_row.first; q < b_row.end; ++q) {
                const Index j = b.column(q);
                const T term = factor * b.value(q);
                const Index position = marks[j] + number_to_position;
                if (position >= start) {
                    c.set_value(position, c.value(position) + term);
                } else {
                    if (end >= capacity) return std::nullopt;
                    marks[j] = end - number_to_position;
                    c.set_entry(end++, j, term);
                }
            }
        }
        next_number_ += end - start;
        return end;
    }

    // Calls take(column, value) for the entries of the row that was filled last, in the order of their
    // columns, until it returns false. `row` is where `fill` wrote them from position 0 on; they may change
    // places there.
    template <class Take>
    VTR_INLINE bool take_in_order(const Rows<T, I> row, Index entries, Take take) const {
        if (sorting_is_faster(entries)) {
            RowSorter(row.columns, row.values).sort({0, entries});
            for (Index p = 0; p < entries; ++p) {
                if (!take(row.column(p), row.value(p))) return false;
            }
            return true;
        }

        // The marks tell which columns have an entry, and where. The columns are listed first, without a
        // branch that depends on a mark: in a half-filled row the processor could not predict it.
        const Index* const marks = marks_.data();
        const Index first_number = next_number_ - entries;
        Index listed = 0;
        for (Index j = 0; listed < entries; ++j) {
            row.set_column(listed, j);
            listed += marks[j] >= first_number;
        }
        for (Index p = 0; p < entries; ++p) {
            const Index j = row.column(p);
            if (!take(j, row.value(marks[j] - first_number))) return false;
        }
        return true;
    }

private:
    // Whether it takes less time than a look at all marks.
    bool sorting_is_faster(Index entries) const { return 32 * entries < k_ || entries * entries < 2 * k_; }

    ConstRows<T, I> b_;
    Index k_;
    WorkBuffer<Index> marks_;
    Index next_number_ = 0;
};

// Some rows of C := A B. Row i of C comes from row i - a_offset of `a`.
template <Element T, class I>
Outcome multiply_rows(ConstRows<T, I> a, Index a_offset, RowMultiplier<T, I>& times_b, Interval rows,
                      const Result<T, I> result) {
    return result.form_rows(
        rows, [&](Index i) { return times_b.count(a, i - a_offset); },
        [&](Index i, Index start) {
            return times_b.fill(a, i - a_offset, result.c, start, result.capacity);
        });
}

// C := A^T B. A count leaves positions.
template <Element T, class I>
Outcome multiply_transposed(const Transposed<T, I>& a, ConstRows<T, I> b, Index k,
                            const Result<T, I>& result) {
    result.c.set_start(0, 0);
    if (result.request == Request::nothing) return {};
    RowMultiplier<T, I> times_b(b, k);
    if (!times_b) return {Outcome::no_memory, 0};

    const Outcome outcome =
        for_each_transposed_block(a, result.request, [&](const TransposedBlock<T, I>& block) {
            return multiply_rows(block.entries, block.rows.first, times_b, block.rows, result);
        });
    if (result.request == Request::count && !outcome.failed()) {
        accumulate_counts(result.c.positions, a.columns, result.c.base);
    }
    return outcome;
}

// Fills C := A^T B with sorted rows and without zeros. A row is formed in work memory, because it may only
// fit the result once its zeros are gone.
template <Element T, class I>
Outcome multiply_transposed_without_zeros(const Transposed<T, I>& a, ConstRows<T, I> b, Index k,
                                          const Rows<T, I> c, Index capacity) {
    RowMultiplier<T, I> times_b(b, k);
    const WorkBuffer<T> values(k);
    const WorkBuffer<I> columns(k);
    if (!times_b || !values || !columns) return {Outcome::no_memory, 0};
    const Rows<T, I> row{values.data(), columns.data(), nullptr};

    c.set_start(0, 0);
    return for_each_transposed_block(a, Request::fill, [&](const TransposedBlock<T, I>& block) -> Outcome {
        for (Index i = block.rows.first; i < block.rows.end; ++i) {
            const Index length = *times_b.fill(block.entries, i - block.rows.first, row, 0, unlimited);

            Index end = c.start(i);
            const bool fits = times_b.take_in_order(row, length, [&](Index j, T value) {
                if (is_zero(value)) return true;
                if (end >= capacity) return false;
                c.set_entry(end++, j, value);
                return true;
            });
            if (!fits) return {Outcome::no_room, i};
            c.set_end(i, end);
        }
        return {};
    });
}

// Some rows of C := A B for a dense C of k columns. Rows are cleared in strips: long enough to be written in
// whole cache lines, and short enough to be still in the cache when their terms arrive.
template <Element T, class I>
void multiply_into_dense(const ConstRows<T, I> a, bool conjugate_a, const ConstRows<T, I> b, Index k,
                         Interval rows, const Matrix<T> c) {
    constexpr Index strip_height = 512 / sizeof(T);
    for_each_block(rows.size(), strip_height, [&](Index offset, Index height) {
        const Index top = rows.first + offset;
        for (Index j = 0; j < k; ++j) set_to_zero(c.at(top, j), height);

        for (Index i = top; i < top + height; ++i) {
            a.for_each_in_row(i, [&](Index p, Index t) {
                const T factor = conj_if(conjugate_a, a.value(p));
                b.for_each_in_row(t, [&](Index q, Index j) { c.set(i, j, c(i, j) + factor * b.value(q)); });
            });
        }
    });
}

}  // namespace vtr::sparse
