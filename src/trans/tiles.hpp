// The loops that copies, transpositions and sums are made of.
//
// A "square" is lanes x lanes elements, which are transposed in registers. A "tile" is a few cache lines
// high and wide. A large matrix is transposed tile by tile through a buffer:
//
//      tile of A               buffer              tile of B
//      | | | |   square by    ---------   column   ---------
//      | | | |  ----------->  ---------  ------->  ---------
//      | | | |    square      ---------  by column ---------
//
// So every cache line of A and of B is used up at once. Without the buffer, a leading dimension that is a
// power of two would put all columns of a tile into one set of the cache, where they evict each other.
#pragma once

#include "common/loops.hpp"
#include "trans/scaling.hpp"

namespace vtr::trans {

inline constexpr Index cache_line = 64;

template <Element T>
inline constexpr Index tile_side = sizeof(T) == 16 ? 16 : 32;

// Matrices of up to so many bytes are taken to be in the cache, where buffers and prefetches only cost time.
inline constexpr Index cached_bytes = 32 << 10;

template <Element T>
constexpr bool is_small(Index m, Index n) {
    return m * n * Index(sizeof(T)) <= cached_bytes;
}

// to := scale(from) for `count` elements, in ascending order. Both are pointers or Strided.
template <Element T, class From, class To>
VTR_INLINE void copy_vector(Index count, Scaling<T> auto scale, From from, To to) {
    for_each_vector<T>(count, [=](auto at) { at.store(to, scale(at.load(from))); });
}

// B := scale(A), both m x n, in ascending order of addresses.
template <Element T>
VTR_INLINE void copy_columns(Index m, Index n, Scaling<T> auto scale, Matrix<const T> a, Matrix<T> b) {
    if (a.ld == m && b.ld == m) {  // without padding, all is one long column
        m *= n;
        n = 1;
    }
    for (Index j = 0; j < n; ++j) copy_vector<T>(m, scale, a.column(j), b.column(j));
}

template <Element T>
using Square = std::array<Vec<T>, Vec<T>::lanes>;

// The transpose of the square at the top left of A.
template <Element T>
VTR_INLINE Square<T> load_transposed(Matrix<const T> a) {
    Square<T> square =
        values_of<Vec<T>::lanes>([&](int j) VTR_INLINE_LAMBDA { return Vec<T>::load(a.column(j)); });
    transpose(square);
    return square;
}

template <Element T>
VTR_INLINE void store_scaled(const Square<T>& square, Scaling<T> auto scale, Matrix<T> b) {
    unroll<Vec<T>::lanes>([&](int j) VTR_INLINE_LAMBDA { scale(square[j]).store(b.column(j)); });
}

// B := scale(transpose of A) for an m x n matrix A, without a buffer. Goes down the columns of A.
template <Element T>
VTR_INLINE void transpose_directly(Index m, Index n, Scaling<T> auto scale, Matrix<const T> a, Matrix<T> b) {
    constexpr int lanes = Vec<T>::lanes;
    const Index whole_m = round_down(m, lanes), whole_n = round_down(n, lanes);
    for (Index j = 0; j < whole_n; j += lanes) {
#pragma GCC unroll 2
        for (Index i = 0; i < whole_m; i += lanes) {
            store_scaled(load_transposed(a.block(i, j)), scale, b.block(j, i));
        }
    }
    if constexpr (lanes > 1) {
        for (Index j = whole_n; j < n; ++j) copy_vector<T>(whole_m, scale, a.column(j), b.row(j));
        for (Index i = whole_m; i < m; ++i) copy_vector<T>(n, scale, a.row(i), b.column(i));
    }
}

// The m x n elements of a matrix from (i, j) on. It may be empty.
struct Tile {
    Index i, j, m, n;

    // Where it lies in the transposed matrix.
    Tile mirrored() const { return {.i = j, .j = i, .m = n, .n = m}; }
};

// body(tile, next) for the tiles of an m x n matrix, down its columns. After the last, `next` is empty.
template <Element T, class Body>
VTR_INLINE void for_each_tile(Index m, Index n, Body body) {
    constexpr Index side = tile_side<T>;
    const auto tile_at = [=](Index i, Index j) {
        return Tile{.i = i, .j = j, .m = std::min(side, m - i), .n = std::min(side, n - j)};
    };
    for (Tile tile = tile_at(0, 0); tile.n > 0;) {
        const Tile next = tile.i + side < m ? tile_at(tile.i + side, tile.j) : tile_at(0, tile.j + tile.n);
        body(tile, next);
        tile = next;
    }
}

// A tile that will soon be needed. The processor cannot foresee its many short columns, so loops ask for
// one of them with each column that they finish.
template <Element T>
struct Upcoming {
    Matrix<const T> matrix;
    Tile tile;

    VTR_INLINE void prefetch_column(Index j) const {
        if (j >= tile.n) return;
        const char* column = reinterpret_cast<const char*>(matrix.at(tile.i, tile.j + j));
        const Index bytes = tile.m * sizeof(T);
        for (Index offset = 0; offset < bytes; offset += cache_line) __builtin_prefetch(column + offset);
        __builtin_prefetch(column + bytes - 1);
    }
};

// Holds the transpose of a tile.
template <Element T>
class TileBuffer {
public:
    // Takes in a tile of A and returns its transpose.
    Matrix<const T> transpose(Matrix<const T> a, Tile tile) {
        const Matrix<T> buffer{elements_, tile_side<T>};
        transpose_directly<T>(tile.m, tile.n, Unscaled<T>{}, a.block(tile.i, tile.j), buffer);
        return buffer;
    }

private:
    alignas(cache_line) T elements_[tile_side<T> * tile_side<T>];
};

// Writes scale(from) to a tile of B, and asks for the upcoming tiles meanwhile.
template <Element T>
VTR_INLINE void write_tile(Scaling<T> auto scale, Matrix<const T> from, Matrix<T> b, Tile tile,
                           std::same_as<Upcoming<T>> auto... upcoming) {
    for (Index j = 0; j < tile.n; ++j) {
        (upcoming.prefetch_column(j), ...);
        copy_vector<T>(tile.m, scale, from.column(j), b.at(tile.i, tile.j + j));
    }
}

template <Element T>
[[gnu::noinline]] void transpose_by_tiles(Index m, Index n, Scaling<T> auto scale, Matrix<const T> a,
                                          Matrix<T> b) {
    TileBuffer<T> buffer;
    for_each_tile<T>(n, m, [&](Tile tile, Tile next) {
        write_tile<T>(scale, buffer.transpose(a, tile.mirrored()), b, tile, Upcoming<T>{a, next.mirrored()},
                      Upcoming<T>{b, next});
    });
}

// B := scale(transpose of A) for an m x n matrix A of any size.
template <Element T>
void transpose_matrix(Index m, Index n, Scaling<T> auto scale, Matrix<const T> a, Matrix<T> b) {
    // A thin matrix has few enough long columns or rows for the cache to hold a piece of each.
    constexpr Index thin = 8, piece = 128;
    if (!is_small<T>(m, n) && std::min(m, n) > thin) {
        transpose_by_tiles<T>(m, n, scale, a, b);
        return;
    }
    for (Index j = 0; j < n; j += piece) {
        for (Index i = 0; i < m; i += piece) {
            transpose_directly<T>(std::min(piece, m - i), std::min(piece, n - j), scale, a.block(i, j),
                                  b.block(j, i));
        }
    }
}

}  // namespace vtr::trans
