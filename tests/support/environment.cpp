/*
 * Answers the processor queries from one shared description, which a scoped object replaces and
 * later puts back; another kind of object limits the test allocator.
 */
#include "support/environment.hpp"

#include <vtr/service.h>

#include <utility>

namespace vtr::test {

static Processor current_processor;

PretendProcessor::PretendProcessor(const Processor& processor)
    : before_(std::exchange(current_processor, processor)) {}

PretendProcessor::~PretendProcessor() { current_processor = before_; }

ShortOfMemory::ShortOfMemory(int64_t allowed) {
    // Comes first, since a cached buffer could serve a request without any allocation to refuse.
    vtr_serv_freebuffers();
    test_allocator.allowed = allowed;
}

// Goes back to unlimited, not to an earlier allowance, so an inner scope also ends the limit of an
// outer one.
ShortOfMemory::~ShortOfMemory() { test_allocator.allowed = AllocatorState::unlimited; }

}  // namespace vtr::test

int32_t vtr_serv_cpuhasjov() { return vtr::test::current_processor.kernel_row; }
int32_t vtr_serv_get_microarchitecture() { return vtr::test::current_processor.microarchitecture; }
void vtr_serv_cache_info(vtr_cache_info* info) { *info = vtr::test::current_processor.cache; }
