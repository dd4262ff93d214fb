// The layouts that the exported copies write, place by place.
#include "blas/gemm/routines.hpp"

namespace vtr::test {
namespace {

template <class T>
class Copies : public testing::Test {};
TYPED_TEST_SUITE(Copies, AllTypes);
template <class T>
class ComplexCopies : public testing::Test {};
TYPED_TEST_SUITE(ComplexCopies, ComplexTypes);

// Panels of `lines` rows of A or columns of B, with room to spare between them.
template <Element T>
struct Packed {
    int row;
    bool of_a;
    Index lines, k, width, depth, stride;
    GuardedArray<T> buffer;

    // The fields are initialised in the order of their declaration, and the later ones need those
    // before them. Nine lines in panels of four with a depth of 12 give a stride of 51 and three
    // panels, so 153 elements, all sentinels at first.
    Packed(const auto& d, bool is_a, Index line_count, Index steps)
        : row(d.row),
          of_a(is_a),
          lines(line_count),
          k(steps),
          width(of_a ? d.mu : d.nu),
          depth(round_up(k, d.ku)),
          stride(width * depth + 3),
          buffer(round_up(lines, width) / width * stride, sentinel<T>) {}

    // value(line, step) is what belongs there.
    testing::AssertionResult holds(auto value, bool padded_fully = false) const {
        for (Index p = 0; p < buffer.size(); ++p) {
            const Index first = p / stride * width, left = std::min(width, lines - first);
            // The last panel may have fewer lines than its width. For A it keeps the full width;
            // for B it is only as wide as its lines, in row 1 rounded up to an even number, so
            // three lines take four places.
            const Index places = of_a ? width : row == 1 ? round_up(left, 2) : left;
            // Places past the end of a narrow panel, and the three spare ones, come out with a
            // step of at least depth and so count as gaps.
            const Index step = p % stride / places, place = p % stride % places;
            const Index line = width == 8 && row == 1 ? "02134657"[place] - '0' : place;
            // These places are left unwritten instead of zeroed. With three lines of A left in a
            // panel of eight, place 3 is zero and places 4 to 7 stay sentinels. With six left,
            // places 6 and 7 stay sentinels too, except in row 1.
            const bool skipped = width == 8 && !padded_fully &&
                                 place >= (left <= 4  ? 4
                                           : row == 1 ? 8
                                                      : left);
            // Gaps keep the sentinel, real elements have their value, and the padding for missing
            // lines or for steps from k to depth is zero.
            const T expected = step >= depth || skipped  ? sentinel<T>
                               : step < k && line < left ? value(first + line, step)
                                                         : zero<T>;
            if (auto same = is_identical(buffer[p], expected); !same)
                return same << " at " << p << " of " << lines << " lines, k " << k;
        }
        return testing::AssertionSuccess();
    }
};

// body(letter, lines, k, values)
template <Element T>
void for_each_block(auto body) {
    Random random;
    for (const char op : {'N', 't', 'C'}) {
        for (Index lines = 1; lines <= 17; ++lines) {
            // The generator ignores its indices and draws a new number at each call, so the checks
            // read their expected values back from the filled matrix.
            for (const Index k : {1, 4, 11})
                body(op, lines, k, [&](Index, Index) { return random.value<T>(); });
        }
    }
}

TYPED_TEST(Copies, WritePanelsAndNothingElse) {
    using T = TypeParam;
    const T alpha = number<T>(-1.3, 0.7);
    for_each_row([&](int row) {
        const auto d = descriptor_of_row<T>(row);
        for_each_block<T>([&](char op, Index lines, Index k, auto values) {
            const auto a = operand_for<T>(op, lines, k, values, 1),
                       b = operand_for<T>(op, k, lines, values, 1);
            const Packed<T> of_a(d, true, lines, k), of_b(d, false, lines, k);
            (op == 'N'   ? d.copyan
             : op == 't' ? d.copyat
                         : d.copyac)(&lines, &k, a.data(), &a.ld, of_a.buffer.data(), &of_a.stride, &alpha);
            (op == 'N'   ? d.copybn
             : op == 't' ? d.copybt
                         : d.copybc)(&k, &lines, b.data(), &b.ld, of_b.buffer.data(), &of_b.stride);
            // Alpha is multiplied in while A is packed; the copies of B take none.
            ASSERT_TRUE(of_a.holds([&](Index i, Index l) { return alpha * narrow<T>(a.wide(op, i, l)); }));
            ASSERT_TRUE(of_b.holds([&](Index j, Index l) { return narrow<T>(b.wide(op, l, j)); }));
        });
    });
}

template <ComplexElement C>
RealOf<C> part(int index, C x) {
    return index == 0 ? x.re : index == 1 ? x.im : x.re + x.im;
}

TYPED_TEST(ComplexCopies, ExternalCopiesPackParts) {
    using T = TypeParam;
    using R = RealOf<T>;
    const T alpha = number<T>(-1.3, 0.7);
    for_each_row([&](int row) {
        const auto d = descriptor_of_row<R>(row);
        for_each_block<T>([&](char op, Index lines, Index k, auto values) {
            // Checks the first `parts` targets against value(line, step), and that the others stay as they
            // were.
            const auto check = [&]<class X>(int32_t format, bool of_a, const TestMatrix<X>& x, int parts,
                                            auto value) {
                // `fresh` is never written to and shows what an untouched target looks like.
                const Packed<R> fresh(d, of_a, lines, k), packed[] = {fresh, fresh, fresh};
                void* targets[] = {packed[0].buffer.data(), packed[1].buffer.data(), packed[2].buffer.data()};
                // The targets are real, and so is the unit of the leading dimension: that of a
                // complex source is multiplied by its number of parts.
                const Index ld = x.ld * parts_of<X>;
                ASSERT_EQ((of_a ? d.copya_ext : d.copyb_ext)(format, &op, 0, 0, 0, of_a ? &lines : &k,
                                                             of_a ? &k : &lines, x.data(), &ld, targets,
                                                             &fresh.stride, &alpha),
                          parts == 0);
                for (int t = 0; t < parts; ++t) {
                    // Format 256 pads panels of eight with zeros to the full width, so no place
                    // may be left out.
                    ASSERT_TRUE(packed[t].holds([&](Index i, Index l) { return part(t, value(i, l)); },
                                                format == 256));
                }
                for (int t = parts; t < 3; ++t) ASSERT_TRUE(packed[t].buffer == fresh.buffer);
            };
            const auto a = operand_for<T>(op, lines, k, values), b = operand_for<T>(op, k, lines, values);
            // Only the first part of the real A is checked, so in_a of the complex matrix serves
            // for it: conjugation does not change real parts.
            const auto real_a = operand_for<R>(op, lines, k, [&](Index i, Index j) { return a(i, j).re; });
            const auto in_a = [&](Index i, Index l) { return narrow<T>(a.wide(op, i, l)); };
            const auto in_b = [&](Index j, Index l) { return narrow<T>(b.wide(op, l, j)); };
            check(VTR_GEMM_THREE_PARTS, true, a, row == 0 ? 3 : 0, in_a);
            check(VTR_GEMM_THREE_PARTS, false, b, row == 0 ? 3 : 0, in_b);
            check(VTR_GEMM_MIXED, true, real_a, 1, in_a);
            // Only the mixed copy of B multiplies alpha in; the other formats are handed it as
            // well and must leave it out.
            check(VTR_GEMM_MIXED, false, b, 2, [&](Index j, Index l) { return alpha * in_b(j, l); });
            check(4352, true, a, 0, in_a);
        });
    });
}

TYPED_TEST(ComplexCopies, ExternalCopiesOfTheComplexRowsCopyNothing) {
    using T = TypeParam;
    const Index size = 1;
    const T source = one<T>;
    for (const auto copy : {pick<T>(vtr_blas_cgemm_copya_ext, vtr_blas_zgemm_copya_ext),
                            pick<T>(vtr_blas_cgemm_copyb_ext, vtr_blas_zgemm_copyb_ext)}) {
        for (const int32_t format : {256, 4096, 4352, 0}) {
            std::array<T, 3> target = {sentinel<T>, sentinel<T>, sentinel<T>};
            const auto untouched = target;
            void* const targets[] = {&target[0], &target[1], &target[2]};
            const bool exists = format == VTR_GEMM_THREE_PARTS || format == VTR_GEMM_MIXED;
            EXPECT_EQ(copy(format, "N", 0, 0, 0, &size, &size, &source, &size, targets, &size, &source),
                      !exists);
            EXPECT_EQ(target, untouched);
        }
    }
}

TYPED_TEST(ComplexCopies, SplittersTakeABlockOfOpXWithoutNegativeZero) {
    using T = TypeParam;
    using Parts = std::array<RealOf<T>, 4>;
    // Three rows by two columns, stored by columns. The nines are the row above the block and must
    // not turn up in a result.
    const T x[] = {{9, 9}, {1, 3}, {2, 0}, {9, 9}, {4, -5}, {6, 7}};
    const auto check = [&](auto split, Index i0, Index j0, const Parts& expected_re,
                           const Parts& expected_im) {
        Parts re, im, sum;
        for (Parts* part : {&re, &im, &sum}) part->fill(nan);
        split(2, 2, x, 3, i0, j0, re.data(), im.data(), sum.data());
        // Conjugating 2 + 0i must give an imaginary part of +0, which == could not tell from -0.
        EXPECT_TRUE(same_bits(re, expected_re) && same_bits(im, expected_im));
        for (int i = 0; i < 4; ++i) EXPECT_EQ(sum[i], re[i] + im[i]);
    };
// The braced lists contain commas, at which the preprocessor splits them; __VA_ARGS__ joins them
// again.
#define CHECK_BOTH(op, ...)                                                              \
    check(pick<T>(vtr_blas_cgemm3m_copya##op, vtr_blas_zgemm3m_copya##op), __VA_ARGS__); \
    check(pick<T>(vtr_blas_cgemm3m_copyb##op, vtr_blas_zgemm3m_copyb##op), __VA_ARGS__)
    CHECK_BOTH(n, 1, 0, {1, 2, 4, 6}, {3, 0, -5, 7});
    CHECK_BOTH(t, 0, 1, {1, 4, 2, 6}, {3, -5, 0, 7});
    CHECK_BOTH(c, 0, 1, {1, 4, 2, 6}, {-3, 5, 0, -7});
#undef CHECK_BOTH
}

// The suffix is pasted on, so 1_copyb leads to vtr_blas_scgemm1_copyb or vtr_blas_dzgemm1_copyb.
#define MIXED(suffix) pick<T>(vtr_blas_scgemm##suffix, vtr_blas_dzgemm##suffix)

TYPED_TEST(ComplexCopies, MixedCopiesLeadThereAndBack) {
    using T = TypeParam;
    const Index m = 7, n = 3;
    for (const T beta : {zero<T>, one<T>, number<T>(2, 3)}) {
        for (const char op : {'N', 'T', 'C'}) {
            // With the identity as A, a product is a scaled copy of op(B).
            const char ops[] = {'N', op};
            ProductCase<T> interleaved(ops, {m, n, m}, number<T>(2, -1), beta);
            for (Index s = 0; s < m * m; ++s) interleaved.a.set(s % m, s / m, number<T>(s % m == s / m));
            ProductCase<T> split = interleaved;
            const auto& [b, c] = std::tie(split.b, split.c);
            // Room for two real numbers per element of C, either as alternating real and imaginary
            // columns, or as all the real columns followed by the imaginary ones.
            const TestMatrix<RealOf<T>> w(m, 2 * n, [](Index, Index) { return nan; });
            auto *re = w.data(), *im = re + n * w.ld;

            MIXED(1_copyb)(&op, &m, &n, b.data(), &b.ld, re, &w.ld, &split.alpha);
            EXPECT_EQ(w(0, 1), (split.alpha * narrow<T>(b.wide(op, 0, 0))).im);
            MIXED(1_copyc_b_bwd)(&m, &n, interleaved.c.data(), &c.ld, re, &w.ld, &beta);
            EXPECT_TRUE(interleaved.is_right());

            MIXED(_copyb)(&op, &m, &n, b.data(), &b.ld, re, im, &w.ld, &split.alpha);
            MIXED(2_copyc_b_bwd)(&m, &n, c.data(), &c.ld, re, im, &w.ld, &beta);
            MIXED(_copyc_fwd)(&m, &n, c.data(), &c.ld, re, im, &w.ld);
            // C is spoilt after it was saved to re and im, so only the copy back can make it right
            // again.
            MIXED(_mscale)(&m, &n, &poison<T>, c.data(), &c.ld);
            MIXED(_copyc_bwd)(&m, &n, c.data(), &c.ld, re, im, &w.ld);
            EXPECT_TRUE(split.is_right() && w.gaps_intact());
        }
    }
}

TEST(MixedBuffers, LieOnPagesOrAreAllNull) {
    with_each_allocation_failing([](const ShortOfMemory& memory) {
        void* raw;
        double* p[4];
        vtr_blas_dzgemm_getbufs(nullptr, nullptr, nullptr, &raw, p, p + 1, p + 2, p + 3);
        if (memory.refused_any()) {
            EXPECT_FALSE(raw || p[0] || p[1] || p[2] || p[3]);
        } else {
            EXPECT_EQ(p[0], align_up(raw, 4096));
            // That is 5,640,192 doubles from the first buffer to the fourth. The write below
            // reaches the last of 128 * 5000 doubles, which are 5,120,000 bytes.
            EXPECT_EQ(p[3] - p[0], (2 * 20'000'768 + 5'120'000) / 8);
            p[3][128 * 5000 - 1] = 1;
        }
        // Runs with a null pointer too, when memory was refused.
        vtr_blas_dzgemm_freebufs(raw);
    });
}

}  // namespace
}  // namespace vtr::test
