/*
 * Times the internal general matrix products as a share of the peak rate of their element type.
 * The suite's callback walks over element types, transposition letters and shapes and hands each
 * routine to add_product, whose benchmark body builds random operands, wraps them in a Product and
 * passes the call on with its operation count.
 */
#include "blas/gemm/gemm.hpp"

#include "blas/gemm/by_real_products.hpp"
#include "support/bench.hpp"

namespace vtr::bench {
namespace {

// `routine` does `flops` real operations for each term.
template <Element T, Element A = T>
void add_product(const std::string& name, const char* ops, Index m, Index n, Index k, double flops,
                 void (*routine)(const blas::Product<T, A>&)) {
    const std::string size = m == n && n == k
                                 ? std::to_string(n)
                                 : std::to_string(m) + "x" + std::to_string(n) + "x" + std::to_string(k);
    // The body copies the pointer ops and not its text, so callers pass string literals, which
    // outlive the registration.
    add("gemm/" + name + "/" + ops + "/" + size, [=](Run& run) {
        const auto a = random_values<A>(m * k);
        auto b = random_values<T>(k * n), c = random_values<T>(m * n);
        // The leading dimension is the row count as stored: for "NN" at 500x500x16, lda is 500 and
        // ldb is 16.
        const Index lda = ops[0] == 'N' ? m : k, ldb = ops[1] == 'N' ? k : n;
        const blas::Product<T, A> product{.m = m,
                                          .n = n,
                                          .k = k,
                                          .alpha = b[0],
                                          .a = read_operand(ops, a.data(), &lda),
                                          .b = read_operand<T>(ops + 1, b.data(), &ldb),
                                          .beta = one<T>,
                                          .c = {c.data(), m}};
        run.against(peak<T>(), flops * m * n * k, [&] { routine(product); });
    });
}

const Suite suite([] {
    for_each_type([]<class T>(T) {
        const std::string name = letter<T> + "gemm";
        for (const Index n : {8, 16, 64, 256, 1024}) {
            for (const char* ops : {"NN", "TT"})
                add_product<T>(name, ops, n, n, n, flops_per_term<T>, blas::gemm);
        }
        add_product<T>(name, "NN", 255, 255, 255, flops_per_term<T>, blas::gemm);
        add_product<T>(name, "NN", 500, 500, 16, flops_per_term<T>, blas::gemm);
        add_product<T>(name, "NN", 500, 1, 100, flops_per_term<T>, blas::gemm);
        if constexpr (is_complex<T>) {
            // Three real products of two operations per term make 6, where the textbook complex
            // multiply-add takes 8.
            add_product<T>(name + "3m", "NN", 512, 512, 512, 6, blas::gemm3m);
            // A real factor times a complex one costs two real multiply-adds, hence 4.
            add_product<T, RealOf<T>>(letter<RealOf<T>> + name, "NN", 512, 512, 512, 4, blas::mixed_gemm);
        }
    });
});

}  // namespace
}  // namespace vtr::bench
