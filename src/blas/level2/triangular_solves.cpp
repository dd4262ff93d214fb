// The solves of triangular.hpp.
#include "blas/level2/triangular.hpp"

namespace vtr::blas {

template <Element T>
void triangular_solve(const Triangle<T>& a, Strided<T> x) {
    InPlace<Solve, T>{a}.run(x);
}

#define INSTANTIATE(p, T) template void triangular_solve(const Triangle<T>&, Strided<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
