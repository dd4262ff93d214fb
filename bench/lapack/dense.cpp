// Rotations, reflectors, small factorizations and panel kernels against their plain loops.
#include "lapack/plain_loops.hpp"
#include "lapack/routines.hpp"
#include "support/bench.hpp"

namespace vtr::bench {
namespace {

using std::to_string;

// Rotations and reflectors keep lengths, so their matrices can be used again and again.
template <Element T>
void add_rotation_sequences(Index m, Index n) {
    // The index arrives as a type, so each of the six sequences can be a compile-time constant
    // that picks its routine.
    unroll<6>([=](auto which) {
        static constexpr RotationSequence<T> sequence = rotation_sequences<T>[which];
        // The braces make a string of three characters: l for the left side, then plane and
        // direction.
        const std::string ending{'l', sequence.plane, sequence.direction};
        add("lapack/" + letter<T> + "lasr_" + ending + "/" + to_string(m) + "x" + to_string(n),
            [=](Run& run) {
                // As 0.6 and 0.8 have squares that sum to 1, each pair is a true rotation. The
                // rotations act on rows, so m of them are enough.
                const std::vector<RealOf<T>> c(m, 0.6), s(m, 0.8);
                auto a = random_values<T>(m * n);
                // Loop and routine work on the same matrix, one after the other, and neither needs
                // a fresh copy.
                run.against_loop(
                    [&] {
                        plain::lasr<T>(sequence.plane, sequence.direction, m, n, c.data(), s.data(),
                                       {a.data(), m});
                    },
                    [&] { sequence.routine(&m, &n, c.data(), s.data(), a.data(), &m); });
            });
    });
}

// On a matrix larger than the cache.
void add_backward_sequence(Index m, Index n) {
    // With 100 rows and 100'000 columns the matrix takes 80 MB. The forward sequence over the same
    // memory is the unit, so the figure shows what the direction alone costs.
    add("lapack/dlasr_lvb/" + to_string(m) + "x" + to_string(n), [=](Run& run) {
        const std::vector<double> c(m, 0.6), s(m, 0.8);
        auto a = random_values<double>(m * n);
        run.in_units_of(
            "forward", [&] { vtr_lapack_ps_dlasr_lvf(&m, &n, c.data(), s.data(), a.data(), &m); },
            [&] { vtr_lapack_ps_dlasr_lvb(&m, &n, c.data(), s.data(), a.data(), &m); });
    });
}

// With c = 0 and s = 1 each rotation swaps a pair and changes one sign, so the values keep their
// size through any number of calls.
template <Element T>
void add_vector_operations(Index n) {
    for (const Index inc : {1, 3}) {
        add("lapack/" + letter<T> + "lartv/" + to_string(n) + "/inc" + to_string(inc), [=](Run& run) {
            // The coefficients are spaced like the vectors; n * inc elements cover the last one at
            // (n - 1) * inc.
            const std::vector<RealOf<T>> c(n * inc, 0);
            const std::vector<T> s(n * inc, one<T>);
            auto x = random_values<T>(n * inc), y = random_values<T>(n * inc);
            run.against_loop([&] { plain::lartv(n, x.data(), inc, y.data(), inc, c.data(), s.data(), inc); },
                             [&] {
                                 LAPACK(, lartv)
                                 (&n, x.data(), &inc, y.data(), &inc, c.data(), s.data(), &inc);
                             });
        });
    }
    add("lapack/" + letter<T> + "rot3/" + to_string(n), [=](Run& run) {
        auto a = random_values<T>(3 * n);
        // Three vectors of n values lie one after another in a single block, which the loop sees
        // as a matrix with leading dimension n.
        T* const x = a.data();
        const std::vector<T> w = {one<T>, zero<T>};
        run.against_loop([&] { plain::rot<3, T>(n, {x, n}, w[0], w.data()); },
                         [&] {
                             LAPACK(, rot3)
                             (&n, x, nullptr, x + n, nullptr, x + 2 * n, nullptr, &w[0], &w[0], &w[1]);
                         });
    });
}

// The order is the length of the reflector, lines the number of rows or columns that it is applied
// to. From the left it matches the rows of the matrix, from the right the columns.
template <Element T, bool FromLeft>
void add_reflector(Index order, Index lines) {
    const char* const side = FromLeft ? "L" : "R";
    add("lapack/" + letter<T> + "larfx/" + side + "/" + to_string(order) + "x" + to_string(lines),
        [=](Run& run) {
            const Index m = FromLeft ? order : lines, n = FromLeft ? lines : order;
            const std::vector<T> v(order, one<T>);
            // The vector of ones has a squared length equal to the order, so tau times that is 2,
            // which makes an exact reflection: order 8 gives tau = 0.25. Applied twice it restores
            // the matrix, apart from rounding.
            const T tau = from_real<T>(2.0 / order);
            // A work area of order + lines elements is long enough for either side.
            auto c = random_values<T>(m * n), work = random_values<T>(order + lines);
            run.against_loop(
                [&] { plain::larfx<FromLeft, T>(order, lines, v.data(), tau, {c.data(), m}, work.data()); },
                [&] { larfx<T>(side, &m, &n, v.data(), &tau, c.data(), &m, work.data()); });
        });
}

// loop(a, pivots) and call(a, pivots) factor a fresh copy of a random matrix with `shift` added to its
// diagonal. Both times include the copying.
template <Element T, class Loop, class Call>
void add_factorization(const std::string& name, Index n, double shift, Loop loop, Call call) {
    add("lapack/" + letter<T> + name + "/" + to_string(n), [=](Run& run) {
        auto original = random_values<T>(n * n), a = original;
        // The shift goes into the original alone; a is overwritten from it before each
        // factorization. Columns lie one after another, so i + i * n is the diagonal.
        for (Index i = 0; i < n; ++i) original[i + i * n] += from_real<T>(shift);
        // Twice n integers give room for row and column pivots, or for n pivots and a status
        // behind them.
        std::vector<Index> pivots(2 * n);
        const auto on_fresh_copy = [&](auto factor) {
            // The inner lambda outlives the parameter factor, so it takes that by value; matrix
            // and pivots live as long as the run and are taken by reference.
            return [&, factor] {
                // A factorization overwrites its matrix, and without the copy the next call would
                // factor the factors.
                std::ranges::copy(original, a.begin());
                factor(a.data(), pivots.data());
            };
        };
        run.against_loop(on_fresh_copy(loop), on_fresh_copy(call));
    });
}

template <Element T, bool Upper>
void add_symmetric_factorizations(Index n) {
    const std::string ending = Upper ? "_u" : "_l";
    // Adding 2 n to the diagonal makes it outweigh its row as long as the random values are at
    // most one in size, and so the matrix is positive definite. The plain loop needs no integers,
    // while the routine puts its status in the first one.
    add_factorization<T>(
        "potrf" + ending, n, 2 * n, [=](T* a, Index*) { plain::potrf<Upper, T>(n, {a, n}); },
        [=](T* a, Index* info) { potrf<T>(Upper)(nullptr, &n, a, &n, info); });
    // The shift is 0 here, because pivoting copes with an indefinite matrix. The status goes to
    // position n, just behind the n pivots.
    if constexpr (!is_complex<T>) {
        add_factorization<T>(
            "sytrf" + ending, n, 0, [=](T* a, Index* ipiv) { plain::sytrf<Upper, T>(n, {a, n}, ipiv); },
            [=](T* a, Index* ipiv) { sytrf<T>(Upper)(nullptr, &n, a, &n, ipiv, ipiv + n); });
    }
}

// Rows and columns are both exchanged, so the two halves of the integers hold one set of pivots
// each. No shift is needed, since the search for the largest element finds the pivot.
template <Element T>
void add_complete_pivoting(Index n) {
    add_factorization<T>(
        "getc2", n, 0, [=](T* a, Index* ipiv) { plain::getc2<T>(n, {a, n}, ipiv, ipiv + n); },
        [=](T* a, Index* ipiv) {
            // Both halves are taken by pivots, so the status needs a variable of its own.
            Index info;
            LAPACK(, getc2)(&n, a, &n, ipiv, ipiv + n, &info);
        });
}

void add_packed_update(Index n) {
    using T = Complex<float>;
    add("lapack/cspr/" + to_string(n), [=](Run& run) {
        const Index inc = 1;
        // One triangle is stored column by column without gaps: 28 elements for n = 7.
        auto x = random_values<T>(n), ap = random_values<T>(n * (n + 1) / 2);
        run.against_loop([&] { plain::spr(/*upper=*/true, n, x[0], x.data(), 1, ap.data()); },
                         [&] { vtr_lapack_ps_cspr("U", &n, x.data(), x.data(), &inc, ap.data()); });
    });
}

// The cases hold on to the pointer uplo until they run, so it must point to something that lasts,
// such as a string literal.
template <Element T>
void add_panel_kernels(const char* uplo, Index n, Index nb) {
    const plain::Panel panel{*uplo == 'U', n, nb};
    const std::string prefix = "lapack/" + letter<T> + (is_complex<T> ? "he" : "sy");
    const std::string shape = std::string("/") + uplo + "/" + to_string(n) + "x" + to_string(nb);

    add(prefix + "mv_nb" + shape, [=](Run& run) {
        // The factor of the product is x[0] and that of y is one, so each call adds to y and
        // leaves the matrix and x as they are.
        auto a = random_values<T>(n * n), x = random_values<T>(n), y = x;
        run.against_loop([&] { plain::symv_nb<T>(panel, x[0], {a.data(), n}, x.data(), y.data()); },
                         [&] {
                             PANEL(mv_nb)
                             (uplo, &n, &nb, &x[0], a.data(), &n, x.data(), nullptr, &one<T>, y.data(),
                              nullptr);
                         });
    });
    add(prefix + "r2_nb" + shape, [=](Run& run) {
        // The update is added to the same matrix in each call, with no copying in the timed part.
        auto a = random_values<T>(n * n), x = random_values<T>(n), y = random_values<T>(n);
        run.against_loop([&] { plain::syr2_nb<T>(panel, x[0], x.data(), y.data(), {a.data(), n}); },
                         [&] {
                             PANEL(r2_nb)
                             (uplo, &n, &nb, &x[0], x.data(), nullptr, y.data(), nullptr, a.data(), &n);
                         });
    });
    add(prefix + "r2k_nb" + shape, [=](Run& run) {
        // The inner dimension equals the width of the panel, so a and b are n by nb.
        const Index k = nb;
        auto c = random_values<T>(n * n), a = random_values<T>(n * k), b = random_values<T>(n * k);
        const auto call = [&] {
            PANEL(r2k_nb)
            (uplo, nullptr, &n, &k, &nb, nullptr, a.data(), &n, b.data(), &n, nullptr, c.data(), &n);
        };
        // A wide panel should come near the speed of the processor, so it is held against the
        // peak; a narrow one has a plain loop as its rival.
        if (nb >= 32) {
            // Counts the panel without the triangle that is cut off: 500 by 32 gives 16000 - 496 =
            // 15504 elements. Each receives 2 k = 64 terms, k from either product.
            const Index elements = n * nb - nb * (nb - 1) / 2;
            run.against(peak<T>(), 2 * k * elements * flops_per_term<T>, call);
        } else {
            run.against_loop(
                [&] { plain::syr2k_nb<T>(panel, k, {a.data(), n}, {b.data(), n}, {c.data(), n}); }, call);
        }
    });
}

const Suite suite([] {
    for_each_type([]<class T>(T) {
        // A matrix of ordinary size, then one with few rows, then a single column, where nothing
        // can be shared between columns.
        add_rotation_sequences<T>(100, 96);
        add_rotation_sequences<T>(5, 7);
        add_rotation_sequences<T>(100, 1);
        for (const Index n : {7, 500}) add_vector_operations<T>(n);
        for (const Index n : {4, 9, 32, 64}) {
            add_complete_pivoting<T>(n);
            add_symmetric_factorizations<T, false>(n);
            add_symmetric_factorizations<T, true>(n);
        }
        for (const char* uplo : {"L", "U"}) {
            add_panel_kernels<T>(uplo, 500, 32);
            add_panel_kernels<T>(uplo, 13, 7);
        }
        // With 512 rows, columns of doubles start 4096 bytes apart, so elements of one row compete
        // for the same places in the cache. The 500 rows above avoid that.
        add_panel_kernels<T>("L", 512, 32);
    });
    add_backward_sequence(100, 100'000);
    // The short orders leave little work for each line, and 3 by 5 is so small that the cost of
    // the call itself counts.
    for (const auto& [order, lines] : {std::pair{2, 200}, {3, 200}, {8, 200}, {12, 200}, {3, 5}}) {
        add_reflector<double, true>(order, lines);
        add_reflector<double, false>(order, lines);
        add_reflector<Complex<float>, true>(order, lines);
        add_reflector<Complex<float>, false>(order, lines);
    }
    for (const Index n : {7, 64}) add_packed_update(n);
});

}  // namespace
}  // namespace vtr::bench
