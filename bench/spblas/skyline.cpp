// The skyline kernels on bands of several widths, against plain loops.
#include <vtr/spblas.h>

#include "support/bench.hpp"

namespace vtr::bench {
namespace {

// A lower triangle with ones on the diagonal and small values beside it, and two vectors.
struct Band {
    // `m` comes first because `x` is sized by it, and `y` copies `x`. `no` and `yes` are members
    // because the kernels take flags by address.
    const Index m, no = 0, yes = 1;
    const double alpha = 0.5;
    std::vector<double> values, x = random_values<double>(m), y = x;
    std::vector<Index> pointers = {0};

    // The width counts the diagonal. Width 3 gives rows of 1, 2, 3, 3, ... values and pointers 0,
    // 1, 3, 6, 9, ...
    explicit Band(Index width, Index order = 500) : m(order) {
        for (Index i = 0; i < m; ++i) {
            // At most width - 1 values of size up to 1 / width stand beside the diagonal, so their
            // sum stays below the 1 on it.
            for (const double value : random_values<double>(std::min(i, width - 1)))
                values.push_back(value / width);
            values.push_back(1);
            pointers.push_back(values.size());
        }
    }

    // Row i, indexed by column, and its first column.
    const double* row(Index i) const { return values.data() + pointers[i + 1] - 1 - i; }
    // The row ends at its diagonal, so its length gives the first column: for width 3, row 4 has 3
    // values and starts at column 5 - 3 = 2.
    Index first(Index i) const { return i + 1 - (pointers[i + 1] - pointers[i]); }
};

void plain_symmetric_product(Band& a) {
    for (Index i = 0; i < a.m; ++i) {
        const double *row = a.row(i), scaled = a.alpha * a.x[i];
        double sum = 0;
        // Each value beside the diagonal stands for two elements of the matrix: it is gathered
        // into row i and scattered into row j. The diagonal is added once, after the loop.
        for (Index j = a.first(i); j < i; ++j) {
            sum += row[j] * a.x[j];
            a.y[j] += row[j] * scaled;
        }
        a.y[i] += a.alpha * sum + row[i] * scaled;
    }
}

// `y` holds the right-hand side and is overwritten by the solution. Row i needs the elements
// before it, which are final by then.
void plain_forward_solve(Band& a) {
    for (Index i = 0; i < a.m; ++i) {
        const double* row = a.row(i);
        double rest = a.y[i];
        for (Index j = a.first(i); j < i; ++j) rest -= row[j] * a.y[j];
        a.y[i] = rest / row[i];
    }
}

// Solves with the transpose, whose columns are the stored rows. Going up from the last row, y[i]
// is final once divided, and its share is then taken from the elements before it.
void plain_backward_solve(Band& a) {
    for (Index i = a.m - 1; i >= 0; --i) {
        const double *row = a.row(i), solved = a.y[i] /= row[i];
        for (Index j = a.first(i); j < i; ++j) a.y[j] -= row[j] * solved;
    }
}

void add_solve(const std::string& name, Index width, Index transpose, void (*plain_solve)(Band&)) {
    add(name, [=](Run& run) {
        Band a(width);
        run.against_loop(
            [&] {
                // The solve overwrites y, so both contenders restore it first. They start from the
                // same right-hand side, and both times include the copy.
                a.y = a.x;
                plain_solve(a);
            },
            [&] {
                a.y = a.x;
                vtr_spblas_dskysvk(&transpose, nullptr, &a.no, &a.yes, &a.m, a.values.data(),
                                   a.pointers.data(), a.y.data());
            });
    });
}

const Suite suite([] {
    add("spblas/backward_solve/dskysvk/memory", [](Run& run) {
        // About 12 million values, or 96 MB, so that the matrix has to come from memory.
        Band a(100, 120'000);
        const auto solve = [&](const Index& transpose) {
            vtr_spblas_dskysvk(&transpose, nullptr, &a.no, &a.yes, &a.m, a.values.data(), a.pointers.data(),
                               a.y.data());
        };
        // The forward solve is the unit, so the label tells how many times longer the transposed
        // solve takes on the same matrix.
        run.in_units_of("forward", [&] { solve(a.no); }, [&] { solve(a.yes); });
    });
    for (const Index width : {3, 8, 20, 100}) {
        const std::string ending = "/" + std::to_string(width);
        add("spblas/skyline/symmetric" + ending, [=](Run& run) {
            Band a(width);
            run.against_loop([&] { plain_symmetric_product(a); },
                             [&] {
                                 vtr_spblas_dskymmsk(nullptr, &a.m, &a.yes, &a.yes, &a.alpha, a.values.data(),
                                                     a.pointers.data(), a.x.data(), &a.m, a.y.data(), &a.m);
                             });
        });
        // The flag is 0 for the stored triangle and 1 for its transpose, and must match the plain
        // loop beside it.
        add_solve("spblas/skyline/forward_solve" + ending, width, 0, plain_forward_solve);
        add_solve("spblas/skyline/backward_solve" + ending, width, 1, plain_backward_solve);
    }
});

}  // namespace
}  // namespace vtr::bench
