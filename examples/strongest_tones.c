/* Finds the tones in one second of sound, from the spectrum of its real samples.
 *
 *     cc strongest_tones.c $(pkg-config --cflags --libs vtr) -lm
 */
#include <math.h>
#include <stdio.h>
#include <vtr/dft.h>

enum { sample_count = 44100, frequency_count = sample_count / 2 + 1, tone_count = 3 };

static const int hertz[tone_count] = {440, 554, 659};
static const double amplitudes[tone_count] = {1.0, 0.5, 0.25};

static double samples[sample_count];
static vtr_complex_double spectrum[frequency_count];

static vtr_dft_status transform(void) {
    vtr_dft_node* node;
    vtr_dft_status status = vtr_dft_dfti_create_dr1d(&node, sample_count);
    if (status != VTR_DFT_SUCCESS) return status;

    node->placement = VTR_DFT_OUT_OF_PLACE;
    node->conjugate_even_storage = VTR_DFT_INTERLEAVED; /* n / 2 + 1 complex numbers */
    /* With this scale the magnitude of a frequency is the amplitude of its wave. */
    node->methods->set_scale(node, 2.0 / sample_count, VTR_DFT_FORWARD);

    status = node->methods->commit(node);
    if (status == VTR_DFT_SUCCESS) status = node->forward_compute(node, samples, spectrum, NULL, NULL);
    node->destroy(node);
    return status;
}

int main(void) {
    const double pi = acos(-1);
    for (int j = 0; j < sample_count; ++j) {
        const double time = (double)j / sample_count;
        for (int t = 0; t < tone_count; ++t) samples[j] += amplitudes[t] * sin(2 * pi * hertz[t] * time + t);
    }

    const vtr_dft_status status = transform();
    if (status != VTR_DFT_SUCCESS) {
        fprintf(stderr, "The transform failed with status %d.\n", (int)status);
        return 1;
    }

    int found = 0;
    int is_right = 1;
    for (int k = 0; k < frequency_count; ++k) {
        const double amplitude = hypot(spectrum[k].re, spectrum[k].im);
        if (amplitude < 1e-9) continue;
        printf("%d Hz with amplitude %.3f\n", k, amplitude);
        if (found >= tone_count || k != hertz[found] || fabs(amplitude - amplitudes[found]) > 1e-9)
            is_right = 0;
        ++found;
    }
    return is_right && found == tone_count ? 0 : 1;
}
