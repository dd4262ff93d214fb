// The steps of a blocked Cholesky factorization and the solves that follow it.
#include <vtr/blas.h>

#include "blas/operands.hpp"
#include "blas/plain_loops.hpp"

namespace vtr::bench {
namespace {

// With the transpose of a lower triangle; side is "L" or "R".
template <Element T>
void add_solve(const std::string& side, Index m, Index n) {
    // A multiplies from the side it stands on, so its order is the matching dimension of B.
    const Index order = side == "L" ? m : n;
    const std::string name = "level3/thin/" + letter<T> + "trsm/" + side + "LT/" + size_name(m, n);
    // A triangle costs half of the full product: 1000x8 with A on the right takes 0.5 * 1000 * 8 *
    // 8 = 32000 multiply-adds.
    add_against_peak_and_loop<T>(name, 0.5 * m * n * order, [=](auto compare) {
        // Every solve overwrites b with its result, so A must stay close to the identity to keep
        // the values in range.
        const auto a = near_identity<T>(order);
        auto b = random_values<T>(m * n);
        const auto loop =
            side == "L" ? plain::trsm_left_lower_transposed<T> : plain::trsm_right_lower_transposed<T>;
        compare([&] { loop(m, n, a.data(), b.data()); },
                [&] {
                    BLAS(x, trsm)
                    (side.data(), "L", "T", "N", &m, &n, &one<T>, a.data(), &order, b.data(), &m);
                });
    });
}

template <Element T>
void add_update(Index n, Index k) {
    const std::string name = "level3/thin/" + letter<T> + "syrk/LN/" + size_name(n, k);
    // The lower triangle has n * (n + 1) / 2 elements with k terms each: 500x2 gives 250500.
    add_against_peak_and_loop<T>(name, 0.5 * n * (n + 1) * k, [=](auto compare) {
        const auto a = random_values<T>(n * k);
        auto c = random_values<T>(n * n);
        compare([&] { plain::syrk_lower(n, k, a.data(), c.data()); },
                [&] {
                    BLAS(x, syrk)
                    ("L", "N", &n, &k, &one<T>, a.data(), &n, &one<T>, c.data(), &n);
                });
    });
}

// The loop is that of a general product, which has the whole of A.
template <Element T>
void add_symmetric_product(const std::string& side, Index m, Index n) {
    // The order is also the inner dimension of the product on either side, which is why the loop
    // below takes it as k.
    const Index order = side == "L" ? m : n;
    const std::string name = "level3/thin/" + letter<T> + "symm/" + side + "L/" + size_name(m, n);
    add_against_peak_and_loop<T>(name, m * n * order, [=](auto compare) {
        const auto a = random_values<T>(order * order);
        const auto b = random_values<T>(m * n);
        auto c = b;
        // With A on the right the product is B A, so the factors change places. A is random and
        // not symmetric, and the library reads just its lower triangle; the loop and the call
        // therefore do equal work but yield different numbers.
        const T* left = side == "L" ? a.data() : b.data();
        const T* right = side == "L" ? b.data() : a.data();
        compare([&] { plain::gemm_nn(m, n, order, one<T>, left, right, c.data()); },
                [&] {
                    BLAS(x, symm)
                    (side.data(), "L", &m, &n, &one<T>, a.data(), &order, b.data(), &m, &one<T>, c.data(),
                     &m);
                });
    });
}

const Suite suite([] {
    for_each_type([]<class T>(T) {
        add_solve<T>("R", 1000, 8);
        add_solve<T>("R", 1000, 32);
        add_solve<T>("R", 4, 500);
        add_solve<T>("L", 8, 1000);
        add_solve<T>("L", 64, 1000);
        // A single right-hand side, as the one column of the symmetric product below.
        add_solve<T>("L", 500, 1);
        add_update<T>(32, 1000);
        add_update<T>(128, 128);
        add_update<T>(500, 2);
        add_symmetric_product<T>("L", 500, 1);
        add_symmetric_product<T>("R", 4, 500);
    });
});

}  // namespace
}  // namespace vtr::bench
