// Groups entries that come in any order into the rows of a CSR matrix, and keeps their order within a row. It
// needs no memory but the positions of the result. For entries of the rows 2, 0, 2, 1, 0, in base 0:
//
//     positions after the counting     0 | 2 1 2      element i + 1 is the count of row i,
//     after start_placing              0 | 0 2 3      then the place of its next entry,
//     after the placing                0 | 2 3 5      and so at last its end
#pragma once

#include "common/basics.hpp"

namespace vtr::sparse {

// Call `count` for every entry, then `start_placing`, then `place` for the same entries.
template <class I>
class CountingSort {
public:
    CountingSort(I* positions, Index rows, Index base) : of_row_(positions + 1), rows_(rows), base_(base) {
        store(positions, base);
        for (Index i = 0; i < rows; ++i) store(of_row_ + i, 0);
    }

    void count(Index row, Index entries = 1) const { store(of_row_ + row, load(of_row_ + row) + entries); }

    // Returns the number of entries.
    Index start_placing() const {
        Index total = 0;
        for (Index i = 0; i < rows_; ++i) {
            const Index entries = load(of_row_ + i);
            store(of_row_ + i, total + base_);
            total += entries;
        }
        return total;
    }

    // The position, from 0, of the row's next entry, or of the first of so many.
    Index place(Index row, Index entries = 1) const {
        const Index position = load(of_row_ + row);
        store(of_row_ + row, position + entries);
        return position - base_;
    }

private:
    I* of_row_;
    Index rows_, base_;
};

// Turns the counts in positions[1] to positions[rows] into the ends of rows that start at `base`. Returns the
// sum of the counts.
template <class I>
Index accumulate_counts(I* positions, Index rows, Index base) {
    Index total = 0;
    store(positions, base);
    for (Index i = 1; i <= rows; ++i) {
        total += load(positions + i);
        store(positions + i, total + base);
    }
    return total;
}

}  // namespace vtr::sparse
