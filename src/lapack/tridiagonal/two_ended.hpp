// Elimination without pivoting from both ends of a tridiagonal matrix at once (dttrfb, dttrsb, dtsvb). The
// two fronts do not wait for each other, so even one column runs at twice the speed of a single recurrence.
//
//     row 0   d u              |  the top front makes n / 2 steps,
//     row 1   l d u            |
//     row 2     l d u          v
//     row 3       l d u        the meeting row, n / 2
//     row 4         l d u      ^
//     row 5           l d      |  and the bottom front (n - 1) / 2
//
// The two elements between the rows i and i + 1 are called link i. The factorization turns each pivot into
// its reciprocal, and the lower element of each link into a multiplier: it is multiplied by the reciprocal of
// the row further from the meeting row. The upper elements stay.
#pragma once

#include "lapack/strips.hpp"

namespace vtr::lapack {

// The three diagonals, before or after the factorization.
template <class T>
struct TwoEndedMatrix {
    Index n;
    T* lower;
    T* diagonal;
    const T* upper;

    Index meeting_row() const { return n / 2; }
    Index bottom_steps() const { return (n - 1) / 2; }
    bool has_extra_top_step() const { return n % 2 == 0; }

    operator TwoEndedMatrix<const T>() const { return {n, lower, diagonal, upper}; }
};

enum class End { top, bottom };

// The substitutions on one strip of B. They know two kinds of step from a row to its neighbour:
//
//     unit:     b(i) := b(i) - multiplier b(neighbour)
//     scaled:   b(i) := (b(i) - upper b(neighbour)) reciprocal(i)
//
// For A itself the steps down the matrix are unit steps and the steps up are scaled, whether they lead
// towards the meeting row or away from it. For the transpose it is the other way round.
template <Op O, Element T, int Width>
class TwoEndedSolver {
public:
    using Row = lapack::Row<T, Width>;

    // Copies field by field: a copy as a whole would wait for the stores that have just filled the record.
    VTR_INLINE TwoEndedSolver(const TwoEndedMatrix<const T>& factors, Strip<T, Width> b)
        : a_{factors.n, factors.lower, factors.diagonal, factors.upper}, b_(b) {}

    // From both ends to the meeting row, which takes the term from the end `first` before the other. Returns
    // the solution in that row.
    VTR_INLINE Row inward(End first) const {
        const Index n = a_.n;
        const Index meeting = a_.meeting_row();
        Row sum = b_[meeting];
        if (n == 2) {
            sum = sum - coupling<down>(0) * start<down>(0);
        } else if (n > 2) {
            Row top = start<down>(0);
            Row bottom = start<up>(n - 1);
            for (Index t = 1; t < a_.bottom_steps(); ++t) {
                top = step<down>(t, top);
                bottom = step<up>(n - 1 - t, bottom);
            }
            if (a_.has_extra_top_step()) top = step<down>(meeting - 1, top);

            const Row from_top = coupling<down>(meeting - 1) * top;
            const Row from_bottom = coupling<up>(meeting) * bottom;
            sum = first == End::top ? (sum - from_top) - from_bottom : (sum - from_bottom) - from_top;
        }
        const Row solution = reciprocal(meeting) * sum;
        b_.set(meeting, solution);
        return solution;
    }

    // From the solution in the meeting row to both ends.
    VTR_INLINE void outward(const Row& in_meeting_row) const {
        const Index meeting = a_.meeting_row();
        Row top = in_meeting_row;
        Row bottom = in_meeting_row;
        for (Index t = 1; t <= a_.bottom_steps(); ++t) {
            top = step<up>(meeting - t, top);
            bottom = step<down>(meeting + t, bottom);
        }
        if (a_.has_extra_top_step()) step<up>(0, top);
    }

private:
    enum Heading { down, up };

    static constexpr bool conjugated = O == Op::conjugate_transpose;
    static constexpr bool is_scaled(Heading heading) { return (heading == up) == (O == Op::none); }

    VTR_INLINE Multiplier<T> reciprocal(Index i) const { return Coefficients<T>{a_.diagonal, conjugated}[i]; }

    // The factor of the neighbour in a step across this link.
    template <Heading H>
    VTR_INLINE Multiplier<T> coupling(Index link) const {
        return Coefficients<T>{is_scaled(H) ? a_.upper : a_.lower, conjugated}[link];
    }

    // The first row of a front, which has no neighbour.
    template <Heading H>
    VTR_INLINE Row start(Index i) const {
        return finish<H>(i, b_[i]);
    }

    // Updates row i from the row before it, and returns it.
    template <Heading H>
    VTR_INLINE Row step(Index i, const Row& neighbour) const {
        const Index link = H == down ? i - 1 : i;
        return finish<H>(i, b_[i] - coupling<H>(link) * neighbour);
    }

    template <Heading H>
    VTR_INLINE Row finish(Index i, Row row) const {
        if constexpr (is_scaled(H)) row = reciprocal(i) * row;
        b_.set(i, row);
        return row;
    }

    const TwoEndedMatrix<const T> a_;
    const Strip<T, Width> b_;
};

template <Op O, Element T, int Width>
VTR_FLATTEN void solve_strip_from_both_ends(const TwoEndedMatrix<const T>& factors, Strip<T, Width> b,
                                            End first) {
    const TwoEndedSolver<O, T, Width> solver(factors, b);
    solver.outward(solver.inward(first));
}

// Solves op(A) X = B with the factors of `factor_from_both_ends`.
template <Element T>
void solve_from_both_ends(Op op, const TwoEndedMatrix<const T>& factors, Index columns, Matrix<T> b) {
    if (factors.n < 1 || columns < 1) return;

    if (op != Op::none) {
        constexpr Op adjoint = is_complex<T> ? Op::conjugate_transpose : Op::transpose;
        with_constant<Op::transpose, adjoint>(op, [&](auto known_op) {
            for_each_strip(columns, b, [&](auto strip) {
                solve_strip_from_both_ends<known_op.value>(factors, strip, End::bottom);
            });
        });
        return;
    }

    // Which term the meeting row takes first shows in the last bit. Up to three columns beyond a multiple of
    // eight agree with `factor_and_solve_from_both_ends`, in which the bottom front arrives first if n is
    // even.
    const bool has_few_left_over = columns % 8 <= 3;
    const End first_in_leftovers = has_few_left_over && factors.has_extra_top_step() ? End::bottom : End::top;
    for_each_strip(columns, b, [&]<int Width>(Strip<T, Width> strip) {
        // Those three columns are exactly the strips of widths 2 and 1.
        solve_strip_from_both_ends<Op::none>(factors, strip, Width < 4 ? first_in_leftovers : End::top);
    });
}

// The factorization. With CarriesColumn it also makes the inward steps on one right-hand side, which cost
// nothing while the divisions are under way.
template <Element T, bool CarriesColumn>
class TwoEndedElimination {
public:
    VTR_INLINE explicit TwoEndedElimination(const TwoEndedMatrix<T>& a, T* column = nullptr)
        : a_(a), b_(column) {}

    // Returns 0, or the row, counted from 1, of the pivot at which it stopped.
    VTR_INLINE Index run() const {
        Front top = front_at(0);
        Front bottom = front_at(a_.n - 1);
        for (Index t = 0; t < a_.bottom_steps(); ++t) {
            if (!is_usable(top.pivot)) return top.row + 1;
            top = advance<End::top>(top);
            if (!is_usable(bottom.pivot)) return bottom.row + 1;
            bottom = advance<End::bottom>(bottom);
        }
        if (a_.has_extra_top_step()) {
            if (!is_usable(top.pivot)) return top.row + 1;
            advance<End::top>(top);
        }

        // Both fronts have updated this row, so it is read again.
        const Front meeting = front_at(a_.meeting_row());
        if (!is_usable(meeting.pivot)) return meeting.row + 1;
        const T reciprocal = invert_pivot(meeting);
        if constexpr (CarriesColumn) store(b_ + meeting.row, meeting.right_side * reciprocal);
        return 0;
    }

private:
    // The row that a front has reached, with copies of its elements that stay in registers.
    struct Front {
        Index row;
        T pivot;
        T right_side;
    };

    // Neither zero nor NaN.
    VTR_INLINE static bool is_usable(T pivot) { return magnitude(pivot) > 0; }

    VTR_INLINE Front front_at(Index i) const {
        return {i, load(a_.diagonal + i), CarriesColumn ? load(b_ + i) : zero<T>};
    }

    VTR_INLINE T invert_pivot(const Front& front) const {
        constexpr Division how = std::same_as<RealOf<T>, double> ? Division::by_reciprocal : Division::twice;
        const T reciprocal = quotient<how>(one<T>, front.pivot);
        store(a_.diagonal + front.row, reciprocal);
        return reciprocal;
    }

    // Eliminates the front's row from its neighbour, and returns the front that has reached the neighbour.
    template <End From>
    VTR_INLINE Front advance(const Front& front) const {
        Front next = front_at(From == End::top ? front.row + 1 : front.row - 1);
        const Index link = From == End::top ? front.row : next.row;

        const T reciprocal = invert_pivot(front);
        const T multiplier = load(a_.lower + link) * reciprocal;
        const T upper = load(a_.upper + link);
        store(a_.lower + link, multiplier);
        next.pivot -= multiplier * upper;
        store(a_.diagonal + next.row, next.pivot);

        if constexpr (CarriesColumn) {
            if constexpr (From == End::top) {
                next.right_side -= multiplier * front.right_side;
            } else {
                const T scaled = front.right_side * reciprocal;
                store(b_ + front.row, scaled);
                next.right_side -= upper * scaled;
            }
            store(b_ + next.row, next.right_side);
        }
        return next;
    }

    const TwoEndedMatrix<T> a_;
    T* const b_;
};

// Returns 0, or the row, counted from 1, of a pivot that is zero or NaN.
template <Element T>
VTR_FLATTEN Index factor_from_both_ends(const TwoEndedMatrix<T>& a) {
    if (a.n < 1) return 0;
    return TwoEndedElimination<T, /*CarriesColumn=*/false>(a).run();
}

// The same, and solves A x = b for one column in the same sweeps.
template <Element T>
VTR_FLATTEN Index factor_and_solve_from_both_ends(const TwoEndedMatrix<T>& a, T* b) {
    if (a.n < 1) return 0;
    const Index failed_row = TwoEndedElimination<T, /*CarriesColumn=*/true>(a, b).run();
    if (failed_row != 0) return failed_row;

    const Strip<T, 1> column{{b, a.n}};
    TwoEndedSolver<Op::none, T, 1>(a, column).outward(column[a.meeting_row()]);
    return 0;
}

}  // namespace vtr::lapack
