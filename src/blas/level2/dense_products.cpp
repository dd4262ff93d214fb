// Products with a general dense matrix. Its columns are taken from the left, as many at a time as there are
// registers for. No order depends on the size of a group, so there is no table here.
#include "blas/level1/elementwise.hpp"
#include "blas/level2/group.hpp"
#include "blas/level2/level2.hpp"
#include "common/ordered_sum.hpp"

namespace vtr::blas {
namespace {

constexpr Spelling column_after_column = "y01234567";

// A column of a group keeps one register for each real of its factor or of its sum, and two for both.
template <Element A>
constexpr int widest = 8 / parts_of<A>;

// alpha A for an m x n matrix, which may be real where alpha and the vectors are complex.
template <Element T, Element A>
struct ScaledMatrix {
    Index m, n;
    T alpha;
    Matrix<const A> a;

    // body(j, the group from column j on) for groups of at most Widest columns.
    template <int Widest, class Body>
    VTR_FLATTENED void for_each_column_group(Body body) const {
        const auto columns = Columns<const A>::dense(m, n, a);
        for_each_group<Widest>({0, n}, [&](auto width, Index j) VTR_FLATTENED {
            body(j, Group<A, width>(columns, opaque(j), 1));
        });
    }

    // alpha times an element of x, or times the sum of a column. With a real A nothing but alpha mixes real
    // and imaginary parts. So if that is one, it must not turn one part into NaN where the other is infinite.
    VTR_INLINE T scaled(T value) const {
        if (is_complex<T> && !is_complex<A> && is_one(alpha)) return value;
        return alpha * value;
    }

    // The factors with which the columns from j on are added to the result.
    template <int Count>
    VTR_INLINE Across<T, Count> factors(Strided<const T> x, Index j) const {
        return broadcast_each(values_of<Count>([&](int c) { return scaled(x[j + c]); }));
    }
};

// The terms of the dot products of some columns with x. A complex column has two, for `join_sums`.
template <Element T, Element A, size_t Count>
VTR_INLINE Across<T, Count * parts_of<A>> dot_terms(const Across<A, Count>& values, Vec<T> x) {
    x = in_register(x);
    return values_of<Count * parts_of<A>>([&](int t) VTR_INLINE_LAMBDA {
        if constexpr (is_complex<A>) {
            return products_by_parts(x, values[t / 2])[t % 2];
        } else {
            return values[t] * x;
        }
    });
}

// y[c] += alpha times dot product c, for Count columns whose `dot_terms` at a cursor are terms_at(cursor).
// Each lane of a vector sums its own rows, and the precisions differ in how they put the lanes together.
template <int Count, Element T, Element A, class TermsAt>
VTR_FLATTENED void add_sums(const ScaledMatrix<T, A>& p, bool conjugate, TermsAt terms_at, Strided<T> y) {
    constexpr int lanes = Vec<T>::lanes;
    using Rule = std::conditional_t<std::same_as<T, float>, SumRule<lanes, fold::Halves>,
                                    SumRule<lanes, fold::Apart, Rest::in_lanes>>;
    const auto sums = ordered_sums<T, Rule, Count * parts_of<A>>(p.m, terms_at);

    const auto scaled_sum = [&](int c) {
        if constexpr (std::same_as<T, float>) {
            return p.alpha * sums[c];
        } else if constexpr (std::same_as<T, double>) {
            return p.alpha * sums[c][0] + p.alpha * sums[c][1];
        } else {
            std::array<T, 2> even_and_odd = {zero<T>, zero<T>};
            unroll<lanes>([&](int lane) {
                if constexpr (is_complex<A>) {
                    // The terms are those of x times the column, so conj(column) x is their conjugate sum.
                    const T joined = join_sums(sums[2 * c][lane], sums[2 * c + 1][lane], conjugate);
                    even_and_odd[lane] = conj_if(conjugate, joined);
                } else {
                    even_and_odd[lane] = sums[c][lane];
                }
            });
            return p.scaled(even_and_odd[0] + even_and_odd[1]);
        }
    };
    const auto scaled = values_of<Count>(scaled_sum);
    unroll<Count>([&](int c) { y.set(c, y[c] + scaled[c]); });
}

// y += alpha A x.
template <Element T, Element A, class Y>
[[gnu::noinline]] VTR_FLATTEN void add_columns(Index m, Index n, T alpha, Matrix<const A> a,
                                               Strided<const T> x, Y y) {
    const ScaledMatrix<T, A> p{m, n, alpha, a};
    p.template for_each_column_group<widest<A>>(
        [&]<int Count>(Index j, const Group<A, Count>& group) VTR_FLATTENED {
            const auto factors = p.template factors<Count>(x, j);
            for_each_vector<T>(p.m, [&](auto at) VTR_INLINE_LAMBDA {
                add_multiples<column_after_column>(at, group.load(at), factors, y);
            });
        });
}

// y += alpha A^T x, or alpha A^H x.
template <Element T, Element A, class X>
[[gnu::noinline]] VTR_FLATTEN void add_dot_products(Index m, Index n, T alpha, Matrix<const A> a,
                                                    bool conjugate, X x, Strided<T> y) {
    const ScaledMatrix<T, A> p{m, n, alpha, a};
    p.template for_each_column_group<widest<A>>(
        [&]<int Count>(Index j, const Group<A, Count>& group) VTR_FLATTENED {
            const auto terms_at = [&](auto at)
                                      VTR_INLINE_LAMBDA { return dot_terms(group.load(at), at.load(x)); };
            add_sums<Count>(p, conjugate, terms_at, y + j);
        });
}

// y1 += alpha A x1 and y2 += alpha A^H x2.
template <Element T, class X, class Y>
[[gnu::noinline]] VTR_FLATTEN void add_both(Index m, Index n, T alpha, Matrix<const T> a, Strided<const T> x1,
                                            X x2, Y y1, Strided<T> y2) {
    const ScaledMatrix<T, T> p{m, n, alpha, a};
    p.template for_each_column_group<widest<T> / 2>(
        [&]<int Count>(Index j, const Group<T, Count>& group) VTR_FLATTENED {
            const auto factors = p.template factors<Count>(x1, j);
            const auto terms_at = [&](auto at) VTR_INLINE_LAMBDA {
                const Across<T, Count> values = group.load_to_keep(at);
                add_multiples<column_after_column>(at, values, factors, y1);
                return dot_terms(values, at.load(x2));
            };
            add_sums<Count>(p, /*conjugate=*/true, terms_at, y2 + j);
        });
}

}  // namespace

template <Element T, Element A>
void add_dense_product(Op op, Index m, Index n, T alpha, Matrix<const A> a, Strided<const T> x,
                       Strided<T> y) {
    if (op == Op::none) {
        with_unit_steps([&](auto to) { add_columns<T, A>(m, n, alpha, a, x, to); }, y);
        return;
    }
    // With a strided vector the sums reach y every 1000 rows, except for floats.
    const bool in_blocks = (x.step != 1 || y.step != 1) && !std::same_as<T, float>;
    const bool conjugate = op == Op::conjugate_transpose;
    for_each_block(m, in_blocks ? 1000 : m, [&](Index i, Index rows) {
        with_unit_steps(
            [&](auto from) { add_dot_products(rows, n, alpha, a.block(i, 0), conjugate, from, y); }, x + i);
    });
}

template <Element T>
void two_products(Index m, Index n, T alpha, Matrix<const T> a, Strided<const T> x1, Strided<const T> x2,
                  T beta, Strided<T> y1, Strided<T> y2) {
    if (m <= 0 || n <= 0) return;
    apply_beta(m, beta, y1);
    apply_beta(n, beta, y2);
    if (is_zero(alpha)) return;
    with_unit_steps([&](auto from, auto to) { add_both<T>(m, n, alpha, a, x1, from, to, y2); }, x2, y1);
}

#define INSTANTIATE_PRODUCT(A, T) \
    template void add_dense_product(Op, Index, Index, T, Matrix<const A>, Strided<const T>, Strided<T>);
#define INSTANTIATE(p, T)                                                                               \
    INSTANTIATE_PRODUCT(T, T)                                                                           \
    template void two_products(Index, Index, T, Matrix<const T>, Strided<const T>, Strided<const T>, T, \
                               Strided<T>, Strided<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)
INSTANTIATE_PRODUCT(float, Complex<float>)
INSTANTIATE_PRODUCT(double, Complex<double>)

}  // namespace vtr::blas
