// The exported names of <vtr/blas/level2.h>: each describes its storage and calls an algorithm.
#include <vtr/blas/level2.h>

#include "blas/level2/level2.hpp"

using namespace vtr;
using namespace vtr::blas;

// The three kinds of storage of a triangle, from the arguments at hand.
#define DENSE(T) Columns<T>::triangle(read_uplo(uplo), *n, {a, *lda})
#define PACKED(T) Columns<T>::packed_triangle(read_uplo(uplo), *n, ap)
#define BAND(T) Columns<T>::band_triangle(read_uplo(uplo), *n, *k, {a, *lda})

#define VECTOR(x, length) read_vector(x, length, inc##x)

#define GENERAL_PRODUCT(A, T, storage)                                                                   \
    const Op op = read_op<A>(trans);                                                                     \
    general_product<T, A>(op, *n, load(alpha), storage, VECTOR(x, op == Op::none ? *n : *m), load(beta), \
                          VECTOR(y, op == Op::none ? *m : *n))

#define DEFINE(name, A, T)                                                                  \
    void vtr_blas_##name(const char* trans, const Index* m, const Index* n, const T* alpha, \
                         VTR_MATRIX(const A), VTR_X_BETA_Y(T)) {                            \
        GENERAL_PRODUCT(A, T, Columns<const A>::dense(*m, *n, {a, *lda}));                  \
    }
VTR_FOR_GEMV(DEFINE)
#undef DEFINE

#define TRIANGULAR(algorithm, T, storage) \
    algorithm<T>({read_uplo(uplo), read_op<T>(trans), read_diag(diag), *n, storage(const T)}, VECTOR(x, *n))

#define DEFINE_TRIANGULAR(algorithm, T, dense, packed, band)                                    \
    void vtr_blas_##dense(VTR_TRIANGLE, VTR_MATRIX(const T), VTR_VECTOR(T, x)) {                \
        TRIANGULAR(algorithm, T, DENSE);                                                        \
    }                                                                                           \
    void vtr_blas_##packed(VTR_TRIANGLE, const T* ap, VTR_VECTOR(T, x)) {                       \
        TRIANGULAR(algorithm, T, PACKED);                                                       \
    }                                                                                           \
    void vtr_blas_##band(VTR_TRIANGLE, const Index* k, VTR_MATRIX(const T), VTR_VECTOR(T, x)) { \
        TRIANGULAR(algorithm, T, BAND);                                                         \
    }

#define DEFINE(p, T)                                                                                     \
    void vtr_blas_##p##gbmv(const char* trans, const Index* m, const Index* n, const Index* kl,          \
                            const Index* ku, const T* alpha, VTR_MATRIX(const T), VTR_X_BETA_Y(T)) {     \
        GENERAL_PRODUCT(T, T, Columns<const T>::band(*m, *kl, *ku, {a, *lda}));                          \
    }                                                                                                    \
    DEFINE_TRIANGULAR(triangular_product, T, x##p##trmv, p##tpmv, p##tbmv)                               \
    DEFINE_TRIANGULAR(triangular_solve, T, p##trsv, p##tpsv, p##tbsv)                                    \
    void vtr_blas_x##p##trmv_in_thread(VTR_TRIANGLE, VTR_MATRIX(const T), VTR_VECTOR(T, x),              \
                                       const Index* nslice, const T* xcopy) {                            \
        triangular_slice<T>(read_uplo(uplo), read_op<T>(trans), read_diag(diag), *nslice, *n, {a, *lda}, \
                            xcopy, VECTOR(x, *nslice));                                                  \
    }
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define SELF_ADJOINT_PRODUCT(T, storage)                                                                \
    self_adjoint_product(read_uplo(uplo), *n, load(alpha), storage(const T), VECTOR(x, *n), load(beta), \
                         VECTOR(y, *n))
#define RANK_1_UPDATE(T, storage, offset) \
    rank_1_update<T>(load(alpha), VECTOR(x, *n + offset), {read_uplo(uplo), *n, offset, storage(T)})
#define RANK_2_UPDATE(T, storage, offset)                                         \
    rank_2_update<T>(load(alpha), VECTOR(x, *n + offset), VECTOR(y, *n + offset), \
                     {read_uplo(uplo), *n, offset, storage(T)})

#define DEFINE(dense_name, packed, band, two, T, R)                                                         \
    void vtr_blas_##dense_name##mv(const char* uplo, const Index* n, const T* alpha, VTR_MATRIX(const T),   \
                                   VTR_X_BETA_Y(T)) {                                                       \
        SELF_ADJOINT_PRODUCT(T, DENSE);                                                                     \
    }                                                                                                       \
    void vtr_blas_##packed##mv(const char* uplo, const Index* n, const T* alpha, const T* ap,               \
                               VTR_X_BETA_Y(T)) {                                                           \
        SELF_ADJOINT_PRODUCT(T, PACKED);                                                                    \
    }                                                                                                       \
    void vtr_blas_##band##mv(const char* uplo, const Index* n, const Index* k, const T* alpha,              \
                             VTR_MATRIX(const T), VTR_X_BETA_Y(T)) {                                        \
        SELF_ADJOINT_PRODUCT(T, BAND);                                                                      \
    }                                                                                                       \
    void vtr_blas_##dense_name##r(const char* uplo, const Index* n, const R* alpha, VTR_VECTOR(const T, x), \
                                  VTR_MATRIX(T)) {                                                          \
        RANK_1_UPDATE(T, DENSE, 0);                                                                         \
    }                                                                                                       \
    void vtr_blas_##packed##r(const char* uplo, const Index* n, const R* alpha, VTR_VECTOR(const T, x),     \
                              T* ap) {                                                                      \
        RANK_1_UPDATE(T, PACKED, 0);                                                                        \
    }                                                                                                       \
    void vtr_blas_##dense_name##r2(const char* uplo, const Index* n, const T* alpha,                        \
                                   VTR_TWO_VECTORS(const T, const T), VTR_MATRIX(T)) {                      \
        RANK_2_UPDATE(T, DENSE, 0);                                                                         \
    }                                                                                                       \
    void vtr_blas_##packed##r2(const char* uplo, const Index* n, const T* alpha,                            \
                               VTR_TWO_VECTORS(const T, const T), T* ap) {                                  \
        RANK_2_UPDATE(T, PACKED, 0);                                                                        \
    }                                                                                                       \
    void vtr_blas_##two(const Index* m, const Index* n, const T* alpha, VTR_MATRIX(const T),                \
                        VTR_VECTOR(const T, x1), VTR_VECTOR(const T, x2), const T* beta, VTR_VECTOR(T, y1), \
                        VTR_VECTOR(T, y2)) {                                                                \
        two_products(*n, load(alpha), Columns<const T>::dense(*m, *n, {a, *lda}), VECTOR(x1, *n),           \
                     VECTOR(x2, *m), load(beta), VECTOR(y1, *m), VECTOR(y2, *n));                           \
    }
VTR_FOR_SELF_ADJOINT(DEFINE)
#undef DEFINE

#define DEFINE(p, T)                                                                                \
    void vtr_blas_x##p##syr_in_thread(const char* uplo, const Index* n, const T* alpha,             \
                                      VTR_VECTOR(const T, x), VTR_MATRIX(T), const Index* offset) { \
        RANK_1_UPDATE(T, DENSE, *offset);                                                           \
    }                                                                                               \
    void vtr_blas_x##p##syr2_in_thread(const char* uplo, const Index* n, const T* alpha,            \
                                       VTR_TWO_VECTORS(const T, const T), VTR_MATRIX(T),            \
                                       const Index* offset) {                                       \
        RANK_2_UPDATE(T, DENSE, *offset);                                                           \
    }
VTR_FOR_REAL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE(name, T, conjugated)                                                                         \
    void vtr_blas_##name(const Index* m, const Index* n, const T* alpha, VTR_TWO_VECTORS(const T, const T), \
                         VTR_MATRIX(T)) {                                                                   \
        general_update<T>(*m, *n, load(alpha), VECTOR(x, *m), VECTOR(y, *n), conjugated, {a, *lda});        \
    }
VTR_FOR_GER(DEFINE)
