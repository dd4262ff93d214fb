// Where limbs come from, and what happens when they do not.
//
// The algorithms do not test for memory. A request that fails spoils the current Attempt: from then on
// all requests fail, every Integer that needed one is zero, and the computation runs out quickly. Its
// results are thrown away at the end, by the one who made the attempt.
#pragma once

#include <concepts>
#include <limits>

#include "gmp/limbs.hpp"

namespace vtr::gmp {

// The bounds of a record's block.
inline constexpr Index least_limbs = 8;
inline constexpr Index most_limbs = std::numeric_limits<int32_t>::max();

// Operations on numbers of up to so many limbs keep their scratch on the stack.
inline constexpr Index ordinary_limbs = 256;

// One for each exported operation that may need memory. An attempt within another starts afresh, and its
// failure is not that of the outer one.
class Attempt {
public:
    Attempt() : outer_failed_(std::exchange(failed_, false)) {}
    ~Attempt() { failed_ = outer_failed_; }
    Attempt(const Attempt&) = delete;

    static bool failed() { return failed_; }
    static void fail() { failed_ = true; }

    // What an entry answers: the value, or 0 after a failure.
    template <class T>
    T answer(T value) const {
        return failed_ ? T{} : value;
    }

private:
    [[gnu::tls_model("initial-exec")]] static inline constinit thread_local bool failed_ = false;
    bool outer_failed_;
};

// Straight from the hooks.
void* allocate_bytes(size_t size);
void free_bytes(void* block, size_t size);

// Uninitialised limbs for one scope, inside the object if they are few. Missing only in a failed attempt.
class Buffer {
public:
    Buffer() = default;
    explicit Buffer(Index count) : count_(count) {
        if (count <= least_limbs) return;
        if (!Attempt::failed()) block_ = static_cast<Limb*>(allocate_bytes(count * sizeof(Limb)));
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
        count_ = std::exchange(other.count_, 0);
        block_ = std::exchange(other.block_, nullptr);
        std::copy_n(other.few_, least_limbs, few_);
    }
    void release() {
        if (block_) free_bytes(block_, count_ * sizeof(Limb));
    }

    Index count_ = 0;
    Limb* block_ = nullptr;
    Limb few_[least_limbs] = {};
};

// Calls body(scratch) with `count` uninitialised limbs: on the stack up to MostOnStack, else from the hooks.
// If they refuse, the attempt fails and the body is not called.
//
// The stack gives just what is asked for, and nothing for long numbers, whose products need it themselves.
// That space comes back on return, so the function must not be inlined into a loop.
template <Index MostOnStack>
[[gnu::noinline]] void with_scratch(Index count, std::invocable<Limb*> auto body) {
    if (count <= MostOnStack) {
        body(static_cast<Limb*>(__builtin_alloca(count * sizeof(Limb))));
    } else if (Buffer buffer(count); buffer) {
        body(buffer.data());
    }
}

// Whether a result of at least so many bits is out of reach; then the attempt has failed. A long computation
// asks this first, because its own requests would be refused only near its end. Short results always pass.
bool is_too_long(DoubleLimb least_bits);

// Gives the record a new block of so many limbs, or of least_limbs, with as many of the old ones as fit and
// zeros above. Answers whether it did.
bool replace_block(vtr_mpz* r, Index limbs);

// Whether the record has room for so many limbs now. It keeps its value in any case.
inline bool reserve(vtr_mpz* r, Index limbs) { return limbs <= r->alloc || replace_block(r, limbs); }

}  // namespace vtr::gmp
