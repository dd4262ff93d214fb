/*
 * Holds ordered_sum to the bits of the same additions spelled out by hand. Each typed call gives
 * expect_order a rule and a fold that joins the lanes in plain arithmetic. expect_order draws
 * random elements and a random start, sums the squares both ways and leaves at the first
 * difference.
 */
#include "common/ordered_sum.hpp"

#include "support/arrays.hpp"

namespace vtr::test {
namespace {

template <class T>
class OrderedSum : public testing::Test {};
TYPED_TEST_SUITE(OrderedSum, AllTypes);

// Compares a rule with its order spelled out, to the bit, for every length, step and misalignment.
template <class T, class Rule>
void expect_order(auto fold) {
    Random random;
    for (Index n = 0; n < 40; ++n) {
        for (const auto& [inc, gap] : {std::pair{1, 0}, {1, 3}, {-3, 0}}) {
            const TestVector<T> x(n, inc, [&](Index) { return random.value<T>(); }, gap);
            const T start = random.value<T>();

            // The start enters lane 0 only; the other lanes begin at zero.
            std::array<T, Rule::lanes> lanes = {start};
            // For n = 13 and a step of 8, Rest::in_lanes spreads all 13 terms over the lanes.
            // Otherwise 8 go there, and the last 5 are added one by one to the folded sum.
            const Index in_lanes = Rule::rest == Rest::in_lanes ? n : round_down(n, Rule::step);
            for (Index i = 0; i < in_lanes; ++i) lanes[i % Rule::lanes] += x[i] * x[i];
            T expected = fold(lanes);
            for (Index i = in_lanes; i < n; ++i) expected += x[i] * x[i];

            const auto sum_of_squares = [&](auto v) {
                return ordered_sum<T, Rule>(n, [=](auto at) { return at.load(v) * at.load(v); }, start);
            };
            const T actual = inc == 1 ? sum_of_squares(x.data()) : sum_of_squares(strided(x.data(), n, inc));
            ASSERT_TRUE(is_identical(actual, expected))
                << Rule::lanes << " lanes, n " << n << ", inc " << inc;
        }
    }
}

TYPED_TEST(OrderedSum, FollowsItsRuleToTheBit) {
    using T = TypeParam;
    expect_order<T, RunningSum>([](auto s) { return s[0]; });
    expect_order<T, SumRule<2, fold::InOrder, Rest::after_fold, 8>>([](auto s) { return s[0] + s[1]; });
    expect_order<T, SumRule<4>>([](auto s) { return ((s[0] + s[1]) + s[2]) + s[3]; });
    expect_order<T, SumRule<4, fold::Halves>>([](auto s) { return (s[0] + s[2]) + (s[1] + s[3]); });
    expect_order<T, SumRule<4, fold::Neighbours, Rest::in_lanes, 16>>(
        [](auto s) { return (s[0] + s[1]) + (s[2] + s[3]); });
    expect_order<T, SumRule<8, fold::Accumulators<2, fold::Neighbours, fold::InOrder>>>(
        [](auto s) { return ((s[0] + s[2]) + (s[4] + s[6])) + ((s[1] + s[3]) + (s[5] + s[7])); });
}

}  // namespace
}  // namespace vtr::test
