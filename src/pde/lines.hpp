// The small loops over one contiguous line of reals that transforms and solvers are made of.
#pragma once

#include "common/loops.hpp"

namespace vtr::pde {

template <RealElement R>
using VecPair = std::pair<Vec<R>, Vec<R>>;

// x[2 i] and x[2 i + 1] for the i of the cursor.
template <RealElement R, int Count, bool NewLine>
VTR_INLINE VecPair<R> load_pairs(Cursor<Count, NewLine> at, const R* x) {
    const Vec<R> low = Vec<R>::template load<Count>(x + 2 * at.index);
    const Vec<R> high = Vec<R>::template load<Count>(x + 2 * at.index + Count);
    if constexpr (Count == 1) {
        return {low, high};
    } else if constexpr (Count == 2) {
        return {shuffle<0, 2>(low, high), shuffle<1, 3>(low, high)};
    } else {
        return {shuffle<0, 2, 4, 6>(low, high), shuffle<1, 3, 5, 7>(low, high)};
    }
}

template <RealElement R, int Count, bool NewLine>
VTR_INLINE void store_pairs(Cursor<Count, NewLine> at, R* x, Vec<R> first, Vec<R> second) {
    R* const place = x + 2 * at.index;
    if constexpr (Count == 1) {
        first.template store<1>(place);
        second.template store<1>(place + 1);
    } else {
        complex_from_parts<0>(first, second).template as<R>().store(place);
        complex_from_parts<1>(first, second).template as<R>().store(place + Count);
    }
}

enum class Walk { ascending, descending };

// The partial sums of a sequence that arrives a vector at a time. The sums within a vector do not wait for
// the total so far, so a loop waits for one addition a vector and not for one an element.
template <RealElement R, Walk Way>
class PartialSums {
public:
    VTR_INLINE explicit PartialSums(R start) : total_(Vec<R>::broadcast(start)) {}

    // For each of the cursor's terms, the sum of the start and all terms up to and including it.
    template <int Count, bool NewLine>
    VTR_INLINE Vec<R> add(Cursor<Count, NewLine>, Vec<R> terms) {
        constexpr int step = Way == Walk::ascending ? 1 : -1;
        constexpr int last_lane = Way == Walk::ascending ? Count - 1 : 0;
        if constexpr (Count >= 2) terms += shift_lanes<step>(terms);
        if constexpr (Count == 4) terms += shift_lanes<2 * step>(terms);
        const Vec<R> sums = total_ + terms;
        total_ += Vec<R>::broadcast(terms[last_lane]);
        return sums;
    }

private:
    Vec<R> total_;  // in every lane
};

template <RealElement R>
VTR_INLINE void scale_value(R* x, std::type_identity_t<R> factor) {
    store(x, factor * load(x));
}

template <RealElement R>
void scale_line(Index n, R* x, R factor) {
    for_each_vector<R>(n, [=](auto at) { at.store(x, factor * at.load(x)); });
}

template <RealElement R>
void fill_line(Index n, R* x, R value) {
    for_each_vector<R>(n, [=](auto at) { at.store(x, Vec<R>::broadcast(value)); });
}

template <RealElement R>
void reverse_line(Index n, R* x) {
    for_each_mirrored_pair(n, x, [](auto, Vec<R> a, Vec<R> b) { return VecPair<R>{b, a}; });
}

}  // namespace vtr::pde
