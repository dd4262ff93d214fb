// y += alpha A^T x in CSR. A stored row is a column of the transpose, so row i adds multiples of x[i] all
// over y.
#include "spblas/csr/products.hpp"

namespace vtr::sparse {
namespace {

template <Element T, class I, Layout L>
void add_transposed_general(const Csr<T, I> a, Factor<T> alpha, DenseColumns<const T, L> x,
                            DenseColumns<T, L> y) {
    a.for_each_row([&](Index i, Interval row) {
        const RowOf<T, L> scaled = x[i] * alpha;
        a.for_each_entry(row, [&](Index p, Index j) { y.add(j, scaled * a.value(p)); });
    });
}

// When a unit diagonal is added: before the excess is taken back in mv, and after it in mm.
enum class UnitComes { first, last };

template <Element T, class I, Uplo Side, Layout L>
void add_transposed_triangle(const Csr<T, I> a, const Triangle<Side> triangle, UnitComes unit_comes,
                             Factor<T> alpha, DenseColumns<const T, L> x, DenseColumns<T, L> y) {
    a.for_each_row([&](Index i, Interval row) {
        const RowOf<T, L> scaled = x[i] * alpha;
        ExcessPositions excess;
        a.for_each_entry(row, [&](Index p, Index j) {
            y.add(j, scaled * a.value(p));
            if (triangle.is_excess(i, j)) excess.note(p);
        });

        if (triangle.unit && unit_comes == UnitComes::first) y.add(i, scaled);
        a.for_each_entry(excess.span(), [&](Index p, Index j) {
            if (!triangle.is_excess(i, j)) return;
            y.subtract(j, has_32_bits<I> ? x[i] * (a.value(p) * alpha) : scaled * a.value(p));
        });
        if (triangle.unit && unit_comes == UnitComes::last) y.add(i, scaled);
    });
}

}  // namespace

template <Element T, class I>
void add_transposed_product(const Call<T, I>& call, Interval rows) {
    if (call.kind.type == Type::general) {
        for_each_group_of_call(call, Pass::over_rows, rows, [&](Interval part, auto x, auto y) {
            add_transposed_general(Csr(call, part), load_factor(call.alpha), x, y);
        });
        return;
    }
    const UnitComes unit_comes = call.has_blocks() ? UnitComes::last : UnitComes::first;
    with_triangle(call.kind, [&](auto triangle) {
        for_each_group_of_call(call, Pass::over_rows, rows, [&](Interval part, auto x, auto y) {
            add_transposed_triangle(Csr(call, part), triangle, unit_comes, load_factor(call.alpha), x, y);
        });
    });
}

#define INSTANTIATE(p, T) VTR_INSTANTIATE_FOR_ROWS(add_transposed_product, T)
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::sparse
