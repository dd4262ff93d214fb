// Level 2 at the sizes where the cost of a call shows, and the rank-1 update, each against its plain loop.
#include <vtr/blas.h>

#include "blas/operands.hpp"
#include "blas/plain_loops.hpp"

namespace vtr::bench {
namespace {

const Index unit = 1;

template <Element T>
std::string name_of(const std::string& routine, Index m, Index n) {
    return "level2/small/" + letter<T> + routine + "/" + size_name(m, n);
}

// The loop is that of a general product whose right factor has one column. Both the loop and the
// call add to the same y.
template <Element T>
void add_product(const std::string& trans, Index n) {
    add(name_of<T>("gemv/" + trans, n, n), [=](Run& run) {
        const auto a = random_values<T>(n * n);
        const auto x = random_values<T>(n);
        auto y = x;
        // The choice falls outside the timed calls, and the loop is reached through a pointer.
        const auto loop = trans == "N" ? plain::gemm_nn<T> : plain::gemm_tn<T>;
        run.against_loop([&] { loop(n, 1, n, x[0], a.data(), x.data(), y.data()); },
                         [&] {
                             BLAS(x, gemv)
                             (trans.data(), &n, &n, &x[0], a.data(), &n, x.data(), &unit, &one<T>, y.data(),
                              &unit);
                         });
    });
}

// The routine and the loop must both work on a lower triangle with a stored diagonal and overwrite
// x.
template <Element T, class Routine, class Loop>
void add_triangular(const std::string& name, Routine routine, Loop loop, Index n) {
    add(name_of<T>(name, n, n), [=](Run& run) {
        // Each call takes the result of the one before as its input, so a plain random matrix
        // would soon drive x out of range.
        const auto a = near_identity<T>(n);
        auto x = random_values<T>(n);
        run.against_loop([&] { loop(n, a.data(), x.data()); },
                         [&] { routine("L", "N", "N", &n, a.data(), &n, x.data(), &unit); });
    });
}

// The plain loop knows its stride at compile time, while the library receives it at run time.
template <Element T, Index IncX>
void add_update(Index m, Index n) {
    add(name_of<T>(IncX == 1 ? "ger" : "ger/strided", m, n), [=](Run& run) {
        const auto x = random_values<T>(m * IncX);
        const auto y = random_values<T>(n);
        auto a = random_values<T>(m * n);
        // The routine takes the stride by address, and a template argument has none.
        const Index incx = IncX;
        // The complex routines are the unconjugated ones, since plain::ger does not conjugate y
        // either.
        const auto ger = pick<T>(vtr_blas_sger, vtr_blas_dger, vtr_blas_cgeru, vtr_blas_zgeru);
        run.against_loop([&] { plain::ger<T, IncX>(m, n, x[0], x.data(), y.data(), a.data()); },
                         [&] { ger(&m, &n, &x[0], x.data(), &incx, y.data(), &unit, a.data(), &m); });
    });
}

const Suite suite([] {
    for_each_type([]<class T>(T) {
        // 17 leaves one element over after blocks of 2, 4, 8 or 16.
        for (const Index n : {4, 8, 17}) {
            add_product<T>("N", n);
            add_product<T>("T", n);
            add_triangular<T>("trmv", BLAS(x, trmv), plain::trmv_lower<T>, n);
            add_triangular<T>("trsv", BLAS(, trsv), plain::trsv_lower<T>, n);
        }
        for (const Index m : {4, 7, 16, 64}) add_update<T, 1>(m, 64);
        // With stride 2, x holds 128 elements, of which every other one is used.
        add_update<T, 2>(64, 64);
    });
});

}  // namespace
}  // namespace vtr::bench
