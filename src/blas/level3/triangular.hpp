// Products and solves with a triangular matrix, in place. Side, triangle and transposition come down to
// one fact: line j of the result is made of the lines up to j, or of those from j on.
#pragma once

#include "blas/level3/halving.hpp"

namespace vtr::blas {

template <Element T>
struct TriangularProblem {
    Lines lines;  // of b
    Uplo uplo;
    Diag diag;
    T alpha;
    Operand<T> a;
    Matrix<T> b;

    bool draws_on_earlier_lines() const {
        return ((uplo == Uplo::upper) == (a.op == Op::none)) == (lines.side == Side::right);
    }
    T coefficient(Index source, Index target) const { return lines.coupling(a, source, target)(0, 0); }

    // The problem of one block on the diagonal.
    TriangularProblem part(Interval range) const {
        return {{lines.side, range.size(), lines.length},
                uplo,
                diag,
                alpha,
                a.block(range.first, range.first),
                lines.from(b, range.first)};
    }
};

// B := alpha op(A) B, or alpha B op(A); and the same with the inverse of op(A).
template <Element T>
void triangular_product(const TriangularProblem<T>& problem);
template <Element T>
void triangular_solve(const TriangularProblem<T>& problem);

// The product where a.stored.data is a packed triangle.
template <RealElement R>
void packed_triangular_product(const TriangularProblem<R>& problem);

// The same for at most `narrow` lines, all held in registers. The solve ignores alpha.
inline constexpr int narrow = 8;
template <Element T>
void narrow_product(const TriangularProblem<T>& problem);
template <Element T>
void narrow_solve(const TriangularProblem<T>& problem);

}  // namespace vtr::blas
