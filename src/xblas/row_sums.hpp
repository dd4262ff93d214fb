// The running sums of a block of rows, and the loops that add products of A and x to them. Each row takes
// its terms from left to right; the speed comes from working on many rows at once.
#pragma once

#include "xblas/arithmetic.hpp"
#include "xblas/xblas.hpp"

namespace vtr::xblas {

inline constexpr Index block_height = 256;

// The sums of up to block_height rows. Each of the one to four reals of a sum has an array of its own, so
// that any rows in sequence can be loaded as vectors.
template <class A>
class SumStore {
public:
    using Sum = typename A::Sum;

    VTR_INLINE void clear(Index rows) {
        const Vec<Lane> zeros = in_register(Vec<Lane>::zero());  // or this becomes several calls of memset
        for (Index i = 0; i < rows; i += A::lanes) {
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
    using Lane = typename A::Lane;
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

// The sums A x of a block of rows, in the arithmetic A.
template <class A>
class RowSums {
    using T = typename A::Data;
    using Factor = typename A::Factor;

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
    VTR_INLINE typename A::Sum get(Index i) const {
        return sums_.get(Cursor<Count>{i - top_});
    }

private:
    // So many vectors of rows are summed side by side, to keep the adders busy while each waits for itself.
    static constexpr int group_vectors = is_complex<T> ? 2 : 4;
    static constexpr Index group_height = group_vectors * A::lanes;

    // Adds the terms of a region that lie in a window of columns. The columns that all rows have in common
    // are a rectangle. What is left on either side is cut into groups of rows, and at last into single rows:
    //
    //      e e c c c c c c           c: common to all rows
    //        e c c c c c c e         e: the edges
    //          c c c c c c e e
    void add_region(const Region<T>& region, Interval rows, Interval window) {
        const Interval of_first = region.columns_of(rows.first), of_last = region.columns_of(rows.end - 1);
        const Interval common = of_first.within(of_last).within(window);
        const bool is_whole_band = window.has(of_first.first) && window.has(of_last.end - 1);
        if (region.reading == Reading::real_part) {
            add_real_diagonal(region, rows);
        } else if (is_whole_band && region.diagonals.size() <= narrow_band) {
            add_band(region, rows);
        } else if (common.size() <= 0) {
            add_edge(region, rows, window);
        } else {
            if (window.first < common.first && of_first.first < common.first) {
                add_edge(region, rows, {window.first, common.first});
            }
            add_rectangle(region, rows, common);
            if (common.end < window.end && common.end < of_last.end) {
                add_edge(region, rows, {common.end, window.end});
            }
        }
    }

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

    [[gnu::noinline]] void add_rectangle(const Region<T>& region, Interval rows, Interval columns) {
        if (region.down != 1) {
            for_each_group(rows, [&](Index i, auto vectors, auto count) VTR_INLINE_LAMBDA {
                add_columns<vectors, count>(region, region.down, i, columns);
            });
            return;
        }
        // A few columns at a time, so that memory is read in long runs.
        const Index width = rows.size() > 2 * group_height ? 32 : columns.size();
        for_each_block(columns.size(), width, [&](Index start, Index size) VTR_INLINE_LAMBDA {
            const Interval strip{columns.first + start, columns.first + start + size};
            for_each_group(rows, [&](Index i, auto vectors, auto count) VTR_INLINE_LAMBDA {
                add_columns<vectors, count>(region, Constant<1>{}, i, strip);
            });
        });
    }

    // A narrow band would be nearly all edges. It goes diagonal by diagonal, each row with another element of
    // x.
    static constexpr Index narrow_band = 3 * group_height;

    [[gnu::noinline]] void add_band(const Region<T>& region, Interval rows) {
        const Strided<const T> x = x_;
        for_each_group(rows, [&](Index i, auto vectors, auto count) VTR_INLINE_LAMBDA {
            add_terms<vectors, count>(i, region.columns_of(i), [&](Index j, int lane) VTR_INLINE_LAMBDA {
                const Strided<const T> diagonal{region.at(i, j), region.down + region.across};
                return read_factor<count>(diagonal, lane, region.reading) *
                       A::prepare(A::template read<count>(x + j, lane));
            });
        });
    }

    [[gnu::noinline]] void add_real_diagonal(const Region<T>& region, Interval rows) {
        if constexpr (is_complex<T>) {
            for (Index i = rows.first; i < rows.end; ++i) {
                add_terms<1, 1>(i, {i, i + 1}, [&](Index j, int) VTR_INLINE_LAMBDA {
                    return times_real(A::prepare(A::template read<1>(x_, j)),
                                      A::read_real_part(region.at(j, j)));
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
            body(i, Constant<group_vectors>{}, Constant<A::lanes>{});
        for (; i + A::lanes <= rows.end; i += A::lanes) body(i, Constant<1>{}, Constant<A::lanes>{});
        for (; i < rows.end; ++i) body(i, Constant<1>{}, Constant<1>{});
    }

    // Adds some columns to the rows from i on. `down` is that of the region, as a Constant if it is 1.
    template <int Vectors, int Count, class Step>
    VTR_INLINE void add_columns(const Region<T>& region, Step down, Index i, Interval columns) {
        const Strided<const T> x = x_;
        add_terms<Vectors, Count>(i, columns, [&](Index j, int lane) VTR_INLINE_LAMBDA {
            const Factor x_j = A::prepare(A::template read<1>(x, j));
            if constexpr (std::same_as<Step, Index>) {
                return read_factor<Count>(Strided<const T>{region.at(i, j), down}, lane, region.reading) *
                       x_j;
            } else {
                return read_factor<Count>(region.at(i, j), lane, region.reading) * x_j;
            }
        });
    }

    // The inner loop. Adds term(j, v Count) to vector v of the sums from row i on, for each j in turn.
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
        auto lanes = A::template read<Count>(a, first);
        if constexpr (is_complex<T>) {
            using Lane = typename A::Lane;
            lanes.im =
                flip_signs(lanes.im, Vec<Lane>::broadcast(reading == Reading::conjugated ? Lane(-0.0) : 0));
        }
        return A::prepare(lanes);
    }

    SumStore<A> sums_;
    Index top_;  // the first row of the block
    Strided<const T> x_;
};

}  // namespace vtr::xblas
