// x := op(A) x for a triangle in any storage, on the building blocks of triangular.hpp. The walk begins with
// the longest row of op(A), whose own element of x no other row needs.
#include "blas/level1/reductions.hpp"
#include "blas/level2/triangular.hpp"

namespace vtr::blas {
namespace {

// In an upper triangle of order 3, x[0] takes a term from each of the three columns, while rows 1
// and 2 read only x[1] and x[2]. So x[0] may be overwritten first.
template <Element T>
From start_of_walk(const Triangle<T>& a) {
    return a.is_upper() ? From::left : From::right;
}

// A unit diagonal is taken as ones, and its stored elements are not read.
template <Element T>
VTR_INLINE T times_diagonal(const Triangle<T>& a, Index j, T value) {
    return a.diag == Diag::unit ? value : a.diagonal(j) * value;
}

// The product of a group's diagonal block, whose elements are entry(r, c), with `inputs`.
template <Order O, Element T, size_t Count, class Entry>
VTR_INLINE std::array<T, Count> multiply_block(const TriangleGroup<O, T>& group, Entry entry,
                                               const std::array<T, Count>& inputs) {
    // Each row is spelled as letters: 'y' is the diagonal term, a digit the block column of
    // another term. The results go to a new array, so every row still sees the old inputs.
    constexpr Spelling rows = O.block.empty() ? variant::usual_product_block : O.block;
    return values_of<Count>([&](auto r) VTR_FLATTENED {
        return spelled_sum<rows.of(Count, r)>([&](char letter) VTR_FLATTENED {
            if (letter == 'y') return times_diagonal(group.a, group.index(r), inputs[r]);
            const int c = letter - '0';
            return entry(r, c) * inputs[c];
        });
    });
}

// With rows (2 3) and (0 4), x = (5, 6) and groups of one column, column 0 makes x[0] = 10. Column
// 1 then sets x[1] = 24 and adds 3 * 6 to x[0], which gives 28.
struct ProductByColumns {
    static constexpr auto& table = variant::product_by_columns;

    template <Order O, Element T, class X>
    VTR_FLATTENED static void apply(const TriangleGroup<O, T>& group, X x) {
        const auto entry = [&](int r, int c) { return group.stored(r, c); };
        const auto inputs = group.load_from(x);
        group.store_to(x, multiply_block(group, entry, inputs));
        // The update needs the inputs as loaded before the store, since x now holds products in
        // the block's rows.
        group.beside_block().update(x, inputs);
    }
};

struct ProductByDots {
    static constexpr auto& table = variant::product_by_dots;

    template <Order O, Element T, class X>
    VTR_FLATTENED static void apply(const TriangleGroup<O, T>& group, X x) {
        const auto entry = [&](int r, int c) { return group.transposed(r, c); };
        const ProductSigns<T> signs(group.a.conjugated(), /*negate=*/false);
        // The block's sums are where the dot products start. The elements of x beside the block
        // are still inputs, as the walk has yet to reach them.
        const auto from_block = multiply_block(group, entry, group.load_from(x));
        group.store_to(x, group.beside_block().dot(x, signs, from_block));
    }
};

template <Element T>
void multiply_in_groups(const Triangle<T>& a, Strided<T> x) {
    if (a.op == Op::none) {
        apply_to_triangle<ProductByColumns>(a, start_of_walk(a), x);
    } else {
        apply_to_triangle<ProductByDots>(a, start_of_walk(a), x);
    }
}

// Also the largest order at which a dense triangle is done without panels.
template <Element T>
constexpr Index panel_width = std::same_as<T, double> || std::same_as<T, Complex<float>> ? 64 : 32;

// The rectangle has to read a panel's part of x before the triangle changes it, and to add to it afterwards.
template <Element T>
[[gnu::noinline]] void multiply_in_panels(const Triangle<T>& a, Strided<T> x) {
    for_each_panel(a, start_of_walk(a), panel_width<T>, [&](const Panel<T>& panel) {
        if (a.op == Op::none) panel.add_rectangle(one<T>, x);
        // The panel's triangle counts its columns from 0, so x has to be shifted to match.
        multiply_in_groups(panel.triangle(), x + panel.columns.first);
        if (a.op != Op::none) panel.add_rectangle(one<T>, x);
    });
}

template <ComplexElement T>
bool suits_level_1(const Triangle<T>& band) {
    // For double complex there is no upper limit. A band with n = 2000 and 600 off-diagonals goes
    // to level 1 here, but in groups for Complex<float>.
    if (std::same_as<T, Complex<double>>) return band.n >= 64;
    const Index smallest = band.op == Op::none && band.uplo == Uplo::upper ? 256 : 64;
    return band.n >= smallest && !is_very_large_band(band);
}

template <ComplexElement T>
[[gnu::noinline]] VTR_FLATTEN void multiply_with_level_1(const Triangle<T>& a, Strided<T> x) {
    for_each_band_column(a, start_of_walk(a), [&](Index j, Interval rows, Strided<const T> column) {
        // Read before x[j] is overwritten, because the column update below needs the old value.
        const T input = x[j];
        if (a.op == Op::none) {
            x.set(j, times_diagonal(a, j, input));
            add_band_column(rows.size(), input, column, x + rows.first);
        } else {
            const T sum = dot<T>(rows.size(), column, x + rows.first, a.conjugated());
            x.set(j, times_diagonal(a, j, input) + sum);
        }
    });
}

}  // namespace

template <Element T>
void triangular_product(const Triangle<T>& a, Strided<T> x) {
    if constexpr (is_complex<T>) {
        if (a.stored.storage == Storage::band && suits_level_1(a)) {
            multiply_with_level_1(a, x);
            return;
        }
    }
    // Panels address the matrix by data and step alone, so only dense storage can use them. Other
    // storage goes in groups at any size.
    if (a.stored.storage == Storage::dense && a.n > panel_width<T>) {
        multiply_in_panels(a, x);
    } else {
        multiply_in_groups(a, x);
    }
}

// Computes `rows` rows of a product with n columns, where rows must not exceed n. On entry x holds
// the inputs that belong to the triangle; `inputs` is read only at the rectangle's columns.
template <Element T>
void triangular_slice(Uplo uplo, Diag diag, Index rows, Index n, Operand<T> block, const T* inputs,
                      Strided<T> x) {
    if (rows <= 0 || n <= 0) return;
    const Op op = block.op;
    const Index width = n - rows;  // of the rectangle
    // True if op(A) is upper. With rows = 3 and n = 8 the triangle then takes columns 0 to 2 and
    // the rectangle 3 to 7; otherwise the rectangle takes 0 to 4 and the triangle 5 to 7.
    const bool triangle_leads = (uplo == Uplo::upper) == (op == Op::none);
    const Index triangle_start = triangle_leads ? 0 : width;
    const Index rectangle_start = triangle_leads ? rows : 0;

    triangular_product(Triangle<T>::dense(uplo, op, diag, rows, block.block(0, triangle_start).stored), x);
    if (width <= 0) return;

    // The product wants the shape as stored, so a transposing op swaps the two sizes.
    const Index stored_rows = op == Op::none ? rows : width;
    const Index stored_columns = op == Op::none ? width : rows;
    add_dense_product<T, T>(op, stored_rows, stored_columns, one<T>, block.block(0, rectangle_start).stored,
                            {inputs + rectangle_start, 1}, x);
}

#define INSTANTIATE(p, T)                                             \
    template void triangular_product(const Triangle<T>&, Strided<T>); \
    template void triangular_slice(Uplo, Diag, Index, Index, Operand<T>, const T*, Strided<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
