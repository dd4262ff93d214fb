// y := inverse(op(A)) y in DIA. If the diagonal nearest to the main one is s away from it, no row depends on
// one of its s - 1 neighbours. So the substitution goes in blocks of s rows: it divides a block by the main
// diagonal, and then, diagonal by diagonal, takes the block's products out of the rows that are still to be
// solved.
//
//     d . . . . .        Distances -3, -2 and 0 make blocks of two rows.
//     . d . . . .        Once rows 0 and 1 are divided, the entries marked 0 are subtracted,
//     0 . d . . .        after rows 2 and 3 those marked 1.
//     0 0 . d . .
//     . 0 1 . d .
//     . . 1 1 . d
#include "spblas/dia/diagonals.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

// y[i] /= divisors[i] for these rows.
template <Element T>
VTR_INLINE void divide(Interval rows, const T* divisors, bool conjugated, T* y) {
    if constexpr (is_complex<T>) {
        for (Index i = rows.first; i < rows.end; ++i) {
            store(y + i, quotient<division<T>>(load(y + i), conj_if(conjugated, load(divisors + i))));
        }
    } else {
        for_each_vector<T, 1>(rows.size(), [divisors = divisors + rows.first, y = y + rows.first](auto at) {
            at.store(y, Vec<T>{at.load(y).parts / at.load(divisors).parts});
        });
    }
}

// y[i] -= op(A)(i, i + distance) y[i + distance] for these rows.
template <Element T>
VTR_INLINE void subtract_products(Interval rows, Diagonal<T> diagonal, bool conjugated, T* y) {
    const T* values = diagonal.values + rows.first;
    const T* solved = y + rows.first + diagonal.distance;
    T* unsolved = y + rows.first;
    for_each_vector<T, 1>(rows.size(), [=](auto at) {
        at.store(unsolved, at.load(unsolved) - at.load(solved) * conj_if(conjugated, at.load(values)));
    });
}

template <Element T, class I>
struct Triangle {
    Kind kind;
    Index m;
    Diagonals<T, I> stored;
    Interval strict;    // the positions of the diagonals beside the main one
    const T* divisors;  // null for a unit diagonal

    bool is_lower() const { return kind.side < 0; }
    bool is_solved_from_top() const { return is_lower() != kind.transposed; }

    // The diagonals of op(A) come in the order of their positions, but backward for a transposed lower
    // triangle.
    VTR_INLINE Diagonal<T> diagonal(Index step) const {
        if (!kind.transposed) return stored[strict.first + step];
        return stored[is_lower() ? strict.end - 1 - step : strict.first + step].transposed();
    }

    // How far the nearest diagonal is from the main one; negative if it lies on the wrong side. The finders
    // report that there is none by an empty range, by position 0, or by the position of the main diagonal.
    Index nearest_distance() const {
        const Index position = is_lower() ? strict.end - 1 : strict.first;
        if (strict.size() < 1 || position < 0) return m;
        const Index distance = stored[position].distance * kind.side;
        return distance == 0 ? m : distance;
    }
};

// BlockSize is Index, or a constant for the usual blocks of one row. Each block is finished in all columns
// before the next, so that their divisions overlap.
template <Element T, class I, class BlockSize>
VTR_KERNEL void substitute(const Triangle<T, I> a, BlockSize block_size, Matrix<T> y, Interval columns) {
    const bool conjugated = a.kind.conjugated;
    const auto divide_block = [&](Interval block) {
        if (a.kind.unit) return;
        for (Index j = columns.first; j < columns.end; ++j)
            divide(block, a.divisors, conjugated, y.column(j));
    };

    Interval unsolved{0, a.m};
    while (unsolved.size() > block_size) {
        const Interval block = unsolved.take(block_size, a.is_solved_from_top());
        divide_block(block);
        for (Index step = 0; step < a.strict.size(); ++step) {
            const Diagonal<T> diagonal = a.diagonal(step);
            const Interval fed = diagonal.rows_meeting(block).within(unsolved);
            for (Index j = columns.first; j < columns.end; ++j)
                subtract_products(fed, diagonal, conjugated, y.column(j));
        }
    }
    divide_block(unsolved);
}

template <Element T, class I>
void solve_triangular(const DiaCall<T, I>& call, Index m, const DenseOperands<T>& dense) {
    const Diagonals stored(call, m);
    const Triangle<T, I> a{.kind = call.kind,
                           .m = m,
                           .stored = stored,
                           .strict = {Index{load(call.dfirst)} - 1, load(call.dlast)},
                           .divisors = call.kind.unit ? nullptr : stored.values(load(call.dmain) - 1)};
    const Index distance = a.nearest_distance();
    // A diagonal on the wrong side makes the call void, unless it lies beyond the matrix.
    if (distance < 0 && -distance <= m) return;
    const Matrix<T> y{dense.c, dense.ldc};
    substitute(a, std::abs(distance), y, dense.columns);
}

}  // namespace

template <Element T, class I>
void dia_solve(const DiaCall<T, I>& call) {
    const Index m = load(call.m);
    if (m < 1) return;
    const DenseOperands<T> dense = call.dense_operands();
    if (call.kind.type == Type::triangular) {
        solve_triangular(call, m, dense);
        return;
    }
    for_each_main_diagonal(call, [&](const T* divisors) {
        for (Index j = dense.columns.first; j < dense.columns.end; ++j) {
            divide({0, m}, divisors, call.kind.conjugated, dense.column_of_c(j));
        }
    });
}

#define INSTANTIATE(start, p, T, I) template void dia_solve(const DiaCall<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
