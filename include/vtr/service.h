/* The memory service, from which every kernel takes its memory, and two small queries.
 *
 * All memory comes from malloc, or from libumalloc.so when that library can be loaded and its four
 * variables u_malloc_dll, u_calloc_dll, u_realloc_dll and u_free_dll all point to a function.
 * A size of 0 and a request that cannot be met give null. An alignment from 8 on that is no power of
 * two counts as 64; one below 8 promises no more than malloc does.
 *
 * A program that forks should call vtr_serv_allocate once before it starts threads, and must not fork
 * while another thread is in vtr_serv_freebuffers. */
#ifndef VTR_SERVICE_H
#define VTR_SERVICE_H

#include <vtr/types.h>

/* Work buffers. Each thread keeps up to five of at most 40 MiB for its next requests, which then
 * cost neither a lock nor an allocation. Any thread may give a buffer back. */
VTR_API void* vtr_serv_allocate(size_t size, int32_t alignment);
VTR_API void vtr_serv_deallocate(void* buffer);

/* Releases the idle buffers of all threads. No other thread may be inside the library meanwhile. */
VTR_API void vtr_serv_freebuffers(void);

/* Releases the idle buffers of the calling thread. */
VTR_API void vtr_serv_vtr_thread_free_buffers(void);

/* The bytes held in work buffers, idle ones included, and in blocks, and how many there are; 0 and -1 when
 * the cache is off. */
VTR_API int64_t vtr_serv_vtr_memstat(int32_t* nbuffers);

/* Turns the cache of work buffers off and answers 1. Answers 0 and changes nothing once the program or a
 * kernel has called vtr_serv_allocate, vtr_serv_deallocate, vtr_serv_freebuffers, vtr_serv_vtr_memstat or
 * vtr_serv_vtr_thread_free_buffers. A non-empty VTR_DISABLE_FAST_MM or VTR_MM_DISABLE in the environment
 * turns it off as well. */
VTR_API int32_t vtr_serv_disable_fast_mm(void);

/* Aligned blocks that outlive a call. A block keeps its alignment when realloc moves it; realloc of
 * null gives a block aligned to 64, and realloc to size 0 shrinks a block without releasing it. */
VTR_API void* vtr_serv_vtr_malloc(size_t size, int32_t alignment);
VTR_API void* vtr_serv_vtr_calloc(size_t count, size_t size, int32_t alignment);
VTR_API void* vtr_serv_vtr_realloc(void* block, size_t size);
VTR_API void vtr_serv_vtr_free(void* block);

/* 1 when the first letters of a and b are equal without regard to case, else 0. */
VTR_API int32_t vtr_serv_lsame(const char* a, const char* b);

/* The processor class that this library is built for: 2. */
VTR_API int32_t dll_cpu_version(void);

#endif
