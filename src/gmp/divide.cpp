// Division. A short quotient is found limb by limb. A long one is found in halves, each from the top half
// of the divisor and one product, so that it costs little more than a product does.
#include "gmp/integer.hpp"

namespace vtr::gmp {
namespace {

constexpr Index halving_from = 48;

// Below, d has dn >= 2 limbs and its top bit set, and a has dn + qn limbs. The remainder replaces the low
// limbs of a, the quotient goes to qn limbs of q, and its bit above them is the answer.

Limb divide_by_rows(Limb* q, Limb* a, Index qn, const Limb* d, Index dn) {
    const bool top_bit = compare(a + qn, d, dn) >= 0;
    if (top_bit) combine<minus>(a + qn, a + qn, d, dn);

    const Reciprocal reciprocal(d[dn - 1]);
    for (Index i = qn - 1; i >= 0; --i) {
        Limb *row = a + i, digit = ~Limb{0}, rest = row[dn];
        if (rest < d[dn - 1]) {
            digit = reciprocal.divide(rest, row[dn - 1]);
            digit -= wide_product(digit, d[dn - 2]) > (DoubleLimb{rest} << limb_bits | row[dn - 2]);
        }
        // The estimate is never too small, and rarely too large.
        for (Limb top = row[dn] - combine_multiple<minus>(row, d, dn, digit); top != 0; --digit) {
            top += combine<plus>(row, row, d, dn);
        }
        q[i] = digit;
    }
    return top_bit;
}

// For qn <= dn. `scratch` has dn limbs.
Limb divide_by_halves(Limb* q, Limb* a, Index qn, const Limb* d, Index dn, Limb* scratch) {
    if (qn < halving_from) return divide_by_rows(q, a, qn, d, dn);
    if (qn == dn) {
        const Index low = qn / 2;
        const Limb top_bit = divide_by_halves(q + low, a + low, qn - low, d, dn, scratch);
        divide_by_halves(q, a, low, d, dn, scratch);
        return top_bit;
    }
    const Index ignored = dn - qn;
    Limb top_bit = divide_by_halves(q, a + ignored, qn, d + ignored, qn, scratch);
    multiply(scratch, q, qn, d, ignored);
    Limb borrow = combine<minus>(a, a, scratch, dn);
    if (top_bit) borrow += combine<minus>(a + qn, a + qn, d, ignored);
    while (borrow != 0) {
        top_bit -= combine_limb<minus>(q, q, qn, 1);
        borrow -= combine<plus>(a, a, d, dn);
    }
    return top_bit;
}

Division divide_truncating(View n, View d) {
    const Index dn = d.size(), qn = n.size() - dn + 1;
    const bool negative = n.negative() != d.negative();
    if (dn == 0) return {};
    if (qn <= 0) return {{}, Integer(n)};
    if (dn == 1) {
        Limb rest = 0;
        Integer quotient(qn, negative, [&](Limb* q) { rest = divide_by_limb(q, n.limbs(), qn, d[0]); });
        return {std::move(quotient), Integer(View(rest).with_sign(n.negative()))};
    }

    Buffer buffer(n.size() + 1 + 2 * dn);
    if (!buffer) return {};
    Limb *divisor = buffer.data(), *scratch = divisor + dn, *a = scratch + dn;
    const int shift = std::countl_zero(d[dn - 1]);
    shift_left(divisor, d.limbs(), dn, shift);
    a[n.size()] = shift_left(a, n.limbs(), n.size(), shift);
    const auto find_quotient = [&](Limb* q) {
        for (Index left = qn; left > 0;) {
            const Index size = std::min(left, dn);
            left -= size;
            divide_by_halves(q + left, a + left, size, divisor, dn, scratch);
        }
    };
    return {{qn, negative, find_quotient},
            {dn, n.negative(), [&](Limb* r) { shift_right(r, a, dn, shift); }}};
}

// What a quotient that is not exact needs on top of the truncated one.
int correction(Rounding rounding, bool negative) {
    return rounding == Rounding::floor && negative ? -1 : rounding == Rounding::ceiling && !negative;
}

int shift_correction(View n, Index bits, Rounding rounding) {
    return find_bit(n, 1) < bits ? correction(rounding, n.negative()) : 0;
}

}  // namespace

Division divide(View n, View d, Rounding rounding) {
    Division result = divide_truncating(n, d);
    const int step = correction(rounding, n.negative() != d.negative());
    if (step == 0 || result.remainder == 0) return result;
    return {result.quotient + step, result.remainder - (step < 0 ? -d : d)};
}

Integer shifted_quotient(View n, Index bits, Rounding rounding) {
    const int step = shift_correction(n, bits, rounding);
    return step == 0 ? n >> bits : (n >> bits) + step;
}

Integer shifted_remainder(View n, Index bits, Rounding rounding) {
    const int step = shift_correction(n, bits, rounding);
    return step == 0 ? low_bits(n, bits) : low_bits(n, bits) - (View(step) << bits);
}

}  // namespace vtr::gmp
