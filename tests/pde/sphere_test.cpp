// Problems on the sphere against known solutions: halving both steps must divide the error by about 4.
#include <functional>
#include <numeric>

#include "pde/problems.hpp"

namespace vtr::test {
namespace {

template <class R>
class Sphere : public testing::Test {};
TYPED_TEST_SUITE(Sphere, RealTypes);

// u(phi, theta)
using Solution = std::function<long double(long double, long double)>;

// The left side of the equation, by differences that are far finer than any grid.
long double left_side(const Solution& u, double q, long double phi, long double theta) {
    // The division by h * h = 1e-8 magnifies rounding errors by 1e8, so a much smaller h would
    // lose digits. long double leaves room for this where it is wider than double.
    const long double h = 1e-4;
    const long double centre = u(phi, theta), sine = std::sin(theta);
    // The sine is taken halfway between the points, at theta + h / 2 and theta - h / 2, because it
    // stands inside the outer derivative along theta.
    const long double along_theta = std::sin(theta + h / 2) * (u(phi, theta + h) - centre) -
                                    std::sin(theta - h / 2) * (centre - u(phi, theta - h));
    const long double along_phi = u(phi + h, theta) - 2 * centre + u(phi - h, theta);
    return q * centre - (along_theta / sine + along_phi / (sine * sine)) / (h * h);
}

// What the solve must not use holds NaN.
template <RealElement R>
void set_right_side(TestProblem<R>& problem, const Solution& u) {
    for (Index place = 0; place < problem.node_count(); ++place) {
        const auto [i, j, k] = problem.node_at(place);
        const Point p = problem.point_at(place);
        // The rows at both ends of theta are unused, be they poles or edges, so left_side never
        // divides by the sine of a pole. The last column of a periodic shape repeats the first; a
        // patch has edges at both.
        const bool is_unused = j == 0 || j == problem.n[1] || i == problem.n[0] ||
                               (i == 0 && problem.description.shape == Shape::patch);
        problem.f.set(place, is_unused ? poison<R> : R(left_side(u, problem.description.q, p[0], p[1])));
    }
}

template <RealElement R>
double error_of(const Description& description, const Solution& u) {
    TestProblem<R> problem(description);
    // Must come before the commit, which may scale f as well as q.
    set_right_side(problem, u);
    EXPECT_EQ(problem.commit(), 0);
    EXPECT_EQ(problem.solve(), 0);

    std::vector<double> exact;
    for (Index place = 0; place < problem.node_count(); ++place) {
        exact.push_back(u(problem.point_at(place)[0], problem.point_at(place)[1]));
    }
    const bool loses_mean = description.shape == Shape::periodic && description.q == 0;
    const double mean = loses_mean ? std::reduce(exact.begin(), exact.end()) / exact.size() : 0;
    double worst = 0;
    for (Index place = 0; place < problem.node_count(); ++place) {
        const double error = std::abs(problem.f[place] - (exact[place] - mean));
        // A NaN fails every comparison, so it needs its own test. Once worst is NaN no later error
        // replaces it, and the caller's bound fails.
        if (std::isnan(error) || error > worst) worst = error;
    }
    return worst;
}

// Smooth on the whole sphere, with even and odd parts in several frequencies.
long double smooth(long double phi, long double theta) {
    // Built from Cartesian coordinates, the value does not depend on phi at a pole, where x and y
    // vanish: it is 2 at theta = 0 and 0 at theta = pi.
    const long double x = std::sin(theta) * std::cos(phi), y = std::sin(theta) * std::sin(phi);
    return 1 + std::cos(theta) + 0.5 * x - y + x * y;
}

// start and end hold phi and then theta. u must be 0 on each edge that is not a pole, because the
// solve gets no edge values and leaves 0 there.
struct Region {
    const char* name;
    Shape shape;
    Point start, end;
    Solution u;
};

// The factors behind smooth make those zeros: cos(theta) - cos(2.0) vanishes at theta = 2, where
// the southern cap begins. That cap also starts at phi = 1, so a full turn need not begin at 0.
const Region regions[] = {
    {"globe", Shape::periodic, {0, 0}, {2 * pi, pi}, smooth},
    {"northern cap",
     Shape::periodic,
     {0, 0},
     {2 * pi, pi / 2},
     [](auto phi, auto theta) { return smooth(phi, theta) * std::cos(theta); }},
    {"southern cap",
     Shape::periodic,
     {1, 2},
     {1 + 2 * pi, pi},
     [](auto phi, auto theta) { return smooth(phi, theta) * (std::cos(theta) - std::cos(2.0)); }},
    {"band",
     Shape::periodic,
     {0, 0.5},
     {2 * pi, 2},
     [](auto phi, auto theta) { return smooth(phi, theta) * (theta - 0.5) * (2 - theta); }},
    {"patch",
     Shape::patch,
     {1, 0.5},
     {3, 2},
     [](auto phi, auto theta) {
         return smooth(phi, theta) * (theta - 0.5) * (2 - theta) * (phi - 1) * (3 - phi);
     }},
};

TYPED_TEST(Sphere, ErrorsAreOfSecondOrder) {
    for (const Region& region : regions) {
        for (const double q : {0.0, 2.0}) {
            for (const Node coarse : {Node{32, 16}, {70, 25}}) {
                Description description{.shape = region.shape,
                                        .intervals = coarse,
                                        .q = q,
                                        .start = region.start,
                                        .end = region.end};
                SCOPED_TRACE(testing::Message() << region.name << ", " << description);
                const double coarse_error = error_of<TypeParam>(description, region.u);
                description.intervals = {2 * coarse[0], 2 * coarse[1]};
                const double fine_error = error_of<TypeParam>(description, region.u);
                // Guards the ratio below, which could also be near 4 for two large errors.
                EXPECT_LT(coarse_error, 0.03);
                // An error that grows with the square of the step falls to a quarter when the step
                // is halved. Ratios from 3.4 to 4.6 pass.
                EXPECT_NEAR(coarse_error / fine_error, 4, 0.6);
            }
        }
    }
}

// A globe with q = 0 has a solution only if the mean of f is 0, so the solve takes a constant from f.
TYPED_TEST(Sphere, AGlobeIgnoresAConstantInF) {
    using R = TypeParam;
    const Description globe{
        .shape = Shape::periodic, .intervals = {32, 16}, .q = 0, .start = {}, .end = {2 * pi, pi}};
    TestProblem<R> balanced(globe), shifted(globe);
    set_right_side(balanced, smooth);
    // Unused nodes hold NaN, and NaN + 3 is still NaN, so they stay marked in the shifted problem.
    for (Index place = 0; place < shifted.node_count(); ++place) shifted.f.set(place, balanced.f[place] + 3);
    for (TestProblem<R>* problem : {&balanced, &shifted}) {
        ASSERT_EQ(problem->commit(), 0);
        ASSERT_EQ(problem->solve(), 0);
    }
    for (Index place = 0; place < shifted.node_count(); ++place) {
        ASSERT_TRUE(is_close<R>(shifted.f[place], balanced.f[place], 200)) << "at " << place;
    }
}

// A caller lowers the tolerance to make a small q count. The sine of a rounded pi is not 0, but the pole must
// not turn into an edge for that.
TYPED_TEST(Sphere, ALoweredToleranceKeepsTheSouthPole) {
    using R = TypeParam;
    for (Index ny = 2; ny < 50; ++ny) {
        // Each ny moves the start, from 0.08 to 1.96, and changes the step, so that the pole is
        // reached with different roundings.
        const Description cap{
            .shape = Shape::periodic, .intervals = {4, ny}, .start = {0, 0.04 * ny}, .end = {2 * pi, pi}};
        TestProblem<R> standard(cap), lowered(cap);
        // Set after the constructor's init and before the commit that reads it. The sine of pi
        // rounded to double is about 1.2e-16, which is above a tolerance of 0.
        lowered.reals.set(VTR_PDE_TOLERANCE, 0);
        for (TestProblem<R>* problem : {&standard, &lowered}) {
            ASSERT_EQ(problem->commit(), 0);
            ASSERT_EQ(problem->solve(), 0);
        }
        EXPECT_TRUE(lowered.f == standard.f) << cap;
    }
}

// With q = 1 and f = 1 the globe has u = 1 on any grid. A single interval leaves only edges.
TYPED_TEST(Sphere, SmallestGrids) {
    using R = TypeParam;
    const auto expect_constant = [](Shape shape, Node n, R value) {
        // f keeps the 1 that the constructor fills in, and q its default of 1. The check covers
        // poles and edges too.
        TestProblem<R> problem({.shape = shape, .intervals = n, .start = {}, .end = {2 * pi, pi}});
        ASSERT_EQ(problem.commit(), 0);
        ASSERT_EQ(problem.solve(), 0);
        for (Index place = 0; place < problem.node_count(); ++place) {
            EXPECT_TRUE(is_close<R>(problem.f[place], value, 20)) << problem.description << " at " << place;
        }
    };
    expect_constant(Shape::periodic, {4, 2}, 1);
    expect_constant(Shape::periodic, {6, 3}, 1);
    expect_constant(Shape::periodic, {4, 1}, 0);
    expect_constant(Shape::patch, {2, 1}, 0);
}

TYPED_TEST(Sphere, AnotherRightSideGetsTheSameQ) {
    using R = TypeParam;
    for (const Shape shape : {Shape::patch, Shape::periodic}) {
        TestProblem<R> problem({.shape = shape, .q = 3});
        // Saved before the first commit, which leaves the steps in these two entries. The periodic
        // shape needs the old values back before another commit; the patch is committed again
        // without them.
        const R extents[] = {problem.reals[0], problem.reals[1]};
        ASSERT_EQ(problem.commit(), 0);
        ASSERT_EQ(problem.solve(), 0);
        const GuardedArray<R> first_solution = problem.f;

        // A commit scales q in place. With q = 3 and a second step of 1/4, one scaling gives
        // 0.1875, and a second would give about 0.0117. The repeated commits must avoid that
        // whether or not the caller has put 3 back, and in either order.
        for (const bool caller_restores_q : {false, true, false}) {
            for (const Index request : {9, 99}) {
                // The same right side that the constructor gave the first solve, so the solutions
                // must be equal.
                problem.set_f([](Point) { return 1; });
                if (caller_restores_q) problem.reals.set(VTR_PDE_Q, 3);
                if (shape == Shape::periodic) {
                    for (const int axis : {0, 1}) problem.reals.set(axis, extents[axis]);
                }
                ASSERT_EQ(problem.commit(request), 0);
                ASSERT_EQ(problem.solve(), 0);
                EXPECT_TRUE(problem.f == first_solution);
            }
        }
    }
}

TYPED_TEST(Sphere, SkippingTheScalingLeavesQAndF) {
    for (const Shape shape : {Shape::patch, Shape::periodic}) {
        for (const Index request : {900, 990}) {
            TestProblem<TypeParam> problem({.shape = shape, .q = 3});
            // Copied before the commit, because a commit without these requests may change f in
            // place.
            const auto f = problem.f;
            ASSERT_EQ(problem.commit(request), 0);
            EXPECT_EQ(problem.reals[VTR_PDE_Q], 3);
            EXPECT_TRUE(problem.f == f);
        }
    }
}

}  // namespace
}  // namespace vtr::test
