// The product with a symmetric or Hermitian matrix, for any table of orders. Each element off the diagonal is
// read once and used twice, as itself and as its mirror image; the example in order.hpp goes through it.
#pragma once

#include "blas/level2/level2.hpp"
#include "blas/level2/orders.hpp"
#include "blas/level2/sweep.hpp"
#include "blas/level2/walk.hpp"

namespace vtr::blas {

// y += alpha A x for the part of A that the group of columns from j on stands for.
template <Order O, Element T, class X, class Y>
VTR_FLATTENED void add_group(Uplo uplo, Index j, T alpha, const Columns<const T>& a, X x, Y y) {
    constexpr int count = O.columns;
    const auto inputs = values_of<count>([&](int c) { return load(element(x, j + c)); });
    const auto factors = values_of<count>([&](int c) { return alpha * inputs[c]; });
    auto dots = values_of<count>([](int) { return zero<T>; });

    // The group's diagonal block, from whichever side of the diagonal is stored.
    const auto diagonal = [&](int r) { return load(as_reals(a.column(j + r) + j + r)); };
    const auto off_diagonal = [&](int r, int c) {
        const bool stored = (r < c) == (uplo == Uplo::upper);
        return stored ? a(j + r, j + c) : conj(a(j + c, j + r));
    };

    const auto add_block_to_dot = [&](auto r) VTR_FLATTENED {
        constexpr Spelling spelling = O.block_dots.of(count, r);
        if constexpr (!spelling.empty()) {
            dots[r] = spelled_sum<spelling>([&](char letter) VTR_FLATTENED {
                if (letter == 'r') return dots[r];
                const int c = letter - '0';
                return off_diagonal(r, c) * inputs[c];
            });
        }
    };
    const auto finish_row = [&](auto r) VTR_FLATTENED {
        T* const place = element(y, j + r);
        const auto term = [&](char letter) VTR_FLATTENED {
            if (letter == 'y') return load(place);
            if (letter == 's') return alpha * dots[r];
            const int c = letter - '0';
            return c == r ? diagonal(r) * factors[c] : off_diagonal(r, c) * factors[c];
        };
        store(place, spelled_sum<O.block.of(count, r)>(term));
    };

    constexpr bool block_starts_dots = !O.block_dots.contains('r');
    const Sweep<O, T> sweep(a.only(beside(uplo, {j, j + count}, a.all_rows)), j, 1);
    const ProductSigns<T> mirrored(/*conjugate=*/true, /*negate=*/false);

    if constexpr (block_starts_dots) unroll<count>(add_block_to_dot);
    dots = sweep.update_and_dot(y, factors, x, mirrored, dots);
    if constexpr (!block_starts_dots) unroll<count>(add_block_to_dot);
    unroll<count>(finish_row);
}

// The same for all columns of a walk, which must fill whole groups. The groups come in the direction of the
// walk; the columns inside a group always count from the left.
template <Order O, Element T, class X, class Y>
[[gnu::noinline]] VTR_FLATTEN void add_columns(Uplo uplo, const Walk& walk, T alpha,
                                               const Columns<const T>& triangle, X x, Y y) {
    const Columns<const T> a = triangle;  // a copy that no store into y can seem to change
    const Index stride = O.columns * walk.direction();
    Index j = std::min(walk.column(0), walk.column(O.columns - 1));
    for (Index left = walk.size(); left > 0; left -= O.columns) {
        add_group<O>(uplo, j, alpha, a, x, y);
        j += stride;
    }
}

// The product of level 2 itself, with its own table. It is compiled in self_adjoint_real.cpp and
// self_adjoint_complex.cpp, two files so that neither takes long.
template <Element T>
void self_adjoint_product(Uplo uplo, Index n, T alpha, const Columns<const T>& a, Strided<const T> x, T beta,
                          Strided<T> y) {
    apply_beta(n, beta, y);
    if (is_zero(alpha)) return;
    const auto add_part = [&](auto order, const Walk& part, auto from, auto to) {
        add_columns<order.value>(uplo, part, alpha, a, from, to);
    };
    for_each_region(a, n, From::left, [&](const Walk& walk, variant::Flags region) {
        in_order<variant::self_adjoint, T>(walk, region | variant::of(uplo), widest_group(a), add_part, x, y);
    });
}

}  // namespace vtr::blas
