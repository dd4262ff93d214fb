// The ways to make a term of an entry a and an element x. They round differently, and which one a BSR kernel
// takes is part of its interface. The term is always entry(a) times element(x), where a and x are numbers in
// registers: one, a vector of them, or a row of several dense columns.
#pragma once

#include "spblas/columns.hpp"

namespace vtr::sparse::term {

// a x
struct Plain {
    template <class Numbers>
    Numbers entry(Numbers a) const {
        return a;
    }
    template <class Numbers>
    Numbers element(Numbers x) const {
        return x;
    }
};

// -a x
struct Negated : Plain {
    template <class Numbers>
    Numbers entry(Numbers a) const {
        return -a;
    }
};

// (a alpha) x
template <Element T>
struct AlphaWithEntry : Plain {
    Factor<T> alpha;
    template <class Numbers>
    Numbers entry(Numbers a) const {
        return a * alpha;
    }
};

// a (alpha x)
template <Element T>
struct AlphaWithElement : Plain {
    Factor<T> alpha;
    template <class Numbers>
    Numbers element(Numbers x) const {
        return x * alpha;
    }
};

// a x, but the terms that one block has for an element are summed first, and alpha times their sum is added.
template <Element T>
struct AlphaWithSum : Plain {
    Factor<T> alpha;
};

template <class Term>
inline constexpr bool sums_first = false;
template <Element T>
inline constexpr bool sums_first<AlphaWithSum<T>> = true;

}  // namespace vtr::sparse::term
