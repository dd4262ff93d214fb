// Between CSR and the two formats that hold the same entries in another order: COO and CSC.
#pragma once

#include "blas/level1/elementwise.hpp"
#include "spblas/compressed_rows.hpp"
#include "spblas/counting_sort.hpp"

namespace vtr::sparse {

// A COO matrix. As in CompressedRows, the base is hidden.
template <Element T, class I>
struct Coordinates {
    T* values;
    I *rows, *columns;
    Index base;

    Index row(Index p) const { return load(rows + p) - base; }
    Index column(Index p) const { return load(columns + p) - base; }
    T value(Index p) const { return load(values + p); }

    void set_row(Index p, Index i) const { store(rows + p, i + base); }
    void set_column(Index p, Index j) const { store(columns + p, j + base); }
};

// These two copy the first entries from CSR to COO or back, without changing their order.
template <class From, class To>
void copy_columns(const From from, const To to, Index entries) {
    for (Index p = 0; p < entries; ++p) to.set_column(p, from.column(p));
}
template <Element T>
void copy_values(const T* from, T* to, Index entries) {
    blas::copy<T>(entries, {from, 1}, {to, 1});
}

// Gives each entry of the CSR matrix its row.
template <Element T, class I>
void expand_rows(const CompressedRows<T, I> csr, Index m, const Coordinates<T, I> coo) {
    for (Index i = 0; i < m; ++i) {
        const Interval entries = csr.row(i);
        for (Index p = entries.first; p < entries.end; ++p) coo.set_row(p, i);
    }
}

// body(row, positions) for the runs of neighbouring entries that share a row. Most lists of entries have long
// runs, and counting those one by one would make each count wait for the last.
template <Element T, class I, class Body>
VTR_INLINE void for_each_run(const Coordinates<T, I> coo, Index entries, Body body) {
    for (Index first = 0; first < entries;) {
        const Index row = coo.row(first);
        Index end = first + 1;
        while (end < entries && coo.row(end) == row) ++end;
        body(row, Interval{first, end});
        first = end;
    }
}

// Writes only the positions that the entries would have in CSR.
template <Element T, class I>
void count_coo_entries(const Coordinates<T, I> coo, Index entries, Index m, const CompressedRows<T, I> csr) {
    const CountingSort sort(csr.positions, m, csr.base);
    for_each_run(coo, entries, [=](Index row, Interval run) { sort.count(row, run.size()); });
    accumulate_counts(csr.positions, m, csr.base);
}

template <Element T, class I>
void coo_to_csr(const Coordinates<T, I> coo, Index entries, Index m, const CompressedRows<T, I> csr) {
    const CountingSort sort(csr.positions, m, csr.base);
    for_each_run(coo, entries, [=](Index row, Interval run) { sort.count(row, run.size()); });
    sort.start_placing();
    for_each_run(coo, entries, [=](Index row, Interval run) {
        Index place = sort.place(row, run.size());
        for (Index p = run.first; p < run.end; ++p) csr.set_entry(place++, coo.column(p), coo.value(p));
    });
}

// CSC is the CSR form of the transpose, so this converts in both directions. The matrix is m x m.
template <Element T, class I>
void transpose_rows(const CompressedRows<T, I> from, Index m, bool with_values,
                    const CompressedRows<T, I> to) {
    const CountingSort sort(to.positions, m, to.base);
    from.for_each_entry(m, [=](Index, Index, Index j) { sort.count(j); });
    sort.start_placing();
    from.for_each_entry(m, [=](Index p, Index i, Index j) {
        const Index place = sort.place(j);
        to.set_column(place, i);
        if (with_values) to.set_value(place, from.value(p));
    });
}

}  // namespace vtr::sparse
