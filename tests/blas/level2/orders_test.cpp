// Results to the last bit, on values with all their digits in use. Each order is written out here for one
// element of the result, with no groups of columns and no tables.
#include <numeric>

#include "stored.hpp"

namespace vtr::test {
namespace {

// The fixture is empty and repeats the tests for the types in AllTypes. A test lists the terms of
// one element with run, adds them in the expected order with striped or paired, and demands an
// identical result. A change in how a kernel groups its additions therefore has to be matched
// here, even if its accuracy is the same.
template <class T>
class Orders : public testing::Test {};
TYPED_TEST_SUITE(Orders, AllTypes);

template <class T>
using Terms = std::vector<T>;

// term(i) for i from `first` to `last`; none if that is against `step`.
auto run(Index first, Index last, auto term, Index step = 1) {
    Terms<decltype(term(first))> terms;
    // The product with step makes one condition serve both directions: from 3 to 0 by -1 gives
    // four terms, from 0 to -1 by 1 gives none. This relies on Index being signed.
    for (Index i = first; (last - i) * step >= 0; i += step) terms.push_back(term(i));
    return terms;
}

// Models a vector loop: whole blocks of `step` terms are dealt out to the lanes in turn, the lanes
// are folded in halves, and what is left is added one by one. With 4 lanes, step 8 and 11 terms,
// lane 0 holds sum + t0 + t4, then lanes 2 and 3 are added to 0 and 1, then 1 to 0, and t8 to t10
// follow. `lanes` must be a power of two; the defaults give a plain sum from left to right.
template <Element T>
T striped(T sum, const Terms<T>& terms, size_t lanes = 1, size_t step = 1) {
    const size_t in_lanes = terms.size() / step * step;
    Terms<T> lane(lanes);
    lane[0] = sum;
    for (size_t i = 0; i < in_lanes; ++i) lane[i % lanes] += terms[i];
    for (size_t half = lanes / 2; half > 0; half /= 2) {
        for (size_t l = 0; l < half; ++l) lane[l] += lane[l + half];
    }
    return std::accumulate(terms.begin() + in_lanes, terms.end(), lane[0]);
}

// Adds neighbouring terms to each other before they go to the lanes. A block is thus 2 * step
// terms: with step 8 and 20 terms, 16 make 8 pairs and the last 4 are added singly.
template <Element T>
T paired(T sum, const Terms<T>& terms, size_t lanes, size_t step) {
    const Index pairs = terms.size() / (2 * step) * step;
    sum = striped(sum, run(0, pairs - 1, [&](Index u) { return terms[2 * u] + terms[2 * u + 1]; }), lanes,
                  step);
    return std::accumulate(terms.begin() + 2 * pairs, terms.end(), sum);
}

// A call's operands. The sizes leave no column over.
template <Element T>
struct Problem {
    static constexpr char precision = "sdcz"[precision_index<T>];
    // The number of elements in 16 bytes: 4, 2, 2 and 1 for s, d, c and z.
    static constexpr size_t lanes = 16 / sizeof(T);

    bool upper;
    char op, diag;
    Index n, k;
    Stored<T> a;
    TestVector<T> x, y;

    // An increment of -1 counts as not contiguous.
    bool contiguous() const { return x.inc == 1; }
    char uplo() const { return upper ? 'U' : 'L'; }
    // Reads the array in its own precision, so products of these values round as in the routine.
    // The element must lie in the stored part, and only 'C' conjugates it.
    T stored(Index i, Index j) const { return conj_if(op == 'C', a.array[a.place(i, j)]); }
    // With bottom, bounds the stored rows of column j, cut off at the edges of the matrix.
    Index top(Index j) const { return std::max<Index>(0, j - a.above); }
    Index bottom(Index j) const { return std::min(n - 1, j + a.below); }
    // Whether a band column is cut short by the matrix. With n 60 and k 18 these are columns 0 to
    // 17 of an upper band and 42 to 59 of a lower one. Other storage has none.
    bool is_edge(Index j) const { return a.storage == Storage::band && (j < a.above || j >= n - a.below); }

    // The usual long sum of a column on its own.
    T alone(T sum, const Terms<T>& terms) const {
        if (precision == 'z') return striped(sum, terms);
        if (precision == 'c') return striped(sum, terms, 2, 4);
        return precision == 's' && !contiguous() ? striped(sum, terms, 2, 2)
                                                 : striped(sum, terms, 2 * lanes, 8);
    }
    // And of the second of two.
    T second(T sum, const Terms<T>& terms) const {
        // Real types use half as many lanes here as a contiguous column on its own: 4 for s and 2
        // for d.
        return is_complex<T> ? alone(sum, terms) : striped(sum, terms, lanes, 8);
    }

    void expect(const TestVector<T>& actual, auto expected) const {
        // A failed assertion leaves only this function, so the caller goes on to its next check.
        for (Index i = 0; i < n; ++i) ASSERT_TRUE(is_identical(actual[i], expected(i))) << "element " << i;
    }
};

// Builds operands for both triangles, the given ops and four pairs of diagonal and increment. An n
// of 0 selects 60 for a band and 32 otherwise. `general` stores k diagonals on both sides instead
// of one. A body that wants one triangle returns early for the other.
template <Element T>
void for_each_problem(Storage storage, std::string ops, auto body, bool general = false, Index n = 0) {
    Random random;
    if (n == 0) n = storage == Storage::band ? 60 : 32;
    const Index k = storage == Storage::band ? 18 : n;
    for (const bool upper : {true, false}) {
        for (const char op : ops) {
            for (const auto& [diag, inc] : {std::pair{'N', 1}, {'U', 1}, {'N', 2}, {'U', -1}}) {
                SCOPED_TRACE(testing::Message()
                             << int(storage) << (upper ? " upper " : " lower ") << op << diag << inc);
                const auto value = [&](auto...) { return random.value<T>(); };
                const auto entry = [&](Index i, Index j) {
                    return i == j ? number<T>(1.5) + value() : RealOf<T>(0.25) * value();
                };
                body(Problem<T>{upper,
                                op,
                                diag,
                                n,
                                k,
                                {storage, n, n, general || !upper ? k : 0, general || upper ? k : 0, entry},
                                {n, inc, value, 4},
                                {n, inc, value}});
            }
        }
    }
}

// Neither 0.3 nor 0.7 is exact in binary, so the point at which a routine multiplies by alpha can
// show in the last bit.
template <Element T>
constexpr T alpha = number<T>(0.3, -0.7);

TEST(Dgemv, SumsInItsStatedOrder) {
    Random random;
    const Index m = 23, n = 6;
    const auto value = [&](auto...) { return random.value<double>(); };
    const TestMatrix<double> a(m, n, value, 8);
    const TestVector<double> u(m, 1, value), v(n, 1, value), y = u, z = v;
    vtr_blas_xdgemv("N", &m, &n, &alpha<double>, a.data(), &a.ld, V(v), &one<double>, V(y));
    vtr_blas_xdgemv("T", &m, &n, &alpha<double>, a.data(), &a.ld, V(u), &one<double>, V(z));
    TestVector<double> expected = u;
    // The plain product adds (alpha v[j]) a(i, j) column by column. The transposed one keeps
    // separate sums of the even and odd rows, and multiplies both by alpha before it adds them.
    for (Index j = 0; j < n; ++j) {
        double sums[2] = {};
        for (Index i = 0; i < m; ++i)
            sums[i % 2] += a(i, j) * u[i], expected.set(i, expected[i] + alpha<double> * v[j] * a(i, j));
        EXPECT_EQ(z[j], v[j] + (alpha<double> * sums[0] + alpha<double> * sums[1]));
    }
    EXPECT_TRUE(y.storage == expected.storage);
}

TYPED_TEST(Orders, TransposedBandProduct) {
    using T = TypeParam;
    const auto check = [](const Problem<T>& p) {
        const auto y = p.y;
        BLAS(, gbmv)(&p.op, &p.n, &p.n, &p.k, &p.k, &alpha<T>, p.a.data(), &p.a.ld, V(p.x), &one<T>, V(y));
        const auto sum = [&](Index j) {
            const auto term = [&](Index i) { return p.stored(i, j) * p.x[i]; };
            const auto all = run(p.top(j), p.bottom(j), term);
            // Contiguous columns go in pairs. The even one first adds the row its partner lacks,
            // then the shared rows: for j 20 and k 18, row 2 comes first and rows 3 to 38 follow.
            if (p.contiguous() && j % 2 == 0)
                return p.alone(striped(zero<T>, run(p.top(j), p.top(j + 1) - 1, term)),
                               run(p.top(j + 1), p.bottom(j), term));
            // The odd column has its additional row at the other end: for j 21, rows 3 to 38 are
            // shared and row 39 comes last.
            if (p.contiguous())
                return striped(p.second(zero<T>, run(p.top(j), p.bottom(j - 1), term)),
                               run(p.bottom(j - 1) + 1, p.bottom(j), term));
            if (p.precision == 'z')
                return p.is_edge(j) && p.op == 't' ? striped(zero<T>, all, 2, 2) : striped(zero<T>, all);
            if (p.is_edge(j)) return p.alone(zero<T>, all);
            if (p.precision != 's')
                return p.precision == 'd' ? paired(zero<T>, all, 4, 8) : paired(zero<T>, all, 2, 4);
            // A column that is not cut has 2 * 18 + 1 = 37 terms, nine groups of four and one
            // more, which is why all.back() completes the sum. low takes its two terms one after
            // the other, high takes the sum of its two.
            T low{}, high{};
            for (size_t i = 0; i + 4 <= all.size(); i += 4)
                low = low + all[i] + all[i + 1], high += all[i + 2] + all[i + 3];
            return low + high + all.back();
        };
        p.expect(y, [&](Index j) { return p.y[j] + alpha<T> * sum(j); });
    };
    for_each_problem<T>(Storage::band, "tC", check, true);
}

TYPED_TEST(Orders, SelfAdjointProducts) {
    using T = TypeParam;
    const auto check = [](const Problem<T>& p) {
        const auto y = p.y;
        self_adjoint_product(p.uplo(), p.a, alpha<T>, p.x, one<T>, y);
        p.expect(y, [&](Index j) {
            const auto whole = [&](Index c) { return p.a.has(j, c) ? p.stored(j, c) : conj(p.stored(c, j)); };
            // An element of y gets terms in two ways. Columns to the right of the stored diagonal,
            // or to its left for a lower triangle, add x already scaled by alpha. The element's
            // own column is summed unscaled in `mirrored`, and alpha multiplies the total.
            const auto direct = [&](Index c) { return whole(c) * (alpha<T> * p.x[c]); };
            const auto mirrored = [&](Index i) { return whole(i) * p.x[i]; };
            const T diagonal = real_part(p.stored(j, j)) * (alpha<T> * p.x[j]);

            // The columns that are taken together with j, and the sum over j's own column.
            const bool band = p.a.storage == Storage::band;
            // Only real, contiguous bands take two columns at once, and a lower band does so only
            // away from its edge. Dense columns go in fours, the rest singly.
            const bool pairs = band && !is_complex<T> && p.contiguous() && (p.upper || !p.is_edge(j));
            const Index size = !band   ? 4
                               : pairs ? 2
                                       : 1,
                        first = j / size * size, last = first + size - 1, other = j ^ 1;
            // The rows that all columns of the group share, outside the group itself. For an upper
            // band with k 18, columns 20 and 21 share rows 3 to 19.
            const Index from = p.upper ? p.top(last) : last + 1, to = p.upper ? first - 1 : p.bottom(first);
            auto start = p.upper ? run(first, j - 1, mirrored) : run(j + 1, last, mirrored);
            // In a coupled pair the element between the two columns joins the sum and is scaled
            // with it. The second column of an upper pair at the edge is not coupled and adds that
            // element directly, before its diagonal.
            const bool coupled = pairs && !(p.is_edge(j) && j == last);
            // For a pair, the sum starts with the rows that the partner's column lacks: row 2 for
            // column 20 above, none for column 21.
            if (pairs)
                start = p.upper ? run(p.top(j), from - 1, mirrored) : run(to + 1, p.bottom(j), mirrored);
            if (coupled) start.push_back(mirrored(other));
            const auto rest = run(from, to, mirrored);
            const T sum =
                size == 1 ? p.alone(zero<T>, rest) : striped(striped(zero<T>, start), rest, p.lanes, p.lanes);

            // A lower triangle has met the columns before j by the time it reaches j, so their
            // terms come first and j's own sum last.
            if (!p.upper)
                return striped(p.y[j], run(std::max<Index>(0, j - p.k), (pairs ? first : j) - 1, direct)) +
                       diagonal + alpha<T> * sum;
            // In an upper triangle j's own column comes before those to its right. The dense group
            // adds its remaining columns between the diagonal and the sum.
            T result = (pairs && !coupled ? p.y[j] + direct(other) : p.y[j]) + diagonal;
            if (!band) result = striped(result, run(j + 1, last, direct));
            return striped(result + alpha<T> * sum, run(last + 1, std::min(p.n - 1, j + p.k), direct));
        });
    };
    for (const Storage storage : {Storage::dense, Storage::band}) for_each_problem<T>(storage, "N", check);
}

TEST(Zhpmv, AddsTheColumnsOfAGroupInItsStatedOrder) {
    using T = Complex<double>;
    for_each_problem<T>(Storage::packed, "N", [](const Problem<T>& p) {
        // Element 0 of an upper triangle gets a term from every column and has no rows above it,
        // so it shows the order of the columns undisturbed.
        if (!p.upper) return;
        const auto y = p.y;
        self_adjoint_product('U', p.a, alpha<T>, p.x, one<T>, y);
        const auto term = [&](Index c) { return p.stored(0, c) * (alpha<T> * p.x[c]); };
        const T diagonal = p.stored(0, 0).re * (alpha<T> * p.x[0]);
        T first = p.contiguous() ? p.y[0] + term(1) + term(2) + term(3) + diagonal
                                 : p.y[0] + diagonal + term(1) + term(2) + term(3);
        // Past the first group, the second column of each four is added before the first: 5, 4, 6,
        // 7, then 9, 8, 10, 11.
        for (Index j = 4; j < p.n; j += 4) first = first + term(j + 1) + term(j) + term(j + 2) + term(j + 3);
        EXPECT_TRUE(is_identical(y[0], first));
    });
}

// A unit diagonal returns value untouched, so the stored element is not read.
template <Element T>
T with_diagonal(const Problem<T>& p, Index j, T value, bool divide) {
    return p.diag == 'U' ? value : divide ? quotient(value, p.stored(j, j)) : p.stored(j, j) * value;
}

// Row i of A x.
template <Element T>
T plain_product(const Problem<T>& p, Index i) {
    // The terms run outward from the diagonal, to the right for an upper triangle and to the left
    // for a lower one.
    const Index away = p.upper ? 1 : -1,
                last = p.upper ? std::min(p.n - 1, i + p.k) : std::max<Index>(0, i - p.k);
    auto terms = run(i + away, last, [&](Index j) { return p.stored(i, j) * p.x[j]; }, away);
    const T own = with_diagonal(p, i, p.x[i], false);
    // The terms from the row's own group of four columns. For row 5 they are columns 6 and 7 in an
    // upper triangle, column 4 in a lower one.
    const Index in_group = p.upper ? 3 - i % 4 : i % 4;

    if (p.a.storage == Storage::packed) {
        T sum = std::accumulate(terms.begin(), terms.begin() + in_group, own);
        // Farther groups are summed by themselves before they join the total. The step of 4 ends
        // exactly at terms.end() only because the order is a multiple of 4.
        for (auto t = terms.begin() + in_group; t != terms.end(); t += 4) {
            if (p.precision == 'c' && p.upper && !p.contiguous()) {
                sum = sum + (t[0] + t[1]) + (t[2] + t[3]);
            } else {
                sum += p.upper ? t[0] + t[1] + t[2] + t[3] : t[3] + t[2] + t[1] + t[0];
            }
        }
        return sum;
    }
    if (p.a.storage == Storage::band && !p.upper && p.contiguous()) {
        // Columns are taken in pairs, the even one first, while the terms run to the left. For row
        // 20 the order 19, 18, 17, 16 becomes 18, 19, 16, 17. Edge columns go singly and keep
        // their place.
        for (size_t t = 0; t + 1 < terms.size(); ++t) {
            if (const Index j = i - 1 - t; j % 2 == 1 && !p.is_edge(j)) std::swap(terms[t], terms[t + 1]);
        }
    }
    // In the outermost row of a group the diagonal may come after other terms of the group.
    // in_group is 3 there, so at least three terms exist to insert it behind.
    const bool own_is_late =
        is_complex<T> && p.a.storage == Storage::dense && in_group == 3 && (!p.upper || p.diag == 'U');
    terms.insert(terms.begin() + (!own_is_late                                      ? 0
                                  : p.precision == 'c' && !p.upper && p.diag == 'U' ? 1
                                                                                    : 3),
                 own);
    // Starts from the first term and not from zero, which would turn a negative zero into a
    // positive one.
    return std::accumulate(terms.begin() + 1, terms.end(), terms[0]);
}

// Row j of op(A) x.
template <Element T>
T transposed_product(const Problem<T>& p, Index j) {
    const auto term = [&](Index i) { return p.stored(i, j) * p.x[i]; };
    const T own = with_diagonal(p, j, p.x[j], false);
    const auto downward = p.upper ? run(p.top(j), j - 1, term) : run(j + 1, p.bottom(j), term);

    if (p.a.storage != Storage::band) {
        const bool dense = p.a.storage == Storage::dense;
        if (dense && !is_complex<T> && !p.contiguous()) return striped(own, downward);
        // The diagonal comes first, then the rest of its block of four going outward, then the
        // rows beyond the block in lanes. For column 5 of an upper triangle that is row 4, then
        // rows 0 to 3.
        const Index first = j / 4 * 4, lanes = dense && !is_complex<T> ? 1 : p.lanes;
        return striped(striped(own, p.upper ? run(j - 1, first, term, -1) : run(j + 1, first + 3, term)),
                       p.upper ? run(0, first - 1, term) : run(first + 4, p.n - 1, term), lanes, lanes);
    }
    if (!p.contiguous()) {
        const auto outward = p.upper ? run(j - 1, p.top(j), term, -1) : downward;
        return p.precision == 'c' ? paired(own, outward, 2, 4) : p.alone(own, outward);
    }
    if (p.is_edge(j))
        return p.precision == 'z' && p.op == 't' ? striped(own, downward, 2, 2) : p.alone(own, downward);
    if (is_complex<T>) return striped(own, downward, p.lanes, p.precision == 'c' ? 8 : 1);
    // Of two columns, the one with the longer reach into the triangle has twice the lanes: the odd
    // one when upper, the even one when lower.
    return striped(own, downward, j % 2 == p.upper ? 2 * p.lanes : p.lanes, 4 * p.lanes);
}

// Element i of the solution x of A x = b, from those that are solved before it.
template <Element T>
T plain_solution(const Problem<T>& p, const TestVector<T>& x, Index i) {
    const Index toward = p.upper ? -1 : 1,
                first = p.upper ? std::min(p.n - 1, i + p.k) : std::max<Index>(0, i - p.k);
    // The terms follow the order of solving, from the far end toward i. They use the x under test,
    // so an element is judged on the values actually computed before it.
    auto terms = run(first, i - toward, [&](Index j) { return -(p.stored(i, j) * x[j]); }, toward);
    const bool z = p.precision == 'z', dense = p.a.storage == Storage::dense,
               packed = p.a.storage == Storage::packed;
    if ((z && dense) || (packed && (!z || p.contiguous()))) {
        // Splits off the terms of i's own group, which follow the whole groups of four. An upper
        // solve runs to the left, so reversing a group restores rising columns: 31, 30, 29, 28
        // becomes 28 to 31.
        const auto own = terms.begin() + terms.size() / 4 * 4;
        for (auto t = terms.begin(); p.upper && t != own; t += 4) std::reverse(t, t + 4);
        const bool non_unit = p.diag == 'N';
        // Here the first term of the own group is added last: a, b, c becomes b, c, a.
        if (dense && terms.end() - own > 1 &&
            (p.upper ? non_unit && !p.contiguous() : non_unit || p.contiguous()))
            std::rotate(own, own + 1, terms.end());
        if (packed && !p.upper && terms.end() - own == 3) std::swap(own[1], own[2]);
    }
    return with_diagonal(p, i, striped(p.x[i], terms), true);
}

template <Element T>
T transposed_solution(const Problem<T>& p, const TestVector<T>& x, Index j) {
    const auto term = [&](Index i) { return -(p.stored(i, j) * x[i]); };
    // The terms run from the far end toward the diagonal, so the last one belongs to the element
    // solved just before j.
    const auto inward = p.upper ? run(p.top(j), j - 1, term) : run(p.bottom(j), j + 1, term, -1);
    const auto sum = [&] {
        if (p.a.storage == Storage::packed || (p.precision == 'z' && p.a.storage == Storage::dense)) {
            // Whole groups of four go through the lanes, and the rows of j's own group follow one
            // by one.
            const auto own = inward.begin() + inward.size() / 4 * 4;
            return std::accumulate(own, inward.end(),
                                   striped(p.x[j], {inward.begin(), own}, p.lanes, p.lanes));
        }
        if (!p.contiguous()) return p.alone(p.x[j], inward);
        if (p.is_edge(j)) return p.alone(p.x[j], p.upper ? inward : run(j + 1, p.bottom(j), term));

        // The column of a pair that is solved first leads: the even one when upper, the odd one
        // when lower. In a band it also reaches one row farther than its partner. That row is
        // added first for a lower triangle, last for an upper one.
        const bool leads = j % 2 != p.upper, has_far_row = leads && p.a.storage == Storage::band;
        const Terms<T> shared(inward.begin() + has_far_row, inward.end() - !leads);
        T s = has_far_row && !p.upper ? p.x[j] + inward[0] : p.x[j];
        s = p.precision == 's' && !p.upper ? striped(s, shared, 2, 2)
            : leads                        ? p.alone(s, shared)
                                           : p.second(s, shared);
        // The other column needs its partner's solution, so that term is kept out of the shared
        // rows and added at the end.
        return !leads ? s + inward.back() : has_far_row && p.upper ? s + inward[0] : s;
    };
    return with_diagonal(p, j, sum(), true);
}

TYPED_TEST(Orders, TriangularProductsAndSolves) {
    using T = TypeParam;
    for (const Storage storage : {Storage::dense, Storage::packed, Storage::band}) {
        for_each_problem<T>(storage, "NtC", [](const Problem<T>& p) {
            const auto product = p.x, x = p.x;
            triangular_product(p.uplo(), p.op, p.diag, p.a, product);
            p.expect(product,
                     [&](Index i) { return p.op == 'N' ? plain_product(p, i) : transposed_product(p, i); });
            triangular_solve(p.uplo(), p.op, p.diag, p.a, x);
            // x is both the result to check and the source of the elements solved earlier.
            p.expect(x, [&](Index i) {
                return p.op == 'N' ? plain_solution(p, x, i) : transposed_solution(p, x, i);
            });
        });
    }
}

TYPED_TEST(Orders, ADenseSolveIsBlocksOf32AndGeneralProducts) {
    using T = TypeParam;
    const auto check = [](const Problem<T>& p) {
        if (p.upper) return;
        const auto x = p.x, by_hand = p.x;
        triangular_solve('L', p.op, p.diag, p.a, x);
        const T minus_one = -one<T>;
        // The block of 32 lies where the solve begins: at the top for 'N', at the bottom for 'C'.
        // With n 53 the other part has 21 rows.
        const Index head = p.op == 'N' ? 32 : p.n - 32, tail = p.n - head;
        T *top = by_hand.part(0, head), *bottom = by_hand.part(head, tail);
        // part takes a start and a length because BLAS expects the lowest address of a vector,
        // which for a negative increment is that of its last element.
        const auto solve = [&](Index first, Index size) {
            BLAS(, trsv)
            ("L", &p.op, &p.diag, &size, p.a.data() + p.a.place(first, first), &p.a.ld,
             by_hand.part(first, size), &x.inc);
        };
        // The order is binding: the first part must be solved before the general product subtracts
        // its share from the second, which can then be solved.
        p.op == 'N' ? solve(0, head) : solve(head, tail);
        BLAS(x, gemv)
        (&p.op, &tail, &head, &minus_one, p.a.data() + head, &p.a.ld, p.op == 'N' ? top : bottom, &x.inc,
         &one<T>, p.op == 'N' ? bottom : top, &x.inc);
        p.op == 'N' ? solve(head, tail) : solve(0, head);
        p.expect(x, [&](Index i) { return by_hand[i]; });
    };
    for_each_problem<T>(Storage::dense, "NC", check, false, 53);
}

TEST(Ctbmv, ALongBandIsMadeOfUpdatesAndDotProducts) {
    using T = Complex<float>;
    const auto check = [](const Problem<T>& p) {
        if (!p.upper) return;
        const auto x = p.x;
        auto by_hand = p.x;
        triangular_product('U', p.op, p.diag, p.a, x);
        // Columns must go upward for 'N': set replaces element j, and later columns add to it
        // afterwards. The inputs come from p.x because by_hand is being overwritten. Column 0 has
        // no rows above it and makes no call.
        for (Index j = 0, unit = 1; j < p.n; ++j) {
            const Index top = p.top(j), m = j - top;
            const T *column = p.a.data() + p.a.place(top, j), input = p.x[j];
            T sum{};
            if (m > 0 && p.op == 'N')
                vtr_blas_xcaxpy(&m, &input, column, &unit, by_hand.part(top, m), &x.inc);
            if (m > 0 && p.op == 'C') vtr_blas_xcdotc(&sum, &m, column, &unit, p.x.part(top, m), &x.inc);
            by_hand.set(j, with_diagonal(p, j, input, false) + sum);
        }
        p.expect(x, [&](Index i) { return by_hand[i]; });
    };
    for_each_problem<T>(Storage::band, "NC", check, false, 256);
}

}  // namespace
}  // namespace vtr::test
