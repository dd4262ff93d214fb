// The exported products, and those of their pieces that are the same for both kernel rows.
#include <vtr/blas/gemm_by_parts.h>

#include "blas/gemm/by_real_products.hpp"
#include "blas/gemm/split.hpp"
#include "blas/gemm/worker.hpp"

using namespace vtr;
using namespace vtr::blas;

namespace {

template <Element T, Element A>
Product<T, A> read_product(VTR_GEMM_PARAMETERS(A, T)) {
    return {*m,         *n,       *k, load(alpha), read_operand(transa, a, lda), read_operand(transb, b, ldb),
            load(beta), {c, *ldc}};
}

// With both operands packed, alpha is in the panels already and its address may be null.
template <Element T>
const T* alpha_unless_packed(const T* alpha, int32_t path) {
    return path == VTR_GEMM_GIVEN_BOTH ? &one<T> : alpha;
}

}  // namespace

#define PRODUCT read_product(transa, transb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc)

#define DEFINE(p, T)                                                                        \
    void vtr_blas_x##p##gemm(VTR_GEMM_PARAMETERS(T, T)) { gemm(PRODUCT); }                  \
    int32_t vtr_blas_x##p##gemm_par(VTR_GEMM_PAR_PARAMETERS(T, Descriptor<T>)) {            \
        alpha = alpha_unless_packed(alpha, path);                                           \
        return !run_worker(PRODUCT, path, *d);                                              \
    }                                                                                       \
    void vtr_blas_##p##gemm_mscale(VTR_GEMM_MSCALE_PARAMETERS(T)) {                         \
        scale_matrix<T>(*m, *n, load(beta), {c, *ldc});                                     \
    }                                                                                       \
                                                                                            \
    void vtr_blas_##p##gemm_zero_desc(Descriptor<T>* d) { clear_descriptor<T>(*d); }        \
    int32_t vtr_blas_##p##gemm_get_kernel(int32_t row, Descriptor<T>* d) {                  \
        if (row < 0 || row >= kernel_rows) return 1;                                        \
        fill_descriptor<T>(row, *d);                                                        \
        return 0;                                                                           \
    }                                                                                       \
    void vtr_blas_##p##gemm_get_optimal_kernel(Descriptor<T>* d) {                          \
        fill_descriptor<T>(row_for_processor(), *d);                                        \
    }                                                                                       \
    void vtr_blas_##p##gemm_num_kernels(int32_t* count) { *count = kernel_rows; }           \
    int32_t vtr_blas_##p##gemm_api_support() { return 1; }                                  \
    void vtr_blas_##p##gemm_set_blks_size(Index mb, Index nb, Index kb, Descriptor<T>* d) { \
        d->mb = mb, d->nb = nb, d->kb = kb;                                                 \
    }                                                                                       \
    int32_t vtr_blas_##p##gemm_get_bufs(int32_t kind, void** handle, Descriptor<T>* d) {    \
        return !carve_buffers<T>(kind, *handle, *d);                                        \
    }                                                                                       \
    void vtr_blas_##p##gemm_free_bufs(void* handle) { vtr_serv_deallocate(handle); }
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE_SPLITTER(name, R, T, op)                                     \
    void name(VTR_GEMM3M_COPY_PARAMETERS(R, T)) {                           \
        const Operand<T> whole{op, {x, ldx}};                               \
        split_matrix(m, n, whole.block(i0, j0), std::array{re, im, sum}, m, \
                     ThreeParts<T>{whole.conjugated()});                    \
    }
#define DEFINE_SPLITTERS(prefix, R, T)              \
    DEFINE_SPLITTER(prefix##n, R, T, Op::none)      \
    DEFINE_SPLITTER(prefix##t, R, T, Op::transpose) \
    DEFINE_SPLITTER(prefix##c, R, T, Op::conjugate_transpose)

#define DEFINE(q, R, p, T)                                                                                \
    void vtr_blas_x##p##gemm3m(VTR_GEMM_PARAMETERS(T, T)) { gemm3m(PRODUCT); }                            \
    DEFINE_SPLITTERS(vtr_blas_##p##gemm3m_copya, R, T)                                                    \
    DEFINE_SPLITTERS(vtr_blas_##p##gemm3m_copyb, R, T)                                                    \
                                                                                                          \
    void vtr_blas_x##q##p##gemm(VTR_GEMM_PARAMETERS(R, T)) { mixed_gemm(PRODUCT); }                       \
    void vtr_blas_##q##p##gemm_pst(VTR_GEMM_PARAMETERS(R, T)) { small_gemm(PRODUCT); }                    \
    void vtr_blas_##q##p##gemm_mscale(VTR_GEMM_MSCALE_PARAMETERS(T)) {                                    \
        scale_matrix<T>(*m, *n, load(beta), {c, *ldc});                                                   \
    }                                                                                                     \
    void vtr_blas_##q##p##gemm1_copyb(VTR_GEMM1_COPYB_PARAMETERS(R, T)) {                                 \
        split_scaled(*k, *n, load(alpha), true, read_operand(transb, b, ldb), {w, w + *ldw}, 2 * *ldw);   \
    }                                                                                                     \
    void vtr_blas_##q##p##gemm_copyb(VTR_MIXED_GEMM_COPYB_PARAMETERS(R, T)) {                             \
        split_scaled(*k, *n, load(alpha), !is_one(load(alpha)), read_operand(transb, b, ldb), {wre, wim}, \
                     *ldw);                                                                               \
    }                                                                                                     \
    void vtr_blas_##q##p##gemm_copyc_fwd(VTR_GEMM_COPYC_FWD_PARAMETERS(R, T)) {                           \
        split_scaled(*m, *n, one<T>, false, read_operand("N", c, ldc), {wre, wim}, *ldw);                 \
    }                                                                                                     \
    void vtr_blas_##q##p##gemm1_copyc_b_bwd(VTR_GEMM1_COPYC_B_BWD_PARAMETERS(R, T)) {                     \
        add_parts<T>(*m, *n, {w, w + *ldw}, 2 * *ldw, load(beta), {c, *ldc});                             \
    }                                                                                                     \
    void vtr_blas_##q##p##gemm2_copyc_b_bwd(VTR_GEMM2_COPYC_B_BWD_PARAMETERS(R, T)) {                     \
        add_parts<T>(*m, *n, {wre, wim}, *ldw, load(beta), {c, *ldc});                                    \
    }                                                                                                     \
    void vtr_blas_##q##p##gemm_copyc_bwd(VTR_GEMM_COPYC_BWD_PARAMETERS(R, T)) {                           \
        add_parts<T>(*m, *n, {wre, wim}, *ldw, zero<T>, {c, *ldc});                                       \
    }                                                                                                     \
    void vtr_blas_##q##p##gemm_getbufs(const void*, const void*, const void*, void** raw, R** p1, R** p2, \
                                       R** p3, R** p4) {                                                  \
        *raw = allocate_mixed_buffers<R>({p1, p2, p3, p4});                                               \
    }                                                                                                     \
    void vtr_blas_##q##p##gemm_freebufs(void* raw) { vtr_serv_deallocate(raw); }
VTR_FOR_PRECISION_PAIRS(DEFINE)
#undef DEFINE

// Names that programs may link against.
void vtr_blas_dgemm_blk_info_0_wum() {}
void vtr_blas_dgemm_blk_info_1_wum() {}
void vtr_blas_dgemm_freebufs() {}
void vtr_blas_dgemm_getbufs() {}
void vtr_blas_dgemm_mscale_wum() {}
void vtr_blas_xdgemm0_wum() {}
void vtr_blas_xdgemm0_1_wum() {}
void vtr_blas_xdgemm1_1_wum() {}
void vtr_blas_xsgemm0_wum() {}
