// A sum with a stated order. Floating-point addition is not associative, so a fast sum has to choose
// a grouping; here the grouping is a named rule, the same at every address, and one template turns
// any rule into vector code. With four lanes:
//
//     lane 0:  t0 + t4 + t8  ...
//     lane 1:  t1 + t5 + t9  ...      then the lanes are folded into one value,
//     lane 2:  t2 + t6 + t10 ...      and the terms of an incomplete last step follow one by one
//     lane 3:  t3 + t7 + t11 ...
#pragma once

#include <algorithm>
#include <array>
#include <bit>

#include "common/loops.hpp"

namespace vtr {

// The ways to fold lanes into one value.
namespace fold {

// ((s0 + s1) + s2) + s3
struct InOrder {
    template <class T, size_t N>
    VTR_INLINE static T of(const std::array<T, N>& s) {
        T sum = s[0];
        unroll<N - 1>([&](int i) VTR_INLINE_LAMBDA { sum += s[i + 1]; });
        return sum;
    }
};

// Halves the number of lanes until one is left, pairing each with its neighbour or with its
// counterpart in the other half.
template <bool WithNeighbour>
struct Pairwise {
    template <class T, size_t N>
    VTR_INLINE static T of(const std::array<T, N>& s) {
        if constexpr (N == 1) {
            return s[0];
        } else {
            std::array<T, N / 2> pairs;
            unroll<N / 2>([&](int i) VTR_INLINE_LAMBDA {
                pairs[i] = WithNeighbour ? s[2 * i] + s[2 * i + 1] : s[i] + s[i + N / 2];
            });
            return of(pairs);
        }
    }
};
using Neighbours = Pairwise<true>;  // (s0 + s1) + (s2 + s3)
using Halves = Pairwise<false>;     // (s0 + s2) + (s1 + s3)

// The lanes as accumulators of Width lanes each: the accumulators are folded by Across, then the
// lanes of the result by Within.
template <int Width, class Across, class Within>
struct Accumulators {
    template <class T, size_t N>
    VTR_INLINE static T of(const std::array<T, N>& s) {
        std::array<T, Width> merged;
        unroll<Width>([&](int lane) VTR_INLINE_LAMBDA {
            std::array<T, N / Width> same_lane;
            unroll<N / Width>([&](int a) VTR_INLINE_LAMBDA { same_lane[a] = s[a * Width + lane]; });
            merged[lane] = Across::of(same_lane);
        });
        return Within::of(merged);
    }
};

// No fold: the caller gets the lanes.
struct Apart {
    VTR_INLINE static auto of(const auto& s) { return s; }
};

}  // namespace fold

// Where the terms of an incomplete last step go.
enum class Rest {
    after_fold,  // one by one to the folded sum
    in_lanes,    // to their own lanes
    in_blocks,   // half a step, a quarter, ..., one vector, then single terms; each from lane 0 on
};

// Term i of the complete steps is added to lane i mod Lanes; the lanes start at +0.
template <int Lanes, class FoldOfLanes = fold::InOrder, Rest WhereRestGoes = Rest::after_fold,
          int TermsAStep = Lanes>
struct SumRule {
    static_assert(TermsAStep % Lanes == 0);
    static constexpr int lanes = Lanes;
    static constexpr int step = TermsAStep;
    static constexpr Rest rest = WhereRestGoes;
    using Fold = FoldOfLanes;

    // A derived rule may give fewer lanes to all but the first of several sums, and may have term 0 be the
    // last element.
    static constexpr int later_lanes = Lanes;
    static constexpr bool backward = false;
};

using RunningSum = SumRule<1>;

// Count sums side by side, each of n terms under Rule. terms(cursor) returns the std::array of their
// Vec<T> for the cursor's elements; it is called once for each element, in the order of the terms, so it may
// store as well. `start` is what lane 0 holds before its first term.
template <Element T, class Rule, size_t Count, class Terms>
VTR_FLATTEN VTR_INLINE auto ordered_sums(Index n, Terms terms, std::array<T, Count> start = {}) {
    constexpr int width = std::min(Rule::lanes, Vec<T>::lanes);
    constexpr int vectors = Rule::lanes / width, first_lane = Rule::backward ? width - 1 : 0;
    // Where `size` terms from term i on begin, among `all`.
    const auto place = [](Index i, Index size, Index all)
                           VTR_INLINE_LAMBDA { return Rule::backward ? all - i - size : i; };

    std::array<std::array<Vec<T>, vectors>, Count> partial;
    unroll<Count>([&](int s) VTR_INLINE_LAMBDA {
        unroll<vectors>([&](int v) VTR_INLINE_LAMBDA {
            partial[s][v] = v == 0 ? Vec<T>::template in_lane<first_lane>(start[s]) : Vec<T>::zero();
        });
    });

    constexpr int round =
        Rule::lanes == 1 && Vec<T>::lanes > 1 ? Rule::step : std::max(Rule::step, 4 * width);
    Index i = 0;
    const auto add_block = [&](auto size) VTR_INLINE_LAMBDA {
        unroll<size / width>([&](auto v) VTR_INLINE_LAMBDA {
            constexpr bool new_line = size >= round && v % 4 == 0;
            const std::array<Vec<T>, Count> term =
                terms(Cursor<width, new_line>{place(i + v * width, width, n)});
            unroll<Count>([&](int s) VTR_INLINE_LAMBDA {
                accumulate(partial[s][v % (s == 0 ? vectors : Rule::later_lanes / width)], term[s]);
            });
        });
        i += size;
    };
    while (i + round <= n) add_block(Constant<round>{});
    while (Rule::step < round && i + Rule::step <= n) add_block(Constant<Rule::step>{});
    if constexpr (Rule::rest == Rest::in_blocks) {
        unroll<std::countr_zero(unsigned{Rule::step / width})>([&](auto halvings) VTR_INLINE_LAMBDA {
            constexpr int size = Rule::step / 2 >> halvings;
            if (i + size <= n) add_block(Constant<size>{});
        });
    }

    // A fold by halves begins with whole vectors.
    constexpr bool halves = std::same_as<typename Rule::Fold, fold::Halves> && Rule::rest == Rest::after_fold;
    static_assert(halves || Rule::later_lanes == Rule::lanes);
    std::array<std::array<T, halves ? width : Rule::lanes>, Count> lanes;
    unroll<Count>([&](int s) VTR_INLINE_LAMBDA {
        if (halves && (s == 0 || Rule::later_lanes > width)) partial[s][0] = fold::Halves::of(partial[s]);
        unroll<halves ? width : Rule::lanes>([&](int l) VTR_INLINE_LAMBDA {
            lanes[s][l] = partial[s][l / width][place(l % width, 1, width)];
        });
    });
    const auto add_term = [&](auto&& sum_of) VTR_INLINE_LAMBDA {
        const std::array<Vec<T>, Count> term = terms(Cursor<1>{place(i++, 1, n)});
        unroll<Count>([&](int s) VTR_INLINE_LAMBDA { sum_of(s) += term[s][0]; });
    };

    if constexpr (Rule::rest == Rest::in_lanes) {
        while (i < n) {
            unroll<Rule::lanes>([&](int l) VTR_INLINE_LAMBDA {
                if (i < n) add_term([&](int s) -> T& { return lanes[s][l]; });
            });
        }
    }
    if constexpr (Rule::rest == Rest::in_blocks) {
        while (i < n) add_term([&](int s) -> T& { return lanes[s][0]; });
    }
    std::array<decltype(Rule::Fold::of(lanes[0])), Count> sums;
    unroll<Count>([&](int s) VTR_INLINE_LAMBDA { sums[s] = Rule::Fold::of(lanes[s]); });
    if constexpr (Rule::rest == Rest::after_fold && Rule::step > 1) {
        while (i < n) add_term([&](int s) -> T& { return sums[s]; });
    }
    return sums;
}

// One sum: term(cursor) returns a Vec<T>.
template <Element T, class Rule, class Term>
VTR_FLATTEN VTR_INLINE T ordered_sum(Index n, Term term, T start = {}) {
    return ordered_sums<T, Rule, 1>(n, [&](auto at) { return std::array{term(at)}; }, {start})[0];
}

}  // namespace vtr
