/*
 * Hands out blocks that end `gap` bytes before an inaccessible page, and keeps released ones of up
 * to 64 usable pages in lists by size for reuse.
 */
#include "support/arrays.hpp"

#include <sys/mman.h>

#include <map>
#include <new>
#include <vector>

namespace vtr::test {

std::shared_ptr<void> guarded_bytes(size_t bytes, size_t gap) {
    constexpr size_t page = 4096, largest_kept = 64 * page;
    // Tables of cases make arrays by the hundred thousand; mapping each anew would take most of their time.
    static thread_local std::map<size_t, std::vector<char*>> kept;

    const size_t usable = round_up(bytes + gap, page);
    char* start;
    // A spare block still has its guard page, but also its old contents.
    if (auto& spare = kept[usable]; !spare.empty()) {
        start = spare.back();
        spare.pop_back();
    } else {
        start =
            static_cast<char*>(mmap(nullptr, usable + page, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
        if (start == MAP_FAILED || mprotect(start, usable, PROT_READ | PROT_WRITE) != 0)
            throw std::bad_alloc();
    }
    // For 100 bytes and a gap of 4, usable is 4096 and the result is start + 3992.
    return {start + usable - gap - bytes, [=](void*) {
                if (usable <= largest_kept) {
                    // This is the map of the releasing thread, whichever thread mapped the block.
                    kept[usable].push_back(start);
                } else {
                    munmap(start, usable + page);
                }
            }};
}

}  // namespace vtr::test
