// A walk is the way of an algorithm through the columns of a matrix, from the left or from the right. This
// file cuts a walk into the parts that have an order of their own, and finds that order in a table.
#pragma once

#include "blas/level2/order.hpp"

namespace vtr::blas {

// The values are the step from one column to the next.
enum class From : Index { left = 1, right = -1 };

struct Walk {
    Interval columns;
    From from;

    Index size() const { return columns.size(); }
    Index direction() const { return Index(from); }

    // The column that the walk reaches after so many steps.
    Index column(Index steps) const {
        return from == From::left ? columns.first + steps : columns.end - 1 - steps;
    }

    // Cuts off the next `count` columns, and returns them.
    Walk take(Index count) { return {columns.take(count, from == From::left), from}; }
};

// body(walk, flags) for the n columns of a matrix, with the flags of its storage and of the region. A band
// has up to three regions, its edges and its middle; any other matrix is all middle.
template <class T, class Body>
VTR_INLINE void for_each_region(const Columns<T>& a, Index n, From from, Body body) {
    Interval middle{0, n};
    if (a.storage == Storage::band) {
        middle.first = std::min(n, a.above);
        middle.end = std::max(middle.first, std::min(n, a.all_rows.end) - a.below);
    }
    const Index borders[] = {0, middle.first, middle.end, n};
    for (int step = 0; step < 3; ++step) {
        const int region = from == From::left ? step : 2 - step;
        const Walk walk{{borders[region], borders[region + 1]}, from};
        if (walk.size() > 0)
            body(walk, variant::of(a.storage) | (region == 1 ? variant::middle : variant::edge));
    }
}

// The most columns that a group of this triangle may have: its block has to lie inside the band.
template <class T>
Index widest_group(const Columns<T>& triangle) {
    return triangle.above + triangle.below + 1;
}

// body(Constant<order>) for the first row of the table, from Row on, that serves `flags` with groups of at
// most `widest` columns. Known are the flags that are known at compile time: no code is made for rows that
// do not serve them.
template <const auto& Table, variant::Flags Known, size_t Row = 0, class Body>
VTR_INLINE void with_order(variant::Flags flags, Index widest, Body body) {
    if constexpr (Row < std::size(Table)) {
        if constexpr (constexpr OrderFor row = Table[Row]; row.serves(Known)) {
            if (row.serves(flags) && row.order.columns <= widest) {
                body(Constant<Table[Row].order>{});
                return;
            }
        }
        with_order<Table, Known, Row + 1>(flags, widest, body);
    }
}

// Splits a walk into the part that fills whole groups and the leftover columns, and calls
// body(Constant<order>, part, vectors...) for each with the order that the table has for it. The body gets
// pointers in place of the vectors if all their steps are 1.
template <const auto& Table, Element T, class Body, class... U>
VTR_INLINE void in_order(Walk walk, variant::Flags flags, Index widest, Body body, Strided<U>... vectors) {
    const auto walk_with = [&]<class... X>(X... resolved) VTR_INLINE_LAMBDA {
        constexpr variant::Flags known =
            variant::of_precision<T> | ((... && is_contiguous<X>) ? variant::contiguous : variant::strided);
        const auto take = [&](Index count, Index group_limit) VTR_INLINE_LAMBDA {
            if (count == 0) return;
            const Walk part = walk.take(count);
            with_order<Table, known>(flags, group_limit,
                                     [&](auto order) VTR_INLINE_LAMBDA { body(order, part, resolved...); });
        };

        Index leftovers = 0;
        bool leftovers_first = false;
        with_order<Table, known>(flags, widest, [&](auto order) VTR_INLINE_LAMBDA {
            leftovers = size_t(walk.size()) % order.value.columns;
            leftovers_first = order.value.leftovers_first;
        });
        const Index in_groups = walk.size() - leftovers;
        if (leftovers_first) take(leftovers, 1);
        take(in_groups, widest);
        if (!leftovers_first) take(leftovers, 1);
    };
    with_unit_steps(walk_with, vectors...);
}

}  // namespace vtr::blas
