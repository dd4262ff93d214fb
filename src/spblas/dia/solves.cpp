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

// y[i] /= divisors[i] for these rows of every column.
template <Element T>
void divide(Interval rows, const T* divisors, bool conjugated, const DenseOperands<T>& dense) {
    const T* d = divisors + rows.first;
    for (Index j = dense.columns.first; j < dense.columns.end; ++j) {
        T* y = dense.column_of_c(j) + rows.first;
        if constexpr (is_complex<T>) {
            for (Index i = 0; i < rows.size(); ++i) {
                store(y + i, quotient<division<T>>(load(y + i), conj_if(conjugated, load(d + i))));
            }
        } else {
            for_each_vector<T, 1>(rows.size(),
                                  [=](auto at) { at.store(y, Vec<T>{at.load(y).parts / at.load(d).parts}); });
        }
    }
}

// y[i] -= op(A)(i, i + distance) y[i + distance] for these rows of every column.
template <Element T>
void subtract_products(Interval rows, Diagonal<T> diagonal, bool conjugated, const DenseOperands<T>& dense) {
    if (rows.size() < 1) return;
    const T* values = diagonal.values + rows.first;
    for (Index j = dense.columns.first; j < dense.columns.end; ++j) {
        T* y = dense.column_of_c(j) + rows.first;
        const T* solved = y + diagonal.distance;
        for_each_vector<T, 1>(rows.size(), [=](auto at) {
            at.store(y, at.load(y) - at.load(solved) * conj_if(conjugated, at.load(values)));
        });
    }
}

// The matrix of a triangular solve. "Lower" is said of A as it is stored, not of op(A).
template <Element T, class I>
struct Triangle {
    Kind kind;
    Index m;
    Diagonals<T, I> stored;
    Interval strict;    // the positions of the diagonals beside the main one
    const T* divisors;  // null for a unit diagonal

    bool is_lower() const { return kind.uplo() == Uplo::lower; }
    bool is_solved_from_top() const { return is_lower() != kind.transposed; }

    // The diagonal of op(A) that is stored at position p.
    Diagonal<T> diagonal(Index p) const { return kind.transposed ? stored[p].transposed() : stored[p]; }

    // A block takes the diagonals in the order of their positions, but backward in a transposed lower
    // triangle.
    Index position_at(Index step) const {
        return kind.transposed && is_lower() ? strict.end - 1 - step : strict.first + step;
    }
    Index nearest_position() const { return is_lower() ? strict.end - 1 : strict.first; }

    // How far the nearest diagonal is from the main one: negative if it lies on the wrong side, and 0 if
    // there is none. The finders report that by an empty range, by a position before the first, or by that of
    // the main diagonal.
    Index nearest_distance() const {
        if (strict.size() < 1 || nearest_position() < 0) return 0;
        return stored[nearest_position()].distance * kind.side;
    }
};

// A block is finished in all columns before the next, so that their divisions overlap.
template <Element T, class I>
VTR_KERNEL void substitute_by_blocks(const Triangle<T, I> a, Index block_size, const DenseOperands<T> dense) {
    const bool conjugated = a.kind.conjugated;
    Interval unsolved{0, a.m};
    while (unsolved.size() > 0) {
        const Interval block = unsolved.take(std::min(block_size, unsolved.size()), a.is_solved_from_top());
        if (!a.kind.unit) divide(block, a.divisors, conjugated, dense);
        for (Index step = 0; step < a.strict.size(); ++step) {
            const Diagonal<T> diagonal = a.diagonal(a.position_at(step));
            subtract_products(diagonal.rows_meeting(block).within(unsolved), diagonal, conjugated, dense);
        }
    }
}

constexpr Index most_diagonals_by_rows = 256;  // they are listed on the stack

// Most matrices have a diagonal next to the main one, and so blocks of one row. A row then gets its terms
// from the farthest diagonal to the nearest. If the distances ascend strictly, their positions tell that
// order, and `substitute_by_rows` gives the bits of `substitute_by_blocks`.
template <Element T, class I>
bool can_go_by_rows(const Triangle<T, I>& a) {
    return a.nearest_distance() == 1 && a.strict.size() <= most_diagonals_by_rows &&
           a.stored.ascend_strictly(a.strict);
}

// Each row collects its own terms, in a register. The last term is that of the row solved just before, for
// which the substitution waits; that row stays in a register too.
template <Element T, class I, Layout L>
VTR_KERNEL void substitute_by_rows(const Triangle<T, I> a, const DenseColumns<T, L> y) {
    const Diagonal<T> nearest = a.diagonal(a.nearest_position());
    const Index farther_count = a.strict.size() - 1;
    Diagonal<T> farther[most_diagonals_by_rows];
    for (Index k = 0; k < farther_count; ++k) {
        farther[k] = a.diagonal(a.is_lower() ? a.strict.first + k : a.strict.end - 1 - k);
    }

    const auto entry = [&](Diagonal<T> diagonal, Index i) {
        return conj_if(a.kind.conjugated, load_factor(diagonal.values + i));
    };
    auto previous = DenseColumns<T, L>::Row::zero();
    for (Index step = 0; step < a.m; ++step) {
        const Index i = a.is_solved_from_top() ? step : a.m - 1 - step;
        auto rest = y[i];
        for (Index k = 0; k < farther_count; ++k) {
            const Index column = i + farther[k].distance;
            const bool is_inside = size_t(column) < size_t(a.m);  // a negative column becomes a huge one
            if (is_inside) rest -= y[column] * entry(farther[k], i);
        }
        if (step > 0) rest -= previous * entry(nearest, i);
        previous = a.kind.unit ? rest : rest / conj_if(a.kind.conjugated, load(a.divisors + i));
        y.set(i, previous);
    }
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
    if (can_go_by_rows(a)) {
        for_each_column_group(dense, [&](auto /*no B*/, auto y) { substitute_by_rows(a, y); });
    } else if (distance > 0) {
        substitute_by_blocks(a, distance, dense);
    } else if (distance == 0 || distance < -m) {
        // Only the main diagonal lies inside the matrix.
        if (!a.kind.unit) divide({0, m}, a.divisors, a.kind.conjugated, dense);
    }
    // What remains is a diagonal on the wrong side of the main one. Such a call leaves y as it is.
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
    for_each_main_diagonal(call,
                           [&](const T* divisors) { divide({0, m}, divisors, call.kind.conjugated, dense); });
}

#define INSTANTIATE(start, p, T, I) template void dia_solve(const DiaCall<T, I>&);
VTR_FOR_SPARSE_TYPES(INSTANTIATE)

}  // namespace vtr::sparse
