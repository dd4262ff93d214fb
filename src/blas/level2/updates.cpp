// Rank-1 and rank-2 updates, column by column. A column whose factors would be zero is skipped.
#include "blas/level1/elementwise.hpp"
#include "blas/level2/level2.hpp"

namespace vtr::blas {
namespace {

// For each column that is_needed(row of its diagonal element): update(that row, rows, column). A
// Hermitian diagonal is not among the rows; its real part becomes new_diagonal(row, old real part).
template <Element T>
VTR_INLINE void for_each_column(const Trapezoid<T>& a, auto is_needed, auto update, auto new_diagonal) {
    const Index own = is_complex<T> ? 0 : 1;
    for (Index j = 0; j < a.n; ++j) {
        const Index d = a.uplo == Uplo::upper ? a.offset + j : j;
        T* column = a.stored.column(j);
        const bool needed = is_needed(d);
        if (needed)
            update(d, a.uplo == Uplo::upper ? Interval{0, d + own} : Interval{d + 1 - own, a.n + a.offset},
                   column);
        if constexpr (is_complex<T>) {
            const auto old = load(as_reals(column + d));
            store(column + d, {needed ? new_diagonal(d, old) : old, 0});
        }
    }
}

}  // namespace

template <Element T>
void general_update(Index m, Index n, T alpha, Strided<const T> x, Strided<const T> y, bool conjugate,
                    Matrix<T> a) {
    if (m <= 0 || is_zero(alpha)) return;
    const auto update = [&](auto from) {
        for (Index j = 0; j < n; ++j) {
            if (!is_zero(y[j])) add_multiple(m, alpha * conj_if(conjugate, y[j]), from, a.column(j));
        }
    };
    with_unit_steps(update, x);
}

template <Element T>
void rank_1_update(RealOf<T> alpha, Strided<const T> x, const Trapezoid<T>& a) {
    if (alpha == 0) return;
    const auto factor = [&](Index d) { return alpha * conj(x[d]); };
    const auto update = [&](auto u) {
        for_each_column(
            a, [&](Index d) { return !is_zero(x[d]); },
            [&](Index d, Interval rows, T* column) {
                add_multiple(rows.size(), factor(d), u + rows.first, column + rows.first);
            },
            [&](Index d, auto old) { return old + real_part(x[d] * factor(d)); });
    };
    with_unit_steps(update, x);
}

template <Element T>
void rank_2_update(T alpha, Strided<const T> x, Strided<const T> y, const Trapezoid<T>& a) {
    if (is_zero(alpha)) return;
    const auto factor_of_x = [&](Index d) { return alpha * conj(y[d]); };
    const auto factor_of_y = [&](Index d) { return conj(alpha * x[d]); };
    const auto update = [&]<class X>(X u, X v) {
        const auto add_terms = [&](Index d, Interval rows, T* column) {
            for_each_vector<T, 2>(
                rows.size(), [=, s = Multiplier(factor_of_x(d)), t = Multiplier(factor_of_y(d))](auto at) {
                    at.index += rows.first;
                    const Vec<T> old = at.load(column), first = s * at.load(u), second = t * at.load(v);
                    at.store(column, is_complex<T> && is_contiguous<X> ? (old + first) + second
                                                                       : (first + second) + old);
                });
        };
        for_each_column(
            a, [&](Index d) { return !is_zero(x[d]) || !is_zero(y[d]); }, add_terms,
            [&](Index d, auto old) {
                return (real_part(x[d] * factor_of_x(d)) + old) + real_part(y[d] * factor_of_y(d));
            });
    };
    with_unit_steps(update, x, y);
}

#define INSTANTIATE(p, T)                                                                               \
    template void general_update(Index, Index, T, Strided<const T>, Strided<const T>, bool, Matrix<T>); \
    template void rank_1_update(RealOf<T>, Strided<const T>, const Trapezoid<T>&);                      \
    template void rank_2_update(T, Strided<const T>, Strided<const T>, const Trapezoid<T>&);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
