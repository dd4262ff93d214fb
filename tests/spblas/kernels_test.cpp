// Every CSR and COO name is held to a dense reference that knows nothing but its letters. Arguments that a
// kernel must not read are null.
#include <vtr/spblas.h>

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
        if (!name.is_csr()) shuffle_entries_from(0, random);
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

template <Element T, class I>
class KernelCheck {
public:
    KernelCheck(const Name& name, Excess excess, Random& random)
        : name_{name}, random_(random), a_(name, excess, random) {}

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
            call_for_range(kernel, first, last - 1, x, y);
            call_for_range(kernel, last, last, x, y);
        } else {
            call_for_range(kernel, first, last, x, y);
        }
        EXPECT_TRUE(has_elements(y.stored, expected.stored));
    }

private:
    // Without its first and last column, a row-major block still has groups of every width.
    I dense_columns() const {
        if (name_.is_row_major()) return 1 + (32 + 8 + 4 + 2 + 1) + 1;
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

    void call_for_range(void* kernel, I first, I last, const DenseBlock<T>& x, const DenseBlock<T>& y) const {
        const I m = order, n = dense_columns(), nnz = a_.values.size();
        const I ldx = x.stored.ld, ldy = y.stored.ld;
        const GuardedArray<T> val = guarded(a_.values);
        const GuardedArray<I> rowind = guarded(a_.rows), indx = guarded(a_.columns);
        const GuardedArray<I> pntrb = guarded(a_.starts), pntre = guarded(a_.ends);
        const Index skipped = name_.vectors_start_at_first_row() ? first - 1 : 0;

        std::vector<const void*> arguments;
        const auto pass = [&](std::initializer_list<const void*> addresses, bool are_read = true) {
            for (const void* address : addresses) arguments.push_back(are_read ? address : nullptr);
        };
        if (name_.has_range()) pass({&first, &last});
        pass({&m}, name_.reads_m());
        if (name_.has_blocks() || !name_.is_csr()) pass({&n}, name_.reads_n());
        pass({&alpha_}, name_.applies_alpha());
        if (name_.is_csr()) {
            pass({val.data(), indx.data(), pntrb.data(), pntre.data()}, name_.reads_matrix());
        } else {
            pass({val.data(), rowind.data(), indx.data(), &nnz}, name_.reads_matrix());
        }
        if (name_.operation == "mm") pass({x.stored.data(), &ldx});
        if (name_.operation == "mv") pass({x.stored.data() + skipped});
        if (name_.operation == "sv" && !name_.is_csr()) pass({nullptr});
        pass({y.stored.data() + skipped, &ldy});
        call(kernel, arguments);
    }

    const Contract name_;
    Random& random_;
    const SparseMatrix<T, I> a_;
    const T alpha_ = number<T>(2, -1);
};

template <Element T, class I>
void check_kernel(const Name& name, Random& random) {
    const std::string text = name.text<T, I>();
    SCOPED_TRACE(text);
    void* const kernel = find_function(text);
    ASSERT_TRUE(kernel);
    KernelCheck<T, I>(name, Excess::stored, random).run(kernel);
    if (name.triangle != '_') KernelCheck<T, I>(name, Excess::left_out, random).run(kernel);
    if (name.solves()) {
        const ShortOfMemory memory;
        KernelCheck<T, I>(name, Excess::stored, random).run(kernel);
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

TEST(SparseNames, TheTableHasNoOthers) {
#define COUNT(...) +1
    EXPECT_EQ(all_names(false).size(), 0u VTR_REAL_SPARSE_KERNELS(COUNT, p, T, I));
    EXPECT_EQ(all_names(true).size(), 0u VTR_COMPLEX_SPARSE_KERNELS(COUNT, p, T, I));
}

}  // namespace
}  // namespace vtr::test
