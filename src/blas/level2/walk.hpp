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

    // The `count` columns that follow after so many steps.
    Walk part(Index steps, Index count) const {
        const Index first = from == From::left ? columns.first + steps : columns.end - steps - count;
        return {{first, first + count}, from};
    }
};

// body(walk, flags) for the n columns of a matrix, with the flags of its storage and of the region. A band
// has up to three regions, its edges and its middle; any other matrix is all middle.
template <class T, class Body>
VTR_INLINE void for_each_region(const Columns<T>& a, Index n, From from, Body body) {
    if (n <= 0) return;
    if (a.storage != Storage::band) {
        body(Walk{{0, n}, from}, variant::of(a.storage) | variant::middle);
        return;
    }
    const Index middle_first = std::min(n, a.above);
    const Index middle_end = std::max(middle_first, std::min(n, a.all_rows.end) - a.below);
    const Index borders[] = {0, middle_first, middle_end, n};
    for (int step = 0; step < 3; ++step) {
        const int region = from == From::left ? step : 2 - step;
        const Walk walk{{borders[region], opaque(borders[region + 1])}, from};
        if (walk.size() > 0) body(walk, variant::band | (region == 1 ? variant::middle : variant::edge));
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
VTR_INLINE void in_order(const Walk& walk, variant::Flags flags, Index widest, Body body,
                         Strided<U>... vectors) {
    static_assert(serves_single_columns(Table),
                  "a variant without a row for single columns would skip some columns");
    const auto walk_with = [&]<class... X>(X... resolved) VTR_INLINE_LAMBDA {
        constexpr variant::Flags known =
            variant::of_precision<T> | ((... && is_contiguous<X>) ? variant::contiguous : variant::strided);
        const auto take = [&](Index start, Index count, Index group_limit) VTR_INLINE_LAMBDA {
            if (count == 0) return;
            const Walk part = walk.part(start, count);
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
        if (leftovers_first) take(0, leftovers, /*group_limit=*/1);
        take(leftovers_first ? leftovers : 0, in_groups, widest);
        if (!leftovers_first) take(in_groups, leftovers, /*group_limit=*/1);
    };
    with_unit_steps(walk_with, vectors...);
}

}  // namespace vtr::blas
