// The row sort, and sums and products of CSR matrices, against the same operations on lists of entries.
#include <set>

#include "spblas/forms.hpp"
#include "support/environment.hpp"

namespace vtr::test::forms {
namespace {

// Each test computes its expected rows with plain loops over lists of entries, then runs the
// routine on CSR arrays and compares entry by entry, including the order within a row. The
// products rest on product, the sums on sorted_sum, which is itself a product. Results are
// requested in one call that counts and fills, or in a count followed by a fill that needs the row
// positions in place. check_capacities repeats the one-call form with too little room and checks
// both the status and what was written before the stop.
constexpr Index count_and_fill = VTR_SPARSE_COUNT_AND_FILL, count = VTR_SPARSE_COUNT, fill = VTR_SPARSE_FILL;

// With the columns in the order in which they are met.
Rows product(const Rows& a, const Rows& b) {
    // Terms for the same column are added to the entry that is already there. A sum that cancels
    // stays as an entry with value 0, so the entry count depends on the pattern alone.
    Rows c(a.size());
    for (size_t i = 0; i < a.size(); ++i) {
        for (const Entry& left : a[i]) {
            for (const Entry& right : b[left.column]) {
                auto place = std::ranges::find(c[i], right.column, &Entry::column);
                if (place == c[i].end()) place = c[i].insert(place, {right.column, 0});
                place->value += left.value * right.value;
            }
        }
    }
    return c;
}

// For rows that do not repeat a column.
Rows sorted_sum(const Rows& a, Number beta, const Rows& b) {
    // The sum is taken as a product: b is stacked below a, and row i of the weights picks row i of
    // a once and row m + i of the stack beta times. With m = 19, row 0 has the weights 1 at column
    // 0 and beta at column 19. A column repeated within a row would be merged by the product,
    // hence the condition above.
    Rows both = a;
    both.insert(both.end(), b.begin(), b.end());
    const Index m = a.size();
    Rows weights(m);
    for (Index i = 0; i < m; ++i) weights[i] = {{i, 1}, {m + i, beta}};
    return sorted(product(weights, both));
}

Rows without_repeats(Rows rows) {
    for (Row& row : rows) {
        std::set<Index> seen;
        // The first entry of a column stays, since insert reports false for each later one. The
        // set is captured by reference, so copies of the predicate share it.
        std::erase_if(row, [&](Entry entry) { return !seen.insert(entry.column).second; });
    }
    return rows;
}

// What a count leaves that does not write the first position.
Integers counts_of(const Rows& rows) {
    // The counts are not summed up: place i + 1 holds the length of row i alone.
    Integers counts = {unwritten};
    for (const Row& row : rows) counts.push_back(row.size());
    return counts;
}

// The first row, from 0, that does not fit the capacity.
Index first_row_beyond(const Rows& rows, Index capacity) {
    const Integers positions = positions_of(rows, 0);
    // Rows of lengths 2, 3 and 1 have the positions 0, 2, 5, 6. For capacity 4 the first position
    // above it is 5 at index 2, so row 1 is the answer. If everything fits, the search ends past
    // the last position and the result is the number of rows.
    return std::ranges::upper_bound(positions, capacity) - positions.begin() - 1;
}

Rows first_rows(const Rows& rows, Index m) { return {rows.begin(), rows.begin() + m}; }

class SparseOperations : public EveryForm {
protected:
    // Arrays for the fill that follows a count.
    CsrArrays laid_out_for(const Rows& rows) const {
        // The positions are filled in from the expected rows, because a count in the form of
        // counts_of leaves row lengths and not row starts.
        const Index entries = count_entries(rows);
        return {{form, entries}, {form, entries}, {form, positions_of(rows, 1)}, 1};
    }

    // run(capacity, c) returns the status of a count-and-fill; status_for(row) is the one for a row that is
    // too long.
    void check_capacities(const Rows& expected, const std::function<Index(Index, const CsrArrays&)>& run,
                          const std::function<Index(Index)>& status_for) {
        // There must be at least one entry, or entries - 1 would be a negative capacity.
        const Index entries = count_entries(expected);
        for (const Index capacity : {entries, entries - 1, entries / 2, entries / 3, Index{0}}) {
            const CsrArrays c = room_for(expected.size(), capacity);
            const Index status = run(capacity, c), rows = first_row_beyond(expected, capacity);
            EXPECT_EQ(status, capacity == entries ? 0 : status_for(rows)) << "capacity " << capacity;
            // Rows before the one that does not fit must be complete, with their positions.
            EXPECT_EQ(c.read(rows), first_rows(expected, rows));
            // The position behind the failing row must be untouched. With full capacity, rows is
            // the number of rows and this index would lie past the end, so the first operand has
            // to come first.
            EXPECT_TRUE(capacity == entries || c.positions[rows + 1] == unwritten);
        }
    }
};
INSTANTIATE_TEST_SUITE_P(, SparseOperations, all_forms(), testing::PrintToStringParamName());

TEST_P(SparseOperations, RowsOfEveryLengthAreSortedStably) {
    Rows rows;
    for (const Index length : {5, 0, 1, 2, 32, 33, 700, 1025, 1026, 9000, 5}) {
        for (const Index columns : {3, 100'000}) {
            Row& row = rows.emplace_back();
            // The value is the place in the row, which tells entries of equal column apart and so
            // shows whether the sort is stable. With columns from -3 to 3, longer rows are full of
            // repeats.
            for (Index p = 0; p < length; ++p) row.push_back({random.between(-columns, columns), p});
        }
    }
    // Row 19 is the one with 9000 entries and the wide column range; it goes in reversed order.
    // The reference is taken after the loop, as emplace_back may move the rows.
    Row& descending = rows[19];
    std::ranges::sort(descending, std::greater{}, &Entry::column);

    Rows expected = sorted(rows);
    // The range from 2 to size - 1 counts from 1 and includes both ends, so the first and the last
    // row must stay as they were.
    expected.front() = rows.front();
    expected.back() = rows.back();
    const CsrArrays a = csr(rows);
    call("?sortrow", 2, Index(rows.size()) - 1, a.positions, a.columns, a.values);
    EXPECT_TRUE(a.read() == expected);
    // A range that ends before it starts is empty, and the arrays are not touched.
    call("?sortrow", 2, 1, nullptr, nullptr, nullptr);
}

TEST_P(SparseOperations, Product) {
    const Index m = 23, k = 17;
    const Rows a = random_rows(m, 11, 5), b = random_rows(11, k, 6), expected = product(a, b);
    const auto multiply = [&](Index first, Index last, Index request, const CsrArrays& c, auto capacity,
                              auto offset) {
        return status_of("?mcsr_notr", first, last, k, request, nullptr, csr(a), csr(b), c, capacity, offset,
                         nullptr);
    };
    check_capacities(
        expected,
        [&](Index capacity, const CsrArrays& c) { return multiply(1, m, count_and_fill, c, capacity, 0); },
        [](Index row) { return row + 1; });

    // A count needs neither values nor columns, so there is room for positions only.
    const CsrArrays counted = room_for(m, 0);
    EXPECT_EQ(multiply(1, m, count, counted, nullptr, nullptr), 0);
    EXPECT_EQ(counted.positions.read(), counts_of(expected));

    // Two ranges, the later one first. An unknown request fills.
    const CsrArrays filled = laid_out_for(expected);
    // The order of the ranges does not matter here, because each row start is already in the
    // positions.
    EXPECT_EQ(multiply(10, m, fill, filled, nullptr, nullptr), 0);
    EXPECT_EQ(multiply(1, 9, 7, filled, nullptr, nullptr), 0);
    EXPECT_EQ(filled.read(), expected);

    const Index entries = count_entries(expected);
    const CsrArrays continued = room_for(m, entries);
    EXPECT_EQ(multiply(1, 9, count_and_fill, continued, entries, 0), 0);
    // The offset is the number of entries written so far: positions count from 1, so the start of
    // row 9 less 1. This range therefore has to follow the first one, while the capacity still
    // means the whole result.
    EXPECT_EQ(multiply(10, m, count_and_fill, continued, entries, continued.positions[9] - 1), 0);
    EXPECT_EQ(continued.read(), expected);
}

TEST_P(SparseOperations, TermsAreAddedInTheOrderMet) {
    const double big = 0x1p60;
    // In the order met, 2^60 - 2^60 + 1 gives 1. In column order, -2^60 + 1 rounds back to -2^60
    // and the sum would be 0.
    const Rows a = {{{2, 1}, {0, 1}, {1, 1}}}, b = {{{0, -big}}, {{0, 1}}, {{0, big}}};
    const CsrArrays c = room_for(1, 1);
    EXPECT_EQ(status_of("?mcsr_notr", 1, 1, 1, count_and_fill, nullptr, csr(a), csr(b), c, 1, 0, nullptr), 0);
    EXPECT_EQ(c.values[0], 1.0);

    const NumberArray dense(form, 1);
    call("?csrmultd_ker", 0, 1, 1, 1, csr(a), csr(b), dense, 1);
    EXPECT_EQ(dense[0], 1.0);
}

TEST_P(SparseOperations, TransposedProductInBlocks) {
    const Index m = 14, n = 10, k = 13;
    // The operand has two columns more than n, and these have no row in the result.
    const Rows unsorted = random_rows(m, n + 2, 12), b = random_rows(m, k, 4);
    const Rows expected = product(transposed(unsorted, n), b);
    const Index entries = count_entries(expected);

    // Each case has the operand, the block size and the resulting number of blocks. The last block
    // takes the remaining rows: size 3 splits 10 rows into 3, 3 and 4. Sizes 6, 0 and 11 give a
    // single block.
    for (const auto& [a, size, block_count] : {std::tuple<Rows, Index, Index>{sorted(unsorted), 1, 10},
                                               {unsorted, 1, 10},
                                               {sorted(unsorted), 3, 3},
                                               {unsorted, 6, 1},
                                               {unsorted, 0, 1},
                                               {sorted(unsorted), 11, 1}}) {
        SCOPED_TRACE(testing::Message() << "blocks of " << size);
        const Index last_block = block_count - 1;
        const IntegerArray blocks(form, Integers{8});
        const auto multiply = [&](Index conjugate, Index request, Index sort, const CsrArrays& c,
                                  auto capacity) {
            return status_of("?multcsr_trom", conjugate, m, n, k, request, sort, size, csr(a), csr(b), c,
                             capacity, blocks);
        };
        const auto block_start = [&](Index row) {
            // The single block is handled first, which also keeps size 0 out of the division. With
            // size 3, row 9 gives min(3, 2) * 3 = 6.
            return last_block == 0 ? 0 : std::min(row / size, last_block) * size;
        };
        // Conjugate 2 does not conjugate in this routine, and sort 4 leaves the rows in the order
        // met. The status counts from the start of the block: with size 3, row 9 is reported as 4.
        check_capacities(
            expected,
            [&](Index capacity, const CsrArrays& c) { return multiply(2, count_and_fill, 4, c, capacity); },
            [&](Index row) { return row - block_start(row) + 1; });
        // The array holds 8 before the call and the smaller of 8 and the block count after it, so
        // 10 blocks also give 8.
        EXPECT_EQ(blocks[0], std::min<Index>(block_count, 8));

        // The blocks before the one that does not fit are sorted.
        const CsrArrays half = room_for(n, entries / 2);
        multiply(0, count_and_fill, VTR_SPARSE_SORTED_RESULT, half, entries / 2);
        const Index complete = first_row_beyond(expected, entries / 2);
        Rows partly_sorted = first_rows(expected, complete);
        // With blocks of 3 and row 5 as the first that does not fit, rows 0 to 2 are sorted while
        // rows 3 and 4 keep the order met.
        std::ranges::copy(sorted(first_rows(expected, block_start(complete))), partly_sorted.begin());
        EXPECT_EQ(half.read(complete), partly_sorted);

        const CsrArrays c = room_for(n, entries);
        EXPECT_EQ(multiply(1, count, 3, c, nullptr), 0);
        EXPECT_TRUE(is_unwritten(c.values) && is_unwritten(c.columns));
        // The fill works on the positions that this routine's count left in the same arrays;
        // unlike the counts of the other routines, they need no summing up.
        EXPECT_EQ(multiply(1, fill, 3, c, nullptr), 0);
        EXPECT_EQ(c.read(), sorted(product(conjugated(transposed(a, n)), b)));

        const CsrArrays held = csr(expected);
        // The arrays already hold the result in the order met, and the call must leave it sorted.
        EXPECT_EQ(multiply(0, 5, 1, held, nullptr), 0);
        EXPECT_EQ(held.read(), sorted(expected));
    }
}

TEST_P(SparseOperations, TransposedProductChecksTheCapacityOfLargeProblemsToo) {
    const Index m = 8001, n = 8;
    Rows a(m), b(m, Row{{0, 1}});
    for (Index i = 0; i < m; ++i) a[i] = {{i % n, 1}};
    // The result has 8 rows of one entry each. Capacity 5 holds rows 0 to 4, so row 5 fails; it is
    // the second row of the block that starts at 4.
    EXPECT_EQ(
        status_of("?multcsr_trom", 0, m, n, 1, count_and_fill, 0, 2, csr(a), csr(b), room_for(n, 5), 5, 4),
        2);
}

TEST_P(SparseOperations, TransposedProductWithoutZeros) {
    const Index m = 14, n = 10, filled_columns = 60;
    const Rows unsorted = random_rows(m, n + 2, 12), b = random_rows(m, filled_columns, 12);
    const Rows with_zeros = product(conjugated(transposed(unsorted, n)), b),
               expected = without_zeros(sorted(with_zeros));
    // Without sums that cancel, the test would not show that zeros are dropped.
    ASSERT_LT(count_entries(expected), count_entries(with_zeros));

    // A k of 5000 only adds empty columns, so the expected rows are the same for all cases.
    for (const auto& [a, block_size, k] : {std::tuple<Rows, Index, Index>{unsorted, 1, filled_columns},
                                           {sorted(unsorted), 1, 5000},
                                           {unsorted, 3, 5000},
                                           {sorted(unsorted), 99, filled_columns}}) {
        const auto multiply = [&](Index request, const CsrArrays& c, auto capacity) {
            return status_of("?multcsr_tr", 2, m, n, k, request, block_size, csr(a), csr(b), c, capacity);
        };
        // The status is one higher than in the other routines and does not depend on the block
        // size: row 0 is reported as 2. Conjugate 2 does conjugate here.
        check_capacities(
            expected,
            [&](Index capacity, const CsrArrays& c) { return multiply(count_and_fill, c, capacity); },
            [](Index row) { return row + 2; });

        const CsrArrays c = room_for(n, count_entries(expected));
        EXPECT_EQ(multiply(7, c, nullptr), 0);
        // These positions still count the entries that cancel, so they claim more than c has room
        // for. The fill has to write the shorter positions itself.
        EXPECT_EQ(c.positions.read(), positions_of(with_zeros, 1));
        EXPECT_EQ(multiply(fill, c, nullptr), 0);
        EXPECT_EQ(c.read(), expected);
    }
}

TEST_P(SparseOperations, ProductWithDenseResult) {
    const Index m = 300, k = 7, ldc = m + 2, first = 2, last = m - 1;
    const Rows a = random_rows(m, 9, 4), b = random_rows(9, k, 5);
    for (const Index conjugate : {0, 2}) {
        const Rows rows = product(conjugate ? conjugated(a) : a, b);
        // The array has two spare places below each column and a spare column at the end. These
        // and the first and last row, which lie outside the range, must keep their mark.
        Numbers expected(ldc * (k + 1), unwritten);
        for (Index i = first - 1; i < last; ++i) {
            // Places within the range that get no term must be set to 0, not left alone.
            for (Index j = 0; j < k; ++j) expected[i + j * ldc] = 0;
            for (const Entry& entry : rows[i]) expected[i + entry.column * ldc] = entry.value;
        }
        const NumberArray c(form, expected.size());
        call("?csrmultd_ker", conjugate, first, last, k, csr(a), csr(b), c, ldc);
        EXPECT_TRUE(c.read() == expected);
    }
}

TEST_P(SparseOperations, Sum) {
    // Rows are numbered from 101, yet the arrays begin with the first row of the range, and the
    // status is also counted from there.
    const Index m = 19, first = 101, last = first + m - 1;
    const Rows a = without_repeats(random_rows(m, 9, 7)), b = without_repeats(random_rows(m, 9, 7));
    const Number beta = form.is_complex() ? Number(2, -1) : 2;
    const Rows expected = sorted_sum(a, beta, b);
    check_capacities(
        expected,
        [&](Index capacity, const CsrArrays& c) {
            return status_of("?mcsradd_notr", first, last, count_and_fill, VTR_SPARSE_SORT_BOTH, csr(a), beta,
                             csr(b), c, capacity);
        },
        [](Index row) { return row + 1; });

    // The count sorts the operands for the fill.
    const CsrArrays left = csr(a), right = csr(b), counted = room_for(m, 0), filled = laid_out_for(expected);
    EXPECT_EQ(status_of("?mcsradd_notr", first, last, count, VTR_SPARSE_SORT_A, left, beta, right, counted,
                        nullptr),
              0);
    EXPECT_EQ(std::pair(left.read(), right.read()), std::pair(sorted(a), b));
    EXPECT_EQ(status_of("?mcsradd_notr", first, last, count, VTR_SPARSE_SORT_B, left, beta, right, counted,
                        nullptr),
              0);
    EXPECT_EQ(counted.positions.read(), counts_of(expected));
    EXPECT_EQ(status_of("?mcsradd_notr", first, last, fill, nullptr, left, beta, right, filled, nullptr), 0);
    EXPECT_EQ(filled.read(), expected);
}

TEST_P(SparseOperations, UnsortedRowsAreMergedAsStored) {
    // The merge compares the heads 3 and 2 and takes 2 * 5 = 10 from b. Then b is used up, and the
    // rest of a follows in its stored order.
    const Rows a = {{{3, 1}, {1, 2}}}, b = {{{2, 5}}};
    const auto add = [&](Index request, const CsrArrays& c, Index capacity) {
        return status_of("?mcsradd_notr", 1, 1, request, 4, csr(a), Number(2), csr(b), c, capacity);
    };
    const CsrArrays c = room_for(1, 3);
    EXPECT_EQ(add(3, c, 3), 0);
    // Request 3 does nothing and still reports success.
    EXPECT_TRUE(is_unwritten(c.positions));
    // The remainder of a row is written whole or not at all.
    EXPECT_EQ(add(count_and_fill, c, 2), 1);
    EXPECT_EQ(c.values.read(), (Numbers{10, unwritten, unwritten}));
    EXPECT_EQ(add(count_and_fill, c, 3), 0);
    EXPECT_EQ(c.read(), (Rows{{{2, 10}, {3, 1}, {1, 2}}}));
}

TEST_P(SparseOperations, SumWithTranspose) {
    const Index m = 11, n = 16;
    // Column m of b has no row in the transpose that is added, so its entries must be left out.
    const Rows a = without_repeats(random_rows(m, n, 7)), b = without_repeats(random_rows(n, m + 1, 14));
    const Number beta = form.is_complex() ? Number(2, -1) : 2;
    for (const Index block_size : {0, 1, 4, 11, 12}) {
        // The block sizes also choose the conjugation: 1 and 11 give 1 and 3, which both
        // conjugate, the others give 0.
        const Index conjugate = block_size % 4;
        const Index sort = conjugate ? VTR_SPARSE_SORT_BOTH : VTR_SPARSE_SORT_A;
        const Rows expected = sorted_sum(a, beta, transposed(conjugate ? conjugated(b) : b, m));
        const auto add = [&](Index request, const CsrArrays& left, const CsrArrays& right, const CsrArrays& c,
                             auto capacity) {
            return status_of("?mcsradd_tr", conjugate, m, n, request, sort, left, beta, right, c, capacity,
                             block_size);
        };
        // The failing row is counted from the start of the matrix for every block size, unlike in
        // the transposed product in blocks.
        check_capacities(
            expected,
            [&](Index capacity, const CsrArrays& c) {
                return add(count_and_fill, csr(a), csr(b), c, capacity);
            },
            [](Index row) { return row + 1; });

        const CsrArrays left = csr(a), right = csr(b), counted = room_for(m, 0),
                        filled = laid_out_for(expected);
        EXPECT_EQ(add(count, left, right, counted, nullptr), 0);
        EXPECT_EQ(counted.positions.read(), counts_of(expected));
        EXPECT_EQ(add(fill, left, right, filled, nullptr), 0);
        EXPECT_EQ(filled.read(), expected);
    }
}

TEST_P(SparseOperations, EmptyDimensions) {
    const CsrArrays none = csr({}), empty = csr(Rows(2)), c = room_for(2, 0);
    EXPECT_EQ(status_of("?mcsr_notr", 1, 2, 0, count_and_fill, nullptr, empty, empty, c, 0, 0, nullptr), -1);
    EXPECT_EQ(status_of("?multcsr_trom", 0, 0, 2, 2, count_and_fill, 0, 1, none, none, c, 0, 1), -1);
    // With k = 0 or block size 0 this routine returns without setting a status.
    EXPECT_EQ(status_of("?multcsr_tr", 0, 2, 2, 0, count_and_fill, 1, empty, empty, c, 0), unwritten);
    EXPECT_EQ(status_of("?multcsr_tr", 0, 2, 2, 2, count_and_fill, 0, empty, empty, c, 0), unwritten);
    EXPECT_TRUE(is_unwritten(c.positions));
    EXPECT_EQ(status_of("?multcsr_trom", 0, 2, 2, 0, count_and_fill, 0, 1, empty, empty, c, 0, 1), -1);

    for (const Index request : {count_and_fill, count, fill}) {
        const CsrArrays rows = room_for(2, 0), no_rows = room_for(0, 0);
        // An operand without rows gives an empty result, and all positions must be 1 whatever the
        // request.
        EXPECT_EQ(status_of("?multcsr_tr", 0, 0, 2, 2, request, 1, none, none, rows, 0), 0);
        EXPECT_EQ(rows.positions.read(), (Integers{1, 1, 1}));
        EXPECT_EQ(status_of("?multcsr_tr", 0, 2, -1, 2, request, 1, empty, empty, no_rows, 0), 0);
        EXPECT_EQ(no_rows.positions[0], 1);
    }

    const Rows a = {{{0, 1}}, {}};
    const CsrArrays copy = room_for(2, 1);
    // With no rows in b the sum is a itself, even though n = 0 and a has an entry in column 0.
    EXPECT_EQ(status_of("?mcsradd_tr", 0, 2, 0, count_and_fill, 0, csr(a), Number(1), none, copy, 1, 1), 0);
    EXPECT_EQ(copy.read(), a);
}

TEST_P(SparseOperations, MissingMemoryIsReported) {
    const Index n = 9;
    const Rows a = sorted(without_repeats(random_rows(n, n, 12))), a_transposed = transposed(a, n);
    const auto check = [&](const Rows& expected, const std::function<Index(const CsrArrays&, Index)>& run) {
        with_each_allocation_failing([&](const ShortOfMemory& memory) {
            // Room for n * n = 81 entries holds any result of this size, so a failure can only
            // come from memory.
            const CsrArrays c = room_for(n, n * n);
            const Index status = run(c, n * n);
            EXPECT_EQ(status, memory.refused_any() ? VTR_SPARSE_NO_MEMORY : 0);
            // The result is read only after success, since a call that failed may leave positions
            // unset.
            EXPECT_TRUE(status != 0 || c.read() == expected);
        });
    };
    check(product(a, a), [&](const CsrArrays& c, Index capacity) {
        return status_of("?mcsr_notr", 1, n, n, count_and_fill, nullptr, csr(a), csr(a), c, capacity, 0,
                         nullptr);
    });
    check(sorted(product(a_transposed, a)), [&](const CsrArrays& c, Index capacity) {
        return status_of("?multcsr_trom", 0, n, n, n, count_and_fill, 0, 3, csr(a), csr(a), c, capacity, 1);
    });
    check(without_zeros(sorted(product(a_transposed, a))), [&](const CsrArrays& c, Index capacity) {
        return status_of("?multcsr_tr", 0, n, n, n, count_and_fill, 3, csr(a), csr(a), c, capacity);
    });
    check(sorted_sum(a, 1, a_transposed), [&](const CsrArrays& c, Index capacity) {
        return status_of("?mcsradd_tr", 0, n, n, count_and_fill, 0, csr(a), Number(1), csr(a), c, capacity,
                         3);
    });
}

}  // namespace
}  // namespace vtr::test::forms
