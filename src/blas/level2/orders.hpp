// The orders of summation of level 2, one table for each algorithm; order.hpp explains a row by an example.
//
// A call takes the first row that serves its variant, and its leftover columns the first such row with single
// columns. So to give a variant another order, put a row for it above the one that serves it now, and write
// the same order out in tests/blas/level2/orders_test.cpp. A variant without a row for single columns does
// not compile.
//
// Where the terms reach an element column after column, the size of a group changes no bit, and it is four.
#pragma once

#include "blas/level2/order.hpp"

namespace vtr::blas::variant {
// clang-format off

// y += A x for a band, from the left.
inline constexpr OrderFor band_by_columns[] = {
    {any, {.columns = 4}},
    {any, {}},
};

// y += op(A) x for a band, from the left.
inline constexpr OrderFor band_by_dots[] = {
    {s | contiguous,             {.columns = 2, .stripes = {8, 8}, .later_stripes = {4, 8}}},
    {d | contiguous,             {.columns = 2, .stripes = {4, 8}, .later_stripes = {2, 8}}},
    {c | contiguous,             {.columns = 2, .stripes = {2, 4}}},
    {z | contiguous,             {.columns = 4}},
    {s | strided | middle,       {.stripes = {2, 2}, .terms = Terms::half_paired}},
    {d | strided | middle,       {.stripes = {4, 8}, .terms = Terms::paired}},
    {c | strided | middle,       {.stripes = {2, 4}, .terms = Terms::paired}},
    {s | strided,                {.stripes = {2, 2}}},
    {z | strided | edge | plain, {.stripes = {2, 2}}},
    {s,                          {.stripes = {8, 8}}},
    {d,                          {.stripes = {4, 8}}},
    {c,                          {.stripes = {2, 4}}},
    {z,                          {}},
};

// y += A x from one triangle, from the left. The letters of `block`, which every row needs, and of
// `block_dots` are those of the example in order.hpp. One more may stand in `block_dots`: r is the sum over
// the rows beside the block, which is then formed first and starts at zero.
inline constexpr Spelling upper_block = "y0123s,y123s,y23s,y3s";
inline constexpr Spelling lower_block = "y0s,y01s,y012s,y0123s";
inline constexpr Spelling upper_dots = ",0,01,012";
inline constexpr Spelling lower_dots = "123,23,3,";
inline constexpr OrderFor self_adjoint[] = {
    {s | dense | upper, {.columns = 4, .block = upper_block, .block_dots = upper_dots, .stripes = {4}}},
    {s | dense | lower, {.columns = 4, .block = lower_block, .block_dots = lower_dots, .stripes = {4}}},
    {z | dense | upper, {.columns = 4, .block = upper_block, .block_dots = upper_dots}},
    {z | dense | lower, {.columns = 4, .block = lower_block, .block_dots = lower_dots}},
    {dense | upper,     {.columns = 4, .block = upper_block, .block_dots = upper_dots, .stripes = {2}}},
    {dense | lower,     {.columns = 4, .block = lower_block, .block_dots = lower_dots, .stripes = {2}}},

    {s | packed | upper | contiguous, {.columns = 2, .block = upper_block, .block_dots = upper_dots,
                                       .stripes = {8}}},
    {d | packed | upper | contiguous, {.columns = 2, .block = upper_block, .block_dots = upper_dots,
                                       .stripes = {4}}},
    {s | packed | lower | contiguous, {.columns = 2, .block = "y0s,y(10)s", .block_dots = lower_dots,
                                       .stripes = {8}}},
    {d | packed | lower | contiguous, {.columns = 2, .block = "y0s,y(10)s", .block_dots = lower_dots,
                                       .stripes = {4}}},
    {c | packed | upper | contiguous, {.columns = 4, .block = "y1230s,y123s,y23s,y3s",
                                       .block_dots = "r,r0,10r,120r", .stripes = {2}}},
    {c | packed | upper | strided,    {.columns = 4, .block = "y0s123,y123s,y23s,y3s",
                                       .block_dots = "r,r0,1r0,12r0", .stripes = {2}}},
    {c | packed | lower,              {.columns = 4, .block = "y0s,01ys,012ys,0123ys",
                                       .block_dots = lower_dots, .stripes = {2}}},
    {z | packed | upper | contiguous, {.columns = 4, .update = "y1023", .block = "y123s0,y1s23,y23s,y3s",
                                       .block_dots = "r,r0,10r,120r"}},
    {z | packed | upper | strided,    {.columns = 4, .update = "y1023", .block = "ys0123,y1s23,y23s,y3s",
                                       .block_dots = "r,r0,1r0,12r0"}},
    {z | packed | upper,              {.block = "ys0"}},
    {z | packed | lower | contiguous, {.columns = 4, .update = "y1023", .block = "y0s,y10s,y102s,y1023s",
                                       .block_dots = lower_dots}},
    {z | packed | lower | strided,    {.columns = 2, .update = "y10", .block = "y0s,y10s",
                                       .block_dots = lower_dots}},

    // The element between the columns of a pair reaches y through the dot products.
    {s | band | upper | contiguous | edge, {.columns = 2, .block = "y0s,y01s", .block_dots = "1,",
                                            .stripes = {4}}},
    {d | band | upper | contiguous | edge, {.columns = 2, .block = "y0s,y01s", .block_dots = "1,",
                                            .stripes = {2}}},
    {s | band | contiguous | middle,       {.columns = 2, .block = "y0s,y1s", .block_dots = "1,0",
                                            .stripes = {4}, .ragged = Ragged::first}},
    {d | band | contiguous | middle,       {.columns = 2, .block = "y0s,y1s", .block_dots = "1,0",
                                            .stripes = {2}, .ragged = Ragged::first}},

    {s | strided, {.block = "y0s", .stripes = {2, 2}}},
    {s,           {.block = "y0s", .stripes = {8, 8}}},
    {d,           {.block = "y0s", .stripes = {4, 8}}},
    {c,           {.block = "y0s", .stripes = {2, 4}}},
    {z,           {.block = "y0s"}},
};

// In the four tables of triangles, the columns of a group and the rows of its block are numbered in the
// direction of the walk: where that is from the right, 0 is the last.

// x := A x, from the shortest column on. In `block`, y is the term of the diagonal, and a digit that of
// another column. A row without `block`, here and in the next table, has this one:
inline constexpr Spelling usual_product_block = "y123,y23,y3,y";
inline constexpr OrderFor product_by_columns[] = {
    {c | dense | lower | unit,           {.columns = 4, .leftovers_first = true, .block = "1y23,y23,y3,y"}},
    {c | z | dense | lower,              {.columns = 4, .leftovers_first = true, .block = "123y,y23,y3,y"}},
    {c | z | dense | upper | unit,       {.columns = 4, .leftovers_first = true, .block = "123y,y23,y3,y"}},
    {c | packed | upper | strided,       {.columns = 4, .update = "01y(23)"}},
    {packed | upper,                     {.columns = 4, .update = "0123y"}},
    {packed | lower,                     {.columns = 4, .update = "3210y"}},
    {band | lower | contiguous | middle, {.columns = 2, .update = "y10"}},
    {any,                                {.columns = 4}},
    {any,                                {}},
};

// x := op(A) x, from the longest column on. A dot product starts with its row of the block.
inline constexpr OrderFor product_by_dots[] = {
    {s | d | dense | strided, {}},
    {s | d | z | dense,       {.columns = 4}},
    {c | dense,               {.columns = 4, .stripes = {2}}},
    {s | packed,              {.columns = 4, .stripes = {4}}},
    {d | c | packed,          {.columns = 4, .stripes = {2}}},
    {z | packed,              {.columns = 4}},

    {s | band | contiguous | middle,       {.stripes = {8, 16}, .later_stripes = {4, 16}}},
    {d | band | contiguous | middle,       {.stripes = {4, 8}, .later_stripes = {2, 8}}},
    {c | band | contiguous | middle,       {.stripes = {2, 8}}},
    {s | band | contiguous,                {.stripes = {8, 8}}},
    {c | band | contiguous,                {.stripes = {2, 4}}},
    {z | band | contiguous | edge | plain, {.stripes = {2, 2}}},
    {s | band | strided | upper,           {.stripes = {2, 2}, .upward = true}},
    {d | band | strided | upper,           {.stripes = {4, 8}, .upward = true}},
    {c | band | strided | upper,           {.stripes = {2, 4}, .terms = Terms::paired, .upward = true}},
    {z | band | strided | upper,           {.upward = true}},
    {s | band,                             {.stripes = {2, 2}}},
    {d | band,                             {.stripes = {4, 8}}},
    {c | band,                             {.stripes = {2, 4}, .terms = Terms::paired}},
    {any,                                  {}},
};

// x := inverse(A) x, from the longest column on. In `block`, y is the right-hand side, and a digit the
// negated term of an unknown that is solved already; the sum is divided by the diagonal. A row without
// `block`, here and in the next table, has this one:
inline constexpr Spelling usual_solve_block = "y,y0,y01,y012";
inline constexpr OrderFor solve_by_columns[] = {
    {z | dense | upper | non_unit | strided, {.columns = 4, .update = "y3210", .block = "y,y0,y10,y120"}},
    {z | dense | upper,                      {.columns = 4, .update = "y3210"}},
    {z | dense | lower | unit | strided,     {.columns = 4}},
    {z | dense | lower,                      {.columns = 4, .block = "y,y0,y10,y120"}},
    {z | packed | strided,                   {.columns = 4}},
    {packed | upper,                         {.columns = 4, .update = "y3210"}},
    {packed | lower,                         {.columns = 4, .block = "y,y0,y01,y021"}},
    {any,                                    {.columns = 4}},
    {any,                                    {}},
};

// x := inverse(op(A)) x, from the shortest column on. The terms of the block come last.
inline constexpr OrderFor solve_by_dots[] = {
    {s | packed | upper,         {.columns = 4, .leftovers_first = true, .stripes = {4}}},
    {s | packed | lower,         {.columns = 4, .leftovers_first = true, .stripes = {4}, .upward = true}},
    {d | c | packed | upper,     {.columns = 4, .leftovers_first = true, .stripes = {2}}},
    {d | c | packed | lower,     {.columns = 4, .leftovers_first = true, .stripes = {2}, .upward = true}},
    {z | dense | packed | upper, {.columns = 4, .leftovers_first = true}},
    {z | dense | packed | lower, {.columns = 4, .leftovers_first = true, .upward = true}},
    {packed | upper,             {}},
    {packed | lower,             {.upward = true}},

    {s | upper | contiguous | middle, {.columns = 2, .stripes = {8, 8}, .later_stripes = {4, 8},
                                       .ragged = Ragged::last}},
    {d | upper | contiguous | middle, {.columns = 2, .stripes = {4, 8}, .later_stripes = {2, 8},
                                       .ragged = Ragged::last}},
    {c | upper | contiguous | middle, {.columns = 2, .stripes = {2, 4}, .ragged = Ragged::last}},
    {z | upper | contiguous | middle, {.columns = 2, .ragged = Ragged::last}},
    {s | lower | contiguous | middle, {.columns = 2, .stripes = {2, 2}, .upward = true}},
    {d | lower | contiguous | middle, {.columns = 2, .stripes = {4, 8}, .later_stripes = {2, 8},
                                       .upward = true}},
    {c | lower | contiguous | middle, {.columns = 2, .stripes = {2, 4}, .upward = true}},
    {z | lower | contiguous | middle, {.columns = 2, .upward = true}},

    {s | lower | strided, {.stripes = {2, 2}, .upward = true}},
    {d | lower | strided, {.stripes = {4, 8}, .upward = true}},
    {c | lower | strided, {.stripes = {2, 4}, .upward = true}},
    {z | lower | strided, {.upward = true}},
    {s | strided,         {.stripes = {2, 2}}},
    {s,                   {.stripes = {8, 8}}},
    {d,                   {.stripes = {4, 8}}},
    {c,                   {.stripes = {2, 4}}},
    {z,                   {}},
};

// clang-format on
}  // namespace vtr::blas::variant
