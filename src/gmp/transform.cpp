// The limbs of the factors are convolved modulo three primes, by Fourier transforms in the field of each.
// Nothing is rounded: a sum of at most 2^33 products of two limbs is below 2^161, the three primes
// multiply to more than 2^185, and so its three residues determine it.
#include "gmp/transform.hpp"

#include "gmp/memory.hpp"

namespace vtr::gmp {
namespace {

// x or x - bound, whichever is below the bound, for x < 2 bound.
constexpr Limb below(Limb bound, Limb x) { return std::min(x, x - bound); }

// Arithmetic modulo a prime below 2^62, in Montgomery's way: a product needs no division, but loses a factor
// 2^64. A constant is therefore kept times 2^64, and is then called a factor. Values may be some multiples of
// p too large, which spares most comparisons.
struct Field {
    Limb p;          // 2^34 divides p - 1
    Limb generator;  // no square, so its powers hold roots of unity of every order up to 2^34
    Limb inverse = inverse_of_limb(p);

    // a b / 2^64, between 0 and 2 p, if a b < 2^64 p.
    constexpr Limb multiply(Limb a, Limb b) const {
        return high_limb(wide_product(a, b)) + p - high_limb(wide_product(a * (b * inverse), p));
    }
    constexpr Limb reduced_product(Limb a, Limb b) const { return below(p, multiply(a, b)); }

    constexpr Limb as_factor(Limb x) const { return joined(x, 0) % p; }

    // From a factor to a factor.
    constexpr Limb power(Limb factor, Limb exponent) const {
        Limb result = as_factor(1);
        for (; exponent > 0; exponent /= 2) {
            if (exponent % 2 == 1) result = reduced_product(result, factor);
            factor = reduced_product(factor, factor);
        }
        return result;
    }

    // The factor that divides by x.
    constexpr Limb reciprocal_factor(Limb x) const { return power(as_factor(x), p - 2); }
};

constexpr Field fields[] = {{0x3fffff3000000001, 5}, {0x3fffffa000000001, 3}, {0x3fffffb400000001, 17}};

// A polynomial modulo t^n - w^2 splits into its residues modulo t^(n/2) - w and t^(n/2) + w, and so on down
// to single values. For n = 4, where j^2 = -1:
//
//     node 0                      t^4 - 1                     roots[0] = 1
//     nodes 0, 1         t^2 - 1           t^2 + 1            roots[0] = 1, roots[1] = j
//                     t - 1   t + 1     t - j   t + j
//
// The halves of node i are the nodes 2 i and 2 i + 1 of the next level, and its w is roots[i]: one root for
// a whole pass, and one table for all levels.
struct Transform {
    Field field;
    Limb* roots;  // n / 2 factors

    void find_roots(Index n) const {
        roots[0] = field.as_factor(1);
        for (Index known = 1; known < n / 2; known *= 2) {
            const Limb step = field.power(field.as_factor(field.generator), (field.p - 1) / (4 * known));
            for (Index i = 0; i < known; ++i) roots[known + i] = field.reduced_product(roots[i], step);
        }
    }

    // Forward (x, y) := (x + w y, x - w y), and values below 4 p stay so. Backward its transpose,
    // (x, y) := (x + y, w (x - y)), and values below 2 p stay so.
    template <Direction D>
    VTR_INLINE void butterfly(Limb& x, Limb& y, Limb w) const {
        const Limb twice_p = 2 * field.p;
        if constexpr (D == Direction::forward) {
            const Limb u = below(twice_p, x);
            const Limb v = field.multiply(y, w);
            x = u + v;
            y = u - v + twice_p;
        } else {
            const Limb u = x;
            const Limb v = y;
            x = below(twice_p, u + v);
            y = field.multiply(u - v + twice_p, w);
        }
    }

    template <Direction D>
    VTR_INLINE void run_pass(Limb* x, Index half, Limb w) const {
        for (Index i = 0; i < half; ++i) butterfly<D>(x[i], x[half + i], w);
    }

    // The three levels of a node of eight values, unrolled.
    template <Direction D>
    VTR_INLINE void run_eight(Limb* x, Index node) const {
        unroll<3>([&](int step) VTR_INLINE_LAMBDA {
            const int level = D == Direction::forward ? step : 2 - step;
            const int half = 4 >> level;
            unroll<4>([&](int pair) VTR_INLINE_LAMBDA {
                const int part = pair / half;
                Limb* low = x + 2 * half * part + pair % half;
                butterfly<D>(low[0], low[half], roots[(node << level) + part]);
            });
        });
    }

    // Forward: all splits from a node of n values down. Backward: their transposes in the opposite order,
    // which undoes them but for a factor n and for the order of the values: that becomes 0, n - 1, ..., 1.
    template <Direction D>
    void run(Limb* x, Index n, Index node) const {
        const Transform in_registers = *this;  // a copy that no store into x can seem to change
        if (n == 8) {
            in_registers.run_eight<D>(x, node);
            return;
        }
        if constexpr (D == Direction::forward) in_registers.run_pass<D>(x, n / 2, roots[node]);
        run<D>(x, n / 2, 2 * node);
        run<D>(x + n / 2, n / 2, 2 * node + 1);
        if constexpr (D == Direction::backward) in_registers.run_pass<D>(x, n / 2, roots[node]);
    }

    // x := the transform of the limbs of a. Those beyond n wrap around.
    void transform_limbs(Limb* x, Index n, const Limb* a, Index an) const {
        const Limb p = field.p;
        const Index unwrapped = std::min(an, n);
        for (Index i = 0; i < unwrapped; ++i) x[i] = below(4 * p, a[i]);
        std::fill(x + unwrapped, x + n, 0);
        for (Index i = n; i < an; ++i) x[i - n] = below(2 * p, x[i - n]) + below(2 * p, below(4 * p, a[i]));
        run<Direction::forward>(x, n, 0);
    }

    // x := the cyclic convolution of a and b, in the order 0, n - 1, ..., 1. y is n limbs of scratch.
    void convolve(Limb* x, Limb* y, Index n, const Limb* a, Index an, const Limb* b, Index bn) const {
        find_roots(n);
        transform_limbs(x, n, a, an);
        if (a == b && an == bn) {
            y = x;
        } else {
            transform_limbs(y, n, b, bn);
        }
        const Limb over_n = field.as_factor(field.reciprocal_factor(n));  // a factor for two products
        for (Index i = 0; i < n; ++i) x[i] = field.multiply(x[i], field.reduced_product(y[i], over_n));
        run<Direction::backward>(x, n, 0);
    }
};

// Finds the sum that has the three residues, adds the carry to it, and answers the low limb; the rest is the
// new carry. The sum is d0 + p0 (d1 + p1 d2), with digits that follow from the residues one after the other.
VTR_INLINE Limb next_limb(Limb residue0, Limb residue1, Limb residue2, DoubleLimb& carry) {
    constexpr Field f0 = fields[0];
    constexpr Field f1 = fields[1];
    constexpr Field f2 = fields[2];
    constexpr Limb over_p0_in_f1 = f1.reciprocal_factor(f0.p);
    constexpr Limb over_p0_in_f2 = f2.reciprocal_factor(f0.p);
    constexpr Limb over_p1_in_f2 = f2.reciprocal_factor(f1.p);

    const Limb d0 = below(f0.p, residue0);
    const Limb d1 = f1.reduced_product(residue1 + f1.p - d0, over_p0_in_f1);
    const Limb upper_in_f2 = f2.multiply(residue2 + f2.p - d0, over_p0_in_f2);
    const Limb d2 = f2.reduced_product(upper_in_f2 + f2.p - d1, over_p1_in_f2);

    const DoubleLimb upper = d1 + wide_product(f1.p, d2);
    const DoubleLimb low = wide_product(f0.p, Limb(upper)) + d0 + Limb(carry);
    carry = wide_product(f0.p, high_limb(upper)) + high_limb(low) + high_limb(carry);
    return Limb(low);
}

}  // namespace

void multiply_cyclically(Limb* r, Index n, const Limb* a, Index an, const Limb* b, Index bn) {
    Buffer buffer(4 * n + n / 2);
    if (!buffer) return;
    Limb* residues = buffer.data();  // n for each field
    Limb* scratch = residues + 3 * n;
    Limb* roots = scratch + n;
    for (int f = 0; f < 3; ++f) {
        const Transform transform{fields[f], roots};
        transform.convolve(residues + f * n, scratch, n, a, an, b, bn);
    }

    const Index size = std::min(n, an + bn);
    DoubleLimb carry = 0;
    for (Index i = 0; i < size; ++i) {
        const Index place = (n - i) & (n - 1);
        r[i] = next_limb(residues[place], residues[n + place], residues[2 * n + place], carry);
    }

    // What is carried out at the top comes in at the bottom, since 2^(64 n) is 1.
    const Limb carried_out[] = {Limb(carry), high_limb(carry)};
    const Limb carried_out_again = combine<plus>(r, r, size, carried_out, 2);
    combine_limb<plus>(r, r, size, carried_out_again);
}

}  // namespace vtr::gmp
