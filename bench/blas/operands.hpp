// What the dense benchmarks share besides their plain loops.
#pragma once

#include "support/bench.hpp"

namespace vtr::bench {

// A matrix of order n so close to the identity that a vector stays of ordinary size however often it is
// multiplied.
template <Element T>
std::vector<T> near_identity(Index n) {
    auto a = random_values<T>(n * n);
    for (Index i = 0; i < n * n; ++i) a[i] = i % (n + 1) == 0 ? one<T> : a[i] * RealOf<T>(1e-6);
    return a;
}

// "4x500"
inline std::string size_name(Index m, Index n) { return std::to_string(m) + "x" + std::to_string(n); }

// Registers a small or thin shape twice: as name/peak and as name/loop. body(compare) prepares the operands
// and ends with compare(plain loop, call); the call does so many multiply-adds.
template <Element T, class Body>
void add_against_peak_and_loop(const std::string& name, double terms, Body body) {
    add(name + "/peak", [=](Run& run) {
        body([&](auto /*loop*/, auto call) { run.against(peak<T>(), terms * flops_per_term<T>, call); });
    });
    add(name + "/loop", [=](Run& run) { body([&](auto loop, auto call) { run.against_loop(loop, call); }); });
}

}  // namespace vtr::bench
