/* Fourier transforms of any shape. Describe the data once in a node, commit it, and transform as often as
 * you like:
 *
 *     vtr_dft_node* node;
 *     const vtr_int lengths[] = {640, 480};
 *     vtr_dft_status status = vtr_dft_dfti_create_dcmd(&node, 2, lengths);
 *     if (status != VTR_DFT_SUCCESS) return status;
 *     node->placement = VTR_DFT_OUT_OF_PLACE;
 *     node->methods->set_scale(node, 1.0 / (640 * 480), VTR_DFT_FORWARD);
 *     status = node->methods->commit(node);
 *     if (status == VTR_DFT_SUCCESS) status = node->forward_compute(node, image, spectrum, NULL, NULL);
 *     node->destroy(node);
 *
 * The forward transform is X(k) = sum of x(j) exp(-2 pi i j k / n) along each dimension, the backward one has
 * the other sign, and each is multiplied by its scale, which starts as 1. The first index runs fastest. A new
 * node describes one transform in place. vtr/dft/node.h has the node, its settings and its methods.
 *
 * What may surprise you:
 * - placement, complex_storage, conjugate_even_storage, packed_format, ordering, four_step_request,
 *   user_threads and requested_threads are set by assignment, everything else through `methods`. After any
 *   change, commit again.
 * - Element 0 of a stride array is the offset. The distances start as 0, so a batch needs them set. Strides
 *   count the elements of their own side, reals or complex numbers.
 * - "Input" means the input of the direction that is called. A real transform whose two sides differ in
 *   strides, distances or offsets needs one node for each direction. A padded cube of side up to 10 may get
 *   by with one, but a larger one does not.
 * - The default strides leave no room for the two extra reals that the spectrum of a row has. In place and
 *   with an interleaved spectrum, a box of n0 x n1 x n2 reals takes the strides {0, 1, 2 c, 2 c n1} for the
 *   reals and {0, 1, c, c n1} for the spectrum, with c = n0/2 + 1. A plane takes the first three of each.
 * - A real rank above 2 needs conjugate_even_storage = VTR_DFT_INTERLEAVED. Such a spectrum has no
 *   packed_format, whatever that field says.
 * - Out of place the inputs of a batch may overlap, like the windows of a sliding spectrum.
 * - In place, complex data and packed spectra have only the input's offset, strides and distance.
 * - Several threads may compute with one node at once only when user_threads is above 1.
 * - A length beyond 2^24 may be too long: see `commit` in vtr/dft/node.h.
 *
 * The library starts no threads. vtr/dft/threads.h tells how a program gives it its own. */
#ifndef VTR_DFT_H
#define VTR_DFT_H

#include <vtr/dft/node.h>
#include <vtr/dft/planning.h>
#include <vtr/dft/threads.h>

/* Make a node: d is double and s single precision, c complex and r real data, 1d one dimension and md any
 * number. *handle is written on success only; node->destroy(node) ends the node.
 *
 * VTR_DFT_BAD_VALUE for a null handle, VTR_DFT_BAD_ARGUMENT for a length of 0 or a rank below 1. A negative
 * length is refused by the commit. */
VTR_API vtr_dft_status vtr_dft_dfti_create_dc1d(vtr_dft_node** handle, vtr_int length);
VTR_API vtr_dft_status vtr_dft_dfti_create_sc1d(vtr_dft_node** handle, vtr_int length);
VTR_API vtr_dft_status vtr_dft_dfti_create_dr1d(vtr_dft_node** handle, vtr_int length);
VTR_API vtr_dft_status vtr_dft_dfti_create_sr1d(vtr_dft_node** handle, vtr_int length);
VTR_API vtr_dft_status vtr_dft_dfti_create_dcmd(vtr_dft_node** handle, int32_t rank, const vtr_int* lengths);
VTR_API vtr_dft_status vtr_dft_dfti_create_scmd(vtr_dft_node** handle, int32_t rank, const vtr_int* lengths);
VTR_API vtr_dft_status vtr_dft_dfti_create_drmd(vtr_dft_node** handle, int32_t rank, const vtr_int* lengths);
VTR_API vtr_dft_status vtr_dft_dfti_create_srmd(vtr_dft_node** handle, int32_t rank, const vtr_int* lengths);

/* Copies at most `count` bytes of the library's name and version, and writes no terminator. */
VTR_API vtr_dft_status vtr_dft_dfti_get_version_string(char* text, size_t count);

#endif
