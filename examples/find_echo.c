/* A matched filter: finds the echo of a known chirp in a recording whose noise is louder than the echo, as
 * the position at which the two correlate best.
 *
 *     cc find_echo.c $(pkg-config --cflags --libs vtr) -lm
 */
#include <math.h>
#include <stdio.h>
#include <stdlib.h>
#include <vtr/conv.h>

enum { CHIRP = 2000, RECORDING = 100000, DELAY = 61234 };

/* The delays at which the whole chirp lies inside the recording. */
enum { DELAYS = RECORDING - CHIRP + 1 };

int main(void) {
    static float chirp[CHIRP], recording[RECORDING], match[DELAYS];
    for (int i = 0; i < CHIRP; ++i) chirp[i] = (float)sin(1.5 * i * i / CHIRP);
    for (int i = 0; i < RECORDING; ++i) recording[i] = (float)(2.0 * rand() / RAND_MAX - 1);
    for (int i = 0; i < CHIRP; ++i) recording[DELAY + i] += 0.25f * chirp[i];

    /* The chirp stays with the task, which could now run on any number of recordings. A correlation would
     * start at the delay 1 - CHIRP, where only the chirp's last sample meets the recording. */
    const int32_t chirp_length = CHIRP, recording_length = RECORDING, delays = DELAYS, first_delay = 0;
    vtr_conv_task* task = NULL;
    vtr_conv_status status =
        vtr_conv_NewTaskX(&task, VTR_CONV_CORRELATION, 0, VTR_CONV_AUTOMATIC, VTR_CONV_REAL, VTR_CONV_SINGLE,
                          1, &chirp_length, &recording_length, &delays, chirp, NULL);
    if (status == VTR_CONV_SUCCESS) status = vtr_conv_EditTask(task, VTR_CONV_EDIT_START, &first_delay);
    if (status == VTR_CONV_SUCCESS) status = vtr_conv_ExecX(task, recording, NULL, match, NULL);
    vtr_conv_DeleteTask(&task);
    if (status != VTR_CONV_SUCCESS) {
        printf("the correlation failed with the status %d\n", (int)status);
        return 1;
    }

    int best = 0;
    for (int delay = 1; delay < DELAYS; ++delay) {
        if (match[delay] > match[best]) best = delay;
    }
    printf("the echo arrives after %d samples; it was put at %d\n", best, DELAY);
    return best == DELAY ? 0 : 1;
}
