/*
 * Builds the yardsticks: each function returns a Limit whose loop does a known amount of work in
 * each repetition. The peak loop keeps its operands in registers, while the bandwidth loops sweep
 * over arrays that the returned closure owns. The stated work must match what the loop does,
 * because callers divide it by the measured time. Empty asm statements and ClobberMemory keep the
 * compiler from removing work whose results nobody uses.
 */
#include "support/limits.hpp"

#include <benchmark/benchmark.h>

#include <vector>

#include "common/vec.hpp"

namespace vtr::bench {
namespace {

using V = Vec<double>;
// An add must wait for the previous add to the same sum, so eight independent sums keep the units
// busy meanwhile.
constexpr int sums_at_once = 8, rounds = 8;

// Each product goes straight into a sum, as in real work: the processor deals a stream of unrelated
// multiplies and adds to its units less evenly.
void multiply_and_add(Index times) {
    // Adding 0 * 1 leaves the sums at zero, so they cannot overflow however long the loop runs.
    const V factor = in_register(V::broadcast(1)), term = in_register(V::zero());
    std::array<V, sums_at_once> sums;
    unroll<sums_at_once>([&](int s) VTR_INLINE_LAMBDA { sums[s] = in_register(V::zero()); });
    for (Index i = 0; i < times; ++i) {
        unroll<rounds * sums_at_once>(
            [&](int step) VTR_INLINE_LAMBDA { multiply_add(sums[step % sums_at_once], term, factor); });
    }
    // Claims to read the sums, without which the whole loop could be dropped.
    unroll<sums_at_once>([&](int s) VTR_INLINE_LAMBDA { asm volatile("" ::"x"(sums[s].parts)); });
}

constexpr int vectors_a_step = 8;

std::vector<V> footprint(Index bytes) {
    // Rounds up to a multiple of 16 vectors, so that half the array is still a multiple of the 8
    // that `sweep` takes at a time. With 16-byte vectors, 1000 bytes become 64 vectors, or 1024
    // bytes.
    return std::vector<V>(round_up(bytes / sizeof(V), 2 * vectors_a_step), V::zero());
}

// step(i, i mod vectors_a_step) for each of so many vectors.
VTR_INLINE void sweep(Index times, Index vectors, auto step) {
    // `vectors` must be a multiple of vectors_a_step, or the last step would run past the end.
    for (Index t = 0; t < times; ++t) {
        for (Index i = 0; i < vectors; i += vectors_a_step) {
            unroll<vectors_a_step>([&](int u) VTR_INLINE_LAMBDA { step(i + u, u); });
        }
        // Makes the compiler assume that memory has changed, so it cannot merge one sweep with the
        // next.
        benchmark::ClobberMemory();
    }
}

}  // namespace

Limit multiply_add_peak(int lanes) {
    // A multiply and an add in each lane: for double, 2 * 8 * 8 * 2 = 256 operations a repetition.
    return {"peak", "flop", 2.0 * rounds * sums_at_once * lanes, multiply_and_add};
}

Limit read_bandwidth(Index bytes) {
    auto data = footprint(bytes);
    // Counts the rounded size, which is what the loop really reads.
    const double work = data.size() * sizeof(V);
    return {
        "read", "B", work, [data = std::move(data)](Index times) {
            const V* x = data.data();
            std::array<V, vectors_a_step> sums{};
            sweep(times, data.size(), [&](Index i, int u) VTR_INLINE_LAMBDA { sums[u] += x[i]; });
            unroll<vectors_a_step>([&](int u) VTR_INLINE_LAMBDA { asm volatile("" ::"x"(sums[u].parts)); });
        }};
}

Limit update_bandwidth(Index bytes) {
    auto data = footprint(bytes);
    const double work = data.size() * sizeof(V);
    // Mutable, because the loop writes to the array it owns. The zeros stay zeros however often
    // they are added.
    return {"update", "B", work, [data = std::move(data)](Index times) mutable {
                const Index half = data.size() / 2;
                V *x = data.data(), *y = x + half;
                sweep(times, half, [=](Index i, int) VTR_INLINE_LAMBDA { y[i] += x[i]; });
            }};
}

Limit copy_bandwidth(Index bytes) {
    auto source = footprint(bytes);
    auto target = source;
    // Counts the source alone, though the loop touches twice as many bytes.
    const double work = source.size() * sizeof(V);
    return {"copy", "B", work, [source = std::move(source), target = std::move(target)](Index times) mutable {
                const V* x = source.data();
                V* y = target.data();
                // in_register keeps the compiler from calling memcpy, which uses wider instructions.
                sweep(times, source.size(),
                      [=](Index i, int) VTR_INLINE_LAMBDA { y[i] = in_register(x[i]); });
            }};
}

}  // namespace vtr::bench
