// The solve with the factors L D L^H or U^H D U of a positive definite tridiagonal matrix (ptts2).
#pragma once

#include "lapack/tridiagonal/diagonal.hpp"

namespace vtr::lapack {

// Solves with a unit lower bidiagonal matrix, then with D and a unit upper one in a single sweep.
template <Element T, class Diagonal, int Width>
VTR_FLATTEN void solve_definite_strip(Index n, Coefficients<T> lower, Diagonal diagonal,
                                      Coefficients<T> upper, Strip<T, Width> b) {
    auto current = b[0];
    for (Index i = 1; i < n; ++i) {
        current = b[i] - lower[i - 1] * current;
        b.set(i, current);
    }

    current = diagonal.divide(n - 1, current);
    b.set(n - 1, current);
    for (Index i = n - 2; i >= 0; --i) {
        current = diagonal.divide(i, b[i]) - upper[i] * current;
        b.set(i, current);
    }
}

// `off_diagonal` belongs to the bidiagonal factor that `stored` names; the other factor has its conjugates.
template <Element T>
void solve_positive_definite(Uplo stored, Index n, const RealOf<T>* diagonal, const T* off_diagonal,
                             Index columns, Matrix<T> b) {
    if (n < 1 || columns < 1) return;
    if (n == 1) {
        const RealOf<T> reciprocal = 1 / load(diagonal);
        for (Index j = 0; j < columns; ++j) b.set(0, j, b(0, j) * reciprocal);
        return;
    }

    const Coefficients<T> lower{.values = off_diagonal, .conjugated = stored == Uplo::upper};
    const Coefficients<T> upper{.values = off_diagonal, .conjugated = stored == Uplo::lower};
    with_best_division(n, columns, ByDivision<RealOf<T>>{diagonal}, [&](auto division) {
        for_each_strip(columns, b,
                       [&](auto strip) { solve_definite_strip(n, lower, division, upper, strip); });
    });
}

}  // namespace vtr::lapack
