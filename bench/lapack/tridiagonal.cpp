// The tridiagonal solvers against plain loops that take one column at a time, and that use reciprocals
// wherever the library does.
#include "lapack/plain_tridiagonal.hpp"
#include "lapack/routines.hpp"
#include "support/bench.hpp"

namespace vtr::bench {
namespace {

// The right-hand sides are zero, so that they can be solved again and again; the time does not depend on
// them.
template <Element T>
struct System {
    // n and nrhs stand first because the initialisers below read them, and members are initialised
    // in the order of their declaration.
    Index n, nrhs;
    std::vector<T> dl = random_values<T>(n), d = random_values<T>(n), du = random_values<T>(n),
                   du2 = random_values<T>(n);
    std::vector<T> b = std::vector<T>(n * nrhs);
    Index info = 0;

    T* column(Index j) { return b.data() + j * n; }
};

template <Element T>
void two_ended_solve(Run& run, System<T> s) {
    run.against_loop(
        [&] {
            for (Index j = 0; j < s.nrhs; ++j)
                plain::dttrsb(s.n, s.dl.data(), s.d.data(), s.du.data(), s.column(j),
                              /*bottom_term_first=*/false);
        },
        [&] {
            LAPACK(x, dttrsb)
            ("N", &s.n, &s.nrhs, s.dl.data(), s.d.data(), s.du.data(), s.b.data(), &s.n, &s.info);
        });
}

template <Element T>
void pivoted_solve(Run& run, System<T> s) {
    std::vector<Index> ipiv(s.n);
    // The pivots count from one, as LAPACK's do: i + 1 keeps row i in place and i + 2 exchanges it
    // with the next. Where dl[0] outweighs d[0], ipiv[0] is 2, otherwise 1.
    for (Index i = 0; i < s.n; ++i) ipiv[i] = magnitude(s.dl[i]) > magnitude(s.d[i]) ? i + 2 : i + 1;
    std::vector<plain::Reciprocal<T>> reciprocals(s.n);
    // The way to divide is a parameter, so that one loop serves both branches below and the
    // compiler can inline either kind of division into it.
    const auto solve_columns = [&](auto divide) {
        for (Index j = 0; j < s.nrhs; ++j)
            plain::gtts2(s.n, s.dl.data(), divide, s.du.data(), s.du2.data(), ipiv.data(), s.column(j));
    };
    const auto loop = [&] {
        // Of the shapes in add_cases, those with 1 and 3 columns divide directly, and those with 5
        // and 32 go through the reciprocals.
        if (s.nrhs < 4) {
            solve_columns([d = s.d.data()](Index i, T x) { return quotient(x, d[i]); });
        } else {
            // The reciprocals are computed inside the timed loop, so their n divisions count,
            // spread over all the columns.
            std::ranges::transform(s.d, reciprocals.begin(), plain::reciprocal<T>);
            solve_columns(
                [r = reciprocals.data()](Index i, T x) { return plain::times_reciprocal(x, r[i]); });
        }
    };
    const Index itrans = VTR_GTTS2_PLAIN;
    run.against_loop(loop, [&] {
        LAPACK(, gtts2)
        (&itrans, &s.n, &s.nrhs, s.dl.data(), s.d.data(), s.du.data(), s.du2.data(), ipiv.data(), s.b.data(),
         &s.n);
    });
}

template <Element T>
void positive_definite_solve(Run& run, System<T> s) {
    using R = RealOf<T>;
    // The diagonal of a Hermitian matrix is real, so it is kept in R even where T is complex, and
    // s.dl serves as the off-diagonal.
    std::vector<R> diagonal(s.n, 3), reciprocals(s.n);
    const auto solve_columns = [&](auto divide) {
        for (Index j = 0; j < s.nrhs; ++j)
            plain::ptts2(/*upper=*/false, s.n, divide, s.dl.data(), s.column(j));
    };
    const auto loop = [&] {
        if (s.nrhs < 4) {
            solve_columns([d = diagonal.data()](Index i, T x) { return plain::divided_by_real(x, d[i]); });
        } else {
            // Each reciprocal is 1/3 here, but it is still computed anew in every repetition, as
            // it would be for a matrix that varies.
            std::ranges::transform(diagonal, reciprocals.begin(), [](R d) { return 1 / d; });
            solve_columns([r = reciprocals.data()](Index i, T x) { return x * r[i]; });
        }
    };
    run.against_loop(
        loop, [&] { ptts2<T>(VTR_PTTS2_LOWER, s.n, s.nrhs, diagonal.data(), s.dl.data(), s.b.data(), s.n); });
}

// The drivers factor, so each call starts from a fresh copy of the matrix. Both times include the copying.
template <Element T, class Loop, class Call>
void compare_drivers(Run& run, System<T>& s, Loop loop, Call call) {
    // The drivers work through references to this same s, so they see what is restored here. The
    // right-hand sides are not restored, as zeros are solved to zeros.
    const System<T> original = s;
    const auto on_fresh_copy = [&](auto driver) {
        // The driver is captured by copy because the parameter ends when the outer lambda returns,
        // before the wrapped one is called.
        return [&, driver] {
            s.dl = original.dl;
            s.d = original.d;
            s.du = original.du;
            driver();
        };
    };
    run.against_loop(on_fresh_copy(loop), on_fresh_copy(call));
}

template <Element T>
void two_ended_driver(Run& run, System<T> s) {
    // The factorization has to come first: it overwrites dl, d and du with the factors that every
    // solve below then reads.
    const auto loop = [&] {
        plain::dttrfb(s.n, s.dl.data(), s.d.data(), s.du.data());
        for (Index j = 0; j < s.nrhs; ++j)
            plain::dttrsb(s.n, s.dl.data(), s.d.data(), s.du.data(), s.column(j),
                          /*bottom_term_first=*/false);
    };
    compare_drivers(run, s, loop, [&] {
        LAPACK(, dtsvb)(&s.n, &s.nrhs, s.dl.data(), s.d.data(), s.du.data(), s.b.data(), &s.n, &s.info);
    });
}

template <RealElement T>
void pivoting_driver(Run& run, System<T> s) {
    compare_drivers(
        run, s, [&] { plain::gtsv<T>(s.n, s.nrhs, s.dl.data(), s.d.data(), s.du.data(), {s.b.data(), s.n}); },
        [&] {
            REAL_LAPACK(gtsv_small)
            (&s.n, &s.nrhs, s.dl.data(), s.d.data(), s.du.data(), s.b.data(), &s.n, &s.info);
        });
}

template <Element T>
void add_cases(const std::string& name, void (*measure)(Run&, System<T>)) {
    // These cover long columns with many and with few right-hand sides, on both sides of the
    // switch to reciprocals at four columns, and one system so small that the overhead of a call
    // shows.
    for (const auto& shape : {std::pair<Index, Index>{250, 32}, {512, 32}, {250, 3}, {250, 1}, {7, 5}}) {
        // Captured by copy, since shape refers to a list that ends with the loop while the case
        // may run later.
        add("lapack/" + letter<T> + name + "/" + std::to_string(shape.first) + "x" +
                std::to_string(shape.second),
            [=](Run& run) { measure(run, {.n = shape.first, .nrhs = shape.second}); });
    }
}

const Suite suite([] {
    for_each_type([]<class T>(T) {
        add_cases<T>("dttrsb", two_ended_solve);
        add_cases<T>("dtsvb", two_ended_driver);
        add_cases<T>("gtts2", pivoted_solve);
        add_cases<T>("ptts2", positive_definite_solve);
        if constexpr (!is_complex<T>) add_cases<T>("gtsv_small", pivoting_driver);
    });
});

}  // namespace
}  // namespace vtr::bench
