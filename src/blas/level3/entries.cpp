// The exported names of <vtr/blas/level3.h>.
#include <vtr/blas/level3.h>

#include "blas/level3/symmetric.hpp"
#include "blas/level3/triangular.hpp"

using namespace vtr;
using namespace vtr::blas;

namespace {

constexpr bool sy = false, he = true;

template <Element T, Element Factor>
T read_factor(const Factor* factor) {
    if constexpr (is_complex<Factor>) {
        return load(factor);
    } else {
        return from_real<T>(load(factor));
    }
}

// A letter that is neither N nor U means a unit diagonal only in a product from the right.
template <Element T>
TriangularProblem<T> read_problem(bool product, const char* side, const char* uplo, const char* transa,
                                  const char* diag, const Index* m, const Index* n, const T* alpha,
                                  const T* a, Index lda, T* b, Index ldb) {
    const Lines lines = Lines::of(read_side(side), *m, *n);
    const bool known = is_letter(diag, 'U') || (product && lines.side == Side::right);
    return {lines,
            read_uplo(uplo),
            known ? read_diag(diag) : Diag::non_unit,
            load(alpha),
            read_operand(transa, a, &lda),
            {b, ldb}};
}

}  // namespace

#define UPDATE(T, kind, order, b, ldb, twice)                                                                \
    self_adjoint_update<T>(order,                                                                            \
                           {!is_letter(trans, 'N'), *k, read_factor<T>(alpha), {a, *lda}, {b, *ldb}, twice}, \
                           read_factor<T>(beta), {kind, read_uplo(uplo), {c, *ldc}})

// `kind` is sy or he, and F the type of the factors that keep C symmetric or Hermitian.
#define DEFINE(p, kind, T, F)                                                                             \
    void vtr_blas_x##p##kind##mm(VTR_SYMM_PARAMETERS(T)) {                                                \
        self_adjoint_product<T>(read_side(side), *m, *n, load(alpha), {kind, read_uplo(uplo), {a, *lda}}, \
                                {b, *ldb}, load(beta), {c, *ldc});                                        \
    }                                                                                                     \
    void vtr_blas_x##p##kind##rk(VTR_SYRK_PARAMETERS(T, F)) {                                             \
        UPDATE(T, kind, *k < 0 ? 0 : *n, a, lda, false);                                                  \
    }                                                                                                     \
    void vtr_blas_##p##kind##rk_pst(VTR_SYRK_PARAMETERS(T, F)) { UPDATE(T, kind, *n, a, lda, false); }    \
    void vtr_blas_x##p##kind##r2k(VTR_SYR2K_PARAMETERS(T, F)) { UPDATE(T, kind, *n, b, ldb, true); }
DEFINE(s, sy, float, float)
DEFINE(d, sy, double, double)
DEFINE(c, sy, Complex<float>, Complex<float>)
DEFINE(z, sy, Complex<double>, Complex<double>)
DEFINE(c, he, Complex<float>, float)
DEFINE(z, he, Complex<double>, double)
#undef DEFINE

void vtr_blas_dsyrk_4k(VTR_SYRK_PARAMETERS(double, double)) {
    UPDATE(double, sy, *n == 0 ? 0 : 4, a, lda, false);
}

#define PROBLEM(product, a, lda) read_problem(product, side, uplo, transa, diag, m, n, alpha, a, lda, b, *ldb)

#define DEFINE(p, T)                                                                                 \
    void vtr_blas_x##p##trmm(VTR_TRMM_PARAMETERS(T)) { triangular_product(PROBLEM(true, a, *lda)); } \
    void vtr_blas_x##p##trsm(VTR_TRMM_PARAMETERS(T)) { triangular_solve(PROBLEM(false, a, *lda)); }
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE(p, T) \
    void vtr_blas_x##p##ptrmm(VTR_PTRMM_PARAMETERS(T)) { packed_triangular_product(PROBLEM(true, ap, 0)); }
VTR_FOR_REAL_PRECISIONS(DEFINE)
