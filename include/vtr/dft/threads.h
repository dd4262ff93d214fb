/* Fourier transforms on a program's own threads. The library starts none; there are three ways to bring them.
 *
 * 1. Fill thread_count and parallel_loop in node->hooks. That is the one block of the process, which child
 *    nodes see too. Separate parts then run on your threads. With four threads or more, so does a single
 *    contiguous real line out of place, if its length is even and at least 16,384, both scales are 1,
 *    user_threads is 1, and packed_format is not VTR_DFT_PACK_FORMAT.
 * 2. Define compute functions of vtr/core.h yourself, such as vtr_dft_compute_forward_z_out_par, and set
 *    requested_threads or the hook. They are called for batches and for a rank from 2 on, but not for
 *    separate parts, for a small cube, or with several user_threads. Give each thread a share of the batch
 *    (the drivers below), or of one pass after the other (the slice workers). Pass the line computes of the
 *    records along next_dimension, and as work area workspace + i max_work_size for an i below thread_count.
 * 3. For one long complex line, commit with four_step_request = 1 and call the steps at the end of this file,
 *    first on shares of the columns and then of the rows. Test four_step_data first: the commit succeeds
 *    without that plan if the line is shorter than 2^16, prime, strided or scrambled, or memory is short.
 *
 * Everything here works on the calling thread, on a node that the planner has committed, and only reads the
 * node. Data pointers address the first element of the share; offsets are the caller's business. Only the
 * line computes scale, and `work` goes to them unchanged. A count below 1 touches nothing. The status is 0,
 * VTR_DFT_OUT_OF_MEMORY, or the first other status of a line compute.
 *
 * In a name, z and c are complex data in double and in single precision, d and s real data. Dimensions count
 * from 0 along the chain of records, which may order them in another way than the program did. A row is a
 * line along dimension 0, a column one along dimension 1, and a plane has these two. */
#ifndef VTR_DFT_THREADS_H
#define VTR_DFT_THREADS_H

#include <vtr/dft/node.h>

/* Drivers: `count` whole transforms, the node's distances apart. With separate parts a data pointer is the
 * address of two pointers, and a rank above 1 is VTR_DFT_UNSUPPORTED. Those of real data have a packed
 * spectrum; there a rank above 2 is VTR_DFT_UNSUPPORTED. In place: */
#define VTR_DFT_DRIVER_PARAMETERS const vtr_dft_node *node, void *data, vtr_int count, void *work
VTR_API vtr_dft_status vtr_dft_xzforward(VTR_DFT_DRIVER_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xzbackward(VTR_DFT_DRIVER_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xcforward(VTR_DFT_DRIVER_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xcbackward(VTR_DFT_DRIVER_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xdforward(VTR_DFT_DRIVER_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xdbackward(VTR_DFT_DRIVER_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xsforward(VTR_DFT_DRIVER_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xsbackward(VTR_DFT_DRIVER_PARAMETERS);

/* Out of place: */
#define VTR_DFT_DRIVER_OUT_PARAMETERS \
    const vtr_dft_node *node, const void *in, void *out, vtr_int count, void *work
VTR_API vtr_dft_status vtr_dft_xzforward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xzbackward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xcforward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xcbackward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xdforward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xdbackward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xsforward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xsbackward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);

/* Real data with an interleaved spectrum, of any rank. In place `in` and `out` point into the same array, and
 * the two sides may lie there in any way. Unless each real row starts where its spectrum does, this takes a
 * copy of the input, and a batch can't be shared out: one share would overwrite the input of another. */
VTR_API vtr_dft_status vtr_dft_xdzforward(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xdzforward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xscforward(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xscforward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xzdbackward(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xzdbackward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xcsbackward(VTR_DFT_DRIVER_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xcsbackward_out(VTR_DFT_DRIVER_OUT_PARAMETERS);

/* One complex plane in place, whose element (i, j) lies at i s0 + j s1. line0 is called with the node and
 * line1 with its next_dimension. */
#define VTR_DFT_PLANE_PARAMETERS                                                              \
    void *data, const vtr_int *s0, const vtr_int *s1, vtr_dft_line line0, vtr_dft_line line1, \
        const vtr_dft_node *node, void *work
VTR_API vtr_dft_status vtr_dft_xzdft2d(VTR_DFT_PLANE_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xcdft2d(VTR_DFT_PLANE_PARAMETERS);

/* One plane of real data, with the strides of the input and of the output. The first four have a packed
 * spectrum, the others an interleaved one; dz and sc go forward, zd and cs backward. */
#define VTR_DFT_REAL_PLANE_PARAMETERS                                                      \
    const void *in, void *out, const vtr_int *is0, const vtr_int *is1, const vtr_int *os0, \
        const vtr_int *os1, const vtr_dft_node *node, void *work
VTR_API vtr_dft_status vtr_dft_xdzdft2d(VTR_DFT_REAL_PLANE_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xscdft2d(VTR_DFT_REAL_PLANE_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xzddft2d(VTR_DFT_REAL_PLANE_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xcsdft2d(VTR_DFT_REAL_PLANE_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xdzzdft2d(VTR_DFT_REAL_PLANE_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xsccdft2d(VTR_DFT_REAL_PLANE_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xzzddft2d(VTR_DFT_REAL_PLANE_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xccsdft2d(VTR_DFT_REAL_PLANE_PARAMETERS);

/* Slice workers for rank 2. They answer through `status`. Rows come first and then columns, but on the way
 * back to real data the columns come first. */

/* `count` lines of the record `node` in place, `distance` apart: complex ones (z, c), reals to a packed
 * spectrum (dz, sc) and back (zd, cs), and rows that hold an interleaved spectrum back to reals (zzd, ccs).
 * For real data the stride and the distance count reals.
 *
 * Out of place and from rank 2 on, the backward real line computes of the CCS format and of an interleaved
 * spectrum read the permuted format: between the passes a row waits in the output, where it has only n reals.
 */
#define VTR_DFT_ROWS_PARAMETERS                                                                          \
    void *data, const vtr_int *stride, const vtr_int *distance, const vtr_int *count, vtr_dft_line line, \
        const vtr_dft_node *node, vtr_dft_status *status, void *work
VTR_API void vtr_dft_z2_c_dft(VTR_DFT_ROWS_PARAMETERS);
VTR_API void vtr_dft_c2_c_dft(VTR_DFT_ROWS_PARAMETERS);
VTR_API void vtr_dft_dz2_c_dft(VTR_DFT_ROWS_PARAMETERS);
VTR_API void vtr_dft_sc2_c_dft(VTR_DFT_ROWS_PARAMETERS);
VTR_API void vtr_dft_zd2_c_dft(VTR_DFT_ROWS_PARAMETERS);
VTR_API void vtr_dft_cs2_c_dft(VTR_DFT_ROWS_PARAMETERS);
VTR_API void vtr_dft_zzd2_c_dft(VTR_DFT_ROWS_PARAMETERS);
VTR_API void vtr_dft_ccs2_c_dft(VTR_DFT_ROWS_PARAMETERS);

/* `count` rows out of place: complex ones (z, c), or reals to an interleaved spectrum (ddz, ssc). */
#define VTR_DFT_ROWS_OUT_PARAMETERS                                                            \
    const void *in, void *out, const vtr_int *is0, const vtr_int *is1, const vtr_int *os0,     \
        const vtr_int *os1, const vtr_int *count, vtr_dft_line line, const vtr_dft_node *node, \
        vtr_dft_status *status, void *work
VTR_API void vtr_dft_z2_c_out_dft(VTR_DFT_ROWS_OUT_PARAMETERS);
VTR_API void vtr_dft_c2_c_out_dft(VTR_DFT_ROWS_OUT_PARAMETERS);
VTR_API void vtr_dft_ddz2_c_out_dft(VTR_DFT_ROWS_OUT_PARAMETERS);
VTR_API void vtr_dft_ssc2_c_out_dft(VTR_DFT_ROWS_OUT_PARAMETERS);

/* `count` complex columns in place, by a complex line compute of node->next_dimension. z and c serve any
 * interleaved spectrum. The others serve a packed one: s0 and s1 count reals, and column j has its parts at
 * 2 j s0 and (2 j + 1) s0. */
#define VTR_DFT_COLUMNS_PARAMETERS                                                             \
    void *data, const vtr_int *s0, const vtr_int *s1, const vtr_int *count, vtr_dft_line line, \
        const vtr_dft_node *node, vtr_dft_status *status, void *work
VTR_API void vtr_dft_z2_r_dft(VTR_DFT_COLUMNS_PARAMETERS);
VTR_API void vtr_dft_c2_r_dft(VTR_DFT_COLUMNS_PARAMETERS);
VTR_API void vtr_dft_dz2_r_dft(VTR_DFT_COLUMNS_PARAMETERS);
VTR_API void vtr_dft_sc2_r_dft(VTR_DFT_COLUMNS_PARAMETERS);
VTR_API void vtr_dft_zd2_r_dft(VTR_DFT_COLUMNS_PARAMETERS);
VTR_API void vtr_dft_cs2_r_dft(VTR_DFT_COLUMNS_PARAMETERS);

/* `count` complex columns of a packed (zd, cs) or an interleaved (zzd, ccs) spectrum, with the node's
 * strides, into the rows of the real output: column j goes to the reals 2 j and 2 j + 1 of each row. */
#define VTR_DFT_COLUMNS_OUT_PARAMETERS                                                            \
    const void *in, void *out, const vtr_int *count, vtr_dft_line line, const vtr_dft_node *node, \
        vtr_dft_status *status, void *work
VTR_API void vtr_dft_zd2_r_out_dft(VTR_DFT_COLUMNS_OUT_PARAMETERS);
VTR_API void vtr_dft_cs2_r_out_dft(VTR_DFT_COLUMNS_OUT_PARAMETERS);
VTR_API void vtr_dft_zzd2_r_out_dft(VTR_DFT_COLUMNS_OUT_PARAMETERS);
VTR_API void vtr_dft_ccs2_r_out_dft(VTR_DFT_COLUMNS_OUT_PARAMETERS);

/* Slice workers for a rank from 3 on. A share is `count` indices of the last dimension, or of the one before
 * it when the last is the one to transform. Planes come first and then each further dimension, but on the way
 * back to real data the planes come last. */

/* The complex planes of a share, in place. */
#define VTR_DFT_PLANES_PARAMETERS                                                                       \
    void *data, const vtr_int *count, vtr_dft_line line0, vtr_dft_line line1, const vtr_dft_node *node, \
        void *work
VTR_API vtr_dft_status vtr_dft_z2_nd_par(VTR_DFT_PLANES_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_c2_nd_par(VTR_DFT_PLANES_PARAMETERS);

/* Out of place. ddz and ssc take reals to an interleaved spectrum, by the records' own line computes. */
#define VTR_DFT_PLANES_OUT_PARAMETERS                                                        \
    const void *in, void *out, const vtr_int *count, vtr_dft_line line0, vtr_dft_line line1, \
        const vtr_dft_node *node, void *work
VTR_API vtr_dft_status vtr_dft_z2_nd_out_par(VTR_DFT_PLANES_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_c2_nd_out_par(VTR_DFT_PLANES_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_ddz2_nd_out_par(VTR_DFT_PLANES_OUT_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_ssc2_nd_out_par(VTR_DFT_PLANES_OUT_PARAMETERS);

/* The complex lines along dimension k >= 1, whose record is `record`, in place. The first two use the input
 * strides; the others work on the output, ddz and ssc on an interleaved spectrum of real data. */
#define VTR_DFT_DIMENSION_PARAMETERS                                                                 \
    void *data, const vtr_int *count, const vtr_int *k, const vtr_dft_node *node, vtr_dft_line line, \
        const vtr_dft_node *record, void *work
VTR_API vtr_dft_status vtr_dft_z1_nd_par(VTR_DFT_DIMENSION_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_c1_nd_par(VTR_DFT_DIMENSION_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_z1_nd_out_par(VTR_DFT_DIMENSION_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_c1_nd_out_par(VTR_DFT_DIMENSION_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_ddz1_nd_out_par(VTR_DFT_DIMENSION_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_ssc1_nd_out_par(VTR_DFT_DIMENSION_PARAMETERS);

/* The way back to real data: the lines along dimension k >= 2, from the input strides into a dense spectrum,
 * whose strides are 1, n0 / 2 + 1, (n0 / 2 + 1) n1, ... `out` may be `in` if that is dense already. From rank
 * 4 on there are several such passes, and all but the first read that dense spectrum. So call those with
 * copies of the node and its chain that have the dense strides as first_input_stride. */
#define VTR_DFT_DIMENSION_BACK_PARAMETERS                                                 \
    const void *in, void *out, const vtr_int *count, const vtr_int *k, vtr_dft_line line, \
        const vtr_dft_node *node, const vtr_dft_node *record, void *work
VTR_API vtr_dft_status vtr_dft_zzd1_nd_out_par(VTR_DFT_DIMENSION_BACK_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_ccs1_nd_out_par(VTR_DFT_DIMENSION_BACK_PARAMETERS);

/* Then the planes, from a dense spectrum to the output strides. `record` is not read. */
#define VTR_DFT_PLANES_BACK_PARAMETERS                                                                     \
    const void *in, void *out, const vtr_int *count, const vtr_dft_node *node, const vtr_dft_node *record, \
        void *work
VTR_API vtr_dft_status vtr_dft_zzd2_nd_out_par(VTR_DFT_PLANES_BACK_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_ccs2_nd_out_par(VTR_DFT_PLANES_BACK_PARAMETERS);

/* The four-step method reads a line of n = m k values as m rows of k: x[i k + j] is element (i, j). It
 * (1) transforms the columns, (2) multiplies (i, j) by exp(-+2 pi i i j / n), (3) transforms the rows and
 * (4) transposes, so that element (i, p) becomes X[i + m p]. None of the steps applies the node's scale.
 *
 *     layout_mode       step 1 reads            step 2 writes             then
 *     0                 rows, srcld apart       rows, row_stride apart    row_child on each row; step 4
 *     1 out of place    rows, srcld apart       columns of m in dst       step 3
 *     any other         columns of m in src     the same place            step 3
 *
 * So with layout_mode 1 in place, transpose the line first: move x[i k + j] to i + j m. */

/* Gives `record` a plan of its first_length in four_step_data; the planner does so by itself.
 * VTR_DFT_NO_SPLIT for a length without two factors, VTR_DFT_TOO_LONG for one above 2^44. A failure changes
 * nothing. */
VTR_API vtr_dft_status vtr_dft_xz_init_data_1d_via_2d(vtr_dft_node* record, vtr_dft_node* head);
VTR_API vtr_dft_status vtr_dft_xc_init_data_1d_via_2d(vtr_dft_node* record, vtr_dft_node* head);

/* Steps 1 and 2 for `count` columns. src and dst address the first of them, first2 is twice its number, and
 * `line` is a line compute of column_child. dir is 1 forward and -1 backward. */
#define VTR_DFT_STEP_1_2_PARAMETERS                                                              \
    const vtr_dft_node *node, vtr_int m, vtr_int srcld, void *src, void *dst, vtr_dft_line line, \
        vtr_int count, void *work, const void *twiddles, vtr_int first2, vtr_int half_size, int32_t dir
VTR_API vtr_dft_status vtr_dft_xz_4step_1_2(VTR_DFT_STEP_1_2_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xc_4step_1_2(VTR_DFT_STEP_1_2_PARAMETERS);

/* Step 3 in place, for `count` rows of `linelen` values in a matrix whose columns are lda apart; this leaves
 * nothing to transpose. `line` is a line compute of `child`. scld, a stride for scratch rows, is only a
 * proposal. */
#define VTR_DFT_STEP_3_PARAMETERS                                                             \
    void *data, vtr_int lda, vtr_int linelen, vtr_int scld, vtr_dft_line line, vtr_int count, \
        const vtr_dft_node *child, void *work
VTR_API vtr_dft_status vtr_dft_xz_4step_3(VTR_DFT_STEP_3_PARAMETERS);
VTR_API vtr_dft_status vtr_dft_xc_4step_3(VTR_DFT_STEP_3_PARAMETERS);

/* Step 4: out[r dstld + c] = in[r + c srcld] for r < nrows and c < ncols. Only scale_4 multiplies by `scale`.
 */
#define VTR_DFT_STEP_4_PARAMETERS(R) \
    vtr_int nrows, const void *in, vtr_int srcld, void *out, vtr_int dstld, R scale, vtr_int ncols
VTR_API void vtr_dft_xz_4step_4(VTR_DFT_STEP_4_PARAMETERS(double));
VTR_API void vtr_dft_xc_4step_4(VTR_DFT_STEP_4_PARAMETERS(float));
VTR_API void vtr_dft_xz_4step_scale_4(VTR_DFT_STEP_4_PARAMETERS(double));
VTR_API void vtr_dft_xc_4step_scale_4(VTR_DFT_STEP_4_PARAMETERS(float));

#endif
