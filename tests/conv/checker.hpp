// Compares results of any method with the defining sums in higher precision.
#pragma once

#include "conv/problems.hpp"

namespace vtr::test {

template <Element D>
Wide defining_sum(const Case& c, const TestArray<D>& x, const TestArray<D>& y, const Numbers& k) {
    Wide sum = 0;
    Numbers j(c.rank());
    for_each_index(c.x.shape, [&](const Numbers& i) {
        for (int d = 0; d < c.rank(); ++d) {
            j[d] = c.start[d] + k[d] * c.decimation[d] + (c.job == VTR_CONV_CONVOLUTION ? -i[d] : i[d]);
            if (j[d] < 0 || j[d] >= c.y.shape[d]) return;
        }
        sum += widen(x[i]) * widen(y[j]);
    });
    return sum;
}

template <Element D, Element A>
class Checker : public testing::Test {
protected:
    TestArray<D> random_array(const Layout& layout) {
        return TestArray<D>(
            layout, [&](const Numbers&) { return random.value<D>(); }, random.between(0, 1) * 3);
    }

    // The errors of the arithmetic are measured against the largest possible output; the one rounding to the
    // precision of the data is measured against the output itself.
    void expect_right(const Case& c, const TestArray<D>& x, const TestArray<D>& y, const TestArray<D>& z) {
        if (HasFailure()) return;  // one wrong result tells enough
        const long double largest = 2 * std::sqrt(1.0L * count_of(c.x.shape) * count_of(c.y.shape));
        TestArray<D> with_untouched_gaps(c.z);
        for_each_index(c.z.shape, [&](const Numbers& k) {
            with_untouched_gaps.set(k, z[k]);
            if (HasFailure()) return;
            const Wide expected = defining_sum(c, x, y, k);
            const long double roundings = std::abs(expected) + 4 * largest * epsilon<A> / epsilon<D>;
            ASSERT_TRUE(is_close(z[k], expected, roundings)) << c << ", at " << testing::PrintToString(k);
        });
        EXPECT_TRUE(z.storage == with_untouched_gaps.storage) << c;
    }

    void check(const Case& c) {
        if (HasFailure()) return;
        const TestArray<D> x = random_array(c.x), y = random_array(c.y);
        TestArray<D> z(c.z);
        ASSERT_EQ((Task<D, A>(c).run(x, y, z)), VTR_CONV_SUCCESS) << c;
        expect_right(c, x, y, z);
    }

    Random random;
};

}  // namespace vtr::test
