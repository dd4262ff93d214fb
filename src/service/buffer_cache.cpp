// A thread finds its pool through a thread-local pointer and takes no lock. The lock guards what is
// shared: the switch that turns the cache off, and the table of all pools.
#include "service/buffer_cache.hpp"

#include <pthread.h>
#include <sys/mman.h>
#include <vtr/core.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <memory>
#include <new>

#include "service/pool.hpp"

namespace vtr::service {
namespace {

constexpr size_t largest_cached_size = 40 << 20;
constexpr size_t most_threads = 1024;

struct Locked {
    Locked() { vtr_serv_lock(); }
    ~Locked() { vtr_serv_unlock(); }
};

enum class Switch { undecided, on, off };
constinit std::atomic<Switch> cache_switch = Switch::undecided;

// Whether this call was the one that decided.
bool decide(Switch (*choice)()) {
    const Locked locked;
    if (cache_switch != Switch::undecided) return false;
    cache_switch = choice();
    return true;
}

Switch choice_of_environment() {
    for (const char* name : {"VTR_DISABLE_FAST_MM", "VTR_MM_DISABLE"}) {
        const char* value = std::getenv(name);
        if (value && *value) return Switch::off;
    }
    return Switch::on;
}

bool cache_is_on() {
    if (cache_switch == Switch::undecided) [[unlikely]]
        decide(choice_of_environment);
    return cache_switch == Switch::on;
}

// A pool outlives its thread, for its buffers may still be in use; the next new thread takes it over.
struct Entry {
    Pool* pool;
    bool owned;
};
constinit std::array<Entry, most_threads> table{};
constinit size_t registered = 0;

std::span<Entry> entries() { return {table.data(), registered}; }

// Counts the times the table was dissolved, plus one. A thread's claim from an earlier one is void.
constinit std::atomic<uint64_t> generation = 1;

struct Claim {
    Entry* entry;
    uint64_t generation;
};
// initial-exec: one load, where a shared library's default is a call.
[[gnu::tls_model("initial-exec")]] constinit thread_local Claim claim{};

Pool* own_pool() { return claim.generation == generation ? claim.entry->pool : nullptr; }

void give_up_claim(void*) {
    const Locked locked;
    if (own_pool()) claim.entry->owned = false;
    claim = {};
}

// A key's destructor, unlike that of a thread_local, runs again when the destructor of another key
// has made the ending thread claim a pool anew.
bool arrange_to_give_up_claim_at_exit() {
    static pthread_key_t key;
    static const bool has_key = pthread_key_create(&key, give_up_claim) == 0;
    return has_key && pthread_setspecific(key, &claim) == 0;
}

struct FreePool {
    void operator()(Pool* pool) const { serv_load_allocator_hooks().free(pool); }
};
using OwnedPool = std::unique_ptr<Pool, FreePool>;

OwnedPool make_pool() {
    void* room = serv_load_allocator_hooks().malloc(sizeof(Pool));
    return OwnedPool(room ? new (room) Pool : nullptr);
}

Entry* add_entry(OwnedPool& pool) {
    if (!pool || registered == most_threads) return nullptr;
    table[registered].pool = pool.release();
    return &table[registered++];
}

// Null when the table is full or memory is short; the thread tries again at its next request.
[[gnu::noinline]] Pool* claim_pool() {
    if (!arrange_to_give_up_claim_at_exit()) return nullptr;

    // Before the lock, though a thread that takes over a pool has no use for a new one: loading the allocator
    // runs code that we do not know, and a fork may take the allocator's own lock before this one.
    OwnedPool new_pool = make_pool();
    const Locked locked;
    const auto orphan = std::ranges::find(entries(), false, &Entry::owned);
    Entry* entry = orphan != entries().end() ? &*orphan : add_entry(new_pool);
    if (!entry) return nullptr;
    entry->owned = true;
    claim = {entry, generation};
    return entry->pool;
}

[[gnu::noinline]] bool give_back_to_any_pool(void* buffer) {
    const Locked locked;
    return std::ranges::any_of(entries(), [&](Entry& entry) { return entry.pool->give_back(buffer); });
}

// A buffer that is too large to be kept has fresh pages in every call, and with small ones that can take
// longer than the work in it. The C runtime maps so large a block by itself, so the advice ends with the
// block; an allocator of the program's own is left to its own ways. Only pages that lie wholly in the buffer
// are named.
void ask_for_huge_pages(void* buffer, size_t size) {
    if (serv_load_allocator_hooks().malloc != std::malloc) return;
    constexpr size_t huge_page = 2 << 20;
    std::byte* first = align_up(static_cast<std::byte*>(buffer), huge_page);
    const size_t bytes_left = static_cast<std::byte*>(buffer) + size - first;
    const int errno_before = errno;  // a kernel without huge pages refuses
    madvise(first, round_down(bytes_left, huge_page), MADV_HUGEPAGE);
    errno = errno_before;
}

}  // namespace

void* allocate_buffer(size_t size, int32_t alignment) {
    if (size == 0) return nullptr;
    if (cache_is_on() && size <= largest_cached_size) {
        Pool* pool = own_pool();
        if (!pool) pool = claim_pool();
        if (pool) {
            if (auto buffer = pool->take(size, alignment < 4 ? 0 : valid_alignment(alignment)))
                return *buffer;
        }
    }
    void* block = allocate_block(size, alignment);
    if (block && size > largest_cached_size) ask_for_huge_pages(block, size);
    return block;
}

void deallocate_buffer(void* buffer) {
    if (!buffer) return;
    if (cache_is_on()) {
        Pool* pool = own_pool();
        if ((pool && pool->give_back(buffer)) || give_back_to_any_pool(buffer)) return;
    }
    free_block(buffer);
}

void release_idle_buffers() {
    if (!cache_is_on()) return;
    const Locked locked;
    bool all_idle = true;
    for (Entry& entry : entries()) all_idle &= entry.pool->release_idle();
    if (!all_idle) return;

    for (Entry& entry : entries()) serv_load_allocator_hooks().free(std::exchange(entry.pool, nullptr));
    registered = 0;
    ++generation;
}

void release_idle_buffers_of_thread() {
    if (Pool* pool = cache_is_on() ? own_pool() : nullptr) pool->release_idle();
}

std::optional<Usage> memory_usage() {
    if (!cache_is_on()) return std::nullopt;
    Usage usage = usage_of_blocks();
    const Locked locked;
    for (Entry& entry : entries()) entry.pool->add_usage_to(usage);
    return usage;
}

bool turn_cache_off() {
    return cache_switch == Switch::undecided && decide([] { return Switch::off; });
}

}  // namespace vtr::service
