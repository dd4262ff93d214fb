// Products that are too thin for a tile, or that got no memory for panels. They come in two forms:
//
//     update form   A as it is stored: C receives a(i, l) (b(l, j) alpha) term by term, in ascending l
//     dot form      A transposed: an element of C receives one sum over l, which starts at +0, times alpha
//
// Each form has one loop for short columns or short sums and one for all others.
#include <cstring>

#include "blas/gemm/gemm.hpp"
#include "common/ordered_sum.hpp"

namespace vtr::blas {
namespace {

// The elements of op(B), each in all lanes of a vector.
template <Element T>
class SpreadElements {
public:
    explicit SpreadElements(const Operand<T>& b)
        : first_(b.stored.data),
          down_(b.op == Op::none ? 1 : b.stored.ld),
          across_(b.op == Op::none ? b.stored.ld : 1),
          conjugate_(b.conjugated()) {}

    VTR_INLINE Vec<T> operator()(Index l, Index j) const {
        return conj_if(conjugate_, Vec<T>::template load<1>(first_ + l * down_ + j * across_));
    }

private:
    const T* first_;
    Index down_, across_;
    bool conjugate_;
};

// The operands of the update form, in a copy that no store into C can seem to change.
template <Op OpA, Element T, Element A>
struct UpdateOperands {
    Matrix<const A> a;
    SpreadElements<T> b;
    Multiplier<T> alpha;
    Matrix<T> c;

    explicit UpdateOperands(const Product<T, A>& p)
        : a(p.a.stored.reread()), b(p.b), alpha(p.alpha), c(p.c.reread()) {}

    VTR_INLINE auto column_of_a(Index l) const {
        if constexpr (OpA == Op::none) {
            return a.column(l);
        } else {
            return a.row(l);
        }
    }
    VTR_INLINE Vec<T> factor(Index l, Index j) const { return alpha * b(l, j); }
};

// The update form for columns of at most two vectors: four columns of C stay in registers while l runs. A
// column is covered by one or two pieces of Rows rows. The second ends with the column, and where it overlaps
// the first, both compute the same values:
//
//     m = 7, Rows = 4:    0 1 2 3
//                               3 4 5 6
template <int Rows, int Pieces, Op OpA, Element T, Element A>
[[gnu::noinline]] VTR_FLATTEN void update_short_columns(const Product<T, A>& p) {
    const UpdateOperands<OpA, T, A> operands(p);
    const Index k = p.k;
    const Index last_piece = p.m - Rows;
    const auto piece = [=](int q) { return Cursor<Rows>{q == 0 ? 0 : last_piece}; };

    for_each_group<4>({0, p.n}, [&](auto columns, Index first) {
        const Index j = opaque(first);
        auto sums = values_of<columns * Pieces>(
            [&](int s) { return piece(s % Pieces).load(operands.c.column(j + s / Pieces)); });
        for (Index l = 0; l < k; ++l) {
            const auto a =
                values_of<Pieces>([&](int q) { return in_register(piece(q).load(operands.column_of_a(l))); });
            unroll<columns>([&](int c) {
                const Vec<T> factor = operands.factor(l, j + c);
                unroll<Pieces>([&](int q) { accumulate(sums[c * Pieces + q], a[q] * factor); });
            });
        }
        unroll<columns * Pieces>(
            [&](int s) { piece(s % Pieces).store(operands.c.column(j + s / Pieces), sums[s]); });
    });
}

// The update form for longer columns: one pass over a column of C for every four terms, and one for the rest.
template <Op OpA, Element T, Element A>
[[gnu::noinline]] VTR_FLATTEN void update_long_columns(const Product<T, A>& p) {
    const UpdateOperands<OpA, T, A> operands(p);
    const Index m = p.m;
    const Index k = p.k;
    const auto add_terms = [&](Index j, Index l, auto count) {
        const auto factors = values_of<count>([&](int t) { return operands.factor(l + t, j); });
        T* const column = operands.c.column(j);
        constexpr int vectors_at_once = count < 4 ? 4 : 2;
        for_each_vector<T, vectors_at_once>(m, [&](auto at) {
            Vec<T> sum = at.load(column);
            unroll<count>([&](int t) { sum += at.load(operands.column_of_a(l + t)) * factors[t]; });
            at.store(column, sum);
        });
    };
    for (Index j = 0; j < p.n; ++j) {
        Index l = 0;
        for (; l + 4 <= k; l += 4) add_terms(j, l, Constant<4>{});
        if (l < k) with_constant<1, 2, 3>(k - l, [&](auto count) { add_terms(j, l, count); });
    }
}

// Rows is the widest piece that is still in question.
template <Op OpA, Element T, Element A, int Rows = Vec<T>::lanes>
void add_update_form(const Product<T, A>& p) {
    if (p.m > 2 * Vec<T>::lanes) {
        update_long_columns<OpA>(p);
    } else if (p.m > Rows) {
        update_short_columns<Rows, 2, OpA>(p);
    } else if (p.m == Rows) {
        update_short_columns<Rows, 1, OpA>(p);
    } else if constexpr (Rows > 1) {
        add_update_form<OpA, T, A, Rows / 2>(p);
    }
}

// The last step of the dot form: c := c beta + sums alpha, without reading c for a beta of zero.
template <Element T>
class Finish {
public:
    Finish(T alpha, T beta) : alpha_(alpha), beta_(beta), replaces_(is_zero(beta)) {}

    template <class At>
    VTR_INLINE void operator()(At at, T* c, Vec<T> sums) const {
        const Vec<T> term = alpha_ * sums;
        at.store(c, replaces_ ? term : beta_ * at.load(c) + term);
    }

private:
    Multiplier<T> alpha_, beta_;
    bool replaces_;
};

// The dot form for sums of Depth terms, too few to fill a vector: the lanes take neighbouring rows instead.
// So that these lie side by side, op(A) is copied, some rows at a time.
template <int Depth, Element T, Element A>
[[gnu::noinline]] VTR_FLATTEN void form_short_sums(const Product<T, A>& p, T beta) {
    constexpr Index block_rows = 2048 / sizeof(T);
    alignas(64) A copy[Depth][block_rows];
    const SpreadElements<T> b(p.b);
    const Finish<T> finish(p.alpha, beta);

    for_each_block(p.m, block_rows, [&](Index i, Index rows) {
        const Matrix<const A> a = p.a.stored.block(0, i);
        for_each_vector<T, 1>(rows, [&](auto at) {
            unroll<Depth>([&](int l) { at.store(copy[l], conj_if(p.a.conjugated(), at.load(a.row(l)))); });
        });
        for (Index j = 0; j < p.n; ++j) {
            const auto factors = values_of<Depth>([&](int l) { return b(l, j); });
            T* const column = p.c.at(i, j);
            for_each_vector<T, 2>(rows, [&](auto at) {
                Vec<T> sums = Vec<T>::zero();
                unroll<Depth>([&](int l) { sums += at.load(copy[l]) * factors[l]; });
                finish(at, column, sums);
            });
        }
    });
}

// The dot products of the first Rows columns of `a` with b, a pointer or Strided. terms_with(vector of b) is
// the function from a vector of a column to its terms. Each sum has a vector of lanes, or two where there are
// too few sums to keep the adder busy.
template <int Rows, Element T, Element A, class Column, class TermsWith>
std::array<T, Rows> dot_products(Index k, Matrix<const A> a, Column b, TermsWith terms_with) {
    constexpr int lanes = Vec<T>::lanes;
    constexpr int vectors = Rows < 4 && lanes > 1 ? 2 : 1;
    const auto terms_at = [&](auto at) VTR_INLINE_LAMBDA {
        const auto terms_of = terms_with(in_register(at.load(b)));
        return values_of<Rows>([&](int r) VTR_INLINE_LAMBDA { return terms_of(at.load(a.column(r))); });
    };
    if constexpr (vectors > 1) {
        if (k < vectors * lanes) return ordered_sums<T, RunningSum, Rows>(k, terms_at);
    }
    return ordered_sums<T, SumRule<vectors * lanes, fold::Halves>, Rows>(k, terms_at);
}

// The dot form for longer sums. column_of_b(j) is column j of op(B) without its conjugation.
template <Element T, Element A, class ColumnOfB>
[[gnu::noinline]] VTR_FLATTEN void form_long_sums(const Product<T, A>& p, T beta, ColumnOfB column_of_b) {
    const Finish<T> finish(p.alpha, beta);
    const ProductSigns<T> signs(p.a.conjugated(), /*negate=*/false);
    constexpr bool b_is_transposed = !is_contiguous<decltype(column_of_b(0))>;
    const auto terms_with = [=, conjugate_b = p.b.conjugated()](Vec<T> stored_b) {
        const Vec<T> b = b_is_transposed ? conj_if(conjugate_b, stored_b) : stored_b;
        if constexpr (is_complex<A>) {
            return [times_b = signs.times(b)](Vec<A> a) { return times_b(in_register(a)); };
        } else {
            return [b](Vec<A> a) { return a * b; };
        }
    };

    const Index m = p.m;
    const Index k = p.k;
    const Matrix<const A> a = p.a.stored.reread();
    for (Index j = 0; j < p.n; ++j) {
        const auto b = column_of_b(j);
        T* const c = p.c.column(j);
        for_each_group<4>({0, m}, [&](auto rows, Index first) {
            const Index i = opaque(first);
            const auto sums = dot_products<rows, T>(k, a.block(0, i), b, terms_with);
            unroll<rows>([&](int r) { finish(Cursor<1>{i + r}, c, Vec<T>::broadcast(sums[r])); });
        });
    }
}

// The product with this beta. One pair of letters with a transposed A takes the update form too.
template <Element T, Element A>
VTR_INLINE void multiply_with_beta(const Product<T, A>& p, T beta) {
    if (p.m <= 0 || p.n <= 0) return;
    if (p.a.op == Op::none) {
        apply_beta(p.m, p.n, beta, p.c);
        add_update_form<Op::none>(p);
    } else if (is_complex<T> && p.a.op == Op::transpose && p.b.conjugated()) {
        apply_beta(p.m, p.n, beta, p.c);
        if constexpr (is_complex<T>) add_update_form<Op::transpose>(p);
    } else if (p.k >= 1 && p.k <= 3) {
        with_constant<1, 2, 3>(p.k, [&](auto depth) { form_short_sums<depth>(p, beta); });
    } else if (p.b.op == Op::none) {
        form_long_sums(p, beta, [b = p.b.stored](Index j) { return b.column(j); });
    } else {
        form_long_sums(p, beta, [b = p.b.stored](Index j) { return b.row(j); });
    }
}

}  // namespace

template <Element T, Element A>
void small_gemm(const Product<T, A>& product) {
    multiply_with_beta(product, product.beta);
}

template <Element T, Element A>
void add_small_product(const Product<T, A>& product) {
    multiply_with_beta(product, one<T>);
}

template <Element T>
void scale_matrix(Index m, Index n, T beta, Matrix<T> c) {
    if (m <= 0 || n <= 0) return;
    // Columns without a gap between them are one long column.
    const Index length = c.ld == m ? m * n : m;
    const Index columns = c.ld == m ? 1 : n;
    const Multiplier factor(beta);
    for (Index j = 0; j < columns; ++j) {
        T* column = c.column(j);
        if (is_zero(beta)) {
            std::memset(column, 0, length * sizeof(T));
        } else {
            for_each_vector<T>(length, [=](auto at) { at.store(column, factor * at.load(column)); });
        }
    }
}

#define INSTANTIATE(p, T)                               \
    template void add_small_product(const Product<T>&); \
    template void scale_matrix(Index, Index, T, Matrix<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)
template void small_gemm(const Product<Complex<float>, float>&);
template void small_gemm(const Product<Complex<double>, double>&);

}  // namespace vtr::blas
