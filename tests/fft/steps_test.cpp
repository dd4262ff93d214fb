/*
 * Exercises the building blocks of the Fourier transforms one by one: transforms of column pairs
 * and the joins that complete them, the radix-2 stages that follow a bit reversal, the reversals
 * themselves, and the copying of matrix blocks to a buffer and back. Tables of function pointers
 * hold the steps for each precision and direction, so one test body serves them all. Computed
 * spectra are compared with Fourier. Places that a step should leave alone start out as poison or
 * sentinel values, which the comparisons then look for.
 */
#include "fft/steps.hpp"

#include "support/fourier.hpp"

namespace vtr::test {
namespace {

using namespace fft;

template <class T>
class FftSteps : public testing::Test {};
TYPED_TEST_SUITE(FftSteps, RealTypes);

// The steps of one direction under their own names, first for interleaved numbers and then for split ones.
template <RealElement R>
struct Steps {
    // Goes to Fourier as the direction to compare with: -1 for forward, 1 for backward.
    int sign;
    // Indexed by a bool: entry 0 takes interleaved numbers and entry 1 split ones. The types come
    // from the forward templates, so the backward functions must have the same signatures for the
    // tables to compile.
    decltype(&transform_column_pair<Direction::forward, R>) transform_pair[2];
    decltype(&join_columns<Direction::forward, R>) join_columns[2];
    decltype(&join_neighbours<Direction::forward, Complex<R>>) join_neighbours;
};

// Pastes the direction and the precision letter into the names, so that STEPS(s, float, forward,
// -1) picks fft_pow2_column_pair_forward_complex_s and its relatives.
#define STEPS(p, R, way, sign)                                                                    \
    Steps<R> {                                                                                    \
        sign, {fft_pow2_column_pair_##way##_complex_##p, fft_pow2_column_pair_##way##_split_##p}, \
            {fft_radix8_combine_##way##_complex_##p, fft_radix8_combine_##way##_split_##p},       \
            fft_pow2_radix2_stages_##way##_complex_##p                                            \
    }
constexpr std::array steps_in_single = {STEPS(s, float, forward, -1), STEPS(s, float, backward, 1)};
constexpr std::array steps_in_double = {STEPS(d, double, forward, -1), STEPS(d, double, backward, 1)};

// All roots of order n.
struct Roots {
    // Must stay declared before `table`: members are initialised in the order of declaration, and
    // the table is built in these bytes.
    std::shared_ptr<void> memory;
    RootTable table;

    explicit Roots(Index n) : memory(guarded_bytes(RootTable::bytes(n), 0)), table(n, memory.get()) {}
};

// Complex numbers at odd addresses, interleaved or split.
template <RealElement R>
struct Numbers {
    bool is_split;
    TestVector<R> parts;

    // The storage is 2n reals in either layout. It starts as zeros and is then filled through
    // from(), so a single loop serves both layouts.
    Numbers(bool split, Index n, auto value_at)
        : is_split(split), parts(2 * n, 1, [](Index) { return R{}; }, 1) {
        for (Index i = 0; i < n; ++i) from(0).set(i, value_at(i));
    }
    template <class Part = R>
    ComplexArray<Part> from(Index first) const {
        // With n = 16 the storage has 32 reals. Split, the real parts start at 0 and the imaginary
        // parts at 16; interleaved, number 3 is the pair at reals 6 and 7.
        Part* const x = parts.data();
        if (is_split) return {x + first, x + parts.n / 2 + first};
        return reinterpret_cast<typename ComplexArray<Part>::Number*>(x) + first;
    }
};

TYPED_TEST(FftSteps, PairsOfColumnsAndTheirJoinGiveTheWholeTransform) {
    using R = TypeParam;
    using C = Complex<R>;
    Random random;
    for (const Index m : {16, 32, 64, 128, 2048}) {
        const Index n = 8 * m;
        const Roots roots(n);
        OwningComplexTransform<R> column;
        ASSERT_EQ(column.prepare(m), FFT_STATUS_OK);
        const auto work = guarded_bytes(column.work_bytes(), 0);
        std::vector<C> x(n);
        std::ranges::generate(x, [&] { return random.value<C>(); });

        for (const auto& steps : pick<R>(steps_in_single, steps_in_double)) {
            const Fourier fourier(n, steps.sign);
            for (const bool split : {false, true}) {
                SCOPED_TRACE(testing::Message() << n << ' ' << steps.sign << ' ' << split);
                const TestVector<R> columns(2 * n, 1, [](Index) { return poison<R>; }, 1);
                for (Index c = 0; c < 8; c += 2) {
                    // Only the two columns of this pair hold data: for c = 2 those are i = 2, 3,
                    // 10, 11 and so on. The other six are poison, so a step that strays into a
                    // neighbouring column takes that in.
                    const Numbers<R> pair(split, n,
                                          [&](Index i) { return i % 8 / 2 == c / 2 ? x[i] : poison<C>; });
                    // A finished column takes m complex numbers, or 2 * m reals, so the pair
                    // starts at real 2 * c * m: at 64 for c = 2 and m = 16.
                    steps.transform_pair[split](pair.template from<const R>(c), columns.data() + 2 * c * m, m,
                                                column, work.get());
                }

                const auto untouched = [](Index) { return sentinel<C>; };
                const Numbers<R> part(split, n, untouched), whole(split, n, untouched);
                // The fourth argument limits how much of each run of m frequencies is joined. A
                // limit of 8 must agree with the full join where k % m < 8 and leave the sentinel
                // elsewhere: for m = 16, places 0 to 7 are written and 8 to 15 are not.
                steps.join_columns[split](columns.data(), part.from(0), m, 8, roots.table);
                steps.join_columns[split](columns.data(), whole.from(0), m, m, roots.table);
                ASSERT_TRUE(fourier.matches<C>([&](Index j) { return widen(x[j]); },
                                               [&](Index k) { return whole.from(0)[k]; }));
                for (Index k = 0; k < n; ++k)
                    ASSERT_EQ(part.from(0)[k], k % m < 8 ? whole.from(0)[k] : sentinel<C>) << k;

                // An interleaved result has the same layout as `columns`, so it can be written
                // over its own input. This overwrites `columns`, which is why it comes last.
                if (split) continue;
                steps.join_columns[split](columns.data(), reinterpret_cast<C*>(columns.data()), m, m,
                                          roots.table);
                ASSERT_TRUE(columns.storage == whole.parts.storage);
            }
        }
    }
}

TYPED_TEST(FftSteps, ReversedOrderAndJoinedNeighboursGiveTheWholeTransform) {
    using R = TypeParam;
    using C = Complex<R>;
    Random random;
    for (const Index n : {1, 2, 4, 8, 64, 2048}) {
        const Roots roots(n);
        const TestVector<C> x(n, 1, [&](Index) { return random.value<C>(); }, 1);
        for (const auto& steps : pick<R>(steps_in_single, steps_in_double)) {
            // First up to the length m, block by block, and then on from there.
            for (const Index m : {Index{1}, std::min<Index>(n, 8)}) {
                const TestVector<C> y = x;
                // One reversal over all n also leaves every block in the order that its own
                // shorter transform needs, so it is not repeated per block.
                reverse_bits(y.data(), n);
                for (Index start = 0; start < n; start += m)
                    steps.join_neighbours(y.data() + start, m, 1, Roots(m).table, 2);
                steps.join_neighbours(y.data(), n, m, roots.table, 6 * m);
                ASSERT_TRUE(Fourier(n, steps.sign)
                                .template matches<C>([&](Index j) { return widen(x[j]); },
                                                     [&](Index k) { return y[k]; }));
            }
        }
    }
}

// Elements are moved as they are, whatever their bits mean.
template <class T>
void check_reversal(void (*reverse)(T*, Index), void (*copy)(const T*, T*, Index)) {
    // Four bytes fit even a float. Read as floats, the indices from 1 to 8191 are subnormal
    // numbers, which arithmetic may flush to zero but a plain move keeps.
    const auto numbered = [](Index i) {
        T element{};
        std::memcpy(&element, &i, 4);
        return element;
    };
    for (int bits = 0; bits <= 13; ++bits) {
        const Index n = Index{1} << bits;
        GuardedArray<T> x(n, T{}, 1), expected = x, copied = x;
        for (Index i = 0; i < n; ++i) {
            Index reversed = 0;
            // Moves bit `bit` to the mirrored position: with 3 bits, i = 6 (110) becomes 3 (011).
            for (int bit = 0; bit < bits; ++bit) reversed |= (i >> bit & 1) << (bits - 1 - bit);
            x.set(i, numbered(i));
            expected.set(reversed, numbered(i));
        }
        // Has to run before the reversal below, which overwrites x.
        copy(x.data(), copied.data(), n);
        reverse(x.data(), n);
        ASSERT_TRUE(x == expected) << n;
        ASSERT_TRUE(copied == expected) << n;
    }
}

TEST(FftSteps, ReversedBits) {
    check_reversal(fft_bitrev_blocked_complex_d, fft_bitrev_copy_complex_d);
    check_reversal(fft_bitrev_swap_complex_s, fft_bitrev_copy_complex_s);
    check_reversal(fft_bitrev_blocked_real_d, fft_bitrev_copy_real_d);
    check_reversal(fft_bitrev_swap_real_s, fft_bitrev_copy_real_s);
    check_reversal(fft_bitrev_swap_w4, fft_bitrev_copy_w4);
    check_reversal(fft_bitrev_swap_w8, fft_bitrev_copy_w8);
}

// A block of 3 rows in a matrix that holds nothing else, to a buffer and back.
TYPED_TEST(FftSteps, BlocksGoToABufferAndBack) {
    using R = TypeParam;
    using C = Complex<R>;
    // The last row ends with its last column, so n is 2 * 13 + 8 = 34 rather than 3 * 13.
    constexpr Index rows = 3, columns = 8, stride = 13, n = (rows - 1) * stride + columns;
    constexpr Index lanes = 16 / sizeof(R);
    // Each number in the block tells its own place: row 1, column 2 has i = 15 and holds (15,
    // -15). The 5 places between rows take `outside`.
    const auto block_or = [](C outside) {
        return [=](Index i) { return i % stride < columns ? C{R(i), R(-i)} : outside; };
    };
    const auto buffer = [] {
        return TestVector<R>(2 * rows * columns, 1, [](Index) { return poison<R>; }, 1);
    };
    const TestVector<R> interleaved = buffer(), grouped = buffer();
    const auto as_numbers = [](const TestVector<R>& x) { return reinterpret_cast<C*>(x.data()); };

    const Numbers<R> matrix(false, n, block_or(poison<C>)), split_matrix(true, n, block_or(poison<C>));
    pick<R>(fft_gather_block_complex_s, fft_gather_block_complex_d)(
        matrix.from(0).interleaved(), as_numbers(interleaved), stride, rows, columns);
    pick<R>(fft_gather_block_split_s, fft_gather_block_split_d)(split_matrix.template from<const R>(0),
                                                                grouped.data(), stride, rows, columns);
    for (Index i = 0; i < rows * columns; ++i) {
        // Turns a buffer position back into a matrix index: i = 10 is row 1, column 2, hence 1 *
        // 13 + 2 = 15.
        const R value = i / columns * stride + i % columns;
        ASSERT_EQ(load(as_numbers(interleaved) + i), (C{value, -value}));
        // Grouped means `lanes` real parts followed by as many imaginary ones. With 4 lanes, i = 6
        // has its real part at 1 * 8 + 2 = 10 and its imaginary part at 14.
        const Index place = i / lanes * 2 * lanes + i % lanes;
        ASSERT_EQ((C{grouped[place], grouped[place + lanes]}), (C{value, -value}));
    }

    // The places between the rows keep the sentinel, so a scatter that writes past a row's 8
    // columns fails the comparison.
    const Numbers<R> expected(false, n, block_or(sentinel<C>)),
        split_expected(true, n, block_or(sentinel<C>));
    const auto untouched = [](Index) { return sentinel<C>; };
    const auto scatter = pick<R>(fft_scatter_block_complex_s, fft_scatter_block_complex_d);
    const Numbers<R> same(false, n, untouched), ungrouped(false, n, untouched), split(true, n, untouched);
    scatter(same.from(0).interleaved(), as_numbers(interleaved), stride, rows, columns,
            FFT_BLOCK_INTERLEAVED);
    // The matrix is interleaved here but the buffer is grouped, so the flag has to describe the
    // order of the buffer and not that of the matrix.
    scatter(ungrouped.from(0).interleaved(), as_numbers(grouped), stride, rows, columns, FFT_BLOCK_GROUPED);
    pick<R>(fft_scatter_block_split_s, fft_scatter_block_split_d)(split.from(0), grouped.data(), stride, rows,
                                                                  columns);
    EXPECT_TRUE(same.parts.storage == expected.parts.storage);
    EXPECT_TRUE(ungrouped.parts.storage == expected.parts.storage);
    EXPECT_TRUE(split.parts.storage == split_expected.parts.storage);
}

}  // namespace
}  // namespace vtr::test
