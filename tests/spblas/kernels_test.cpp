// Every CSR and COO name is held to a dense reference that knows nothing but its letters. Arguments that a
// kernel must not read are null.
#include <vtr/spblas.h>

#include <set>

#include "names.hpp"
#include "support/environment.hpp"
#include "support/products.hpp"

namespace vtr::test {
namespace {

constexpr Index order = 21;

// Whether entries that are no part of the named matrix are stored as well.
enum class Excess { stored, left_out };

// Rows of all lengths, in which some entries are stored twice. In a product they are shuffled, and some rows
// have no diagonal entry, or no entry at all. Behind some CSR rows lies a NaN that belongs to none. COO
// entries are always shuffled.
template <Element T, class I>
struct SparseMatrix {
    static constexpr I first_position = 7;
    static constexpr I far_away = 50'000'000;

    Wide dense[order][order] = {};
    std::vector<T> values;
    std::vector<I> rows, columns, starts, ends;

    SparseMatrix(const Name& name, Excess excess, Random& random) {
        const I base = name.base - '0';
        const auto add_entry = [&](I i, I j, T value) {
            values.push_back(value);
            rows.push_back(i + base);
            columns.push_back(j + base);
        };
        for (I i = 0; i < order; ++i) {
            const Index first = values.size();
            for (I j = 0; j < order; ++j) {
                const bool is_divisor = i == j && name.solves();
                if (random.between(0, order - 2) >= i && !is_divisor) continue;
                if (excess == Excess::left_out && !name.reads(i, j)) continue;
                const Index times = is_divisor ? 1 : random.between(1, 2);
                for (Index k = 0; k < times; ++k) {
                    add_entry(i, j, i == j ? exact_divisor<T>(i) : random.small_integer<T>());
                    dense[i][j] += widen(values.back());
                }
            }
            starts.push_back(first_position + first);
            ends.push_back(first_position + values.size());
            if (!name.is_csr()) continue;
            if (!name.solves()) shuffle_entries_from(first, random);
            if (i % 3 == 0) add_entry(i, i, poison<T>);
        }
        if (name.is_csr()) return;
        // A diagonal that is all ones may be stored beyond the matrix too.
        if (excess == Excess::stored && name.diagonal == 'u') add_entry(far_away, far_away, poison<T>);
        shuffle_entries_from(0, random);
    }

    void shuffle_entries_from(Index first, Random& random) {
        for (Index p = first + 1; p < Index(values.size()); ++p) {
            const Index other = random.between(first, p);
            std::swap(values[p], values[other]);
            std::swap(rows[p], rows[other]);
            std::swap(columns[p], columns[other]);
        }
    }
};

// What the header says of a kernel's arguments.
struct Contract : Name {
    bool is_row_major() const { return has_blocks() && base == '0'; }
    bool applies_alpha() const { return !solves() || (is_csr() && type == 'd'); }
    bool reads_matrix() const { return type != 'd' || diagonal != 'u'; }
    bool reads_n() const { return has_blocks() && !has_range(); }
    bool reads_m() const {
        if (is_csr()) return has_blocks() || !has_range();
        return diagonal == 'u' || (solves() && type == 't');
    }

    // Whether two calls for the halves of a range do the work of one for the whole.
    bool can_be_split() const {
        if (!has_range()) return false;
        if (is_csr() || has_blocks()) return true;
        return diagonal != 'u' && type != 't' && !(type == 'g' && base == '0');
    }
    bool vectors_start_at_first_row() const {
        return is_csr() && operation == "mv" && op == 'n' && type == 's' && triangle == 'u' &&
               diagonal == 'n';
    }
};

// A vector, or a block in the layout of a kernel. It lies off its natural alignment.
template <Element T>
struct DenseBlock {
    using Elements = std::function<Wide(Index i, Index k)>;

    bool row_major;
    TestMatrix<T> stored;

    DenseBlock(bool by_rows, Index n, const Elements& element, Index spare)
        : row_major(by_rows),
          stored(
              by_rows ? n : order, by_rows ? order : n,
              [&](Index r, Index c) { return narrow<T>(by_rows ? element(c, r) : element(r, c)); },
              /*gap=*/1, spare) {}

    Wide operator()(Index i, Index k) const { return widen(row_major ? stored(k, i) : stored(i, k)); }
};

// Columns first to last, or rows or entries, of y += alpha op(A) x or of the solve. x and y are rows or
// columns of n dense ones.
template <Element T, class I>
void call_for_range(void* kernel, const Contract& name, const SparseMatrix<T, I>& a, T alpha, I first, I last,
                    I n, const T* x, I ldx, T* y, I ldy) {
    const I m = order, nnz = a.values.size();
    const GuardedArray<T> val = guarded(a.values);
    const GuardedArray<I> rowind = guarded(a.rows), indx = guarded(a.columns);
    const GuardedArray<I> pntrb = guarded(a.starts), pntre = guarded(a.ends);
    const Index skipped = name.vectors_start_at_first_row() ? first - 1 : 0;

    std::vector<const void*> arguments;
    const auto pass = [&](std::initializer_list<const void*> addresses, bool are_read = true) {
        for (const void* address : addresses) arguments.push_back(are_read ? address : nullptr);
    };
    if (name.has_range()) pass({&first, &last});
    pass({&m}, name.reads_m());
    if (name.has_blocks() || !name.is_csr()) pass({&n}, name.reads_n());
    pass({&alpha}, name.applies_alpha());
    if (name.is_csr()) {
        pass({val.data(), indx.data(), pntrb.data(), pntre.data()}, name.reads_matrix());
    } else {
        pass({val.data(), rowind.data(), indx.data(), &nnz}, name.reads_matrix());
    }
    if (name.operation == "mm") pass({x, &ldx});
    if (name.operation == "mv") pass({x + skipped});
    if (name.operation == "sv" && !name.is_csr()) pass({nullptr});
    pass({y + skipped, &ldy});
    call(kernel, arguments);
}

template <Element T, class I>
class KernelCheck {
public:
    // The first call for a row-major block takes `width` of its columns.
    KernelCheck(const Name& name, Excess excess, Index width, Random& random)
        : name_{name}, width_(width), random_(random), a_(name, excess, random) {}

    void run(void* kernel) const {
        const DenseBlock<T> x = random_block(/*spare=*/5), old = random_block();
        const Wide factor = name_.applies_alpha() ? widen(alpha_) : 1;
        const auto product = [&](Index i, Index k) {
            const auto stored = [&](Index r, Index c) { return a_.dense[r][c]; };
            return inner_product(
                i, k, order, [&](Index r, Index c) { return name_.element(r, c, stored); }, std::cref(x));
        };

        // A solve gets the product of x and must find x.
        const DenseBlock<T> y = block(
            [&](Index i, Index k) { return name_.solves() && is_in_range(k) ? product(i, k) : old(i, k); });
        const DenseBlock<T> expected = block([&](Index i, Index k) {
            if (!is_in_range(k)) return old(i, k);
            return name_.solves() ? factor * x(i, k) : old(i, k) + factor * product(i, k);
        });

        const I first = is_in_range(0) ? 1 : 2, last = length_of_range();
        if (name_.can_be_split()) {
            run_range(kernel, first, last - 1, x, y);
            run_range(kernel, last, last, x, y);
        } else {
            run_range(kernel, first, last, x, y);
        }
        EXPECT_TRUE(has_elements(y.stored, expected.stored));
    }

private:
    I dense_columns() const {
        if (name_.is_row_major()) return name_.has_range() ? 1 + width_ + 1 : width_;
        return name_.has_blocks() ? 13 : 1;
    }

    // The first column stays out of every range of columns.
    bool is_in_range(Index k) const { return k > 0 || !name_.has_blocks() || !name_.has_range(); }

    I length_of_range() const {
        if (name_.has_blocks()) return dense_columns();
        return name_.is_csr() ? order : a_.values.size();
    }

    DenseBlock<T> block(const typename DenseBlock<T>::Elements& element, Index spare = 3) const {
        return {name_.is_row_major(), dense_columns(), element, spare};
    }
    DenseBlock<T> random_block(Index spare = 3) const {
        return block([&](Index, Index) { return widen(random_.small_integer<T>()); }, spare);
    }

    void run_range(void* kernel, I first, I last, const DenseBlock<T>& x, const DenseBlock<T>& y) const {
        call_for_range<T, I>(kernel, name_, a_, alpha_, first, last, dense_columns(), x.stored.data(),
                             x.stored.ld, y.stored.data(), y.stored.ld);
    }

    const Contract name_;
    const Index width_;
    Random& random_;
    const SparseMatrix<T, I> a_;
    const T alpha_ = number<T>(2, -1);
};

constexpr Index groups_of_every_width = 32 + 8 + 4 + 2 + 1;

template <Element T, class I>
void check_kernel(const Name& name, Random& random) {
    const std::string text = name.text<T, I>();
    SCOPED_TRACE(text);
    void* const kernel = find_function(text);
    ASSERT_TRUE(kernel);
    const auto check = [&](Excess excess, Index width) {
        KernelCheck<T, I>(name, excess, width, random).run(kernel);
    };
    check(Excess::stored, groups_of_every_width);
    if (name.triangle != '_') check(Excess::left_out, groups_of_every_width);
    if (Contract{name}.is_row_major()) {
        for (const Index width : {1, 2, 3, 4, 8, 16}) check(Excess::stored, width);
    }
    if (name.solves()) {
        const ShortOfMemory memory;
        check(Excess::stored, groups_of_every_width);
    }
}

template <class T>
class Sparse : public testing::Test {};
TYPED_TEST_SUITE(Sparse, AllTypes);

TYPED_TEST(Sparse, EveryNameDoesWhatItsLettersSay) {
    Random random;
    for (const Name& name : all_names(is_complex<TypeParam>)) {
        if (name.format != "csr" && name.format != "coo") continue;
        check_kernel<TypeParam, int64_t>(name, random);
        check_kernel<TypeParam, int32_t>(name, random);
    }
}

std::vector<double> random_values(Random& random, Index count) {
    std::vector<double> values(count);
    for (double& value : values) value = random.between(-999, 999) / 700.0;
    return values;
}

// Row-major blocks that outgrow the cache are worked on in another order. In this one the columns repeat, and
// each must get the bits that it gets in a narrow block.
TEST(SparseWideBlocks, GiveEachColumnTheBitsOfANarrowBlock) {
    constexpr Index narrow = 50, times = 4000, wide = times * narrow;
    Random random;
    const std::vector<double> x = random_values(random, order * narrow);
    const std::vector<double> old = random_values(random, order * narrow);
    // body(piece of the wide block, the same elements of the narrow one)
    const auto for_each_piece = [](std::vector<double>& block, const std::vector<double>& piece, auto body) {
        for (Index i = 0; i < order; ++i) {
            for (Index k = 0; k < times; ++k) body(&block[i * wide + k * narrow], &piece[i * narrow]);
        }
    };
    const auto fill = [](double* to, const double* from) { std::copy_n(from, narrow, to); };
    std::vector<double> wide_x(order * wide), wide_y(order * wide);
    for_each_piece(wide_x, x, fill);

    for (const Name& name : all_names(/*complex=*/false)) {
        const Contract contract{name};
        if ((name.format != "csr" && name.format != "coo") || !contract.is_row_major()) continue;
        // These few take rows from both ends, entries, and an upper triangle in two passes.
        const bool is_of_interest =
            name.solves() ? name.type == 't' : name.type == 's' && name.triangle == 'u';
        if (!is_of_interest || name.op == 's' || name.diagonal == 'u') continue;
        const std::string text = name.text<double, int64_t>();
        SCOPED_TRACE(text);
        const SparseMatrix<double, int64_t> a(name, Excess::stored, random);
        const auto run = [&](Index n, const double* b, double* c) {
            call_for_range<double, int64_t>(find_function(text), contract, a, 0.7, 1, n, n, b, n, c, n);
        };
        std::vector<double> y = old;
        for_each_piece(wide_y, old, fill);
        run(narrow, x.data(), y.data());
        run(wide, wide_x.data(), wide_y.data());
        bool same = true;
        for_each_piece(wide_y, y, [&](const double* result, const double* expected) {
            same = same && std::equal(result, result + narrow, expected);
        });
        EXPECT_TRUE(same);
    }
}

// The names that stand either in the table or among all_names, but not in both.
template <Element T>
std::vector<std::string> unmatched_names(const std::set<std::string>& table) {
    std::set<std::string> expected;
    for (const Name& name : all_names(is_complex<T>)) expected.insert(name.text<T, int64_t>());
    std::vector<std::string> unmatched;
    std::ranges::set_symmetric_difference(table, expected, std::back_inserter(unmatched));
    return unmatched;
}

TEST(SparseNames, TheTableHasNoOthers) {
    const std::vector<std::string> none;
#define TEXT(name, ...) #name,
    EXPECT_EQ(unmatched_names<double>({VTR_REAL_SPARSE_KERNELS(TEXT, vtr_spblas_d, T, I)}), none);
    EXPECT_EQ(unmatched_names<Complex<double>>({VTR_COMPLEX_SPARSE_KERNELS(TEXT, vtr_spblas_z, T, I)}), none);
}

}  // namespace
}  // namespace vtr::test
