// Products and solves in COO. A product takes the entries as they come; a triangular solve sorts them by
// rows.
#include <numeric>

#include "blas/level1/elementwise.hpp"
#include "common/work_buffer.hpp"
#include "spblas/columns.hpp"

namespace vtr::sparse {
namespace {

// A run of entries of one row keeps its sum in a register.
template <Element T, class I>
VTR_KERNEL void add_all_entries(const Coo<T, I> a, Interval span, Factor<T> alpha, auto x, auto y) {
    for (Index p = span.first; p < span.end;) {
        const Index i = a.row(p);
        auto sum = y[i];
        do {
            sum += x[a.column(p)] * (a.value(p) * alpha);
        } while (++p < span.end && a.row(p) == i);
        y.set(i, sum);
    }
}

// Off the diagonal, alpha meets x first in the unit triangular kernels, and in the symmetric and Hermitian
// ones with 64-bit integers. Everywhere else it meets the entry first.
template <Element T, class I>
VTR_KERNEL void add_entries(const Coo<T, I> a, Interval span, Factor<T> alpha, auto x, auto y) {
    const Kind kind = a.kind;
    const bool alpha_with_x =
        kind.type == Type::triangular ? kind.unit : kind.type != Type::antisymmetric && sizeof(I) == 8;
    const auto term = [&](Factor<T> value, Index j) {
        return alpha_with_x ? (x[j] * alpha) * value : x[j] * (value * alpha);
    };
    a.for_each(span, [&](Index p, Index i, Index j) {
        if (i == j) {
            if (!kind.is_strict()) y.add(i, x[i] * (a.value(p) * alpha));
        } else if (kind.type != Type::diagonal && kind.counts(i, j)) {
            y.add(i, term(a.value(p), j));
            if (kind.type == Type::antisymmetric) return y.subtract(j, term(a.value(p), i));
            if (kind.is_mirrored()) y.add(j, term(a.mirrored(p), i));
        }
    });
}

template <Element T, class I>
VTR_KERNEL void divide_by_diagonal_entries(const Coo<T, I> a, Interval all, auto y) {
    a.for_each(all, [&](Index p, Index i, Index j) {
        if (i == j) y.set(i, y[i] / a.number(p));
    });
}

// The entries of a triangle in the order in which a solve needs them: a lower one from the first row and
// position on, an upper one from the last.
template <Element T, class I>
class RowIndex {
public:
    RowIndex(const Coo<T, I>& a, Index m, Interval all)
        : m_(m), buffer_(2 * m + 1 + std::max<Index>(all.end, 0)) {
        if (!buffer_) return;
        I* ends = buffer_.data();
        std::fill_n(ends, m + 1, 0);
        std::fill_n(diagonals(), m, -1);
        a.for_each(all, [&](Index p, Index i, Index j) {
            if (i == j) diagonals()[i] = p;
            if (a.kind.depth(i, j) > 0) ++ends[i];
        });
        std::partial_sum(ends, ends + m + 1, ends);
        // Each row is filled from its end, which so becomes its start.
        for (Index k = 0; k < all.end; ++k) {
            const Index p = a.kind.side < 0 ? all.end - 1 - k : k;
            if (a.kind.depth(a.row(p), a.column(p)) > 0) list()[--ends[a.row(p)]] = p;
        }
    }

    explicit operator bool() const { return bool(buffer_); }
    Interval row(Index i) const { return {buffer_[i], buffer_[i + 1]}; }
    I* diagonals() const { return buffer_.data() + m_ + 1; }  // the last of each row; -1 for none
    I* list() const { return diagonals() + m_; }

private:
    Index m_;
    WorkBuffer<I> buffer_;
};

// Without an index, every row looks through all entries.
template <Element T, class I>
VTR_KERNEL void substitute(const Coo<T, I> a, Index m, Interval all, const RowIndex<T, I>& index, auto y) {
    const auto term = [&](Index p) { return y[a.column(p)] * a.value(p); };
    for (Index step = 0; step < m; ++step) {
        const Index i = a.kind.side < 0 ? step : m - 1 - step;
        Index diagonal = index ? index.diagonals()[i] : -1;
        auto sum = y[i].zero();
        if (index) {
            sum = four_way_sum(index.row(i), [&](Index k) { return term(index.list()[k]); });
        } else {
            a.for_each(all, [&](Index p, Index row, Index j) {
                if (row == i && j == i) diagonal = p;
                if (row == i && a.kind.depth(i, j) > 0) sum += term(p);
            });
        }
        y.set(i, a.kind.unit ? y[i] - sum : (y[i] - sum) / (diagonal < 0 ? zero<T> : a.number(diagonal)));
    }
}

}  // namespace

template <Element T, class I>
void coo_product(const Call<T, I>& call) {
    const Kind kind = call.kind;
    const bool is_identity = kind.type == Type::diagonal && kind.unit;
    if (is_identity && !call.has_blocks())
        return blas::axpy<T>(load(call.m), load(call.alpha), {call.b, 1}, {call.c, 1});

    const bool in_range =
        !call.has_blocks() && (kind.is_mirrored() || (kind.type == Type::general && kind.base == 1));
    const Interval span = in_range ? call.range() : Interval{0, is_identity ? 0 : load(call.entries)};
    for_each_column_group(call, [&](auto x, auto y) {
        if (span.first < span.end && kind.type == Type::general)
            return add_all_entries(Coo(call), span, load_factor(call.alpha), x, y);
        if (span.first < span.end) add_entries(Coo(call), span, load_factor(call.alpha), x, y);
        if (kind.unit) add_identity(load(call.m), load_factor(call.alpha), x, y);
    });
}

template <Element T, class I>
void coo_solve(const Call<T, I>& call) {
    const Coo a(call);
    const Interval all{0, load(call.entries)};
    if (call.kind.type == Type::diagonal) {
        return for_each_column_group(call, [&](auto, auto y) { divide_by_diagonal_entries(a, all, y); });
    }
    const Index m = load(call.m);
    if (m < 1) return;
    const RowIndex index(a, m, all);
    for_each_column_group(call, [&](auto, auto y) { substitute(a, m, all, index, y); });
}

#define INSTANTIATE(p, T) VTR_INSTANTIATE_FOR_CALLS(coo_product, T) VTR_INSTANTIATE_FOR_CALLS(coo_solve, T)
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::sparse
