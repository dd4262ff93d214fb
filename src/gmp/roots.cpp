// Roots, and the tests for perfect powers. The upper half of a root is the root of the upper half of the
// number. So a root is found from its top bits down, in stages that each double the bits that are known.
#include <cmath>

#include "gmp/divide.hpp"
#include "gmp/number_theory.hpp"

namespace vtr::gmp {
namespace {

// The stages of a root. They are counted down: stage 0 is the whole root, and each stage above it has half as
// many bits, rounded up. The first stage is the one that has no more than `most_first_bits`.
class Stages {
public:
    Stages(View a, uint32_t degree, Index most_first_bits)
        : root_bits_((a.bit_length() + degree - 1) / degree) {
        while (known_bits(first_) > most_first_bits) ++first_;
    }

    int first() const { return first_; }
    Index known_bits(int stage) const { return ((root_bits_ - 1) >> stage) + 1; }
    Index missing_bits(int stage) const { return root_bits_ - known_bits(stage); }

    // What a stage adds to the one before.
    Index new_bits(int stage) const { return known_bits(stage) - known_bits(stage + 1); }

private:
    Index root_bits_;
    int first_ = 0;
};

// For a > 0. The processor's square root has some 52 right bits, in any rounding mode. One step of Newton's
// iteration makes that the root or one more.
Limb limb_square_root(DoubleLimb a) {
    constexpr double largest_in_a_limb = 0x1.fffffffffffffp63;
    const double rounded = double(high_limb(a)) * 0x1p64 + double(Limb(a));
    const Limb estimate = Limb(std::min(std::sqrt(rounded), largest_in_a_limb));
    Limb root = std::min<DoubleLimb>((estimate + a / estimate) / 2, ~Limb{0});
    if (wide_product(root, root) > a) --root;
    return root;
}

// For an a > 0 of one or two limbs.
SquareRoot short_square_root(View a) {
    const DoubleLimb value = joined(a[1], a[0]);
    const Limb root = limb_square_root(value);
    const DoubleLimb remainder = value - wide_product(root, root);
    const Limb remainder_limbs[] = {Limb(remainder), high_limb(remainder)};
    return {Integer(root), Integer(View(remainder_limbs, 2))};
}

// The root of a, which has exactly so many bits, by trying each of them.
Integer root_bit_by_bit(View a, uint32_t degree, Index bits) {
    Integer x = View(1) << (bits - 1);
    for (Index bit = bits - 2; bit >= 0; --bit) {
        Integer larger = x + (View(1) << bit);
        if (power(larger, degree) <= a) x = std::move(larger);
    }
    return x;
}

// From an x that is not below the root of a, Newton's iteration descends to that root and no further.
Integer descend_to_root(View a, uint32_t degree, Integer x) {
    while (true) {
        Integer next = (a / power(x, degree - 1) + x * (degree - 1)) / degree;
        if (next >= x || Attempt::failed()) return x;
        x = std::move(next);
    }
}

// The root of a > 0, rounded down. Newton's iteration doubles the right bits only when there are more of them
// than the degree has, so the first stage goes bit by bit.
Integer floor_root(View a, uint32_t degree) {
    const Stages stages(a, degree, 2 * std::bit_width(degree));
    const auto upper_part = [&](int stage) { return a >> stages.missing_bits(stage) * degree; };

    Integer x = root_bit_by_bit(upper_part(stages.first()), degree, stages.known_bits(stages.first()));
    for (int stage = stages.first() - 1; stage >= 0; --stage) {
        x = descend_to_root(upper_part(stage), degree, (x + 1) << stages.new_bits(stage));
    }
    return x;
}

// For n >= 2.
bool is_prime(Limb n) {
    for (Limb divisor = 2; divisor * divisor <= n; ++divisor) {
        if (n % divisor == 0) return false;
    }
    return true;
}

// Modulo a prime q = 1 + j degree only one residue in `degree` is such a power, and raised to j it gives 1.
// So a few such primes unmask nearly every number that is none.
bool has_residues_of_a_power(View a, uint32_t degree) {
    int primes_left = 4;
    for (Limb q = 1 + Limb{degree}; primes_left > 0; q += degree) {
        if (!is_prime(q)) continue;
        --primes_left;
        const Limb residue = divide_by_limb(nullptr, a.limbs(), a.size(), q);
        if (*modular_power(residue, (q - 1) / degree, q) > 1) return false;
    }
    return true;
}

}  // namespace

// Each stage is one step of the square root as it is taught in school, with a digit of k bits. From the root
// s and the remainder r so far, and the next two digits a1 and a0 of a:
//
//     q, u := the quotient and remainder of (r, a1) by 2 s
//     s := (s, q)
//     r := (u, a0) - q^2
//
// As s had at least k bits, q is at most one too large, which shows in a negative r.
SquareRoot square_root(View a) {
    if (a <= 0) return {Integer(0), Integer(a)};
    if (a.size() <= 2) return short_square_root(a);

    const Stages stages(a, 2, limb_bits);
    const Integer top = a >> 2 * stages.missing_bits(stages.first());
    if (Attempt::failed()) return {};
    auto [s, r] = short_square_root(top);

    for (int stage = stages.first() - 1; stage >= 0; --stage) {
        const Index k = stages.new_bits(stage);
        const Index a0_at = 2 * stages.missing_bits(stage);
        const auto [q, u] = divide((r << k) + bit_field(a, a0_at + k, k), s << 1);
        s = (s << k) + q;
        r = (u << k) + bit_field(a, a0_at, k) - q * q;
        if (r < 0) {
            s = s - 1;
            r = r + (s << 1) + 1;
        }
    }
    return {std::move(s), std::move(r)};
}

Root root(View a, uint32_t degree) {
    if (degree == 0 || (a.negative() && degree % 2 == 0)) return {.value = Integer(0), .is_exact = false};
    if (degree == 1 || a == 0) return {.value = Integer(a), .is_exact = true};
    if (degree == 2) {
        SquareRoot found = square_root(a);
        return {.value = std::move(found.value), .is_exact = found.remainder == 0};
    }

    Integer x = floor_root(abs(a), degree);
    const bool is_exact = power(x, degree) == abs(a);
    if (a.negative()) x = is_exact ? Integer(-x) : -x - 1;
    return {std::move(x), is_exact};
}

bool is_power(View a, uint32_t degree) {
    const bool root_is_cheap = degree == 2 && a.size() <= 2;
    if (!root_is_cheap && !has_residues_of_a_power(a, degree)) return false;
    return root(a, degree).is_exact;
}

bool is_perfect_power(View a) {
    if (abs(a) <= 1) return true;
    const Index highest = std::min<Index>(a.bit_length() - 1, std::numeric_limits<uint32_t>::max());
    for (Index degree = 2; degree <= highest && !Attempt::failed(); ++degree) {
        if (is_prime(degree) && is_power(a, degree)) return true;
    }
    return false;
}

}  // namespace vtr::gmp
