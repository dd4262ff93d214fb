// CSR and COO products with 64-bit integers against the limits of the machine: on bands, which read x in
// order, and on the stencils of large grids.
#include <vtr/spblas.h>

#include "spblas/stencils.hpp"

namespace vtr::bench {
namespace {

// An object and not a literal, because the kernels take their arguments by address.
constexpr Index first = 1;

// Bytes of the values, indices and vectors of a CSR product.
template <Element T>
Index csr_bytes(Index m, Index entries) {
    // An entry costs a value and a column index; a row costs one position and an element each of x
    // and y. For double and 5 entries a row that is 5 * 16 + 24 = 104 bytes.
    return entries * (sizeof(T) + sizeof(Index)) + m * (sizeof(Index) + 2 * sizeof(T));
}

// So many neighbouring columns in each row, as CSR and as COO, in about so many bytes.
template <Element T>
struct Banded {
    // The constructor computes `entries` from `m` and `values` from `entries`, so this order of
    // declaration must stay.
    Index m, entries;
    std::vector<T> values;
    std::vector<Index> rows, columns, positions;

    // The division rounds down: 512 KiB at 104 bytes a row give 5041 rows. There must be at least
    // `per_row` rows, or `leftmost` becomes negative.
    Banded(Index per_row, Index bytes)
        : m(bytes / csr_bytes<T>(1, per_row)), entries(m * per_row), values(random_values<T>(entries)) {
        for (Index i = 0; i < m; ++i) {
            // The band starts at the diagonal, but the last rows shift it left to keep `per_row`
            // columns inside the matrix. With m = 10 and 5 a row, row 7 holds columns 5 to 9.
            const Index leftmost = std::min(i, m - per_row);
            for (Index j = leftmost; j < leftmost + per_row; ++j) {
                rows.push_back(i + 1);
                columns.push_back(j + 1);
            }
        }
        // One more position than rows: the last is entries + 1, and the kernels receive the same
        // array, moved by one, as the ends of the rows.
        for (Index i = 0; i <= m; ++i) positions.push_back(i * per_row + 1);
    }
};

template <Element T>
using CsrKernel = void (*)(VTR_PARAMETERS_csr_mv_par(T, Index));

// For a Banded or a StencilMatrix.
template <Element T, class Sparse>
void measure_csr(Run& run, CsrKernel<T> kernel, const Sparse& a) {
    std::vector<T> x = random_values<T>(a.m), y = x;
    const Index bytes = csr_bytes<T>(a.m, a.entries);
    // The yardstick reads as many bytes as the product touches, so both meet the same level of the
    // memory hierarchy.
    run.against(read_bandwidth(bytes), bytes, [&] {
        kernel(&first, &a.m, &a.m, &one<T>, a.values.data(), a.columns.data(), a.positions.data(),
               a.positions.data() + 1, x.data(), y.data());
    });
}

void measure_coo(Run& run, const Banded<double>& a) {
    std::vector<double> x = random_values<double>(a.m), y = x;
    // COO stores two indices an entry and no positions, so the same band takes more bytes than
    // were asked for: 136 a row instead of 104 at 5 entries.
    const Index bytes = a.entries * (sizeof(double) + 2 * sizeof(Index)) + a.m * 2 * sizeof(double);
    run.against(read_bandwidth(bytes), bytes, [&] {
        vtr_spblas_dcoo1ng__f__mvout_par(&first, &a.entries, &a.m, &a.m, &one<double>, a.values.data(),
                                         a.rows.data(), a.columns.data(), &a.entries, x.data(), y.data());
    });
}

void measure_csr_block(Run& run, const Banded<double>& a, Index n) {
    std::vector<double> b = random_values<double>(a.m * n), c = b;
    // With several columns each entry is used n times, so the yardstick is arithmetic, not memory:
    // a multiply and an add for each entry and column, or 16 operations an entry for 8 columns.
    run.against(peak<double>(), 2 * n * a.entries, [&] {
        vtr_spblas_dcsr1ng__f__mmout_par(&first, &n, &a.m, &a.m, &one<double>, a.values.data(),
                                         a.columns.data(), a.positions.data(), a.positions.data() + 1,
                                         b.data(), &a.m, c.data(), &a.m);
    });
}

void add_band_cases(Index per_row, const std::string& place, Index bytes) {
    const std::string ending = "/" + std::to_string(per_row) + "/" + place;
    const auto add_csr = [&]<Element T>(const std::string& name, CsrKernel<T> kernel) {
        // The captures are copies, since the case runs after this function has returned. The
        // matrix is built inside the case, so registering it takes no memory for the matrix.
        add("spblas/" + name + ending,
            [=](Run& run) { measure_csr(run, kernel, Banded<T>(per_row, bytes)); });
    };
    add_csr("dcsr_general", vtr_spblas_dcsr1ng__f__mvout_par);
    // Nearly all entries of the band lie on or above the diagonal, in the triangle that this
    // kernel's name selects; the exceptions are in the last per_row - 1 rows.
    add_csr("dcsr_symmetric", vtr_spblas_dcsr1nsunf__mvout_par);
    add_csr("zcsr_general", vtr_spblas_zcsr1ng__f__mvout_par);
    add("spblas/dcoo_general" + ending, [=](Run& run) { measure_coo(run, {per_row, bytes}); });
    add("spblas/dcsr_general_8_columns" + ending,
        [=](Run& run) { measure_csr_block(run, {per_row, bytes}, 8); });
}

void add_stencil_case(const std::string& name, Stencil stencil) {
    add("spblas/dcsr_general/" + name + "/memory", [=](Run& run) {
        measure_csr(run, vtr_spblas_dcsr1ng__f__mvout_par,
                    StencilMatrix<double, Index>(stencil, Stored::all, 1));
    });
}

const Suite suite([] {
    for (const Index per_row : {5, 50}) {
        add_band_cases(per_row, "cache", 512 << 10);
        add_band_cases(per_row, "memory", 256 << 20);
    }
    // Both grids give matrices far larger than usual caches: 1501 * 1501 points with about 11.3
    // million entries, and 77 * 77 * 77 points with about 12 million, each over 200 MB with its
    // vectors.
    add_stencil_case("5_point", {.side = 1501, .dimensions = 2, .with_corners = false});
    add_stencil_case("27_point", {.side = 77, .dimensions = 3, .with_corners = true});
});

}  // namespace
}  // namespace vtr::bench
