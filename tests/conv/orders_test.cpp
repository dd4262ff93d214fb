// The direct method to the bit: against a model that lists the terms of each output and adds them one at a
// time, and on small examples whose results show their order.
#include <numeric>
#include <optional>

#include "conv/problems.hpp"
#include "support/environment.hpp"

namespace vtr::test {
namespace {

// Holds the inputs as the direct method reads them, and gives one output at a time in the
// arithmetic type. It points to the caller's arrays or to its own copies, so those arrays must
// outlive it, and a copied model would still point into the first one.
template <Element D, Element A>
class Model {
public:
    // Turns the case into a correlation, and packs the inputs that the library packs.
    Model(const Case& c, const TestArray<D>& x, const TestArray<D>& y)
        : c_(c), x_(&x), y_(&y), is_convolution_(c.job == VTR_CONV_CONVOLUTION) {
        // A convolution is the same with its inputs exchanged, so the one with fewer elements
        // becomes x. Equal counts keep their places.
        if (is_convolution_ && count_of(x.shape) > count_of(y.shape)) std::swap(x_, y_);
        const Index nx = count_of(x_->shape), ny = count_of(y_->shape), nz = count_of(c.z.shape);
        if (is_convolution_) {
            // With i' = nx - 1 - i, the index start + k - i in y becomes start - (nx - 1) + k +
            // i'. For an x of length 3, a start of 0 turns into -2.
            for (int d = 0; d < c.rank(); ++d) c_.start[d] -= x_->shape[d] - 1;
            // The lambda still reads the caller's array, because x_ is changed only after emplace
            // has filled the copy. From here on x has unit steps in dimension 0.
            x_ = &x_copy_.emplace(
                dense(x_->shape), [&](const Numbers& i) { return (*x_)[mirrored(i, x_->shape)]; }, 0);
            // The limit itself counts differently for the two jobs. With nx = 4, ny = 20 and nz =
            // 10 both sides are 40: a convolution leaves y in place, a correlation packs both
            // inputs.
            if (nz * nx > 2 * ny) pack_unless_dense(y_, y_copy_);
        } else if (nz * nx >= 2 * ny && nz * ny >= 2 * nx) {
            pack_unless_dense(x_, x_copy_);
            pack_unless_dense(y_, y_copy_);
        }
        // Must follow the packing, which changes the strides that are read here.
        unit_steps_ = x_->strides[0] == 1 && y_->strides[0] == 1;
        zero_step_ = x_->strides[0] == 0 || y_->strides[0] == 0;
    }

    // Along dimension 0 at rank 1, and dimension 1 above it, outputs go in groups of four. A group
    // first sums the stretch of x that all its members use, then each member adds what it has
    // before and after that stretch. An output outside a full group is summed alone.
    A output(const Numbers& k) const {
        const int along = c_.rank() == 1 ? 0 : 1;
        // Output 6 belongs to the group of 4 to 7. If there are only six outputs, 4 and 5 stand
        // alone.
        const int32_t first_of_group = k[along] / 4 * 4;
        const Interval own = overlap(along, k[along]);
        // A later output begins further on in y and so overlaps lower indices of x. The first
        // member therefore has the highest beginning and the last member the lowest end.
        const Interval common{overlap(along, first_of_group).first, overlap(along, first_of_group + 3).end};
        const bool in_group = first_of_group + 4 <= c_.z.shape[along] && common.size() > 0;
        const Interval head{own.first, common.first}, tail{common.end, own.end};

        if (c_.rank() == 1) {
            if (!in_group) return line_sum(row(k, {0}, own));
            Row shared = row(k, {0}, common);
            // The four outputs move through y together, so the address of the last one decides how
            // many terms all of them peel.
            shared.y_offset = row({first_of_group + 3}, {0}, common).y_offset;
            return (add(zero<A>, shared, common_rule()) + line_sum(row(k, {0}, head))) +
                   line_sum(row(k, {0}, tail));
        }

        if (!in_group) return add_slabs(zero<A>, k, own);
        // One running sum passes through the rows of all slabs, term by term. Heads and tails
        // differ: there each slab is summed from zero before it is added.
        A sum = zero<A>;
        for (const std::vector<Row>& slab : slabs(k, common)) {
            for (const Row& terms : slab) sum = add(sum, terms, {});
        }
        return add_slabs(add_slabs(sum, k, head), k, tail);
    }

private:
    static constexpr bool widened = !std::same_as<D, A>;
    static constexpr bool real_single = std::same_as<A, float>;
    static constexpr bool complex_single = std::same_as<A, Complex<float>>;
    static constexpr bool complex_double = std::same_as<A, Complex<double>>;

    struct Row {
        std::vector<A> terms;
        Index x_offset = 0, y_offset = 0;  // of the factors of the first term
    };

    // Terms are peeled until the offset in x, or that in y, is a multiple of its boundary.
    struct Rule {
        // The defaults peel nothing and use a single lane, which means adding the terms one by
        // one.
        Index lanes = 1, step = 1, x_boundary = 1, y_boundary = 1;
    };

    static Numbers mirrored(Numbers index, const Numbers& shape) {
        for (size_t d = 0; d < shape.size(); ++d) index[d] = shape[d] - 1 - index[d];
        return index;
    }

    static void pack_unless_dense(const TestArray<D>*& input, std::optional<TestArray<D>>& copy) {
        Numbers strides = input->strides;
        // Above rank 1 the step in dimension 0 does not count: shape {4, 3} with strides {-1, 4}
        // passes as dense and stays unpacked, and unit_steps_ is then false.
        if (strides.size() > 1) strides[0] = 1;
        if (strides == dense_strides(input->shape)) return;
        input = &copy.emplace(dense(input->shape), [&](const Numbers& i) { return (*input)[i]; }, 0);
    }

    // The index in y that meets index 0 of x. It may be negative or lie past the end of y.
    Index position(int d, Index k) const { return c_.start[d] + k * c_.decimation[d]; }

    Interval overlap(int d, Index k) const {
        // Index i of x meets position + i in y, which must lie inside y. For lengths 3 and 10 and
        // position -1, that leaves i from 1 up to but not including 3.
        return Interval{-position(d, k), y_->shape[d] - position(d, k)}.within({0, x_->shape[d]});
    }

    // The terms of output k that have the indices i in x, with some of them in dimension 0.
    Row row(const Numbers& k, Numbers i, Interval columns) const {
        Row result;
        for (i[0] = columns.first; i[0] < columns.end; ++i[0]) {
            Numbers j = i;
            for (int d = 0; d < c_.rank(); ++d) j[d] += position(d, k[d]);
            if (result.terms.empty()) result = {{}, x_->offset(i), y_->offset(j)};
            // Both factors are converted before they are multiplied, so that the product is
            // rounded in the arithmetic type and not in that of the data.
            result.terms.push_back(narrow<A>(widen((*x_)[i])) * narrow<A>(widen((*y_)[j])));
        }
        return result;
    }

    // One slab for each combination of indices in dimensions 2 and up, and in it one row for each
    // index of dimension 1 in `rows`. At rank 2 the counts are all 1, which gives a single slab.
    std::vector<std::vector<Row>> slabs(const Numbers& k, Interval rows) const {
        std::vector<std::vector<Row>> all;
        Numbers counts(c_.rank(), 1);
        for (int d = 2; d < c_.rank(); ++d) counts[d] = overlap(d, k[d]).size();
        for_each_index(counts, [&](Numbers i) {
            for (int d = 2; d < c_.rank(); ++d) i[d] += overlap(d, k[d]).first;
            std::vector<Row>& slab = all.emplace_back();
            for (i[1] = rows.first; i[1] < rows.end; ++i[1]) slab.push_back(row(k, i, overlap(0, k[0])));
        });
        return all;
    }

    static A add(A sum, const Row& row, Rule rule) {
        const Index n = row.terms.size();
        Index i = 0;
        // With a y_offset of 3 and a y_boundary of 16, 13 terms are added here before the lanes
        // begin. A short row may end before it reaches the boundary.
        for (; i < n &&
               ((row.x_offset + i) % rule.x_boundary != 0 || (row.y_offset + i) % rule.y_boundary != 0);
             ++i)
            sum += row.terms[i];

        std::vector<A> lanes(rule.lanes, zero<A>);
        // The sum so far, peeled terms included, goes on in lane 0.
        lanes[0] = sum;
        for (; i + rule.step <= n; i += rule.step) {
            for (Index t = 0; t < rule.step; ++t) lanes[t % rule.lanes] += row.terms[i + t];
        }
        // Four lanes are joined as (0 + 2) + (1 + 3). A single lane skips the loop.
        for (Index half = rule.lanes / 2; half > 0; half /= 2) {
            for (Index lane = 0; lane < half; ++lane) lanes[lane] += lanes[lane + half];
        }
        // What does not fill a step follows the fold: of 20 terms in steps of 16, the last 4 are
        // added one by one.
        for (; i < n; ++i) lanes[0] += row.terms[i];
        return lanes[0];
    }

    // For the shared stretch at rank 1. Here float has four lanes, double and Complex<float> have
    // two. The mirrored x of a convolution has unit steps whatever the layout of y, hence the
    // boundary in x for that job too.
    Rule common_rule() const {
        if (complex_double || zero_step_) return {};
        if (widened) return {2, 2};
        const Index lanes = real_single ? 4 : 2;
        if (unit_steps_ && c_.decimation[0] == 1)
            return {.lanes = lanes, .step = 4 * lanes, .y_boundary = 4 * lanes};
        if (unit_steps_ || is_convolution_) return {.lanes = lanes, .step = lanes, .x_boundary = lanes};
        return real_single ? Rule{} : Rule{2, 2};
    }

    // For rows summed outside the common stretch. The number of terms matters first: up to four
    // are added singly, except exactly four with unit steps, which go in pairs unless the
    // arithmetic is Complex<double>.
    Rule row_rule(Index n) const {
        if (n <= 4) return n == 4 && unit_steps_ && !complex_double ? Rule{2, 2} : Rule{};
        if (complex_double) return c_.rank() > 1 && !widened ? Rule{2, 2} : Rule{};

        const bool peels_x = is_convolution_ && c_.rank() == 1;
        if (real_single && !unit_steps_ && !peels_x) return {2, 2};
        if (zero_step_) return {};
        Rule rule{4, 8};
        if (real_single) rule = {8, 8};
        if (complex_single) rule = {2, 4};
        // As many elements as fill 16 bytes: 4 of float, 2 of double or Complex<float>. Widened
        // data is not peeled.
        const Index boundary = widened ? 1 : 16 / sizeof(D);
        if (peels_x) rule.x_boundary = boundary;
        if (!peels_x && unit_steps_) rule.y_boundary = boundary;
        return rule;
    }

    // -0 + t is t, so that a short row keeps the sign of its zeros.
    A line_sum(const Row& row) const {
        const std::vector<A>& t = row.terms;
        const Rule rule = row_rule(t.size());
        // Written out because add starts lane 1 at +0: four terms of -0 would then give +0 instead
        // of -0.
        if (t.size() == 4 && rule.lanes == 2) return (t[0] + t[2]) + (t[1] + t[3]);
        return add(t.size() <= 4 ? -zero<A> : zero<A>, row, rule);
    }

    // Within a slab, each row continues the sum of the rows before it. Only the finished slab is
    // added to `sum`, so the rounding differs from one run through all terms.
    A add_slabs(A sum, const Numbers& k, Interval rows) const {
        for (const std::vector<Row>& slab : slabs(k, rows)) {
            A slab_sum = zero<A>;
            for (const Row& terms : slab) slab_sum = add(slab_sum, terms, row_rule(terms.terms.size()));
            sum += slab_sum;
        }
        return sum;
    }

    Case c_;
    const TestArray<D>*x_, *y_;
    std::optional<TestArray<D>> x_copy_, y_copy_;
    bool is_convolution_, unit_steps_, zero_step_;
};

template <class P>
class Orders : public testing::Test {};
TYPED_TEST_SUITE(Orders, AllPrecisions);

TYPED_TEST(Orders, AreThoseOfTheModelAtEveryAddress) {
    using D = typename TypeParam::Data;
    using A = typename TypeParam::Arithmetic;
    Random random;

    // Zeros of both signs in some rounds. In the others large terms that cancel, which let the order show
    // through a rounding to single precision.
    const auto random_array = [&](const Layout& layout, int round, long double large) {
        const auto value_at = [&](const Numbers&) {
            // About a quarter of these elements are 1, and the rest are zeros that take their sign
            // from a random value.
            if (round % 8 == 0) return random.between(0, 3) == 0 ? one<D> : random.value<D>() * RealOf<D>(0);
            // In widened cases x holds only -1, 0 and 1, and about half of y is 0 or 0x1p45 of
            // either sign. Beside 0x1p45 a double moves in steps of 0x1p-7, so small terms lose
            // digits that the float result can show.
            if (std::same_as<D, A> || (large > 1 && random.between(0, 1) == 0)) return random.value<D>();
            return number<D>(random.between(-1, 1) * large, random.between(-1, 1) * large);
        };
        return TestArray<D>(layout, value_at, random.between(0, 63));
    };

    const std::vector<Numbers> longest_shapes{{6},     {20},    {70},       {70},
                                              {30, 6}, {12, 9}, {10, 5, 3}, {5, 4, 2, 2}};
    for (const Numbers& longest : longest_shapes) {
        const int rounds = (longest.size() == 1 ? 800 : 100) / (is_sanitized ? 20 : 1);
        for (int round = 0; round < rounds; ++round) {
            const Numbers x_shape = random_shape(random, longest);
            const Case c = random_case(random, VTR_CONV_DIRECT, x_shape, random_shape(random, longest));
            const TestArray<D> x = random_array(c.x, round, 1), y = random_array(c.y, round, 0x1p45);
            // The gap shifts the arrays against the guard page by up to 63 elements, each
            // independently, so that their alignments vary.
            TestArray<D> z(c.z, random.between(0, 63));
            ASSERT_EQ((Task<D, A>(c).run(x, y, z)), VTR_CONV_SUCCESS) << c;

            const Model<D, A> model(c, x, y);
            TestArray<D> expected(c.z);
            for_each_index(c.z.shape,
                           [&](const Numbers& k) { expected.set(k, narrow<D>(widen(model.output(k)))); });
            // Both arrays began as filler, so this also catches a write into a gap of z.
            ASSERT_TRUE(z.storage == expected.storage) << c;
        }
    }
}

// Correlates real numbers, as elements of any type, and answers the real parts of z's memory.
template <Element D, Element A = D>
std::vector<double> correlate(const Layout& x_layout, const std::vector<double>& x, const Layout& y_layout,
                              const std::vector<double>& y, const Layout& z_layout, const Numbers& start) {
    const auto as_elements = [](const std::vector<double>& reals) {
        std::vector<D> elements;
        for (const double real : reals) elements.push_back(number<D>(real));
        return elements;
    };
    const Case c{VTR_CONV_CORRELATION,    VTR_CONV_DIRECT, x_layout, y_layout, z_layout, start,
                 Numbers(start.size(), 1)};
    std::vector<D> z(z_layout.extent());
    // The converted inputs are temporaries that live until the end of this statement, and so
    // through the whole run.
    EXPECT_EQ((Task<D, A>(c).run(as_elements(x).data(), as_elements(y).data(), z.data())), VTR_CONV_SUCCESS);

    std::vector<double> real_parts;
    for (const D& element : z) real_parts.push_back(real_part(element));
    return real_parts;
}

using Values = std::vector<double>;
const Values ones(64, 1);

// Adding 1 to these changes nothing.
constexpr double big_double = 0x1p53, big_float = 0x1p24;

TEST(WorkedOrders, AtRankOne) {
    // Four terms go in pairs only with unit steps.
    const Values four{big_double, 1, -big_double, 1};
    // In pairs the sum is (big - big) + (1 + 1) = 2. One by one, the first 1 is lost in big, big
    // cancels, and only the last 1 is left.
    EXPECT_EQ(correlate<double>(dense({4}), four, dense({4}), ones, dense({1}), {0}), Values{2});
    EXPECT_EQ((correlate<float, double>(dense({4}), four, {{4}, {-1}}, ones, dense({1}), {0})), Values{1});

    // The head is added after the common stretch.
    EXPECT_EQ(
        correlate<Complex<double>>(dense({3}), {1, 0x1p60, -0x1p60}, dense({10}), ones, dense({4}), {-1}),
        (Values{0, 1, 1, 1}));

    // Terms are peeled by their offset in y.
    const Values nine{0, big_double, 1, 0, 1, 0, 0, 0, 0, 0};
    // The row begins at offset 0, so nothing is peeled. The two ones fall in lanes 1 and 3 and
    // meet as 2 before they join big.
    EXPECT_EQ(
        correlate<double>(dense({9}), ones, dense({9}), {nine.begin() + 1, nine.end()}, dense({1}), {0}),
        Values{big_double + 2});
    // Offset 1 peels big into lane 0. The ones then fall in lanes 0 and 2, and each is lost when
    // added to big on its own.
    EXPECT_EQ(correlate<double>(dense({9}), ones, dense({10}), nine, dense({1}), {1}), Values{big_double});
    // The last of the four outputs begins in y at offset + 3. From 3, 13 terms are peeled one by
    // one and the ones vanish beside big. From 16 nothing is peeled, and lanes 1 to 3 bring 4
    // each, which makes the 12.
    for (const auto& [offset, first_output] : {std::pair{0, big_float}, {13, big_float + 12}}) {
        Values y = ones;
        y[offset] = big_float;
        EXPECT_EQ(correlate<float>(dense({20}), ones, dense({64}), y, dense({4}), {offset}),
                  (Values{first_output, 20, 20, 20}));
    }
}

TEST(WorkedOrders, AboveRankOne) {
    // The common stretch goes one by one, but an output alone has the order of its rows.
    const Values five{big_double, 1, -big_double, 1, 0};
    // Four outputs form a group: big + 1 is big, minus big is 0, and the last 1 remains.
    EXPECT_EQ(correlate<Complex<double>>(dense({5, 1}), five, dense({5, 4}), ones, dense({1, 4}), {0, 0}),
              Values(4, 1));
    // Three outputs form no group, so each row has two lanes: (big - big) + (1 + 1) = 2.
    EXPECT_EQ(correlate<Complex<double>>(dense({5, 1}), five, dense({5, 4}), ones, dense({1, 3}), {0, 0}),
              Values(3, 2));

    // The heads follow the common stretch of all slabs.
    const Values two_slabs{1, big_float, 1, -big_float};
    // Outputs 1 to 3 first add big and -big from the two slabs, then the two ones of their heads.
    EXPECT_EQ(
        correlate<float>(dense({1, 2, 2}), two_slabs, dense({1, 5, 2}), ones, dense({1, 4, 1}), {0, -1, 0}),
        (Values{0, 2, 2, 2}));
    // Summed alone, output 1 has slabs big (its 1 is lost) and 1 - big (exact), which leaves 1.
    EXPECT_EQ(
        correlate<float>(dense({1, 2, 2}), two_slabs, dense({1, 5, 2}), ones, dense({1, 3, 1}), {0, -1, 0}),
        (Values{0, 1, 1}));

    // Of outputs that share an element, a group stores after the groups to its left, and a row after those
    // above.
    Values counting(24);
    std::iota(counting.begin(), counting.end(), 0);
    // Output (k0, k1) is k0 + 2 * k1 and goes to element k0 + k1. Element 1 gets 1 from the first
    // row and then 2 from the second, which stays.
    EXPECT_EQ(correlate<double>(dense({1, 1}), ones, dense({2, 6}), counting, {{2, 3}, {1, 1}}, {0, 0}),
              (Values{0, 2, 4, 5}));
    // The four rows form one group, stored column by column. Column 0 puts 12 in element 3,
    // columns 1 and 2 replace it by 9 and 6, and column 3 leaves 3.
    EXPECT_EQ(correlate<double>(dense({1, 1}), ones, dense({4, 6}), counting, {{4, 4}, {1, 1}}, {0, 0}),
              (Values{0, 1, 2, 3, 7, 11, 15}));
}

}  // namespace
}  // namespace vtr::test
