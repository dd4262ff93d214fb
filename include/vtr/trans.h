/* Scaled copies, transpositions and sums of dense matrices.
 *
 * Unlike in the BLAS, every argument is passed by value. Only the factors of the double complex routines
 * come by address; they are read before anything is written, so they may lie in the result.
 *
 * Nothing happens unless rows and cols are positive and the letters are among those below, in either case.
 * No routine allocates memory or can fail.
 *
 * Every element is multiplied by its factor, even by 0 or 1; the one exception is told at omatcopy.
 * A conjugate is (re, 0 - im), so an imaginary zero of either sign becomes +0. */
#ifndef VTR_TRANS_H
#define VTR_TRANS_H

#include <vtr/types.h>

/* The ordering of all matrices of a call: where element (i, j) lies, for a leading dimension ld. */
#define VTR_TRANS_ROW_MAJOR 'R'    /* at i ld + j */
#define VTR_TRANS_COLUMN_MAJOR 'C' /* at i + j ld */

/* What op(A) is. A real matrix is its own conjugate. */
#define VTR_TRANS_NONE 'N'
#define VTR_TRANS_TRANSPOSE 'T'
#define VTR_TRANS_CONJUGATE 'R'
#define VTR_TRANS_CONJUGATE_TRANSPOSE 'C'

/* In the parameter lists, T is the type of an element and FACTOR that of alpha and beta. */

/* B := alpha op(A), out of place. A is rows x cols, and B has the shape of op(A). They must not overlap.
 * A transposition with alpha = 1 does not multiply: it keeps the bits of all that it does not conjugate. */
#define VTR_OMATCOPY_PARAMETERS(T, FACTOR)                                                           \
    char ordering, char op, vtr_int rows, vtr_int cols, FACTOR alpha, const T *a, vtr_int lda, T *b, \
        vtr_int ldb
VTR_API void vtr_trans_vtr_somatcopy(VTR_OMATCOPY_PARAMETERS(float, float));
VTR_API void vtr_trans_vtr_domatcopy(VTR_OMATCOPY_PARAMETERS(double, double));
VTR_API void vtr_trans_vtr_comatcopy(VTR_OMATCOPY_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_trans_vtr_zomatcopy(VTR_OMATCOPY_PARAMETERS(vtr_complex_double, const vtr_complex_double*));

/* As omatcopy, with the elements of a row (row major) or of a column (column major) a stride apart:
 * element (i, j) of A lies at i lda + j stridea, or at i stridea + j lda. */
#define VTR_OMATCOPY2_PARAMETERS(T, FACTOR)                                                    \
    char ordering, char op, vtr_int rows, vtr_int cols, FACTOR alpha, const T *a, vtr_int lda, \
        vtr_int stridea, T *b, vtr_int ldb, vtr_int strideb
VTR_API void vtr_trans_vtr_somatcopy2(VTR_OMATCOPY2_PARAMETERS(float, float));
VTR_API void vtr_trans_vtr_domatcopy2(VTR_OMATCOPY2_PARAMETERS(double, double));
VTR_API void vtr_trans_vtr_comatcopy2(VTR_OMATCOPY2_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_trans_vtr_zomatcopy2(VTR_OMATCOPY2_PARAMETERS(vtr_complex_double,
                                                               const vtr_complex_double*));

/* AB := alpha op(AB), in place. The array holds a rows x cols matrix with leading dimension lda before the
 * call, and the result with leading dimension ldb after it; it needs room for both. Every place outside the
 * result keeps what it held. Nothing happens if lda or ldb is too short for its matrix. A square with
 * lda = ldb = rows is the same in both orderings, and for it the ordering letter is not looked at.
 *
 * A large transposition is fast if lda = ldb, or if neither matrix has padding and rows and cols have a
 * large common divisor. Any other has to move its elements one by one; omatcopy is many times faster. */
#define VTR_IMATCOPY_PARAMETERS(T, FACTOR) \
    char ordering, char op, vtr_int rows, vtr_int cols, FACTOR alpha, T *ab, vtr_int lda, vtr_int ldb
VTR_API void vtr_trans_vtr_simatcopy(VTR_IMATCOPY_PARAMETERS(float, float));
VTR_API void vtr_trans_vtr_dimatcopy(VTR_IMATCOPY_PARAMETERS(double, double));
VTR_API void vtr_trans_vtr_cimatcopy(VTR_IMATCOPY_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_trans_vtr_zimatcopy(VTR_IMATCOPY_PARAMETERS(vtr_complex_double, const vtr_complex_double*));

/* C := alpha opa(A) + beta opb(B), where C, opa(A) and opb(B) are rows x cols. C may be the very array of an
 * operand that is not transposed and has the same leading dimension; otherwise it must not overlap A or B.
 * An unknown ordering letter means row major here. */
#define VTR_OMATADD_PARAMETERS(T, FACTOR)                                                                 \
    char ordering, char opa, char opb, vtr_int rows, vtr_int cols, FACTOR alpha, const T *a, vtr_int lda, \
        FACTOR beta, const T *b, vtr_int ldb, T *c, vtr_int ldc
VTR_API void vtr_trans_vtr_somatadd(VTR_OMATADD_PARAMETERS(float, float));
VTR_API void vtr_trans_vtr_domatadd(VTR_OMATADD_PARAMETERS(double, double));
VTR_API void vtr_trans_vtr_comatadd(VTR_OMATADD_PARAMETERS(vtr_complex_float, vtr_complex_float));
VTR_API void vtr_trans_vtr_zomatadd(VTR_OMATADD_PARAMETERS(vtr_complex_double, const vtr_complex_double*));

#endif
