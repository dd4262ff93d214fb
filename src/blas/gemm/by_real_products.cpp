#include "blas/gemm/by_real_products.hpp"

#include <bit>

#include "blas/gemm/inner_kernel.hpp"
#include "blas/gemm/split.hpp"
#include "common/work_buffer.hpp"

namespace vtr::blas {
namespace {

// Only the depth of a block shows in the results.
constexpr Index block_depth = 128, block_columns = 1024;
template <RealElement R>
constexpr Index block_rows = 4096 / sizeof(R);

// Packs AParts real parts of a and Parts of b, multiplies them pair by pair (a single part of a with
// each of b), and hands the products for a block of C to finish(rows, columns, products, ld, block).
// False, with nothing done, when memory is short.
template <size_t AParts, size_t Parts, ComplexElement C, Element A>
bool multiply_parts_of(const Product<C, A>& p, const char* tag, auto convert_a, auto convert_b, auto finish) {
    using R = RealOf<C>;
    using Traits = GemmTraits<R>;
    const Index mb = round_up(std::min(p.m, block_rows<R>), Traits::mu),
                nb = round_up(std::min(p.n, block_columns), Traits::nu);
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

// alpha w + beta c. The two kernel rows group its roundings differently.
template <ComplexElement C>
auto combination(C alpha, C beta, bool alpha_first) {
    return [=, times_alpha = Vec<C>::broadcast(alpha), times_beta = Vec<C>::broadcast(beta)](Vec<C> w,
                                                                                             auto old) {
        if (is_zero(beta)) return alpha_first || !is_one(alpha) ? w * times_alpha : w;
        if (alpha_first) return add_product(w * times_alpha, old(), times_beta);
        const Vec<C> start = is_one(beta) ? old() : old() * times_beta;
        return is_one(alpha) ? start + w : add_product(start, w, times_alpha);
    };
}

}  // namespace

template <ComplexElement C>
void gemm3m(const Product<C>& p) {
    if (p.m <= 0 || p.n <= 0) return;
    if (p.k == 0 || is_zero(p.alpha)) return scale_matrix(p.m, p.n, p.beta, p.c);
    if (std::min({p.m, p.n, p.k}) <= 8) return gemm(p);

    const auto join = [](auto t) { return std::array{t[0] - t[1], (t[2] - t[0]) - t[1]}; };
    const auto merge = combination(p.alpha, p.beta, row_for_processor() == 1);
    const auto finish = [&](Index rows, Index columns, auto products, Index ld, Matrix<C> c) {
        merge_matrix(rows, columns, products, ld, c, join, merge);
    };
    if (!multiply_parts_of<3, 3>(p, "xgemm3m", ThreeParts<C>{p.a.conjugated()},
                                 ThreeParts<C>{p.b.conjugated()}, finish))
        gemm(p);
}

template <ComplexElement C>
void mixed_gemm(const Product<C, RealOf<C>>& p) {
    if (p.m <= 0 || p.n <= 0) return;
    if (p.k == 0 || is_zero(p.alpha)) return apply_beta(p.m, p.n, p.beta, p.c);
    if (std::min({p.m, p.n, p.k}) < 4) return small_gemm(p);

    const auto finish = [&](Index rows, Index columns, auto products, Index ld, Matrix<C> c) {
        add_parts(rows, columns, products, ld, p.beta, c);
    };
    if (!multiply_parts_of<1, 2>(p, nullptr, Copied<RealOf<C>>{}, TwoParts<C>{p.b.conjugated(), p.alpha},
                                 finish))
        small_gemm(p);
}

template <RealElement R>
void* allocate_mixed_buffers(std::array<R**, 4> buffers) {
    constexpr size_t page = 4096, of_c = 20'000'000, of_b = 128 * 5000 * sizeof(R);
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
