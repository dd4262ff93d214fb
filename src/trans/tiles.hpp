// Loops for matrices that are not in the cache. They work on "tiles" a few cache lines high and wide, each of
// which is transposed through a buffer:
//
//      tile of A               buffer              tile of B
//      | | | |   square by    ---------   column   ---------
//      | | | |  ----------->  ---------  ------->  ---------
//      | | | |    square      ---------  by column ---------
//
// So every cache line of A and of B is used up at once. Without the buffer, a leading dimension that is a
// power of two would put all columns of a tile into one set of the cache, where they evict each other.
#pragma once

#include "trans/squares.hpp"

namespace vtr::trans {

struct TileSize {
    Index m, n;
};

// Larger tiles are faster, but the stack has room for one buffer of 16 KiB, or for two small ones.
template <Element T>
constexpr TileSize large_tile(Index height) {
    return {.m = height, .n = (16 << 10) / (height * Index(sizeof(T)))};
}
template <Element T>
inline constexpr TileSize small_tile = sizeof(T) == 16 ? TileSize{16, 16} : TileSize{32, 32};

// The m x n elements of a matrix from (i, j) on.
struct Tile {
    Index i, j, m, n;

    // Where it lies in the transposed matrix.
    Tile mirrored() const { return {.i = j, .j = i, .m = n, .n = m}; }
};

// body(tile, next) for the tiles of an m x n matrix, with `next` empty after the last. Goes down the columns,
// but along the rows if they are shorter: a narrow matrix is then passed over only once.
template <class Body>
VTR_INLINE void for_each_tile(Index m, Index n, TileSize size, Body body) {
    const auto tile_at = [=](Index i, Index j) {
        return Tile{.i = i, .j = j, .m = std::min(size.m, m - i), .n = std::min(size.n, n - j)};
    };
    const auto tile_after = [=](Tile tile) {
        const Index below = tile.i + tile.m, right = tile.j + tile.n;
        if (n < m) return right < n ? tile_at(tile.i, right) : tile_at(below, 0);
        return below < m ? tile_at(below, tile.j) : tile_at(0, right);
    };
    for (Tile tile = tile_at(0, 0); tile.m > 0 && tile.n > 0;) {
        const Tile next = tile_after(tile);
        body(tile, next);
        tile = next;
    }
}

// A tile that will soon be needed. The processor cannot foresee its many short columns, so loops ask for
// a share of them with each column that they finish.
template <Element T>
struct Upcoming {
    Matrix<const T> matrix;
    Tile tile;

    // Called for each step from 0 to steps - 1, this asks for all columns.
    VTR_INLINE void prefetch_share(Index step, Index steps) const {
        for (Index j = step; j < tile.n; j += steps) prefetch_column(j);
    }

    // Into the second-level cache: in the first, the columns might evict each other.
    VTR_INLINE void prefetch_column(Index j) const {
        constexpr int for_reading = 0, second_level = 2;
        const char* column = reinterpret_cast<const char*>(matrix.at(tile.i, tile.j + j));
        const Index bytes = tile.m * sizeof(T);
        for (Index offset = 0; offset < bytes; offset += cache_line) {
            __builtin_prefetch(column + offset, for_reading, second_level);
        }
        __builtin_prefetch(column + bytes - 1, for_reading, second_level);
    }
};

// Holds a tile of the transpose of a matrix.
template <Element T, TileSize Size>
class TileBuffer {
public:
    // Fills the buffer with a tile of the transpose of A, reading A down its columns.
    Matrix<const T> read_transposed(Matrix<const T> a, Tile tile) {
        constexpr int lanes = Vec<T>::lanes;
        const Matrix<T> buffer{elements_, Size.m};
        const auto formula = transpose_of<T>(Unscaled<T>{}, a).block(tile.i, tile.j);
        Index i = 0;
        for (; i + lanes <= tile.m; i += lanes)
            evaluate_block(lanes, tile.n, formula.block(i, 0), buffer.block(i, 0));
        if (i < tile.m) evaluate_block(tile.m - i, tile.n, formula.block(i, 0), buffer.block(i, 0));
        return buffer;
    }

private:
    alignas(cache_line) T elements_[Size.m * Size.n];
};

// Writes scale(from) to a tile of B, and asks for the upcoming tiles meanwhile.
template <Element T>
VTR_INLINE void write_tile(Scaling<T> auto scale, Matrix<const T> from, Matrix<T> b, Tile tile,
                           std::same_as<Upcoming<T>> auto... upcoming) {
    for (Index j = 0; j < tile.n; ++j) {
        (upcoming.prefetch_share(j, tile.n), ...);
        copy_vector<T>(tile.m, scale, from.column(j), b.at(tile.i, tile.j + j));
    }
}

template <Element T, TileSize Size>
[[gnu::noinline]] void transpose_by_tiles(Index m, Index n, Scaling<T> auto scale, Matrix<const T> a,
                                          Matrix<T> b) {
    TileBuffer<T, Size> buffer;
    for_each_tile(n, m, Size, [&](Tile tile, Tile next) {
        write_tile<T>(scale, buffer.read_transposed(a, tile), b, tile, Upcoming<T>{a, next.mirrored()},
                      Upcoming<T>{b, next});
    });
}

// B := scale(transpose of A) for an m x n matrix A of any size.
template <Element T>
VTR_INLINE void transpose_matrix(Index m, Index n, Scaling<T> auto scale, Matrix<const T> a, Matrix<T> b) {
    if (suits_squares(m, n, a)) {
        evaluate(n, m, transpose_of<T>(scale, a), b);
    } else if (m <= 64 || std::same_as<T, float>) {
        // Higher tiles write longer runs of B. That pays if A is read in sequence anyway, and for small
        // elements.
        transpose_by_tiles<T, large_tile<T>(64)>(m, n, scale, a, b);
    } else {
        transpose_by_tiles<T, large_tile<T>(32)>(m, n, scale, a, b);
    }
}

}  // namespace vtr::trans
