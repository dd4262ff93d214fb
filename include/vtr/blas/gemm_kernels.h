/* The pieces of the matrix product, for programs that drive it themselves: to pack an operand once
 * and use it often, or to choose the block sizes.
 *
 * Each precision has two kernel rows, which are two sets of block sizes and routines; the routines of row 1
 * end in _qev. A descriptor holds one row and the state of one product:
 *
 *     vtr_dgemm_descriptor d;
 *     vtr_blas_dgemm_zero_desc(&d);
 *     vtr_blas_dgemm_get_optimal_kernel(&d);
 *     vtr_blas_xdgemm_par("N", "N", &m, &n, &k, &alpha, a, &lda, b, &ldb, &beta, c, &ldc, 0, &d);
 *
 * A packed A is a sequence of panels of mu rows, a packed B one of panels of nu columns. A panel holds
 * the mu or nu values of each step of k side by side, and steps of +0 up to a multiple of ku. In row 1 of
 * the s routines the rows of a panel stand in the order 0 2 1 3 4 6 5 7.
 *
 * If m is no multiple of mu, the last panel of A has places for the rows that it lacks, and they may hold
 * anything. If n is no multiple of nu, a step of the last panel of B is only as wide as the columns that are
 * left; in row 1 an odd width is rounded up, and the last place may hold anything. */
#ifndef VTR_BLAS_GEMM_KERNELS_H
#define VTR_BLAS_GEMM_KERNELS_H

#include <vtr/blas/gemm.h>

typedef struct vtr_sgemm_descriptor vtr_sgemm_descriptor;
typedef struct vtr_dgemm_descriptor vtr_dgemm_descriptor;
typedef struct vtr_cgemm_descriptor vtr_cgemm_descriptor;
typedef struct vtr_zgemm_descriptor vtr_zgemm_descriptor;

/* What the worker packs itself. For an operand that the caller has packed, the leading dimension is
 * the panel stride; a packed A includes alpha, and each of its panels starts at a multiple of 16 bytes.
 * Paths 8, 16 and 32 take the first kb terms only. Path 64 applies neither alpha nor beta: it adds to C,
 * or, for real data and a beta of zero, replaces it. A row's path mask has a bit for each path that it
 * offers. */
enum vtr_gemm_path {
    VTR_GEMM_CHOOSE_PATH = 0,
    VTR_GEMM_PACK_BOTH = 2,
    VTR_GEMM_PACK_A_READ_B = 4,
    VTR_GEMM_GIVEN_A_PACK_B = 8,
    VTR_GEMM_GIVEN_A_READ_B = 16,
    VTR_GEMM_PACK_A_GIVEN_B = 32,
    VTR_GEMM_GIVEN_BOTH = 64
};

/* The buffers that get_bufs_size and get_bufs deal with: the packed A, the packed B and the inner kernel's
 * work buffer W. */
enum vtr_gemm_buffers {
    VTR_GEMM_BUFFERS_ABW = 100,
    VTR_GEMM_BUFFERS_A,
    VTR_GEMM_BUFFERS_B,
    VTR_GEMM_BUFFERS_AB,
    VTR_GEMM_BUFFERS_BW,
    VTR_GEMM_BUFFERS_AW,
    VTR_GEMM_BUFFERS_W
};

/* Whether get_bufs_size cuts the blocks down to the sizes of the product. */
enum vtr_gemm_sizing { VTR_GEMM_CLIPPED_BLOCKS = 107, VTR_GEMM_WHOLE_BLOCKS };

/* How an inner kernel is given B. Complex kernels take it packed only. */
enum vtr_gemm_layout { VTR_GEMM_B_PACKED = 2, VTR_GEMM_B_IN_PLACE };

/* What an external copy makes. THREE_PARTS, in the real rows 0 only: the real parts, the imaginary
 * parts and their sums of a complex operand. MIXED: a real A as it is; the real and the imaginary
 * parts of alpha times a complex B. */
enum vtr_gemm_format { VTR_GEMM_THREE_PARTS = 256, VTR_GEMM_MIXED = 4096 };

/* Clears a descriptor, all but the minimum sizes and the work multiplier. */
VTR_API void vtr_blas_sgemm_zero_desc(vtr_sgemm_descriptor* d);
VTR_API void vtr_blas_dgemm_zero_desc(vtr_dgemm_descriptor* d);
VTR_API void vtr_blas_cgemm_zero_desc(vtr_cgemm_descriptor* d);
VTR_API void vtr_blas_zgemm_zero_desc(vtr_zgemm_descriptor* d);

/* Stores the number of kernel rows. */
VTR_API void vtr_blas_sgemm_num_kernels(int32_t* count);
VTR_API void vtr_blas_dgemm_num_kernels(int32_t* count);
VTR_API void vtr_blas_cgemm_num_kernels(int32_t* count);
VTR_API void vtr_blas_zgemm_num_kernels(int32_t* count);

/* Answers 1: the routines of this header are there. */
VTR_API int32_t vtr_blas_sgemm_api_support(void);
VTR_API int32_t vtr_blas_dgemm_api_support(void);
VTR_API int32_t vtr_blas_cgemm_api_support(void);
VTR_API int32_t vtr_blas_zgemm_api_support(void);

/* Fills in the constants and routines of a kernel row, and leaves block sizes and buffers as they are.
 * Answers 0, or 1 if there is no such row. */
VTR_API int32_t vtr_blas_sgemm_get_kernel(int32_t row, vtr_sgemm_descriptor* d);
VTR_API int32_t vtr_blas_dgemm_get_kernel(int32_t row, vtr_dgemm_descriptor* d);
VTR_API int32_t vtr_blas_cgemm_get_kernel(int32_t row, vtr_cgemm_descriptor* d);
VTR_API int32_t vtr_blas_zgemm_get_kernel(int32_t row, vtr_zgemm_descriptor* d);

/* The same for the row that suits this processor. */
VTR_API void vtr_blas_sgemm_get_optimal_kernel(vtr_sgemm_descriptor* d);
VTR_API void vtr_blas_dgemm_get_optimal_kernel(vtr_dgemm_descriptor* d);
VTR_API void vtr_blas_cgemm_get_optimal_kernel(vtr_cgemm_descriptor* d);
VTR_API void vtr_blas_zgemm_get_optimal_kernel(vtr_zgemm_descriptor* d);

/* Sets the block sizes. A size of 0 is left to get_blks_size. */
VTR_API void vtr_blas_sgemm_set_blks_size(vtr_int mb, vtr_int nb, vtr_int kb, vtr_sgemm_descriptor* d);
VTR_API void vtr_blas_dgemm_set_blks_size(vtr_int mb, vtr_int nb, vtr_int kb, vtr_dgemm_descriptor* d);
VTR_API void vtr_blas_cgemm_set_blks_size(vtr_int mb, vtr_int nb, vtr_int kb, vtr_cgemm_descriptor* d);
VTR_API void vtr_blas_zgemm_set_blks_size(vtr_int mb, vtr_int nb, vtr_int kb, vtr_zgemm_descriptor* d);

/* Chooses those of mb, nb and kb that are 0, for a product of the sizes m, n and k. Each of these routines
 * knows only its own kernel row, whichever row the descriptor has; d.get_blks_size is the one for that. */
#define VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(Descriptor) \
    const vtr_int *m, const vtr_int *n, const vtr_int *k, Descriptor *d
VTR_API void vtr_blas_sgemm_get_blks_size(VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(vtr_sgemm_descriptor));
VTR_API void vtr_blas_dgemm_get_blks_size(VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(vtr_dgemm_descriptor));
VTR_API void vtr_blas_cgemm_get_blks_size(VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(vtr_cgemm_descriptor));
VTR_API void vtr_blas_zgemm_get_blks_size(VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(vtr_zgemm_descriptor));
VTR_API void vtr_blas_sgemm_get_blks_size_qev(VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(vtr_sgemm_descriptor));
VTR_API void vtr_blas_dgemm_get_blks_size_qev(VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(vtr_dgemm_descriptor));
VTR_API void vtr_blas_cgemm_get_blks_size_qev(VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(vtr_cgemm_descriptor));
VTR_API void vtr_blas_zgemm_get_blks_size_qev(VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(vtr_zgemm_descriptor));

/* Sets the sizes and panel strides of some buffers. `kind` is a vtr_gemm_buffers and `mode` a
 * vtr_gemm_sizing. Answers 0, or 1 for a kind or mode that does not exist. */
#define VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(Descriptor) \
    int32_t kind, int32_t mode, const vtr_int *m, const vtr_int *n, const vtr_int *k, Descriptor *d
VTR_API int32_t vtr_blas_sgemm_get_bufs_size(VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(vtr_sgemm_descriptor));
VTR_API int32_t vtr_blas_dgemm_get_bufs_size(VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(vtr_dgemm_descriptor));
VTR_API int32_t vtr_blas_cgemm_get_bufs_size(VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(vtr_cgemm_descriptor));
VTR_API int32_t vtr_blas_zgemm_get_bufs_size(VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(vtr_zgemm_descriptor));
VTR_API int32_t vtr_blas_sgemm_get_bufs_size_qev(VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(vtr_sgemm_descriptor));
VTR_API int32_t vtr_blas_dgemm_get_bufs_size_qev(VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(vtr_dgemm_descriptor));
VTR_API int32_t vtr_blas_cgemm_get_bufs_size_qev(VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(vtr_cgemm_descriptor));
VTR_API int32_t vtr_blas_zgemm_get_bufs_size_qev(VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(vtr_zgemm_descriptor));

/* Carves buffers of those sizes from one allocation, the handle, which is null when memory is short. Answers
 * 0, or 1 for a kind that does not exist. */
VTR_API int32_t vtr_blas_sgemm_get_bufs(int32_t kind, void** handle, vtr_sgemm_descriptor* d);
VTR_API int32_t vtr_blas_dgemm_get_bufs(int32_t kind, void** handle, vtr_dgemm_descriptor* d);
VTR_API int32_t vtr_blas_cgemm_get_bufs(int32_t kind, void** handle, vtr_cgemm_descriptor* d);
VTR_API int32_t vtr_blas_zgemm_get_bufs(int32_t kind, void** handle, vtr_zgemm_descriptor* d);

/* Gives that allocation back. */
VTR_API void vtr_blas_sgemm_free_bufs(void* handle);
VTR_API void vtr_blas_dgemm_free_bufs(void* handle);
VTR_API void vtr_blas_cgemm_free_bufs(void* handle);
VTR_API void vtr_blas_zgemm_free_bufs(void* handle);

/* Packs alpha op(A), which is m x k, into panels. The letter after "copya" is op: n for A itself, t for its
 * transpose, c for its conjugate transpose. */
#define VTR_GEMM_COPYA_PARAMETERS(T)                                               \
    const vtr_int *m, const vtr_int *k, const T *a, const vtr_int *lda, T *panels, \
        const vtr_int *panel_stride, const T *alpha
VTR_API void vtr_blas_sgemm_copyan(VTR_GEMM_COPYA_PARAMETERS(float));
VTR_API void vtr_blas_dgemm_copyan(VTR_GEMM_COPYA_PARAMETERS(double));
VTR_API void vtr_blas_cgemm_copyan(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copyan(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_sgemm_copyat(VTR_GEMM_COPYA_PARAMETERS(float));
VTR_API void vtr_blas_dgemm_copyat(VTR_GEMM_COPYA_PARAMETERS(double));
VTR_API void vtr_blas_cgemm_copyat(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copyat(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_cgemm_copyac(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copyac(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_sgemm_copyan_qev(VTR_GEMM_COPYA_PARAMETERS(float));
VTR_API void vtr_blas_dgemm_copyan_qev(VTR_GEMM_COPYA_PARAMETERS(double));
VTR_API void vtr_blas_cgemm_copyan_qev(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copyan_qev(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_sgemm_copyat_qev(VTR_GEMM_COPYA_PARAMETERS(float));
VTR_API void vtr_blas_dgemm_copyat_qev(VTR_GEMM_COPYA_PARAMETERS(double));
VTR_API void vtr_blas_cgemm_copyat_qev(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copyat_qev(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_cgemm_copyac_qev(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copyac_qev(VTR_GEMM_COPYA_PARAMETERS(vtr_complex_double));

/* Likewise packs op(B), which is k x n. */
#define VTR_GEMM_COPYB_PARAMETERS(T) \
    const vtr_int *k, const vtr_int *n, const T *b, const vtr_int *ldb, T *panels, const vtr_int *panel_stride
VTR_API void vtr_blas_sgemm_copybn(VTR_GEMM_COPYB_PARAMETERS(float));
VTR_API void vtr_blas_dgemm_copybn(VTR_GEMM_COPYB_PARAMETERS(double));
VTR_API void vtr_blas_cgemm_copybn(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copybn(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_sgemm_copybt(VTR_GEMM_COPYB_PARAMETERS(float));
VTR_API void vtr_blas_dgemm_copybt(VTR_GEMM_COPYB_PARAMETERS(double));
VTR_API void vtr_blas_cgemm_copybt(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copybt(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_cgemm_copybc(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copybc(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_sgemm_copybn_qev(VTR_GEMM_COPYB_PARAMETERS(float));
VTR_API void vtr_blas_dgemm_copybn_qev(VTR_GEMM_COPYB_PARAMETERS(double));
VTR_API void vtr_blas_cgemm_copybn_qev(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copybn_qev(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_sgemm_copybt_qev(VTR_GEMM_COPYB_PARAMETERS(float));
VTR_API void vtr_blas_dgemm_copybt_qev(VTR_GEMM_COPYB_PARAMETERS(double));
VTR_API void vtr_blas_cgemm_copybt_qev(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copybt_qev(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_double));
VTR_API void vtr_blas_cgemm_copybc_qev(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_copybc_qev(VTR_GEMM_COPYB_PARAMETERS(vtr_complex_double));

/* The external copies: pack a block of A or of B into one real buffer for each part that `format`, a
 * vtr_gemm_format, has. `ld` counts reals. They answer 0, or 1, with nothing written, for a format that the
 * row does not have. Those of the complex precisions accept both formats and copy nothing. */
#define VTR_GEMM_COPY_EXT_PARAMETERS                                                                  \
    int32_t format, const char *trans, const void *unused1, const void *unused2, const void *unused3, \
        const vtr_int *rows, const vtr_int *columns, const void *source, const vtr_int *ld,           \
        void *const *targets, const vtr_int *panel_stride, const void *alpha
VTR_API int32_t vtr_blas_sgemm_copya_ext(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_dgemm_copya_ext(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_cgemm_copya_ext(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_zgemm_copya_ext(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_sgemm_copyb_ext(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_dgemm_copyb_ext(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_cgemm_copyb_ext(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_zgemm_copyb_ext(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_sgemm_copya_ext_qev(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_dgemm_copya_ext_qev(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_sgemm_copyb_ext_qev(VTR_GEMM_COPY_EXT_PARAMETERS);
VTR_API int32_t vtr_blas_dgemm_copyb_ext_qev(VTR_GEMM_COPY_EXT_PARAMETERS);

/* C := beta C for an m x n matrix. C is not read for a beta of zero. */
#define VTR_GEMM_MSCALE_PARAMETERS(T) \
    const vtr_int *m, const vtr_int *n, const T *beta, T *c, const vtr_int *ldc
VTR_API void vtr_blas_sgemm_mscale(VTR_GEMM_MSCALE_PARAMETERS(float));
VTR_API void vtr_blas_dgemm_mscale(VTR_GEMM_MSCALE_PARAMETERS(double));
VTR_API void vtr_blas_cgemm_mscale(VTR_GEMM_MSCALE_PARAMETERS(vtr_complex_float));
VTR_API void vtr_blas_zgemm_mscale(VTR_GEMM_MSCALE_PARAMETERS(vtr_complex_double));

/* The blocked worker: the product of <vtr/blas/gemm.h> with the row and the block sizes of a descriptor, on a
 * vtr_gemm_path. Answers 0, or 1, with C untouched, for a path that the row does not offer, and on paths 8
 * and 32 when memory is short. */
#define VTR_GEMM_PAR_PARAMETERS(T, Descriptor)                                                               \
    const char *transa, const char *transb, const vtr_int *m, const vtr_int *n, const vtr_int *k,            \
        const T *alpha, const T *a, const vtr_int *lda, const T *b, const vtr_int *ldb, const T *beta, T *c, \
        const vtr_int *ldc, int32_t path, Descriptor *d
VTR_API int32_t vtr_blas_xsgemm_par(VTR_GEMM_PAR_PARAMETERS(float, vtr_sgemm_descriptor));
VTR_API int32_t vtr_blas_xdgemm_par(VTR_GEMM_PAR_PARAMETERS(double, vtr_dgemm_descriptor));
VTR_API int32_t vtr_blas_xcgemm_par(VTR_GEMM_PAR_PARAMETERS(vtr_complex_float, vtr_cgemm_descriptor));
VTR_API int32_t vtr_blas_xzgemm_par(VTR_GEMM_PAR_PARAMETERS(vtr_complex_double, vtr_zgemm_descriptor));

/* The inner kernel, which is reached through a descriptor only. It multiplies a packed A by B as path 64
 * does; `layout` is a vtr_gemm_layout. */
#define VTR_GEMM_INNER_KERNEL_PARAMETERS(T)                                                                  \
    const char *transa, const char *transb, const vtr_int *m, const vtr_int *n, const vtr_int *k,            \
        const T *alpha, const T *a, const vtr_int *lda, const T *b, const vtr_int *ldb, const T *beta, T *c, \
        const vtr_int *ldc, T *w, int32_t layout

/* clang-format off */
/* The fields of a descriptor:
 *
 *     row, path_mask          the kernel row, and the paths that it offers
 *     path_code               for the caller, to leave a path there for the routines that it calls
 *     mb, nb, kb              the block sizes; 0: not chosen yet
 *     mu, nu, ku              the sizes of a panel
 *     minimum_m, _n, _k       below these sizes nothing is packed
 *     a, b, w                 the buffers of the packed A, of the packed B and of the inner kernel
 *     work_multiplier         a factor in the size of w
 *     the others              the row's routines, as described above
 */
#define VTR_GEMM_DESCRIPTOR_FIELDS(T, Descriptor)                               \
    int32_t reserved, row;                                                      \
    uint32_t path_mask;                                                         \
    int32_t path_code;                                                          \
    vtr_int mb, nb, kb;                                                         \
    vtr_int mu, nu, ku;                                                         \
    vtr_int minimum_m, minimum_n, minimum_k;                                    \
    struct { T* data; vtr_int panel_stride, bytes, log2_alignment; } a, b;      \
    void (*get_blks_size)(VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(Descriptor));       \
    int32_t (*get_bufs_size)(VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(Descriptor));    \
    int32_t (*get_bufs)(int32_t kind, void** handle, Descriptor* d);            \
    void (*copyan)(VTR_GEMM_COPYA_PARAMETERS(T));                               \
    void (*copyat)(VTR_GEMM_COPYA_PARAMETERS(T));                               \
    void (*copyac)(VTR_GEMM_COPYA_PARAMETERS(T));                               \
    void (*copybn)(VTR_GEMM_COPYB_PARAMETERS(T));                               \
    void (*copybt)(VTR_GEMM_COPYB_PARAMETERS(T));                               \
    void (*copybc)(VTR_GEMM_COPYB_PARAMETERS(T));                               \
    int32_t (*copya_ext)(VTR_GEMM_COPY_EXT_PARAMETERS);                         \
    int32_t (*copyb_ext)(VTR_GEMM_COPY_EXT_PARAMETERS);                         \
    int32_t work_multiplier;                                                    \
    void (*inner_kernel)(VTR_GEMM_INNER_KERNEL_PARAMETERS(T));                  \
    struct { T* data; vtr_int bytes, log2_alignment; } w
struct vtr_sgemm_descriptor { VTR_GEMM_DESCRIPTOR_FIELDS(float, vtr_sgemm_descriptor); };
struct vtr_dgemm_descriptor { VTR_GEMM_DESCRIPTOR_FIELDS(double, vtr_dgemm_descriptor); };
struct vtr_cgemm_descriptor { VTR_GEMM_DESCRIPTOR_FIELDS(vtr_complex_float, vtr_cgemm_descriptor); };
struct vtr_zgemm_descriptor { VTR_GEMM_DESCRIPTOR_FIELDS(vtr_complex_double, vtr_zgemm_descriptor); };
/* clang-format on */

/* Names that programs may link against. They do nothing. */
VTR_API void vtr_blas_dgemm_blk_info_0_wum(void);
VTR_API void vtr_blas_dgemm_blk_info_1_wum(void);
VTR_API void vtr_blas_dgemm_freebufs(void);
VTR_API void vtr_blas_dgemm_getbufs(void);
VTR_API void vtr_blas_dgemm_mscale_wum(void);
VTR_API void vtr_blas_xdgemm0_wum(void);
VTR_API void vtr_blas_xdgemm0_1_wum(void);
VTR_API void vtr_blas_xdgemm1_1_wum(void);
VTR_API void vtr_blas_xsgemm0_wum(void);

#endif
