// The exported products in extended precision. Each describes its matrix as regions and names its
// conventions.
#include <vtr/xblas.h>

#include "xblas/xblas.hpp"

namespace vtr::xblas {
namespace {

using enum ZeroAlpha;
using enum Shortcut;

// clang-format off
//                             skips_identity
//                             |      zero_alpha          unit_alpha  zero_beta  tail
constexpr Conventions of_gemv {false, scales_or_clears_y, if_both,    always,    Tail::none};
// With a tail, alpha multiplies each sum on its own, alpha (A x) + alpha (A tail_x). Unlike in
// of_gemv, alpha = 1 leaves these products out whatever beta is.
constexpr Conventions of_gemv2{false, scales_or_clears_y, always,     always,    Tail::added_after_alpha};
// Only alpha = 0 together with beta = 1 is cut short. With beta = 0, y is still read and
// multiplied, so a NaN in y stays a NaN, where of_gemv would overwrite it.
constexpr Conventions of_gbmv {true,  full_sums,          never,      never,     Tail::none};
constexpr Conventions of_gbmv2{true,  full_sums,          never,      never,     Tail::added_after_alpha};
// With alpha = 0 and beta = 0, y is multiplied by 0 rather than cleared. In other calls with beta
// = 0, y is left out only if alpha is 1.
constexpr Conventions of_symv {true,  scales_y,           always,     if_both,   Tail::none};
// The tail joins before alpha, (A x + A tail_x) alpha, which can round differently from the order
// in of_gemv2.
constexpr Conventions of_symv2{true,  full_sums,          never,      never,     Tail::added_before_alpha};
// clang-format on

// The arguments that all routines end with, as they are passed. Without a tail, tail_x repeats x.
template <Element T>
struct Call {
    // The macros below fill these fields by position. As alpha, x, tail_x and beta have the same
    // type, a changed order would still compile.
    const Conventions& conventions;
    const T *alpha, *x, *tail_x;
    const Index* incx;
    const T* beta;
    T* y;
    const Index* incy;
    const int32_t* prec;

    // Carries out the call for a rows x columns matrix, unless the code of the precision is unknown.
    VTR_INLINE void multiply_by(Index rows, Index columns, std::span<const Region<T>> a) const {
        // The shape is that of op(A), already swapped for a transpose, so x and tail_x have
        // `columns` elements and y has `rows`. One increment serves both parts of x.
        const Operands<T> operands{.rows = rows,
                                   .columns = columns,
                                   .alpha = load(alpha),
                                   .beta = load(beta),
                                   .x = read_vector(x, columns, incx),
                                   .tail_x = read_vector(tail_x, columns, incx),
                                   .y = read_vector(y, rows, incy)};
        switch (*prec) {
        case VTR_XBLAS_SINGLE: multiply(Precision::at_least_single, conventions, a, operands); break;
        case VTR_XBLAS_DOUBLE:
        // Float data is summed in double here. For double data, VTR_XBLAS_SINGLE leads to the same
        // arithmetic as these two.
        case VTR_XBLAS_INDIGENOUS: multiply(Precision::at_least_double, conventions, a, operands); break;
        case VTR_XBLAS_EXTRA: multiply(Precision::extra, conventions, a, operands); break;
        default: break;
        }
    }
};

// op(A) for an m x n matrix A with element (i, j) at origin[i + j step], `below` diagonals below the main one
// and `above` above it.
template <Element T>
VTR_INLINE void multiply_by_diagonals(int32_t trans, Index m, Index n, Index below, Index above,
                                      const T* origin, Index step, const Call<T>& call) {
    // Diagonals are counted as column minus row in a half-open interval: one below and two above
    // give {-1, 3}, that is -1, 0, 1 and 2.
    Region<T> band{.origin = origin,
                   .down = 1,
                   .across = step,
                   .diagonals = {-below, above + 1},
                   .reading = Reading::as_stored};
    // Element (i, j) of op(A) is element (j, i) of A, so the strides trade places and diagonal d
    // becomes -d: {-1, 3} turns into {-2, 2}. The 1 moves to `below` because the end stays
    // exclusive.
    if (trans != VTR_XBLAS_NO_TRANSPOSE) {
        std::swap(m, n);
        std::swap(band.down, band.across);
        band.diagonals = {-above, below + 1};
        if (trans == VTR_XBLAS_CONJUGATE_TRANSPOSE) band.reading = Reading::conjugated;
    }
    call.multiply_by(m, n, {&band, 1});
}

template <Element T>
VTR_INLINE void multiply_general(int32_t trans, Index m, Index n, Matrix<const T> a, const Call<T>& call) {
    if (a.ld < (is_complex<T> ? m : 0)) return;
    // A full matrix is a band wider than itself. Each row's range reaches past both ends of the
    // columns and is cut to them when the sums are formed.
    multiply_by_diagonals(trans, m, n, m, n, a.data, a.ld, call);
}

template <Element T>
VTR_INLINE void multiply_banded(int32_t trans, Index m, Index n, Index kl, Index ku, Matrix<const T> a,
                                const Call<T>& call) {
    // The last two tests ask for ld >= kl + ku + 1 without forming that sum, which could overflow.
    // With kl = 1 and ku = 2, an ld of 4 passes (4 - 1 > 2) and 3 returns, leaving y as it was.
    if (m == 0 || n == 0 || kl < 0 || ku < 0 || a.ld <= kl || a.ld - kl <= ku) return;
    // Band storage keeps element (i, j) at ku + i - j + j ld, which is i + j (ld - 1) counted from
    // a + ku. With ku = 1 and ld = 3, element (0, 1) is at 1 + 2 = 3, the start of the second
    // column. Only the diagonal counts are capped; the origin needs the full ku.
    multiply_by_diagonals(trans, m, n, std::min(kl, m), std::min(ku, n), a.data + ku, a.ld - 1, call);
}

// Some diagonals of an n x n matrix, on one side of the main one, read from the triangle that `uplo` names.
template <Element T>
VTR_INLINE Region<T> from_triangle(int32_t uplo, Matrix<const T> a, Interval diagonals, Reading reading) {
    // The sign of the first diagonal tells the side, so an interval must not reach across the main
    // one. On the side that is not stored, swapped strides fetch (j, i) for (i, j): from a lower
    // triangle, (0, 2) is read at a[2], which is element (2, 0).
    const bool is_stored = (diagonals.first >= 0) == (uplo == VTR_XBLAS_UPPER);
    return {.origin = a.data,
            .down = is_stored ? 1 : a.ld,
            .across = is_stored ? a.ld : 1,
            .diagonals = diagonals,
            .reading = reading};
}

template <Element T>
VTR_INLINE void multiply_symmetric(int32_t uplo, Index n, Matrix<const T> a, const Call<T>& call) {
    if (a.ld < n) return;
    // Regions are added in array order, so the left one comes first to keep each row's terms going
    // from left to right. The main diagonal belongs to the second region alone and is counted
    // once.
    const Region<T> regions[] = {from_triangle(uplo, a, {-n, 0}, Reading::as_stored),
                                 from_triangle(uplo, a, {0, n}, Reading::as_stored)};
    call.multiply_by(n, n, regions);
}

// T must be complex: for real data the sums add nothing for a region read as Reading::real_part,
// and the main diagonal would be missing.
template <Element T>
VTR_INLINE void multiply_hermitian(int32_t uplo, Index n, Matrix<const T> a, const Call<T>& call) {
    if (a.ld < n) return;
    const bool is_lower = uplo == VTR_XBLAS_LOWER;
    // The triangle that is not stored is the conjugate of the stored one, so exactly one side is
    // conjugated. The main diagonal has a region of its own because its stored imaginary parts
    // must not enter the sums.
    const Region<T> regions[] = {
        from_triangle(uplo, a, {-n, 0}, is_lower ? Reading::as_stored : Reading::conjugated),
        from_triangle(uplo, a, {0, 1}, Reading::real_part),
        from_triangle(uplo, a, {1, n}, is_lower ? Reading::conjugated : Reading::as_stored)};
    call.multiply_by(n, n, regions);
}

}  // namespace
}  // namespace vtr::xblas

using namespace vtr::xblas;

// The shape arguments are loaded here, but alpha, beta, the increments and prec stay pointers
// until multiply_by, so a call turned away for its ld never reads them.
#define DEFINE(p, T)                                                                                       \
    void vtr_xblas_blas_##p##gemv_x(VTR_GEMV_X_PARAMETERS(T)) {                                            \
        multiply_general<T>(*trans, *m, *n, {a, *lda}, {of_gemv, alpha, x, x, incx, beta, y, incy, prec}); \
    }                                                                                                      \
    void vtr_xblas_blas_##p##gemv2_x(VTR_GEMV2_X_PARAMETERS(T)) {                                          \
        multiply_general<T>(*trans, *m, *n, {a, *lda},                                                     \
                            {of_gemv2, alpha, head_x, tail_x, incx, beta, y, incy, prec});                 \
    }                                                                                                      \
    void vtr_xblas_blas_##p##gbmv_x(VTR_GBMV_X_PARAMETERS(T)) {                                            \
        multiply_banded<T>(*trans, *m, *n, *kl, *ku, {a, *lda},                                            \
                           {of_gbmv, alpha, x, x, incx, beta, y, incy, prec});                             \
    }                                                                                                      \
    void vtr_xblas_blas_##p##gbmv2_x(VTR_GBMV2_X_PARAMETERS(T)) {                                          \
        multiply_banded<T>(*trans, *m, *n, *kl, *ku, {a, *lda},                                            \
                           {of_gbmv2, alpha, head_x, tail_x, incx, beta, y, incy, prec});                  \
    }
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

// Symmetric and Hermitian products have the same parameters and conventions.
#define DEFINE(name, algorithm, T)                                                                        \
    void vtr_xblas_blas_##name##_x(VTR_SYMV_X_PARAMETERS(T)) {                                            \
        algorithm<T>(*uplo, *n, {a, *lda}, {of_symv, alpha, x, x, incx, beta, y, incy, prec});            \
    }                                                                                                     \
    void vtr_xblas_blas_##name##2_x(VTR_SYMV2_X_PARAMETERS(T)) {                                          \
        algorithm<T>(*uplo, *n, {a, *lda}, {of_symv2, alpha, head_x, tail_x, incx, beta, y, incy, prec}); \
    }
DEFINE(ssymv, multiply_symmetric, float)
DEFINE(dsymv, multiply_symmetric, double)
DEFINE(csymv, multiply_symmetric, vtr_complex_float)
DEFINE(zsymv, multiply_symmetric, vtr_complex_double)
DEFINE(chemv, multiply_hermitian, vtr_complex_float)
DEFINE(zhemv, multiply_hermitian, vtr_complex_double)
