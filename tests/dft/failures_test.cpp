// Memory that runs out, a stack that is small, and line computes that fail.
#include <vtr/service.h>

#include "dft/checker.hpp"
#include "support/environment.hpp"
#include "support/stack.hpp"

namespace vtr::test {
namespace {

// Each step either works or says that memory was short, and then works when it is tried again.
void live_through_shortage(const Case& c) {
    const NodeHandle node = make_node(c);
    if (!node) return;
    vtr_dft_node* copy = nullptr;
    if (node->methods->copy(node.get(), &copy) == VTR_DFT_SUCCESS) copy->destroy(copy);

    const auto with_memory = [](const std::function<vtr_dft_status()>& step) {
        const int64_t allowed = test_allocator.allowed.exchange(AllocatorState::unlimited);
        const vtr_dft_status status = step();
        test_allocator.allowed = allowed;
        return status;
    };
    const auto commit = [&] { return node->methods->commit(node.get()); };
    if (const vtr_dft_status status = commit()) {
        ASSERT_EQ(status, VTR_DFT_OUT_OF_MEMORY) << c;
        ASSERT_EQ(node->commit_status, VTR_DFT_UNCOMMITTED);
        ASSERT_EQ(node->forward_compute, nullptr);
        ASSERT_EQ(with_memory(commit), VTR_DFT_SUCCESS);
    }
    vtr_dft_status status = VTR_DFT_SUCCESS;
    const auto is_right = computes_right(
        c, [&](const DataPointers& data) { return status = compute(node.get(), c.way, data); });
    if (status != VTR_DFT_OUT_OF_MEMORY) {
        ASSERT_TRUE(is_right);
    }
}

TEST(ShortOfMemory, FromCreateToDestroy) {
    const Case cases[] = {
        {.lengths = {100}},
        {.lengths = {512}, .count = 2, .adjust = [](vtr_dft_node* node) { node->user_threads = 2; }},
        {.lengths = {5, 211}},
        {.lengths = {20, 3, 40}, .form = Form::separate_parts},
        {.lengths = {200}, .form = Form::separate_parts},
        {.lengths = {34, 45}, .form = Form::real_ccs, .way = Way::backward},
        {.lengths = {34, 2, 45}, .form = Form::real_interleaved, .way = Way::backward},
        {.lengths = {6, 4},
         .form = Form::real_interleaved,
         .placement = VTR_DFT_IN_PLACE,
         .signal = {0, {2, 16}},
         .spectrum = {0, {1, 8}}},
        {.lengths = {16384},
         .form = Form::real_ccs,
         .adjust = [](vtr_dft_node* node) { node->requested_threads = 4; }},
    };
    for (const Case& c : cases) {
        vtr_serv_freebuffers();
        const int64_t blocks_before = test_allocator.live_blocks;
        with_each_allocation_failing([&](const ShortOfMemory&) { live_through_shortage(c); });
        vtr_serv_freebuffers();
        EXPECT_EQ(test_allocator.live_blocks, blocks_before) << c;
    }
}

TEST(ShortOfMemory, AFourStepPlanIsWholeOrMissing) {
    const NodeHandle node = committed_node({.lengths = {360}});
    with_each_allocation_failing([&](const ShortOfMemory& memory) {
        const int64_t blocks_before = test_allocator.live_blocks;
        const vtr_dft_status status = vtr_dft_xz_init_data_1d_via_2d(node.get(), node.get());
        EXPECT_EQ(status, memory.refused_any() ? VTR_DFT_OUT_OF_MEMORY : VTR_DFT_SUCCESS);
        EXPECT_EQ(node->four_step_data == nullptr, memory.refused_any());
        EXPECT_EQ(test_allocator.live_blocks == blocks_before, memory.refused_any());
        EXPECT_EQ(node->commit_status, VTR_DFT_COMMITTED);
    });
}

TEST(ShortOfMemory, ContiguousLinesAndSmallCubesNeedNone) {
    const Case cases[] = {
        {.lengths = {4096}, .count = 2},
        {.lengths = {1000}, .form = Form::real_interleaved, .placement = VTR_DFT_IN_PLACE, .count = 2},
        {.lengths = {10, 10, 10}},
        {.lengths = {10, 10, 10},
         .form = Form::real_interleaved,
         .placement = VTR_DFT_IN_PLACE,
         .way = Way::backward},
    };
    for (const Case& c : cases) {
        const NodeHandle node = committed_node(c);
        const ShortOfMemory memory;
        EXPECT_TRUE(computes_right(c, node.get()));
    }
}

// The scratch area must not outgrow what the memory service keeps from one call to the next.
TEST(ShortOfMemory, LongColumnsNeedNoneTheSecondTime) {
    int32_t buffer_count = 0;
    vtr_serv_vtr_memstat(&buffer_count);
    if (buffer_count < 0) GTEST_SKIP() << "the memory service keeps nothing";

    constexpr Index n = 180'000, count = 16;
    const NodeHandle node = committed_node({.lengths = {n},
                                            .placement = VTR_DFT_IN_PLACE,
                                            .count = count,
                                            .signal = {0, {count}, 1},
                                            .spectrum = {0, {count}, 1}});
    std::vector<Complex<double>> data(n * count);
    EXPECT_EQ(compute(node.get(), Way::forward, {data.data()}), VTR_DFT_SUCCESS);
    const int64_t allowed = test_allocator.allowed.exchange(0);
    EXPECT_EQ(compute(node.get(), Way::forward, {data.data()}), VTR_DFT_SUCCESS);
    test_allocator.allowed = allowed;
}

TEST(ShortOfMemory, APlaneIsLeftUntouched) {
    const NodeHandle node = committed_node({.lengths = {20, 100}, .placement = VTR_DFT_IN_PLACE});
    const GuardedArray<Complex<double>> data(2000, {1, 2}), before = data;
    const ShortOfMemory memory;
    EXPECT_EQ(compute(node.get(), Way::forward, {data.data()}), VTR_DFT_OUT_OF_MEMORY);
    EXPECT_TRUE(data == before);
}

TEST(Stack, TheDeepestCallsStayWithin32KiB) {
    if (frames_are_inflated) GTEST_SKIP() << "frames are larger under the sanitizers";
    const auto in_four_steps = [](vtr_dft_node* node) { node->four_step_request = 1; };
    const Case cases[] = {
        {.lengths = {63, 63, 3}, .count = 2},
        {.lengths = {63, 63, 3}, .form = Form::real_interleaved},
        {.lengths = {64, 61}, .form = Form::separate_parts},
        {.lengths = {10, 10, 10}, .form = Form::real_interleaved},
        {.lengths = {1 << 16}, .count = 2, .adjust = in_four_steps},
        {.lengths = {1 << 17}, .count = 2, .adjust = in_four_steps},
    };
    constexpr Index most_reals = 1 << 19;
    std::vector<double> zeros(4 * most_reals);
    const DataPointers data = {&zeros[0], &zeros[most_reals], &zeros[2 * most_reals], &zeros[3 * most_reals]};
    for (const Case& shape : cases) {
        for (const Case& c : variants_of(shape)) {
            const NodeHandle node = committed_node(c);
            const auto transform = [&] { EXPECT_EQ(compute(node.get(), c.way, data), VTR_DFT_SUCCESS); };
            EXPECT_LE(stack_used_by(transform), 32u * 1024) << c;
        }
    }
}

// `work` counts the calls, and the third fails.
vtr_dft_status fail_on_third_line(const void*, void*, const vtr_dft_node*, void* work) {
    return ++*static_cast<int*>(work) == 3 ? 77 : VTR_DFT_SUCCESS;
}

// The short columns also show that a program's line compute is not replaced by the library's own short cut.
TEST(FailingLine, EndsItsBlockAndThePass) {
    const Index one = 1, columns = 50;
    const NodeHandle node = committed_node(
        {.lengths = {columns, 8}, .precision = VTR_DFT_SINGLE_PRECISION, .placement = VTR_DFT_IN_PLACE});
    const GuardedArray<Complex<float>> data(8 * columns, {1, 2}), before = data;
    int calls = 0;
    vtr_dft_status status = VTR_DFT_SUCCESS;
    vtr_dft_c2_r_dft(data.data(), &one, &columns, &columns, fail_on_third_line, node.get(), &status, &calls);
    EXPECT_EQ(status, 77);
    EXPECT_EQ(calls, 3);

    calls = 0;
    EXPECT_EQ(vtr_dft_xcdft2d(data.data(), &one, &columns, fail_on_third_line,
                              node->next_dimension->complex_line.s.forward, node.get(), &calls),
              77);
    EXPECT_TRUE(data == before);
}

TEST(Drivers, RefuseANodeWithoutLineComputes) {
    const NodeHandle cube = committed_node({.lengths = {2, 2, 2}, .placement = VTR_DFT_IN_PLACE});
    Complex<double> data[8] = {};
    EXPECT_EQ(vtr_dft_xzforward(cube.get(), data, 1, nullptr), VTR_DFT_INTERNAL_ERROR);
    EXPECT_EQ(vtr_dft_xzforward(cube.get(), nullptr, 0, nullptr), VTR_DFT_SUCCESS);
}

}  // namespace
}  // namespace vtr::test
