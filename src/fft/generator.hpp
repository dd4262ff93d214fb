// Straight-line Fourier transforms of any short length, written by the compiler.
//
// Everything rests on one function, the cosine and sine sums of N values:
//
//     C(k) = sum of x(j) cos(2 pi j k / N),    S(k) = sum of x(j) sin(2 pi j k / N),    0 <= k <= N / 2.
//
// Their weights are real, so a value can be anything that can be added and scaled: a real number, a complex
// one in a register, or some complex ones in a vector of real parts and one of imaginary parts. For real
// values the sums are the transform. For complex ones X(k) and X(N - k) are C(k) -+ i S(k), which makes the
// backward transform the forward one in the opposite order, and the transform of real data exactly symmetric.
//
// An input is a function of the index and is asked for when it is needed, which keeps few values alive. All
// loops unroll and all indices are constants; what remains is additions and multiplications by constants.
#pragma once

#include <algorithm>
#include <numeric>

#include "fft/integers.hpp"
#include "fft/roots.hpp"

namespace vtr::fft {

// body(Constant<First>), ..., body(Constant<Last>); nothing if Last is First - 1.
template <int First, int Last, class Body>
VTR_INLINE void unroll_from(Body&& body) {
    unroll<Last - First + 1>([&]<int I>(Constant<I>) VTR_INLINE_LAMBDA { body(Constant<First + I>{}); });
}

// C(k) and S(k) of N values of type V.
template <class V, int N>
struct Sums {
    V c[N / 2 + 1];
    V s[N / 2 + 1];

    // S(0) and S(N / 2) are zero and are never formed.
    static constexpr bool has_sine(int k) { return 2 * k % N != 0; }

    // For any k below N, by C(N - k) = C(k) and S(N - k) = -S(k). The signs end up in neighbouring additions.
    VTR_INLINE V cosine(int k) const { return c[std::min(k, N - k)]; }
    VTR_INLINE V sine(int k) const { return 2 * k < N ? s[k] : -s[N - k]; }
    VTR_INLINE void set(int k, V cosine_sum) { c[std::min(k, N - k)] = cosine_sum; }
    VTR_INLINE void set(int k, V cosine_sum, V sine_sum) {
        set(k, cosine_sum);
        s[std::min(k, N - k)] = 2 * k < N ? sine_sum : -sine_sum;
    }

    // The sum with the weights cos + sin: Hartley's transform, which is its own inverse.
    VTR_INLINE V hartley(int k) const { return has_sine(k) ? cosine(k) + sine(k) : cosine(k); }
};

// For values of type V whose parts are of type R. x(j) answers value j.
template <class V, class R, class Roots = NearestRoots>
class Generator {
public:
    template <int N, class Input>
    VTR_INLINE static Sums<V, N> sums(Input x) {
        constexpr int p = smallest_prime_factor(N);
        if constexpr (N == 1) {
            return {.c = {x(0)}, .s = {}};
        } else if constexpr (N == 2) {
            const V first = x(0);
            const V second = x(1);
            return {.c = {first + second, first - second}, .s = {}};
        } else if constexpr (N == p && N < 13) {
            return by_pairs<N>(x);
        } else if constexpr (N == p) {
            return by_convolution<N>(x);
        } else if constexpr (constexpr int power = power_in(N, p); power < N) {
            return by_factors<power, N / power>(x);
        } else if constexpr (p == 2) {
            return by_factors<N / 2, 2>(x);
        } else {
            return by_factors<p, N / p>(x);
        }
    }

    // put(k, X(k)) for complex values, after all have been read. turn(v) is -i v forward and i v backward.
    template <int N, class Input, class Turn, class Put>
    VTR_INLINE static void transform(Input x, Turn turn, Put put) {
        const Sums<V, N> all = sums<N>(x);
        unroll<N / 2 + 1>([&]<int K>(Constant<K> k) VTR_INLINE_LAMBDA {
            if constexpr (Sums<V, N>::has_sine(K)) {
                const V turned = turn(all.s[K]);
                put(k, all.c[K] + turned);
                put(N - K, all.c[K] - turned);
            } else {
                put(k, all.c[K]);
            }
        });
    }

private:
    template <int K, int N>
    static constexpr Root root = unit_root<Roots>(K, N);

    // (c + i s) exp(2 pi i K / N), for an angle inside the first half turn.
    template <int K, int N>
    VTR_INLINE static void rotate(V& c, V& s) {
        constexpr R cosine = root<K, N>.cosine;
        constexpr R sine = root<K, N>.sine;
        const V old_c = c;
        if constexpr (8 * K == N) {
            c = (old_c - s) * cosine;
            s = (old_c + s) * cosine;
        } else if constexpr (K != 0) {
            c = old_c * cosine - s * sine;
            s = old_c * sine + s * cosine;
        }
    }

    // The sum of terms[j] times the cosine, or the sine, of 2 pi j K / N, for j from 1 to N / 2.
    template <long double Root::* Part, int K, int N>
    VTR_INLINE static V weighted_sum(const V* terms) {
        V total = terms[1] * R(root<K, N>.*Part);
        unroll_from<2, N / 2>([&]<int J>(Constant<J>)
                                  VTR_INLINE_LAMBDA { total = total + terms[J] * R(root<J * K, N>.*Part); });
        return total;
    }

    // A small odd prime: x(j) and x(N - j) share their cosines, and their sines but for the sign.
    template <int N, class Input>
    VTR_INLINE static Sums<V, N> by_pairs(Input x) {
        constexpr int pairs = N / 2;
        V sum[pairs + 1];  // both from index 1 on
        V difference[pairs + 1];
        unroll_from<1, pairs>([&](int j) VTR_INLINE_LAMBDA {
            const V low = x(j);
            const V high = x(N - j);
            sum[j] = low + high;
            difference[j] = low - high;
        });

        Sums<V, N> result;
        const V first = x(0);
        V others = sum[1];
        unroll_from<2, pairs>([&](int j) VTR_INLINE_LAMBDA { others = others + sum[j]; });
        result.c[0] = first + others;
        unroll_from<1, pairs>([&]<int K>(Constant<K>) VTR_INLINE_LAMBDA {
            result.s[K] = weighted_sum<&Root::sine, K, N>(difference);
            if constexpr (N == 5) {
                // The two cosines lie sqrt(5) / 4 to either side of -1/4, which saves two products.
                const V spread = (sum[1] - sum[2]) * R(root<1, 5>.cosine + 0.25L);
                const V centre = first - others * R(0.25);
                result.c[K] = K == 1 ? centre + spread : centre - spread;
            } else {
                result.c[K] = first + weighted_sum<&Root::cosine, K, N>(sum);
            }
        });
        return result;
    }

    // How N = A B values are dealt out to B groups of A, and which frequency of all comes from frequency j
    // within the groups and frequency l across them. Factors with a common divisor need a rotation between
    // the two steps (Cooley and Tukey); coprime ones only another numbering (Good).
    template <int A, int B>
    struct Numbering {
        static constexpr bool needs_rotation = std::gcd(A, B) > 1;

        VTR_INLINE static constexpr int value(int group, int a) {
            const int start = needs_rotation ? group : A * group;
            return (start + B * a) % (A * B);
        }
        static constexpr int frequency(int j, int l) {
            return needs_rotation ? j + A * l : with_remainders(j, A, l, B);
        }
    };

    // N = A B: sums of length A within each group, then for each of their frequencies sums of length B across
    // the groups.
    template <int A, int B, class Input>
    VTR_INLINE static Sums<V, A * B> by_factors(Input x) {
        V c[B][A / 2 + 1];
        V s[B][A / 2 + 1];
        unroll<B>([&](int g) VTR_INLINE_LAMBDA {
            const Sums<V, A> group =
                sums<A>([&](int a) VTR_INLINE_LAMBDA { return x(Numbering<A, B>::value(g, a)); });
            unroll<A / 2 + 1>([&](int j) VTR_INLINE_LAMBDA {
                c[g][j] = group.c[j];
                if (group.has_sine(j)) s[g][j] = group.s[j];
            });
        });

        Sums<V, A * B> result;
        unroll<A / 2 + 1>([&]<int J>(Constant<J>) VTR_INLINE_LAMBDA { sum_across<A, B, J>(c, s, result); });
        return result;
    }

    // The part of the result that comes from frequency J of the groups, whose sums are c[g][J] and s[g][J].
    template <int A, int B, int J>
    VTR_INLINE static void sum_across(V (&c)[B][A / 2 + 1], V (&s)[B][A / 2 + 1], Sums<V, A * B>& result) {
        using Order = Numbering<A, B>;
        const auto cosine_of_group = [&](int g) VTR_INLINE_LAMBDA { return c[g][J]; };
        const auto sine_of_group = [&](int g) VTR_INLINE_LAMBDA { return s[g][J]; };

        if constexpr (Order::needs_rotation && 2 * J == A) {
            // B is 2, and the rotation is a quarter turn: it makes the second group's cosine sum a sine sum.
            result.set(J, c[0][J], c[1][J]);
        } else if constexpr (!Sums<V, A>::has_sine(J)) {
            const Sums<V, B> across = sums<B>(cosine_of_group);
            unroll<B / 2 + 1>([&]<int L>(Constant<L>) VTR_INLINE_LAMBDA {
                constexpr int k = Order::frequency(J, L);
                if constexpr (Sums<V, B>::has_sine(L)) {
                    result.set(k, across.c[L], across.s[L]);
                } else {
                    result.set(k, across.c[L]);
                }
            });
        } else {
            if constexpr (Order::needs_rotation) {
                unroll<B>([&]<int G>(Constant<G>)
                              VTR_INLINE_LAMBDA { rotate<G * J, A * B>(c[G][J], s[G][J]); });
            }
            // The addition theorems: cos(a + b) = cos cos - sin sin, and sin(a + b) = sin cos + cos sin.
            const Sums<V, B> of_c = sums<B>(cosine_of_group);
            const Sums<V, B> of_s = sums<B>(sine_of_group);
            unroll<B>([&]<int L>(Constant<L>) VTR_INLINE_LAMBDA {
                constexpr int k = Order::frequency(J, L);
                if constexpr (Sums<V, B>::has_sine(L)) {
                    result.set(k, of_c.cosine(L) - of_s.sine(L), of_s.cosine(L) + of_c.sine(L));
                } else {
                    result.set(k, of_c.c[L], of_s.c[L]);
                }
            });
        }
    }

    // g^Exponent modulo the prime N, for a primitive root g.
    template <int Exponent, int N>
    static constexpr int power_of_root = power_modulo(primitive_root(N), Exponent, N);

    // Frequency F of the N - 1 weights cos + sin of 2 pi g^m / N, divided by their number.
    template <int F, int N>
    static constexpr Root spectrum_of_weights = [] {
        const int g = primitive_root(N);
        Root total{0, 0};
        for (int m = 0; m < N - 1; ++m) {
            const Root weight = unit_root(power_modulo(g, m, N), N);
            const Root wave = unit_root(m * F, N - 1);
            total.cosine += (weight.cosine + weight.sine) * wave.cosine / (N - 1);
            total.sine -= (weight.cosine + weight.sine) * wave.sine / (N - 1);
        }
        return total;
    }();

    // A larger prime (Rader). With values and frequencies numbered by the powers of a primitive root, the
    // sums are one cyclic convolution of length N - 1 with real weights, and that is a product of spectra.
    template <int N, class Input>
    VTR_INLINE static Sums<V, N> by_convolution(Input x) {
        constexpr int length = N - 1;
        constexpr int half = length / 2;

        V renumbered[length];
        unroll<length>([&]<int M>(Constant<M>) VTR_INLINE_LAMBDA { renumbered[M] = x(power_of_root<M, N>); });
        const Sums<V, length> spectrum = sums<length>([&](int m) VTR_INLINE_LAMBDA { return renumbered[m]; });

        // The product of the two spectra, as a Hartley transform.
        V product[length];
        unroll<half + 1>([&]<int F>(Constant<F>) VTR_INLINE_LAMBDA {
            constexpr Root weight = spectrum_of_weights<F, N>;
            if constexpr (Sums<V, length>::has_sine(F)) {
                constexpr R sum = weight.cosine + weight.sine;
                constexpr R difference = weight.cosine - weight.sine;
                product[F] = spectrum.c[F] * sum + spectrum.s[F] * difference;
                product[length - F] = spectrum.c[F] * difference - spectrum.s[F] * sum;
            } else {
                product[F] = spectrum.c[F] * R(weight.cosine);
            }
        });

        // x(0) is a term of every cosine sum; added to frequency 0 of the product, it reaches them all.
        Sums<V, N> result;
        const V first = x(0);
        result.c[0] = first + spectrum.c[0];
        product[0] = first + product[0];

        // The even frequencies lead back to the cosine sums and the odd ones to the sine sums, each by sums
        // of half the length.
        const Sums<V, half> even = sums<half>([&](int e) VTR_INLINE_LAMBDA { return product[2 * e]; });
        const Sums<V, half> odd = sums<half>([&](int e) VTR_INLINE_LAMBDA { return product[2 * e + 1]; });
        unroll<half>([&]<int M>(Constant<M>) VTR_INLINE_LAMBDA {
            constexpr Root shift = root<M, length>;
            V sine_sum = odd.cosine(M) * R(shift.cosine + shift.sine);
            if (odd.has_sine(M)) sine_sum = sine_sum + odd.sine(M) * R(shift.cosine - shift.sine);
            result.set(power_of_root<length - M, N>, even.hartley(M), sine_sum);
        });
        return result;
    }
};

}  // namespace vtr::fft
