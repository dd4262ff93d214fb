// Problems on a rectangle or a box. Their sides are numbered ax, bx, ay, by, az, bz from 0, so that side s
// lies at one end of axis s / 2.
#pragma once

#include "pde/problem.hpp"

namespace vtr::pde {

// The caller's values for each side.
template <RealElement R>
using BoundaryValues = std::array<const R*, 6>;

// Records the letters of the sides; Problem::init does the rest of an init.
template <RealElement R>
void init_sides(const Problem<R>& problem, const char* letters);

template <RealElement R>
Status commit_cartesian(const Problem<R>& problem, R* f, const BoundaryValues<R>& boundary);

template <RealElement R>
Status solve_cartesian(const Problem<R>& problem, R* f, const BoundaryValues<R>& boundary);

}  // namespace vtr::pde
