// A CSR matrix in three arrays, as the operations between matrices and the conversions take it. The view
// hides the base: its rows, columns and positions all count from 0.
#pragma once

#include "common/loops.hpp"

namespace vtr::sparse {

// T and I are const in a view that only reads. `values` may be null where only the pattern matters.
template <class T, class I, class Base = Index>
struct CompressedRows {
    using Value = std::remove_const_t<T>;

    T* values;
    I* columns;
    I* positions;    // where each row starts, and where the last one ends
    Base base = {};  // an Index or a Constant

    Index start(Index i) const { return load(positions + i) - base; }
    Interval row(Index i) const { return {start(i), start(i + 1)}; }
    Index column(Index p) const { return load(columns + p) - base; }
    Value value(Index p) const { return load(values + p); }

    void set_start(Index i, Index p) const { store(positions + i, p + base); }
    void set_end(Index i, Index p) const { set_start(i + 1, p); }
    void set_column(Index p, Index j) const { store(columns + p, j + base); }
    void set_value(Index p, Value x) const { store(values + p, x); }
    void set_entry(Index p, Index j, Value x) const {
        set_column(p, j);
        set_value(p, x);
    }

    // body(position, column) for the entries of row i, as they are stored.
    template <class Body>
    VTR_INLINE void for_each_in_row(Index i, Body body) const {
        const Interval entries = row(i);
        for (Index p = entries.first; p < entries.end; ++p) body(p, column(p));
    }

    // body(position, row, column) for the entries of the first m rows.
    template <class Body>
    VTR_INLINE void for_each_entry(Index m, Body body) const {
        for (Index i = 0; i < m; ++i) {
            for_each_in_row(i, [&](Index p, Index j) VTR_INLINE_LAMBDA { body(p, i, j); });
        }
    }

    operator CompressedRows<const T, const I, Base>() const { return {values, columns, positions, base}; }
};

// What becomes of the zeros that another format stores, on the way to CSR.
enum class Zeros { keep, skip };

template <Element T>
void set_to_zero(T* x, Index n) {
    for_each_vector<T>(n, [x](auto at) { at.store(x, Vec<T>::zero()); });
}

}  // namespace vtr::sparse
