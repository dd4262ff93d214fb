// The rank-2k update of a panel, C -= A B^H + B A^H (syr2k_nb, her2k_nb). Column l of A and B is called term
// l. It gives element (i, j) two products, A(i, l) conj(B(j, l)) and B(i, l) conj(A(j, l)).
//
// Every product is subtracted from the element itself, so the matrix product, whose sums start at zero,
// cannot serve. The plan is the same, though: a tile of C stays in registers while the terms go by. The
// second factors depend only on the column, and are broadcast once into a table for each group of columns.
#pragma once

#include "lapack/panels/panel.hpp"
#include "lapack/triangle_updates.hpp"

namespace vtr::lapack {

// The order of the products, where a2 is that of term 2 whose first factor is from A.
enum class ProductOrder {
    term_by_term,  // a0 b0 a1 b1 a2 b2 ...
    in_fours,      // a3 a2 a1 a0 b3 b2 b1 b0 a7 ...; the last k mod 4 terms go term by term
};

// `count` columns of A and of B.
template <Element T>
struct Terms {
    Index count;
    Matrix<const T> a, b;
};

// The terms in one table: a multiple of four, and few enough that the table and the cache lines of A and B
// that a tile touches fit the first-level cache.
inline constexpr Index terms_per_table = 32;

// The update of Count neighbouring columns with at most `terms_per_table` terms.
template <Element T, int Count, ProductOrder Order>
class GroupUpdate {
public:
    VTR_INLINE GroupUpdate(const Terms<T>& terms, Index first_column) : terms_(terms) {
        for (Index l = 0; l < terms.count; ++l) {
            unroll<Count>([&](int c) VTR_INLINE_LAMBDA {
                const Cursor<1> row{first_column + c};
                factors_of_a_[l][c] = Multiplier<T>(conj(row.load(terms.b.column(l))));
                factors_of_b_[l][c] = Multiplier<T>(conj(row.load(terms.a.column(l))));
            });
        }
    }

    // Updates some rows of the group's columns. c holds just those: its row 0 is `rows.first`.
    [[gnu::noinline]] VTR_FLATTEN void update_rows(Interval rows, Matrix<T> c) const {
        constexpr int lanes = Vec<T>::lanes;
        constexpr int most_vectors = Count == 4 ? 2 : 4;
        for_each_group<most_vectors * lanes>(rows, [&](auto height, Index i) VTR_INLINE_LAMBDA {
            constexpr int per_vector = std::min<int>(height, lanes);
            update_tile<height / per_vector, per_vector>(i, c.block(i - rows.first, 0));
        });
    }

private:
    using Factors = std::array<Multiplier<T>, Count>;

    // The tile c has Vectors times Lanes rows, and belongs to the rows of A and B from `first_row` on.
    template <int Vectors, int Lanes>
    VTR_INLINE void update_tile(Index first_row, Matrix<T> c) const {
        const auto rows_of = [](int v) { return Cursor<Lanes>{v * Lanes}; };
        const Matrix<const T> a = terms_.a.block(first_row, 0);
        const Matrix<const T> b = terms_.b.block(first_row, 0);

        Vec<T> tile[Count][Vectors];
        const auto for_each_in_tile = [](auto body) {
            unroll<Count * Vectors>([&](int place) { body(place / Vectors, place % Vectors); });
        };
        for_each_in_tile([&](int j, int v) { tile[j][v] = rows_of(v).load(c.column(j)); });

        const auto subtract_products = [&](const T* column, const Factors& factors) {
            const auto x = values_of<Vectors>([&](int v) { return in_register(rows_of(v).load(column)); });
            for_each_in_tile([&](int j, int v) { deduct(tile[j][v], factors[j] * x[v]); });
        };
        Index l = 0;
        if constexpr (Order == ProductOrder::in_fours) {
            for (; l + 4 <= terms_.count; l += 4) {
                unroll<4>([&](int t) { subtract_products(a.column(l + 3 - t), factors_of_a_[l + 3 - t]); });
                unroll<4>([&](int t) { subtract_products(b.column(l + 3 - t), factors_of_b_[l + 3 - t]); });
            }
        }
        for (; l < terms_.count; ++l) {
            subtract_products(a.column(l), factors_of_a_[l]);
            subtract_products(b.column(l), factors_of_b_[l]);
        }

        for_each_in_tile([&](int j, int v) { rows_of(v).store(c.column(j), tile[j][v]); });
    }

    const Terms<T> terms_;
    Factors factors_of_a_[terms_per_table];
    Factors factors_of_b_[terms_per_table];
};

// Element (j, j) after the update, taken term by term. The two products of a term are conjugates there, so a
// real element stays real, which it would not in fours.
template <Element T>
T updated_diagonal_element(T value, const Terms<T>& terms, Index j) {
    for (Index l = 0; l < terms.count; ++l) {
        value -= terms.a(j, l) * conj(terms.b(j, l));
        value -= terms.b(j, l) * conj(terms.a(j, l));
    }
    return value;
}

// Updates the Count columns from column j on. Their own triangle is updated as a whole square, in a copy.
template <int Count, ProductOrder Order, Element T>
void update_column_group(const Panel& panel, Index j, const Terms<T>& terms, Matrix<T> c) {
    const GroupUpdate<T, Count, Order> update(terms, j);
    const Interval own_rows{j, j + Count};

    T copy[Count * Count] = {};
    const Matrix<T> square{copy, Count};
    const Matrix<T> own = c.block(j, j);
    for_each_in_triangle<Count>(panel.uplo, [&](int r, int s) { square.set(r, s, own(r, s)); });
    update.update_rows(own_rows, square);
    if constexpr (Order == ProductOrder::in_fours) {
        for (int r = 0; r < Count; ++r) square.set(r, r, updated_diagonal_element(own(r, r), terms, j + r));
    }
    for_each_in_triangle<Count>(panel.uplo, [&](int r, int s) { own.set(r, s, square(r, s)); });

    const Interval shared_rows = beside(panel.uplo, own_rows, panel.rows());
    update.update_rows(shared_rows, c.block(shared_rows.first, j));
}

template <ProductOrder Order, Element T>
void subtract_from_columns(const Panel& panel, Interval columns, const Terms<T>& terms, Matrix<T> c) {
    for_each_block(terms.count, terms_per_table, [&](Index first, Index count) {
        const Terms<T> some{count, terms.a.block(0, first), terms.b.block(0, first)};
        for_each_group<4>(columns,
                          [&](auto width, Index j) { update_column_group<width, Order>(panel, j, some, c); });
    });
}

// C -= A B^H + B A^H in the panel. Only the upper form in double complex has an order of its own.
template <Element T>
void subtract_rank_2k(const Panel& panel, const Terms<T>& terms, Matrix<T> c) {
    if constexpr (std::same_as<T, Complex<double>>) {
        if (panel.uplo == Uplo::upper) {
            subtract_from_columns<ProductOrder::term_by_term>(panel, panel.unpaired_upper_column(), terms, c);
            subtract_from_columns<ProductOrder::in_fours>(panel, panel.paired_upper_columns(), terms, c);
            return;
        }
    }
    subtract_from_columns<ProductOrder::term_by_term>(panel, panel.columns(), terms, c);
}

}  // namespace vtr::lapack
