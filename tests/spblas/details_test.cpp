// Orders of operations, malformed rows, and the names outside the table.
#include <vtr/spblas.h>

#include "support/arrays.hpp"

namespace vtr::test {
namespace {

// One row, the first, with these values in the columns 1, 2, ...; the other rows are empty.
template <class T, class I>
struct OneRow {
    std::vector<T> val;
    I first = 1, m = val.size();
    std::vector<I> indx = std::vector<I>(m), pntrb = std::vector<I>(m, 1 + m), pntre = pntrb;
    std::vector<T> x = std::vector<T>(m, 1);

    T result(auto kernel, T alpha, T y0) {
        std::iota(indx.begin(), indx.end(), 1);
        pntrb[0] = 1;
        std::vector<T> y(m, y0);
        if constexpr (std::invocable<decltype(kernel), I*, I*, I*, T*, T*, I*, I*, I*, T*, T*>) {
            kernel(&first, &first, &m, &alpha, val.data(), indx.data(), pntrb.data(), pntre.data(), x.data(),
                   y.data());
        } else {
            kernel(&first, &first, &m, &m, &alpha, val.data(), indx.data(), pntrb.data(), pntre.data(),
                   x.data(), &m, y.data(), &m);
        }
        return y[0];
    }
};

constexpr double big = 0x1p53;  // absorbs a 1

TEST(SparseOrders, ShowInTheResults) {
    using Row = OneRow<double, int64_t>;
    // Four partial sums let the large terms cancel before they meet the small ones; one running sum does not.
    const std::vector<double> row = {big, 1, 1, 1, -big, 1, 1, 1, 1};
    EXPECT_EQ(Row{row}.result(vtr_spblas_dcsr1ng__f__mvout_par, 1, 0), 7);
    EXPECT_EQ(Row{row}.result(vtr_spblas_dcsr1ng__f__mmout_par, 1, 0), 7);
    EXPECT_EQ(Row{row}.result(vtr_spblas_dcsr1nsunf__mvout_par, 1, 0), 4);
    EXPECT_EQ(Row{row}.result(vtr_spblas_dcsr1ng__f__gemvout_par, nan, nan), 4);

    // What lies outside the triangle is added and taken back, except in one pass.
    EXPECT_EQ((Row{{1, big}}.result(vtr_spblas_dcsr1ntlnf__mvout_par, 1, 0)), 0);
    EXPECT_EQ((Row{{1, nan}}.result(vtr_spblas_dcsr1nslnf__mvout_par, 1, 0)), 1);

    // The two widths add a unit diagonal at different moments.
    EXPECT_EQ((Row{{big}}.result(vtr_spblas_dcsr1nsluf__mvout_par, 1, 0)), 1);
    EXPECT_EQ((OneRow<double, int32_t>{{big}}.result(vtr_spblas_lp64_dcsr1nsluf__mvout_par, 1, 0)), 0);

    // From 16 entries on, floats take eight partial sums.
    std::vector<float> long_row(16, 1);
    long_row[0] = 0x1p24f, long_row[8] = -0x1p24f;
    EXPECT_EQ((OneRow<float, int64_t>{long_row}.result(vtr_spblas_scsr1ntunf__mmout_par, 1, 0)), 14);
    long_row.pop_back();
    EXPECT_EQ((OneRow<float, int64_t>{long_row}.result(vtr_spblas_scsr1ntunf__mmout_par, 1, 0)), 6);

    EXPECT_TRUE(std::isnan(Row{{infinity}}.result(vtr_spblas_dcsr1ng__f__mvout_par, 0, 1)));
}

TEST(SparseSolves, AMissingDiagonalIsZeroAndNothingBehindTheRowIsRead) {
    // Row 0 has its diagonal entry; row 1 only one to the left of it, the last of the arrays.
    const Index m = 2, pntrb[] = {0, 1}, pntre[] = {1, 2}, rowind[] = {0, 1};
    const GuardedArray<double> val(2, 1);
    const GuardedArray<Index> indx(2, 0);
    for (const auto solve : {vtr_spblas_dcsr0ntlnc__svout_seq, vtr_spblas_dcsr0ntunc__svout_seq,
                             vtr_spblas_dcsr0ttunc__svout_seq, vtr_spblas_dcsr0nd_nc__svout_seq}) {
        double y[] = {1, 3};
        solve(&m, &one<double>, val.data(), indx.data(), pntrb, pntre, y);
        EXPECT_EQ(std::pair(y[0], y[1]), std::pair(1.0, infinity));
    }
    double y[] = {1, 3};
    vtr_spblas_dcoo0ntlnc__svout_seq(&m, nullptr, nullptr, val.data(), rowind, indx.data(), &m, nullptr, y);
    EXPECT_EQ(std::pair(y[0], y[1]), std::pair(1.0, infinity));
}

TEST(SparseUtilities, SymmetricProductOfAWholeMatrix) {
    const int32_t m = 3, base = 1, rows[] = {0, 1, 1, 4}, indx[] = {1, 1, 2, 3};
    const double val[] = {2, 3, 4, 5}, x[] = {1, 10, 100};
    for (const int32_t diagonal_last : {1, 0}) {
        std::array<double, 3> y = {};
        vtr_spblas_lp64_dcsrsymmvs(&diagonal_last, &m, val, indx, rows, x, y.data(), nullptr, &base);
        EXPECT_EQ(y, (std::array<double, 3>{302, 400, diagonal_last ? 543.0 : 1043.0}));
    }
}

TEST(SparseUtilities, ResultsOfThreadsAreAddedUp) {
    const float w[] = {1, 2, 3, 4, 10, 20, 30, 40, 100, 200, 300, 400}, *parts[] = {w, w + 4, w + 8};
    const Index one = 1, two = 2, three = 3, four = 4;
    std::array<float, 3> y = {};
    vtr_spblas_ssplit_par(&two, &three, &three, &four, w, y.data());
    EXPECT_EQ(y, (std::array<float, 3>{0, 22, 33}));
    vtr_spblas_szeros(y.data(), &two);
    vtr_spblas_ssplit_syml_par(&four, &two, &two, nullptr, parts, y.data());
    EXPECT_EQ(y, (std::array<float, 3>{330, 440, 33}));
    vtr_spblas_ssplit_symu_par(&one, &three, &two, nullptr, parts, y.data());
    EXPECT_EQ(y[0], 470);
}

TEST(SparseUtilities, Scalars) {
    Complex<double> z;
    int32_t flag;
    vtr_spblas_zones(&z);
    vtr_spblas_zneones(&z);
    vtr_spblas_lp64_zzerocheck(&z, &flag);
    EXPECT_TRUE(same_bits(z, {-1, 0}) && flag == 1);
}

}  // namespace
}  // namespace vtr::test
