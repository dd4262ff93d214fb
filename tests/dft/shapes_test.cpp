// Whole transforms of every form and shape, through a node's compute functions.
#include "dft/checker.hpp"

namespace vtr::test {
namespace {

using Shapes = std::vector<std::vector<Index>>;

// Powers of two and composites stand beside primes such as 7 and 17, and 202 = 2 * 101 has a large
// prime factor.
const Shapes lines = {{1},  {2},  {3},  {4},  {7},   {8},   {12},  {16},  {17},
                      {32}, {45}, {63}, {64}, {128}, {202}, {256}, {1024}};
const Shapes planes = {{1, 1}, {1, 6}, {1, 7}, {6, 1},   {7, 1},   {2, 2},   {2, 5},  {3, 4},
                       {4, 3}, {8, 8}, {5, 9}, {16, 32}, {70, 18}, {37, 19}, {4, 130}};
// Ranks 3 to 8, with lengths of 1 at the front, in the middle and at the end.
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
            // Packed formats end at rank 2; a commit of rank 3 is refused as unsupported.
            if (is_packed(form) && lengths.size() > 2) continue;
            for (const Case& dense : variants_of({.lengths = lengths, .form = form})) {
                ASSERT_TRUE(computes_right(dense));
                for (const Index count : batch_counts) {
                    // Keeps the batches of 37 to first lengths up to 64. The other counts are at
                    // most 3 and pass.
                    if (count > 3 && lengths[0] > 64) continue;
                    Case c = dense;
                    c.count = count;
                    // A scale that is left out, loses its sign or is applied twice shows at once:
                    // twice would give 0.09.
                    c.scale = -0.3;
                    ASSERT_TRUE(computes_right(c));
                    // Comes after the count is set, because the layout has to hold the whole
                    // batch. It changes c, which is why c is a fresh copy of the dense case for
                    // each count.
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

// In place, the two sides may lie in any way that the commit accepts: here they overlap without being the
// same bytes.
TEST(Shapes, InPlaceWithSidesThatDoNotMatch) {
    // Take the batch with distances 8 and 5. Forward, the spectrum of transform 3 fills the
    // complex places 15 to 19, which are the reals 30 to 39, and so covers the input of transform
    // 4 at 32 to 39. That input must be read before it is overwritten.
    const Case cases[] = {
        {.lengths = {32}, .signal = {3, {1}}, .spectrum = {6, {1}}},
        {.lengths = {45}, .signal = {3, {1}}, .spectrum = {6, {1}}},
        {.lengths = {100}, .signal = {3, {1}}, .spectrum = {6, {1}}},
        {.lengths = {8}, .count = 20, .signal = {0, {1}, 8}, .spectrum = {0, {1}, 5}},
        {.lengths = {8}, .count = 20, .signal = {0, {20}, 1}, .spectrum = {0, {20}, 1}},
        {.lengths = {6, 5}, .signal = {0, {1, 6}}, .spectrum = {0, {1, 12}}},
    };
    for (Case c : cases) {
        c.form = Form::real_interleaved;
        for (const Case& variant : variants_of(c)) EXPECT_TRUE(computes_right(variant));
    }
}

TEST(Shapes, OutOfPlaceTheInputsOfABatchMayOverlap) {
    using Z = Complex<double>;
    // With stride 1 the inputs start 5 apart and are 12 long, so neighbours share 7 points. The
    // outputs lie n apart and do not overlap.
    constexpr Index n = 12, distance = 5, count = 20;
    Random random;
    const NodeHandle single = committed_node({.lengths = {n}});
    for (const Index stride : {1, 3, 7}) {
        const NodeHandle batch = committed_node(
            {.lengths = {n}, .count = count, .signal = {0, {stride}, distance}, .spectrum = {0, {1}, n}});
        // Reaches exactly to the last point of the last transform: 11 + 19 * 5 + 1 = 107 elements
        // for stride 1.
        const TestVector<Z> x((n - 1) * stride + (count - 1) * distance + 1, 1,
                              [&](Index) { return random.value<Z>(); });
        const TestVector<Z> spectra(n * count, 1, [](Index) { return Z{}; });
        ASSERT_EQ(compute(batch.get(), Way::forward, {x.data(), spectra.data()}), VTR_DFT_SUCCESS);
        for (Index t = 0; t < count; ++t) {
            // Gathers the input of transform t into a dense line, whose single transform is the
            // reference for that part of the batch.
            const TestVector<Z> window(n, 1, [&](Index j) { return x[t * distance + j * stride]; });
            const TestVector<Z> spectrum(n, 1, [](Index) { return Z{}; });
            compute(single.get(), Way::forward, {window.data(), spectrum.data()});
            for (Index k = 0; k < n; ++k) {
                EXPECT_TRUE(is_close(spectra[t * n + k], widen(spectrum[k]), 10)) << stride << " " << t;
            }
        }
    }
}

// Aligned data may take other kernels than the rest.
TEST(Shapes, ALineGivesTheSameBitsAtEveryAddress) {
    using Z = Complex<double>;
    Random random;
    for (Index n = 1; n <= 130; ++n) {
        const NodeHandle node = committed_node({.lengths = {n}, .placement = VTR_DFT_IN_PLACE, .scale = 0.3});
        const TestVector<Z> aligned(n, 1, [&](Index) { return random.value<Z>(); });
        // The same values, but 8 bytes further on, which is half a complex number.
        const TestVector<Z> shifted(n, 1, [&](Index j) { return aligned[j]; }, sizeof(double));
        for (const Way way : both_ways) {
            ASSERT_EQ(compute(node.get(), way, {aligned.data()}), VTR_DFT_SUCCESS);
            ASSERT_EQ(compute(node.get(), way, {shifted.data()}), VTR_DFT_SUCCESS);
            // Compared for equality, with no tolerance. Both arrays go through the two directions
            // in step, so a different rounding in the first call is carried into the second.
            EXPECT_TRUE(aligned.storage == shifted.storage) << n;
        }
    }
}

TEST(Shapes, ABatchOfLinesInFourSteps) {
    constexpr Index n = 1 << 16;
    // Offsets and distances differ between the sides: 3 unused elements between the signals, 8
    // between the spectra.
    EXPECT_TRUE(computes_right({.lengths = {n},
                                .count = 2,
                                .scale = -0.3,
                                .signal = {1, {1}, n + 3},
                                .spectrum = {2, {1}, n + 8},
                                .adjust = [](vtr_dft_node* node) { node->four_step_request = 1; }}));
}

// The exported drivers of one plane, which take the strides as arguments.
TEST(Shapes, ThroughThePlaneDrivers) {
    using PlaneDriver = decltype(&vtr_dft_xdzdft2d);
    constexpr PlaneDriver packed[2][2] = {{vtr_dft_xscdft2d, vtr_dft_xcsdft2d},
                                          {vtr_dft_xdzdft2d, vtr_dft_xzddft2d}};
    constexpr PlaneDriver interleaved[2][2] = {{vtr_dft_xsccdft2d, vtr_dft_xccsdft2d},
                                               {vtr_dft_xdzzdft2d, vtr_dft_xzzddft2d}};
    for (const Form form : {Form::real_ccs, Form::real_interleaved}) {
        for (const Case& c : variants_of({.lengths = {10, 7}, .form = form})) {
            const NodeHandle node = committed_node(c);
            const auto& drivers = is_packed(form) ? packed : interleaved;
            // The comparisons give 0 or 1 as indices: row 1 is double precision, column 1 is
            // backward.
            const PlaneDriver driver =
                drivers[c.precision == VTR_DFT_DOUBLE_PRECISION][c.way == Way::backward];
            const bool in_place = c.placement == VTR_DFT_IN_PLACE;
            // The drivers take strides by address, so the 1 needs a variable.
            const Index unit = 1;
            const Index is1 = node->next_dimension->first_input_stride;
            // In place and packed, both sides are the same reals, so the input stride serves for
            // both. An interleaved spectrum counts its stride in complex elements and keeps its
            // own.
            const Index os1 = in_place && is_packed(form) ? is1 : node->next_dimension->first_output_stride;
            EXPECT_TRUE(computes_right(c, [&](const DataPointers& data) {
                return driver(data[0], data[in_place ? 0 : 1], &unit, &is1, &unit, &os1, node.get(),
                              node->workspace);
            }));
        }
    }
}

TEST(Shapes, ThroughTheComplexPlaneDrivers) {
    const Side plane{0, {2, 25}};
    for (const Case& c : variants_of({.lengths = {10, 7}, .signal = plane, .spectrum = plane})) {
        // These drivers take a single data pointer, so the variants out of place do not apply.
        if (c.placement != VTR_DFT_IN_PLACE) continue;
        const NodeHandle node = committed_node(c);
        const bool in_double = c.precision == VTR_DFT_DOUBLE_PRECISION;
        const auto driver = in_double ? vtr_dft_xzdft2d : vtr_dft_xcdft2d;
        const auto line_of = [&](const vtr_dft_node* record) {
            // Bindings go by the order of the members, not by their names: backward comes first.
            // Swapped names would still compile and compute the wrong direction.
            const auto [backward, forward] = in_double ? record->complex_line.d : record->complex_line.s;
            return c.way == Way::forward ? forward : backward;
        };
        EXPECT_TRUE(computes_right(c, [&](const DataPointers& data) {
            return driver(data[0], &plane.strides[0], &plane.strides[1], line_of(node.get()),
                          line_of(node->next_dimension), node.get(), node->workspace);
        }));
    }
}

}  // namespace
}  // namespace vtr::test
