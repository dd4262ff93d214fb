/*
 * Measures computed roots of unity against long double references, taking the absolute value of
 * the complex difference as the error. Single roots must be accurate well beyond double, while
 * table entries get a limit per order, in units of 2^-53.
 */
#include "fft/roots.hpp"

#include "fft/root_table.hpp"
#include "support/arrays.hpp"

namespace vtr::test {
namespace {

using namespace fft;

constexpr long double unit_roundoff = 0x1p-53L;

// The product is evaluated left to right in long double, so 2 * k cannot overflow Index.
Wide exact_root(Index k, Index n) { return std::polar(1.0L, 2 * std::numbers::pi_v<long double> * k / n); }

TEST(FftRoots, SingleOnesHaveExtendedPrecision) {
    for (const Index n : {1, 7, 8, 360, 1009}) {
        // Running k past n checks periodicity: for n = 7, k = 9 must match the reference for k =
        // 2.
        for (Index k = 0; k < 2 * n; ++k) {
            const Root root = unit_root(k, n);
            ASSERT_LT(std::abs(Wide(root.cosine, root.sine) - exact_root(k % n, n)), unit_roundoff / 100)
                << k << " of " << n;
        }
    }
}

// Rounding each part to the nearest double would leave up to 0.71 units.
TEST(FftRoots, ThoseOfATableAreNearlyAsGoodAsRoundedOnes) {
    const std::pair<Index, double> orders_and_limits[] = {
        {1, 0.71}, {3, 0.71}, {17, 1.5}, {100, 1.1}, {1023, 0.85}, {4096, 0.85}, {100'003, 0.75}};
    for (const auto& [n, limit] : orders_and_limits) {
        // Covers a partial and a full table: n = 17 ends at 4, then at 16.
        for (const Index last : {n / 4, n - 1}) {
            const auto memory = guarded_bytes(RootTable::bytes(n), 0);
            const RootTable roots(n, last, memory.get());
            for (Index k = 0; k <= last; ++k)
                ASSERT_LT(std::abs(widen(roots[k]) - exact_root(k, n)) / unit_roundoff, limit)
                    << k << " of " << n;
        }
    }
}

}  // namespace
}  // namespace vtr::test
