// The CSR and COO kernels against plain loops, with 32-bit integers, on stencils. The cases are named after
// the kernels.
#include <vtr/spblas.h>

#include <numeric>

#include "spblas/plain_loops.hpp"

namespace vtr::bench {
namespace {

// Besides the stencil, a grid holds two flags that add_on_stencils reads to decide which kernels
// run on it. The name becomes the last part of the case name.
struct Grid {
    std::string name;
    Stencil stencil;
    // Problem::stored_for then keeps the whole matrix for a triangular or symmetric kernel too, so
    // the kernel has to pass over the entries of the other triangle.
    bool stores_both_triangles = false;  // even for a kernel that uses one
    bool is_for_wide_blocks = false;     // of at least 40 columns, and larger than most caches
};

// The orders are 61 * 61 = 3721, 11 * 11 * 11 = 1331, 4 * 4 = 16 and 301 * 301 = 90601. With 64
// columns of doubles, x alone takes about 46 MB on the last one.
const Grid grids[] = {
    {"5_point", {.side = 61, .dimensions = 2, .with_corners = false}},
    {"27_point", {.side = 11, .dimensions = 3, .with_corners = true}},
    {"27_point_both_triangles", {.side = 11, .dimensions = 3, .with_corners = true}, true},
    {"5_point_tiny", {.side = 4, .dimensions = 2, .with_corners = false}},
    {"5_point_large", {.side = 301, .dimensions = 2, .with_corners = false}, false, true},
};

// One matrix with the dense blocks x and y that both sides of a comparison share. Scalars are
// members because the kernels take them by address.
template <Element T>
struct Problem : Matrix32<T> {
    // ld follows the base: zero-based kernels get row-major blocks, whose rows are n apart, and
    // one-based kernels get column-major blocks, whose columns are m apart. The ranges passed to
    // the parallel kernels start at first, which is 1 for zero-based matrices too.
    const int32_t first = 1, n, ld;
    const T alpha = from_real<T>(0.5);
    // Members are initialized in the order of declaration, so n has to stand before x, whose size
    // needs it. The base class depends on T, so m is found only through this.
    std::vector<T> x = random_values<T>(this->m * n), y = x;

    Problem(const Grid& grid, Letters name, int32_t dense_columns)
        : Matrix32<T>(grid.stencil, stored_for(grid, name), name.base),
          n(dense_columns),
          ld(name.base == 0 ? n : this->m) {}

    // The base class is built from this result, before any member of Problem exists, so the
    // function is static. Of the triangles, 'l' gives the lower one and any other letter the upper
    // one.
    static Stored stored_for(const Grid& grid, Letters name) {
        if (name.type == 'g' || grid.stores_both_triangles) return Stored::all;
        return name.triangle == 'l' ? Stored::lower : Stored::upper;
    }
};

// The arguments from alpha on that describe the matrix.
#define CSR(p) &p.alpha, p.values.data(), p.columns.data(), p.positions.data(), p.positions.data() + 1
// Like CSR, this evaluates p five times and passes addresses inside it, so p must be a plain
// variable that lives through the call. CSR passes the positions twice, the second time shifted by
// one, so that a row's end is the start of the next.
#define COO(p) &p.alpha, p.values.data(), p.rows.data(), p.columns.data(), &p.entries

// plain(problem) and library(problem) do the same work.
template <Element T>
void add_on_stencils(const std::string& format, Letters name, const std::string& operation, int32_t columns,
                     std::function<void(Problem<T>&)> plain, std::function<void(Problem<T>&)> library) {
    // The base is a number and has to become a digit, while the other letters are characters
    // already. "1nsln" with "mm" and 8 columns gives csr1nsln/mm8 after the letter of T. One
    // column adds no number.
    const std::string letters = {char('0' + name.base), name.op, name.type, name.triangle, name.diagonal};
    const std::string kernel =
        letter<T> + format + letters + "/" + operation + (columns > 1 ? std::to_string(columns) : "");
    for (const Grid& grid : grids) {
        // The plain solves look for the diagonal at the end of a row.
        const bool is_product = operation == "mv" || operation == "mm";
        // From 40 columns on, only the large grid passes, and below that only the others do. So 32
        // columns still run on the small grids and 64 on 5_point_large alone.
        if (grid.is_for_wide_blocks != (columns >= 40)) continue;
        // A general kernel gets the whole matrix on every grid, so this one would repeat 27_point.
        // The solves, and with them cg_iteration, are left out because a row that holds both
        // triangles does not end with its diagonal.
        if (grid.stores_both_triangles && (name.type == 'g' || !is_product)) continue;
        // The copy capture matters: grid, plain and library are references or locals that a stored
        // case would outlive. The problem is built before the comparison begins, so neither side's
        // loop includes building it.
        add("spblas/" + kernel + "/" + grid.name, [=](Run& run) {
            Problem<T> p(grid, name, columns);
            run.against_loop([&] { plain(p); }, [&] { library(p); });
        });
    }
}

// T is deduced from the kernel's parameters, so callers give only the letters. This overload takes
// the parallel kernels, which get a range of rows, here 1 to m, ahead of the order; the next one
// takes the sequential kernels, which get no range.
template <Letters Name, Element T>
void add_csr_mv(void (*kernel)(VTR_PARAMETERS_csr_mv_par(T, int32_t))) {
    add_on_stencils<T>(
        "csr", Name, "mv", 1,
        [](Problem<T>& p) { plain_csr_product<Name>(p, p.alpha, p.x.data(), p.y.data()); },
        [=](Problem<T>& p) { kernel(&p.first, &p.m, &p.m, CSR(p), p.x.data(), p.y.data()); });
}

template <Letters Name, Element T>
void add_csr_mv(void (*kernel)(VTR_PARAMETERS_csr_mv_seq(T, int32_t))) {
    add_on_stencils<T>(
        "csr", Name, "mv", 1,
        [](Problem<T>& p) { plain_csr_product<Name>(p, p.alpha, p.x.data(), p.y.data()); },
        [=](Problem<T>& p) { kernel(&p.m, CSR(p), p.x.data(), p.y.data()); });
}

// The range given to the kernel, 1 to n, runs over the columns of the dense blocks and not over
// the rows, as it does in add_csr_mv.
template <Letters Name, Element T>
void add_csr_mm(void (*kernel)(VTR_PARAMETERS_csr_mm_par(T, int32_t)), int32_t columns) {
    const auto plain = [](Problem<T>& p) {
        // The base is known at compile time and decides the layout, as it does for ld in Problem,
        // so the plain loop walks the blocks in the same order as the kernel.
        if constexpr (Name.base == 0) {
            plain_row_major_product<Name>(p, p.alpha, p.n, p.x.data(), p.y.data());
        } else {
            // Column k starts at k * ld, where ld is m here: on the grid of order 16, column 3
            // starts at x[48].
            for (Index k = 0; k < p.n; ++k)
                plain_csr_product<Name>(p, p.alpha, &p.x[k * p.ld], &p.y[k * p.ld]);
        }
    };
    add_on_stencils<T>("csr", Name, "mm", columns, plain, [=](Problem<T>& p) {
        kernel(&p.first, &p.n, &p.m, &p.n, CSR(p), p.x.data(), &p.ld, p.y.data(), &p.ld);
    });
}

// Both sides of a solve begin by copying the right-hand side.
template <Letters Name, Element T>
void add_csr_sv(void (*kernel)(VTR_PARAMETERS_csr_sv_seq(T, int32_t))) {
    add_on_stencils<T>(
        "csr", Name, "sv", 1,
        [](Problem<T>& p) {
            // The solve overwrites its right-hand side with the solution. Without this copy, a
            // repeated run would solve for the previous solution instead of for x.
            p.y = p.x;
            plain_csr_solve<Name>(p, p.y.data());
        },
        [=](Problem<T>& p) {
            p.y = p.x;
            kernel(&p.m, CSR(p), p.y.data());
        });
}

// The plain solve gets n but no leading dimension, so it relies on ld being n. Name must therefore
// be zero-based.
template <Letters Name, Element T>
void add_csr_sm(void (*kernel)(VTR_PARAMETERS_csr_sm_par(T, int32_t)), int32_t columns) {
    add_on_stencils<T>(
        "csr", Name, "sm", columns,
        [](Problem<T>& p) {
            p.y = p.x;
            plain_row_major_solve<Name>(p, p.n, p.y.data());
        },
        [=](Problem<T>& p) {
            p.y = p.x;
            kernel(&p.first, &p.n, &p.m, &p.n, CSR(p), p.y.data(), &p.ld);
        });
}

// The range is over the entries here, from 1 to their number, because COO has no row starts to
// split by. Constant<1> gives the plain loop its column count at compile time.
template <Letters Name, Element T>
void add_coo_mv(void (*kernel)(VTR_PARAMETERS_coo_mv_par(T, int32_t))) {
    add_on_stencils<T>(
        "coo", Name, "mv", 1,
        [](Problem<T>& p) { plain_coo_product<Name>(p, p.alpha, Constant<1>{}, p.x.data(), p.y.data()); },
        [=](Problem<T>& p) { kernel(&p.first, &p.entries, &p.m, &p.m, COO(p), p.x.data(), p.y.data()); });
}

// This uses the same plain loop as add_coo_mv, now with a column count known only at run time. It
// is given no leading dimension, so Name must be zero-based here too. The kernel's range goes back
// to being over columns.
template <Letters Name, Element T>
void add_coo_mm(void (*kernel)(VTR_PARAMETERS_coo_mm_par(T, int32_t)), int32_t columns) {
    add_on_stencils<T>(
        "coo", Name, "mm", columns,
        [](Problem<T>& p) { plain_coo_product<Name>(p, p.alpha, Index{p.n}, p.x.data(), p.y.data()); },
        [=](Problem<T>& p) {
            kernel(&p.first, &p.n, &p.m, &p.n, COO(p), p.x.data(), &p.ld, p.y.data(), &p.ld);
        });
}

// What one iteration of conjugate gradients with a symmetric Gauss-Seidel preconditioner asks of the library.
void add_solver_iteration() {
    // The letters "1nsln" make stored_for keep the lower triangle, which is what all three steps
    // read: the symmetric product, the lower solve and the solve with its transpose.
    add_on_stencils<double>(
        "csr", "1nsln", "cg_iteration", 1,
        [](Problem<double>& p) {
            // y still holds the solution of the previous iteration. Clearing it makes every
            // iteration start from the same state; the product then fills it and the two solves
            // work on it in place, so their order counts.
            std::ranges::fill(p.y, 0);
            plain_csr_product<"1nsln">(p, p.alpha, p.x.data(), p.y.data());
            plain_csr_solve<"1ntln">(p, p.y.data());
            plain_csr_solve<"1ttln">(p, p.y.data());
        },
        [](Problem<double>& p) {
            std::ranges::fill(p.y, 0);
            vtr_spblas_lp64_dcsr1nslnf__mvout_par(&p.first, &p.m, &p.m, CSR(p), p.x.data(), p.y.data());
            vtr_spblas_lp64_dcsr1ntlnf__svout_seq(&p.m, CSR(p), p.y.data());
            vtr_spblas_lp64_dcsr1ttlnf__svout_seq(&p.m, CSR(p), p.y.data());
        });
}

// The letters have to be those in the kernel's name. They choose the plain loop and the stored
// triangle, but kernels of one signature have the same type, so the compiler does not notice a
// mismatch.
void add_vector_cases() {
    add_csr_mv<"1ng__">(vtr_spblas_lp64_dcsr1ng__f__mvout_par);
    add_csr_mv<"1tg__">(vtr_spblas_lp64_dcsr1tg__f__mvout_par);
    add_csr_mv<"1nsln">(vtr_spblas_lp64_dcsr1nslnf__mvout_par);
    add_csr_mv<"0nsun">(vtr_spblas_lp64_dcsr0nsunc__mvout_par);
    add_csr_mv<"1nslu">(vtr_spblas_lp64_dcsr1nsluf__mvout_par);
    add_csr_mv<"1nal_">(vtr_spblas_lp64_dcsr1nal_f__mvout_par);
    add_csr_mv<"1ntln">(vtr_spblas_lp64_dcsr1ntlnf__mvout_par);
    add_csr_mv<"1ntuu">(vtr_spblas_lp64_dcsr1ntuuf__mvout_par);
    add_csr_mv<"1ttln">(vtr_spblas_lp64_dcsr1ttlnf__mvout_seq);
    add_csr_mv<"1ntln">(vtr_spblas_lp64_scsr1ntlnf__mvout_par);
    add_csr_mv<"1nsln">(vtr_spblas_lp64_zcsr1nslnf__mvout_par);

    add_csr_sv<"1ntln">(vtr_spblas_lp64_dcsr1ntlnf__svout_seq);
    add_csr_sv<"1ntlu">(vtr_spblas_lp64_dcsr1ntluf__svout_seq);
    add_csr_sv<"1ntun">(vtr_spblas_lp64_dcsr1ntunf__svout_seq);
    add_csr_sv<"1ttln">(vtr_spblas_lp64_dcsr1ttlnf__svout_seq);
    add_csr_sv<"1ttun">(vtr_spblas_lp64_dcsr1ttunf__svout_seq);

    add_coo_mv<"1ng__">(vtr_spblas_lp64_dcoo1ng__f__mvout_par);
    add_coo_mv<"1nsln">(vtr_spblas_lp64_dcoo1nslnf__mvout_par);
    add_coo_mv<"1nal_">(vtr_spblas_lp64_dcoo1nal_f__mvout_par);
    add_coo_mv<"1ntln">(vtr_spblas_lp64_dcoo1ntlnf__mvout_par);
}

// One-based letters make these blocks column-major through ld and the plain loop of add_csr_mm.
void add_column_major_cases() {
    add_csr_mm<"1ng__">(vtr_spblas_lp64_dcsr1ng__f__mmout_par, 8);
    add_csr_mm<"1nsln">(vtr_spblas_lp64_dcsr1nslnf__mmout_par, 8);
    add_csr_mm<"1nsun">(vtr_spblas_lp64_dcsr1nsunf__mmout_par, 8);
    add_csr_mm<"1ntln">(vtr_spblas_lp64_dcsr1ntlnf__mmout_par, 8);
    add_csr_mm<"1ntln">(vtr_spblas_lp64_scsr1ntlnf__mmout_par, 8);
}

// The kernel for T whose name goes on so after the precision.
#define KERNEL(name)                                                                   \
    pick<T>(vtr_spblas_lp64_s##name, vtr_spblas_lp64_d##name, vtr_spblas_lp64_c##name, \
            vtr_spblas_lp64_z##name)

// KERNEL uses the T of the function around it, so it works only inside such a template. All four
// precisions must exist for a name, even if the suite asks for fewer.
template <Element T>
void add_row_major_cases(int32_t columns) {
    add_csr_mm<"0ng__">(KERNEL(csr0ng__c__mmout_par), columns);
    add_csr_mm<"0tg__">(KERNEL(csr0tg__c__mmout_par), columns);
    add_csr_mm<"0nsln">(KERNEL(csr0nslnc__mmout_par), columns);
    add_csr_mm<"0nsun">(KERNEL(csr0nsunc__mmout_par), columns);
    add_csr_mm<"0ntln">(KERNEL(csr0ntlnc__mmout_par), columns);
    add_csr_sm<"0ntln">(KERNEL(csr0ntlnc__smout_par), columns);
    add_csr_sm<"0ttln">(KERNEL(csr0ttlnc__smout_par), columns);
    add_coo_mm<"0ng__">(KERNEL(coo0ng__c__mmout_par), columns);
    add_coo_mm<"0nsln">(KERNEL(coo0nslnc__mmout_par), columns);
}

// C += alpha D B for a diagonal D, and row-major blocks of 32 MiB, which is more than most caches hold.
struct DiagonalProblem {
    // n has to come before m, which divides by it. 3 columns give 1,398,101 rows and 100 give
    // 41,943, so a block stays within a few elements of 4,194,304 doubles.
    const int32_t n, m = (4 << 20) / n, first = 1;
    const double alpha = 0.5;
    const std::vector<double> val = random_values<double>(m), b = random_values<double>(Index{m} * n);
    std::vector<double> c = b;
    std::vector<int32_t> positions = std::vector<int32_t>(m + 1);  // and the rows, and the columns

    explicit DiagonalProblem(int32_t columns) : n(columns) {
        // With positions[i] = i, entry i lies in row i and column i, and as CSR the row i runs
        // from i up to i + 1. One array can thus serve as rows, columns, starts and ends; just the
        // ends need the extra element.
        std::iota(positions.begin(), positions.end(), 0);
    }

    // c is not reset between runs. It grows by the same amount each time, so the loop touches no
    // memory beyond val, b and c.
    void plain_product() {
        for (Index i = 0; i < m; ++i) {
            const double factor = alpha * val[i];
            for (Index j = 0; j < n; ++j) c[i * n + j] += factor * b[i * n + j];
        }
    }
    // The address of m after the two index arrays is the number of entries, since a diagonal
    // matrix has one in each row.
    void multiply_coo(auto mm) {
        mm(&first, &n, &m, &m, &alpha, val.data(), positions.data(), positions.data(), &m, b.data(), &n,
           c.data(), &n);
    }
    void multiply_csr(auto mm) {
        mm(&m, &n, &alpha, val.data(), positions.data(), positions.data(), positions.data() + 1, b.data(), &n,
           c.data(), &n);
    }
};

void add_diagonal_cases() {
    for (const int32_t columns : {3, 16, 100}) {
        const auto add_case = [=](const std::string& kernel, auto product) {
            add("spblas/" + kernel + "/mm" + std::to_string(columns) + "/memory", [=](Run& run) {
                // b and c take 32 MiB each, so they are built in the run and freed at its end, not
                // when the case is added.
                DiagonalProblem p(columns);
                run.against_loop([&] { p.plain_product(); }, [&] { product(p); });
            });
        };
        add_case("dcoo0nd_u",
                 [](DiagonalProblem& p) { p.multiply_coo(vtr_spblas_lp64_dcoo0nd_uc__mmout_par); });
        add_case("dcoo0nd_n",
                 [](DiagonalProblem& p) { p.multiply_coo(vtr_spblas_lp64_dcoo0nd_nc__mmout_par); });
        add_case("dcsr0nd_n",
                 [](DiagonalProblem& p) { p.multiply_csr(vtr_spblas_lp64_dcsr0nd_nc__mmout_seq); });
    }
}

// Of the column counts here, 64 alone reaches the limit of 40 in add_on_stencils and so selects
// the large grid.
const Suite suite([] {
    add_diagonal_cases();
    add_solver_iteration();
    add_vector_cases();
    add_column_major_cases();
    add_row_major_cases<float>(4);
    for (const int32_t columns : {3, 8, 32, 64}) add_row_major_cases<double>(columns);
    for (const int32_t columns : {32, 64}) add_row_major_cases<Complex<double>>(columns);
});

}  // namespace
}  // namespace vtr::bench
