// A matrix in any kind of storage, and the routines that belong to that kind.
#pragma once

#include <vtr/blas.h>

#include "support/products.hpp"

namespace vtr::test {

// The elements of an m x n matrix from `below` diagonals under the main one to `above` over it. All other
// places of the array hold filler, and the array ends at a guard page.
template <Element T>
struct Stored {
    Storage storage;
    Index m, n, below, above, ld;
    GuardedArray<T> array;

    Stored(Storage kind, Index rows, Index columns, Index kl, Index ku, auto value)
        : storage(kind),
          m(rows),
          n(columns),
          below(kl),
          above(ku),
          ld((kind == Storage::band ? kl + ku + 1 : m) + 2),
          array(kind == Storage::packed ? n * (n + 1) / 2 : std::max<Index>(n * ld - 2, 0), filler<T>(),
                n % 3) {
        for_each([&](Index i, Index j) { array.set(place(i, j), value(i, j)); });
    }

    bool has(Index i, Index j) const { return i - j <= below && j - i <= above; }
    Index place(Index i, Index j) const {
        if (storage != Storage::packed) return (storage == Storage::band ? above + i - j : i) + j * ld;
        return below == 0 && above > 0 ? i + j * (j + 1) / 2 : i + j * (2 * n - j - 1) / 2;
    }
    void for_each(auto body) const {
        for (Index j = 0; j < n; ++j) {
            for (Index i = 0; i < m; ++i) {
                if (has(i, j)) body(i, j);
            }
        }
    }
    Wide operator()(Index i, Index j) const { return has(i, j) ? widen(array[place(i, j)]) : 0; }
    Wide operator()(char op, Index i, Index j) const {
        return op == 'N' ? (*this)(i, j) : op == 't' ? (*this)(j, i) : std::conj((*this)(j, i));
    }
    T* data() const { return array.data(); }
};

#define V(x) x.data(), &x.inc

// Where T is double, DENSE(mv) is vtr_blas_xdsymv and COMPACT(pmv) is vtr_blas_dspmv.
#define DENSE(name) pick<T>(vtr_blas_xssy##name, vtr_blas_xdsy##name, vtr_blas_che##name, vtr_blas_zhe##name)
#define COMPACT(name) pick<T>(vtr_blas_ss##name, vtr_blas_ds##name, vtr_blas_ch##name, vtr_blas_zh##name)

template <Element T>
void self_adjoint_product(char uplo, const Stored<T>& a, T alpha, const TestVector<T>& x, T beta,
                          const TestVector<T>& y) {
    const Index k = a.above + a.below;
    if (a.storage == Storage::dense) DENSE(mv)(&uplo, &a.n, &alpha, a.data(), &a.ld, V(x), &beta, V(y));
    if (a.storage == Storage::packed) COMPACT(pmv)(&uplo, &a.n, &alpha, a.data(), V(x), &beta, V(y));
    if (a.storage == Storage::band) COMPACT(bmv)(&uplo, &a.n, &k, &alpha, a.data(), &a.ld, V(x), &beta, V(y));
}

template <Element T>
void call_triangular(auto dense, auto packed, auto band, char uplo, char op, char diag, const Stored<T>& a,
                     const TestVector<T>& x) {
    const Index k = a.above + a.below;
    if (a.storage == Storage::dense) dense(&uplo, &op, &diag, &a.n, a.data(), &a.ld, V(x));
    if (a.storage == Storage::packed) packed(&uplo, &op, &diag, &a.n, a.data(), V(x));
    if (a.storage == Storage::band) band(&uplo, &op, &diag, &a.n, &k, a.data(), &a.ld, V(x));
}
template <Element T>
void triangular_product(char uplo, char op, char diag, const Stored<T>& a, const TestVector<T>& x) {
    call_triangular(BLAS(x, trmv), BLAS(, tpmv), BLAS(, tbmv), uplo, op, diag, a, x);
}
template <Element T>
void triangular_solve(char uplo, char op, char diag, const Stored<T>& a, const TestVector<T>& x) {
    call_triangular(BLAS(, trsv), BLAS(, tpsv), BLAS(, tbsv), uplo, op, diag, a, x);
}

}  // namespace vtr::test
