/* The services that the kernels import. libvtr_core supplies them; a program that defines one of
 * them itself replaces it. */
#ifndef VTR_CORE_H
#define VTR_CORE_H

#include <vtr/dft/node.h>
#include <vtr/types.h>

/* The one process-wide lock. The library never takes it twice. */
VTR_API void vtr_serv_lock(void);
VTR_API void vtr_serv_unlock(void);

/* Nonzero chooses row 1 of the matrix product's kernel table (the _qev routines), zero row 0. */
VTR_API int32_t vtr_serv_cpuhasjov(void);

/* A code for the processor. A few complex vector kernels add in another order when it is 33. */
VTR_API int32_t vtr_serv_get_microarchitecture(void);

typedef struct vtr_cache_info {
    int32_t known; /* zero: the sizes mean nothing */
    int32_t first_level_bytes;
    int32_t second_level_bytes;
    int32_t reserved[3];
} vtr_cache_info;

VTR_API void vtr_serv_cache_info(vtr_cache_info* info);

/* Asked about a work buffer that the routine `tag` has just requested. Nonzero means that the buffer
 * is missing, and the routine takes a way that needs none. */
VTR_API int32_t vtr_serv_check_ptr(const void* buffer, const char* tag);

/* Constants of the arithmetic, by the first letter of `which` in either case: P is the distance from 1 to the
 * next number, and S the safe minimum, the smallest normal number. Any other letter gives 0. `length` is that
 * of the text, and is not read. */
VTR_API float vtr_lapack_slamch(const char* which, vtr_int length);
VTR_API double vtr_lapack_dlamch(const char* which, vtr_int length);

/* May narrow the range of numbers that a routine is about to rely on. With IEEE arithmetic there is no need,
 * so both are left as they are. */
VTR_API void vtr_lapack_slabad(float* small, float* large);
VTR_API void vtr_lapack_dlabad(double* small, double* large);

/* A class of processor. On class 4 the workspace of a Fourier transform is aligned to pages. */
VTR_API int32_t vtr_serv_cpu_detect(void);

/* The bytes of the second-level cache, or a guess; always positive. The library passes 0. */
VTR_API int32_t vtr_serv_get_cache_size(int32_t which);

/* Writes the project's name and version as a terminated text of at most `size` bytes. */
VTR_API void vtr_serv_getversionstring_c(char* text, int32_t size);

/* The text of a number in the catalogue of messages. A number without one gives the empty text, and a
 * replacement may answer null for it. `count` arguments follow for the placeholders, each a text (as integers
 * are too) or a double; a text with arguments lasts until the thread's next call. 0 to 565 belong to
 * vtr/pde.h, and 761 to 771 tell the statuses of the Fourier transforms. */
VTR_API const char* vtr_serv_vtr_get_msg(int32_t number, int32_t count, ...);

/* Prints such a text and a newline on standard output. `where` is not read; the library passes 1. */
VTR_API void vtr_serv_vtr_print(int32_t where, int32_t number, int32_t count, ...);

/* The number of threads that the init of a Poisson problem records. Stores 1, and 0 in *stat. */
VTR_API void vtr_pdepl_pl_get_max_thread(vtr_int* count, vtr_int* stat);

/* The address of one of the 33 vtr_dft functions below, the program's own if it defines one; null for any
 * other name. The library asks once for each. */
VTR_API void* vtr_serv_load_thread_fun(const char* name);

/* Commit a node that no node algorithm took: release it, chain a record for each further working dimension,
 * fill in the sizes, and call the planner of the same letters (vtr/dft/planning.h). A failure leaves the node
 * released. VTR_DFT_TOO_LONG for a negative length, VTR_DFT_INTERNAL_ERROR if libvtr_ks was not there when
 * this library was loaded. So with dlopen, open libvtr_ks alone, which brings this library with it. */
VTR_API vtr_dft_status vtr_dft_commit_node_d_c2c_1d_omp(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_node_d_c2c_md_omp(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_node_d_r2c_1d_omp(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_node_d_r2c_md_omp(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_node_s_c2c_1d_omp(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_node_s_c2c_md_omp(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_node_s_r2c_1d_omp(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_node_s_r2c_md_omp(vtr_dft_node* node);

/* Is shown each node that another family of the library makes for its own transforms, but not the children
 * inside a plan. Does nothing, and answers 0. */
VTR_API vtr_dft_status vtr_dft_bless_node_omp(vtr_dft_node* node);

/* Compute with the node *block when its thread_count is above 1; the offsets are already added. These call
 * the driver of the same letters (vtr/dft/threads.h) on the calling thread. Define your own to use more. */
VTR_API vtr_dft_status vtr_dft_compute_forward_z_par(vtr_dft_node** block, void* data);
VTR_API vtr_dft_status vtr_dft_compute_backward_z_par(vtr_dft_node** block, void* data);
VTR_API vtr_dft_status vtr_dft_compute_forward_c_par(vtr_dft_node** block, void* data);
VTR_API vtr_dft_status vtr_dft_compute_backward_c_par(vtr_dft_node** block, void* data);
VTR_API vtr_dft_status vtr_dft_compute_forward_d_par(vtr_dft_node** block, void* data);
VTR_API vtr_dft_status vtr_dft_compute_backward_d_par(vtr_dft_node** block, void* data);
VTR_API vtr_dft_status vtr_dft_compute_forward_s_par(vtr_dft_node** block, void* data);
VTR_API vtr_dft_status vtr_dft_compute_backward_s_par(vtr_dft_node** block, void* data);
VTR_API vtr_dft_status vtr_dft_compute_forward_dz_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_backward_zd_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_forward_sc_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_backward_cs_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_forward_z_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_backward_z_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_forward_c_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_backward_c_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_forward_d_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_backward_d_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_forward_s_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_backward_s_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_forward_dz_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_backward_zd_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_forward_sc_out_par(vtr_dft_node** block, const void* in, void* out);
VTR_API vtr_dft_status vtr_dft_compute_backward_cs_out_par(vtr_dft_node** block, const void* in, void* out);

#endif
