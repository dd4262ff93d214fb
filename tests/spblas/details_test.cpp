// Orders of operations, malformed rows, and the names outside the table.
#include <vtr/spblas.h>

#include "support/arrays.hpp"

namespace vtr::test {
namespace {

// One row, the first, with these values in the columns 1, 2, ...; the other rows are empty, and x is all
// ones.
template <class T, class I>
class OneRow {
public:
    OneRow(std::vector<T> values)
        : val_(values), m_(values.size()), indx_(m_), pntrb_(m_, 1 + m_), pntre_(pntrb_), x_(m_, 1) {
        std::iota(indx_.begin(), indx_.end(), 1);
        pntrb_[0] = 1;
    }

    // The first element of y after an mv or an mm kernel has run, if all were y0 before.
    T result(void (*mv)(VTR_PARAMETERS_csr_mv_par(T, I)), T alpha, T y0) const {
        std::vector<T> y(m_, y0);
        mv(&first_, &first_, &m_, &alpha, val_.data(), indx_.data(), pntrb_.data(), pntre_.data(), x_.data(),
           y.data());
        return y[0];
    }
    T result(void (*mm)(VTR_PARAMETERS_csr_mm_par(T, I)), T alpha, T y0) const {
        std::vector<T> y(m_, y0);
        mm(&first_, &first_, &m_, &m_, &alpha, val_.data(), indx_.data(), pntrb_.data(), pntre_.data(),
           x_.data(), &m_, y.data(), &m_);
        return y[0];
    }

private:
    std::vector<T> val_;
    I first_ = 1, m_;
    std::vector<I> indx_, pntrb_, pntre_;
    std::vector<T> x_;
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
    long_row[0] = 0x1p24f;
    long_row[8] = -0x1p24f;
    EXPECT_EQ((OneRow<float, int64_t>{long_row}.result(vtr_spblas_scsr1ntunf__mmout_par, 1, 0)), 14);
    long_row.pop_back();
    EXPECT_EQ((OneRow<float, int64_t>{long_row}.result(vtr_spblas_scsr1ntunf__mmout_par, 1, 0)), 6);

    EXPECT_TRUE(std::isnan(Row{{infinity}}.result(vtr_spblas_dcsr1ng__f__mvout_par, 0, 1)));
}

TEST(SparseOrders, ABlockTakesWholeRowsBeforeMirrorImages) {
    // Row 1 of the upper triangle has the terms big and -big, and gets the image 1 from row 0.
    const Index m = 3, n = 1, rows[] = {1, 2, 4, 4}, indx[] = {2, 2, 3};
    const double val[] = {1, 2 * big, -2 * big}, x[] = {1, 1, 1};
    double y[m] = {};
    vtr_spblas_dcsr1nsunf__mmout_par(&n, &n, &m, &n, &one<double>, val, indx, rows, rows + 1, x, &m, y, &m);
    EXPECT_EQ(y[1], 1);
}

TEST(SparseOrders, AColumnHasTheSameBitsInEveryGroup) {
    // A full matrix, so that the triangles have an excess, and enough row-major columns for groups of all
    // widths.
    constexpr int32_t m = 19, n = 47, first = 1;
    Random random;
    std::vector<float> val(m * m), b(m * n);
    std::vector<int32_t> indx(m * m), rows(m + 1);
    for (float& value : val) value = random.value<float>();
    for (float& value : b) value = random.value<float>();
    for (int32_t p = 0; p < m * m; ++p) indx[p] = p % m;
    for (int32_t i = 0; i <= m; ++i) rows[i] = i * m;
    const float alpha = 0.3f;

    for (const auto mm : {vtr_spblas_lp64_scsr0ng__c__mmout_par, vtr_spblas_lp64_scsr0nsluc__mmout_par,
                          vtr_spblas_lp64_scsr0nau_c__mmout_par, vtr_spblas_lp64_scsr0ntunc__mmout_par,
                          vtr_spblas_lp64_scsr0ttluc__mmout_par}) {
        const auto multiply = [&](int32_t from, int32_t to, std::vector<float>& c) {
            mm(&from, &to, &m, &n, &alpha, val.data(), indx.data(), rows.data(), rows.data() + 1, b.data(),
               &n, c.data(), &n);
        };
        std::vector<float> together = b, one_by_one = b;
        multiply(first, n, together);
        for (int32_t k = first; k <= n; ++k) multiply(k, k, one_by_one);
        EXPECT_EQ(together, one_by_one);
    }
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
