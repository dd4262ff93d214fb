// Complex matrices taken apart into real ones, and put together again. The conversions serve the
// packing loop of panels.hpp as well as plain matrices.
#pragma once

#include <functional>

#include "blas/gemm/panels.hpp"

namespace vtr::blas {

// The real and the imaginary parts at the cursor. Here conjugation is 0 - im, so it never gives -0.
template <ComplexElement C, class At>
VTR_INLINE auto load_parts(At at, const C* x, Index step, bool conjugate) {
    using R = RealOf<C>;
    const Vec<R> re = at.load(Strided<const R>{as_reals(x), 2 * step});
    const Vec<R> im = at.load(Strided<const R>{as_reals(x) + 1, 2 * step});
    return std::array{re, conjugate ? Vec<R>::zero() - im : im};
}

// Re x, Im x and their sum.
template <ComplexElement C>
struct ThreeParts {
    bool conjugate;

    template <class At>
    VTR_INLINE auto operator()(At at, const C* x, Index step = 1) const {
        const auto [re, im] = load_parts(at, x, step, conjugate);
        return std::array{re, im, re + im};
    }
};

// Re (alpha x) and Im (alpha x); without `multiplies`, the parts of x.
template <ComplexElement C>
struct TwoParts {
    bool conjugate;
    C alpha = one<C>;
    bool multiplies = !is_one(alpha);

    template <class At>
    VTR_INLINE auto operator()(At at, const C* x, Index step = 1) const {
        if (!multiplies) return load_parts(at, x, step, conjugate);
        auto [re, im] = load_parts(at, x, step, /*conjugate=*/false);
        if (conjugate) im = -im;
        return std::array{re * alpha.re - im * alpha.im, re * alpha.im + im * alpha.re};
    }
};

// The parts of the m x n block x, each into a dense matrix of its own.
template <ComplexElement C, size_t Count, class Convert>
void split_matrix(Index m, Index n, Operand<C> x, std::array<RealOf<C>*, Count> parts, Index ld,
                  Convert convert) {
    for (Index j = 0; j < n; ++j) {
        for_each_vector<RealOf<C>, 1>(m, [=, column = x.column(j)](auto at) {
            const auto values = convert(at, column.first, column.step);
            unroll<Count>([&](int t) VTR_INLINE_LAMBDA { at.store(parts[t] + j * ld, values[t]); });
        });
    }
}

// When alpha is multiplied in. A product with one is not the same as none where a part is infinite.
enum class Scaling { always, unless_one };

// The two parts of alpha x. The products of a conjugate start from +0 in the imaginary part.
template <ComplexElement C>
void split_scaled(Index m, Index n, C alpha, Scaling scaling, Operand<C> x, std::array<RealOf<C>*, 2> parts,
                  Index ld) {
    const TwoParts<C> scale{.conjugate = x.conjugated(),
                            .alpha = alpha,
                            .multiplies = scaling == Scaling::always || !is_one(alpha)};
    split_matrix(m, n, x, parts, ld, [=](auto at, const C* column, Index step) {
        auto values = scale(at, column, step);
        if (scale.conjugate) values[1] += Vec<RealOf<C>>::zero();
        return values;
    });
}

// For every element of an m x n matrix C, with W := join(the elements of `parts`), a pair of real vectors:
// C := merge(W, a function that reads C).
template <ComplexElement C, size_t Count, class Join, class Merge>
void merge_matrix(Index m, Index n, std::array<const RealOf<C>*, Count> parts, Index ld, Matrix<C> c,
                  Join join, Merge merge) {
    using R = RealOf<C>;
    for (Index j = 0; j < n; ++j) {
        for_each_vector<C, 2>(m, [=, column = c.column(j)](auto at) {
            std::array<Vec<R>, Count> values;
            unroll<Count>([&](int t) VTR_INLINE_LAMBDA { values[t] = at.load(parts[t] + j * ld); });
            const auto [re, im] = join(values);
            at.store(column, merge(complex_from_parts(re, im), [&] { return at.load(column); }));
        });
    }
}

// C := W + beta C, for W given by its two parts.
template <ComplexElement C>
void add_parts(Index m, Index n, std::array<const RealOf<C>*, 2> parts, Index ld, C beta, Matrix<C> c) {
    const bool replaces = is_zero(beta);
    const bool scales = !is_one(beta);
    const auto merge = [=, times_beta = Multiplier(beta)](Vec<C> w, auto read_c) {
        if (replaces) return w;
        return (scales ? times_beta * read_c() : read_c()) + w;
    };
    merge_matrix(m, n, parts, ld, c, std::identity{}, merge);
}

}  // namespace vtr::blas
