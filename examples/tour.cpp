// A tour of the library through its public headers: each stop computes something, checks it with a
// plain loop and times it.
#include <vtr/blas.h>
#include <vtr/conv.h>
#include <vtr/dft.h>
#include <vtr/gmp.h>
#include <vtr/lapack.h>
#include <vtr/pde.h>
#include <vtr/spblas.h>
#include <vtr/trans.h>
#include <vtr/xblas.h>

#include <algorithm>
#include <chrono>
#include <complex>
#include <cstdio>
#include <numbers>
#include <numeric>
#include <random>
#include <string>
#include <vector>

namespace {

using Exact = std::complex<long double>;

// The checks compute in long double, which holds a float or double unchanged. A real number
// becomes a complex one with imaginary part 0, so one loop can check all four element types.
Exact exact(long double x) { return x; }
Exact exact(vtr_complex_float x) { return {x.re, x.im}; }
Exact exact(vtr_complex_double x) { return {x.re, x.im}; }

// Whatever is not a built-in floating-point type counts as complex, so T must be float, double or
// a struct with the members re and im.
template <class T>
constexpr bool is_complex = !std::is_floating_point_v<T>;

template <class T>
T number(int re, int im = 0) {
    // The branch has to be chosen at compile time, because T::re does not exist for float or
    // double.
    if constexpr (is_complex<T>) {
        // Braces forbid narrowing from a variable int to a floating-point type, hence the explicit
        // casts to the member types.
        return {decltype(T::re)(re), decltype(T::im)(im)};
    } else {
        return re;
    }
}

// Small integers, so that a right result is exact.
template <class T>
std::vector<T> random_integers(vtr_int count) {
    // The engine lives on between calls, so a and b in one test get different numbers. It has the
    // default seed, and each T has its own engine: the numbers repeat from run to run, but depend
    // on which earlier calls used the same T.
    static std::minstd_rand engine;
    std::vector<T> values(count);
    // The remainder 0 to 6 is shifted to the range -3 to 3. Two numbers are drawn even for a real
    // T, where the second is dropped.
    for (T& value : values) value = number<T>(int(engine() % 7) - 3, int(engine() % 7) - 3);
    return values;
}

// The best of a few runs.
double seconds(auto call) {
    double best = 1e9;
    // The call runs five times on the same captured variables, so it must either leave its inputs
    // alone or rebuild them itself. The minimum is kept because interruptions can only add time.
    for (int run = 0; run < 5; ++run) {
        const auto start = std::chrono::steady_clock::now();
        call();
        best =
            std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

// Shared by all stops through report, and turned into the exit code by main. Once false it stays
// false.
bool all_right = true;

// Takes the time in seconds and prints it in milliseconds. With flops left at 0 the line shows no
// rate.
void report(const std::string& what, bool right, double time, double flops = 0) {
    all_right &= right;
    std::printf("  %-52s %-5s %9.3f ms", what.c_str(), right ? "right" : "WRONG", 1e3 * time);
    if (flops > 0) std::printf(" %7.1f Gflop/s", flops / time / 1e9);
    std::puts("");
}

// T is deduced from the signature of the routine that is passed in, so the calls in main do not
// name it.
template <class T>
void matrix_product(const std::string& name, void (*gemm)(VTR_GEMM_PARAMETERS(T, T))) {
    const vtr_int n = 512;
    const auto a = random_integers<T>(n * n), b = random_integers<T>(n * n);
    std::vector<T> c(n * n);
    // With beta = 0 the old content of c does not count, so repeated runs give the same product.
    const T alpha = number<T>(1), beta = number<T>(0);
    const double time =
        seconds([&] { gemm("N", "N", &n, &n, &n, &alpha, a.data(), &n, b.data(), &n, &beta, c.data(), &n); });

    bool right = true;
    for (vtr_int i = 0; i < n; ++i) {
        // One element per row is checked, which takes n * n steps instead of n * n * n. As 5 and
        // 512 have no common factor, the columns are all visited too: row 103 is checked in column
        // 515 % 512 = 3.
        const vtr_int j = 5 * i % n;
        Exact sum = 0;
        for (vtr_int l = 0; l < n; ++l) sum += exact(a[i + l * n]) * exact(b[l + j * n]);
        // Equality is fair even for float: a component of the sum is at most 512 * 18 = 9216 in
        // size, far below 2^24, where float stops holding every integer.
        right &= sum == exact(c[i + j * n]);
    }
    // A complex multiplication and addition take 6 + 2 = 8 real operations, a real pair takes 2.
    report(name + ": matrix product, 512 x 512", right, time, (is_complex<T> ? 8.0 : 2.0) * n * n * n);
}

void dot_product() {
    const vtr_int n = 100'000, step = 1;
    const auto x = random_integers<double>(n), y = random_integers<double>(n);
    double sum = 0;
    const double time = seconds([&] { sum = vtr_blas_xddot(&n, x.data(), &step, y.data(), &step); });
    // All partial sums are integers of at most 900,000, so they are exact in whatever order the
    // terms are added.
    report("ddot: dot product, 100,000 terms", sum == std::inner_product(x.begin(), x.end(), y.begin(), 0.0),
           time, 2 * n);
}

void matrix_times_vector() {
    const vtr_int n = 300, step = 1;
    const auto a = random_integers<double>(n * n), x = random_integers<double>(n);
    const double alpha = 1, beta = 0;
    std::vector<double> y(n), expected(n);
    const double time = seconds(
        [&] { vtr_blas_xdgemv("N", &n, &n, &alpha, a.data(), &n, x.data(), &step, &beta, y.data(), &step); });
    // The matrix is stored column by column, so p % n is the row and p / n the column: p = 605 is
    // row 5 of column 2.
    for (vtr_int p = 0; p < n * n; ++p) expected[p % n] += a[p] * x[p / n];
    report("dgemv: matrix times vector, 300 x 300", y == expected, time, 2 * n * n);
}

// B := inverse(A) (A B) must be B again.
void triangular_product_and_solve() {
    // The flags mean: A on the left, lower triangle, not transposed, unit diagonal. Substitution
    // with a unit diagonal needs no division, so integers stay integers and the result can be
    // compared exactly.
    const vtr_int n = 512;
    const auto a = random_integers<double>(n * n), original = random_integers<double>(n * n);
    const double alpha = 1;
    // The solve undoes the product, so b is back at its original value when the next run starts.
    auto b = original;
    bool changed = false;
    const double time = seconds([&] {
        vtr_blas_xdtrmm("L", "L", "N", "U", &n, &n, &alpha, a.data(), &n, b.data(), &n);
        // Without this, two calls that both left b alone would pass the check.
        changed = b != original;
        vtr_blas_xdtrsm("L", "L", "N", "U", &n, &n, &alpha, a.data(), &n, b.data(), &n);
    });
    report("dtrmm, dtrsm: a triangle and its inverse, 512 x 512", changed && b == original, time,
           2.0 * n * n * n);
}

void transposition() {
    const vtr_int rows = 2000, cols = 1000;
    const auto a = random_integers<double>(rows * cols);
    std::vector<double> b(cols * rows);
    const double time = seconds([&] {
        vtr_trans_vtr_domatcopy(VTR_TRANS_ROW_MAJOR, VTR_TRANS_TRANSPOSE, rows, cols, 2, a.data(), cols,
                                b.data(), rows);
    });
    bool right = true;
    // Element p lies in row p / cols and column p % cols, and moves to the row p % cols of the
    // result, whose rows have the length 2000. So p = 2003, row 2 and column 3, lands at 3 * 2000
    // + 2 = 6002.
    for (vtr_int p = 0; p < rows * cols; ++p) right &= b[p % cols * rows + p / cols] == 2 * a[p];
    report("domatcopy: scaled transposition, 2000 x 1000", right, time);
}

// Each row starts with 1e20 and ends with -1e20. In double precision, all between them would be lost.
void product_in_extra_precision() {
    const vtr_int n = 300, step = 1;
    const int32_t trans = VTR_XBLAS_NO_TRANSPOSE, prec = VTR_XBLAS_EXTRA;
    const double alpha = 1, beta = 0;
    auto a = random_integers<double>(n * n);
    // Storage is by columns, so the first n elements are the first column and the last n are the
    // last. Neighbouring doubles near 1e20 are 16384 apart, while the other elements are at most 3
    // in size.
    std::fill_n(a.begin(), n, 1e20);
    std::fill_n(a.end() - n, n, -1e20);
    // Multiplying by a vector of ones makes y the row sums.
    std::vector<double> ones(n, 1), y(n), expected(n);
    const double time = seconds([&] {
        vtr_xblas_blas_dgemv_x(&trans, &n, &n, &alpha, a.data(), &n, ones.data(), &step, &beta, y.data(),
                               &step, &prec);
    });
    // The two huge columns cancel and are skipped here, which leaves a plain double sum of small
    // integers that is exact.
    for (vtr_int p = n; p < n * n - n; ++p) expected[p % n] += a[p];
    report("dgemv_x: sums that cancel, in 106 bits, 300 x 300", y == expected, time, 2 * n * n);
}

// The second differences of the squares are all 2.
void sparse_product() {
    const vtr_int n = 100'000, first = 1;
    std::vector<double> values, x(n + 2), y(n);
    std::vector<vtr_int> columns, rows = {0};
    // Row i holds 1, -2, 1 in the columns i to i + 2, counted from 0. That is why x has two
    // elements more than y.
    for (vtr_int i = 0; i < n; ++i) {
        values.insert(values.end(), {1, -2, 1});
        columns.insert(columns.end(), {i, i + 1, i + 2});
        rows.push_back(values.size());
    }
    for (vtr_int j = 0; j < n + 2; ++j) x[j] = j * j;
    const double alpha = 1,
                 time = seconds([&] {
                     // The kernel adds to y. Without clearing, the second run would give 4 instead
                     // of 2.
                     std::ranges::fill(y, 0);
                     vtr_spblas_dcsr0ng__c__mvout_par(&first, &n, &n, &alpha, values.data(), columns.data(),
                                                      rows.data(), rows.data() + 1, x.data(), y.data());
                 });
    report("CSR: second differences, 100,000 rows", std::ranges::count(y, 2) == n, time, 6 * n);
}

// Taking first differences twice gives the second ones: D D has the entries 1, -2, 1 in a row.
void product_of_sparse_matrices() {
    // D has n rows and n + 1 columns. Row i of D D combines the rows i and i + 1 of D, so it
    // exists only up to i = n - 1, and has three entries. That fixes last, the capacity and the n
    // row starts in ic.
    const vtr_int n = 100'000, first = 1, last = n - 1, k = n + 1, capacity = 3 * last, offset = 0;
    std::vector<double> d, c(capacity);
    std::vector<vtr_int> jd, id = {1}, jc(capacity), ic(n);
    for (vtr_int i = 1; i <= n; ++i) {
        d.insert(d.end(), {-1, 1});
        jd.insert(jd.end(), {i, i + 1});
        // Indices count from 1 here, unlike in sparse_product, so the row starts run 1, 3, 5 and
        // so on.
        id.push_back(d.size() + 1);
    }
    // Counting and filling can share one call because the size of the result is known beforehand.
    const vtr_int request = VTR_SPARSE_COUNT_AND_FILL;
    vtr_int info;
    const double time = seconds([&] {
        vtr_spblas_dmcsr_notr(&first, &last, &k, &request, nullptr, d.data(), jd.data(), id.data(), d.data(),
                              jd.data(), id.data(), c.data(), jc.data(), ic.data(), &capacity, &offset,
                              nullptr, &info);
    });
    // Counting values does not depend on the order in which the entries of a row are stored.
    const bool right = info == 0 && std::ranges::count(c, -2) == last && std::ranges::count(c, 1) == 2 * last;
    // A row takes four multiplications and one addition, where two products meet in column i + 1.
    report("CSR times CSR, 100,000 rows", right, time, 5 * last);
}

// The second differences of the squares, from three stored diagonals.
void product_by_diagonals() {
    // A distance is column minus row. With k = m + 2 columns, even the diagonal at distance 2
    // stays inside the matrix for all m rows.
    const vtr_int m = 100'000, k = m + 2, count = 3, distances[] = {0, 1, 2};
    std::vector<double> values(count * m, 1), x(k), y(m);
    // The diagonals are stored one after another with m elements each, so this fills the middle
    // one.
    std::fill_n(values.begin() + m, m, -2);
    for (vtr_int j = 0; j < k; ++j) x[j] = j * j;
    const double alpha = 1;
    const double time = seconds([&] {
        std::ranges::fill(y, 0);
        vtr_spblas_ddia1ng__f__mvout_par(nullptr, nullptr, &m, &k, &alpha, values.data(), &m, distances,
                                         &count, x.data(), y.data());
    });
    report("DIA: second differences, 100,000 rows", std::ranges::count(y, 2) == m, time, 6 * m);
}

// Each block row has three neighbouring blocks of order 4.
void product_by_blocks() {
    const vtr_int m = 2000, order = 4, per_row = 3, first = 1;
    const auto values = random_integers<double>(m * per_row * order * order);
    const auto x = random_integers<double>((m + per_row) * order);
    std::vector<vtr_int> columns, rows = {0};
    std::vector<double> y(m * order), expected(m * order);
    for (vtr_int i = 0; i < m; ++i) {
        // Block columns count from 1, but the row starts in rows count from 0.
        columns.insert(columns.end(), {i + 1, i + 2, i + 3});
        rows.push_back(columns.size());
        for (vtr_int e = 0; e < per_row * order * order; ++e) {
            // The three blocks of a row lie side by side, each stored by columns, so e / order
            // runs from 0 to 11 across all of them. For e = 21 that is row 1 and column 5, in the
            // second block.
            expected[i * order + e % order] += values[rows[i] * order * order + e] * x[i * order + e / order];
        }
    }
    const double time = seconds([&] {
        vtr_spblas_dbsr1ng__f__gemvout_par(&first, &m, &m, &order, nullptr, values.data(), columns.data(),
                                           rows.data(), rows.data() + 1, x.data(), y.data());
    });
    report("BSR: 6000 blocks of order 4 times a vector", y == expected, time, 2 * values.size());
}

// A is tridiagonal with the rows (1, 4, 1), and B is formed from a known solution.
void tridiagonal_systems() {
    const vtr_int n = 250, columns = 32;
    const auto x = random_integers<double>(n * columns);
    std::vector<double> right_sides(n * columns);
    for (vtr_int p = 0; p < n * columns; ++p) {
        // The first and last rows of a system have one neighbour less. Without the test, p - 1 or
        // p + 1 would reach into the next system's column.
        const double above = p % n > 0 ? x[p - 1] : 0;
        const double below = p % n < n - 1 ? x[p + 1] : 0;
        right_sides[p] = above + 4 * x[p] + below;
    }
    std::vector<double> b;
    vtr_int info = -1;
    const double time = seconds([&] {
        // The solver overwrites the matrix and the right-hand sides, so each run needs fresh ones.
        // Making them is part of the measured time.
        std::vector<double> lower(n - 1, 1), diagonal(n, 4), upper(n - 1, 1);
        b = right_sides;
        vtr_lapack_ps_ddtsvb(&n, &columns, lower.data(), diagonal.data(), upper.data(), b.data(), &n, &info);
    });
    // Elimination divides by pivots such as 4 and 4 - 1/4 = 3.75, so the solution is rounded and
    // needs a tolerance.
    const auto is_close = [](double found, double known) { return std::abs(found - known) < 1e-14; };
    report("ddtsvb: 32 tridiagonal systems of 250 rows", info == 0 && std::ranges::equal(b, x, is_close),
           time);
}

// The sums are integers, so the errors of the transforms can be rounded away.
void convolution() {
    const int32_t taps = 1000, samples = 100'000, outputs = taps + samples - 1;
    const auto x = random_integers<double>(taps), y = random_integers<double>(samples);
    std::vector<double> z(outputs);
    vtr_conv_task* task = nullptr;
    // The task is set up once, outside the timing, and serves all five runs.
    vtr_conv_NewTask(&task, VTR_CONV_CONVOLUTION, 0, VTR_CONV_AUTOMATIC, VTR_CONV_REAL, VTR_CONV_DOUBLE, 1,
                     &taps, &samples, &outputs);
    const double time =
        seconds([&] { vtr_conv_Exec(task, x.data(), nullptr, y.data(), nullptr, z.data(), nullptr); });
    vtr_conv_DeleteTask(&task);

    bool right = true;
    // From k = taps on, all taps meet samples. A spot check at every 97th output saves time.
    for (int32_t k = taps; k < samples; k += 97) {
        // z[k] is the sum of x[i] y[k - i], so x is read backwards. For k = 1000, x[999] meets
        // y[1] and x[0] meets y[1000].
        right &= std::round(z[k]) == std::inner_product(x.rbegin(), x.rend(), &y[k + 1 - taps], 0.0);
    }
    report("convolution: 100,000 samples with 1000 taps", right, time);
}

// One frequency is checked by its defining sum.
void spectrum_of_an_image() {
    const vtr_int width = 640, height = 480, lengths[] = {width, height};
    auto image = random_integers<vtr_complex_double>(width * height);
    auto spectrum = image;
    vtr_dft_node* node = nullptr;
    vtr_dft_status status = vtr_dft_dfti_create_dcmd(&node, 2, lengths);
    double time = 0;
    // If a step fails, the time stays 0 and the status makes the final check fail, so the stop is
    // still reported.
    if (status == VTR_DFT_SUCCESS) {
        node->placement = VTR_DFT_OUT_OF_PLACE;
        // The scale turns the sum into a mean. Placement and scale have to be set before the
        // commit, which prepares the transform for them.
        node->methods->set_scale(node, 1.0 / (width * height), VTR_DFT_FORWARD);
        status = node->methods->commit(node);
        if (status == VTR_DFT_SUCCESS) {
            time = seconds([&] {
                status = node->forward_compute(node, image.data(), spectrum.data(), nullptr, nullptr);
            });
        }
        node->destroy(node);
    }

    const vtr_int across = 17, down = 5;
    Exact mean = 0;
    for (vtr_int p = 0; p < width * height; ++p) {
        // The phase in whole turns. The first length, width, is the index that varies fastest,
        // both in the image and in the spectrum.
        const long double turns = 1.0L * across * (p % width) / width + 1.0L * down * (p / width) / height;
        mean += exact(image[p]) * std::polar(1.0L / (width * height), -2 * std::numbers::pi * turns);
    }
    const bool right =
        status == VTR_DFT_SUCCESS && std::abs(exact(spectrum[across + down * width]) - mean) < 1e-14;
    // 5 N log2(N) is the customary operation count for a complex transform of N points.
    report("Fourier transform of a 640 x 480 complex image", right, time,
           5 * width * height * std::log2(width * height));
}

// The difference scheme has no error for u = x (1 - x) y (1 - y), which is 0 on the sides of the unit square.
void poisson_equation() {
    const vtr_int n = 512;
    const double start = 0, end = 1, q = 0;
    const auto arch = [](vtr_int i) { return double(i * (n - i)) / (n * n); };
    std::vector<double> f((n + 1) * (n + 1)), zeros(n + 1), real_param(VTR_PDE_REAL_PARAM_SIZE(n, n));
    // The right side is -Laplace(u), and x (1 - x) has the second derivative -2. In the middle
    // arch is 0.25 in both directions, so f is 1 and u is 0.0625.
    for (vtr_int p = 0; p < std::ssize(f); ++p) f[p] = 2 * (arch(p % (n + 1)) + arch(p / (n + 1)));

    vtr_int int_param[VTR_PDE_INT_PARAM_SIZE], stat;
    vtr_dft_node* handle = nullptr;
    const double* side = zeros.data();
    vtr_pdepl_d_init_helmholtz_2d(&start, &end, &start, &end, &n, &n, "DDDD", &q, int_param,
                                  real_param.data(), &stat);
    vtr_pdepl_d_commit_helmholtz_2d(f.data(), side, side, side, side, &handle, int_param, real_param.data(),
                                    &stat);
    std::vector<double> u;
    const double time = seconds([&] {
        // The solver replaces the right side by the solution, so each run starts from a copy of f.
        u = f;
        vtr_pdepl_d_helmholtz_2d(u.data(), side, side, side, side, &handle, int_param, real_param.data(),
                                 &stat);
    });
    // Must be read before the handle is freed, since that call writes to the same stat.
    bool right = stat == VTR_PDE_SUCCESS;
    vtr_pdepl_free_helmholtz_2d(&handle, int_param, &stat);
    for (vtr_int p = 0; p < std::ssize(u); ++p) {
        right &= std::abs(u[p] - arch(p % (n + 1)) * arch(p / (n + 1))) < 1e-11;
    }
    report("Poisson's equation on a square, 512 x 512", right, time);
}

// The last digits are checked by doubling in machine integers.
void million_digits() {
    // 3321928 log10(2) is about 999999.97, so the power has exactly 1,000,000 digits.
    const uint32_t exponent = 3'321'928;
    vtr_mpz power;
    vtr_gmp___gmpz_init(&power);
    // Room for the digits and the terminating zero that ends the text.
    std::string digits(1'000'003, 0);
    const double time = seconds([&] {
        vtr_gmp___gmpz_ui_pow_ui(&power, 2, exponent);
        vtr_gmp___gmpz_get_str(digits.data(), 10, &power);
    });
    vtr_gmp___gmpz_clear(&power);
    uint64_t last = 1;
    // Keeps the last 15 digits. Twice a number below 10^15 fits easily into 64 bits.
    for (uint32_t i = 0; i < exponent; ++i) last = 2 * last % 1'000'000'000'000'000;
    // The substring starts at the last 15 digits, and stoull stops at the zero character behind
    // them. Comparing numbers instead of text makes leading zeros harmless.
    report("integers: the million digits of 2^3321928", std::stoull(digits.substr(1'000'000 - 15)) == last,
           time);
}

}  // namespace

int main() {
    std::puts("On one core, with 128-bit vectors:");
    matrix_product("sgemm", vtr_blas_xsgemm);
    matrix_product("dgemm", vtr_blas_xdgemm);
    matrix_product("cgemm", vtr_blas_xcgemm);
    matrix_product("zgemm", vtr_blas_xzgemm);
    dot_product();
    matrix_times_vector();
    triangular_product_and_solve();
    tridiagonal_systems();
    transposition();
    product_in_extra_precision();
    sparse_product();
    product_of_sparse_matrices();
    product_by_diagonals();
    product_by_blocks();
    spectrum_of_an_image();
    convolution();
    poisson_equation();
    million_digits();
    // A wrong result does not stop the tour; it shows up here, after all stops have run.
    return all_right ? 0 : 1;
}
