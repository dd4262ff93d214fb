// The matrices of finite differences on a square or cubic grid, as CSR and as COO.
#pragma once

#include "support/bench.hpp"

namespace vtr::bench {

struct Stencil {
    Index side;  // of the grid
    int dimensions;
    bool with_corners;  // all neighbours, or only those along the axes

    Index points() const { return dimensions == 2 ? side * side : side * side * side; }

    // Of a point, and the point itself, in ascending order.
    std::vector<Index> neighbours(Index point) const {
        std::vector<Index> found;
        const Index x = point % side, y = point / side % side, z = point / side / side;
        const Index layers = dimensions == 2 ? 1 : side;
        for (Index k = std::max<Index>(z - 1, 0); k < std::min(z + 2, layers); ++k) {
            for (Index j = std::max<Index>(y - 1, 0); j < std::min(y + 2, side); ++j) {
                for (Index i = std::max<Index>(x - 1, 0); i < std::min(x + 2, side); ++i) {
                    const int axes_moved = (i != x) + (j != y) + (k != z);
                    if (with_corners || axes_moved <= 1) found.push_back(i + side * (j + side * k));
                }
            }
        }
        return found;
    }
};

enum class Stored { all, lower, upper };

// The values are random, and small beside the ones on the diagonal.
template <Element T, class I>
struct StencilMatrix {
    I m, entries;
    std::vector<T> values;
    std::vector<I> rows, columns, positions;

    StencilMatrix(Stencil stencil, Stored stored, I base) : m(stencil.points()), positions{base} {
        for (Index i = 0; i < m; ++i) {
            for (const Index j : stencil.neighbours(i)) {
                if ((stored == Stored::lower && j > i) || (stored == Stored::upper && j < i)) continue;
                rows.push_back(i + base);
                columns.push_back(j + base);
            }
            positions.push_back(columns.size() + base);
        }
        entries = columns.size();
        values = random_values<T>(entries);
        for (Index p = 0; p < entries; ++p)
            values[p] = rows[p] == columns[p] ? one<T> : values[p] * RealOf<T>(0.03);
    }
};

}  // namespace vtr::bench
