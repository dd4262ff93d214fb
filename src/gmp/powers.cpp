// Powers and modular powers, by squaring from the top bit of the exponent down; and the opposite, taking all
// powers of a factor out of a number.
#include <array>

#include "gmp/divide.hpp"
#include "gmp/multiply.hpp"
#include "gmp/number_theory.hpp"

namespace vtr::gmp {
namespace {

// Residues modulo m > 0, in exactly n limbs each. For an odd m of moderate length they are kept times
// 2^(64 n), Montgomery's form: a product then loses its low limbs, and needs no division.
class Residues {
public:
    // All the memory is taken here. If that fails the attempt, the object must not be used.
    explicit Residues(View m)
        : m_(m),
          n_(m.size()),
          is_montgomery_(m.is_odd() && n_ < division_wins_from),
          minus_inverse_(is_montgomery_ ? -inverse_of_limb(m[0]) : 0),
          product_(2 * n_),
          division_scratch_(is_montgomery_ ? 0 : quotient_size(2 * n_, n_) + division_work(2 * n_, n_)) {}

    // r := the residue of x.
    void enter(Limb* r, View x) const {
        const Integer residue = modulo(x << (is_montgomery_ ? n_ * limb_bits : 0), m_);
        for (Index i = 0; i < n_; ++i) r[i] = residue.view()[i];
    }

    // The number from 0 to m - 1 that a residue stands for.
    Integer leave(const Limb* x) {
        std::copy_n(x, n_, product_.data());
        std::fill_n(product_.data() + n_, n_, 0);
        return Integer(n_, [&](Limb* r) {
            reduce_product(r);
            return View(r, n_);
        });
    }

    // r may be a or b.
    void multiply(Limb* r, const Limb* a, const Limb* b) {
        gmp::multiply(product_.data(), a, n_, b, n_);
        reduce_product(r);
    }

private:
    static constexpr Index division_wins_from = 256;

    void reduce_product(Limb* r) {
        if (is_montgomery_) {
            drop_low_limbs(r);
        } else {
            Limb* quotient = division_scratch_.data();
            Limb* work = quotient + quotient_size(2 * n_, n_);
            divide_limbs(quotient, r, product_.data(), 2 * n_, m_.limbs(), n_, work);
        }
    }

    // r := product / 2^(64 n) modulo m. A multiple of m clears each low limb in turn; its carry waits in the
    // cleared place until all are added to the high half.
    void drop_low_limbs(Limb* r) {
        Limb* product = product_.data();
        for (Index i = 0; i < n_; ++i) {
            product[i] = combine_multiple<plus>(product + i, m_.limbs(), n_, product[i] * minus_inverse_);
        }
        const Limb carry = combine<plus>(r, product + n_, product, n_);
        if (carry != 0 || compare(r, m_.limbs(), n_) >= 0) combine<minus>(r, r, m_.limbs(), n_);
    }

    View m_;
    Index n_;
    bool is_montgomery_;
    Limb minus_inverse_;  // -1 / m modulo 2^64
    Buffer product_;
    Buffer division_scratch_;
};

// For an exponent and an m above 0. The exponent is read from the top in digits of some bits, each of which
// picks one factor from a table of the first powers.
Integer windowed_power(View base, View exponent, View m) {
    const Index digit_bits = exponent.size() > 1 ? 4 : 1;
    const Index digit_values = Index{1} << digit_bits;
    Residues residues(m);
    Buffer table(digit_values * m.size());
    if (Attempt::failed()) return {};

    const auto base_to_the = [&](Index digit) { return table.data() + digit * m.size(); };
    residues.enter(base_to_the(1), base);
    for (Index digit = 2; digit < digit_values; ++digit) {
        residues.multiply(base_to_the(digit), base_to_the(digit - 1), base_to_the(1));
    }
    if (Attempt::failed()) return {};

    Limb* result = table.data();  // the digit 0 needs no factor, so its place is free
    const Index top = round_down(exponent.bit_length() - 1, digit_bits);
    std::copy_n(base_to_the(exponent.bits_from(top)), m.size(), result);
    for (Index position = top - digit_bits; position >= 0; position -= digit_bits) {
        for (Index i = 0; i < digit_bits; ++i) residues.multiply(result, result, result);
        const Index digit = exponent.bits_from(position) & (digit_values - 1);
        if (digit != 0) residues.multiply(result, result, base_to_the(digit));
    }
    return residues.leave(result);
}

// For an exponent above 0.
Integer power_by_squaring(View base, uint32_t exponent) {
    Integer result(base);
    for (int bit = int(std::bit_width(exponent)) - 2; bit >= 0; --bit) {
        result = result * result;
        if ((exponent >> bit) & 1) result = result * base;
    }
    return result;
}

}  // namespace

Integer power(View base, uint32_t exponent) {
    if (exponent == 0) return Integer(1);
    if (base == 0 || is_too_long(wide_product(base.bit_length() - 1, exponent))) return {};
    if (base.is_odd()) return power_by_squaring(base, exponent);

    // The twos of the base would only fill the products with zeros.
    const Index twos = trailing_zeros(base);
    return power_by_squaring(base >> twos, exponent) << twos * exponent;
}

std::optional<Integer> modular_power(View base, View exponent, View m) {
    if (exponent == 0) return Integer(m == 1 ? 0 : 1);
    if (m == 0) return Integer(0);
    if (!exponent.negative()) return windowed_power(base, exponent, abs(m));

    const Integer inverse(room_for_inverse(m),
                          [&](Limb* r) { return write_inverse(r, base, m).value_or(0); });
    if (inverse == 0) return std::nullopt;
    return windowed_power(inverse, -exponent, abs(m));
}

// f, f^2, f^4, ... are taken out for as long as each divides what is left. Fewer factors then remain than the
// next power has, and the same powers, from the largest down, find the bits of their number.
Removal remove_factors(View a, View factor) {
    Removal removal{.rest = Integer(a), .count = 0};
    if (a == 0 || abs(factor) <= 1) return removal;

    std::array<Integer, 40> powers;  // f^(2^level); no number has 2^37 bits
    const auto take_out = [&](int level) {
        Division division = divide(removal.rest, powers[level]);
        if (division.remainder != 0 || Attempt::failed()) return false;
        removal.rest = std::move(division.quotient);
        removal.count += Index{1} << level;
        return true;
    };

    int level = 0;
    powers[0] = Integer(factor);
    while (take_out(level)) {
        powers[level + 1] = powers[level] * powers[level];
        ++level;
    }
    for (--level; level >= 0; --level) take_out(level);
    return removal;
}

}  // namespace vtr::gmp
