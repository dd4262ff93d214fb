// A benchmark here compares a call with a yardstick: the machine's own limit, the plain loop that a user
// would write in its place, or another call. The two take turns for some rounds, and the best round of each
// counts, so the answer holds on a busy machine and at any clock rate.
//
//     const Suite suite([] {
//         add("level1/ddot/1000", [](Run& run) {
//             auto x = random_values<double>(1000), y = random_values<double>(1000);
//             run.against(read_bandwidth(16'000), 16'000, [&] { ... });
//         });
//     });
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "common/complex.hpp"
#include "support/limits.hpp"
#include "support/routines.hpp"

namespace vtr::bench {

class Run {
public:
    explicit Run(benchmark::State& state) : state_(state) {}

    // Reports the time of one call, its rate and the share of the limit. `work` is what one call does,
    // in the limit's unit.
    void against(const Limit& limit, double work, auto call) { report_share(repeated(call), limit, work); }

    // Reports the time of one call and its speed over that of a plain loop that does the same work:
    // "0.80 of loop" means that the library loses.
    void against_loop(auto loop, auto call) { report_speed(repeated(call), repeated(loop)); }

    // Reports the time of one call as a multiple of the time of another: "2.10 times gemv".
    void in_units_of(const char* name, auto unit, auto call) {
        report_time(repeated(call), repeated(unit), name);
    }

    // Reports the time of one call alone.
    void time(auto call) { report_alone(repeated(call)); }

private:
    static Repeated repeated(auto& call) {
        return [&](Index times) {
            for (Index i = 0; i < times; ++i) {
                call();
                benchmark::ClobberMemory();
            }
        };
    }

    // The best time of each contender. That of the first is the time of the case.
    std::vector<double> measure(const std::vector<std::reference_wrapper<const Repeated>>& contenders);

    void report_share(const Repeated& call, const Limit& limit, double work);
    void report_speed(const Repeated& call, const Repeated& loop);
    void report_time(const Repeated& call, const Repeated& unit, const char* name);
    void report_alone(const Repeated& call);

    benchmark::State& state_;
};

// Registers a case. Names read family/routine/parameters.
void add(const std::string& name, std::function<void(Run&)> body);

// One in each file: its function adds the file's cases when the program starts.
struct Suite {
    explicit Suite(void (*add_cases)()) { add_cases(); }
};

template <Element T>
inline const std::string letter = std::string(1, "sdcz"[precision_index<T>]);

// body(T{}) for the four element types.
void for_each_type(auto body) {
    body(float{});
    body(double{});
    body(Complex<float>{});
    body(Complex<double>{});
}

// Real operations in one multiply-add of T.
template <Element T>
inline constexpr double flops_per_term = is_complex<T> ? 8 : 2;

// Each part in [-1, 1).
template <Element T>
std::vector<T> random_values(Index count) {
    static std::mt19937_64 engine;
    std::vector<T> values(count);
    std::uniform_real_distribution<RealOf<T>> part(-1, 1);
    std::generate_n(as_reals(values.data()), count * sizeof(T) / sizeof(RealOf<T>),
                    [&] { return part(engine); });
    return values;
}

}  // namespace vtr::bench
