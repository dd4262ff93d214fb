#include <vtr/gmp.h>

#include "support/bench.hpp"

namespace vtr::bench {
namespace {

struct Number : vtr_mpz {
    explicit Number(Index count = 0) {
        static std::mt19937_64 engine;
        vtr_gmp___gmpz_init2(this, 64 * count);
        std::generate_n(limbs, count, [] { return engine() | 1; });
        size = count;
    }
    ~Number() { vtr_gmp___gmpz_clear(this); }
};

// One addition with carry after the other, each waiting for the last.
Limit carry_chain() {
    return {"carry chain", "limb", 64, [](Index times) {
                for (vtr_limb sum = 0; times > 0; --times)
                    asm volatile(".rept 64; adc %0, %0; .endr" : "+r"(sum));
            }};
}

// call(r, a, b, a number of twice the length)
void add_cases(const std::string& name, std::initializer_list<Index> lengths, auto call) {
    for (const Index n : lengths) {
        add("gmp/" + name + "/" + std::to_string(n), [=](Run& run) {
            Number r, a(n), b(n), longer(2 * n);
            run.time([&] { call(&r, &a, &b, &longer); });
        });
    }
}

const Suite suite([] {
    add("gmp/addmul_1/256", [](Run& run) {
        Number r(256), a(256);
        run.against(carry_chain(), 256, [&] { vtr_gmp___gmpn_addmul_1(r.limbs, a.limbs, 256, a.limbs[0]); });
    });
    const auto lengths = {Index{1}, Index{10}, Index{100}, Index{1000}, Index{10'000}, Index{100'000}};
    add_cases("mul", lengths, [](auto r, auto a, auto b, auto) { vtr_gmp___gmpz_mul(r, a, b); });
    add_cases("tdiv_q", lengths,
              [](auto r, auto a, auto, auto longer) { vtr_gmp___gmpz_tdiv_q(r, longer, a); });
    add_cases("gcd", {1, 10, 100, 1000}, [](auto r, auto a, auto b, auto) { vtr_gmp___gmpz_gcd(r, a, b); });
    add_cases("powm", {1, 16, 32, 64},
              [](auto r, auto a, auto b, auto longer) { vtr_gmp___gmpz_powm(r, longer, a, b); });
    add_cases("decimal_there_and_back", {1, 100, 52'000}, [](auto r, auto a, auto, auto) {
        std::vector<char> text(20 * a->size + 2);
        vtr_gmp___gmpz_set_str(r, vtr_gmp___gmpz_get_str(text.data(), 10, a), 10);
    });
});

}  // namespace
}  // namespace vtr::bench
