// Triangular products and solves, in place. The direction of the walk is all that makes that work: a product
// reaches each element of x while it is still an input, a solve once it is solved. The two are otherwise so
// alike that they are one algorithm here.
//
// With op N the columns of A are added to x. Else they are rows of op(A) and form dot products with it.
#pragma once

#include "blas/level1/reductions.hpp"
#include "blas/level2/level2.hpp"
#include "blas/level2/sweep.hpp"
#include "blas/level2/walk.hpp"

namespace vtr::blas {

struct Multiply {
    static constexpr auto& by_columns = variant::product_by_columns;
    static constexpr auto& by_sums = variant::product_by_sums;
    static constexpr Spelling plain_order = "y123,y23,y3,y";
};
struct Solve {
    static constexpr auto& by_columns = variant::solve_by_columns;
    static constexpr auto& by_sums = variant::solve_by_sums;
    static constexpr Spelling plain_order = "y,y0,y01,y012";
};

template <class Task, Element T>
struct InPlace {
    static constexpr bool solves = std::same_as<Task, Solve>;

    Triangle<T> a;

    void run(Strided<T> x) const {
        if (a.stored.storage == Storage::dense) return in_blocks(x);
        if constexpr (is_complex<T>) {
            if (a.stored.storage == Storage::band && suits_level_1()) return column_by_column(x);
        }
        in_groups(x);
    }

private:
    bool from_left() const { return a.is_upper() != solves; }
    bool conjugated() const { return a.op == Op::conjugate_transpose; }

    VTR_INLINE T with_diagonal(Index j, T value) const {
        if (a.diag == Diag::unit) return value;
        const T diagonal = conj_if(conjugated(), a.stored(j, j));
        return solves ? quotient(value, diagonal) : diagonal * value;
    }

    // The rectangle that shares its columns with a diagonal block is a general product. That reads the
    // block's part of x if op is N, else it writes it.
    void in_blocks(Strided<T> x) const {
        constexpr Index block_size = !solves && sizeof(T) == 8 ? 64 : 32;
        const Matrix<const T> matrix{a.stored.data, a.stored.step};
        const bool rectangle_first = (a.op == Op::none) != solves;
        for (Walk walk{{0, a.n}, from_left()}; walk.columns.size() > 0;) {
            const Interval own = walk.take(std::min(block_size, walk.columns.size())).columns,
                           rest = beside(a.uplo, own, {0, a.n});
            const auto diagonal_block =
                Columns<const T>::triangle(a.uplo, own.size(), matrix.block(own.first, own.first));
            const InPlace block{{a.uplo, a.op, a.diag, own.size(), diagonal_block}};

            if (!rectangle_first) block.in_groups(x + own.first);
            general_product<T, T>(
                a.op, own.size(), from_real<T>(solves ? -1 : 1),
                Columns<const T>::dense(rest.size(), own.size(), matrix.block(rest.first, own.first)),
                x + (a.op == Op::none ? own : rest).first, one<T>, x + (a.op == Op::none ? rest : own).first);
            if (rectangle_first) block.in_groups(x + own.first);
        }
    }

    void in_groups(Strided<T> x) const {
        for_each_region(a.stored, a.n, from_left(), [&](Walk whole, unsigned region) {
            const unsigned flags = region | variant::of(a.uplo) | variant::of(a.op) | variant::of(a.diag);
            const auto by_columns = [&]<class X>(auto order, Walk walk, X v) {
                go(Sweep<order.value, T, X, Absent>{a.stored, v, {}}, walk, v);
            };
            const auto by_sums = [&]<class X>(auto order, Walk walk, X v) {
                go(Sweep<order.value, T, Absent, X>{a.stored, {}, v, {conjugated(), solves}}, walk, v);
            };
            if (a.op == Op::none) {
                in_order<Task::by_columns, T>(whole, flags, widest_group(a.stored), by_columns, x);
            } else {
                in_order<Task::by_sums, T>(whole, flags, widest_group(a.stored), by_sums, x);
            }
        });
    }

    template <Order O, class Y, class X>
    [[gnu::noinline]] VTR_FLATTEN void go(Sweep<O, T, Y, X> sweep, const Walk walk, auto x) const {
        const InPlace self = *this;  // a copy that no store into x can seem to change
        for (Index step = 0; step < walk.columns.size(); step += O.columns) {
            if constexpr (O.columns == 1 && O.later != O.first) {
                if (step % 2 == 1) {
                    self.group(
                        Sweep<Order{.first = O.later}, T, Y, X>{sweep.a, sweep.y, sweep.x, sweep.signs},
                        walk.column(step), walk.direction(), x);
                    continue;
                }
            }
            self.group(sweep, walk.column(step), walk.direction(), x);
        }
    }

    // The columns j, j + direction, ...: their own triangle, and the rows beside it.
    template <Order O, class Y, class X>
    VTR_INLINE void group(Sweep<O, T, Y, X> sweep, Index j, Index direction, auto x) const {
        constexpr int count = O.columns;
        constexpr Spelling own = O.own.view().empty() ? Task::plain_order : O.own;
        const auto column = [=](int c) { return j + c * direction; };
        const auto entry = [&](Index i, Index k) {
            return sweep.sums ? conj_if(conjugated(), a.stored(k, i)) : a.stored(i, k);
        };
        sweep.a.all_rows =
            beside(a.uplo, {std::min(j, column(count - 1)), std::max(j, column(count - 1)) + 1}, {0, a.n});

        auto values = values_of<count>([&](int c) { return load(element(x, column(c))); });
        const auto inputs = values;
        if constexpr (solves && sweep.sums) sweep(j, direction, inputs, values);
        unroll<count>([&](auto r) {
            values[r] = spelled_sum<own.of(count, r)>([&](char letter) {
                if (letter == 'y') return solves ? values[r] : with_diagonal(column(r), values[r]);
                const int c = letter - '0';
                const T term = entry(column(r), column(c)) * values[c];
                return solves ? -term : term;
            });
            if (solves) values[r] = with_diagonal(column(r), values[r]);
        });
        if constexpr (!solves && sweep.sums) sweep(j, direction, inputs, values);
        unroll<count>([&](int c) { store(element(x, column(c)), values[c]); });
        if constexpr (sweep.updates)
            sweep(j, direction, solves ? values_of<count>([&](int c) { return -values[c]; }) : inputs,
                  values);
    }

    // Complex bands of a middle size take the dot product and the update of level 1, with their orders.
    bool suits_level_1() const {
        constexpr bool single = sizeof(T) == 8;
        const bool late_start = single && a.op == Op::none && (solves || a.uplo == Uplo::upper);
        const bool very_large = (single || solves) && a.n > 1000 && a.stored.above + a.stored.below > 500;
        return a.n >= (late_start ? 256 : 64) && !very_large;
    }

    VTR_FLATTEN void column_by_column(Strided<T> x) const {
        const Walk walk{{0, a.n}, from_left()};
        const auto off_diagonal = a.stored.half(a.uplo, 1);
        for (Index step = 0; step < a.n; ++step) {
            const Index j = walk.column(step);
            const Interval rows = off_diagonal.rows(j);
            const Strided<const T> column{a.stored.column(j) + rows.first, 1};
            const Index ahead = look_ahead(a.stored, j, walk.direction(), 1);
            for (Index i = 0; i < rows.size(); i += 64 / sizeof(T))
                __builtin_prefetch(column.at(ahead + i * walk.direction()));

            const T input = x[j];
            if (a.op == Op::none) {
                x.set(j, with_diagonal(j, input));
                const T factor = solves ? zero<T> - x[j] : input;
                with_unit_steps([&](auto from, auto to) { add_multiple(rows.size(), factor, from, to); },
                                column, x + rows.first);
            } else {
                const T sum = dot<T>(rows.size(), column, x + rows.first, conjugated());
                x.set(j, solves ? with_diagonal(j, input - sum) : with_diagonal(j, input) + sum);
            }
        }
    }
};

}  // namespace vtr::blas
