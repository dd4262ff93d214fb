// The inner kernel, strip by strip: the tiles of tile.hpp, and the rows at the bottom that fill none.
#include "blas/gemm/inner_kernel.hpp"

#include "blas/gemm/tile.hpp"

namespace vtr::blas {
namespace {

// The library's own blocks are never deeper. For a deeper one every tile spreads B anew.
constexpr Index deepest_expansion = 256;

// Columns columns of C, and the panel of B that belongs to them.
template <Element T, bool Shuffled, int Columns>
struct Strip {
    using R = RealOf<T>;
    static constexpr int lanes = Vec<T>::lanes, mu = GemmTraits<T>::mu;

    Index k;
    const R* b;
    Index step, across;
    Update update;
    Matrix<T> c;

    // Real j of step l of the panel, in all lanes.
    VTR_INLINE Vec<R> spread(Index l, int j) const {
        return Vec<R>::template load<1>(b + l * step + j * across);
    }

    // The tile from row i on. steps_of_b is the b(l, j) of tile.hpp.
    template <class StepsOfB>
    VTR_INLINE void whole_tile(Index i, const T* a, StepsOfB steps_of_b) const {
        unroll<Columns>([&](int j) VTR_INLINE_LAMBDA { __builtin_prefetch(c.at(i + mu - 1, j)); });
        const auto tile = tile_product<T, 2, Columns>(k, steps_of_panel(a), steps_of_b);
        const auto write = [&](auto value_for) VTR_INLINE_LAMBDA {
            unroll<2 * Columns>([&](int s) VTR_INLINE_LAMBDA {
                T* place = c.at(i + s % 2 * lanes, s / 2);
                value_for(place, reorder_rows<Shuffled>(tile[s / 2][s % 2])).store(place);
            });
        };
        if (update == Update::add) {
            write([](T* place, Vec<T> sum) VTR_INLINE_LAMBDA { return sum + Vec<T>::load(place); });
        } else {
            write([](T*, Vec<T> sum) VTR_INLINE_LAMBDA { return sum; });
        }
    }

    // The places of the panel beyond its rows may never have been written, and could raise exceptions.
    template <int Vectors>
    VTR_INLINE auto last_tile(Index rows, const T* a) const
        requires RealElement<T>
    {
        const auto steps_of_a = [&, all = steps_of_panel(a)](Index l, int v) VTR_INLINE_LAMBDA {
            return v == 1 && !Shuffled ? first_lanes(all(l, v), rows - lanes) : all(l, v);
        };
        return tile_product<T, Vectors, Columns>(k, steps_of_a, [&](Index l, int j) { return spread(l, j); });
    }

    // Complex rows that fill no tile take each term's four products in turn.
    template <int Vectors>
    VTR_INLINE auto last_tile(Index, const T* a) const
        requires ComplexElement<T>
    {
        auto sums = zero_tile<T, Vectors, Columns>();
        for (Index l = 0; l < k; ++l) {
            unroll<Vectors * Columns>([&](int s) VTR_INLINE_LAMBDA {
                const int v = s % Vectors;
                const int j = s / Vectors;
                sums[j][v] =
                    add_product(sums[j][v], Vec<T>::load_aligned(a + l * mu + v * lanes),
                                Vec<T>::template load<1>(reinterpret_cast<const T*>(b + l * step) + j));
            });
        }
        return sums;
    }

    // The rows from i on, which fill no tile.
    VTR_INLINE void last_rows(Index i, Index rows, const T* a) const {
        with_constant<1, lanes == 1 ? 1 : 2>(rows <= lanes ? 1 : 2, [&](auto vectors) VTR_INLINE_LAMBDA {
            const auto tile = last_tile<vectors>(rows, a);
            T sums[Columns][mu];
            unroll<vectors * Columns>([&](int s) VTR_INLINE_LAMBDA {
                const int v = s % vectors;
                const int j = s / vectors;
                reorder_rows<Shuffled>(tile[j][v]).store(&sums[j][v * lanes]);
            });
            for (int j = 0; j < Columns; ++j) {
                for (Index r = 0; r < rows; ++r) {
                    c.set(i + r, j, update == Update::add ? sums[j][r] + c(i + r, j) : sums[j][r]);
                }
            }
        });
    }
};

template <Element T, bool Shuffled, int Columns>
[[gnu::noinline]] VTR_FLATTEN void multiply_strip(Index m, Panels<const T> a,
                                                  const Strip<T, Shuffled, Columns>& given) {
    using R = RealOf<T>;
    constexpr int mu = GemmTraits<T>::mu;
    const auto strip = given;  // a copy that no store into C can seem to change
    const Index tiles = m / mu;

    if (tiles > 1 && strip.k <= deepest_expansion) {
        alignas(64) Vec<R> expanded[deepest_expansion][4];
        strip.whole_tile(0, a[0], [&](Index l, int j) { return expanded[l][j] = strip.spread(l, j); });
        for (Index p = 1; p < tiles; ++p) {
            strip.whole_tile(p * mu, a[p], [&](Index l, int j) -> const Vec<R>& { return expanded[l][j]; });
        }
    } else {
        for (Index p = 0; p < tiles; ++p) {
            strip.whole_tile(p * mu, a[p], [&](Index l, int j) { return strip.spread(l, j); });
        }
    }
    if (m % mu != 0) strip.last_rows(tiles * mu, m % mu, a[tiles]);
}

}  // namespace

template <Element T, bool ShuffledRows>
void multiply_block(Index m, Index n, Index k, Panels<const T> a, const BlockOfB<RealOf<T>>& b, Update update,
                    Matrix<T> c) {
    constexpr int nu = GemmTraits<T>::nu;
    if (m <= 0) return;
    for_each_block(n, nu, [&](Index j, Index columns) {
        const auto* panel = b.data + j / nu * b.panel_stride;
        const Index step = columns == nu ? b.step : b.last_step;
        unroll<nu>([&](auto last) VTR_INLINE_LAMBDA {
            if (columns != last + 1) return;
            const Strip<T, ShuffledRows, last + 1> strip{
                .k = k, .b = panel, .step = step, .across = b.across, .update = update, .c = c.block(0, j)};
            multiply_strip(m, a, strip);
        });
    });
}

#define INSTANTIATE(T, shuffled)                                                    \
    template void multiply_block<T, shuffled>(Index, Index, Index, Panels<const T>, \
                                              const BlockOfB<RealOf<T>>&, Update, Matrix<T>);
#define INSTANTIATE_PLAIN(p, T) INSTANTIATE(T, false)
VTR_FOR_ALL_PRECISIONS(INSTANTIATE_PLAIN)
INSTANTIATE(float, true)

}  // namespace vtr::blas
