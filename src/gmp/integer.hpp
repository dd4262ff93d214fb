// Integers as values, so that the algorithms above the limbs read like their formulas. A View looks at a
// number that lies elsewhere; an Integer owns its limbs.
#pragma once

#include <compare>
#include <concepts>

#include "gmp/memory.hpp"

namespace vtr::gmp {

// Never has a zero limb on top, and zero is never negative.
class View {
public:
    View(const Limb* limbs, Index size, bool negative = false)
        : limbs_(limbs), size_(trimmed(limbs, size)), negative_(negative && size_ > 0) {}
    View(const vtr_mpz* r) : View(r->limbs, std::abs(Index{r->size}), r->size < 0) {}
    template <std::integral Word>
    View(Word value)
        : word_(std::cmp_less(+value, 0) ? -Limb(value) : value),
          size_(value != 0),
          negative_(std::cmp_less(+value, 0)) {}

    // A word lies in the view itself, so this pointer lives no longer than the view.
    const Limb* limbs() const { return limbs_ ? limbs_ : &word_; }
    Index size() const { return size_; }
    bool negative() const { return negative_; }

    // Of the magnitude, which goes on with zeros.
    Limb operator[](Index i) const { return i < size_ ? limbs()[i] : 0; }
    Limb bits_from(Index position) const {
        const Index i = position / limb_bits;
        return (DoubleLimb{(*this)[i + 1]} << limb_bits | (*this)[i]) >> position % limb_bits;
    }
    Index bit_length() const {
        return size_ == 0 ? 0 : (size_ - 1) * limb_bits + std::bit_width((*this)[size_ - 1]);
    }

    int sign() const { return negative_ ? -1 : size_ > 0; }
    bool is_odd() const { return (*this)[0] & 1; }
    View with_sign(bool negative) const {
        View other = *this;
        other.negative_ = negative && size_ > 0;
        return other;
    }

private:
    const Limb* limbs_ = nullptr;
    Limb word_ = 0;
    Index size_;
    bool negative_;
};

class Integer {
public:
    Integer() = default;
    explicit Integer(View value)
        : Integer(value.size(), value.negative(),
                  [&](Limb* r) { std::copy_n(value.limbs(), value.size(), r); }) {}

    // fill(limbs) writes all `size` limbs of the magnitude.
    Integer(Index size, bool negative, auto fill) {
        if (size > most_limbs) Attempt::fail();
        if (size > most_limbs || !(buffer_ = Buffer(size))) return;
        fill(buffer_.data());
        size_ = trimmed(buffer_.data(), size), negative_ = negative;
    }

    View view() const { return {buffer_.data(), size_, negative_}; }
    operator View() const { return view(); }

private:
    Buffer buffer_;
    Index size_ = 0;
    bool negative_ = false;
};

inline View operator-(View a) { return a.with_sign(!a.negative()); }
inline View abs(View a) { return a.with_sign(false); }

inline int compare(View a, View b) {
    if (a.sign() != b.sign()) return a.sign() < b.sign() ? -1 : 1;
    return a.sign() *
           (a.size() != b.size() ? a.size() < b.size() ? -1 : 1 : compare(a.limbs(), b.limbs(), a.size()));
}
inline std::strong_ordering operator<=>(View a, View b) { return compare(a, b) <=> 0; }
inline bool operator==(View a, View b) { return compare(a, b) == 0; }

// These write as many limbs as the function before each says; r may be where an operand lies. The sum
// answers whether it is negative.
inline Index size_of_sum(View a, View b) { return std::max(a.size(), b.size()) + 1; }
bool write_sum(Limb* r, View a, View b);
inline Index size_of_shifted(View a, Index bits) { return a.size() + limbs_for(bits); }
void write_shifted(Limb* r, View a, Index bits);

// r := a b in an + bn limbs, apart from a and b. It cannot fail.
void multiply(Limb* r, const Limb* a, Index an, const Limb* b, Index bn);

Integer operator+(View a, View b);
inline Integer operator-(View a, View b) { return a + -b; }
Integer operator*(View a, View b);

// Shifts and masks act on the magnitude and keep the sign.
Integer operator<<(View a, Index bits);
Integer operator>>(View a, Index bits);
Integer low_bits(View a, Index bits);

enum class Rounding { truncated, ceiling, floor };

struct Division {
    Integer quotient, remainder;
};

// Both are zero for a divisor of zero.
Division divide(View n, View d, Rounding rounding = Rounding::truncated);
inline Integer operator/(View n, View d) { return divide(n, d).quotient; }

// From 0 to |d| - 1.
inline Integer modulo(View n, View d) { return divide(n, abs(d), Rounding::floor).remainder; }

// Division by 2^bits.
Integer shifted_quotient(View n, Index bits, Rounding rounding);
Integer shifted_remainder(View n, Index bits, Rounding rounding);

inline constexpr Index nowhere = std::numeric_limits<Index>::max();

// The first position from `from` on at which the magnitude has this bit.
Index find_bit(View a, bool bit, Index from = 0);

}  // namespace vtr::gmp
