// Elementary reflectors I - tau v v^H. One of small order is held in registers and applied in a single pass
// over the matrix; a larger one is a product and a rank-1 update of level 2.
#pragma once

#include "blas/level2/level2.hpp"
#include "common/loops.hpp"

namespace vtr::lapack {

// Multiplies the matrix with the columns `first` and `others`, of n elements each, from the right by the
// reflector whose vector is 1 followed by `weights`.
template <Element T, size_t Others>
VTR_FLATTEN void reflect_vectors(Index n, T* first, std::array<T*, Others> others, T tau,
                                 std::array<T, Others> weights) {
    const Multiplier<T> times_tau(tau);
    const auto weight = values_of<Others>([&](int i) { return Multiplier<T>(weights[i]); });
    const auto conjugate_weight = values_of<Others>([&](int i) { return Multiplier<T>(conj(weights[i])); });

    for_each_vector<T, 2>(n, [&](auto at) VTR_INLINE_LAMBDA {
        const Vec<T> x = at.load(first);
        const auto y = values_of<Others>([&](int i) { return at.load(others[i]); });
        Vec<T> sum = x;
        unroll<Others>([&](int i) { sum += weight[i] * y[i]; });
        const Vec<T> scaled = times_tau * sum;
        at.store(first, x - scaled);
        unroll<Others>([&](int i) { at.store(others[i], y[i] - conjugate_weight[i] * scaled); });
    });
}

// The lines that a reflector mixes: rows from the left, columns from the right.
template <Side S, Element T>
VTR_INLINE auto line_of(Matrix<T> c, int i) {
    if constexpr (S == Side::left) {
        return c.row(i);
    } else {
        return c.column(i);
    }
}

// A reflector of order 1 is a number.
template <Side S, Element T>
VTR_FLATTEN void reflect_one_line(Index length, T v, T tau, Matrix<T> c) {
    const Multiplier<T> factor(one<T> - (tau * v) * conj(v));
    const auto line = line_of<S>(c, 0);
    for_each_vector<T>(length, [&](auto at) { at.store(line, factor * at.load(line)); });
}

// Each of the Order lines, which have `length` elements, loses a multiple of their weighted sum.
template <Side S, int Order, Element T>
VTR_FLATTEN void reflect_lines(Index length, const T* v, T tau, Matrix<T> c) {
    const auto weights =
        values_of<Order>([&](int i) { return Multiplier<T>(conj_if<(S == Side::left)>(load(v + i))); });
    const auto multiples = values_of<Order>(
        [&](int i) { return Multiplier<T>(tau * conj_if<(S == Side::right)>(load(v + i))); });

    for_each_vector<T, 1>(length, [&](auto at) VTR_INLINE_LAMBDA {
        const auto old = values_of<Order>([&](int i) { return at.load(line_of<S>(c, i)); });
        Vec<T> sum = weights[0] * old[0];
        unroll<Order - 1>([&](int i) { sum += weights[i + 1] * old[i + 1]; });
        unroll<Order>([&](int i) { at.store(line_of<S>(c, i), old[i] - multiples[i] * sum); });
    });
}

// For an order from 1 to Largest.
template <Side S, int Largest, Element T>
VTR_INLINE void apply_small_reflector(Index order, Index length, const T* v, T tau, Matrix<T> c) {
    if constexpr (Largest == 1) {
        reflect_one_line<S>(length, load(v), tau, c);
    } else if (order == Largest) {
        reflect_lines<S, Largest>(length, v, tau, c);
    } else {
        apply_small_reflector<S, Largest - 1>(order, length, v, tau, c);
    }
}

// Leaves C^H v or C v in `work`.
template <Element T>
void apply_large_reflector(Side side, Index m, Index n, const T* v, T tau, Matrix<T> c, T* work) {
    constexpr Op adjoint = is_complex<T> ? Op::conjugate_transpose : Op::transpose;
    const bool from_left = side == Side::left;
    const Strided<const T> vector{v, 1};
    const Strided<T> product{work, 1};

    blas::general_product<T, T>(from_left ? adjoint : Op::none, n, one<T>, Columns<const T>::dense(m, n, c),
                                vector, zero<T>, product);
    if (from_left) {
        blas::general_update<T>(m, n, zero<T> - tau, vector, product, adjoint, c);
    } else {
        blas::general_update<T>(m, n, zero<T> - tau, product, vector, adjoint, c);
    }
}

// C := H C or C := C H for the m x n matrix C. Callers see which orders count as small, in their last bits
// and in `work`.
template <Element T>
void apply_reflector(Side side, Index m, Index n, const T* v, T tau, Matrix<T> c, T* work) {
    constexpr int small_from_left = is_complex<T> ? 10 : 8;
    constexpr int small_from_right = is_complex<T> ? 2 : 10;

    if (m < 1 || n < 1) return;
    if (side == Side::left && m <= small_from_left) {
        apply_small_reflector<Side::left, small_from_left>(m, n, v, tau, c);
    } else if (side == Side::right && n <= small_from_right) {
        apply_small_reflector<Side::right, small_from_right>(n, m, v, tau, c);
    } else {
        apply_large_reflector(side, m, n, v, tau, c, work);
    }
}

}  // namespace vtr::lapack
