// Operands for the routines on block storage, in the layouts of both bases.
#pragma once

#include "names.hpp"
#include "support/products.hpp"

namespace vtr::test {

// On both sides of every order at which a kernel changes its way.
inline constexpr Index block_orders[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 15, 19};

// The block columns of each block row.
using Pattern = std::vector<std::vector<Index>>;

// A BSR matrix whose positions count from 7. With gaps, an unused block lies behind every block row.
template <Element T, class I>
struct BlockMatrix {
    enum class Rows { with_gaps, without_gaps };

    Index base;
    I m, lb;
    std::vector<T> val;
    std::vector<I> indx, pntrb, pntre;

    // The entry in row i and column j of the whole matrix is value_at(i, j).
    BlockMatrix(Index index_base, Index order, const Pattern& pattern, auto value_at,
                Rows rows = Rows::with_gaps)
        : base(index_base), m(pattern.size()), lb(order) {
        for (Index i = 0; i < m; ++i) {
            pntrb.push_back(7 + indx.size());
            for (const Index j : pattern[i]) {
                indx.push_back(j + base);
                for (Index k = 0; k < lb * lb; ++k) {
                    const Index r = base == 0 ? k / lb : k % lb, c = base == 0 ? k % lb : k / lb;
                    val.push_back(value_at(i * lb + r, j * lb + c));
                }
            }
            pntre.push_back(7 + indx.size());
            if (rows == Rows::with_gaps && i + 1 < m) {
                indx.push_back(i + base);
                val.insert(val.end(), lb * lb, poison<T>);
            }
        }
        if (rows == Rows::without_gaps) pntrb.push_back(pntre.back());
    }

    Interval row(Index i) const { return {pntrb[i] - 7, pntre[i] - 7}; }
    Index column(Index p) const { return indx[p] - base; }
    T entry(Index p, Index r, Index c) const {
        return val[p * lb * lb + (base == 0 ? r * lb + c : c * lb + r)];
    }

    // Of the whole matrix; a block stored twice counts twice.
    Wide operator()(Index i, Index j) const {
        Wide sum = 0;
        for (Index p = row(i / lb).first; p < row(i / lb).end; ++p) {
            if (column(p) == j / lb) sum += widen(entry(p, i % lb, j % lb));
        }
        return sum;
    }

    // Calls the routine with the four arrays between the other arguments, each ending at a guard page.
    void pass_to(const std::string& pattern, std::vector<const void*> before,
                 std::vector<const void*> after) const {
        const auto values = guarded(val, 1);
        const auto columns = guarded(indx), starts = guarded(pntrb), ends = guarded(pntre);
        before.insert(before.end(), {values.data(), columns.data(), starts.data(), ends.data()});
        before.insert(before.end(), after.begin(), after.end());
        call(find_function(full_name<T, I>(pattern)), before);
    }
};

// Random dense columns: row-major in base 0, unless there is only one.
template <Element T, class I>
struct DenseMatrix {
    I n;
    bool row_major;
    TestMatrix<T> stored;
    I ld = stored.ld;

    DenseMatrix(Index base, Index rows, Index columns, Random& random, Index spare = 3)
        : n(columns),
          row_major(base == 0 && columns > 1),
          stored(
              row_major ? columns : rows, row_major ? rows : columns,
              [&](Index, Index) { return random.value<T>(); }, 1, spare) {}

    T* data() const { return stored.data(); }
    const I* leading_dimension() const { return n == 1 ? nullptr : &ld; }
    T operator()(Index i, Index j) const { return row_major ? stored(j, i) : stored(i, j); }
    void set(Index i, Index j, T value) { stored.set(row_major ? j : i, row_major ? i : j, value); }

    std::vector<T> column(Index j) const {
        std::vector<T> elements(row_major ? stored.columns : stored.rows);
        for (size_t i = 0; i < elements.size(); ++i) elements[i] = (*this)(i, j);
        return elements;
    }

    // Replaces each column by what change(its elements, its number) makes of it.
    DenseMatrix changed(auto change) const {
        DenseMatrix result = *this;
        for (Index j = 0; j < n; ++j) {
            std::vector<T> elements = column(j);
            change(elements, j);
            for (size_t i = 0; i < elements.size(); ++i) result.set(i, j, elements[i]);
        }
        return result;
    }
};

template <class T>
class Blocks : public testing::Test {};
TYPED_TEST_SUITE(Blocks, AllTypes);

}  // namespace vtr::test
