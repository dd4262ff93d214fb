// The arithmetic of the six trigonometric transforms. A kernel works in place, takes no memory, and gives
// twice the sum that vtr/pde.h states, so that a forward and a backward one together multiply by 2 n.
#pragma once

#include "pde/parameters.hpp"

namespace vtr::pde {

enum class TrigType {
    sine = VTR_TRIG_SINE,
    cosine = VTR_TRIG_COSINE,
    staggered_cosine = VTR_TRIG_STAGGERED_COSINE,
    staggered_sine = VTR_TRIG_STAGGERED_SINE,
    doubly_staggered_cosine = VTR_TRIG_DOUBLY_STAGGERED_COSINE,
    doubly_staggered_sine = VTR_TRIG_DOUBLY_STAGGERED_SINE
};

constexpr bool is_doubly_staggered(TrigType type) {
    return type == TrigType::doubly_staggered_cosine || type == TrigType::doubly_staggered_sine;
}

template <RealElement R>
struct Kernel {
    TrigType type;
    Index n;
    R* tables;
    Handle handle;  // a real transform of length n in place, with its spectrum in the permuted format

    void fill_tables() const;

    // The sine kernel works on x[1] to x[n - 1] and clears x[0], the cosine kernel on x[0] to x[n], and all
    // others on x[0] to x[n - 1]. Fails with VTR_PDE_TRANSFORM_FAILED or VTR_PDE_ZERO_DIVISOR.
    Status run(Direction direction, R* x) const;
};

}  // namespace vtr::pde
