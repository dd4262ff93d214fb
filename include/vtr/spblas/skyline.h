/* Products and solves with one triangle of an m x m matrix in skyline storage.
 *
 * Profile i is row i of a lower triangle, or column i of an upper one, from its first entry to the diagonal,
 * with the zeros in between. The profiles follow one another in `values`. Profile i, counted from 0, starts
 * at pointers[i] - pointers[0] and ends where the next one starts; it holds at least its diagonal element. */
/* clang-format off */
/*     1 . . .
 *     2 3 . .       values     1 | 2 3 | 5 0 6 | 8 9
 *     5 . 6 .       pointers   1   2     4       7     9
 *     . . 8 9 */
/* clang-format on */
/* `transpose`, `upper` and `with_diagonal` are true when they are not 0. `upper` tells which triangle is
 * stored, and op(A) is A^T for `transpose`; only whether these two agree matters. Nothing is conjugated. B
 * and C are m x n and column-major, and do not overlap. `unused` is not read. Integers have 64 bits, in the
 * names with lp64_ 32. */
#ifndef VTR_SPBLAS_SKYLINE_H
#define VTR_SPBLAS_SKYLINE_H

#include <vtr/types.h>

/* C += alpha op(A) B, where A is the stored triangle. Without `with_diagonal` its diagonal is zero. */
#define VTR_SKYMMGK_PARAMETERS(T, I)                                                                        \
    const I *transpose, const void *unused, const I *m, const I *n, const I *upper, const I *with_diagonal, \
        const T *alpha, const T *values, const I *pointers, const T *b, const I *ldb, T *c, const I *ldc
VTR_API void vtr_spblas_sskymmgk(VTR_SKYMMGK_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dskymmgk(VTR_SKYMMGK_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cskymmgk(VTR_SKYMMGK_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zskymmgk(VTR_SKYMMGK_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sskymmgk(VTR_SKYMMGK_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dskymmgk(VTR_SKYMMGK_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cskymmgk(VTR_SKYMMGK_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zskymmgk(VTR_SKYMMGK_PARAMETERS(vtr_complex_double, int32_t));

/* C += alpha op(A) B for the antisymmetric A of which one triangle is stored. The diagonal is not read. */
#define VTR_SKYMMKK_PARAMETERS(T, I)                                                                \
    const I *transpose, const void *unused, const I *m, const I *n, const I *upper, const T *alpha, \
        const T *values, const I *pointers, const T *b, const I *ldb, T *c, const I *ldc
VTR_API void vtr_spblas_sskymmkk(VTR_SKYMMKK_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dskymmkk(VTR_SKYMMKK_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cskymmkk(VTR_SKYMMKK_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zskymmkk(VTR_SKYMMKK_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sskymmkk(VTR_SKYMMKK_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dskymmkk(VTR_SKYMMKK_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cskymmkk(VTR_SKYMMKK_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zskymmkk(VTR_SKYMMKK_PARAMETERS(vtr_complex_double, int32_t));

/* C += alpha A B for the symmetric A of which either triangle is stored. Without `with_diagonal` its diagonal
 * is zero. */
#define VTR_SKYMMSK_PARAMETERS(T, I)                                                                     \
    const void *unused, const I *m, const I *n, const I *with_diagonal, const T *alpha, const T *values, \
        const I *pointers, const T *b, const I *ldb, T *c, const I *ldc
VTR_API void vtr_spblas_sskymmsk(VTR_SKYMMSK_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dskymmsk(VTR_SKYMMSK_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cskymmsk(VTR_SKYMMSK_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zskymmsk(VTR_SKYMMSK_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sskymmsk(VTR_SKYMMSK_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dskymmsk(VTR_SKYMMSK_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cskymmsk(VTR_SKYMMSK_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zskymmsk(VTR_SKYMMSK_PARAMETERS(vtr_complex_double, int32_t));

/* y := inverse(op(A)) y, where A is the stored triangle. Without `with_diagonal` its diagonal is all ones and
 * is not read. A zero on the diagonal gives infinities or NaN. */
#define VTR_SKYSVK_PARAMETERS(T, I)                                                             \
    const I *transpose, const void *unused, const I *upper, const I *with_diagonal, const I *m, \
        const T *values, const I *pointers, T *y
VTR_API void vtr_spblas_sskysvk(VTR_SKYSVK_PARAMETERS(float, int64_t));
VTR_API void vtr_spblas_dskysvk(VTR_SKYSVK_PARAMETERS(double, int64_t));
VTR_API void vtr_spblas_cskysvk(VTR_SKYSVK_PARAMETERS(vtr_complex_float, int64_t));
VTR_API void vtr_spblas_zskysvk(VTR_SKYSVK_PARAMETERS(vtr_complex_double, int64_t));
VTR_API void vtr_spblas_lp64_sskysvk(VTR_SKYSVK_PARAMETERS(float, int32_t));
VTR_API void vtr_spblas_lp64_dskysvk(VTR_SKYSVK_PARAMETERS(double, int32_t));
VTR_API void vtr_spblas_lp64_cskysvk(VTR_SKYSVK_PARAMETERS(vtr_complex_float, int32_t));
VTR_API void vtr_spblas_lp64_zskysvk(VTR_SKYSVK_PARAMETERS(vtr_complex_double, int32_t));

#endif
