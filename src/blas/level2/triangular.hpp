// What triangular products and solves share. Both work in place, and the direction of the walk is all that
// makes that work: a product reaches each element of x while it is still an input, a solve once it is solved.
//
// Both come in two forms. With op N they go *by columns*, which are added to x. Else the stored columns are
// the rows of op(A), and they go *by dots*, the dot products of those rows with x.
#pragma once

#include "blas/level2/level2.hpp"
#include "blas/level2/orders.hpp"
#include "blas/level2/sweep.hpp"
#include "blas/level2/walk.hpp"

namespace vtr::blas {

// A group of columns of a triangle: its diagonal block, and the rows beside that. Rows and columns of the
// block are numbered from 0 in the direction of the walk.
template <Order O, Element T>
struct TriangleGroup {
    using Values = std::array<T, O.columns>;

    const Triangle<T>& a;
    Index first;
    Index direction;

    VTR_INLINE Index index(int r) const { return first + r * direction; }

    // Element (r, c) of the block of A, and of op(A) for an op that transposes.
    VTR_INLINE T stored(int r, int c) const { return a.stored(index(r), index(c)); }
    VTR_INLINE T transposed(int r, int c) const { return conj_if(a.conjugated(), stored(c, r)); }

    // The elements of x that belong to the block.
    template <class X>
    VTR_INLINE Values load_from(X x) const {
        return values_of<O.columns>([&](int r) { return load(element(x, index(r))); });
    }
    template <class X>
    VTR_INLINE void store_to(X x, const Values& values) const {
        unroll<O.columns>([&](int r) { store(element(x, index(r)), values[r]); });
    }

    VTR_INLINE Sweep<O, T> beside_block() const {
        const Index last = index(O.columns - 1);
        const Interval block{std::min(first, last), std::max(first, last) + 1};
        return {a.stored.only(beside(a.uplo, block, {0, a.n})), first, direction};
    }
};

// A Form is one of the four algorithms. It has a `table` of orders, and `apply(group, x)` does its work for
// one TriangleGroup. This applies it to the columns of a walk, which must fill whole groups.
template <class Form, Order O, Element T, class X>
[[gnu::noinline]] VTR_FLATTEN void apply_to_groups(const Triangle<T>& triangle, const Walk& walk, X x) {
    const Triangle<T> a = triangle;  // a copy that no store into x can seem to change
    const Index first = walk.column(0);
    const Index direction = walk.direction();
    const Index size = walk.size();
    for (Index step = 0; step < size; step += O.columns) {
        const Index j = opaque(first + step * direction);
        if constexpr (O.columns == 1 && O.later_stripes != O.stripes) {
            if (step % 2 == 1) {
                Form::apply(TriangleGroup<Order{.stripes = O.later_stripes}, T>{a, j, direction}, x);
                continue;
            }
        }
        Form::apply(TriangleGroup<O, T>{a, j, direction}, x);
    }
}

// Applies a Form to a whole triangle.
template <class Form, Element T>
void apply_to_triangle(const Triangle<T>& a, From from, Strided<T> x) {
    const variant::Flags letters = variant::of(a.uplo) | variant::of(a.op) | variant::of(a.diag);
    const auto apply_to_part = [&](auto order, const Walk& part, auto vector) {
        apply_to_groups<Form, order.value>(a, part, vector);
    };
    for_each_region(a.stored, a.n, from, [&](const Walk& walk, variant::Flags region) {
        in_order<Form::table, T>(walk, letters | region, widest_group(a.stored), apply_to_part, x);
    });
}

// Some columns of a large dense triangle: a small triangle on the diagonal, and a rectangle beside it that
// goes to the general product.
template <Element T>
struct Panel {
    const Triangle<T>& a;
    Interval columns;

    Matrix<const T> whole() const { return {a.stored.data, a.stored.step}; }

    Triangle<T> triangle() const {
        return Triangle<T>::dense(a.uplo, a.op, a.diag, columns.size(),
                                  whole().block(columns.first, columns.first));
    }

    // x += alpha op(rectangle) x. With op N that reads the panel's own part of x, else it writes it.
    void add_rectangle(T alpha, Strided<T> x) const {
        const Interval rows = beside(a.uplo, columns, {0, a.n});
        if (rows.size() == 0) return;
        const Interval source = a.op == Op::none ? columns : rows;
        const Interval target = a.op == Op::none ? rows : columns;
        add_dense_product<T, T>(a.op, rows.size(), columns.size(), alpha,
                                whole().block(rows.first, columns.first), x + source.first, x + target.first);
    }
};

// body(panel) for panels of at most `width` columns.
template <Element T, class Body>
VTR_INLINE void for_each_panel(const Triangle<T>& a, From from, Index width, Body body) {
    const Walk walk{{0, a.n}, from};
    for_each_block(a.n, width,
                   [&](Index start, Index count) { body(Panel<T>{a, walk.part(start, count).columns}); });
}

// Complex bands of a middle size go one column at a time through the dot product and the update of level 1,
// and so have the orders of those. This is the size from which a band counts as too large for that.
template <Element T>
bool is_very_large_band(const Triangle<T>& a) {
    return a.n > 1000 && a.stored.above + a.stored.below > 500;
}

// body(j, rows, elements) for each column j of a band, with its rows off the diagonal and their elements.
template <Element T, class Body>
VTR_INLINE void for_each_band_column(const Triangle<T>& a, From from, Body body) {
    constexpr Index cache_line = 64 / sizeof(T);
    const Walk walk{{0, a.n}, from};
    const Columns<const T> off_diagonal = a.stored.half(a.uplo, 1);
    for (Index step = 0; step < a.n; ++step) {
        const Index j = walk.column(step);
        const Interval rows = off_diagonal.rows(j);
        const Strided<const T> elements{a.stored.column(j) + rows.first, 1};
        const Index ahead = Group<T, 1>::prefetch_distance(a.stored, j, walk.direction());
        for (Index i = 0; i < rows.size(); i += cache_line) {
            __builtin_prefetch(elements.at(ahead + i * walk.direction()));
        }
        body(j, rows, elements);
    }
}

// x += factor column with the roundings of level 1, whatever the factor is.
template <Element T>
VTR_INLINE void add_band_column(Index n, T factor, Strided<const T> column, Strided<T> x) {
    with_unit_steps([&](auto from, auto to) { add_multiple(n, factor, from, to); }, column, x);
}

}  // namespace vtr::blas
