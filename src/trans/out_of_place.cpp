// Copies and sums whose result has an array of its own.
#include "trans/tiles.hpp"

namespace vtr::trans {
namespace {

// body(the scaling of an out-of-place copy). Only a transposition spares the multiplication by 1.
template <Element T, class Body>
VTR_INLINE void with_scaling_of_copy(Operation op, T alpha, Body body) {
    if (op.transposes && is_one(alpha)) {
        with_conjugation<T>(op, [&](auto conjugates) VTR_INLINE_LAMBDA { body(Unscaled<T, conjugates>{}); });
    } else {
        with_scaling(op, alpha, body);
    }
}

// B := scale(A), both m x n, element by element in bands of `band_height` rows.
template <Element T>
VTR_INLINE void copy_bands(Index m, Index n, Index band_height, Scaling<T> auto scale,
                           StridedMatrix<const T> a, StridedMatrix<T> b) {
    for_each_block(m, band_height, [&](Index top, Index height) VTR_INLINE_LAMBDA {
        for (Index j = 0; j < n; ++j) {
            const Strided<const T> from = a.column(j) + top;
            const Strided<T> to = b.column(j) + top;
            for_each_element(height, [=](Cursor<1> at) { at.store(to, scale(at.load(from))); });
        }
    });
}

// c := scale_a(a) + scale_b(b) for `count` elements.
template <Element T>
VTR_INLINE void add_vectors(Index count, Scaling<T> auto scale_a, const T* a, Scaling<T> auto scale_b,
                            const T* b, T* c) {
    for_each_vector<T>(count, [=](auto at) { at.store(c, scale_a(at.load(a)) + scale_b(at.load(b))); });
}

// For terms that are not transposed.
template <Element T>
void add_by_columns(Index m, Index n, Scaling<T> auto scale_a, Matrix<const T> a, Scaling<T> auto scale_b,
                    Matrix<const T> b, Matrix<T> c) {
    if (a.ld == m && b.ld == m && c.ld == m) {  // without padding, all is one long column
        m *= n;
        n = 1;
    }
    for (Index j = 0; j < n; ++j) add_vectors(m, scale_a, a.column(j), scale_b, b.column(j), c.column(j));
}

// Hands out the tiles of a term's matrix, transposed if the term says so, but not yet scaled.
template <Element T>
class TermTiles {
public:
    explicit TermTiles(const Term<T>& term) : matrix_(term.matrix), transposes_(term.op.transposes) {}

    Matrix<const T> read(Tile tile) {
        return transposes_ ? buffer_.read_transposed(matrix_, tile) : matrix_.block(tile.i, tile.j);
    }
    Upcoming<T> upcoming(Tile tile) const { return {matrix_, transposes_ ? tile.mirrored() : tile}; }

private:
    Matrix<const T> matrix_;
    bool transposes_;
    TileBuffer<T, small_tile<T>> buffer_;
};

template <Element T>
[[gnu::noinline]] void add_by_tiles(Index m, Index n, Scaling<T> auto scale_a, const Term<T>& a,
                                    Scaling<T> auto scale_b, const Term<T>& b, Matrix<T> c) {
    TermTiles<T> tiles_of_a(a), tiles_of_b(b);
    for_each_tile(m, n, small_tile<T>, [&](Tile tile, Tile next) {
        const Matrix<const T> from_a = tiles_of_a.read(tile), from_b = tiles_of_b.read(tile);
        const Matrix<T> to = c.block(tile.i, tile.j);
        const Upcoming<T> next_a = tiles_of_a.upcoming(next), next_b = tiles_of_b.upcoming(next),
                          next_c{c, next};
        for (Index j = 0; j < tile.n; ++j) {
            next_a.prefetch_share(j, tile.n);
            next_b.prefetch_share(j, tile.n);
            next_c.prefetch_share(j, tile.n);
            add_vectors(tile.m, scale_a, from_a.column(j), scale_b, from_b.column(j), to.column(j));
        }
    });
}

// For a term `a` that is transposed. C is m x n, as the terms are after their transposition. They are passed
// whole, because g++ 14 makes slower loops where only their matrices are.
template <Element T, Scaling<T> ScaleA, Scaling<T> ScaleB>
VTR_INLINE void add_to_transposed(Index m, Index n, ScaleA scale_a, const Term<T>& a, ScaleB scale_b,
                                  const Term<T>& b, Matrix<T> c) {
    if (!suits_squares(n, m, a.matrix) || (b.op.transposes && !suits_squares(n, m, b.matrix))) {
        add_by_tiles<T>(m, n, scale_a, a, scale_b, b, c);
        return;
    }
    with_constant<true, false>(b.op.transposes, [&](auto transposes_b) VTR_INLINE_LAMBDA {
        using First = ScaledMatrix<T, /*Transposes=*/true, ScaleA>;
        using Second = ScaledMatrix<T, transposes_b, ScaleB>;
        evaluate(m, n, Sum<T, First, Second>{{scale_a, a.matrix}, {scale_b, b.matrix}}, c);
    });
}

}  // namespace

template <Element T>
void copy(Operation op, Index m, Index n, T alpha, Matrix<const T> a, Matrix<T> b) {
    if (m <= 0 || n <= 0) return;
    if (op.transposes) {
        with_scaling_of_copy(op, alpha,
                             [&](auto scale) VTR_INLINE_LAMBDA { transpose_matrix<T>(m, n, scale, a, b); });
    } else {
        with_scaling(op, alpha, [&](auto scale) VTR_INLINE_LAMBDA { copy_columns<T>(m, n, scale, a, b); });
    }
}

template <Element T>
void copy_strided(Operation op, Index m, Index n, T alpha, StridedMatrix<const T> a, StridedMatrix<T> b) {
    if (m <= 0 || n <= 0) return;
    if (a.stride == 1 && b.stride == 1) {
        copy<T>(op, m, n, alpha, {a.data, a.ld}, {b.data, b.ld});
        return;
    }
    with_scaling_of_copy(op, alpha, [&](auto scale) VTR_INLINE_LAMBDA {
        if (op.transposes) {
            // The cache lines that a band needs of A stay in the cache from one column of B to the next.
            const Index band_height = std::max(small_tile<T>.m, lines_in_cache<T>(a.ld) / 2);
            copy_bands<T>(n, m, band_height, scale, a.transpose(), b);
        } else {
            copy_bands<T>(m, n, m, scale, a, b);
        }
    });
}

template <Element T>
void add(Index m, Index n, const Term<T>& a, const Term<T>& b, Matrix<T> c) {
    if (m <= 0 || n <= 0) return;
    // The sum commutes, so a transposed term can be put first.
    const Term<T>& first = a.op.transposes ? a : b;
    const Term<T>& second = a.op.transposes ? b : a;
    with_scaling(first.op, first.factor, [&](auto scale_first) VTR_INLINE_LAMBDA {
        with_scaling(second.op, second.factor, [&](auto scale_second) VTR_INLINE_LAMBDA {
            if (first.op.transposes) {
                add_to_transposed<T>(m, n, scale_first, first, scale_second, second, c);
            } else {
                add_by_columns<T>(m, n, scale_first, first.matrix, scale_second, second.matrix, c);
            }
        });
    });
}

#define INSTANTIATE(letter, T)                                                                        \
    template void copy(Operation, Index, Index, T, Matrix<const T>, Matrix<T>);                       \
    template void copy_strided(Operation, Index, Index, T, StridedMatrix<const T>, StridedMatrix<T>); \
    template void add(Index, Index, const Term<T>&, const Term<T>&, Matrix<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::trans
