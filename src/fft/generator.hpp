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
#include <array>

#include "fft/integers.hpp"
#include "fft/roots.hpp"

namespace vtr::fft {

template <class V, int N>
struct Sums {
    V c[N / 2 + 1], s[N / 2 + 1];

    // S(0) and S(N / 2) are zero and are never formed.
    static constexpr bool has_sine(int k) { return 2 * k % N != 0; }

    // For any k below N, by C(N - k) = C(k) and S(N - k) = -S(k). The signs end up in neighbouring additions.
    VTR_INLINE V cosine(int k) const { return c[std::min(k, N - k)]; }
    VTR_INLINE V sine(int k) const { return 2 * k < N ? s[k] : -s[N - k]; }
    VTR_INLINE void set(int k, V cosine_sum) { c[std::min(k, N - k)] = cosine_sum; }
    VTR_INLINE void set(int k, V cosine_sum, V sine_sum) {
        set(k, cosine_sum), s[std::min(k, N - k)] = 2 * k < N ? sine_sum : -sine_sum;
    }

    // The sum with the weights cos + sin: Hartley's transform, which is its own inverse.
    VTR_INLINE V hartley(int k) const { return has_sine(k) ? cosine(k) + sine(k) : cosine(k); }
};

// For values of type V whose parts are of type R.
template <class V, class R, class Roots = NearestRoots>
class Generator {
public:
    template <int N>
    VTR_INLINE static Sums<V, N> sums(auto x) {
        if constexpr (N == 1) {
            return {{x(0)}, {}};
        } else if constexpr (N == 2) {
            const V first = x(0), second = x(1);
            return {{first + second, first - second}, {}};
        } else if constexpr (constexpr int p = smallest_prime_factor(N); p == N) {
            if constexpr (N < 13)
                return by_pairs<N>(x);
            else
                return by_convolution<N>(x);
        } else if constexpr (power_in(N, p) < N) {
            return by_factors<power_in(N, p), N / power_in(N, p), false>(x);
        } else if constexpr (p == 2) {
            return by_factors<N / 2, 2, true>(x);
        } else {
            return by_factors<p, N / p, true>(x);
        }
    }

    // put(k, X(k)) for complex values, after all have been read. turn(v) is -i v forward and i v backward.
    template <int N>
    VTR_INLINE static void transform(auto x, auto turn, auto put) {
        const Sums<V, N> all = sums<N>(x);
        unroll<N / 2 + 1>([&](auto k) VTR_INLINE_LAMBDA {
            if constexpr (Sums<V, N>::has_sine(k)) {
                const V turned = turn(all.s[k]);
                put(k, all.c[k] + turned), put(N - k, all.c[k] - turned);
            } else {
                put(k, all.c[k]);
            }
        });
    }

private:
    template <int K, int N>
    static constexpr Root root = unit_root<Roots>(K, N);

    // (c + i s) exp(2 pi i K / N), for an angle inside the first half turn.
    template <int K, int N>
    VTR_INLINE static void rotate(V& c, V& s) {
        constexpr R cosine = root<K, N>.cosine, sine = root<K, N>.sine;
        const V old = c;
        if constexpr (8 * K == N) {
            c = (old - s) * cosine, s = (old + s) * cosine;
        } else if constexpr (K != 0) {
            c = old * cosine - s * sine, s = old * sine + s * cosine;
        }
    }

    // A small odd prime: x(j) and x(N - j) share their cosines, and their sines but for the sign.
    template <int N>
    VTR_INLINE static Sums<V, N> by_pairs(auto x) {
        constexpr int half = N / 2;
        V sum[half], difference[half];
        unroll<half>([&](int j) VTR_INLINE_LAMBDA {
            const V low = x(j + 1), high = x(N - 1 - j);
            sum[j] = low + high, difference[j] = low - high;
        });
        const auto weighted = [](const V* terms, auto weight) VTR_INLINE_LAMBDA {
            V total = terms[0] * weight(Constant<1>{});
            unroll<half - 1>(
                [&](auto j) VTR_INLINE_LAMBDA { total = total + terms[j + 1] * weight(Constant<j + 2>{}); });
            return total;
        };
        Sums<V, N> result;
        const V first = x(0);
        V others = sum[0];
        unroll<half - 1>([&](int j) VTR_INLINE_LAMBDA { others = others + sum[j + 1]; });
        result.c[0] = first + others;
        unroll<half>([&]<int Before>(Constant<Before>) VTR_INLINE_LAMBDA {
            constexpr int k = Before + 1;
            result.s[k] = weighted(difference, [&](auto j) { return R(root<j * k, N>.sine); });
            if constexpr (N == 5) {
                // The two cosines are -1/4 and sqrt(5)/4 to either side.
                const V spread = (sum[0] - sum[1]) * R(root<1, 5>.cosine + 0.25L),
                        centre = first - others * R(0.25);
                result.c[k] = k == 1 ? centre + spread : centre - spread;
            } else {
                result.c[k] = first + weighted(sum, [&](auto j) { return R(root<j * k, N>.cosine); });
            }
        });
        return result;
    }

    // N = A B: sums of length A for B groups of the values, then for each of their frequencies j sums of
    // length B across the groups. Factors with a common divisor need a rotation in between (Cooley and
    // Tukey); coprime ones only another numbering (Good).
    template <int A, int B, bool Rotated>
    VTR_INLINE static Sums<V, A * B> by_factors(auto x) {
        constexpr int N = A * B;
        V c[B][A / 2 + 1], s[B][A / 2 + 1];
        unroll<B>([&](int g) VTR_INLINE_LAMBDA {
            const auto group =
                sums<A>([&](int a) VTR_INLINE_LAMBDA { return x((B * a + (Rotated ? g : A * g)) % N); });
            unroll<A / 2 + 1>([&](int j) VTR_INLINE_LAMBDA {
                c[g][j] = group.c[j];
                if (group.has_sine(j)) s[g][j] = group.s[j];
            });
        });

        Sums<V, N> result;
        unroll<A / 2 + 1>([&]<int J>(Constant<J>) VTR_INLINE_LAMBDA {
            constexpr auto frequency = [](int l) {
                return Rotated ? J + A * l : with_remainders(J, A, l, B);
            };
            const auto across = [](auto& rows) VTR_INLINE_LAMBDA {
                return sums<B>([&](int g) VTR_INLINE_LAMBDA { return rows[g][J]; });
            };
            if constexpr (Rotated && 2 * J == A) {
                result.set(J, c[0][J], c[1][J]);  // B is 2, and the rotation a quarter turn
            } else if constexpr (!Sums<V, A>::has_sine(J)) {
                const auto row = across(c);
                unroll<B / 2 + 1>([&](auto l) VTR_INLINE_LAMBDA {
                    constexpr int k = frequency(l);
                    row.has_sine(l) ? result.set(k, row.c[l], row.s[l]) : result.set(k, row.c[l]);
                });
            } else {
                if constexpr (Rotated)
                    unroll<B>([&](auto g) VTR_INLINE_LAMBDA { rotate<g * J, N>(c[g][J], s[g][J]); });
                const auto of_c = across(c), of_s = across(s);
                unroll<B>([&](auto l) VTR_INLINE_LAMBDA {
                    constexpr int k = frequency(l);
                    if (!of_c.has_sine(l)) return result.set(k, of_c.c[l], of_s.c[l]);
                    result.set(k, of_c.cosine(l) - of_s.sine(l), of_s.cosine(l) + of_c.sine(l));
                });
            }
        });
        return result;
    }

    // Frequency F of the weights cos + sin in the order of the powers of a primitive root, over their number.
    template <int F, int N>
    static constexpr Root weights_at = [] {
        Root total{0, 0};
        for (int m = 0, g = primitive_root(N); m < N - 1; ++m) {
            const Root weight = unit_root(power_modulo(g, m, N), N), wave = unit_root(m * F, N - 1);
            total.cosine += (weight.cosine + weight.sine) * wave.cosine / (N - 1);
            total.sine -= (weight.cosine + weight.sine) * wave.sine / (N - 1);
        }
        return total;
    }();

    // A larger prime (Rader). Numbered by the powers of a primitive root, the sums are one cyclic convolution
    // of length N - 1 with real weights: a product of spectra. The even frequencies of that product lead back
    // to the cosine sums and the odd ones to the sine sums, each by sums of half the length.
    template <int N>
    VTR_INLINE static Sums<V, N> by_convolution(auto x) {
        constexpr int M = N - 1, H = M / 2;
        constexpr auto powers = [] {
            std::array<int, M> all;
            for (int a = 0; a < M; ++a) all[a] = power_modulo(primitive_root(N), a, N);
            return all;
        }();
        V ordered[M], product[M];
        unroll<M>([&](auto a) VTR_INLINE_LAMBDA { ordered[a] = x(Constant<powers[a]>{}); });
        const auto spectrum = sums<M>([&](int a) VTR_INLINE_LAMBDA { return ordered[a]; });
        unroll<H + 1>([&](auto f) VTR_INLINE_LAMBDA {
            constexpr Root w = weights_at<f, N>;
            constexpr R sum = w.cosine + w.sine, difference = w.cosine - w.sine;
            if constexpr (Sums<V, M>::has_sine(f)) {
                product[f] = spectrum.c[f] * sum + spectrum.s[f] * difference;
                product[M - f] = spectrum.c[f] * difference - spectrum.s[f] * sum;
            } else {
                product[f] = spectrum.c[f] * R(w.cosine);
            }
        });

        Sums<V, N> result;
        const V first = x(0);
        result.c[0] = first + spectrum.c[0];
        product[0] = first + product[0];
        const auto half_from = [&](int f) VTR_INLINE_LAMBDA {
            return sums<H>([&](int e) VTR_INLINE_LAMBDA { return product[f + 2 * e]; });
        };
        const auto even = half_from(0), odd = half_from(1);
        unroll<H>([&](auto b) VTR_INLINE_LAMBDA {
            constexpr Root shift = root<b, M>;
            V sine_sum = odd.cosine(b) * R(shift.cosine + shift.sine);
            if (odd.has_sine(b)) sine_sum = sine_sum + odd.sine(b) * R(shift.cosine - shift.sine);
            result.set(Constant<powers[(M - b) % M]>{}, even.hartley(b), sine_sum);
        });
        return result;
    }
};

}  // namespace vtr::fft
