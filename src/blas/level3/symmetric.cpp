// A block on the diagonal is a full square for a moment, on the stack, so that the matrix product can
// serve it too.
#include "blas/level3/symmetric.hpp"

#include "blas/level1/elementwise.hpp"
#include "blas/level3/halving.hpp"

namespace vtr::blas {
namespace {

template <Element T>
constexpr Index leaf_size = sizeof(T) == 16 ? 24 : 32;

template <Element T>
struct Square {
    alignas(64) T values[leaf_size<T> * leaf_size<T>];

    Matrix<T> of_order(Index n) { return {values, n}; }
};

template <Element T>
[[gnu::noinline]] void add_diagonal_block(Lines lines, T alpha, SelfAdjoint<const T> a, Interval range,
                                          Matrix<const T> b, Matrix<T> c) {
    Square<T> square;
    const Matrix<T> full = square.of_order(range.size());
    const auto block = a.stored.block(range.first, range.first);
    for (Index j = 0; j < range.size(); ++j) {
        const Interval rows = a.rows(j, range.size());
        for (Index i = rows.first; i < rows.end; ++i) {
            const T value = a.hermitian && i == j ? from_real<T>(real_part(block(i, j))) : block(i, j);
            full.set(j, i, conj_if(a.hermitian, value));
            full.set(i, j, value);
        }
    }
    lines.add<T>(alpha, {Op::none, full}, b, range, c, range);
}

template <Element T>
void scale_triangle(Index n, T beta, SelfAdjoint<T> c) {
    for (Index j = 0; j < n; ++j) {
        const Interval rows = c.rows(j, n);
        const Strided<T> column{c.stored.at(rows.first, j), 1};
        if (c.hermitian) {
            apply_beta(rows.size() * parts_of<T>, real_part(beta), Strided{as_reals(column.first), 1});
            c.stored.set(j, j, from_real<T>(real_part(c.stored(j, j))));
        } else {
            apply_beta(rows.size(), beta, column);
        }
    }
}

// target := alpha X(rows) Y(columns)' + beta target
template <Element T>
void multiply_terms(const UpdateTerms<T>& t, Op mirror, Interval rows, Interval columns, T beta,
                    Matrix<T> target) {
    const Operand<T> x{t.mirrored ? mirror : Op::none, t.x}, y{t.mirrored ? Op::none : mirror, t.y};
    gemm<T>({rows.size(), columns.size(), t.k, t.alpha, x.block(rows.first, 0), y.block(0, columns.first),
             beta, target});
}

template <Element T>
[[gnu::noinline]] void update_diagonal_block(const UpdateTerms<T>& terms, SelfAdjoint<T> c, Interval range) {
    Square<T> square;
    const Matrix<T> product = square.of_order(range.size()), block = c.stored.block(range.first, range.first);
    multiply_terms(terms, c.mirror(), range, range, zero<T>, product);
    for (Index j = 0; j < range.size(); ++j) {
        const Interval rows = c.rows(j, range.size());
        for (Index i = rows.first; i < rows.end; ++i) {
            T sum = block(i, j) + product(i, j);
            if (terms.twice) sum += conj_if(c.hermitian, product(j, i));
            block.set(i, j, c.hermitian && i == j ? from_real<T>(real_part(sum)) : sum);
        }
    }
}

}  // namespace

template <Element T>
void self_adjoint_product(Side side, Index m, Index n, T alpha, SelfAdjoint<const T> a, Matrix<const T> b,
                          T beta, Matrix<T> c) {
    if (m <= 0 || n <= 0) return;
    apply_beta(m, n, beta, c);
    if (is_zero(alpha)) return;

    const Lines lines = Lines::of(side, m, n);
    const auto add = [&](Interval source, Interval target) {
        const bool in_upper = (side == Side::left) == (target.first < source.first);
        const Operand<T> whole{in_upper == (a.uplo == Uplo::upper) ? Op::none : a.mirror(), a.stored};
        lines.add(alpha, lines.coupling(whole, source.first, target.first), b, source, c, target);
    };
    visit_triangle(
        {0, lines.count}, leaf_size<T>, true,
        [&](Interval range) { add_diagonal_block(lines, alpha, a, range, b, c); },
        [&](Interval first, Interval second) { add(first, second), add(second, first); });
}

template <Element T>
void self_adjoint_update(Index n, const UpdateTerms<T>& terms, T beta, SelfAdjoint<T> c) {
    const bool adds = terms.k > 0 && !is_zero(terms.alpha);
    if (n <= 0 || (!adds && is_one(beta))) return;
    scale_triangle(n, beta, c);
    if (!adds) return;

    const UpdateTerms<T> mirrored{terms.mirrored, terms.k, conj_if(c.hermitian, terms.alpha),
                                  terms.y,        terms.x, true};
    const auto update_rectangle = [&](Interval rows, Interval columns) {
        const Matrix<T> target = c.stored.block(rows.first, columns.first);
        multiply_terms(terms, c.mirror(), rows, columns, one<T>, target);
        if (terms.twice) multiply_terms(mirrored, c.mirror(), rows, columns, one<T>, target);
    };
    visit_triangle(
        {0, n}, leaf_size<T>, c.uplo == Uplo::upper,
        [&](Interval range) { update_diagonal_block(terms, c, range); }, update_rectangle);
}

#define INSTANTIATE(p, T)                                                                               \
    template void self_adjoint_product(Side, Index, Index, T, SelfAdjoint<const T>, Matrix<const T>, T, \
                                       Matrix<T>);                                                      \
    template void self_adjoint_update(Index, const UpdateTerms<T>&, T, SelfAdjoint<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
