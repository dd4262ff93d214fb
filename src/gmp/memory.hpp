// Where limbs come from, and what happens when they do not.
//
// The algorithms do not test for memory. A request that fails spoils the current Attempt: from then on
// all requests fail, every Integer that needed one is zero, and the computation runs out quickly. Its
// results are thrown away at the end, by the one who made the attempt.
#pragma once

#include <limits>

#include "gmp/limbs.hpp"

namespace vtr::gmp {

inline constexpr Index least_limbs = 8, most_limbs = std::numeric_limits<int32_t>::max();

class Attempt {
public:
    Attempt() : outer_failed_(std::exchange(failed_, false)) {}
    ~Attempt() { failed_ = outer_failed_; }
    Attempt(const Attempt&) = delete;

    static bool failed() { return failed_; }
    static void fail() { failed_ = true; }

private:
    [[gnu::tls_model("initial-exec")]] static inline constinit thread_local bool failed_ = false;
    bool outer_failed_;
};

// Straight from the hooks.
void* allocate_bytes(size_t size);
void free_bytes(void* block, size_t size);

// Uninitialised limbs for one scope, on the stack if they are few. Missing only in a failed attempt.
class Buffer {
public:
    Buffer() = default;
    explicit Buffer(Index count) : count_(count) {
        if (count <= least_limbs) return;
        block_ = Attempt::failed() ? nullptr : static_cast<Limb*>(allocate_bytes(count * sizeof(Limb)));
        if (!block_) Attempt::fail();
    }
    Buffer(Buffer&& other) { take(other); }
    Buffer& operator=(Buffer&& other) {
        release();
        take(other);
        return *this;
    }
    ~Buffer() { release(); }

    explicit operator bool() const { return count_ <= least_limbs || block_; }
    Limb* data() { return block_ ? block_ : few_; }
    const Limb* data() const { return block_ ? block_ : few_; }

private:
    void take(Buffer& other) {
        count_ = std::exchange(other.count_, 0), block_ = std::exchange(other.block_, nullptr);
        std::copy_n(other.few_, least_limbs, few_);
    }
    void release() {
        if (block_) free_bytes(block_, count_ * sizeof(Limb));
    }

    Index count_ = 0;
    Limb* block_ = nullptr;
    Limb few_[least_limbs] = {};
};

// Whether the record has room for so many limbs now. It keeps its value in any case.
bool grow(vtr_mpz* r, Index limbs);
inline bool reserve(vtr_mpz* r, Index limbs) { return limbs <= r->alloc || grow(r, limbs); }

}  // namespace vtr::gmp
