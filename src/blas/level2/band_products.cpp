// Products with a general band: one sweep for each group of columns, from the left.
#include "blas/level2/level2.hpp"
#include "blas/level2/orders.hpp"
#include "blas/level2/sweep.hpp"
#include "blas/level2/walk.hpp"

namespace vtr::blas {
namespace {

constexpr Index any_width = 4;  // a general band has no diagonal block that would limit a group

// y += alpha A x for some columns of A, which fill whole groups.
template <Order O, Element T, class Y>
[[gnu::noinline]] VTR_FLATTEN void add_band_columns(Interval columns, T alpha, const Columns<const T>& band,
                                                    Strided<const T> x, Y y) {
    const Columns<const T> a = band;  // a copy that no store into y can seem to change
    for (Index j = columns.first; j < columns.end; j += O.columns) {
        const auto factors = values_of<O.columns>([&](int c) { return alpha * x[j + c]; });
        Sweep<O, T>(a, j, 1).update(y, factors);
    }
}

// The elements of y += alpha op(A) x that belong to some columns of A, which fill whole groups.
template <Order O, Element T, class X>
[[gnu::noinline]] VTR_FLATTEN void add_band_dots(Op op, Interval columns, T alpha,
                                                 const Columns<const T>& band, X x, Strided<T> y) {
    const Columns<const T> a = band;
    const ProductSigns<T> signs(/*conjugate=*/op == Op::conjugate_transpose, /*negate=*/false);
    const auto zeros = values_of<O.columns>([](int) { return zero<T>; });
    for (Index j = columns.first; j < columns.end; j += O.columns) {
        const auto dots = Sweep<O, T>(a, j, 1).dot(x, signs, zeros);
        unroll<O.columns>([&](int c) { y.set(j + c, y[j + c] + alpha * dots[c]); });
    }
}

}  // namespace

template <Element T>
void add_band_product(Op op, Index n, T alpha, const Columns<const T>& a, Strided<const T> x, Strided<T> y) {
    if (op == Op::none) {
        const auto add_part = [&](auto order, const Walk& part, auto to) {
            add_band_columns<order.value>(part.columns, alpha, a, x, to);
        };
        in_order<variant::band_by_columns, T>({{0, n}, From::left}, variant::band, any_width, add_part, y);
    } else {
        // The step of y has a say in the order, but the loop gains nothing from knowing it.
        const auto add_part = [&](auto order, const Walk& part, auto from, auto /*to*/) {
            add_band_dots<order.value>(op, part.columns, alpha, a, from, y);
        };
        for_each_region(a, n, From::left, [&](const Walk& walk, variant::Flags region) {
            in_order<variant::band_by_dots, T>(walk, region | variant::of(op), any_width, add_part, x, y);
        });
    }
}

#define INSTANTIATE(p, T) \
    template void add_band_product(Op, Index, T, const Columns<const T>&, Strided<const T>, Strided<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
