// The products of triangular.hpp, whole and in slices. The solves are apart so that the two compile side by
// side.
#include "blas/level2/triangular.hpp"

namespace vtr::blas {

template <Element T>
void triangular_product(const Triangle<T>& a, Strided<T> x) {
    InPlace<Multiply, T>{a}.run(x);
}

template <Element T>
void triangular_slice(Uplo uplo, Op op, Diag diag, Index rows, Index n, Matrix<const T> block, const T* all,
                      Strided<T> x) {
    if (n <= 0) return;
    const Index others = n - rows;
    const bool upper = (uplo == Uplo::upper) == (op == Op::none);
    const auto from_column = [&](Index j) { return Operand<T>{op, block}.block(0, j).stored; };
    triangular_product<T>(
        {uplo, op, diag, rows, Columns<const T>::triangle(uplo, rows, from_column(upper ? 0 : others))}, x);

    const Index first = upper ? rows : 0, height = op == Op::none ? rows : others,
                width = rows + others - height;
    general_product<T, T>(op, width, one<T>, Columns<const T>::dense(height, width, from_column(first)),
                          {all + first, 1}, one<T>, x);
}

#define INSTANTIATE(p, T)                                             \
    template void triangular_product(const Triangle<T>&, Strided<T>); \
    template void triangular_slice(Uplo, Op, Diag, Index, Index, Matrix<const T>, const T*, Strided<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
