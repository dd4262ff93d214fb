/*
 * Routes the u_*_dll pointers to the C runtime's allocator, with test_allocator as the shared
 * state. A malloc or realloc first passes grant_request, which counts it, runs the hook and spends
 * the allowance. calloc goes straight to the runtime.
 */
#include "support/umalloc.hpp"

#include <cstdlib>
#include <cstring>

constinit vtr::test::AllocatorState test_allocator;

namespace {

bool grant_request() {
    ++test_allocator.requests;
    if (const auto action = test_allocator.during_request.load()) action();
    return test_allocator.allowed-- > 0;
}

// Fresh memory is filled with NaN, so that a result that depends on it cannot pass.
void* counted_malloc(size_t bytes) {
    // A request above 64 GiB (1 << 36) fails even if granted, with its allowance spent.
    constexpr size_t largest = size_t{1} << 36, largest_filled = size_t{1} << 26;
    void* block = grant_request() && bytes <= largest ? std::malloc(bytes) : nullptr;
    if (!block) return nullptr;
    ++test_allocator.live_blocks;
    return bytes <= largest_filled ? std::memset(block, 0xff, bytes) : block;
}

void* counted_realloc(void* block, size_t bytes) {
    return grant_request() ? std::realloc(block, bytes) : nullptr;
}

void counted_free(void* block) {
    if (block) --test_allocator.live_blocks;
    std::free(block);
}

}  // namespace

void* (*u_malloc_dll)(size_t) = counted_malloc;
void* (*u_calloc_dll)(size_t, size_t) = std::calloc;
void* (*u_realloc_dll)(void*, size_t) = counted_realloc;
void (*u_free_dll)(void*) = counted_free;
