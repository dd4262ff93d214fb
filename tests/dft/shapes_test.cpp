// Whole transforms of every form and shape, through a node's compute functions.
#include "dft/checker.hpp"

namespace vtr::test {
namespace {

using Shapes = std::vector<std::vector<Index>>;

const Shapes lines = {{1},  {2},  {3},  {4},  {7},   {8},   {12},  {16},  {17},
                      {32}, {45}, {63}, {64}, {128}, {202}, {256}, {1024}};
const Shapes planes = {{1, 1}, {1, 6}, {1, 7}, {6, 1},   {7, 1},   {2, 2},   {2, 5},  {3, 4},
                       {4, 3}, {8, 8}, {5, 9}, {16, 32}, {70, 18}, {37, 19}, {4, 130}};
const Shapes volumes = {{1, 1, 1},
                        {2, 2, 2},
                        {5, 5, 5},
                        {8, 8, 8},
                        {10, 10, 10},
                        {1, 4, 3},
                        {4, 1, 3},
                        {3, 4, 1},
                        {6, 5, 18},
                        {18, 17, 4},
                        {4, 3, 2, 5},
                        {3, 1, 1, 4},
                        {2, 3, 1, 2, 3},
                        {4, 2, 2, 1, 3, 2},
                        {3, 2, 2, 2, 1, 2, 2},
                        {4, 2, 1, 2, 2, 3, 2, 2}};

void check_shapes(const Shapes& shapes, std::initializer_list<Index> batch_counts) {
    Random random;
    for (const std::vector<Index>& lengths : shapes) {
        for (const Form form : all_forms) {
            if (is_packed(form) && lengths.size() > 2) continue;
            for (const Case& dense : variants_of({.lengths = lengths, .form = form})) {
                ASSERT_TRUE(computes_right(dense));
                for (const Index count : batch_counts) {
                    if (count > 3 && lengths[0] > 64) continue;
                    Case c = dense;
                    c.count = count;
                    c.scale = -0.3;
                    ASSERT_TRUE(computes_right(c));
                    scatter_layout(c, random);
                    ASSERT_TRUE(computes_right(c));
                }
            }
        }
    }
}

TEST(Shapes, OfRank1) { check_shapes(lines, {1, 3, 37}); }
TEST(Shapes, OfRank2) { check_shapes(planes, {1, 3}); }
TEST(Shapes, OfHigherRanks) { check_shapes(volumes, {1, 2}); }

}  // namespace
}  // namespace vtr::test
