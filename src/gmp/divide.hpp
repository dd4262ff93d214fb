// Division, on three levels: of magnitudes into arrays; with signs and rounding into scratch, which for
// ordinary lengths lies on the stack; and into new Integers. A divisor of zero gives zeros on the last two.
#pragma once

#include <optional>

#include "gmp/integer.hpp"

namespace vtr::gmp {

// For a dividend of nn limbs and a divisor of dn <= nn limbs.
constexpr Index quotient_size(Index nn, Index dn) { return nn - dn + 1; }
constexpr Index division_work(Index nn, Index dn) { return dn == 1 ? 0 : nn + 1 + 2 * dn; }

// Enough for the quotient, the remainder and the work of any dividend of ordinary length.
inline constexpr Index division_stack_limbs = 4 * ordinary_limbs + 8;

// q := n / d in quotient_size limbs and r := the remainder in dn limbs, for a d whose top limb is not zero.
// r may be n, and so may q if dn is 1. `work` has division_work limbs.
void divide_limbs(Limb* q, Limb* r, const Limb* n, Index nn, const Limb* d, Index dn, Limb* work);

enum class Rounding { truncated, ceiling, floor };

// Whether a quotient with this sign, if it is not exact, is one further from zero than the truncated one.
constexpr bool rounds_outward(Rounding rounding, bool negative) {
    return rounding == (negative ? Rounding::floor : Rounding::ceiling);
}

struct DivisionViews {
    View quotient, remainder;
};

// The quotient of n by a d of one limb goes to n.size() limbs of q, which may be where n lies, and the
// remainder to *r.
DivisionViews write_division_by_limb(Limb* q, Limb* r, const View& n, const View& d, Rounding rounding);

// Both results lie somewhere in the scratch.
Index room_for_division(View n, View d, Rounding rounding);
DivisionViews write_division(Limb* scratch, View n, View d, Rounding rounding);

// A quotient that is much shorter than the divisor nearly always follows from the top limbs of both numbers.
// If it does not, there is no answer.
bool has_short_quotient(View n, View d);
Index room_for_short_quotient(View n, View d);
std::optional<View> write_short_quotient(Limb* scratch, View n, View d, Rounding rounding);

// Calls use(quotient, remainder), unless memory is short. Neither lies where n or d does.
void with_division(View n, View d, Rounding rounding, std::invocable<View, View> auto use) {
    with_scratch<division_stack_limbs>(room_for_division(n, d, rounding), [&](Limb* scratch) {
        const DivisionViews found = write_division(scratch, n, d, rounding);
        use(found.quotient, found.remainder);
    });
}

// Calls use(quotient) in the same way.
void with_quotient(View n, View d, Rounding rounding, std::invocable<View> auto use) {
    bool is_found = false;
    if (has_short_quotient(n, d)) {
        with_scratch<division_stack_limbs>(room_for_short_quotient(n, d), [&](Limb* scratch) {
            const std::optional<View> quotient = write_short_quotient(scratch, n, d, rounding);
            is_found = quotient.has_value();
            if (is_found) use(*quotient);
        });
    }
    if (!is_found) with_division(n, d, rounding, [&](View quotient, View) { use(quotient); });
}

struct Division {
    Integer quotient, remainder;
};

// These two truncate.
Division divide(View n, View d);
Integer operator/(View n, View d);

// From 0 to |d| - 1.
Integer modulo(View n, View d);

// Whether n is a multiple of d.
bool divides(View d, View n);

// Division by 2^bits.
Integer shifted_quotient(View n, Index bits, Rounding rounding);
Integer shifted_remainder(View n, Index bits, Rounding rounding);

}  // namespace vtr::gmp
