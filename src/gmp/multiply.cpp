// Products, by the method that is fastest for the length of the shorter factor: rows of multiples as in
// school, Karatsuba's three half products, Toom's five thirds, or a transform. A much longer factor is cut
// into pieces that suit the method. Only the last two methods take memory from the hooks.
//
// Below, B is 2^64, and a is the longer factor wherever the lengths differ.
#include "gmp/multiply.hpp"

#include "gmp/integer.hpp"
#include "gmp/transform.hpp"

namespace vtr::gmp {
namespace {

// The lengths of the shorter factor from which each method wins, in limbs.
constexpr Index squaring_from = 10;
constexpr Index karatsuba_from = 28;
constexpr Index toom_from = 300;
constexpr Index transform_from = 1000;

// The transform also needs a product of this length.
constexpr Index transformed_product_from = 7400;

// As `multiply`, but without the memory for the best method the attempt fails.
void try_to_multiply(Limb* r, const Limb* a, Index an, const Limb* b, Index bn);

// r += value B^offset, for a sum that fits the n limbs of r.
void add_at(Limb* r, Index n, Index offset, View value) {
    if (value.size() > 0) combine<plus>(r + offset, r + offset, n - offset, value.limbs(), value.size());
}

// Each product of two different limbs is formed once and doubled. For n < karatsuba_from.
void square_by_rows(Limb* r, const Limb* a, Index n) {
    std::fill_n(r, n, 0);
    for (Index j = 0; j < n; ++j) {
        r[n + j] = combine_multiple<plus>(r + 2 * j + 1, a + j + 1, n - j - 1, a[j]);
    }
    Limb squares[2 * karatsuba_from];
    for (Index j = 0; j < n; ++j) {
        const DoubleLimb square = wide_product(a[j], a[j]);
        squares[2 * j] = Limb(square);
        squares[2 * j + 1] = high_limb(square);
    }
    combine<plus>(r, r, r, 2 * n);
    combine<plus>(r, r, squares, 2 * n);
}

// One multiple of a for each limb of b. For bn < karatsuba_from.
void multiply_by_rows(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    if (a == b && an == bn && an >= squaring_from) {
        square_by_rows(r, a, an);
        return;
    }
    std::fill_n(r, an, 0);
    for (Index j = 0; j < bn; ++j) r[an + j] = combine_multiple<plus>(r + j, a, an, b[j]);
}

// r := |x0 - x1| in `half` limbs, where x = x0 + x1 B^half. Answers whether x0 - x1 is negative.
bool write_difference_of_halves(Limb* r, const Limb* x, Index n, Index half) {
    View larger(x, half);
    View smaller(x + half, n - half);
    const bool negative = compare_magnitudes(larger, smaller) < 0;
    if (negative) std::swap(larger, smaller);
    combine<minus>(r, larger.limbs(), larger.size(), smaller.limbs(), smaller.size());
    std::fill(r + larger.size(), r + half, 0);
    return negative;
}

// n limbs and one more for the first halving, half of that for the second, and so on.
constexpr Index scratch_for_halves(Index n) { return 2 * n + 32; }

// Karatsuba's method for two factors of n limbs. With a = a0 + a1 B^half, and b likewise, the middle term
// of the product needs only one product more than the outer two:
//
//     a0 b1 + a1 b0 = a0 b0 + a1 b1 - (a0 - a1) (b0 - b1)
void multiply_by_halves(Limb* r, const Limb* a, const Limb* b, Index n, Limb* scratch) {
    if (n < karatsuba_from) {
        multiply_by_rows(r, a, n, b, n);
        return;
    }
    const Index half = (n + 1) / 2;
    const Index rest = n - half;
    Limb* middle = scratch;
    Limb* deeper_scratch = scratch + 2 * half;

    // The differences borrow the place of the result. Those of a square are one and the same.
    Limb* a_difference = r;
    Limb* b_difference = a == b ? r : r + half;
    const bool a_negative = write_difference_of_halves(a_difference, a, n, half);
    const bool b_negative = a == b ? a_negative : write_difference_of_halves(b_difference, b, n, half);
    multiply_by_halves(middle, a_difference, b_difference, half, deeper_scratch);

    Limb* low = r;
    Limb* high = r + 2 * half;
    multiply_by_halves(low, a, b, half, deeper_scratch);
    multiply_by_halves(high, a + half, b + half, rest, deeper_scratch);

    // The carry may be -1 for a moment, but the whole middle term is never negative.
    Limb carry = 0;
    if (a_negative == b_negative) {
        carry -= combine<minus>(middle, low, middle, 2 * half);
    } else {
        carry += combine<plus>(middle, low, middle, 2 * half);
    }
    carry += combine<plus>(middle, middle, 2 * half, high, 2 * rest);
    carry += combine<plus>(r + half, r + half, middle, 2 * half);
    combine_limb<plus>(r + 3 * half, r + 3 * half, 2 * n - 3 * half, carry);
}

// A number as the polynomial x0 + x1 t + x2 t^2 in t = B^third, by its values at five points.
struct Thirds {
    View at_zero;
    View at_infinity;  // stands for the leading coefficient
    Integer at_one, at_minus_one, at_two;

    Thirds(const Limb* x, Index n, Index third)
        : at_zero(x, third), at_infinity(x + 2 * third, n - 2 * third) {
        const View middle(x + third, third);
        const Integer ends = at_zero + at_infinity;
        at_one = ends + middle;
        at_minus_one = ends - middle;
        at_two = ((at_one + at_infinity) << 1) - at_zero;
    }
};

// x / 3 for a multiple of 3. Each limb of it follows from the lowest limb of what is left of x.
Integer third_of(View x) {
    return Integer(x.size(), [&](Limb* r) {
        Limb borrow = 0;
        for (Index i = 0; i < x.size(); ++i) {
            borrow = overflows<minus>(x[i], borrow, r + i);
            r[i] *= inverse_of_limb(3);
            borrow += high_limb(wide_product(r[i], 3));
        }
        return View(r, x.size(), x.negative());
    });
}

constexpr Index third_of_length(Index n) { return (n + 2) / 3; }

// Toom's method, for a b that reaches into the top third of a. The product of two such polynomials has five
// coefficients c0 to c4, which its five values determine.
void multiply_by_thirds(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    const Index third = third_of_length(an);
    const Thirds x(a, an, third);
    const Thirds thirds_of_b(b, bn, third);
    const Thirds& y = a == b && an == bn ? x : thirds_of_b;  // so that the five products are squares too

    const Integer c0 = x.at_zero * y.at_zero;
    const Integer c4 = x.at_infinity * y.at_infinity;
    const Integer at_one = x.at_one * y.at_one;
    const Integer at_minus_one = x.at_minus_one * y.at_minus_one;
    const Integer at_two = x.at_two * y.at_two;

    const Integer c1_and_c3 = (at_one - at_minus_one) >> 1;
    const Integer c1_to_c4 = at_one - c0;
    const Integer c3 = ((third_of(at_two - at_minus_one) - c1_to_c4) >> 1) - (c4 << 1);
    const Integer c2 = c1_to_c4 - c1_and_c3 - c4;
    const Integer c1 = c1_and_c3 - c3;
    if (Attempt::failed()) return;

    std::fill_n(r, an + bn, 0);
    const Integer* coefficients[] = {&c0, &c1, &c2, &c3, &c4};
    for (int i = 0; i < 5; ++i) add_at(r, an + bn, i * third, *coefficients[i]);
}

// A transform of length n, a power of two, gives the product P modulo B^n - 1. That is P itself if n is the
// next power of two above its length, but then one limb more can double the time. So a product that exceeds a
// power of two n by only e limbs is wrapped around:
//
//     P = wrapped + k (B^n - 1),   so   k = wrapped - P modulo B^e,
//
// and the low e limbs of P come from a short product of the low limbs of the factors.
void multiply_by_transform(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    const Index n = std::bit_floor(size_t(an + bn - 1));
    const Index excess = an + bn - n;
    if (excess > n / 2) {
        multiply_cyclically(r, 2 * n, a, an, b, bn);
        return;
    }
    Limb* k = r + n;
    try_to_multiply(r, a, excess, b, std::min(excess, bn));
    if (Attempt::failed()) return;
    std::copy_n(r, excess, k);

    multiply_cyclically(r, n, a, an, b, bn);
    if (Attempt::failed()) return;
    combine<minus>(k, r, k, excess);
    combine<minus>(r, r, n + excess, k, excess);
}

// b times each piece of a, from the lowest up. The product of a piece is written over the top bn limbs of
// what is there, which are saved and added back. The piece of odd length comes first, because it may be cut
// into pieces again, and no scratch is held yet.
void multiply_by_pieces(Limb* r, const Limb* a, Index an, const Limb* b, Index bn, Index piece) {
    const Index first_piece = (an - 1) % piece + 1;
    try_to_multiply(r, a, first_piece, b, bn);
    with_scratch<toom_from>(bn, [&](Limb* saved) {
        for (Index done = first_piece; done < an && !Attempt::failed(); done += piece) {
            std::copy_n(r + done, bn, saved);
            try_to_multiply(r + done, a + done, piece, b, bn);
            combine<plus>(r + done, r + done, piece + bn, saved, bn);
        }
    });
}

void try_to_multiply(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    if (an < bn) {
        std::swap(a, b);
        std::swap(an, bn);
    }
    if (bn < karatsuba_from) {
        multiply_by_rows(r, a, an, b, bn);
    } else if (an == bn && bn < toom_from) {
        with_scratch<scratch_for_halves(toom_from)>(
            scratch_for_halves(bn), [&](Limb* scratch) { multiply_by_halves(r, a, b, bn, scratch); });
    } else if (bn >= transform_from && an + bn >= transformed_product_from) {
        // In a shorter transform b would take too much of the room; a longer one only has more passes.
        const Index best_length = std::bit_ceil(size_t(std::max(4 * bn, transformed_product_from)));
        if (an <= best_length) {
            multiply_by_transform(r, a, an, b, bn);
        } else {
            multiply_by_pieces(r, a, an, b, bn, best_length - bn);
        }
    } else if (bn >= toom_from && bn > 2 * third_of_length(an)) {
        multiply_by_thirds(r, a, an, b, bn);
    } else {
        multiply_by_pieces(r, a, an, b, bn, bn);
    }
}

// r += a b, for a sum that fits the n limbs of r. Answers false, and leaves r alone, if memory is short.
bool try_to_add_product(Limb* r, Index n, const Limb* a, Index an, const Limb* b, Index bn) {
    const Attempt attempt;
    with_scratch<ordinary_limbs>(an + bn, [&](Limb* product) {
        try_to_multiply(product, a, an, b, bn);
        if (!Attempt::failed()) add_at(r, n, 0, View(product, an + bn));
    });
    return !Attempt::failed();
}

// r += a b, for a product that is too long for the memory: the longer factor is cut in two until the parts
// succeed, at the latest when they fit the stack. No memory is held on the way down, so each part has all
// that there is.
void add_product_in_parts(Limb* r, Index n, const Limb* a, Index an, const Limb* b, Index bn) {
    if (an < bn) {
        std::swap(a, b);
        std::swap(an, bn);
    }
    const auto add_part = [&](Index from, Index size) {
        if (try_to_add_product(r + from, n - from, a + from, size, b, bn)) return;
        add_product_in_parts(r + from, n - from, a + from, size, b, bn);
    };
    add_part(0, an / 2);
    add_part(an / 2, an - an / 2);
}

}  // namespace

void multiply(Limb* r, const Limb* a, Index an, const Limb* b, Index bn) {
    if (an < karatsuba_from && bn <= an) {  // the most frequent call of all
        multiply_by_rows(r, a, an, b, bn);
        return;
    }
    const Attempt attempt;
    try_to_multiply(r, a, an, b, bn);
    if (Attempt::failed()) {
        std::fill_n(r, an + bn, 0);
        add_product_in_parts(r, an + bn, a, an, b, bn);
    }
}

}  // namespace vtr::gmp
