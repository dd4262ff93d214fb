/*
 * Runs the library's plane rotations and elementary reflectors against the scalar loops in
 * vtr::plain. The tests fill twin operands with the same random values, give data() to the library
 * and copy() or array() to the plain loop, and then ask agree() for a comparison. Large reflectors
 * are held to an error bound instead. Other tests pass null pointers where a routine has nothing
 * to do, so that a stray access would show.
 */
#include "lapack/operands.hpp"

namespace vtr::test {
namespace {

template <class T>
class Rotation : public testing::Test {};
TYPED_TEST_SUITE(Rotation, AllTypes);

TYPED_TEST(Rotation, SequencesMatchThePlainLoop) {
    using T = TypeParam;
    Random random;
    for (const auto& [plane, direction, lasr] : rotation_sequences<T>) {
        for (const Index m : {-1, 0, 1, 2, 3, 7}) {
            for (const Index n : {-1, 0, 1, 2, 3, 4, 7, 8, 15, 21}) {
                Twins<RealOf<T>> c(m - 1, random), s(m - 1, random);
                Twins<T> a(m, n, random);
                lasr(&m, &n, c.data(), s.data(), a.data(), a.ld());
                plain::lasr(plane, direction, m, n, c.copy(), s.copy(), a.array());
                ASSERT_TRUE(a.agree()) << plane << direction << ", " << m << " x " << n;
            }
        }
    }
}

// Rotations with c = 1 and s = 0 still have to be computed. The step with k = 0 forms 0 * infinity
// and puts a NaN into its lower row, which is row 2 for the bottom plane and row 1 for the
// variable one. A shortcut for identities would leave 3 and 2 there.
TEST(RotationSequence, SkipsNoIdentity) {
    const Index m = 3, n = 1;
    const double c[] = {1, 1}, s[] = {0, 0};
    double bottom[] = {infinity, 2, 3}, variable[] = {infinity, 2, 3};
    vtr_lapack_ps_dlasr_lbb(&m, &n, c, s, bottom, &m);
    vtr_lapack_ps_dlasr_lvb(&m, &n, c, s, variable, &m);
    EXPECT_TRUE(bottom[0] == infinity && bottom[1] == 2 && is_nan(bottom[2]));
    EXPECT_TRUE(variable[0] == infinity && is_nan(variable[1]) && variable[2] == 3);
}

TYPED_TEST(Rotation, PairsMatchThePlainLoopForAllIncrements) {
    using T = TypeParam;
    const std::array<Index, 3> increments[] = {{1, 1, 1}, {2, 1, 1}, {1, 1, 3}, {-1, -1, -1}, {-3, 2, -1},
                                               {0, 1, 1}, {1, 0, 1}, {1, 1, 0}, {0, 0, 0}};
    Random random;
    for (const auto& [incx, incy, incc] : increments) {
        for (const Index n : {1, 2, 3, 4, 5, 13}) {
            const auto extent = [&](Index inc) { return (n - 1) * std::abs(inc) + 1; };
            // With a negative increment the first element lies at the far end: n = 4 and inc = -3
            // need 10 elements and start at 9, then go to 6, 3 and 0. An increment of 0 needs one
            // element.
            const auto start = [&](Index inc) { return inc < 0 ? extent(inc) - 1 : 0; };
            Twins<T> x(extent(incx), random), y(extent(incy), random), s(extent(incc), random);
            Twins<RealOf<T>> c(extent(incc), random);
            const auto lartv = LAPACK(, lartv);
            lartv(&n, x.data() + start(incx), &incx, y.data() + start(incy), &incy, c.data() + start(incc),
                  s.data() + start(incc), &incc);
            plain::lartv(n, x.copy() + start(incx), incx, y.copy() + start(incy), incy,
                         c.copy() + start(incc), s.copy() + start(incc), incc);
            ASSERT_TRUE(x.agree()) << n << ": " << incx << ", " << incy << ", " << incc;
            ASSERT_TRUE(y.agree()) << n << ": " << incx << ", " << incy << ", " << incc;
        }
    }
}

TYPED_TEST(Rotation, ReflectorsAcrossVectorsMatchThePlainLoop) {
    using T = TypeParam;
    const auto rot2 = LAPACK(, rot2);
    const auto rot3 = LAPACK(, rot3);
    Random random;
    for (Index n = 1; n <= 15; ++n) {
        Twins<T> two(n, 2, random), three(n, 3, random);
        const T tau = random.value<T>(), w[] = {random.value<T>(), random.value<T>()};
        const Index ld = *two.ld();
        // The null arguments stand where the routine is not expected to read. The vectors are
        // neighbouring columns of one matrix, so the plain loop can take them as an Array.
        rot2(&n, two.data(), nullptr, two.data() + ld, nullptr, &tau, w);
        rot3(&n, three.data(), nullptr, three.data() + ld, nullptr, three.data() + 2 * ld, nullptr, &tau, w,
             w + 1);
        plain::rot<2>(n, two.array(), tau, w);
        plain::rot<3>(n, three.array(), tau, w);
        ASSERT_TRUE(two.agree()) << n;
        ASSERT_TRUE(three.agree()) << n;
    }
}

// There is nothing to compare: the test passes if no null pointer is followed for a length of zero
// or less.
TYPED_TEST(Rotation, EmptyVectorsAreNotTouched) {
    using T = TypeParam;
    const Index inc = 1;
    for (const Index n : {0, -5}) {
        LAPACK(, lartv)(&n, nullptr, &inc, nullptr, &inc, nullptr, nullptr, &inc);
        LAPACK(, rot2)(&n, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
        LAPACK(, rot3)(&n, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    }
}

// Only these two types have a larfx among the exported routines.
template <class T>
class Reflector : public testing::Test {};
using ReflectorTypes = testing::Types<double, Complex<float>>;
TYPED_TEST_SUITE(Reflector, ReflectorTypes);

// A small reflector gives the bits of the plain loop and leaves `work` alone. A large one is right to
// rounding and leaves its product there.
template <Element T, bool FromLeft>
void check_reflector(const char* side, Index order, Index lines, bool is_small) {
    SCOPED_TRACE(testing::Message() << side << ", order " << order << ", " << lines << " lines");
    Random random(order);
    const Index m = FromLeft ? order : lines, n = FromLeft ? lines : order;
    // `work` starts out with a filler, so that a write to it by a small reflector is noticed.
    Twins<T> c(m, n, random), v(order, random), work(lines, 1, [](Index, Index) { return filler<T>(); });
    // Kept because the product checked below is formed from C as it was before the call.
    const TestMatrix<T> before = c.matrix();
    const T tau = random.value<T>();
    std::vector<T> multiples(order);

    larfx<T>(side, &m, &n, v.data(), &tau, c.data(), c.ld(), work.data());
    plain::larfx<FromLeft>(order, lines, v.copy(), tau, c.array(), multiples.data());

    if (is_small) {
        EXPECT_TRUE(c.agree());
        EXPECT_TRUE(work.agree());
        return;
    }
    EXPECT_TRUE(c.matrix().gaps_intact());
    for (Index line = 0; line < lines; ++line) {
        Wide product = 0;
        for (Index k = 0; k < order; ++k) {
            // From the left `work` holds C^H v, the conjugate of the sum in the plain loop, and
            // from the right C v.
            product += before.wide(FromLeft ? 'C' : 'N', line, k) * widen(v(k));
            const Index i = FromLeft ? k : line, j = FromLeft ? line : k;
            ASSERT_TRUE(is_close(c(i, j), widen(c.array()(i, j)), 8 * order));
        }
        ASSERT_TRUE(is_close(work(line), product, 4 * order));
    }
}

TYPED_TEST(Reflector, AppliesEveryOrderFromBothSides) {
    using T = TypeParam;
    for (Index order = 1; order <= 12; ++order) {
        for (const Index lines : {0, 1, 2, 5, 11}) {
            // The largest order that counts as small depends on side and type. From the left it is
            // 10 for complex and 8 for real elements, from the right 2 and 10. The letter x shows
            // that whatever is not L means the right side.
            check_reflector<T, true>(order % 2 ? "L" : "l", order, lines, order <= (is_complex<T> ? 10 : 8));
            check_reflector<T, false>(order % 2 ? "R" : "x", order, lines, order <= (is_complex<T> ? 2 : 10));
        }
    }
}

TYPED_TEST(Reflector, ReadsNothingIfTauIsZero) {
    using T = TypeParam;
    const Index n = 3;
    // A negative zero, which compares equal to zero but has other bits.
    const T tau = number<T>(-0.0, 0);
    larfx<T>(nullptr, &n, &n, nullptr, &tau, nullptr, &n, nullptr);
}

}  // namespace
}  // namespace vtr::test
