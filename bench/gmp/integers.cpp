// Short operations are measured in steps. A step is one addition with carry that waits for the one before:
// the least that a limb can cost. Long operations are measured against a neighbouring one.
#include <vtr/gmp.h>

#include "support/bench.hpp"

namespace vtr::bench {
namespace {

// An odd random number of so many limbs.
struct Number : vtr_mpz {
    // The engine is shared and starts from its default seed, so the same sequence of numbers gives
    // the same values in each run of the program. A count of 0 makes the number zero, which is
    // what results start from.
    explicit Number(Index count = 0) {
        static std::mt19937_64 engine;
        vtr_gmp___gmpz_init2(this, 64 * count);
        // Setting the lowest bit of every limb makes the number odd and also keeps the top limb
        // from being zero, so that count is its true size.
        std::generate_n(limbs, count, [] { return engine() | 1; });
        size = count;
    }
    // A copy would point to the same limbs, and both destructors would clear them.
    Number(const Number&) = delete;
    ~Number() { vtr_gmp___gmpz_clear(this); }
};

// Random numbers of one length, one of twice that length, and a record for the result.
struct Operands {
    Number r, a, b, longer;

    // The result starts empty and gets its memory when an operation first needs it; later calls on
    // the same operands find that memory in place.
    explicit Operands(Index n) : a(n), b(n), longer(2 * n) {}
};

// Takes `times` x 100 steps.
void run_carry_chain(Index times) {
    // Each adc reads the register and the carry that the one before has written, so the additions
    // cannot overlap. The assembler repeats the instruction, which leaves one loop test to 100
    // steps, and volatile keeps the unused sum from being removed.
    for (vtr_limb sum = 0; times > 0; --times) asm volatile(".rept 100; adc %0, %0; .endr" : "+r"(sum));
}

// The 100 is the number of steps that run_carry_chain takes for each unit of its argument, counted
// here as limbs.
Limit carry_chain() { return {"carry chain", "limb", 100, run_carry_chain}; }

// Ten rounds of 100 make the thousand steps. An operation on 1000 limbs that takes one step for
// each of them therefore comes out as 1.
void report_steps(Run& run, auto call) {
    const auto thousand_steps = [] { run_carry_chain(10); };
    run.in_units_of("1000 steps", thousand_steps, call);
}

std::string case_name(const std::string& operation, Index n) {
    return "gmp/" + operation + "/" + std::to_string(n);
}

// The operation is a plain function pointer, so the lambdas passed here cannot capture and must
// find all they need in Operands. The operands are made before the clock starts and are used again
// by each call.
void add_timed(const std::string& operation, std::initializer_list<Index> lengths, void (*call)(Operands&)) {
    for (const Index n : lengths) {
        add(case_name(operation, n), [=](Run& run) {
            Operands x(n);
            run.time([&] { call(x); });
        });
    }
}

// As add_timed, but the figure is relative to the carry chain and not a time.
void add_in_steps(const std::string& operation, std::initializer_list<Index> lengths,
                  void (*call)(Operands&)) {
    for (const Index n : lengths) {
        add(case_name(operation, n), [=](Run& run) {
            Operands x(n);
            report_steps(run, [&] { call(x); });
        });
    }
}

// The lengths of two factors.
struct Shape {
    Index an, bn;

    std::string name() const { return std::to_string(an) + "x" + std::to_string(bn); }
};

// A product must not take much longer than one that is a little shorter.
void add_product_against(Shape shape, Shape neighbour) {
    add("gmp/mul/" + shape.name(), [=](Run& run) {
        Number r, a(shape.an), b(shape.bn), other_a(neighbour.an), other_b(neighbour.bn);
        const auto other_product = [&] { vtr_gmp___gmpz_mul(&r, &other_a, &other_b); };
        // The name is a temporary string that lives until this call returns, so its pointer must
        // not be kept longer. Both products write to r, which grows to the larger of the two.
        run.in_units_of(neighbour.name().c_str(), other_product, [&] { vtr_gmp___gmpz_mul(&r, &a, &b); });
    });
}

void add_sums_and_products() {
    add("gmp/addmul_1/256", [](Run& run) {
        Number r(256), a(256);
        // The sum is added onto r again and again. It wraps within the 256 limbs, because the
        // carry out of the top is returned and dropped here.
        run.against(carry_chain(), 256, [&] { vtr_gmp___gmpn_addmul_1(r.limbs, a.limbs, 256, a.limbs[0]); });
    });
    add_in_steps("add", {1, 3, 100}, [](Operands& x) { vtr_gmp___gmpz_add(&x.r, &x.a, &x.b); });
    add_in_steps("mul_ui", {1, 16, 100}, [](Operands& x) { vtr_gmp___gmpz_mul_ui(&x.r, &x.a, 1000); });
    add_timed("mul", {1, 3, 10, 100, 1000, 10'000, 100'000},
              [](Operands& x) { vtr_gmp___gmpz_mul(&x.r, &x.a, &x.b); });

    // The factors differ by one limb, as with 4097 and 4096, so a jump in the figure shows a bad
    // change of method between the two lengths.
    for (const Index n : {3000, 3700, 4097, 32'769}) add_product_against({n, n}, {n - 1, n - 1});
    add_product_against({24'001, 3000}, {24'000, 3000});
    add_product_against({100'000, 1000}, {100'000, 999});
    // Here the neighbour is the larger product, with about three times the limbs in its second
    // factor. A figure above one would mean that the smaller product costs more.
    add_product_against({100'000, 4097}, {100'000, 12'500});

    add("gmp/addmul/onto_10000", [](Run& run) {
        Number long_sum(10'000), short_sum(2), a;
        vtr_gmp___gmpz_set_ui(&a, 5);
        // Each call adds 35 to the sum. A carry out of the lowest limb is rare, so the long sum
        // should cost about as much as the short one unless all its limbs are touched.
        const auto onto_short = [&] { vtr_gmp___gmpz_addmul_ui(&short_sum, &a, 7); };
        run.in_units_of("onto 2", onto_short, [&] { vtr_gmp___gmpz_addmul_ui(&long_sum, &a, 7); });
    });
}

void add_quotients() {
    // The dividend has twice the limbs of the divisor, so the quotient is about as long as the
    // divisor.
    add_timed("tdiv_q", {1, 3, 10, 100, 1000, 10'000, 100'000},
              [](Operands& x) { vtr_gmp___gmpz_tdiv_q(&x.r, &x.longer, &x.a); });
    add_in_steps("tdiv_q_ui", {1, 16}, [](Operands& x) { vtr_gmp___gmpz_tdiv_q_ui(&x.r, &x.a, 1000); });
    add("gmp/tdiv_q/10001_by_10000", [](Run& run) {
        Number q, copy, n(10'001), d(10'000);
        const auto copy_dividend = [&] { vtr_gmp___gmpz_set(&copy, &n); };
        // The quotient has one or two limbs although the operands have ten thousand, so the work
        // should grow with the length alone, like the copy that is the unit.
        run.in_units_of("a copy", copy_dividend, [&] { vtr_gmp___gmpz_tdiv_q(&q, &n, &d); });
    });
}

void add_common_divisors() {
    const std::initializer_list<Index> lengths = {1, 2, 10, 32, 100, 1024};
    add_in_steps("gcd", lengths, [](Operands& x) { vtr_gmp___gmpz_gcd(&x.r, &x.a, &x.b); });
    // The returned flag is not looked at. About one pair of random odd numbers in five shares a
    // factor and has no inverse, and such a pair is timed like any other.
    add_in_steps("invert", lengths, [](Operands& x) { vtr_gmp___gmpz_invert(&x.r, &x.a, &x.b); });
    // The symbol is defined for an odd second number, which Number provides. It comes back as the
    // return value, so r is not used.
    add_in_steps("jacobi", lengths, [](Operands& x) { vtr_gmp___gmpz_jacobi(&x.a, &x.b); });
}

void add_powers_and_roots() {
    add_timed("powm", {1, 16, 32, 64}, [](Operands& x) { vtr_gmp___gmpz_powm(&x.r, &x.longer, &x.a, &x.b); });
    add_timed("powm_even", {1, 32}, [](Operands& x) {
        // Clearing the lowest bit makes the modulus even. It happens in each timed call, but
        // changes the number in the first one only and costs next to nothing beside the power.
        vtr_gmp___gmpz_clrbit(&x.b, 0);
        vtr_gmp___gmpz_powm(&x.r, &x.longer, &x.a, &x.b);
    });
    add("gmp/ui_pow_ui/2^1000000", [](Run& run) {
        Number r, one;
        vtr_gmp___gmpz_set_ui(&one, 1);
        // The power is a single bit, so one shift by a million places gives the same result and is
        // the least that it can cost.
        const auto shift = [&] { vtr_gmp___gmpz_mul_2exp(&r, &one, 1'000'000); };
        run.in_units_of("the shift", shift, [&] { vtr_gmp___gmpz_ui_pow_ui(&r, 2, 1'000'000); });
    });

    add_in_steps("sqrt", {1, 2, 3, 8, 32}, [](Operands& x) { vtr_gmp___gmpz_sqrt(&x.r, &x.a); });
    add("gmp/sqrt/32768", [](Run& run) {
        // The operand called longer has 32768 limbs and its root 16384, as many as the divisor of
        // the division that serves as the unit.
        Operands x(16'384);
        Number remainder;
        const auto division = [&] { vtr_gmp___gmpz_tdiv_qr(&x.r, &remainder, &x.longer, &x.a); };
        run.in_units_of("a division by 16384", division, [&] { vtr_gmp___gmpz_sqrt(&x.r, &x.longer); });
    });
}

void add_sequences() {
    // The factorial of 20 is the largest that fits into one limb; the other two need many.
    for (const uint32_t n : {20, 100, 10'000}) {
        add(case_name("fac_ui", n), [=](Run& run) {
            Number r;
            report_steps(run, [&] { vtr_gmp___gmpz_fac_ui(&r, n); });
        });
    }
    add("gmp/bin_uiui/256_128", [](Run& run) {
        Number r;
        // The result has 252 bits and fits into four limbs.
        report_steps(run, [&] { vtr_gmp___gmpz_bin_uiui(&r, 256, 128); });
    });
}

void add_conversions() {
    add_in_steps("get_str", {1, 2, 8}, [](Operands& x) {
        // Eight limbs have at most 155 decimal digits, so with the sign and the terminator 157
        // characters are enough.
        char text[200];
        vtr_gmp___gmpz_get_str(text, 10, &x.a);
    });
    add_timed("decimal_there_and_back", {1, 100, 52'000}, [](Operands& x) {
        // A limb adds less than 20 digits, and the 2 are for the sign and the terminator: one limb
        // takes at most 22 characters. The 52'000 limbs come to about a million digits.
        std::vector<char> text(20 * x.a.size + 2);
        vtr_gmp___gmpz_set_str(&x.r, vtr_gmp___gmpz_get_str(text.data(), 10, &x.a), 10);
    });

    // Of 1000 limbs, so the figures are steps a limb.
    constexpr int32_t low_first = VTR_GMP_LEAST_SIGNIFICANT_FIRST;
    constexpr int32_t high_first = VTR_GMP_MOST_SIGNIFICANT_FIRST;
    // Words of 8 bytes with the lowest first are how the limbs lie in memory already, so a plain
    // copy would do.
    add_in_steps("import/limbs", {1000}, [](Operands& x) {
        vtr_gmp___gmpz_import(&x.r, x.a.size, low_first, 8, low_first, 0, x.a.limbs);
    });
    add_in_steps("export/limbs", {1000}, [](Operands& x) {
        // The target is the memory of b, which has as many limbs as a, so the words just fit. Its
        // old value is lost, which no later call minds.
        vtr_gmp___gmpz_export(x.b.limbs, nullptr, low_first, 8, low_first, 0, &x.a);
    });
    add_in_steps("import/big_endian_bytes", {1000}, [](Operands& x) {
        // Here each byte is a word, 8000 of them with the highest first, so the bytes of the whole
        // number have to be turned round.
        vtr_gmp___gmpz_import(&x.r, 8 * x.a.size, high_first, 1, high_first, 0, x.a.limbs);
    });
    add_in_steps("export/big_endian_bytes", {1000}, [](Operands& x) {
        vtr_gmp___gmpz_export(x.b.limbs, nullptr, high_first, 1, high_first, 0, &x.a);
    });
}

const Suite suite([] {
    add_sums_and_products();
    add_quotients();
    add_common_divisors();
    add_powers_and_roots();
    add_sequences();
    add_conversions();
});

}  // namespace
}  // namespace vtr::bench
