// Euclid's algorithm in Lehmer's form, in place on two arrays of limbs.
//
// A *step* with the quotient q replaces two remainders (x, y) by (y, x - q y). Any q will do that leaves no
// negative number; q = 0 exchanges the two. Most quotients are small and follow from the leading bits alone,
// so some 35 steps are taken on single limbs and gathered in a matrix, and only then are the long numbers
// touched, once. For (x, y) = (240, 46):
//
//     q              5          4          1
//     (x, y)     (46, 10)    (10, 6)     (6, 4)        6 = -4 * 240 + 21 * 46
//     a b          0  1       1  5       4  21         4 =  5 * 240 - 26 * 46
//     c d          1  5       4  21      5  26
//
// A *follower* is told of all steps, and works out what it needs besides the divisor: see gcd.cpp.
#pragma once

#include "gmp/divide.hpp"

namespace vtr::gmp {

// Some steps as a matrix of magnitudes. After an even number of them (x, y) has become
// (a x - b y, d y - c x); after an odd number both signs are the other way round.
struct Steps {
    Limb a = 1, b = 0, c = 0, d = 1;
    bool is_odd = false;

    void add_step(Limb q) { *this = {.a = c, .b = d, .c = a + q * c, .d = b + q * d, .is_odd = !is_odd}; }
    bool are_none() const { return b == 0; }
};

// The follower that needs nothing. Others derive from it and declare anew the functions that they need.
struct Follower {
    // Each step, with the low limb of its quotient.
    void note_quotient(Limb) {}

    // Each step is also told in one of these two ways: among others in a matrix whose entries are below 2^63,
    // or alone, with a quotient of any length.
    void follow(const Steps&) {}
    void follow(View) {}
};

// Works out f x + g y, or f x - g y, from the lowest limbs of x and y up. f and g are below 2^63, so two
// products and the carry fit two limbs.
template <Sign S>
class Combination {
public:
    Combination(Limb f, Limb g) : f_(f), g_(g) {}

    VTR_INLINE Limb next_limb(Limb x, Limb y) {
        DoubleLimb sum = wide_product(f_, x);
        if constexpr (S == plus) {
            sum += wide_product(g_, y);
            sum += carry_;
        } else {
            sum -= wide_product(g_, y);
            sum += int64_t(carry_);  // it may be a borrow
        }
        carry_ = high_limb(sum);
        return Limb(sum);
    }

private:
    Limb f_, g_;
    Limb carry_ = 0;
};

// Two magnitudes in arrays that are filled with zeros up to a common size.
struct Pair {
    Limb* x;
    Limb* y;
    Index size;

    View first() const { return {x, size}; }
    View second() const { return {y, size}; }
    void exchange() { std::swap(x, y); }
    void trim() {
        while (size > 1 && x[size - 1] == 0 && y[size - 1] == 0) --size;
    }

    // (x, y) := (a x + b y, d y + c x), or the same with minus signs. The results must fit the size.
    template <Sign S>
    void apply_matrix(Limb a, Limb b, Limb c, Limb d) {
        Combination<S> new_x(a, b);
        Combination<S> new_y(d, c);
        const Pair old = *this;  // a copy that no store into the arrays can seem to change
        for (Index i = 0; i < old.size; ++i) {
            const Limb x_limb = old.x[i];
            const Limb y_limb = old.y[i];
            old.x[i] = new_x.next_limb(x_limb, y_limb);
            old.y[i] = new_y.next_limb(y_limb, x_limb);
        }
        trim();
    }
};

template <std::derived_from<Follower> F>
class Euclid {
public:
    static Index room(View a, View b) { return 2 * common_size(a, b); }

    // `scratch` has room(a, b) limbs.
    Euclid(Limb* scratch, View a, View b, F& follower)
        : remainders_{scratch, scratch + common_size(a, b), common_size(a, b)}, follower_(follower) {
        for (Index i = 0; i < remainders_.size; ++i) {
            remainders_.x[i] = a[i];
            remainders_.y[i] = b[i];
        }
    }

    // Takes steps until y is zero, and answers x: the greatest common divisor, which lies in the scratch.
    View run() {
        while (remainders_.size > 1 && !Attempt::failed()) {
            if (remainders_.second() == 0) return remainders_.first();
            if (remainders_.first() < remainders_.second()) {
                take_exchange();
            } else if (const Steps steps = foresee_steps(); !steps.are_none()) {
                take_steps(steps);
            } else {
                take_division();
            }
        }
        finish_in_registers();
        return remainders_.first();
    }

private:
    static Index common_size(View a, View b) { return std::max({a.size(), b.size(), Index{1}}); }

    // Adds steps on x and y, the leading 64 bits of two numbers, while the remainders stay above 2^33. The
    // matrix of such steps has entries below 2^31, and the bits that follow change a remainder by less than
    // an entry. So the remainders of the whole numbers are positive too.
    VTR_INLINE void add_safe_steps(Steps& steps, Limb x, Limb y) {
        constexpr Limb least_remainder = Limb{1} << 33;
        if (y < least_remainder) return;
        while (x % y >= least_remainder) {
            const Limb q = x / y;
            x = std::exchange(y, x % y);
            steps.add_step(q);
            follower_.note_quotient(q);
        }
    }

    // The steps that the leading 128 bits of x >= y allow, in two rounds of about 30 bits. They leave more
    // than 2^65 of those bits, so the entries of the matrix stay below 2^63.
    Steps foresee_steps() {
        const Index top = remainders_.size - 1;
        const int shift = std::countl_zero(remainders_.x[top]);
        const auto leading_bits = [&](const Limb* limbs) {
            const Limb third_limb = top >= 2 ? limbs[top - 2] : 0;
            return joined(limbs[top], limbs[top - 1]) << shift | top_bits(third_limb, shift);
        };
        const DoubleLimb x = leading_bits(remainders_.x);
        const DoubleLimb y = leading_bits(remainders_.y);

        Steps steps;
        add_safe_steps(steps, high_limb(x), high_limb(y));

        DoubleLimb next_x = steps.a * x - steps.b * y;
        DoubleLimb next_y = steps.d * y - steps.c * x;
        if (steps.is_odd) {
            next_x = -next_x;
            next_y = -next_y;
        }
        const int dropped = std::bit_width(high_limb(next_x | next_y));
        add_safe_steps(steps, Limb(next_x >> dropped), Limb(next_y >> dropped));
        return steps;
    }

    void take_steps(const Steps& steps) {
        if (steps.is_odd) {
            remainders_.exchange();
            remainders_.apply_matrix<minus>(steps.b, steps.a, steps.d, steps.c);
        } else {
            remainders_.apply_matrix<minus>(steps.a, steps.b, steps.c, steps.d);
        }
        follower_.follow(steps);
    }

    void take_exchange() {
        remainders_.exchange();
        follower_.note_quotient(0);
        follower_.follow(View(0));
    }

    // One step by a whole division, for a y that is far below x or very close to it.
    void take_division() {
        const Index xn = remainders_.size;
        const Index yn = remainders_.second().size();
        const Index qn = quotient_size(xn, yn);
        with_scratch<3 * ordinary_limbs + 2>(qn + division_work(xn, yn), [&](Limb* q) {
            divide_limbs(q, remainders_.x, remainders_.x, xn, remainders_.y, yn, q + qn);
            remainders_.size = yn;
            remainders_.exchange();
            follower_.note_quotient(q[0]);
            follower_.follow(View(q, qn));
        });
    }

    void finish_in_registers() {
        Limb x = remainders_.x[0];
        Limb y = remainders_.y[0];
        Steps steps;
        while (y != 0) {
            const Limb q = x / y;
            x = std::exchange(y, x % y);
            steps.add_step(q);
            follower_.note_quotient(q);
        }
        remainders_.x[0] = x;
        remainders_.y[0] = 0;

        // Only the row that leads to the remainder 0 can reach 2^63, and nobody needs it.
        steps.c = 0;
        steps.d = 0;
        follower_.follow(steps);
    }

    Pair remainders_;
    F& follower_;
};

}  // namespace vtr::gmp
