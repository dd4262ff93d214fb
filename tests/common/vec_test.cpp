/*
 * Checks vector loops and the transposition of a block against scalar arithmetic. The loop test
 * updates y through for_each_vector, then compares its elements with the scalar formula and asks
 * whether the gaps are intact. The transposition test reads its answers from the array the rows
 * were loaded from.
 */
#include "common/loops.hpp"
#include "support/arrays.hpp"

namespace vtr::test {
namespace {

template <class T>
class Vectors : public testing::Test {};
TYPED_TEST_SUITE(Vectors, AllTypes);

TYPED_TEST(Vectors, LoopsGiveTheBitsOfScalarArithmeticAndStayInsideTheirOperands) {
    using T = TypeParam;
    Random random;
    const auto any = [&](Index) { return random.value<T>(); };
    const T alpha = any(0);
    for (Index n = 0; n < 40; ++n) {
        for (const auto& [inc, gap] : {std::pair{1, 0}, {1, 5}, {2, 0}, {-3, 1}}) {
            // y is overwritten by the loop, while its twin keeps the old operand for the scalar
            // formula.
            const TestVector<T> x(n, inc, any, gap), before(n, inc, any, gap), y = before;
            const auto update = [&](auto from, auto to) {
                for_each_vector<T>(n, [=, factor = Multiplier(alpha)](auto at) {
                    at.store(to, factor * at.load(from) - conj(at.load(from)) * at.load(to));
                });
            };
            inc == 1 ? update(x.data(), y.data())
                     : update(strided(x.data(), n, inc), strided(y.data(), n, inc));

            for (Index i = 0; i < n; ++i)
                ASSERT_TRUE(is_identical(y[i], alpha * x[i] - conj(x[i]) * before[i]));
            ASSERT_TRUE(y.gaps_intact());
        }
    }
}

TYPED_TEST(Vectors, TransposeExchangesRowsAndColumns) {
    using V = Vec<TypeParam>;
    TypeParam square[V::lanes][V::lanes];
    std::array<V, V::lanes> rows;
    for (int i = 0; i < V::lanes; ++i) {
        // Row 1, column 2 holds 12, with imaginary part -2 in complex types. Up to ten lanes, no
        // two elements are equal.
        for (int j = 0; j < V::lanes; ++j) square[i][j] = number<TypeParam>(10 * i + j, -j);
        rows[i] = V::load(square[i]);
    }
    transpose(rows);
    for (int i = 0; i < V::lanes; ++i) {
        for (int j = 0; j < V::lanes; ++j) EXPECT_EQ(rows[i][j], square[j][i]);
    }
}

}  // namespace
}  // namespace vtr::test
