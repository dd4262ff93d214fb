// The butterfly is the short transform in the middle of a pass. For a small radix the generator writes it;
// for the large primes there is one loop.
//
// A value of type V is one or more complex numbers, interleaved or split, that belong to different
// butterflies. input(j) answers value j, and put(k, value) receives result k after all values have been read.
// turn(v) is -i v forward and i v backward.
#pragma once

#include "fft/generator.hpp"
#include "fft/passes.hpp"

namespace vtr::fft {

// As a template argument in place of the radix: a large prime, which is only known when the pass runs.
inline constexpr int large_prime = 0;

template <int Radix, RealElement R>
VTR_INLINE Index radix_of(const Pass<R>& pass) {
    return Radix == large_prime ? pass.radix : Radix;
}

// sum += value weight, for a real weight that stands in every lane.
template <RealElement R>
VTR_INLINE void add_weighted(Vec<Complex<R>>& sum, Vec<Complex<R>> value, Vec<R> weight) {
    accumulate(sum, multiply_parts(value, weight.template as<Complex<R>>()));
}
template <RealElement R>
VTR_INLINE void add_weighted(Split<R>& sum, Split<R> value, Vec<R> weight) {
    accumulate(sum.re, value.re * weight);
    accumulate(sum.im, value.im * weight);
}

// totals[i] += terms[j] weight(i + j) for each j < Terms. A weight is loaded once for all the terms.
template <int Terms, class V, int Count, class Weight>
VTR_INLINE void add_terms(V (&totals)[Count], const V* terms, Weight weight) {
    V values[Terms];
    unroll<Terms>([&](int j) VTR_INLINE_LAMBDA { values[j] = in_register(terms[j]); });
    unroll<Count + Terms - 1>([&](int m) VTR_INLINE_LAMBDA {
        const auto loaded_once = in_register(weight(m));
        unroll<Terms>([&](int j) VTR_INLINE_LAMBDA {
            const int i = m - j;
            if (i >= 0 && i < Count) add_weighted(totals[i], values[j], loaded_once);
        });
    });
}

// The values x(a) and x(p - a) share their cosines, and their sines but for the sign; so do the results:
//
//     X(b), X(p - b) = C +- turn(S),    C = x(0) + sum of (x(a) + x(p - a)) cos(2 pi a b / p),
//                                       S =        sum of (x(a) - x(p - a)) sin(2 pi a b / p),
//
// with one term for each pair of values. Pair j is taken to be that of a = g^j, and pair k of the results
// that of b = g^k, for a primitive root g. Then a b is g^(j + k): the weight of term j in result k is
// entry j + k of one table, and the loop needs no arithmetic modulo p.
template <class V, RealElement R, class Input, class Turn, class Put>
VTR_INLINE void large_prime_butterfly(const Pass<R>& pass, Input input, Turn turn, Put put) {
    // Eight registers hold sums, and a split value takes two.
    constexpr int pairs_at_once = most_pairs_at_once * sizeof(Vec<R>) / sizeof(V);
    const Index p = pass.radix;
    const Index pairs = p / 2;
    const uint8_t* powers = pass.powers;
    const PrimeWeight<R>* weights = pass.weights;

    V sums[largest_radix / 2];
    V differences[largest_radix / 2];
    const V first = input(0);
    V total = first;
    for (Index j = 0; j < pairs; ++j) {
        const V value = input(powers[j]);
        const V partner = input(p - powers[j]);
        sums[j] = value + partner;
        differences[j] = value - partner;
        total = total + sums[j];
    }
    put(0, total);

    // The last round may go beyond the last pair. Since g^pairs is -1, it then forms the first ones again.
    for (Index k = 0; k < pairs; k += pairs_at_once) {
        V cosine_sums[pairs_at_once];
        V sine_sums[pairs_at_once];
        unroll<pairs_at_once>([&](int i) VTR_INLINE_LAMBDA {
            cosine_sums[i] = first;
            sine_sums[i] = V{};
        });
        const auto add_from = [&]<int Terms>(Index j, Constant<Terms>) VTR_INLINE_LAMBDA {
            // If g++ sees that the next terms use the same weights, it keeps them and spills the sums.
            const PrimeWeight<R>* weight = weights + opaque(j + k);
            add_terms<Terms>(cosine_sums, sums + j,
                             [=](int m) VTR_INLINE_LAMBDA { return weight[m].cosine; });
            add_terms<Terms>(sine_sums, differences + j,
                             [=](int m) VTR_INLINE_LAMBDA { return weight[m].sine; });
        };
        for (Index j = 0; j + 2 <= pairs; j += 2) add_from(j, Constant<2>{});
        if (pairs % 2 == 1) add_from(pairs - 1, Constant<1>{});

        unroll<pairs_at_once>([&](int i) VTR_INLINE_LAMBDA {
            const Index b = powers[k + i];
            const V turned = turn(sine_sums[i]);
            put(b, cosine_sums[i] + turned);
            put(p - b, cosine_sums[i] - turned);
        });
    }
}

template <int Radix, class V, RealElement R, class Input, class Turn, class Put>
VTR_INLINE void butterfly(const Pass<R>& pass, Input input, Turn turn, Put put) {
    if constexpr (Radix == large_prime) {
        large_prime_butterfly<V>(pass, input, turn, put);
    } else {
        Generator<V, R>::template transform<Radix>(input, turn, put);
    }
}

}  // namespace vtr::fft
