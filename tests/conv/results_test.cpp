// Both methods against the defining sums in higher precision.
#include <vtr/core.h>
#include <vtr/service.h>

#include "conv/checker.hpp"
#include "support/environment.hpp"

namespace vtr::test {
namespace {

template <class P>
class Results : public Checker<typename P::Data, typename P::Arithmetic> {};
TYPED_TEST_SUITE(Results, AllPrecisions);

// Runs the same random shapes through both methods, with ranks from 1 to 7. After the first wrong
// result the remaining checks return at once.
TYPED_TEST(Results, OfAnyRankWindowAndLayout) {
    const std::vector<Numbers> longest_by_rank{
        {70}, {21, 9}, {7, 5, 3}, {4, 3, 3, 2}, {3, 2, 2, 2, 2}, {2, 3, 2, 2, 2, 2}, {2, 2, 2, 2, 2, 2, 2}};
    for (const Numbers& longest : longest_by_rank) {
        for (const int32_t mode : {VTR_CONV_DIRECT, VTR_CONV_TRANSFORM}) {
            for (int round = 0; round < (is_sanitized ? 10 : 60); ++round) {
                const Numbers x_shape = random_shape(this->random, longest);
                this->check(random_case(this->random, mode, x_shape, random_shape(this->random, longest)));
            }
        }
    }
}

// Direct sums, one section and many, with lengths on both sides of where the choice changes.
TYPED_TEST(Results, OfLongLines) {
    const std::pair<int32_t, int32_t> lengths[] = {{15, 1500}, {20, 1500}, {40, 1500},  {100, 100},
                                                   {128, 897}, {128, 898}, {128, 1028}, {129, 2000},
                                                   {256, 300}, {257, 257}, {300, 4100}};
    for (const auto& [shorter, longer] : lengths) {
        this->check(whole_case(VTR_CONV_CONVOLUTION, VTR_CONV_AUTOMATIC, {shorter}, {longer}));
        for (int round = 0; round < (is_sanitized ? 1 : 6); ++round) {
            this->check(random_case(this->random, VTR_CONV_TRANSFORM, {shorter}, {longer}));
            // Rounds 0 and 3 exchange the inputs, so that x is the longer one as well.
            if (round % 3 == 0)
                this->check(random_case(this->random, VTR_CONV_TRANSFORM, {longer}, {shorter}));
        }
    }

    for (const int32_t shorter : {300, 3000}) {
        for (const int32_t job : {VTR_CONV_CONVOLUTION, VTR_CONV_CORRELATION}) {
            Case sparse = whole_case(job, VTR_CONV_TRANSFORM, {shorter}, {9000});
            // Lengths 300 and 9000 have 9299 positions, and five outputs 2300 apart end at the
            // 9201st, so they span nearly all of the range with wide holes between them.
            sparse.decimation = {2300};
            sparse.z = dense({5});
            this->check(sparse);
        }
    }
}

// Equal terms are all rounded the same way, so that the errors of a long sum add up.
TEST(LongSums, KeepTheirDigitsInSinglePrecision) {
    const int32_t n = 100'000;
    const std::vector<float> x(n, 0.1f);
    for (const Numbers& shape : {Numbers{n}, Numbers{400, n / 400}}) {
        const Numbers zeros(shape.size(), 0), ones(shape.size(), 1);
        Case c = whole_case(VTR_CONV_CORRELATION, VTR_CONV_AUTOMATIC, shape, shape);
        c.start = zeros;
        c.z = dense(ones);
        float z = 0;
        ASSERT_EQ((Task<float, float>(c).run(x.data(), x.data(), &z)), VTR_CONV_SUCCESS);
        // The one output is 100'000 * 0.1 * 0.1 = 1000. Floats just below that lie about 0.00006
        // apart, so the tolerance is some 160 roundings. Errors of one sign over 100'000 additions
        // in a row could go far beyond it.
        EXPECT_NEAR(z, n * 0.01, 0.01) << c;
    }
}

TYPED_TEST(Results, OfTheTransformMethodMayReplaceAnInput) {
    using D = typename TypeParam::Data;
    const std::pair<Numbers, Numbers> shapes[] = {
        {{5}, {200}}, {{60}, {1500}}, {{3, 4}, {20, 11}}, {{15, 15}, {30, 30}}};
    for (const auto& [x_shape, y_shape] : shapes) {
        Case c = whole_case(VTR_CONV_CONVOLUTION, VTR_CONV_TRANSFORM, x_shape, y_shape);
        // Only as many outputs as y has elements are kept, so that z fits exactly over y.
        c.z = c.y;
        const TestArray<D> x = this->random_array(c.x), y = this->random_array(c.y);
        // z begins as a copy of y and serves as both input and output. The original y stays
        // unchanged for the defining sums.
        TestArray<D> z = y;
        ASSERT_EQ((Task<D, typename TypeParam::Arithmetic>(c).run(x, z, z)), VTR_CONV_SUCCESS);
        this->expect_right(c, x, y, z);
    }

    // Few outputs of long inputs come from direct sums. Here they replace the last elements.
    for (const int32_t job : {VTR_CONV_CONVOLUTION, VTR_CONV_CORRELATION}) {
        Case c = whole_case(job, VTR_CONV_TRANSFORM, {400}, {500});
        // The 40 outputs begin 450 positions into the 899 that lengths 400 and 500 have, where the
        // inputs overlap widely.
        c.start[0] += 450;
        c.z = dense({40});
        const TestArray<D> x = this->random_array(c.x), y = this->random_array(c.y);
        TestArray<D> z(c.z), new_x = x, new_y = y;
        Task<D, typename TypeParam::Arithmetic> task(c);
        ASSERT_EQ(task.run(x, y, z), VTR_CONV_SUCCESS);
        this->expect_right(c, x, y, z);

        // 400 - 40 = 360 and 500 - 40 = 460, so the outputs cover exactly the last 40 elements of
        // each input.
        D* const end_of_x = new_x.storage.data() + 360;
        D* const end_of_y = new_y.storage.data() + 460;
        ASSERT_EQ(task.run(new_x.storage.data(), y.storage.data(), end_of_x), VTR_CONV_SUCCESS);
        ASSERT_EQ(task.run(x.storage.data(), new_y.storage.data(), end_of_y), VTR_CONV_SUCCESS);
        for (int k = 0; k < 40; ++k) {
            // The same task has already written z apart from the inputs, so the values must be
            // equal and not merely close.
            EXPECT_EQ(new_x.storage[360 + k], z.storage[k]);
            EXPECT_EQ(new_y.storage[460 + k], z.storage[k]);
        }
    }
}

// x, y and z each take every third element of one block of memory.
TYPED_TEST(Results, OfTheTransformMethodAreTheSameAmongTheInputs) {
    using D = typename TypeParam::Data;
    const std::pair<Numbers, Numbers> shapes[] = {
        {{7}, {200}}, {{40}, {30}}, {{300}, {700}}, {{3, 3}, {20, 11}}, {{9, 5}, {30, 20}}};
    for (const auto& [x_shape, y_shape] : shapes) {
        for (int round = 0; round < (is_sanitized ? 10 : 60); ++round) {
            Case c = random_case(this->random, VTR_CONV_AUTOMATIC, x_shape, y_shape);
            // In each dimension this is at least as long as x, y and z, so strides made from it
            // suit all three.
            const Numbers all_positions = whole_case(c.job, c.mode, x_shape, y_shape).z.shape;
            Numbers strides = dense_strides(all_positions);
            // Strides three times as wide and bases 0, 1 and 2 interleave the arrays: x has
            // elements 0, 3, 6, y has 1, 4, 7 and z has 2, 5, 8.
            for (int32_t& stride : strides) stride *= 3;
            c.x.strides = c.y.strides = c.z.strides = strides;

            std::vector<D> memory(3 * count_of(all_positions)), z(memory.size());
            for (D& element : memory) element = this->random.template value<D>();
            const std::vector<D> inputs = memory;
            Task<D, typename TypeParam::Arithmetic> task(c), task_without_memory(c);
            // The reference result goes to separate memory, so that the inputs stay as they are
            // for the later runs.
            ASSERT_EQ(task.run(&memory[0], &memory[1], &z[2]), VTR_CONV_SUCCESS);
            // Gives back buffers the library may still hold from the first run, which could
            // otherwise serve the next one without a new allocation.
            vtr_serv_freebuffers();
            {
                const ShortOfMemory no_memory(0);
                // Success is allowed here. After a failure the whole block must be as before,
                // outputs included.
                if (task_without_memory.run(&memory[0], &memory[1], &memory[2]) != VTR_CONV_SUCCESS) {
                    EXPECT_TRUE(memory == inputs) << c;
                }
            }
            // Outputs go to every third element from 2 on, which neither input uses, so this run
            // reads the same x and y even if the one before succeeded.
            ASSERT_EQ(task.run(&memory[0], &memory[1], &memory[2]), VTR_CONV_SUCCESS);
            for_each_index(c.z.shape, [&](const Numbers& k) {
                ASSERT_EQ(memory[2 + c.z.offset(k)], z[2 + c.z.offset(k)]) << c;
            });
        }
    }
}

TYPED_TEST(Results, AreRightOrMissingWhenMemoryIsShort) {
    using D = typename TypeParam::Data;
    const std::pair<Numbers, Numbers> shapes[] = {
        {{5}, {40}}, {{200}, {300}}, {{3, 4}, {20, 5}}, {{2, 2, 3}, {5, 4, 3}}, {{20, 20}, {20, 20}}};
    for (const auto& [x_shape, y_shape] : shapes) {
        for (const int32_t mode : {VTR_CONV_DIRECT, VTR_CONV_TRANSFORM}) {
            Case c = whole_case(VTR_CONV_CONVOLUTION, mode, x_shape, y_shape);
            for (int32_t& stride : c.y.strides) stride *= 2;
            const TestArray<D> x = this->random_array(c.x), y = this->random_array(c.y);

            bool has_failed = false;
            bool done = false;
            // Each turn allows one more than the last, beginning at 0, until a run is refused
            // nothing. That moves the first refusal step by step through the work of the method.
            for (int64_t allowed = 0; !done; ++allowed) {
                vtr_serv_freebuffers();
                // Counted after the buffers are freed, so that what the library keeps between runs
                // does not pass for a leak. The task and z are destroyed at the end of the inner
                // block, before the second count.
                const int64_t blocks_before = test_allocator.live_blocks;
                {
                    Task<D, typename TypeParam::Arithmetic> task(c);
                    TestArray<D> z(c.z);
                    const ShortOfMemory memory(allowed);
                    const vtr_conv_status status = task.run(x, y, z);
                    done = !memory.refused_any();
                    if (status == VTR_CONV_SUCCESS) {
                        this->expect_right(c, x, y, z);
                    } else {
                        has_failed = true;
                        // A run that was refused nothing has no reason to fail.
                        EXPECT_FALSE(done);
                        EXPECT_TRUE(status == VTR_CONV_NO_WORK_MEMORY ||
                                    (mode != VTR_CONV_DIRECT && status == VTR_CONV_TRANSFORM_FAILED));
                        // A fresh array is all filler, so a failed run must not have written any
                        // output.
                        EXPECT_TRUE(z.storage == TestArray<D>(c.z).storage);
                    }
                }
                vtr_serv_freebuffers();
                EXPECT_EQ(test_allocator.live_blocks, blocks_before) << c;
            }
            // Without one failure at least, the refusals would have tested nothing.
            EXPECT_TRUE(has_failed) << c;
        }
    }
}

// With strides of 0 a single number is an input of any size.
TEST(HugeInputs, AreComputedOrRefused) {
    constexpr int32_t longest = std::numeric_limits<int32_t>::max();
    const double x = 2, y = 3;
    const auto one_output = [&](int32_t job, int32_t mode, int rank, int32_t skipped = 0) {
        const Layout input{Numbers(rank, longest), Numbers(rank, 0)};
        // With nothing skipped the output has a single term, 2 * 3 = 6: the first elements meet in
        // a convolution, the last of x and the first of y in a correlation. Skipping longest - 1
        // positions makes the inputs overlap in full.
        const Numbers start(rank, skipped + (job == VTR_CONV_CONVOLUTION ? 0 : 1 - longest));
        const Case c{job, mode, input, input, dense(Numbers(rank, 1)), start, Numbers(rank, longest)};
        double z = 0;
        const vtr_conv_status status = Task<double, double>(c).run(&x, &y, &z);
        // The status becomes a double here, so that the expectations below can name either a value
        // or an error.
        return status == VTR_CONV_SUCCESS ? z : status;
    };
    EXPECT_EQ(one_output(VTR_CONV_CORRELATION, VTR_CONV_DIRECT, 1), 6);
    EXPECT_EQ(one_output(VTR_CONV_CORRELATION, VTR_CONV_DIRECT, 2), 6);
    EXPECT_EQ(one_output(VTR_CONV_CONVOLUTION, VTR_CONV_TRANSFORM, 1), 6);
    EXPECT_EQ(one_output(VTR_CONV_CONVOLUTION, VTR_CONV_TRANSFORM, 1, /*skipped=*/longest - 1),
              VTR_CONV_TRANSFORM_FAILED);
    for (const int rank : {2, 3, 7}) {
        EXPECT_EQ(one_output(VTR_CONV_CONVOLUTION, VTR_CONV_DIRECT, rank), VTR_CONV_NO_WORK_MEMORY);
        EXPECT_EQ(one_output(VTR_CONV_CORRELATION, VTR_CONV_TRANSFORM, rank), 6);
        EXPECT_EQ(one_output(VTR_CONV_CORRELATION, VTR_CONV_TRANSFORM, rank, /*skipped=*/longest - 1),
                  VTR_CONV_NO_WORK_MEMORY);
    }
}

// Raised by the replacement of vtr_dft_bless_node_omp at the end of the file, which can reach it
// only from this same source file.
int nodes_shown = 0;

TYPED_TEST(Results, OfTransformsAboveRank1ShowTheirNodesToTheCore) {
    // The test runs once for each pair of precisions, and other tests raise the counter too, so
    // each run must begin at 0.
    nodes_shown = 0;
    this->check(whole_case(VTR_CONV_CONVOLUTION, VTR_CONV_TRANSFORM, {20, 20}, {20, 20}));
    EXPECT_GT(nodes_shown, 0);
}

}  // namespace
}  // namespace vtr::test

// In place of the core's own.
vtr_dft_status vtr_dft_bless_node_omp(vtr_dft_node*) {
    // Only counts the call and reports success; the node is left as it is.
    ++vtr::test::nodes_shown;
    return VTR_DFT_SUCCESS;
}
