// Copies whose result takes the place of the source. `transpose_in_place` chooses among the ways to
// transpose; all of them write only to places of the result, and scale each element once.
#include <numeric>

#include "trans/cycles.hpp"
#include "trans/tiles.hpp"

namespace vtr::trans {
namespace {

// As copy_vector, in descending order: `to` may overlap `from` from above.
template <Element T>
VTR_INLINE void copy_vector_backwards(Index count, Scaling<T> auto scale, const T* from, T* to) {
    for_each_vector_descending<T>(count, [=](auto at) { at.store(to, scale(at.load(from))); });
}

// Scales A and gives it another leading dimension, in the order that reads each place before it is written.
template <Element T>
void move_columns(Index m, Index n, Scaling<T> auto scale, Matrix<T> a, Index ldb) {
    const Matrix<T> b{a.data, ldb};
    if (ldb <= a.ld) {
        copy_columns<T>(m, n, scale, a, b);
    } else {
        for (Index j = n - 1; j >= 0; --j) copy_vector_backwards<T>(m, scale, a.column(j), b.column(j));
    }
}

// Transposes a small n x n matrix by exchanging mirrored squares, and beyond the last whole square elements.
template <Element T>
VTR_INLINE void exchange_squares(Index n, Scaling<T> auto scale, Matrix<T> a) {
    constexpr int lanes = Vec<T>::lanes;
    const Index whole = whole_vectors<T>(n);
    const auto result = transpose_of<T>(scale, a);
    for (Index j = 0; j < whole; j += lanes) {
        for (Index i = 0; i <= j; i += lanes) {
            const Square<T> new_upper = result.square(i, j), new_lower = result.square(j, i);
            store_square(new_upper, a.block(i, j));
            store_square(new_lower, a.block(j, i));
        }
    }
    for (Index j = whole; j < n; ++j) {
        for_each_element(j + 1, [&](Cursor<1> at) {
            const Vec<T> upper = at.load(a.column(j)), lower = at.load(a.row(j));
            at.store(a.row(j), scale(upper));
            at.store(a.column(j), scale(lower));
        });
    }
}

// Transposes a large n x n matrix by exchanging each tile on or below the diagonal with its mirror image.
template <Element T>
[[gnu::noinline]] void exchange_tiles(Index n, Scaling<T> auto scale, Matrix<T> a) {
    TileBuffer<T, small_tile<T>> lower_buffer, upper_buffer;
    for_each_tile(n, n, small_tile<T>, [&](Tile lower, Tile next) {
        if (lower.i < lower.j) return;
        const Tile upper = lower.mirrored();
        const Matrix<const T> new_upper = upper_buffer.read_transposed(a, upper);
        if (lower.i != lower.j) {
            write_tile<T>(scale, lower_buffer.read_transposed(a, lower), a, lower,
                          Upcoming<T>{a, next.mirrored()});
        }
        write_tile<T>(scale, new_upper, a, upper, Upcoming<T>{a, next});
    });
}

template <Element T>
VTR_INLINE void transpose_square(Index n, Scaling<T> auto scale, Matrix<T> a) {
    if (suits_squares<T>(n, n, a)) {
        exchange_squares<T>(n, scale, a);
    } else {
        exchange_tiles<T>(n, scale, a);
    }
}

// If the leading dimension stays, source and result have only their leading square in common.
template <Element T>
VTR_INLINE void transpose_keeping_ld(Index m, Index n, Scaling<T> auto scale, Matrix<T> a) {
    const Index side = std::min(m, n);
    transpose_square<T>(side, scale, a);
    if (m == n) return;
    const Tile rest = m > n ? Tile{.i = side, .j = 0, .m = m - side, .n = n}
                            : Tile{.i = 0, .j = side, .m = m, .n = n - side};
    transpose_matrix<T>(rest.m, rest.n, scale, a.block(rest.i, rest.j), a.block(rest.j, rest.i));
}

// So many elements can be set aside on the stack.
template <Element T>
inline constexpr Index stack_capacity = (28 << 10) / sizeof(T);

template <Element T>
[[gnu::noinline]] void transpose_through_stack(Index m, Index n, Scaling<T> auto scale, Matrix<T> a,
                                               Index ldb) {
    alignas(cache_line) T elements[stack_capacity<T>];
    const Matrix<T> result{elements, n};
    evaluate(n, m, transpose_of<T>(scale, a), result);
    copy_columns<T>(n, m, Unscaled<T>{}, result, {a.data, ldb});
}

// Transposes each block of side x side elements where it stands; then only whole columns of blocks are left
// to move.
template <Element T>
[[gnu::noinline]] void transpose_by_blocks(Index m, Index n, Index side, Scaling<T> auto scale, Matrix<T> a,
                                           Index ldb) {
    if (side == 1) {  // blocks of one element only need scaling, which is faster column by column
        move_runs<T>(m, n, side, a, ldb);
        move_columns<T>(n, m, scale, {a.data, ldb}, ldb);
        return;
    }
    for (Index j = 0; j < n; j += side) {
        for (Index i = 0; i < m; i += side) transpose_square<T>(side, scale, a.block(i, j));
    }
    move_runs<T>(m, n, side, a, ldb);
}

template <Element T>
VTR_INLINE void transpose_in_place(Index m, Index n, Scaling<T> auto scale, Matrix<T> a, Index ldb) {
    if (a.ld == ldb) {
        transpose_keeping_ld<T>(m, n, scale, a);
    } else if (m * n <= stack_capacity<T>) {
        transpose_through_stack<T>(m, n, scale, a, ldb);
    } else {
        // With padding in either matrix, turning blocks would change places of the source that are not places
        // of the result.
        const bool padded = a.ld != m || ldb != n;
        transpose_by_blocks<T>(m, n, padded ? 1 : std::gcd(m, n), scale, a, ldb);
    }
}

}  // namespace

template <Element T>
void copy_in_place(Operation op, Index m, Index n, T alpha, Matrix<T> a, Index ldb) {
    const Index result_rows = op.transposes ? n : m;
    if (m <= 0 || n <= 0 || a.ld < m || ldb < result_rows) return;
    with_scaling(op, alpha, [&](auto scale) VTR_INLINE_LAMBDA {
        if (!op.transposes) {
            move_columns<T>(m, n, scale, a, ldb);
        } else if (n == 1 && ldb == 1) {  // a column becomes a row where it stands
            move_columns<T>(m, 1, scale, a, a.ld);
        } else if (m == 1 && a.ld == 1) {  // and a row a column
            move_columns<T>(n, 1, scale, {a.data, ldb}, ldb);
        } else {
            transpose_in_place<T>(m, n, scale, a, ldb);
        }
    });
}

#define INSTANTIATE(letter, T) template void copy_in_place(Operation, Index, Index, T, Matrix<T>, Index);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::trans
