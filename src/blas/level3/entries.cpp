// The exported names of <vtr/blas/level3.h>.
#include <vtr/blas/level3.h>

#include "blas/level3/symmetric.hpp"
#include "blas/level3/triangular.hpp"

using namespace vtr;
using namespace vtr::blas;

namespace {

// A factor of T's type, or a real one.
template <Element T, Element Factor>
T read_factor(const Factor* factor) {
    // A real factor, such as the beta of a Hermitian update, is widened to T, so that the code
    // behind works in one type: for a complex T, 2 becomes 2 + 0i.
    if constexpr (is_complex<Factor>) {
        return load(factor);
    } else {
        return from_real<T>(load(factor));
    }
}

// Serves symm and hemm alike, told apart by `symmetry` alone. Sizes are not tested here, since
// self_adjoint_product returns at once when m or n is zero or less.
template <Element T>
void run_product(Symmetry symmetry, VTR_SYMM_PARAMETERS(T)) {
    // The view carries no order. It is m from the left and n from the right, and
    // self_adjoint_product derives it from the side; of A, only the triangle named by uplo is
    // read.
    const SelfAdjoint<const T> matrix{symmetry, read_uplo(uplo), {a, *lda}};
    self_adjoint_product<T>(read_side(side), *m, *n, load(alpha), matrix, {b, *ldb}, load(beta), {c, *ldc});
}

// The arguments are those of a rank-2k update; one of rank k has A in the place of B too.
template <Element T, Element Alpha, Element Beta>
void run_update(Rank rank, const char* trans, Index n, Index k, const Alpha* alpha, Matrix<const T> a,
                Matrix<const T> b, const Beta* beta, const SelfAdjoint<T>& c) {
    // Any letter but N counts as mirrored, so T and C mean the same here. Whether the mirror
    // conjugates is up to the symmetry of C: in a complex symmetric update even C stands for a
    // plain transpose.
    const UpdateTerms<T> terms{.rank = rank,
                               .k = k,
                               .alpha = read_factor<T>(alpha),
                               .x = a,
                               .y = b,
                               .mirrored = !is_letter(trans, 'N')};
    self_adjoint_update<T>(n, terms, read_factor<T>(beta), c);
}

template <Element T, Element Factor>
void run_rank_k_update(Symmetry symmetry, VTR_SYRK_PARAMETERS(T, Factor)) {
    // Rank::k keeps the mirror image from being added. With A in both places, that would count the
    // same product twice.
    run_update<T>(Rank::k, trans, *n, *k, alpha, {a, *lda}, {a, *lda}, beta,
                  {symmetry, read_uplo(uplo), {c, *ldc}});
}

// A letter that is neither N nor U means a unit diagonal only in a product from the right.
Diag read_diag_of_solve(const char* diag) { return is_letter(diag, 'U') ? Diag::unit : Diag::non_unit; }
Diag read_diag_of_product(const char* side, const char* diag) {
    // With the letter X, for example, a product from the right takes the diagonal as ones, while
    // one from the left reads it from A.
    return read_side(side) == Side::right ? read_diag(diag) : read_diag_of_solve(diag);
}

// Shared by the products and the solve. `diag` arrives already decoded because those two read its
// letter differently, and B is both input and result.
template <Element T>
VTR_INLINE TriangularProblem<T> read_problem(const char* side, const char* uplo, const char* transa,
                                             Diag diag, const Index* m, const Index* n, const T* alpha,
                                             Matrix<const T> a, Matrix<T> b) {
    // The order of A is the count of lines. For m = 5 and n = 3 there are 5 lines of length 3 from
    // the left, and 3 lines of length 5 from the right.
    return {.lines = Lines::of(read_side(side), *m, *n),
            .uplo = read_uplo(uplo),
            .diag = diag,
            .alpha = load(alpha),
            .a = {read_op<T>(transa), a},
            .b = b};
}

}  // namespace

// `kind` is sy or he, and Factor the type of the factors that keep C symmetric or Hermitian.
#define DEFINE(p, kind, symmetry, T, Factor)                                                      \
    void vtr_blas_x##p##kind##mm(VTR_SYMM_PARAMETERS(T)) {                                        \
        run_product(symmetry, side, uplo, m, n, alpha, a, lda, b, ldb, beta, c, ldc);             \
    }                                                                                             \
    void vtr_blas_x##p##kind##rk(VTR_SYRK_PARAMETERS(T, Factor)) {                                \
        if (*k >= 0) run_rank_k_update(symmetry, uplo, trans, n, k, alpha, a, lda, beta, c, ldc); \
    }                                                                                             \
    void vtr_blas_##p##kind##rk_pst(VTR_SYRK_PARAMETERS(T, Factor)) {                             \
        run_rank_k_update(symmetry, uplo, trans, n, k, alpha, a, lda, beta, c, ldc);              \
    }                                                                                             \
    void vtr_blas_x##p##kind##r2k(VTR_SYR2K_PARAMETERS(T, Factor)) {                              \
        run_update<T>(Rank::two_k, trans, *n, *k, alpha, {a, *lda}, {b, *ldb}, beta,              \
                      {symmetry, read_uplo(uplo), {c, *ldc}});                                    \
    }
// The two rank-k entries differ for a negative k: the x one leaves C as it is, while the _pst one
// still scales it by beta, as r2k does. A k of zero scales C in all three.
DEFINE(s, sy, Symmetry::symmetric, float, float)
DEFINE(d, sy, Symmetry::symmetric, double, double)
DEFINE(c, sy, Symmetry::symmetric, Complex<float>, Complex<float>)
DEFINE(z, sy, Symmetry::symmetric, Complex<double>, Complex<double>)
DEFINE(c, he, Symmetry::hermitian, Complex<float>, float)
DEFINE(z, he, Symmetry::hermitian, Complex<double>, double)
#undef DEFINE

void vtr_blas_dsyrk_4k(VTR_SYRK_PARAMETERS(double, double)) {
    // Any n other than zero updates the triangle of a 4 x 4 block, so C and A must hold that much.
    // n decides only whether there is work.
    const Index order = *n == 0 ? 0 : 4;
    run_rank_k_update(Symmetry::symmetric, uplo, trans, &order, k, alpha, a, lda, beta, c, ldc);
}

// B is overwritten in both. The arguments are the same, and only the reading of diag and the
// routine called tell product from solve.
#define DEFINE(p, T)                                                                                        \
    void vtr_blas_x##p##trmm(VTR_TRMM_PARAMETERS(T)) {                                                      \
        const Diag diagonal = read_diag_of_product(side, diag);                                             \
        triangular_product(                                                                                 \
            read_problem<T>(side, uplo, transa, diagonal, m, n, alpha, {a, *lda}, {b, *ldb}));              \
    }                                                                                                       \
    void vtr_blas_x##p##trsm(VTR_TRMM_PARAMETERS(T)) {                                                      \
        const Diag diagonal = read_diag_of_solve(diag);                                                     \
        triangular_solve(read_problem<T>(side, uplo, transa, diagonal, m, n, alpha, {a, *lda}, {b, *ldb})); \
    }
// The packed product that follows is for real types only, as packed_triangular_product demands. It
// passes a leading dimension of 0, because blocks are unpacked from the data pointer and the order
// alone.
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE(p, T)                                                                         \
    void vtr_blas_x##p##ptrmm(VTR_PTRMM_PARAMETERS(T)) {                                     \
        const Diag diagonal = read_diag_of_product(side, diag);                              \
        packed_triangular_product(                                                           \
            read_problem<T>(side, uplo, transa, diagonal, m, n, alpha, {ap, 0}, {b, *ldb})); \
    }
VTR_FOR_REAL_PRECISIONS(DEFINE)
#undef DEFINE
