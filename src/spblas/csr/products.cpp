// y += alpha op(A) x in CSR. Most kernels for half a matrix first multiply by the whole row, which needs no
// test for each entry, and then take back what does not count. The groupings of the factors and the orders of
// the additions, their differences between the two integer widths included, are part of the interface.
#include "blas/level1/elementwise.hpp"
#include "common/ordered_sum.hpp"
#include "spblas/columns.hpp"

namespace vtr::sparse {
namespace {

template <Element T, class I>
struct Product {
    static constexpr bool narrow_integers = sizeof(I) == 4;

    Csr<T, I> a;
    Factor<T> alpha;
    Interval rows;

    VTR_INLINE void for_each_row(auto body) const {
        for (Index i = rows.first; i < rows.end; ++i) body(i, a.row(i));
    }
};

VTR_KERNEL void general(const auto p, auto x, auto y) {
    p.for_each_row([&](Index i, Interval row) { y.add(i, p.a.row_times(row, x) * p.alpha); });
}

VTR_KERNEL void diagonal(const auto p, auto x, auto y) {
    p.for_each_row([&](Index i, Interval row) {
        p.a.for_each(row, [&](Index e, Index j) {
            if (j == i) y.add(i, x[i] * (p.a.value(e) * p.alpha));
        });
    });
}

// General or triangular. A unit diagonal comes before the taking back for a vector, after it for a block.
VTR_KERNEL void transposed(const auto p, bool unit_first, auto x, auto y) {
    const auto& a = p.a;
    p.for_each_row([&](Index i, Interval row) {
        const auto own = x[i], scaled = own * p.alpha;
        a.for_each(row, [&](Index e, Index j) { y.add(j, scaled * a.value(e)); });
        if (a.kind.type == Type::general) return;

        if (a.kind.unit && unit_first) y.add(i, scaled);
        a.for_each(row, [&](Index e, Index j) {
            if (!a.kind.counts(i, j))
                y.subtract(j, p.narrow_integers ? own * (a.value(e) * p.alpha) : scaled * a.value(e));
        });
        if (a.kind.unit && !unit_first) y.add(i, scaled);
    });
}

VTR_KERNEL void triangular_with_vector(const auto p, auto x, auto y) {
    const auto& a = p.a;
    p.for_each_row([&](Index i, Interval row) {
        auto sum = a.row_times(row, x), excess = sum.zero();
        a.for_each(row, [&](Index e, Index j) {
            if (a.kind.counts(i, j)) return;
            if (a.kind.unit) {
                excess += x[j] * a.value(e);
            } else {
                sum = sum - x[j] * a.value(e);
            }
        });
        y.add(i, sum * p.alpha);
        if (a.kind.unit) y.subtract(i, (excess - x[i]) * p.alpha);
    });
}

// Symmetric or Hermitian with a stored diagonal, in one pass that never reads the other triangle.
VTR_KERNEL void mirrored_in_one_pass(const auto p, Index first_stored, auto x, auto y) {
    const auto& a = p.a;
    p.for_each_row([&](Index i, Interval row) {
        auto scaled = x[i - first_stored] * p.alpha, sum = scaled.zero();
        a.for_each(row, [&](Index e, Index j) {
            if (a.kind.depth(i, j) > 0) y.add(j - first_stored, scaled * a.mirrored(e));
            if (a.kind.depth(i, j) >= 0) sum += x[j - first_stored] * a.value(e);
        });
        y.add(i - first_stored, sum * p.alpha);
    });
}

// The same by taking back, and the kinds whose diagonal is not stored.
VTR_KERNEL void mirrored_with_vector(const auto p, auto x, auto y) {
    const auto& a = p.a;
    const bool strict = a.kind.is_strict();
    p.for_each_row([&](Index i, Interval row) {
        const auto sum = a.row_times(row, x), scaled = x[i] * p.alpha;
        auto excess = strict ? sum.zero() : sum.zero() - sum;
        a.for_each(row, [&](Index e, Index j) {
            if (!a.kind.counts(i, j)) {
                excess += x[j] * (strict ? a.value(e) * p.alpha : a.value(e));
            } else if (a.kind.type == Type::antisymmetric) {
                y.subtract(j, scaled * a.mirrored(e));
            } else if (j != i) {
                y.add(j, scaled * a.mirrored(e));
            }
        });
        if (!strict) return y.subtract(i, excess * p.alpha);
        const auto whole = y[i] + sum * p.alpha;
        y.set(i, !a.kind.unit        ? whole - excess
                 : p.narrow_integers ? (whole + scaled) - excess
                                     : (whole - excess) + scaled);
    });
}

// Every entry, term by term. Long rows of floats in base 1 go through eight partial sums, 16 entries a round.
template <Element T, class I>
VTR_KERNEL void add_whole_rows(const Product<T, I> p, auto x, auto y) {
    p.for_each_row([&](Index i, Interval row) {
        const auto term = [&](Index e) { return x[p.a.column(e)] * (p.a.value(e) * p.alpha); };
        auto sum = y[i];
        Index e = row.first;
        if (std::same_as<T, float> && p.a.kind.base == 1 && e + 16 <= row.end) {
            auto s = values_of<8>([&](int l) { return l == 0 ? sum : sum.zero(); });
            for (; e + 16 <= row.end; e += 16) unroll<16>([&](int l) { s[l % 8] += term(e + l); });
            sum = fold::Halves::of(s);
        }
        for (; e < row.end; ++e) sum += term(e);
        y.set(i, sum);
    });
}

// What follows it for a block: the mirror images are added, and what does not count is taken back.
VTR_KERNEL void correct_rows(const auto p, auto x, auto y) {
    const auto& a = p.a;
    p.for_each_row([&](Index i, Interval row) {
        auto own = x[i], scaled = own * p.alpha, excess = own.zero();
        a.for_each(row, [&](Index e, Index j) {
            if (!a.kind.counts(i, j)) {
                excess += x[j] * (a.value(e) * p.alpha);
            } else if (a.kind.type == Type::antisymmetric) {
                y.subtract(j, own * (a.value(e) * p.alpha));
            } else if (a.kind.type != Type::triangular && j != i) {
                y.add(j, scaled * a.mirrored(e));
            }
        });
        y.set(i, (a.kind.unit ? y[i] + scaled : y[i]) - excess);
    });
}

template <Element T, class I>
void add_identity_by_axpy(const Call<T, I>& call) {
    const Index m = load(call.m), n = call.has_blocks() ? load(call.last) : 1;
    const bool by_rows = call.has_blocks() && call.kind.base == 0;
    const Index ldb = call.ldb ? load(call.ldb) : 0, ldc = call.ldc ? load(call.ldc) : 0;
    for (Index line = 0; line < (by_rows ? m : n); ++line) {
        blas::axpy<T>(by_rows ? n : m, load(call.alpha), {call.b + line * ldb, 1}, {call.c + line * ldc, 1});
    }
}

// Half a matrix, not transposed, times a vector.
template <Element T, class I>
void multiply_vector_by_half(const Call<T, I>& call, const Product<T, I>& p) {
    const Kind kind = call.kind;
    const DenseColumns<const T, Layout::single> x{call.b, 1, 0};
    const DenseColumns<T, Layout::single> y{call.c, 1, 0};
    const bool plain = kind.type == Type::symmetric && !kind.conjugated;
    if (kind.type == Type::triangular) return triangular_with_vector(p, x, y);
    if (kind.is_strict() || (kind.base == 0 && !plain)) return mirrored_with_vector(p, x, y);
    mirrored_in_one_pass(p, plain && kind.side > 0 ? p.rows.first : 0, x, y);
}

}  // namespace

template <Element T, class I>
void csr_product(const Call<T, I>& call) {
    const Kind kind = call.kind;
    if (kind.type == Type::diagonal && kind.unit) return add_identity_by_axpy(call);
    const Interval rows = call.first && !call.has_blocks() ? call.range() : Interval{0, load(call.m)};
    if (rows.first >= rows.end) return;

    const Product<T, I> p{Csr(call), load_factor(call.alpha), rows};
    const bool is_half = kind.type != Type::general && kind.type != Type::diagonal && !kind.transposed;
    if (is_half && !call.has_blocks()) return multiply_vector_by_half(call, p);
    for_each_column_group(call, [&](auto x, auto y) {
        if (is_half) return add_whole_rows(p, x, y), correct_rows(p, x, y);
        if (kind.transposed) return transposed(p, !call.has_blocks(), x, y);
        kind.type == Type::general ? general(p, x, y) : diagonal(p, x, y);
    });
}

#define INSTANTIATE(p, T) VTR_INSTANTIATE_FOR_CALLS(csr_product, T)
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::sparse
