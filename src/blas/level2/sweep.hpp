// The one inner loop of all products and solves: a pass down a group of neighbouring columns, which adds
// multiples of them to a vector, forms their dot products with another, or does both at once.
//
//     x . . .     In a band the columns begin and end at different rows. The rows that all of them
//     x x . .     have (#) are taken a vector at a time, each element of the vectors loaded once for
//     # # # #     all columns; the ragged ends (x) one element at a time.
//     # # # #
//     . x x x
#pragma once

#include "blas/level2/order.hpp"
#include "common/ordered_sum.hpp"

namespace vtr::blas {

// In place of the vector of a half that is not wanted.
struct Absent {};

// From column j to the memory worth prefetching: the next group, and at least two pages on. The processor's
// own prefetcher is lost among columns that are short, or that are read against the direction of the sweep.
template <Element A>
VTR_INLINE Index look_ahead(const Columns<const A>& a, Index j, Index direction, int group_size) {
    const Index to_next_group = a.column(j + group_size * direction) - a.column(j);
    return direction * std::max<Index>(direction * to_next_group, 8192 / sizeof(A));
}

// Neighbouring columns, in the direction of the sweep, and the factors with which they are added to y.
template <Element T, Element A, int Count>
struct Group {
    std::array<const A*, Count> columns;
    std::array<T, Count> factors;
    Index ahead;

    VTR_INLINE Group(const Columns<const A>& a, Index j, Index direction,
                     const std::array<T, Count>& multiples)
        : columns(values_of<Count>([&](int c) { return a.column(j + c * direction); })),
          factors(multiples),
          ahead(look_ahead(a, j, direction, Count)) {}

    // The body of a loop over the rows from `first` on. It updates y as Update spells it, and returns the
    // terms of the dot products: times(elements of x) is a function from elements of a column to an array of
    // them. y and x are pointers, Strided or Absent.
    template <Spelling Update, class Y, class X>
    VTR_INLINE auto visitor(Index first, Y y, X x, auto times) const {
        constexpr bool updates = !std::same_as<Y, Absent>, sums = !std::same_as<X, Absent>;
        const auto multiples = values_of<Count>([&](int c) { return Vec<T>::broadcast(factors[c]); });
        return [=, this](auto at) VTR_INLINE_LAMBDA {
            at.index += first;
            const auto values = values_of<Count>([&](int c) VTR_INLINE_LAMBDA {
                if constexpr (Count <= 4) at.prefetch(columns[c] + ahead);  // more streams need no help
                const Vec<A> loaded = at.load(columns[c]);
                return is_complex<A> || (updates && sums) ? in_register(loaded) : loaded;  // used twice
            });
            if constexpr (updates) {
                const auto term = [&](auto letter) VTR_INLINE_LAMBDA {
                    if constexpr (letter == 'y') {
                        return at.load(y);
                    } else {
                        return values[letter - '0'] * multiples[letter - '0'];
                    }
                };
                at.store(y, spelled_sum<Update>(term));
            }
            if constexpr (sums) {
                const auto times_x = times(in_register(at.load(x)));
                constexpr int each = std::tuple_size_v<decltype(times_x(values[0]))>;
                return values_of<Count * each>(
                    [&](int t) VTR_INLINE_LAMBDA { return times_x(values[t / each])[t % each]; });
            }
        };
    }
};

template <Order O>
struct StripedRule : SumRule<O.first.lanes, fold::Halves, Rest::after_fold, O.first.step> {
    static constexpr int later_lanes = O.later.lanes;
    static constexpr bool backward = O.upward;
};

// A pass in the order O. The terms of the dot products are column times x, with these signs.
template <Order O, Element T, class Y, class X>
struct Sweep {
    static constexpr int count = O.columns;
    static constexpr bool updates = !std::same_as<Y, Absent>, sums = !std::same_as<X, Absent>;
    using Values = std::array<T, count>;

    Columns<const T> a;
    Y y;
    X x;
    ProductSigns<T> signs = {};

    // The group from column j on: y += factors[c] (column c), and totals[c] += (column c) . x.
    VTR_INLINE void operator()(Index j, Index direction, const Values& factors, Values& totals) const {
        const Group<T, T, count> group(a, j, direction, factors);
        const Index last = j + (count - 1) * direction;
        const Interval left = a.rows(std::min(j, last)), right = a.rows(std::max(j, last));
        const Interval shared{right.first, std::max(right.first, left.end)};

        // Without dot products the order of the rows is free, and the vectors go first: they would else have
        // to wait for the stores of single elements.
        constexpr Ragged when = sums ? O.ragged : Ragged::last;
        const auto ragged_rows = [&](bool before) VTR_INLINE_LAMBDA {
            const bool top = before == (when == Ragged::in_turn ? !O.upward : when == Ragged::first),
                       bottom = before == (when == Ragged::in_turn ? O.upward : when == Ragged::first);
            with_constant<1, -1>(direction, [&](auto sign) VTR_INLINE_LAMBDA {
                const auto take = [&](int c, Index i) VTR_INLINE_LAMBDA {
                    if (a.rows(j + c * sign).has(i)) one_element(i, group.columns[c], factors[c], totals[c]);
                };
                unroll<count>([&](auto c) VTR_INLINE_LAMBDA {
                    constexpr int on_left = sign > 0 ? c : count - 1 - c, on_right = count - 1 - on_left;
                    if (top && left.first != right.first)
                        unroll<on_right>([&](int r)
                                             VTR_INLINE_LAMBDA { take(c, shared.first - on_right + r); });
                    if (bottom && left.end != right.end)
                        unroll<on_left>([&](int r) VTR_INLINE_LAMBDA { take(c, shared.end + r); });
                });
            });
        };
        ragged_rows(true);
        shared_rows(shared, group, totals);
        ragged_rows(false);
    }

private:
    VTR_INLINE void one_element(Index i, const T* column, T factor, T& total) const {
        const Cursor<1> at{i};
        const Vec<T> value = at.load(column);
        if constexpr (updates) at.store(y, at.load(y) + value * Vec<T>::broadcast(factor));
        if constexpr (sums) total += signs.times(at.load(x))(value)[0];
    }

    VTR_INLINE void shared_rows(Interval rows, const Group<T, T, count>& group, Values& totals) const {
        const auto times = [this](Vec<T> v) VTR_INLINE_LAMBDA {
            return [times_v = signs.times(v)](Vec<T> values)
                       VTR_INLINE_LAMBDA { return std::array{times_v(values)}; };
        };
        const auto visit = group.template visitor<O.update.of(count)>(rows.first, y, x, times);
        const Index n = rows.size();
        if constexpr (!sums) {
            for_each_vector<T>(n, visit);
        } else if constexpr (O.terms != Terms::single) {
            totals[0] = sum_in_pairs(
                n, totals[0], [&](Index i) { return visit(Cursor<1>{O.upward ? n - 1 - i : i})[0][0]; });
        } else if (O.first.step > 1 && n < O.first.step) {
            totals = ordered_sums<T, StripedRule<Order{.upward = O.upward}>, count>(n, visit, totals);
        } else {
            totals = ordered_sums<T, StripedRule<O>, count>(n, visit, totals);
        }
    }

    // Only strided vectors are summed so, and they gain little from vector code.
    VTR_INLINE static T sum_in_pairs(Index n, T total, auto term) {
        Index i = 0;
        if (n >= 2 * O.first.step) {
            std::array<T, O.first.lanes> lanes = {total};
            while (i + 2 * O.first.step <= n) {
                unroll<O.first.step>([&](int pair) VTR_INLINE_LAMBDA {
                    T& lane = lanes[pair % O.first.lanes];
                    const T even = term(i++), odd = term(i++);
                    lane = O.terms == Terms::half_paired && pair == 0 ? (lane + even) + odd
                                                                      : lane + (even + odd);
                });
            }
            total = fold::Halves::of(lanes);
        }
        for (; i < n; ++i) total += term(i);
        return total;
    }
};

}  // namespace vtr::blas
