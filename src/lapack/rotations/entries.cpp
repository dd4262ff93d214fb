// The rotations and reflectors of <vtr/lapack.h>.
#include <vtr/lapack.h>

#include "lapack/rotations/plane_rotations.hpp"
#include "lapack/rotations/reflectors.hpp"

using namespace vtr;
using namespace vtr::lapack;

// Gives the templates of the two headers their external entry points. Scalars arrive by pointer
// and are read here, and a matrix pointer is joined with its leading dimension. Plane and
// direction are template arguments, so each lasr variant is a function of its own with no such
// choice left in its loop. The rot2, rot3 and larfx wrappers do nothing for an empty vector or a
// zero tau.
#define DEFINE_LASR(name, T, plane, direction)                                       \
    void vtr_lapack_ps_##name(VTR_LASR_PARAMETERS(T, RealOf<T>)) {                   \
        rotate_rows<Plane::plane, Direction::direction, T>(*m, *n, c, s, {a, *lda}); \
    }
// With m = 4, the lbb variant applies k = 2, 1, 0, to the rows (2, 3), (1, 3) and (0, 3).
#define DEFINE(p, T)                                \
    DEFINE_LASR(p##lasr_lvf, T, variable, forward)  \
    DEFINE_LASR(p##lasr_lvb, T, variable, backward) \
    DEFINE_LASR(p##lasr_ltf, T, top, forward)       \
    DEFINE_LASR(p##lasr_ltb, T, top, backward)      \
    DEFINE_LASR(p##lasr_lbf, T, bottom, forward)    \
    DEFINE_LASR(p##lasr_lbb, T, bottom, backward)
// DEFINE_LASR is expanded here, not where DEFINE mentions it, so it must still be defined at this
// point.
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE(p, T)                                                                       \
    void vtr_lapack_ps_##p##lartv(VTR_LARTV_PARAMETERS(T, RealOf<T>)) {                    \
        rotate_pairs<T>(*n, {x, *incx}, {y, *incy}, {c, *incc}, {s, *incc});               \
    }                                                                                      \
    void vtr_lapack_ps_##p##rot2(VTR_ROT2_PARAMETERS(T)) {                                 \
        if (*n > 0) reflect_vectors<T, 1>(*n, x, {y}, load(tau), {load(w2)});              \
    }                                                                                      \
    void vtr_lapack_ps_##p##rot3(VTR_ROT3_PARAMETERS(T)) {                                 \
        if (*n > 0) reflect_vectors<T, 2>(*n, x, {y, z}, load(tau), {load(w2), load(w3)}); \
    }
#pragma GCC diagnostic ignored "-Wunused-parameter"  // the header names them unused_...
VTR_FOR_ALL_PRECISIONS(DEFINE)
#undef DEFINE

#define DEFINE(p, T)                                                                \
    void vtr_lapack_ps_##p##larfx(VTR_LARFX_PARAMETERS(T)) {                        \
        if (is_zero(load(tau))) return;                                             \
        apply_reflector<T>(read_side(side), *m, *n, v, load(tau), {c, *ldc}, work); \
    }
DEFINE(d, double)
DEFINE(c, vtr_complex_float)
#undef DEFINE
