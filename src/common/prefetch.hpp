// Help for the processor's own prefetcher.
#pragma once

#include "common/basics.hpp"

namespace vtr {

// For pieces of an array that are taken from the last to the first while each is read forward, which the
// processor does not foresee: asks for the memory 2 KiB before the piece of `length` elements.
template <class T>
VTR_INLINE void prefetch_before(const T* piece, Index length = 1) {
    constexpr Index distance = 2048, cache_line = 64;
    const char* const wanted = reinterpret_cast<const char*>(piece) - distance;
    for (Index i = 0; i < length * Index{sizeof(T)}; i += cache_line) __builtin_prefetch(wanted + i);
}

}  // namespace vtr
