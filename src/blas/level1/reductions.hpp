// From vectors to one number: dot products, sums of magnitudes, norms and the search for an extreme.
// Each sum names its order, one for contiguous vectors and one for strided ones.
#pragma once

#include "blas/level1/elementwise.hpp"
#include "common/ordered_sum.hpp"

namespace vtr::blas {

// The rule for vectors of kind X.
template <class X, class ContiguousRule, class StridedRule>
using RuleFor = std::conditional_t<is_contiguous<X>, ContiguousRule, StridedRule>;

template <RealElement R>
R dot(Index n, Strided<const R> x, Strided<const R> y) {
    const auto sum = [n]<class X>(X u, X v) {
        using InSingle =
            RuleFor<X, SumRule<8, fold::InOrder, Rest::in_lanes>, SumRule<2, fold::InOrder, Rest::in_lanes>>;
        using InDouble = RuleFor<X, SumRule<4, fold::Neighbours, Rest::in_lanes>,
                                 SumRule<4, fold::Neighbours, Rest::in_blocks>>;
        return ordered_sum<R, std::conditional_t<std::same_as<R, float>, InSingle, InDouble>>(
            n, [=](auto at) VTR_INLINE_LAMBDA { return at.load(u) * at.load(v); });
    };
    return n > 0 ? with_contiguous(n, always, sum, x, y) : 0;
}

// The sum of x y, or of conj(x) y. The four real sums of a complex dot product stay apart until the end.
template <ComplexElement C>
C dot(Index n, Strided<const C> x, Strided<const C> y, bool conjugate) {
    const auto sum = [=]<class X>(X u, X v) {
        if (!is_contiguous<X> && !takes_shortcuts<C>()) {
            return ordered_sum<C, RunningSum>(
                n, [=](auto at) { return conj_if(conjugate, at.load(u)) * at.load(v); });
        }
        using TwoLanes = SumRule<2, fold::InOrder, Rest::in_lanes>;
        using InSingle = RuleFor<X, SumRule<4, fold::Halves, Rest::in_blocks>, TwoLanes>;
        using Rule = std::conditional_t<std::same_as<C, Complex<float>>, InSingle, TwoLanes>;
        const auto sums = ordered_sums<C, Rule, 2>(
            n, [=](auto at) { return products_by_parts(in_register(at.load(u)), in_register(at.load(v))); });
        return join_sums(sums[0], sums[1], conjugate);
    };
    return n > 0 ? with_contiguous(n, takes_shortcuts<C>, sum, x, y) : zero<C>;
}

// start + x y in double precision, where the products of floats are exact.
inline double dot_in_double(Index n, double start, Strided<const float> x, Strided<const float> y) {
    const auto sum = [=](auto u, auto v) {
        const auto term = [=](auto at)
                              VTR_INLINE_LAMBDA { return to_double(at.load(u)) * to_double(at.load(v)); };
        if (n < 8 || x.step == 0 || y.step == 0) return ordered_sum<double, RunningSum>(n, term, start);
        return ordered_sum<double, SumRule<4, fold::Halves, Rest::after_fold, 8>>(n, term, start);
    };
    return with_unit_steps(sum, x, y);
}

// The sum of the magnitudes.
template <RealElement R>
R asum(Index n, Strided<const R> x) {
    const auto sum = [n]<class X>(X u) {
        using InSingle =
            RuleFor<X, SumRule<16, fold::Accumulators<4, fold::InOrder, fold::Neighbours>, Rest::in_blocks>,
                    RunningSum>;
        using InDouble = SumRule<is_contiguous<X> ? 8 : 4,
                                 fold::Accumulators<2, fold::Neighbours, fold::Neighbours>, Rest::in_blocks>;
        return ordered_sum<R, std::conditional_t<std::same_as<R, float>, InSingle, InDouble>>(
            n, [=](auto at) { return abs_parts(at.load(u)); });
    };
    return n > 0 ? with_contiguous(n, always, sum, x) : 0;
}

template <ComplexElement C>
RealOf<C> asum(Index n, Strided<const C> x) {
    using R = RealOf<C>;
    if (x.step == 1) return asum<R>(2 * n, {as_reals(x.first), 1});

    // Even and odd elements have sums of their own. Only the odd ones add their two parts first.
    const auto add_parts = [](R sum, C z) { return (sum + magnitude(z.re)) + magnitude(z.im); };
    R even = 0;
    R odd = 0;
    Index i = 0;
    for (; i + 2 <= n; i += 2) {
        even = add_parts(even, x[i]);
        odd += magnitude(x[i + 1]);
    }
    return i < n ? add_parts(even + odd, x[i]) : even + odd;
}

// The Euclidean norm. The squares of floats neither overflow nor underflow in double precision.
template <Element T>
float nrm2(Index n, Strided<const T> x)
    requires std::same_as<RealOf<T>, float>
{
    const auto sum_of_squares = [n]<class X>(X u) -> double {
        const auto squares = [](auto v) { return to_double(v) * to_double(v); };
        if constexpr (is_contiguous<X>) {
            using Rule =
                SumRule<16, fold::Accumulators<2, fold::Neighbours, fold::Neighbours>, Rest::in_blocks>;
            return ordered_sum<double, Rule>(n * parts_of<T>,
                                             [=](auto at) { return squares(at.load(as_reals(u))); });
        } else {
            using Sum = std::conditional_t<is_complex<T>, Complex<double>, double>;
            return magnitude(ordered_sum<Sum, SumRule<4, fold::Neighbours, Rest::in_blocks>>(
                n, [=](auto at) { return squares(at.load(u)).template as<Sum>(); }));
        }
    };
    return n > 0 ? std::sqrt(with_contiguous(n, always, sum_of_squares, x)) : 0;
}

// A sum of squares that is kept relative to the largest magnitude so far, so that it cannot overflow.
class ScaledSquares {
public:
    VTR_INLINE void add(double value) {
        const double size = magnitude(value);
        if (size > scale_) {
            const double ratio = scale_ / size;
            sum_ = sum_ * ratio * ratio + 1;
            scale_ = size;
        } else if (size != 0) {
            const double ratio = size / scale_;
            sum_ += ratio * ratio;
        }
    }

    // The same for two values in turn. While the scale stays, their quotients take one instruction.
    VTR_INLINE void add(Vec<double> pair) {
        const Vec<double> sizes = abs_parts(pair);
        if (scale_ > 0 && sizes[0] <= scale_ && sizes[1] <= scale_) [[likely]] {
            const Vec<double> ratios = sizes / Divisor(scale_);
            const Vec<double> squares = ratios * ratios;
            sum_ = (sum_ + squares[0]) + squares[1];
        } else {
            add(pair[0]);
            add(pair[1]);
        }
    }

    double root() const { return scale_ * std::sqrt(sum_); }

private:
    double scale_ = 0;
    double sum_ = 1;
};

// Doubles are taken in the order of their addresses, whatever the sign of the step.
template <Element T>
double nrm2(Index n, Strided<const T> x)
    requires std::same_as<RealOf<T>, double>
{
    if (x.step < 0 && n > 0) x = {x.at(n - 1), -x.step};
    ScaledSquares squares;
    for_each_vector<T, 1>(n, [&]<int Count>(Cursor<Count> at) {
        const Vec<double> reals = at.load(x).template as<double>();
        if constexpr (Count * parts_of<T> == 2) {
            squares.add(reals);
        } else {
            squares.add(reals[0]);
        }
    });
    return squares.root();
}

// In each lane the extreme of `record` and of some of the magnitudes of Count contiguous elements. A NaN
// among the elements is passed over.
template <Extreme Wanted, int Count, Element T>
VTR_INLINE Vec<RealOf<T>> extremes_by_lane(const T* x, RealOf<T> record) {
    using R = RealOf<T>;
    constexpr int lanes = Vec<T>::lanes;
    const auto better = [](Vec<R> a, Vec<R> b) VTR_INLINE_LAMBDA { return extreme<Wanted>(a, b); };

    std::array<Vec<R>, 4> so_far;
    unroll<4>([&](int s) VTR_INLINE_LAMBDA { so_far[s] = Vec<R>::broadcast(record); });
    unroll<Count / lanes>([&](int v) VTR_INLINE_LAMBDA {
        Vec<T> sizes = abs_parts(Vec<T>::load(x + v * lanes));
        if constexpr (is_complex<T>) sizes += swap_parts(sizes);
        so_far[v % 4] = better(sizes.template as<R>(), so_far[v % 4]);
    });
    return better(better(so_far[0], so_far[1]), better(so_far[2], so_far[3]));
}

// The first position, from 1, of the largest or the smallest magnitude. Whole chunks are only asked for
// their extreme, a vector at a time; the one that has the record is searched afterwards.
template <Extreme Wanted, Element T>
Index find_extreme(Index n, Strided<const T> x) {
    using R = RealOf<T>;
    constexpr int chunk = 32 * Vec<T>::lanes;
    if (n < 1 || x.step < 1) return 0;
    if (n == 1) return 1;

    R record = magnitude(x[0]);
    Index best = 0;
    const auto offer = [&](R size, Index position) {
        if (Wanted == Extreme::largest ? size > record : size < record) {
            record = size;
            best = position;
        }
    };

    Index i = 0;
    for (; x.step == 1 && i + chunk <= n; i += chunk) {
        const Vec<R> extremes = extremes_by_lane<Wanted, chunk>(x.first + i, record);
        unroll<Vec<R>::lanes>([&](int lane) VTR_INLINE_LAMBDA { offer(extremes[lane], i); });
    }
    while (!std::isnan(record) && magnitude(x[best]) != record) ++best;
    for (; i < n; ++i) offer(magnitude(x[i]), i);
    return best + 1;
}

}  // namespace vtr::blas
