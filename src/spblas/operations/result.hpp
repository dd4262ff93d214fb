// The sparse result of a sum or a product: what the caller asks for, where it goes, and how the work ended.
#pragma once

#include <limits>
#include <optional>

#include "spblas/compressed_rows.hpp"

namespace vtr::sparse {

// All matrices of sums and products count from 1. As a constant, the base costs the inner loops nothing.
template <class T, class I>
using Rows = CompressedRows<T, I, Constant<1>>;
template <class T, class I>
using ConstRows = Rows<const T, const I>;

enum class Request {
    count_and_fill,  // each row starts where the one before it ended, and all must fit the capacity
    count,           // the number of entries of each row goes where its end would
    fill,            // each row starts where the caller's positions say
    nothing,
};

struct Outcome {
    enum Status { complete, no_room, no_memory };

    Status status = complete;
    Index row = 0;  // the first that is not complete

    bool failed() const { return status != complete; }
};

// The position behind a row that was filled; none if it did not fit.
using RowEnd = std::optional<Index>;

inline constexpr Index unlimited = std::numeric_limits<Index>::max();

template <Element T, class I>
struct Result {
    Request request;
    Rows<T, I> c;
    Index capacity;  // `unlimited` unless the caller has named one

    // Serves the request for some rows. count_row(i) returns the number of entries of row i, and
    // fill_row(i, start) writes them from position `start` on and returns a RowEnd.
    template <class CountRow, class FillRow>
    VTR_INLINE Outcome form_rows(Interval rows, CountRow count_row, FillRow fill_row) const {
        if (request == Request::count) {
            for (Index i = rows.first; i < rows.end; ++i) store(c.positions + i + 1, count_row(i));
        } else if (request != Request::nothing) {
            for (Index i = rows.first; i < rows.end; ++i) {
                const RowEnd end = fill_row(i, c.start(i));
                if (!end) return {Outcome::no_room, i};
                if (request == Request::count_and_fill) c.set_end(i, *end);
            }
        }
        return {};
    }
};

}  // namespace vtr::sparse
