// Which line computes the planner chooses, and the plans of very long lines on short ones.
#include "dft/plans.hpp"

#include "dft/four_step.hpp"
#include "dft/kernels.hpp"
#include "support/environment.hpp"
#include "support/fourier.hpp"

namespace vtr::test {
namespace {

using namespace dft;
using fft::Data;

constexpr double scales[] = {0.3, -2};

template <RealElement R>
OwnedNode planned(int32_t domain, std::vector<Index> lengths, int32_t placement = VTR_DFT_IN_PLACE,
                  int32_t user_threads = 1) {
    constexpr bool in_double = std::same_as<R, double>;
    const auto create_complex = in_double ? vtr_dft_dfti_create_dcmd : vtr_dft_dfti_create_scmd;
    const auto create_real = in_double ? vtr_dft_dfti_create_drmd : vtr_dft_dfti_create_srmd;
    Node* node = nullptr;
    (domain == VTR_DFT_COMPLEX_DOMAIN ? create_complex : create_real)(&node, lengths.size(), lengths.data());
    node->placement = placement;
    node->user_threads = user_threads;
    node->methods->set_scale(node, scales[0], VTR_DFT_FORWARD);
    node->methods->set_scale(node, scales[1], VTR_DFT_BACKWARD);
    EXPECT_EQ(node->methods->commit(node), VTR_DFT_SUCCESS);
    return OwnedNode(node);
}

TEST(Planner, ChoosesBetweenKernelsAndSpecs) {
    constexpr int32_t complex = VTR_DFT_COMPLEX_DOMAIN, real = VTR_DFT_REAL_DOMAIN;
    constexpr LineCompute general_z = GeneralPlan<double, Data::complex>::forward;
    constexpr LineCompute general_c = GeneralPlan<float, Data::complex>::forward;
    constexpr LineCompute general_d = GeneralPlan<double, Data::real>::forward;

    EXPECT_EQ(planned<double>(complex, {1024})->complex_line.d.forward, dft_z_pow2_table[0][10]);
    EXPECT_EQ(planned<double>(complex, {1024}, VTR_DFT_IN_PLACE, 2)->complex_line.d.forward, general_z);
    EXPECT_EQ(planned<double>(complex, {2048})->complex_line.d.forward, general_z);
    EXPECT_EQ(planned<double>(complex, {63})->complex_line.d.backward, dft_z_direct_table[1][63]);
    EXPECT_EQ(planned<double>(complex, {65})->complex_line.d.forward, general_z);
    EXPECT_EQ(planned<float>(complex, {4})->complex_line.s.forward, dft_c_pow2_table[0][2]);
    EXPECT_EQ(planned<float>(complex, {8})->complex_line.s.forward, general_c);
    EXPECT_EQ(planned<double>(real, {32})->line.d.backward, dft_d_pow2_table[1][5]);
    EXPECT_EQ(planned<double>(real, {64})->line.d.forward, general_d);

    const OwnedNode plane = planned<double>(complex, {512, 512});
    EXPECT_EQ(plane->plan_flag, 0);
    EXPECT_EQ(plane->next_dimension->plan_flag, 1);
    EXPECT_EQ(planned<double>(real, {8, 8}, VTR_DFT_OUT_OF_PLACE)->next_dimension->compact_input, 1);
}

TEST(Planner, SplitsALineBeyondTheLimits) {
    struct Split {
        Index n, m, row_stride;
    };
    for (const Split split :
         {Split{1 << 27, 8192, 16388}, {3 << 24, 6144, 8196}, {100'000'000, 10000, 10000}}) {
        const OwnedNode node = planned<double>(VTR_DFT_COMPLEX_DOMAIN, {split.n});
        ASSERT_NE(node->four_step_data, nullptr);
        EXPECT_EQ(node->four_step_data->m, split.m);
        EXPECT_EQ(node->four_step_data->row_stride, split.row_stride);
    }
    EXPECT_EQ(make_four_step_plan<double>(planned<double>(VTR_DFT_COMPLEX_DOMAIN, {101}).get()),
              VTR_DFT_NO_SPLIT);
}

// A prime beyond the limits takes gigabytes, so its plan is only started here. No other plan would ask for
// memory: this prime, the last below 2^29, is too long for them all.
TEST(Planner, ConvolvesAPrimeBeyondTheLimits) {
    for (const auto create : {vtr_dft_dfti_create_sc1d, vtr_dft_dfti_create_dc1d}) {
        Node* made = nullptr;
        create(&made, 536870909);
        const OwnedNode node(made);
        const ShortOfMemory memory(1);
        EXPECT_EQ(node->methods->commit(made), VTR_DFT_OUT_OF_MEMORY);
        EXPECT_TRUE(memory.refused_any());
    }
}

template <RealElement R>
void check_lines(const Node* node) {
    using C = Complex<R>;
    const Index n = node->first_length;
    Random random;
    const TestVector<C> x(n, 1, [&](Index) { return random.value<C>(); });
    for (const Direction direction : {Direction::forward, Direction::backward}) {
        const LineCompute line = in_direction<R>(node->complex_line, direction);
        const TestVector<C> y(n, 1, [](Index) { return poison<C>; });
        const TestVector<C> in_place = x;
        ASSERT_EQ(line(x.data(), y.data(), node, nullptr), VTR_DFT_SUCCESS);
        ASSERT_EQ(line(in_place.data(), in_place.data(), node, nullptr), VTR_DFT_SUCCESS);
        const Fourier fourier(n, direction == Direction::forward ? -1 : 1);
        for (const TestVector<C>* result : {&y, &in_place}) {
            EXPECT_TRUE(fourier.matches<C>([&](Index j) { return widen(x[j]); },
                                           [&](Index k) { return (*result)[k]; }, scales[int(direction)]));
        }
        const ShortOfMemory memory;
        const Status status = line(x.data(), y.data(), node, nullptr);
        EXPECT_EQ(status, memory.refused_any() ? VTR_DFT_OUT_OF_MEMORY : VTR_DFT_SUCCESS);
    }
}

template <class R>
struct LongLinePlans : testing::Test {};
TYPED_TEST_SUITE(LongLinePlans, RealTypes);

TYPED_TEST(LongLinePlans, Bluestein) {
    for (const Index n : {3, 12, 127, 1000}) {
        const OwnedNode node = planned<TypeParam>(VTR_DFT_COMPLEX_DOMAIN, {n});
        ASSERT_EQ(make_bluestein_plan<TypeParam>(node.get()), VTR_DFT_SUCCESS);
        check_lines<TypeParam>(node.get());
    }
}

TYPED_TEST(LongLinePlans, FourStepsInEveryLayout) {
    for (const Index n : {4, 35, 2 * 61, 128, 2100, 1 << 13}) {
        for (const int32_t layout : {0, 1, -1}) {
            const OwnedNode node = planned<TypeParam>(VTR_DFT_COMPLEX_DOMAIN, {n});
            node->four_step_request = layout;
            ASSERT_EQ(make_four_step_plan<TypeParam>(node.get()), VTR_DFT_SUCCESS);
            install_four_step_lines<TypeParam>(node.get());
            check_lines<TypeParam>(node.get());
        }
    }
}

}  // namespace
}  // namespace vtr::test
