// The complex transform of a length whose prime factors are small, by decimation in time. The length is a
// product of *radices*, and there is one *pass* over the data for each. Here 12 doubles go through passes of
// the radices 3, 2 and 2. [ ] is a vector of the work area, which has two lanes, and "." is padding.
//
// clang-format off
//
//   input        x0  x1  x2  x3
//                x4  x5  x6  x7        The first pass transforms each column, and puts it beside
//                x8  x9  x10 x11       the one that it will be joined with.
//                A   B   C   D
//
//                 group         group         group         group
//   work         [A0 A1][A2 .] [C0 C1][C2 .] [B0 B1][B2 .] [D0 D1][D2 .]
//                '---- span ---'
//                                      An inner pass joins neighbours, in place: A and C give E, the
//                                      transform of the even x, and B and D give O, that of the odd x.
//                                      E(k), E(k + 3) = A(k) +- exp(-2 pi i k / 6) C(k)
//
//   work         [E0 E1][E2 .] [E3 E4][E5 .] [O0 O1][O2 .] [O3 O4][O5 .]
//                '---------- span -----------'
//                                      The last pass joins E and O, and drops the padding.
//                                      X(k), X(k + 6) = E(k) +- exp(-2 pi i k / 12) O(k)
//
//   output       X0  X1  X2  X3  X4  X5        row 0
//                X6  X7  X8  X9  X10 X11       row 1
//
// clang-format on
//
// The exponentials are the *twiddle factors*. The first pass needs none, reads the caller's data in order and
// puts each short transform where the later passes want it, so nothing is ever reordered. In the work area
// real and imaginary parts live in separate registers that run along the frequency: a twiddle factor is a
// plain load, and no lane ever moves. The inner passes go depth first, so that all but the last few stay in
// the cache.
//
// A *span* is the length, in vectors, of the transforms that a pass joins.
//
// A *group* is as many numbers as the first radix, padded with zeros to whole vectors. The last pass stores
// whole vectors too, in ascending order, and each group overwrites the padding of the one before: above, X3
// lands on the lane after X2. Only the final vector of a row, [X5 .], has no room and goes through the stack.
#pragma once

#include "fft/arrays.hpp"
#include "fft/codelets.hpp"
#include "fft/passes.hpp"

namespace vtr::fft {

class RootTable;

// A plan and its tables are one block of memory, which needs no destructor. mixed_radix_plan.cpp makes it,
// and mixed_radix.cpp runs it.
template <RealElement R>
class MixedRadix {
public:
    // A plan without its tables, for n >= 2 without a prime factor above largest_radix.
    explicit MixedRadix(Index n);
    // The same plan in the next part of the block, ready to run; null if the block is only counted.
    const MixedRadix* lay_out(BlockCutter& block);

    // The same for a block of its own, which has bytes(n) bytes at a multiple of 16.
    static size_t bytes(Index n);
    static const MixedRadix* build(Index n, void* memory);

    size_t work_bytes() const { return vectors_ * sizeof(Split<R>); }

    // Unscaled. All input is read before any output is written; `work` lies at a multiple of 16.
    void run(const ComplexArray<const R>& in, const ComplexArray<R>& out, Direction direction,
             void* work) const;

private:
    static constexpr int lanes = Vec<R>::lanes;
    static constexpr int most_passes = 18;

    void fill_places(uint32_t* places) const;
    void fill_twiddles(const Pass<R>& pass, const RootTable& roots, Split<R>* twiddles) const;

    void run_first_pass_by_tiles(const ComplexArray<const R>& in, Direction direction, Split<R>* work) const;
    void join_up_to(int level, Split<R>* work, Index vectors) const;
    void write_final_vectors(const Split<R>* work, const ComplexArray<R>& out, Direction direction) const;
    void finish_in_place_and_copy(Split<R>* work, const ComplexArray<R>& out, Direction direction) const;

    const Pass<R>& first() const { return passes_[0]; }
    const Pass<R>& last() const { return passes_[last_level_]; }

    Index n_;
    Index groups_;            // in the work area: one for each transform of the first pass
    Index vectors_;           // in the work area
    const uint32_t* places_;  // the vector at which each transform of the first pass starts
    OutputRows output_rows_;  // without their final vectors, if those hold padding
    FirstPass<R> first_pass_;
    LastPass<R> last_pass_;

    // By level, which is 0 for the first pass. If that does all the work, the last pass has the radix 1.
    int last_level_;
    Pass<R> passes_[most_passes];
    InnerPass<R> inner_passes_[most_passes];
};

}  // namespace vtr::fft
