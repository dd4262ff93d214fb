// The search for a pivot, in two passes: the largest magnitude is found a vector at a time, and only a caller
// that needs its place looks for it afterwards.
#pragma once

#include "common/loops.hpp"

namespace vtr::lapack {

// The largest |re| + |im| among the numbers that it has been shown, NaN left aside, or the start if that is
// larger.
template <Element T>
class LargestMagnitude {
public:
    using Real = RealOf<T>;

    VTR_INLINE explicit LargestMagnitude(Real start) : lanes_(Vec<Real>::broadcast(start)) {}

    // n elements of a pointer or a Strided vector.
    template <class X>
    VTR_INLINE void include(Index n, X x) {
        for_each_vector<T, is_complex<T> ? 2 : 1>(n, [&](auto at) VTR_INLINE_LAMBDA {
            Vec<T> sizes = abs_parts(at.load(x));
            if constexpr (is_complex<T>) sizes += swap_parts(sizes);
            lanes_ = extreme<Extreme::largest>(sizes.template as<Real>(), lanes_);
        });
    }

    VTR_INLINE Real value() const {
        Vec<Real> folded = extreme<Extreme::largest>(shuffle_words<2, 3, 0, 1>(lanes_), lanes_);
        if constexpr (Vec<Real>::lanes == 4) folded = extreme<Extreme::largest>(swap_parts(folded), folded);
        return folded[0];
    }

private:
    Vec<Real> lanes_;
};

}  // namespace vtr::lapack
