// The exported names of <vtr/blas/level1.h>.
#include <vtr/blas/level1.h>

#include "blas/level1/reductions.hpp"
#include "blas/level1/rotations.hpp"
#include "blas/level1/sparse_vectors.hpp"

using namespace vtr;
using namespace vtr::blas;

// The routines that all four precisions have.
#define DEFINE(p, T)                                                                                        \
    void vtr_blas_x##p##copy(VTR_COPY_PARAMETERS(T)) {                                                      \
        copy(*n, read_vector(x, *n, incx), read_vector(y, *n, incy));                                       \
    }                                                                                                       \
    void vtr_blas_x##p##swap(VTR_SWAP_PARAMETERS(T)) {                                                      \
        swap(*n, read_vector(x, *n, incx), read_vector(y, *n, incy));                                       \
    }                                                                                                       \
    void vtr_blas_##p##scal(VTR_SCAL_PARAMETERS(T, T)) { scal(*n, load(alpha), read_vector(x, *n, incx)); } \
    void vtr_blas_x##p##axpy(VTR_AXPY_PARAMETERS(T)) {                                                      \
        axpy(*n, load(alpha), read_vector(x, *n, incx), read_vector(y, *n, incy));                          \
    }                                                                                                       \
    void vtr_blas_##p##axpby(VTR_AXPBY_PARAMETERS(T)) {                                                     \
        axpby(*n, load(alpha), read_vector(x, *n, incx), load(beta), read_vector(y, *n, incy));             \
    }                                                                                                       \
    Index vtr_blas_i##p##amax(const Index* n, const T* x, const Index* incx) {                              \
        return find_extreme<Extreme::largest>(*n, read_vector(x, *n, incx));                                \
    }                                                                                                       \
    Index vtr_blas_i##p##amin(const Index* n, const T* x, const Index* incx) {                              \
        return find_extreme<Extreme::smallest>(*n, read_vector(x, *n, incx));                               \
    }                                                                                                       \
    void vtr_blas_x##p##rot(VTR_ROT_PARAMETERS(T, RealOf<T>, T)) {                                          \
        rotate(*n, read_vector(x, *n, incx), read_vector(y, *n, incy), load(c), load(s));                   \
    }                                                                                                       \
    void vtr_blas_##p##axpyi(VTR_AXPYI_PARAMETERS(T)) { sparse_axpy(load(a), x, {*nz, indx, y}); }          \
    void vtr_blas_##p##gthr(VTR_GTHR_PARAMETERS(T)) { gather({*nz, indx, y}, x); }                          \
    void vtr_blas_##p##gthrz(VTR_GTHRZ_PARAMETERS(T)) { gather_and_clear({*nz, indx, y}, x); }              \
    void vtr_blas_##p##sctr(VTR_SCTR_PARAMETERS(T)) { scatter(x, {*nz, indx, y}); }
// Scalars arrive by pointer and are passed on by value, so each is read once before the loop
// starts. With x = (2, 3) and alpha pointing at x[0], scal gives (4, 6), and not (4, 12). The
// count goes to read_vector along with the increment, because a BLAS vector with a negative
// increment has its first element at the far end of the array. The sine of rot has the vectors'
// type here, so complex precisions take the branch of rotate that conjugates it for y; the forms
// with a real sine come from the last of the three tables. Each table needs its #undef, since the
// next gives DEFINE other parameters or another body.
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

// Those of real vectors.
#define DEFINE(p, R)                                                                            \
    R vtr_blas_x##p##dot(VTR_DOT_PARAMETERS(R)) {                                               \
        return dot(*n, read_vector(x, *n, incx), read_vector(y, *n, incy));                     \
    }                                                                                           \
    R vtr_blas_##p##asum(const Index* n, const R* x, const Index* incx) {                       \
        return asum(*n, read_vector(x, *n, incx));                                              \
    }                                                                                           \
    R vtr_blas_##p##nrm2(const Index* n, const R* x, const Index* incx) {                       \
        return nrm2(*n, read_vector(x, *n, incx));                                              \
    }                                                                                           \
    void vtr_blas_##p##rotg(R* a, R* b, R* c, R* s) { make_rotation(a, b, c, s); }              \
    void vtr_blas_##p##rotm(VTR_ROTM_PARAMETERS(R)) {                                           \
        apply_modified_rotation(*n, read_vector(x, *n, incx), read_vector(y, *n, incy), param); \
    }                                                                                           \
    void vtr_blas_##p##rotmg(R* d1, R* d2, R* x1, const R* y1, R* param) {                      \
        make_modified_rotation(d1, d2, x1, load(y1), param);                                    \
    }                                                                                           \
    R vtr_blas_##p##doti(const Index* nz, const R* x, const Index* indx, const R* y) {          \
        return sparse_dot(x, {*nz, indx, y});                                                   \
    }                                                                                           \
    void vtr_blas_##p##roti(VTR_ROTI_PARAMETERS(R)) { sparse_rotate(x, {*nz, indx, y}, load(c), load(s)); }
VTR_FOR_REAL_PRECISIONS(DEFINE)
#undef DEFINE

// Those of complex vectors: p and C are the complex precision, q and R the real one.
#define DEFINE(q, R, p, C)                                                                \
    void vtr_blas_##p##q##scal(VTR_SCAL_PARAMETERS(R, C)) {                               \
        scal(*n, load(alpha), read_vector(x, *n, incx));                                  \
    }                                                                                     \
    R vtr_blas_##q##cabs1(const C* z) { return magnitude(load(z)); }                      \
    R vtr_blas_##q##p##asum(const Index* n, const C* x, const Index* incx) {              \
        return asum(*n, read_vector(x, *n, incx));                                        \
    }                                                                                     \
    R vtr_blas_##q##p##nrm2(const Index* n, const C* x, const Index* incx) {              \
        return nrm2(*n, read_vector(x, *n, incx));                                        \
    }                                                                                     \
    void vtr_blas_x##p##q##rot(VTR_ROT_PARAMETERS(C, R, R)) {                             \
        rotate(*n, read_vector(x, *n, incx), read_vector(y, *n, incy), load(c), load(s)); \
    }                                                                                     \
    void vtr_blas_##p##rotg(C* a, const C* b, R* c, C* s) { make_rotation(a, b, c, s); }  \
    void vtr_blas_##p##dotui(VTR_COMPLEX_DOTI_PARAMETERS(C)) {                            \
        store(result, sparse_dot(x, {*nz, indx, y}));                                     \
    }                                                                                     \
    void vtr_blas_##p##dotci(VTR_COMPLEX_DOTI_PARAMETERS(C)) {                            \
        store(result, sparse_dot(x, {*nz, indx, y}, /*conjugate=*/true));                 \
    }
VTR_FOR_PRECISION_PAIRS(DEFINE)
#undef DEFINE

// The dot products whose names and results follow no pattern.

double vtr_blas_dsdot(VTR_DOT_PARAMETERS(float)) {
    // The zero takes the place of the sb that vtr_blas_sdsdot passes, so both names share one
    // routine and differ in the starting value and the return type. A product of two floats has at
    // most 48 significant bits and fits the 53 of a double, so in double precision only the
    // additions can round. The result goes back as a double and loses none of this.
    return dot_in_double(*n, 0, read_vector(x, *n, incx), read_vector(y, *n, incy));
}

// The scalar sb is read even when n is zero, so it has to point to a valid float in every call.
float vtr_blas_sdsdot(const Index* n, const float* sb, const float* x, const Index* incx, const float* y,
                      const Index* incy) {
    // sb goes into the routine instead of being added to what it returns, and the return type then
    // narrows the finished total to float. The order shows when terms cancel: for sb = -1 and x =
    // y = (1, 2^-15) the products sum to 1 + 2^-30, and the total is 2^-30. Rounded to float
    // before sb joined, that sum would be 1 and the total 0.
    return dot_in_double(*n, load(sb), read_vector(x, *n, incx), read_vector(y, *n, incy));
}

// The four complex dot products are written out because no single pattern covers them: the single
// precision pair returns the result pointer and the double precision pair returns nothing, and
// only one of the four names has an x before its precision letter.
Complex<float>* vtr_blas_cdotu(VTR_COMPLEX_DOT_PARAMETERS(Complex<float>)) {
    // The sum is complete as a value before store writes it, so the vectors have been read by
    // then, even if result points into one of them. The flag is spelled out in all four functions,
    // as it is all that separates the u form from the c form.
    store(result, dot(*n, read_vector(x, *n, incx), read_vector(y, *n, incy), /*conjugate=*/false));
    // This is the caller's own pointer, so the value lives as long as the caller's storage does.
    return result;
}

Complex<float>* vtr_blas_xcdotc(VTR_COMPLEX_DOT_PARAMETERS(Complex<float>)) {
    // With conjugation a vector times itself gives the sum of its squared magnitudes: for one
    // element x = y = i the result is 1, where vtr_blas_cdotu gives -1. In BLAS it is x whose
    // elements are conjugated, so exchanging x and y conjugates the result.
    store(result, dot(*n, read_vector(x, *n, incx), read_vector(y, *n, incy), /*conjugate=*/true));
    return result;
}

// The double precision forms deliver their value through result alone. A caller written like one
// of vtr_blas_cdotu, which uses the returned pointer, does not carry over.
void vtr_blas_zdotu(VTR_COMPLEX_DOT_PARAMETERS(Complex<double>)) {
    store(result, dot(*n, read_vector(x, *n, incx), read_vector(y, *n, incy), /*conjugate=*/false));
}

void vtr_blas_zdotc(VTR_COMPLEX_DOT_PARAMETERS(Complex<double>)) {
    // For real data the flag changes nothing, since conjugation only turns the sign of imaginary
    // parts. A mix-up with vtr_blas_zdotu therefore shows only in tests whose vectors have
    // imaginary parts other than zero.
    store(result, dot(*n, read_vector(x, *n, incx), read_vector(y, *n, incy), /*conjugate=*/true));
}
