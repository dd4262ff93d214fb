// y := inverse(L D L^T) b for a factor with pivots of order 1 and 2, whose storage <vtr/spblas/ldl.h>
// describes. One sweep from the top applies inverse(L) to b, and one from the bottom applies inverse(D) and
// inverse(L^T).
#include <vtr/spblas/ldl.h>

#include "common/prefetch.hpp"
#include "common/views.hpp"

namespace vtr::sparse {
namespace {

struct LdlFactor {
    Index n;
    const double* values;
    const int32_t *positions, *rows;
    const double *diagonal, *off_diagonal;
    const uint32_t* pivot_mask;

    Interval column(Index i) const { return {load(positions + i), load(positions + i + 1)}; }

    // The prefetch_length of a sweep that starts at the last column. That column does not count, since its
    // end is not read if it belongs to a pair.
    VTR_INLINE Index length_to_prefetch() const {
        return n > 1 ? prefetch_length<double, int32_t>(load(positions + n - 1) - load(positions), n - 1) : 0;
    }

    // A column in such a sweep.
    VTR_INLINE Interval column_from_end(Index i, Index prefetched) const {
        const Interval entries = column(i);
        prefetch_before(values + entries.first, prefetched);
        prefetch_before(rows + entries.first, prefetched);
        return entries;
    }

    Index row(Index p) const { return load(rows + p); }
    double value(Index p) const { return load(values + p); }
    bool is_in_pair(Index i) const { return load(pivot_mask + (i >> 5)) >> (i & 31) & 1; }
};

// Whether the factor may have 2 x 2 pivots. Without them the mask is not read.
enum class Pivots { any, single };

// b := inverse(L) b. Returns whether there was a 2 x 2 pivot.
template <Pivots Expected>
bool sweep_down(const LdlFactor factor, double* b) {
    bool met_pair = false;
    for (Index i = 0; i < factor.n;) {
        const Interval entries = factor.column(i);
        const double solved = load(b + i);
        if (Expected == Pivots::any && factor.is_in_pair(i)) {
            const double next_solved = load(b + i + 1);
            for (Index p = entries.first; p < entries.end; p += 2) {
                double* const target = b + factor.row(p);
                store(target, (load(target) - factor.value(p) * solved) - factor.value(p + 1) * next_solved);
            }
            met_pair = true;
            i += 2;
        } else {
            for (Index p = entries.first; p < entries.end; ++p) {
                double* const target = b + factor.row(p);
                store(target, load(target) - factor.value(p) * solved);
            }
            i += 1;
        }
    }
    return met_pair;
}

// Rows i and i + 1 of inverse(D) b. The pivot is scaled by its off-diagonal element, which is its largest, so
// that the determinant does not overflow.
std::pair<double, double> divide_by_pair(const LdlFactor& factor, Index i, const double* b) {
    const double off_diagonal = load(factor.off_diagonal + i);
    const double upper = load(factor.diagonal + i) / off_diagonal;
    const double lower = load(factor.diagonal + i + 1) / off_diagonal;
    const double scale = (1.0 / (lower * upper - 1.0)) / off_diagonal;
    const double first = load(b + i), second = load(b + i + 1);
    return {(lower * first - second) * scale, scale * (upper * second - first)};
}

// y := inverse(L^T) inverse(D) b.
template <Pivots Expected>
void sweep_up(const LdlFactor factor, const double* b, double* y) {
    const Index prefetched = factor.length_to_prefetch();
    for (Index i = factor.n - 1; i >= 0;) {
        if (Expected == Pivots::any && factor.is_in_pair(i)) {
            auto [first, second] = divide_by_pair(factor, i - 1, b);
            const Interval entries = factor.column_from_end(i - 1, 2 * prefetched);  // of both columns
            for (Index p = entries.first; p < entries.end; p += 2) {
                const double solved = load(y + factor.row(p));
                first -= factor.value(p) * solved;
                second -= factor.value(p + 1) * solved;
            }
            store(y + i - 1, first);
            store(y + i, second);
            i -= 2;
        } else {
            double rest = load(b + i) / load(factor.diagonal + i);
            const Interval entries = factor.column_from_end(i, prefetched);
            for (Index p = entries.first; p < entries.end; ++p)
                rest -= factor.value(p) * load(y + factor.row(p));
            store(y + i, rest);
            i -= 1;
        }
    }
}

template <class I>
void solve(const LdlFactor& factor, double* b, double* y, I* path) {
    if (*path == VTR_ILDLT_ANY_PIVOTS) {
        const bool met_pair = sweep_down<Pivots::any>(factor, b);
        sweep_up<Pivots::any>(factor, b, y);
        if (!met_pair) *path = VTR_ILDLT_SINGLE_PIVOTS;
    } else {
        sweep_down<Pivots::single>(factor, b);
        sweep_up<Pivots::single>(factor, b, y);
    }
}

}  // namespace
}  // namespace vtr::sparse

#pragma GCC diagnostic ignored "-Wunused-parameter"

#define DEFINE(name, I)                                                                                    \
    void name(VTR_ILDLT_SV_PARAMETERS(I)) {                                                                \
        if (*path == VTR_ILDLT_DO_NOTHING) return;                                                         \
        vtr::sparse::solve({*n, values, positions, rows, diagonal, off_diagonal, pivot_mask}, b, y, path); \
    }
DEFINE(vtr_spblas_vtr_ildlt_sv, int64_t)
DEFINE(vtr_spblas_lp64_vtr_ildlt_sv, int32_t)
