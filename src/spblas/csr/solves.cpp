// y := inverse(op(A)) y in CSR. A row is cut at its divisor: the first entry that is not left of the
// diagonal, or for the transpose of a lower triangle the last that is not right of it. Its column is not
// looked at again, and a row without one divides by zero.
#include "spblas/columns.hpp"

namespace vtr::sparse {
namespace {

template <Element T>
struct CutRow {
    T divisor;
    Interval others;  // the entries on the side of the triangle
};

// With a unit diagonal, an entry in the divisor's place that is off the diagonal is one of the others.
template <Element T, class I>
VTR_INLINE CutRow<T> cut_row(const Csr<T, I>& a, Index i) {
    const Interval row = a.row(i);
    const bool from_end = a.kind.transposed && a.kind.side < 0;
    Index p = from_end ? row.end - 1 : row.first;
    const auto found = [&] { return p >= row.first && p < row.end; };
    while (found() && (from_end ? a.column(p) > i : a.column(p) < i)) p += from_end ? -1 : 1;

    const bool takes_part = a.kind.unit && found() && a.column(p) != i;
    return {found() && !a.kind.unit ? a.number(p) : zero<T>, from_end ? Interval{row.first, p + takes_part}
                                                             : a.kind.side < 0
                                                                 ? Interval{row.first, p}
                                                                 : Interval{p + !takes_part, row.end}};
}

template <Element T>
VTR_INLINE auto times_quotient(auto values, T dividend, T divisor) {
    const T factor = quotient<division<T>>(dividend, divisor);
    return values * load_factor(&factor);
}

template <Element T, class I>
VTR_KERNEL void solve_diagonal(const Csr<T, I> a, Index m, T alpha, auto y) {
    for (Index i = 0; i < m; ++i) y.set(i, times_quotient(y[i], alpha, cut_row(a, i).divisor));
}

// Each row collects the solved elements. For a block the quotient is a product with the reciprocal.
template <Element T, class I>
VTR_KERNEL void solve_by_rows(const Csr<T, I> a, Index m, bool by_reciprocal, auto y) {
    const bool lower = a.kind.side < 0;
    for (Index step = 0; step < m; ++step) {
        const Index i = lower ? step : m - 1 - step;
        const auto [divisor, others] = cut_row(a, i);
        auto sum = y[i].zero();
        if (lower) {
            a.for_each(others, [&](Index p, Index j) { sum += y[j] * a.value(p); });
        } else {
            sum = a.row_times(others, y);
        }
        const auto rest = y[i] - sum;
        y.set(i, a.kind.unit ? rest : by_reciprocal ? times_quotient(rest, one<T>, divisor) : rest / divisor);
    }
}

// A row of A is a column of op(A): each solved element is taken out of the others at once.
template <Element T, class I>
VTR_KERNEL void solve_by_columns(const Csr<T, I> a, Index m, bool entries_backward, auto y) {
    for (Index step = 0; step < m; ++step) {
        const Index i = a.kind.side < 0 ? m - 1 - step : step;
        const auto [divisor, others] = cut_row(a, i);
        if (!a.kind.unit) y.set(i, y[i] / divisor);
        const auto negated = y[i].zero() - y[i];
        for (Index k = others.first; k < others.end; ++k) {
            const Index p = entries_backward ? others.first + others.end - 1 - k : k;
            y.add(a.column(p), negated * a.value(p));
        }
    }
}

}  // namespace

template <Element T, class I>
void csr_solve(const Call<T, I>& call) {
    const Kind kind = call.kind;
    const Index m = load(call.m);
    if (m < 1) return;
    const Csr a(call);
    const bool entries_backward = kind.side < 0 && (!kind.unit || kind.base == 1 || call.has_blocks());
    for_each_column_group(call, [&](auto, auto y) {
        if (kind.type == Type::diagonal) return solve_diagonal(a, m, load(call.alpha), y);
        kind.transposed ? solve_by_columns(a, m, entries_backward, y)
                        : solve_by_rows(a, m, call.has_blocks(), y);
    });
}

#define INSTANTIATE(p, T) VTR_INSTANTIATE_FOR_CALLS(csr_solve, T)
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::sparse
