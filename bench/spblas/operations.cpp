// Sums, products and conversions of the nine-point stencil on a 60 x 60 grid, in units of its product with a
// vector.

// Some standard libraries build stable_sort on a deprecated function, and clang blames the caller.
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

#include <vtr/spblas.h>

#include "spblas/stencils.hpp"

namespace vtr::bench {
namespace {

// Arrays that are large enough for any result.
struct Output {
    std::vector<double> values;
    std::vector<Index> columns, positions;

    // One capacity serves the three arrays, so it must also cover the positions, one more than
    // there are rows.
    explicit Output(Index capacity) : values(capacity), columns(capacity), positions(capacity) {}
};

struct Problem : StencilMatrix<double, Index> {
    // A product of two nine-point stencils reaches two grid steps each way, so a row has at most 5
    // * 5 = 25 entries and 25 * 3600 = 90,000 are enough. Eight blocks of 450 rows cover the
    // matrix. capacity must be declared before c and other, which are sized by it.
    const Index zero = 0, one = 1, two = 2, four = 4, capacity = 25 * m, block_size = m / 8;
    const double alpha = 0.5;
    Output c{capacity}, other{capacity};
    Index info = 0, blocks = 8, count = 0;

    Problem() : StencilMatrix({.side = 60, .dimensions = 2, .with_corners = true}, Stored::all, 1) {}

    // The matrix is one-based, and capacity tells the conversion how much room it has. Elements
    // without a value here are zero. The array is a temporary, so its data() is valid until the
    // end of the call it is passed to.
    std::array<Index, VTR_JOB_LENGTH> job(Index direction, Index output) const {
        return {direction, 1, 1, 0, capacity, output};
    }
};

// The three arrays of a matrix, as arguments.
#define ARRAYS(matrix) (matrix).values.data(), (matrix).columns.data(), (matrix).positions.data()

// The unit is the same product for every case here, so the results can be compared with each
// other. It reads the matrix in p itself, which an operation must therefore leave intact.
void measure(Run& run, Problem& p, const std::function<void()>& operation) {
    std::vector<double> x = random_values<double>(p.m), y = x;
    const auto product = [&] {
        vtr_spblas_dcsr1ng__f__mvout_par(&p.one, &p.m, &p.m, &p.alpha, ARRAYS(p), p.positions.data() + 1,
                                         x.data(), y.data());
    };
    run.in_units_of("csr mv", product, operation);
}

// The operation is a plain function pointer, so the lambdas passed in cannot capture anything and
// reach their data through p. One Problem serves all repetitions, which write over the same p.c.
void add_operation(const std::string& name, void (*operation)(Problem&)) {
    add("spblas/operations/" + name, [=](Run& run) {
        Problem p;
        measure(run, p, [&] { operation(p); });
    });
}

// convert(p, direction, csr) converts between `csr` and p.other.
void add_conversion(const std::string& format, void (*convert)(Problem&, Index, Output&)) {
    for (const Index direction : {VTR_CONVERT_FORWARD, VTR_CONVERT_BACK}) {
        add("spblas/conversions/" + std::string(direction == VTR_CONVERT_FORWARD ? "to_" : "from_") + format,
            [=](Run& run) {
                Problem p;
                // The conversion back writes into its CSR arrays. Working on a copy in p.c keeps
                // the matrix in p unchanged for the product that serves as the unit.
                std::ranges::copy(p.values, p.c.values.begin());
                std::ranges::copy(p.columns, p.c.columns.begin());
                std::ranges::copy(p.positions, p.c.positions.begin());
                // Fills p.other, and for some formats p.count, before the timing starts. Without
                // it, the conversion back would begin with arrays of zeros.
                convert(p, VTR_CONVERT_FORWARD, p.c);
                measure(run, p, [&] { convert(p, direction, p.c); });
            });
    }
}

void add_products_and_sums() {
    add_operation("product", [](Problem& p) {
        vtr_spblas_dmcsr_notr(&p.one, &p.m, &p.m, &p.zero, nullptr, ARRAYS(p), ARRAYS(p), ARRAYS(p.c),
                              &p.capacity, &p.zero, nullptr, &p.info);
    });
    add_operation("product_count", [](Problem& p) {
        vtr_spblas_dmcsr_notr(&p.one, &p.m, &p.m, &p.one, nullptr, ARRAYS(p), ARRAYS(p), ARRAYS(p.c), nullptr,
                              nullptr, nullptr, &p.info);
    });
    add_operation("transposed_product_sorted", [](Problem& p) {
        vtr_spblas_dmultcsr_trom(&p.zero, &p.m, &p.m, &p.m, &p.zero, &p.zero, &p.block_size, ARRAYS(p),
                                 ARRAYS(p), ARRAYS(p.c), &p.capacity, &p.blocks, &p.info);
    });
    add_operation("transposed_product_without_zeros", [](Problem& p) {
        vtr_spblas_dmultcsr_tr(&p.zero, &p.m, &p.m, &p.m, &p.zero, &p.block_size, ARRAYS(p), ARRAYS(p),
                               ARRAYS(p.c), &p.capacity, &p.info);
    });
    // Adds A and half of A. The patterns coincide, so a row of the result has at most nine
    // entries, well within the capacity.
    add_operation("sum", [](Problem& p) {
        vtr_spblas_dmcsradd_notr(&p.one, &p.m, &p.zero, &p.zero, ARRAYS(p), &p.alpha, ARRAYS(p), ARRAYS(p.c),
                                 &p.capacity, &p.info);
    });
    add_operation("transposed_sum", [](Problem& p) {
        vtr_spblas_dmcsradd_tr(&p.zero, &p.m, &p.m, &p.zero, &p.zero, ARRAYS(p), &p.alpha, ARRAYS(p),
                               ARRAYS(p.c), &p.capacity, &p.block_size, &p.info);
    });
    // Differs from transposed_sum only in the block size: 3600 blocks instead of 8, which brings
    // out what a block costs.
    add_operation("transposed_sum_in_blocks_of_one", [](Problem& p) {
        vtr_spblas_dmcsradd_tr(&p.zero, &p.m, &p.m, &p.zero, &p.zero, ARRAYS(p), &p.alpha, ARRAYS(p),
                               ARRAYS(p.c), &p.capacity, &p.one, &p.info);
    });
}

void add_conversions() {
    add_conversion("csc", [](Problem& p, Index direction, Output& csr) {
        vtr_spblas_vtr_dcsrcsc(p.job(direction, VTR_CSRCSC_ALL).data(), &p.m, ARRAYS(csr), ARRAYS(p.other),
                               &p.info);
    });
    // The row indices go to p.rows, which the product used as the unit does not read. p.count is
    // shared by both directions.
    add_conversion("coo", [](Problem& p, Index direction, Output& csr) {
        vtr_spblas_vtr_dcsrcoo(p.job(direction, VTR_CSRCOO_ALL).data(), &p.m, ARRAYS(csr), &p.count,
                               p.other.values.data(), p.rows.data(), p.other.columns.data(), &p.info);
    });
    // p.other.values holds the diagonals, m apart, and p.other.columns their distances. The
    // stencil has nine diagonals, so 9 * 3600 = 32,400 values fit into the capacity. What the job
    // has to ask for differs between the two directions.
    add_conversion("dia", [](Problem& p, Index direction, Output& csr) {
        const Index output = direction == VTR_CONVERT_FORWARD ? Index{VTR_CSRDIA_CHOOSE_DIAGONALS}
                                                              : Index{VTR_CSRDIA_SKIP_ZEROS};
        vtr_spblas_vtr_dcsrdia(p.job(direction, output).data(), &p.m, ARRAYS(csr), p.other.values.data(),
                               &p.m, p.other.columns.data(), &p.count, nullptr, nullptr, nullptr);
    });
    add_conversion("bsr", [](Problem& p, Index direction, Output& csr) {
        // The order is counted in rows on the way to BSR and in block rows on the way back, so
        // 3600 becomes 1800 for blocks of 2 by 2. A block row touches at most nine blocks, and
        // 1800 * 9 * 4 = 64,800 values fit.
        const Index m = direction == VTR_CONVERT_FORWARD ? p.m : p.m / 2;
        vtr_spblas_vtr_dcsrbsr(p.job(direction, VTR_CSRBSR_ALL).data(), &m, &p.two, &p.four, ARRAYS(csr),
                               ARRAYS(p.other), &p.info);
    });
}

// A tall random matrix of 400 columns, as in a least-squares problem. Each row has an entry in each stripe of
// 40 columns.
struct TallMatrix {
    static constexpr Index n = 400, stripe = 40, entries_in_a_row = n / stripe;

    Index m;
    std::vector<double> values;
    std::vector<Index> columns, positions = {1};

    explicit TallMatrix(Index rows) : m(rows), values(random_values<double>(m * entries_in_a_row)) {
        for (Index p = 0; p < m * entries_in_a_row; ++p) {
            const Index column_in_stripe = std::abs(values[p]) * 1e6;
            // Evaluates as (p % 10) * 40 plus a place within the stripe. For p = 23 and
            // column_in_stripe = 57 this is 1 + 120 + 17 = 138. The stripes ascend along a row, so
            // its columns are sorted and distinct.
            columns.push_back(1 + p % entries_in_a_row * stripe + column_in_stripe % stripe);
        }
        for (Index i = 1; i <= m; ++i) positions.push_back(1 + i * entries_in_a_row);
    }
};

// C := A^T A. Sums each row of C in a dense one, and then looks through that for what is not zero.
void plain_normal_equations(const TallMatrix& a, Output& c) {
    const Index n = a.n;
    std::vector<Index> ends(n + 1), rows(a.values.size());
    // Columns are one-based, so the count of column j, from zero, lands in ends[j + 1], and the
    // sums below turn ends[j] into the start of row j of the transpose.
    for (const Index column : a.columns) ++ends[column];
    for (Index j = 0; j < n; ++j) ends[j + 1] += ends[j];
    std::vector<double> transposed(a.values.size()), row(n);
    for (Index i = 0; i < a.m; ++i) {
        for (Index p = a.positions[i] - 1; p < a.positions[i + 1] - 1; ++p) {
            // Filling a row moves its start on to its end, so afterwards row i begins at ends[i -
            // 1]. Counts of 2, 1 and 3 give {0, 2, 3, 6} before and {2, 3, 6, 6} after.
            const Index place = ends[a.columns[p] - 1]++;
            rows[place] = i;
            transposed[place] = a.values[p];
        }
    }

    Index entries = 0;
    c.positions[0] = 1;
    for (Index i = 0; i < n; ++i) {
        // Row i of C is the sum of the rows of A that have an entry in column i, each times that
        // entry.
        for (Index t = i == 0 ? 0 : ends[i - 1]; t < ends[i]; ++t) {
            const double factor = transposed[t];
            for (Index p = a.positions[rows[t]] - 1; p < a.positions[rows[t] + 1] - 1; ++p)
                row[a.columns[p] - 1] += factor * a.values[p];
        }
        // Going through the whole dense row yields sorted columns and drops sums that cancel to
        // zero. It also clears the row, which the next i expects to be empty.
        for (Index j = 0; j < n; ++j) {
            if (row[j] == 0) continue;
            c.columns[entries] = j + 1;
            c.values[entries++] = row[j];
            row[j] = 0;
        }
        c.positions[i + 1] = entries + 1;
    }
}

// The more rows A has, the fuller are those of C: with 1000, about half of it is filled.
void add_normal_equations(Index rows) {
    // If places in a stripe are evenly random, two columns of different stripes meet in a row with
    // a chance of 1 / 1600. With 1000 rows, about 1 - exp(-0.625) = 46% of such pairs meet; with
    // 10,000, nearly all do. Distinct columns of one stripe never meet.
    add("spblas/operations/normal_equations/" + std::to_string(rows), [=](Run& run) {
        const TallMatrix a(rows);
        // C has n rows and columns, so n * n = 160,000 entries suffice however full it gets.
        const Index zero = 0, n = a.n, capacity = n * n;
        Output c(capacity), plain_c(capacity);
        Index info = 0;
        run.against_loop([&] { plain_normal_equations(a, plain_c); },
                         [&] {
                             // The last n before the arrays is the block size, so all 400 rows of
                             // C form a single block.
                             vtr_spblas_dmultcsr_tr(&zero, &a.m, &n, &n, &zero, &n, ARRAYS(a), ARRAYS(a),
                                                    ARRAYS(c), &capacity, &info);
                         });
    });
}

// Both sides begin by copying the same random row.
void add_row_sort(Index length) {
    add("spblas/operations/sortrow/" + std::to_string(length), [=](Run& run) {
        const std::vector<double> values = random_values<double>(length);
        std::vector<Index> columns;
        std::vector<std::pair<Index, double>> pairs;
        for (const double value : values) {
            // Both sides sort by the same keys, the values scaled and cut to integers. Keys may
            // repeat or be negative.
            columns.push_back(value * 1e6);
            pairs.emplace_back(columns.back(), value);
        }
        auto sorted_pairs = pairs;
        Output row(0);
        // Describes a one-based matrix of a single row that spans all the entries.
        row.positions = {1, length + 1};
        const Index only_row = 1;
        run.in_units_of(
            "stable_sort",
            [&] {
                // Restores the unsorted order. Otherwise each repetition after the first would
                // sort a row that is sorted already.
                sorted_pairs = pairs;
                std::ranges::stable_sort(sorted_pairs, {}, &std::pair<Index, double>::first);
            },
            [&] {
                row.values = values;
                row.columns = columns;
                vtr_spblas_dsortrow(&only_row, &only_row, row.positions.data(), row.columns.data(),
                                    row.values.data());
            });
    });
}

const Suite suite([] {
    add_products_and_sums();
    add_conversions();
    for (const Index rows : {1000, 10'000}) add_normal_equations(rows);
    for (const Index length : {20, 100'000}) add_row_sort(length);
});

}  // namespace
}  // namespace vtr::bench
