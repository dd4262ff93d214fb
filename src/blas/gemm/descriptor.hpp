// The descriptor of one product: its kernel row, its block sizes and its buffers.
#pragma once

#include <vtr/service.h>

#include <algorithm>
#include <tuple>

#include "blas/gemm/kernel_table.hpp"

namespace vtr::blas {

template <Element T>
using Descriptor =
    std::tuple_element_t<precision_index<T>, std::tuple<vtr_sgemm_descriptor, vtr_dgemm_descriptor,
                                                        vtr_cgemm_descriptor, vtr_zgemm_descriptor>>;

// Puts the routines of a row into the slots. It stands with those routines, in row_entries.cpp.
template <Element T>
void fill_slots(int row, Descriptor<T>& d);

template <Element T>
void fill_descriptor(int index, Descriptor<T>& d) {
    const KernelRow& row = kernel_row<T>(index);
    d.row = index;
    d.path_mask = row.path_mask;
    d.mu = row.mu;
    d.nu = row.nu;
    d.ku = row.ku;
    d.minimum_m = row.minimum_m;
    d.minimum_n = row.minimum_n;
    d.minimum_k = row.minimum_k;
    d.work_multiplier = row.work_multiplier;
    fill_slots<T>(index, d);
}

// The thresholds of the worker and the size of its work buffer survive.
template <Element T>
void clear_descriptor(Descriptor<T>& d) {
    Descriptor<T> clear{};
    clear.minimum_m = d.minimum_m;
    clear.minimum_n = d.minimum_n;
    clear.minimum_k = d.minimum_k;
    clear.work_multiplier = d.work_multiplier;
    d = clear;
}

inline constexpr Index smallest_block_depth = 128;

// The depth kb of the blocks into which k is cut.
constexpr Index block_depth(const KernelRow& row, Index k) {
    const Index full = row.largest_kb;
    const Index half = smallest_block_depth;
    if (row.depth_rule == DepthRule::dividing) {
        if (k % full == 0) return full;
        if (k % half == 0) return half;
    } else if (k < full) {
        return std::max(round_up(k, row.ku), half);
    }
    if (row.depth_rule == DepthRule::stepping) return k <= 1024 ? half : full;
    return k > full && k < 2 * full ? round_up(k / 2, row.ku) : full;
}

// The rows in a block of A that is `depth` deep.
template <Element T>
Index block_height(const KernelRow& row, Index m, Index depth) {
    if (row.mb_large_cache == 0) {
        const Index fitting =
            round_down(a_block_bytes / Index(sizeof(T)) / std::max<Index>(depth, 1), row.mu);
        return std::max<Index>(std::min(fitting, m), row.mu);
    }
    if (row.mb_small_cache == row.mb_large_cache) return row.mb_large_cache;
    vtr_cache_info cache{};
    vtr_serv_cache_info(&cache);
    return cache.known && cache.second_level_bytes <= 3 << 20 ? row.mb_small_cache : row.mb_large_cache;
}

// Fills in those block sizes that the caller has left at 0.
template <Element T, int Row>
void choose_block_sizes(Index m, Index n, Index k, Descriptor<T>& d) {
    constexpr const KernelRow& row = GemmTraits<T, Row>::row;
    Index depth = round_up(k, row.ku);
    if (d.kb == 0) {
        d.kb = block_depth(row, k);
        depth = std::min(depth, d.kb);
    }
    if (d.mb == 0) d.mb = block_height<T>(row, m, depth);
    if (d.nb == 0) {
        d.nb = round_up(std::clamp<Index>(n, row.nu, row.largest_nb), row.whole_pairs ? row.nu : 1);
    }
}

// Which buffers a code asks for: the panels of A, those of B, and the work buffer of the inner kernel.
struct BufferKind {
    bool a = false;
    bool b = false;
    bool w = false;
};

// Null for a code that is no vtr_gemm_buffers.
inline const BufferKind* find_buffer_kind(int32_t code) {
    static constexpr BufferKind kinds[] = {
        {.a = true, .b = true, .w = true},
        {.a = true},
        {.b = true},
        {.a = true, .b = true},
        {.b = true, .w = true},
        {.a = true, .w = true},
        {.w = true},
    };
    if (code < VTR_GEMM_BUFFERS_ABW || code > VTR_GEMM_BUFFERS_W) return nullptr;
    return &kinds[code - VTR_GEMM_BUFFERS_ABW];
}

// Enters the sizes and alignments of the buffers into the descriptor. False if the code or the mode is
// unknown.
template <Element T>
bool size_buffers(int32_t code, int32_t mode, Index m, Index n, Index k, Descriptor<T>& d) {
    const BufferKind* kind = find_buffer_kind(code);
    if (!kind || (mode != VTR_GEMM_CLIPPED_BLOCKS && mode != VTR_GEMM_WHOLE_BLOCKS)) return false;

    const auto extent = [&](Index block, Index size, Index unit) {
        return round_up(mode == VTR_GEMM_CLIPPED_BLOCKS ? std::min(block, size) : block, unit);
    };
    const Index depth = extent(d.kb, k, d.ku);
    const auto bytes = [&](Index lines) { return lines * depth * Index(sizeof(T)) + 4096; };
    const auto size_panels = [&](auto& buffer, Index lines, Index width) {
        buffer.panel_stride = width * depth;
        buffer.bytes = bytes(lines);
        buffer.log2_alignment = 12;
    };
    if (kind->a) size_panels(d.a, extent(d.mb, m, d.mu), d.mu);
    if (kind->b) size_panels(d.b, extent(d.nb, n, d.nu), d.nu);
    if (kind->w) {
        d.w.bytes = bytes(d.nu * d.work_multiplier);
        d.w.log2_alignment = 7;
    }
    return true;
}

// Allocates the sized buffers in one piece, the handle, and enters their addresses into the descriptor. False
// if the code is unknown; the handle is null then, and also when memory is short.
template <Element T>
bool carve_buffers(int32_t code, void*& handle, Descriptor<T>& d) {
    handle = nullptr;
    const BufferKind* kind = find_buffer_kind(code);
    if (!kind) return false;

    const auto for_each_buffer = [&](auto body) {
        if (kind->a) body(d.a, /*keeps_slack_behind=*/false);
        if (kind->w) body(d.w, /*keeps_slack_behind=*/!kind->a);
        if (kind->b) body(d.b, /*keeps_slack_behind=*/false);
    };
    const auto slack = [](const auto& buffer) { return Index{2} << buffer.log2_alignment; };

    Index total = 0;
    for_each_buffer([&](auto& buffer, bool) { total += buffer.bytes + slack(buffer); });
    handle = vtr_serv_allocate(total, 128);
    if (!handle) return true;

    auto* next = static_cast<std::byte*>(handle);
    for_each_buffer([&](auto& buffer, bool keeps_slack_behind) {
        next = align_up(next, size_t{1} << buffer.log2_alignment);
        buffer.data = reinterpret_cast<T*>(next);
        next += buffer.bytes + (keeps_slack_behind ? slack(buffer) : 0);
    });
    return true;
}

}  // namespace vtr::blas
