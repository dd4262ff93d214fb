// The entries of the skyline kernels.
#include <vtr/spblas/skyline.h>

#include "spblas/skyline/kernels.hpp"
#include "spblas/types.hpp"

using namespace vtr;
using namespace vtr::sparse;

namespace {

// Transposing a triangle and storing the other one undo each other.
ProfilesAre read_form(Index transpose, Index upper) {
    // Equal flags mean that op(A) is R. An upper triangle is stored as R^T, so with both flags set
    // the two transpositions cancel and the profiles act as rows; with exactly one set they act as
    // columns. Each flag is compared with zero first, so that 1 and 2 count as equal.
    return (transpose != 0) == (upper != 0) ? ProfilesAre::rows : ProfilesAre::columns;
}

// Any nonzero flag makes the last element of each profile count. What zero means depends on the
// kernel: the products then add nothing for the diagonal, while the solve takes it as all ones and
// does not divide.
StoredDiagonal read_diagonal(Index with_diagonal) {
    return with_diagonal != 0 ? StoredDiagonal::counts : StoredDiagonal::is_ignored;
}

}  // namespace

// Every parameter list has one that nothing reads.
#pragma GCC diagnostic ignored "-Wunused-parameter"

#define DEFINE(start, p, T, I)                                                                 \
    void start##p##skymmgk(VTR_SKYMMGK_PARAMETERS(T, I)) {                                     \
        add_triangular_product<T, I>({*m, values, pointers}, read_form(*transpose, *upper),    \
                                     read_diagonal(*with_diagonal),                            \
                                     {*n, load(alpha), {b, *ldb}, {c, *ldc}});                 \
    }                                                                                          \
    void start##p##skymmkk(VTR_SKYMMKK_PARAMETERS(T, I)) {                                     \
        add_antisymmetric_product<T, I>({*m, values, pointers}, read_form(*transpose, *upper), \
                                        {*n, load(alpha), {b, *ldb}, {c, *ldc}});              \
    }                                                                                          \
    void start##p##skymmsk(VTR_SKYMMSK_PARAMETERS(T, I)) {                                     \
        add_symmetric_product<T, I>({*m, values, pointers}, read_diagonal(*with_diagonal),     \
                                    {*n, load(alpha), {b, *ldb}, {c, *ldc}});                  \
    }                                                                                          \
    void start##p##skysvk(VTR_SKYSVK_PARAMETERS(T, I)) {                                       \
        solve_triangle<T, I>({*m, values, pointers}, read_form(*transpose, *upper),            \
                             read_diagonal(*with_diagonal), y);                                \
    }
// The antisymmetric product takes no diagonal flag, because its kernel drops the last element of
// each profile anyway. The symmetric one needs no form, since the matrix equals its transpose. The
// solve overwrites y.
VTR_FOR_SPARSE_TYPES(DEFINE)
