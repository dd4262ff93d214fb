// The line computes of a fixed length, which a commit installs in a record. Each multiplies by the record's
// scale of its direction, and reads all of its input before it writes.
#pragma once

#include "dft/node.hpp"

namespace vtr::dft {

inline constexpr int longest_direct_kernel = 64;
inline constexpr int longest_kernel_without_twiddles = 128;

// Complex doubles, by direction and length from 2 on. Data that is not at a multiple of 16 goes to the
// record's general plan.
extern const std::array<std::array<LineCompute, longest_direct_kernel + 1>, 2> dft_z_direct_table;

// By direction and by the order of a length from 2 on: complex doubles to 1024, complex floats to 16, and
// reals to 64. They take any address.
template <int Orders>
using PowerOfTwoTable = std::array<std::array<LineCompute, Orders + 1>, 2>;
extern const PowerOfTwoTable<10> dft_z_pow2_table;
extern const PowerOfTwoTable<4> dft_c_pow2_table;
extern const PowerOfTwoTable<6> dft_d_pow2_table, dft_s_pow2_table;

// The longer kernels need the record's twiddles and work_size, which this sets. The table is one block of
// vtr_serv_vtr_malloc. A kernel that gets no work area takes one for the call.
Status make_pow2_twiddles(Node* record, Index n);

// These give a record the kernels of its first_length, and what the kernels need.
void install_direct_kernels(Node* record);
template <RealElement R>
Status install_complex_power_of_two_kernels(Node* record);
template <RealElement R>
void install_real_power_of_two_kernels(Node* record);

}  // namespace vtr::dft
