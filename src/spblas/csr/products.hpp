// y += alpha op(A) x in CSR. products.cpp chooses the kernel, and these are the families that it chooses
// from.
//
// Most kernels for half a matrix are defined as multiplying by the whole stored row and then taking the
// excess back (see Half). That shows in the rounding, so it is part of the interface. So are the groupings of
// the factors and the orders of the additions, even where they differ between the two integer widths. The
// number of passes over a row is not, and a row without excess is walked once.
#pragma once

#include "spblas/csr/matrix.hpp"

namespace vtr::sparse {

// Half a matrix, not transposed, times one vector, and times a block.
template <Element T, class I>
void add_half_times_vector(const Call<T, I>& call, Interval rows);
template <Element T, class I>
void add_half_times_block(const Call<T, I>& call, Interval rows);

// The transpose of a general or triangular matrix.
template <Element T, class I>
void add_transposed_product(const Call<T, I>& call, Interval rows);

// The positions from the first to the last excess entry of a row. A first pass notes them for a second one.
class ExcessPositions {
public:
    VTR_INLINE void note(Index p) {
        span_.first = std::min(span_.first, p);
        span_.end = p + 1;
    }
    Interval span() const { return span_; }

private:
    Interval span_ = {INT64_MAX, 0};  // empty
};

}  // namespace vtr::sparse

#define VTR_INSTANTIATE_FOR_ROWS(family, T)                  \
    template void family(const Call<T, int32_t>&, Interval); \
    template void family(const Call<T, int64_t>&, Interval);
