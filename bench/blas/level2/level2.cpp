/*
 * Times matrix-vector routines by the bytes of the matrix that they read, against the read
 * bandwidth for that amount. Each case pairs a call with a function that counts the matrix
 * elements read at order n; add_case uses that count to choose n, to size the array and to state
 * the work. The count must therefore match the storage format that the call uses.
 */
#include <vtr/blas.h>

#include "support/bench.hpp"

namespace vtr::bench {
namespace {

const Index unit = 1, half_band = 50;

// call(n, a, x, y) reads elements(n) of the matrix. n is chosen so that they fit the second-level cache, or
// none.
template <Element T>
void add_case(const std::string& name, Index (*elements)(Index), auto call) {
    for (const auto& [where, bytes] :
         {std::pair<std::string, Index>{"cache", 256 << 10}, {"memory", 256 << 20}}) {
        add("level2/" + letter<T> + name + "/" + where, [=](Run& run) {
            // The order grows in steps of 8 until the matrix first reaches the target. For a
            // square of double and 262144 bytes, 176 gives 247808 and 184 gives 270848, so n is
            // 184.
            Index n = 8;
            while (Index(elements(n) * sizeof(T)) < bytes) n += 8;
            // Twice the count, because a triangle in full storage spans n * n elements: 2 *
            // triangle(n) is n * (n + 1), which covers it.
            const auto a = random_values<T>(2 * elements(n)), x = random_values<T>(n);
            auto y = x;
            // The bytes at the chosen n, which may exceed the target.
            const Index read = elements(n) * sizeof(T);
            run.against(read_bandwidth(read), read, [&] { call(&n, a.data(), x.data(), y.data()); });
        });
    }
}

Index square(Index n) { return n * n; }
Index triangle(Index n) { return n * (n + 1) / 2; }
// Each column stores 101 entries, so band(1) is also the leading dimension of the band formats.
Index band(Index n) { return n * (2 * half_band + 1); }

const Suite suite([] {
    for_each_type([]<class T>(T) {
        for (const char* op : {"N", "T"}) {
            add_case<T>(std::string("gemv/") + op, square, [=](const Index* n, const T* a, const T* x, T* y) {
                BLAS(x, gemv)(op, n, n, x, a, n, x, &unit, &one<T>, y, &unit);
            });
            add_case<T>(std::string("gbmv/") + op, band, [=](const Index* n, const T* a, const T* x, T* y) {
                const Index ld = band(1);
                BLAS(, gbmv)(op, n, n, &half_band, &half_band, x, a, &ld, x, &unit, &one<T>, y, &unit);
            });
            add_case<T>(std::string("tbmv/") + op, band, [=](const Index* n, const T* a, const T* x, T* y) {
                // All 100 off-diagonals lie on one side, so a column has as many entries as in
                // gbmv.
                const Index ld = band(1), k = ld - 1;
                // The routine overwrites its vector, so each call starts again from x; repeated
                // products with a random matrix would otherwise grow without bound.
                std::copy_n(x, *n, y);
                BLAS(, tbmv)("U", op, "N", n, &k, a, &ld, y, &unit);
            });
            add_case<T>(std::string("trsv/") + op, triangle, [=](const Index* n, const T* a, const T*, T* y) {
                std::fill_n(y, *n, zero<T>);  // a random triangle would make any other solution overflow
                BLAS(, trsv)("L", op, "N", n, a, n, y, &unit);
            });
            add_case<T>(std::string("tpmv/") + op, triangle,
                        [=](const Index* n, const T* a, const T* x, T* y) {
                            std::copy_n(x, *n, y);
                            BLAS(, tpmv)("U", op, "N", n, a, y, &unit);
                        });
        }
        add_case<T>("symv", triangle, [](const Index* n, const T* a, const T* x, T* y) {
            // Complex types take the Hermitian routines in place of the symmetric ones.
            pick<T>(vtr_blas_xssymv, vtr_blas_xdsymv, vtr_blas_chemv, vtr_blas_zhemv)(
                "L", n, x, a, n, x, &unit, &one<T>, y, &unit);
        });
        add_case<T>("spmv", triangle, [](const Index* n, const T* a, const T* x, T* y) {
            pick<T>(vtr_blas_sspmv, vtr_blas_dspmv, vtr_blas_chpmv, vtr_blas_zhpmv)("L", n, x, a, x, &unit,
                                                                                    &one<T>, y, &unit);
        });
        add_case<T>("sbmv", band, [](const Index* n, const T* a, const T* x, T* y) {
            const Index ld = band(1), k = ld - 1;
            pick<T>(vtr_blas_ssbmv, vtr_blas_dsbmv, vtr_blas_chbmv, vtr_blas_zhbmv)("L", n, &k, x, a, &ld, x,
                                                                                    &unit, &one<T>, y, &unit);
        });
    });
});

}  // namespace
}  // namespace vtr::bench
