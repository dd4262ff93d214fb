// The compute functions of a planned node.
#pragma once

#include "dft/node.hpp"

namespace vtr::dft {

// Commits a node whose records, flags and workspace are ready.
template <RealElement R>
void install_dispatchers(Node* head);

}  // namespace vtr::dft
