// One-dimensional transforms in place, for the families of this library that keep a descriptor in a caller's
// handle. Every argument is passed by address, and `handle` is the address of a node pointer.
//
//     dft_byref_create_1d_d(&node, &precision, &domain, &rank, &length);
//     dft_byref_set_value(&node, &parameter, &value);
//     dft_byref_commit(&node);
//     dft_byref_compute_forward_d(&node, data);
//     dft_byref_free(&node);
//
// A missing or foreign node is VTR_DFT_NO_DESCRIPTOR. So is a null handle in commit and compute; in the
// others it is VTR_DFT_BAD_VALUE.
#pragma once

#include <vtr/dft.h>

#include "common/basics.hpp"

namespace vtr::dft {

// `precision` is the code of the routine's own precision, as a real; the rank must be 1 and the length
// positive. After a failure the handle holds null.
vtr_dft_status dft_byref_create_1d_d(vtr_dft_node** handle, const double* precision, const Index* domain,
                                     const Index* rank, const Index* length);
vtr_dft_status dft_byref_create_1d_s(vtr_dft_node** handle, const float* precision, const Index* domain,
                                     const Index* rank, const Index* length);

// The parameters that can be set.
namespace parameter {
inline constexpr Index transform_count = 7;
inline constexpr Index complex_storage = 8;
inline constexpr Index real_storage = 9;
inline constexpr Index conjugate_even_storage = 10;  // VTR_DFT_INTERLEAVED also sets VTR_DFT_COMPLEX_FORMAT
inline constexpr Index placement = 11;
inline constexpr Index input_distance = 14;
inline constexpr Index output_distance = 15;
inline constexpr Index ordering = 18;
inline constexpr Index packed_format = 21;
inline constexpr Index user_threads = 26;
}  // namespace parameter

// Uncommits the node, even if it then refuses: VTR_DFT_UNSUPPORTED for a parameter or a value that is known
// but not offered, VTR_DFT_BAD_VALUE for any other.
vtr_dft_status dft_byref_set_value(vtr_dft_node** handle, const Index* code, const Index* value);

vtr_dft_status dft_byref_commit(vtr_dft_node** handle);

// VTR_DFT_BAD_VALUE unless the last commit was for one data pointer, VTR_DFT_BAD_ARGUMENT if the node has
// been uncommitted since. The node knows its precision, so each routine serves both.
vtr_dft_status dft_byref_compute_forward(vtr_dft_node** handle, void* data);
vtr_dft_status dft_byref_compute_backward(vtr_dft_node** handle, void* data);
inline constexpr auto dft_byref_compute_forward_d = dft_byref_compute_forward;
inline constexpr auto dft_byref_compute_forward_s = dft_byref_compute_forward;
inline constexpr auto dft_byref_compute_backward_d = dft_byref_compute_backward;
inline constexpr auto dft_byref_compute_backward_s = dft_byref_compute_backward;

// Destroys the node and nulls the handle.
vtr_dft_status dft_byref_free(vtr_dft_node** handle);

// Fills the buffer with the text of a status, cut or padded with blanks and not terminated. Returns the
// buffer.
char* dft_byref_error_message(char* buffer, Index buffer_length, const Index* status);

}  // namespace vtr::dft
