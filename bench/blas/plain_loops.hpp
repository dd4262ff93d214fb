// The textbook loops that a user would write in place of a call: column by column, with their option letters
// known at compile time. The benchmarks of this folder are compiled with -O3, so that the compiler vectorises
// them where it may. They are never inlined, so like the library they learn their sizes at run time.
#pragma once

#include <cmath>

#include "common/complex.hpp"

namespace vtr::bench::plain {

// 1 / x, by the plain formula.
template <Element T>
T reciprocal(T x) {
    return conj(x) * (1 / real_part(x * conj(x)));
}

// C += alpha A B
template <Element T>
[[gnu::noinline]] void gemm_nn(Index m, Index n, Index k, T alpha, const T* a, const T* b, T* __restrict c) {
    for (Index j = 0; j < n; ++j) {
        for (Index l = 0; l < k; ++l) {
            const T factor = alpha * b[l + j * k];
            for (Index i = 0; i < m; ++i) c[i + j * m] += a[i + l * m] * factor;
        }
    }
}

// y^T += alpha x^T B^T for an n x k matrix B: a product with one row, column by column of B.
template <Element T>
[[gnu::noinline]] void gemm_one_row(Index n, Index k, T alpha, const T* x, const T* b, T* __restrict y) {
    for (Index l = 0; l < k; ++l) {
        const T factor = alpha * x[l];
        for (Index j = 0; j < n; ++j) y[j] += b[j + l * n] * factor;
    }
}

// C += alpha A^T B
template <Element T>
[[gnu::noinline]] void gemm_tn(Index m, Index n, Index k, T alpha, const T* a, const T* b, T* __restrict c) {
    for (Index j = 0; j < n; ++j) {
        for (Index i = 0; i < m; ++i) {
            T sum = zero<T>;
            for (Index l = 0; l < k; ++l) sum += a[l + i * k] * b[l + j * k];
            c[i + j * m] += alpha * sum;
        }
    }
}

// The lower triangle of C += A A^T, for an n x k matrix A.
template <Element T>
[[gnu::noinline]] void syrk_lower(Index n, Index k, const T* a, T* __restrict c) {
    for (Index j = 0; j < n; ++j) {
        for (Index l = 0; l < k; ++l) {
            const T factor = a[j + l * n];
            for (Index i = j; i < n; ++i) c[i + j * n] += a[i + l * n] * factor;
        }
    }
}

// A += alpha x y^T
template <Element T, Index IncX>
[[gnu::noinline]] void ger(Index m, Index n, T alpha, const T* x, const T* y, T* __restrict a) {
    for (Index j = 0; j < n; ++j) {
        const T factor = alpha * y[j];
        for (Index i = 0; i < m; ++i) a[i + j * m] += x[i * IncX] * factor;
    }
}

// x := A x for a lower triangle.
template <Element T>
[[gnu::noinline]] void trmv_lower(Index n, const T* a, T* __restrict x) {
    for (Index j = n - 1; j >= 0; --j) {
        const T input = x[j];
        for (Index i = j + 1; i < n; ++i) x[i] += a[i + j * n] * input;
        x[j] = a[j + j * n] * input;
    }
}

// x / d, for complex numbers by the reciprocal.
template <Element T>
T over(T x, T d) {
    if constexpr (is_complex<T>) {
        return x * reciprocal(d);
    } else {
        return x / d;
    }
}

// x := inverse(A) x for a lower triangle.
template <Element T>
[[gnu::noinline]] void trsv_lower(Index n, const T* a, T* __restrict x) {
    for (Index j = 0; j < n; ++j) {
        const T solved = over(x[j], a[j + j * n]);
        x[j] = solved;
        for (Index i = j + 1; i < n; ++i) x[i] -= a[i + j * n] * solved;
    }
}

// B := inverse(A^T) B for a lower triangle.
template <Element T>
[[gnu::noinline]] void trsm_left_lower_transposed(Index m, Index n, const T* a, T* __restrict b) {
    for (Index j = 0; j < n; ++j) {
        for (Index i = m - 1; i >= 0; --i) {
            T rest = b[i + j * m];
            for (Index l = i + 1; l < m; ++l) rest -= a[l + i * m] * b[l + j * m];
            b[i + j * m] = over(rest, a[i + i * m]);
        }
    }
}

// B := B inverse(A^T) for a lower triangle.
template <Element T>
[[gnu::noinline]] void trsm_right_lower_transposed(Index m, Index n, const T* a, T* __restrict b) {
    for (Index j = 0; j < n; ++j) {
        for (Index l = 0; l < j; ++l) {
            const T factor = a[j + l * n];
            for (Index i = 0; i < m; ++i) b[i + j * m] -= b[i + l * m] * factor;
        }
        const T factor = reciprocal(a[j + j * n]);
        for (Index i = 0; i < m; ++i) b[i + j * m] = b[i + j * m] * factor;
    }
}

// x^T y, summed in the type Sum.
template <class Sum, Element T>
[[gnu::noinline]] Sum dot(Index n, const T* x, Index incx, const T* y, Index incy) {
    Sum sum = 0;
    for (Index i = 0; i < n; ++i) sum += Sum(x[i * incx]) * y[i * incy];
    return sum;
}

// Without any scaling.
[[gnu::noinline]] inline double nrm2(Index n, const double* x) {
    double sum = 0;
    for (Index i = 0; i < n; ++i) sum += x[i] * x[i];
    return std::sqrt(sum);
}

}  // namespace vtr::bench::plain
