/* The pieces of the matrix product, for programs that drive it themselves: to pack an operand once
 * and use it often, or to choose the block sizes. In the names, ? is one of s, d, c, z.
 *
 * Each precision has two kernel rows; the routines of row 1 end in _qev. A descriptor holds the
 * constants and routines of one row and the state of one product:
 *
 *     vtr_dgemm_descriptor d;
 *     vtr_blas_dgemm_zero_desc(&d);
 *     vtr_blas_dgemm_get_optimal_kernel(&d);
 *     vtr_blas_xdgemm_par("N", "N", &m, &n, &k, &alpha, a, &lda, b, &ldb, &beta, c, &ldc, 0, &d);
 *
 * A packed A is a sequence of panels of mu rows, a packed B one of panels of nu columns. A panel holds
 * the mu or nu values of each step of k side by side, and steps of +0 up to a multiple of ku. */
#ifndef VTR_BLAS_GEMM_KERNELS_H
#define VTR_BLAS_GEMM_KERNELS_H

#include <vtr/blas/gemm.h>

/* What the worker packs itself. For an operand that the caller has packed, the leading dimension is
 * the panel stride; a packed A includes alpha and starts at a multiple of 16 bytes. Paths 8, 16 and 32
 * take the first kb terms only. Path 64 applies neither alpha nor beta: it adds to C, or, for real
 * data and a beta of zero, replaces it. A row's path mask has a bit for each path that it offers. */
enum vtr_gemm_path {
    VTR_GEMM_CHOOSE_PATH = 0,
    VTR_GEMM_PACK_BOTH = 2,
    VTR_GEMM_PACK_A_READ_B = 4,
    VTR_GEMM_GIVEN_A_PACK_B = 8,
    VTR_GEMM_GIVEN_A_READ_B = 16,
    VTR_GEMM_PACK_A_GIVEN_B = 32,
    VTR_GEMM_GIVEN_BOTH = 64
};

/* The buffers that get_bufs_size and get_bufs deal with. */
enum vtr_gemm_buffers {
    VTR_GEMM_BUFFERS_ABW = 100,
    VTR_GEMM_BUFFERS_A,
    VTR_GEMM_BUFFERS_B,
    VTR_GEMM_BUFFERS_AB,
    VTR_GEMM_BUFFERS_BW,
    VTR_GEMM_BUFFERS_AW,
    VTR_GEMM_BUFFERS_W
};
enum vtr_gemm_sizing { VTR_GEMM_CLIPPED_BLOCKS = 107, VTR_GEMM_WHOLE_BLOCKS };

/* How an inner kernel is given B. Complex kernels take it packed only. */
enum vtr_gemm_layout { VTR_GEMM_B_PACKED = 2, VTR_GEMM_B_IN_PLACE };

/* What an external copy makes. THREE_PARTS, in the real rows 0 only: the real parts, the imaginary
 * parts and their sums of a complex operand. MIXED: a real A as it is; the real and the imaginary
 * parts of alpha times a complex B. */
enum vtr_gemm_format { VTR_GEMM_THREE_PARTS = 256, VTR_GEMM_MIXED = 4096 };

/* Packs a block into one real buffer for each part. `ld` counts reals. Answers 1, and writes nothing,
 * for a format that the row does not have. */
typedef int32_t vtr_gemm_copy_ext(int32_t format, const char* trans, const void* unused1, const void* unused2,
                                  const void* unused3, const vtr_int* rows, const vtr_int* columns,
                                  const void* source, const vtr_int* ld, void* const* targets,
                                  const vtr_int* panel_stride, const void* alpha);

#define VTR_DECLARE(p, T)                                                                                 \
    typedef struct vtr_##p##gemm_descriptor vtr_##p##gemm_descriptor;                                     \
                                                                                                          \
    /* Chooses those of kb, mb and nb that are 0. */                                                      \
    typedef void vtr_##p##gemm_get_blks_size(const vtr_int* m, const vtr_int* n, const vtr_int* k,        \
                                             vtr_##p##gemm_descriptor* d);                                \
    /* Sets the sizes and strides of buffers. Answers 1 for a kind or mode that does not exist. */        \
    typedef int32_t vtr_##p##gemm_get_bufs_size(int32_t kind, int32_t mode, const vtr_int* m,             \
                                                const vtr_int* n, const vtr_int* k,                       \
                                                vtr_##p##gemm_descriptor* d);                             \
    /* Carves them from one allocation, the handle, which is null when memory is short. */                \
    typedef int32_t vtr_##p##gemm_get_bufs(int32_t kind, void** handle, vtr_##p##gemm_descriptor* d);     \
    /* Pack alpha op(A), m x k, and op(B), k x n. */                                                      \
    typedef void vtr_##p##gemm_copya(const vtr_int* m, const vtr_int* k, const T* a, const vtr_int* lda,  \
                                     T* panels, const vtr_int* panel_stride, const T* alpha);             \
    typedef void vtr_##p##gemm_copyb(const vtr_int* k, const vtr_int* n, const T* b, const vtr_int* ldb,  \
                                     T* panels, const vtr_int* panel_stride);                             \
    /* Multiplies a packed A by B as path 64 does. */                                                     \
    typedef void vtr_##p##gemm_inner_kernel(VTR_GEMM_PARAMETERS(T, T), T* w, int32_t layout);             \
                                                                                                          \
    struct vtr_##p##gemm_descriptor {                                                                     \
        int32_t reserved, row;                                                                            \
        uint32_t path_mask;                                                                               \
        int32_t path_code;                                                                                \
        vtr_int mb, nb, kb; /* block sizes; 0: not chosen yet */                                          \
        vtr_int mu, nu, ku;                                                                               \
        vtr_int minimum_m, minimum_n, minimum_k; /* below these nothing is packed */                      \
        struct {                                                                                          \
            T* data;                                                                                      \
            vtr_int panel_stride, bytes, log2_alignment;                                                  \
        } a, b;                                                                                           \
        vtr_##p##gemm_get_blks_size* get_blks_size;                                                       \
        vtr_##p##gemm_get_bufs_size* get_bufs_size;                                                       \
        vtr_##p##gemm_get_bufs* get_bufs;                                                                 \
        vtr_##p##gemm_copya *copyan, *copyat, *copyac;                                                    \
        vtr_##p##gemm_copyb *copybn, *copybt, *copybc;                                                    \
        vtr_gemm_copy_ext *copya_ext, *copyb_ext;                                                         \
        int32_t work_multiplier;                                                                          \
        vtr_##p##gemm_inner_kernel* inner_kernel;                                                         \
        struct {                                                                                          \
            T* data;                                                                                      \
            vtr_int bytes, log2_alignment;                                                                \
        } w;                                                                                              \
    };                                                                                                    \
                                                                                                          \
    /* Clears all but the minimum sizes and the work multiplier. */                                       \
    VTR_API void vtr_blas_##p##gemm_zero_desc(vtr_##p##gemm_descriptor* d);                               \
    /* Fill in a row, and leave block sizes and buffers. The first answers 1 if there is no such row. */  \
    VTR_API int32_t vtr_blas_##p##gemm_get_kernel(int32_t row, vtr_##p##gemm_descriptor* d);              \
    VTR_API void vtr_blas_##p##gemm_get_optimal_kernel(vtr_##p##gemm_descriptor* d);                      \
    VTR_API void vtr_blas_##p##gemm_num_kernels(int32_t* count);                                          \
    VTR_API int32_t vtr_blas_##p##gemm_api_support(void);                                                 \
    VTR_API void vtr_blas_##p##gemm_set_blks_size(vtr_int mb, vtr_int nb, vtr_int kb,                     \
                                                  vtr_##p##gemm_descriptor* d);                           \
    VTR_API void vtr_blas_##p##gemm_free_bufs(void* handle);                                              \
                                                                                                          \
    /* C := beta C. */                                                                                    \
    VTR_API void vtr_blas_##p##gemm_mscale(const vtr_int* m, const vtr_int* n, const T* beta, T* c,       \
                                           const vtr_int* ldc);                                           \
                                                                                                          \
    /* The blocked worker. Answers 1, with C untouched, for a path that the row does not offer, and on */ \
    /* paths 8 and 32 when memory is short. */                                                            \
    VTR_API int32_t vtr_blas_x##p##gemm_par(VTR_GEMM_PARAMETERS(T, T), int32_t path,                      \
                                            vtr_##p##gemm_descriptor* d);                                 \
                                                                                                          \
    /* The routines in the slots. */                                                                      \
    VTR_API vtr_##p##gemm_get_blks_size vtr_blas_##p##gemm_get_blks_size,                                 \
        vtr_blas_##p##gemm_get_blks_size_qev;                                                             \
    VTR_API vtr_##p##gemm_get_bufs_size vtr_blas_##p##gemm_get_bufs_size,                                 \
        vtr_blas_##p##gemm_get_bufs_size_qev;                                                             \
    VTR_API vtr_##p##gemm_get_bufs vtr_blas_##p##gemm_get_bufs;                                           \
    VTR_API vtr_##p##gemm_copya vtr_blas_##p##gemm_copyan, vtr_blas_##p##gemm_copyan_qev,                 \
        vtr_blas_##p##gemm_copyat, vtr_blas_##p##gemm_copyat_qev;                                         \
    VTR_API vtr_##p##gemm_copyb vtr_blas_##p##gemm_copybn, vtr_blas_##p##gemm_copybn_qev,                 \
        vtr_blas_##p##gemm_copybt, vtr_blas_##p##gemm_copybt_qev;                                         \
    /* For complex data these two accept both formats and copy nothing. */                                \
    VTR_API vtr_gemm_copy_ext vtr_blas_##p##gemm_copya_ext, vtr_blas_##p##gemm_copyb_ext;
VTR_FOR_ALL_PRECISIONS(VTR_DECLARE)
#undef VTR_DECLARE

VTR_API vtr_gemm_copy_ext vtr_blas_sgemm_copya_ext_qev, vtr_blas_sgemm_copyb_ext_qev,
    vtr_blas_dgemm_copya_ext_qev, vtr_blas_dgemm_copyb_ext_qev;

/* p is the complex precision, q the real one. */
#define VTR_DECLARE(q, R, p, T)                                                                              \
    VTR_API vtr_##p##gemm_copya vtr_blas_##p##gemm_copyac, vtr_blas_##p##gemm_copyac_qev;                    \
    VTR_API vtr_##p##gemm_copyb vtr_blas_##p##gemm_copybc, vtr_blas_##p##gemm_copybc_qev;                    \
                                                                                                             \
    /* The m x n block of op(X) at (i0, j0) as three dense real matrices: the real parts, the imaginary */   \
    /* parts and their sums. */                                                                              \
    typedef void vtr_##p##gemm3m_copy(vtr_int m, vtr_int n, const T* x, vtr_int ldx, vtr_int i0, vtr_int j0, \
                                      R* re, R* im, R* sum);                                                 \
    VTR_API vtr_##p##gemm3m_copy vtr_blas_##p##gemm3m_copyan, vtr_blas_##p##gemm3m_copyat,                   \
        vtr_blas_##p##gemm3m_copyac, vtr_blas_##p##gemm3m_copybn, vtr_blas_##p##gemm3m_copybt,               \
        vtr_blas_##p##gemm3m_copybc;                                                                         \
                                                                                                             \
    /* The product with a real A, without packing and without a shortcut for alpha zero. */                  \
    VTR_API void vtr_blas_##q##p##gemm_pst(VTR_GEMM_PARAMETERS(R, T));                                       \
    VTR_API void vtr_blas_##q##p##gemm_mscale(const vtr_int* m, const vtr_int* n, const T* beta, T* c,       \
                                              const vtr_int* ldc);                                           \
                                                                                                             \
    /* Between a complex matrix and a real one, W, whose columns are real and imaginary parts in turn: */    \
    /* W := alpha op(B), and C := W + beta C. */                                                             \
    VTR_API void vtr_blas_##q##p##gemm1_copyb(const char* transb, const vtr_int* k, const vtr_int* n,        \
                                              const T* b, const vtr_int* ldb, R* w, const vtr_int* ldw,      \
                                              const T* alpha);                                               \
    VTR_API void vtr_blas_##q##p##gemm1_copyc_b_bwd(const vtr_int* m, const vtr_int* n, T* c,                \
                                                    const vtr_int* ldc, const R* w, const vtr_int* ldw,      \
                                                    const T* beta);                                          \
                                                                                                             \
    /* The same for a W held as two real matrices; then C := W, and W := C. */                               \
    VTR_API void vtr_blas_##q##p##gemm_copyb(const char* transb, const vtr_int* k, const vtr_int* n,         \
                                             const T* b, const vtr_int* ldb, R* wre, R* wim,                 \
                                             const vtr_int* ldw, const T* alpha);                            \
    VTR_API void vtr_blas_##q##p##gemm2_copyc_b_bwd(const vtr_int* m, const vtr_int* n, T* c,                \
                                                    const vtr_int* ldc, const R* wre, const R* wim,          \
                                                    const vtr_int* ldw, const T* beta);                      \
    VTR_API void vtr_blas_##q##p##gemm_copyc_bwd(const vtr_int* m, const vtr_int* n, T* c,                   \
                                                 const vtr_int* ldc, const R* wre, const R* wim,             \
                                                 const vtr_int* ldw);                                        \
    VTR_API void vtr_blas_##q##p##gemm_copyc_fwd(const vtr_int* m, const vtr_int* n, const T* c,             \
                                                 const vtr_int* ldc, R* wre, R* wim, const vtr_int* ldw);    \
                                                                                                             \
    /* Two buffers of 20,000,000 bytes and two of 128 x 5000 reals, at multiples of 4096; all null when */   \
    /* memory is short. freebufs takes `raw` back. */                                                        \
    VTR_API void vtr_blas_##q##p##gemm_getbufs(const void* unused1, const void* unused2,                     \
                                               const void* unused3, void** raw, R** p1, R** p2, R** p3,      \
                                               R** p4);                                                      \
    VTR_API void vtr_blas_##q##p##gemm_freebufs(void* raw);
VTR_FOR_PRECISION_PAIRS(VTR_DECLARE)
#undef VTR_DECLARE

/* Names that programs may link against. They do nothing. */
/* clang-format off */
#define VTR_FOR_EMPTY_GEMM_ROUTINES(X)                                                                     \
    X(dgemm_blk_info_0_wum) X(dgemm_blk_info_1_wum) X(dgemm_freebufs) X(dgemm_getbufs) X(dgemm_mscale_wum) \
    X(xdgemm0_wum) X(xdgemm0_1_wum) X(xdgemm1_1_wum) X(xsgemm0_wum)
/* clang-format on */
#define VTR_DECLARE(name) VTR_API void vtr_blas_##name(void);
VTR_FOR_EMPTY_GEMM_ROUTINES(VTR_DECLARE)
#undef VTR_DECLARE

#endif
