// The world as the library sees it, changed for one scope: the processor's answers and the memory
// that is to be had.
#pragma once

#include <vtr/core.h>

#include "support/umalloc.hpp"

namespace vtr::test {

// Sweeps over thousands of sizes take only some under the sanitizers.
#ifdef __SANITIZE_ADDRESS__
inline constexpr bool is_sanitized = true;
#else
inline constexpr bool is_sanitized = false;
#endif

// Test programs define the processor queries themselves and answer from here.
struct Processor {
    int32_t kernel_row = 0;
    int32_t microarchitecture = 0;
    vtr_cache_info cache = {};
};

class PretendProcessor {
public:
    explicit PretendProcessor(const Processor& processor);
    ~PretendProcessor();

private:
    Processor before_;
};

// Empties the buffer cache and lets only the next `allowed` allocations succeed.
class ShortOfMemory {
public:
    explicit ShortOfMemory(int64_t allowed = 0);
    ~ShortOfMemory();

    bool refused_any() const { return test_allocator.allowed < 0; }
};

// Runs body(memory) with 0, 1, 2, ... allocations allowed, until a run has had all it asked for.
template <class Body>
void with_each_allocation_failing(Body body) {
    for (int64_t allowed = 0;; ++allowed) {
        const ShortOfMemory memory(allowed);
        body(memory);
        if (!memory.refused_any()) return;
    }
}

}  // namespace vtr::test
