// The life of a task, its defaults, and what it refuses.
#include <vtr/service.h>

#include <map>

#include "conv/problems.hpp"
#include "support/environment.hpp"

namespace vtr::test {
namespace {

using Values = std::vector<double>;

// The factor 10 in y keeps the products of a sum apart in its digits. The convolution is 1, 2 + 10
// = 12, 3 + 20 = 23 and 30. The correlation is 3, 2 + 30 = 32, 1 + 20 = 21 and 10.
const Values x{1, 2, 3}, y{1, 10};
const int32_t x_length = 3, y_length = 2;

// The shape of z is passed as the address of the parameter outputs, which is gone once this
// returns. The tests therefore rely on the task holding its own shapes.
vtr_conv_task* small_task(int32_t job, int32_t outputs, int32_t mode = VTR_CONV_AUTOMATIC) {
    vtr_conv_task* task = nullptr;
    EXPECT_EQ(vtr_conv_NewTask(&task, job, 0, mode, VTR_CONV_REAL, VTR_CONV_DOUBLE, 1, &x_length, &y_length,
                               &outputs),
              0);
    return task;
}

// Sizes z from the shape kept in the task, so the caller need not repeat how many outputs it asked
// for.
Values result_of(vtr_conv_task* task) {
    Values z(task->z_shape[0]);
    EXPECT_EQ(vtr_conv_Exec(task, x.data(), nullptr, y.data(), nullptr, z.data(), nullptr), 0);
    return z;
}

TEST(Task, StartsWhereItsJobSays) {
    // The correlation begins at shift -2, where only the last x meets the first y: 3 * 1 = 3. Job
    // 3 gives the same sums from shift 0 on, so its two outputs are 21 and 10.
    const std::pair<int32_t, Values> results[] = {
        {VTR_CONV_CONVOLUTION, {1, 12, 23, 30}}, {VTR_CONV_CORRELATION, {3, 32, 21, 10}}, {3, {21, 10}}};
    for (const auto& [job, expected] : results) {
        // The outputs have to be equal whatever mode was asked for.
        for (const int32_t mode : {0, 1, 2, 7}) {
            vtr_conv_task* task = small_task(job, expected.size(), mode);
            EXPECT_EQ(result_of(task), expected);
            vtr_conv_DeleteTask(&task);
        }
    }
}

TEST(Task, KeepsAFixedXAndItsOwnShapes) {
    // x is one row of length 3 along the second dimension, read with stride -1, and y runs along
    // the first. The pointer marks the lowest address even for a negative stride, so x is taken as
    // 3, 2, 1.
    Numbers x_shape{1, 3}, x_strides{1, -1}, y_shape{2, 1}, z_shape{2, 3};
    vtr_conv_task* task = nullptr;
    ASSERT_EQ(
        vtr_conv_NewTaskX(&task, VTR_CONV_CONVOLUTION, 0, VTR_CONV_DIRECT, VTR_CONV_REAL, VTR_CONV_DOUBLE, 2,
                          x_shape.data(), y_shape.data(), z_shape.data(), x.data(), x_strides.data()),
        0);
    EXPECT_EQ(task, align_up(task, 4096));
    // From here on the caller's arrays hold zeros, so an execution that still looked at them could
    // not give the expected result.
    for (Numbers* numbers : {&x_shape, &x_strides, &y_shape, &z_shape}) std::ranges::fill(*numbers, 0);

    // Above rank 1 double data takes no notice of single arithmetic.
    EXPECT_EQ(vtr_conv_EditTask(task, VTR_CONV_EDIT_INTERNAL_PRECISION, &precision_code<float>), 0);
    vtr_conv_task* copy = nullptr;
    ASSERT_EQ(vtr_conv_CopyTask(&copy, task), 0);
    for (vtr_conv_task** place : {&task, &copy}) {
        // Without strides z lies dense with the first dimension fastest: 3 * {1, 10}, then 2 * {1,
        // 10}, then 1 * {1, 10}.
        Values z(6);
        EXPECT_EQ(vtr_conv_ExecX(*place, y.data(), nullptr, z.data(), nullptr), 0);
        EXPECT_EQ(z, (Values{3, 30, 2, 20, 1, 10}));
        std::memset(*place, 0, sizeof **place);  // the copy must not need the task any more
        EXPECT_EQ(vtr_conv_DeleteTask(place), 0);
        EXPECT_EQ(*place, nullptr);
        // The place is null by now, and deleting what it holds still succeeds.
        EXPECT_EQ(vtr_conv_DeleteTask(place), 0);
    }
}

TEST(Task, ACopyLeadsItsOwnLife) {
    const int32_t zero = 0, one = 1, two = 2;
    vtr_conv_task *task = small_task(VTR_CONV_CONVOLUTION, 2), *copy = nullptr;
    // Start 1 and decimation 2 pick places 1 and 3 of 1, 12, 23, 30, which are 12 and 30. With
    // start 0 the same step picks 1 and 23.
    vtr_conv_EditTask(task, VTR_CONV_EDIT_START, &one);
    vtr_conv_EditTask(task, VTR_CONV_EDIT_DECIMATION, &two);
    ASSERT_EQ(vtr_conv_CopyTask(&copy, task), 0);

    // This edit comes after the copy was made, so the copy has to go on starting at 1.
    vtr_conv_EditTask(task, VTR_CONV_EDIT_START, &zero);
    EXPECT_EQ(result_of(task), (Values{1, 23}));
    std::memset(task, 0, sizeof *task);
    vtr_conv_DeleteTask(&task);
    EXPECT_EQ(result_of(copy), (Values{12, 30}));
    vtr_conv_DeleteTask(&copy);
}

TEST(Task, SurvivesARefusedEditButNotAFailedExecution) {
    const int32_t one = 1;
    vtr_conv_task *task = small_task(VTR_CONV_CONVOLUTION, 1), *copy = nullptr;
    for (int32_t parameter = -1; parameter <= 21; ++parameter) {
        // The codes passed over here are not refused in the same way, so they would break the
        // expectations below.
        if (parameter == 3 || parameter == 4 || parameter == 5 || parameter == 6 || parameter == 9) continue;
        // Codes outside 1 to 19 are unknown (-2211). The others in the loop are known but cannot
        // be edited (-2212).
        EXPECT_EQ(vtr_conv_EditTask(task, parameter, &one), parameter < 1 || parameter > 19 ? -2211 : -2212);
        // Even a refused edit takes back the commitment, and the next execution commits the task
        // again.
        EXPECT_EQ(task->committed, 0);
        EXPECT_EQ(result_of(task), Values{1});
        EXPECT_EQ(task->committed, 1);
    }
    // Code 0 alone would give -2211, so the null value is noticed first.
    EXPECT_EQ(vtr_conv_EditTask(task, 0, nullptr), -5);
    EXPECT_EQ(vtr_conv_EditTask(task, VTR_CONV_EDIT_MODE, &one), 0);
    EXPECT_EQ(task->mode, 1);

    double z = 0;
    // The task was made without a fixed x, so ExecX fails, and the task keeps that failure. The
    // complete call to Exec, the edit and the copy below all return the same -2331 and change
    // nothing, but the task can still be deleted.
    EXPECT_EQ(vtr_conv_ExecX(task, y.data(), nullptr, &z, nullptr), -2331);
    EXPECT_EQ(vtr_conv_Exec(task, x.data(), nullptr, y.data(), nullptr, &z, nullptr), -2331);
    EXPECT_EQ(vtr_conv_EditTask(task, VTR_CONV_EDIT_START, &one), -2331);
    EXPECT_EQ(vtr_conv_CopyTask(&copy, task), -2331);
    EXPECT_TRUE(z == 0 && !copy && !task->start);
    EXPECT_EQ(vtr_conv_DeleteTask(&task), 0);
}

TEST(Task, IsNotMadeWithoutAPlaceARankOrMemory) {
    // Eight entries, so that the shape is long enough even for the refused rank 8.
    const Numbers shape(8, 1);
    const auto create = [&](vtr_conv_task** place, int32_t rank) {
        return vtr_conv_NewTask(place, 1, 0, 0, 1, 2, rank, shape.data(), shape.data(), shape.data());
    };
    // This task must exist before memory runs short, because it is the source for the copy that
    // fails below.
    vtr_conv_task *task = small_task(VTR_CONV_CONVOLUTION, 1), *untouched = nullptr;
    EXPECT_EQ(create(nullptr, 1), -5);
    EXPECT_EQ(create(&untouched, 8), -2301);
    EXPECT_EQ(vtr_conv_CopyTask(nullptr, task), -5);
    EXPECT_EQ(vtr_conv_CopyTask(&untouched, nullptr), -5);
    EXPECT_EQ(vtr_conv_EditTask(nullptr, 3, shape.data()), -5);
    EXPECT_EQ(vtr_conv_ExecX(nullptr, nullptr, nullptr, nullptr, nullptr), -5);
    EXPECT_EQ(vtr_conv_DeleteTask(nullptr), -5);

    // Memory stays short while this object lives, which is until the end of the test, so the
    // deletion below has to work without a new allocation.
    const ShortOfMemory memory;
    EXPECT_EQ(create(&untouched, 1), -4);
    EXPECT_EQ(vtr_conv_CopyTask(&untouched, task), -4);
    EXPECT_EQ(untouched, nullptr);
    vtr_conv_DeleteTask(&task);
}

TEST(Task, CopiesAndReleasesPrivateData) {
    const int64_t blocks_before = test_allocator.live_blocks;
    vtr_conv_task *task = small_task(VTR_CONV_CONVOLUTION, 1), *copy = nullptr;
    // Private data with no function to copy it makes the whole copy fail, as does a copy function
    // that returns nonzero. In both cases the place for the copy stays null.
    task->private_data = vtr_serv_vtr_calloc(1, 8, 8);
    EXPECT_EQ(vtr_conv_CopyTask(&copy, task), -2230);
    task->private_copy = [](vtr_conv_task*, void**, void*) { return 1; };
    EXPECT_EQ(vtr_conv_CopyTask(&copy, task), -2230);
    EXPECT_EQ(copy, nullptr);

    task->private_copy = [](vtr_conv_task*, void** new_data, void*) {
        *new_data = vtr_serv_vtr_calloc(1, 8, 8);
        return 0;
    };
    ASSERT_EQ(vtr_conv_CopyTask(&copy, task), 0);
    EXPECT_NE(copy->private_data, task->private_data);
    // Frees nothing itself. Its return value becomes nonzero if it is handed data other than that
    // of the task being deleted.
    copy->private_cleanup = [](vtr_conv_task* owner, void* data) {
        return int32_t{data != owner->private_data};
    };
    EXPECT_EQ(vtr_conv_DeleteTask(&copy), 0);
    // No cleanup was set on this task, so deletion reports -2240, yet the task is gone and its
    // place is null.
    EXPECT_EQ(vtr_conv_DeleteTask(&task), -2240);
    EXPECT_EQ(task, nullptr);
    EXPECT_EQ(test_allocator.live_blocks, blocks_before);
}

// An execution with all that can be wrong. As it stands it is a valid convolution.
struct Call {
    // The rank has no default, so each row of the table names it. For rank 1 the second entries of
    // the arrays go unused.
    int32_t job = VTR_CONV_CONVOLUTION, rank, internal_precision = VTR_CONV_DOUBLE;
    Numbers x_shape{3, 3}, y_shape{4, 4}, z_shape{2, 2}, z_strides{1, 2}, start{0, 0}, decimation{1, 1};
    bool has_x = true, has_y = true, has_z = true;

    // The results of the creation and the edits are dropped, because a fault is expected to show
    // up in the execution. An empty shape is passed as null.
    vtr_conv_status run(int32_t mode) const {
        const auto or_null = [](const Numbers& shape) { return shape.empty() ? nullptr : shape.data(); };
        vtr_conv_task* task = nullptr;
        vtr_conv_NewTask(&task, job, 0, mode, VTR_CONV_REAL, VTR_CONV_DOUBLE, rank, or_null(x_shape),
                         or_null(y_shape), or_null(z_shape));
        vtr_conv_EditTask(task, VTR_CONV_EDIT_START, start.data());
        vtr_conv_EditTask(task, VTR_CONV_EDIT_DECIMATION, decimation.data());
        vtr_conv_EditTask(task, VTR_CONV_EDIT_INTERNAL_PRECISION, &internal_precision);

        // Sixteen ones cover the largest operand, y with 4 by 4. A valid output is then a sum of
        // ones and cannot be 0, so z[0] tells whether anything was written.
        const Values input(16, 1);
        Values z(4);
        const vtr_conv_status status =
            vtr_conv_Exec(task, has_x ? input.data() : nullptr, nullptr, has_y ? input.data() : nullptr,
                          nullptr, has_z ? z.data() : nullptr, z_strides.data());
        EXPECT_EQ(z[0] == 0, status != VTR_CONV_SUCCESS);
        vtr_conv_DeleteTask(&task);
        return status;
    }

    friend std::ostream& operator<<(std::ostream& out, const Call& c) {
        const auto text = [](const Numbers& numbers) { return testing::PrintToString(numbers); };
        return out << "job " << c.job << ", rank " << c.rank << ", x " << text(c.x_shape) << ", y "
                   << text(c.y_shape) << ", z " << text(c.z_shape) << ", strides " << text(c.z_strides)
                   << ", start " << text(c.start) << ", decimation " << text(c.decimation);
    }
};

// Gives readable failure messages. A status without an entry is shown as its number.
std::string name_of(vtr_conv_status status) {
#define NAMED(name) {VTR_CONV_##name, #name}
    static const std::map<vtr_conv_status, std::string> names{
        NAMED(SUCCESS),        NAMED(UNSUPPORTED), NAMED(BAD_RANK),    NAMED(BAD_START),
        NAMED(BAD_DECIMATION), NAMED(BAD_X_SHAPE), NAMED(BAD_Y_SHAPE), NAMED(BAD_Z_SHAPE),
        NAMED(ZERO_Z_STRIDE),  NAMED(NULL_X),      NAMED(NULL_Y),      NAMED(NULL_Z)};
#undef NAMED
    const auto found = names.find(status);
    return found != names.end() ? found->second : std::to_string(status);
}

// Most rows hold two faults, and the expected status shows which is looked at first. For rank 1
// each operand's pointer is followed by its shape, while for rank 2 all pointers come before the
// shapes. Faults within the dimensions are reported dimension by dimension, so a zero stride in
// the first hides a zero length in the second.
TEST(Execution, ReportsTheFirstFault) {
    // Lengths 3 and 4 give six outputs, places 0 to 5 for a convolution and -2 to 3 for a
    // correlation. Start 2 with decimation 3 ends at 5 and passes, decimation 4 ends at 6. With
    // huge the third output lies at 2 + 2 * 2147483647 = 2^32, which would wrap to 0 in 32 bits
    // and look valid.
    constexpr int32_t correlation = VTR_CONV_CORRELATION, huge = std::numeric_limits<int32_t>::max();
    // clang-format off
    const std::pair<Call, vtr_conv_status> table[] = {
        {{.rank = 0, .has_x = false}, -2301},
        {{.rank = 1, .internal_precision = VTR_CONV_SINGLE, .has_x = false}, -2000},
        {{.rank = 1, .x_shape = {0}, .has_x = false}, -2331},
        {{.rank = 1, .x_shape = {0}, .has_y = false}, -2311},
        {{.rank = 2, .x_shape = {0, 0}, .has_y = false}, -2332},
        {{.rank = 1, .y_shape = {}, .has_z = false}, -2312},
        {{.rank = 2, .y_shape = {}, .has_z = false}, -2333},
        {{.rank = 2, .x_shape = {}}, -2311},
        {{.rank = 1, .z_shape = {}, .z_strides = {0}}, -2313},
        {{.rank = 2, .x_shape = {3, 0}, .z_strides = {0, 1}}, -2323},
        {{.rank = 2, .x_shape = {3, 0}, .start = {-1, 0}}, -2302},
        {{.rank = 1, .z_shape = {1}, .start = {5}}, 0},
        {{.rank = 1, .z_shape = {1}, .start = {6}, .decimation = {0}}, -2302},
        {{.rank = 1, .z_shape = {1}, .decimation = {0}}, -2303},
        {{.rank = 2, .start = {0, 2}, .decimation = {1, 3}}, 0},
        {{.rank = 2, .start = {0, 2}, .decimation = {1, 4}}, -2303},
        {{.rank = 1, .z_shape = {3}, .start = {2}, .decimation = {huge}}, -2303},
        {{.job = correlation, .rank = 1, .start = {-3}}, -2302},
        {{.job = correlation, .rank = 1, .start = {-2}, .decimation = {5}}, 0},
        {{.job = correlation, .rank = 2, .start = {0, 3}}, -2303},
        {{.job = correlation, .rank = 2, .start = {0, 4}}, -2302},
    };
    // clang-format on
    for (const auto& [call, expected] : table) {
        for (const int32_t mode : {VTR_CONV_DIRECT, VTR_CONV_TRANSFORM}) {
            const vtr_conv_status status = call.run(mode);
            EXPECT_EQ(status, expected)
                << name_of(status) << " for " << name_of(expected) << ": " << call << ", mode " << mode;
        }
    }
}

}  // namespace
}  // namespace vtr::test
