// The transform method above rank 1, on problems so small that the automatic mode takes direct sums.
#include "conv/checker.hpp"
#include "conv/problem.hpp"
#include "support/environment.hpp"

namespace vtr::test {
namespace {

// Describes memory to the library by its lowest address and by the address of index 0 in all
// dimensions. The two differ where a stride is negative: length 5 with stride -2 has its index 0
// at lowest + 8.
template <class T>
conv::Array<T> view_of(const Layout& layout, T* lowest) {
    const int rank = layout.shape.size();
    conv::Array<T> view{.lowest = lowest, .first = lowest, .rank = rank, .lengths = {}, .strides = {}};
    view.first += layout.offset(Numbers(rank, 0));
    std::copy(layout.shape.begin(), layout.shape.end(), view.lengths.begin());
    std::copy(layout.strides.begin(), layout.strides.end(), view.strides.begin());
    return view;
}

template <class P>
class GridTransforms : public Checker<typename P::Data, typename P::Arithmetic> {};
TYPED_TEST_SUITE(GridTransforms, AllPrecisions);

// Hands each problem straight to compute_grid_by_transforms instead of a Task, so that no choice
// of method comes between. Ranks run from 2 to 7.
TYPED_TEST(GridTransforms, OfAnyRankWindowAndLayout) {
    using D = typename TypeParam::Data;
    const std::vector<Numbers> longest_by_rank{{21, 9},         {7, 5, 3},          {4, 3, 3, 2},
                                               {3, 2, 2, 2, 2}, {2, 3, 2, 2, 2, 2}, {2, 2, 2, 2, 2, 2, 2}};
    for (const Numbers& longest : longest_by_rank) {
        for (int round = 0; round < (is_sanitized ? 10 : 60); ++round) {
            const Numbers x_shape = random_shape(this->random, longest);
            const Case c =
                random_case(this->random, VTR_CONV_TRANSFORM, x_shape, random_shape(this->random, longest));
            const TestArray<D> x = this->random_array(c.x), y = this->random_array(c.y);
            TestArray<D> z(c.z);
            // The views point into the test arrays themselves, so the results land in z's own
            // storage and expect_right can also compare the gaps.
            conv::Problem<D> problem{
                .job = c.job == VTR_CONV_CONVOLUTION ? conv::Job::convolution : conv::Job::correlation,
                .x = view_of(c.x, x.storage.data()),
                .y = view_of(c.y, y.storage.data()),
                .z = view_of(c.z, z.storage.data()),
                .windows = {},
            };
            // Output k of dimension d stands at start + k * decimation, the same position that
            // defining_sum computes.
            for (int d = 0; d < c.rank(); ++d) problem.windows[d] = {c.start[d], c.decimation[d]};
            ASSERT_EQ((conv::compute_grid_by_transforms<D, typename TypeParam::Arithmetic>(problem)),
                      VTR_CONV_SUCCESS);
            this->expect_right(c, x, y, z);
        }
    }
}

}  // namespace
}  // namespace vtr::test
