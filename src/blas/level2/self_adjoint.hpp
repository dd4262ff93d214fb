// The product with a symmetric or Hermitian matrix, for any table of orders. Each element off the diagonal is
// read once and used twice, as itself and as its mirror image.
#pragma once

#include "blas/level2/sweep.hpp"
#include "blas/level2/walk.hpp"

namespace vtr::blas {

// y += alpha A x for the part of A that the walk's columns of the triangle `a` stand for. The groups come in
// the direction of the walk; the columns inside a group always count from the left.
template <Order O, Element T, class X, class Y>
[[gnu::noinline]] VTR_FLATTEN void add_columns(Uplo uplo, Walk walk, T alpha, const Columns<const T> a, X x,
                                               Y y) {
    constexpr int count = O.columns;
    constexpr bool sums_start_own = std::ranges::count(O.own_sums.text, 'r') == 0;
    Sweep<O, T, Y, X> sweep{a, y, x, {true, false}};

    while (walk.columns.size() > 0) {
        const Index j = walk.take(count).columns.first;
        const auto inputs = values_of<count>([&](int c) { return load(element(x, j + c)); });
        const auto factors = values_of<count>([&](int c) { return alpha * inputs[c]; });
        auto sums = values_of<count>([](int) { return zero<T>; });

        // Element (r, c) of the group's square, from whichever side of the diagonal is stored.
        const auto own = [&](int r, int c) {
            return (r < c) == (uplo == Uplo::upper) ? a(j + r, j + c) : conj(a(j + c, j + r));
        };
        const auto add_own_sums = [&](auto r) {
            constexpr Spelling terms = O.own_sums.of(count, r);
            if constexpr (!terms.view().empty()) {
                sums[r] = spelled_sum<terms>([&](char letter) {
                    return letter == 'r' ? sums[r] : own(r, letter - '0') * inputs[letter - '0'];
                });
            }
        };

        if constexpr (sums_start_own) unroll<count>(add_own_sums);
        sweep.a.all_rows = beside(uplo, {j, j + count}, a.all_rows);
        sweep(j, 1, factors, sums);
        if constexpr (!sums_start_own) unroll<count>(add_own_sums);

        unroll<count>([&](auto r) {
            store(element(y, j + r), spelled_sum<O.own.of(count, r)>([&](char letter) {
                      const int c = letter - '0';
                      if (letter == 'y') return load(element(y, j + r));
                      if (letter == 's') return alpha * sums[r];
                      return c == r ? load(as_reals(a.column(j + c) + j + c)) * factors[c]
                                    : own(r, c) * factors[c];
                  }));
        });
    }
}

}  // namespace vtr::blas
