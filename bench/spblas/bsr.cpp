/*
 * Measures products and triangular solves with block sparse row matrices. Large ones are held
 * against memory bandwidth, peak speed or a related library call, and small ones against textbook
 * loops; products with the diagonal alone also run against a loop. Each case builds a BsrMatrix,
 * which owns the matrix and the dense operands and passes them to the library in the order its
 * routines expect, while the plain loops read the same members directly. The index base also
 * decides the layout: base 0 means row-major blocks and dense matrices, base 1 column-major ones.
 */
#include <vtr/spblas.h>

#include "support/bench.hpp"

namespace vtr::bench {
namespace {

// 512 KiB and 256 MiB.
constexpr Index cache = 512 << 10, memory = 256 << 20;
// The routines take their flags by address, which a literal does not have.
constexpr Index yes = 1, no = 0;

// Where the neighbouring blocks of a block row lie.
enum class Band { around_diagonal, up_to_diagonal, from_diagonal };

// The diagonal block itself is not counted: of nine blocks in a row, 4, 8 or 0 lie to its left.
Index blocks_left_of_diagonal(Band band, Index per_row) {
    switch (band) {
    case Band::around_diagonal: return per_row / 2;
    case Band::up_to_diagonal: return per_row - 1;
    default: return 0;
    }
}

// m block rows with a heavy main diagonal, and n dense columns.
template <Element T>
struct BsrMatrix {
    Index base, m, lb, n;
    // The distance between rows of x and y in base 0, where a row holds n numbers, and between
    // columns in base 1, where a column holds m * lb.
    Index first = 1, ld = base == 0 ? n : m * lb;
    T alpha = from_real<T>(0.75);
    std::vector<T> val, x = random_values<T>(m * lb * n), y = x;
    // starts counts blocks from 0 whatever the base is; only indx carries the base. It ends up
    // with m + 1 entries, so row i lies between starts[i] and starts[i + 1].
    std::vector<Index> indx, starts = {0};

    BsrMatrix(Index index_base, Index block_rows, Index order, Index columns, Band band, Index per_row = 9)
        : base(index_base), m(block_rows), lb(order), n(columns) {
        const Index left = blocks_left_of_diagonal(band, per_row);
        // Room for full rows. Those near the edges of the matrix are cut short, so the end of val
        // can stay unused, and the number of blocks is indx.size(). Three blocks up to the
        // diagonal give starts of 0, 1, 3, 6.
        val = random_values<T>(m * per_row * lb * lb);
        for (Index i = 0; i < m; ++i) {
            for (Index j = std::max<Index>(0, i - left); j < std::min(m, i - left + per_row); ++j) {
                // Runs for the diagonal block only. Its index has not been pushed yet, so
                // indx.size() is still its own position, and steps of lb + 1 follow its diagonal
                // in either layout. The value is the number of entries in a full row, 27 for nine
                // blocks of order 3.
                for (Index r = 0; r < lb && j == i; ++r) {
                    val[indx.size() * lb * lb + r * (lb + 1)] = from_real<T>(per_row * lb);
                }
                indx.push_back(j + base);
            }
            starts.push_back(indx.size());
        }
    }

    // So many block rows of nine blocks fill about so many bytes.
    static Index rows_in(Index bytes, Index order, Index columns = 1) {
        // Each block has its values and an 8-byte index, each row an 8-byte start and its share of
        // x and y. For doubles of order 2 that is 9 * 40 + 8 + 32 = 400 bytes, so 512 KiB hold
        // 1310 rows.
        return bytes / (9 * (order * order * sizeof(T) + 8) + 8 + 2 * order * columns * sizeof(T));
    }

    void multiply_vector(auto mv) {
        // m is passed for the rows and for the columns, as the matrix is square. The starts are
        // passed twice, one entry apart, as the begin and the end of each row.
        mv(&first, &m, &m, &lb, &alpha, val.data(), indx.data(), starts.data(), starts.data() + 1, x.data(),
           y.data());
    }
    void multiply(auto mm, const auto&... flags) {
        // The flags come first, one for a general product and two for a symmetric one, so their
        // number is left to the caller.
        mm(&flags..., &m, &n, &lb, &alpha, val.data(), indx.data(), starts.data(), starts.data() + 1,
           x.data(), &ld, y.data(), &ld);
    }
    void solve(auto gauss, Index lower) {
        // The routine solves in place, so without the copy each repetition would go on from the
        // last solution. plain_lower_solve copies too, which keeps the two times comparable.
        y = x;
        gauss(&lower, &yes, &m, &n, &lb, val.data(), indx.data(), starts.data(), starts.data() + 1, y.data(),
              &ld);
    }
};

enum class Product { general, transposed, symmetric_lower };

// The textbook loops: entry by entry as they are stored.
template <Index Base, Product Kind, Element T>
[[gnu::noinline]] void plain_product(BsrMatrix<T>& a) {
    // The steps from one row and from one column of the dense matrices to the next. In base 0 with
    // three columns, row 5 and column 2 are at 5 * 3 + 2 = 17.
    const Index lb = a.lb, n = a.n, down = Base == 0 ? n : 1, across = Base == 0 ? 1 : a.ld;
    const T alpha = a.alpha;
    const T* x = a.x.data();
    T* y = a.y.data();
    const auto add_entry = [&](Index row, Index column, T scaled) {
        if (n == 1) {
            y[row] += scaled * x[column];
        } else {
            for (Index j = 0; j < n; ++j) {
                y[row * down + j * across] += scaled * x[column * down + j * across];
            }
        }
    };
    for (Index i = 0; i < a.m; ++i) {
        for (Index p = a.starts[i]; p < a.starts[i + 1]; ++p) {
            const Index left = (a.indx[p] - Base) * lb;
            for (Index line = 0; line < lb; ++line) {
                for (Index k = 0; k < lb; ++k) {
                    const Index row = i * lb + (Base == 0 ? line : k), column = left + (Base == 0 ? k : line);
                    const T scaled = a.val[(p * lb + line) * lb + k] * alpha;
                    // The diagonal blocks are stored whole, so their upper halves have to be
                    // skipped: those entries are already covered by mirroring the lower ones.
                    if (Kind == Product::symmetric_lower && column > row) continue;
                    if (Kind != Product::transposed) add_entry(row, column, scaled);
                    // An entry below the diagonal counts a second time with row and column
                    // exchanged. One on the diagonal must not, or it would be added twice.
                    if (Kind == Product::transposed || (Kind == Product::symmetric_lower && column < row)) {
                        add_entry(column, row, scaled);
                    }
                }
            }
        }
    }
}

[[gnu::noinline]] void plain_row_major_diagonal_product(BsrMatrix<double>& a) {
    const Index lb = a.lb, n = a.n;
    for (Index i = 0; i < a.m; ++i) {
        for (Index p = a.starts[i]; p < a.starts[i + 1]; ++p) {
            // The index is compared without taking off a base, so this loop is for matrices of
            // base 0.
            if (a.indx[p] != i) continue;
            for (Index r = 0; r < lb; ++r) {
                const double scaled = a.val[(p * lb + r) * lb + r] * a.alpha;
                const double* x = &a.x[(i * lb + r) * n];
                double* y = &a.y[(i * lb + r) * n];
                for (Index j = 0; j < n; ++j) y[j] += scaled * x[j];
            }
        }
    }
}

// Base 1, one column; the diagonal block is the last of its row.
[[gnu::noinline]] void plain_lower_solve(BsrMatrix<double>& a) {
    a.y = a.x;
    const Index lb = a.lb;
    for (Index i = 0; i < a.m; ++i) {
        for (Index r = 0; r < lb; ++r) {
            // Every block before this one belongs to rows that are already solved, so y holds
            // their final values.
            const Index diagonal = a.starts[i + 1] - 1;
            double rest = a.y[i * lb + r];
            for (Index p = a.starts[i]; p <= diagonal; ++p) {
                const double* solved = &a.y[(a.indx[p] - 1) * lb];
                // Within the diagonal block only the unknowns before r are known: for r = 1 that
                // is c = 0 alone. The other blocks take part in full.
                for (Index c = 0; c < (p == diagonal ? r : lb); ++c) {
                    rest -= a.val[(p * lb + c) * lb + r] * solved[c];
                }
            }
            // The constructor puts per_row * lb on the diagonal, so this never divides by zero.
            a.y[i * lb + r] = rest / a.val[(diagonal * lb + r) * lb + r];
        }
    }
}

void add_cases_against_limits() {
    using Matrix = BsrMatrix<double>;
    for (const auto& [where, size] : {std::pair<std::string, Index>{"cache", cache}, {"memory", memory}}) {
        for (const Index lb : {2, 3, 4, 6, 8}) {
            add("spblas/dbsr_gemv/" + std::to_string(lb) + "/" + where, [lb, bytes = size](Run& run) {
                Matrix a(1, Matrix::rows_in(bytes, lb), lb, 1, Band::around_diagonal);
                run.against(read_bandwidth(bytes), bytes,
                            [&] { a.multiply_vector(vtr_spblas_dbsr1ng__f__gemvout_par); });
            });
        }
    }
    for (const Index lb : {2, 3, 4}) {
        add("spblas/dbsr_symmetric/" + std::to_string(lb) + "/memory", [=](Run& run) {
            // Only the lower triangle is stored. The symmetric product uses each block for two
            // places, while the general one, its unit here, goes through the same blocks once.
            Matrix a(1, Matrix::rows_in(memory, lb), lb, 1, Band::up_to_diagonal);
            run.in_units_of(
                "gemv", [&] { a.multiply_vector(vtr_spblas_dbsr1ng__f__gemvout_par); },
                [&] { a.multiply_vector(vtr_spblas_dbsr1nslnf__mvout_par); });
        });
    }
    for (const Index lb : {3, 8}) {
        const auto add_backward_solve = [=](const std::string& name, auto gauss, Band lower, Band upper) {
            add("spblas/backward_solve/" + name + "/" + std::to_string(lb) + "/memory", [=](Run& run) {
                // Half the memory for each, because the case holds two matrices, one for each
                // direction.
                const Index rows = Matrix::rows_in(memory / 2, lb);
                Matrix a(1, rows, lb, 1, lower), b(1, rows, lb, 1, upper);
                run.in_units_of("forward", [&] { a.solve(gauss, yes); }, [&] { b.solve(gauss, no); });
            });
        };
        add_backward_solve("dbsr", vtr_spblas_dbsr_gauss, Band::up_to_diagonal, Band::from_diagonal);
        // The bands change places because dbsc takes the same arrays as block columns, and a
        // column of a lower triangle begins at the diagonal.
        add_backward_solve("dbsc", vtr_spblas_dbsc_gauss, Band::from_diagonal, Band::up_to_diagonal);
    }
    for (const Index base : {0, 1}) {
        for (const Index lb : {3, 4, 8}) {
            add("spblas/dbsr_general_8_columns/base" + std::to_string(base) + "/" + std::to_string(lb),
                [=](Run& run) {
                    Matrix a(base, Matrix::rows_in(cache, lb, 8), lb, 8, Band::around_diagonal);
                    const auto mm = base == 0 ? vtr_spblas_cspblas_dbsrmmgen : vtr_spblas_dbsrmmgen;
                    // One multiplication and one addition for every stored entry and column: 2 * 8
                    // * 9 = 144 operations for a block of order 3.
                    run.against(peak<double>(), 2 * a.n * a.indx.size() * lb * lb,
                                [&] { a.multiply(mm, yes); });
                });
        }
    }
}

// Small matrices with three blocks in a row.
template <Index Base, Element T>
void add_products_against_loops(Index lb, Index n, auto mmgen, auto mmsym) {
    const std::string ending =
        "/loop/base" + std::to_string(Base) + "/" + std::to_string(lb) + "/" + std::to_string(n) + "_columns";
    const auto add_case = [&](const std::string& name, auto loop, auto product) {
        add("spblas/" + letter<T> + name + ending, [=](Run& run) {
            // With no block right of the diagonal, the same matrix suits all three kinds of
            // product. Its 20 rows hold 1 + 2 + 18 * 3 = 57 blocks.
            BsrMatrix<T> a(Base, 20, lb, n, Band::up_to_diagonal, 3);
            run.against_loop([&] { loop(a); }, [&] { product(a); });
        });
    };
    add_case("bsr_general", plain_product<Base, Product::general, T>,
             [=](BsrMatrix<T>& a) { a.multiply(mmgen, yes); });
    add_case("bsr_transposed", plain_product<Base, Product::transposed, T>,
             [=](BsrMatrix<T>& a) { a.multiply(mmgen, no); });
    add_case("bsr_symmetric", plain_product<Base, Product::symmetric_lower, T>,
             [=](BsrMatrix<T>& a) { a.multiply(mmsym, yes, yes); });
}

void add_cases_against_loops() {
    for (const Index lb : {1, 2, 3, 5, 7, 13}) {
        for (const Index n : {1, 3}) {
            add_products_against_loops<0, double>(lb, n, vtr_spblas_cspblas_dbsrmmgen,
                                                  vtr_spblas_cspblas_dbsrmmsym);
            add_products_against_loops<1, double>(lb, n, vtr_spblas_dbsrmmgen, vtr_spblas_dbsrmmsym);
        }
        add_products_against_loops<0, Complex<double>>(lb, 1, vtr_spblas_cspblas_zbsrmmgen,
                                                       vtr_spblas_cspblas_zbsrmmsym);
        add("spblas/dbsr_solve/loop/" + std::to_string(lb), [=](Run& run) {
            BsrMatrix<double> a(1, 20, lb, 1, Band::up_to_diagonal, 3);
            run.against_loop([&] { plain_lower_solve(a); }, [&] { a.solve(vtr_spblas_dbsr_gauss, yes); });
        });
        // The same work, with the transpose of the same matrix.
        add("spblas/dbsc_solve/loop/" + std::to_string(lb), [=](Run& run) {
            BsrMatrix<double> a(1, 20, lb, 1, Band::up_to_diagonal, 3);
            // Read as columns, the rows of the lower triangle form an upper one, hence no where
            // the case above passes yes.
            run.against_loop([&] { plain_lower_solve(a); }, [&] { a.solve(vtr_spblas_dbsc_gauss, no); });
        });
    }
}

// A row-major matrix of 32 MiB, larger than most caches.
void add_diagonal_cases() {
    for (const Index lb : {1, 3}) {
        for (const Index n : {3, 16, 100}) {
            add("spblas/dbsr_diagonal/loop/base0/" + std::to_string(lb) + "/" + std::to_string(n) +
                    "_columns",
                [=](Run& run) {
                    // m * lb * n comes to about 4 Mi doubles whatever the shape: 16 columns and
                    // order 3 give 87,381 block rows.
                    BsrMatrix<double> a(0, (4 << 20) / n / lb, lb, n, Band::around_diagonal, 3);
                    run.against_loop([&] { plain_row_major_diagonal_product(a); },
                                     [&] { a.multiply(vtr_spblas_cspblas_dbsrmmdiag, yes); });
                });
        }
    }
}

const Suite suite([] {
    add_cases_against_limits();
    add_diagonal_cases();
    add_cases_against_loops();
});

}  // namespace
}  // namespace vtr::bench
