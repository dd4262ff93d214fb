// A COO matrix as the kernels see it: a list of entries in any order, with their indices as they are stored.
#pragma once

#include "spblas/stored_entries.hpp"

namespace vtr::sparse {

template <Element T, class I>
struct Coo : StoredEntries<T, I> {
    const I* rows;
    Interval positions;  // of the entries that the call works on

    Coo(const Call<T, I>& call, Interval wanted_positions)
        : StoredEntries<T, I>{call.values, call.columns, call.kind.conjugated},
          rows(call.rows),
          positions(wanted_positions) {}

    VTR_INLINE Index row(Index p) const { return load(rows + p); }

    // body(position, row, column)
    template <class Body>
    VTR_INLINE void for_each_entry(Body body) const {
        for (Index p = positions.first; p < positions.end; ++p) body(p, row(p), this->column(p));
    }
};

}  // namespace vtr::sparse
