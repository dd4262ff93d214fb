/* Building blocks of LAPACK algorithms: rotations and reflectors, factorizations of small matrices,
 * tridiagonal solvers, and the panel kernels of the reduction to tridiagonal form.
 *
 * Matrices are stored column by column. Rows and columns count from 1, here and in `info`, `ipiv` and `jpiv`.
 * No routine checks its arguments, and none can fail for want of memory. Parameters called `unused_...` keep
 * the places that they have in the usual argument lists; they are never read and may be null. In the macros
 * T is the element type and R its real type; ^H is the conjugate transpose, for real data the transpose. */
#ifndef VTR_LAPACK_H
#define VTR_LAPACK_H

#include <vtr/types.h>

/* Rotations and reflectors */

/* Applies m - 1 plane rotations, one after another, to the rows of the m x n matrix A. Rotation k turns two
 * rows (x, y) into (c(k) x + s(k) y, c(k) y - s(k) x); none is skipped. The ending of the name says which two
 * rows these are, and in what order the rotations come. Nothing happens for m < 2 or n < 1. */
/* clang-format off */
/*     rows x, y     k = 1, ..., m - 1     k = m - 1, ..., 1
 *     k, k + 1      _lvf                  _lvb
 *     1, k + 1      _ltf                  _ltb
 *     k, m          _lbf                  _lbb               */
/* clang-format on */
#define VTR_LASR_PARAMETERS(T, R) \
    const vtr_int *m, const vtr_int *n, const R *c, const R *s, T *a, const vtr_int *lda
VTR_API void vtr_lapack_ps_slasr_lvf(VTR_LASR_PARAMETERS(float, float));
VTR_API void vtr_lapack_ps_dlasr_lvf(VTR_LASR_PARAMETERS(double, double));
VTR_API void vtr_lapack_ps_clasr_lvf(VTR_LASR_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_lapack_ps_zlasr_lvf(VTR_LASR_PARAMETERS(vtr_complex_double, double));

VTR_API void vtr_lapack_ps_slasr_lvb(VTR_LASR_PARAMETERS(float, float));
VTR_API void vtr_lapack_ps_dlasr_lvb(VTR_LASR_PARAMETERS(double, double));
VTR_API void vtr_lapack_ps_clasr_lvb(VTR_LASR_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_lapack_ps_zlasr_lvb(VTR_LASR_PARAMETERS(vtr_complex_double, double));

VTR_API void vtr_lapack_ps_slasr_ltf(VTR_LASR_PARAMETERS(float, float));
VTR_API void vtr_lapack_ps_dlasr_ltf(VTR_LASR_PARAMETERS(double, double));
VTR_API void vtr_lapack_ps_clasr_ltf(VTR_LASR_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_lapack_ps_zlasr_ltf(VTR_LASR_PARAMETERS(vtr_complex_double, double));

VTR_API void vtr_lapack_ps_slasr_ltb(VTR_LASR_PARAMETERS(float, float));
VTR_API void vtr_lapack_ps_dlasr_ltb(VTR_LASR_PARAMETERS(double, double));
VTR_API void vtr_lapack_ps_clasr_ltb(VTR_LASR_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_lapack_ps_zlasr_ltb(VTR_LASR_PARAMETERS(vtr_complex_double, double));

VTR_API void vtr_lapack_ps_slasr_lbf(VTR_LASR_PARAMETERS(float, float));
VTR_API void vtr_lapack_ps_dlasr_lbf(VTR_LASR_PARAMETERS(double, double));
VTR_API void vtr_lapack_ps_clasr_lbf(VTR_LASR_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_lapack_ps_zlasr_lbf(VTR_LASR_PARAMETERS(vtr_complex_double, double));

VTR_API void vtr_lapack_ps_slasr_lbb(VTR_LASR_PARAMETERS(float, float));
VTR_API void vtr_lapack_ps_dlasr_lbb(VTR_LASR_PARAMETERS(double, double));
VTR_API void vtr_lapack_ps_clasr_lbb(VTR_LASR_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_lapack_ps_zlasr_lbb(VTR_LASR_PARAMETERS(vtr_complex_double, double));

/* Rotates n pairs, each by its own angle: (x, y) := (c x + s y, c y - conj(s) x), element by element.
 * c and s share the increment incc. Unlike in the BLAS, the element passed is always the first, and a
 * negative increment leads down from it. With an increment of 0 each rotation sees the previous result. */
#define VTR_LARTV_PARAMETERS(T, R)                                                                  \
    const vtr_int *n, T *x, const vtr_int *incx, T *y, const vtr_int *incy, const R *c, const T *s, \
        const vtr_int *incc
VTR_API void vtr_lapack_ps_slartv(VTR_LARTV_PARAMETERS(float, float));
VTR_API void vtr_lapack_ps_dlartv(VTR_LARTV_PARAMETERS(double, double));
VTR_API void vtr_lapack_ps_clartv(VTR_LARTV_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_lapack_ps_zlartv(VTR_LARTV_PARAMETERS(vtr_complex_double, double));

/* Multiplies the n x 2 matrix with the columns x and y from the right by the reflector I - tau w w^H, where
 * w = (1, w2). The vectors are contiguous. A tau of zero is no special case. */
#define VTR_ROT2_PARAMETERS(T)                                                                          \
    const vtr_int *n, T *x, const vtr_int *unused_incx, T *y, const vtr_int *unused_incy, const T *tau, \
        const T *w2
VTR_API void vtr_lapack_ps_srot2(VTR_ROT2_PARAMETERS(float));
VTR_API void vtr_lapack_ps_drot2(VTR_ROT2_PARAMETERS(double));
VTR_API void vtr_lapack_ps_crot2(VTR_ROT2_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zrot2(VTR_ROT2_PARAMETERS(vtr_complex_double));

/* The same for three columns x, y and z, with w = (1, w2, w3). */
#define VTR_ROT3_PARAMETERS(T)                                                                  \
    const vtr_int *n, T *x, const vtr_int *unused_incx, T *y, const vtr_int *unused_incy, T *z, \
        const vtr_int *unused_incz, const T *tau, const T *w2, const T *w3
VTR_API void vtr_lapack_ps_srot3(VTR_ROT3_PARAMETERS(float));
VTR_API void vtr_lapack_ps_drot3(VTR_ROT3_PARAMETERS(double));
VTR_API void vtr_lapack_ps_crot3(VTR_ROT3_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zrot3(VTR_ROT3_PARAMETERS(vtr_complex_double));

/* Applies the reflector H = I - tau v v^H to the m x n matrix C: C := H C for the side L, C := C H for any
 * other letter. v has m or n elements, and its first is used as it is stored. Nothing happens if tau is zero.
 *
 * `work` has n elements from the left and m from the right, and receives C^H v or C v. Small reflectors leave
 * it untouched: from the left those of order up to 8 (d) or 10 (c), from the right up to 10 (d) or 2 (c). */
#define VTR_LARFX_PARAMETERS(T)                                                           \
    const char *side, const vtr_int *m, const vtr_int *n, const T *v, const T *tau, T *c, \
        const vtr_int *ldc, T *work
VTR_API void vtr_lapack_ps_dlarfx(VTR_LARFX_PARAMETERS(double));
VTR_API void vtr_lapack_ps_clarfx(VTR_LARFX_PARAMETERS(vtr_complex_float));

/* Small factorizations. They work in place on an n x n matrix, and are right for any n. */

/* P A Q = L U with complete pivoting; the unit diagonal of L is not stored. Step i exchanges row i with row
 * ipiv(i) and column i with column jpiv(i); entry n of both arrays is never written. The pivot is the element
 * with the largest |re| + |im|, among equals the last in the order of memory, and never a NaN if there is
 * another.
 *
 * A pivot below max(eps times the size of the first, safe minimum / eps) is replaced by that number, and
 * `info` becomes the last step at which that happened, else 0. For n = 1 nothing is replaced. The two
 * constants come from lamch and labad of <vtr/core.h>. */
#define VTR_GETC2_PARAMETERS(T) \
    const vtr_int *n, T *a, const vtr_int *lda, vtr_int *ipiv, vtr_int *jpiv, vtr_int *info
VTR_API void vtr_lapack_ps_sgetc2(VTR_GETC2_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dgetc2(VTR_GETC2_PARAMETERS(double));
VTR_API void vtr_lapack_ps_cgetc2(VTR_GETC2_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zgetc2(VTR_GETC2_PARAMETERS(vtr_complex_double));

/* Cholesky factorization of a positive definite matrix: A = L L^H in the lower triangle (_l_), or A = U^H U
 * in the upper one (_u_). The other triangle is not touched, and the imaginary parts of the diagonal are
 * ignored.
 *
 * `info` is written only on failure, so set it to 0 first. It becomes the first j whose pivot is not
 * positive. The columns of L (rows of U) before j are then final, column j is updated but not scaled, and the
 * later ones are untouched; only zpotrf_l_small with n >= 40 leaves them updated too. */
#define VTR_POTRF_PARAMETERS(T) \
    const char *unused_uplo, const vtr_int *n, T *a, const vtr_int *lda, vtr_int *info
VTR_API void vtr_lapack_ps_spotrf_l_small(VTR_POTRF_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dpotrf_l_small(VTR_POTRF_PARAMETERS(double));
VTR_API void vtr_lapack_ps_cpotrf_l_small(VTR_POTRF_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zpotrf_l_small(VTR_POTRF_PARAMETERS(vtr_complex_double));

VTR_API void vtr_lapack_ps_spotrf_u_small(VTR_POTRF_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dpotrf_u_small(VTR_POTRF_PARAMETERS(double));
VTR_API void vtr_lapack_ps_cpotrf_u_small(VTR_POTRF_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zpotrf_u_small(VTR_POTRF_PARAMETERS(vtr_complex_double));

/* Factorization of a symmetric matrix that may be indefinite, with Bunch-Kaufman pivoting: A = L D L^T in the
 * lower triangle, from column 1 on (_l_), or A = U D U^T in the upper one, from column n back (_u_). D has
 * blocks of order 1 and 2, and the multipliers of a step stand beside its block. An exchange moves only what
 * is not yet factored. Of the n entries of ipiv,
 *
 * - ipiv(k) = p > 0 is a block of order 1, taken after rows and columns k and p were exchanged;
 * - two neighbours -p are a block of order 2, taken after its right (_l_) or left (_u_) row and column were
 *   exchanged with p.
 *
 * The factorization always runs to its end. At a column k of nothing but zeros and NaN, which makes D
 * singular, `info` becomes k if it holds 0. It is not written otherwise, so set it to 0 first. */
#define VTR_SYTRF_PARAMETERS(T) \
    const char *unused_uplo, const vtr_int *n, T *a, const vtr_int *lda, vtr_int *ipiv, vtr_int *info
VTR_API void vtr_lapack_ps_ssytrf_l_small(VTR_SYTRF_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dsytrf_l_small(VTR_SYTRF_PARAMETERS(double));

VTR_API void vtr_lapack_ps_ssytrf_u_small(VTR_SYTRF_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dsytrf_u_small(VTR_SYTRF_PARAMETERS(double));

/* A := alpha x x^T + A for a complex symmetric matrix: nothing is conjugated. ap holds its upper triangle
 * (letter U) or its lower one (any other), packed column by column. incx is an increment as in the BLAS.
 * Nothing happens if alpha is zero, nor to a column j with x(j) zero. */
VTR_API void vtr_lapack_ps_cspr(const char* uplo, const vtr_int* n, const vtr_complex_float* alpha,
                                const vtr_complex_float* x, const vtr_int* incx, vtr_complex_float* ap);

/* Tridiagonal systems. A matrix of order n is its subdiagonal dl (n - 1 elements), its diagonal d (n) and its
 * superdiagonal du (n - 1). The solution X overwrites the n x nrhs matrix B. */

/* Factors without pivoting, which suits diagonally dominant matrices. The elimination runs from both ends
 * towards row n / 2 + 1. It leaves the reciprocals of the pivots in d and the multipliers in dl.
 * `info` becomes 0, or the row of a pivot that is zero or NaN; the elimination stops there. */
#define VTR_DTTRFB_PARAMETERS(T) const vtr_int *n, T *dl, T *d, const T *du, vtr_int *info
VTR_API void vtr_lapack_ps_sdttrfb(VTR_DTTRFB_PARAMETERS(float));
VTR_API void vtr_lapack_ps_ddttrfb(VTR_DTTRFB_PARAMETERS(double));
VTR_API void vtr_lapack_ps_cdttrfb(VTR_DTTRFB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zdttrfb(VTR_DTTRFB_PARAMETERS(vtr_complex_double));

/* Solves A X = B (letter N), A^T X = B (T) or A^H X = B (C) with the factors of dttrfb; any other letter does
 * nothing. For T and C, pass the two arrays the other way round: dttrfb's du as dl, and its dl as du.
 * `info` always becomes 0. */
#define VTR_DTTRSB_PARAMETERS(T)                                                                          \
    const char *trans, const vtr_int *n, const vtr_int *nrhs, const T *dl, const T *d, const T *du, T *b, \
        const vtr_int *ldb, vtr_int *info
VTR_API void vtr_lapack_ps_xsdttrsb(VTR_DTTRSB_PARAMETERS(float));
VTR_API void vtr_lapack_ps_xddttrsb(VTR_DTTRSB_PARAMETERS(double));
VTR_API void vtr_lapack_ps_xcdttrsb(VTR_DTTRSB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_xzdttrsb(VTR_DTTRSB_PARAMETERS(vtr_complex_double));

/* Solves A X = B as dttrfb and dttrsb do, and leaves the factors and the `info` of dttrfb. With nrhs = 0
 * nothing is factored. After a zero pivot B is untouched if it has several columns, but a single column, for
 * which ldb is not read, is partly transformed. */
#define VTR_DTSVB_PARAMETERS(T) \
    const vtr_int *n, const vtr_int *nrhs, T *dl, T *d, const T *du, T *b, const vtr_int *ldb, vtr_int *info
VTR_API void vtr_lapack_ps_sdtsvb(VTR_DTSVB_PARAMETERS(float));
VTR_API void vtr_lapack_ps_ddtsvb(VTR_DTSVB_PARAMETERS(double));
VTR_API void vtr_lapack_ps_cdtsvb(VTR_DTSVB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zdtsvb(VTR_DTSVB_PARAMETERS(vtr_complex_double));

/* Solves A X = B with partial pivoting. The factor U is left in d, du and, for its second superdiagonal, the
 * first n - 2 elements of dl; that is so for nrhs = 0 too. `info` becomes 0, or the row of a zero pivot; B is
 * then partly eliminated and not solved. */
#define VTR_GTSV_PARAMETERS(T) \
    const vtr_int *n, const vtr_int *nrhs, T *dl, T *d, T *du, T *b, const vtr_int *ldb, vtr_int *info
VTR_API void vtr_lapack_ps_sgtsv_small(VTR_GTSV_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dgtsv_small(VTR_GTSV_PARAMETERS(double));

/* The codes for itrans. Any other value counts as the last. */
enum {
    VTR_GTTS2_PLAIN = 0,               /* A X = B */
    VTR_GTTS2_TRANSPOSED = 1,          /* A^T X = B */
    VTR_GTTS2_CONJUGATE_TRANSPOSED = 2 /* A^H X = B */
};

/* Solves with the factors A = P L U of an elimination with partial pivoting. dl holds the multipliers; d, du
 * and du2 (n - 2 elements) hold the diagonals of U. Step i exchanged rows i and i + 1 unless ipiv(i) = i;
 * n - 1 entries are read. From four right-hand sides on it multiplies by the reciprocals of d, if there is
 * memory for them, and else divides; the last bits differ. */
#define VTR_GTTS2_PARAMETERS(T)                                                                         \
    const vtr_int *itrans, const vtr_int *n, const vtr_int *nrhs, const T *dl, const T *d, const T *du, \
        const T *du2, const vtr_int *ipiv, T *b, const vtr_int *ldb
VTR_API void vtr_lapack_ps_sgtts2(VTR_GTTS2_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dgtts2(VTR_GTTS2_PARAMETERS(double));
VTR_API void vtr_lapack_ps_cgtts2(VTR_GTTS2_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zgtts2(VTR_GTTS2_PARAMETERS(vtr_complex_double));

/* Solves A X = B for a positive definite A = L D L^T. d is the diagonal of D, and e (n - 1 elements) the
 * subdiagonal of the unit bidiagonal L. Reciprocals are used as in gtts2, and always for n = 1. */
#define VTR_PTTS2_PARAMETERS(T) \
    const vtr_int *n, const vtr_int *nrhs, const T *d, const T *e, T *b, const vtr_int *ldb
VTR_API void vtr_lapack_ps_sptts2(VTR_PTTS2_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dptts2(VTR_PTTS2_PARAMETERS(double));

/* The codes for iuplo. Any other value counts as VTR_PTTS2_LOWER. */
enum {
    VTR_PTTS2_LOWER = 0, /* A = L D L^H, and e is the subdiagonal of L */
    VTR_PTTS2_UPPER = 1  /* A = U^H D U, and e is the superdiagonal of U */
};

/* The same for a Hermitian matrix. */
#define VTR_COMPLEX_PTTS2_PARAMETERS(T, R)                                                     \
    const vtr_int *iuplo, const vtr_int *n, const vtr_int *nrhs, const R *d, const T *e, T *b, \
        const vtr_int *ldb
VTR_API void vtr_lapack_ps_cptts2(VTR_COMPLEX_PTTS2_PARAMETERS(vtr_complex_float, float));
VTR_API void vtr_lapack_ps_zptts2(VTR_COMPLEX_PTTS2_PARAMETERS(vtr_complex_double, double));

/* Panel kernels. Each reads or updates only the panel of a symmetric or Hermitian matrix of order n: the last
 * nb columns of its upper triangle (letter U), or the first nb columns of its lower one (any other letter).
 * An nb above n counts as n, and nothing at all happens if a size is below 1. Vectors are contiguous. No
 * kernel takes a shortcut for an alpha or an element that is zero. */
/* clang-format off */
/*     upper   . . . x x      lower   x
 *               . . x x              x x             n = 5, nb = 2
 *                 . x x              x x .
 *                   x x              x x . .
 *                     x              x x . . .       */
/* clang-format on */

/* y := alpha S x + beta y, where S is the panel and its mirror image, and zero elsewhere. x and y have n
 * elements. With beta zero y is not read. The imaginary parts of the diagonal are ignored. */
#define VTR_SYMV_NB_PARAMETERS(T)                                                                          \
    const char *uplo, const vtr_int *n, const vtr_int *nb, const T *alpha, const T *a, const vtr_int *lda, \
        const T *x, const vtr_int *unused_incx, const T *beta, T *y, const vtr_int *unused_incy
VTR_API void vtr_lapack_ps_ssymv_nb(VTR_SYMV_NB_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dsymv_nb(VTR_SYMV_NB_PARAMETERS(double));
VTR_API void vtr_lapack_ps_chemv_nb(VTR_SYMV_NB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zhemv_nb(VTR_SYMV_NB_PARAMETERS(vtr_complex_double));

/* A := alpha x y^H + conj(alpha) y x^H + A in the panel. The imaginary parts of its diagonal become zero. */
#define VTR_SYR2_NB_PARAMETERS(T)                                                      \
    const char *uplo, const vtr_int *n, const vtr_int *nb, const T *alpha, const T *x, \
        const vtr_int *unused_incx, const T *y, const vtr_int *unused_incy, T *a, const vtr_int *lda
VTR_API void vtr_lapack_ps_ssyr2_nb(VTR_SYR2_NB_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dsyr2_nb(VTR_SYR2_NB_PARAMETERS(double));
VTR_API void vtr_lapack_ps_cher2_nb(VTR_SYR2_NB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zher2_nb(VTR_SYR2_NB_PARAMETERS(vtr_complex_double));

/* C := C - A B^H - B A^H in the panel, for A and B of n rows and k columns. The imaginary parts of the
 * diagonal are not cleared, but those that are zero stay so. */
#define VTR_SYR2K_NB_PARAMETERS(T)                                                                     \
    const char *uplo, const char *unused_trans, const vtr_int *n, const vtr_int *k, const vtr_int *nb, \
        const T *unused_alpha, const T *a, const vtr_int *lda, const T *b, const vtr_int *ldb,         \
        const T *unused_beta, T *c, const vtr_int *ldc
VTR_API void vtr_lapack_ps_ssyr2k_nb(VTR_SYR2K_NB_PARAMETERS(float));
VTR_API void vtr_lapack_ps_dsyr2k_nb(VTR_SYR2K_NB_PARAMETERS(double));
VTR_API void vtr_lapack_ps_cher2k_nb(VTR_SYR2K_NB_PARAMETERS(vtr_complex_float));
VTR_API void vtr_lapack_ps_zher2k_nb(VTR_SYR2K_NB_PARAMETERS(vtr_complex_double));

#endif
