// The part of a symmetric or Hermitian matrix on which a step of the blocked reduction to tridiagonal form
// works. <vtr/lapack.h> has a drawing.
#pragma once

#include "common/views.hpp"

namespace vtr::lapack {

// The last `width` columns of the upper triangle of a matrix of order n, or the first of the lower one.
struct Panel {
    Uplo uplo;
    Index n;
    Index width;  // 1 to n

    Interval rows() const { return {0, n}; }
    Interval columns() const { return uplo == Uplo::upper ? Interval{n - width, n} : Interval{0, width}; }

    // The updates of an upper panel pair its columns from the right, and round differently in the one that an
    // odd width leaves over.
    Interval paired_upper_columns() const { return {n - width + width % 2, n}; }
    Interval unpaired_upper_column() const { return {n - width, n - width + width % 2}; }
};

// As entries receive it, for n and nb of at least 1.
inline Panel read_panel(const char* uplo, const Index* n, const Index* nb) {
    return {.uplo = read_uplo(uplo), .n = *n, .width = std::min(*nb, *n)};
}

}  // namespace vtr::lapack
