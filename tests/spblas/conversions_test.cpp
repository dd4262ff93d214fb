// Every conversion there and back, in all pairs of bases, with outputs of exactly the size that they need.
#include <map>

#include "spblas/forms.hpp"
#include "support/environment.hpp"

namespace vtr::test::forms {
namespace {

constexpr Index forward = VTR_CONVERT_FORWARD, back = VTR_CONVERT_BACK;

// The index bases on the two sides of a conversion. For the dense one, first selects the layout
// instead (0 means row-major) and second is the base of the CSR arrays; elsewhere first belongs to
// the CSR matrix.
struct Bases {
    Index first, second;

    Integers job(Index direction, Index part, Index capacity, Index output) const {
        return {direction, first, second, part, capacity, output};
    }
};
constexpr Bases all_bases[] = {{0, 0}, {0, 1}, {1, 0}, {1, 1}};

// Of two entries in one place the later counts.
Number element(const Rows& rows, Index i, Index j) {
    Number value = 0;
    // Rows past the end read as zeros, which the diagonals with padding and the incomplete last
    // block row rely on.
    if (i >= Index(rows.size())) return value;
    for (const Entry& entry : rows[i]) {
        if (entry.column == j) value = entry.value;
    }
    return value;
}

bool is_in_part(Index part, Index i, Index j) {
    return part == VTR_CONVERT_WHOLE || (part == VTR_CONVERT_LOWER ? j <= i : j >= i);
}

// The elements of a part that are not zero, in sorted rows.
Rows nonzero_elements(const Rows& rows, Index n, Index part) {
    // Asking for every column in turn sorts the rows and merges duplicates, and zeros stored
    // explicitly go as well.
    Rows result(rows.size());
    for (Index i = 0; i < Index(rows.size()); ++i) {
        for (Index j = 0; j < n; ++j) {
            if (is_in_part(part, i, j)) result[i].push_back({j, element(rows, i, j)});
        }
    }
    return without_zeros(result);
}

class SparseConversions : public EveryForm {};
INSTANTIATE_TEST_SUITE_P(, SparseConversions, all_forms(), testing::PrintToStringParamName());

TEST_P(SparseConversions, Dense) {
    for (const auto& [m, n] : {std::pair<Index, Index>{9, 5}, {5, 9}}) {
        const Rows rows = random_rows(m, n, 12);
        for (const Bases bases : all_bases) {
            const bool row_major = bases.first == 0;
            // The leading dimension is one more than needed, so each line ends in an element that
            // must not be touched: 9 by 5 gives lda 6 and 54 elements by rows, or lda 10 and 50 by
            // columns.
            const Index lda = (row_major ? n : m) + 1, size = lda * (row_major ? m : n);
            for (const Index part : {VTR_CONVERT_LOWER, VTR_CONVERT_UPPER, VTR_CONVERT_WHOLE}) {
                const Rows expected = nonzero_elements(rows, n, part);
                const Index entries = count_entries(expected);
                // Only the part itself is overwritten, with its zeros too; the other triangle and
                // the padding keep the unwritten mark.
                Numbers elements(size, unwritten);
                for (Index i = 0; i < Index(rows.size()); ++i) {
                    for (Index j = 0; j < n; ++j) {
                        if (is_in_part(part, i, j))
                            elements[row_major ? i * lda + j : i + j * lda] = element(rows, i, j);
                    }
                }

                // The way back comes first, because the array that it fills is the input of the
                // two forward calls. What is still unwritten outside the part would turn up as
                // surplus entries if they read it.
                const NumberArray dense(form, size);
                EXPECT_EQ(status_of("vtr_?dnscsr", bases.job(back, part, 0, 0), m, n, dense, lda,
                                    csr(expected, bases.second)),
                          0);
                EXPECT_EQ(dense.read(), elements);

                const CsrArrays counted = room_for(m, 0, bases.second),
                                filled = room_for(m, entries, bases.second);
                EXPECT_EQ(status_of("vtr_?dnscsr", bases.job(forward, part, 0, VTR_DNSCSR_POSITIONS), m, n,
                                    dense, lda, counted),
                          0);
                EXPECT_EQ(counted.positions.read(), positions_of(expected, bases.second));
                EXPECT_EQ(status_of("vtr_?dnscsr", bases.job(forward, part, entries, VTR_DNSCSR_ALL), m, n,
                                    dense, lda, filled),
                          0);
                EXPECT_EQ(filled.read(), expected);
            }
        }
    }
}

TEST_P(SparseConversions, DenseStatusesAndOddCodes) {
    const Bases bases{0, 1};
    // Row 0 is -0.0 and nan, row 1 is 0 and 3. The negative zero is dropped and nan counts as
    // nonzero, so nan takes the only place and the 3 finds none: the status is 2, the one-based
    // number of the row that did not fit.
    const NumberArray dense(form, Numbers{-0.0, nan, 0, 3});
    const auto to_csr = [&](Index direction, Index part, const CsrArrays& result, Index capacity) {
        return status_of("vtr_?dnscsr", bases.job(direction, part, capacity, VTR_DNSCSR_ALL), 2, 2, dense, 2,
                         result);
    };
    const CsrArrays result = room_for(2, 1);
    // A direction of 2 does nothing and reports success; an unknown part writes only the first
    // position.
    EXPECT_EQ(to_csr(2, VTR_CONVERT_WHOLE, result, 1), 0);
    EXPECT_TRUE(is_unwritten(result.positions));
    EXPECT_EQ(to_csr(forward, 3, result, 1), 0);
    EXPECT_EQ(result.positions.read(), (Integers{1, unwritten, unwritten}));
    EXPECT_EQ(to_csr(forward, VTR_CONVERT_WHOLE, result, 1), 2);
    EXPECT_EQ(result.positions.read(), (Integers{1, 2, unwritten}));
    EXPECT_TRUE(std::isnan(result.values[0].real()));

    // An unknown part clears nothing, the later of two entries stays, and a column outside stops the work.
    for (const Index outside : {-1, 2}) {
        const NumberArray target(form, 4);
        // Row 1 writes 7, meets the column outside and stops before the 9, with its one-based
        // number 2 as status. Element (0, 0) shows that nothing was cleared, and (0, 1) holds the
        // later value 6.
        const Rows rows = {{{1, 5}, {1, 6}}, {{0, 7}, {outside, 8}, {1, 9}}};
        EXPECT_EQ(status_of("vtr_?dnscsr", bases.job(back, 3, 0, 0), 2, 2, target, 2, csr(rows)), 2);
        EXPECT_EQ(target.read(), (Numbers{unwritten, 6, 7, unwritten}));
    }
}

TEST_P(SparseConversions, ToCoo) {
    const Index m = 12;
    const Rows rows = random_rows(m, 20, 6);
    const Index entries = count_entries(rows);
    for (const Bases bases : all_bases) {
        Integers row_indices;
        // Each row number is repeated once per entry: rows of 2, 0 and 1 entries give 0, 0, 2
        // before the base is added.
        for (Index i = 0; i < m; ++i) row_indices.insert(row_indices.end(), rows[i].size(), i + bases.second);

        const NumberArray coo_values(form, entries);
        const IntegerArray nnz(form, 1), coo_rows(form, entries), coo_columns(form, entries);
        const auto convert = [&](Index capacity, Index output) {
            return status_of("vtr_?csrcoo", bases.job(forward, 0, capacity, output), m,
                             csr(rows, bases.first), nnz, coo_values, coo_rows, coo_columns);
        };
        // Output 0 is unknown too, so this status shows that the capacity is checked first.
        EXPECT_EQ(convert(entries - 1, 0), VTR_CSRCOO_NO_ROOM);
        EXPECT_EQ(convert(entries, 0), VTR_CSRCOO_UNKNOWN_OUTPUT);
        EXPECT_EQ(convert(entries, 4), VTR_CSRCOO_UNKNOWN_OUTPUT);
        EXPECT_TRUE(is_unwritten(nnz) && is_unwritten(coo_rows));

        // The outputs build up from rows to columns to values, and the arrays are shared by the
        // calls. The order matters: each check for unwritten data would fail after a fuller
        // output.
        EXPECT_EQ(convert(entries, VTR_CSRCOO_ROWS), 0);
        EXPECT_EQ(nnz[0], entries);
        EXPECT_EQ(coo_rows.read(), row_indices);
        EXPECT_TRUE(is_unwritten(coo_columns));
        EXPECT_EQ(convert(entries, VTR_CSRCOO_ROWS_AND_COLUMNS), 0);
        EXPECT_EQ(coo_columns.read(), columns_of(rows, bases.second));
        EXPECT_TRUE(is_unwritten(coo_values));
        EXPECT_EQ(convert(entries, VTR_CSRCOO_ALL), 0);
        EXPECT_EQ(coo_values.read(), values_of(rows));
    }
}

TEST_P(SparseConversions, FromCoo) {
    const Index m = 12, entries = 40;
    for (const Bases bases : all_bases) {
        Rows rows(m), in_coo_order(1);
        Integers row_indices;
        for (Index p = 0; p < entries; ++p) {
            const Index i = random.between(1, m - 2);
            // The value is the place in the input, so entries with equal row and column remain
            // distinguishable and the order within a row can be checked.
            rows[i].push_back({random.between(0, 5), p});
            in_coo_order[0].push_back(rows[i].back());
            row_indices.push_back(i + bases.second);
        }
        const CsrArrays coo = csr(in_coo_order, bases.second);
        const auto convert = [&](Index direction, Index capacity, Index output, const CsrArrays& result) {
            return status_of("vtr_?csrcoo", bases.job(direction, 0, capacity, output), m, result, entries,
                             coo.values, row_indices, coo.columns);
        };

        const CsrArrays small = room_for(m, 0, bases.first);
        EXPECT_EQ(convert(back, entries - 1, VTR_CSRCOO_ALL_WITHIN_CAPACITY, small), VTR_CSRCOO_NO_ROOM);
        EXPECT_EQ(convert(back, 0, VTR_CSRCOO_POSITIONS, small), 0);
        EXPECT_EQ(small.positions.read(), positions_of(rows, bases.first));

        const CsrArrays result = room_for(m, entries, bases.first);
        // Copying leaves the entries in COO order and the positions untouched, so it has to be
        // tested before a call fills the positions.
        EXPECT_EQ(convert(VTR_CSRCOO_BACK_AND_SORT, 0, VTR_CSRCOO_COPY_ENTRIES, result), 0);
        EXPECT_TRUE(is_unwritten(result.positions));
        EXPECT_EQ(result.columns.read(), columns_of(in_coo_order, bases.first));
        EXPECT_EQ(result.values.read(), values_of(in_coo_order));
        EXPECT_EQ(convert(VTR_CSRCOO_BACK_AND_SORT, entries, VTR_CSRCOO_ALL_WITHIN_CAPACITY, result), 0);
        EXPECT_EQ(result.read(), sorted(rows));
        // Direction 7 goes back without sorting, and this output ignores the capacity: 0 is given
        // for 40 entries. It leaves the rows unsorted for the next call, which is asked for
        // positions only and yet must sort the entries already in the arrays.
        EXPECT_EQ(convert(7, 0, VTR_CSRCOO_ALL, result), 0);
        EXPECT_EQ(result.read(), rows);
        EXPECT_EQ(convert(VTR_CSRCOO_BACK_AND_SORT, 0, VTR_CSRCOO_POSITIONS, result), 0);
        EXPECT_EQ(result.read(), sorted(rows));

        // Without entries any capacity will do.
        EXPECT_EQ(status_of("vtr_?csrcoo", bases.job(back, 0, -1, 0), m, small, 0, nullptr, nullptr, nullptr),
                  0);
        EXPECT_EQ(small.positions.read(), Integers(m + 1, bases.first));
    }
}

TEST_P(SparseConversions, Csc) {
    for (const Index m : {0, 1, 13}) {
        const Rows rows = random_rows(m, m, 6);
        for (const Bases bases : all_bases) {
            const CsrArrays source = csr(rows, bases.first),
                            csc = room_for(m, count_entries(rows), bases.second);
            EXPECT_EQ(status_of("vtr_?csrcsc", bases.job(forward, 0, 0, VTR_CSRCSC_PATTERN), m, nullptr,
                                source.columns, source.positions, csc),
                      0);
            EXPECT_EQ(csc.columns.read(), columns_of(transposed(rows, m), bases.second));
            EXPECT_TRUE(is_unwritten(csc.values));
            EXPECT_EQ(status_of("vtr_?csrcsc", bases.job(forward, 0, 0, VTR_CSRCSC_ALL), m, source, csc), 0);
            EXPECT_EQ(csc.read(), transposed(rows, m));

            const CsrArrays result = room_for(m, count_entries(rows), bases.first);
            // Direction 2 goes back as well. Going through the columns in order sorts each row, so
            // the result is sorted(rows) and not rows.
            EXPECT_EQ(status_of("vtr_?csrcsc", bases.job(2, 0, 0, VTR_CSRCSC_ALL), m, result, csc), 0);
            EXPECT_EQ(result.read(), sorted(rows));
            // With m 0 this is the only position, and it must still be written.
            EXPECT_EQ(result.positions[0], bases.first);
        }
    }
}

TEST_P(SparseConversions, ChosenDiagonalsWithAndWithoutMemory) {
    const Index m = 11, lval = m + 2;
    const Rows rows = random_rows(m, m, 7);
    std::map<Index, Index> frequencies;
    for (Index i = 0; i < m; ++i) {
        for (const Entry& entry : rows[i]) ++frequencies[entry.column - i];
    }
    Integers chosen;
    for (const auto& [distance, frequency] : frequencies) chosen.push_back(distance);
    // The fullest diagonals come first, and among equals the smaller distance: counts of 3, 5 and
    // 3 at -1, 0 and 2 give the order 0, -1, 2.
    std::ranges::sort(chosen, {},
                      [&](Index distance) { return std::pair(-frequencies[distance], distance); });

    Numbers diagonals;
    Rows with_zeros(m);
    for (const Index distance : chosen) {
        for (Index i = 0; i < lval; ++i) {
            // Place i of a diagonal belongs to row i, column i + distance. Places whose column
            // falls outside hold 0 and are no entries on the way back, even when zeros are kept.
            diagonals.push_back(element(rows, i, i + distance));
            if (i < m && Interval{0, m}.has(i + distance))
                with_zeros[i].push_back({i + distance, diagonals.back()});
        }
    }

    for (const Bases bases : all_bases) {
        // The outcome must be the same when an allocation fails. The outputs are created inside
        // the lambda, so that each run starts with unwritten arrays.
        with_each_allocation_failing([&](const ShortOfMemory&) {
            const NumberArray dia(form, diagonals.size());
            const IntegerArray distances(form, chosen.size()), ndiag(form, 1);
            const CsrArrays rest = room_for(m, 0, bases.second);
            const Integers job =
                bases.job(forward, 0, 0, Index{VTR_CSRDIA_CHOOSE_DIAGONALS} + VTR_CSRDIA_COLLECT_REST);
            call("vtr_?csrdia", job, m, csr(rows, bases.first), dia, lval, distances, ndiag, rest);
            EXPECT_EQ(ndiag[0], Index(chosen.size()));
            EXPECT_EQ(distances.read(), chosen);
            EXPECT_EQ(dia.read(), diagonals);
            EXPECT_EQ(rest.positions.read(), Integers(m + 1, bases.second));
        });

        for (const Index output : {VTR_CSRDIA_SKIP_ZEROS, VTR_CSRDIA_KEEP_ZEROS}) {
            const Rows expected = output == VTR_CSRDIA_SKIP_ZEROS ? without_zeros(with_zeros) : with_zeros;
            const CsrArrays result = room_for(m, count_entries(expected), bases.first);
            call("vtr_?csrdia", bases.job(back, 0, 0, output), m, result, NumberArray(form, diagonals), lval,
                 chosen, Index(chosen.size()));
            EXPECT_EQ(result.read(), expected);
        }
    }
}

TEST_P(SparseConversions, ListedDiagonalsLeaveARest) {
    const Rows rows = {{{2, 1}, {0, 2}, {1, 3}}, {{0, 4}, {2, 5}}, {{2, 6}, {0, 7}}};
    // Diagonal 1 is listed twice: its first listing takes the entries 3 and 5 and the second stays
    // zero. Diagonals 99 and -3 lie outside the 3 by 3 matrix and are zero throughout; -2 has only
    // its place in row 2, with 7.
    const Integers distances = {1, 99, -2, 1, -3};
    const Numbers diagonals = {3, 5, 0, 0, 0, 0, 0, 0, 7, 0, 0, 0, 0, 0, 0};
    for (const Bases bases : all_bases) {
        with_each_allocation_failing([&](const ShortOfMemory&) {
            const NumberArray dropping(form, 15), collecting(form, 15);
            const CsrArrays source = csr(rows, bases.first), rest = room_for(3, 4, bases.second);
            call("vtr_?csrdia", bases.job(forward, 0, 0, VTR_CSRDIA_DROP_REST), 3, source, dropping, 3,
                 distances, 5);
            // Output -1 collects the rest too; the four entries off the listed diagonals keep
            // their order within each row.
            call("vtr_?csrdia", bases.job(forward, 0, 0, -1), 3, source, collecting, 3, distances, 5, rest);
            EXPECT_EQ(dropping.read(), diagonals);
            EXPECT_EQ(collecting.read(), diagonals);
            EXPECT_EQ(rest.read(), (Rows{{{2, 1}, {0, 2}}, {{0, 4}}, {{2, 6}}}));
        });
    }
}

TEST_P(SparseConversions, Skyline) {
    const Index m = 12;
    const Rows rows = random_rows(m, m, 6);
    for (const Index part : {VTR_CONVERT_LOWER, VTR_CONVERT_UPPER}) {
        // The lower part is stored by rows, the upper one by columns, so for the upper part the
        // lines are the rows of the transpose.
        const Rows lines = part == VTR_CONVERT_LOWER ? rows : transposed(rows, m);
        Rows profiles(m);
        for (Index i = 0; i < m; ++i) {
            // A profile runs from the leftmost stored entry to the diagonal, with the gaps as
            // zeros. Starting at i keeps the diagonal even in an empty row, and entries right of
            // it change nothing: columns 1, 3 and 7 in row 4 give 1 to 4.
            Index first = i;
            for (const Entry& entry : lines[i]) first = std::min(first, entry.column);
            for (Index j = first; j <= i; ++j) profiles[i].push_back({j, element(lines, i, j)});
        }
        const Index size = count_entries(profiles);

        for (const Bases bases : all_bases) {
            const NumberArray skyline(form, size);
            const IntegerArray pointers(form, m + 1);
            const auto convert = [&](Index direction, Index capacity, Index output, const CsrArrays& matrix) {
                return status_of("vtr_?csrsky", bases.job(direction, part, capacity, output), m, matrix,
                                 skyline, pointers);
            };
            const CsrArrays source = csr(rows, bases.first);
            // This output leaves the status untouched, and so does the way back below.
            EXPECT_EQ(convert(forward, 0, VTR_CSRSKY_POINTERS, source), unwritten);
            EXPECT_EQ(pointers.read(), positions_of(profiles, bases.second));
            EXPECT_EQ(convert(forward, size - 1, VTR_CSRSKY_ALL, source), VTR_CSRSKY_NO_ROOM);
            // When room is short the pointers are already written, but for the lower part they are
            // still one-based whatever base was asked for. The successful call replaces them.
            EXPECT_EQ(pointers.read(), positions_of(profiles, part == VTR_CONVERT_LOWER ? 1 : bases.second));
            EXPECT_TRUE(is_unwritten(skyline));
            EXPECT_EQ(convert(forward, size, VTR_CSRSKY_ALL, source), 0);
            EXPECT_EQ(pointers.read(), positions_of(profiles, bases.second));
            EXPECT_EQ(skyline.read(), values_of(profiles));

            const Rows expected = nonzero_elements(rows, m, part);
            const CsrArrays result = room_for(m, count_entries(expected), bases.first);
            EXPECT_EQ(convert(back, 0, 0, result), unwritten);
            EXPECT_EQ(result.read(), expected);
        }
    }
}

// The blocks of each block row, in the order in which they are met. Their values mean nothing.
Rows block_pattern(const Rows& rows, Index lb) {
    // Rounded up, so that 11 rows in blocks of 4 give 3 block rows, the last one incomplete.
    Rows blocks((rows.size() + lb - 1) / lb);
    for (size_t i = 0; i < rows.size(); ++i) {
        for (const Entry& entry : rows[i]) {
            const Entry block{entry.column / lb, 0};
            if (std::ranges::count(blocks[i / lb], block) == 0) blocks[i / lb].push_back(block);
        }
    }
    return blocks;
}

TEST_P(SparseConversions, Bsr) {
    const Index m = 11;
    const Rows rows = random_rows(m, m, 4);
    for (const Index lb : {1, 2, 3, 4, 5, 12}) {
        const Rows pattern = block_pattern(rows, lb);
        // The stride leaves one element behind each block, which must stay unwritten.
        const Index block_rows = pattern.size(), blocks = count_entries(pattern), stride = lb * lb + 1;
        for (const Bases bases : all_bases) {
            Numbers elements;
            Rows with_zeros(block_rows * lb);
            for (Index block_row = 0; block_row < block_rows; ++block_row) {
                for (const Entry& block : pattern[block_row]) {
                    const Index start = elements.size();
                    elements.resize(start + stride, unwritten);
                    for (Index k = 0; k < lb * lb; ++k) {
                        const Index r = k / lb, c = k % lb, i = block_row * lb + r, j = block.column * lb + c;
                        // Base 0 stores a block by rows and base 1 by columns: for lb 2, k = 1 is
                        // element (0, 1) and goes to place 1 or 2.
                        elements[start + (bases.second == 0 ? k : c * lb + r)] = element(rows, i, j);
                        with_zeros[i].push_back({j, element(rows, i, j)});
                    }
                }
            }

            const CsrArrays bsr{
                {form, blocks * stride}, {form, blocks}, {form, block_rows + 1}, bases.second};
            const auto convert = [&](Index output) {
                return status_of("vtr_?csrbsr", bases.job(forward, 0, 0, output), m, lb, stride,
                                 csr(rows, bases.first), bsr);
            };
            // Counting puts the bare number of blocks into the first position, without the base,
            // and touches nothing after it.
            EXPECT_EQ(convert(VTR_CSRBSR_COUNT), 0);
            EXPECT_EQ(bsr.positions[0], blocks);
            EXPECT_TRUE(is_unwritten(bsr.columns) && bsr.positions[1] == unwritten);
            // Output -2 gives the pattern: positions and columns without values. The full output
            // has to come after it, as the values are checked for being unwritten.
            EXPECT_EQ(convert(-2), 0);
            EXPECT_EQ(bsr.positions.read(), positions_of(pattern, bases.second));
            EXPECT_EQ(bsr.columns.read(), columns_of(pattern, bases.second));
            EXPECT_TRUE(is_unwritten(bsr.values));
            EXPECT_EQ(convert(VTR_CSRBSR_ALL), 0);
            EXPECT_EQ(bsr.values.read(), elements);

            for (const Index zeros : {VTR_CSRBSR_KEEP_ZEROS, VTR_CSRBSR_SKIP_ZEROS}) {
                const Rows expected = zeros == VTR_CSRBSR_SKIP_ZEROS ? without_zeros(with_zeros) : with_zeros;
                const CsrArrays result = room_for(block_rows * lb, count_entries(expected), bases.first);
                // The row count is now that of block rows, and the choice about zeros takes the
                // place of the part. When zeros are skipped, the values decide even for the
                // pattern.
                EXPECT_EQ(status_of("vtr_?csrbsr", bases.job(back, zeros, 0, VTR_CSRBSR_PATTERN), block_rows,
                                    lb, stride, result, bsr),
                          0);
                EXPECT_EQ(result.columns.read(), columns_of(expected, bases.first));
                EXPECT_TRUE(is_unwritten(result.values));
                EXPECT_EQ(status_of("vtr_?csrbsr", bases.job(back, zeros, 0, VTR_CSRBSR_ALL), block_rows, lb,
                                    stride, result, bsr),
                          0);
                EXPECT_EQ(result.read(), expected);
            }
        }
    }
}

TEST_P(SparseConversions, BsrStatuses) {
    const CsrArrays bsr = room_for(0, 0);
    const auto convert = [&](Index lb, Index stride) {
        return status_of("vtr_?csrbsr", Bases{1, 1}.job(forward, 0, 0, VTR_CSRBSR_ALL), 0, lb, stride,
                         csr({}), bsr);
    };
    // Both arguments are wrong, and the order is reported first.
    EXPECT_EQ(convert(0, -1), VTR_CSRBSR_BAD_ORDER);
    EXPECT_EQ(convert(3, 8), VTR_CSRBSR_BAD_STRIDE);
    // The square of 1 << 16 is 2^32, which is 0 in 32 bits; computed that narrowly, the stride 8
    // would pass.
    EXPECT_EQ(convert(1 << 16, 8), VTR_CSRBSR_BAD_STRIDE);
    {
        // Even an empty matrix needs working memory, so the shortage is reported and nothing is
        // written. It ends with this block, and the same call then succeeds.
        const ShortOfMemory memory;
        EXPECT_EQ(convert(3, 9), VTR_CSRBSR_NO_MEMORY);
    }
    EXPECT_TRUE(is_unwritten(bsr.positions));
    EXPECT_EQ(convert(3, 9), 0);
    EXPECT_EQ(bsr.positions[0], 1);
}

}  // namespace
}  // namespace vtr::test::forms
