// The tridiagonal systems that the transforms leave along the last axis, one for each mode. Row j reads
//
//     -a(j) u(j - 1) + (a(j) + a(j + 1) + m(j)) u(j) - a(j + 1) u(j + 1) = F(j)
//
// where u is 0 outside the rows that are solved. The couplings a are the same for all modes, and m(j) is
// linear in the mode's eigenvalue. The pivot of a row is written as e + a(j + 1), where e is what it has
// beyond the coupling to the next row. With t = e / pivot the next e is m + a t, so that nothing is
// subtracted as long as m >= 0, and a small eigenvalue keeps its digits.
//
// Neighbouring modes lie side by side in memory and are the lanes of a vector. They are solved in place, a
// *strip* of them at a time, so that its rows are still in the cache on the way back.
#pragma once

#include <cmath>

#include "common/loops.hpp"
#include "pde/parameters.hpp"

namespace vtr::pde {

template <RealElement R>
struct Row {
    R to_previous;        // a(j); 0 in row 0
    R to_next;            // a(j + 1); 0 in row n
    R weight;             // the share of the domain that the row stands for
    R eigenvalue_factor;  // m(j) = eigenvalue_factor eigenvalue + shift
    R shift;
};

// RowAt gives the Row<R> of a j.
template <RealElement R, class RowAt>
class Elimination {
public:
    static constexpr Index strip_width = 128;

    // The reals of workspace for so many rows and modes.
    static Index workspace_size(Index row_count, Index mode_count) {
        return row_count * reciprocals_pitch(mode_count);
    }

    // Mode k of row j is values(k, j). It holds F(j) times `divisor`, and is replaced by u(j).
    Elimination(RowAt row_at, Matrix<R> values, R divisor, R* workspace)
        : row_at_(row_at), values_(values), scale_(1 / divisor), workspace_(workspace) {}

    // Mode k has eigenvalues[k]. Fails with VTR_PDE_ZERO_DIVISOR.
    Status solve(Interval rows, Interval modes, const R* eigenvalues) const {
        for (Index first = modes.first; first < modes.end; first += strip_width) {
            const Index width = std::min(strip_width, modes.end - first);
            const Strip strip{.width = width,
                              .values = values_.block(first, 0),
                              .reciprocals = {workspace_, reciprocals_pitch(width)}};
            if (!sweep_down(strip, rows, eigenvalues + first)) return VTR_PDE_ZERO_DIVISOR;
            sweep_up(strip, rows);
        }
        return VTR_PDE_SUCCESS;
    }

    // Mode 0 with m = 0, where the first and the last row are coupled to nothing outside. The rows then add
    // up to 0, so a solution exists only if the F(j) do. A constant is taken from the right-hand side to make
    // it so; the last row then follows from the others, and its u is free to be 0.
    Status solve_singular_mode(Interval rows) const {
        const Strided<R> mode = values_.row(0);
        double total = 0, total_weight = 0;
        for (Index j = rows.first; j < rows.end; ++j) {
            total += mode[j];
            total_weight += row_at_(j).weight;
        }
        const R constant = R(total / total_weight);
        for (Index j = rows.first; j < rows.end; ++j) mode.set(j, mode[j] - row_at_(j).weight * constant);
        mode.set(rows.end - 1, 0);

        const R eigenvalue = 0;
        return solve({rows.first, rows.end - 1}, {0, 1}, &eigenvalue);
    }

private:
    struct Strip {
        Index width;
        Matrix<R> values;
        Matrix<R> reciprocals;  // of the pivots
    };

    static Index reciprocals_pitch(Index mode_count) {
        return round_up(std::min(mode_count, strip_width), Vec<R>::lanes);
    }

    // Takes from each row its coupling to the previous one, and divides it by its pivot. False if one was 0.
    bool sweep_down(const Strip strip, Interval rows, const R* eigenvalues) const {
        alignas(16) static constexpr R zeros[strip_width] = {};
        alignas(16) R t[strip_width];
        std::fill_n(t, strip.width, 1);
        const R scale = scale_;
        const R* previous = zeros;

        for (Index j = rows.first; j < rows.end; ++j) {
            const Row<R> row = row_at_(j);
            R* const u = strip.values.column(j);
            R* const reciprocals = strip.reciprocals.column(j);
            const R* const ahead = strip.values.column(std::min(j + rows_ahead, rows.end - 1));
            for_each_vector<R>(strip.width, [&](auto at) {
                at.prefetch(ahead);
                const Vec<R> m = row.eigenvalue_factor * at.load(eigenvalues) + Vec<R>::broadcast(row.shift);
                const Vec<R> e = m + row.to_previous * at.load(t);
                const Vec<R> reciprocal =
                    divide_lanes(Vec<R>::broadcast(1), e + Vec<R>::broadcast(row.to_next));
                at.store(t, e * reciprocal);
                at.store(reciprocals, reciprocal);
                at.store(u, (scale * at.load(u) + row.to_previous * at.load(previous)) * reciprocal);
            });
            previous = u;
        }
        // A zero pivot makes t infinite or NaN, and no later row brings it back.
        return std::all_of(t, t + strip.width, [](R value) { return std::isfinite(value); });
    }

    // Adds to each row what it owes to the next one.
    void sweep_up(const Strip strip, Interval rows) const {
        for (Index j = rows.end - 2; j >= rows.first; --j) {
            const R to_next = row_at_(j).to_next;
            R* const u = strip.values.column(j);
            const R* const next = strip.values.column(j + 1);
            const R* const reciprocals = strip.reciprocals.column(j);
            const R* const ahead = strip.values.column(std::max(j - rows_ahead, rows.first));
            for_each_vector<R>(strip.width, [=](auto at) {
                at.prefetch(ahead);
                at.store(u, at.load(u) + to_next * at.load(reciprocals) * at.load(next));
            });
        }
    }

    // The rows of a strip lie too far apart for the processor to foresee the next.
    static constexpr Index rows_ahead = 4;

    RowAt row_at_;
    Matrix<R> values_;
    R scale_;
    R* workspace_;
};

}  // namespace vtr::pde
