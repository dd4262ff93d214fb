// The panel kernels of <vtr/lapack.h>. With a size below 1 they return before they read anything else.
#include <vtr/lapack.h>

#include "lapack/panels/product.hpp"
#include "lapack/panels/rank_2_update.hpp"
#include "lapack/panels/rank_2k_update.hpp"

#pragma GCC diagnostic ignored "-Wunused-parameter"  // the header names them unused_...

using namespace vtr;
using namespace vtr::lapack;

// Defines three kernels per element type, each of which turns its arguments into a panel and hands
// it to a template. The size tests come first because a panel needs a width from 1 to n; an early
// return therefore leaves y unscaled by beta too. read_panel cuts nb down to n, so n = 5 with nb =
// 8 covers the whole triangle.
#define DEFINE(product, rank_2, rank_2k, T)                                                  \
    void vtr_lapack_ps_##product(VTR_SYMV_NB_PARAMETERS(T)) {                                \
        if (*n < 1 || *nb < 1) return;                                                       \
        panel_product<T>(read_panel(uplo, n, nb), load(alpha), {a, *lda}, x, load(beta), y); \
    }                                                                                        \
    void vtr_lapack_ps_##rank_2(VTR_SYR2_NB_PARAMETERS(T)) {                                 \
        if (*n < 1 || *nb < 1) return;                                                       \
        add_rank_2<T>(read_panel(uplo, n, nb), load(alpha), x, y, {a, *lda});                \
    }                                                                                        \
    void vtr_lapack_ps_##rank_2k(VTR_SYR2K_NB_PARAMETERS(T)) {                               \
        if (*n < 1 || *k < 1 || *nb < 1) return;                                             \
        subtract_rank_2k<T>(read_panel(uplo, n, nb), {*k, {a, *lda}, {b, *ldb}}, {c, *ldc}); \
    }
// Names are passed whole because the complex kernels are Hermitian and spelled differently. One
// template serves both kinds, as conj leaves real numbers unchanged.
DEFINE(ssymv_nb, ssyr2_nb, ssyr2k_nb, float)
DEFINE(dsymv_nb, dsyr2_nb, dsyr2k_nb, double)
DEFINE(chemv_nb, cher2_nb, cher2k_nb, vtr_complex_float)
DEFINE(zhemv_nb, zher2_nb, zher2k_nb, vtr_complex_double)
#undef DEFINE
