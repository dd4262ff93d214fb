// The three kinds of pass of a mixed-radix transform, and the tables that they read. The words are those of
// the drawing in mixed_radix.hpp.
#pragma once

#include "common/vec.hpp"
#include "fft/complex_array.hpp"

namespace vtr::fft {

// As many complex numbers as a vector has lanes. This is what the work area consists of, and "vector" means
// one of these wherever a place in it is counted.
template <RealElement R>
struct Split {
    Vec<R> re, im;

    VTR_INLINE friend Split operator+(Split a, Split b) { return {a.re + b.re, a.im + b.im}; }
    VTR_INLINE friend Split operator-(Split a, Split b) { return {a.re - b.re, a.im - b.im}; }
    VTR_INLINE friend Split operator-(Split a) { return {-a.re, -a.im}; }
    VTR_INLINE friend Split operator*(Split a, R factor) { return {a.re * factor, a.im * factor}; }
    VTR_INLINE friend Split operator*(Split a, const Split& b) {
        return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
    }
    VTR_INLINE friend Split in_register(const Split& a) { return {in_register(a.re), in_register(a.im)}; }
};

// Writes the numbers with these parts, as many as a vector has lanes.
template <RealElement R>
VTR_INLINE void store_interleaved(Complex<R>* numbers, Vec<R> re, Vec<R> im) {
    complex_from_parts<0>(re, im).store(numbers);
    complex_from_parts<1>(re, im).store(numbers + Vec<Complex<R>>::lanes);
}

// The primes in this range are the "large" ones. They share one loop, where smaller radices have
// straight-line code.
inline constexpr int smallest_large_prime = 17;
inline constexpr int largest_radix = 150;

// The first radices with straight-line code. 25 and 27 are there for the lanes that 5 and 9 would waste.
inline constexpr std::array straight_first_radices = {2,  3,  4,  5,  6,  7,  8,  9, 10,
                                                      11, 12, 13, 14, 15, 16, 25, 27};

// Entry m of the table of a large prime p, with g a primitive root of p; see butterflies.hpp.
template <RealElement R>
struct PrimeWeight {
    Vec<R> cosine, sine;  // of 2 pi g^m / p, in every lane
};

// The loop for large primes forms up to so many pairs of outputs at once.
inline constexpr int most_pairs_at_once = 4;

// The entries of a large prime's tables that this loop reads.
constexpr Index prime_table_length(Index p) { return p / 2 + round_up(p / 2, most_pairs_at_once); }

template <RealElement R>
struct Pass {
    Index radix;
    Index span;  // vectors in each transform that it joins, or that the first pass makes
    const Split<R>* twiddles = nullptr;  // for each vector of a span, those of the transforms 1 to radix - 1

    // For a large prime p only.
    const PrimeWeight<R>* weights = nullptr;
    const uint8_t* powers = nullptr;  // g^m modulo p
};

// Whether the groups of a plan end in padding.
enum class Padding { none, some };

// What a call of the last pass does: it takes the vectors `begin` to `end` - 1 of each transform that it
// joins, and stores `radix` rows of results, each from its start and in whole vectors.
struct OutputRows {
    Index begin, end;
    Index row_length;     // numbers from the start of one row to that of the next
    Index group_vectors;  // after so many vectors ...
    Index padding;        // ... it steps back by so many numbers

    static constexpr OutputRows without_padding(Index span, Index lanes) {
        return {.begin = 0, .end = span, .row_length = span * lanes, .group_vectors = span, .padding = 0};
    }
};

// Makes `count` transforms. Number j takes in[j], in[j + count], ... and goes to work + places[j].
template <RealElement R>
using FirstPass = void (*)(const Pass<R>& pass, Index count, const uint32_t* places,
                           const ComplexArray<const R>& in, Direction direction, Split<R>* work);

// Joins all transforms in so many vectors, in place.
template <RealElement R>
using InnerPass = void (*)(const Pass<R>& pass, Split<R>* work, Index vectors);

template <RealElement R>
using LastPass = void (*)(const Pass<R>& pass, const Split<R>* work, const OutputRows& rows,
                          const ComplexArray<R>& out, Direction direction);

// For one of straight_first_radices or a large prime.
template <RealElement R>
FirstPass<R> find_first_pass(Index radix);

// For 1, 4, 8 or a prime. An inner pass of radix 1 does nothing, and a last one only copies the finished
// transform to the output.
template <RealElement R>
InnerPass<R> find_inner_pass(Index radix);
template <RealElement R>
LastPass<R> find_last_pass(Index radix, Padding padding);

}  // namespace vtr::fft
