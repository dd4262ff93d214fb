// The four-step method, for complex lines beyond the limits of a spec and for those that a program wants to
// share among its threads. <vtr/dft/threads.h> describes the steps.
#pragma once

#include "dft/node.hpp"

namespace vtr::dft {

// Gives the record its four_step_data. A failure changes nothing.
template <RealElement R>
Status make_four_step_plan(Node* record);

// The line computes that run such a plan. They take their own memory, and need no work area.
template <RealElement R>
void install_four_step_lines(Node* record);

}  // namespace vtr::dft
