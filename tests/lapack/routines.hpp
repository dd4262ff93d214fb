// The exported LAPACK routines by element type, for tests and benchmarks.
#pragma once

#include <vtr/lapack.h>

#include "support/routines.hpp"

// LAPACK(x, dttrsb) is vtr_lapack_ps_xddttrsb where T is double.
#define LAPACK(prefix, name)                                                  \
    pick<T>(vtr_lapack_ps_##prefix##s##name, vtr_lapack_ps_##prefix##d##name, \
            vtr_lapack_ps_##prefix##c##name, vtr_lapack_ps_##prefix##z##name)
// For routines that exist in the two real types only.
#define REAL_LAPACK(name) pick<T>(vtr_lapack_ps_s##name, vtr_lapack_ps_d##name)

// PANEL(r2_nb) is vtr_lapack_ps_dsyr2_nb or vtr_lapack_ps_zher2_nb.
#define PANEL(name)                                                                    \
    pick<T>(vtr_lapack_ps_ssy##name, vtr_lapack_ps_dsy##name, vtr_lapack_ps_che##name, \
            vtr_lapack_ps_zhe##name)

namespace vtr {

// The null entries keep the place of the types that have no such routine, so only double and
// Complex<float> can be used.
template <Element T>
constexpr auto larfx = pick<T>(nullptr, vtr_lapack_ps_dlarfx, vtr_lapack_ps_clarfx, nullptr);

// Ties a routine to the `plane` and `direction` letters that make plain::lasr do the same work.
template <Element T>
struct RotationSequence {
    char plane, direction;
    void (*routine)(VTR_LASR_PARAMETERS(T, RealOf<T>));
};

template <Element T>
constexpr RotationSequence<T> rotation_sequences[] = {
    {'v', 'f', LAPACK(, lasr_lvf)}, {'v', 'b', LAPACK(, lasr_lvb)}, {'t', 'f', LAPACK(, lasr_ltf)},
    {'t', 'b', LAPACK(, lasr_ltb)}, {'b', 'f', LAPACK(, lasr_lbf)}, {'b', 'b', LAPACK(, lasr_lbb)}};

// Returns the function pointer for one triangle. The library has a separate routine for each, so
// there is no letter to pass.
template <Element T>
constexpr auto potrf(bool upper) {
    return upper ? LAPACK(, potrf_u_small) : LAPACK(, potrf_l_small);
}

template <RealElement T>
constexpr auto sytrf(bool upper) {
    return upper ? REAL_LAPACK(sytrf_u_small) : REAL_LAPACK(sytrf_l_small);
}

// The real routines have no iuplo.
template <Element T>
void ptts2(Index iuplo, Index n, Index nrhs, const RealOf<T>* d, const T* e, T* b, Index ldb) {
    // Has to be `if constexpr`: the two argument lists differ in length, and the discarded call
    // would not compile for the other kind.
    if constexpr (is_complex<T>) {
        LAPACK(, ptts2)(&iuplo, &n, &nrhs, d, e, b, &ldb);
    } else {
        LAPACK(, ptts2)(&n, &nrhs, d, e, b, &ldb);
    }
}

}  // namespace vtr
