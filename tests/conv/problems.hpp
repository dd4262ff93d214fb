// Problems for the tests of convolution: their description, their arrays, and their execution through a task.
#pragma once

#include <vtr/conv.h>

#include <vector>

#include "support/arrays.hpp"

namespace vtr::test {

// Pairs the type of the stored elements with the one the sums are computed in, so that one typed
// test covers both.
template <Element D, Element A>
struct Precisions {
    using Data = D;
    using Arithmetic = A;
};
using AllPrecisions =
    testing::Types<Precisions<double, double>, Precisions<float, double>, Precisions<float, float>,
                   Precisions<Complex<double>, Complex<double>>, Precisions<Complex<float>, Complex<double>>,
                   Precisions<Complex<float>, Complex<float>>>;

// One number for each dimension.
using Numbers = std::vector<int32_t>;

// body(index) for all indices below `shape`, with dimension 0 running fastest.
void for_each_index(const Numbers& shape, auto body) {
    Numbers index(shape.size());
    // After each call the inner loop adds 1 to the index and carries: shape {2, 3} gives {0, 0},
    // {1, 0}, {0, 1} and so on. A carry out of the last dimension leaves d at the rank and ends
    // the loop. Lengths must be at least 1, since the body runs before they are compared.
    for (size_t d = 0; d < shape.size();) {
        body(std::as_const(index));
        for (d = 0; d < shape.size() && ++index[d] == shape[d]; ++d) index[d] = 0;
    }
}

inline Index count_of(const Numbers& shape) {
    Index count = 1;
    for (const int32_t length : shape) count *= length;
    return count;
}

// Each stride is the product of the lengths before it: shape {4, 3, 2} gives {1, 4, 12}.
inline Numbers dense_strides(const Numbers& shape) {
    Numbers strides{1};
    for (size_t d = 1; d < shape.size(); ++d) strides.push_back(strides.back() * shape[d - 1]);
    return strides;
}

struct Layout {
    Numbers shape, strides;

    // From the lowest element.
    Index offset(const Numbers& index) const {
        Index sum = 0;
        for (size_t d = 0; d < shape.size(); ++d) {
            // A negative stride puts the last index at the lowest address. With length 4 and
            // stride -3, index 0 is at 9 and index 3 at 0, so offsets are never negative for
            // indices inside the shape.
            sum += Index{strides[d] < 0 ? index[d] + 1 - shape[d] : index[d]} * strides[d];
        }
        return sum;
    }

    // One more than the highest offset: shape {4, 3} with strides {1, -5} needs 1 + 3 + 10 = 14
    // elements.
    Index extent() const {
        Index sum = 1;
        for (size_t d = 0; d < shape.size(); ++d) sum += Index{shape[d] - 1} * std::abs(strides[d]);
        return sum;
    }
};

inline Layout dense(const Numbers& shape) { return {shape, dense_strides(shape)}; }

// An array that has filler in its gaps and ends `gap` bytes before a guard page.
template <Element D>
struct TestArray : Layout {
    GuardedArray<D> storage;

    explicit TestArray(const Layout& layout, size_t gap = 0)
        : Layout(layout), storage(extent(), filler<D>(), gap) {}
    TestArray(const Layout& layout, auto value_at, size_t gap) : TestArray(layout, gap) {
        // Where a stride is 0 several indices share one element, and the value set last holds for
        // all of them. Checks must therefore read the array back and not draw the values again.
        for_each_index(shape, [&](const Numbers& index) { set(index, value_at(index)); });
    }

    D operator[](const Numbers& index) const { return storage[offset(index)]; }
    void set(const Numbers& index, D value) { storage.set(offset(index), value); }
};

// A window takes output k from position start + k * decimation, separately in each dimension.
// Strides may be negative, and those of the inputs may be 0.
struct Case {
    int32_t job, mode;
    Layout x, y, z;
    Numbers start, decimation;

    int rank() const { return start.size(); }

    friend std::ostream& operator<<(std::ostream& out, const Case& c) {
        using testing::PrintToString;
        out << "job " << c.job << ", mode " << c.mode;
        for (const Layout* layout : {&c.x, &c.y, &c.z}) {
            out << ", " << PrintToString(layout->shape) << " by " << PrintToString(layout->strides);
        }
        return out << ", from " << PrintToString(c.start) << " every " << PrintToString(c.decimation);
    }
};

// All positions, on dense arrays.
inline Case whole_case(int32_t job, int32_t mode, const Numbers& x_shape, const Numbers& y_shape) {
    Numbers z_shape, start;
    for (size_t d = 0; d < x_shape.size(); ++d) {
        z_shape.push_back(x_shape[d] + y_shape[d] - 1);
        // Lengths 3 and 5 overlap at 7 positions: 0 to 6 for a convolution, -2 to 4 for a
        // correlation.
        start.push_back(job == VTR_CONV_CONVOLUTION ? 0 : 1 - x_shape[d]);
    }
    return {job, mode, dense(x_shape), dense(y_shape), dense(z_shape), start, Numbers(x_shape.size(), 1)};
}

// Dense for a third of the calls. Otherwise the dimensions may be exchanged, walk backwards or leave gaps.
inline Layout random_layout(Random& random, const Numbers& shape, bool allow_zero_strides) {
    Layout layout = dense(shape);
    if (random.between(0, 2) == 0) return layout;

    const int rank = shape.size();
    const int fastest = random.between(0, 2) == 0 ? random.between(0, rank - 1) : 0;
    int32_t stride = random.between(0, 2) == 0 ? 2 : 1;
    for (int turn = 0; turn < rank; ++turn) {
        // The order of the dimensions is rotated, not shuffled: at rank 3 with dimension 1 fastest
        // it is 1, 2, 0.
        const int d = (fastest + turn) % rank;
        layout.strides[d] = random.between(0, 3) == 0 ? -stride : stride;
        // `stride` itself keeps its value, so the dimensions that follow are spaced as if this one
        // had its full length.
        if (allow_zero_strides && random.between(0, 7) == 0) layout.strides[d] = 0;
        // The next stride steps over all that the dimensions so far can reach, with at times one
        // element more. Length 4 at stride 2 is followed by 8 or 9, so without zero strides no two
        // indices share an element.
        stride = stride * shape[d] + random.between(0, 1);
    }
    return layout;
}

// Any job, window and layouts for two shapes.
inline Case random_case(Random& random, int32_t mode, const Numbers& x_shape, const Numbers& y_shape) {
    Case c = whole_case(random.between(1, 2), mode, x_shape, y_shape);
    for (int d = 0; d < c.rank(); ++d) {
        if (random.between(0, 1) == 0) continue;
        const int32_t skipped = random.between(0, c.z.shape[d] - 1);
        c.start[d] += skipped;
        c.decimation[d] = random.between(0, 1) == 0 ? 1 : random.between(2, 5);
        // The number of steps that still fit: of 10 positions with 3 skipped and a decimation of
        // 4, positions 3 and 7 are left, so 2.
        const int32_t most = (c.z.shape[d] - 1 - skipped) / c.decimation[d] + 1;
        // About a quarter of these draws allow at most four outputs, so that short windows are
        // frequent even on long inputs.
        c.z.shape[d] =
            random.between(0, 3) == 0 ? std::min<Index>(most, random.between(1, 4)) : random.between(1, most);
    }
    c.x = random_layout(random, x_shape, /*allow_zero_strides=*/true);
    c.y = random_layout(random, y_shape, /*allow_zero_strides=*/true);
    // Outputs that shared an element would overwrite each other, and z could not be compared index
    // by index.
    c.z = random_layout(random, c.z.shape, /*allow_zero_strides=*/false);
    return c;
}

// Each length from 1 to its limit.
inline Numbers random_shape(Random& random, Numbers limits) {
    for (int32_t& length : limits) length = random.between(1, length);
    return limits;
}

// A variable and not a function, because Task passes its address to the library.
template <Element T>
inline constexpr int32_t precision_code = std::same_as<RealOf<T>, float> ? VTR_CONV_SINGLE : VTR_CONV_DOUBLE;

// A task for one scope.
template <Element D, Element A>
class Task {
public:
    // Shapes are fixed when the task is made, whereas strides are passed on each run, which is why
    // the case is kept. The task belongs to this object until the destructor deletes it.
    explicit Task(const Case& c) : case_(c) {
        const int32_t type = is_complex<D> ? VTR_CONV_COMPLEX : VTR_CONV_REAL;
        EXPECT_EQ(vtr_conv_NewTask(&task_, c.job, 0, c.mode, type, precision_code<D>, c.rank(),
                                   c.x.shape.data(), c.y.shape.data(), c.z.shape.data()),
                  0);
        EXPECT_EQ(vtr_conv_EditTask(task_, VTR_CONV_EDIT_START, c.start.data()), 0);
        EXPECT_EQ(vtr_conv_EditTask(task_, VTR_CONV_EDIT_DECIMATION, c.decimation.data()), 0);
        EXPECT_EQ(vtr_conv_EditTask(task_, VTR_CONV_EDIT_INTERNAL_PRECISION, &precision_code<A>), 0);
    }
    ~Task() { vtr_conv_DeleteTask(&task_); }

    vtr_conv_status run(const D* x, const D* y, D* z) {
        return vtr_conv_Exec(task_, x, case_.x.strides.data(), y, case_.y.strides.data(), z,
                             case_.z.strides.data());
    }
    vtr_conv_status run(const TestArray<D>& x, const TestArray<D>& y, TestArray<D>& z) {
        return run(x.storage.data(), y.storage.data(), z.storage.data());
    }

private:
    Case case_;
    vtr_conv_task* task_ = nullptr;
};

}  // namespace vtr::test
