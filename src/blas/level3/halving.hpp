// All of level 3 is one recursion. A triangle is two smaller triangles and a rectangle; the rectangle
// goes to the matrix product, which so does nearly all the work, and in blocks as large as can be.
#pragma once

#include "blas/gemm/gemm.hpp"

namespace vtr::blas {

// The cut falls between whole tiles.
inline std::pair<Interval, Interval> halves(Interval range) {
    const Index cut = range.first + round_up(range.size() / 2, 8);
    return {{range.first, cut}, {cut, range.end}};
}

// Whether the earlier of two pieces is the one with the lower indices, or the other.
enum class Visit { ascending, descending };

// Visits the triangle of `range` as leaf(range) for pieces of the diagonal and rectangle(earlier, later)
// for what lies between two pieces: after all of the earlier piece, and before all of the later one.
template <class Leaf, class Rectangle>
void visit_triangle(Interval range, Index leaf_size, Visit order, const Leaf& leaf,
                    const Rectangle& rectangle) {
    if (range.size() <= leaf_size) {
        leaf(range);
        return;
    }
    auto [earlier, later] = halves(range);
    if (order == Visit::descending) std::swap(earlier, later);
    visit_triangle(earlier, leaf_size, order, leaf, rectangle);
    rectangle(earlier, later);
    visit_triangle(later, leaf_size, order, leaf, rectangle);
}

// A product from one side mixes the "lines" of a matrix, rows from the left and columns from the right,
// and leaves alone the `length` places along each.
struct Lines {
    Side side;
    Index count, length;

    static Lines of(Side side, Index m, Index n) {
        return side == Side::left ? Lines{side, m, n} : Lines{side, n, m};
    }

    // The matrix from one of its lines on.
    template <class T>
    Matrix<T> from(Matrix<T> x, Index line) const {
        return side == Side::left ? x.block(line, 0) : x.block(0, line);
    }

    // The block of `a` through which the lines `source` reach the lines `target`.
    template <Element T>
    Operand<T> coupling(const Operand<T>& a, Index source, Index target) const {
        return side == Side::left ? a.block(target, source) : a.block(source, target);
    }

    // The lines `target` of c += alpha times the lines `source` of b, mixed by `block`.
    template <Element T>
    VTR_INLINE void add(T alpha, const Operand<T>& block, Matrix<const T> b, Interval source, Matrix<T> c,
                        Interval target) const {
        const Operand<T> lines{Op::none, from(b, source.first)};
        const bool left = side == Side::left;
        gemm<T>({.m = left ? target.size() : length,
                 .n = left ? length : target.size(),
                 .k = source.size(),
                 .alpha = alpha,
                 .a = left ? block : lines,
                 .b = left ? lines : block,
                 .beta = one<T>,
                 .c = from(c, target.first)});
    }
};

}  // namespace vtr::blas
