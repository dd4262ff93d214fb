// Aligned blocks that come straight from the allocator hooks and are counted. They serve what outlives
// a call, and the work buffers that the cache does not take.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>

namespace vtr::service {

// The alignment that a request gets: an argument that is no power of two counts as 64.
constexpr size_t valid_alignment(int32_t alignment) {
    return std::has_single_bit(uint32_t(alignment)) ? uint32_t(alignment) : 64;
}

// Null for a size of 0, a size that overflows, and when the allocator refuses.
void* allocate_block(size_t size, int32_t alignment);
void* allocate_zeroed_block(size_t count, size_t size, int32_t alignment);

// The block keeps its alignment. Null leaves the old block as it was.
void* resize_block(void* block, size_t size);

void free_block(void* block);

struct Usage {
    int64_t bytes = 0;
    int64_t count = 0;
};

Usage usage_of_blocks();

}  // namespace vtr::service
