// The limbs of the factors are convolved modulo three primes, by Fourier transforms in the field of each.
// Nothing is rounded: a sum of at most 2^31 products of two limbs is below 2^159, the three primes
// multiply to more than 2^185, and so its three residues determine it.
#include "gmp/transform.hpp"

#include "gmp/memory.hpp"

namespace vtr::gmp {
namespace {

// Arithmetic modulo a prime below 2^62. Values may be some multiples of p too large, which spares most
// comparisons. Constant factors are kept times 2^64, the factor that a product loses.
struct Field {
    Limb p, generator;  // the generator is no square; 2^34 divides p - 1
    Limb inverse = inverse_of_limb(p);

    // a b / 2^64, between 0 and 2 p, if a b < 2^64 p.
    constexpr Limb multiply(Limb a, Limb b) const {
        return high_limb(wide_product(a, b)) + p - high_limb(wide_product(a * (b * inverse), p));
    }
    static constexpr Limb below(Limb bound, Limb x) { return std::min(x, x - bound); }  // for x < 2 bound
    constexpr Limb reduced_product(Limb a, Limb b) const { return below(p, multiply(a, b)); }

    constexpr Limb as_factor(Limb x) const { return (DoubleLimb{x} << limb_bits) % p; }
    constexpr Limb power(Limb factor, Limb exponent) const {
        Limb result = as_factor(1);
        for (; exponent > 0; exponent /= 2, factor = reduced_product(factor, factor)) {
            if (exponent % 2) result = reduced_product(result, factor);
        }
        return result;
    }
    constexpr Limb reciprocal_factor(Limb x) const { return power(as_factor(x), p - 2); }
};

constexpr Field fields[] = {{0x3fffff3000000001, 5}, {0x3fffffa000000001, 3}, {0x3fffffb400000001, 17}};

// A polynomial modulo x^n - w^2 splits into its residues modulo x^(n/2) - w and x^(n/2) + w. Those of node
// i are the nodes 2 i and 2 i + 1, and its w is roots[i]: one root for a whole pass, at any depth.
struct Transform {
    Field field;
    Limb* roots;

    void find_roots(Index n) const {
        roots[0] = field.as_factor(1);
        for (Index known = 1; known < n / 2; known *= 2) {
            const Limb step = field.power(field.as_factor(field.generator), (field.p - 1) / (4 * known));
            for (Index i = 0; i < known; ++i) roots[known + i] = field.reduced_product(roots[i], step);
        }
    }

    // Values below 4 p stay so.
    VTR_INLINE void split(Limb& x, Limb& y, Limb w) const {
        const Limb u = Field::below(2 * field.p, x), v = field.multiply(y, w);
        x = u + v, y = u - v + 2 * field.p;
    }

    // The transpose of a split. Values below 2 p stay so.
    VTR_INLINE void join(Limb& x, Limb& y, Limb w) const {
        const Limb u = x, v = y;
        x = Field::below(2 * field.p, u + v), y = field.multiply(u - v + 2 * field.p, w);
    }

    // Forward: all splits below `node`. Else their transposes in the opposite order, which undoes them
    // but for a factor n and for the order of the values, which comes out as 0, n - 1, ..., 1.
    template <bool Forward>
    void run(Limb* x, Index n, Index node) const {
        const Transform own = *this;  // a copy that no store into x can seem to change
        const auto pass = [&](Limb* low, Index half, Limb w) VTR_INLINE_LAMBDA {
            for (Index i = 0; i < half; ++i)
                Forward ? own.split(low[i], low[half + i], w) : own.join(low[i], low[half + i], w);
        };
        if (n == 8) {
            unroll<3>([&](int step) VTR_INLINE_LAMBDA {
                const int level = Forward ? step : 2 - step, half = 4 >> level;
                unroll<4>([&](int pair) VTR_INLINE_LAMBDA {
                    Limb *low = x + pair + pair / half * half, w = roots[(node << level) + pair / half];
                    Forward ? own.split(low[0], low[half], w) : own.join(low[0], low[half], w);
                });
            });
            return;
        }
        if (Forward) pass(x, n / 2, roots[node]);
        run<Forward>(x, n / 2, 2 * node);
        run<Forward>(x + n / 2, n / 2, 2 * node + 1);
        if (!Forward) pass(x, n / 2, roots[node]);
    }

    void forward(Limb* x, Index n, const Limb* a, Index an) const {
        std::fill(std::transform(a, a + an, x, [&](Limb limb) { return Field::below(4 * field.p, limb); }),
                  x + n, 0);
        run<true>(x, n, 0);
    }

    // x := the convolution of a and b, in the order of `run`.
    void convolve(Limb* x, Limb* y, Index n, const Limb* a, Index an, const Limb* b, Index bn) const {
        find_roots(n);
        forward(x, n, a, an);
        if (a == b && an == bn) {
            y = x;
        } else {
            forward(y, n, b, bn);
        }
        const Limb scale = field.as_factor(field.reciprocal_factor(n));
        for (Index i = 0; i < n; ++i) x[i] = field.multiply(x[i], field.reduced_product(y[i], scale));
        run<false>(x, n, 0);
    }
};

}  // namespace

void multiply_by_transform(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    const Index n = std::bit_ceil(size_t(an + bn - 1));
    Buffer buffer(4 * n + n / 2);
    if (!buffer) return;
    Limb* residues = buffer.data();
    for (int f = 0; f < 3; ++f) {
        Transform{fields[f], residues + 4 * n}.convolve(residues + f * n, residues + 3 * n, n, a, an, b, bn);
    }

    // Each sum is d0 + p0 (d1 + p1 d2), with digits that follow from the residues one after the other.
    constexpr Field f0 = fields[0], f1 = fields[1], f2 = fields[2];
    constexpr Limb over_p0_in_1 = f1.reciprocal_factor(f0.p), over_p0_in_2 = f2.reciprocal_factor(f0.p),
                   over_p1_in_2 = f2.reciprocal_factor(f1.p);
    DoubleLimb carry = 0;
    for (Index i = 0; i < an + bn - 1; ++i) {
        const Limb* x = residues + (-i & (n - 1));
        const Limb d0 = Field::below(f0.p, x[0]), d1 = f1.reduced_product(x[n] + f1.p - d0, over_p0_in_1);
        const Limb d2 =
            f2.reduced_product(f2.multiply(x[2 * n] + f2.p - d0, over_p0_in_2) + f2.p - d1, over_p1_in_2);
        const DoubleLimb upper = d1 + wide_product(f1.p, d2),
                         low = wide_product(f0.p, upper) + d0 + Limb(carry);
        r[i] = low;
        carry = wide_product(f0.p, high_limb(upper)) + high_limb(low) + high_limb(carry);
    }
    r[an + bn - 1] = carry;
}

}  // namespace vtr::gmp
