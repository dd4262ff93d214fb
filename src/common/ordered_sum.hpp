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

}  // namespace fold

// Where the terms of an incomplete last step go.
enum class Rest { after_fold, in_lanes };

// Term i of the complete steps is added to lane i mod Lanes; the lanes start at +0.
template <int Lanes, class FoldOfLanes = fold::InOrder, Rest WhereRestGoes = Rest::after_fold,
          int TermsAStep = Lanes>
struct SumRule {
    static_assert(TermsAStep % Lanes == 0);
    static constexpr int lanes = Lanes;
    static constexpr int step = TermsAStep;
    static constexpr Rest rest = WhereRestGoes;
    using Fold = FoldOfLanes;
};

using RunningSum = SumRule<1>;

// Count sums side by side, each of n terms under Rule. terms(cursor) returns the std::array of their
// Vec<T> for the cursor's elements; it is called once for each element, in ascending order, so it may
// store as well. `start` is what lane 0 holds before its first term.
template <Element T, class Rule, size_t Count, class Terms>
[[gnu::flatten]] VTR_INLINE std::array<T, Count> ordered_sums(Index n, Terms terms,
                                                              std::array<T, Count> start = {}) {
    constexpr int width = std::min(Rule::lanes, Vec<T>::lanes);
    constexpr int vectors = Rule::lanes / width;

    std::array<std::array<Vec<T>, vectors>, Count> partial;
    unroll<Count>([&](int s) VTR_INLINE_LAMBDA { partial[s] = {Vec<T>::first_lane(start[s])}; });

    Index i = 0;
    for (; i + Rule::step <= n; i += Rule::step) {
        unroll<Rule::step / width>([&](int v) VTR_INLINE_LAMBDA {
            const std::array<Vec<T>, Count> term = terms(Cursor<width>{i + v * width});
            unroll<Count>([&](int s) VTR_INLINE_LAMBDA { partial[s][v % vectors] += term[s]; });
        });
    }

    std::array<std::array<T, Rule::lanes>, Count> lanes;
    unroll<Count>([&](int s) VTR_INLINE_LAMBDA {
        unroll<Rule::lanes>([&](int l) VTR_INLINE_LAMBDA { lanes[s][l] = partial[s][l / width][l % width]; });
    });
    const auto add_term = [&](auto&& sum_of) VTR_INLINE_LAMBDA {
        const std::array<Vec<T>, Count> term = terms(Cursor<1>{i++});
        unroll<Count>([&](int s) VTR_INLINE_LAMBDA { sum_of(s) += term[s][0]; });
    };

    if constexpr (Rule::rest == Rest::in_lanes) {
        while (i < n) {
            unroll<Rule::lanes>([&](int l) VTR_INLINE_LAMBDA {
                if (i < n) add_term([&](int s) -> T& { return lanes[s][l]; });
            });
        }
    }
    std::array<T, Count> sums;
    unroll<Count>([&](int s) VTR_INLINE_LAMBDA { sums[s] = Rule::Fold::of(lanes[s]); });
    if constexpr (Rule::rest == Rest::after_fold && Rule::step > 1) {
        while (i < n) add_term([&](int s) -> T& { return sums[s]; });
    }
    return sums;
}

// One sum: term(cursor) returns a Vec<T>.
template <Element T, class Rule, class Term>
[[gnu::flatten]] VTR_INLINE T ordered_sum(Index n, Term term, T start = {}) {
    return ordered_sums<T, Rule, 1>(n, [&](auto at) { return std::array{term(at)}; }, {start})[0];
}

}  // namespace vtr
