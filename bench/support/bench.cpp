/*
 * Registers benchmark cases, times their loops against each other and prints a line for each case.
 * A body given to `add` receives a Run, whose report functions hand their loops to `measure`.
 * There each loop gets a Stopwatch, and the watches take turns until the time is up. The best time
 * of the first loop becomes the time of the case, the ratio to the second becomes its label, and
 * Table prints both. Suite objects must have registered their cases before `main` runs them.
 */
#include "support/bench.hpp"

#include <chrono>
#include <cstdio>

namespace vtr::bench {
namespace {

constexpr double shortest_round = 1e-3;  // seconds
constexpr double time_for_a_case = 0.25;
constexpr int fewest_rounds = 3;

// A steady clock never steps back, so a difference of two readings cannot be negative.
double now() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Text beyond 79 characters is cut off.
std::string formatted(const char* format, auto... values) {
    char text[80];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

// Keeps the shortest time that one repetition of a loop has taken.
class Stopwatch {
public:
    // Doubles the repetitions until a round lasts a millisecond, so that reading the clock hardly
    // counts: a call of 3 us ends at 512. These trial rounds warm the caches and do not enter
    // `best_`.
    explicit Stopwatch(const Repeated& loop) : loop_(loop) {
        while (seconds() < shortest_round) times_ *= 2;
    }

    // Interruptions can only lengthen a round, so the minimum is the least disturbed one.
    void run_round() { best_ = std::min(best_, seconds() / times_); }
    double best() const { return best_; }

private:
    double seconds() const {
        const double start = now();
        loop_(times_);
        return now() - start;
    }

    // Refers to the caller's loop, which must outlive the watch.
    const Repeated& loop_;
    Index times_ = 1;
    double best_ = HUGE_VAL;
};

// One line a case: its name, the time of a call, and what the case says about it.
class Table : public benchmark::BenchmarkReporter {
    bool ReportContext(const Context&) override { return true; }

    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            const char* units[] = {"ns", "us", "ms", "s"};
            double time = run.GetAdjustedRealTime();
            int unit = 0;
            // The time starts in nanoseconds: 2,500,000 is divided twice and printed as 2.50 ms.
            for (; time >= 1000 && unit < 3; ++unit) time /= 1000;
            std::printf("%-48s %7.2f %-2s  %s\n", run.run_name.function_name.c_str(), time, units[unit],
                        run.report_label.c_str());
            std::fflush(stdout);
        }
    }
};

}  // namespace

std::vector<double> Run::measure(const std::vector<std::reference_wrapper<const Repeated>>& contenders) {
    std::vector<double> best_times;
    // Passes once, as `add` asks for one iteration, so the result has one time for each contender,
    // in their order.
    for (auto _ : state_) {
        std::vector<Stopwatch> watches(contenders.begin(), contenders.end());
        const double end = now() + time_for_a_case;
        // A slow case still gets three rounds, even past the deadline. The deadline is set after
        // the watches have found their repetitions.
        for (int round = 0; round < fewest_rounds || now() < end; ++round) {
            for (Stopwatch& watch : watches) watch.run_round();
        }
        for (const Stopwatch& watch : watches) best_times.push_back(watch.best());
        state_.SetIterationTime(best_times[0]);
    }
    return best_times;
}

void Run::report_share(const Repeated& call, const Limit& limit, double work) {
    const std::vector<double> times = measure({call, limit.loop});
    const double rate = work / times[0];
    // Compares rates, not times, since the two loops may do different amounts of work: 16,000 B in
    // 2 us against 32,000 B in 2 us is a share of 0.50.
    const double share = rate / (limit.work / times[1]);
    state_.SetLabel(formatted("%5.2f of %-8s %7.2f G%s/s", share, limit.name, rate / 1e9, limit.unit));
}

void Run::report_speed(const Repeated& call, const Repeated& loop) {
    const std::vector<double> times = measure({call, loop});
    // Loop over call, so more than 1 means that the call is faster; `report_time` divides the
    // other way round.
    state_.SetLabel(formatted("%5.2f of loop", times[1] / times[0]));
}

void Run::report_time(const Repeated& call, const Repeated& unit, const char* name) {
    const std::vector<double> times = measure({call, unit});
    state_.SetLabel(formatted("%5.2f times %s", times[0] / times[1], name));
}

void Run::report_alone(const Repeated& call) { measure({call}); }

void add(const std::string& name, std::function<void(Run&)> body) {
    const auto run_case = [body = std::move(body)](benchmark::State& state) {
        Run run(state);
        body(run);
    };
    // `measure` does its own repeating and timing, so the library runs the case once and takes the
    // time it is given.
    benchmark::RegisterBenchmark(name.c_str(), run_case)->Iterations(1)->UseManualTime();
}

}  // namespace vtr::bench

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 2;
    vtr::bench::Table table;
    benchmark::RunSpecifiedBenchmarks(&table);
}
