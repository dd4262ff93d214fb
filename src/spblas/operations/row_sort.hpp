// Sorts the entries of CSR rows by column, in place and stably. Short rows are sorted by insertion. Long ones
// are merged, which takes no memory but a small buffer on the stack.
#pragma once

#include "spblas/compressed_rows.hpp"

namespace vtr::sparse {

template <Element T, class I>
class RowSorter {
public:
    RowSorter(I* columns, T* values) : columns_(columns), values_(values) {}

    // Sorts the entries at these positions.
    void sort(Interval entries) const {
        if (entries.size() <= longest_for_insertion) {
            sort_by_insertion(entries);
            return;
        }
        const Index middle = entries.first + entries.size() / 2;
        sort({entries.first, middle});
        sort({middle, entries.end});
        merge(entries.first, middle, entries.end);
    }

private:
    static constexpr Index longest_for_insertion = 32;
    static constexpr Index buffer_length = 512;

    struct Entry {
        I column;
        T value;
    };

    I column(Index p) const { return load(columns_ + p); }
    Entry get(Index p) const { return {column(p), load(values_ + p)}; }
    void put(Index p, Entry entry) const {
        store(columns_ + p, entry.column);
        store(values_ + p, entry.value);
    }

    void sort_by_insertion(Interval entries) const {
        const RowSorter row = *this;  // a copy stays in registers across the stores
        for (Index p = entries.first + 1; p < entries.end; ++p) {
            if (row.column(p - 1) <= row.column(p)) continue;
            const Entry moving = row.get(p);
            Index gap = p;
            do {
                row.put(gap, row.get(gap - 1));
                --gap;
            } while (gap > entries.first && row.column(gap - 1) > moving.column);
            row.put(gap, moving);
        }
    }

    // Merges the sorted runs from `first` to `middle` and from there to `end`. If the left run is too long
    // for the buffer, it is cut in half, the right run is cut at the same column, and the inner parts change
    // places. That leaves two smaller merges:
    //
    //     1 4 | 6 9 || 2 5 | 7 8     becomes     1 4 || 2 5     and     6 9 || 7 8
    void merge(Index first, Index middle, Index end) const {
        if (middle == end || column(middle - 1) <= column(middle)) return;
        if (middle - first <= buffer_length) {
            merge_through_buffer(first, middle, end);
            return;
        }
        const Index left_cut = first + (middle - first) / 2;
        const Index right_cut = first_not_below(column(left_cut), {middle, end});
        reverse({left_cut, middle});
        reverse({middle, right_cut});
        reverse({left_cut, right_cut});

        const Index border = left_cut + (right_cut - middle);
        merge(first, left_cut, border);
        merge(border, right_cut, end);
    }

    // Not inlined, so that the recursion does not pile up buffers.
    [[gnu::noinline]] void merge_through_buffer(Index first, Index middle, Index end) const {
        const RowSorter row = *this;
        Entry left_run[buffer_length];
        const Index left_length = middle - first;
        for (Index k = 0; k < left_length; ++k) left_run[k] = row.get(first + k);

        Index left = 0, right = middle;
        for (Index p = first; left < left_length; ++p) {
            if (right < end && row.column(right) < left_run[left].column) {
                row.put(p, row.get(right++));
            } else {
                row.put(p, left_run[left++]);
            }
        }
    }

    Index first_not_below(I wanted, Interval sorted) const {
        while (sorted.size() > 0) {
            const Index middle = sorted.first + sorted.size() / 2;
            if (column(middle) < wanted) {
                sorted.first = middle + 1;
            } else {
                sorted.end = middle;
            }
        }
        return sorted.first;
    }

    void reverse(Interval entries) const {
        const RowSorter row = *this;
        for (Index low = entries.first, high = entries.end - 1; low < high; ++low, --high) {
            const Entry lower = row.get(low);
            row.put(low, row.get(high));
            row.put(high, lower);
        }
    }

    I* columns_;
    T* values_;
};

// The positions of the matrix are only read.
template <Element T, class I, class Base>
void sort_rows(CompressedRows<T, I, Base> matrix, Interval rows) {
    const RowSorter sorter(matrix.columns, matrix.values);
    for (Index i = rows.first; i < rows.end; ++i) sorter.sort(matrix.row(i));
}

}  // namespace vtr::sparse
