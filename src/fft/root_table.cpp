// Fills the two small tables from which all roots of one order follow.
#include "fft/root_table.hpp"

#include <bit>

#include "fft/roots.hpp"

namespace vtr::fft {
namespace {

// The step is the power of two at or below sqrt(n).
int log2_of_step(Index n) { return (std::bit_width(size_t(n)) - 1) / 2; }

// The coarse roots up to the one that is nearest to root number `last`.
Index coarse_count(Index last, Index step) { return (last + step / 2) / step + 1; }

}  // namespace

size_t RootTable::bytes(Index n) {
    const Index step = Index{1} << log2_of_step(n);
    return step * sizeof(Number) + coarse_count(n - 1, step) * sizeof(CoarseRoot);
}

RootTable::RootTable(Index n, Index last, void* memory)
    : log2_step_(log2_of_step(n)),
      step_(Index{1} << log2_step_),
      fine_(static_cast<Number*>(memory)),
      coarse_(reinterpret_cast<CoarseRoot*>(fine_ + step_)) {
    const Index centre = step_ / 2;
    for (Index j = 0; j <= centre; ++j) {
        const Root turn = unit_root(j, n);
        const Number turn_minus_one = Number::broadcast(rounded<double>({turn.cosine - 1, turn.sine}));
        fine_[centre - j] = conj(turn_minus_one);
        if (centre + j < step_) fine_[centre + j] = turn_minus_one;
    }

    const Index count = coarse_count(last, step_);
    for (Index c = 0; c < count; ++c) {
        const Root root = unit_root(c * step_, n);
        const Complex<double> head = rounded<double>(root);
        const Complex<double> remainder = rounded<double>({root.cosine - head.re, root.sine - head.im});
        coarse_[c] = {Number::broadcast(head), Number::broadcast(remainder)};
    }
}

}  // namespace vtr::fft
