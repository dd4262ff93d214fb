/*
 * Times matrix-matrix routines on square operands as a share of the peak rate. add_case prepares
 * three matrices for every call, which uses those it needs, and counts the work as a fraction of
 * n^3; the packed triangular product has its own function because its matrix is stored
 * differently.
 */
#include <vtr/blas.h>

#include "blas/operands.hpp"

namespace vtr::bench {
namespace {

// call(n, a, b, c) on n x n matrices does so many times n^3 multiply-adds.
template <Element T>
void add_case(const std::string& name, double terms, auto call) {
    for (const Index n : {200, 1000}) {
        add("level3/" + letter<T> + name + "/" + std::to_string(n), [=](Run& run) {
            // The triangular routines overwrite B, which stays of ordinary size over many calls
            // only because A is close to the identity.
            auto a = near_identity<T>(n);
            auto b = random_values<T>(n * n);
            auto c = b;
            run.against(peak<T>(), terms * flops_per_term<T> * n * n * n,
                        [&] { call(&n, a.data(), b.data(), c.data()); });
        });
    }
}

template <RealElement R>
void add_packed_cases() {
    for (const Index n : {30, 200, 1000}) {
        add("level3/" + letter<R> + "ptrmm/LN/" + std::to_string(n), [=](Run& run) {
            // The elements start at zero and "U" implies a unit diagonal, so the product leaves B
            // as it was. Order 30 takes 465 elements.
            const std::vector<R> identity(n * (n + 1) / 2);  // whose diagonal is not read
            auto b = random_values<R>(n * n);
            run.against(peak<R>(), 0.5 * flops_per_term<R> * n * n * n, [&] {
                pick<R>(vtr_blas_xsptrmm, vtr_blas_xdptrmm)("L", "L", "N", "U", &n, &n, &one<R>,
                                                            identity.data(), b.data(), &n);
            });
        });
    }
}

const Suite suite([] {
    for_each_type([]<class T>(T) {
        for (const auto& [name, routine] : {std::pair{"trmm/", BLAS(x, trmm)}, {"trsm/", BLAS(x, trsm)}}) {
            for (const char* letters : {"LN", "LT", "RN", "RT"}) {
                add_case<T>(name + std::string(letters), 0.5, [=](const Index* n, T* a, T* b, T*) {
                    // Only the first character of an option counts: "LT" gives side L, and letters
                    // + 1 gives the transposition T.
                    routine(letters, "L", letters + 1, "N", n, n, &one<T>, a, n, b, n);
                });
            }
        }
        add_case<T>(is_complex<T> ? "hemm" : "symm", 1, [](const Index* n, T* a, T* b, T* c) {
            pick<T>(vtr_blas_xssymm, vtr_blas_xdsymm, vtr_blas_xchemm, vtr_blas_xzhemm)(
                "L", "U", n, n, &one<T>, a, n, b, n, &one<T>, c, n);
        });
        add_case<T>(is_complex<T> ? "herk" : "syrk", 0.5, [](const Index* n, T*, T* b, T* c) {
            // The scalars of a Hermitian update are real even when the matrix is complex.
            const RealOf<T> factor = 1;
            pick<T>(vtr_blas_xssyrk, vtr_blas_xdsyrk, vtr_blas_xcherk, vtr_blas_xzherk)(
                "U", "N", n, n, &factor, b, n, &factor, c, n);
        });
    });
    add_packed_cases<float>();
    add_packed_cases<double>();
});

}  // namespace
}  // namespace vtr::bench
