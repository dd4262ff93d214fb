// Rank-1 and rank-2 updates. Every element receives one or two terms, so there is no order to choose, and a
// column whose factors would be zero is skipped.
#include "blas/level1/elementwise.hpp"
#include "blas/level2/level2.hpp"

namespace vtr::blas {
namespace {

// Column c of `a` += factors[c] x, for Count columns of m rows in one pass over x.
template <Element T, size_t Count, class X>
VTR_INLINE void add_to_columns(Index m, const std::array<T, Count>& factors, X x, Matrix<T> a) {
    const auto multiples = values_of<Count>([&](int c) { return Vec<T>::broadcast(factors[c]); });
    for_each_vector<T, 2>(m, [&](auto at) VTR_INLINE_LAMBDA {
        const Vec<T> value = in_register(at.load(x));
        // All loads come before the first store, which they would wait for if the columns are 4 KiB apart.
        const auto sums = values_of<Count>([&](int c) VTR_INLINE_LAMBDA {
            return plus_multiple<X>(at.load(a.column(c)), multiples[c], value);
        });
        unroll<Count>([&](int c) VTR_INLINE_LAMBDA { at.store(a.column(c), sums[c]); });
    });
}

template <Element T, class X>
VTR_FLATTEN void add_outer_product(Index m, Index n, T alpha, X x, Strided<const T> y, bool conjugate,
                                   Matrix<T> a) {
    constexpr int group = 4;
    const auto factor = [&](Index j) { return alpha * conj_if(conjugate, y[j]); };
    const auto has_no_zero = [&](Index j) {
        bool none = true;
        unroll<group>([&](int c) { none = none && !is_zero(y[j + c]); });
        return none;
    };

    for (Index j = 0; j < n;) {
        if (j + group <= n && has_no_zero(j)) {
            add_to_columns(m, values_of<group>([&](int c) { return factor(j + c); }), x,
                           a.block(0, opaque(j)));
            j += group;
        } else {
            if (!is_zero(y[j])) add_multiple(m, factor(j), x, a.column(j));
            ++j;
        }
    }
}

// The terms of a self-adjoint update have three members. For the column whose diagonal element lies in row d:
//
//     reach(d)                    whether the column gets any
//     add(d, rows, column)        adds them to these rows
//     add_to_diagonal(d, old)     the same for the real part of a Hermitian diagonal element

// alpha x x^H
template <Element T, class X>
struct Rank1Terms {
    RealOf<T> alpha;
    X x;

    T x_at(Index i) const { return load(element(x, i)); }
    T factor(Index d) const { return alpha * conj(x_at(d)); }

    bool reach(Index d) const { return !is_zero(x_at(d)); }
    void add(Index d, Interval rows, T* column) const {
        add_multiple(rows.size(), factor(d), x + rows.first, column + rows.first);
    }
    RealOf<T> add_to_diagonal(Index d, RealOf<T> old) const { return old + real_part(x_at(d) * factor(d)); }
};

// alpha x y^H + conj(alpha) y x^H
template <Element T, class X>
struct Rank2Terms {
    T alpha;
    X x, y;

    T x_at(Index i) const { return load(element(x, i)); }
    T y_at(Index i) const { return load(element(y, i)); }
    T factor_of_x(Index d) const { return alpha * conj(y_at(d)); }
    T factor_of_y(Index d) const { return conj(alpha * x_at(d)); }

    bool reach(Index d) const { return !is_zero(x_at(d)) || !is_zero(y_at(d)); }
    void add(Index d, Interval rows, T* column) const {
        const Multiplier<T> times_x(factor_of_x(d));
        const Multiplier<T> times_y(factor_of_y(d));
        for_each_vector<T, 2>(rows.size(), [&](auto at) {
            at.index += rows.first;
            const Vec<T> old = at.load(column);
            const Vec<T> first = times_x * at.load(x);
            const Vec<T> second = times_y * at.load(y);
            if constexpr (is_complex<T> && is_contiguous<X>) {
                at.store(column, (old + first) + second);
            } else {
                at.store(column, (first + second) + old);
            }
        });
    }
    RealOf<T> add_to_diagonal(Index d, RealOf<T> old) const {
        return (real_part(x_at(d) * factor_of_x(d)) + old) + real_part(y_at(d) * factor_of_y(d));
    }
};

// A += terms. A Hermitian diagonal is kept apart from the other rows, and ends up real in every column.
template <Element T, class Terms>
VTR_FLATTEN void add_terms(const Terms terms, const Trapezoid<T>& a) {
    constexpr Index diagonal_in_rows = is_complex<T> ? 0 : 1;
    const bool upper = a.uplo == Uplo::upper;
    for (Index j = 0; j < a.n; ++j) {
        const Index d = upper ? a.offset + j : j;
        const Interval rows =
            upper ? Interval{0, d + diagonal_in_rows} : Interval{d + 1 - diagonal_in_rows, a.n + a.offset};
        T* const column = a.stored.column(j);
        const bool reached = terms.reach(d);
        if (reached) terms.add(d, rows, column);
        if constexpr (is_complex<T>) {
            const RealOf<T> old = load(as_reals(column + d));
            store(column + d, from_real<T>(reached ? terms.add_to_diagonal(d, old) : old));
        }
    }
}

}  // namespace

template <Element T>
void general_update(Index m, Index n, T alpha, Strided<const T> x, Strided<const T> y, Op op, Matrix<T> a) {
    if (m <= 0 || is_zero(alpha)) return;
    const bool conjugate = op == Op::conjugate_transpose;
    with_unit_steps([&](auto from) { add_outer_product(m, n, alpha, from, y, conjugate, a); }, x);
}

template <Element T>
void rank_1_update(RealOf<T> alpha, Strided<const T> x, const Trapezoid<T>& a) {
    if (alpha == 0) return;
    with_unit_steps([&]<class X>(X u) { add_terms(Rank1Terms<T, X>{alpha, u}, a); }, x);
}

template <Element T>
void rank_2_update(T alpha, Strided<const T> x, Strided<const T> y, const Trapezoid<T>& a) {
    if (is_zero(alpha)) return;
    with_unit_steps([&]<class X>(X u, X v) { add_terms(Rank2Terms<T, X>{alpha, u, v}, a); }, x, y);
}

#define INSTANTIATE(p, T)                                                                             \
    template void general_update(Index, Index, T, Strided<const T>, Strided<const T>, Op, Matrix<T>); \
    template void rank_1_update(RealOf<T>, Strided<const T>, const Trapezoid<T>&);                    \
    template void rank_2_update(T, Strided<const T>, Strided<const T>, const Trapezoid<T>&);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
