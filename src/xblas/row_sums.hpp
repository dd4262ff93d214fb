// The running sums of a block of rows, and the loops that add products of A and x to them. Each row takes
// its terms from left to right; the speed comes from working on many rows at once.
#pragma once

#include "xblas/arithmetic.hpp"
#include "xblas/xblas.hpp"

namespace vtr::xblas {

inline constexpr Index block_height = 256;

// The sums of up to block_height rows. Each of the one to four reals of a sum has an array of its own, so
// that any rows in sequence can be loaded as vectors.
template <class Math>
class SumStore {
public:
    using Sum = typename Math::Sum;

    VTR_INLINE void clear(Index rows) {
        const Vec<Lane> zeros = in_register(Vec<Lane>::zero());  // or this becomes several calls of memset
        for (Index i = 0; i < rows; i += Math::lanes) {
            unroll<arrays>([&](int k) VTR_INLINE_LAMBDA { zeros.store(reals_ + k * block_height + i); });
        }
    }

    template <int Count>
    VTR_INLINE Sum get(Cursor<Count> at) const {
        Sum sum;
        for_each_real(
            sum, 0, [&](Vec<Lane>& real, Index array) VTR_INLINE_LAMBDA { real = at.load(reals_ + array); });
        return sum;
    }

    template <int Count>
    VTR_INLINE void set(Cursor<Count> at, Sum sum) {
        for_each_real(
            sum, 0, [&](Vec<Lane>& real, Index array) VTR_INLINE_LAMBDA { at.store(reals_ + array, real); });
    }

private:
    using Lane = typename Math::Lane;
    static constexpr int arrays = sizeof(Sum) / sizeof(Vec<Lane>);

    // body(vector, start of its array) for the vectors that a number consists of.
    template <class Number, class Body>
    VTR_INLINE static void for_each_real(Number& number, Index array, Body body) {
        if constexpr (std::same_as<Number, Vec<Lane>>) {
            body(number, array);
        } else {
            auto& [first, second] = number;
            for_each_real(first, array, body);
            for_each_real(second, array + sizeof(first) / sizeof(Vec<Lane>) * block_height, body);
        }
    }

    alignas(64) Lane reals_[arrays * block_height];
};

// The sums A x of a block of rows, where Math is an Arithmetic.
template <class Math>
class RowSums {
    using T = typename Math::Data;
    using Factor = typename Math::Factor;

public:
    // Starts again with the sums of `rows`, and adds up all their terms.
    VTR_INLINE void compute(std::span<const Region<T>> a, Interval rows, Index columns, Strided<const T> x) {
        top_ = rows.first;
        x_ = x;
        sums_.clear(rows.size());
        for (const Region<T>& region : a) add_region(region, rows, {0, columns});
    }

    // The sums from row i on.
    template <int Count>
    VTR_INLINE typename Math::Sum get(Index i) const {
        return sums_.get(Cursor<Count>{i - top_});
    }

private:
    // So many vectors of rows are summed side by side, to keep the adders busy while each waits for itself.
    static constexpr int group_vectors = is_complex<T> ? 2 : 4;
    static constexpr Index group_height = group_vectors * Math::lanes;

    // A band of up to so many diagonals would be nearly all edges, and has a loop of its own.
    static constexpr Index narrow_band = 48;
    // Fewer common columns are not worth a pass over the sums.
    static constexpr Index narrowest_rectangle = 4;

    // Adds the terms of a region that lie in a window of columns. The columns that all rows have in common
    // are a rectangle. What is left on either side is halved until it is a group of rows, which go one by
    // one:
    //
    //      e e c c c c c c           c: common to all rows
    //        e c c c c c c e         e: the edges
    //          c c c c c c e e
    void add_region(const Region<T>& region, Interval rows, Interval window) {
        const Interval of_first = region.columns_of(rows.first), of_last = region.columns_of(rows.end - 1);
        const Interval common = of_first.within(of_last).within(window);
        const bool is_whole_band = window.has(of_first.first) && window.has(of_last.end - 1);
        const bool has_left_edge = std::max(of_first.first, window.first) < common.first;
        const bool has_right_edge = common.end < std::min(of_last.end, window.end);
        if (region.reading == Reading::real_part) {
            add_real_diagonal(region, rows);
        } else if (is_whole_band && region.diagonals.size() <= narrow_band) {
            with_unit_steps([&](auto x) { add_band(region, rows, x); }, x_);
        } else if (common.size() < narrowest_rectangle && (has_left_edge || has_right_edge)) {
            add_edge(region, rows, window);
        } else if (common.size() > 0) {
            if (has_left_edge) add_edge(region, rows, {window.first, common.first});
            add_rectangle(region, rows, common);
            if (has_right_edge) add_edge(region, rows, {common.end, window.end});
        }
    }

    // For a window in which the rows have too few columns in common.
    void add_edge(const Region<T>& region, Interval rows, Interval window) {
        if (rows.size() <= group_height) {
            add_row_by_row(region, rows, window);
            return;
        }
        // Halves, with a whole number of groups in the upper one.
        const Index middle = rows.first + round_up(rows.size() / 2, group_height);
        add_region(region, {rows.first, middle}, window);
        add_region(region, {middle, rows.end}, window);
    }

    [[gnu::noinline]] void add_row_by_row(const Region<T>& region, Interval rows, Interval window) {
        for (Index i = rows.first; i < rows.end; ++i) {
            add_columns<1, 1>(region, region.down, i, region.columns_of(i).within(window));
        }
    }

    // All rows have all the columns.
    [[gnu::noinline]] void add_rectangle(const Region<T>& region, Interval rows, Interval columns) {
        if (region.down != 1) {
            for_each_group(rows, [&](Index i, auto vectors, auto count) VTR_INLINE_LAMBDA {
                add_columns<vectors, count>(region, region.down, i, columns);
            });
            return;
        }
        // A few columns at a time, so that memory is read in long runs.
        constexpr Index strip_width = 16;
        const Index width = rows.size() > 2 * group_height ? strip_width : columns.size();
        for_each_block(columns.size(), width, [&](Index start, Index size) VTR_INLINE_LAMBDA {
            const Interval strip{columns.first + start, columns.first + start + size};
            for_each_group(rows, [&](Index i, auto vectors, auto count) VTR_INLINE_LAMBDA {
                add_columns<vectors, count>(region, Constant<1>{}, i, strip);
            });
        });
    }

    // Goes diagonal by diagonal, so each row meets another element of x.
    template <class Vector>
    [[gnu::noinline]] void add_band(const Region<T>& region, Interval rows, Vector x) {
        for_each_group(rows, [&](Index i, auto vectors, auto count) VTR_INLINE_LAMBDA {
            add_terms<vectors, count>(i, region.columns_of(i), [&](Index j, int row) VTR_INLINE_LAMBDA {
                const Strided<const T> diagonal{region.at(i, j), region.down + region.across};
                const Factor of_x = Math::prepare(Math::template read<count>(x + j, row));
                return read_factor<count>(diagonal, row, region.reading) * of_x;
            });
        });
    }

    [[gnu::noinline]] void add_real_diagonal(const Region<T>& region, Interval rows) {
        if constexpr (is_complex<T>) {
            for (Index i = rows.first; i < rows.end; ++i) {
                add_terms<1, 1>(i, {i, i + 1}, [&](Index j, int) VTR_INLINE_LAMBDA {
                    return times_real(Math::prepare(Math::template read<1>(x_, j)),
                                      Math::read_real_part(region.at(j, j)));
                });
            }
        }
    }

    // body(first row, Constant<vectors>, Constant<rows in a vector>) for groups, then vectors, then single
    // rows.
    template <class Body>
    VTR_INLINE static void for_each_group(Interval rows, Body body) {
        Index i = rows.first;
        for (; i + group_height <= rows.end; i += group_height)
            body(i, Constant<group_vectors>{}, Constant<Math::lanes>{});
        for (; i + Math::lanes <= rows.end; i += Math::lanes) body(i, Constant<1>{}, Constant<Math::lanes>{});
        for (; i < rows.end; ++i) body(i, Constant<1>{}, Constant<1>{});
    }

    // Adds some columns to the rows from i on. `down` is that of the region, as a Constant if it is 1.
    template <int Vectors, int Count, class Step>
    VTR_INLINE void add_columns(const Region<T>& region, Step down, Index i, Interval columns) {
        const Strided<const T> x = x_;
        add_terms<Vectors, Count>(i, columns, [&](Index j, int row) VTR_INLINE_LAMBDA {
            const Factor x_j = Math::prepare(Math::template read<1>(x, j));
            if constexpr (std::same_as<Step, Index>) {
                return read_factor<Count>(Strided<const T>{region.at(i, j), down}, row, region.reading) * x_j;
            } else {
                return read_factor<Count>(region.at(i, j), row, region.reading) * x_j;
            }
        });
    }

    // The inner loop, for Vectors x Count rows from i on. For each j in turn, it adds term(j, row) to the
    // vector of sums that starts at row i + row.
    template <int Vectors, int Count, class Term>
    VTR_INLINE void add_terms(Index i, Interval terms, Term term) {
        const auto rows_of = [&](int v) VTR_INLINE_LAMBDA { return Cursor<Count>{i - top_ + v * Count}; };
        auto sums = values_of<Vectors>([&](int v) VTR_INLINE_LAMBDA { return sums_.get(rows_of(v)); });
        for (Index j = terms.first; j < terms.end; ++j) {
            unroll<Vectors>([&](int v) VTR_INLINE_LAMBDA { sums[v] = sums[v] + term(j, v * Count); });
        }
        unroll<Vectors>([&](int v) VTR_INLINE_LAMBDA { sums_.set(rows_of(v), sums[v]); });
    }

    // Count elements of A from element `first` of a vector on.
    template <int Count, class Vector>
    VTR_INLINE static Factor read_factor(Vector a, Index first, Reading reading) {
        auto lanes = Math::template read<Count>(a, first);
        if constexpr (is_complex<T>) {
            using Lane = typename Math::Lane;
            lanes.im =
                flip_signs(lanes.im, Vec<Lane>::broadcast(reading == Reading::conjugated ? Lane(-0.0) : 0));
        }
        return Math::prepare(lanes);
    }

    SumStore<Math> sums_;
    Index top_;  // the first row of the block
    Strided<const T> x_;
};

}  // namespace vtr::xblas
