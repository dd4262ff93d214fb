// libvtr_core: the few services that the kernels import, in their plainest form.
#include <pthread.h>
#include <unistd.h>
#include <vtr/core.h>

#include <cstdio>
#include <mutex>

namespace {

constinit std::mutex global_lock;

// The child of a fork has only the thread that called it, and would wait for ever for a lock that another
// thread held. So that thread takes the lock for the fork, and releases it in parent and child.
[[gnu::constructor]] void hold_lock_during_forks() {
    const auto take = [] { global_lock.lock(); };
    const auto release = [] { global_lock.unlock(); };
    pthread_atfork(take, release, release);
}

}  // namespace

void vtr_serv_lock() { global_lock.lock(); }

void vtr_serv_unlock() { global_lock.unlock(); }

// Both rows run the same tile kernel; the block sizes of row 1 measure a little faster.
int32_t vtr_serv_cpuhasjov() { return 1; }

int32_t vtr_serv_get_microarchitecture() { return 0; }

void vtr_serv_cache_info(vtr_cache_info* info) {
    // Asking the processor is slow, in a virtual machine very slow, so it is asked once.
    static const vtr_cache_info sizes = [] {
        const auto first = static_cast<int32_t>(sysconf(_SC_LEVEL1_DCACHE_SIZE));
        const auto second = static_cast<int32_t>(sysconf(_SC_LEVEL2_CACHE_SIZE));
        return first > 0 && second > 0 ? vtr_cache_info{1, first, second, {}} : vtr_cache_info{};
    }();
    *info = sizes;
}

int32_t vtr_serv_check_ptr(const void* buffer, const char*) { return buffer == nullptr; }

int32_t vtr_serv_cpu_detect() { return 2; }

int32_t vtr_serv_get_cache_size(int32_t) {
    constexpr int32_t guess = 256 * 1024;
    vtr_cache_info cache{};
    vtr_serv_cache_info(&cache);
    return cache.known && cache.second_level_bytes > 0 ? cache.second_level_bytes : guess;
}

void vtr_serv_getversionstring_c(char* text, int32_t size) {
    if (size > 0) std::snprintf(text, size, "%s", VTR_VERSION_TEXT);
}

void vtr_pdepl_pl_get_max_thread(vtr_int* count, vtr_int* stat) {
    *count = 1;
    *stat = 0;
}
