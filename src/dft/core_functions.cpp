// The names of the functions of libvtr_core. Each is looked up when it is first called.
#include "dft/core_functions.hpp"

namespace vtr::dft {

constinit const CoreFunctionTable core_functions{
    .s =
        {
            .complex_commits = {{"vtr_dft_commit_node_s_c2c_1d_omp"}, {"vtr_dft_commit_node_s_c2c_md_omp"}},
            .real_commits = {{"vtr_dft_commit_node_s_r2c_1d_omp"}, {"vtr_dft_commit_node_s_r2c_md_omp"}},
            .complex_data = {{"vtr_dft_compute_forward_c_par"},
                             {"vtr_dft_compute_backward_c_par"},
                             {"vtr_dft_compute_forward_c_out_par"},
                             {"vtr_dft_compute_backward_c_out_par"}},
            .packed_spectrum = {{"vtr_dft_compute_forward_s_par"},
                                {"vtr_dft_compute_backward_s_par"},
                                {"vtr_dft_compute_forward_s_out_par"},
                                {"vtr_dft_compute_backward_s_out_par"}},
            .interleaved_spectrum = {{"vtr_dft_compute_forward_sc_par"},
                                     {"vtr_dft_compute_backward_cs_par"},
                                     {"vtr_dft_compute_forward_sc_out_par"},
                                     {"vtr_dft_compute_backward_cs_out_par"}},
        },
    .d =
        {
            .complex_commits = {{"vtr_dft_commit_node_d_c2c_1d_omp"}, {"vtr_dft_commit_node_d_c2c_md_omp"}},
            .real_commits = {{"vtr_dft_commit_node_d_r2c_1d_omp"}, {"vtr_dft_commit_node_d_r2c_md_omp"}},
            .complex_data = {{"vtr_dft_compute_forward_z_par"},
                             {"vtr_dft_compute_backward_z_par"},
                             {"vtr_dft_compute_forward_z_out_par"},
                             {"vtr_dft_compute_backward_z_out_par"}},
            .packed_spectrum = {{"vtr_dft_compute_forward_d_par"},
                                {"vtr_dft_compute_backward_d_par"},
                                {"vtr_dft_compute_forward_d_out_par"},
                                {"vtr_dft_compute_backward_d_out_par"}},
            .interleaved_spectrum = {{"vtr_dft_compute_forward_dz_par"},
                                     {"vtr_dft_compute_backward_zd_par"},
                                     {"vtr_dft_compute_forward_dz_out_par"},
                                     {"vtr_dft_compute_backward_zd_out_par"}},
        },
    .bless_node = {"vtr_dft_bless_node_omp"},
};

}  // namespace vtr::dft
