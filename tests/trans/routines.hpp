// The exported copies and sums by element type, for tests and benchmarks.
#pragma once

#include <vtr/trans.h>

#include "support/routines.hpp"

namespace vtr {

template <Element T>
constexpr auto omatcopy = pick<T>(vtr_trans_vtr_somatcopy, vtr_trans_vtr_domatcopy, vtr_trans_vtr_comatcopy,
                                  vtr_trans_vtr_zomatcopy);
template <Element T>
constexpr auto omatcopy2 = pick<T>(vtr_trans_vtr_somatcopy2, vtr_trans_vtr_domatcopy2,
                                   vtr_trans_vtr_comatcopy2, vtr_trans_vtr_zomatcopy2);
template <Element T>
constexpr auto imatcopy = pick<T>(vtr_trans_vtr_simatcopy, vtr_trans_vtr_dimatcopy, vtr_trans_vtr_cimatcopy,
                                  vtr_trans_vtr_zimatcopy);
template <Element T>
constexpr auto omatadd =
    pick<T>(vtr_trans_vtr_somatadd, vtr_trans_vtr_domatadd, vtr_trans_vtr_comatadd, vtr_trans_vtr_zomatadd);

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
