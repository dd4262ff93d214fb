// The hooks, their defaults, and the life of a record's block.
#include "gmp/memory.hpp"

#include <vtr/service.h>

#include <cstring>

#include "gmp/results.hpp"

using namespace vtr;
using namespace vtr::gmp;

namespace {

// None of the three is ever null, because the setter stores only non-null arguments, so callers
// invoke them unchecked.
struct {
    vtr_gmp_allocate* allocate = vtr_gmp___gmp_default_allocate;
    vtr_gmp_reallocate* reallocate = vtr_gmp___gmp_default_reallocate;
    vtr_gmp_free* free = vtr_gmp___gmp_default_free;
} constinit hooks;

constinit void* temporary_block = nullptr;

// What lies right in front of a default block.
struct [[gnu::packed]] Prefix {
    // The packed prefix takes 9 bytes, so it starts at 64 - 9 = 55, the distance the free function
    // steps back.
    uint8_t offset;  // from the block of the memory service
    uint64_t size;
};
constexpr size_t prefix_room = 64;

Prefix* prefix_of(void* block) { return static_cast<Prefix*>(block) - 1; }

}  // namespace

void* gmp::allocate_bytes(size_t size) { return hooks.allocate(size); }
void gmp::free_bytes(void* block, size_t size) { hooks.free(block, size); }

// The division rounds down, so the limb count is a lower bound: 262144 bits give 4096 limbs, the
// first length that is tried out.
bool gmp::is_too_long(DoubleLimb least_bits) {
    constexpr Index worth_asking_from = 4096;  // limbs; anything shorter is soon computed, or soon refused
    const DoubleLimb limbs = least_bits / limb_bits;
    if (limbs >= most_limbs) {
        Attempt::fail();
    } else if (limbs >= worth_asking_from) {
        // The constructor fails the attempt if the hook refuses, and the destructor returns the
        // block before the answer is read.
        const Buffer given_back_at_once(limbs);
    }
    return Attempt::failed();
}

// On failure the old block, value and capacity stay untouched. The size field is left to the
// caller, who must see to it when shrinking.
bool gmp::replace_block(vtr_mpz* r, Index limbs) {
    if (limbs > most_limbs) return false;
    limbs = std::max(limbs, least_limbs);
    auto* block = static_cast<Limb*>(allocate_bytes(limbs * sizeof(Limb)));
    if (!block) return false;

    // A fresh record has a capacity of 0, so nothing is read through its null pointer.
    const Index kept = std::min<Index>(limbs, r->alloc);
    std::copy_n(r->limbs, kept, block);
    std::fill(block + kept, block + limbs, 0);
    // This must come after the copy and before the new capacity is stored, since the hook is told
    // the old block's size.
    vtr_gmp___gmpz_clear(r);
    r->limbs = block;
    r->alloc = limbs;
    return true;
}

void vtr_gmp___gmp_set_memory_functions(vtr_gmp_allocate* allocate, vtr_gmp_reallocate* reallocate,
                                        vtr_gmp_free* release) {
    // Resetting first makes a null argument select the default instead of keeping the previous
    // hook.
    hooks = {};
    if (allocate) hooks.allocate = allocate;
    if (reallocate) hooks.reallocate = reallocate;
    if (release) hooks.free = release;
}
vtr_gmp_allocate* vtr_gmp___gmp_allocate_func_ptr() { return hooks.allocate; }
vtr_gmp_reallocate* vtr_gmp___gmp_reallocate_func_ptr() { return hooks.reallocate; }
vtr_gmp_free* vtr_gmp___gmp_free_func_ptr() { return hooks.free; }

void* vtr_gmp___gmp_default_allocate(size_t size) {
    size_t total;
    if (__builtin_add_overflow(size, prefix_room + sizeof(Prefix), &total)) return nullptr;
    auto* raw = static_cast<std::byte*>(vtr_serv_vtr_malloc(total, 32));
    if (!raw) return nullptr;
    *prefix_of(raw + prefix_room) = {.offset = prefix_room - sizeof(Prefix), .size = size};
    return raw + prefix_room;
}

void vtr_gmp___gmp_default_free(void* block, size_t) {
    if (block) vtr_serv_vtr_free(reinterpret_cast<std::byte*>(prefix_of(block)) - prefix_of(block)->offset);
}

void* vtr_gmp___gmp_default_reallocate(void* block, size_t, size_t new_size) {
    void* moved = vtr_gmp___gmp_default_allocate(new_size);
    if (moved && block) {
        // The length comes from the prefix, not from the caller: growing from 16 to 40 bytes
        // copies 16. The braces make a copy, as a reference cannot bind to a packed field.
        std::memcpy(moved, block, std::min(size_t{prefix_of(block)->size}, new_size));
        vtr_gmp___gmp_default_free(block, 0);
    }
    return moved;
}

void* vtr_gmp__imptmpmalloc(size_t size) {
    temporary_block = vtr_gmp___gmp_default_allocate(size);
    return temporary_block;
}
// The slot is emptied as it is read, so a repeated call frees nothing.
void vtr_gmp__imptmpfree() { vtr_gmp___gmp_default_free(std::exchange(temporary_block, nullptr), 0); }
void vtr_gmp__imptmpmark() { vtr_gmp__imptmpfree(); }

// Without memory the record is a zero that has no block yet.
void vtr_gmp___gmpz_init2(vtr_mpz* r, uint32_t bits) {
    *r = {};
    replace_block(r, limbs_for(bits));
}
void vtr_gmp___gmpz_init(vtr_mpz* r) { vtr_gmp___gmpz_init2(r, 0); }
void vtr_gmp___gmpz_array_init(vtr_mpz* first, uint64_t count, uint32_t bits) {
    for (uint64_t i = 0; i < count; ++i) vtr_gmp___gmpz_init2(first + i, bits);
}
void vtr_gmp___gmpz_clear(vtr_mpz* r) {
    if (r->limbs) free_bytes(r->limbs, r->alloc * sizeof(Limb));
}
void vtr_gmp___gmpz_swap(vtr_mpz* a, vtr_mpz* b) { std::swap(*a, *b); }

// The block never shrinks here. A value of 12 limbs cut to 10 keeps its low ten and its sign.
int32_t vtr_gmp___gmpz_realloc(vtr_mpz* r, int32_t limbs) {
    const Index n = std::max<Index>(limbs, least_limbs);
    if (reserve(r, n)) std::fill(r->limbs + n, r->limbs + r->alloc, 0);
    if (std::abs(r->size) > n) set_size(r, View(r->limbs, n, r->size < 0));
    return 0;
}

// Unlike the function above, this one can shrink the block, and a value that does not fit becomes
// zero.
void vtr_gmp___gmpz_realloc2(vtr_mpz* r, uint32_t bits) {
    const Index n = std::max<Index>(limbs_for(bits), 1);
    if (std::abs(r->size) > n) {
        std::fill_n(r->limbs, std::abs(r->size), 0);
        r->size = 0;
    }
    // Compared after rounding up to the minimum, so a request for 3 limbs leaves a block of 8 in
    // place.
    if (std::max(n, least_limbs) != r->alloc) replace_block(r, n);
}
