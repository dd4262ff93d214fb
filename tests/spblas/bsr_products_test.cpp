// Every BSR product is held to two references: a dense one, and one that goes element by element in the
// promised order and must give the same bits. Values that must not be read are NaN, and such arguments null.
#include <vtr/spblas.h>

#include "block_matrices.hpp"

namespace vtr::test {
namespace {

// Unsorted rows, an empty one, one without a diagonal block, and blocks that are stored twice.
const Pattern pattern = {{0, 1, 3}, {}, {4, 0, 2, 1, 3, 2}, {0, 4, 0, 4}, {1, 2, 3, 4}};

// Describes one routine and a setting of its flags. The same description yields the arguments of
// the call, the entries that may be read and the terms of both references.
struct Product {
    std::string routine;  // with ? for the precision
    Index base;
    char type;  // g, d, s, a or t, as in a coded name
    bool transposed = false, lower = false;
    char diagonal = 'n';  // n stored, u identity blocks, _ left out

    bool is_mv() const { return routine.ends_with("mvout_par"); }
    // In base 1 only the general and the symmetric routines take a number of columns. For the
    // others check passes null in its place.
    bool takes_one_column() const { return is_mv() || (base == 1 && type != 'g' && type != 's'); }

    // Whether the routine may read entry (i, j) of the whole matrix. With lb = 2, a lower triangle
    // and identity blocks, (2, 1) is read, but (3, 2) is not, since it lies in a diagonal block.
    // Type d reads just the main diagonal of its blocks, and type a leaves that diagonal out.
    bool reads(Index i, Index j, Index lb) const {
        if (type == 'g') return true;
        if (i / lb == j / lb && diagonal != 'n') return false;
        if (i == j) return type != 'a';
        return type != 'd' && lower == (i > j);
    }

    // A flag that must not be 1 is 2, and one that must not be 0 is -1.
    std::vector<Index> flags() const {
        const auto flag = [](bool set) { return set ? 1 : 2; };
        if (type == 'g') return {flag(!transposed)};
        if (type == 'd') return {flag(diagonal == 'n')};
        if (type == 's') return {flag(lower), diagonal == 'n' ? -1 : 0};
        if (type == 'a') return {flag(lower)};
        // An upper, transposed triangle with identity blocks gives 2, 2, 2, and a lower one that
        // is neither gives 1, 1, 1.
        return {flag(!transposed), flag(lower), flag(diagonal == 'n')};
    }
};

// Lists 20 products for each base: 2 diagonal, 2 general and, for each triangle, 8 more.
std::vector<Product> all_products() {
    std::vector<Product> all;
    for (const Index base : {0, 1}) {
        const std::string start = base == 0 ? "cspblas_?bsrmm" : "?bsrmm";
        for (const char diagonal : {'n', 'u'}) {
            all.push_back({.routine = start + "diag", .base = base, .type = 'd', .diagonal = diagonal});
        }
        for (const bool transposed : {false, true}) all.push_back({start + "gen", base, 'g', transposed});
        for (const bool lower : {false, true}) {
            // Base 1 with the upper triangle gives ?bsr1nsunf__mvout_par, base 0 with the lower
            // one ?bsr0nslnc__mvout_par.
            const std::string mv =
                "?bsr" + std::to_string(base) + "ns" + "ul"[lower] + "n" + "cf"[base] + "__mvout_par";
            all.push_back({.routine = mv, .base = base, .type = 's', .lower = lower});
            all.push_back({.routine = start + "skew", .base = base, .type = 'a', .lower = lower});
            for (const char diagonal : {'n', '_'}) {
                all.push_back({.routine = start + "sym",
                               .base = base,
                               .type = 's',
                               .lower = lower,
                               .diagonal = diagonal});
            }
            for (const bool transposed : {false, true}) {
                for (const char diagonal : {'n', 'u'}) {
                    all.push_back({start + "tr", base, 't', transposed, lower, diagonal});
                }
            }
        }
    }
    return all;
}

// One column of a product, term by term.
template <Element T, class I>
struct Model {
    // A row part adds a block's entries into the block's own rows. A column part uses them
    // transposed and adds into the rows numbered like its columns.
    enum class Part { row, column };

    const Product& product;
    const BlockMatrix<T, I>& a;
    T alpha;
    Index n;
    std::vector<T> x;
    // Refers to the caller's column, which run changes in place.
    std::vector<T>& y;
    Index lb = a.lb;

    void run() {
        // Identity blocks of a diagonal product count once for each block row, stored or not, so
        // even the empty row gets its share. Those of a triangle are added in add_diagonal_block,
        // as often as they are stored.
        for (Index i = 0; i < a.m * lb && product.type == 'd' && product.diagonal == 'u'; ++i) {
            y[i] += x[i] * alpha;
        }
        for (Index i = 0; i < a.m; ++i) {
            // Blocks are taken as they are stored, unsorted and repeated, because another order
            // would round differently.
            for (Index p = a.row(i).first; p < a.row(i).end; ++p) add_block(p, i * lb, a.column(p) * lb);
        }
    }

private:
    bool is_mirrored() const { return product.type == 's' || product.type == 'a'; }
    bool is_one_column() const { return n == 1 || (product.type == 'g' && a.base == 1); }
    // For these small orders a row of the block is summed without alpha and multiplied by it once.
    // This concerns types g and s only, so the sign that term gives to type a is not lost.
    bool sums_first() const {
        return lb >= 2 && (product.is_mv() ? lb <= 4 : product.type == 'g' && a.base == 1 && lb <= 3);
    }

    T term(Part part, T entry, T element) const {
        // True if the entries of one sum lie next to each other in the block: rows in base 0,
        // columns in base 1.
        const bool along_lines = (part == Part::row) == (a.base == 0);
        // The grouping decides the bits. In double precision, with entry and alpha 1e200 and
        // element 1e-200, the first form overflows to infinity and the second gives about 1e200.
        const T value =
            along_lines || !is_one_column() ? (entry * alpha) * element : entry * (alpha * element);
        return part == Part::column && product.type == 'a' ? -value : value;
    }

    // Adds entry_at(r, c) x[source + c] to y[target + r].
    void add_whole(Part part, Index target, Index source, auto entry_at) {
        for (Index r = 0; r < lb; ++r) {
            T sum = zero<T>;
            std::vector<T> terms;
            for (Index c = 0; c < lb; ++c) {
                sum += entry_at(r, c) * x[source + c];
                terms.push_back(term(part, entry_at(r, c), x[source + c]));
            }
            if (sums_first()) terms = {sum * alpha};
            y[target + r] = add_up(y[target + r], terms, part == Part::column && is_one_column());
        }
    }

    // Adds the terms one after another, or in lanes as a vector loop does, with the start value in
    // lane 0. For 4 lanes and 11 real terms, the first 8 go round the lanes, lane 0 taking terms 0
    // and 4. Lanes 2 and 3 are then added to 0 and 1, lane 1 to lane 0, and terms 8 to 10 follow
    // singly.
    static T add_up(T start, const std::vector<T>& terms, bool in_lanes) {
        const size_t lanes = in_lanes ? std::array{8, 4, 2, 1}[precision_index<T>] : 1;
        const size_t whole_steps = round_down(terms.size(), is_complex<T> ? 4 : 8);
        std::vector<T> sums(lanes, zero<T>);
        sums[0] = start;
        for (size_t k = 0; k < whole_steps; ++k) sums[k % lanes] += terms[k];
        for (size_t half = lanes / 2; half > 0; half /= 2) {
            for (size_t l = 0; l < half; ++l) sums[l] += sums[l + half];
        }
        for (size_t k = whole_steps; k < terms.size(); ++k) sums[0] += terms[k];
        return sums[0];
    }

    void add_block(Index p, Index top, Index left) {
        if (top == left && product.type != 'g') {
            add_diagonal_block(p, top);
        } else if (product.reads(top, left, lb)) {
            // An off-diagonal block lies wholly in one triangle, so its first entry has decided
            // for all of it. A transposed product takes the column part alone, a mirrored one
            // takes both parts.
            if (!product.transposed) {
                add_whole(Part::row, top, left, [&](Index r, Index c) { return a.entry(p, r, c); });
            }
            if (product.transposed || is_mirrored()) {
                add_whole(Part::column, left, top, [&](Index c, Index r) { return a.entry(p, r, c); });
            }
        }
    }

    void add_diagonal_block(Index p, Index top) {
        if (sums_first()) {
            // Completes the stored triangle to a full block by taking an unread entry from its
            // mirror place.
            add_whole(Part::row, top, top, [&](Index r, Index c) {
                return product.reads(r, c, lb) ? a.entry(p, r, c) : a.entry(p, c, r);
            });
            return;
        }
        for (Index line = 0; line < lb; ++line) {
            for (Index k = 0; k < lb; ++k) {
                // Goes through the block as it lies in memory, by rows in base 0 and by columns in
                // base 1.
                const Index r = a.base == 0 ? line : k, c = a.base == 0 ? k : line;
                // The diagonal entry waits for the end of the line, since the mirrored types would
                // add it twice here. A triangle has no mirror part and takes it in its turn.
                if (!product.reads(r, c, lb) || (r == c && product.type != 't')) continue;
                if (!product.transposed) y[top + r] += term(Part::row, a.entry(p, r, c), x[top + c]);
                if (product.transposed || is_mirrored()) {
                    y[top + c] += term(Part::column, a.entry(p, r, c), x[top + r]);
                }
            }
            if (product.type == 't' && product.diagonal == 'u') y[top + line] += x[top + line] * alpha;
            if (product.type != 't' && product.reads(line, line, lb)) {
                y[top + line] += (a.entry(p, line, line) * alpha) * x[top + line];
            }
        }
    }
};

// The same product as a dense matrix, free of any order of operations. Blocks that are stored
// twice are already summed in a(i, j).
template <Element T, class I>
Wide dense_element(const Product& product, const BlockMatrix<T, I>& a, Index i, Index j) {
    if (product.transposed) std::swap(i, j);
    if (product.reads(i, j, a.lb)) return a(i, j);
    if (product.reads(j, i, a.lb) && product.type == 's') return a(j, i);
    if (product.reads(j, i, a.lb) && product.type == 'a') return -a(j, i);
    if (i != j || product.diagonal != 'u') return 0;
    // Block row 2 of the pattern stores its diagonal block twice, so a unit triangle has 2 on the
    // diagonal there, and 0 in block rows 1 and 3, which store none.
    return product.type == 'd' ? 1 : std::ranges::count(pattern[i / a.lb], i / a.lb);
}

template <Element T, class I>
void check(const Product& product, Index order, Index columns) {
    SCOPED_TRACE((testing::Message() << full_name<T, I>(product.routine) << " with flags "
                                     << testing::PrintToString(product.flags()) << ", lb " << order << ", n "
                                     << columns));
    Random random;
    // Entries that the routine must not read are poisoned, so that reading one spoils the result.
    const BlockMatrix<T, I> a(product.base, order, pattern, [&](Index i, Index j) {
        return product.reads(i, j, order) ? random.value<T>() : poison<T>;
    });
    const Index rows = a.m * order;
    const DenseMatrix<T, I> b(a.base, rows, columns, random, /*spare=*/5),
        before(a.base, rows, columns, random), c = before;
    const T alpha = random.value<T>();

    if (product.is_mv()) {
        // Two calls over block rows 1 to 2 and 3 to 5 must add up to the whole product.
        for (const auto& [first, last] : {std::pair<I, I>{1, 2}, {3, a.m}}) {
            // Rows of an upper triangle reach no column before their own, so both vectors are
            // passed from the first row on: for order 2 the second call starts at element 4. A
            // lower triangle reaches back and needs them from the start.
            const Index skipped = product.lower ? 0 : (first - 1) * order;
            a.pass_to(product.routine, {&first, &last, nullptr, &a.lb, &alpha},
                      {b.data() + skipped, c.data() + skipped});
        }
    } else {
        const std::vector<Index> wide_flags = product.flags();
        const std::vector<I> flags(wide_flags.begin(), wide_flags.end());
        std::vector<const void*> arguments;
        // Takes the flags by reference, because the call gets the addresses of the vector's
        // elements and not of a copy that ends with the loop.
        for (const I& flag : flags) arguments.push_back(&flag);
        arguments.insert(arguments.end(), {&a.m, product.takes_one_column() ? nullptr : &b.n, &a.lb, &alpha});
        a.pass_to(product.routine, arguments,
                  {b.data(), b.leading_dimension(), c.data(), c.leading_dimension()});
    }

    const auto expected = before.changed(
        [&](std::vector<T>& y, Index j) { Model<T, I>{product, a, alpha, columns, b.column(j), y}.run(); });
    ASSERT_TRUE(has_elements(c.stored, expected.stored));
    // The dense reference would catch a mistake that the model shares with the routine. It is
    // slower, so it looks only at the last column and at orders up to 5.
    for (Index i = 0; i < rows && order <= 5; ++i) {
        const Index j = columns - 1;
        const Wide sum = inner_product(
            i, j, rows, [&](Index r, Index k) { return dense_element(product, a, r, k); },
            [&](Index k, Index) { return widen(b(k, j)); });
        ASSERT_TRUE(is_close(c(i, j), widen(before(i, j)) + widen(alpha) * sum, 100));
    }
}

TYPED_TEST(Blocks, ProductsKeepTheirOrderOfOperations) {
    for (const Product& product : all_products()) {
        for (const Index order : block_orders) {
            for (const Index columns : {1, 2, 11}) {
                // Several columns are tried up to order 9, and only where the routine takes their
                // number. One column is tried for every order.
                if (columns > 1 && (product.takes_one_column() || order > 9)) continue;
                check<TypeParam, int64_t>(product, order, columns);
                check<TypeParam, int32_t>(product, order, columns);
            }
        }
    }
}

template <Element T, class I>
void check_gemv(Index order) {
    using Matrix = BlockMatrix<T, I>;
    Random random;
    // For orders 2 to 6 a block row must end where the next begins. The matrix then has no gaps
    // and an extra last start, and the array of ends is emptied for the call.
    const bool ends_at_next_row = order >= 2 && order <= 6;
    const Matrix a(
        1, order, pattern, [&](Index, Index) { return random.value<T>(); },
        ends_at_next_row ? Matrix::Rows::without_gaps : Matrix::Rows::with_gaps);
    const DenseMatrix<T, I> x(1, a.m * order, 1, random);
    // The result starts out poisoned, so a routine that added to it instead of overwriting it
    // would be found out.
    const TestMatrix<T> y(a.m * order, 1, [](Index, Index) { return poison<T>; });
    // Starting at block row 2 leaves the first block row poisoned. Row 2 is the empty one, which
    // must be set to zero.
    const I first = 2;
    Matrix passed = a;
    if (ends_at_next_row) passed.pntre.clear();
    passed.pass_to("?bsr1ng__f__gemvout_par", {&first, &a.m, nullptr, &a.lb, nullptr}, {x.data(), y.data()});

    const auto expected = [&](Index i, Index) {
        if (i < order) return poison<T>;
        T sum = zero<T>;
        for (Index p = a.row(i / order).first; p < a.row(i / order).end; ++p) {
            for (Index c = 0; c < order; ++c) sum += a.entry(p, i % order, c) * x(a.column(p) * order + c, 0);
        }
        return sum;
    };
    EXPECT_TRUE(has_elements(y, expected)) << "lb " << order;
}

TYPED_TEST(Blocks, GemvOverwritesItsRows) {
    for (const Index order : block_orders) {
        check_gemv<TypeParam, int64_t>(order);
        check_gemv<TypeParam, int32_t>(order);
    }
}

TEST(BlockProducts, NothingIsReadWithoutRowsColumnsOrOrder) {
    // The last case has m * lb = 1, so a test of the product alone would let it through. Either
    // factor has to be checked by itself.
    for (const auto& [m, n, lb] : {std::array<Index, 3>{0, 2, 2}, {2, 0, 2}, {2, 2, 0}, {-1, 1, -1}}) {
        const Index flag = 0;
        for (const char* routine :
             {"?bsrmmgen", "cspblas_?bsrmmgen", "cspblas_?bsrmmdiag", "cspblas_?bsrmmskew"}) {
            call(find_function(full_name<double, Index>(routine)), {&flag, &m, &n, &lb});
        }
        call(find_function("vtr_spblas_dbsr_gauss"), {&flag, &flag, &m, &n, &lb});
    }
}

TEST(BlockProducts, AnAlphaOfZeroIsNoShortcutForAUnitDiagonal) {
    const Index unit = VTR_BLOCKS_UNIT, size = 1;
    // Zero times infinity is NaN, so c must become NaN. Leaving early for alpha = 0 would keep it
    // at 1. The matrix arrays are null, since identity blocks need none of them.
    const double b = infinity;
    double c = 1;
    vtr_spblas_dbsrmmdiag(&unit, &size, nullptr, &size, &zero<double>, nullptr, nullptr, nullptr, nullptr, &b,
                          nullptr, &c, nullptr);
    EXPECT_TRUE(std::isnan(c));
}

}  // namespace
}  // namespace vtr::test
