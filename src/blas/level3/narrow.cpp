// The leaves of the triangular recursion: up to eight lines of B, a vector of each in a register. The
// loops over lines unroll completely, so each formula below is the order of its roundings.
#include "blas/level3/triangular.hpp"
#include "common/loops.hpp"

namespace vtr::blas {
namespace {

template <Element T, int N>
using LineValues = std::array<Vec<T>, N>;

// change(values) for every place along the N lines `first`, first + direction, ...
template <int N, Element T>
VTR_INLINE void for_each_place(const TriangularProblem<T>& p, Index first, Index direction, auto change) {
    const auto run = [&](auto line) VTR_INLINE_LAMBDA {
        for_each_vector<T, 1>(p.lines.length, [=](auto at) {
            LineValues<T, N> x;
            unroll<N>([&](int j) VTR_INLINE_LAMBDA { x[j] = at.load(line(first + j * direction)); });
            change(x);
            unroll<N>([&](int j) VTR_INLINE_LAMBDA { at.store(line(first + j * direction), x[j]); });
        });
    };
    if (p.lines.side == Side::right) {
        run([b = p.b](Index j) { return b.column(j); });
    } else {
        run([b = p.b](Index i) { return b.row(i); });
    }
}

// Line j becomes the sum of x(k) c(k, j) in ascending k, with c = alpha op(A).
template <int N, bool Earlier, Element T>
[[gnu::noinline]] void multiply_lines(const TriangularProblem<T>& p) {
    const bool unit = p.diag == Diag::unit, scaled = !is_one(p.alpha);
    Multiplier<T> c[N][N];
    for (int j = 0; j < N; ++j) {
        for (int k = Earlier ? 0 : j; k < (Earlier ? j + 1 : N); ++k) {
            c[k][j] = Multiplier(unit && k == j ? p.alpha
                                 : scaled       ? p.alpha * p.coefficient(k, j)
                                                : p.coefficient(k, j));
        }
    }
    for_each_place<N>(p, 0, 1, [&c, plain = unit && !scaled](LineValues<T, N>& x) {
        unroll<N>([&](auto step) VTR_INLINE_LAMBDA {
            constexpr int j = Earlier ? N - 1 - step : step, first = Earlier ? 0 : j;
            const auto term = [&](int k)
                                  VTR_INLINE_LAMBDA { return k == j && plain ? x[k] : c[k][j] * x[k]; };
            Vec<T> sum = term(first);
            unroll<N - 1 - step>([&](int k) VTR_INLINE_LAMBDA { sum += term(first + k + 1); });
            x[j] = sum;
        });
    });
}

// The lines in the order of their solving. In double precision the terms are summed before they are
// subtracted, and the quotient is a product with the reciprocal.
template <int N, Element T>
[[gnu::noinline]] void solve_lines(const TriangularProblem<T>& p) {
    constexpr bool by_reciprocal = std::same_as<T, double>;
    const bool unit = p.diag == Diag::unit;
    const Index first = p.draws_on_earlier_lines() ? 0 : N - 1, direction = first == 0 ? 1 : -1;
    Multiplier<T> c[N][N];
    Divisor<T> diagonal[N];
    for (int j = 0; j < N; ++j) {
        const auto coefficient = [&](int k) {
            return p.coefficient(first + k * direction, first + j * direction);
        };
        for (int k = 0; k < j; ++k) c[k][j] = Multiplier(coefficient(k));
        const T own = unit ? one<T> : coefficient(j);
        if constexpr (by_reciprocal) {
            c[j][j] = Multiplier(1 / own);
        } else {
            diagonal[j] = Divisor(own);
        }
    }
    for_each_place<N>(p, first, direction, [&c, &diagonal, unit](LineValues<T, N>& x) {
        unroll<N>([&](auto j) VTR_INLINE_LAMBDA {
            if constexpr (by_reciprocal) {
                Vec<T> sum = Vec<T>::zero();
                unroll<j>([&](int k) VTR_INLINE_LAMBDA { sum += c[k][j] * x[k]; });
                x[j] = c[j][j] * (x[j] - sum);
            } else {
                unroll<j>([&](int k) VTR_INLINE_LAMBDA { x[j] -= c[k][j] * x[k]; });
                if (!unit) x[j] = x[j] / diagonal[j];
            }
        });
    });
}

void with_line_count(Index count, auto body) { with_constant<narrow, 1, 2, 3, 4, 5, 6, 7>(count, body); }

}  // namespace

template <Element T>
void narrow_product(const TriangularProblem<T>& p) {
    with_line_count(p.lines.count, [&](auto n) {
        p.draws_on_earlier_lines() ? multiply_lines<n, true>(p) : multiply_lines<n, false>(p);
    });
}

template <Element T>
void narrow_solve(const TriangularProblem<T>& p) {
    with_line_count(p.lines.count, [&](auto n) { solve_lines<n>(p); });
}

#define INSTANTIATE(p, T)                                      \
    template void narrow_product(const TriangularProblem<T>&); \
    template void narrow_solve(const TriangularProblem<T>&);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
