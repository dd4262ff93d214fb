// The four hooks through which the library obtains all its memory, and the plainest aligned
// allocation on top of them.
#pragma once

#include <cstddef>

namespace vtr {

struct AllocatorHooks {
    void* (*malloc)(size_t bytes);
    void* (*calloc)(size_t count, size_t bytes);
    void* (*realloc)(void* block, size_t bytes);
    void (*free)(void* block);
};

// Those of libumalloc.so when it is there and complete, else the C runtime's. The first call decides.
const AllocatorHooks& serv_load_allocator_hooks();

// A 32-byte aligned block straight from the hooks, outside the statistics; null for 0 bytes.
void* serv_malloc_aligned32(size_t bytes);
void serv_free_aligned32(void* block);

}  // namespace vtr
