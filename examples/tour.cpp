// A tour of the library through its public headers: each stop computes something, checks it with a
// plain loop and times it.
#include <vtr/blas.h>

#include <algorithm>
#include <chrono>
#include <complex>
#include <cstdio>
#include <random>
#include <string>
#include <vector>

namespace {

using Exact = std::complex<long double>;

Exact exact(long double x) { return x; }
Exact exact(vtr_complex_float x) { return {x.re, x.im}; }
Exact exact(vtr_complex_double x) { return {x.re, x.im}; }

template <class T>
constexpr bool is_complex = !std::is_floating_point_v<T>;

template <class T>
T number(int re, int im = 0) {
    if constexpr (is_complex<T>) {
        return {decltype(T::re)(re), decltype(T::im)(im)};
    } else {
        return re;
    }
}

// Small integers, so that a right result is exact.
template <class T>
std::vector<T> random_integers(vtr_int count) {
    static std::minstd_rand engine;
    std::vector<T> values(count);
    for (T& value : values) value = number<T>(int(engine() % 7) - 3, int(engine() % 7) - 3);
    return values;
}

// The best of a few runs.
double seconds(auto call) {
    double best = 1e9;
    for (int run = 0; run < 5; ++run) {
        const auto start = std::chrono::steady_clock::now();
        call();
        best =
            std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

bool all_right = true;

void report(const std::string& what, bool right, double time, double flops = 0) {
    all_right &= right;
    std::printf("  %-52s %-5s %9.3f ms", what.c_str(), right ? "right" : "WRONG", 1e3 * time);
    if (flops > 0) std::printf(" %7.1f Gflop/s", flops / time / 1e9);
    std::puts("");
}

template <class T>
void matrix_product(const std::string& name, void (*gemm)(VTR_GEMM_PARAMETERS(T, T))) {
    const vtr_int n = 512;
    const auto a = random_integers<T>(n * n), b = random_integers<T>(n * n);
    std::vector<T> c(n * n);
    const T alpha = number<T>(1), beta = number<T>(0);
    const double time =
        seconds([&] { gemm("N", "N", &n, &n, &n, &alpha, a.data(), &n, b.data(), &n, &beta, c.data(), &n); });

    bool right = true;
    for (vtr_int i = 0; i < n; ++i) {
        const vtr_int j = 5 * i % n;
        Exact sum = 0;
        for (vtr_int l = 0; l < n; ++l) sum += exact(a[i + l * n]) * exact(b[l + j * n]);
        right &= sum == exact(c[i + j * n]);
    }
    report(name + ": matrix product, 512 x 512", right, time, (is_complex<T> ? 8.0 : 2.0) * n * n * n);
}

}  // namespace

int main() {
    std::puts("On one core, with 128-bit vectors:");
    matrix_product("sgemm", vtr_blas_xsgemm);
    matrix_product("dgemm", vtr_blas_xdgemm);
    matrix_product("cgemm", vtr_blas_xcgemm);
    matrix_product("zgemm", vtr_blas_xzgemm);
    return all_right ? 0 : 1;
}
