// y := inverse(op(A)) y in CSR. The columns of a row must ascend, and the row is cut where they reach the
// diagonal:
//
//     columns of row 5     1 3 | 5 | 6 9
//                        lower   |   upper
//                             divisor
//
// The divisor is the entry at which that search stops, whatever its column. A row in which the search finds
// none divides by zero.
#include "spblas/csr/matrix.hpp"

namespace vtr::sparse {
namespace {

struct CutRow {
    Interval whole;
    Index stop;       // the position at which the search stopped; outside the row if it found nothing
    Interval others;  // the entries that meet other elements of y
};

// Searches from the start of the row, for an upper triangle. With a unit diagonal, an entry in the divisor's
// place is one of the others unless it does lie on the diagonal.
template <Element T, class I>
VTR_INLINE CutRow cut_from_start(const Csr<T, I>& a, Index i, Interval row, Diag diag) {
    Index p = row.first;
    while (p < row.end && a.column(p) < i) ++p;
    const bool is_one_of_the_others = diag == Diag::unit && p < row.end && a.column(p) != i;
    return {row, p, {is_one_of_the_others ? p : p + 1, row.end}};
}

// The same from the end of the row, for the transpose of a lower triangle.
template <Element T, class I>
VTR_INLINE CutRow cut_from_end(const Csr<T, I>& a, Index i, Interval row, Diag diag) {
    Index p = row.end - 1;
    while (p >= row.first && a.column(p) > i) --p;
    const bool is_one_of_the_others = diag == Diag::unit && p >= row.first && a.column(p) != i;
    return {row, p, {row.first, is_one_of_the_others ? p + 1 : p}};
}

template <Element T, class I>
VTR_INLINE T divisor_of(const Csr<T, I>& a, const CutRow& row) {
    return row.whole.has(row.stop) ? a.divisor(row.stop) : zero<T>;
}

// values (dividend / divisor)
template <Element T, class Row>
VTR_INLINE Row times_quotient(Row values, T dividend, T divisor) {
    const T factor = quotient<division<T>>(dividend, divisor);
    return values * load_factor(&factor);
}

template <Element T, class I, Layout L>
void solve_diagonal(const Csr<T, I> a, T alpha, DenseColumns<T, L> y) {
    a.for_each_row([&](Index i, Interval row) {
        y.set(i, times_quotient(y[i], alpha, divisor_of(a, cut_from_start(a, i, row, Diag::non_unit))));
    });
}

// The last step of a row in a solve that is not transposed: sv divides, and sm multiplies by the reciprocal.
enum class LastStep { none, divide, multiply };

template <Element T, class I, class Row>
VTR_INLINE Row take_last_step(LastStep step, Row rest, const Csr<T, I>& a, const CutRow& row) {
    if (step == LastStep::none) return rest;
    if (step == LastStep::divide) return rest / divisor_of(a, row);
    return times_quotient(rest, one<T>, divisor_of(a, row));
}

// Each row sums the solved elements while it searches for its divisor.
template <Element T, class I, Layout L>
void solve_lower(const Csr<T, I> a, LastStep last_step, DenseColumns<T, L> y) {
    a.for_each_row([&](Index i, Interval row) {
        RowOf<T, L> sum = RowOf<T, L>::zero();
        const auto is_left_of_diagonal = [&](Index p) { return a.column(p) < i; };
        const auto add_term = [&](Index p) { sum += y[a.column(p)] * a.value(p); };
        Index stop = row.first;
        if constexpr (L == Layout::long_row_piece) {
            // Unrolled, this loop would push its eight sums out of the registers.
            for (; stop < row.end && is_left_of_diagonal(stop); ++stop) add_term(stop);
        } else {
            stop = take_while(row, is_left_of_diagonal, add_term);
        }
        y.set(i, take_last_step(last_step, y[i] - sum, a, {row, stop, {row.first, stop}}));
    });
}

template <Element T, class I, Layout L>
void solve_upper(const Csr<T, I> a, LastStep last_step, DenseColumns<T, L> y) {
    const Diag diag = last_step == LastStep::none ? Diag::unit : Diag::non_unit;
    a.for_each_row_backward(y, a.length_to_prefetch(EntryOrder::forward), [&](Index i, Interval positions) {
        const CutRow row = cut_from_start(a, i, positions, diag);
        y.set(i, take_last_step(last_step, y[i] - a.times(row.others, y), a, row));
    });
}

// In a transposed solve a stored row is a column: element i is solved and at once taken out of the others.
// The order of the entries shows only where a column is stored twice.
template <Element T, class I, Layout L>
VTR_INLINE void eliminate(const Csr<T, I>& a, Index i, const CutRow& row, Diag diag, EntryOrder order,
                          DenseColumns<T, L> y) {
    RowOf<T, L> solved = y[i];
    if (diag == Diag::non_unit) {
        solved = solved / divisor_of(a, row);
        y.set(i, solved);
    }
    const RowOf<T, L> negated = RowOf<T, L>::zero() - solved;
    const auto take_out = [&](Index p) VTR_INLINE_LAMBDA { y.add(a.column(p), negated * a.value(p)); };
    if (order == EntryOrder::forward) {
        for (Index p = row.others.first; p < row.others.end; ++p) take_out(p);
    } else {
        for (Index p = row.others.end - 1; p >= row.others.first; --p) take_out(p);
    }
}

template <Element T, class I, Layout L>
void solve_transposed_lower(const Csr<T, I> a, Diag diag, EntryOrder order, DenseColumns<T, L> y) {
    a.for_each_row_backward(y, a.length_to_prefetch(order), [&](Index i, Interval row) {
        eliminate(a, i, cut_from_end(a, i, row, diag), diag, order, y);
    });
}

template <Element T, class I, Layout L>
void solve_transposed_upper(const Csr<T, I> a, Diag diag, DenseColumns<T, L> y) {
    a.for_each_row([&](Index i, Interval row) {
        eliminate(a, i, cut_from_start(a, i, row, diag), diag, EntryOrder::forward, y);
    });
}

template <Element T, class I>
LastStep last_step_of(const Call<T, I>& call) {
    if (call.kind.unit) return LastStep::none;
    return call.has_blocks() ? LastStep::multiply : LastStep::divide;
}

// For the transpose of a lower triangle. Only csr0?tlu sv goes forward.
template <Element T, class I>
EntryOrder entry_order_of(const Call<T, I>& call) {
    const bool goes_forward = call.kind.unit && call.kind.base == 0 && !call.has_blocks();
    return goes_forward ? EntryOrder::forward : EntryOrder::backward;
}

}  // namespace

template <Element T, class I>
void csr_solve(const Call<T, I>& call) {
    const Index m = load(call.m);
    if (m < 1) return;
    const Kind& kind = call.kind;
    const Diag diag = kind.unit ? Diag::unit : Diag::non_unit;
    const bool is_lower = kind.uplo() == Uplo::lower;
    const bool from_last_row = kind.type == Type::triangular && kind.transposed == is_lower;
    const Pass pass = from_last_row ? Pass::over_rows_backward : Pass::over_rows;
    for_each_group_of_call(call, pass, {0, m}, [&](Interval rows, auto /*x*/, auto y) {
        const Csr a(call, rows);
        if (kind.type == Type::diagonal) {
            solve_diagonal(a, load(call.alpha), y);
        } else if (kind.transposed && is_lower) {
            solve_transposed_lower(a, diag, entry_order_of(call), y);
        } else if (kind.transposed) {
            solve_transposed_upper(a, diag, y);
        } else if (is_lower) {
            solve_lower(a, last_step_of(call), y);
        } else {
            solve_upper(a, last_step_of(call), y);
        }
    });
}

#define INSTANTIATE(start, p, T, I) template void csr_solve(const Call<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
