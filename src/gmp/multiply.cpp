// Products, by the method that is fastest for the length of the shorter factor: rows of multiples, then
// Karatsuba's three half products, Toom's five thirds, and a transform. The first two need no memory.
#include "gmp/integer.hpp"
#include "gmp/transform.hpp"

namespace vtr::gmp {
namespace {

// The lengths from which each method wins, in limbs.
constexpr Index squaring_from = 10, karatsuba_from = 28, toom_from = 300, transform_from = 3000;

void multiply_by_rows(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    std::fill_n(r, an, 0);
    for (Index j = 0; j < bn; ++j) r[an + j] = combine_multiple<plus>(r + j, a, an, b[j]);
}

// Each product of two different limbs is formed once and doubled.
void square_by_rows(Limb* r, const Limb* a, Index n) {
    std::fill_n(r, n, 0);
    for (Index j = 0; j < n; ++j)
        r[n + j] = combine_multiple<plus>(r + 2 * j + 1, a + j + 1, n - j - 1, a[j]);
    Limb squares[2 * karatsuba_from];
    for (Index j = 0; j < n; ++j) {
        const DoubleLimb square = wide_product(a[j], a[j]);
        squares[2 * j] = square, squares[2 * j + 1] = high_limb(square);
    }
    combine<plus>(r, r, r, 2 * n);
    combine<plus>(r, r, squares, 2 * n);
}

// r := |low - high| for the parts of x below and from limb `half`; answers whether low is the smaller.
bool difference_of_halves(Limb* r, const Limb* x, Index n, Index half) {
    const View low(x, half), high(x + half, n - half);
    const bool smaller = low < high;
    std::fill_n(r, half, 0);
    const View from = smaller ? high : low, taken = smaller ? low : high;
    combine<minus>(r, from.limbs(), from.size(), taken.limbs(), taken.size());
    return smaller;
}

// a0 b1 + a1 b0 = a0 b0 + a1 b1 - (a0 - a1)(b0 - b1). `scratch` has 2 n limbs and two for each halving.
void multiply_by_halves(Limb* r, const Limb* a, const Limb* b, Index n, Limb* scratch) {
    if (n < karatsuba_from)
        return a == b && n >= squaring_from ? square_by_rows(r, a, n) : multiply_by_rows(r, a, n, b, n);
    const Index half = (n + 1) / 2, rest = n - half;
    Limb *middle = scratch, *deeper = scratch + 2 * half, *b_difference = a == b ? r : r + half;

    const bool a_negative = difference_of_halves(r, a, n, half);
    const bool negative = a != b && a_negative != difference_of_halves(b_difference, b, n, half);
    multiply_by_halves(middle, r, b_difference, half, deeper);
    multiply_by_halves(r, a, b, half, deeper);
    multiply_by_halves(r + 2 * half, a + half, b + half, rest, deeper);

    Limb carry =
        negative ? combine<plus>(middle, r, middle, 2 * half) : -combine<minus>(middle, r, middle, 2 * half);
    carry += combine<plus>(middle, middle, 2 * half, r + 2 * half, 2 * rest);
    carry += combine<plus>(r + half, r + half, middle, 2 * half);
    combine_limb<plus>(r + 3 * half, r + 3 * half, 2 * n - 3 * half, carry);
}

// r += value 2^(64 offset), which fits its n limbs.
void add_at(Limb* r, Index n, Index offset, View value) {
    if (value.size() > 0) combine<plus>(r + offset, r + offset, n - offset, value.limbs(), value.size());
}

// A number as a polynomial of degree 2 in 2^(64 third), by its values at five points.
struct Thirds {
    View at_zero, at_infinity;
    Integer at_one, at_minus_one, at_two;

    Thirds(const Limb* x, Index n, Index third)
        : at_zero(x, third), at_infinity(x + 2 * third, n - 2 * third) {
        const View middle(x + third, third);
        const Integer ends = at_zero + at_infinity;
        at_one = ends + middle, at_minus_one = ends - middle;
        at_two = ((at_one + at_infinity) << 1) - at_zero;
    }
};

// For a multiple of 3. Each limb follows from the lowest of what is left.
Integer third_of(View x) {
    return {x.size(), x.negative(), [&](Limb* r) {
                Limb borrow = 0;
                for (Index i = 0; i < x.size(); ++i) {
                    borrow = overflows<minus>(x[i], borrow, r + i);
                    r[i] *= inverse_of_limb(3);
                    borrow += high_limb(wide_product(r[i], 3));
                }
            }};
}

// The product of two such polynomials has five coefficients, which its five values determine.
void multiply_by_thirds(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    const Index third = (an + 2) / 3;
    const Thirds x(a, an, third), other(b, bn, third), &y = a == b && an == bn ? x : other;
    const Integer c0 = x.at_zero * y.at_zero, c4 = x.at_infinity * y.at_infinity;
    const Integer v1 = x.at_one * y.at_one, v_1 = x.at_minus_one * y.at_minus_one, v2 = x.at_two * y.at_two;

    const Integer odd = (v1 - v_1) >> 1, all_but_c0 = v1 - c0;
    const Integer c3 = ((third_of(v2 - v_1) - all_but_c0) >> 1) - (c4 << 1);
    const Integer c2 = all_but_c0 - odd - c4, c1 = odd - c3;
    if (Attempt::failed()) return;

    std::fill_n(r, an + bn, 0);
    Index offset = 0;
    for (const Integer* c : {&c0, &c1, &c2, &c3, &c4})
        add_at(r, an + bn, std::exchange(offset, offset + third), *c);
}

// The longer factor in pieces of the length of the shorter.
void multiply_by_pieces(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    Buffer product(2 * bn);
    if (!product) return;
    multiply(r, a, bn, b, bn);
    for (Index i = bn; i < an; i += bn) {
        const Index size = std::min(bn, an - i);
        multiply(product.data(), a + i, size, b, bn);
        combine<plus>(r + i, product.data(), size + bn, r + i, bn);
    }
}

[[gnu::noinline]] void multiply_on_stack(Limb* r, const Limb* a, const Limb* b, Index n) {
    Limb scratch[2 * toom_from + 32];
    multiply_by_halves(r, a, b, n, scratch);
}

}  // namespace

void multiply(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    if (an < bn) std::swap(a, b), std::swap(an, bn);
    if (an == bn && bn < toom_from) return multiply_on_stack(r, a, b, bn);
    if (bn < karatsuba_from) return multiply_by_rows(r, a, an, b, bn);

    const Attempt attempt;
    if (bn >= transform_from && an <= 8 * bn) {
        multiply_by_transform(r, a, an, b, bn);
    } else if (bn >= toom_from && bn > (an + 2) / 3 * 2) {
        multiply_by_thirds(r, a, an, b, bn);
    } else {
        multiply_by_pieces(r, a, an, b, bn);
    }
    if (Attempt::failed()) multiply_by_rows(r, a, an, b, bn);
}

}  // namespace vtr::gmp
