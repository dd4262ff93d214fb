// Rectangles and boxes. The check of a solution is the difference scheme itself, written out node by node.
#include <optional>

#include "pde/problems.hpp"

namespace vtr::test {
namespace {

template <class R>
class Cartesian : public testing::Test {};
TYPED_TEST_SUITE(Cartesian, RealTypes);

// body(description) for every choice of boundary conditions.
void for_all_sides(Description description, auto body) {
    const int side_count = description.shape == Shape::box ? 6 : 4;
    // Bit `side` of the mask sets the condition on that side, which makes 16 choices for a
    // rectangle and 64 for a box. Mask 5 is binary 0101 and gives "NDND": Neumann at the lower
    // ends of x and y.
    for (int mask = 0; mask < 1 << side_count; ++mask) {
        for (int side = 0; side < side_count; ++side) description.sides[side] = mask >> side & 1 ? 'N' : 'D';
        SCOPED_TRACE(description);
        body(description);
        // An ASSERT in the body leaves just the body, so the loop has to look for the failure
        // itself. Without this the other choices would still run and bury the first report.
        if (testing::Test::HasFailure()) return;
    }
}

template <RealElement R>
void fill_at_random(TestProblem<R>& problem, Random& random) {
    problem.set_f([&](Point) { return random.value<R>(); });
    for (GuardedArray<R>& values : problem.boundary) {
        for (Index i = 0; i < values.size(); ++i) values.set(i, random.value<R>());
    }
}

// The value of the last Dirichlet side that the node lies on.
template <RealElement R>
std::optional<R> given_value(const TestProblem<R>& problem, Node node) {
    // Counting down makes the first match the side with the highest number. At the corner (0, 0)
    // of a rectangle side 2 decides if sides 0 and 2 are both Dirichlet, and side 0 if side 2 is
    // Neumann.
    for (int side = 2 * problem.axes - 1; side >= 0; --side) {
        if (problem.is_on_side(side, node) && !problem.is_neumann(side)) {
            return problem.boundary[side][problem.place_on_side(side / 2, node)];
        }
    }
    return std::nullopt;
}

// The outward derivative as the scheme uses it, with a mean at the ends of the side.
template <RealElement R>
long double derivative_at(const TestProblem<R>& problem, int side, Node node) {
    const int axis = side / 2;
    // The mean runs along the other axis of a rectangle, and along z in a box. On the z sides of a
    // box `along` equals the axis, so the partner stays the node itself.
    const int along = problem.axes == 2 ? 1 - axis : 2;
    Node partner = node;
    // With 4 at the end and 6 next to it, the end counts as 5. Away from the ends the two halves
    // add up to the node's own value.
    if (along != axis && node[along] == 0) partner[along] = 1;
    if (along != axis && node[along] == problem.n[along]) partner[along] = node[along] - 1;
    const GuardedArray<R>& values = problem.boundary[side];
    return 0.5L * values[problem.place_on_side(axis, node)] +
           0.5L * values[problem.place_on_side(axis, partner)];
}

// -Laplace(u) + q u at a node whose value is not given.
template <RealElement R>
long double left_side_at(const TestProblem<R>& problem, Node node) {
    const auto u = [&](int axis, Index offset) -> long double {
        Node neighbour = node;
        neighbour[axis] += offset;
        return problem.f[problem.place_of(neighbour)];
    };
    long double sum = problem.description.q * u(0, 0);
    for (int side = 0; side < 2 * problem.axes; ++side) {
        const int axis = side / 2;
        const Index outward = side % 2 == 0 ? -1 : 1;
        const long double h = problem.step(axis);
        // Beyond a side there is no node, so the central difference (outer - inner) / 2h =
        // derivative supplies its value: with h = 0.5, an inner value of 3 and a derivative of 2
        // it is 5. This reads the boundary values as derivatives, so nodes on a Dirichlet side
        // must be sorted out before the call.
        const long double neighbour = problem.is_on_side(side, node)
                                          ? u(axis, -outward) + 2 * h * derivative_at(problem, side, node)
                                          : u(axis, outward);
        sum += (u(axis, 0) - neighbour) / (h * h);
    }
    return sum;
}

// A singular problem may miss f by a constant, and has the mean 0.
template <RealElement R>
void expect_scheme_holds(const TestProblem<R>& problem, const GuardedArray<R>& f) {
    bool is_singular = problem.description.q == 0;
    for (int side = 0; side < 2 * problem.axes; ++side) is_singular &= problem.is_neumann(side);
    long double largest = 1, sum = 0, diagonal = 0;
    for (Index place = 0; place < f.size(); ++place) {
        largest = std::max<long double>(largest, std::abs(problem.f[place]));
        sum += problem.f[place];
    }
    // A rounding error in u reaches the left side multiplied by about the diagonal of the matrix,
    // so the bound for u is multiplied by it too. Steps of 0.5 and 0.25 give 8 + 32 = 40.
    for (int axis = 0; axis < problem.axes; ++axis) diagonal += 2 / std::pow(problem.step(axis), 2);
    const long double allowed = (30 + problem.n[0] + problem.n[1]) * epsilon<R> * largest;

    // The gap is read off at node 0 and must be the same at the others. A singular problem has no
    // Dirichlet side, so f[0] is a proper right-hand side and not one of the NaN from
    // check_scheme.
    const long double constant = is_singular ? left_side_at(problem, {0, 0, 0}) - f[0] : 0;
    for (Index place = 0; place < f.size(); ++place) {
        const Node node = problem.node_at(place);
        if (const std::optional<R> given = given_value(problem, node)) {
            ASSERT_EQ(problem.f[place], *given) << "at " << place;
        } else {
            ASSERT_NEAR(left_side_at(problem, node) - constant, f[place], allowed * diagonal)
                << "at " << place;
        }
    }
    if (is_singular) {
        EXPECT_NEAR(sum / f.size(), 0, allowed);
    }
}

// Solves for two right-hand sides, which hold NaN wherever the solution is given.
template <RealElement R>
void check_scheme(const Description& description) {
    Random random;
    TestProblem<R> problem(description);
    problem.reals.set(VTR_PDE_TOLERANCE, 1e-10);
    // The second round builds on the set-up of the first, so the order matters. Its new random
    // values would expose anything left over from the earlier solution.
    for (const Index request : {0, int(VTR_PDE_SKIP_SETUP)}) {
        fill_at_random(problem, random);
        for (Index place = 0; place < problem.node_count(); ++place) {
            if (given_value(problem, problem.node_at(place))) problem.f.set(place, poison<R>);
        }
        // The solver works in place: problem.f goes in as the right-hand side and comes out as the
        // solution. The check needs both, so the copy is made after the NaN are set and before
        // commit.
        const GuardedArray<R> f = problem.f;
        ASSERT_EQ(problem.commit(request), 0);
        ASSERT_EQ(problem.solve(), 0);
        expect_scheme_holds(problem, f);
    }
    EXPECT_EQ(problem.free(), 0);
}

TYPED_TEST(Cartesian, RectanglesSatisfyTheScheme) {
    // One interval will do along y but not along x, where commit fails, as a case in
    // messages_test.cpp shows. Seven grids, two values of q and 16 choices of sides make 224
    // problems for a type.
    for (const Node n : {Node{2, 1}, {3, 1}, {2, 2}, {5, 3}, {8, 8}, {21, 10}, {150, 7}}) {
        for (const double q : {0.0, 2.5}) {
            for_all_sides({.shape = Shape::rectangle, .intervals = n, .q = q}, check_scheme<TypeParam>);
        }
    }
}

TYPED_TEST(Cartesian, BoxesSatisfyTheScheme) {
    for (const Node n : {Node{2, 2, 1}, {3, 2, 2}, {4, 5, 3}, {19, 8, 2}}) {
        for (const double q : {0.0, 2.5}) {
            for_all_sides({.shape = Shape::box, .intervals = n, .q = q}, check_scheme<TypeParam>);
        }
    }
}

// The lowest frequency along an axis of length 1, and its mode, which is constant along the other axes.
template <RealElement R>
double lowest_frequency(const TestProblem<R>& problem, int axis) {
    // Equal conditions at both ends fit half a wave, different ones a quarter. Between two Neumann
    // ends the constant mode is passed over, and pi belongs to cos(pi x).
    return problem.is_neumann(2 * axis) == problem.is_neumann(2 * axis + 1) ? pi : pi / 2;
}
template <RealElement R>
double lowest_mode(const TestProblem<R>& problem, int axis, Point p) {
    const double angle = lowest_frequency(problem, axis) * p[axis];
    return problem.is_neumann(2 * axis) ? std::cos(angle) : std::sin(angle);
}

// Solves for `factor` times that mode, and wants the mode itself.
template <RealElement R>
void expect_lowest_mode(TestProblem<R>& problem, int axis, double factor, auto change_after_commit) {
    for (GuardedArray<R>& values : problem.boundary) {
        for (Index i = 0; i < values.size(); ++i) values.set(i, 0);
    }
    problem.set_f([&](Point p) { return factor * lowest_mode(problem, axis, p); });
    ASSERT_EQ(problem.commit(), 0);
    // The hook stands here because commit fills the tables and solve reads them. A change made
    // earlier would be overwritten.
    change_after_commit();
    ASSERT_EQ(problem.solve(), 0);
    for (Index place = 0; place < problem.node_count(); ++place) {
        ASSERT_NEAR(problem.f[place], lowest_mode(problem, axis, problem.point_at(place)), 1e-5);
    }
}

// Where all axes but one are short, the eigenvalues along that one vanish next to the 2 of the last axis.
TYPED_TEST(Cartesian, ThinDomainsKeepTheirLowModes) {
    using R = TypeParam;
    const auto check = [](Shape shape, int long_axis, const char* ends, double thickness, double q) {
        Description description{.shape = shape, .sides = "NNNNNN", .q = q, .start = {}};
        description.sides.replace(2 * long_axis, 2, ends);
        description.end = {thickness, thickness, thickness};
        description.end[long_axis] = 1;
        SCOPED_TRACE(testing::Message() << description << ", thickness " << thickness);
        TestProblem<R> problem(description);
        const double h = problem.step(long_axis);
        // This is the frequency as the difference scheme sees it. For pi and h = 0.25 it is 8
        // sin(pi / 8) = 3.06, with the square 9.37 where the exact one is 9.87. The exact value
        // would spoil the result by about five per cent.
        const double root = 2 / h * std::sin(lowest_frequency(problem, long_axis) * h / 2);
        expect_lowest_mode(problem, long_axis, root * root + q, [] {});
    };
    for (const char* ends : {"DD", "DN", "ND", "NN"}) {
        // With a last step of 1e-8, an eigenvalue of 10 is 1e-15 in units of that step. Added to 2
        // it disappears in float and keeps about two units in the last place in double.
        for (const double thickness : {5e-3, 1e-7}) {
            for (const double q : {0.0, 2.5}) {
                check(Shape::rectangle, 0, ends, thickness, q);
                check(Shape::box, 0, ends, thickness, q);
                check(Shape::box, 1, ends, thickness, q);
            }
        }
    }
}

// An entry of a table holds the eigenvalue in units of the last step, plus a share of the 2 of the last axis.
TYPED_TEST(Cartesian, AnEigenvalueThatTheCallerChangesCounts) {
    using R = TypeParam;
    // A power of two times epsilon, so that share + eigenvalue is exact in R and nothing is lost
    // when the share is taken off again.
    const double eigenvalue = 1024 * epsilon<R>;
    for (const Shape shape : {Shape::rectangle, Shape::box}) {
        TestProblem<R> problem(
            {.shape = shape, .sides = "DDNNNN", .q = 0, .start = {}, .end = {1, 1e-3, 1e-3}});
        const R share = shape == Shape::box ? 1 : 2;
        const double h = problem.step(problem.axes - 1);
        expect_lowest_mode(problem, 0, eigenvalue / (h * h), [&] {
            // The integer entry says where the table for x starts in `reals`, and its first number
            // belongs to the lowest mode. As f is scaled for the new eigenvalue, a solver that
            // used the old one would not return the mode.
            problem.reals.set(problem.integers[VTR_PDE_POSITIONS], share + R(eigenvalue));
        });
    }
}

// The scheme has no error for u = x^2 + 2 y^2 + 3 z^2, so this also proves the signs of the derivatives.
TYPED_TEST(Cartesian, SumsOfSquaresAreSolvedExactly) {
    using R = TypeParam;
    const auto u = [](Point p) { return p[0] * p[0] + 2 * p[1] * p[1] + 3 * p[2] * p[2]; };
    const auto check = [&](const Description& description) {
        TestProblem<R> problem(description);
        // -Laplace(u) is -(2 + 4) = -6 in a rectangle and -(2 + 4 + 6) = -12 in a box.
        problem.set_f([&](Point p) { return description.q * u(p) - (problem.axes == 2 ? 6 : 12); });
        for (Index place = 0; place < problem.node_count(); ++place) {
            const Node node = problem.node_at(place);
            const Point p = problem.point_at(place);
            for (int side = 0; side < 2 * problem.axes; ++side) {
                if (!problem.is_on_side(side, node)) continue;
                const int axis = side / 2;
                // At y = 1 this is 4 on an upper side and -4 on a lower one, because the
                // derivative points outward. It does not vary along a side, so the mean at the
                // ends changes nothing.
                const double derivative = (side % 2 == 0 ? -2 : 2) * (axis + 1) * p[axis];
                problem.boundary[side].set(problem.place_on_side(axis, node),
                                           problem.is_neumann(side) ? derivative : u(p));
            }
        }
        ASSERT_EQ(problem.commit(), 0);
        ASSERT_EQ(problem.solve(), 0);
        for (Index place = 0; place < problem.node_count(); ++place) {
            ASSERT_TRUE(is_close<R>(problem.f[place], u(problem.point_at(place)), 500)) << "at " << place;
        }
    };
    for (const Shape shape : {Shape::rectangle, Shape::box}) for_all_sides({.shape = shape}, check);
}

// With unit steps, f = 0 and a power of ten on each side, every node shows what has been added to it.
TEST(Cartesian, CommitTreatsTheSidesInTheirOrder) {
    const auto committed_f = [](Shape shape, Node n, const char* sides) {
        TestProblem<double> problem({.shape = shape,
                                     .intervals = n,
                                     .sides = sides,
                                     .start = {},
                                     .end = {double(n[0]), double(n[1]), double(n[2])}});
        problem.set_f([](Point) { return 0; });
        for (int side = 0; side < 2 * problem.axes; ++side) {
            GuardedArray<double>& values = problem.boundary[side];
            for (Index i = 0; i < values.size(); ++i) values.set(i, std::pow(10, side));
        }
        EXPECT_EQ(problem.commit(), 0);
        std::vector<double> f;
        for (Index place = 0; place < problem.node_count(); ++place) f.push_back(problem.f[place]);
        return f;
    };
    using Values = std::vector<double>;
    // Places count along x first. The centre collects 1 + 10 + 100 + 1000. The 11 in the first and
    // last rows shows that the x sides are added even at nodes that a y side gives.
    EXPECT_EQ(committed_f(Shape::rectangle, {2, 2}, "DDDD"), (Values{0, 11, 0, 0, 1111, 0, 0, 11, 0}));
    EXPECT_EQ(committed_f(Shape::rectangle, {2, 1}, "DDDD"), (Values{0, 1011, 0, 0, 111, 0}));
    // Node (0, 0) gets 2 * 1 + 2 * 100 + 2 * 1000 = 2202 and is halved once for each of its two
    // Neumann sides, which leaves 550.5. Node (1, 0) gets 10 + 200 + 2000 = 2210, halved once:
    // 1105.
    EXPECT_EQ(committed_f(Shape::rectangle, {2, 1}, "NDND"), (Values{550.5, 1105, 0, 1, 10, 0}));

    const Values box = committed_f(Shape::box, {2, 2, 2}, "DDDDDD");
    EXPECT_EQ(Values(box.begin(), box.begin() + 9), Values(9, 0));
    // In a box the z sides add 110000 to the whole layer, the y sides 1100 to its middle row, and
    // the x sides 11 to the centre alone.
    EXPECT_EQ(Values(box.begin() + 9, box.begin() + 18),
              (Values{110000, 110000, 110000, 111100, 111111, 111100, 110000, 110000, 110000}));
}

TYPED_TEST(Cartesian, PartialCommitsAddUpToAWholeOne) {
    using R = TypeParam;
    for (const Shape shape : {Shape::rectangle, Shape::box}) {
        const Description description{.shape = shape, .sides = "dnNDnd"};
        TestProblem<R> whole(description);
        ASSERT_EQ(whole.commit(), 0);
        // A digit 0 asks for one of three parts of the commit and a 9 leaves it out. So 990, 99
        // and 909 do one part each, 90 does two and 999 none. In the three lists the part of the
        // units digit comes first, alone or with another.
        for (const std::vector<Index>& requests :
             {std::vector<Index>{990, 99, 909}, {90, 999, 909}, {990, 9}}) {
            TestProblem<R> in_parts(description);
            for (const Index request : requests) ASSERT_EQ(in_parts.commit(request), 0);
            EXPECT_TRUE(in_parts.f == whole.f);
            EXPECT_TRUE(in_parts.reals == whole.reals);
        }
        TestProblem<R> scaled_by_caller(description);
        scaled_by_caller.set_f([&](Point) { return std::pow(whole.reals[whole.axes - 1], 2); });
        ASSERT_EQ(scaled_by_caller.commit(VTR_PDE_SKIP_SCALING), 0);
        EXPECT_TRUE(scaled_by_caller.f == whole.f);
    }
}

TYPED_TEST(Cartesian, NegativeQIsSolvedUnlessAPivotIsZero) {
    using R = TypeParam;
    TestProblem<R> problem({.shape = Shape::rectangle, .q = -3});
    const GuardedArray<R> f = problem.f;
    ASSERT_EQ(problem.commit(), VTR_PDE_WARNING);
    ASSERT_EQ(problem.solve(), 0);
    expect_scheme_holds(problem, f);

    // With unit steps, q = -2 makes the first pivot of mode 0 zero.
    for (const Index ny : {2, 3, 6}) {
        TestProblem<R> resonant({.shape = Shape::rectangle,
                                 .intervals = {4, ny},
                                 .sides = "NNDD",
                                 .q = -2,
                                 .start = {},
                                 .end = {4, double(ny)}});
        ASSERT_EQ(resonant.commit(), VTR_PDE_WARNING);
        // Mode 0 is constant along x and has the eigenvalue 0, so its first pivot is 2 + 0 - 2 = 0
        // for each ny. With ny = 3 the two inner equations could still be solved by exchanging
        // them: the status tells of the pivot, not of a problem without a solution.
        EXPECT_EQ(resonant.solve(), VTR_PDE_ZERO_DIVISOR);
    }
}

// u = 1 solves the problem, unless q counts as zero and the mean is removed.
TEST(Cartesian, TheToleranceDecidesWhetherQCounts) {
    for (const float tolerance : {1e-4f, 1e-6f}) {
        TestProblem<float> problem({.shape = Shape::rectangle, .intervals = {4, 128}, .sides = "NNNN"});
        for (GuardedArray<float>& values : problem.boundary) {
            for (Index i = 0; i < values.size(); ++i) values.set(i, 0);
        }
        problem.reals.set(VTR_PDE_TOLERANCE, tolerance);
        ASSERT_EQ(problem.commit(), 0);
        ASSERT_EQ(problem.solve(), 0);
        EXPECT_NEAR(problem.f[100], tolerance == 1e-4f ? 0 : 1, 1e-3);
    }
}

}  // namespace
}  // namespace vtr::test
