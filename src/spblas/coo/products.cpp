// y += alpha op(A) x in COO. The entries are taken as they come, and each adds its terms to y at once. A unit
// diagonal comes after them all.
#include "blas/level1/elementwise.hpp"
#include "spblas/coo/matrix.hpp"

namespace vtr::sparse {
namespace {

// While the entries stay in one row, its element of y stays in a register.
template <Element T, class I, Layout L>
void add_general_product(const Coo<T, I> a, Factor<T> alpha, DenseColumns<const T, L> x,
                         DenseColumns<T, L> y) {
    for (Index p = a.positions.first; p < a.positions.end;) {
        const Index i = a.row(p);
        RowOf<T, L> sum = y[i];
        p = take_while(
            {p, a.positions.end}, [&](Index q) { return a.row(q) == i; },
            [&](Index q) { sum += x[a.column(q)] * (a.value(q) * alpha); });
        y.set(i, sum);
    }
}

template <Element T, class I, class Add>
void add_diagonal_product(const Coo<T, I> a, Factor<T> alpha, Add add) {
    a.for_each_entry([&](Index p, Index i, Index j) {
        if (i == j) add(i, a.value(p) * alpha);
    });
}

// How the three factors of a term off the diagonal are grouped. It shows in the rounding.
enum class AlphaMeets { value, x };

template <AlphaMeets First, Element T, class I, class AnyHalf, Layout L>
void add_half_product(const Coo<T, I> a, const AnyHalf half, Factor<T> alpha, DenseColumns<const T, L> x,
                      DenseColumns<T, L> y) {
    const auto term = [&](Factor<T> value, Index j) VTR_INLINE_LAMBDA {
        return First == AlphaMeets::x ? (x[j] * alpha) * value : x[j] * (value * alpha);
    };
    a.for_each_entry([&](Index p, Index i, Index j) {
        if (half.is_inside(i, j)) [[likely]] {
            const Factor<T> value = a.value(p);
            y.add(i, term(value, j));
            half.add_image(y, j, term(half.image_of(value), i));
        } else if (i == j && !half.ignores_diagonal()) {
            y.add(i, x[i] * (a.value(p) * alpha));
        }
    });
}

// Alpha meets x first in the unit triangular kernels, and in the symmetric and Hermitian ones with 64-bit
// integers.
template <Element T, class I, Uplo Side, Mirror Images, Layout L>
void add_half_in_its_grouping(const Coo<T, I>& a, Half<Side, Images> half, Factor<T> alpha,
                              DenseColumns<const T, L> x, DenseColumns<T, L> y) {
    if constexpr (Images == Mirror::added && !has_32_bits<I>) {
        add_half_product<AlphaMeets::x>(a, half, alpha, x, y);
    } else if constexpr (Images != Mirror::none) {
        add_half_product<AlphaMeets::value>(a, half, alpha, x, y);
    } else if (half.unit) {
        add_half_product<AlphaMeets::x>(a, half, alpha, x, y);
    } else {
        add_half_product<AlphaMeets::value>(a, half, alpha, x, y);
    }
}

// The range of an mv selects entries, but only the mirrored kernels and the general ones of base 1 heed it.
template <Element T, class I>
Interval positions_of(const Call<T, I>& call) {
    const Kind kind = call.kind;
    if (kind.is_identity()) return {0, 0};
    const bool heeds_range = kind.is_mirrored() || (kind.type == Type::general && kind.base == 1);
    if (heeds_range && !call.has_blocks()) return call.range();
    return {0, load(call.entries)};
}

}  // namespace

template <Element T, class I>
void coo_product(const Call<T, I>& call) {
    const Kind kind = call.kind;
    if (kind.is_identity() && !call.has_blocks()) {
        blas::axpy<T>(load(call.m), load(call.alpha), {call.b, 1}, {call.c, 1});
        return;
    }
    const Interval positions = positions_of(call);
    if (positions.size() < 1 && !kind.unit) return;

    const auto alpha = [&] { return load_factor(call.alpha); };
    if (kind.type == Type::general) {
        for_each_group_of_call(call, Pass::over_entries, positions, [&](Interval part, auto x, auto y) {
            add_general_product(Coo(call, part), alpha(), x, y);
        });
    } else if (kind.type == Type::diagonal) {
        run_diagonal_kernel(dense_operands_from_base(call),
                            [&](auto add) { add_diagonal_product(Coo(call, positions), alpha(), add); });
    } else {
        with_half(kind, [&](auto half) {
            for_each_group_of_call(call, Pass::over_entries, positions, [&](Interval part, auto x, auto y) {
                add_half_in_its_grouping(Coo(call, part), half, alpha(), x, y);
            });
        });
    }
    if (kind.unit) add_identity(load(call.m), alpha(), dense_operands_of(call));
}

#define INSTANTIATE(start, p, T, I) template void coo_product(const Call<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
