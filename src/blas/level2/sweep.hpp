// The one inner loop of all products and solves: a pass down a few neighbouring columns, which adds
// multiples of them to a vector, forms their dot products with another, or does both at once.
//
//     x . . .     In a band or a triangle the columns begin and end at different rows. The rows that
//     x x . .     all of them have (#) are taken a vector at a time, each element of the vectors loaded
//     # # # #     once for all columns; the ragged ends (x) one element at a time.
//     # # # #
//     . x x x
#pragma once

#include "common/ordered_sum.hpp"

namespace vtr::blas {

// In place of the vector of a half that is not wanted.
struct Absent {};

// A column's dot product. In double precision its two lanes are scaled before they meet.
template <Element T>
struct ColumnSum {
    T even, odd;

    T total() const { return even + odd; }
    T times(T alpha) const { return std::same_as<T, double> ? alpha * even + alpha * odd : alpha * total(); }
};

// y and x are pointers, Strided or Absent. The matrix is of type T or real.
template <Element T, Element A, class Y, class X>
struct Sweep {
    static constexpr bool updates = !std::same_as<Y, Absent>, sums = !std::same_as<X, Absent>;
    // As many columns as there are registers for.
    static constexpr int widest = is_complex<A> && updates && sums ? 2 : 4;

    Columns<const A> a;
    Y y;
    X x;
    bool conjugate = false;  // the matrix, in the dot products

    // For c < Count: y += factors[c] (column j + c), in the order of c; returns (column j + c) . x.
    template <size_t Count>
    VTR_INLINE std::array<ColumnSum<T>, Count> operator()(Index j,
                                                          const std::array<T, Count>& factors) const {
        std::array<const A*, Count> columns;
        unroll<Count>([&](int c) VTR_INLINE_LAMBDA { columns[c] = a.column(j + c); });
        const Index first = a.rows(j + Count - 1).first;
        const Rows shared{first, std::max(first, a.rows(j).end)};
        auto result = shared_rows(shared, columns, factors);

        if (a.rows(j).first == shared.first && a.rows(j + Count - 1).end == shared.end) return result;
        unroll<Count>([&](int c) VTR_INLINE_LAMBDA {
            const Rows own = a.rows(j + c);
            ragged_rows({own.first, std::min(own.end, shared.first)}, columns[c], factors[c], result[c].even);
            ragged_rows({shared.end, own.end}, columns[c], factors[c], result[c].even);
        });
        return result;
    }

private:
    VTR_INLINE void ragged_rows(Rows rows, const A* column, T factor, T& sum) const {
        for (Index i = rows.first; i < rows.end; ++i) {
            const A value = load(column + i);
            if constexpr (updates) store(element(y, i), load(element(y, i)) + value * factor);
            if constexpr (sums) sum += conj_if(conjugate, value) * load(element(x, i));
        }
    }

    template <size_t Count>
    VTR_INLINE auto shared_rows(Rows rows, std::array<const A*, Count> columns,
                                const std::array<T, Count>& factors) const {
        std::array<Vec<T>, Count> multiples;
        unroll<Count>([&](int c) VTR_INLINE_LAMBDA { multiples[c] = Vec<T>::broadcast(factors[c]); });

        // Does the update at a cursor, and returns the terms of the sums. Those of a complex matrix come
        // in two halves.
        const auto visit = [=, *this](auto at) VTR_INLINE_LAMBDA {
            at.index += rows.first;
            std::array<Vec<T>, Count * parts_of<A>> terms;
            Vec<T> y_here, x_here;
            if constexpr (updates) y_here = at.load(y);
            if constexpr (sums) x_here = in_register(at.load(x));
            unroll<Count>([&](int c) VTR_INLINE_LAMBDA {
                Vec<A> values = at.load(columns[c]);
                if (is_complex<A> || (updates && sums)) values = in_register(values);  // used twice
                if constexpr (updates) y_here += values * multiples[c];
                if constexpr (sums && is_complex<A>) {
                    const auto halves = products_by_parts(x_here, values);
                    terms[2 * c] = halves[0], terms[2 * c + 1] = halves[1];
                } else if constexpr (sums) {
                    terms[c] = values * x_here;
                }
            });
            if constexpr (updates) at.store(y, y_here);
            if constexpr (sums) return terms;
        };

        std::array<ColumnSum<T>, Count> result;
        if constexpr (!sums) {
            for_each_vector<T>(rows.size(), visit);
            unroll<Count>([&](int c) VTR_INLINE_LAMBDA { result[c] = {}; });
        } else if constexpr (std::same_as<T, float>) {
            const auto folded = ordered_sums<T, SumRule<4, fold::Halves>, Count>(rows.size(), visit);
            unroll<Count>([&](int c) VTR_INLINE_LAMBDA { result[c] = {folded[c], 0}; });
        } else {
            constexpr int lanes = Vec<T>::lanes;
            using Rule = SumRule<lanes, fold::Apart, Rest::in_lanes>;
            const auto apart = ordered_sums<T, Rule, Count * parts_of<A>>(rows.size(), visit);
            const auto lane = [&](int c, int l) VTR_INLINE_LAMBDA {
                if constexpr (is_complex<A>) {
                    return conj_if(conjugate, join_sums(apart[2 * c][l], apart[2 * c + 1][l], conjugate));
                } else {
                    return apart[c][l];
                }
            };
            unroll<Count>([&](int c) VTR_INLINE_LAMBDA {
                result[c] = {lane(c, 0), lanes == 2 ? lane(c, lanes - 1) : zero<T>};
            });
        }
        return result;
    }
};

// body(j, Constant<count>) for groups of Widest columns and then single ones, which together are the
// columns 0 to n - 1, from the left or from the right.
template <int Widest>
VTR_INLINE void for_each_group(Index n, bool from_left, auto body) {
    Index done = 0;
    for (; done + Widest <= n; done += Widest) body(from_left ? done : n - done - Widest, Constant<Widest>{});
    for (; done < n; ++done) body(from_left ? done : n - done - 1, Constant<1>{});
}

// {value(0), ..., value(Count - 1)}
template <int Count>
VTR_INLINE auto values_of(auto value) {
    std::array<decltype(value(0)), Count> all;
    unroll<Count>([&](int c) VTR_INLINE_LAMBDA { all[c] = value(c); });
    return all;
}

}  // namespace vtr::blas
