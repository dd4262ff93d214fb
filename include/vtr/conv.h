/* clang-format off */
/* Convolution and correlation of real or complex arrays of rank 1 to 7. Describe the problem once, in a task,
 * and run the task on any data:
 *
 *     const int32_t taps = 5, samples = 1000, outputs = taps + samples - 1;
 *     vtr_conv_task* task;
 *     vtr_conv_NewTask(&task, VTR_CONV_CONVOLUTION, 0, VTR_CONV_AUTOMATIC, VTR_CONV_REAL, VTR_CONV_DOUBLE,
 *                      1, &taps, &samples, &outputs);
 *     vtr_conv_Exec(task, filter, NULL, signal, NULL, result, NULL);
 *     vtr_conv_DeleteTask(&task);
 *
 * With p and i standing for one index in each dimension, and sums over all i for which both factors exist:
 *
 *     convolution    w(p) = sum of x(i) y(p - i)      for p from 0           to xshape + yshape - 2
 *     correlation    w(p) = sum of x(i) y(p + i)      for p from 1 - xshape  to yshape - 1
 *     output         z(k) = w(start + k decimation)   for k from 0           to zshape - 1
 *
 * Nothing is conjugated. Unless they are edited, start is the first p and the decimation is 1.
 *
 * An array is passed by its lowest address, with one stride for each dimension, counted in elements. A
 * negative stride walks its dimension from the far end, and a stride of 0 repeats one element of an input.
 * Without strides an array is dense, with dimension 0 running fastest. */
/* clang-format on */
#ifndef VTR_CONV_H
#define VTR_CONV_H

#include <vtr/types.h>

enum { VTR_CONV_MAX_RANK = 7 };

/* The job. Any other number correlates as well, but starts at p = 0. */
enum { VTR_CONV_CONVOLUTION = 1, VTR_CONV_CORRELATION = 2 };

/* The mode. The direct method adds the products in a fixed order, so that the error of an output is small
 * against its own terms; z must not overlap an input. In single precision a sum of 100,000 equal terms keeps
 * about four digits, unless the arithmetic is double.
 *
 * Every other number means the automatic mode. It takes direct sums where one input is small or few outputs
 * are asked for, and Fourier transforms elsewhere, which are much faster there. The choice depends on the
 * task alone, and z may overlap the inputs. Where it takes transforms, errors are small only against the
 * product of the 2-norms of x and y, however small the outputs may be, and an infinity or NaN spreads beyond
 * the outputs that it belongs to. Direct sums of more than 2048 terms are always formed in double precision.
 */
enum { VTR_CONV_AUTOMATIC = 0, VTR_CONV_DIRECT = 1, VTR_CONV_TRANSFORM = 2 };

/* The type of the elements: any number but VTR_CONV_COMPLEX means real. */
enum { VTR_CONV_REAL = 1, VTR_CONV_COMPLEX = 2 };

/* The precision of the elements or of the arithmetic: any number but VTR_CONV_SINGLE means double. */
enum { VTR_CONV_SINGLE = 1, VTR_CONV_DOUBLE = 2 };

/* What vtr_conv_EditTask can change. */
enum {
    VTR_CONV_EDIT_MODE = 3,
    VTR_CONV_EDIT_OPTION = 4,     /* kept in the task, without effect */
    VTR_CONV_EDIT_START = 5,      /* one number for each dimension */
    VTR_CONV_EDIT_DECIMATION = 6, /* likewise */
    VTR_CONV_EDIT_INTERNAL_PRECISION = 9
};

typedef int32_t vtr_conv_status;
enum {
    VTR_CONV_SUCCESS = 0,
    VTR_CONV_NO_MEMORY_FOR_TASK = -4,
    VTR_CONV_NULL_ARGUMENT = -5,  /* the task, the place for a task, or the value of an edit */
    VTR_CONV_UNSUPPORTED = -2000, /* double data with single arithmetic, at rank 1 */
    VTR_CONV_NO_WORK_MEMORY = -2001,
    VTR_CONV_UNKNOWN_PARAMETER = -2211, /* outside 1 to 19 */
    VTR_CONV_NOT_EDITABLE = -2212,
    VTR_CONV_PRIVATE_COPY_FAILED = -2230,
    VTR_CONV_PRIVATE_CLEANUP_FAILED = -2240,
    VTR_CONV_BAD_RANK = -2301,
    VTR_CONV_BAD_START = -2302,
    VTR_CONV_BAD_DECIMATION = -2303, /* below 1, or the last output lies beyond the last p */
    VTR_CONV_BAD_X_SHAPE = -2311,    /* missing, or below 1 in some dimension */
    VTR_CONV_BAD_Y_SHAPE = -2312,
    VTR_CONV_BAD_Z_SHAPE = -2313,
    VTR_CONV_ZERO_Z_STRIDE = -2323,
    VTR_CONV_NULL_X = -2331,
    VTR_CONV_NULL_Y = -2332,
    VTR_CONV_NULL_Z = -2333,
    VTR_CONV_TRANSFORM_FAILED = -2800 /* too long, or no memory for its tables */
};

/* A task. Only its last three fields are the caller's to write. It holds its own copies of all shapes and
 * strides; a pointer to one of them is null if it was not given. One thread at a time may use a task. */
typedef struct vtr_conv_task vtr_conv_task;
struct vtr_conv_task {
    vtr_conv_status status; /* of the last execution */
    int32_t job, create_option, mode, edit_option;
    int32_t *start, *decimation;
    int32_t type, data_precision, internal_precision, rank;
    int32_t *x_shape, *y_shape, *z_shape, *x_stride;
    const void* x_data;
    int32_t start_store[VTR_CONV_MAX_RANK], decimation_store[VTR_CONV_MAX_RANK];
    int32_t x_shape_store[VTR_CONV_MAX_RANK], y_shape_store[VTR_CONV_MAX_RANK];
    int32_t z_shape_store[VTR_CONV_MAX_RANK], x_stride_store[VTR_CONV_MAX_RANK];
    int32_t committed; /* whether it has been executed since the last edit */

    /* The owner's data: null, or a block from vtr_serv_vtr_malloc that is released with the task. A task with
     * such data needs both functions. They answer 0 for success. */
    void* private_data;
    int32_t (*private_cleanup)(vtr_conv_task* task, void* data);
    int32_t (*private_copy)(vtr_conv_task* new_task, void** new_data, void* data);
};

/* Makes a task; *task is written on success only. Each shape has `rank` lengths. create_option is kept,
 * without effect. A rank above 7 is refused here, and everything else is tested at execution. */
VTR_API vtr_conv_status vtr_conv_NewTask(vtr_conv_task** task, int32_t job, int32_t create_option,
                                         int32_t mode, int32_t type, int32_t precision, int32_t rank,
                                         const int32_t* xshape, const int32_t* yshape, const int32_t* zshape);

/* The same with a fixed x for vtr_conv_ExecX. The elements of x are not copied: they are read at each
 * execution. */
VTR_API vtr_conv_status vtr_conv_NewTaskX(vtr_conv_task** task, int32_t job, int32_t create_option,
                                          int32_t mode, int32_t type, int32_t precision, int32_t rank,
                                          const int32_t* xshape, const int32_t* yshape, const int32_t* zshape,
                                          const void* x, const int32_t* xstride);

/* Makes a task with the settings of another; *copy is written on success only. */
VTR_API vtr_conv_status vtr_conv_CopyTask(vtr_conv_task** copy, const vtr_conv_task* task);

/* Changes the setting `parameter`, a VTR_CONV_EDIT_ constant. A refused edit leaves the task usable.
 *
 * The internal precision starts as that of the data. Single data with double arithmetic rounds each output
 * once. Double data with single arithmetic is refused by an execution at rank 1, and runs in double precision
 * at the other ranks. */
VTR_API vtr_conv_status vtr_conv_EditTask(vtr_conv_task* task, int32_t parameter, const int32_t* value);

/* Computes z from x and y. Any of the strides may be null.
 *
 * After a failure z is untouched, and the task is spent: it answers that status to every later execution,
 * edit and copy, and can only be deleted. */
VTR_API vtr_conv_status vtr_conv_Exec(vtr_conv_task* task, const void* x, const int32_t* xstride,
                                      const void* y, const int32_t* ystride, void* z, const int32_t* zstride);

/* The same with the x that was given to vtr_conv_NewTaskX. */
VTR_API vtr_conv_status vtr_conv_ExecX(vtr_conv_task* task, const void* y, const int32_t* ystride, void* z,
                                       const int32_t* zstride);

/* Releases a task, even if the cleanup of its private data fails, and sets *task to null. A *task that is
 * null already is no error. */
VTR_API vtr_conv_status vtr_conv_DeleteTask(vtr_conv_task** task);

#endif
