// The loops of every update of low rank to some columns of a triangle. A group of columns goes down the rows
// that all of them have (#) a vector at a time, loading what belongs to those rows once for all. The group's
// own small triangle (x) goes one element at a time.
//
//     lower   x              upper   # # # #
//             x x                    # # # #
//             x x x                  x x x x
//             x x x x                  x x x
//             # # # #                    x x
//             # # # #                      x
//
// The arithmetic is that of an Update, a record with three functions:
//
//     of_column(j)               what column j contributes, prepared once
//     of_rows(cursor)            what the cursor's rows contribute
//     apply(old, rows, column)   the new elements, from the old ones and the two contributions
#pragma once

#include "common/loops.hpp"

namespace vtr::lapack {

// body(i, j) for the elements of one triangle of a small square, the diagonal included.
template <int Order, class Body>
VTR_INLINE void for_each_in_triangle(Uplo uplo, Body body) {
    with_constant<Uplo::upper, Uplo::lower>(uplo, [&](auto half) VTR_INLINE_LAMBDA {
        unroll<Order>([&](auto j) VTR_INLINE_LAMBDA {
            constexpr int first = half == Uplo::upper ? 0 : j;
            constexpr int end = half == Uplo::upper ? j + 1 : Order;
            unroll<end - first>([&](int i) VTR_INLINE_LAMBDA { body(first + i, int{j}); });
        });
    });
}

// Count columns, from column `first` on, of one triangle of a matrix that has the rows `all_rows`.
template <Element T, int Count>
struct ColumnGroup {
    Uplo uplo;
    Matrix<T> a;
    Interval all_rows;
    Index first;

    template <class Update>
    VTR_INLINE void update_shared_rows(Update update) const {
        const Interval rows = beside(uplo, {first, first + Count}, all_rows);
        const auto columns = contributions_of_columns(update);
        const Matrix<T> group = a.block(0, first);
        for_each_vector<T, Count == 1 ? 2 : 1>(rows.size(), [&](auto at) VTR_INLINE_LAMBDA {
            at.index += rows.first;
            const auto these_rows = update.of_rows(at);
            unroll<Count>([&](int c) VTR_INLINE_LAMBDA {
                at.store(group.column(c), update.apply(at.load(group.column(c)), these_rows, columns[c]));
            });
        });
    }

    template <class Update>
    VTR_INLINE void update_own_triangle(Update update) const {
        const auto columns = contributions_of_columns(update);
        const auto rows =
            values_of<Count>([&](int r) VTR_INLINE_LAMBDA { return update.of_rows(Cursor<1>{first + r}); });
        for_each_in_triangle<Count>(uplo, [&](int r, int c) VTR_INLINE_LAMBDA {
            const Cursor<1> at{first + r};
            T* const column = a.column(first + c);
            at.store(column, update.apply(at.load(column), rows[r], columns[c]));
        });
    }

private:
    template <class Update>
    VTR_INLINE auto contributions_of_columns(const Update& update) const {
        return values_of<Count>([&](int c) VTR_INLINE_LAMBDA { return update.of_column(first + c); });
    }
};

// Applies the update to some columns of a triangle, in groups of at most Widest.
template <int Widest, Element T, class Update>
VTR_FLATTEN VTR_INLINE void update_triangle(Uplo uplo, Matrix<T> a, Interval all_rows, Interval columns,
                                            Update update) {
    for_each_group<Widest>(columns, [&](auto count, Index j) VTR_INLINE_LAMBDA {
        const ColumnGroup<T, count> group{uplo, a, all_rows, j};
        group.update_own_triangle(update);
        group.update_shared_rows(update);
    });
}

}  // namespace vtr::lapack
