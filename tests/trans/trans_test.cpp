// Every result is compared bit for bit with the formula, and so is every place that is not part of it.
#include "support/arrays.hpp"
#include "trans/routines.hpp"

namespace vtr::test {
namespace {

template <class T>
class Trans : public testing::Test {};
TYPED_TEST_SUITE(Trans, AllTypes);
template <class T>
class ComplexTrans : public testing::Test {};
TYPED_TEST_SUITE(ComplexTrans, ComplexTypes);

bool transposes(char op) { return upper_case(op) == 'T' || upper_case(op) == 'C'; }

template <Element T>
T conjugated_by(char op, T x) {
    if constexpr (is_complex<T>) {
        // Subtracting from 0 gives +0 for an imaginary part of 0.0 and of -0.0; a minus sign would
        // turn 0.0 into -0.0 and fail the comparison of bits.
        if (upper_case(op) == 'R' || upper_case(op) == 'C') return {x.re, 0 - x.im};
    }
    return x;
}

// Where the elements of a matrix lie.
struct Layout {
    char ordering;
    Index rows, cols, padding = 0, stride = 1;

    bool column_major() const { return upper_case(ordering) == 'C'; }
    Index ld() const { return (column_major() ? rows : cols) * stride + padding; }
    Index place(Index i, Index j) const {
        return column_major() ? i * stride + j * ld() : i * ld() + j * stride;
    }
    // Ends at the last element, without the padding after it, and needs at least one row and
    // column. A column-major 2 x 3 matrix with padding 1 takes 1 + 2 * 3 + 1 = 8 places, not 9.
    Index size() const { return place(rows - 1, cols - 1) + 1; }

    // The place of element (i, j) of op(this).
    Index place(char op, Index i, Index j) const { return transposes(op) ? place(j, i) : place(i, j); }

    // A layout for op(this).
    Layout after(char op, Index new_padding, Index new_stride = 1) const {
        // The shape is swapped but the ordering stays. As a second swap restores the shape, this
        // also gives the layout of A from that of op(A), which Adds relies on.
        if (transposes(op)) return {ordering, cols, rows, new_padding, new_stride};
        return {ordering, rows, cols, new_padding, new_stride};
    }
};

template <Element T>
GuardedArray<T> random_array(Index size, size_t gap = 0) {
    static Random random;
    GuardedArray<T> array(size, zero<T>, gap);
    for (Index p = 0; p < size; ++p) array.set(p, random.value<T>());
    return array;
}

// `array` with value_at(i, j) in the places of `layout`.
template <Element T>
GuardedArray<T> with_matrix(GuardedArray<T> array, Layout layout, auto value_at) {
    // Places outside the layout, such as padding, keep what `array` held, so that comparing with
    // the result also catches a write beyond the matrix.
    for (Index i = 0; i < layout.rows; ++i) {
        for (Index j = 0; j < layout.cols; ++j) array.set(layout.place(i, j), value_at(i, j));
    }
    return array;
}

// The function from (i, j) to that element of factor op(A).
template <Element T>
auto scaled(T factor, char op, const GuardedArray<T>& a, Layout layout) {
    // `a` is captured by reference and the rest by value: the array must outlive the function, and
    // in-place tests must evaluate it before the routine overwrites the array.
    return [=, &a](Index i, Index j) { return factor * conjugated_by(op, a[layout.place(op, i, j)]); };
}

// Around a vector and a tile; thin; and with too many columns for the cache, which takes tiles.
constexpr std::pair<Index, Index> sizes[] = {
    {1, 1},    {1, 7},    {2, 3},    {4, 4},    {5, 9},     {7, 7},    {16, 18},  {33, 31},
    {3, 3001}, {1100, 8}, {1, 9000}, {96, 128}, {101, 101}, {131, 70}, {35, 515}, {517, 67}};

template <Element T>
constexpr T some_alpha = number<T>(0.7, -1.3);

// body(ordering, rows, cols) for all sizes in both orderings.
void for_each_shape(auto body) {
    for (const char ordering : {'R', 'c'}) {
        for (const auto& [rows, cols] : sizes) {
            SCOPED_TRACE(testing::Message() << ordering << ' ' << rows << " x " << cols);
            body(ordering, rows, cols);
        }
    }
}

TYPED_TEST(Trans, CopiesOutOfPlace) {
    using T = TypeParam;
    struct Storage {
        Index padding_a, stride_a, padding_b, stride_b;
    };
    for_each_shape([](char ordering, Index rows, Index cols) {
        // The fourth is the one with a stride in the source. For 2 x 3 in row order it gives lda 3
        // * 2 + 1 = 7 and, untransposed, ldb 3 * 3 + 2 = 11; transposed, ldb is 2 * 3 + 2 = 8.
        for (const Storage storage :
             {Storage{0, 1, 0, 1}, {3, 1, 0, 1}, {0, 1, 1, 1}, {1, 2, 2, 3}, {0, 1, 0, 2}}) {
            const Layout from{ordering, rows, cols, storage.padding_a, storage.stride_a};
            const auto a = random_array<T>(from.size(), storage.padding_a);
            for (const char op : {'N', 't', 'r', 'C'}) {
                for (const T alpha : {one<T>, some_alpha<T>}) {
                    const Layout to = from.after(op, storage.padding_b, storage.stride_b);
                    GuardedArray<T> b(to.size(), filler<T>(), storage.padding_b);
                    const auto expected = with_matrix(b, to, scaled(alpha, op, a, from));
                    if (to.stride == 1) {
                        omatcopy<T>(ordering, op, rows, cols, as_factor(alpha), a.data(), from.ld(), b.data(),
                                    to.ld());
                    } else {
                        omatcopy2<T>(ordering, op, rows, cols, as_factor(alpha), a.data(), from.ld(),
                                     from.stride, b.data(), to.ld(), to.stride);
                    }
                    ASSERT_TRUE(b == expected) << op << " lda " << from.ld() << " ldb " << to.ld();
                }
            }
        }
    });
}

template <Element T>
void check_in_place(char op, Layout from, Index result_padding) {
    const Layout to = from.after(op, result_padding);
    // One array serves as source and result, so it has the size of the larger.
    auto ab = random_array<T>(std::max(from.size(), to.size()), result_padding % 2);
    // Must come before the call, while `ab` still holds the source. Source places that the result
    // does not cover are expected to keep their old values, so the routine must leave nothing else
    // in them.
    const auto expected = with_matrix(ab, to, scaled(some_alpha<T>, op, ab, from));
    imatcopy<T>(from.ordering, op, from.rows, from.cols, as_factor(some_alpha<T>), ab.data(), from.ld(),
                to.ld());
    EXPECT_TRUE(ab == expected) << op << ' ' << from.rows << " x " << from.cols << " lda " << from.ld()
                                << " ldb " << to.ld();
}

TYPED_TEST(Trans, CopiesInPlace) {
    for_each_shape([](char ordering, Index rows, Index cols) {
        for (const char op : {'n', 'T', 'R', 'c'}) {
            for (const Index padding : {0, 1, 6}) {
                for (const Index result_padding : {0, 1, 5}) {
                    check_in_place<TypeParam>(op, {ordering, rows, cols, padding}, result_padding);
                }
            }
        }
    });
}

TYPED_TEST(Trans, TransposesRectanglesInPlaceWithOneLeadingDimension) {
    for (const auto& [rows, cols] :
         {std::pair<Index, Index>{2, 5}, {5, 2}, {100, 230}, {230, 100}, {517, 517}, {1033, 515}}) {
        // One more than the longer side fits the matrix before and after. For 2 x 5 that is 6, and
        // the paddings 6 - 2 = 4 and 6 - 5 = 1 give both layouts this leading dimension.
        const Index ld = std::max(rows, cols) + 1;
        check_in_place<TypeParam>('C', {'C', rows, cols, ld - rows}, ld - cols);
    }
}

// With common divisors from 1 to more than is moved at once, and with more places than can be marked; for
// 436 x 407 a whole cycle lies beyond those.
TYPED_TEST(Trans, TransposesLargeRectanglesInPlace) {
    for (const auto& [rows, cols] :
         {std::pair<Index, Index>{511, 450}, {436, 407}, {602, 610}, {64, 1024}, {303, 202}, {520, 1040}}) {
        check_in_place<TypeParam>('C', {'R', rows, cols}, 0);
    }
    // With padding the matrix no longer fills its array: 511 x 450 goes from lda 452 to ldb 511,
    // and the square below from 451 to 453.
    check_in_place<TypeParam>('T', {'R', 511, 450, 2}, 0);
    check_in_place<TypeParam>('T', {'R', 450, 450, 1}, 3);
}

TYPED_TEST(Trans, Adds) {
    using T = TypeParam;
    const T alpha = some_alpha<T>, beta = number<T>(-2.1, 0.4);
    Random random;
    for_each_shape([&](char ordering, Index rows, Index cols) {
        for (const char opa : {'N', 'T', 'r', 'c'}) {
            for (const char opb : {'n', 't', 'R', 'C'}) {
                const Layout of_c{ordering, rows, cols, random.between(0, 1)};
                // A gets the padding of C, so that without transposition both layouts are equal
                // and C can share the storage of A below.
                const Layout of_a = of_c.after(opa, of_c.padding),
                             of_b = of_c.after(opb, random.between(0, 1));
                const auto a = random_array<T>(of_a.size()), b = random_array<T>(of_b.size(), 1);
                const auto check = [&](const T* first_operand, GuardedArray<T>& c) {
                    const auto expected = with_matrix(c, of_c, [&](Index i, Index j) {
                        return scaled(alpha, opa, a, of_a)(i, j) + scaled(beta, opb, b, of_b)(i, j);
                    });
                    omatadd<T>(ordering, opa, opb, rows, cols, as_factor(alpha), first_operand, of_a.ld(),
                               as_factor(beta), b.data(), of_b.ld(), c.data(), of_c.ld());
                    EXPECT_TRUE(c == expected) << opa << opb;
                };
                GuardedArray<T> separate(of_c.size(), filler<T>());
                check(a.data(), separate);
                // Untransposed, element (i, j) of A lies where that of C goes, so a sum overwrites
                // only its own operand. Transposed, it could overwrite an element still to be
                // read.
                if (!transposes(opa)) {
                    GuardedArray<T> shared = a;
                    check(shared.data(), shared);
                }
            }
        }
    });
}

// A signalling NaN shows whether it was multiplied.
TYPED_TEST(Trans, OnlyTranspositionOutOfPlaceSparesTheMultiplicationByOne) {
    using T = TypeParam;
    // For complex types an imaginary part of -0.0 equals zero too, so this alpha compares equal to
    // one.
    const T alpha = number<T>(1, -0.0);
    for (const Index n : {1, 5, 100}) {
        const GuardedArray<T> a(n * n, filler<T>());
        // Arithmetic turns a signalling NaN into a quiet one. So a value passes if it is still NaN
        // but no longer has the bits of the filler.
        const auto all_multiplied = [&](const GuardedArray<T>& x) {
            return std::ranges::none_of(x.data(), x.data() + n * n, [](T value) {
                return same_bits(value, filler<T>()) || !is_nan(value);
            });
        };
        GuardedArray<T> b(n * n, zero<T>);
        omatcopy<T>('R', 'T', n, n, as_factor(alpha), a.data(), n, b.data(), n);
        EXPECT_TRUE(b == a);
        // Starts from the signalling NaNs that the copy above left in b, so the two calls cannot
        // change places.
        imatcopy<T>('R', 'T', n, n, as_factor(alpha), b.data(), n, n);
        EXPECT_TRUE(all_multiplied(b));
        omatcopy<T>('R', 'N', n, n, as_factor(alpha), a.data(), n, b.data(), n);
        EXPECT_TRUE(all_multiplied(b));

        const GuardedArray<T> ones(n * n, one<T>);
        // Even a factor of zero does not leave A out: 0 * NaN + 1 is NaN, while skipping the term
        // would give 1.
        omatadd<T>('R', 'T', 'N', n, n, as_factor(zero<T>), a.data(), n, as_factor(alpha), ones.data(), n,
                   b.data(), n);
        EXPECT_TRUE(all_multiplied(b));
    }
}

TYPED_TEST(ComplexTrans, ConjugationGivesPositiveZeroAndKeepsTheRealPart) {
    using T = TypeParam;
    const RealOf<T> signalling = filler<RealOf<T>>();
    // Both imaginary parts come out as +0, since 0 - 0.0 and 0 - -0.0 are +0. The real parts keep
    // the signalling bits and the minus sign.
    const T a[] = {{signalling, 0.0}, {-0.0, -0.0}}, expected[] = {{signalling, 0.0}, {-0.0, 0.0}};
    T b[2];
    omatcopy<T>('R', 'C', 1, 2, as_factor(one<T>), a, 2, b, 1);
    EXPECT_TRUE(same_bits(b, expected));
}

TYPED_TEST(Trans, BadArgumentsChangeNothing) {
    using T = TypeParam;
    struct Call {
        char ordering, op;
        Index rows, cols;
    };
    const auto alpha = as_factor(some_alpha<T>);
    const auto a = random_array<T>(16);
    GuardedArray<T> b = a;
    for (const auto [ordering, op, rows, cols] : {Call{'R', 'X', 3, 3},
                                                  {'X', 'T', 3, 3},
                                                  {'R', 'T', 0, 3},
                                                  {'C', 'N', 3, 0},
                                                  {'R', 'N', -2, -2},
                                                  {'C', 'C', 3, -1}}) {
        omatcopy<T>(ordering, op, rows, cols, alpha, a.data(), 4, b.data(), 4);
        omatcopy2<T>(ordering, op, rows, cols, alpha, a.data(), 1, 4, b.data(), 1, 4);
        imatcopy<T>(ordering, op, rows, cols, alpha, b.data(), 4, 3);
        // The sums accept an unknown ordering, as TransLetters shows, so with 'X' these calls
        // would be valid and change b.
        if (ordering != 'X') {
            omatadd<T>(ordering, op, 'N', rows, cols, alpha, a.data(), 4, alpha, a.data(), 4, b.data(), 4);
            omatadd<T>(ordering, 'N', op, rows, cols, alpha, a.data(), 4, alpha, a.data(), 4, b.data(), 4);
        }
    }
    // Leading dimensions that are too short.
    imatcopy<T>('R', 'T', 2, 3, alpha, b.data(), 0, 2);
    // The source fits, with rows of 2, but the transposed result has rows of 3 and a leading
    // dimension of only 2.
    imatcopy<T>('R', 'T', 3, 2, alpha, b.data(), 2, 2);
    imatcopy<T>('C', 'N', 3, 2, alpha, b.data(), 3, 2);
    EXPECT_TRUE(b == a);
}

TEST(TransLetters, SumsAndUnpaddedSquaresAcceptAnyOrdering) {
    double square[] = {1, 2, 3, 4};
    vtr_trans_vtr_dimatcopy('X', 'T', 2, 2, 2.0, square, 2, 2);
    EXPECT_TRUE(std::ranges::equal(square, std::array{2, 6, 4, 8}));

    double row[] = {0, 0, 0};
    // An unknown ordering counts as row order: 2 + 10 * 2 = 22 and 6 + 10 * 4 = 46. In column
    // order the second sum would be 4 + 10 * 6 = 64 and go to the last place.
    vtr_trans_vtr_domatadd('X', 'N', 'T', 1, 2, 1.0, square, 2, 10.0, square, 2, row, 2);
    EXPECT_TRUE(std::ranges::equal(row, std::array{22, 46, 0}));
}

TEST(TransFactors, MayLieInTheResult) {
    Complex<double> ab[] = {{2, 0}, {1, 1}, {3, 0}};
    const Complex<double> expected[] = {{4, 0}, {2, 2}, {6, 0}};
    // The factor is the first element, which its own product 2 * 2 = 4 overwrites. Read again
    // after that, it would make the second element (4, 4) instead of (2, 2).
    vtr_trans_vtr_zimatcopy('R', 'N', 1, 3, &ab[0], ab, 3, 3);
    EXPECT_TRUE(same_bits(ab, expected));
}

}  // namespace
}  // namespace vtr::test
