// All that differs between the precisions and between the kernel rows, as one table, except for the order in
// which gemm3m rounds (see `combination` in by_real_products.cpp). The descriptor routines show the table to
// callers; the copies and the inner kernel read it at compile time.
#pragma once

#include <vtr/blas/gemm_kernels.h>
#include <vtr/core.h>

#include "common/complex.hpp"

namespace vtr::blas {

// How k is cut into blocks.
enum class DepthRule {
    halving,   // two equal blocks in place of a full one and a short one
    stepping,  // half blocks up to k = 1024
    dividing,  // a block that divides k if there is one, else as `halving`
};

struct KernelRow {
    int mu, nu, ku;
    int work_multiplier;
    int minimum_m, minimum_n, minimum_k;
    uint32_t path_mask;  // and VTR_GEMM_THREE_PARTS if the row's external copies make those
    bool shuffled_rows;  // a step of an A panel holds its rows in the order 0 2 1 3 4 6 5 7
    bool whole_pairs;    // a last panel is padded: B's to an even width, A's to whole vectors
    DepthRule depth_rule;
    int largest_kb;
    int mb_small_cache, mb_large_cache;  // 0: as many rows as fit into a_block_bytes
    int largest_nb;
};

inline constexpr int kernel_rows = 2;
inline constexpr Index a_block_bytes = 901'120;

// clang-format off
inline constexpr KernelRow kernel_table[4][kernel_rows] = {
    // mu nu ku work minimum  paths  shuffled pairs  depth rule           kb   mb          nb
    {{ 8, 4, 4, 4,   8, 2, 2, 0x17e, false,   false, DepthRule::halving,  256, 1024, 1024,  5000},   // s
     { 8, 4, 4, 2,   8, 4, 4, 0x07e, true,    true,  DepthRule::halving,  256, 1024, 2000,  5000}},
    {{ 4, 4, 4, 2,   2, 2, 2, 0x17e, false,   false, DepthRule::halving,  256,  512,  512, 10000},   // d
     { 4, 4, 4, 1,   4, 4, 4, 0x07e, false,   true,  DepthRule::halving,  256,  448, 1000, 10000}},
    {{ 4, 2, 2, 4,   4, 2, 2, 0x06a, false,   false, DepthRule::dividing, 256,    0,    0,  5000},   // c
     { 4, 2, 4, 2,   4, 2, 4, 0x06a, false,   true,  DepthRule::stepping, 256,  448, 1000,  5000}},
    {{ 2, 2, 2, 2,   2, 2, 2, 0x06a, false,   false, DepthRule::dividing, 224,    0,    0,  2000},   // z
     { 2, 2, 4, 1,   2, 2, 4, 0x06a, false,   true,  DepthRule::stepping, 256,  256,  512,  5000}},
};
// clang-format on

template <Element T>
constexpr const KernelRow& kernel_row(int row) {
    return kernel_table[precision_index<T>][row];
}

inline int row_for_processor() { return vtr_serv_cpuhasjov() != 0; }

template <Element T, int Row = 0>
struct GemmTraits {
    static constexpr KernelRow row = kernel_row<T>(Row);
    static constexpr int mu = row.mu, nu = row.nu, ku = row.ku;

    // Every tile is two vectors of A by four reals of B.
    static_assert(mu * sizeof(T) == 32 && nu * parts_of<T> == 4);

    // The places in a step of a B panel that has so many columns.
    static constexpr Index b_width(Index columns) { return row.whole_pairs ? round_up(columns, 2) : columns; }
};

}  // namespace vtr::blas
