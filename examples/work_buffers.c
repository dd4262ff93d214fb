/* Takes the scratch memory of a routine that is called again and again from the memory service, which keeps
 * it for the next call: here a running median, which sorts a copy of each window.
 *
 *     cc work_buffers.c $(pkg-config --cflags --libs vtr)
 */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <vtr/service.h>

static int compare(const void* a, const void* b) {
    const double x = *(const double*)a, y = *(const double*)b;
    return (x > y) - (x < y);
}

static double median(const double* values, size_t count) {
    double* sorted = vtr_serv_allocate(count * sizeof *sorted, 64);
    if (!sorted) exit(1);
    memcpy(sorted, values, count * sizeof *sorted);
    qsort(sorted, count, sizeof *sorted, compare);
    const double middle = sorted[count / 2];
    vtr_serv_deallocate(sorted);
    return middle;
}

static long bytes_held(void) {
    int32_t buffers;
    return (long)vtr_serv_vtr_memstat(&buffers);
}

int main(void) {
    enum { LENGTH = 10000, WINDOW = 31 };

    /* A block that outlives a call: a flat signal with a spike in every seventh place. */
    double* signal = vtr_serv_vtr_malloc(LENGTH * sizeof *signal, 64);
    if (!signal) return 1;
    for (int i = 0; i < LENGTH; ++i) signal[i] = i % 7 == 0 ? 1000 : 1;

    int spikes_left = 0;
    for (int i = 0; i + WINDOW <= LENGTH; ++i) spikes_left += median(signal + i, WINDOW) != 1;
    vtr_serv_vtr_free(signal);
    printf("%d spikes are left; the service holds %ld bytes for the next call\n", spikes_left, bytes_held());

    vtr_serv_freebuffers();
    printf("and %ld after it was told to release them\n", bytes_held());
    return spikes_left == 0 && bytes_held() == 0 ? 0 : 1;
}
