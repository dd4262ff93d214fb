// The execution of a task: checks the arguments, fills in what was left open, and chooses a method and the
// types.
#include "conv/problem.hpp"

namespace vtr::conv {
namespace {

// The pointers as the caller passed them. Null strides stand for a dense layout, and strides count
// elements, not bytes.
struct Arguments {
    const void* x;
    const int32_t* x_strides;
    const void* y;
    const int32_t* y_strides;
    void* z;
    const int32_t* z_strides;
};

// Any number but that of a convolution ends up as a correlation here, so later code has two cases
// only.
Job job_of(const vtr_conv_task& task) {
    return task.job == VTR_CONV_CONVOLUTION ? Job::convolution : Job::correlation;
}

// A shape that was not given has lengths of 0.
Index length_of(const int32_t* shape, int d) { return shape ? shape[d] : 0; }

// A job whose number is none of the two is a correlation that starts at 0.
Window window_of(const vtr_conv_task& task, int d) {
    // With 4 elements in x the usual start is -3, the first position at which the inputs of a
    // correlation meet.
    const Index usual_start = task.job == VTR_CONV_CORRELATION ? 1 - length_of(task.x_shape, d) : 0;
    return {.start = task.start ? task.start[d] : usual_start,
            .decimation = task.decimation ? task.decimation[d] : 1};
}

// The lengths are tested first, since the range of positions below makes sense only if they are
// positive.
Status check_dimension(const vtr_conv_task& task, const Arguments& arguments, int d) {
    const Index nx = length_of(task.x_shape, d);
    const Index ny = length_of(task.y_shape, d);
    const Index nz = length_of(task.z_shape, d);
    if (nx < 1) return VTR_CONV_BAD_X_SHAPE;
    if (ny < 1) return VTR_CONV_BAD_Y_SHAPE;
    if (nz < 1) return VTR_CONV_BAD_Z_SHAPE;
    // A step of 0 would put all outputs of this dimension on one element. For x and y it is
    // allowed, as they are only read.
    if (arguments.z_strides && arguments.z_strides[d] == 0) return VTR_CONV_ZERO_Z_STRIDE;

    // The positions at which the inputs overlap, with the end excluded. For nx = 3 and ny = 5 a
    // convolution has 0 to 6, and a correlation -2 to 4.
    const Interval positions =
        job_of(task) == Job::convolution ? Interval{0, nx + ny - 1} : Interval{1 - nx, ny};
    const Window window = window_of(task, d);
    if (!positions.has(window.start)) return VTR_CONV_BAD_START;
    // As the decimation is positive, positions only rise, so testing the first and the last covers
    // those between. In a convolution with positions 0 to 6, start 0 and decimation 3, three
    // outputs end at 6 and pass; a fourth would lie at 9.
    if (window.decimation < 1 || !positions.has(window.position(nz - 1))) return VTR_CONV_BAD_DECIMATION;
    return VTR_CONV_SUCCESS;
}

// The first fault that is found counts. At rank 1 each pointer is followed by its length; at the other ranks
// the three pointers come first.
Status check(const vtr_conv_task& task, const Arguments& arguments) {
    const bool is_line = task.rank == 1;
    const bool loses_precision =
        task.data_precision != VTR_CONV_SINGLE && task.internal_precision == VTR_CONV_SINGLE;
    // Other ranks let this combination through, and compute_in_precision_of_task then takes double
    // arithmetic.
    if (is_line && loses_precision) return VTR_CONV_UNSUPPORTED;
    if (task.rank < 1 || task.rank > VTR_CONV_MAX_RANK) return VTR_CONV_BAD_RANK;

    if (!arguments.x) return VTR_CONV_NULL_X;
    if (is_line && length_of(task.x_shape, 0) < 1) return VTR_CONV_BAD_X_SHAPE;
    if (!arguments.y) return VTR_CONV_NULL_Y;
    if (is_line && length_of(task.y_shape, 0) < 1) return VTR_CONV_BAD_Y_SHAPE;
    if (!arguments.z) return VTR_CONV_NULL_Z;

    // A missing shape fails here through its length of 0, which lets read_array index the shapes
    // without a test.
    for (int d = 0; d < task.rank; ++d) {
        if (const Status status = check_dimension(task, arguments, d)) return status;
    }
    return VTR_CONV_SUCCESS;
}

// This and read_windows write nothing beyond the rank: clearing seven dimensions would take a good part of a
// short call.
template <class T>
Array<T> read_array(T* lowest, int rank, const int32_t* shape, const int32_t* strides) {
    Array<T> array;
    array.lowest = lowest;
    array.first = lowest;
    array.rank = rank;
    Index dense_stride = 1;
    for (int d = 0; d < rank; ++d) {
        const Index length = shape[d];
        const Index stride = strides ? strides[d] : dense_stride;
        array.lengths[d] = length;
        array.strides[d] = stride;
        // The given address stays the lowest in memory, while index 0 moves to the far end: length
        // 4 and stride -2 put it 6 elements up, and index 3 at the given address.
        if (stride < 0) array.first -= (length - 1) * stride;
        // Lengths 3, 4 and 5 give the strides 1, 3 and 12. The product saturates because several
        // large lengths could overflow it.
        dense_stride = saturated_product(dense_stride, length);
    }
    return array;
}

std::array<Window, VTR_CONV_MAX_RANK> read_windows(const vtr_conv_task& task) {
    std::array<Window, VTR_CONV_MAX_RANK> windows;
    for (int d = 0; d < task.rank; ++d) windows[d] = window_of(task, d);
    return windows;
}

// D is the type of the stored elements, A that of the arithmetic. The methods rewrite the problem
// as they go, so it is built afresh for each call.
template <Element D, Element A>
Status compute(const vtr_conv_task& task, const Arguments& arguments) {
    Problem<D> problem{
        .job = job_of(task),
        .x = read_array(static_cast<const D*>(arguments.x), task.rank, task.x_shape, arguments.x_strides),
        .y = read_array(static_cast<const D*>(arguments.y), task.rank, task.y_shape, arguments.y_strides),
        .z = read_array(static_cast<D*>(arguments.z), task.rank, task.z_shape, arguments.z_strides),
        .windows = read_windows(task),
    };
    if (task.mode == VTR_CONV_DIRECT) return compute_directly<D, A>(problem);
    return compute_by_faster_method<D, A>(problem);
}

template <Element Single, Element Double>
Status compute_in_precision_of_task(const vtr_conv_task& task, const Arguments& arguments) {
    if (task.data_precision != VTR_CONV_SINGLE) return compute<Double, Double>(task, arguments);
    if (task.internal_precision != VTR_CONV_SINGLE) return compute<Single, Double>(task, arguments);
    return compute<Single, Single>(task, arguments);
}

// The check has to come first: what follows reads shapes and forms addresses without testing them.
Status execute(const vtr_conv_task& task, const Arguments& arguments) {
    if (const Status status = check(task, arguments)) return status;
    if (task.type == VTR_CONV_COMPLEX) {
        return compute_in_precision_of_task<Complex<float>, Complex<double>>(task, arguments);
    }
    return compute_in_precision_of_task<float, double>(task, arguments);
}

}  // namespace
}  // namespace vtr::conv

// A failure stays in the task: later calls return the same status at once and leave z alone.
vtr_conv_status vtr_conv_Exec(vtr_conv_task* task, const void* x, const int32_t* xstride, const void* y,
                              const int32_t* ystride, void* z, const int32_t* zstride) {
    if (!task) return VTR_CONV_NULL_ARGUMENT;
    if (task->status != VTR_CONV_SUCCESS) return task->status;
    // Set before the arguments are checked, so a refused call commits the task too.
    task->committed = 1;
    task->status = vtr::conv::execute(
        *task, {.x = x, .x_strides = xstride, .y = y, .y_strides = ystride, .z = z, .z_strides = zstride});
    return task->status;
}

// Takes x and its strides from the task. The null test cannot be left to vtr_conv_Exec, as the
// task is read to make the call.
vtr_conv_status vtr_conv_ExecX(vtr_conv_task* task, const void* y, const int32_t* ystride, void* z,
                               const int32_t* zstride) {
    if (!task) return VTR_CONV_NULL_ARGUMENT;
    return vtr_conv_Exec(task, task->x_data, task->x_stride, y, ystride, z, zstride);
}
