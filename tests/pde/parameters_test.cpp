// What the routines of all four shapes leave in the caller's arrays, and how they bear a lack of memory.
#include <vtr/service.h>

#include <map>

#include "pde/problems.hpp"
#include "support/environment.hpp"

namespace vtr::test {
namespace {

template <class R>
class Parameters : public testing::Test {};
TYPED_TEST_SUITE(Parameters, RealTypes);

// Runs of entries, by the first of each. All others must be unset.
using Runs = std::map<Index, std::vector<Index>>;

// Builds the whole expected array, with unset in the gaps, so a stray write outside the runs fails
// too. The copy checks no bounds, so a run must end inside the array, as the 11 values from 60 do
// in 71 entries.
void expect_integers(const GuardedArray<Index>& integers, const Runs& runs) {
    std::vector<Index> expected(integers.size(), unset);
    for (const auto& [first, values] : runs) std::ranges::copy(values, expected.begin() + first);
    for (Index i = 0; i < integers.size(); ++i) EXPECT_EQ(integers[i], expected[i]) << "entry " << i;
}

TYPED_TEST(Parameters, IntegersAfterInitAndCommit) {
    using R = TypeParam;
    // Entries 3 and 4 must stay unset although they lie inside the run. The -1, 0 and 2 equal the
    // switches and thread count that the test sets before the commit.
    const auto transform = [](Index n, Index type) {
        return std::vector<Index>{n, -1, 0, unset, unset, type, 0, 1, 0, 2, 0};
    };
    const Index absent = pick<R>(unset, 0);
    const struct {
        // D gives the flag 0 and N the flag 1, in upper or lower case. Entry 3 reads the flags as
        // a binary number with the first side highest: NNDDDN is 110001, or 49. The fifth letter
        // of the rectangle must have no effect.
        Description description;
        Runs after_init, added_by_commit;
    } cases[] = {
        {{.shape = Shape::rectangle, .sides = "dNDnX"},
         {{3, {5, 0, 1, 0, 1}}, {10, {8, 4}}},
         {{13, {6, 14}}, {17, {15, 27}}, {40, transform(8, 2)}}},
        {{.shape = Shape::box, .sides = "NNDDDN"},
         {{3, {49, 1, 1, 0, 0, 0, 1, 8, 4, 3}}},
         {{13, {6, 14, 15, 19, 20, 32, 33, 39}}, {40, transform(8, 1)}, {60, transform(4, 0)}}},
        {{.shape = Shape::patch, .start = {}, .end = {1, pi}},
         {{3, {1}}, {10, {8, 4}}},
         {{13, {6, 15, 16, 21, 22, 34, absent, absent}}, {40, transform(8, 0)}}},
        {{.shape = Shape::periodic, .start = {}, .end = {1, pi}},
         {{3, {0}}, {10, {8, 4}}},
         {{13, {6, 15, 16, 21, 22, 28, 29, 35}}, {40, transform(4, 0)}, {60, transform(4, 1)}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.description);
        TestProblem<R> problem(c.description);
        // The constructor has run an init and then set both switches to 0, so this second init has
        // to bring them back to 1.
        ASSERT_EQ(problem.init(), 0);
        Runs runs = c.after_init;
        runs[0] = {0, 1, 1};
        runs[VTR_PDE_C_STYLE] = {1, 1};
        expect_integers(problem.integers, runs);

        problem.set_switches(-1, 0);
        problem.integers.set(VTR_PDE_C_STYLE, 0);
        problem.integers.set(VTR_PDE_THREADS, 2);
        ASSERT_EQ(problem.commit(), 0);
        runs[0] = {0, -1, 0};
        runs[VTR_PDE_C_STYLE] = {0, 2};
        // insert skips a key that runs already has, so a run added by the commit must not start
        // where an earlier one does.
        runs.insert(c.added_by_commit.begin(), c.added_by_commit.end());
        expect_integers(problem.integers, runs);
        // The last position equals the exact size of reals, counted from 1: the 8 x 4 rectangle
        // has 8 + 7 + 12 = 27. The macro may give more, but not less.
        EXPECT_LE(problem.reals.size(), VTR_PDE_REAL_PARAM_SIZE(8, 4));
    }
}

// The steps are 1, 1/2 and 1/4, and q is 4.
TYPED_TEST(Parameters, RealsAfterCommit) {
    using R = TypeParam;
    const auto expect_reals = [](Shape shape, const char* sides, const std::vector<double>& expected) {
        const Index nx = shape == Shape::periodic ? 4 : 2;
        TestProblem<R> problem({.shape = shape,
                                .intervals = {nx, 2, 1},
                                .sides = sides,
                                .q = 4,
                                .start = {0, 1, 0},
                                .end = {double(nx), 2, 0.25}});
        ASSERT_EQ(problem.commit(), 0);
        for (size_t i = 0; i < expected.size(); ++i) {
            EXPECT_TRUE(is_close<R>(problem.reals[i], expected[i], 4 * std::abs(expected[i]) + 1e-4))
                << problem.description << ", entry " << i;
        }
    };
    const double tolerance = pick<R>(1e-4, 1e-10);
    // With DDDD the last three values are 2 + 4 * 0.5² + sin²(k pi / 4) for k = 0, 1, 2, so 3, 3.5
    // and 4. One Neumann end makes the angle (2k + 1) pi / 8, which gives low, high and high
    // again.
    const double low = std::pow(std::sin(pi / 8), 2), high = 1 - low;
    expect_reals(Shape::rectangle, "DDDD", {1, 0.5, sentinel<R>, 4, tolerance, 3, 3.5, 4});
    expect_reals(Shape::rectangle, "DNDD", {1, 0.5, sentinel<R>, 4, tolerance, 3 + low, 3 + high, 3 + high});
    expect_reals(Shape::box, "NNNDDD",
                 {1, 0.5, 0.25, 4, 1e-10, 1.25, 1.375, 1.5, 1 + low, 1 + high, 1 + high});
    // Entry 3 is 1 here and not 4 as for the rectangle, which equals q times the square of the
    // second step, 4 * 0.25.
    expect_reals(Shape::patch, "",
                 {1, 0.5, 1, 1, tolerance, 0, 0.5, 1, 1, std::sin(1), std::sin(1.5), std::sin(2)});
    expect_reals(Shape::periodic, "", {1, 0.5, 1, 1, tolerance, 0, 0.5, 1, 0.5, 0, 1, std::sin(1)});
}

TYPED_TEST(Parameters, ChangedPositionsAreOnlyAWarning) {
    for (const Shape shape : all_shapes) {
        TestProblem<TypeParam> untouched({.shape = shape});
        ASSERT_EQ(untouched.commit(), 0);
        ASSERT_EQ(untouched.solve(), 0);
        for (Index entry = VTR_PDE_POSITIONS; entry < VTR_PDE_POSITIONS + 8; ++entry) {
            // Positions count from 1, so 0 or the negative unset marks one that the shape does not
            // use.
            const bool is_used = untouched.integers[entry] > 0;
            TestProblem<TypeParam> problem({.shape = shape});
            ASSERT_EQ(problem.commit(), 0);
            // This has to follow the commit, which writes the positions itself. The value lies far
            // beyond the end of reals.
            problem.integers.set(entry, 1'000'000);
            EXPECT_EQ(problem.solve(), is_used ? VTR_PDE_WARNING : VTR_PDE_SUCCESS) << entry;
            EXPECT_TRUE(problem.f == untouched.f);
        }
    }
}

TYPED_TEST(Parameters, ASolveNeedsACommit) {
    for (const Shape shape : all_shapes) {
        TestProblem<TypeParam> problem({.shape = shape});
        const auto expect_refusal = [&] {
            const auto f = problem.f;
            EXPECT_EQ(problem.solve(), VTR_PDE_OUT_OF_SEQUENCE);
            EXPECT_TRUE(problem.f == f);
        };
        expect_refusal();
        ASSERT_EQ(problem.commit(0), 0);
        ASSERT_EQ(problem.free(), 0);
        expect_refusal();
    }
}

TEST(Parameters, AfterAnEmptyFirstHandleOnlyABoxFreesItsSecond) {
    for (const Shape shape : {Shape::box, Shape::periodic}) {
        TestProblem<double> problem({.shape = shape});
        ASSERT_EQ(problem.commit(), 0);
        // Clearing the pointer alone would leak the node.
        problem.handles[0]->destroy(problem.handles[0]);
        problem.handles[0] = nullptr;
        EXPECT_EQ(problem.free(), VTR_PDE_TRANSFORM_FAILED);
        // For the periodic shape the second handle outlives the failed free, and the problem's
        // destructor destroys it.
        EXPECT_EQ(problem.handles[1] == nullptr, shape == Shape::box);
    }
}

TYPED_TEST(Parameters, EachAllocationMayFail) {
    for (const Shape shape : all_shapes) {
        const Description description{.shape = shape, .intervals = {200, 100, 2}};
        TestProblem<TypeParam> reference(description);
        ASSERT_EQ(reference.commit(), 0);
        ASSERT_EQ(reference.solve(), 0);
        // Buffers that the library keeps would upset the comparison of the two counts. The
        // reference problem lives through both, so its blocks cancel out.
        vtr_serv_freebuffers();
        const int64_t blocks_before = test_allocator.live_blocks;

        int failed_solves = 0;
        with_each_allocation_failing([&](const ShortOfMemory&) {
            TestProblem<TypeParam> problem(description);
            if (const Index status = problem.commit()) {
                EXPECT_EQ(status, VTR_PDE_TRANSFORM_FAILED);
                problem.free();
                return;
            }
            // Taken after the commit, which may scale f on the sphere. A failed solve has to leave
            // f in that state.
            const auto committed_f = problem.f;
            if (const Index status = problem.solve()) {
                EXPECT_EQ(status, VTR_PDE_OUT_OF_MEMORY);
                EXPECT_TRUE(problem.f == committed_f);
                ++failed_solves;
            } else {
                EXPECT_TRUE(problem.f == reference.f);
            }
            EXPECT_EQ(problem.free(), 0);
        });
        // Without a failed solve, the check that f stays as committed would never have run.
        EXPECT_GE(failed_solves, 1);
        vtr_serv_freebuffers();
        EXPECT_EQ(test_allocator.live_blocks, blocks_before);
    }
}

}  // namespace
}  // namespace vtr::test
