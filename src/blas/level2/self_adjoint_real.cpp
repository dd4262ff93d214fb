// The symmetric products of level 2, in all storages.
#include "blas/level2/self_adjoint.hpp"

namespace vtr::blas {

#define INSTANTIATE(p, T)                                                                            \
    template void self_adjoint_product(Uplo, Index, T, const Columns<const T>&, Strided<const T>, T, \
                                       Strided<T>);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
