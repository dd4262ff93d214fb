// Two products in double precision that stand outside the table of names: y := A x, and y += A x for a
// symmetric A. Both have no alpha, and take one array of m + 1 positions in which a row ends where the next
// one starts.
#include <vtr/spblas.h>

#include "spblas/columns.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

template <class I>
struct CompactCsr {
    const double* values;
    const I* columns;
    const I* starts;
    Index origin;  // the position of the first value
    Index base;    // the index of the first column

    Interval row(Index i) const { return {load(starts + i) - origin, load(starts + i + 1) - origin}; }
    Index column(Index p) const { return load(columns + p) - base; }
    double value(Index p) const { return load(values + p); }
};

// A row is one running sum, except that the terms after its last group of four are summed before they join
// it.
template <class I>
void replace_by_product(const CompactCsr<I> a, Interval rows, const double* x, double* y) {
    const auto term = [&](Index p) { return a.value(p) * load(x + a.column(p)); };
    for (Index i = rows.first; i < rows.end; ++i) {
        const Interval row = a.row(i);
        Index p = row.first;
        double sum = 0;
        for (; p + 4 <= row.end; p += 4) sum = (((sum + term(p)) + term(p + 1)) + term(p + 2)) + term(p + 3);
        double rest = 0;
        for (; p < row.end; ++p) rest += term(p);
        store(y + i, sum + rest);
    }
}

enum class DiagonalPlace { first_of_row, last_of_row };

// A diagonal entry in another place than the stated one is mirrored like any other, and so counts twice.
template <class I>
void add_symmetric_product(const CompactCsr<I> a, Index m, DiagonalPlace place,
                           DenseColumns<const double, Layout::single> x,
                           DenseColumns<double, Layout::single> y) {
    for (Index i = 0; i < m; ++i) {
        Interval row = a.row(i);
        if (row.size() < 1) continue;

        Interval others = row;
        const Index diagonal = others.take(1, place == DiagonalPlace::first_of_row).first;
        if (a.column(diagonal) == i) {
            y.add(i, x[i] * a.value(diagonal));
            row = others;
        }
        const auto sum = four_way_sum(row, [&](Index p) {
            y.add(a.column(p), x[i] * a.value(p));
            return x[a.column(p)] * a.value(p);
        });
        y.add(i, sum);
    }
}

}  // namespace
}  // namespace vtr::sparse

using namespace vtr;
using namespace vtr::sparse;

#pragma GCC diagnostic ignored "-Wunused-parameter"

#define DEFINE(start, p, T, I)                                                                             \
    void start##p##csr1ng__f__gemvout_par(VTR_PARAMETERS_csr_mv_par(T, I)) {                               \
        if (*last < *first) return;                                                                        \
        const CompactCsr<I> a{                                                                             \
            .values = val, .columns = indx, .starts = pntrb, .origin = load(pntrb), .base = 1};            \
        replace_by_product(a, {Index{*first} - 1, *last}, x, y);                                           \
    }                                                                                                      \
    void start##p##csrsymmvs(VTR_CSRSYMMVS_PARAMETERS(I)) {                                                \
        const CompactCsr<I> a{.values = val, .columns = indx, .starts = rows, .origin = 0, .base = *base}; \
        const auto place = *diagonal_last != 0 ? DiagonalPlace::last_of_row : DiagonalPlace::first_of_row; \
        add_symmetric_product(a, *m, place, {x, 1, 0}, {y, 1, 0});                                         \
    }
VTR_FOR_INTEGER_WIDTHS(DEFINE, d, double)
