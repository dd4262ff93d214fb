// The leaves of the triangular recursion: up to eight lines of B (halving.hpp defines lines and places). A
// vector of each line is held in a register and the loops over lines unroll completely, so each formula below
// is the order of its roundings. c(k, j) is the coefficient with which line k enters line j.
#include "blas/level3/triangular.hpp"
#include "common/loops.hpp"

namespace vtr::blas {
namespace {

// The same places of N lines.
template <Element T, int N>
using LineValues = std::array<Vec<T>, N>;

// A numbering of the lines of a leaf, from its first or from its last.
struct LineOrder {
    Index first;
    Index direction;

    Index operator()(int j) const { return first + j * direction; }
};

constexpr LineOrder ascending{.first = 0, .direction = 1};

template <Element T>
LineOrder order_of_solving(const TriangularProblem<T>& p) {
    return p.draws_on_earlier_lines() ? ascending : LineOrder{.first = p.lines.count - 1, .direction = -1};
}

// body(line), where line(j) is line j of B in this order: a pointer from the right, Strided from the left.
template <Element T, class Body>
VTR_INLINE void with_lines(const TriangularProblem<T>& p, LineOrder order, Body body) {
    if (p.lines.side == Side::right) {
        body([order, b = p.b](int j) { return b.column(order(j)); });
    } else {
        body([order, b = p.b](int j) { return b.row(order(j)); });
    }
}

// change(LineValues&) for every place along the N lines.
template <int N, Element T, class Change>
VTR_INLINE void for_each_place(const TriangularProblem<T>& p, LineOrder order, Change change) {
    with_lines(p, order, [&](auto line) {
        for_each_vector<T, 1>(p.lines.length, [=](auto at) {
            LineValues<T, N> x;
            unroll<N>([&](int j) { x[j] = at.load(line(j)); });
            change(x);
            unroll<N>([&](int j) { at.store(line(j), x[j]); });
        });
    });
}

// Which lines a line of the product is made of, besides itself.
enum class Sources { earlier, later };

// Line j becomes the sum of x(k) (alpha c(k, j)) in ascending k. An alpha of one is not multiplied in, and
// then neither is a unit diagonal.
template <int N, Sources From, Element T>
[[gnu::noinline]] VTR_FLATTEN void multiply_lines(const TriangularProblem<T>& p) {
    constexpr bool earlier = From == Sources::earlier;
    const bool unit = p.diag == Diag::unit;
    const bool scaled = !is_one(p.alpha);
    const auto coefficient = [&](int k, int j) {
        if (unit && k == j) return p.alpha;
        return scaled ? p.alpha * p.coefficient(k, j) : p.coefficient(k, j);
    };
    Multiplier<T> c[N][N];
    for (int j = 0; j < N; ++j) {
        const Interval sources = earlier ? Interval{0, j + 1} : Interval{j, N};
        for (Index k = sources.first; k < sources.end; ++k) c[k][j] = Multiplier(coefficient(k, j));
    }

    const bool diagonal_is_one = unit && !scaled;
    for_each_place<N>(p, ascending, [&c, diagonal_is_one](LineValues<T, N>& x) {
        // The line with the most terms goes first, since no other needs it.
        unroll<N>([&](auto step) VTR_INLINE_LAMBDA {
            constexpr int j = earlier ? N - 1 - step : step;
            constexpr int first = earlier ? 0 : j;
            const auto term = [&](int k) VTR_INLINE_LAMBDA {
                return k == j && diagonal_is_one ? x[k] : c[k][j] * x[k];
            };
            Vec<T> sum = term(first);
            unroll<N - 1 - step>([&](int k) VTR_INLINE_LAMBDA { sum += term(first + k + 1); });
            x[j] = sum;
        });
    });
}

// The coefficients off the diagonal of a solve with at most N lines, numbered in the order of solving.
template <Element T, int N>
struct SolveCoefficients {
    LineOrder order;
    Multiplier<T> c[N][N];

    SolveCoefficients(const TriangularProblem<T>& p, int count) : order(order_of_solving(p)) {
        for (int j = 0; j < count; ++j) {
            for (int k = 0; k < j; ++k) c[k][j] = Multiplier(p.coefficient(order(k), order(j)));
        }
    }

    T diagonal(const TriangularProblem<T>& p, int j) const {
        return p.diag == Diag::unit ? one<T> : p.coefficient(order(j), order(j));
    }
};

// x(j) := (x(j) - c(0, j) x(0) - c(1, j) x(1) - ...) / c(j, j)
template <int N, Element T>
[[gnu::noinline]] VTR_FLATTEN void solve_by_quotients(const TriangularProblem<T>& p) {
    const SolveCoefficients<T, N> a(p, N);
    Divisor<T> diagonal[N];
    for (int j = 0; j < N; ++j) diagonal[j] = Divisor(a.diagonal(p, j));

    const bool unit = p.diag == Diag::unit;
    for_each_place<N>(p, a.order, [&a, &diagonal, unit](LineValues<T, N>& x) {
        unroll<N>([&](auto j) {
            unroll<j>([&](int k) { x[j] -= a.c[k][j] * x[k]; });
            if (!unit) x[j] = x[j] / diagonal[j];
        });
    });
}

// The same for a stored complex diagonal, whose quotients take long and each need the one before. Here a line
// is finished over a strip of places before the next begins, so that neighbouring quotients are independent.
template <ComplexElement T>
[[gnu::noinline]] VTR_FLATTEN void solve_in_strips(const TriangularProblem<T>& p) {
    const int count = p.lines.count;
    const SolveCoefficients<T, narrow> a(p, count);
    Divisor<T> diagonal[narrow];
    for (int j = 0; j < count; ++j) diagonal[j] = Divisor(a.diagonal(p, j));

    // From the left every place is a column of B, and with a leading dimension that is a power of two, more
    // than eight would drive one another out of the cache.
    const Index strip = p.lines.side == Side::right ? 32 : 8;
    with_lines(p, a.order, [&](auto line) {
        for_each_block(p.lines.length, strip, [&](Index start, Index places) {
            unroll<narrow>([&](auto j) {
                if (j >= count) return;
                for_each_vector<T, 1>(places, [&](auto at) {
                    at.index += start;
                    Vec<T> rest = at.load(line(j));
                    unroll<j>([&](int k) { rest -= a.c[k][j] * in_register(at.load(line(k))); });
                    at.store(line(j), rest / diagonal[j]);
                });
            });
        });
    });
}

// x(j) := (1 / c(j, j)) (x(j) - (c(0, j) x(0) + c(1, j) x(1) + ...))
template <int N>
[[gnu::noinline]] VTR_FLATTEN void solve_by_reciprocals(const TriangularProblem<double>& p) {
    const SolveCoefficients<double, N> a(p, N);
    Multiplier<double> reciprocals[N];
    for (int j = 0; j < N; ++j) reciprocals[j] = Multiplier(1 / a.diagonal(p, j));

    for_each_place<N>(p, a.order, [&a, &reciprocals](LineValues<double, N>& x) {
        unroll<N>([&](auto j) {
            Vec<double> sum = Vec<double>::zero();
            unroll<j>([&](int k) { sum += a.c[k][j] * x[k]; });
            x[j] = reciprocals[j] * (x[j] - sum);
        });
    });
}

// body(Constant<count>)
template <class Body>
void with_line_count(Index count, Body body) {
    with_constant<narrow, 1, 2, 3, 4, 5, 6, 7>(count, body);
}

}  // namespace

template <Element T>
void narrow_product(const TriangularProblem<T>& p) {
    with_line_count(p.lines.count, [&](auto count) {
        if (p.draws_on_earlier_lines()) {
            multiply_lines<count, Sources::earlier>(p);
        } else {
            multiply_lines<count, Sources::later>(p);
        }
    });
}

template <Element T>
void narrow_solve(const TriangularProblem<T>& p) {
    const bool from_right = p.lines.side == Side::right;
    if constexpr (std::same_as<T, double>) {
        // From the left only a leaf that holds a whole tile of 4 x 4 gives up the true quotient.
        if (from_right || (p.lines.count >= 4 && p.lines.length >= 4)) {
            with_line_count(p.lines.count, [&](auto count) { solve_by_reciprocals<count>(p); });
            return;
        }
    }
    if constexpr (is_complex<T>) {
        const bool has_long_chains = p.diag == Diag::non_unit && (from_right || p.lines.count >= 4);
        if (has_long_chains && p.lines.length > Vec<T>::lanes) {
            solve_in_strips(p);
            return;
        }
    }
    with_line_count(p.lines.count, [&](auto count) { solve_by_quotients<count>(p); });
}

#define INSTANTIATE(p, T)                                      \
    template void narrow_product(const TriangularProblem<T>&); \
    template void narrow_solve(const TriangularProblem<T>&);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::blas
