// Powers, modular powers, roots, and the numbers that are long products.
#include "gmp/number_theory.hpp"

namespace vtr::gmp {
namespace {

// Residues modulo m, in exactly n limbs each. For an odd m of moderate length they are kept times
// 2^(64 n), Montgomery's form: a product then loses its low limbs, and needs no division.
class Residues {
public:
    explicit Residues(View m) : m_(m), n_(m.size()), montgomery_(m.is_odd() && n_ < 256), product_(2 * n_) {
        if (montgomery_) inverse_ = -inverse_of_limb(m[0]);
    }

    void enter(Limb* r, View x) const { reduce(r, x << (montgomery_ ? n_ * limb_bits : 0)); }

    Integer leave(const Limb* x) {
        Limb* product = product_.data();
        std::fill_n(std::copy_n(x, n_, product), n_, 0);
        return {n_, false, [&](Limb* r) { finish(r); }};
    }

    // r may be a or b.
    void multiply(Limb* r, const Limb* a, const Limb* b) {
        gmp::multiply(product_.data(), a, n_, b, n_);
        finish(r);
    }

private:
    void reduce(Limb* r, View x) const {
        const Integer rest = modulo(x, m_);
        for (Index i = 0; i < n_; ++i) r[i] = rest.view()[i];
    }

    // A multiple of m clears each low limb in turn; its carry waits in the cleared place.
    void finish(Limb* r) {
        Limb* product = product_.data();
        if (!montgomery_) return reduce(r, View(product, 2 * n_));
        for (Index i = 0; i < n_; ++i)
            product[i] = combine_multiple<plus>(product + i, m_.limbs(), n_, product[i] * inverse_);
        if (combine<plus>(r, product + n_, product, n_) || compare(r, m_.limbs(), n_) >= 0)
            combine<minus>(r, r, m_.limbs(), n_);
    }

    View m_;
    Index n_;
    bool montgomery_;
    Limb inverse_ = 0;
    Buffer product_;
};

// The root of a > 0, rounded down. The root of its upper half gives the upper half of the root, from which
// Newton's iteration descends in a step or two. A root too short for that is found bit by bit.
Integer floor_root(View a, uint32_t degree) {
    const Index bits = (a.bit_length() + degree - 1) / degree;
    if (bits <= 2 * Index(std::bit_width(degree))) {
        Integer x = View(1) << (bits - 1);
        for (Index bit = bits - 2; bit >= 0; --bit) {
            if (Integer larger = x + (View(1) << bit); power(larger, degree) <= a) x = std::move(larger);
        }
        return x;
    }
    const Index dropped = bits / 2;
    const Integer upper = a >> dropped * degree;
    if (Attempt::failed()) return {};
    for (Integer x = (floor_root(upper, degree) + 1) << dropped;;) {
        Integer next = (a / power(x, degree - 1) + x * (degree - 1)) / degree;
        if (next >= x || Attempt::failed()) return x;
        x = std::move(next);
    }
}

bool is_prime(Limb n) {
    for (Limb divisor = 2; divisor * divisor <= n; ++divisor) {
        if (n % divisor == 0) return false;
    }
    return true;
}

// first (first + 1) ... in `count` factors, as a balanced tree of products.
Integer rising_product(View first, uint32_t count) {
    if (count <= 1 || Attempt::failed()) return Integer(count == 0 ? View(1) : first);
    return rising_product(first, count / 2) * rising_product(first + count / 2, count - count / 2);
}

// Fails the attempt at once for a result that is known to have more than so many bits and cannot be had.
bool is_too_long(DoubleLimb bits) {
    if (bits > most_limbs * limb_bits) Attempt::fail();
    return Attempt::failed();
}

}  // namespace

Integer power(View base, uint32_t exponent) {
    if (is_too_long(wide_product(std::max<Index>(base.bit_length() - 1, 0), exponent))) return {};
    Integer result(1);
    for (int bit = std::bit_width(exponent) - 1; bit >= 0; --bit) {
        result = result * result;
        if (exponent >> bit & 1) result = result * base;
    }
    return result;
}

// The exponent is read from the top in windows of some bits, each one factor from a table.
std::optional<Integer> modular_power(View base, View exponent, View m) {
    if (m == 0) return Integer();
    if (exponent == 0) return Integer(m != 1);
    if (exponent.negative()) {
        const auto inverse = invert(base, m);
        return inverse ? modular_power(*inverse, -exponent, m) : std::nullopt;
    }

    const Index n = m.size(), window = exponent.bit_length() > 64 ? 4 : 1, factors = 1 << window;
    Residues residues(abs(m));
    Buffer buffer(factors * n);
    if (Attempt::failed()) return std::nullopt;
    const auto factor = [&](Index digit) { return buffer.data() + digit * n; };
    residues.enter(factor(1), base);
    for (Index digit = 2; digit < factors; ++digit)
        residues.multiply(factor(digit), factor(digit - 1), factor(1));

    Limb* result = factor(0);
    Index position = round_down(exponent.bit_length() - 1, window);
    std::copy_n(factor(exponent.bits_from(position)), n, result);
    while ((position -= window) >= 0 && !Attempt::failed()) {
        for (Index i = 0; i < window; ++i) residues.multiply(result, result, result);
        if (const Index digit = exponent.bits_from(position) % factors)
            residues.multiply(result, result, factor(digit));
    }
    return residues.leave(result);
}

Root root(View a, uint32_t degree) {
    if (degree == 0 || (a.negative() && degree % 2 == 0)) return {{}, false};
    if (a == 0 || degree == 1) return {Integer(a), true};
    Integer x = floor_root(abs(a), degree);
    const bool exact = power(x, degree) == abs(a);
    return {a.negative() ? -x - !exact : std::move(x), exact};
}

// Modulo a prime q = 1 + j degree only one residue in `degree` is such a power, so a few of them spare
// nearly every root.
bool is_power(View a, uint32_t degree) {
    int primes = 0;
    for (Limb q = 1 + Limb{degree}; primes < 4; q += degree) {
        if (!is_prime(q)) continue;
        ++primes;
        const auto test = modular_power(divide_by_limb(nullptr, a.limbs(), a.size(), q), (q - 1) / degree, q);
        if (!test || *test > 1) return false;
    }
    return root(a, degree).exact;
}

bool is_perfect_power(View a) {
    if (abs(a) <= 1) return true;
    const Index highest = std::min<Index>(a.bit_length() - 1, std::numeric_limits<uint32_t>::max());
    for (Index degree = 2; degree <= highest && !Attempt::failed(); ++degree) {
        if (is_prime(degree) && is_power(a, degree)) return true;
    }
    return false;
}

// After one factor the squares go first, so that the count doubles with each level.
Removal remove_factors(View a, View factor) {
    if (a == 0 || abs(factor) <= 1) return {Integer(a), 0};
    const Division first = divide(a, factor);
    if (first.remainder != 0) return {Integer(a), 0};
    Removal squares = remove_factors(first.quotient, factor * factor);
    Division last = divide(squares.rest, factor);
    if (last.remainder != 0) return {std::move(squares.rest), 2 * squares.count + 1};
    return {std::move(last.quotient), 2 * squares.count + 2};
}

Integer factorial(uint32_t n) { return rising_product(1, n); }

Integer binomial(View n, uint32_t k) {
    if (n.negative()) return binomial(k - n - 1, k) * (k % 2 ? -1 : 1);
    if (n < k) return {};
    const Integer others = n - k;
    if (others < k) return binomial(n, others.view()[0]);
    if (is_too_long(wide_product(others.view().bit_length() / 2, k))) return {};
    return rising_product(others + 1, k) / factorial(k);
}

// F(2k - 1) = F(k)^2 + F(k - 1)^2 and F(2k + 1) = 4 F(k)^2 - F(k - 1)^2 + 2 (-1)^k.
Neighbours fibonacci(uint32_t n) {
    if (n == 0) return {{}, Integer(1)};
    const auto [number, before] = fibonacci(n / 2);
    const Integer square = number * number, square_before = before * before;
    Integer below = square + square_before, above = (square << 2) - square_before + (n / 2 % 2 ? -2 : 2),
            even = above - below;
    return n % 2 ? Neighbours{std::move(above), std::move(even)}
                 : Neighbours{std::move(even), std::move(below)};
}

Neighbours lucas(uint32_t n) {
    const auto [number, before] = fibonacci(n);
    return {number + (before << 1), (number << 1) - before};
}

}  // namespace vtr::gmp
