/*
 * Checks three operations on a panel, a strip of at most nb columns of a symmetric or Hermitian
 * matrix: the product with a vector, the rank-2 update and the rank-2k update. `for_each_shape`
 * runs a test body over both triangles and many sizes, and `Shape` supplies operands with filler
 * outside the panel. The library's result must then match a plain loop on the twin copy. For the
 * product that loop repeats the library's grouping and order of additions, and a textbook loop
 * checks it in turn within a tolerance.
 */
#include "lapack/operands.hpp"

namespace vtr::test {
namespace {

template <class T>
class Panels : public testing::Test {};
TYPED_TEST_SUITE(Panels, AllTypes);

// The arguments that describe a panel, and the panel that they mean.
struct Shape {
    const char* uplo;
    Index n, nb;

    // nb may be larger than n: for n = 5 and nb = 40 the panel is 5 columns wide.
    plain::Panel panel() const { return {is_letter(uplo, 'U'), n, std::min(nb, n)}; }

    // Random in the panel, filler elsewhere.
    template <Element T>
    Twins<T> matrix(Random& random) const {
        return {n, n, [&](Index i, Index j) { return panel().has(i, j) ? random.value<T>() : filler<T>(); }};
    }
};

template <class Body>
void for_each_shape(Body body) {
    for (const char* uplo : {"u", "L"}) {
        for (const Index n : {1, 2, 3, 4, 5, 8, 11, 22, 37}) {
            for (const Index nb : {1, 2, 3, 4, 7, 8, 13, 40}) {
                SCOPED_TRACE(testing::Message() << uplo << ", n = " << n << ", nb = " << nb);
                body(Shape{uplo, n, nb});
                // Stops at the first shape that fails. It looks at the whole test, so after a
                // failure a later call from the same test ends after one shape.
                if (testing::Test::HasFailure()) return;
            }
        }
    }
}

// The dot product of column j with x over some rows, in the partial sums of a group or of a single column.
template <Element T>
T dot_in_stripes(bool in_group, Interval rows, plain::Array<T> a, Index j, const T* x) {
    // Indexed by precision. Addition in floating point depends on its order, so the number of
    // partial sums is part of the expected result.
    constexpr int group_lanes[] = {4, 2, 2, 1}, single_lanes[] = {8, 4, 2, 1}, single_steps[] = {8, 8, 4, 1};
    constexpr int p = precision_index<T>;
    const int lanes = in_group ? group_lanes[p] : single_lanes[p];
    // A single column may advance by more rows than it has lanes: with 4 lanes and steps of 8, 13
    // rows give 8 striped ones and 5 left over.
    const Index striped = round_down(rows.size(), in_group ? lanes : single_steps[p]);
    const auto term = [&](Index t) { return conj(a(rows.first + t, j)) * x[rows.first + t]; };

    T sums[8] = {};
    for (Index t = 0; t < striped; ++t) sums[t % lanes] += term(t);
    // Folds the upper half onto the lower until one sum is left: with four lanes 0 + 2 and 1 + 3,
    // then those two. The leftover rows are added afterwards, one by one.
    for (int half = lanes / 2; half > 0; half /= 2) {
        for (int lane = 0; lane < half; ++lane) sums[lane] += sums[lane + half];
    }
    for (Index t = striped; t < rows.size(); ++t) sums[0] += term(t);
    return sums[0];
}

// y += alpha S x with every rounding where the library promises it.
template <Element T>
void product_in_order(plain::Panel panel, T alpha, plain::Array<T> a, const T* x, T* y) {
    for (Index done = 0; done < panel.width;) {
        // Four columns at a time while there are as many, then one by one: a width of 7 goes as 4,
        // 1, 1, 1.
        const Index size = panel.width - done >= 4 ? 4 : 1;
        // An upper panel is taken from its last column backwards: for n = 11 the first group is
        // columns 7 to 10, and `rows` is what lies above them, 0 to 6.
        const Index first = panel.upper ? panel.n - done - size : done;
        const Interval rows = panel.upper ? Interval{0, first} : Interval{first + size, panel.n};
        const auto term = [&](Index i, Index j) {
            // The imaginary part of the diagonal is not used; the test fills it with NaN.
            if (i == j) return real_part(a(j, j)) * (alpha * x[j]);
            // An element outside the panel is read as the conjugate of its mirror image.
            return (panel.has(i, j) ? a(i, j) : conj(a(j, i))) * (alpha * x[j]);
        };

        constexpr bool from_right = std::same_as<T, Complex<double>>;
        for (Index i = rows.first; i < rows.end; ++i) {
            for (Index c = 0; c < size; ++c) y[i] += term(i, first + (from_right ? size - 1 - c : c));
        }
        // Rows of the diagonal block also receive the mirrored part of the group, scaled by alpha
        // after it has been summed. An upper panel adds it before the block's own terms, a lower
        // one after them.
        for (Index i = first; i < first + size; ++i) {
            const T mirrored = alpha * dot_in_stripes(size == 4, rows, a, i, x);
            if (panel.upper) y[i] += mirrored;
            // For an upper group of four the columns come in the order 1, 2, 3, 0.
            for (Index c = 0; c < size; ++c) y[i] += term(i, first + (panel.upper ? (c + 1) % size : c));
            if (!panel.upper) y[i] += mirrored;
        }
        done += size;
    }
}

TYPED_TEST(Panels, ProductKeepsItsOrder) {
    using T = TypeParam;
    Random random;
    for (const T beta : {zero<T>, one<T>, random.value<T>()}) {
        for_each_shape([&](Shape shape) {
            Twins<T> a = shape.matrix<T>(random), x(shape.n, random);
            // With a beta of zero, y must be overwritten and not multiplied, or the poison would
            // survive.
            Twins<T> y(shape.n, 1,
                       [&](Index, Index) { return is_zero(beta) ? poison<T> : random.value<T>(); });
            for (Index j = 0; j < shape.n; ++j) a.set(j, j, number<T>(real_part(a(j, j)), nan));
            const T alpha = random.value<T>();
            PANEL(mv_nb)
            (shape.uplo, &shape.n, &shape.nb, &alpha, a.data(), a.ld(), x.data(), nullptr, &beta, y.data(),
             nullptr);

            for (Index i = 0; i < shape.n; ++i) y.copy()[i] = is_zero(beta) ? zero<T> : beta * y.copy()[i];
            // Taken after the scaling by beta and before `product_in_order` changes y, so both
            // loops start from the same values.
            std::vector<T> textbook(y.copy(), y.copy() + shape.n);
            product_in_order(shape.panel(), alpha, a.array(), x.copy(), y.copy());
            EXPECT_TRUE(y.agree());

            plain::symv_nb(shape.panel(), alpha, a.array(), x.copy(), textbook.data());
            // Without this, an error made alike in the library and in `product_in_order` would
            // pass.
            for (Index i = 0; i < shape.n; ++i) EXPECT_TRUE(is_close(y(i), widen(textbook[i]), 8 * shape.n));
        });
    }
}

TYPED_TEST(Panels, Rank2UpdateMatchesThePlainLoop) {
    using T = TypeParam;
    Random random;
    for_each_shape([&](Shape shape) {
        Twins<T> a = shape.matrix<T>(random), x(shape.n, random), y(shape.n, random);
        const Index j = shape.panel().first_column();
        // The update must not carry the NaN on: the plain loop settles what the diagonal becomes.
        a.set(j, j, number<T>(1, nan));
        const T alpha = random.value<T>();
        PANEL(r2_nb)
        (shape.uplo, &shape.n, &shape.nb, &alpha, x.data(), nullptr, y.data(), nullptr, a.data(), a.ld());
        plain::syr2_nb(shape.panel(), alpha, x.copy(), y.copy(), a.array());
        EXPECT_TRUE(a.agree());
    });
}

TYPED_TEST(Panels, Rank2kUpdateMatchesThePlainLoopAndKeepsADiagonalReal) {
    using T = TypeParam;
    Random random;
    for (const Index k : {1, 3, 4, 9, 32, 70}) {
        SCOPED_TRACE(k);
        for_each_shape([&](Shape shape) {
            // b has two rows more than a, which the update must leave out, as n gives the number
            // of rows.
            Twins<T> c = shape.matrix<T>(random), a(shape.n, k, random), b(shape.n + 2, k, random);
            const Index j = shape.panel().end_column() - 1;
            c.set(j, j, one<T>);
            PANEL(r2k_nb)
            (shape.uplo, nullptr, &shape.n, &k, &shape.nb, nullptr, a.data(), a.ld(), b.data(), b.ld(),
             nullptr, c.data(), c.ld());
            plain::syr2k_nb(shape.panel(), k, a.array(), b.array(), c.array());
            EXPECT_TRUE(c.agree());
            // Exactly zero, not just small: the element starts real, and rounding must leave no
            // imaginary part.
            EXPECT_EQ(widen(c(j, j)).imag(), 0);
        });
    }
}

TYPED_TEST(Panels, AnAlphaOfZeroIsNoShortcut) {
    using T = TypeParam;
    const Index n = 2, nb = 1;
    // Zero times poison is NaN, so it must reach the result. A routine that returned early for an
    // alpha of zero would leave y and a at zero.
    const T x[] = {zero<T>, poison<T>}, zeros[] = {zero<T>, zero<T>};
    T a[4] = {}, y[2] = {};
    PANEL(mv_nb)("L", &n, &nb, &zero<T>, a, &n, x, nullptr, &one<T>, y, nullptr);
    EXPECT_TRUE(is_nan(y[0]));
    PANEL(r2_nb)("L", &n, &nb, &zero<T>, x, nullptr, zeros, nullptr, a, &n);
    // Element (1, 0), the one that meets the poison in x[1].
    EXPECT_TRUE(is_nan(a[1]));
}

TYPED_TEST(Panels, ASizeBelowOneTouchesNothing) {
    using T = TypeParam;
    const Index three = 3, none = 0;
    const std::pair<Index, Index> sizes[] = {{0, 3}, {3, 0}, {-1, 3}, {3, -1}};
    for (const auto& [n, nb] : sizes) {
        // The null pointers make sure that the sizes are tested before alpha or an operand is
        // read. The beta of zero must not lead to clearing y either.
        PANEL(mv_nb)("U", &n, &nb, nullptr, nullptr, &three, nullptr, nullptr, &zero<T>, nullptr, nullptr);
        PANEL(r2_nb)("U", &n, &nb, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &three);
        PANEL(r2k_nb)
        ("U", nullptr, &n, &three, &nb, nullptr, nullptr, &three, nullptr, &three, nullptr, nullptr, &three);
    }
    // The sizes of the panel are valid here, but with k = 0 there is nothing to add, so the null
    // matrices must stay untouched.
    PANEL(r2k_nb)
    ("U", nullptr, &three, &none, &three, nullptr, nullptr, &three, nullptr, &three, nullptr, nullptr,
     &three);
}

}  // namespace
}  // namespace vtr::test
