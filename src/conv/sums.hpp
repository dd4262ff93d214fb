// The sums that both kernels of the direct method are made of: a row of terms x(i) y(i) for one output, and
// the same row for four outputs side by side. x and y are pointers or Strided vectors of the data, and the
// terms are formed in the precision of the arithmetic, A.
//
// Along a dimension the kernels take the outputs in groups of four. Output m of a group has the terms of an
// interval of indices of x, its overlap. Where all four intervals meet is their common stretch, which is
// summed first and for all four at once. What lies before it is the output's head, what lies behind it its
// tail. At the edge of the result, with 6 elements in x and 7 in y:
//
//     index of x     0  1  2  3  4  5
//     position -1       c  c  c  c  t          c: common stretch
//     position  0    h  c  c  c  c  t          h: head
//     position  1    h  c  c  c  c  t          t: tail
//     position  2    h  c  c  c  c
#pragma once

#include "common/ordered_sum.hpp"
#include "conv/orders.hpp"

namespace vtr::conv {

inline constexpr int group_size = 4;

// One dimension of a correlation.
struct Axis {
    Index x_length, y_length;
    Window window;

    // The indices i for which both x(i) and y(i + position of output k) exist. There always are some.
    Interval overlap(Index k) const {
        const Index position = window.position(k);
        return {std::max<Index>(0, -position), std::min(x_length, y_length - position)};
    }

    // Of the group that starts at output k. Its size is below 1 if there is none.
    Interval common_stretch(Index k) const { return {overlap(k).first, overlap(k + group_size - 1).end}; }

    // Whether the overlap of each of so many outputs, from output k on, is all of x.
    bool overlap_wholly(Index k, Index count) const {
        return window.position(k) >= 0 && window.position(k + count - 1) + x_length <= y_length;
    }
};

template <Element D>
Axis axis_of(const Problem<D>& problem, int d) {
    return {.x_length = problem.x.lengths[d], .y_length = problem.y.lengths[d], .window = problem.windows[d]};
}

// A vector as a pointer if its step is known to be 1, which makes its loads cheaper.
template <bool UnitStep, class T>
VTR_INLINE auto vector_at(T* first, Index step) {
    if constexpr (UnitStep) {
        return first;
    } else {
        return Strided<T>{first, step};
    }
}

// Elements of x that multiply several vectors of y, with the lane moves of a complex product done once.
template <Element D, Element A>
class Factor {
public:
    VTR_INLINE explicit Factor(Vec<A> x) : x_(x) {}

    template <int Count, bool NewLine, class Vector>
    VTR_INLINE Vec<A> times(Cursor<Count, NewLine> at, Vector y) const {
        return x_ * load_as<A>(at, y);
    }

private:
    Multiplier<A> x_;
};

// A double can be loaded into both lanes at no cost, so here it is the parts of y that are duplicated, and no
// term needs a shuffle.
template <>
class Factor<Complex<double>, Complex<double>> {
public:
    using C = Complex<double>;

    VTR_INLINE explicit Factor(Vec<C> x) : x_(x), swapped_(swap_parts(x)) {}

    template <bool NewLine, class Vector>
    VTR_INLINE Vec<C> times(Cursor<1, NewLine> at, Vector y) const {
        const double* parts = as_reals(element(y, at.index));
        const Vec<C> re = Vec<double>::load<1>(parts).as<C>();
        const Vec<C> im = Vec<double>::load<1>(parts + 1).as<C>();
        return subtract_add(multiply_parts(re, x_), multiply_parts(im, swapped_));
    }

private:
    Vec<C> x_, swapped_;
};

// What an order peels its terms by: the lowest addresses of the two inputs.
template <Element D>
struct Origins {
    const D *x, *y;
};

// Which of n terms, the first of them x[0] y[0], go into the lanes of an order.
template <Order O, Element D>
VTR_INLINE Interval terms_in_lanes(Index n, const D* x, const D* y, Origins<D> origins) {
    if (O.lanes == 1) return {n, n};
    const Index offset = O.aligns == Input::x ? x - origins.x : y - origins.y;
    const Index peeled = std::min(-offset & (O.boundary - 1), n);
    return {peeled, peeled + round_down(n - peeled, O.step)};
}

template <Order O>
using LaneRule = SumRule<O.lanes, fold::Halves>;

// The n >= 1 terms x[i] y[i] of one output.
template <Element D, Element A, Order O, class Vector>
struct Row {
    Index n;
    Vector x, y;
    Origins<D> origins;

    // sum + the terms.
    VTR_INLINE A added_to(A sum) const { return n <= 4 ? finish_short(sum + term(0)) : add_long(sum); }

    // The terms alone. A short row starts from its first term, not from +0, and so keeps the sign of a zero.
    VTR_INLINE A total() const { return n <= 4 ? finish_short(term(0)) : add_long(zero<A>); }

    // Whether a row of so many terms has the plain order, wherever it starts.
    static bool goes_one_by_one(Index length) {
        if (length <= 4) return !goes_in_pairs(length);
        return O.lanes == 1 || length < O.step;
    }

private:
    static bool goes_in_pairs(Index length) {
        return length == 4 && is_contiguous<Vector> && orders<D, A>.pairs_four_terms;
    }

    template <int Count, bool NewLine>
    VTR_INLINE Vec<A> terms(Cursor<Count, NewLine> at) const {
        return Factor<D, A>(load_as<A>(at, x)).times(at, y);
    }

    VTR_INLINE A term(Index i) const {
        if constexpr (is_complex<A>) {
            return terms(Cursor<1>{i})[0];
        } else {
            return A(load(element(x, i))) * A(load(element(y, i)));
        }
    }

    VTR_INLINE A add_one_by_one(A sum, Interval indices) const {
        if constexpr (is_complex<A>) {
            // g++ 12 would keep a sum of type A, or one whose parts are read one by one, in memory.
            Vec<A> total = Vec<A>::broadcast(sum);
            for (Index i = indices.first; i < indices.end; ++i) accumulate(total, terms(Cursor<1>{i}));
            total.template store<1>(&sum);
            return sum;
        } else {
            for (Index i = indices.first; i < indices.end; ++i) sum += term(i);
            return sum;
        }
    }

    // `sum` holds term 0.
    VTR_INLINE A finish_short(A sum) const {
        if (goes_in_pairs(n)) return (sum + term(2)) + (term(1) + term(3));
        return add_one_by_one(sum, {1, n});
    }

    VTR_INLINE A add_in_lanes(A sum) const {
        if constexpr (is_contiguous<Vector>) {
            return ordered_sum<A, LaneRule<O>>(n, [&](auto at) { return terms(at); }, sum);
        } else {
            // g++ 12 would leave the terms of strided vectors out of line.
            const auto term = [&](auto at) VTR_INLINE_LAMBDA { return std::array{terms(at)}; };
            return ordered_sums<A, LaneRule<O>, 1>(n, term, {sum})[0];
        }
    }

    VTR_INLINE A add_long(A sum) const {
        const Interval in_lanes = terms_in_lanes<O>(n, element(x, 0), element(y, 0), origins);
        sum = add_one_by_one(sum, {0, in_lanes.first});
        if (in_lanes.size() > 0) {
            const Row middle{in_lanes.size(), x + in_lanes.first, y + in_lanes.first, origins};
            sum = middle.add_in_lanes(sum);
        }
        return add_one_by_one(sum, {in_lanes.end, n});
    }
};

// The running sums of so many vectors of outputs, one output in each lane. Each output receives its terms
// one by one.
template <Element D, Element A, int Vectors>
struct SideBySide {
    static constexpr int lanes = Vec<A>::lanes;
    static constexpr int outputs = Vectors * lanes;

    std::array<Vec<A>, Vectors> sums = values_of<Vectors>([](auto) { return Vec<A>::zero(); });

    // Adds x y[m] to output m.
    template <class Vector>
    VTR_INLINE void add(const Factor<D, A>& x, Vector y) {
        unroll<Vectors>([&](int v)
                            VTR_INLINE_LAMBDA { accumulate(sums[v], x.times(Cursor<lanes>{v * lanes}, y)); });
    }

    VTR_INLINE void add(const SideBySide& others) {
        unroll<Vectors>([&](int v) VTR_INLINE_LAMBDA { sums[v] += others.sums[v]; });
    }

    VTR_INLINE std::array<A, outputs> values() const {
        return values_of<outputs>([&](int m) VTR_INLINE_LAMBDA { return sums[m / lanes][m % lanes]; });
    }

    VTR_INLINE void set_values(const std::array<A, outputs>& values) {
        unroll<Vectors>([&](int v) VTR_INLINE_LAMBDA {
            sums[v] = Vec<A>::gather([&](int lane) VTR_INLINE_LAMBDA { return &values[v * lanes + lane]; });
        });
    }

    // z[m] := output m, in ascending order.
    template <class Vector>
    VTR_INLINE void store(Vector z) const {
        unroll<Vectors>([&](int v) VTR_INLINE_LAMBDA { store_as<D>(Cursor<lanes>{v * lanes}, z, sums[v]); });
    }
};

template <Element D, Element A>
using GroupSums = SideBySide<D, A, group_size / Vec<A>::lanes>;

// One element of x as the factor of all lanes.
template <Element A, Element D>
VTR_INLINE Factor<D, A> factor_at(const D* x) {
    return Factor<D, A>(load_as<A>(Cursor<1>{0}, x));
}

// Rounds a finished sum to the precision of the data.
template <Element D, Element A>
VTR_INLINE void store_output(D* z, A sum) {
    store_as<D>(Cursor<1>{0}, z, Vec<A>::broadcast(sum));
}

}  // namespace vtr::conv
