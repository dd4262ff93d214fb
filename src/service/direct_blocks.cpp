//     raw                           block
//     |  padding  | raw | total |   size bytes   |  padding  |
//                 '-- header ---'
#include "service/direct_blocks.hpp"

#include <algorithm>
#include <atomic>
#include <cstring>

#include "common/basics.hpp"
#include "service/allocator.hpp"

namespace vtr::service {
namespace {

// No allocation comes near 2^56 bytes, so the top byte of the total is free to remember the
// alignment, which a block that moves must keep.
struct Header {
    std::byte* raw;
    uint64_t total : 56;
    uint64_t padding_bits : 8;  // std::bit_width of the padding

    size_t padding() const { return (size_t{1} << padding_bits) >> 1; }
};
static_assert(sizeof(Header) == 16);

constexpr size_t largest_size = size_t{1} << 55;

// Of the blocks alone; memory_usage adds the buffers that the pools hold.
constinit std::atomic<int64_t> byte_total = 0, block_count = 0;

Header& header_of(void* block) { return static_cast<Header*>(block)[-1]; }

size_t total_for(size_t size, size_t padding) { return size + padding + sizeof(Header); }

// The last aligned address that leaves room for the block's size; the header always fits below it.
std::byte* place_in(std::byte* raw, size_t padding) {
    std::byte* first = raw + sizeof(Header);
    return padding == 0 ? first : align_up(first + 1, padding);
}

void* finish_block(std::byte* raw, size_t total, size_t padding) {
    void* block = place_in(raw, padding);
    header_of(block) = {raw, total, static_cast<uint8_t>(std::bit_width(padding))};
    byte_total += total;
    return block;
}

}  // namespace

void* allocate_block(size_t size, int32_t alignment) {
    if (size == 0 || size > largest_size) return nullptr;
    const size_t padding = alignment >= 0 && alignment < 8 ? 0 : valid_alignment(alignment);
    const size_t total = total_for(size, padding);
    auto* raw = static_cast<std::byte*>(serv_load_allocator_hooks().malloc(total));
    if (!raw) return nullptr;
    ++block_count;
    return finish_block(raw, total, padding);
}

void* allocate_zeroed_block(size_t count, size_t size, int32_t alignment) {
    size_t bytes;
    if (__builtin_mul_overflow(count, size, &bytes)) return nullptr;
    void* block = allocate_block(bytes, alignment);
    return block ? std::memset(block, 0, bytes) : nullptr;
}

void* resize_block(void* block, size_t size) {
    if (!block) return allocate_block(size, 64);
    const Header old = header_of(block);
    if (!old.raw || size > largest_size) return nullptr;

    const size_t padding = old.padding(), total = total_for(size, padding);
    const size_t old_offset = static_cast<std::byte*>(block) - old.raw,
                 old_size = old.total - total_for(0, padding);
    auto* raw = static_cast<std::byte*>(serv_load_allocator_hooks().realloc(old.raw, total));
    if (!raw) return nullptr;

    // The allocator has kept the data at its old distance from the raw address, aligned or not.
    std::byte* place = place_in(raw, padding);
    if (place != raw + old_offset) std::memmove(place, raw + old_offset, std::min(size, old_size));
    byte_total -= old.total;
    return finish_block(raw, total, padding);
}

void free_block(void* block) {
    if (!block) return;
    const Header header = header_of(block);
    if (!header.raw) return;
    byte_total -= header.total;
    --block_count;
    serv_load_allocator_hooks().free(header.raw);
}

Usage usage_of_blocks() { return {byte_total, block_count}; }

}  // namespace vtr::service
