// The cache of work buffers: a pool for each of up to 1024 threads. <vtr/service.h> has the contracts.
#pragma once

#include <optional>

#include "service/direct_blocks.hpp"

namespace vtr::service {

void* allocate_buffer(size_t size, int32_t alignment);
void deallocate_buffer(void* buffer);

void release_idle_buffers();
void release_idle_buffers_of_thread();

// Of cached buffers and direct blocks together; no answer when the cache is off.
std::optional<Usage> memory_usage();

// Whether the call came in time.
bool turn_cache_off();

}  // namespace vtr::service
