// The orders of summation of level 2, one table for each algorithm; order.hpp explains the fields. The first
// row that serves a variant holds. Leftover columns take the first such row that has single columns.
//
// Where the terms reach an element column after column, the size of a group changes no bit, and it is four.
#pragma once

#include "blas/level2/order.hpp"

namespace vtr::blas::variant {
// clang-format off

// y += A x for a band, from the left.
inline constexpr OrderFor band_by_columns[] = {{0, {.columns = 4}}, {0, {}}};

// y += op(A) x for a band, from the left.
inline constexpr OrderFor band_by_sums[] = {
    {s | contiguous,             {.columns = 2, .first = {8, 8}, .later = {4, 8}}},
    {d | contiguous,             {.columns = 2, .first = {4, 8}, .later = {2, 8}}},
    {c | contiguous,             {.columns = 2, .first = {2, 4}}},
    {z | contiguous,             {.columns = 4}},
    {s | strided | middle,       {.first = {2, 2}, .terms = Terms::half_paired}},
    {d | strided | middle,       {.first = {4, 8}, .terms = Terms::paired}},
    {c | strided | middle,       {.first = {2, 4}, .terms = Terms::paired}},
    {s | strided,                {.first = {2, 2}}},
    {z | strided | edge | plain, {.first = {2, 2}}},
    {s,                          {.first = {8, 8}}},
    {d,                          {.first = {4, 8}}},
    {c,                          {.first = {2, 4}}},
    {z,                          {}},
};

// y += A x from one triangle, from the left. In `own`, a row's own digit is its diagonal term and s is alpha
// times its dot product. That starts with `own_sums`, unless they have an r, the sum of the other rows.
inline constexpr Spelling upper_own = "y0123s,y123s,y23s,y3s", upper_sums = ",0,01,012",
                          lower_own = "y0s,y01s,y012s,y0123s", lower_sums = "123,23,3,";
inline constexpr OrderFor self_adjoint[] = {
    {s | dense | upper, {.columns = 4, .own = upper_own, .own_sums = upper_sums, .first = {4}}},
    {s | dense | lower, {.columns = 4, .own = lower_own, .own_sums = lower_sums, .first = {4}}},
    {z | dense | upper, {.columns = 4, .own = upper_own, .own_sums = upper_sums}},
    {z | dense | lower, {.columns = 4, .own = lower_own, .own_sums = lower_sums}},
    {dense | upper,     {.columns = 4, .own = upper_own, .own_sums = upper_sums, .first = {2}}},
    {dense | lower,     {.columns = 4, .own = lower_own, .own_sums = lower_sums, .first = {2}}},

    {s | packed | upper | contiguous, {.columns = 2, .own = upper_own, .own_sums = upper_sums, .first = {8}}},
    {d | packed | upper | contiguous, {.columns = 2, .own = upper_own, .own_sums = upper_sums, .first = {4}}},
    {s | packed | lower | contiguous, {.columns = 2, .own = "y0s,y(10)s", .own_sums = lower_sums,
                                       .first = {8}}},
    {d | packed | lower | contiguous, {.columns = 2, .own = "y0s,y(10)s", .own_sums = lower_sums,
                                       .first = {4}}},
    {c | packed | upper | contiguous, {.columns = 4, .own = "y1230s,y123s,y23s,y3s",
                                       .own_sums = "r,r0,10r,120r", .first = {2}}},
    {c | packed | upper | strided,    {.columns = 4, .own = "y0s123,y123s,y23s,y3s",
                                       .own_sums = "r,r0,1r0,12r0", .first = {2}}},
    {c | packed | lower,              {.columns = 4, .own = "y0s,01ys,012ys,0123ys", .own_sums = lower_sums,
                                       .first = {2}}},
    {z | packed | upper | contiguous, {.columns = 4, .update = "y1023", .own = "y123s0,y1s23,y23s,y3s",
                                       .own_sums = "r,r0,10r,120r"}},
    {z | packed | upper | strided,    {.columns = 4, .update = "y1023", .own = "ys0123,y1s23,y23s,y3s",
                                       .own_sums = "r,r0,1r0,12r0"}},
    {z | packed | upper,              {.own = "ys0"}},
    {z | packed | lower | contiguous, {.columns = 4, .update = "y1023", .own = "y0s,y10s,y102s,y1023s",
                                       .own_sums = lower_sums}},
    {z | packed | lower | strided,    {.columns = 2, .update = "y10", .own = "y0s,y10s",
                                       .own_sums = lower_sums}},

    // The element between the columns of a pair reaches y through the dot products.
    {s | band | upper | contiguous | edge, {.columns = 2, .own = "y0s,y01s", .own_sums = "1,", .first = {4}}},
    {d | band | upper | contiguous | edge, {.columns = 2, .own = "y0s,y01s", .own_sums = "1,", .first = {2}}},
    {s | band | contiguous | middle,       {.columns = 2, .own = "y0s,y1s", .own_sums = "1,0", .first = {4},
                                            .ragged = Ragged::first}},
    {d | band | contiguous | middle,       {.columns = 2, .own = "y0s,y1s", .own_sums = "1,0", .first = {2},
                                            .ragged = Ragged::first}},

    {s | strided, {.own = "y0s", .first = {2, 2}}},
    {s,           {.own = "y0s", .first = {8, 8}}},
    {d,           {.own = "y0s", .first = {4, 8}}},
    {c,           {.own = "y0s", .first = {2, 4}}},
    {z,           {.own = "y0s"}},
};

// x := A x, from the shortest column on. In `own`, y is the diagonal term.
inline constexpr OrderFor product_by_columns[] = {
    {c | dense | lower | unit,           {.columns = 4, .leftovers_first = true, .own = "1y23,y23,y3,y"}},
    {c | z | dense | lower,              {.columns = 4, .leftovers_first = true, .own = "123y,y23,y3,y"}},
    {c | z | dense | upper | unit,       {.columns = 4, .leftovers_first = true, .own = "123y,y23,y3,y"}},
    {c | packed | upper | strided,       {.columns = 4, .update = "01y(23)"}},
    {packed | upper,                     {.columns = 4, .update = "0123y"}},
    {packed | lower,                     {.columns = 4, .update = "3210y"}},
    {band | lower | contiguous | middle, {.columns = 2, .update = "y10"}},
    {0,                                  {.columns = 4}},
    {0,                                  {}},
};

// x := op(A) x, from the longest column on. A dot product starts with the group's own terms.
inline constexpr OrderFor product_by_sums[] = {
    {s | d | dense | strided, {}},
    {s | d | z | dense,       {.columns = 4}},
    {c | dense,               {.columns = 4, .first = {2}}},
    {s | packed,              {.columns = 4, .first = {4}}},
    {d | c | packed,          {.columns = 4, .first = {2}}},
    {z | packed,              {.columns = 4}},

    {s | band | contiguous | middle,       {.first = {8, 16}, .later = {4, 16}}},
    {d | band | contiguous | middle,       {.first = {4, 8}, .later = {2, 8}}},
    {c | band | contiguous | middle,       {.first = {2, 8}}},
    {s | band | contiguous,                {.first = {8, 8}}},
    {c | band | contiguous,                {.first = {2, 4}}},
    {z | band | contiguous | edge | plain, {.first = {2, 2}}},
    {s | band | strided | upper,           {.first = {2, 2}, .upward = true}},
    {d | band | strided | upper,           {.first = {4, 8}, .upward = true}},
    {c | band | strided | upper,           {.first = {2, 4}, .terms = Terms::paired, .upward = true}},
    {z | band | strided | upper,           {.upward = true}},
    {s | band,                             {.first = {2, 2}}},
    {d | band,                             {.first = {4, 8}}},
    {c | band,                             {.first = {2, 4}, .terms = Terms::paired}},
    {0,                                    {}},
};

// x := inverse(A) x, from the longest column on.
inline constexpr OrderFor solve_by_columns[] = {
    {z | dense | upper | non_unit | strided, {.columns = 4, .update = "y3210", .own = "y,y0,y10,y120"}},
    {z | dense | upper,                      {.columns = 4, .update = "y3210"}},
    {z | dense | lower | unit | strided,     {.columns = 4}},
    {z | dense | lower,                      {.columns = 4, .own = "y,y0,y10,y120"}},
    {z | packed | strided,                   {.columns = 4}},
    {packed | upper,                         {.columns = 4, .update = "y3210"}},
    {packed | lower,                         {.columns = 4, .own = "y,y0,y01,y021"}},
    {0,                                      {.columns = 4}},
    {0,                                      {}},
};

// x := inverse(op(A)) x, from the shortest column on. The group's own terms come last.
inline constexpr OrderFor solve_by_sums[] = {
    {s | packed | upper,         {.columns = 4, .leftovers_first = true, .first = {4}}},
    {s | packed | lower,         {.columns = 4, .leftovers_first = true, .first = {4}, .upward = true}},
    {d | c | packed | upper,     {.columns = 4, .leftovers_first = true, .first = {2}}},
    {d | c | packed | lower,     {.columns = 4, .leftovers_first = true, .first = {2}, .upward = true}},
    {z | dense | packed | upper, {.columns = 4, .leftovers_first = true}},
    {z | dense | packed | lower, {.columns = 4, .leftovers_first = true, .upward = true}},
    {packed | upper,             {}},
    {packed | lower,             {.upward = true}},

    {s | upper | contiguous | middle, {.columns = 2, .first = {8, 8}, .later = {4, 8},
                                       .ragged = Ragged::last}},
    {d | upper | contiguous | middle, {.columns = 2, .first = {4, 8}, .later = {2, 8},
                                       .ragged = Ragged::last}},
    {c | upper | contiguous | middle, {.columns = 2, .first = {2, 4}, .ragged = Ragged::last}},
    {z | upper | contiguous | middle, {.columns = 2, .ragged = Ragged::last}},
    {s | lower | contiguous | middle, {.columns = 2, .first = {2, 2}, .upward = true}},
    {d | lower | contiguous | middle, {.columns = 2, .first = {4, 8}, .later = {2, 8}, .upward = true}},
    {c | lower | contiguous | middle, {.columns = 2, .first = {2, 4}, .upward = true}},
    {z | lower | contiguous | middle, {.columns = 2, .upward = true}},

    {s | lower | strided, {.first = {2, 2}, .upward = true}},
    {d | lower | strided, {.first = {4, 8}, .upward = true}},
    {c | lower | strided, {.first = {2, 4}, .upward = true}},
    {z | lower | strided, {.upward = true}},
    {s | strided,         {.first = {2, 2}}},
    {s,                   {.first = {8, 8}}},
    {d,                   {.first = {4, 8}}},
    {c,                   {.first = {2, 4}}},
    {z,                   {}},
};

// clang-format on
}  // namespace vtr::blas::variant
