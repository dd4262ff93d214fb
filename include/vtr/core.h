/* The services that the kernels import. libvtr_core supplies them; a program that defines one of
 * them itself replaces it. */
#ifndef VTR_CORE_H
#define VTR_CORE_H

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

#endif
