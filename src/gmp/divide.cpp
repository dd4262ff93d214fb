// Division. A short quotient is found limb by limb, as in school. A long one is found in halves, each from
// the top half of the divisor and one product, so that it costs little more than a product does.
#include "gmp/divide.hpp"

#include "gmp/multiply.hpp"

namespace vtr::gmp {
namespace {

// The length of a quotient, in limbs, from which it is found in halves.
constexpr Index halving_from = 48;

// In the next two functions d has dn >= 2 limbs and its top bit set, and a has dn + qn limbs. The remainder
// replaces the low dn limbs of a, the quotient goes to qn limbs of q, and its bit above them is the answer.

Limb divide_by_rows(Limb* q, Limb* a, Index qn, const Limb* d, Index dn) {
    const bool top_bit = compare(a + qn, d, dn) >= 0;
    if (top_bit) combine<minus>(a + qn, a + qn, d, dn);

    const Reciprocal reciprocal(d[dn - 1]);
    for (Index i = qn - 1; i >= 0; --i) {
        Limb* row = a + i;

        // An estimate from the top limbs is never too small, and rarely too large.
        Limb digit = ~Limb{0};
        if (Limb rest = row[dn]; rest < d[dn - 1]) {
            digit = reciprocal.divide(rest, row[dn - 1]);
            const bool is_too_large = wide_product(digit, d[dn - 2]) > joined(rest, row[dn - 2]);
            digit -= is_too_large;
        }

        Limb top_limb = row[dn] - combine_multiple<minus>(row, d, dn, digit);
        while (top_limb != 0) {  // the row has gone below zero
            top_limb += combine<plus>(row, row, d, dn);
            --digit;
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

    // The top qn limbs of d give the quotient or a little more. Then the other limbs of d take their share of
    // the remainder, and d is added back until that is not negative.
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

// Adds 1 to the qn limbs of a quotient, and answers how many it has then.
Index increment(Limb* q, Index qn) {
    if (combine_limb<plus>(q, q, qn, 1) == 0) return qn;
    q[qn] = 1;
    return qn + 1;
}

// Gives the qn limbs of |n| / |d| and the rn limbs of its remainder their signs, and rounds them. A quotient
// that moves outward leaves the remainder |d| - r, with the opposite sign.
VTR_INLINE DivisionViews round_division(Limb* q, Index qn, Limb* r, Index rn, const View& n, const View& d,
                                        Rounding rounding) {
    const bool negative = n.negative() != d.negative();
    const View remainder(r, rn, n.negative());
    if (remainder.size() == 0 || !rounds_outward(rounding, negative))
        return {View(q, qn, negative), remainder};

    const Index rounded_qn = increment(q, qn);
    combine<minus>(r, d.limbs(), d.size(), r, rn);
    return {View(q, rounded_qn, negative), View(r, d.size(), !n.negative())};
}

// Where the results and the work of a division lie in its scratch. The quotient comes first, with one limb to
// spare for rounding.
struct DivisionLayout {
    Index remainder_at, work_at, end;

    DivisionLayout(Index nn, Index dn)
        : remainder_at(quotient_size(nn, dn) + 1),
          work_at(remainder_at + dn),
          end(work_at + division_work(nn, dn)) {}
};

// A short quotient is sought from so many limbs of the divisor.
Index leading_limbs(View n, View d) { return quotient_size(n.size(), d.size()) + 2; }

DivisionLayout layout_for_short_quotient(View n, View d) {
    const Index dropped = d.size() - leading_limbs(n, d);
    return {n.size() - dropped, d.size() - dropped};
}

bool shift_rounds_outward(View n, Index bits, Rounding rounding) {
    return rounds_outward(rounding, n.negative()) && trailing_zeros(n) < bits;
}

}  // namespace

void divide_limbs(Limb* q, Limb* r, const Limb* n, Index nn, const Limb* d, Index dn, Limb* work) {
    if (dn == 1) {
        r[0] = divide_by_limb(q, n, nn, d[0]);
        return;
    }

    // Both numbers are shifted until the divisor has its top bit set.
    Limb* divisor = work;
    Limb* scratch = divisor + dn;
    Limb* dividend = scratch + dn;
    const int shift = std::countl_zero(d[dn - 1]);
    shift_left(divisor, d, dn, shift);
    dividend[nn] = shift_left(dividend, n, nn, shift);

    for (Index missing = quotient_size(nn, dn); missing > 0;) {
        const Index block = std::min(missing, dn);
        missing -= block;
        divide_by_halves(q + missing, dividend + missing, block, divisor, dn, scratch);
    }
    shift_right(r, dividend, dn, shift);
}

DivisionViews write_division_by_limb(Limb* q, Limb* r, const View& n, const View& d, Rounding rounding) {
    *r = divide_by_limb(q, n.limbs(), n.size(), d[0]);
    return round_division(q, n.size(), r, 1, n, d, rounding);
}

Index room_for_division(View n, View d, Rounding rounding) {
    if (d.size() == 0) return 0;
    if (n.size() >= d.size()) return DivisionLayout(n.size(), d.size()).end;
    const bool may_round = rounds_outward(rounding, n.negative() != d.negative());
    return 1 + (may_round ? d.size() : n.size());
}

DivisionViews write_division(Limb* scratch, View n, View d, Rounding rounding) {
    if (d.size() == 0) return {0, 0};
    Limb* q = scratch;
    if (n.size() < d.size()) {
        Limb* r = scratch + 1;
        std::copy_n(n.limbs(), n.size(), r);
        return round_division(q, 0, r, n.size(), n, d, rounding);
    }
    const DivisionLayout layout(n.size(), d.size());
    Limb* r = scratch + layout.remainder_at;
    divide_limbs(q, r, n.limbs(), n.size(), d.limbs(), d.size(), scratch + layout.work_at);
    return round_division(q, quotient_size(n.size(), d.size()), r, d.size(), n, d, rounding);
}

// An exact division always takes the long way afterwards, so the short one must be much cheaper.
bool has_short_quotient(View n, View d) {
    return n.size() >= d.size() && 3 * leading_limbs(n, d) <= d.size();
}

Index room_for_short_quotient(View n, View d) { return layout_for_short_quotient(n, d).end; }

// Let the top limbs give q and r. In units of the lowest limb that is kept, the dropped limbs of d lower the
// true remainder by less than q. So if r > q, it stays above zero: q is right, and the division is not exact.
std::optional<View> write_short_quotient(Limb* scratch, View n, View d, Rounding rounding) {
    const Index kept = leading_limbs(n, d);
    const Index dropped = d.size() - kept;
    const DivisionLayout layout = layout_for_short_quotient(n, d);
    Limb* q = scratch;
    Limb* r = scratch + layout.remainder_at;
    divide_limbs(q, r, n.limbs() + dropped, n.size() - dropped, d.limbs() + dropped, kept,
                 scratch + layout.work_at);

    Index qn = quotient_size(n.size(), d.size());
    if (View(r, kept) <= View(q, qn)) return std::nullopt;
    const bool negative = n.negative() != d.negative();
    if (rounds_outward(rounding, negative)) qn = increment(q, qn);
    return View(q, qn, negative);
}

Division divide(View n, View d) {
    Division result;
    with_division(n, d, Rounding::truncated,
                  [&](View quotient, View remainder) { result = {Integer(quotient), Integer(remainder)}; });
    return result;
}

Integer operator/(View n, View d) {
    Integer result;
    with_quotient(n, d, Rounding::truncated, [&](View quotient) { result = Integer(quotient); });
    return result;
}

Integer modulo(View n, View d) {
    Integer result;
    with_division(n, abs(d), Rounding::floor, [&](View, View remainder) { result = Integer(remainder); });
    return result;
}

bool divides(View d, View n) {
    if (d == 0) return n == 0;
    bool is_exact = false;
    with_division(n, d, Rounding::truncated, [&](View, View remainder) { is_exact = remainder == 0; });
    return is_exact;
}

Integer shifted_quotient(View n, Index bits, Rounding rounding) {
    if (!shift_rounds_outward(n, bits, rounding)) return n >> bits;
    return (n >> bits) + n.sign();
}

Integer shifted_remainder(View n, Index bits, Rounding rounding) {
    if (!shift_rounds_outward(n, bits, rounding)) return bit_field(n, 0, bits);
    return bit_field(n, 0, bits) - (View(n.sign()) << bits);
}

}  // namespace vtr::gmp
