// The six trigonometric transforms against their defining sums, and their life from init to free.
#include <thread>

#include "pde/problems.hpp"
#include "support/environment.hpp"

namespace vtr::test {
namespace {

template <class R>
class Transforms : public testing::Test {};
TYPED_TEST_SUITE(Transforms, RealTypes);

enum class Way { forward, backward };

// The first and the last index that a type transforms.
std::pair<Index, Index> range_of(Index type, Index n) {
    // Both bounds are inclusive. For n = 4 the plain sine covers 1 to 3, the plain cosine 0 to 4
    // and the staggered sine 1 to 4.
    if (type == VTR_TRIG_SINE) return {1, n - 1};
    if (type == VTR_TRIG_COSINE) return {0, n};
    if (type == VTR_TRIG_STAGGERED_SINE) return {1, n};
    return {0, n - 1};
}

// What f[j] is multiplied by in the sum for f[k].
long double coefficient(Index type, Way way, Index n, Index j, Index k) {
    // Takes the angle in quarters of pi / n. The remainder by 8n, a full turn, is formed in
    // integers, so a product 4jk of about 4e8 at n = 10'000 costs no digits before the sine is
    // taken. For n = 2 and j = k = 1, angle(4) is 4 pi / 8, a right angle.
    const auto angle = [=](Index quarters) {
        return std::numbers::pi_v<long double> * (quarters % (8 * n)) / (4 * n);
    };
    // The staggered cosine stops at n - 1 and the staggered sine starts at 1, so each of them has
    // one halved term, and has it in the forward direction only.
    const long double end_weight = j == 0 || j == n ? 0.5 : 1;
    // Backward, the staggered types swap the roles of j and k and drop the weight. The doubly
    // staggered ones are symmetric in j and k, so one formula serves both ways.
    switch (type) {
    case VTR_TRIG_SINE: return std::sin(angle(4 * j * k));
    case VTR_TRIG_COSINE: return end_weight * std::cos(angle(4 * j * k));
    case VTR_TRIG_STAGGERED_COSINE:
        if (way == Way::forward) return end_weight * std::cos(angle(2 * j * (2 * k + 1)));
        return std::cos(angle(2 * (2 * j + 1) * k));
    case VTR_TRIG_STAGGERED_SINE:
        if (way == Way::forward) return end_weight * std::sin(angle(2 * j * (2 * k - 1)));
        return std::sin(angle(2 * (2 * j - 1) * k));
    case VTR_TRIG_DOUBLY_STAGGERED_COSINE: return std::cos(angle((2 * j + 1) * (2 * k + 1)));
    default: return std::sin(angle((2 * j + 1) * (2 * k + 1)));
    }
}

// Of a long transform only some results are summed. `roundings` is the error allowed in a sum of terms of
// size 1.
template <RealElement R>
void check_against_sums(Index type, Way way, Index n, bool is_raw, long double roundings) {
    SCOPED_TRACE(testing::Message() << "type " << type << ", way " << int(way) << ", n " << n << ", raw "
                                    << is_raw);
    TestTransform<R> transform(n, type);
    transform.integers.set(VTR_TRIG_RAW, is_raw);
    ASSERT_EQ(transform.commit(), 0);
    Random random(n);
    for (Index j = 0; j < transform.f.size(); ++j) transform.f.set(j, random.value<R>());
    // The transform works in place, so the input is copied for the sums before f is overwritten.
    const GuardedArray<R> x = transform.f;
    ASSERT_EQ(way == Way::forward ? transform.forward() : transform.backward(), 0);

    const auto [first, last] = range_of(type, n);
    // The raw staggered sine has its first element, f[1], at place 0. Elsewhere f[k] lies at place
    // k.
    const Index shift = is_raw && type == VTR_TRIG_STAGGERED_SINE ? 1 : 0;
    long double factor = 1;
    // The sums below carry a factor of 2, so a scaled result is 2 / n times the plain sum forward
    // and just the plain sum backward.
    if (!is_raw) factor = way == Way::forward ? 1.0L / n : 0.5L;

    for (Index place = 0; place < x.size(); ++place) {
        const Index k = place + shift;
        // Summing n terms for n results takes quadratic time. For n = 1000 the places checked are
        // 0 to 2, 998 and up, and the multiples of 142.
        if (n > 200 && k > 2 && k < n - 2 && k % (n / 7) != 0) continue;
        long double expected = 0;
        // Outside the range, f[0] of the plain sine must become 0. Other places hold their input,
        // multiplied by the factor like a result, except f[n] of a backward sine, which must stay
        // as it was.
        if (first <= k && k <= last) {
            for (Index j = first; j <= last; ++j)
                expected += 2 * coefficient(type, way, n, j, k) * x[j - shift];
        } else if (type != VTR_TRIG_SINE || k == n) {
            expected = x[place];
        }
        const bool is_scaled = !(type == VTR_TRIG_SINE && way == Way::backward && k == n);
        ASSERT_TRUE(
            is_close<R>(transform.f[place], is_scaled ? factor * expected : expected, factor * roundings))
            << "at " << place;
    }
}

TYPED_TEST(Transforms, EqualTheirSums) {
    for (Index type = 0; type < 6; ++type) {
        for (const Index n : {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 16, 17, 18, 19, 31, 32, 35, 64, 97, 100}) {
            for (const Way way : {Way::forward, Way::backward}) {
                for (const bool is_raw : {false, true}) {
                    // At n = 100 this allows 800 roundings for types 0 to 3 and 16'000 for types 4
                    // and 5.
                    check_against_sums<TypeParam>(type, way, n, is_raw,
                                                  type < 4 ? 8 * n : 16 * std::pow(n, 1.5));
                }
            }
        }
    }
}

// The running sums cost digits, but less than three per mille of a result in single precision. Tables from
// summed angles, or a division by the quarter sines, would cost some per cent.
TYPED_TEST(Transforms, LongOnesKeepTheirDigits) {
    for (const Way way : {Way::forward, Way::backward}) {
        for (const Index type : {0, 1, 2, 3}) check_against_sums<TypeParam>(type, way, 10'000, true, 1e6);
        // The bound of the previous test, 16 n^1.5, is about 506'000 for this length. For 10'000
        // it would be 16 million, far beyond the 1e6 allowed here.
        for (const Index type : {4, 5}) check_against_sums<TypeParam>(type, way, 1000, true, 1e6);
    }
}

TYPED_TEST(Transforms, HaveASecondName) {
    using R = TypeParam;
    const auto init = pick<R>(vtr_pdett__s_init_trig_transform, vtr_pdett__d_init_trig_transform);
    const auto commit = pick<R>(vtr_pdett__s_commit_trig_transform, vtr_pdett__d_commit_trig_transform);
    const auto forward = pick<R>(vtr_pdett__s_forward_trig_transform, vtr_pdett__d_forward_trig_transform);
    const auto backward = pick<R>(vtr_pdett__s_backward_trig_transform, vtr_pdett__d_backward_trig_transform);
    TestTransform<R> transform(2, VTR_TRIG_COSINE);
    Index stat = unset;
    init(&transform.n, &transform.type, transform.integers.data(), transform.reals.data(), &stat);
    ASSERT_EQ(stat, 0);
    ASSERT_EQ(transform.call(commit), 0);
    // With zeros at both ends, forward gives f[k] = 3 cos(pi k / 2), that is 3, 0, -3. Backward
    // halves the end terms, so f[1] = 1.5 + 1.5 = 3 again.
    transform.f.set(1, 3);
    ASSERT_EQ(transform.call(forward), 0);
    EXPECT_EQ(transform.f[2], -3);
    ASSERT_EQ(transform.call(backward), 0);
    EXPECT_EQ(transform.f[1], 3);
    // One function serves both precisions, and it must also clear the caller's handle.
    vtr_pdett__free_trig_transform(&transform.handle, transform.integers.data(), &stat);
    EXPECT_EQ(stat, 0);
    EXPECT_EQ(transform.handle, nullptr);
}

TYPED_TEST(Transforms, InitAndCommitFillTheirEntries) {
    using R = TypeParam;
    TestTransform<R> transform(2, VTR_TRIG_DOUBLY_STAGGERED_COSINE);
    const Index expected_integers[] = {2, 1, 1, unset, unset, 4, 0, 1, 1, 1, 0};
    for (Index i = 0; i < 11; ++i) EXPECT_EQ(transform.integers[i], expected_integers[i]) << i;
    EXPECT_EQ(transform.reals[0], 2 * pick<R>(1e-5f, 1e-12));

    // Without tables the commit still succeeds, but it creates no handle and leaves the table
    // entries untouched.
    transform.integers.set(VTR_TRIG_MAKE_TABLES, 0);
    ASSERT_EQ(transform.commit(), 0);
    EXPECT_EQ(transform.handle, nullptr);
    EXPECT_EQ(transform.reals[2], sentinel<R>);

    transform.integers.set(VTR_TRIG_MAKE_TABLES, 1);
    ASSERT_EQ(transform.commit(), 0);
    // For n = 2 the tables start at reals[2] and hold about 0, 1, 0.383, 0.924 and 0.707. The
    // entry before them must keep its sentinel.
    const double tables[] = {0, 1, std::sin(pi / 8), std::sin(3 * pi / 8), std::sin(pi / 4)};
    EXPECT_EQ(transform.reals[1], sentinel<R>);
    for (Index i = 0; i < 5; ++i) EXPECT_TRUE(is_close<R>(transform.reals[2 + i], tables[i], 1)) << i;
}

TYPED_TEST(Transforms, RefuseAZeroDivisor) {
    for (const Index type : {VTR_TRIG_STAGGERED_COSINE, VTR_TRIG_STAGGERED_SINE}) {
        for (Index place = 0; place < 9; ++place) {
            // The failure outlasts the call: a backward transform after it is out of sequence. So
            // every place needs a fresh transform.
            TestTransform<TypeParam> transform(19, type);
            transform.integers.set(VTR_TRIG_ERROR_SWITCH, 0);
            ASSERT_EQ(transform.commit(), 0);
            // For n = 19 the nine divisors lie at reals[21] to reals[29]. The zero goes in after
            // the commit, which fills the tables.
            transform.reals.set(2 + 19 + place, 0);
            EXPECT_EQ(transform.forward(), VTR_PDE_ZERO_DIVISOR);
            EXPECT_EQ(transform.backward(), VTR_PDE_OUT_OF_SEQUENCE);
        }
    }
}

TYPED_TEST(Transforms, NeedMemoryOnlyInTheCommit) {
    with_each_allocation_failing([](const ShortOfMemory& memory) {
        TestTransform<TypeParam> transform(1009, VTR_TRIG_STAGGERED_SINE);
        transform.integers.set(VTR_TRIG_ERROR_SWITCH, 0);
        const Index status = transform.commit();
        // A commit may fail only if memory was really refused. If it succeeds, both directions
        // must work without a further request to the allocator.
        if (status != 0) {
            EXPECT_EQ(status, VTR_PDE_TRANSFORM_FAILED);
            EXPECT_TRUE(memory.refused_any());
            return;
        }
        const int64_t requests = test_allocator.requests;
        EXPECT_EQ(transform.forward(), 0);
        EXPECT_EQ(transform.backward(), 0);
        EXPECT_EQ(test_allocator.requests, requests);
    });
}

TEST(Transforms, ThreadsShareAHandle) {
    using R = double;
    const Index n = 1009;
    TestTransform<R> shared(n, VTR_TRIG_COSINE);
    shared.integers.set(VTR_TRIG_USER_THREADS, 3);
    ASSERT_EQ(shared.commit(), 0);
    EXPECT_EQ(shared.handle->user_threads, 3);

    // Declared after the shared transform, so the threads are joined before the handle and the
    // tables they use are destroyed.
    std::vector<std::jthread> threads;
    for (const R value : {1, 2, 3}) {
        threads.emplace_back([&, value] {
            // The threads share the handle and the reals. The integers, the data and the status
            // belong to one thread alone.
            GuardedArray<Index> integers = shared.integers;
            std::vector<R> f(n + 1, value);
            Index stat = 0;
            for (int round = 0; round < 20; ++round) {
                TRIG(forward)(f.data(), &shared.handle, integers.data(), shared.reals.data(), &stat);
                TRIG(backward)(f.data(), &shared.handle, integers.data(), shared.reals.data(), &stat);
            }
            EXPECT_EQ(stat, 0);
            for (const R restored : f) ASSERT_NEAR(restored, value, 1e-8);
        });
    }
}

}  // namespace
}  // namespace vtr::test
