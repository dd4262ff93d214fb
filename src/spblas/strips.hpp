// A strip is a few consecutive elements of a vector that stay in registers while they collect many terms. The
// DIA and BSR kernels cut their results into strips, so that an element is loaded and stored once, and the
// additions for different elements run side by side. Five floats take two registers:
//
//     [ 0 1 2 3 ] [ 4 ]
#pragma once

#include <bit>

#include "spblas/columns.hpp"

namespace vtr::sparse {

// The first Count elements of any vector. No element beyond them is touched.
template <Element T, int Count>
struct Strip {
    static constexpr int lanes = Vec<T>::lanes;
    // Whole vectors, then a pair of elements if two are left, then the last.
    static constexpr int registers = Count / lanes + std::popcount(unsigned{Count % lanes});
    using Elements = Values<Vec<T>, registers>;

    // x is a pointer or Strided.
    template <class Vector>
    static Elements load(Vector x) {
        Elements elements;
        for_each_register([&](int r, auto at) { elements.registers[r] = at.load(x); });
        return elements;
    }

    static void store(T* y, Elements elements) {
        for_each_register([&](int r, auto at) { at.store(y, elements.registers[r]); });
    }

    // body(number of the register, Cursor for its elements)
    template <class Body>
    static void for_each_register(Body body) {
        constexpr int whole = Count / lanes, rest = Count % lanes;
        unroll<whole>([&](auto r) { body(r, Cursor<lanes, (r % 4 == 0)>{r * lanes}); });
        if constexpr (rest >= 2) body(whole, Cursor<2>{whole * lanes});
        if constexpr (rest % 2 == 1) body(registers - 1, Cursor<1>{Count - 1});
    }
};

}  // namespace vtr::sparse
