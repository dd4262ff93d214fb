// Nodes, their methods and the commit; the older descriptor; and what the core library adds.
#include <vtr/core.h>
#include <vtr/service.h>

#include <ctime>

#include "dft/algorithm.hpp"
#include "dft/checker.hpp"
#include "support/environment.hpp"

namespace vtr::test {
namespace {

using Indices = std::vector<Index>;

// The handle owns the node from here on. EXPECT is used because ASSERT returns without a value and
// cannot stand in a function that has a result.
NodeHandle complex_node(const Indices& lengths) {
    vtr_dft_node* node = nullptr;
    EXPECT_EQ(vtr_dft_dfti_create_dcmd(&node, lengths.size(), lengths.data()), VTR_DFT_SUCCESS);
    return NodeHandle(node);
}

vtr_dft_status commit(const NodeHandle& node) { return node->methods->commit(node.get()); }

// Looks at both compute pointers as well as the status, so a node that was reset but kept a
// compute function does not pass.
bool is_uncommitted(const NodeHandle& node) {
    return node->commit_status == VTR_DFT_UNCOMMITTED && !node->forward_compute && !node->backward_compute;
}

Indices input_strides(const NodeHandle& node) {
    Indices strides(node->rank + 1);
    node->methods->get_input_strides(node.get(), strides.data());
    return strides;
}

TEST(Node, CreationRefusesWhatItCannotDescribe) {
    vtr_dft_node* node = nullptr;
    const Index lengths[] = {4, 0};
    EXPECT_EQ(vtr_dft_dfti_create_dc1d(nullptr, 0), VTR_DFT_BAD_VALUE);
    EXPECT_EQ(vtr_dft_dfti_create_sr1d(&node, 0), VTR_DFT_BAD_ARGUMENT);
    EXPECT_EQ(vtr_dft_dfti_create_scmd(&node, 0, lengths), VTR_DFT_BAD_ARGUMENT);
    EXPECT_EQ(vtr_dft_dfti_create_drmd(&node, 2, lengths), VTR_DFT_BAD_ARGUMENT);
    EXPECT_EQ(vtr_dft_dfti_create_node(&node, VTR_DFT_DOUBLE_PRECISION, VTR_DFT_REAL_DOMAIN, 0, lengths),
              VTR_DFT_OUT_OF_MEMORY);
    EXPECT_EQ(node, nullptr);
}

TEST(Node, StridesAndNewScalesUncommit) {
    const NodeHandle node = complex_node({4, 6, 8});
    const vtr_dft_methods& methods = *node->methods;
    EXPECT_TRUE(is_uncommitted(node));
    // Without strides from the caller the dimensions are dense, the first one fastest: offset 0,
    // then 1, then 4, then 4 * 6 = 24.
    EXPECT_EQ(input_strides(node), (Indices{0, 1, 4, 24}));
    EXPECT_GT(node->hooks->cache_size(), 0);

    ASSERT_EQ(commit(node), VTR_DFT_SUCCESS);
    // Offset 5, and rows twice as far apart as needed: 2 * 4 = 8, then 8 * 6 = 48. Setting them
    // must uncommit the node and leave the output strides alone.
    const Indices strides{5, 1, 8, 48};
    methods.set_input_strides(node.get(), strides.data());
    EXPECT_TRUE(is_uncommitted(node));
    EXPECT_EQ(input_strides(node), strides);
    Indices found(4);
    methods.get_output_strides(node.get(), found.data());
    EXPECT_EQ(found, (Indices{0, 1, 4, 24}));
    // Rank 3 writes three lengths, so the last entry still holds the 24 left by the output
    // strides.
    methods.get_lengths(node.get(), found.data());
    EXPECT_EQ(found, (Indices{4, 6, 8, 24}));

    ASSERT_EQ(commit(node), VTR_DFT_SUCCESS);
    double scale = 7;
    EXPECT_EQ(methods.set_scale(node.get(), 2, 6), VTR_DFT_BAD_VALUE);
    EXPECT_EQ(methods.get_scale(node.get(), &scale, 3), VTR_DFT_BAD_VALUE);
    // A new node has scale 1, so this sets the value that is already there and the plan stays. The
    // 0.5 below is a real change and drops it.
    methods.set_scale(node.get(), 1, VTR_DFT_FORWARD);
    EXPECT_EQ(node->commit_status, VTR_DFT_COMMITTED);
    methods.set_scale(node.get(), 0.5, VTR_DFT_BACKWARD);
    EXPECT_TRUE(is_uncommitted(node));
    methods.get_scale(node.get(), &scale, VTR_DFT_BACKWARD);
    EXPECT_EQ(scale, 0.5);
}

TEST(Node, ANameHasTenBytes) {
    const NodeHandle node = complex_node({4});
    char name[] = "............";
    // Twelve bytes are given and ten are kept. Reading twelve back writes those ten alone, so the
    // last two dots stay. No terminator is written: the string ends at the array's own zero.
    node->methods->set_name(node.get(), "abcdefghijkl", 12, ' ');
    node->methods->get_name(node.get(), name, 12);
    EXPECT_STREQ(name, "abcdefghij..");
    // The new name is padded with '-' behind its three bytes. Reading five writes "xyz--"; the
    // "fghij" after it is what the buffer kept from the first read.
    node->methods->set_name(node.get(), "xyz", 3, '-');
    node->methods->get_name(node.get(), name, 5);
    EXPECT_STREQ(name, "xyz--fghij..");
}

void check_a_copy(Way way) {
    Random random;
    Case c{.lengths = {6, 5}, .form = Form::real_packed, .way = way, .count = 2, .scale = 0.25};
    scatter_layout(c, random);
    vtr_dft_node* made = nullptr;
    {
        // The source dies at the end of this block, before the copy is used. Anything the copy had
        // merely borrowed from it would dangle in the checks below.
        const NodeHandle source = committed_node(c);
        ASSERT_EQ(source->methods->copy(source.get(), &made), VTR_DFT_SUCCESS);
    }
    const NodeHandle copy(made);
    // The source was committed, but its plan is not copied: the copy cannot compute until it is
    // committed itself.
    EXPECT_EQ(copy->commit_status, 0);
    EXPECT_EQ(copy->forward_compute, nullptr);
    Index count = 0, input_distance = 0, output_distance = 0;
    copy->methods->get_transform_count(made, &count);
    copy->methods->get_input_distance(made, &input_distance);
    copy->methods->get_output_distance(made, &output_distance);
    const bool forward = way == Way::forward;
    const Side& input = forward ? c.signal : c.spectrum;
    const Side& output = forward ? c.spectrum : c.signal;
    EXPECT_EQ((Indices{count, input_distance, output_distance}),
              (Indices{2, input.distance, output.distance}));
    ASSERT_EQ(commit(copy), VTR_DFT_SUCCESS);
    EXPECT_TRUE(computes_right(c, made));
}

TEST(Node, ACopyOutlivesItsSource) {
    for (const Way way : both_ways) check_a_copy(way);
}

TEST(Commit, SortsComplexDimensionsByExchangeAndDropsThoseOfLength1) {
    const NodeHandle node = complex_node({2, 3, 1, 4});
    // 4 has the smallest stride and changes places with 2, which lands behind 3. That gives 4, 3,
    // 2, where a stable sort would leave 2 before 3, as both have stride 5.
    node->methods->set_input_strides(node.get(), Indices{0, 5, 5, 9, 1}.data());
    ASSERT_EQ(commit(node), VTR_DFT_SUCCESS);
    Indices lengths;
    for (const vtr_dft_node* record = node.get(); record; record = record->next_dimension) {
        lengths.push_back(record->first_length);
        // Only input strides were set, and the output strides follow them. The problem size in a
        // record is that of the whole transform, 2 * 3 * 1 * 4 = 24.
        EXPECT_EQ(record->first_output_stride, record->first_input_stride);
        EXPECT_EQ(record->problem_size, 24);
    }
    EXPECT_EQ(lengths, (Indices{4, 3, 2}));
}

TEST(Commit, LetsLongDenseDimensionsOfRealDataOvertakeWiderOnes) {
    struct Chain {
        Indices lengths, strides, order;
    };
    // The first dimension keeps its place in all four chains. In the first, 20 passes 17, but 5
    // stays last although its stride is the smallest; in the third, 17 with stride 1 does pass 16.
    // Negative strides give the same order, and a length of 1 stays in the chain, unlike with
    // complex data.
    const Chain chains[] = {
        {{2, 17, 20, 5}, {1700, 100, 5, 1}, {2, 20, 17, 5}},
        {{2, 17, 20, 5}, {1700, -100, 5, -1}, {2, 20, 17, 5}},
        {{2, 16, 20, 17}, {5440, 340, 17, 1}, {2, 17, 20, 16}},
        {{2, 17, 1, 20}, {1, 2, 34, 34}, {2, 17, 1, 20}},
    };
    for (const auto& [lengths, strides, order] : chains) {
        const Side side{0, strides};
        const NodeHandle node = committed_node(
            {.lengths = lengths, .form = Form::real_interleaved, .signal = side, .spectrum = side});
        Indices found;
        const vtr_dft_node* before = nullptr;
        for (const vtr_dft_node* record = node.get(); record; record = record->next_dimension) {
            found.push_back(record->first_length);
            EXPECT_EQ(record->previous_dimension, before);
            before = record;
        }
        EXPECT_EQ(found, order);
    }
}

TEST(Commit, WithoutAListDoesNothing) {
    const NodeHandle node = complex_node({8});
    node->algorithm_list = nullptr;
    // Success here does not mean that the node is ready: without a list, neither the status nor a
    // compute function is set.
    EXPECT_EQ(commit(node), VTR_DFT_SUCCESS);
    EXPECT_TRUE(is_uncommitted(node));
}

// Added to the flags the node already has. A line of 63 then goes to the planner, a cube of 10 x
// 10 x 10 still takes its own road, and separate parts in two dimensions are refused.
void withhold(vtr_dft_node* node) { node->flags |= VTR_DFT_PLANNER_ONLY; }

TEST(Commit, RefusesAndLeavesTheNodeUncommitted) {
    // Writes the length into the finished node, so that the commit meets a value such as -8. n is
    // captured by value because the returned lambda outlives this call.
    const auto set_length = [](Index n) {
        return [=](vtr_dft_node* node) { node->user_dimensions.triples[0].length = n; };
    };
    // A negative length is answered as too long. In place, the offsets 3 and 5, or the row strides
    // 8 and 5, are sides that do not go together. The last case is short but asks for 1 << 27 user
    // threads, so it fails for memory and not for length.
    const std::pair<Case, vtr_dft_status> refusals[] = {
        {{.lengths = {8}, .adjust = set_length(-8)}, VTR_DFT_TOO_LONG},
        {{.lengths = {8, 2}, .form = Form::separate_parts, .adjust = set_length(-8)}, VTR_DFT_TOO_LONG},
        {{.lengths = {(Index{1} << 32) + 8}, .form = Form::separate_parts}, VTR_DFT_TOO_LONG},
        {{.lengths = {(1 << 24) + 1}, .form = Form::real_ccs}, VTR_DFT_TOO_LONG},
        {{.lengths = {4, (1 << 24) + 1}}, VTR_DFT_TOO_LONG},
        {{.lengths = {1 << 28, 4}, .precision = VTR_DFT_SINGLE_PRECISION}, VTR_DFT_TOO_LONG},
        {{.lengths = {536870923}}, VTR_DFT_TOO_LONG},  // the first prime beyond the convolution
        {{.lengths = {4, 4, 4}, .form = Form::real_packed}, VTR_DFT_UNSUPPORTED},
        {{.lengths = {8},
          .form = Form::real_ccs,
          .adjust = [](vtr_dft_node* node) { node->packed_format = VTR_DFT_COMPLEX_FORMAT; }},
         VTR_DFT_UNSUPPORTED},
        {{.lengths = {4, 4}, .form = Form::separate_parts, .adjust = withhold}, VTR_DFT_UNSUPPORTED},
        {{.lengths = {4},
          .form = Form::separate_parts,
          .adjust =
              [](vtr_dft_node* node) {
                  withhold(node);
                  node->ordering = VTR_DFT_SCRAMBLED;
              }},
         VTR_DFT_UNSUPPORTED},
        {{.lengths = {8},
          .form = Form::real_interleaved,
          .placement = VTR_DFT_IN_PLACE,
          .signal = {3, {1}},
          .spectrum = {5, {1}}},
         VTR_DFT_BAD_VALUE},
        {{.lengths = {8, 2},
          .form = Form::real_interleaved,
          .placement = VTR_DFT_IN_PLACE,
          .signal = {0, {1, 8}},
          .spectrum = {0, {1, 5}}},
         VTR_DFT_BAD_VALUE},
        {{.lengths = {300}, .adjust = [](vtr_dft_node* node) { node->user_threads = 1 << 27; }},
         VTR_DFT_OUT_OF_MEMORY},
    };
    for (const auto& [c, status] : refusals) {
        const NodeHandle node = make_node(c);
        EXPECT_EQ(commit(node), status) << c;
        EXPECT_TRUE(is_uncommitted(node)) << c;
        // A refusal must not leave a half-built chain of dimensions behind.
        EXPECT_EQ(node->next_dimension, nullptr) << c;
    }
}

// It would take seconds to find the factors of these.
TEST(Commit, RefusesALineThatNoMemoryHoldsAtOnce) {
    // The first is a Mersenne prime, the second is 2 * (2^60 - 93). Trial division up to the root
    // would take about 2^30 steps.
    constexpr Index prime = (Index{1} << 61) - 1, twice_a_prime = (Index{1} << 61) - 186;
    const Case cases[] = {
        {.lengths = {prime}},
        {.lengths = {twice_a_prime},
         .form = Form::real_ccs,
         .adjust = [](vtr_dft_node* node) { node->requested_threads = 4; }},
    };
    for (const Case& c : cases) {
        const NodeHandle node = make_node(c);
        // clock counts processor time, so a wait for other programs does not fail the test. The
        // refusal has to come before any long search for factors.
        const std::clock_t start = std::clock();
        EXPECT_EQ(commit(node), VTR_DFT_TOO_LONG) << c;
        EXPECT_LT(std::clock() - start, CLOCKS_PER_SEC) << c;
    }
}

TEST(Commit, TakesEachRoad) {
    constexpr int32_t single = VTR_DFT_SINGLE_PRECISION;
    const auto four_threads = [](vtr_dft_node* node) { node->requested_threads = 4; };
    const auto scrambled = [](vtr_dft_node* node) { node->ordering = VTR_DFT_SCRAMBLED; };
    const auto pack_format = [](vtr_dft_node* node) { node->packed_format = VTR_DFT_PACK_FORMAT; };
    // For a length of 100 the factor 0.1 is 1 / sqrt(100). Set in both directions it still goes by
    // spec, whereas 0.5 on a length of 64 goes to the planner.
    const auto both_scales_a_tenth = [](vtr_dft_node* node) {
        for (const int32_t which : {VTR_DFT_FORWARD, VTR_DFT_BACKWARD}) {
            node->methods->set_scale(node, 0.1, which);
        }
    };
    // Dense for 4 x 4 x 4. Under 3 x 3 x 3 reals it leaves a gap: a row takes 4 places and three
    // rows take 12, so {1, 4, 12} gets the real cube and {1, 4, 16} the planner.
    const Side shifted_cube{3, {1, 4, 16}};
    // Pairs of entries pin down where a road ends: 128 goes by kernel and 130 to the planner, an
    // edge of 10 is a cube and 11 is not, and with four threads 16384 is a long real line but
    // 16380 is not.
    const std::pair<Case, std::string> roads[] = {
        {{.lengths = {2}}, "short line by kernel"},
        {{.lengths = {128}}, "short line by kernel"},
        {{.lengths = {16}, .precision = single}, "short line by kernel"},
        {{.lengths = {32}, .precision = single}, "short line by spec"},
        {{.lengths = {1}}, "short line by spec"},
        {{.lengths = {100}, .scale = 1.0 / 100}, "short line by spec"},
        {{.lengths = {64}, .way = Way::backward, .scale = 1.0 / 64}, "short line by spec"},
        {{.lengths = {100}, .scale = 0.1, .adjust = both_scales_a_tenth}, "short line by spec"},
        {{.lengths = {100}, .way = Way::backward, .scale = 0.1, .adjust = both_scales_a_tenth},
         "short line by spec"},
        {{.lengths = {64}, .scale = 0.5}, "planner"},
        {{.lengths = {64}, .signal = {1, {1}}}, "planner"},
        {{.lengths = {63}, .adjust = withhold}, "planner"},
        {{.lengths = {130}}, "planner"},
        {{.lengths = {10, 10, 10}, .adjust = withhold}, "complex cube"},
        {{.lengths = {4, 4, 4}, .signal = shifted_cube, .spectrum = {5, {1, 4, 16}}}, "complex cube"},
        {{.lengths = {3, 3, 3}, .signal = {0, {9, 3, 1}}, .spectrum = {0, {9, 3, 1}}}, "complex cube"},
        {{.lengths = {11, 11, 11}}, "planner"},
        {{.lengths = {10, 10, 10}, .form = Form::real_interleaved, .placement = VTR_DFT_IN_PLACE},
         "real cube"},
        {{.lengths = {3, 3, 3},
          .form = Form::real_interleaved,
          .way = Way::backward,
          .signal = shifted_cube,
          .spectrum = {1, {1, 2, 6}}},
         "planner"},
        {{.lengths = {3, 3, 3},
          .form = Form::real_interleaved,
          .way = Way::backward,
          .signal = {3, {1, 4, 12}},
          .spectrum = {1, {1, 2, 6}}},
         "real cube"},
        {{.lengths = {12}, .form = Form::separate_parts, .adjust = scrambled}, "separate parts"},
        {{.lengths = {4, 5, 6}, .form = Form::separate_parts}, "separate parts by dimensions"},
        {{.lengths = {20},
          .form = Form::separate_parts,
          .count = 3,
          .scale = 2,
          .signal = {1, {3}, 1},
          .adjust = withhold},
         "planner"},
        {{.lengths = {20}, .form = Form::separate_parts, .adjust = withhold}, "planner"},
        {{.lengths = {16384}, .form = Form::real_ccs, .adjust = four_threads}, "long real line"},
        {{.lengths = {16384}, .form = Form::real_packed, .adjust = four_threads}, "planner"},
        {{.lengths = {16380}, .form = Form::real_ccs, .adjust = four_threads}, "planner"},
        {{.lengths = {16384}, .form = Form::real_ccs, .scale = 0.5, .adjust = four_threads}, "planner"},
        {{.lengths = {16384}, .form = Form::real_ccs, .signal = {0, {2}}, .adjust = four_threads}, "planner"},
        // An interleaved spectrum has no format.
        {{.lengths = {8, 4}, .form = Form::real_interleaved, .adjust = pack_format}, "planner"},
        {{.lengths = {8, 4}, .form = Form::real_interleaved, .way = Way::backward, .adjust = pack_format},
         "planner"},
    };
    for (const auto& [c, road] : roads) {
        const NodeHandle node = committed_node(c);
        // The name shows which road was taken. The computation below is needed too, since a right
        // choice does not prove a right result.
        EXPECT_EQ(node->algorithm_record->name, road) << c;
        EXPECT_TRUE(computes_right(c, node.get()));
    }
}

TEST(Commit, ARealCubeGoesBothWaysFromEitherStrides) {
    for (const Way committed_for : both_ways) {
        Case c{.lengths = {6, 6, 6},
               .form = Form::real_interleaved,
               .placement = VTR_DFT_IN_PLACE,
               .way = committed_for};
        const NodeHandle node = committed_node(c);
        // The node was committed for the strides of one direction and now computes the other one,
        // without a new commit.
        c.way = committed_for == Way::forward ? Way::backward : Way::forward;
        EXPECT_TRUE(computes_right(c, node.get()));
    }
}

TEST(Commit, AgainChangesTheRoadAndLeaksNothing) {
    // Buffers cached by earlier tests go first. Otherwise they would count as live here, and their
    // later release could hide a leak.
    vtr_serv_freebuffers();
    const int64_t blocks_before = test_allocator.live_blocks;
    {
        Case c{.lengths = {60}};
        const NodeHandle node = committed_node(c);
        // Changes the form both ways and repeats one. With the two counts this makes eight more
        // commits on the same node, whose earlier plans must be freed.
        for (const Form form : {Form::separate_parts, Form::complex, Form::complex, Form::separate_parts}) {
            for (const Index count : {1, 2}) {
                // The checker goes by the case and the commit by the node, so both have to change
                // in step.
                c.form = form;
                c.count = count;
                node->complex_storage = form == Form::complex ? VTR_DFT_INTERLEAVED : VTR_DFT_SEPARATE_PARTS;
                node->methods->set_transform_count(node.get(), count);
                ASSERT_EQ(commit(node), VTR_DFT_SUCCESS);
                EXPECT_TRUE(computes_right(c, node.get()));
            }
        }
    }
    vtr_serv_freebuffers();
    EXPECT_EQ(test_allocator.live_blocks, blocks_before);
}

TEST(Commit, AgainTakesTheNewCountAndStrides) {
    Random random;
    for (const Form form : {Form::complex, Form::real_interleaved}) {
        for (const Indices& lengths : {Indices{130}, {12, 5}}) {
            const Case line_or_plane{.lengths = lengths, .form = form};
            Case batch = line_or_plane;
            batch.count = 3;
            scatter_layout(batch, random);
            const NodeHandle node = make_node(line_or_plane);
            // One node goes from a single transform to a scattered batch of three and back. The
            // last round fails if a count or stride of the batch is left over.
            for (const Case& c : {line_or_plane, batch, line_or_plane}) {
                apply_settings(c, node.get());
                ASSERT_EQ(commit(node), VTR_DFT_SUCCESS);
                EXPECT_TRUE(computes_right(c, node.get()));
            }
        }
    }
}

TEST(Commit, AScrambledSpectrumLeadsBack) {
    constexpr Index n = 6000;
    const NodeHandle node =
        committed_node({.lengths = {n},
                        .placement = VTR_DFT_IN_PLACE,
                        .way = Way::backward,
                        .scale = 1.0 / n,
                        .adjust = [](vtr_dft_node* unordered) { unordered->ordering = VTR_DFT_SCRAMBLED; }});
    // Without this check the round trip below could succeed through an ordered spectrum and prove
    // nothing about the scrambled one.
    EXPECT_NE(node->scrambled_spec.d, nullptr);
    Random random;
    const TestVector<Complex<double>> x(n, 1, [&](Index) { return random.value<Complex<double>>(); });
    const auto y = x;
    // The spectrum passes from one call to the next inside y and is not compared, whatever its
    // order. The backward scale 1 / 6000 undoes the factor n of the round trip.
    for (const Way way : both_ways) ASSERT_EQ(compute(node.get(), way, {y.data()}), VTR_DFT_SUCCESS);
    for (Index j = 0; j < n; ++j) ASSERT_TRUE(is_close(y[j], widen(x[j]), 20));
}

TEST(LegacyDescriptor, ChainsItsDimensions) {
    const Index lengths[] = {4, 6, 8, 2};
    vtr_dft_legacy_descriptor* first = nullptr;
    EXPECT_EQ(vtr_dft_create_descriptor_md(&first, VTR_DFT_DOUBLE_PRECISION, VTR_DFT_REAL_DOMAIN, 4, lengths),
              VTR_DFT_UNSUPPORTED);
    ASSERT_EQ(
        vtr_dft_create_descriptor_md(&first, VTR_DFT_DOUBLE_PRECISION, VTR_DFT_COMPLEX_DOMAIN, 3, lengths),
        VTR_DFT_SUCCESS);
    std::vector<Indices> records;
    for (const vtr_dft_legacy_descriptor* record = first; record; record = record->next) {
        records.push_back(
            {record->input_stride, record->stored_length, record->total_length, record->total_stored_length});
    }
    // The first length is stored as 4 / 2 + 1 = 3. The first record carries the totals, 4 * 6 * 8
    // = 192 and 3 * 6 * 8 = 144. The others carry the product up to their own dimension, so the
    // second has 4 * 6 = 24 and 3 * 6 = 18.
    EXPECT_EQ(records, (std::vector<Indices>{{1, 3, 192, 144}, {4, 6, 24, 18}, {24, 8, 192, 144}}));
    EXPECT_EQ(first->next->previous, first);

    // A new descriptor is in place, with one array. Out of place there are two, and separate parts
    // split these into real and imaginary, which makes four.
    EXPECT_EQ(vtr_dft_determine_nioargs(first), 1);
    first->placement = VTR_DFT_OUT_OF_PLACE;
    EXPECT_EQ(vtr_dft_determine_nioargs(first), 2);
    first->complex_storage = VTR_DFT_SEPARATE_PARTS;
    EXPECT_EQ(vtr_dft_determine_nioargs(first), 4);
    vtr_serv_vtr_free(first);
}

TEST(SmallEntries, FreeAHeldNodeButNotAPlan) {
    const Case c{.lengths = {60}};
    const NodeHandle planned = committed_node(c);
    vtr_dft_free_allocated_buffers(planned.get());
    EXPECT_TRUE(computes_right(c, planned.get()));

    const NodeHandle holder = complex_node({4});
    const int64_t blocks_before = test_allocator.live_blocks;
    // release() gives up the inner node, so the call below has to free it. The blocks were counted
    // before it was made; an equal count afterwards shows that it is gone.
    holder->algorithm_data = complex_node({8}).release();
    EXPECT_EQ(vtr_dft_free_allocated_buffers(holder.get()), VTR_DFT_SUCCESS);
    EXPECT_EQ(holder->algorithm_data, nullptr);
    EXPECT_EQ(test_allocator.live_blocks, blocks_before);
}

TEST(SmallEntries, TheVersionIsCutAndNotTerminated) {
    // The '#' marks show which bytes were written. Length 2 gives "vt" with no zero after it, and
    // no zero appears in the 300 bytes either, so a caller must go by the length.
    std::string text(300, '#');
    vtr_dft_dfti_get_version_string(text.data(), 2);
    EXPECT_EQ(text.substr(0, 4), "vt##");
    vtr_dft_dfti_get_version_string(text.data(), text.size());
    EXPECT_EQ(text.substr(0, 4), "vtr ");
    EXPECT_EQ(text.find('\0'), std::string::npos);
}

TEST(Core, LoadsItsFunctionsByName) {
    EXPECT_EQ(vtr_serv_load_thread_fun("vtr_dft_bless_node_omp"),
              reinterpret_cast<void*>(vtr_dft_bless_node_omp));
    // A name that this loader does not hand out gives null.
    EXPECT_EQ(vtr_serv_load_thread_fun("vtr_serv_lock"), nullptr);
}

// Every compute function of the core is reached, and calls the driver of its letters.
TEST(Core, ComputesOnTheCallingThread) {
    for (const Form form : all_forms) {
        const Case batch{.lengths = {20, 3}, .form = form, .count = 2, .adjust = [](vtr_dft_node* node) {
                             node->requested_threads = 3;
                         }};
        for (const Case& c : variants_of(batch)) EXPECT_TRUE(computes_right(c));
    }
}

}  // namespace
}  // namespace vtr::test
