// How a solve divides its rows by the diagonal of a factor. For a few right-hand sides it really divides; for
// more it pays to form the reciprocals once and to multiply. Both ways are records with one function,
// `divide(i, row)`, so that each solve is written once.
#pragma once

#include "common/work_buffer.hpp"
#include "lapack/strips.hpp"

namespace vtr::lapack {

// The diagonal has elements of type D: the type of the rows, or its real type.
template <Element D>
struct ByDivision {
    const D* diagonal;
    bool conjugated = false;

    template <Element T, int Width>
    VTR_INLINE Row<T, Width> divide(Index i, const Row<T, Width>& row) const {
        const Divisor<D> divisor(conj_if(conjugated, load(diagonal + i)));
        return row.map([&](Vec<T> x)
                           VTR_INLINE_LAMBDA { return (x.template as<D>() / divisor).template as<T>(); });
    }
};

// The reciprocals lie in a buffer of the library's own, which `fill` prepares.
template <Element D>
struct ByReciprocals {
    // Single complex numbers are divided in double precision everywhere, and so they are here.
    static constexpr bool is_widened = std::same_as<D, Complex<float>>;
    using Reciprocal = std::conditional_t<is_widened, Complex<double>, D>;

    Reciprocal* reciprocals;

    void fill(Index n, ByDivision<D> from) const {
        if constexpr (is_complex<D>) {
            for (Index i = 0; i < n; ++i) {
                const D d = conj_if(from.conjugated, load(from.diagonal + i));
                reciprocals[i] = quotient(one<Reciprocal>, Reciprocal{d.re, d.im});
            }
        } else {
            for_each_vector<D, 1>(
                n, [&](auto at) { at.store(reciprocals, Vec<D>{1 / at.load(from.diagonal).parts}); });
        }
    }

    template <Element T, int Width>
    VTR_INLINE Row<T, Width> divide(Index i, const Row<T, Width>& row) const {
        if constexpr (is_widened) {
            const Multiplier<Reciprocal> factor = Coefficients<Reciprocal>{reciprocals}[i];
            return row.map([&](Vec<T> x) VTR_INLINE_LAMBDA {
                return in_double_precision(
                    x, [&](Vec<Reciprocal> wide) VTR_INLINE_LAMBDA { return factor * wide; });
            });
        } else if constexpr (is_complex<D>) {
            return Coefficients<D>{reciprocals}[i] * row;
        } else {
            return reciprocals[i] * row;
        }
    }
};

// solve(way), with the way to divide so many columns by a diagonal of n elements.
template <Element D, class Solve>
VTR_INLINE void with_best_division(Index n, Index columns, ByDivision<D> division, Solve solve) {
    constexpr Index fewest_columns_for_reciprocals = 4;
    if (columns >= fewest_columns_for_reciprocals) {
        const WorkBuffer<typename ByReciprocals<D>::Reciprocal> buffer(n);
        if (buffer) {
            const ByReciprocals<D> multiplication{buffer.data()};
            multiplication.fill(n, division);
            solve(multiplication);
            return;
        }
    }
    solve(division);
}

}  // namespace vtr::lapack
