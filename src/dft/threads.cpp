// The estimates that limit a node's threads, and the slots of the workspace.
#include "dft/threads.hpp"

#include <pthread.h>
#include <sched.h>
#include <vtr/core.h>

#include <atomic>
#include <bit>
#include <cmath>

#include "dft/owned.hpp"

// A slot stands for the share of the workspace that has its number.
struct vtr_dft_thread_slot {
    // The first thread that came to this slot. It looks here first, and so finds its share in its cache.
    std::atomic<pthread_t> regular_user{};
    std::atomic<bool> in_use{};
};

namespace vtr::dft {
namespace {

// Each estimate answers the most threads that it finds worth using, or 0 for no opinion. `bytes` is all the
// data of one compute.
using Estimate = int32_t (*)(const Node* head, uint64_t bytes);

// Below so many elements, 7 cubed, a transform of several dimensions stays on one thread.
constexpr Index tiny_problem = 343;

int32_t estimate_for_a_small_plane(const Node* head, uint64_t) {
    if (head->working_rank != 2 || head->transform_count != 1) return 0;
    const Index limit = std::has_single_bit(uint64_t(head->problem_size)) ? 2048 : tiny_problem;
    return head->problem_size < limit ? 1 : 0;
}

// The threads grow as the square root of the work, unless the program has its own opinion on a middling size.
int32_t estimate_by_size(const Node* head, uint64_t bytes) {
    const auto ask_program = head->hooks->thread_estimate;
    if (head->working_rank > 1 && head->problem_size >= tiny_problem && ask_program) {
        const int32_t opinion = ask_program();
        const Index middling_below = opinion >= 4 ? 8192 : 32000;
        if (opinion >= 2 && head->problem_size < middling_below) return opinion;
    }
    if (bytes == 0) return 0;

    constexpr long double work_of_one_thread = 313600;
    const double work = double(std::log(double(bytes)) * (long double)bytes / work_of_one_thread);
    const Index threads_per_pass = Index(std::sqrt(work) + 0.5);
    const Index passes = head->working_rank == 1 && head->four_step_data ? 2 : head->working_rank;
    return int32_t(std::min<Index>(threads_per_pass * passes, INT32_MAX));
}

int32_t estimate_by_cache(const Node* head, uint64_t bytes) {
    if (head->transform_count <= 1) {
        return head->working_rank > 1 && head->problem_size < tiny_problem ? 1 : 0;
    }
    vtr_cache_info cache{};
    vtr_serv_cache_info(&cache);
    const uint64_t limit = cache.known > 0 && cache.first_level_bytes > 0 ? cache.first_level_bytes : 8192;
    return bytes < limit ? 1 : 0;
}

constexpr Estimate estimates[] = {estimate_for_a_small_plane, estimate_by_size, estimate_by_cache};

Status allocate_slots(Node* head) {
    constexpr int32_t most_user_threads = (1 << 27) - 1;
    if (head->user_threads > most_user_threads) return VTR_DFT_OUT_OF_MEMORY;
    auto slots = allocate_array<vtr_dft_thread_slot>(head->user_threads);
    if (!slots) return VTR_DFT_OUT_OF_MEMORY;
    std::uninitialized_value_construct_n(slots.get(), head->user_threads);
    vtr_serv_vtr_free(std::exchange(head->thread_slots, slots.release()));
    return VTR_DFT_SUCCESS;
}

// The slot of the calling thread. Threads get them in the order in which they come, and latecomers start at
// 0.
int32_t find_regular_slot(const Node* head) {
    const pthread_t self = pthread_self();
    for (int32_t i = 0; i < head->user_threads; ++i) {
        std::atomic<pthread_t>& regular_user = head->thread_slots[i].regular_user;
        pthread_t found = regular_user.load(std::memory_order_relaxed);
        if (found == self) return i;
        if (found == pthread_t{} && regular_user.compare_exchange_strong(found, self)) return i;
    }
    return 0;
}

}  // namespace

void settle_thread_count(Node* head, Index element_bytes) {
    if (head->user_threads > 1) head->thread_count = 1;
    if (head->commit_query == 0) return;
    const uint64_t arrays = is_in_place(head) ? 1 : 2;
    const uint64_t bytes = arrays * head->problem_size * head->transform_count * element_bytes;
    for (const Estimate estimate : estimates) {
        if (head->thread_count == 1) return;
        const int32_t limit = estimate(head, bytes);
        if (limit > 0) head->thread_count = std::min(head->thread_count, limit);
    }
}

Status allocate_workspace(Node* head) {
    if (head->user_threads > 1) {
        if (const Status status = allocate_slots(head)) return status;
    }
    if (head->max_work_size == 0) return VTR_DFT_SUCCESS;

    const int32_t alignment = vtr_serv_cpu_detect() == 4 ? 4096 : 256;
    head->max_work_size = round_up(head->max_work_size, alignment);
    const int32_t shares = head->user_threads > 1 ? head->user_threads : head->thread_count;
    size_t bytes;
    if (__builtin_mul_overflow(head->max_work_size, shares, &bytes)) return VTR_DFT_OUT_OF_MEMORY;
    vtr_serv_vtr_free(std::exchange(head->workspace, vtr_serv_vtr_malloc(bytes, alignment)));
    return head->workspace ? VTR_DFT_SUCCESS : VTR_DFT_OUT_OF_MEMORY;
}

WorkspaceShare::WorkspaceShare(const Node* head) {
    if (!head->workspace) return;
    const int32_t regular = find_regular_slot(head);
    int32_t i = regular;
    while (head->thread_slots[i].in_use.exchange(true, std::memory_order_acquire)) {
        i = (i + 1) % head->user_threads;
        if (i == regular) sched_yield();
    }
    slot_ = &head->thread_slots[i];
    data_ = static_cast<std::byte*>(head->workspace) + i * head->max_work_size;
}

WorkspaceShare::~WorkspaceShare() {
    if (slot_) slot_->in_use.store(false, std::memory_order_release);
}

}  // namespace vtr::dft
