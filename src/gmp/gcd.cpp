// Euclid's algorithm in Lehmer's form, and what follows from it.
#include "gmp/number_theory.hpp"

namespace vtr::gmp {
namespace {

// Two neighbouring remainders, or their cofactors.
struct Pair {
    Integer x, y;

    void step(View quotient) { x = std::exchange(y, x - quotient * y); }
};

// Some steps of Euclid's algorithm as a matrix: (x, y) becomes (a x + b y, c x + d y).
struct Steps {
    int64_t a = 1, b = 0, c = 0, d = 1;

    // Those whose quotients the leading bits of x >= y settle, whatever bits follow.
    static Steps foreseen(View x, View y) {
        const Index dropped = std::max<Index>(x.bit_length() - 62, 0);
        int64_t u = x.bits_from(dropped), v = y.bits_from(dropped);
        Steps s;
        while (dropped == 0
                   ? v != 0
                   : v + s.c != 0 && v + s.d != 0 && (u + s.a) / (v + s.c) == (u + s.b) / (v + s.d)) {
            const int64_t q = u / v;
            s = {s.c, s.d, s.a - q * s.c, s.b - q * s.d};
            u = std::exchange(v, u - q * v);
        }
        return s;
    }

    void apply(Pair& p) const { p = {p.x * a + p.y * b, p.x * c + p.y * d}; }
};

// gcd(a, b). `cofactors`, if given, ends with an x for which x |a| = gcd modulo b.
Integer euclid(View a, View b, Pair* cofactors) {
    Pair p{Integer(abs(a)), Integer(abs(b))};
    if (cofactors) *cofactors = {Integer(1), {}};
    while (p.y != 0 && !Attempt::failed()) {
        const Steps steps = p.x >= p.y ? Steps::foreseen(p.x, p.y) : Steps{};
        if (steps.b != 0) {
            steps.apply(p);
            if (cofactors) steps.apply(*cofactors);
        } else {
            auto [quotient, remainder] = divide(p.x, p.y);
            p = {std::move(p.y), std::move(remainder)};
            if (cofactors) cofactors->step(quotient);
        }
    }
    return std::move(p.x);
}

}  // namespace

Integer gcd(View a, View b) { return euclid(a, b, nullptr); }

Integer lcm(View a, View b) { return abs(a) / gcd(a, b) * abs(b); }

// Two single limbs get the cofactors of Euclid's algorithm. Longer numbers get the least s >= 0, unless a
// divides b.
Bezout extended_gcd(View a, View b) {
    Pair cofactors;
    Integer g = euclid(a, b, &cofactors), s = cofactors.x * a.sign();
    if (a.size() != 1 || b.size() != 1) s = g == abs(a) ? Integer(a.sign()) : modulo(s, b / g);
    Integer t = (g - s * a) / b;
    return {std::move(g), std::move(s), std::move(t)};
}

std::optional<Integer> invert(View a, View m) {
    Pair cofactors;
    if (abs(m) <= 1 || euclid(modulo(a, m), m, &cofactors) != 1) return std::nullopt;
    return modulo(cofactors.x, m);
}

int kronecker(View a, View b) {
    if (b == 0) return abs(a) == 1;
    if (!a.is_odd() && !b.is_odd()) return 0;

    bool flips = a.negative() && b.negative();
    // (2 / odd) is -1 for the residues 3 and 5 modulo 8.
    const auto odd_part = [&](View x, View odd) {
        const Index twos = find_bit(x, 1);
        flips ^= twos % 2 == 1 && (odd[0] % 8 == 3 || odd[0] % 8 == 5);
        return abs(x) >> twos;
    };
    Integer lower = odd_part(b, a), upper = modulo(a, lower);
    while (upper != 0) {
        upper = odd_part(upper, lower);
        flips ^= upper.view()[0] % 4 == 3 && lower.view()[0] % 4 == 3;
        lower = modulo(lower, upper);
        std::swap(upper, lower);
    }
    return lower != 1 ? 0 : flips ? -1 : 1;
}

}  // namespace vtr::gmp
