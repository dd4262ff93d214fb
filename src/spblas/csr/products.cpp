// The choice among the CSR products, and the three simple ones: general, diagonal and identity.
#include "spblas/csr/products.hpp"

#include "blas/level1/elementwise.hpp"

namespace vtr::sparse {
namespace {

// Each row is summed in full before alpha multiplies it once, so alpha does not meet the single
// entries as it does in the block kernels for half a matrix. Moving alpha into the sum would
// change the rounding.
template <Element T, class I, Layout L>
void add_general_product(const Csr<T, I> a, Factor<T> alpha, DenseColumns<const T, L> x,
                         DenseColumns<T, L> y) {
    a.for_each_row([&](Index i, Interval row) { y.add(i, a.times(row, x) * alpha); });
}

template <Element T, class I, class Add>
void add_diagonal_product(const Csr<T, I> a, Factor<T> alpha, Add add) {
    a.for_each_row([&](Index i, Interval row) {
        a.for_each_entry(row, [&](Index p, Index j) {
            // Both i and j count from the base of the matrix, so they compare directly. The whole
            // row is searched, which needs no sorted columns, and a diagonal entry stored twice is
            // added twice.
            if (j == i) add(i, a.value(p) * alpha);
        });
    });
}

// An axpy for each row of a row-major block, and otherwise for each column.
template <Element T, class I>
void add_identity_product(const Call<T, I>& call) {
    const DenseOperands<T> dense = dense_operands_of(call);
    const Index m = load(call.m), n = dense.columns.size();
    // With m = 3 and n = 2, a row-major block takes three axpys of length 2, a column-major one
    // two of length 3.
    const Index lines = dense.row_major ? m : n, length = dense.row_major ? n : m;
    for (Index line = 0; line < lines; ++line) {
        blas::axpy<T>(length, load(call.alpha), {dense.b + line * dense.ldb, 1},
                      {dense.c + line * dense.ldc, 1});
    }
}

}  // namespace

template <Element T, class I>
void csr_product(const Call<T, I>& call) {
    const Kind kind = call.kind;
    // The identity leaves first, so neither the stored arrays nor a range of rows is looked at for
    // it.
    if (kind.is_identity()) {
        add_identity_product(call);
        return;
    }
    const bool has_range_of_rows = call.first && !call.has_blocks();
    const Interval rows = has_range_of_rows ? call.range() : Interval{0, load(call.m)};
    // Csr needs at least one row, so an empty range must end here.
    if (rows.first >= rows.end) return;

    if (kind.transposed) {
        add_transposed_product(call, rows);
    } else if (kind.type == Type::general) {
        for_each_group_of_call(call, Pass::over_rows, rows, [&](Interval part, auto x, auto y) {
            add_general_product(Csr(call, part), load_factor(call.alpha), x, y);
        });
    } else if (kind.type == Type::diagonal) {
        // The kernel passes on row numbers that count from the base, hence operands that do so
        // too.
        run_diagonal_kernel(dense_operands_from_base(call), [&](auto add) {
            add_diagonal_product(Csr(call, rows), load_factor(call.alpha), add);
        });
    } else if (call.has_blocks()) {
        add_half_times_block(call, rows);
    } else {
        add_half_times_vector(call, rows);
    }
}

#define INSTANTIATE(start, p, T, I) template void csr_product(const Call<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
