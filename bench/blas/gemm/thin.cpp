// The products that factorizations and solvers send: tiny ones, and those with one size below that of a tile.
#include <vtr/blas.h>

#include "blas/operands.hpp"
#include "blas/plain_loops.hpp"

namespace vtr::bench {
namespace {

// transa is "N" or "T".
template <Element T>
void add_product(const std::string& transa, Index m, Index n, Index k) {
    const std::string name =
        "gemm/thin/" + letter<T> + "gemm/" + transa + "N/" + size_name(m, n) + "x" + std::to_string(k);
    add_against_peak_and_loop<T>(name, m * n * k, [=](auto compare) {
        const auto a = random_values<T>(m * k);
        const auto b = random_values<T>(k * n);
        auto c = random_values<T>(m * n);
        const T alpha = b[0];
        const Index lda = transa == "N" ? m : k;
        const auto loop = transa == "N" ? plain::gemm_nn<T> : plain::gemm_tn<T>;
        compare([&] { loop(m, n, k, alpha, a.data(), b.data(), c.data()); },
                [&] {
                    BLAS(x, gemm)
                    (transa.data(), "N", &m, &n, &k, &alpha, a.data(), &lda, b.data(), &k, &one<T>, c.data(),
                     &m);
                });
    });
}

// x^T B^T for an n x k matrix B that no cache holds. The row x^T is also the transpose of a column.
template <Element T>
void add_row_times_transposed(const std::string& transa, Index n, Index k) {
    add("gemm/thin/" + letter<T> + "gemm/" + transa + "T/1x" + size_name(n, k), [=](Run& run) {
        const auto x = random_values<T>(k), b = random_values<T>(n * k);
        auto y = random_values<T>(n);
        const Index one_row = 1, lda = transa == "N" ? 1 : k;
        run.against_loop([&] { plain::gemm_one_row<T>(n, k, x[0], x.data(), b.data(), y.data()); },
                         [&] {
                             BLAS(x, gemm)
                             (transa.data(), "T", &one_row, &n, &k, &x[0], x.data(), &lda, b.data(), &n,
                              &one<T>, y.data(), &one_row);
                         });
    });
}

const Suite suite([] {
    for_each_type([]<class T>(T) {
        for (const Index n : {2, 3, 4, 5, 6, 7, 8, 16}) add_product<T>("N", n, n, n);
        for (const Index m : {1, 2, 3, 4, 7}) add_product<T>("N", m, 500, 500);
        for (const Index k : {1, 2, 3, 5}) add_product<T>("N", 500, 500, k);
        for (const Index size : {1, 3}) {
            add_product<T>("T", size, 500, 500);
            add_product<T>("T", 500, size, 500);
            add_product<T>("T", 500, 500, size);
        }
    });
    for (const char* transa : {"N", "T"}) {
        add_row_times_transposed<float>(transa, 4096, 4096);
        add_row_times_transposed<double>(transa, 4096, 4096);
    }
});

}  // namespace
}  // namespace vtr::bench
