// Problems on a sphere. Axis 0 is the longitude and axis 1 the polar angle, so a row of the grid lies on a
// circle of latitude.
#pragma once

#include "pde/problem.hpp"

namespace vtr::pde {

// Records the range of the polar angle; Problem::init does the rest of an init.
template <RealElement R>
void init_polar_range(const Problem<R>& problem, R first_angle, R last_angle);

template <RealElement R>
Status commit_sphere(const Problem<R>& problem, R* f);

template <RealElement R>
Status solve_sphere(const Problem<R>& problem, R* f);

}  // namespace vtr::pde
