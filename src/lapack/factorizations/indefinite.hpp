// The factorization L D L^T or U D U^T of a symmetric matrix with Bunch-Kaufman pivoting (sytrf).
//
// The rows and columns that are not yet factored are called active. A step takes one or two of them as its
// pivot block, from the left end in the lower triangle and from the right end in the upper one, and updates
// the others. That direction is nearly all that the two triangles differ in.
#pragma once

#include "lapack/factorizations/pivot_search.hpp"
#include "lapack/triangle_updates.hpp"

namespace vtr::lapack {

// A(i, j) -= x(i) (r x(j)), where x is the pivot's column and r its reciprocal.
template <RealElement R>
struct RankOneUpdate {
    const R* x;
    R reciprocal;

    VTR_INLINE Vec<R> of_column(Index j) const { return Vec<R>::broadcast(reciprocal * load(x + j)); }
    template <class Rows>
    VTR_INLINE Vec<R> of_rows(Rows at) const {
        return at.load(x);
    }
    VTR_INLINE static Vec<R> apply(Vec<R> old, Vec<R> rows, Vec<R> column) { return old - rows * column; }
};

// A(i, j) -= (x(i) r) x(j), which differs from the above in the last bit.
template <RealElement R>
struct RankOneUpdateScalingRows : RankOneUpdate<R> {
    VTR_INLINE Vec<R> of_column(Index j) const { return Vec<R>::broadcast(load(this->x + j)); }
    template <class Rows>
    VTR_INLINE Vec<R> of_rows(Rows at) const {
        return at.load(this->x) * this->reciprocal;
    }
};

// A(i, j) -= (x(i), y(i)) inverse(D) (x(j), y(j))^T, where x and y are the left and the right column of the
// pivot block D.
template <RealElement R>
class RankTwoUpdate {
public:
    struct Pair {
        Vec<R> left, right;
    };

    // D is divided by its off-diagonal element, which is large, so that nothing overflows.
    RankTwoUpdate(const R* x, const R* y, R left_diagonal, R off_diagonal, R right_diagonal)
        : x_(x),
          y_(y),
          left_ratio_(left_diagonal / off_diagonal),
          right_ratio_(right_diagonal / off_diagonal),
          scale_(1 / (left_diagonal * right_ratio_ - off_diagonal)) {}

    // Rows of (x, y) inverse(D).
    template <class Rows>
    VTR_INLINE Pair multipliers(Rows at) const {
        const Pair row = of_rows(at);
        return {(right_ratio_ * row.left - row.right) * scale_,
                (left_ratio_ * row.right - row.left) * scale_};
    }

    VTR_INLINE Pair of_column(Index j) const { return multipliers(Cursor<1>{j}); }
    template <class Rows>
    VTR_INLINE Pair of_rows(Rows at) const {
        return {at.load(x_), at.load(y_)};
    }
    VTR_INLINE static Vec<R> apply(Vec<R> old, Pair rows, Pair column) {
        return (old - rows.left * column.left) - rows.right * column.right;
    }

private:
    const R* x_;
    const R* y_;
    R left_ratio_, right_ratio_, scale_;
};

template <RealElement R, Uplo Stored>
class IndefiniteFactorization {
public:
    IndefiniteFactorization(Index n, Matrix<R> a) : a_(a), active_{0, n} {}

    // Fills `exchanges` as <vtr/lapack.h> describes ipiv. Returns 0, or the first zero column that the steps
    // meet, counted from 1.
    Index run(Index* exchanges) {
        Index first_zero_column = 0;
        while (active_.size() > 0) {
            const Index k = is_lower ? active_.first : active_.end - 1;
            const Pivot pivot = choose_pivot(k);
            if (pivot.kind == Kind::zero_column) {
                if (first_zero_column == 0) first_zero_column = k + 1;
                active_.take(1, /*from_start=*/is_lower);
                store(exchanges + k, k + 1);
            } else if (pivot.kind == Kind::single) {
                exchange(k, pivot.partner);
                active_.take(1, /*from_start=*/is_lower);
                eliminate_single(k);
                store(exchanges + k, pivot.partner + 1);
            } else {
                const Index neighbour = is_lower ? k + 1 : k - 1;
                exchange(neighbour, pivot.partner);
                active_.take(2, /*from_start=*/is_lower);
                eliminate_pair(std::min(k, neighbour));
                store(exchanges + k, -(pivot.partner + 1));
                store(exchanges + neighbour, -(pivot.partner + 1));
            }
        }
        return first_zero_column;
    }

private:
    static constexpr bool is_lower = Stored == Uplo::lower;

    // (1 + sqrt(17)) / 8, for which the elements can grow as much in one double step as in two single ones.
    static constexpr R alpha = R(0.6403882032022076);

    enum class Kind { zero_column, single, pair };
    struct Pivot {
        Kind kind;
        Index partner;  // the row and column to be brought into the pivot block
    };

    // The active elements off the diagonal in row and column k: those stored in the column, and the others.
    Interval stored_in_column(Index k) const { return beside(Stored, {k, k + 1}, active_); }
    Interval stored_in_row(Index k) const {
        return beside(is_lower ? Uplo::upper : Uplo::lower, {k, k + 1}, active_);
    }

    // Where element (i, j) of the symmetric matrix is stored.
    R* place(Index i, Index j) const { return (i > j) == is_lower ? a_.at(i, j) : a_.at(j, i); }

    R largest_off_diagonal(Index k) const {
        const Interval rows = stored_in_column(k);
        const Interval columns = stored_in_row(k);
        LargestMagnitude<R> largest(0);
        largest.include(rows.size(), a_.column(k) + rows.first);
        largest.include(columns.size(), a_.row(k) + columns.first);
        return largest.value();
    }

    // Every comparison is written so that a NaN fails it.
    Pivot choose_pivot(Index k) const {
        const R diagonal = magnitude(a_(k, k));
        const R column_max = largest_off_diagonal(k);
        if (column_max == 0) return {diagonal > 0 ? Kind::single : Kind::zero_column, k};
        if (diagonal >= alpha * column_max) return {Kind::single, k};

        const Interval rows = stored_in_column(k);
        Index row = rows.first;
        while (row < rows.end - 1 && magnitude(a_(row, k)) != column_max) ++row;

        const R row_max = largest_off_diagonal(row);
        if (diagonal >= (alpha * column_max) * (column_max / row_max)) return {Kind::single, k};
        if (magnitude(a_(row, row)) >= row_max * alpha) return {Kind::single, row};
        return {Kind::pair, row};
    }

    // Exchanges the rows and the columns p and q of the active matrix.
    void exchange(Index p, Index q) const {
        if (p == q) return;
        const auto swap_elements = [](R* x, R* y) {
            const R old_x = load(x);
            store(x, load(y));
            store(y, old_x);
        };
        const Index low = std::min(p, q);
        const Index high = std::max(p, q);
        for (Index i = active_.first; i < low; ++i) swap_elements(place(i, low), place(i, high));
        for (Index i = low + 1; i < high; ++i) swap_elements(place(i, low), place(i, high));
        for (Index i = high + 1; i < active_.end; ++i) swap_elements(place(i, low), place(i, high));
        swap_elements(a_.at(p, p), a_.at(q, q));
    }

    // Updates the active matrix with the pivot (k, k), and turns column k into multipliers.
    void eliminate_single(Index k) const {
        const Interval active = active_;
        if (active.size() == 0) return;
        const RankOneUpdate<R> update{a_.column(k), 1 / a_(k, k)};

        // In the upper triangle the rows above a whole group of this many columns are rounded the other way.
        constexpr int whole_group = std::same_as<R, double> && !is_lower ? 8 : 4;
        for_each_group<whole_group>(active, [&](auto count, Index j) VTR_INLINE_LAMBDA {
            const ColumnGroup<R, count> group{Stored, a_, active, j};
            group.update_own_triangle(update);
            if constexpr (!is_lower && count == whole_group) {
                group.update_shared_rows(RankOneUpdateScalingRows<R>{update});
            } else {
                group.update_shared_rows(update);
            }
        });

        R* const x = a_.at(active.first, k);
        for_each_vector<R, 1>(active.size(), [&](auto at) { at.store(x, at.load(x) * update.reciprocal); });
    }

    // The same with the pivot block in the columns k and k + 1.
    void eliminate_pair(Index k) const {
        const Interval active = active_;
        if (active.size() == 0) return;
        R* const x = a_.column(k);
        R* const y = a_.column(k + 1);
        const RankTwoUpdate<R> update(x, y, a_(k, k), load(place(k, k + 1)), a_(k + 1, k + 1));

        update_triangle<4>(Stored, a_, active, active, update);

        for_each_vector<R, 1>(active.size(), [&](auto at) {
            at.index += active.first;
            const auto multipliers = update.multipliers(at);
            at.store(x, multipliers.left);
            at.store(y, multipliers.right);
        });
    }

    const Matrix<R> a_;
    Interval active_;
};

}  // namespace vtr::lapack
