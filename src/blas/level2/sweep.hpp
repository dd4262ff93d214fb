// A sweep is one pass down a group of columns in a stated order. It adds multiples of the columns to a
// vector, forms their dot products with another, or does both at once. All products and solves with a
// triangle or a band are made of sweeps.
//
//     x . . .     In a band the columns begin and end at different rows. The *shared* rows, which all
//     x x . .     of them have (#), are taken a vector at a time, and each element of the vectors is
//     # # # #     loaded once for all columns. The *ragged* rows above and below (x) are taken one
//     # # # #     element at a time.
//     . x x x
#pragma once

#include "blas/level2/group.hpp"
#include "common/ordered_sum.hpp"

namespace vtr::blas {

// An order's stripes as a rule for `ordered_sums`.
template <Stripes First, Stripes Later, bool Upward>
struct StripedRule : SumRule<First.lanes, fold::Halves, Rest::after_fold, First.step> {
    static constexpr int later_lanes = Later.lanes;
    static constexpr bool backward = Upward;
};

// The vectors x and y of a sweep are pointers or Strided, and are indexed by the row. Use it inside a
// VTR_FLATTEN function.
template <Order O, Element T>
class Sweep {
public:
    static constexpr int count = O.columns;
    using Values = std::array<T, count>;  // one for each column

    // Over all rows that `a` has in the columns j, j + direction, ...
    VTR_INLINE Sweep(const Columns<const T>& a, Index j, Index direction)
        : a_(a), j_(j), direction_(direction), group_(a, j, direction) {
        const Index last = j + (count - 1) * direction;
        const Interval left = a.rows(std::min(j, last));
        const Interval right = a.rows(std::max(j, last));
        shared_ = {right.first, std::max(right.first, left.end)};
        ragged_above_ = left.first != right.first;
        ragged_below_ = left.end != right.end;
    }

    // y += the sum of (column c) factors[c].
    template <class Y>
    VTR_FLATTENED void update(Y y, const Values& factors) const {
        // The vectors go first: they would else have to wait for the stores of single elements.
        const Across<T, count> multiples = broadcast_each(factors);
        for_each_vector<T>(shared_.size(), [&](auto at) VTR_INLINE_LAMBDA {
            at.index += shared_.first;
            add_multiples<O.update>(at, group_.load(at), multiples, y);
        });

        const auto add_element = [&](int c, Cursor<1> at) VTR_INLINE_LAMBDA {
            at.store(y, at.load(y) + at.load(group_.column(c)) * multiples[c]);
        };
        for_each_element_above(add_element);
        for_each_element_below(add_element);
    }

    // starts[c] + the dot product of column c with x, where every term has these signs.
    template <class X>
    VTR_FLATTENED Values dot(X x, const ProductSigns<T>& signs, const Values& starts) const {
        const auto shared_terms = [&](auto at)
                                      VTR_INLINE_LAMBDA { return terms(group_.load(at), at.load(x), signs); };
        const auto ragged_term = [&](int c, Cursor<1> at) VTR_INLINE_LAMBDA {
            return signs.times(at.load(x))(at.load(group_.column(c)));
        };
        return sum_over_rows(starts, shared_terms, ragged_term);
    }

    // Both, with each element of the columns loaded once.
    template <class Y, class X>
    VTR_FLATTENED Values update_and_dot(Y y, const Values& factors, X x, const ProductSigns<T>& signs,
                                        const Values& starts) const {
        const Across<T, count> multiples = broadcast_each(factors);
        const auto shared_terms = [&](auto at) VTR_INLINE_LAMBDA {
            const Across<T, count> values = group_.load_to_keep(at);
            add_multiples<O.update>(at, values, multiples, y);
            return terms(values, at.load(x), signs);
        };
        const auto ragged_term = [&](int c, Cursor<1> at) VTR_INLINE_LAMBDA {
            const Vec<T> value = at.load(group_.column(c));
            at.store(y, at.load(y) + value * multiples[c]);
            return signs.times(at.load(x))(value);
        };
        return sum_over_rows(starts, shared_terms, ragged_term);
    }

private:
    VTR_INLINE static Across<T, count> terms(const Across<T, count>& values, Vec<T> x,
                                             const ProductSigns<T>& signs) {
        const auto times_x = signs.times(in_register(x));
        return values_of<count>([&](int c) VTR_INLINE_LAMBDA { return times_x(values[c]); });
    }

    // body(c, cursor) for the ragged elements, column after column and downward in each.
    template <class Body>
    VTR_FLATTENED void for_each_element_above(Body body) const {
        if (!ragged_above_) return;
        unroll<count>([&](int c) VTR_INLINE_LAMBDA {
            const Interval rows = a_.rows(j_ + c * direction_);
            for (Index i = rows.first; i < std::min(rows.end, shared_.first); ++i)
                body(c, Cursor<1>{opaque(i)});
        });
    }
    template <class Body>
    VTR_FLATTENED void for_each_element_below(Body body) const {
        if (!ragged_below_) return;
        unroll<count>([&](int c) VTR_INLINE_LAMBDA {
            const Interval rows = a_.rows(j_ + c * direction_);
            for (Index i = shared_.end; i < rows.end; ++i) body(c, Cursor<1>{opaque(i)});
        });
    }

    // Adds the terms of all rows to `sums`. shared_terms(cursor) gives those of all columns, and
    // ragged_term(c, cursor) that of one.
    template <class SharedTerms, class RaggedTerm>
    VTR_FLATTENED Values sum_over_rows(Values sums, SharedTerms shared_terms, RaggedTerm ragged_term) const {
        constexpr bool above_comes_first =
            O.ragged == Ragged::first || (O.ragged == Ragged::in_turn && !O.upward);
        constexpr bool below_comes_first =
            O.ragged == Ragged::first || (O.ragged == Ragged::in_turn && O.upward);
        const auto add_element = [&](int c, Cursor<1> at)
                                     VTR_INLINE_LAMBDA { sums[c] += ragged_term(c, at)[0]; };

        if constexpr (count > 1 && above_comes_first) for_each_element_above(add_element);
        if constexpr (count > 1 && below_comes_first) for_each_element_below(add_element);
        sums = sum_in_stripes(shared_.size(), sums, [&](auto at) VTR_INLINE_LAMBDA {
            at.index += shared_.first;
            return shared_terms(at);
        });
        if constexpr (count > 1 && !above_comes_first) for_each_element_above(add_element);
        if constexpr (count > 1 && !below_comes_first) for_each_element_below(add_element);
        return sums;
    }

    template <class TermsAt>
    VTR_FLATTENED static Values sum_in_stripes(Index n, const Values& starts, TermsAt terms_at) {
        if constexpr (O.terms != Terms::single) {
            const auto term = [&](Index i) { return terms_at(Cursor<1>{O.upward ? n - 1 - i : i})[0][0]; };
            return {sum_in_pairs(n, starts[0], term)};
        } else {
            if constexpr (O.stripes.step > 1) {
                // Without a whole step there are no lanes to fold.
                using OneByOne = StripedRule<Stripes{}, Stripes{}, O.upward>;
                if (n < O.stripes.step) return ordered_sums<T, OneByOne, count>(n, terms_at, starts);
            }
            return ordered_sums<T, StripedRule<O.stripes, O.later_stripes, O.upward>, count>(n, terms_at,
                                                                                             starts);
        }
    }

    // Only strided vectors are summed so, and they gain little from vector code.
    template <class Term>
    VTR_FLATTENED static T sum_in_pairs(Index n, T sum, Term term) {
        constexpr int pairs_a_step = O.stripes.step;
        Index i = 0;
        if (n >= 2 * pairs_a_step) {
            std::array<T, O.stripes.lanes> lanes = {sum};
            for (; i + 2 * pairs_a_step <= n; i += 2 * pairs_a_step) {
                unroll<pairs_a_step>([&](int pair) VTR_INLINE_LAMBDA {
                    T& lane = lanes[pair % O.stripes.lanes];
                    const T even = term(i + 2 * pair);
                    const T odd = term(i + 2 * pair + 1);
                    if (O.terms == Terms::half_paired && pair == 0) {
                        lane = (lane + even) + odd;
                    } else {
                        lane += even + odd;
                    }
                });
            }
            sum = fold::Halves::of(lanes);
        }
        for (; i < n; ++i) sum += term(i);
        return sum;
    }

    Columns<const T> a_;
    Index j_;
    Index direction_;
    Group<T, count> group_;
    Interval shared_;
    bool ragged_above_;
    bool ragged_below_;
};

}  // namespace vtr::blas
