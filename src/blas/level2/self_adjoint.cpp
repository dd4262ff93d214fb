// The symmetric and Hermitian products of level 2, in all storages.
#include "blas/level2/self_adjoint.hpp"

#include "blas/level1/elementwise.hpp"
#include "blas/level2/level2.hpp"
#include "blas/level2/orders.hpp"

namespace vtr::blas {

// All of y is scaled by beta once, before the regions; each region then adds its share, so scaling
// inside the loop would hit earlier shares again.
template <Element T>
void self_adjoint_product(Uplo uplo, Index n, T alpha, const Columns<const T>& a, Strided<const T> x, T beta,
                          Strided<T> y) {
    apply_beta(n, beta, y);
    if (is_zero(alpha)) return;
    const auto add_part = [&](auto order, const Walk& part, auto from, auto to) {
        add_columns<order.value>(uplo, part, alpha, a, from, to);
    };
    for_each_region(a, n, From::left, [&](const Walk& walk, variant::Flags region) {
        // add_columns steps by whole groups, so the walks that arrive in add_part must have a size
        // that is a multiple of their order's columns.
        in_order<variant::self_adjoint, T>(walk, region | variant::of(uplo), widest_group(a), add_part, x, y);
    });
}

#define INSTANTIATE(p, T)                                                                            \
    template void self_adjoint_product(Uplo, Index, T, const Columns<const T>&, Strided<const T>, T, \
                                       Strided<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
