// The kernels for one contiguous line of a fixed length, which a commit installs in a node. Each multiplies
// by the node's scale of its direction, and reads all of its input before it writes.
#pragma once

#include "dft/node.hpp"

namespace vtr::dft {

// Complex doubles of any length, by the node's complex_spec.
dft_status dft_z_general_forward(const void* in, void* out, const dft_node* node, void* work);
dft_status dft_z_general_backward(const void* in, void* out, const dft_node* node, void* work);

// Complex doubles, by direction and length from 2 to 64. Data that is not at a multiple of 16 goes to the two
// above.
extern const std::array<std::array<LineCompute, 65>, 2> dft_z_direct_table;

// By direction and by the order of a length from 2 on: complex doubles to 1024, complex floats to 4, and
// reals to 64, whose spectrum has the node's packed_format. They take any address.
template <int Orders>
using PowerOfTwoTable = std::array<std::array<LineCompute, Orders + 1>, 2>;
extern const PowerOfTwoTable<10> dft_z_pow2_table;
extern const PowerOfTwoTable<2> dft_c_pow2_table;
extern const PowerOfTwoTable<6> dft_d_pow2_table, dft_s_pow2_table;

// The kernels from 256 values on need the node's twiddles and work_size, which this sets. The table is one
// block of vtr_serv_vtr_malloc.
dft_status make_pow2_twiddles(dft_node* node, Index n);

}  // namespace vtr::dft
