// The parts of the operands are packed side by side, the real kernel multiplies them into work matrices, and
// those are put together into C, block by block.
#include "blas/gemm/by_real_products.hpp"

#include <bit>

#include "blas/gemm/inner_kernel.hpp"
#include "blas/gemm/split.hpp"
#include "common/work_buffer.hpp"

namespace vtr::blas {
namespace {

// Only the depth of a block shows in the results.
constexpr Index block_depth = 128;
constexpr Index block_columns = 1024;
template <RealElement R>
constexpr Index block_rows = 4096 / sizeof(R);

// Packs AParts real parts of a and Parts of b, multiplies them pair by pair (a single part of a with
// each of b), and hands the products for a block of C to finish(rows, columns, products, ld, block).
// False, with nothing done, when memory is short.
template <size_t AParts, size_t Parts, ComplexElement C, Element A, class ConvertA, class ConvertB,
          class Finish>
bool multiply_parts_of(const Product<C, A>& p, const char* tag, ConvertA convert_a, ConvertB convert_b,
                       Finish finish) {
    using R = RealOf<C>;
    using Traits = GemmTraits<R>;
    const Index mb = round_up(std::min(p.m, block_rows<R>), Traits::mu);
    const Index nb = round_up(std::min(p.n, block_columns), Traits::nu);
    const Index kb = round_up(std::min(p.k, block_depth), Traits::ku);
    const Index ld = mb + Traits::mu;  // no power of two, so that columns fall into different cache sets
    const WorkBuffer<R> work(AParts * mb * kb + Parts * (kb + ld) * nb, tag);
    if (!work) return false;

    R* next = work.data();
    PanelTargets<R, AParts> a{{}, Traits::mu * kb};
    PanelTargets<R, Parts> b{{}, Traits::nu * kb};
    std::array<R*, Parts> products;
    for (R*& part : a.data) part = std::exchange(next, next + mb * kb);
    for (R*& part : b.data) part = std::exchange(next, next + kb * nb);
    for (R*& part : products) part = std::exchange(next, next + ld * nb);

    for_each_block(p.n, nb, [&](Index j, Index columns) {
        for_each_block(p.m, mb, [&](Index i, Index rows) {
            for_each_block(p.k, kb, [&](Index l, Index depth) {
                pack_rows<0>(rows, depth, p.a.block(i, l), a, convert_a);
                pack_columns<0>(depth, columns, p.b.block(l, j), b, convert_b);
                for (size_t t = 0; t < Parts; ++t) {
                    multiply_block<R>(rows, columns, depth, {a.data[t % AParts], a.stride},
                                      packed_b(columns, Panels<const R>{b.data[t], b.stride}),
                                      l == 0 ? Update::replace : Update::add, {products[t], ld});
                }
            });
            finish(rows, columns, std::bit_cast<std::array<const R*, Parts>>(products), ld, p.c.block(i, j));
        });
    });
    return true;
}

// The `merge` of merge_matrix for alpha w + beta c. The two kernel rows group its roundings differently.
template <ComplexElement C>
auto combination(C alpha, C beta) {
    const bool alpha_first = row_for_processor() == 1;
    const Vec<C> times_alpha = Vec<C>::broadcast(alpha);
    const Vec<C> times_beta = Vec<C>::broadcast(beta);
    return [=](Vec<C> w, auto read_c) {
        if (is_zero(beta)) return alpha_first || !is_one(alpha) ? w * times_alpha : w;
        if (alpha_first) return add_product(w * times_alpha, read_c(), times_beta);
        const Vec<C> start = is_one(beta) ? read_c() : read_c() * times_beta;
        return is_one(alpha) ? start + w : add_product(start, w, times_alpha);
    };
}

// These two return false, with nothing done, when memory is short.
template <ComplexElement C>
bool multiply_by_three_products(const Product<C>& p) {
    using R = RealOf<C>;
    const auto join = [](const std::array<Vec<R>, 3>& t) {
        return std::array{t[0] - t[1], (t[2] - t[0]) - t[1]};
    };
    const auto merge = combination(p.alpha, p.beta);
    const auto finish = [&](Index rows, Index columns, std::array<const R*, 3> products, Index ld,
                            Matrix<C> c) { merge_matrix(rows, columns, products, ld, c, join, merge); };
    return multiply_parts_of<3, 3>(p, "xgemm3m", ThreeParts<C>{p.a.conjugated()},
                                   ThreeParts<C>{p.b.conjugated()}, finish);
}

template <ComplexElement C, RealElement R>
bool multiply_by_two_products(const Product<C, R>& p) {
    const auto finish = [&](Index rows, Index columns, std::array<const R*, 2> products, Index ld,
                            Matrix<C> c) { add_parts(rows, columns, products, ld, p.beta, c); };
    return multiply_parts_of<1, 2>(p, /*tag=*/nullptr, Copied<R>{}, TwoParts<C>{p.b.conjugated(), p.alpha},
                                   finish);
}

}  // namespace

template <ComplexElement C>
void gemm3m(const Product<C>& p) {
    if (p.m <= 0 || p.n <= 0) return;
    if (p.k == 0 || is_zero(p.alpha)) {
        scale_matrix(p.m, p.n, p.beta, p.c);
        return;
    }
    const bool is_thin = std::min({p.m, p.n, p.k}) <= 8;
    if (is_thin || !multiply_by_three_products(p)) gemm(p);
}

template <ComplexElement C>
void mixed_gemm(const Product<C, RealOf<C>>& p) {
    if (p.m <= 0 || p.n <= 0) return;
    if (p.k == 0 || is_zero(p.alpha)) {
        apply_beta(p.m, p.n, p.beta, p.c);
        return;
    }
    const bool is_thin = std::min({p.m, p.n, p.k}) < 4;
    if (is_thin || !multiply_by_two_products(p)) small_gemm(p);
}

template <RealElement R>
void* allocate_mixed_buffers(std::array<R**, 4> buffers) {
    constexpr size_t page = 4096;
    constexpr size_t of_c = 20'000'000;              // bytes for each of the two parts of C,
    constexpr size_t of_b = 128 * 5000 * sizeof(R);  // and of B
    void* raw = vtr_serv_allocate(2 * (of_c + of_b) + 4 * page, 128);
    auto* next = static_cast<std::byte*>(raw);
    for (size_t i = 0; i < buffers.size(); ++i) {
        next = align_up(next, page);
        *buffers[i] = reinterpret_cast<R*>(next);
        if (raw) next += i < 2 ? of_c : of_b;
    }
    return raw;
}

#define INSTANTIATE(q, R, p, C)                     \
    template void gemm3m(const Product<C>&);        \
    template void mixed_gemm(const Product<C, R>&); \
    template void* allocate_mixed_buffers(std::array<R**, 4>);
VTR_FOR_PRECISION_PAIRS(INSTANTIATE)

}  // namespace vtr::blas
