// y := alpha A x + beta y in a chosen precision: the one algorithm behind all the exported routines. They
// differ in how A is stored, which is a list of regions, and in their conventions, which are a row of a
// table.
#pragma once

#include <span>

#include "common/views.hpp"

namespace vtr::xblas {

enum class Precision { at_least_single, at_least_double, extra };

// How a stored number becomes an element of A.
enum class Reading { as_stored, conjugated, real_part };

// Some neighbouring diagonals of A that are stored alike. A general or a band matrix is one region, a
// symmetric one two, and a Hermitian one three:
//
//      . r r r       l: left of the diagonal, the conjugates of the stored upper triangle
//      l . r r       .: the real parts of the diagonal
//      l l . r       r: right of the diagonal, as stored
//      l l l .
template <Element T>
struct Region {
    const T* origin;     // where element (0, 0) lies, or would lie
    Index down, across;  // the distances to the next row and to the next column
    Interval diagonals;  // the region has the elements (i, j) whose j - i is in here
    Reading reading;

    const T* at(Index i, Index j) const { return origin + (i * down + j * across); }
    Interval columns_of(Index i) const { return {i + diagonals.first, i + diagonals.end}; }
};

// What an alpha of zero leads to.
enum class ZeroAlpha {
    full_sums,
    scales_y,            // y := beta y; A and x are not read
    scales_or_clears_y,  // the same, but for a beta of zero y becomes +0 without being read
};

// When a routine makes use of alpha = 1 or of beta = 0: never, only if both hold, or always.
enum class Shortcut { never, if_both, always };

// Where the sums H and T over the head and the tail of x meet.
enum class Tail {
    none,
    added_before_alpha,  // alpha (H + T)
    added_after_alpha,   // alpha H + alpha T
};

// What sets one kind of routine apart from the others.
struct Conventions {
    bool skips_identity;  // whether alpha = 0 with beta = 1 does nothing at all
    ZeroAlpha zero_alpha;
    Shortcut unit_alpha;  // is not multiplied in
    Shortcut zero_beta;   // leaves y unread
    Tail tail;
};

// The arguments besides A. tail_x is read only if the conventions have a tail.
template <Element T>
struct Operands {
    Index rows, columns;
    T alpha, beta;
    Strided<const T> x, tail_x;
    Strided<T> y;
};

// The regions of `a` are listed from left to right. Without columns, the sums are +0.
template <Element T>
void multiply(Precision precision, const Conventions& conventions, std::span<const Region<T>> a,
              const Operands<T>& operands);

}  // namespace vtr::xblas
