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

    bool is_empty() const { return lines.count <= 0 || lines.length <= 0; }

    bool draws_on_earlier_lines() const {
        const bool op_is_upper = (uplo == Uplo::upper) == (a.op == Op::none);
        return op_is_upper == (lines.side == Side::right);
    }

    // The orders in which a line comes after those that it draws on, and before them.
    Visit sources_first() const { return draws_on_earlier_lines() ? Visit::ascending : Visit::descending; }
    Visit dependents_first() const { return draws_on_earlier_lines() ? Visit::descending : Visit::ascending; }

    // The element of op(A) through which one line reaches another.
    T coefficient(Index source, Index target) const {
        return lines.side == Side::left ? a(target, source) : a(source, target);
    }

    // The problem of one block on the diagonal, which may have been copied to another place.
    TriangularProblem part(Interval range) const { return part(range, a.block(range.first, range.first)); }
    TriangularProblem part(Interval range, const Operand<T>& block) const {
        return {.lines = {lines.side, range.size(), lines.length},
                .uplo = uplo,
                .diag = diag,
                .alpha = alpha,
                .a = block,
                .b = lines.from(b, range.first)};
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
