// The exported products, and those of their pieces that are the same for both kernel rows.
#include <vtr/blas/gemm_by_parts.h>

#include "blas/gemm/by_real_products.hpp"
#include "blas/gemm/split.hpp"
#include "blas/gemm/worker.hpp"

using namespace vtr;
using namespace vtr::blas;

namespace {

// Gathers the by-address arguments of an exported product into a Product held by value, so the
// algorithms never see the caller's pointers to sizes and scalars. T is the type of alpha, b, beta
// and C; A is the type of the first operand alone, which lets the mixed products pass a real a
// beside a complex b.
template <Element T, Element A>
VTR_INLINE Product<T, A> read_product(VTR_GEMM_PARAMETERS(A, T)) {
    // The sizes, leading dimensions, alpha and beta are read here unconditionally, even when m or
    // n is 0, so their addresses must be valid. The designated initializers have to keep the
    // member order of Product. C has no operation of its own and is taken as a plain view.
    return {.m = *m,
            .n = *n,
            .k = *k,
            .alpha = load(alpha),
            .a = read_operand(transa, a, lda),
            .b = read_operand(transb, b, ldb),
            .beta = load(beta),
            .c = {c, *ldc}};
}

// 0 if the worker has done the product, else 1.
template <Element T>
int32_t run_on_path(VTR_GEMM_PARAMETERS(T, T), int32_t path, Descriptor<T>* d) {
    // With both operands packed, alpha is in the panels already and its address may be null.
    if (path == VTR_GEMM_GIVEN_BOTH) alpha = &one<T>;
    // This has to follow the replacement of alpha above, because read_product loads alpha at once
    // and would otherwise go through an address that may be null. The worker gets the descriptor
    // by reference, so d must not be null.
    const Product<T> product = read_product(transa, transb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc);
    return run_worker(product, path, *d) ? 0 : 1;
}

// Returns 0 when the row exists and 1 when it does not; in the latter case the descriptor is left
// as it was. fill_descriptor itself assigns no mb, nb or kb, and choose_block_sizes only replaces
// zeros. So a kb of 224 chosen for k = 448 with row 0 of z would be kept after a change to row 1,
// where a kb of 0 would become 128. Clearing the descriptor first avoids carrying sizes over.
template <Element T>
int32_t select_row(int32_t row, Descriptor<T>& d) {
    // fill_descriptor indexes the kernel table without a check, so the range is enforced here: 0
    // and 1 pass, -1 and 2 are refused. The optimal-kernel entry needs no such test, as
    // row_for_processor yields only 0 or 1.
    if (row < 0 || row >= kernel_rows) return 1;
    // T must be spelled out, since it cannot be deduced through the Descriptor alias. The call
    // also overwrites the minimum sizes and the work multiplier, which clear_descriptor would have
    // kept.
    fill_descriptor<T>(row, d);
    return 0;
}

// Writes the three real matrices that one factor contributes to the product by three real ones.
// The identity treats both factors alike, so one routine serves A and B. For a = 1 + 2i and b = 3
// + 4i the parts are 1, 2, 3 and 3, 4, 7; then T1 = 3, T2 = 8, T3 = 21, and a b = 3 - 8 + i (21 -
// 3 - 8) = -5 + 10i.
template <ComplexElement T>
void split_in_three(Op op, VTR_GEMM3M_COPY_PARAMETERS(RealOf<T>, T)) {
    // The operation is fixed by the name of the exported copy, so no character is decoded as
    // read_operand does. Sizes and offsets arrive by value here, unlike those of the products.
    const Operand<T> whole{op, {x, ldx}};
    // The caller gives no leading dimension for the three buffers, so m is passed a second time
    // for them and their columns follow one another without gaps: with m = 3, row 1 of column 1 is
    // at place 4. The order re, im, sum in the array must match what ThreeParts returns.
    // Conjugation goes to ThreeParts as a flag, because it affects the imaginary part and the sum
    // alike.
    split_matrix(m, n, whole.block(i0, j0), std::array{re, im, sum}, m, ThreeParts<T>{whole.conjugated()});
}

}  // namespace

// The products, and the scaling of C that goes with them. A is the type of the first operand.
#define DEFINE(name, algorithm, A, T)                                                          \
    void vtr_blas_##name(VTR_GEMM_PARAMETERS(A, T)) {                                          \
        algorithm(read_product(transa, transb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc)); \
    }
// Each line ties an exported name to its algorithm, and read_product's result type selects the
// instance. The two _pst entries go straight to small_gemm, so they pack nothing and do not skip
// the work when alpha is zero.
DEFINE(xsgemm, gemm, float, float)
DEFINE(xdgemm, gemm, double, double)
DEFINE(xcgemm, gemm, Complex<float>, Complex<float>)
DEFINE(xzgemm, gemm, Complex<double>, Complex<double>)
DEFINE(xcgemm3m, gemm3m, Complex<float>, Complex<float>)
DEFINE(xzgemm3m, gemm3m, Complex<double>, Complex<double>)
DEFINE(xscgemm, mixed_gemm, float, Complex<float>)
DEFINE(xdzgemm, mixed_gemm, double, Complex<double>)
DEFINE(scgemm_pst, small_gemm, float, Complex<float>)
DEFINE(dzgemm_pst, small_gemm, double, Complex<double>)
#undef DEFINE

#define DEFINE(p, T)                                                \
    void vtr_blas_##p##gemm_mscale(VTR_GEMM_MSCALE_PARAMETERS(T)) { \
        scale_matrix<T>(*m, *n, load(beta), {c, *ldc});             \
    }
VTR_FOR_ALL_PRECISIONS(DEFINE)
DEFINE(sc, Complex<float>)
DEFINE(dz, Complex<double>)
#undef DEFINE

// The worker and its descriptor.
#define DEFINE(p, T)                                                                                        \
    int32_t vtr_blas_x##p##gemm_par(VTR_GEMM_PARAMETERS(T, T), int32_t path, Descriptor<T>* d) {            \
        return run_on_path(transa, transb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc, path, d);          \
    }                                                                                                       \
    void vtr_blas_##p##gemm_zero_desc(Descriptor<T>* d) { clear_descriptor<T>(*d); }                        \
    int32_t vtr_blas_##p##gemm_get_kernel(int32_t row, Descriptor<T>* d) { return select_row<T>(row, *d); } \
    void vtr_blas_##p##gemm_get_optimal_kernel(Descriptor<T>* d) {                                          \
        fill_descriptor<T>(row_for_processor(), *d);                                                        \
    }                                                                                                       \
    void vtr_blas_##p##gemm_num_kernels(int32_t* count) { *count = kernel_rows; }                           \
    int32_t vtr_blas_##p##gemm_api_support() { return 1; }                                                  \
    void vtr_blas_##p##gemm_set_blks_size(Index mb, Index nb, Index kb, Descriptor<T>* d) {                 \
        d->mb = mb;                                                                                         \
        d->nb = nb;                                                                                         \
        d->kb = kb;                                                                                         \
    }                                                                                                       \
    int32_t vtr_blas_##p##gemm_get_bufs(int32_t kind, void** handle, Descriptor<T>* d) {                    \
        return carve_buffers<T>(kind, *handle, *d) ? 0 : 1;                                                 \
    }                                                                                                       \
    void vtr_blas_##p##gemm_free_bufs(void* handle) { vtr_serv_deallocate(handle); }
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

// The copies for the product by three real ones. Those of A and of B do the same.
#define DEFINE_SPLITTER(name, R, T, op) \
    void name(VTR_GEMM3M_COPY_PARAMETERS(R, T)) { split_in_three(op, m, n, x, ldx, i0, j0, re, im, sum); }
#define DEFINE(prefix, R, T)                                   \
    DEFINE_SPLITTER(vtr_blas_##prefix##n, R, T, Op::none)      \
    DEFINE_SPLITTER(vtr_blas_##prefix##t, R, T, Op::transpose) \
    DEFINE_SPLITTER(vtr_blas_##prefix##c, R, T, Op::conjugate_transpose)
DEFINE(cgemm3m_copya, float, Complex<float>)
DEFINE(cgemm3m_copyb, float, Complex<float>)
DEFINE(zgemm3m_copya, double, Complex<double>)
DEFINE(zgemm3m_copyb, double, Complex<double>)
#undef DEFINE

// The copies and buffers for the product with a real A: q and R are the real precision, p and T the complex
// one. The gemm1 routines keep both parts in one matrix, column by column in turn.
#define DEFINE(q, R, p, T)                                                                                \
    void vtr_blas_##q##p##gemm1_copyb(VTR_GEMM1_COPYB_PARAMETERS(R, T)) {                                 \
        const Operand<T> source = read_operand(transb, b, ldb);                                           \
        split_scaled(*k, *n, load(alpha), Scaling::always, source, {w, w + *ldw}, 2 * *ldw);              \
    }                                                                                                     \
    void vtr_blas_##q##p##gemm_copyb(VTR_MIXED_GEMM_COPYB_PARAMETERS(R, T)) {                             \
        const Operand<T> source = read_operand(transb, b, ldb);                                           \
        split_scaled(*k, *n, load(alpha), Scaling::unless_one, source, {wre, wim}, *ldw);                 \
    }                                                                                                     \
    void vtr_blas_##q##p##gemm_copyc_fwd(VTR_GEMM_COPYC_FWD_PARAMETERS(R, T)) {                           \
        const Operand<T> source{Op::none, {c, *ldc}};                                                     \
        split_scaled(*m, *n, one<T>, Scaling::unless_one, source, {wre, wim}, *ldw);                      \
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
// Not to be confused with vtr_blas_dgemm_free_bufs above, which does release a handle. This one
// and vtr_blas_dgemm_getbufs take no arguments and touch no memory.
void vtr_blas_dgemm_freebufs() {}
void vtr_blas_dgemm_getbufs() {}
// Leaves C alone; the scaling is done by vtr_blas_dgemm_mscale.
void vtr_blas_dgemm_mscale_wum() {}
// The names from here on compute nothing either; the products themselves are vtr_blas_xdgemm and
// vtr_blas_xsgemm.
void vtr_blas_xdgemm0_wum() {}
void vtr_blas_xdgemm0_1_wum() {}
void vtr_blas_xdgemm1_1_wum() {}
void vtr_blas_xsgemm0_wum() {}
