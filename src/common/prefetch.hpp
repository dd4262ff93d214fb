// Help for the processor's own prefetcher.
#pragma once

#include <algorithm>

#include "common/basics.hpp"

namespace vtr {

// Asks for the memory of x[0] to x[length - 1] ahead of its use.
template <class T>
VTR_INLINE void prefetch(const T* x, Index length) {
    constexpr Index cache_line = 64 / sizeof(T);
    for (Index i = 0; i < length; i += cache_line) __builtin_prefetch(x + i);
}

// For pieces of an array that are taken from the last to the first while each is read forward, which the
// processor does not foresee: asks for the memory 2 KiB before the piece of `length` elements.
template <class T>
VTR_INLINE void prefetch_before(const T* piece, Index length) {
    constexpr Index distance = 2048 / sizeof(T);
    prefetch(piece - distance, std::min(length, distance));
}

// The length of prefetch_before for pieces with so many elements in all, in an array of each type. It is
// their mean, since a length for each piece would be a branch that the processor mispredicts, and 0 if the
// mean is no more than `short_bytes`: then a prefetch costs more than it brings.
template <class... T>
constexpr Index prefetch_length(Index elements, Index pieces, Index short_bytes = 256) {
    constexpr Index largest_element = std::max({sizeof(T)...});
    return elements * largest_element > pieces * short_bytes ? elements / pieces : 0;
}

}  // namespace vtr
