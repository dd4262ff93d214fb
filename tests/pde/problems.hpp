// A problem of any shape and a transform, each with arrays of exactly the documented sizes that end at guard
// pages and start off their alignment.
#pragma once

#include <vtr/pde.h>

#include <numbers>
#include <string>

#include "support/arrays.hpp"

namespace vtr::test {

// SOLVER(commit_sph_p) is vtr_pdepl_d_commit_sph_p where R is double.
#define SOLVER(name) pick<R>(vtr_pdepl_s_##name, vtr_pdepl_d_##name)
// Needs a type R in scope, like SOLVER, but pastes the verb into the middle: TRIG(commit) is
// vtr_pdett_d_commit_trig_transform where R is double.
#define TRIG(verb) pick<R>(vtr_pdett_s_##verb##_trig_transform, vtr_pdett_d_##verb##_trig_transform)

inline constexpr double pi = std::numbers::pi;
// Negative, so it cannot pass for a size or a position. Tests that ask whether a position is above
// 0 rely on this.
inline constexpr Index unset = -7777;
inline constexpr size_t odd_gap = 1;

enum class Shape { rectangle, box, patch, periodic };
inline constexpr Shape all_shapes[] = {Shape::rectangle, Shape::box, Shape::patch, Shape::periodic};

using Node = std::array<Index, 3>;
using Point = std::array<double, 3>;

// The sides come in pairs, start and end of each axis in turn. A rectangle uses the first four
// letters and ignores the third interval count; the sphere shapes do not pass the letters on at
// all.
struct Description {
    Shape shape;
    Node intervals = {8, 4, 3};
    std::string sides = "DDDDDD";
    double q = 1;
    Point start = {0.25, 0.5, -1};
    Point end = {1.75, 1.5, 0.25};
};

inline std::ostream& operator<<(std::ostream& out, const Description& d) {
    return out << "shape " << int(d.shape) << ", " << d.intervals[0] << " x " << d.intervals[1] << " x "
               << d.intervals[2] << ", " << d.sides << ", q = " << d.q;
}

// Members are initialised in the order of their declaration, and the array sizes are computed from
// description, axes, n and has_two_handles. Those four must stay above the arrays.
template <RealElement R>
class TestProblem {
public:
    const Description description;
    const int axes = description.shape == Shape::box ? 3 : 2;
    // With 0 intervals the third axis has one node, so the formulas for three dimensions also hold
    // for two.
    const Node n = {description.intervals[0], description.intervals[1],
                    axes == 3 ? description.intervals[2] : 0};
    const bool has_two_handles = description.shape == Shape::box || description.shape == Shape::periodic;

    // The integers of the first transform fill entries 40 to 50 and those of a second 60 to 70,
    // hence 51 or 71.
    GuardedArray<Index> integers{has_two_handles ? 71 : 51, unset, odd_gap};
    GuardedArray<R> reals{real_param_size(), sentinel<R>, odd_gap};
    GuardedArray<R> f{node_count(), 1, odd_gap};
    std::vector<GuardedArray<R>> boundary;
    vtr_dft_node* handles[2] = {};

    // Runs the init, and switches the messages off.
    explicit TestProblem(const Description& d) : description(d) {
        for (int side = 0; side < 2 * axes; ++side) {
            // A side has the nodes of the grid divided by those along its own axis. A box of 8 x 4
            // x 3 has 9 * 5 * 4 = 180 nodes, so sides 0 and 1 have 20 each.
            boundary.emplace_back(node_count() / (n[side / 2] + 1), R(1), odd_gap);
        }
        init();
        // Must follow the init, which sets both switches to 1.
        set_switches(0, 0);
    }
    // A copy would hold the same nodes, and both destructors would destroy them.
    TestProblem(const TestProblem&) = delete;
    ~TestProblem() {
        // Covers tests that never call free. After a successful free the handles have to be null,
        // or the nodes would be destroyed twice.
        for (vtr_dft_node* node : handles) {
            if (node) node->destroy(node);
        }
    }

    void set_switches(Index for_errors, Index for_warnings) {
        integers.set(VTR_PDE_ERROR_SWITCH, for_errors);
        integers.set(VTR_PDE_WARNING_SWITCH, for_warnings);
    }

    Index node_count() const { return (n[0] + 1) * (n[1] + 1) * (n[2] + 1); }
    // The inverse of place_of, with the first axis running fastest. In a box of 8 x 4 x 3, place
    // 100 is node {1, 1, 2}, and 1 + 9 * (1 + 5 * 2) is 100 again.
    Node node_at(Index place) const {
        return {place % (n[0] + 1), place / (n[0] + 1) % (n[1] + 1), place / (n[0] + 1) / (n[1] + 1)};
    }
    Index place_of(Node node) const { return node[0] + (n[0] + 1) * (node[1] + (n[1] + 1) * node[2]); }

    // Where the values of the two sides of an axis have this node.
    Index place_on_side(int axis, Node node) const {
        Index place = 0;
        // Going down from the last axis makes the lowest remaining one run fastest. On a side of
        // axis 1 in the 8 x 4 x 3 box, node {2, 0, 3} gives 3 and then 3 * 9 + 2 = 29.
        for (int other = 2; other >= 0; --other) {
            if (other != axis) place = place * (n[other] + 1) + node[other];
        }
        return place;
    }
    bool is_on_side(int side, Node node) const { return node[side / 2] == (side % 2 == 0 ? 0 : n[side / 2]); }
    bool is_neumann(int side) const { return std::toupper(description.sides[side]) == 'N'; }

    // The axis must be below axes, because n[2] is 0 in two dimensions and would be the divisor.
    double step(int axis) const { return (description.end[axis] - description.start[axis]) / n[axis]; }
    Point point_at(Index place) const {
        Point point = {};
        for (int axis = 0; axis < axes; ++axis) {
            point[axis] = description.start[axis] + node_at(place)[axis] * step(axis);
        }
        return point;
    }
    void set_f(auto value_at_point) {
        for (Index place = 0; place < node_count(); ++place) f.set(place, value_at_point(point_at(place)));
    }

    Index init() {
        const R q = description.q;
        const char* const sides = description.sides.c_str();
        R a[3], b[3];
        std::ranges::copy(description.start, a);
        std::ranges::copy(description.end, b);
        switch (description.shape) {
        case Shape::rectangle:
            return call(SOLVER(init_helmholtz_2d), a, b, a + 1, b + 1, &n[0], &n[1], sides, &q);
        case Shape::box:
            return call(SOLVER(init_helmholtz_3d), a, b, a + 1, b + 1, a + 2, b + 2, &n[0], &n[1], &n[2],
                        sides, &q);
        case Shape::patch: return call(SOLVER(init_sph_np), a, b, a + 1, b + 1, &n[0], &n[1], &q);
        default: return call(SOLVER(init_sph_p), a, b, a + 1, b + 1, &n[0], &n[1], &q);
        }
    }

    Index commit() {
        return call_for_shape(SOLVER(commit_helmholtz_2d), SOLVER(commit_helmholtz_3d), SOLVER(commit_sph_np),
                              SOLVER(commit_sph_p));
    }
    Index commit(Index request) {
        // The status entry is also an input of the commit, which then overwrites it with its
        // result. A repeated request has to be set again.
        integers.set(VTR_PDE_STATUS, request);
        return commit();
    }
    // The solution replaces the right side in f, so another solve needs f to be filled and
    // committed anew.
    Index solve() {
        return call_for_shape(SOLVER(helmholtz_2d), SOLVER(helmholtz_3d), SOLVER(sph_np), SOLVER(sph_p));
    }

    Index free() {
        Index stat = unset;
        switch (description.shape) {
        case Shape::rectangle: vtr_pdepl_free_helmholtz_2d(handles, integers.data(), &stat); break;
        case Shape::box: vtr_pdepl_free_helmholtz_3d(handles, handles + 1, integers.data(), &stat); break;
        case Shape::patch: vtr_pdepl_free_sph_np(handles, integers.data(), &stat); break;
        case Shape::periodic: vtr_pdepl_free_sph_p(handles, handles + 1, integers.data(), &stat); break;
        }
        EXPECT_EQ(integers[VTR_PDE_STATUS], stat);
        return stat;
    }

private:
    // The products come before the divisions, which round down: 3 * nx / 2 is 7 for nx = 5. An 8 x
    // 4 grid needs 27 entries as a rectangle, 39 as a box, 34 as a patch and 35 as a periodic
    // shape.
    Index real_param_size() const {
        const Index nx = n[0], ny = n[1];
        switch (description.shape) {
        case Shape::rectangle: return nx + 7 + 3 * nx / 2;
        case Shape::box: return nx + ny + 9 + 3 * nx / 2 + 3 * ny / 2;
        case Shape::patch: return nx + ny + 10 + 3 * nx / 2;
        default: return nx + ny + 11 + 2 * (3 * nx / 4);
        }
    }

    // Adds the three arguments that end the init, commit and solve routines alike. The status must
    // arrive both in stat and in the integers; stat starts as unset so that a routine which leaves
    // it alone shows up.
    Index call(auto routine, auto... first_arguments) {
        Index stat = unset;
        routine(first_arguments..., integers.data(), reals.data(), &stat);
        EXPECT_EQ(integers[VTR_PDE_STATUS], stat);
        return stat;
    }

    Index call_for_shape(auto for_rectangle, auto for_box, auto for_patch, auto for_periodic) {
        const auto side = [&](int number) { return boundary[number].data(); };
        switch (description.shape) {
        case Shape::rectangle:
            return call(for_rectangle, f.data(), side(0), side(1), side(2), side(3), handles);
        case Shape::box:
            return call(for_box, f.data(), side(0), side(1), side(2), side(3), side(4), side(5), handles,
                        handles + 1);
        case Shape::patch: return call(for_patch, f.data(), handles);
        default: return call(for_periodic, f.data(), handles, handles + 1);
        }
    }
};

template <RealElement R>
class TestTransform {
public:
    const Index n, type;
    GuardedArray<Index> integers{VTR_TRIG_INT_PARAM_SIZE, unset, odd_gap};
    GuardedArray<R> reals{real_param_size(), sentinel<R>, odd_gap};
    // From the doubly staggered cosine upwards, the type codes have one value for each interval
    // and no extra end node.
    GuardedArray<R> f{type >= VTR_TRIG_DOUBLY_STAGGERED_COSINE ? n : n + 1, 0, odd_gap};
    vtr_dft_node* handle = nullptr;

    // Runs the init.
    TestTransform(Index length, Index type_code) : n(length), type(type_code) {
        Index stat = unset;
        TRIG(init)(&n, &type, integers.data(), reals.data(), &stat);
        EXPECT_EQ(stat, 0);
    }
    TestTransform(const TestTransform&) = delete;
    ~TestTransform() {
        if (handle) handle->destroy(handle);
    }

    // Fits the commit and both transforms, which share one signature. The init takes the length
    // and type instead, so the constructor calls it directly.
    Index call(void (*routine)(VTR_TRIG_PARAMETERS(R))) {
        Index stat = unset;
        routine(f.data(), &handle, integers.data(), reals.data(), &stat);
        EXPECT_EQ(integers[VTR_TRIG_STATUS], stat);
        return stat;
    }
    Index commit() { return call(TRIG(commit)); }
    Index forward() { return call(TRIG(forward)); }
    Index backward() { return call(TRIG(backward)); }

    Index free() {
        Index stat = unset;
        vtr_pdett_free_trig_transform(&handle, integers.data(), &stat);
        EXPECT_EQ(integers[VTR_TRIG_STATUS], stat);
        return stat;
    }

private:
    // For n = 8 the sine needs 6 entries, the cosine 10 and the singly staggered types 14. The
    // cosine halves first, so n = 7 gives 2 * 3 + 2 = 8. The comparison relies on the order of the
    // type codes.
    Index real_param_size() const {
        if (type == VTR_TRIG_SINE) return n / 2 + 2;
        if (type == VTR_TRIG_COSINE) return 2 * (n / 2) + 2;
        return type <= VTR_TRIG_STAGGERED_SINE ? n + n / 2 + 2 : VTR_TRIG_REAL_PARAM_SIZE(n);
    }
};

}  // namespace vtr::test
