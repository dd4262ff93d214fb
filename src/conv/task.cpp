// The life of a task: creation, copying, editing and deletion. Execution is in execute.cpp.
#include <vtr/conv.h>
#include <vtr/service.h>

namespace {

// A task is one zeroed block that carries its own copies of the shape, stride, start and
// decimation arrays, with pointers into its own stores. Creation and copying build the whole block
// first and hand it to the caller as the last step, so a failure leaves the caller's pointer as it
// was. Copying and editing first return any bad status recorded in the task. Private data is
// copied and cleaned up through callbacks that the task holds.
constexpr int32_t task_alignment = 4096;
constexpr int32_t last_parameter = 19;  // numbers from 1 up to here are known, though few can be edited

vtr_conv_task* allocate_task() {
    // Zeroing matters: creation sets neither start, decimation nor the private data, so these
    // begin as null.
    return static_cast<vtr_conv_task*>(vtr_serv_vtr_calloc(1, sizeof(vtr_conv_task), task_alignment));
}

// Copies one number for each dimension into a store of the task, and answers the store; null for no numbers.
int32_t* keep(const int32_t* numbers, int32_t rank, int32_t* store) {
    if (!numbers) return nullptr;
    for (int32_t d = 0; d < rank; ++d) store[d] = numbers[d];
    return store;
}

// Replaces each array that the task points to by a copy in the task's own store.
void keep_all_arrays(vtr_conv_task& task) {
    task.start = keep(task.start, task.rank, task.start_store);
    task.decimation = keep(task.decimation, task.rank, task.decimation_store);
    task.x_shape = keep(task.x_shape, task.rank, task.x_shape_store);
    task.y_shape = keep(task.y_shape, task.rank, task.y_shape_store);
    task.z_shape = keep(task.z_shape, task.rank, task.z_shape_store);
    task.x_stride = keep(task.x_stride, task.rank, task.x_stride_store);
}

}  // namespace

vtr_conv_status vtr_conv_NewTask(vtr_conv_task** task, int32_t job, int32_t create_option, int32_t mode,
                                 int32_t type, int32_t precision, int32_t rank, const int32_t* xshape,
                                 const int32_t* yshape, const int32_t* zshape) {
    return vtr_conv_NewTaskX(task, job, create_option, mode, type, precision, rank, xshape, yshape, zshape,
                             nullptr, nullptr);
}

vtr_conv_status vtr_conv_NewTaskX(vtr_conv_task** task, int32_t job, int32_t create_option, int32_t mode,
                                  int32_t type, int32_t precision, int32_t rank, const int32_t* xshape,
                                  const int32_t* yshape, const int32_t* zshape, const void* x,
                                  const int32_t* xstride) {
    if (!task) return VTR_CONV_NULL_ARGUMENT;
    // The rank bounds the loops in keep, so it is checked before any array is read.
    if (rank > VTR_CONV_MAX_RANK) return VTR_CONV_BAD_RANK;
    vtr_conv_task* made = allocate_task();
    if (!made) return VTR_CONV_NO_MEMORY_FOR_TASK;

    made->job = job;
    made->create_option = create_option;
    made->mode = mode;
    made->type = type;
    made->data_precision = precision;
    made->internal_precision = precision;
    made->rank = rank;
    made->x_shape = keep(xshape, rank, made->x_shape_store);
    made->y_shape = keep(yshape, rank, made->y_shape_store);
    made->z_shape = keep(zshape, rank, made->z_shape_store);
    made->x_stride = keep(xstride, rank, made->x_stride_store);
    // Only the address is kept, so copies of the task refer to the same x.
    made->x_data = x;
    *task = made;
    return VTR_CONV_SUCCESS;
}

vtr_conv_status vtr_conv_CopyTask(vtr_conv_task** copy, const vtr_conv_task* task) {
    if (!copy || !task) return VTR_CONV_NULL_ARGUMENT;
    if (task->status != VTR_CONV_SUCCESS) return task->status;
    vtr_conv_task* made = allocate_task();
    if (!made) return VTR_CONV_NO_MEMORY_FOR_TASK;

    *made = *task;
    // After the assignment the pointers still lead into the stores of the source. Without this
    // step the copy would dangle once the source is deleted.
    keep_all_arrays(*made);
    if (task->private_data) {
        // Private data without a copy callback counts as a failure.
        const bool copied =
            task->private_copy && task->private_copy(made, &made->private_data, task->private_data) == 0;
        if (!copied) {
            // Frees the block alone. vtr_conv_DeleteTask would also release private_data, which
            // may still be the pointer taken over from the source.
            vtr_serv_vtr_free(made);
            return VTR_CONV_PRIVATE_COPY_FAILED;
        }
    }
    *copy = made;
    return VTR_CONV_SUCCESS;
}

vtr_conv_status vtr_conv_EditTask(vtr_conv_task* task, int32_t parameter, const int32_t* value) {
    if (!task) return VTR_CONV_NULL_ARGUMENT;
    if (task->status != VTR_CONV_SUCCESS) return task->status;
    // Cleared before the remaining checks, so even an edit that is then rejected, such as one with
    // a null value, leaves the task uncommitted.
    task->committed = 0;
    if (!value) return VTR_CONV_NULL_ARGUMENT;
    if (parameter < 1 || parameter > last_parameter) return VTR_CONV_UNKNOWN_PARAMETER;

    switch (parameter) {
    case VTR_CONV_EDIT_MODE: task->mode = *value; break;
    case VTR_CONV_EDIT_OPTION: task->edit_option = *value; break;
    // Reads one number per dimension: at rank 3, value must hold three. The scalar parameters read
    // just one.
    case VTR_CONV_EDIT_START: task->start = keep(value, task->rank, task->start_store); break;
    case VTR_CONV_EDIT_DECIMATION: task->decimation = keep(value, task->rank, task->decimation_store); break;
    case VTR_CONV_EDIT_INTERNAL_PRECISION: task->internal_precision = *value; break;
    default: return VTR_CONV_NOT_EDITABLE;
    }
    return VTR_CONV_SUCCESS;
}

vtr_conv_status vtr_conv_DeleteTask(vtr_conv_task** task) {
    if (!task) return VTR_CONV_NULL_ARGUMENT;
    vtr_conv_task* old = *task;
    // Deleting twice through the same pointer succeeds, since the first call sets it to null.
    if (!old) return VTR_CONV_SUCCESS;

    bool cleaned_up = true;
    if (old->private_data) {
        // Runs while the task is still intact. The block of private data is freed below whatever
        // the result, so the callback must release only what hangs from it. A missing callback is
        // reported as a failed cleanup, yet the task is gone all the same.
        cleaned_up = old->private_cleanup && old->private_cleanup(old, old->private_data) == 0;
        vtr_serv_vtr_free(old->private_data);
    }
    vtr_serv_vtr_free(old);
    *task = nullptr;
    return cleaned_up ? VTR_CONV_SUCCESS : VTR_CONV_PRIVATE_CLEANUP_FAILED;
}
