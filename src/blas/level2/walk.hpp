// The way through the columns of a matrix: region by region, and in each with the orders of a table.
#pragma once

#include "blas/level2/orders.hpp"

namespace vtr::blas {

// Some columns, from the left or from the right.
struct Walk {
    Interval columns;
    bool from_left;

    Index direction() const { return from_left ? 1 : -1; }
    Index column(Index step) const { return from_left ? columns.first + step : columns.end - 1 - step; }
    Walk take(Index count) { return {columns.take(count, from_left), from_left}; }
};

// body(walk, flags) for the n columns of a matrix, in the order of the sweep: a band has its edges apart.
template <class T>
VTR_INLINE void for_each_region(const Columns<T>& a, Index n, bool from_left, auto body) {
    const bool is_band = a.storage == Storage::band;
    const Index first = is_band ? std::min(n, a.above) : 0;
    const Index ends[] = {0, first, is_band ? std::max(first, std::min(n, a.all_rows.end) - a.below) : n, n};
    for (int step = 0; step < 3; ++step) {
        const int r = from_left ? step : 2 - step;
        if (ends[r] < ends[r + 1])
            body(Walk{{ends[r], ends[r + 1]}, from_left},
                 variant::of(a.storage) | (r == 1 ? variant::middle : variant::edge));
    }
}

// A group's own triangle has to lie inside the band.
template <class T>
Index widest_group(const Columns<T>& triangle) {
    return triangle.above + triangle.below + 1;
}

// Of all rows, those that a triangle has beside its diagonal block.
inline Interval beside(Uplo uplo, Interval block, Interval all) {
    return uplo == Uplo::upper ? Interval{all.first, block.first} : Interval{block.end, all.end};
}

// body(Constant<row number>) for the first row of the table that serves `flags` with groups of at most
// `widest` columns. Nothing is compiled for rows that do not serve Known.
template <const auto& Table, unsigned Known, size_t Row = 0>
VTR_INLINE void with_row(unsigned flags, Index widest, auto body) {
    if constexpr (Row < std::size(Table)) {
        if constexpr (constexpr OrderFor row = Table[Row]; row.serves(Known)) {
            if (row.serves(flags) && row.order.columns <= widest) return body(Constant<Row>{});
        }
        with_row<Table, Known, Row + 1>(flags, widest, body);
    }
}

// Goes a walk in the orders of a table: body(Constant<order>, part, vectors...) for the part that fills whole
// groups, and with an order of single columns for the leftovers. The vectors are pointers if all their steps
// are 1.
template <const auto& Table, Element T, class... U>
VTR_INLINE void in_order(Walk walk, unsigned flags, Index widest, auto body, Strided<U>... vectors) {
    const auto go = [&]<class... X>(X... v) {
        constexpr unsigned known =
            variant::of_precision<T> | ((... && is_contiguous<X>) ? variant::contiguous : variant::strided);
        const Order* order = nullptr;
        with_row<Table, known>(flags, widest, [&](auto row) { order = &Table[row].order; });
        for (bool leftovers = order->leftovers_first; walk.columns.size() > 0; leftovers = !leftovers) {
            const Index rest = walk.columns.size() & (order->columns - 1);
            const Walk part = walk.take(leftovers ? rest : walk.columns.size() - rest);
            if (part.columns.size() == 0) continue;
            with_row<Table, known>(flags, leftovers ? 1 : widest,
                                   [&](auto row) { body(Constant<Table[row].order>{}, part, v...); });
        }
    };
    with_unit_steps(go, vectors...);
}

}  // namespace vtr::blas
