/*
 * Times kernels for matrices stored by diagonals: products against memory bandwidth and plain
 * loops, and lower solves against a plain loop and the CSR solve. DiaMatrix owns the matrix with x
 * and y, and passes them to a kernel, while the plain functions work on the same object. The
 * diagonal at distance d = idiag[p] keeps its entry of row i, in column i + d, at val[p * m + i].
 * Products add to y from run to run, while solves first copy x into it.
 */
#include <vtr/spblas.h>

#include <numeric>

#include "support/bench.hpp"

namespace vtr::bench {
namespace {

using Distances = std::vector<Index>;

// Returns consecutive distances: band(-13, 14) ends with the main diagonal, and band(-27 / 2, 27)
// runs from -13 to 13, because the division rounds toward zero.
Distances band(Index lowest, Index count) {
    Distances distances(count);
    std::iota(distances.begin(), distances.end(), lowest);
    return distances;
}

// A square matrix with a heavy main diagonal, and n columns of x and y.
template <Element T>
struct DiaMatrix {
    Index first = 1, m, n;
    Distances idiag;
    // Initialization follows the order of declaration and not that of the constructor's list, so
    // idiag must precede ndiag, and both m and ndiag must precede val.
    Index ndiag = idiag.size();
    T alpha = from_real<T>(0.75);
    std::vector<T> val = random_values<T>(m * ndiag), x = random_values<T>(m * n), y = x;

    DiaMatrix(Index order, const Distances& distances, Index columns = 1)
        : m(order), n(columns), idiag(distances) {
        // A row has at most ndiag - 1 other entries. If these are no larger than 1 in size, the
        // main diagonal outweighs their sum, and a solve does not blow up.
        for (Index p = 0; p < ndiag; ++p) {
            if (idiag[p] == 0) std::fill_n(&val[p * m], m, from_real<T>(ndiag));
        }
    }

    void multiply(auto mv) {
        mv(&first, &m, &m, &m, &alpha, val.data(), &m, idiag.data(), &ndiag, x.data(), y.data());
    }
    // Here the range from first covers the columns of x and y, while in multiply it covers the
    // rows.
    void multiply_columns(auto mm) {
        mm(&first, &n, &m, &m, &alpha, val.data(), &m, idiag.data(), &ndiag, x.data(), &m, nullptr, y.data(),
           &m);
    }

    // For ascending distances that end with 0.
    void solve_lower() {
        // Places in idiag count from 1 for the kernel. With {-60, -1, 0}, places 1 to 2 are the
        // strictly lower diagonals and place 3, which is ndiag, is the main one.
        const Index last_strict = ndiag - 1;
        y = x;
        vtr_spblas_ddia1ntlnf__smout_par(&first, &n, &m, val.data(), &m, idiag.data(), &ndiag, y.data(), &m,
                                         &first, &last_strict, nullptr, &ndiag);
    }
};

template <bool Symmetric, Element T>
[[gnu::noinline]] void plain_product(DiaMatrix<T>& a) {
    const T alpha = a.alpha;
    for (Index j = 0; j < a.n; ++j) {
        const T* x = &a.x[j * a.m];
        T* y = &a.y[j * a.m];
        for (Index p = 0; p < a.ndiag; ++p) {
            const Index d = a.idiag[p];
            const T* values = &a.val[p * a.m];
            // The bounds keep both i and i + d inside the matrix. For order 10, d = -1 gives rows
            // 1 to 9 and d = 3 gives rows 0 to 6; a distance beyond the order gives none.
            for (Index i = std::max<Index>(0, -d); i < std::min(a.m, a.m - d); ++i) {
                const T scaled = values[i] * alpha;
                y[i] += scaled * x[i + d];
                // A stored entry also stands for its mirror image in row i + d. The main diagonal
                // is its own mirror image and would count twice.
                if (Symmetric && d != 0) y[i + d] += scaled * x[i];
            }
        }
    }
}

[[gnu::noinline]] void plain_lower_solve(DiaMatrix<double>& a) {
    a.y = a.x;
    for (Index j = 0; j < a.n; ++j) {
        double* y = &a.y[j * a.m];
        for (Index i = 0; i < a.m; ++i) {
            double rest = y[i];
            for (Index p = 0; p < a.ndiag - 1; ++p) {
                // The distances are negative here, so y[i + d] is already solved. The test drops
                // places to the left of the first column.
                if (i + a.idiag[p] >= 0) rest -= a.val[p * a.m + i] * y[i + a.idiag[p]];
            }
            y[i] = rest / a.val[(a.ndiag - 1) * a.m + i];
        }
    }
}

void add_bandwidth_case(const std::string& name, auto mv, const Distances& distances,
                        const std::string& where, Index bytes) {
    add("spblas/" + name + "/" + std::to_string(distances.size()) + "/" + where, [=](Run& run) {
        // The matrix fills `bytes` together with x and y, which count as two more diagonals: 512
        // KiB with 5 diagonals gives 524288 / (8 * 7) = 9362 rows.
        DiaMatrix<double> a(bytes / (sizeof(double) * (distances.size() + 2)), distances);
        run.against(read_bandwidth(bytes), bytes, [&] { a.multiply(mv); });
    });
}

template <Element T>
void add_general_case(const std::string& shape, Index m, const Distances& distances) {
    add("spblas/" + letter<T> + "dia_general/loop/" + shape, [=](Run& run) {
        DiaMatrix<T> a(m, distances);
        const auto mv = pick<T>(vtr_spblas_sdia1ng__f__mvout_par, vtr_spblas_ddia1ng__f__mvout_par,
                                vtr_spblas_cdia1ng__f__mvout_par, vtr_spblas_zdia1ng__f__mvout_par);
        run.against_loop([&] { plain_product</*Symmetric=*/false>(a); }, [&] { a.multiply(mv); });
    });
}

void add_cases_against_loops(const std::string& shape, Index m, const Distances& lower) {
    Distances whole = lower;
    // Mirrors the strictly lower distances in reverse and skips the 0 at the end: {-7, -3, 0}
    // becomes {-7, -3, 0, 3, 7}. Without the signed cast, a list of one would wrap around.
    for (Index p = Index(lower.size()) - 2; p >= 0; --p) whole.push_back(-lower[p]);

    for_each_type([&]<class T>(T) { add_general_case<T>(shape, m, whole); });
    add("spblas/ddia_general_8_columns/loop/" + shape, [=](Run& run) {
        DiaMatrix<double> a(m, whole, 8);
        run.against_loop([&] { plain_product</*Symmetric=*/false>(a); },
                         [&] { a.multiply_columns(vtr_spblas_ddia1ng__f__mmout_par); });
    });
    add("spblas/ddia_symmetric/loop/" + shape, [=](Run& run) {
        DiaMatrix<double> a(m, lower);
        run.against_loop([&] { plain_product</*Symmetric=*/true>(a); },
                         [&] { a.multiply(vtr_spblas_ddia1nslnf__mvout_par); });
    });
    for (const Index n : {1, 8}) {
        add("spblas/ddia_solve_" + std::to_string(n) + "_columns/loop/" + shape, [=](Run& run) {
            DiaMatrix<double> a(m, lower, n);
            run.against_loop([&] { plain_lower_solve(a); }, [&] { a.solve_lower(); });
        });
    }
}

void solve_against_csr(Run& run) {
    DiaMatrix<double> a(3600, {-60, -1, 0});
    std::vector<double> val;
    std::vector<Index> indx, starts = {1};
    for (Index i = 0; i < a.m; ++i) {
        for (Index p = 0; p < a.ndiag; ++p) {
            // Turns the diagonals into one-based CSR with the same values. Row 0 keeps just its
            // diagonal and row 1 has two entries, so starts begins with 1, 2, 4. Ascending
            // distances put the diagonal last in its row.
            if (i + a.idiag[p] < 0) continue;
            val.push_back(a.val[p * a.m + i]);
            indx.push_back(i + a.idiag[p] + 1);
        }
        starts.push_back(val.size() + 1);
    }
    const auto csr_solve = [&] {
        a.y = a.x;
        vtr_spblas_dcsr1ntlnf__svout_seq(&a.m, nullptr, val.data(), indx.data(), starts.data(),
                                         starts.data() + 1, a.y.data());
    };
    run.in_units_of("CSR", csr_solve, [&] { a.solve_lower(); });
}

const Suite suite([] {
    for (const auto& [where, bytes] :
         {std::pair<std::string, Index>{"cache", 512 << 10}, {"memory", 256 << 20}}) {
        for (const Index count : {5, 27}) {
            add_bandwidth_case("ddia_general", vtr_spblas_ddia1ng__f__mvout_par, band(-count / 2, count),
                               where, bytes);
            // This kernel reads the upper triangle, so its distances start at 0, whereas the
            // symmetric case against loops passes the lower ones.
            add_bandwidth_case("ddia_symmetric", vtr_spblas_ddia1nsunf__mvout_par, band(0, count), where,
                               bytes);
        }
    }
    add("spblas/ddia_solve/60x60_grid", solve_against_csr);
    add_cases_against_loops("tridiagonal_10", 10, {-1, 0});
    add_cases_against_loops("band_31", 31, band(-13, 14));
    add_cases_against_loops("band_301", 301, band(-13, 14));
    add_cases_against_loops("11x11_grid", 121, {-11, -1, 0});
    add_cases_against_loops("23x23x23_grid", 12167, {-529, -23, -1, 0});
    add_cases_against_loops("gap_of_3", 1001, {-7, -3, 0});
    // Large enough to show a time that grows with the square of the order.
    add_general_case<float>("tridiagonal_16_million", 16'000'000, {-1, 0, 1});
});

}  // namespace
}  // namespace vtr::bench
