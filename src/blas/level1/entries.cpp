// The exported names of <vtr/blas/level1.h>.
#include <vtr/blas/level1.h>

#include "blas/level1/reductions.hpp"
#include "blas/level1/rotations.hpp"
#include "blas/level1/sparse_vectors.hpp"

using namespace vtr;
using namespace vtr::blas;

#define VECTOR_X read_vector(x, *n, incx)
#define VECTOR_Y read_vector(y, *n, incy)
#define SELECTED_Y \
    { *nz, indx, y }

#define DEFINE(p, T)                                                                                         \
    void vtr_blas_x##p##copy(const Index* n, VTR_TWO_VECTORS(const T, T)) { copy(*n, VECTOR_X, VECTOR_Y); }  \
    void vtr_blas_x##p##swap(const Index* n, VTR_TWO_VECTORS(T, T)) { swap(*n, VECTOR_X, VECTOR_Y); }        \
    void vtr_blas_##p##scal(const Index* n, const T* alpha, VTR_VECTOR(T, x)) {                              \
        scal(*n, load(alpha), VECTOR_X);                                                                     \
    }                                                                                                        \
    void vtr_blas_x##p##axpy(const Index* n, const T* alpha, VTR_TWO_VECTORS(const T, T)) {                  \
        axpy(*n, load(alpha), VECTOR_X, VECTOR_Y);                                                           \
    }                                                                                                        \
    void vtr_blas_##p##axpby(const Index* n, const T* alpha, VTR_VECTOR(const T, x), const T* beta,          \
                             VTR_VECTOR(T, y)) {                                                             \
        axpby(*n, load(alpha), VECTOR_X, load(beta), VECTOR_Y);                                              \
    }                                                                                                        \
    Index vtr_blas_i##p##amax(const Index* n, VTR_VECTOR(const T, x)) {                                      \
        return find_extreme<true>(*n, VECTOR_X);                                                             \
    }                                                                                                        \
    Index vtr_blas_i##p##amin(const Index* n, VTR_VECTOR(const T, x)) {                                      \
        return find_extreme<false>(*n, VECTOR_X);                                                            \
    }                                                                                                        \
                                                                                                             \
    void vtr_blas_##p##axpyi(const Index* nz, const T* a, const T* x, const Index* indx, T* y) {             \
        sparse_axpy(load(a), x, SELECTED_Y);                                                                 \
    }                                                                                                        \
    void vtr_blas_##p##gthr(const Index* nz, const T* y, T* x, const Index* indx) { gather(SELECTED_Y, x); } \
    void vtr_blas_##p##gthrz(const Index* nz, T* y, T* x, const Index* indx) {                               \
        gather_and_clear(SELECTED_Y, x);                                                                     \
    }                                                                                                        \
    void vtr_blas_##p##sctr(const Index* nz, const T* x, const Index* indx, T* y) { scatter(x, SELECTED_Y); }
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE(q, R, p, C)                                                                            \
    void vtr_blas_##p##q##scal(const Index* n, const R* alpha, VTR_VECTOR(C, x)) {                    \
        scal(*n, load(alpha), VECTOR_X);                                                              \
    }                                                                                                 \
                                                                                                      \
    R vtr_blas_x##q##dot(const Index* n, VTR_TWO_VECTORS(const R, const R)) {                         \
        return dot(*n, VECTOR_X, VECTOR_Y);                                                           \
    }                                                                                                 \
    R vtr_blas_##q##doti(const Index* nz, const R* x, const Index* indx, const R* y) {                \
        return sparse_dot(x, SELECTED_Y);                                                             \
    }                                                                                                 \
    void vtr_blas_##p##dotui(C* result, const Index* nz, const C* x, const Index* indx, const C* y) { \
        store(result, sparse_dot(x, SELECTED_Y));                                                     \
    }                                                                                                 \
    void vtr_blas_##p##dotci(C* result, const Index* nz, const C* x, const Index* indx, const C* y) { \
        store(result, sparse_dot(x, SELECTED_Y, true));                                               \
    }                                                                                                 \
                                                                                                      \
    R vtr_blas_##q##cabs1(const C* z) { return magnitude(load(z)); }                                  \
    R vtr_blas_##q##asum(const Index* n, VTR_VECTOR(const R, x)) { return asum(*n, VECTOR_X); }       \
    R vtr_blas_##q##p##asum(const Index* n, VTR_VECTOR(const C, x)) { return asum(*n, VECTOR_X); }    \
    R vtr_blas_##q##nrm2(const Index* n, VTR_VECTOR(const R, x)) { return nrm2(*n, VECTOR_X); }       \
    R vtr_blas_##q##p##nrm2(const Index* n, VTR_VECTOR(const C, x)) { return nrm2(*n, VECTOR_X); }    \
                                                                                                      \
    void vtr_blas_x##q##rot(const Index* n, VTR_TWO_VECTORS(R, R), const R* c, const R* s) {          \
        rotate(*n, VECTOR_X, VECTOR_Y, load(c), load(s));                                             \
    }                                                                                                 \
    void vtr_blas_x##p##rot(const Index* n, VTR_TWO_VECTORS(C, C), const R* c, const C* s) {          \
        rotate(*n, VECTOR_X, VECTOR_Y, load(c), load(s));                                             \
    }                                                                                                 \
    void vtr_blas_x##p##q##rot(const Index* n, VTR_TWO_VECTORS(C, C), const R* c, const R* s) {       \
        rotate(*n, VECTOR_X, VECTOR_Y, load(c), load(s));                                             \
    }                                                                                                 \
    void vtr_blas_##q##roti(const Index* nz, R* x, const Index* indx, R* y, const R* c, const R* s) { \
        sparse_rotate(x, SELECTED_Y, load(c), load(s));                                               \
    }                                                                                                 \
    void vtr_blas_##q##rotg(R* a, R* b, R* c, R* s) { make_rotation(a, b, c, s); }                    \
    void vtr_blas_##p##rotg(C* a, const C* b, R* c, C* s) { make_rotation(a, b, c, s); }              \
    void vtr_blas_##q##rotm(const Index* n, VTR_TWO_VECTORS(R, R), const R* param) {                  \
        apply_modified_rotation(*n, VECTOR_X, VECTOR_Y, param);                                       \
    }                                                                                                 \
    void vtr_blas_##q##rotmg(R* d1, R* d2, R* x1, const R* y1, R* param) {                            \
        make_modified_rotation(d1, d2, x1, load(y1), param);                                          \
    }
VTR_FOR_PRECISION_PAIRS(DEFINE)
#undef DEFINE

#define DEFINE(Returned, name, C, conjugate)                                      \
    Returned name(C* result, const Index* n, VTR_TWO_VECTORS(const C, const C)) { \
        store(result, dot(*n, VECTOR_X, VECTOR_Y, conjugate));                    \
        return static_cast<Returned>(result);                                     \
    }
DEFINE(Complex<float>*, vtr_blas_cdotu, Complex<float>, false)
DEFINE(Complex<float>*, vtr_blas_xcdotc, Complex<float>, true)
DEFINE(void, vtr_blas_zdotu, Complex<double>, false)
DEFINE(void, vtr_blas_zdotc, Complex<double>, true)

double vtr_blas_dsdot(const Index* n, VTR_TWO_VECTORS(const float, const float)) {
    return dot_in_double(*n, 0, VECTOR_X, VECTOR_Y);
}
float vtr_blas_sdsdot(const Index* n, const float* sb, VTR_TWO_VECTORS(const float, const float)) {
    return dot_in_double(*n, load(sb), VECTOR_X, VECTOR_Y);
}
