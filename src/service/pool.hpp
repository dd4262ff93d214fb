// One thread's five cached buffers. Only the owner takes or replaces them, and without a lock; other
// threads, holding the lock, look through the slots to give a buffer back or to count.
#pragma once

#include <array>
#include <atomic>
#include <optional>
#include <span>

#include "common/basics.hpp"
#include "service/allocator.hpp"
#include "service/direct_blocks.hpp"

namespace vtr::service {

class Pool {
public:
    // A buffer of `size` bytes at a multiple of `padding` (0: anywhere), or null when the allocator
    // refuses. No answer when all five slots are in use.
    std::optional<void*> take(size_t size, size_t padding) {
        const size_t capacity = size + padding;
        Slot *larger = nullptr, *smaller = nullptr;
        for (Slot& slot : used_slots()) {
            if (slot.in_use.get()) continue;
            if (slot.capacity.get() == capacity) return slot.hand_out(padding);
            Slot*& first_of_its_kind = slot.capacity.get() > capacity ? larger : smaller;
            if (!first_of_its_kind) first_of_its_kind = &slot;
        }
        if (larger) return larger->hand_out(padding);

        const size_t count = count_.get();
        const bool grows = count < slots_.size();
        Slot* slot = grows ? &slots_[count] : smaller;
        if (!slot) return std::nullopt;
        if (!slot->refill(capacity)) return nullptr;
        if (grows) count_.set(count + 1);
        return slot->hand_out(padding);
    }

    // Whether the buffer is one of this pool's; if so, it is idle from now on.
    bool give_back(void* buffer) {
        for (Slot& slot : used_slots()) {
            if (slot.aligned.get() == buffer) {
                slot.in_use.set(false);
                return true;
            }
        }
        return false;
    }

    // Frees the idle buffers and tells whether that was all of them.
    bool release_idle() {
        bool all_idle = true;
        for (Slot& slot : used_slots()) {
            if (slot.in_use.get()) {
                all_idle = false;
            } else {
                slot.empty();
            }
        }
        if (all_idle) count_.set(0);
        return all_idle;
    }

    // Emptied slots count as long as the pool has a buffer in use.
    void add_usage_to(Usage& usage) {
        for (Slot& slot : used_slots()) {
            usage.bytes += slot.capacity.get();
            ++usage.count;
        }
    }

private:
    // Release and acquire are plain moves on this processor, and order all that the slots need.
    template <class T>
    class Shared {
    public:
        T get() const { return value_.load(std::memory_order_acquire); }
        void set(T value) { value_.store(value, std::memory_order_release); }

    private:
        std::atomic<T> value_{};
    };

    struct Slot {
        Shared<void*> raw, aligned;
        Shared<size_t> capacity;
        Shared<bool> in_use;

        void* hand_out(size_t padding) {
            void* buffer = padding == 0 ? raw.get() : align_up(raw.get(), padding);
            in_use.set(true);
            aligned.set(buffer);
            return buffer;
        }

        // The slot forgets its block before the block is freed: the allocator may hand the address
        // to another thread at once, whose search of the pools must not find it here.
        void empty() {
            void* block = raw.get();
            aligned.set(nullptr);
            raw.set(nullptr);
            capacity.set(0);
            if (block) serv_load_allocator_hooks().free(block);
        }

        bool refill(size_t bytes) {
            empty();
            void* block = serv_load_allocator_hooks().malloc(bytes);
            if (!block) return false;
            raw.set(block);
            capacity.set(bytes);
            return true;
        }
    };

    std::span<Slot> used_slots() { return {slots_.data(), count_.get()}; }

    std::array<Slot, 5> slots_;
    Shared<size_t> count_;  // slots used since the pool was last empty
};

}  // namespace vtr::service
