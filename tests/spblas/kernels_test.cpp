// Every CSR and COO name is held to a dense reference that knows nothing but its letters. Arguments that a
// kernel must not read are null.
#include <vtr/spblas.h>

#include "names.hpp"
#include "support/environment.hpp"
#include "support/products.hpp"

namespace vtr::test {
namespace {

template <Element T, class I>
struct Check {
    static constexpr I m = 21, columns = 13;

    const Name& name;
    Random& random;
    Wide stored[m][m] = {};
    std::vector<T> values = {};
    std::vector<I> rows = {}, indices = {}, starts = {}, ends = {};

    // Rows of all lengths in both triangles; in a product some have no diagonal entry, or none at all.
    void make_matrix() {
        const I base = name.base - '0';
        for (I i = 0; i < m; ++i) {
            starts.push_back(7 + values.size());
            for (I j = 0; j < m; ++j) {
                if (random.between(0, m - 2) >= i && !(i == j && name.solves())) continue;
                values.push_back(i == j ? exact_divisor<T>(i) : random.small_integer<T>());
                rows.push_back(i + base), indices.push_back(j + base);
                stored[i][j] = widen(values.back());
            }
            ends.push_back(7 + values.size());
        }
        for (size_t p = 1; !name.is_csr() && p < values.size(); ++p) {
            const Index other = random.between(0, p);
            std::swap(values[p], values[other]), std::swap(rows[p], rows[other]),
                std::swap(indices[p], indices[other]);
        }
    }

    Wide element(Index i, Index j) const {
        return name.element(i, j, [&](Index r, Index c) { return stored[r][c]; });
    }

    void run(void* function) {
        make_matrix();
        const bool row_major = name.has_blocks() && name.base == '0',
                   identity = name.type == 'd' && name.diagonal == 'u';
        const I n = name.has_blocks() ? columns : 1, nnz = values.size();
        const auto block = [&](auto value) {
            return TestMatrix<T>(
                row_major ? n : m, row_major ? m : n,
                [&](Index r, Index c) { return row_major ? value(c, r) : value(r, c); }, 1);
        };
        const auto at = [&](const TestMatrix<T>& x) {
            return [&](Index i, Index k) { return widen(row_major ? x(k, i) : x(i, k)); };
        };
        const auto small = [&](Index, Index) { return random.small_integer<T>(); };
        const auto x = block(small), old = block(small);
        const T alpha = number<T>(2, -1);
        const bool applies_alpha = !name.solves() || (name.is_csr() && name.type == 'd');

        // The first column stays out of every range of columns.
        const auto product = [&](Index i, Index k) {
            return inner_product(
                i, k, m, [&](Index r, Index c) { return element(r, c); }, at(x));
        };
        const auto left_out = [&](Index k) { return k == 0 && name.has_blocks() && name.has_range(); };
        const auto y = name.solves() ? block([&](Index i, Index k) {
            return narrow<T>(left_out(k) ? at(old)(i, k) : product(i, k));
        })
                                     : old;
        const auto expected = block([&](Index i, Index k) {
            const Wide factor = applies_alpha ? widen(alpha) : 1;
            return narrow<T>(left_out(k)     ? at(old)(i, k)
                             : name.solves() ? factor * at(x)(i, k)
                                             : at(old)(i, k) + factor * product(i, k));
        });

        const auto val = guarded(values);
        const auto rowind = guarded(rows), indx = guarded(indices), pntrb = guarded(starts),
                   pntre = guarded(ends);
        const I ld = x.ld, total = name.has_blocks() ? n : name.is_csr() ? m : nnz;
        const bool takes_all =
            !name.has_range() ||
            (!name.is_csr() && !name.has_blocks() &&
             (name.diagonal == 'u' || name.type == 't' || (name.type == 'g' && name.base == '0')));
        const bool starts_at_first = name.is_csr() && name.operation == "mv" && name.op == 'n' &&
                                     name.type == 's' && name.triangle == 'u' && name.diagonal == 'n';
        const I cut = takes_all ? total : total - 1;
        for (const auto& [first, last] : {std::pair<I, I>{1 + left_out(0), cut}, {cut + 1, total}}) {
            if (takes_all && first > last) break;
            std::vector<const void*> a;
            const auto pass = [&](std::initializer_list<const void*> more, bool read = true) {
                for (auto p : more) a.push_back(read ? p : nullptr);
            };
            if (name.has_range()) pass({&first, &last});
            pass({&m}, name.is_csr() ? name.has_blocks() || !name.has_range()
                                     : name.diagonal == 'u' || (name.solves() && name.type == 't'));
            if (name.has_blocks() || !name.is_csr()) pass({&n}, name.has_blocks() && !name.has_range());
            pass({&alpha}, applies_alpha);
            name.is_csr() ? pass({val.data(), indx.data(), pntrb.data(), pntre.data()}, !identity)
                          : pass({val.data(), rowind.data(), indx.data(), &nnz}, !identity);
            const Index skipped = starts_at_first ? first - 1 : 0;
            if (name.operation == "mm") pass({x.data(), &ld});
            if (name.operation == "mv" || (name.operation == "sv" && !name.is_csr()))
                pass({x.data() + skipped}, !name.solves());
            pass({y.data() + skipped, &ld});
            call(function, a);
        }
        EXPECT_TRUE(has_elements(y, expected));
    }
};

template <class T>
class Sparse : public testing::Test {};
TYPED_TEST_SUITE(Sparse, AllTypes);

TYPED_TEST(Sparse, EveryNameDoesWhatItsLettersSay) {
    using T = TypeParam;
    Random random;
    const auto check = [&]<class I>(I, const Name& name) {
        const std::string text = name.text<T, I>();
        SCOPED_TRACE(text);
        void* function = find_function(text);
        ASSERT_TRUE(function);
        Check<T, I>{name, random}.run(function);
        if (!name.solves()) return;
        const ShortOfMemory memory;
        Check<T, I>{name, random}.run(function);
    };
    for (const Name& name : all_names(is_complex<T>)) {
        if (name.format != "csr" && name.format != "coo") continue;
        check(int64_t{}, name);
        check(int32_t{}, name);
    }
}

TEST(SparseNames, TheTableHasNoOthers) {
#define COUNT(...) +1
    EXPECT_EQ(all_names(false).size(), 0u VTR_REAL_SPARSE_KERNELS(COUNT, p, T, I));
    EXPECT_EQ(all_names(true).size(), 0u VTR_COMPLEX_SPARSE_KERNELS(COUNT, p, T, I));
}

}  // namespace
}  // namespace vtr::test
