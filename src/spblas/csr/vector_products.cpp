// y += alpha A x in CSR for one vector, where A is given by one triangle. The sum of a row meets alpha once,
// at its end.
#include "spblas/csr/products.hpp"

namespace vtr::sparse {
namespace {

template <class T>
using Column = DenseColumns<T, Layout::single>;

// One element of a Column.
template <Element T>
using Sum = RowOf<T, Layout::single>;

// body(term) for the products with x of the excess entries of row i, which a first pass has found.
template <Element T, class I, class AnyHalf, class Body>
VTR_INLINE void for_each_excess_term(const Csr<T, I>& a, AnyHalf half, Index i, ExcessPositions excess,
                                     Column<const T> x, Body body) {
    a.for_each_entry(excess.span(), [&](Index p, Index j) {
        if (half.is_excess(i, j)) body(x[j] * a.value(p));
    });
}

template <Element T, class I, Uplo Side>
void add_triangle(const Csr<T, I> a, const Triangle<Side> triangle, Factor<T> alpha, Column<const T> x,
                  Column<T> y) {
    a.for_each_row([&](Index i, Interval row) {
        ExcessPositions excess;
        Sum<T> sum = a.times(row, x, [&](Index p, Index j) {
            if (triangle.is_excess(i, j)) [[unlikely]]
                excess.note(p);
        });
        for_each_excess_term(a, triangle, i, excess, x, [&](Sum<T> term) { sum -= term; });
        y.add(i, sum * alpha);
    });
}

template <Element T, class I, Uplo Side>
void add_unit_triangle(const Csr<T, I> a, const Triangle<Side> triangle, Factor<T> alpha, Column<const T> x,
                       Column<T> y) {
    a.for_each_row([&](Index i, Interval row) {
        Sum<T> excess = Sum<T>::zero();
        const Sum<T> sum = a.times(row, x, [&](Index p, Index j) {
            if (!triangle.is_inside(i, j)) [[unlikely]]
                excess += x[j] * a.value(p);
        });
        y.set(i, (y[i] + sum * alpha) - (excess - x[i]) * alpha);
    });
}

// Symmetric or Hermitian with a stored diagonal. This kernel alone never reads the values of the other
// triangle.
template <Element T, class I, Uplo Side>
void add_symmetric(const Csr<T, I> a, const Half<Side, Mirror::added> half, Factor<T> alpha,
                   Column<const T> x, Column<T> y) {
    a.for_each_row([&](Index i, Interval row) {
        const Sum<T> scaled = x[i] * alpha;
        Sum<T> sum = Sum<T>::zero();
        a.for_each_entry(row, [&](Index p, Index j) {
            if (half.is_inside(i, j)) [[likely]] {
                const Factor<T> value = a.value(p);
                sum += x[j] * value;
                y.add(j, scaled * half.image_of(value));
            } else if (j == i) {
                sum += x[j] * a.value(p);
            }
        });
        y.add(i, sum * alpha);
    });
}

// The four_way_sum of the whole row i. On the way the entries inside the triangle give their mirror images to
// y, and the others are shown to not_inside(position, column).
template <Element T, class I, class AnyHalf, class NotInside>
VTR_INLINE Sum<T> sum_and_mirror_row(const Csr<T, I>& a, AnyHalf half, Index i, Sum<T> scaled,
                                     Column<const T> x, Column<T> y, NotInside not_inside) {
    return four_way_sum(a.row(i), [&](Index p) VTR_INLINE_LAMBDA {
        const Index j = a.column(p);
        const Factor<T> value = a.value(p);
        const Sum<T> term = x[j] * value;
        if (half.is_inside(i, j)) [[likely]] {
            half.add_image(y, j, scaled * half.image_of(value));
        } else {
            not_inside(p, j);
        }
        return term;
    });
}

// The same matrices as add_symmetric, by taking the excess back.
template <Element T, class I, Uplo Side>
void add_symmetric_by_whole_rows(const Csr<T, I> a, const Half<Side, Mirror::added> half, Factor<T> alpha,
                                 Column<const T> x, Column<T> y) {
    for (Index i = a.rows.first; i < a.rows.end; ++i) {
        ExcessPositions excess;
        const Sum<T> sum = sum_and_mirror_row(a, half, i, x[i] * alpha, x, y, [&](Index p, Index j) {
            if (j != i) excess.note(p);
        });
        Sum<T> negated = Sum<T>::zero() - sum;
        for_each_excess_term(a, half, i, excess, x, [&](Sum<T> term) { negated += term; });
        y.subtract(i, negated * alpha);
    }
}

// Antisymmetric, or symmetric or Hermitian with a unit diagonal.
template <Element T, class I, class AnyHalf>
void add_mirrored_without_diagonal(const Csr<T, I> a, const AnyHalf half, Factor<T> alpha, Column<const T> x,
                                   Column<T> y) {
    for (Index i = a.rows.first; i < a.rows.end; ++i) {
        const Sum<T> scaled = x[i] * alpha;
        Sum<T> excess = Sum<T>::zero();
        const Sum<T> sum = sum_and_mirror_row(
            a, half, i, scaled, x, y, [&](Index p, Index j) { excess += x[j] * (a.value(p) * alpha); });

        const Sum<T> with_whole_row = y[i] + sum * alpha;
        if constexpr (AnyHalf::mirror == Mirror::subtracted) {
            y.set(i, with_whole_row - excess);
        } else if constexpr (has_32_bits<I>) {
            y.set(i, (with_whole_row + scaled) - excess);
        } else {
            y.set(i, (with_whole_row - excess) + scaled);
        }
    }
}

template <Element T, class I, Uplo Side, Mirror Images>
void choose_and_add(const Call<T, I>& call, Interval rows, const Half<Side, Images> half) {
    const Kind& kind = call.kind;
    const Csr a(call, rows);
    const Factor<T> alpha = load_factor(call.alpha);

    // In one kernel, csr?nsun, x and y begin at the first row of the range.
    const bool is_plain_symmetric = kind.type == Type::symmetric && !kind.conjugated && !kind.unit;
    const Index first_element = is_plain_symmetric && Side == Uplo::upper ? a.rows.first : kind.base;
    const Column<const T> x{call.b - first_element, 1, 0};
    const Column<T> y{call.c - first_element, 1, 0};

    if constexpr (Images == Mirror::none) {
        if (kind.unit) {
            add_unit_triangle(a, half, alpha, x, y);
        } else {
            add_triangle(a, half, alpha, x, y);
        }
    } else if (half.ignores_diagonal()) {
        add_mirrored_without_diagonal(a, half, alpha, x, y);
    } else if constexpr (Images == Mirror::added) {
        if (!is_complex<T> || is_plain_symmetric || kind.base == 1) {
            add_symmetric(a, half, alpha, x, y);
        } else {
            add_symmetric_by_whole_rows(a, half, alpha, x, y);
        }
    }
}

}  // namespace

template <Element T, class I>
void add_half_times_vector(const Call<T, I>& call, Interval rows) {
    with_half(call.kind, [&](auto half) { run_kernel([&] { choose_and_add(call, rows, half); }); });
}

#define INSTANTIATE(p, T) VTR_INSTANTIATE_FOR_ROWS(add_half_times_vector, T)
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::sparse
