/*
 * Tests the tridiagonal solvers in two ways: bit for bit against the scalar loops in vtr::plain,
 * and by the residual of the solution against an untouched system. A System holds three diagonals
 * and right-hand sides as twins. The library works on one of each pair, the plain loop on the
 * other, and both must go through the same steps before expect_agreement. Because the random
 * numbers depend only on the sizes, a second System with the same arguments has the original
 * values, which the residual checks rely on.
 */
#include <optional>

#include "lapack/operands.hpp"
#include "lapack/plain_tridiagonal.hpp"
#include "support/environment.hpp"

namespace vtr::test {
namespace {

template <class T>
class Tridiagonal : public testing::Test {};
TYPED_TEST_SUITE(Tridiagonal, AllTypes);

template <class T>
class RealTridiagonal : public testing::Test {};
TYPED_TEST_SUITE(RealTridiagonal, RealTypes);

constexpr Index orders[] = {1, 2, 3, 4, 5, 6, 9, 14};
// The counts fall on both sides of 4 and of multiples of 8, where the expected rounding changes.
constexpr Index column_counts[] = {0, 1, 2, 3, 4, 7, 8, 11, 13, 17};

// A random system A X = B. With a shift of 5 the diagonal dominates; with 0 half of the steps exchange rows.
template <Element T>
struct System {
    Index n, nrhs;
    // Declared ahead of the twins because members are initialized in this order and draw from it.
    // The seed depends on the sizes alone, so equal arguments give equal systems.
    Random random;
    Twins<T> dl, d, du, b;

    System(Index order, Index columns, double shift)
        : n(order),
          nrhs(columns),
          random(100 * order + columns),
          dl(n - 1, random),
          d(n, 1, [&](Index, Index) { return random.value<T>() + number<T>(shift); }),
          du(n - 1, random),
          b(n, nrhs, random) {}

    testing::Message name() const { return testing::Message() << "n = " << n << ", nrhs = " << nrhs; }
    T* column_of_copy(Index j) { return &b.array()(0, j); }

    void expect_agreement() const {
        EXPECT_TRUE(dl.agree());
        EXPECT_TRUE(d.agree());
        EXPECT_TRUE(du.agree());
        EXPECT_TRUE(b.agree());
    }

    // Checks the residual of op(A) X = B, for a system that nothing has been done to.
    void expect_solution(char op, const Twins<T>& x) const {
        // A transposed system swaps the two outer diagonals, and 'C' conjugates every element as
        // well.
        const auto element = [&](T value) { return widen(conj_if(op == 'C', value)); };
        const Twins<T>& below = op == 'N' ? dl : du;
        const Twins<T>& above = op == 'N' ? du : dl;
        for (Index j = 0; j < nrhs; ++j) {
            // The bound grows with the largest element of the solution column, but never falls
            // below that for 1.
            long double size = 1;
            for (Index i = 0; i < n; ++i) size = std::max(size, std::abs(widen(x(i, j))));
            for (Index i = 0; i < n; ++i) {
                Wide product = element(d(i)) * widen(x(i, j));
                if (i > 0) product += element(below(i - 1)) * widen(x(i - 1, j));
                if (i < n - 1) product += element(above(i)) * widen(x(i + 1, j));
                ASSERT_TRUE(is_close(b(i, j), product, 40 * size));
            }
        }
    }

    Index dttrfb() {
        // No routine is expected to return -1, so a forgotten write to info is noticed.
        Index info = -1;
        LAPACK(, dttrfb)(&n, dl.data(), d.data(), du.data(), &info);
        return info;
    }
    Index dtsvb() {
        Index info = -1;
        // With one column the leading dimension is null, which checks that it isn't read.
        LAPACK(, dtsvb)
        (&n, &nrhs, dl.data(), d.data(), du.data(), b.data(), nrhs == 1 ? nullptr : b.ld(), &info);
        return info;
    }
    Index plain_dttrfb(T* column = nullptr) {
        return plain::dttrfb(n, dl.copy(), d.copy(), du.copy(), column);
    }

    void plain_dttrsb(char op) {
        for (Index j = 0; j < nrhs; ++j) {
            if (op == 'N') {
                // Follows the order in which the library subtracts at the meeting row. For even n
                // and nrhs = 11 the remainder is 3, and columns 8, 9 and 10 take the bottom term
                // first. With nrhs = 13 the remainder is 5 and no column does.
                const bool bottom_first = n % 2 == 0 && nrhs % 8 <= 3 && j >= nrhs - nrhs % 8;
                plain::dttrsb(n, dl.copy(), d.copy(), du.copy(), column_of_copy(j), bottom_first);
            } else if (op == 'T') {
                plain::dttrsb_transposed<false>(n, dl.copy(), d.copy(), du.copy(), column_of_copy(j));
            } else {
                plain::dttrsb_transposed<true>(n, dl.copy(), d.copy(), du.copy(), column_of_copy(j));
            }
        }
    }
};

// body(system, the same system untouched) for all sizes.
template <Element T, class Body>
void for_each_system(double shift, Body body) {
    for (const Index n : orders) {
        for (const Index nrhs : column_counts) {
            System<T> system(n, nrhs, shift);
            SCOPED_TRACE(system.name());
            body(system, System<T>(n, nrhs, shift));
            // Stops at the first size that fails, which keeps one fault from being reported for
            // all larger sizes.
            if (testing::Test::HasFailure()) return;
        }
    }
}

TYPED_TEST(Tridiagonal, TwoEndedFactorsSolveEveryTransposition) {
    using T = TypeParam;
    for (const char* trans : {"N", "t", "C"}) {
        SCOPED_TRACE(trans);
        const char op = upper_case(*trans);
        for_each_system<T>(5, [&](System<T>& s, const System<T>& original) {
            EXPECT_EQ(s.dttrfb(), 0);
            Index info = -1;
            // The transposed solves take the outer diagonals in the opposite order, with du first.
            const T* const first = op == 'N' ? s.dl.data() : s.du.data();
            const T* const second = op == 'N' ? s.du.data() : s.dl.data();
            LAPACK(x, dttrsb)(trans, &s.n, &s.nrhs, first, s.d.data(), second, s.b.data(), s.b.ld(), &info);
            EXPECT_EQ(info, 0);

            s.plain_dttrfb();
            s.plain_dttrsb(op);
            s.expect_agreement();
            original.expect_solution(op, s.b);
        });
    }
}

TYPED_TEST(Tridiagonal, TwoEndedDriverEqualsFactorizationAndSolve) {
    using T = TypeParam;
    for_each_system<T>(5, [](System<T>& s, const System<T>&) {
        EXPECT_EQ(s.dtsvb(), 0);
        // Without right-hand sides the driver leaves the diagonals alone, so the copies must not
        // be factored either.
        if (s.nrhs > 0) s.plain_dttrfb();
        s.plain_dttrsb('N');
        s.expect_agreement();
    });
}

TYPED_TEST(Tridiagonal, TwoEndedEliminationStopsAtABadPivotInAnyRow) {
    using T = TypeParam;
    for (const Index n : {1, 2, 5, 6}) {
        for (Index row = 0; row < n; ++row) {
            // The complex pivot is NaN in its imaginary part only, which a test of the real part
            // would miss.
            for (const T pivot : {zero<T>, is_complex<T> ? number<T>(1, nan) : poison<T>}) {
                for (const Index nrhs : {0, 1, 2}) {
                    System<T> s(n, nrhs, 5);
                    SCOPED_TRACE(s.name() << ", row " << row);
                    s.d.set(row, 0, pivot);
                    if (row > 0) s.du.set(row - 1, 0, zero<T>);  // so that no update changes the pivot
                    if (row < n - 1) s.du.set(row, 0, zero<T>);

                    EXPECT_EQ(nrhs == 0 ? s.dttrfb() : s.dtsvb(), row + 1);
                    // With one column the driver sweeps b while it factors, so b is already
                    // changed when it stops. With two columns B must still be untouched, and the
                    // plain loop gets none.
                    s.plain_dttrfb(nrhs == 1 ? s.b.copy() : nullptr);
                    s.expect_agreement();
                }
            }
        }
    }
}

TYPED_TEST(Tridiagonal, EmptySystemsAndUnknownLettersTouchNothing) {
    using T = TypeParam;
    const Index none = 0, three = 3;
    // An unknown letter is expected to report 0 too. The last two routines called here have no
    // info argument.
    Index infos[] = {-1, -1, -1, -1, -1};
    LAPACK(, dttrfb)(&none, nullptr, nullptr, nullptr, &infos[0]);
    LAPACK(x, dttrsb)("N", &none, &three, nullptr, nullptr, nullptr, nullptr, &three, &infos[1]);
    LAPACK(x, dttrsb)("X", &three, &three, nullptr, nullptr, nullptr, nullptr, &three, &infos[2]);
    LAPACK(, dtsvb)(&none, &three, nullptr, nullptr, nullptr, nullptr, &three, &infos[3]);
    REAL_LAPACK(gtsv_small)(&none, &three, nullptr, nullptr, nullptr, nullptr, &three, &infos[4]);
    LAPACK(, gtts2)(&none, &none, &three, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &three);
    ptts2<T>(0, 0, 3, nullptr, nullptr, nullptr, 3);
    for (const Index info : infos) EXPECT_EQ(info, 0);
}

// Solves with partial pivoting in the library and in the plain loop. Both must return the same
// info and leave the same bits in all arrays, also when they stop at a zero pivot. Returns the
// library's info.
template <RealElement T>
Index solve_with_pivoting_both_ways(System<T>& s) {
    Index info = -1;
    REAL_LAPACK(gtsv_small)(&s.n, &s.nrhs, s.dl.data(), s.d.data(), s.du.data(), s.b.data(), s.b.ld(), &info);
    EXPECT_EQ(info, plain::gtsv(s.n, s.nrhs, s.dl.copy(), s.d.copy(), s.du.copy(), s.b.array()));
    s.expect_agreement();
    return info;
}

TYPED_TEST(RealTridiagonal, PivotingSolves) {
    using T = TypeParam;
    for_each_system<T>(0, [](System<T>& s, const System<T>& original) {
        EXPECT_EQ(solve_with_pivoting_both_ways(s), 0);
        original.expect_solution('N', s.b);
    });
}

TYPED_TEST(RealTridiagonal, PivotingGoesThroughLongSystemsOrStopsAtTheirZeroColumn) {
    using T = TypeParam;
    for (const Index n : {129, 130, 300}) {
        System<T> s(n, 3, 0);
        EXPECT_EQ(solve_with_pivoting_both_ways(s), 0);
    }
    // The three zeros below make up column j of the matrix. No row operation can fill a zero
    // column, so elimination must stop there and report j + 1, for example 128 for j = 127.
    for (const Index j : {127, 128, 200}) {
        System<T> s(300, 3, 0);
        s.du.set(j - 1, 0, 0);
        s.d.set(j, 0, 0);
        s.dl.set(j, 0, 0);
        EXPECT_EQ(solve_with_pivoting_both_ways(s), j + 1);
    }
}

TYPED_TEST(RealTridiagonal, PivotingMeetsTiesZerosAndNan) {
    using T = TypeParam;
    Random random;
    int singular = 0;
    for (int trial = 0; trial < 200; ++trial) {
        System<T> s(6, 2, 0);
        // Small integers make equal magnitudes and exact zeros frequent, which random fractions
        // would hardly ever give.
        for (Twins<T>* diagonal : {&s.dl, &s.d, &s.du}) {
            for (Index i = 0; i < diagonal->matrix().rows; ++i)
                diagonal->set(i, 0, random.small_integer<T>(1));
        }
        if (trial % 20 == 0) s.d.set(2, 0, poison<T>);
        singular += solve_with_pivoting_both_ways(s) != 0;
    }
    // Shows that the trials do reach the early exit. Only 10 of the 200 contain a NaN, so more
    // than 10 of the singular ones are singular without it.
    EXPECT_GT(singular, 20);
}

// Factors the system with the plain loop, and solves it with the library and with the plain loop.
template <Element T>
void solve_with_pivoted_factors_both_ways(System<T>& s, Index itrans, bool has_memory) {
    const Index n = s.n;
    std::vector<T> multipliers(n);
    TwinPivots pivots(n - 1);
    // Works on the copies in `s` with no right-hand sides, so both twins of b still hold the
    // original B for the solves.
    plain::gtsv(n, 0, s.dl.copy(), s.d.copy(), s.du.copy(), s.b.array(), multipliers.data(),
                pivots.copy.data());
    for (Index i = 0; i < n - 1; ++i) {
        const bool is_exchange = pivots.copy[i] != i + 1;
        // The library gets -5 for exchanges at even i, while the plain loop keeps the real index.
        pivots.given.set(i,
                         is_exchange && i % 2 == 0 ? -5 : pivots.copy[i]);  // any other value means the same
    }
    const auto twins_of = [](Index size, const T* values) {
        return Twins<T>(size, 1, [=](Index i, Index) { return values[i]; });
    };
    Twins<T> dl = twins_of(n - 1, multipliers.data()), d = twins_of(n, s.d.copy());
    // plain::gtsv left the second superdiagonal in dl, which is why du2 is taken from there.
    Twins<T> du = twins_of(n - 1, s.du.copy()), du2 = twins_of(n - 2, s.dl.copy());

    std::optional<ShortOfMemory> shortage;
    // Starts after the operands have been allocated and lasts until the function returns, so the
    // library call runs under it.
    if (!has_memory) shortage.emplace();
    LAPACK(, gtts2)
    (&itrans, &n, &s.nrhs, dl.data(), d.data(), du.data(), du2.data(), pivots.given.data(), s.b.data(),
     s.b.ld());

    // Every code but the two named ones means the conjugate transpose, which the caller tries with
    // -7.
    const bool conjugate = itrans != VTR_GTTS2_PLAIN && itrans != VTR_GTTS2_TRANSPOSED;
    const auto divide = [&](Index i, T x) {
        const T divisor = conj_if(conjugate, d(i));
        // From four columns on the library multiplies by reciprocals if it has memory for them.
        // Otherwise it divides, and the last bits differ.
        return s.nrhs >= 4 && has_memory ? plain::times_reciprocal(x, plain::reciprocal(divisor))
                                         : quotient(x, divisor);
    };
    for (Index j = 0; j < s.nrhs; ++j) {
        if (itrans == VTR_GTTS2_PLAIN) {
            plain::gtts2(n, dl.copy(), divide, du.copy(), du2.copy(), pivots.copy.data(),
                         s.column_of_copy(j));
        } else {
            plain::gtts2_transposed(conjugate, n, dl.copy(), divide, du.copy(), du2.copy(),
                                    pivots.copy.data(), s.column_of_copy(j));
        }
    }
}

TYPED_TEST(Tridiagonal, PivotedFactorsSolveWithAndWithoutMemory) {
    using T = TypeParam;
    const std::pair<Index, char> codes[] = {{0, 'N'}, {1, 'T'}, {2, 'C'}, {-7, 'C'}};
    for (const auto& code : codes) {
        for (const bool has_memory : {true, false}) {
            SCOPED_TRACE(testing::Message() << "itrans " << code.first << ", memory " << has_memory);
            for_each_system<T>(0, [&](System<T>& s, const System<T>& original) {
                solve_with_pivoted_factors_both_ways(s, code.first, has_memory);
                // Only b can be compared. The other copies in the system were overwritten by the
                // factorization, and the library never saw their twins.
                EXPECT_TRUE(s.b.agree());
                original.expect_solution(code.second, s.b);
            });
        }
    }
}

TYPED_TEST(Tridiagonal, PositiveDefiniteFactorsSolveWithAndWithoutMemory) {
    using T = TypeParam;
    using R = RealOf<T>;
    for (const Index iuplo : {0, 1, 2}) {
        for (const bool has_memory : {true, false}) {
            SCOPED_TRACE(testing::Message() << "iuplo " << iuplo << ", memory " << has_memory);
            for_each_system<T>(0, [&](System<T>& s, const System<T>&) {
                // Any code other than VTR_PTTS2_UPPER selects the lower form, as iuplo = 2 shows.
                const bool upper = iuplo == VTR_PTTS2_UPPER;
                Twins<R> d(s.n, 1, [&](Index, Index) { return 2 + s.random.template value<R>(); });
                Twins<T>& e = s.dl;

                std::optional<ShortOfMemory> shortage;
                if (!has_memory) shortage.emplace();
                ptts2<T>(iuplo, s.n, s.nrhs, d.data(), e.data(), s.b.data(), *s.b.ld());

                // A single row is always multiplied by the reciprocal of its pivot. Longer systems
                // are only if there are four columns or more and memory for the reciprocals.
                const bool multiplies = s.n == 1 || (s.nrhs >= 4 && has_memory);
                const auto divide = [&](Index i, T x) {
                    return multiplies ? x * (1 / d(i)) : plain::divided_by_real(x, d(i));
                };
                for (Index j = 0; j < s.nrhs; ++j)
                    plain::ptts2(upper, s.n, divide, e.copy(), s.column_of_copy(j));
                EXPECT_TRUE(s.b.agree());

                // Has the same sizes as `s` and so the same B as before the solve. Its diagonals
                // are replaced by the product of the factors, and the residual is then checked
                // against that.
                System<T> product(s.n, s.nrhs, 0);
                product.d.set(0, 0, from_real<T>(d(0)));
                for (Index i = 0; i < s.n - 1; ++i) {
                    const T below = conj_if(upper, e(i)) * d(i);
                    product.dl.set(i, 0, below);
                    product.du.set(i, 0, conj(below));
                    // Each row adds the share of the one before it: with d = 2, 3 and e = 0.5 the
                    // second diagonal element is 3 + 0.25 * 2 = 3.5.
                    product.d.set(i + 1, 0, from_real<T>(d(i + 1)) + e(i) * conj(e(i)) * d(i));
                }
                product.expect_solution('N', s.b);
            });
        }
    }
}

}  // namespace
}  // namespace vtr::test
