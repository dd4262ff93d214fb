/*
 * Times vector routines in two ways. axpy, dot and amax are measured by the bytes of their vectors
 * against a bandwidth limit, once at a size for the cache and once at a size for memory, while
 * norms and strided dot products of 2000 elements run against a plain loop. The suite's callback
 * supplies the routines, and the add functions build the vectors inside each benchmark body.
 */
#include <vtr/blas.h>

#include "blas/plain_loops.hpp"
#include "support/bench.hpp"

namespace vtr::bench {
namespace {

const Index unit = 1;

// call(n, x, y) works on `vectors` vectors, which together fit the first-level cache or no cache.
template <Element T>
void add_case(const std::string& name, Limit (*limit)(Index), int vectors, auto call) {
    for (const auto& [where, bytes] :
         {std::pair<std::string, Index>{"cache", 24 << 10}, {"memory", 256 << 20}}) {
        add("level1/" + name + "/" + where, [=](Run& run) {
            // The byte budget covers all vectors together: 24576 bytes for two vectors of double
            // give n = 1536.
            const Index n = bytes / vectors / sizeof(T);
            // The vectors lie end to end in one array. With a single vector the second pointer is
            // one past the end, so such a call must leave it alone, as that of amax does.
            auto values = random_values<T>(vectors * n);
            run.against(limit(bytes), bytes, [&] { call(&n, values.data(), values.data() + n); });
        });
    }
}

template <Element T, class Routine>
void add_norm(const std::string& name, Routine routine, Index n) {
    add("level1/" + name + "/" + std::to_string(n), [=](Run& run) {
        const auto x = random_values<T>(n);
        // The norm of a complex vector is that of its real and imaginary parts, so the loop runs
        // over the reals.
        run.against_loop([&] { benchmark::DoNotOptimize(plain::nrm2(n * parts_of<T>, as_reals(x.data()))); },
                         [&] { benchmark::DoNotOptimize(routine(&n, x.data(), &unit)); });
    });
}

// A dot product of vectors whose elements lie `inc` apart.
template <Element T, class Sum>
void add_strided_dot(const std::string& name, Sum (*routine)(VTR_DOT_PARAMETERS(T)), Index n, Index inc) {
    add("level1/" + name + "/inc" + std::to_string(inc) + "/" + std::to_string(n), [=](Run& run) {
        // The last element read is at (n - 1) * inc, 3998 of 4000 for n = 2000 and inc = 2.
        const auto x = random_values<T>(n * inc), y = random_values<T>(n * inc);
        run.against_loop([&] { benchmark::DoNotOptimize(plain::dot<Sum>(n, x.data(), inc, y.data(), inc)); },
                         [&] { benchmark::DoNotOptimize(routine(&n, x.data(), &inc, y.data(), &inc)); });
    });
}

const Suite suite([] {
    add_norm<double>("dnrm2", vtr_blas_dnrm2, 2000);
    add_norm<Complex<double>>("dznrm2", vtr_blas_dznrm2, 2000);
    add_strided_dot<float>("sdot", vtr_blas_xsdot, 2000, 2);
    add_strided_dot<float>("dsdot", vtr_blas_dsdot, 2000, 2);
    add_strided_dot<double>("ddot", vtr_blas_xddot, 2000, 2);
    for_each_type([]<class T>(T) {
        // x serves as the scalar too, so the factor is x[0].
        add_case<T>(letter<T> + "axpy", update_bandwidth, 2,
                    [](const Index* n, T* x, T* y) { BLAS(x, axpy)(n, x, x, &unit, y, &unit); });
        add_case<T>(letter<T> + "dot", read_bandwidth, 2, [](const Index* n, T* x, T* y) {
            if constexpr (is_complex<T>) {
                T sum;
                // The complex routines write their sum through the first argument, while the real
                // ones return it.
                pick<T>(vtr_blas_cdotu, vtr_blas_zdotu)(&sum, n, x, &unit, y, &unit);
            } else {
                pick<T>(vtr_blas_xsdot, vtr_blas_xddot)(n, x, &unit, y, &unit);
            }
        });
        add_case<T>("i" + letter<T> + "amax", read_bandwidth, 1,
                    [](const Index* n, T* x, T*) { BLAS(i, amax)(n, x, &unit); });
    });
});

}  // namespace
}  // namespace vtr::bench
