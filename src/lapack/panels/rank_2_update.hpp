// The rank-2 update of a panel (syr2_nb, her2_nb). That of level 2 cannot serve: it skips columns whose
// factors are zero, and adds in other orders.
#pragma once

#include "lapack/panels/panel.hpp"
#include "lapack/triangle_updates.hpp"

namespace vtr::lapack {

// How an element takes its terms p and q.
enum class TwoTerms {
    one_by_one,  // (A + p) + q
    as_a_sum,    // A + (p + q)
};

// A(i, j) takes p = x(i) (alpha conj(y(j))) and q = y(i) conj(alpha x(j)).
template <Element T, TwoTerms How>
struct SelfAdjointRankTwo {
    T alpha;
    const T* x;
    const T* y;

    struct Factors {
        Multiplier<T> of_x, of_y;
    };
    struct Elements {
        Vec<T> x, y;
    };

    VTR_INLINE Factors of_column(Index j) const {
        const Multiplier<T> times_alpha(alpha);
        const Elements here = of_rows(Cursor<1>{j});
        return {Multiplier<T>(times_alpha * conj(here.y)), Multiplier<T>(conj(times_alpha * here.x))};
    }

    template <class Rows>
    VTR_INLINE Elements of_rows(Rows at) const {
        return {at.load(x), at.load(y)};
    }

    VTR_INLINE static Vec<T> apply(Vec<T> old, const Elements& rows, const Factors& column) {
        const Vec<T> p = column.of_x * rows.x;
        const Vec<T> q = column.of_y * rows.y;
        return How == TwoTerms::one_by_one ? (old + p) + q : old + (p + q);
    }
};

template <TwoTerms How, Element T>
void add_rank_2_to_columns(const Panel& panel, Interval columns, T alpha, const T* x, const T* y,
                           Matrix<T> a) {
    constexpr int widest = is_complex<T> ? 2 : 4;  // their factors take eight registers
    update_triangle<widest>(panel.uplo, a, panel.rows(), columns, SelfAdjointRankTwo<T, How>{alpha, x, y});
}

// A += alpha x y^H + conj(alpha) y x^H in the panel, whose diagonal becomes real.
template <Element T>
void add_rank_2(const Panel& panel, T alpha, const T* x, const T* y, Matrix<T> a) {
    if (panel.uplo == Uplo::upper) {
        add_rank_2_to_columns<TwoTerms::one_by_one>(panel, panel.unpaired_upper_column(), alpha, x, y, a);
        add_rank_2_to_columns<TwoTerms::as_a_sum>(panel, panel.paired_upper_columns(), alpha, x, y, a);
    } else {
        add_rank_2_to_columns<TwoTerms::one_by_one>(panel, panel.columns(), alpha, x, y, a);
    }

    if constexpr (is_complex<T>) {
        const Interval columns = panel.columns();
        for (Index j = columns.first; j < columns.end; ++j) store(as_reals(a.at(j, j)) + 1, 0);
    }
}

}  // namespace vtr::lapack
