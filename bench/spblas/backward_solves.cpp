// Solves that take the rows of a matrix from the last to the first, which the processor does not foresee. The
// matrices are triangular bands of at least 60 MB.
#include <vtr/spblas.h>

#include "common/options.hpp"
#include "support/bench.hpp"

namespace vtr::bench {
namespace {

enum class Rows {
    of_50,       // 160,000 rows with 50 entries each
    of_1_to_15,  // 800,000 rows, and the processor cannot foresee where one ends
};

// In CSR, with ones on the diagonal or without it.
struct Triangle {
    const double alpha = 1;
    const int32_t m;
    std::vector<double> values = random_values<double>(8'000'000), y = random_values<double>(m);
    std::vector<int32_t> columns, positions = {0};

    explicit Triangle(Uplo uplo, Rows rows, Diag diag = Diag::non_unit)
        : m(rows == Rows::of_50 ? 160'000 : 800'000) {
        std::mt19937 engine;
        const int32_t gap = diag == Diag::unit ? 1 : 0;
        for (int32_t i = 0; i < m; ++i) {
            const int32_t width = rows == Rows::of_50 ? 50 : 1 + engine() % 15;
            const int32_t first = uplo == Uplo::lower ? std::max(0, i - width + 1) : i + gap;
            const int32_t end = uplo == Uplo::lower ? i + 1 : std::min(m, i + width);
            // Small beside the diagonal, so that y stays finite when it is solved again and again.
            for (int32_t j = first; j < end; ++j) {
                values[columns.size()] = i == j ? 1 : values[columns.size()] / 50;
                columns.push_back(j);
            }
            positions.push_back(columns.size());
        }
    }

    void solve(auto sv) {
        sv(&m, &alpha, values.data(), columns.data(), positions.data(), positions.data() + 1, y.data());
    }
};

void add_solves(const std::string& ending, Rows rows) {
    add("spblas/backward_solve/dcsr0ntun" + ending, [=](Run& run) {
        Triangle lower(Uplo::lower, rows), upper(Uplo::upper, rows);
        run.in_units_of(
            "forward", [&] { lower.solve(vtr_spblas_lp64_dcsr0ntlnc__svout_seq); },
            [&] { upper.solve(vtr_spblas_lp64_dcsr0ntunc__svout_seq); });
    });
    // Half of it goes forward. The columns of the factor are the rows of an upper triangle.
    add("spblas/backward_solve/ildlt_sv" + ending, [=](Run& run) {
        Triangle factor(Uplo::upper, rows, Diag::unit);
        const std::vector<double> diagonal(factor.m, 1);
        std::vector<double> b(factor.m);
        int32_t path = VTR_ILDLT_SINGLE_PIVOTS;
        const Index bytes = std::ssize(factor.columns) * (sizeof(double) + sizeof(int32_t));
        run.against(read_bandwidth(bytes), 2 * bytes, [&] {
            b = diagonal;
            vtr_spblas_lp64_vtr_ildlt_sv(&factor.m, factor.values.data(), factor.positions.data(),
                                         factor.columns.data(), diagonal.data(), nullptr, nullptr, nullptr,
                                         b.data(), factor.y.data(), &path);
        });
    });
}

const Suite suite([] {
    add_solves("/memory", Rows::of_50);
    add_solves("/short_rows/memory", Rows::of_1_to_15);
});

}  // namespace
}  // namespace vtr::bench
