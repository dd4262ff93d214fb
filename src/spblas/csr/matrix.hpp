// A CSR matrix as the kernels see it, with its rows numbered like its columns, and the product of one row
// with a group of columns.
#pragma once

#include "common/prefetch.hpp"
#include "spblas/stored_entries.hpp"

namespace vtr::sparse {

// The order in which a row hands out its entries.
enum class EntryOrder { forward, backward };

template <Element T, class I>
struct Csr : StoredEntries<T, I> {
    const I *starts, *ends;
    Interval rows;  // those that the call works on

    // The rows are counted from 0 here, and there is at least one.
    Csr(const Call<T, I>& call, Interval wanted_rows) {
        const Index base = call.kind.base, first_position = load(call.row_starts);
        this->values = call.values - first_position;
        this->columns = call.columns - first_position;
        this->conjugated = call.kind.conjugated;
        starts = call.row_starts - base;
        ends = call.row_ends - base;
        rows = {wanted_rows.first + base, wanted_rows.end + base};
    }

    // The positions of the row's entries.
    VTR_INLINE Interval row(Index i) const { return {load(starts + i), load(ends + i)}; }

    // body(i, positions of row i)
    template <class Body>
    VTR_INLINE void for_each_row(Body body) const {
        for (Index i = rows.first; i < rows.end; ++i) body(i, row(i));
    }

    // The prefetch_length of a walk from the last row. The processor foresees more of rows that are read
    // backward too.
    VTR_INLINE Index length_to_prefetch(EntryOrder order) const {
        const Index entries = row(rows.end - 1).end - row(rows.first).first;
        return prefetch_length<T, I>(entries, rows.size(), order == EntryOrder::forward ? 256 : 768);
    }

    // for_each_row from the last row, for a solve that replaces y. It prefetches so many entries of each row.
    template <Layout L, class Body>
    VTR_INLINE void for_each_row_backward(DenseColumns<T, L> y, Index prefetched, Body body) const {
        for (Index i = rows.end - 1; i >= rows.first; --i) {
            const Interval positions = row(i);
            if (prefetched > 0) {
                prefetch_before(this->values + positions.first, prefetched);
                prefetch_before(this->columns + positions.first, prefetched);
                y.prefetch_before_row(i);
            }
            body(i, positions);
        }
    }

    // body(position, column)
    template <class Body>
    VTR_INLINE void for_each_entry(Interval positions, Body body) const {
        for (Index p = positions.first; p < positions.end; ++p) body(p, this->column(p));
    }

    // The four_way_sum of the entries times their rows of x. visit(position, column) sees each entry on the
    // way.
    template <class U, Layout L, class Visit>
    VTR_INLINE RowOf<T, L> times(Interval positions, DenseColumns<U, L> x, Visit visit) const {
        if constexpr (std::same_as<T, double> && L == Layout::single) {
            return {{times_vector_of_doubles(positions, x.data, visit)}};
        } else {
            return four_way_sum(positions, [&](Index p) VTR_INLINE_LAMBDA {
                const Index j = this->column(p);
                visit(p, j);
                return x[j] * this->value(p);
            });
        }
    }
    template <class U, Layout L>
    VTR_INLINE RowOf<T, L> times(Interval positions, DenseColumns<U, L> x) const {
        return times(positions, x, [](Index, Index) {});
    }

private:
    // The same sum with two partial sums in each vector, which saves a quarter of the loads.
    template <class Visit>
    VTR_INLINE double times_vector_of_doubles(Interval positions, const double* x, Visit visit) const {
        const auto x_for = [&](Index p) VTR_INLINE_LAMBDA {
            const Index j = this->column(p);
            visit(p, j);
            return x + j;
        };
        const auto two_terms = [&](Index p) VTR_INLINE_LAMBDA {
            const double* const elements[] = {x_for(p), x_for(p + 1)};
            return Vec<double>::load(this->values + p) *
                   Vec<double>::gather([&](int k) { return elements[k]; });
        };

        Vec<double> low = Vec<double>::zero(), high = low;
        Index p = positions.first;
        for (; p < positions.end - 3; p = opaque(p + 4)) {
            low += two_terms(p);
            high += two_terms(p + 2);
        }
        double sum = ((low[0] + low[1]) + high[0]) + high[1];
        unroll<3>([&](int k) VTR_INLINE_LAMBDA {
            if (p + k < positions.end) sum += load(this->values + p + k) * load(x_for(p + k));
        });
        return sum;
    }
};

}  // namespace vtr::sparse
