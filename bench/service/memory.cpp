/*
 * Registers two cases, each timing an allocation together with its release, so that every
 * repetition gives back what it took.
 */
#include <vtr/service.h>

#include "support/bench.hpp"

namespace vtr::bench {

static const Suite suite([] {
    add("service/allocate_and_release",
        [](Run& run) { run.time([] { vtr_serv_deallocate(vtr_serv_allocate(100'000, 128)); }); });
    add("service/malloc_and_free",
        [](Run& run) { run.time([] { vtr_serv_vtr_free(vtr_serv_vtr_malloc(100'000, 128)); }); });
});

}  // namespace vtr::bench
