/* For a layer between programs and this library, such as libvtr_core: bare nodes, the planners, and an older
 * form of descriptor. A program that only transforms data needs none of it. */
#ifndef VTR_DFT_PLANNING_H
#define VTR_DFT_PLANNING_H

#include <vtr/dft/node.h>

/* A node without an algorithm_list. Until it is given one, its commit answers 0 and leaves it uncommitted.
 * VTR_DFT_BAD_ARGUMENT for a length of 0, VTR_DFT_OUT_OF_MEMORY also for a rank below 1. */
VTR_API vtr_dft_status vtr_dft_dfti_create_node(vtr_dft_node** handle, int32_t precision, int32_t domain,
                                                int32_t rank, const vtr_int* lengths);

/* The planners, for complex (c2c) and for real (r2c) data. They expect a released node with its chain of
 * records, as the commit functions of vtr/core.h make it. They settle thread_count, give each record its line
 * computes, allocate the workspace and install the compute functions. After a failure the node is
 * uncommitted, and its `release` frees what was made.
 *
 * VTR_DFT_TOO_LONG beyond 2^24, or 2^26 for a power of two, and twice that in single precision; only an
 * ordered, interleaved, contiguous complex line of rank 1 may be longer. VTR_DFT_UNSUPPORTED for several
 * levels of transforms, and for separate parts that are scrambled or have several dimensions. */
VTR_API vtr_dft_status vtr_dft_commit_descriptor_core_d_c2c_1d(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_descriptor_core_s_c2c_1d(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_descriptor_core_d_c2c_md(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_descriptor_core_s_c2c_md(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_descriptor_core_d_r2c_1d(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_descriptor_core_s_r2c_1d(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_descriptor_core_d_r2c_md(vtr_dft_node* node);
VTR_API vtr_dft_status vtr_dft_commit_descriptor_core_s_r2c_md(vtr_dft_node* node);

/* Destroys a node that the caller has hung on this one's algorithm_data, and clears the field. What a node
 * algorithm keeps there is left alone while commit_status says VTR_DFT_COMMITTED; so uncommit a node by its
 * `release`, not by assignment, before this call. Answers 0. */
VTR_API vtr_dft_status vtr_dft_free_allocated_buffers(vtr_dft_node* node);

/* The older descriptor: one record for each dimension. Only the first has the settings. */
typedef struct vtr_dft_legacy_descriptor {
    int32_t leading_word, signature, commit_status, domain, precision;
    vtr_int transform_count;
    int32_t complex_storage, real_storage, conjugate_even_storage, placement, packed_format;
    vtr_int input_stride, output_stride;
    int32_t ordering, config_word_4;
    vtr_int rank, dim_index, length;
    vtr_int stored_length; /* length / 2 + 1 in the first record, else the length */
    float forward_scale_s;
    double forward_scale_d;
    float backward_scale_s;
    double backward_scale_d;
    vtr_int reserved[4];
    vtr_int total_length, total_stored_length; /* products up to this record; in the first, of all records */
    struct vtr_dft_legacy_descriptor *previous, *next;
    int32_t thread_words[2];
} vtr_dft_legacy_descriptor;

/* Makes the records as one block, for vtr_serv_vtr_free. VTR_DFT_UNSUPPORTED for real data of a rank above 3,
 * VTR_DFT_OUT_OF_MEMORY also for a rank below 1. */
VTR_API vtr_dft_status vtr_dft_create_descriptor_md(vtr_dft_legacy_descriptor** handle, int32_t precision,
                                                    int32_t domain, int32_t rank, const vtr_int* lengths);

/* How many data pointers a compute with these settings takes: 1, 2 or 4. */
VTR_API int32_t vtr_dft_determine_nioargs(const vtr_dft_legacy_descriptor* descriptor);

#endif
