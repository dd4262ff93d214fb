// The exported names of <vtr/blas/level2.h>. Each describes how its matrix is stored, as a Columns view, and
// hands that with its other arguments to one of the few functions at the top.
#include <vtr/blas/level2.h>

#include "blas/level2/level2.hpp"

using namespace vtr;
using namespace vtr::blas;

namespace {

// T is deduced from the pointer, constness included. A const matrix gives Columns<const float>,
// which the products and solves take; a mutable one gives Columns<float>, which the rank updates
// need because they write through the view.
template <class T>
VTR_INLINE Columns<T> read_dense(const char* uplo, const Index* n, T* a, const Index* lda) {
    // The order n serves as both height and width. The braces pair the pointer with the distance
    // between columns: with a leading dimension of 5, column 2 begins at a + 10.
    return Columns<T>::triangle(read_uplo(uplo), *n, {a, *lda});
}

// Packed storage has no leading dimension, because uplo and n alone fix where each column starts.
// A wrong uplo would therefore misplace the columns, not merely select the other half.
template <class T>
VTR_INLINE Columns<T> read_packed(const char* uplo, const Index* n, T* ap) {
    // In the upper triangle column j holds j + 1 elements, so column 3 follows 1 + 2 + 3 = 6
    // others. In the lower triangle of order 4 the columns hold 4, 3, 2 and 1, so column 2 follows
    // 7.
    return Columns<T>::packed_triangle(read_uplo(uplo), *n, ap);
}

// k counts the diagonals beside the main one, on the stored side only. By the BLAS layout each
// column of the array holds k + 1 of them, so the caller keeps *lda at k + 1 or more.
template <class T>
VTR_INLINE Columns<T> read_band(const char* uplo, const Index* n, const Index* k, T* a, const Index* lda) {
    // The main diagonal is row k of the array for an upper band and row 0 for a lower one. With k
    // = 2 and a leading dimension of 3, element (1, 2) of an upper band is a[2 + 1 - 2 + 2 * 3] =
    // a[7].
    return Columns<T>::band_triangle(read_uplo(uplo), *n, *k, {a, *lda});
}

// Joins a view to the flags that say how to use it. The caller must pass the same uplo and n from
// which it built the view, since the algorithms rely on both. The view is copied into the result,
// but the elements remain the caller's.
template <Element T>
VTR_INLINE Triangle<T> read_triangle(const char* uplo, const char* trans, const char* diag, const Index* n,
                                     const Columns<const T>& stored) {
    // uplo stays that of the storage, whatever op is; Triangle::is_upper works out the shape of
    // op(A). A lower triangle with a transposing op gives (false == false), so op(A) is upper.
    return {
        .uplo = read_uplo(uplo), .op = read_op<T>(trans), .diag = read_diag(diag), .n = *n, .stored = stored};
}

// T is deduced from the scalars and vectors and A from the view, so a real matrix can meet complex
// vectors. m serves only for the vector lengths here: general_product takes the number of rows
// from the view, which must have been built with the same m.
template <Element T, Element A>
VTR_INLINE void run_general_product(const char* trans, Index m, Index n, const T* alpha,
                                    const Columns<const A>& a, const T* x, const Index* incx, const T* beta,
                                    T* y, const Index* incy) {
    // Read for A and not T, because op acts on the matrix alone, which may be real where the
    // vectors are complex.
    const Op op = read_op<A>(trans);
    // For a 3 x 5 matrix x has 5 elements and y has 3, and a transposing op swaps them. The
    // lengths matter even for finding the first element: by the BLAS convention a negative
    // increment starts at the far end, so 5 elements at increment -2 begin at x[8].
    const Index x_length = op == Op::none ? n : m;
    // This must agree with the length that general_product scales by beta.
    const Index y_length = op == Op::none ? m : n;
    // Both scalars are passed by value, so writing y cannot change them midway. A matrix without
    // rows or columns leaves y untouched, even by beta, whereas a zero alpha still lets beta act.
    general_product<T, A>(op, n, load(alpha), a, read_vector(x, x_length, incx), load(beta),
                          read_vector(y, y_length, incy));
}

// The matrix is square and equals its own adjoint, so there is no op to read and one length serves
// both vectors. The three kinds of storage differ only in the view they pass.
template <Element T>
VTR_INLINE void run_self_adjoint_product(const char* uplo, Index n, const T* alpha, const Columns<const T>& a,
                                         const T* x, const Index* incx, const T* beta, T* y,
                                         const Index* incy) {
    // uplo tells which half is stored, and the other half is taken from its mirror image. With a
    // lower triangle a00 = 1, a10 = 2, a11 = 3 and x = (1, 1), the product is (1 + 2, 2 + 3) = (3,
    // 5).
    self_adjoint_product(read_uplo(uplo), n, load(alpha), a, read_vector(x, n, incx), load(beta),
                         read_vector(y, n, incy));
}

// alpha is real even for complex T, since alpha x x^H is Hermitian only then. The default offset
// updates a whole triangle; the in_thread entries pass their own to update some of the columns.
template <Element T>
VTR_INLINE void run_rank_1_update(const char* uplo, Index n, const RealOf<T>* alpha, const T* x,
                                  const Index* incx, const Columns<T>& a, Index offset = 0) {
    // The entries build the view from n alone, so it knows nothing of the offset, and the rows to
    // update must follow from n and offset. With n = 3 and offset = 2, column 0 has rows 0 to 2 in
    // the upper case and 0 to 4 in the lower.
    const Trapezoid<T> trapezoid{.uplo = read_uplo(uplo), .n = n, .offset = offset, .stored = a};
    // x covers every row of the trapezoid, not just its n columns. The factors of the columns are
    // its last n elements in the upper case and its first n in the lower.
    rank_1_update<T>(load(alpha), read_vector(x, n + offset, incx), trapezoid);
}

// Here alpha may be complex, because the second term carries its conjugate and keeps the sum
// Hermitian. For order 1 with x = y = 1 and alpha = 2 + 3i, the diagonal gains (2 + 3i) + (2 - 3i)
// = 4.
template <Element T>
VTR_INLINE void run_rank_2_update(const char* uplo, Index n, const T* alpha, const T* x, const Index* incx,
                                  const T* y, const Index* incy, const Columns<T>& a, Index offset = 0) {
    const Trapezoid<T> trapezoid{.uplo = read_uplo(uplo), .n = n, .offset = offset, .stored = a};
    // Each vector supplies row values in one term and column factors in the other, so both need n
    // + offset elements.
    rank_2_update<T>(load(alpha), read_vector(x, n + offset, incx), read_vector(y, n + offset, incy),
                     trapezoid);
}

}  // namespace

// Products with a general matrix. A is the type of its elements, T that of all else.
#define DEFINE(name, A, T)                                                         \
    void vtr_blas_##name(VTR_GEMV_PARAMETERS(A, T)) {                              \
        const auto matrix = Columns<const A>::dense(*m, *n, {a, *lda});            \
        run_general_product(trans, *m, *n, alpha, matrix, x, incx, beta, y, incy); \
    }
// The last two lines mix types: scgemv views its matrix as Columns<const float> while alpha, x,
// beta and y are Complex<float>. The header only declares add_dense_product, so another pair of
// types also needs an instantiation of it.
DEFINE(xsgemv, float, float)
DEFINE(xdgemv, double, double)
DEFINE(xcgemv, Complex<float>, Complex<float>)
DEFINE(xzgemv, Complex<double>, Complex<double>)
DEFINE(scgemv, float, Complex<float>)
DEFINE(dzgemv, double, Complex<double>)
#undef DEFINE

#define DEFINE(p, T)                                                               \
    void vtr_blas_##p##gbmv(VTR_GBMV_PARAMETERS(T)) {                              \
        const auto matrix = Columns<const T>::band(*m, *kl, *ku, {a, *lda});       \
        run_general_product(trans, *m, *n, alpha, matrix, x, incx, beta, y, incy); \
    }
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE(name, T)                                                                     \
    void vtr_blas_##name(VTR_GEM2V_PARAMETERS(T)) {                                         \
        two_products<T>(*m, *n, load(alpha), {a, *lda}, read_vector(x1, *n, incx1),         \
                        read_vector(x2, *m, incx2), load(beta), read_vector(y1, *m, incy1), \
                        read_vector(y2, *n, incy2));                                        \
    }
DEFINE(sgem2vu, float)
DEFINE(dgem2vu, double)
DEFINE(cgem2vc, Complex<float>)
DEFINE(zgem2vc, Complex<double>)
#undef DEFINE

// Products and solves with a triangle, in the three kinds of storage.
#define DEFINE_TRIANGULAR(algorithm, T, dense_name, packed_name, band_name)               \
    void vtr_blas_##dense_name(VTR_TRMV_PARAMETERS(T)) {                                  \
        const auto stored = read_dense(uplo, n, a, lda);                                  \
        algorithm(read_triangle(uplo, trans, diag, n, stored), read_vector(x, *n, incx)); \
    }                                                                                     \
    void vtr_blas_##packed_name(VTR_TPMV_PARAMETERS(T)) {                                 \
        const auto stored = read_packed(uplo, n, ap);                                     \
        algorithm(read_triangle(uplo, trans, diag, n, stored), read_vector(x, *n, incx)); \
    }                                                                                     \
    void vtr_blas_##band_name(VTR_TBMV_PARAMETERS(T)) {                                   \
        const auto stored = read_band(uplo, n, k, a, lda);                                \
        algorithm(read_triangle(uplo, trans, diag, n, stored), read_vector(x, *n, incx)); \
    }

#define DEFINE(p, T)                                                                                    \
    DEFINE_TRIANGULAR(triangular_product, T, x##p##trmv, p##tpmv, p##tbmv)                              \
    DEFINE_TRIANGULAR(triangular_solve, T, p##trsv, p##tpsv, p##tbsv)                                   \
    void vtr_blas_x##p##trmv_in_thread(VTR_TRMV_IN_THREAD_PARAMETERS(T)) {                              \
        triangular_slice<T>(read_uplo(uplo), read_diag(diag), *nslice, *n, read_operand(trans, a, lda), \
                            xcopy, read_vector(x, *nslice, incx));                                      \
    }
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

// Products and updates of a symmetric or Hermitian matrix. The first three arguments are how the names of
// the three kinds of storage begin.
#define DEFINE(dense, packed, band, T)                                                                    \
    void vtr_blas_##dense##mv(VTR_SYMV_PARAMETERS(T)) {                                                   \
        run_self_adjoint_product(uplo, *n, alpha, read_dense(uplo, n, a, lda), x, incx, beta, y, incy);   \
    }                                                                                                     \
    void vtr_blas_##packed##mv(VTR_SPMV_PARAMETERS(T)) {                                                  \
        run_self_adjoint_product(uplo, *n, alpha, read_packed(uplo, n, ap), x, incx, beta, y, incy);      \
    }                                                                                                     \
    void vtr_blas_##band##mv(VTR_SBMV_PARAMETERS(T)) {                                                    \
        run_self_adjoint_product(uplo, *n, alpha, read_band(uplo, n, k, a, lda), x, incx, beta, y, incy); \
    }                                                                                                     \
    void vtr_blas_##dense##r(VTR_SYR_PARAMETERS(RealOf<T>, T)) {                                          \
        run_rank_1_update(uplo, *n, alpha, x, incx, read_dense(uplo, n, a, lda));                         \
    }                                                                                                     \
    void vtr_blas_##packed##r(VTR_SPR_PARAMETERS(RealOf<T>, T)) {                                         \
        run_rank_1_update(uplo, *n, alpha, x, incx, read_packed(uplo, n, ap));                            \
    }                                                                                                     \
    void vtr_blas_##dense##r2(VTR_SYR2_PARAMETERS(T)) {                                                   \
        run_rank_2_update(uplo, *n, alpha, x, incx, y, incy, read_dense(uplo, n, a, lda));                \
    }                                                                                                     \
    void vtr_blas_##packed##r2(VTR_SPR2_PARAMETERS(T)) {                                                  \
        run_rank_2_update(uplo, *n, alpha, x, incx, y, incy, read_packed(uplo, n, ap));                   \
    }
DEFINE(xssy, ssp, ssb, float)
DEFINE(xdsy, dsp, dsb, double)
DEFINE(che, chp, chb, Complex<float>)
DEFINE(zhe, zhp, zhb, Complex<double>)
#undef DEFINE

#define DEFINE(p, T)                                                                                \
    void vtr_blas_x##p##syr_in_thread(VTR_SYR_IN_THREAD_PARAMETERS(T)) {                            \
        run_rank_1_update(uplo, *n, alpha, x, incx, read_dense(uplo, n, a, lda), *offset);          \
    }                                                                                               \
    void vtr_blas_x##p##syr2_in_thread(VTR_SYR2_IN_THREAD_PARAMETERS(T)) {                          \
        run_rank_2_update(uplo, *n, alpha, x, incx, y, incy, read_dense(uplo, n, a, lda), *offset); \
    }
VTR_FOR_REAL_PRECISIONS(DEFINE)
#undef DEFINE

// Updates of a general matrix.
#define DEFINE(name, T, op_of_y)                                                                            \
    void vtr_blas_##name(VTR_GER_PARAMETERS(T)) {                                                           \
        general_update<T>(*m, *n, load(alpha), read_vector(x, *m, incx), read_vector(y, *n, incy), op_of_y, \
                          {a, *lda});                                                                       \
    }
DEFINE(sger, float, Op::transpose)
DEFINE(dger, double, Op::transpose)
DEFINE(cgeru, Complex<float>, Op::transpose)
DEFINE(cgerc, Complex<float>, Op::conjugate_transpose)
DEFINE(zgeru, Complex<double>, Op::transpose)
DEFINE(zgerc, Complex<double>, Op::conjugate_transpose)
#undef DEFINE
