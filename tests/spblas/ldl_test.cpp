// The solve with L D L^T: the right-hand side is made from a known solution with dense products.
#include <vtr/spblas.h>

#include "support/reference.hpp"

namespace vtr::test {
namespace {

// Builds random factors L and D of small integers, multiplies a known solution by L^T, D and L in
// turn, and lets the sparse solve undo these products. Factor fills dense and sparse arrays in one
// pass; times uses the dense ones, check_solves passes on the sparse ones. Small integers keep the
// arithmetic exact, so results are compared for equality.
constexpr int32_t n = 70;
using Vector = std::vector<double>;

// A factor of small integers, in dense and in sparse form. All that must not be read is NaN or out of range.
struct Factor {
    double l[n][n] = {}, d[n][n] = {};
    // Only the first row of a pair gets an off-diagonal; a NaN read from another place would
    // spread into the solution.
    Vector values, diagonal, off_diagonal = Vector(n, nan);
    std::vector<int32_t> positions = {0}, rows;
    uint32_t mask[3] = {};

    explicit Factor(const std::vector<int32_t>& pair_starts) {
        Random random;
        for (int32_t i = 0; i < n;) {
            const int order = std::ranges::count(pair_starts, i) ? 2 : 1;
            for (int32_t row = i + order; row < n; ++row) {
                if (random.between(0, 5) != 0) continue;
                for (int k = 0; k < order; ++k) {
                    l[row][i + k] = random.small_integer<double>();
                    values.push_back(l[row][i + k]);
                    rows.push_back(k == 0 ? row : INT32_MAX);
                }
            }
            // A pair repeats its end position, so column i spans the values of both columns and
            // column i + 1 is empty.
            positions.insert(positions.end(), order, values.size());
            add_pivot(i, order);
            i += order;
        }
    }

    // Their inverses are exact.
    void add_pivot(int32_t i, int order) {
        for (int32_t k = i; k < i + order; ++k) {
            l[k][k] = 1;
            // A pair has the block 2, -4, -4, 6 with determinant -4, so its inverse is -1.5, -1,
            // -1, -0.5.
            d[k][k] = k == i ? 2 : 6;
            diagonal.push_back(d[k][k]);
            // Both rows of a pair are marked: the pair at 31 sets bit 31 of word 0 and bit 0 of
            // word 1.
            if (order == 2) mask[k / 32] |= 1u << k % 32;
        }
        if (order == 2) off_diagonal[i] = d[i][i + 1] = d[i + 1][i] = -4;
    }
};

template <class Elements>
Vector times(Elements element, const Vector& x) {
    Vector y(n);
    for (int i = 0; i < n; ++i) {
        for (int j = 0; j < n; ++j) y[i] += element(i, j) * x[j];
    }
    return y;
}

template <class I>
void check_solves(void (*solve)(VTR_ILDLT_SV_PARAMETERS(I))) {
    for (const std::vector<int32_t>& pair_starts : {std::vector<int32_t>{}, {0, 2, 31, 40, n - 2}}) {
        const Factor f(pair_starts);
        Random random;
        Vector solution(n);
        for (double& x : solution) x = random.small_integer<double>();
        const Vector after_transpose = times([&](int i, int j) { return f.l[j][i]; }, solution);
        const Vector halfway = times([&](int i, int j) { return f.d[i][j]; }, after_transpose);
        const Vector right_hand_side = times([&](int i, int j) { return f.l[i][j]; }, halfway);

        // The second solve goes the way that the first has found.
        I path = VTR_ILDLT_ANY_PIVOTS;
        for (int round = 0; round < 2; ++round) {
            Vector b = right_hand_side, y(n, nan);
            const uint32_t* mask = path == VTR_ILDLT_ANY_PIVOTS ? f.mask : nullptr;
            solve(&n, f.values.data(), f.positions.data(), f.rows.data(), f.diagonal.data(),
                  f.off_diagonal.data(), nullptr, mask, b.data(), y.data(), &path);
            // The forward step with L is done in place, so b ends as D L^T x.
            EXPECT_EQ(b, halfway);
            EXPECT_EQ(y, solution);
            EXPECT_EQ(path, pair_starts.empty() ? VTR_ILDLT_SINGLE_PIVOTS : VTR_ILDLT_ANY_PIVOTS);
        }
    }

    I path = VTR_ILDLT_DO_NOTHING;
    // Even the order is null, so this path has to return before it reads anything else.
    solve(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &path);
    EXPECT_EQ(path, VTR_ILDLT_DO_NOTHING);
}

TEST(SparseLdl, SolvesWithPivotsOfBothOrders) {
    check_solves<int64_t>(vtr_spblas_vtr_ildlt_sv);
    check_solves<int32_t>(vtr_spblas_lp64_vtr_ildlt_sv);
}

}  // namespace
}  // namespace vtr::test
