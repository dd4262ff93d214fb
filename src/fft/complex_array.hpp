// The direction of a transform, and the two ways in which its complex data may lie in memory.
#pragma once

#include <utility>

#include "common/complex.hpp"

namespace vtr::fft {

// A view of complex numbers at any address: interleaved in one array, or split into an array of real parts
// and one of imaginary parts. A view of `const R` only reads.
template <class R>
struct ComplexArray {
    using Value = Complex<std::remove_const_t<R>>;
    using Number = std::conditional_t<std::is_const_v<R>, const Value, Value>;

    R* re;
    R* im;
    Index step;  // in reals: 2 for interleaved numbers and 1 for split ones

    ComplexArray(R* real_parts, R* imaginary_parts) : re(real_parts), im(imaginary_parts), step(1) {}
    ComplexArray(Number* numbers) : re(as_reals(numbers)), im(re + 1), step(2) {}

    // The one array of interleaved numbers; null for split ones.
    Number* interleaved() const { return step == 2 ? reinterpret_cast<Number*>(re) : nullptr; }

    Value operator[](Index i) const { return {load(re + i * step), load(im + i * step)}; }
    void set(Index i, Value value) const {
        store(re + i * step, value.re);
        store(im + i * step, value.im);
    }

    // The backward transform is the forward one with the real and the imaginary parts exchanged, in its input
    // and in its output. This is the view on which a forward transform gives one in `direction`. Do not ask
    // it for interleaved().
    ComplexArray facing(Direction direction) const {
        ComplexArray view = *this;
        if (direction == Direction::backward) std::swap(view.re, view.im);
        return view;
    }
};

}  // namespace vtr::fft
