// One matrix of small integers is laid out in each kind of storage; every result is then exact.
#include "stored.hpp"

namespace vtr::test {
namespace {

// The fixture keeps no state; it repeats the tests below for the types in AllTypes. A test takes
// its operands from the loops over cases, calls a routine, and compares the result with a plain
// sum written out from the definition. As the entries are small integers, the comparison is by
// equality, with no tolerance.
template <class T>
class Level2 : public testing::Test {};
TYPED_TEST_SUITE(Level2, AllTypes);

// One choice of order and increments. The generator is held by reference, so copies of a Case draw
// from a single sequence, and const members can still advance it.
struct Case {
    Index n, incx, incy;
    Random& random;

    // The lambda ignores its arguments, so it serves for one index or two. It captures this and
    // must not outlive the Case.
    template <Element T>
    auto values() const {
        return [this](auto...) { return random.small_integer<T>(); };
    }
    // A poisoned vector holds poison<T> in all its elements. Tests ask for one where the factor in
    // front of it is zero, so that the expected result contains nothing of it.
    template <Element T>
    TestVector<T> vector(Index length, Index inc, bool poisoned = false) const {
        return {length, inc, [&](Index) { return poisoned ? poison<T> : random.small_integer<T>(); },
                size_t(length % 5)};
    }
    // The bandwidth k goes to the side named by uplo, and the other side gets zero. Only a capital
    // 'U' counts as upper; any other letter means lower.
    template <Element T>
    Stored<T> triangle(Storage storage, char uplo, Index k, auto value) const {
        return {storage, n, n, uplo == 'U' ? 0 : k, uplo == 'U' ? k : 0, value};
    }
};

// Runs body for 12 orders times 3 pairs of increments, an empty order and negative increments
// among them. The generator lives outside the loops, so the cases continue one sequence instead of
// starting over.
void for_each_case(auto body) {
    Random random;
    for (const Index n : {0, 1, 2, 3, 4, 5, 7, 8, 13, 33, 70, 135}) {
        for (const auto& [incx, incy] : {std::pair{1, 1}, {2, 1}, {-1, -3}}) {
            SCOPED_TRACE(testing::Message() << "n " << n << ", increments " << incx << " and " << incy);
            body(Case{n, incx, incy, random});
        }
    }
}

// body(case, storage, uplo, k)
void for_each_triangle(auto body) {
    // The lower triangle is named by a small letter, so letters of both kinds reach the routines.
    // Dense and packed storage pass the order as k, which leaves no element of the triangle out.
    // Bands may be wider than the matrix: k is 80 even when n is 1.
    for_each_case([&](Case c) {
        for (const char uplo : {'U', 'l'}) {
            for (const Storage storage : {Storage::dense, Storage::packed}) body(c, storage, uplo, c.n);
            for (const Index k : {0, 1, 2, 3, 6, 19, 80}) body(c, Storage::band, uplo, k);
        }
    });
}

// The pairs cover general factors, a beta of zero and an alpha of zero. The second lets a test
// poison the old result, the third the vector x.
template <Element T>
constexpr std::pair<T, T> factors[] = {
    {number<T>(2, -1), number<T>(-1, 3)}, {one<T>, zero<T>}, {zero<T>, number<T>(2)}};

// Whether y is alpha A x + beta old.
template <Element T>
testing::AssertionResult is_product(const TestVector<T>& y, T alpha, auto a, const TestVector<T>& x, T beta,
                                    const TestVector<T>& old) {
    for (Index i = 0; i < y.n; ++i) {
        // A zero factor drops its operand instead of multiplying by it, since zero times NaN is
        // NaN. With alpha 0 and beta 2, an old element of 3 must become 6 whatever A and x hold.
        Wide sum = is_zero(beta) ? 0 : widen(beta) * widen(old[i]);
        if (!is_zero(alpha))
            sum += widen(alpha) * inner_product(i, 0, x.n, a, [&](Index l, Index) { return widen(x[l]); });
        // When x is empty the call must leave y as it was, not scale it: with beta 2 an old 3
        // stays 3. Otherwise the negated equality also rejects a NaN in y.
        if (x.n == 0 ? !same_bits(y[i], old[i]) : !(y[i] == narrow<T>(sum)))
            return testing::AssertionFailure() << "element " << i << " is " << y[i] << ", not " << sum;
    }
    return testing::AssertionResult(y.gaps_intact());
}

// Checks products of a matrix of type A with vectors of type T. `call` gets op and the matrix
// first, then the arguments that dense and band routines share, in the order BLAS takes them.
template <Element T, Element A>
void check_general(Storage storage, Index kl, Index ku, auto call) {
    for_each_case([&](Case c) {
        // For n 5 the last count would repeat 11, so 2005 rows stand there instead and give one
        // long, narrow matrix.
        for (const Index m : {Index{0}, Index{1}, Index{11}, c.n == 5 ? 2005 : c.n + 6}) {
            const Stored<A> a(storage, m, c.n, kl, ku, c.values<A>());
            for (const char op : {'N', 't', 'C'}) {
                for (const auto& [alpha, beta] : factors<T>) {
                    // x has as many elements as op(A) has columns, so the two lengths change
                    // places once A is transposed.
                    const auto x = c.vector<T>(op == 'N' ? c.n : m, c.incx, is_zero(alpha));
                    const auto old = c.vector<T>(op == 'N' ? m : c.n, c.incy, is_zero(beta)), y = old;
                    call(&op, a, &alpha, a.data(), &a.ld, V(x), &beta, V(y));
                    ASSERT_TRUE(is_product(
                        y, alpha, [&](Index i, Index j) { return a(op, i, j); }, x, beta, old))
                        << op << m;
                }
            }
        }
    });
}

TYPED_TEST(Level2, GeneralProducts) {
    using T = TypeParam;
    // Puts the two dimensions between op and the shared arguments, as gemv takes them. The band
    // call further down adds the two bandwidths there as well.
    const auto dense = [](auto gemv) {
        return [=](const char* op, auto& a, auto... rest) { gemv(op, &a.m, &a.n, rest...); };
    };
    // 9999 exceeds the largest dimension, 2005, so no element of a dense matrix counts as lying
    // outside a band.
    check_general<T, T>(Storage::dense, 9999, 9999, dense(BLAS(x, gemv)));
    if constexpr (is_complex<T>)
        check_general<T, RealOf<T>>(Storage::dense, 9999, 9999,
                                    dense(pick<T>(vtr_blas_scgemv, vtr_blas_dzgemv)));
    // Unequal widths such as 7 and 2 would expose an exchange of the two sides. In the 2005 by 5
    // matrix, rows beyond 4 + kl store nothing, and there y must come out as beta times old.
    for (const auto& [kl, ku] : {std::pair{0, 0}, {1, 1}, {7, 2}, {0, 40}}) {
        check_general<T, T>(Storage::band, kl, ku, [](const char* op, auto& a, auto... rest) {
            BLAS(, gbmv)(op, &a.m, &a.n, &a.below, &a.above, rest...);
        });
    }
}

TYPED_TEST(Level2, TwoProductsInOnePass) {
    using T = TypeParam;
    // One call forms y1 from A and x1, and y2 from the conjugate transpose of A and x2. So x1 and
    // y2 have n elements, x2 and y1 have m, and both products share alpha and beta.
    for_each_case([](Case c) {
        const Index m = 11;
        const Stored<T> a(Storage::dense, m, c.n, m, c.n, c.values<T>());
        for (const auto& [alpha, beta] : factors<T>) {
            const auto x1 = c.vector<T>(c.n, c.incx), old1 = c.vector<T>(m, c.incy, is_zero(beta)), y1 = old1;
            const auto x2 = c.vector<T>(m, c.incy), old2 = c.vector<T>(c.n, c.incx, is_zero(beta)), y2 = old2;
            pick<T>(vtr_blas_sgem2vu, vtr_blas_dgem2vu, vtr_blas_cgem2vc, vtr_blas_zgem2vc)(
                &m, &c.n, &alpha, a.data(), &a.ld, V(x1), V(x2), &beta, V(y1), V(y2));
            ASSERT_TRUE(is_product(y1, alpha, a, x1, beta, old1));
            ASSERT_TRUE(
                is_product(y2, alpha, [&](Index i, Index j) { return a('C', i, j); }, x2, beta, old2));
        }
    });
}

// With NaN in the imaginary parts of the diagonal.
template <Element T>
Stored<T> self_adjoint(Case c, Storage storage, char uplo, Index k) {
    return c.triangle<T>(storage, uplo, k, [&](Index i, Index j) {
        return i == j ? number<T>(c.random.between(-3, 3), nan) : c.random.small_integer<T>();
    });
}

TYPED_TEST(Level2, SelfAdjointProducts) {
    using T = TypeParam;
    for_each_triangle([](Case c, Storage storage, char uplo, Index k) {
        const auto a = self_adjoint<T>(c, storage, uplo, k);
        // Rebuilds the full matrix from one triangle. Off the diagonal at most one of the two
        // summands is stored and the other counts as zero. On the diagonal the sum would double
        // the element, so its real part is taken alone.
        const auto whole = [&](Index i, Index j) { return i == j ? a(i, i).real() : a(i, j) + a('C', i, j); };
        for (const auto& [alpha, beta] : factors<T>) {
            const auto x = c.vector<T>(c.n, c.incx, is_zero(alpha)),
                       old = c.vector<T>(c.n, c.incy, is_zero(beta)), y = old;
            self_adjoint_product(uplo, a, alpha, x, beta, y);
            ASSERT_TRUE(is_product(y, alpha, whole, x, beta, old)) << int(storage) << uplo << k;
        }
    });
}

// Whether call(a) adds term(i, j) to every stored element and writes nothing else.
template <Element T>
bool adds(const Stored<T>& old, auto term, auto call) {
    Stored<T> a = old;
    call(a);
    bool right = true;
    a.for_each([&](Index i, Index j) {
        // The update must leave a real diagonal: a stored (2, NaN) with a term of 12 has to become
        // (14, 0).
        right &= a(i, j) == (std::isnan(old(i, j).imag()) ? old(i, j).real() : old(i, j)) + term(i, j);
        // A checked element gets its old value back, so a difference between the arrays after the
        // loop can come only from a write outside the stored elements.
        a.array.set(a.place(i, j), old.array[a.place(i, j)]);
    });
    return right && a.array == old.array;
}

TYPED_TEST(Level2, Updates) {
    using T = TypeParam;
    const T alpha = number<T>(2, -1);
    // A rank 1 update keeps the matrix self-adjoint only if its factor is real. Rank 2 allows a
    // complex one, because it adds the conjugate transpose of its own first half.
    const RealOf<T> real_alpha = 3;
    for_each_triangle([&](Case c, Storage storage, char uplo, Index k) {
        if (storage == Storage::band) return;
        const auto x = c.vector<T>(c.n, c.incx), y = c.vector<T>(c.n, c.incy);
        // factor is captured by value because this parameter is gone once outer returns, while u
        // and v refer to the caller's vectors.
        const auto outer = [](Wide factor, auto& u, auto& v) {
            return [&, factor](Index i, Index j) { return factor * widen(u[i]) * std::conj(widen(v[j])); };
        };
        const auto rank_1 = outer(real_alpha, x, x);
        const auto rank_2 = [&, half = outer(widen(alpha), x, y)](Index i, Index j) {
            return half(i, j) + std::conj(half(j, i));
        };
        const auto old = self_adjoint<T>(c, storage, uplo, k);
        if (storage == Storage::packed) {
            ASSERT_TRUE(
                adds(old, rank_1, [&](auto& a) { COMPACT(pr)(&uplo, &c.n, &real_alpha, V(x), a.data()); }));
            ASSERT_TRUE(
                adds(old, rank_2, [&](auto& a) { COMPACT(pr2)(&uplo, &c.n, &alpha, V(x), V(y), a.data()); }));
            return;
        }
        ASSERT_TRUE(
            adds(old, rank_1, [&](auto& a) { DENSE(r)(&uplo, &c.n, &real_alpha, V(x), a.data(), &a.ld); }));
        ASSERT_TRUE(
            adds(old, rank_2, [&](auto& a) { DENSE(r2)(&uplo, &c.n, &alpha, V(x), V(y), a.data(), &a.ld); }));

        // From here on the matrix is dense. None of the orders is 9, so exchanged dimensions would
        // show.
        const auto u = c.vector<T>(9, c.incx);
        const Stored<T> general(storage, u.n, c.n, u.n, c.n, c.values<T>());
        const auto with = [&](auto ger) {
            return [&, ger](auto& a) { ger(&u.n, &c.n, &alpha, V(u), V(y), a.data(), &a.ld); };
        };
        ASSERT_TRUE(adds(general, outer(widen(alpha), u, y),
                         with(pick<T>(vtr_blas_sger, vtr_blas_dger, vtr_blas_cgerc, vtr_blas_zgerc))));
        if constexpr (is_complex<T>) {
            const auto plain = [&](Index i, Index j) { return widen(alpha) * widen(u[i]) * widen(y[j]); };
            ASSERT_TRUE(adds(general, plain, with(pick<T>(vtr_blas_cgeru, vtr_blas_zgeru))));
        } else {
            // Splits the triangle into slices of 5 columns, as separate threads would take them.
            // offset counts the rows above an upper slice's diagonal block, or below a lower
            // one's. With n 13 and j 5, an upper slice covers rows 0 to 9 with offset 5, and a
            // lower one rows 5 to 12 with offset 3.
            const auto in_slices = [&](auto slice) {
                return [&, slice](auto& a) {
                    for (Index j = 0; j < c.n; j += 5) {
                        const Index n = std::min<Index>(5, c.n - j), top = uplo == 'U' ? 0 : j,
                                    offset = uplo == 'U' ? j : c.n - j - n;
                        slice(&n, x.part(top, n + offset), y.part(top, n + offset), a.data() + top + j * a.ld,
                              &a.ld, &offset);
                    }
                };
            };
            ASSERT_TRUE(adds(old, rank_1, in_slices([&](auto n, T* xs, T*, auto... rest) {
                                 pick<T>(vtr_blas_xssyr_in_thread, vtr_blas_xdsyr_in_thread)(
                                     &uplo, n, &real_alpha, xs, &x.inc, rest...);
                             })));
            ASSERT_TRUE(adds(old, rank_2, in_slices([&](auto n, T* xs, T* ys, auto... rest) {
                                 pick<T>(vtr_blas_xssyr2_in_thread, vtr_blas_xdsyr2_in_thread)(
                                     &uplo, n, &alpha, xs, &x.inc, ys, &y.inc, rest...);
                             })));
        }
    });
}

// The infinity in x would turn a column that is not skipped into NaN.
TYPED_TEST(Level2, AGeneralUpdateSkipsAZeroOfYWhereverItStands) {
    using T = TypeParam;
    const auto ger = pick<T>(vtr_blas_sger, vtr_blas_dger, vtr_blas_cgeru, vtr_blas_zgeru);
    const Index m = 5;
    const Index n = 10;
    const TestVector<T> x(m, 1, [](Index i) { return i == 0 ? number<T>(infinity) : one<T>; });
    // The zero visits all 10 columns, so it stands at each place within a group of columns. The
    // last row has x equal to one and shows that the other columns were updated: with the zero in
    // column 3, column 2 becomes 1 + 3 and column 3 stays 1.
    for (Index skipped = 0; skipped < n; ++skipped) {
        const TestVector<T> y(n, 1, [&](Index j) { return j == skipped ? zero<T> : number<T>(j + 1); });
        const TestMatrix<T> a(m, n, [](Index, Index) { return one<T>; });
        ger(&m, &n, &one<T>, V(x), V(y), a.data(), &a.ld);
        EXPECT_EQ(a(0, skipped), one<T>);
        for (Index j = 0; j < n; ++j) EXPECT_EQ(a(m - 1, j), one<T> + y[j]);
    }
}

TYPED_TEST(Level2, TriangularProductsAndTheSolvesThatUndoThem) {
    using T = TypeParam;
    for_each_triangle([](Case c, Storage storage, char uplo, Index k) {
        for (const char diag : {'n', 'U'}) {
            // A unit diagonal is stored as poison because it must not be read. Otherwise the
            // divisors must divide without rounding, since the solve is compared by equality too.
            const auto a = c.triangle<T>(storage, uplo, k, [&](Index i, Index j) {
                return i != j ? c.random.small_integer<T>() : diag == 'U' ? poison<T> : exact_divisor<T>(i);
            });
            for (const char op : {'N', 't', 'C'}) {
                SCOPED_TRACE(testing::Message() << int(storage) << uplo << op << diag << k);
                const auto whole = [&](Index i, Index j) { return i == j && diag == 'U' ? 1 : a(op, i, j); };
                const auto old = c.vector<T>(c.n, c.incx), x = old;
                triangular_product(uplo, op, diag, a, x);
                ASSERT_TRUE(is_product(x, one<T>, whole, old, zero<T>, old));
                // The solve takes the product just checked as its right side and must return old
                // exactly. An alpha of zero and a beta of one reduce the check to that.
                triangular_solve(uplo, op, diag, a, x);
                ASSERT_TRUE(is_product(x, zero<T>, whole, old, one<T>, old));

                if (storage != Storage::dense) continue;
                // The slices read their input from this contiguous copy and overwrite x, which
                // holds old again after the solve.
                const TestVector<T> copy(c.n, 1, [&](Index i) { return old[i]; });
                for (Index i = 0; i < c.n; i += 6) {
                    // upper describes op(A), not the storage. Rows of an upper op(A) need the
                    // columns from i on, those of a lower one the columns up to their own end.
                    // With n 13 and i 6, six rows take 7 columns from 6 on, or 12 from 0 on.
                    const bool upper = (uplo == 'U') == (op == 'N');
                    const Index rows = std::min<Index>(6, c.n - i), first = upper ? i : 0,
                                n = upper ? c.n - i : i + rows;
                    const T* block = a.data() + (op == 'N' ? i + first * a.ld : first + i * a.ld);
                    BLAS(x, trmv_in_thread)
                    (&uplo, &op, &diag, &n, block, &a.ld, x.part(i, rows), &x.inc, &rows,
                     copy.data() + first);
                }
                ASSERT_TRUE(is_product(x, one<T>, whole, old, zero<T>, old));
            }
        }
    });
}

TEST(Level2Specials, ProductsSkipNoZeroButUpdatesDo) {
    const Index one_element = 1, n = 2;
    // By columns, the upper triangle holds 1, infinity and 1. The first element is 1 * 1 +
    // infinity * 0, which is NaN unless the zero is skipped.
    double a[] = {1, nan, infinity, 1}, x[] = {1, 0};
    vtr_blas_xdtrmv("U", "N", "N", &n, a, &n, x, &one_element);
    EXPECT_TRUE(std::isnan(x[0]));
    // The NaN now in x[0] meets the zero in x[1]. The target stays 1 only if the update skips that
    // zero.
    vtr_blas_dger(&one_element, &one_element, a, x, &one_element, x + 1, &one_element, a + 3, &n);
    EXPECT_EQ(a[3], 1);
}

// As long as alpha is one, nothing mixes the real parts of x with the imaginary ones.
template <Element T>
void check_that_parts_stay_apart(auto gemv) {
    for (const Index n : {1, 3, 8}) {
        for (const char op : {'N', 'T'}) {
            const TestMatrix<RealOf<T>> a(n, n, [](Index, Index) { return 1; });
            const TestVector<T> x(n, 1, [](Index) { return number<T>(infinity, 1); });
            const TestVector<T> y(n, 1, [](Index) { return zero<T>; });
            // For n 3 each element must be (infinity, 3). A full complex product with alpha would
            // add 0 * infinity to the imaginary part and make it NaN.
            gemv(&op, &n, &n, &one<T>, a.data(), &a.ld, V(x), &one<T>, V(y));
            for (Index i = 0; i < n; ++i) EXPECT_EQ(y[i], number<T>(infinity, n)) << op << n;
        }
    }
}

TEST(Level2Specials, ARealMatrixKeepsThePartsOfAComplexVectorApart) {
    check_that_parts_stay_apart<Complex<float>>(vtr_blas_scgemv);
    check_that_parts_stay_apart<Complex<double>>(vtr_blas_dzgemv);
}

TEST(Level2Specials, AComplexQuotientDoesNotOverflowOnTheWay) {
    const Index n = 1;
    // The quotient is 1 / (1 + i), or 0.5 - 0.5i, but the squared modulus of the divisor would be
    // 2e400, beyond the range of double.
    Complex<double> a{1e200, 1e200}, x{1e200, 0};
    vtr_blas_ztpsv("U", "N", "N", &n, &a, &x, &n);
    EXPECT_EQ(x, (Complex<double>{0.5, -0.5}));
}

}  // namespace
}  // namespace vtr::test
