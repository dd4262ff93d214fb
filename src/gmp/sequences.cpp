// Factorials, binomial coefficients, and the numbers of Fibonacci and Lucas. All are arranged so that the
// long products have factors of about equal length, where the fast methods gain most.
#include "gmp/divide.hpp"
#include "gmp/number_theory.hpp"

namespace vtr::gmp {
namespace {

// Up to this length of a product, one factor after the other is faster than a tree.
constexpr Index most_bits_in_a_row = 2048;

// first (first + 1) ... in `count` factors of at most `factor_bits` bits. As many as surely fit are
// multiplied within a limb, and only that limb meets the long product.
Integer product_in_a_row(Limb first, Index count, int factor_bits) {
    const Index factors_a_limb = limb_bits / factor_bits;
    return Integer(limbs_for(count * factor_bits) + 1, [&](Limb* r) {
        r[0] = 1;
        Index size = 1;
        for (Index done = 0; done < count; done += factors_a_limb) {
            const Index end = std::min(done + factors_a_limb, count);
            Limb packed = 1;
            for (Index i = done; i < end; ++i) packed *= first + i;
            multiply_by_limb(r, r, size, packed);
            size += r[size] != 0;
        }
        return View(r, size);
    });
}

// first (first + 1) ... in `count` factors, for first > 0, as a balanced tree of products.
Integer rising_product(View first, uint32_t count) {
    if (count == 0 || Attempt::failed()) return Integer(1);
    if (count == 1) return Integer(first);
    if (first.bit_length() < limb_bits) {
        const int factor_bits = std::bit_width(first[0] + count - 1);
        if (Index{count} * factor_bits <= most_bits_in_a_row) {
            return product_in_a_row(first[0], count, factor_bits);
        }
    }
    const uint32_t half = count / 2;
    return rising_product(first, half) * rising_product(first + half, count - half);
}

// The number of ways to choose k things and leave `others`: (others + 1) ... (others + k) / k!.
Integer choices(View others, uint32_t k) {
    if (others < k) return choices(k, others[0]);
    if (k == 0) return Integer(1);
    if (is_too_long(wide_product(others.bit_length() - 1, k))) return {};
    return rising_product(others + 1, k) / factorial(k);
}

}  // namespace

Integer factorial(uint32_t n) {
    const int least_bits_a_factor = std::bit_width(n / 8);  // on average, as n! > (n / 4)^n
    if (is_too_long(wide_product(n, least_bits_a_factor))) return {};
    return rising_product(1, n);
}

Integer binomial(View n, uint32_t k) {
    if (n.negative()) {
        // The factors n, n - 1, ... are -|n|, -(|n| + 1), ...
        const int sign = k % 2 == 0 ? 1 : -1;
        return choices(abs(n) - 1, k) * sign;
    }
    if (n < k) return Integer(0);
    return choices(n - k, k);
}

// k runs through the leading bits of n. Two squares lead from F(k) and F(k - 1) to the numbers around 2 k:
//
//     F(2k - 1) = F(k)^2 + F(k - 1)^2
//     F(2k + 1) = 4 F(k)^2 - F(k - 1)^2 + 2 (-1)^k
//     F(2k)     = F(2k + 1) - F(2k - 1)
Neighbours fibonacci(uint32_t n) {
    if (is_too_long(n / 3 * 2)) return {};  // each number is 2^0.69 times the one before

    Neighbours at_k{.number = Integer(0), .before = Integer(1)};
    bool k_is_odd = false;
    for (int bit = int(std::bit_width(n)) - 1; bit >= 0; --bit) {
        const Integer square = at_k.number * at_k.number;
        const Integer square_before = at_k.before * at_k.before;
        Integer below = square + square_before;
        Integer above = (square << 2) - square_before + (k_is_odd ? -2 : 2);
        Integer between = above - below;

        k_is_odd = (n >> bit) & 1;
        if (k_is_odd) {
            at_k = {.number = std::move(above), .before = std::move(between)};
        } else {
            at_k = {.number = std::move(between), .before = std::move(below)};
        }
    }
    return at_k;
}

Neighbours lucas(uint32_t n) {
    const Neighbours f = fibonacci(n);
    return {.number = f.number + (f.before << 1), .before = (f.number << 1) - f.before};
}

}  // namespace vtr::gmp
