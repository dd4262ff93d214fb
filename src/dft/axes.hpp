// The loops around the lines of a pass.
#pragma once

#include <cstdlib>

#include "dft/node.hpp"

namespace vtr::dft {

// One loop: `count` positions, so many reals apart in the input and in the output.
struct Axis {
    Index count, input_step, output_step;
};
inline constexpr Axis once{.count = 1, .input_step = 0, .output_step = 0};

// A nest of loops, of which the one added first runs fastest.
class Axes {
public:
    // An axis that only continues the last one is joined to it.
    void add(Axis axis) {
        is_empty_ |= axis.count < 1;
        if (axis.count <= 1) return;
        if (size_ > 0) {
            Axis& last = axes_[size_ - 1];
            if (last.count * last.input_step == axis.input_step &&
                last.count * last.output_step == axis.output_step) {
                last.count *= axis.count;
                return;
            }
        }
        axes_[size_++] = axis;
    }

    // Removes the axis along which the positions lie closest together.
    Axis take_densest() {
        if (size_ == 0) return once;
        const auto spread = [](const Axis& axis) {
            return std::abs(axis.input_step) + std::abs(axis.output_step);
        };
        Axis* densest = std::ranges::min_element(axes_, axes_ + size_, {}, spread);
        const Axis taken = *densest;
        std::copy(densest + 1, axes_ + size_, densest);
        --size_;
        return taken;
    }

    // body(input offset, output offset) at every position, like an odometer, until one answers other than 0.
    template <std::invocable<Index, Index> Body>
    Status for_each_position(Body body) const {
        if (is_empty_) return VTR_DFT_SUCCESS;
        Index digits[capacity];
        for (int a = 0; a < size_; ++a) digits[a] = 0;
        Index input_offset = 0;
        Index output_offset = 0;
        while (true) {
            if (const Status status = body(input_offset, output_offset)) return status;
            int a = 0;
            for (; a < size_ && digits[a] == axes_[a].count - 1; ++a) {
                input_offset -= digits[a] * axes_[a].input_step;
                output_offset -= digits[a] * axes_[a].output_step;
                digits[a] = 0;
            }
            if (a == size_) return VTR_DFT_SUCCESS;
            ++digits[a];
            input_offset += axes_[a].input_step;
            output_offset += axes_[a].output_step;
        }
    }

private:
    // Enough for any rank: each axis at least doubles a problem_size that has 63 bits, and one is the batch.
    static constexpr int capacity = 64;

    Axis axes_[capacity];
    int size_ = 0;
    bool is_empty_ = false;
};

}  // namespace vtr::dft
