/* A recorder delivers samples frame by frame, with one sample of each channel in a frame. Analysis wants them
 * channel by channel, and in volts. That is a scaled transposition, done here out of place and in place. */
#include <stdio.h>
#include <vtr/trans.h>

enum { frames = 6, channels = 3 };

int main(void) {
    const float volts_per_count = 0.25f;
    float recording[frames * channels], tracks[channels * frames];
    for (int frame = 0; frame < frames; ++frame) {
        for (int channel = 0; channel < channels; ++channel) {
            recording[frame * channels + channel] = (float)(100 * channel + frame);
        }
    }

    /* The recording is a row-major matrix with a row for each frame. */
    vtr_trans_vtr_somatcopy(VTR_TRANS_ROW_MAJOR, VTR_TRANS_TRANSPOSE, frames, channels, volts_per_count,
                            recording, channels, tracks, frames);

    /* The same without a second array. The length of a row changes from `channels` to `frames`. */
    vtr_trans_vtr_simatcopy(VTR_TRANS_ROW_MAJOR, VTR_TRANS_TRANSPOSE, frames, channels, volts_per_count,
                            recording, channels, frames);

    int wrong = 0;
    for (int channel = 0; channel < channels; ++channel) {
        printf("channel %d:", channel);
        for (int frame = 0; frame < frames; ++frame) {
            const int place = channel * frames + frame;
            const float expected = volts_per_count * (float)(100 * channel + frame);
            printf(" %6.2f", tracks[place]);
            wrong |= tracks[place] != expected || recording[place] != expected;
        }
        printf(" V\n");
    }
    return wrong;
}
