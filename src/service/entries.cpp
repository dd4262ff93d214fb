// The exported names of <vtr/service.h>.
#include <vtr/service.h>

#include "common/options.hpp"
#include "service/buffer_cache.hpp"

using namespace vtr;
using namespace vtr::service;

void* vtr_serv_allocate(size_t size, int32_t alignment) { return allocate_buffer(size, alignment); }
void vtr_serv_deallocate(void* buffer) { deallocate_buffer(buffer); }
void vtr_serv_freebuffers() { release_idle_buffers(); }
void vtr_serv_vtr_thread_free_buffers() { release_idle_buffers_of_thread(); }
// Gives 1 only when this call settles the switch. Once an earlier call has settled it, such as the
// first allocation of a nonzero size, the answer is 0 and the cache stays as it was.
int32_t vtr_serv_disable_fast_mm() { return turn_cache_off(); }

int64_t vtr_serv_vtr_memstat(int32_t* nbuffers) {
    // With the cache off there are no totals: the bytes are 0 and the count is -1, which differs
    // from the 0 of a cache that holds nothing.
    const Usage usage = memory_usage().value_or(Usage{.bytes = 0, .count = -1});
    *nbuffers = static_cast<int32_t>(usage.count);
    return usage.bytes;
}

void* vtr_serv_vtr_malloc(size_t size, int32_t alignment) { return allocate_block(size, alignment); }
void* vtr_serv_vtr_calloc(size_t count, size_t size, int32_t alignment) {
    return allocate_zeroed_block(count, size, alignment);
}
void* vtr_serv_vtr_realloc(void* block, size_t size) { return resize_block(block, size); }
void vtr_serv_vtr_free(void* block) { free_block(block); }

int32_t vtr_serv_lsame(const char* a, const char* b) { return is_letter(a, upper_case(*b)); }

int32_t dll_cpu_version() { return 2; }
