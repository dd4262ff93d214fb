// Integers as values, so that the algorithms above the limbs read like their formulas. A View looks at a
// number that lies elsewhere: in a record, in an array, or in a machine word. An Integer owns its limbs.
//
// Operations come in two forms. The operator makes a new Integer. The function `write_...` beneath it puts
// the limbs where the caller says, and answers a View of them; records and scratch are filled that way. The
// cheapest of them are inlined, or take references, because a copy of a View costs more than a short sum.
#pragma once

#include <compare>
#include <concepts>

#include "gmp/memory.hpp"
#include "gmp/multiply.hpp"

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
    int sign() const { return negative_ ? -1 : size_ > 0; }

    // These see the magnitude, which goes on with zeros.
    Limb operator[](Index i) const { return i < size_ ? limbs()[i] : 0; }
    bool is_odd() const { return (*this)[0] & 1; }
    Index bit_length() const {
        if (size_ == 0) return 0;
        return (size_ - 1) * limb_bits + std::bit_width((*this)[size_ - 1]);
    }
    // The 64 bits from a position on.
    Limb bits_from(Index position) const {
        const Index i = position / limb_bits;
        return joined((*this)[i + 1], (*this)[i]) >> position % limb_bits;
    }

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
        : Integer(value.size(), [&](Limb* r) {
              std::copy_n(value.limbs(), value.size(), r);
              return value;
          }) {}

    // write(r) puts a number at the start of `room` limbs and answers a View of it. Without memory it is not
    // called, and the Integer is zero.
    Integer(Index room, std::invocable<Limb*> auto write) : buffer_(room <= most_limbs ? room : 0) {
        if (room > most_limbs || !buffer_) {
            Attempt::fail();
            return;
        }
        const View written = write(buffer_.data());
        size_ = written.size();
        negative_ = written.negative();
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

// The signs of |a| - |b| and of a - b.
inline int compare_magnitudes(View a, View b) {
    if (a.size() != b.size()) return a.size() < b.size() ? -1 : 1;
    return compare(a.limbs(), b.limbs(), a.size());
}
inline int compare(View a, View b) {
    if (a.sign() != b.sign()) return a.sign() < b.sign() ? -1 : 1;
    return a.sign() * compare_magnitudes(a, b);
}
inline std::strong_ordering operator<=>(View a, View b) { return compare(a, b) <=> 0; }
inline bool operator==(View a, View b) { return compare(a, b) == 0; }

// r may be where a or b lies. Added onto its own limbs, a long number is touched only as far as a carry runs.
inline Index room_for_sum(View a, View b) { return std::max(a.size(), b.size()) + 1; }
VTR_INLINE View write_sum(Limb* r, View a, View b) {
    if (a.negative() == b.negative()) {
        if (a.size() < b.size()) std::swap(a, b);
        r[a.size()] = combine<plus>(r, a.limbs(), a.size(), b.limbs(), b.size());
        return {r, a.size() + 1, a.negative()};
    }
    if (compare_magnitudes(a, b) < 0) std::swap(a, b);
    combine<minus>(r, a.limbs(), a.size(), b.limbs(), b.size());
    return {r, a.size(), a.negative()};
}
Integer operator+(View a, View b);
inline Integer operator-(View a, View b) { return a + -b; }

// r may be where a or b lies only if one of them has a single limb.
inline Index room_for_product(const View& a, const View& b) { return a.size() + b.size(); }
VTR_INLINE View write_product(Limb* r, const View& a, const View& b) {
    if (a.size() == 0 || b.size() == 0) return 0;
    if (b.size() == 1) {
        multiply_by_limb(r, a.limbs(), a.size(), b[0]);
    } else if (a.size() == 1) {
        multiply_by_limb(r, b.limbs(), b.size(), a[0]);
    } else {
        multiply(r, a.limbs(), a.size(), b.limbs(), b.size());
    }
    return {r, room_for_product(a, b), a.negative() != b.negative()};
}
Integer operator*(View a, View b);

// Shifts and masks act on the magnitude and keep the sign. r may be where a lies.
inline Index room_for_shifted(View a, Index bits) { return a.size() == 0 ? 0 : a.size() + limbs_for(bits); }
View write_shifted(Limb* r, View a, Index bits);
Integer operator<<(View a, Index bits);
Integer operator>>(View a, Index bits);

// The `count` bits from position `from` on, as a number.
Integer bit_field(View a, Index from, Index count);

enum class Bit { zero, one };
inline constexpr Index nowhere = std::numeric_limits<Index>::max();

// The first position from `from` on at which the magnitude has this bit, or `nowhere`.
Index find_bit(View a, Bit bit, Index from);

// How often 2 divides a; `nowhere` for zero.
inline Index trailing_zeros(View a) { return find_bit(a, Bit::one, 0); }

}  // namespace vtr::gmp
