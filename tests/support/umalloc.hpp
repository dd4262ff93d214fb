// The tests' libumalloc.so: the C runtime's allocator, counted, and failing on demand.
#pragma once

#include <vtr/types.h>

#include <atomic>
#include <limits>

namespace vtr::test {

struct AllocatorState {
    static constexpr int64_t unlimited = std::numeric_limits<int64_t>::max();

    std::atomic<int64_t> requests = 0;  // calls of malloc and realloc, the refused ones too
    std::atomic<int64_t> live_blocks = 0;
    std::atomic<int64_t> allowed = unlimited;          // requests that may still succeed
    std::atomic<void (*)()> during_request = nullptr;  // called by each request
};

}  // namespace vtr::test

VTR_API vtr::test::AllocatorState test_allocator;
VTR_API void* (*u_malloc_dll)(size_t);
VTR_API void* (*u_calloc_dll)(size_t, size_t);
VTR_API void* (*u_realloc_dll)(void*, size_t);
VTR_API void (*u_free_dll)(void*);
