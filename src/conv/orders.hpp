// The orders in which the direct method adds its terms. They fix its results to the bit.
//
// An Order cuts a row of n terms into three parts. Take {.lanes = 2, .step = 8, .aligns = y, .boundary = 8}
// and 20 terms, of which the first has element 5 of y as a factor:
//
//     term    0  1  2 | 3  4  5  6 ...  17 18 | 19
//     y       5  6  7 | 8  9 10 11 ...  22 23 | 24
//     lane    0  0  0 | 0  1  0  1 ...   0  1 |
//             peeled    whole steps of 8        rest
//
// Terms are peeled, and added one by one, until the element of y is a multiple of `boundary` elements away
// from the array's lowest one; the address plays no part. Then the terms of whole steps are dealt out to the
// lanes, the lanes are folded by halves (common/ordered_sum.hpp), and the rest follows one by one.
#pragma once

#include "conv/problem.hpp"

namespace vtr::conv {

enum class Input { none, x, y };

struct Order {
    int lanes = 1;
    int step = 1;
    Input aligns = Input::none;
    int boundary = 1;
};

inline constexpr Order one_by_one{};

// The strides of the inputs along dimension 0, as the kernel sees them: both are 1, one of them is 0, or
// neither.
enum class Steps { unit, zero, other };

template <Element D>
Steps steps_of(const Problem<D>& problem) {
    const Index x_step = problem.x.strides[0];
    const Index y_step = problem.y.strides[0];
    if (x_step == 1 && y_step == 1) return Steps::unit;
    return x_step == 0 || y_step == 0 ? Steps::zero : Steps::other;
}

// The orders of one pair of data and arithmetic. Those that are not given go one by one.
struct OrderTable {
    // Rank 1: the terms that four neighbouring outputs have in common.
    struct {
        Order unit, unit_decimated, other_in_correlation, other_in_convolution;
    } common;

    // Any other row of more than four terms. Above rank 1 every job counts as a correlation.
    struct {
        Order unit_in_correlation, other_in_correlation, zero_in_correlation, in_convolution;
    } row;

    // If it has lanes, this order holds above rank 1 instead, for all steps.
    Order row_in_grid;

    // Whether a row of four terms with unit steps is (t0 + t2) + (t1 + t3).
    bool pairs_four_terms = false;

    constexpr Order common_order(Steps steps, Job job, bool decimated) const {
        if (steps == Steps::zero) return one_by_one;
        if (steps == Steps::unit) return decimated ? common.unit_decimated : common.unit;
        return job == Job::correlation ? common.other_in_correlation : common.other_in_convolution;
    }

    constexpr Order row_order(Steps steps, Job job) const {
        if (job == Job::convolution) return steps == Steps::zero ? one_by_one : row.in_convolution;
        if (steps == Steps::unit) return row.unit_in_correlation;
        return steps == Steps::other ? row.other_in_correlation : row.zero_in_correlation;
    }

    constexpr Order grid_row_order(Steps steps) const {
        return row_in_grid.lanes > 1 ? row_in_grid : row_order(steps, Job::correlation);
    }
};

template <Element D, Element A>
inline constexpr OrderTable orders{};

// Each order is {lanes, step, aligns, boundary}. Complex single data with double arithmetic has no table, so
// all its terms go one by one.
// clang-format off
template <>
inline constexpr OrderTable orders<double, double>{
    .common = {.unit                 = {2, 8, Input::y, 8},
               .unit_decimated       = {2, 2, Input::x, 2},
               .other_in_correlation = {2, 2},
               .other_in_convolution = {2, 2, Input::x, 2}},
    .row    = {.unit_in_correlation  = {4, 8, Input::y, 2},
               .other_in_correlation = {4, 8},
               .zero_in_correlation  = one_by_one,
               .in_convolution       = {4, 8, Input::x, 2}},
    .row_in_grid = {},
    .pairs_four_terms = true};

template <>
inline constexpr OrderTable orders<float, double>{
    .common = {.unit                 = {2, 2},
               .unit_decimated       = {2, 2},
               .other_in_correlation = {2, 2},
               .other_in_convolution = {2, 2}},
    .row    = {.unit_in_correlation  = {4, 8},
               .other_in_correlation = {4, 8},
               .zero_in_correlation  = one_by_one,
               .in_convolution       = {4, 8}},
    .row_in_grid = {},
    .pairs_four_terms = true};

template <>
inline constexpr OrderTable orders<float, float>{
    .common = {.unit                 = {4, 16, Input::y, 16},
               .unit_decimated       = {4, 4, Input::x, 4},
               .other_in_correlation = one_by_one,
               .other_in_convolution = {4, 4, Input::x, 4}},
    .row    = {.unit_in_correlation  = {8, 8, Input::y, 4},
               .other_in_correlation = {2, 2},
               .zero_in_correlation  = {2, 2},
               .in_convolution       = {8, 8, Input::x, 4}},
    .row_in_grid = {},
    .pairs_four_terms = true};

template <>
inline constexpr OrderTable orders<Complex<float>, Complex<float>>{
    .common = orders<double, double>.common,
    .row    = {.unit_in_correlation  = {2, 4, Input::y, 2},
               .other_in_correlation = {2, 4},
               .zero_in_correlation  = one_by_one,
               .in_convolution       = {2, 4, Input::x, 2}},
    .row_in_grid = {},
    .pairs_four_terms = true};

template <>
inline constexpr OrderTable orders<Complex<double>, Complex<double>>{.common = {}, .row = {}, .row_in_grid = {2, 2}};
// clang-format on

}  // namespace vtr::conv
