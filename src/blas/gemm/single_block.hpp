// A product whose operands are packed in one piece, into memory that the caller has. It is what the worker
// does for each of its blocks, without a descriptor in between. Within a block the kernel rows differ only in
// the layout of their panels, so the first row serves on every processor.
#pragma once

#include "blas/gemm/gemm.hpp"
#include "blas/gemm/inner_kernel.hpp"

namespace vtr::blas {

template <Element T>
class SingleBlock {
public:
    // The size of the panels for an m x k and a k x n operand.
    static Index elements(Index m, Index n, Index k) {
        return (round_up(m, mu) + (packs_b ? round_up(n, nu) : 0)) * round_up(k, ku);
    }

    // Packs the operands of some terms of the product, with alpha. `panels` is aligned to 16 bytes.
    VTR_INLINE SingleBlock(const Product<T>& p, Interval terms, T* panels)
        : depth_(terms.size()), c_(p.c.reread()) {
        const Index padded_depth = round_up(depth_, ku);
        const Panels<T> a{panels, mu * padded_depth};
        pack_a(p.m, depth_, p.alpha, p.a.block(0, terms.first), a);
        a_ = a;

        if constexpr (packs_b) {
            const Panels<T> b{panels + round_up(p.m, mu) * padded_depth, nu * padded_depth};
            pack_b(depth_, p.n, p.b.block(terms.first, 0), b);
            b_ = packed_b<0, T>(p.n, b);
        } else {
            b_ = b_in_place(p.b.block(terms.first, 0));
        }
    }

    // Adds those terms to a part of C, or stores them there. The part begins at the corner of a tile, and
    // ends with a tile or with C.
    VTR_INLINE void multiply(Interval rows, Interval columns, Update update) const {
        multiply_block<T>(rows.size(), columns.size(), depth_, {a_[rows.first / mu], a_.stride},
                          b_.from_panel(columns.first / nu), update, c_.block(rows.first, columns.first));
    }

private:
    static constexpr Index mu = GemmTraits<T>::mu;
    static constexpr Index nu = GemmTraits<T>::nu;
    static constexpr Index ku = GemmTraits<T>::ku;
    static constexpr bool packs_b = is_complex<T>;  // the real kernels read B where it lies

    Index depth_;
    Panels<const T> a_;
    BlockOfB<RealOf<T>> b_;
    Matrix<T> c_;
};

// Applies beta to C, and returns how the first block of terms has to reach it. For a beta of zero the block
// replaces C, which gives the bits of clearing it first, since no sum that starts at +0 ends at -0.
template <Element T>
Update prepare_for_first_block(const Product<T>& p) {
    if (is_zero(p.beta)) return Update::replace;
    apply_beta(p.m, p.n, p.beta, p.c);
    return Update::add;
}

}  // namespace vtr::blas
