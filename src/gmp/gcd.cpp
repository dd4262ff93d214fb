// What follows from Euclid's algorithm: common divisors and multiples, cofactors and inverses, and the
// Kronecker symbol. All ride on the one loop of euclid.hpp.
#include <array>

#include "gmp/euclid.hpp"
#include "gmp/number_theory.hpp"

namespace vtr::gmp {
namespace {

// Calls use(gcd(a, b)), unless memory is short. The follower needs no scratch of its own.
template <class F>
void with_gcd(View a, View b, F& follower, std::invocable<View> auto use) {
    with_scratch<2 * ordinary_limbs>(Euclid<F>::room(a, b),
                                     [&](Limb* scratch) { use(Euclid<F>(scratch, a, b, follower).run()); });
}

// Follows each remainder of |a| and |b| with its cofactor: the s for which it is s |a| modulo b. The two
// cofactors have opposite signs, so a step adds their magnitudes; these never exceed |b|, or 1.
class Cofactors : public Follower {
public:
    static Index room(View b) { return 2 * array_size(b); }

    // `scratch` has room(b) limbs.
    Cofactors(Limb* scratch, View b) : magnitudes_{scratch, scratch + array_size(b), 1} {
        std::fill_n(scratch, room(b), 0);
        magnitudes_.x[0] = 1;
    }

    void follow(const Steps& steps) {
        ++magnitudes_.size;
        magnitudes_.apply_matrix<plus>(steps.a, steps.b, steps.c, steps.d);
        first_is_negative_ ^= steps.is_odd;
    }

    void follow(View quotient) {
        const View second = magnitudes_.second();
        with_scratch<ordinary_limbs + 1>(room_for_product(quotient, second), [&](Limb* scratch) {
            const View product = write_product(scratch, quotient, second);
            const View sum = write_sum(magnitudes_.x, magnitudes_.first(), product);
            magnitudes_.size = std::max(magnitudes_.size, sum.size());
        });
        magnitudes_.exchange();
        first_is_negative_ = !first_is_negative_;
    }

    View first() const { return magnitudes_.first().with_sign(first_is_negative_); }

private:
    // With a limb for the carry of a step.
    static Index array_size(View b) { return std::max<Index>(b.size(), 1) + 1; }

    Pair magnitudes_;
    bool first_is_negative_ = false;
};

// Calls use(g, s), where g = gcd(a, b) = s a modulo b and |s| <= max(|b|, 1), unless memory is short.
void with_cofactor(View a, View b, std::invocable<View, View> auto use) {
    const Index remainder_room = Euclid<Cofactors>::room(a, b);
    with_scratch<4 * ordinary_limbs + 2>(remainder_room + Cofactors::room(b), [&](Limb* scratch) {
        Cofactors cofactors(scratch + remainder_room, b);
        const View g = Euclid<Cofactors>(scratch, a, b, cofactors).run();
        if (!Attempt::failed()) use(g, a.negative() ? -cofactors.first() : cofactors.first());
    });
}

// Whether (2 / odd) is -1, and whether (-1 / odd) is, from the low bits of an odd number.
constexpr bool two_is_no_square(Limb odd) { return odd % 8 == 3 || odd % 8 == 5; }
constexpr bool minus_one_is_no_square(Limb odd) { return odd % 4 == 3; }

// What must be known of two remainders, not both even, to follow a Jacobi symbol through Euclid's steps. At
// any time the symbol is (x / y) or (y / x), with an odd number below, or the negative of that.
struct SymbolState {
    unsigned x, y;  // modulo 8
    bool x_is_below;
    bool is_negated;

    // After (x, y) := (y, x - q y). If y is below, that changes the upper number by a multiple of the lower,
    // which leaves the symbol as it is.
    constexpr SymbolState after_step(unsigned q) const {
        const unsigned rest = (x - q * y) % 8;
        SymbolState next{.x = y, .y = rest, .x_is_below = true, .is_negated = is_negated};
        if (!x_is_below) return next;

        if (y % 2 == 1) {
            // The law of reciprocity brings y below first.
            next.is_negated ^= minus_one_is_no_square(x) && minus_one_is_no_square(y);
            return next;
        }

        // An even y stays above, and (y / x) becomes (y / rest). These are equal if 4 divides y. Else y is
        // twice an odd number, and they differ as (2 / x) and the law of reciprocity for that number do.
        next.x_is_below = false;
        if (y % 4 == 2) {
            next.is_negated ^= two_is_no_square(x) != two_is_no_square(rest);
            next.is_negated ^= minus_one_is_no_square(y / 2) && x % 4 != rest % 4;
        }
        return next;
    }

    constexpr uint8_t packed() const { return x | y << 3 | x_is_below << 6 | is_negated << 7; }
    static constexpr SymbolState unpacked(unsigned bits) {
        return {.x = bits % 8, .y = bits / 8 % 8, .x_is_below = (bits & 64) != 0, .is_negated = bits >= 128};
    }
};

// The branches of a step cannot be predicted, so it is looked up: by the packed state and q modulo 8.
constexpr auto symbol_steps = [] {
    std::array<std::array<uint8_t, 8>, 256> table{};
    for (unsigned state = 0; state < 256; ++state) {
        for (unsigned q = 0; q < 8; ++q)
            table[state][q] = SymbolState::unpacked(state).after_step(q).packed();
    }
    return table;
}();

// Follows the symbol (|a| / |b|) for an odd b. If the remainders end as 1 and 0, what is left is (0 / 1) = 1.
class SymbolSign : public Follower {
public:
    SymbolSign(View a, View b) {
        const SymbolState start{
            .x = unsigned(a[0] % 8), .y = unsigned(b[0] % 8), .x_is_below = false, .is_negated = false};
        state_ = start.packed();
    }

    void note_quotient(Limb q) { state_ = symbol_steps[state_][q % 8]; }
    bool is_negative() const { return SymbolState::unpacked(state_).is_negated; }

private:
    unsigned state_;
};

// (|a| / |b|) for an odd b.
int jacobi(View a, View b) {
    SymbolSign sign(a, b);
    bool are_coprime = false;
    with_gcd(a, b, sign, [&](View g) { are_coprime = g == 1; });
    if (!are_coprime) return 0;
    return sign.is_negative() ? -1 : 1;
}

}  // namespace

Integer gcd(View a, View b) {
    Integer result;
    Follower nobody;
    with_gcd(a, b, nobody, [&](View g) { result = Integer(g); });
    return result;
}

Integer lcm(View a, View b) { return abs(a) / gcd(a, b) * abs(b); }

Bezout extended_gcd(View a, View b) {
    Bezout found;
    with_cofactor(a, b, [&](View g, View s) {
        found.g = Integer(g);
        found.s = Integer(s);
    });
    // Only two single limbs keep the cofactors of Euclid's algorithm.
    if (a.size() != 1 || b.size() != 1) {
        const bool a_divides_b = found.g == abs(a);
        found.s = a_divides_b ? Integer(a.sign()) : modulo(found.s, b / found.g);
    }
    found.t = (found.g - found.s * a) / b;
    return found;
}

std::optional<View> write_inverse(Limb* r, View a, View m) {
    std::optional<View> inverse;
    if (abs(m) <= 1) return inverse;
    with_cofactor(a, m, [&](View g, View s) {
        if (g == 1) inverse = write_sum(r, s, s.negative() ? abs(m) : View(0));
    });
    return inverse;
}

// The symbol is multiplicative in both numbers, so their signs and the twos of b are factors of their own.
int kronecker(View a, View b) {
    if (b == 0) return abs(a) == 1;
    if (!a.is_odd() && !b.is_odd()) return 0;

    const Index twos = trailing_zeros(b);
    const Integer odd_part = abs(b) >> twos;
    int symbol = jacobi(a, odd_part);
    if (twos % 2 == 1 && two_is_no_square(a[0])) symbol = -symbol;
    if (a.negative() && minus_one_is_no_square(odd_part.view()[0])) symbol = -symbol;
    if (a.negative() && b.negative()) symbol = -symbol;
    return symbol;
}

}  // namespace vtr::gmp
