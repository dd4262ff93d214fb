// The constants of the arithmetic, as the factorization with complete pivoting asks for them.
#include <vtr/core.h>

#include <limits>

namespace {

template <class Real>
Real machine_constant(char letter) {
    if (letter == 'P' || letter == 'p') return std::numeric_limits<Real>::epsilon();
    if (letter == 'S' || letter == 's') return std::numeric_limits<Real>::min();
    return 0;
}

}  // namespace

float vtr_lapack_slamch(const char* which, vtr_int) { return machine_constant<float>(*which); }
double vtr_lapack_dlamch(const char* which, vtr_int) { return machine_constant<double>(*which); }

void vtr_lapack_slabad(float*, float*) {}
void vtr_lapack_dlabad(double*, double*) {}
