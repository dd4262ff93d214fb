// Products that are too thin for a tile, or that got no memory for panels. They come in two forms:
// columns of C are updated with columns of A, or each element of C is a dot product.
#include <cstring>

#include "blas/gemm/gemm.hpp"
#include "common/ordered_sum.hpp"

namespace vtr::blas {
namespace {

// Each element of C receives its terms a(i, l) (b(l, j) alpha) one by one, in ascending l.
template <Op OpA, Element T, Element A>
void update_columns(const Product<T, A>& p) {
    const auto column_of_a = [a = p.a.stored](Index l) {
        if constexpr (OpA == Op::none) {
            return a.column(l);
        } else {
            return a.row(l);
        }
    };
    apply_beta(p.m, p.n, p.beta, p.c);
    for (Index j = 0; j < p.n; ++j) {
        const auto add_terms = [&, c = p.c.column(j)](Index l, auto count) VTR_INLINE_LAMBDA {
            std::array<Vec<T>, count> factors;
            unroll<count>([&](int t)
                              VTR_INLINE_LAMBDA { factors[t] = Vec<T>::broadcast(p.b(l + t, j) * p.alpha); });
            for_each_vector<T, 2>(p.m, [=](auto at) {
                Vec<T> sum = at.load(c);
                unroll<count>([&](int t)
                                  VTR_INLINE_LAMBDA { sum += at.load(column_of_a(l + t)) * factors[t]; });
                at.store(c, sum);
            });
        };
        Index l = 0;
        for (; l + 4 <= p.k; l += 4) add_terms(l, Constant<4>{});
        for (; l < p.k; ++l) add_terms(l, Constant<1>{});
    }
}

// Each sum runs from +0 in ascending l and is then multiplied by alpha. Rows of `a` are contiguous.
template <Element T, Element A>
void form_dot_products(const Product<T, A>& p) {
    const auto form = [&](Index i, Index j, auto rows) VTR_INLINE_LAMBDA {
        const auto sums = ordered_sums<T, RunningSum, rows>(p.k, [&, b = p.b.column(j)](auto at) {
            const Vec<T> factor = conj_if(p.b.conjugated(), at.load(b));
            std::array<Vec<T>, rows> terms;
            unroll<rows>([&](int r) VTR_INLINE_LAMBDA {
                terms[r] = conj_if(p.a.conjugated(), at.load(p.a.stored.column(i + r))) * factor;
            });
            return terms;
        });
        for (int r = 0; r < rows; ++r) {
            const T term = sums[r] * p.alpha;
            p.c.set(i + r, j, is_zero(p.beta) ? term : p.c(i + r, j) * p.beta + term);
        }
    };
    for (Index j = 0; j < p.n; ++j) {
        Index i = 0;
        for (; i + 4 <= p.m; i += 4) form(i, j, Constant<4>{});
        for (; i < p.m; ++i) form(i, j, Constant<1>{});
    }
}

}  // namespace

template <Element T, Element A>
void small_gemm(const Product<T, A>& product) {
    if (product.m <= 0 || product.n <= 0) return;
    if (product.a.op == Op::none) return update_columns<Op::none>(product);
    if constexpr (is_complex<T>) {
        if (product.a.op == Op::transpose && product.b.conjugated())
            return update_columns<Op::transpose>(product);
    }
    form_dot_products(product);
}

template <Element T>
void scale_matrix(Index m, Index n, T beta, Matrix<T> c) {
    if (m <= 0) return;
    const Multiplier factor(beta);
    for (Index j = 0; j < n; ++j) {
        T* column = c.column(j);
        if (is_zero(beta)) {
            std::memset(column, 0, m * sizeof(T));
        } else {
            for_each_vector<T>(m, [=](auto at) { at.store(column, factor * at.load(column)); });
        }
    }
}

#define INSTANTIATE(p, T)                        \
    template void small_gemm(const Product<T>&); \
    template void scale_matrix(Index, Index, T, Matrix<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)
template void small_gemm(const Product<Complex<float>, float>&);
template void small_gemm(const Product<Complex<double>, double>&);

}  // namespace vtr::blas
