// The sparse names outside the table: sums of the threads' results, scalars, and two special products.
#include <vtr/spblas.h>

#include "blas/level1/elementwise.hpp"
#include "spblas/columns.hpp"

using namespace vtr;
using namespace vtr::sparse;

namespace {

// y += part(t) for t = first to last, one after the other.
template <Element T>
void add_parts(Index n, T* y, Index first, Index last, auto part) {
    for (Index t = first; t <= last && n > 0; ++t) {
        for_each_vector<T>(n, [y, w = part(t)](auto at) { at.store(y, at.load(y) + at.load(w)); });
    }
}

// One running sum; the last two or three terms of a row are summed before they join it.
template <class I>
void replace_by_product(Interval rows, const double* values, const I* columns, const I* starts,
                        const double* x, double* y) {
    const auto term = [&](Index p) { return load(values + p) * load(x + (Index{load(columns + p)} - 1)); };
    for (Index i = rows.first; i < rows.end; ++i) {
        const Index end = Index{load(starts + i + 1)} - load(starts);
        Index p = Index{load(starts + i)} - load(starts);
        double sum = 0, rest = 0;
        for (; p + 4 <= end; p += 4) sum = (((sum + term(p)) + term(p + 1)) + term(p + 2)) + term(p + 3);
        for (; p < end; ++p) rest += term(p);
        store(y + i, sum + rest);
    }
}

// A diagonal entry in another place than the stated one is mirrored like any other, and so counts twice.
template <class I>
void add_symmetric_product(bool diagonal_last, Index m, const double* values, const I* columns,
                           const I* starts, Index base, DenseColumns<const double, Layout::single> x,
                           DenseColumns<double, Layout::single> y) {
    const auto column = [&](Index p) { return load(columns + p) - base; };
    for (Index i = 0; i < m; ++i) {
        Interval row{load(starts + i), load(starts + i + 1)};
        if (row.first >= row.end) continue;
        if (const Index p = diagonal_last ? row.end - 1 : row.first; column(p) == i) {
            y.add(i, x[i] * load(values + p));
            diagonal_last ? --row.end : ++row.first;
        }
        y.add(i, four_way_sum(row, [&](Index p) {
                  y.add(column(p), x[i] * load(values + p));
                  return x[column(p)] * load(values + p);
              }));
    }
}

}  // namespace

#define DEFINE(prefix, kind, T, I)                                                                           \
    void prefix##split_par(VTR_RANGE(I), const I* threads, const I* ld, const T* w, T* y) {                  \
        const Index start = Index{*first} - 1;                                                               \
        add_parts(*last - start, y + start, 0, Index{*threads} - 2,                                          \
                  [&](Index t) { return w + t * *ld + start; });                                             \
    }                                                                                                        \
    void prefix##split_syml_par(const I* threads, const I* n, const I* first, const void*,                   \
                                const T* const* w, T* y) {                                                   \
        add_parts(*n, y, *first, Index{*threads} - 1,                                                        \
                  [&](Index t) { return w[t - 1] + (Index{*first} - 1) * *n; });                             \
    }                                                                                                        \
    void prefix##split_symu_par(const I* n, const I* stride, const I* count, const void*, const T* const* w, \
                                T* y) {                                                                      \
        add_parts(*n, y, 1, *count, [&](Index t) { return w[t] + (*count - t) * *stride; });                 \
    }                                                                                                        \
    void prefix##ones(T* x) { store(x, one<T>); }                                                            \
    void prefix##neones(T* x) { store(x, zero<T> - load(x)); }                                               \
    void prefix##zerocheck(const T* x, I* flag) { *flag = !is_zero(load(x)); }                               \
    void prefix##zeros(T* x, const I* n) { blas::apply_beta<T>(*n, zero<T>, {x, 1}); }
VTR_FOR_SPARSE_TYPES(DEFINE)
#undef DEFINE

#define DEFINE(prefix, kind, T, I)                                                                         \
    void prefix##csr1ng__f__gemvout_par(VTR_RANGE(I), const I*, const T*, const T* val, const I* indx,     \
                                        const I* pntrb, const I*, const T* x, T* y) {                      \
        replace_by_product({Index{*first} - 1, *last}, val, indx, pntrb, x, y);                            \
    }                                                                                                      \
    void prefix##csrsymmvs(const I* diagonal_last, const I* m, const T* val, const I* indx, const I* rows, \
                           const T* x, T* y, const void*, const I* base) {                                 \
        add_symmetric_product(*diagonal_last != 0, *m, val, indx, rows, *base, {x, 1, 0}, {y, 1, 0});      \
    }
VTR_FOR_SPARSE_WIDTHS(DEFINE, d, REAL, double)
