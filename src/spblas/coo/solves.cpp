// y := inverse(op(A)) y in COO. A triangular solve needs its entries row by row, so every call first builds
// an index of them in work memory. Without the memory each row looks through all entries.
#include "common/work_buffer.hpp"
#include "spblas/coo/matrix.hpp"
#include "spblas/counting_sort.hpp"

namespace vtr::sparse {
namespace {

constexpr Index no_entry = -1;

// Every entry on the diagonal divides, and a row without one is left alone.
template <Element T, class I, Layout L>
void solve_diagonal(const Coo<T, I> a, DenseColumns<T, L> y) {
    a.for_each_entry([&](Index p, Index i, Index j) {
        if (i == j) y.set(i, y[i] / a.divisor(p));
    });
}

// The positions of a triangle's entries, by rows. It is indexed with the rows as they are stored.
template <class I>
struct RowIndex {
    I* starts;  // of each row in `inside`, and the end of the last
    I* inside;  // the entries off the diagonal: in stored order in a lower triangle, reversed in an upper one
    I* diagonals;  // the last entry on the diagonal of each row, or no_entry, as always in a diagonal of ones

    static Index size(Interval rows, Index entries) { return 2 * rows.end + 1 + std::max<Index>(entries, 0); }

    // In memory of that size.
    RowIndex(I* memory, Interval rows)
        : starts(memory), inside(memory + 2 * rows.end + 1), diagonals(memory + rows.end + 1) {}

    template <Element T, Uplo Side>
    void fill(const Coo<T, I> a, Triangle<Side> triangle, Interval rows) const {
        std::fill_n(diagonals, rows.end, no_entry);
        const CountingSort sort(starts, rows.end, 0);
        // Tested for each entry, this would slow a short solve down.
        with_constant<false, true>(triangle.unit, [&](auto unit) {
            a.for_each_entry([&](Index p, Index i, Index j) {
                if (triangle.is_inside(i, j)) sort.count(i);
                if (i == j && !unit) diagonals[i] = p;
            });
        });
        sort.start_placing();
        for (Index step = 0; step < a.positions.end; ++step) {
            const Index p = triangle.is_lower ? step : a.positions.end - 1 - step;
            if (triangle.is_inside(a.row(p), a.column(p))) inside[sort.place(a.row(p))] = p;
        }
    }
};

// What a row contributes to its element of the solution.
template <class Row>
struct RowTerms {
    Row sum;         // of the entries off the diagonal times the solved elements
    Index diagonal;  // a position, or no_entry
};

// terms_of(i) returns the RowTerms of row i. A diagonal entry that is missing counts as zero.
template <Element T, class I, Layout L, class TermsOf>
VTR_INLINE void substitute(const Coo<T, I>& a, Kind kind, Interval rows, DenseColumns<T, L> y,
                           TermsOf terms_of) {
    for (Index step = 0; step < rows.size(); ++step) {
        const Index i = kind.uplo() == Uplo::lower ? rows.first + step : rows.end - 1 - step;
        if (kind.uplo() == Uplo::upper) y.prefetch_before_row(i);
        const auto [sum, diagonal] = terms_of(i);
        RowOf<T, L> solved = y[i] - sum;
        if (!kind.unit) solved = solved / (diagonal == no_entry ? zero<T> : a.divisor(diagonal));
        y.set(i, solved);
    }
}

template <Element T, class I, Layout L>
void solve_with_index(const Coo<T, I> a, Kind kind, Interval rows, const RowIndex<I> index,
                      DenseColumns<T, L> y) {
    substitute(a, kind, rows, y, [&](Index i) {
        const RowOf<T, L> sum = four_way_sum({index.starts[i], index.starts[i + 1]}, [&](Index k) {
            const Index p = index.inside[k];
            return y[a.column(p)] * a.value(p);
        });
        return RowTerms<RowOf<T, L>>{sum, index.diagonals[i]};
    });
}

template <Element T, class I, Layout L>
void solve_by_searching(const Coo<T, I> a, Kind kind, Interval rows, DenseColumns<T, L> y) {
    substitute(a, kind, rows, y, [&](Index wanted_row) {
        RowTerms<RowOf<T, L>> terms{RowOf<T, L>::zero(), no_entry};
        a.for_each_entry([&](Index p, Index i, Index j) {
            if (i != wanted_row) return;
            if (i == j) terms.diagonal = p;
            if (kind.depth(i, j) > 0) terms.sum += y[j] * a.value(p);
        });
        return terms;
    });
}

}  // namespace

template <Element T, class I>
void coo_solve(const Call<T, I>& call) {
    const Kind kind = call.kind;
    const Coo a(call, {0, load(call.entries)});
    if (kind.type == Type::diagonal) {
        for_each_column_group<Pieces::of_all_sizes>(dense_operands_from_base(call), [&](auto /*x*/, auto y) {
            run_kernel([&] { solve_diagonal(a, y); });
        });
        return;
    }
    const Index m = load(call.m);
    if (m < 1) return;

    const Interval rows{kind.base, kind.base + m};
    const Pass pass = kind.uplo() == Uplo::lower ? Pass::over_rows : Pass::over_rows_backward;
    const WorkBuffer<I> memory(RowIndex<I>::size(rows, a.positions.end));
    if (!memory) {
        for_each_group_of_call(call, pass, rows, [&](Interval part, auto /*x*/, auto y) {
            solve_by_searching(a, kind, part, y);
        });
        return;
    }
    const RowIndex<I> index(memory.data(), rows);
    with_triangle(kind, [&](auto triangle) { index.fill(a, triangle, rows); });
    for_each_group_of_call(call, pass, rows, [&](Interval part, auto /*x*/, auto y) {
        solve_with_index(a, kind, part, index, y);
    });
}

#define INSTANTIATE(start, p, T, I) template void coo_solve(const Call<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
