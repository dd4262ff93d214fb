// General, symmetric and Hermitian products: each is one sweep from the left.
#include "blas/level1/elementwise.hpp"
#include "blas/level2/level2.hpp"
#include "blas/level2/sweep.hpp"

namespace vtr::blas {
namespace {

// Sweeps all n columns with the factors alpha x(j), and hands each column's dot product to
// finish(j, sum).
template <Element T, Element A, class Y, class X>
VTR_FLATTEN void sweep_all(Index n, Sweep<T, A, Y, X> sweep, T alpha, Strided<const T> x, auto finish) {
    const auto sweep_group = [&](Index j, auto count) {
        const auto sums =
            sweep(j, values_of<count>([&](int c) { return sweep.updates ? alpha * x[j + c] : zero<T>; }));
        unroll<count>([&](int c) { finish(j + c, sums[c]); });
    };
    // Columns without ragged ends go eight at a time if the registers allow it: more streams draw more from
    // memory.
    Index done = 0;
    if constexpr (sweep.updates != sweep.sums && !is_complex<A>) {
        const bool even = sweep.a.rows(0) == sweep.a.rows(n - 1);
        for (; even && done + 8 <= n; done += 8) sweep_group(done, Constant<8>{});
    }
    for_each_group<sweep.widest>(n - done, true, [&](Index j, auto count) { sweep_group(done + j, count); });
}

template <Element T>
auto add_to(Strided<T> y, T alpha) {
    return [=](Index j, ColumnSum<T> sum) { y.set(j, y[j] + sum.times(alpha)); };
}

}  // namespace

template <Element T, Element A>
void general_product(Op op, Index n, T alpha, Columns<const A> a, Strided<const T> x, T beta, Strided<T> y) {
    const Index m = a.all_rows.end;
    if (m <= 0 || n <= 0) return;
    apply_beta(op == Op::none ? m : n, beta, y);
    if (is_zero(alpha)) return;

    if (op == Op::none) {
        const auto update = [&]<class Y>(Y to) {
            sweep_all(n, Sweep<T, A, Y, Absent>{a, to, {}}, alpha, x, [](Index, ColumnSum<T>) {});
        };
        return with_unit_steps(update, y);
    }
    // With a strided vector the sums over a dense matrix reach y every 1000 rows, except for floats.
    const bool in_blocks = (x.step != 1 || y.step != 1) && !std::same_as<T, float> && a.above >= n;
    for_each_block(m, in_blocks ? 1000 : m, [&](Index i, Index rows) {
        const auto sum = [&]<class X>(X from) {
            const Sweep<T, A, Absent, X> sweep{
                a.only({i, i + rows}), {}, from, op == Op::conjugate_transpose};
            sweep_all(n, sweep, alpha, x, add_to(y, alpha));
        };
        with_unit_steps(sum, x);
    });
}

template <Element T>
void two_products(Index n, T alpha, Columns<const T> a, Strided<const T> x1, Strided<const T> x2, T beta,
                  Strided<T> y1, Strided<T> y2) {
    const Index m = a.all_rows.end;
    if (m <= 0 || n <= 0) return;
    apply_beta(m, beta, y1);
    apply_beta(n, beta, y2);
    if (is_zero(alpha)) return;
    const auto both = [&]<class Y, class X>(Y to, X from) {
        sweep_all(n, Sweep<T, T, Y, X>{a, to, from, true}, alpha, x1, add_to(y2, alpha));
    };
    with_unit_steps(both, y1, x2);
}

// Each element off the diagonal is read once and used twice, as itself and as its mirror image.
template <Element T>
void self_adjoint_product(Uplo uplo, Index n, T alpha, Columns<const T> a, Strided<const T> x, T beta,
                          Strided<T> y) {
    apply_beta(n, beta, y);
    if (is_zero(alpha)) return;
    const auto finish = [&](Index j, ColumnSum<T> sum) {
        y.set(j, (y[j] + load(as_reals(a.column(j) + j)) * (alpha * x[j])) + alpha * sum.total());
    };
    const auto both = [&]<class Y, class X>(Y to, X from) {
        sweep_all(n, Sweep<T, T, Y, X>{a.half(uplo, 1), to, from, true}, alpha, x, finish);
    };
    with_unit_steps(both, y, x);
}

#define INSTANTIATE_GENERAL(A, T) \
    template void general_product(Op, Index, T, Columns<const A>, Strided<const T>, T, Strided<T>);
#define INSTANTIATE(p, T)                                                                         \
    INSTANTIATE_GENERAL(T, T)                                                                     \
    template void two_products(Index, T, Columns<const T>, Strided<const T>, Strided<const T>, T, \
                               Strided<T>, Strided<T>);                                           \
    template void self_adjoint_product(Uplo, Index, T, Columns<const T>, Strided<const T>, T, Strided<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)
INSTANTIATE_GENERAL(float, Complex<float>)
INSTANTIATE_GENERAL(double, Complex<double>)

}  // namespace vtr::blas
