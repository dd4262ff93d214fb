// The complex transform of a length whose prime factors are small, by decimation in time.
//
//     input --first pass--> work --passes in place--> work --last pass--> output
//
// The first pass reads the caller's data in order, needs no twiddle factors, and puts each short transform
// where the later passes want it, so nothing is ever reordered. From then on real and imaginary parts live in
// separate vectors that run along the frequency: a twiddle factor is a plain load and no lane ever moves. A
// first radix that fills no whole number of vectors is padded with zeros. The passes in place go depth first,
// so that all but the last few stay in the cache.
//
// The backward transform is the forward one with the roles of the two parts exchanged.
#pragma once

#include "fft/codelets.hpp"

namespace vtr::fft {

// Complex numbers, interleaved (step 2) or in two arrays (step 1).
template <class R>
struct ComplexArray {
    using Value = Complex<std::remove_const_t<R>>;
    using Number = std::conditional_t<std::is_const_v<R>, const Value, Value>;

    R *re, *im;
    Index step;

    ComplexArray(R* real_parts, R* imaginary_parts) : re(real_parts), im(imaginary_parts), step(1) {}
    ComplexArray(Number* numbers) : re(as_reals(numbers)), im(re + 1), step(2) {}

    Number* interleaved() const { return step == 2 ? reinterpret_cast<Number*>(re) : nullptr; }
    Value operator[](Index i) const { return {load(re + i * step), load(im + i * step)}; }
    void set(Index i, Value value) const { store(re + i * step, value.re), store(im + i * step, value.im); }

    // For element access only, unless the arrays are two.
    ComplexArray facing(Direction direction) const {
        ComplexArray other = *this;
        if (direction == Direction::backward) std::swap(other.re, other.im);
        return other;
    }
};

// As many complex numbers as a vector has lanes.
template <RealElement R>
struct Split {
    Vec<R> re, im;

    VTR_INLINE friend Split operator+(Split a, Split b) { return {a.re + b.re, a.im + b.im}; }
    VTR_INLINE friend Split operator-(Split a, Split b) { return {a.re - b.re, a.im - b.im}; }
    VTR_INLINE friend Split operator-(Split a) { return {-a.re, -a.im}; }
    VTR_INLINE friend Split operator*(Split a, R factor) { return {a.re * factor, a.im * factor}; }
};

inline constexpr int largest_radix = 150;

template <RealElement R>
struct Pass {
    Index radix;
    Index span;  // vectors in each of the transforms that it joins, or that the first pass makes
    const Split<R>* twiddles;  // radix - 1 for each vector
    const Complex<R>* roots;   // of a radix that has no straight-line code
};

// The first pass does `count` transforms, and transform j goes to place[j].
template <RealElement R>
using FirstPass = void (*)(const Pass<R>&, Index count, const uint32_t* place,
                           const ComplexArray<const R>& in, Direction, Split<R>* work);
template <RealElement R>
using InnerPass = void (*)(const Pass<R>&, Split<R>* work, Index vectors);
template <RealElement R>
using LastPass = void (*)(const Pass<R>&, Split<R>* work, const ComplexArray<R>& out, Direction);

// Straight-line code exists for every first radix up to 16, and for later ones that are 2, 4, 8 or a prime up
// to 13. Any other must be odd.
template <RealElement R>
FirstPass<R> find_first_pass(Index radix);
template <RealElement R>
InnerPass<R> find_inner_pass(Index radix);
template <RealElement R>
LastPass<R> find_last_pass(Index radix);

// A plan and its tables are one block of memory, which needs no destructor.
template <RealElement R>
class MixedRadix {
public:
    // For n >= 2 without a prime factor above largest_radix. `memory` lies at a multiple of 16.
    static size_t bytes(Index n) { return MixedRadix(n).lay_out_tables(nullptr); }
    static const MixedRadix* build(Index n, void* memory);

    size_t work_bytes() const { return vectors_ * sizeof(Split<R>); }

    // Unscaled. All input is read before any output is written; `work` lies at a multiple of 16.
    void run(const ComplexArray<const R>& in, const ComplexArray<R>& out, Direction direction,
             void* work) const;

private:
    static constexpr int lanes = Vec<R>::lanes, most_passes = 18;

    explicit MixedRadix(Index n);
    size_t lay_out_tables(std::byte* memory);
    void fill_places(uint32_t* place, int level, Index stride, Index first) const;
    void join_up_to(int level, Split<R>* work, Index vectors) const;

    Index transforms_;  // of the first pass
    Index vectors_;     // in the work area
    int count_ = 0;
    Pass<R> passes_[most_passes];
    const uint32_t* places_;
    FirstPass<R> first_pass_;
    InnerPass<R> inner_passes_[most_passes];
    LastPass<R> last_pass_;  // null where the result has to be collected from the work area
};

}  // namespace vtr::fft
