// The exported copies and sums by element type, for tests and benchmarks.
#pragma once

#include <vtr/trans.h>

#include "support/routines.hpp"

namespace vtr {

// TRANS(omatcopy) is vtr_trans_vtr_domatcopy where T is double.
#define TRANS(name) \
    pick<T>(vtr_trans_vtr_s##name, vtr_trans_vtr_d##name, vtr_trans_vtr_c##name, vtr_trans_vtr_z##name)

// A factor as these routines take it.
template <Element T>
auto as_factor(const T& value) {
    if constexpr (std::same_as<T, Complex<double>>) {
        return &value;
    } else {
        return value;
    }
}

}  // namespace vtr
