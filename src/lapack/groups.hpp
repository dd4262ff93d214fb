// Columns are worked on in groups whose size is known at compile time, so that what belongs to each can stay
// in registers.
#pragma once

#include "common/loops.hpp"

namespace vtr::lapack {

// body(Constant<size>, first) for groups that cover the interval from its start: as many of the size Widest
// as fit, then at most one each of half that size, a quarter, and so on. With Widest = 8, 21 is 8 + 8 + 4
// + 1.
template <int Widest, class Body>
VTR_INLINE void for_each_group(Interval all, Body&& body) {
    for (; all.size() >= Widest; all.first += Widest) body(Constant<Widest>{}, all.first);
    if constexpr (Widest > 1) {
        if (all.size() > 0) for_each_group<Widest / 2>(all, body);
    }
}

}  // namespace vtr::lapack
