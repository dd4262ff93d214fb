// General products, each one sweep from the left.
#include "blas/level1/elementwise.hpp"
#include "blas/level2/level2.hpp"
#include "blas/level2/sweep.hpp"
#include "blas/level2/walk.hpp"

namespace vtr::blas {
namespace {

// alpha times the dot products of a dense group. The even and the odd rows have sums of their own (floats:
// four), and so have the four real products of a complex term.
template <Element T, Element A, int Count>
VTR_INLINE std::array<T, Count> scaled_sums(Index rows, T alpha, bool conjugate, auto visit) {
    // The lanes are folded to one total per column before alpha multiplies it, so each result has
    // a single rounding by alpha.
    if constexpr (std::same_as<T, float>) {
        const auto sums = ordered_sums<T, SumRule<4, fold::Halves>, Count>(rows, visit);
        return values_of<Count>([&](int c) { return alpha * sums[c]; });
    } else {
        constexpr int lanes = Vec<T>::lanes;
        // The lanes come back unfolded. A complex A takes two sums for each column c, at 2c and 2c
        // + 1, and join_sums makes complex lanes of them; a real A takes one, at c.
        const auto apart =
            ordered_sums<T, SumRule<lanes, fold::Apart, Rest::in_lanes>, Count * parts_of<A>>(rows, visit);
        const auto lane = [&](int c, int l) {
            if constexpr (is_complex<A>) {
                return conj_if(conjugate, join_sums(apart[2 * c][l], apart[2 * c + 1][l], conjugate));
            } else {
                return apart[c][l];
            }
        };
        return values_of<Count>([&](int c) {
            // With one lane there is no odd half and zero stands in for it. The index is written
            // lanes - 1 so that it stays inside the array in that case too.
            const T even = lane(c, 0), odd = lanes == 2 ? lane(c, lanes - 1) : zero<T>;
            // For double alpha multiplies each half before they are added, for complex types
            // after. The two forms can differ in the last bit, so merging them would change
            // results.
            return std::same_as<T, double> ? alpha * even + alpha * odd : alpha * (even + odd);
        });
    }
}

// y += alpha A u and v += alpha op(A) x for a dense matrix, of type T or real. One of y and x may be Absent.
template <Element T, Element A, class Y, class X>
VTR_FLATTEN void sweep_dense(Index n, T alpha, const Columns<const A> a, bool conjugate, Strided<const T> u,
                             Y y, X x, Strided<T> v) {
    // Absent settles at compile time which half of the work exists. Without y the factors are zero
    // and u is not read; without x nothing is written to v. A caller may therefore pass any vector
    // of the right type in the idle place.
    constexpr bool updates = !std::same_as<Y, Absent>, sums = !std::same_as<X, Absent>;
    const auto times = [](Vec<T> x_here) {
        return [=](Vec<A> values) {
            if constexpr (is_complex<A>) {
                return products_by_parts(x_here, values);
            } else {
                return std::array{values * x_here};
            }
        };
    };
    // Shared by the calls of groups_of below: each narrower width goes on at the column where the
    // wider one stopped, so their order must stay from wide to narrow.
    Index j = 0;
    const auto groups_of = [&](auto count) {
        for (; j + count <= n; j += count) {
            const Group<T, A, count> group(
                a, j, 1, values_of<count>([&](int c) { return updates ? alpha * u[j + c] : zero<T>; }));
            const auto visit =
                group.template visitor<Spelling("y01234567").of(count)>(a.all_rows.first, y, x, times);
            // The dot products of a group are complete before v changes, and each element of v is
            // written once per call, by the group that holds its column.
            if constexpr (sums) {
                const auto scaled = scaled_sums<T, A, count>(a.all_rows.size(), alpha, conjugate, visit);
                unroll<count>([&](int c) { v.set(j + c, v[j + c] + scaled[c]); });
            } else {
                for_each_vector<T>(a.all_rows.size(), visit);
            }
        }
    };
    // As many columns as there are registers for.
    if constexpr (!is_complex<A> && updates != sums) groups_of(Constant<8>{});
    // A real matrix with updates alone and n = 15 goes as 8 + 4 + 1 + 1 + 1 columns. A complex one
    // with both halves and n = 5 goes as 2 + 2 + 1. The last call, with width 1, takes whatever is
    // left, so any n is covered.
    groups_of(Constant < is_complex<A> && updates && sums ? 2 : 4 > {});
    groups_of(Constant<1>{});
}

template <Element T, Element A>
void dense_product(Op op, Index n, T alpha, Columns<const A> a, Strided<const T> x, Strided<T> y) {
    // Here y is indexed by rows and x by columns. The y at the end of the call fills the place of
    // v, which stays untouched because the sweep has no sums.
    if (op == Op::none)
        return with_unit_steps([&](auto to) { sweep_dense(n, alpha, a, false, x, to, Absent{}, y); }, y);

    // With a strided vector the sums reach y every 1000 rows, except for floats.
    const Index m = a.all_rows.end;
    // Each block runs through all n columns and adds alpha times its partial sums to y, so the
    // block size affects rounding. Otherwise the block is m rows long and each element of y gets
    // one addition.
    const bool in_blocks = (x.step != 1 || y.step != 1) && !std::same_as<T, float>;
    for_each_block(m, in_blocks ? 1000 : m, [&](Index i, Index rows) {
        const auto sum = [&](auto from) {
            sweep_dense(n, alpha, a.only({i, i + rows}), op == Op::conjugate_transpose, x, Absent{}, from, y);
        };
        with_unit_steps(sum, x);
    });
}

// The loop tests just the first column of a group, so the interval must hold whole groups. With
// O.columns = 4 an interval of 6 columns would also reach columns 6 and 7 of the matrix and the
// vectors.
template <Order O, Element T, class Y, class X>
[[gnu::noinline]] VTR_FLATTEN void sweep_band(const Sweep<O, T, Y, X> sweep, Interval columns, T alpha,
                                              Strided<const T> x, Strided<T> y) {
    for (Index j = columns.first; j < columns.end; j += O.columns) {
        auto sums = values_of<O.columns>([](int) { return zero<T>; });
        sweep(j, 1, values_of<O.columns>([&](int c) { return sweep.updates ? alpha * x[j + c] : zero<T>; }),
              sums);
        // The sums start from zero and not from y, because alpha has to multiply the finished dot
        // product before y is added.
        if constexpr (sweep.sums) unroll<O.columns>([&](int c) { y.set(j + c, y[j + c] + alpha * sums[c]); });
    }
}

template <Element T>
void band_product(Op op, Index n, T alpha, Columns<const T> a, Strided<const T> x, Strided<T> y) {
    if (op == Op::none) {
        const auto update = [&]<class Y>(auto order, Walk walk, Y to) {
            sweep_band(Sweep<order.value, T, Y, Absent>{a, to, {}}, walk.columns, alpha, x, y);
        };
        // The updates need no regions: all n columns form one walk with no flags. In the lambda
        // above, y is passed once more only to fill the place of the sums' target.
        return in_order<variant::band_by_columns, T>({{0, n}, true}, 0, 4, update, y);
    }
    const auto sum = [&]<class X>(auto order, Walk walk, X from, auto) {
        const Sweep<order.value, T, Absent, X> sweep{a, {}, from, {op == Op::conjugate_transpose, false}};
        sweep_band(sweep, walk.columns, alpha, x, y);
    };
    // The dot products take their order from the region of the band as well as from op, hence the
    // two sets of flags joined in the key.
    for_each_region(a, n, true, [&](Walk walk, unsigned region) {
        in_order<variant::band_by_sums, T>(walk, region | variant::of(op), 4, sum, x, y);
    });
}

}  // namespace

// An empty matrix returns before beta is applied, so y then stays as it was. Otherwise y has m
// elements for Op::none and n for the transposed forms, and is scaled first because both products
// below only add to it.
template <Element T, Element A>
void general_product(Op op, Index n, T alpha, Columns<const A> a, Strided<const T> x, T beta, Strided<T> y) {
    const Index m = a.all_rows.end;
    if (m <= 0 || n <= 0) return;
    apply_beta(op == Op::none ? m : n, beta, y);
    // With alpha zero neither A nor x is read, so a NaN in them cannot reach y.
    if (is_zero(alpha)) return;
    // band_product has one type for matrix and vectors, so this branch must not be compiled for a
    // real A with complex vectors.
    if constexpr (std::same_as<T, A>) {
        if (a.storage == Storage::band) return band_product(op, n, alpha, a, x, y);
    }
    dense_product(op, n, alpha, a, x, y);
}

// Adds alpha A x1 to y1 and alpha times the conjugate transpose of A times x2 to y2 in one pass
// over A. Thus x1 and y2 have n elements, x2 and y1 have m. For real types the conjugation has no
// effect.
template <Element T>
void two_products(Index n, T alpha, Columns<const T> a, Strided<const T> x1, Strided<const T> x2, T beta,
                  Strided<T> y1, Strided<T> y2) {
    const Index m = a.all_rows.end;
    if (m <= 0 || n <= 0) return;
    apply_beta(m, beta, y1);
    apply_beta(n, beta, y2);
    if (is_zero(alpha)) return;
    with_unit_steps([&](auto to, auto from) { sweep_dense(n, alpha, a, true, x1, to, from, y2); }, y1, x2);
}

// The type of the matrix comes first, then that of the vectors. The two extra lines at the end use
// this for real matrices with complex vectors, which two_products does not offer.
#define INSTANTIATE_GENERAL(A, T) \
    template void general_product(Op, Index, T, Columns<const A>, Strided<const T>, T, Strided<T>);
#define INSTANTIATE(p, T)                                                                         \
    INSTANTIATE_GENERAL(T, T)                                                                     \
    template void two_products(Index, T, Columns<const T>, Strided<const T>, Strided<const T>, T, \
                               Strided<T>, Strided<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)
INSTANTIATE_GENERAL(float, Complex<float>)
INSTANTIATE_GENERAL(double, Complex<double>)

}  // namespace vtr::blas
