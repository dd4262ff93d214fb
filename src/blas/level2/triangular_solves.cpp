// x := inverse(op(A)) x for a triangle in any storage, on the building blocks of triangular.hpp. The walk
// begins with the shortest row of op(A), which has only one unknown.
#include "blas/level1/reductions.hpp"
#include "blas/level2/triangular.hpp"

namespace vtr::blas {
namespace {

template <Element T>
From start_of_walk(const Triangle<T>& a) {
    return a.is_upper() ? From::right : From::left;
}

template <Element T>
VTR_INLINE T over_diagonal(const Triangle<T>& a, Index j, T value) {
    return a.diag == Diag::unit ? value : quotient(value, a.diagonal(j));
}

// The solution for a group's diagonal block, whose elements are entry(r, c), and these right-hand sides.
template <Order O, Element T, size_t Count, class Entry>
VTR_INLINE std::array<T, Count> solve_block(const TriangleGroup<O, T>& group, Entry entry,
                                            std::array<T, Count> values) {
    constexpr Spelling rows = O.block.empty() ? variant::usual_solve_block : O.block;
    unroll<Count>([&](auto r) VTR_FLATTENED {
        const T remainder = spelled_sum<rows.of(Count, r)>([&](char letter) VTR_FLATTENED {
            if (letter == 'y') return values[r];
            const int c = letter - '0';
            return -(entry(r, c) * values[c]);
        });
        values[r] = over_diagonal(group.a, group.index(r), remainder);
    });
    return values;
}

struct SolveByColumns {
    static constexpr auto& table = variant::solve_by_columns;

    template <Order O, Element T, class X>
    VTR_FLATTENED static void apply(const TriangleGroup<O, T>& group, X x) {
        const auto entry = [&](int r, int c) { return group.stored(r, c); };
        const auto solved = solve_block(group, entry, group.load_from(x));
        group.store_to(x, solved);
        group.beside_block().update(x, values_of<O.columns>([&](int c) { return -solved[c]; }));
    }
};

struct SolveByDots {
    static constexpr auto& table = variant::solve_by_dots;

    template <Order O, Element T, class X>
    VTR_FLATTENED static void apply(const TriangleGroup<O, T>& group, X x) {
        const auto entry = [&](int r, int c) { return group.transposed(r, c); };
        const ProductSigns<T> signs(group.a.conjugated(), /*negate=*/true);
        const auto remainders = group.beside_block().dot(x, signs, group.load_from(x));
        group.store_to(x, solve_block(group, entry, remainders));
    }
};

template <Element T>
void solve_in_groups(const Triangle<T>& a, Strided<T> x) {
    if (a.op == Op::none) {
        apply_to_triangle<SolveByColumns>(a, start_of_walk(a), x);
    } else {
        apply_to_triangle<SolveByDots>(a, start_of_walk(a), x);
    }
}

constexpr Index panel_width = 32;

// The rectangle has to subtract from a panel's part of x before that is solved, and to read it afterwards.
template <Element T>
[[gnu::noinline]] void solve_in_panels(const Triangle<T>& a, Strided<T> x) {
    constexpr T minus_one = from_real<T>(-1);
    for_each_panel(a, start_of_walk(a), panel_width, [&](const Panel<T>& panel) {
        if (a.op != Op::none) panel.add_rectangle(minus_one, x);
        solve_in_groups(panel.triangle(), x + panel.columns.first);
        if (a.op == Op::none) panel.add_rectangle(minus_one, x);
    });
}

template <ComplexElement T>
bool suits_level_1(const Triangle<T>& band) {
    const Index smallest = std::same_as<T, Complex<float>> && band.op == Op::none ? 256 : 64;
    return band.n >= smallest && !is_very_large_band(band);
}

// `over_diagonal` for a result that is used as a vector at once. g++ would take the scalar quotient of double
// complex numbers through the stack, which slows a narrow band by a quarter.
template <ComplexElement T>
VTR_INLINE T over_diagonal_in_register(const Triangle<T>& a, Index j, T value) {
    if constexpr (std::same_as<T, Complex<double>>) {
        Vec<T> result = Vec<T>::broadcast(value);
        if (a.diag == Diag::non_unit) result = result / Divisor(a.diagonal(j));
        return result[0];
    } else {
        return over_diagonal(a, j, value);
    }
}

template <ComplexElement T>
[[gnu::noinline]] VTR_FLATTEN void solve_with_level_1(const Triangle<T>& a, Strided<T> x) {
    const auto by_columns = [&](Index j, Interval rows, Strided<const T> column) {
        const T solved = over_diagonal_in_register(a, j, x[j]);
        x.set(j, solved);
        add_band_column(rows.size(), zero<T> - solved, column, x + rows.first);
    };
    const auto by_dots = [&](Index j, Interval rows, Strided<const T> column) {
        const T sum = dot<T>(rows.size(), column, x + rows.first, a.conjugated());
        x.set(j, over_diagonal(a, j, x[j] - sum));
    };
    if (a.op == Op::none) {
        for_each_band_column(a, start_of_walk(a), by_columns);
    } else {
        for_each_band_column(a, start_of_walk(a), by_dots);
    }
}

}  // namespace

template <Element T>
void triangular_solve(const Triangle<T>& a, Strided<T> x) {
    if constexpr (is_complex<T>) {
        if (a.stored.storage == Storage::band && suits_level_1(a)) {
            solve_with_level_1(a, x);
            return;
        }
    }
    if (a.stored.storage == Storage::dense && a.n > panel_width) {
        solve_in_panels(a, x);
    } else {
        solve_in_groups(a, x);
    }
}

#define INSTANTIATE(p, T) template void triangular_solve(const Triangle<T>&, Strided<T>);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
