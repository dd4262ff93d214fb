// Every DIA name is held to two references: a dense one that knows nothing but its letters, and one that goes
// element by element in the promised order and must give the same bits. Values that must not be read are NaN,
// and such arguments null.
#include <vtr/blas.h>
#include <vtr/spblas.h>

#include <numeric>

#include "names.hpp"
#include "support/products.hpp"

namespace vtr::test {
namespace {

// Checks the DIA routines by building random arguments for a name, calling the routine found under
// that name and comparing what it leaves in y. DiaCheck works out the expected result on a copy of
// y before the call and compares the bits afterwards; small square problems are then also
// multiplied out with a dense matrix. Lists of Problem values reach it in both integer widths. The
// remaining tests call single routines with hand-made arguments: empty matrices, extreme
// distances, division, and the finders whose ranges a triangular solve takes as input.
struct Problem {
    Index m, k;  // of op(A)
    // Column minus row in A itself, before op: distance d holds the entries (i, i + d). In a
    // transposed op(A) they lie on diagonal -d.
    std::vector<Index> distances;
};

// An object is good for one run, because the routine writes its result into y_.
template <Element T, class I>
class DiaCheck {
public:
    // The values have one row per row of A, which makes k_ rows when op transposes. Mirrored types
    // use a stored entry on both sides, so x and y need max(m, k) rows: with m = 9 and k = 41, an
    // entry in column 30 also writes y(30). A unit diagonal reads x in all m rows, even where k is
    // smaller.
    DiaCheck(const Name& name, const Problem& problem)
        : name_(name),
          m_(problem.m),
          k_(name.solves() || name.type == 'd' ? problem.m : problem.k),
          distances_(problem.distances.begin(), problem.distances.end()),
          values_(
              transposes() ? k_ : m_, distances_.size(), [&](Index i, Index p) { return stored_value(i, p); },
              1),
          x_(is_mirrored() || name.diagonal == 'u' ? std::max(m_, k_) : k_, columns(), random_value(), 1,
             /*spare_rows=*/5),
          y_(is_mirrored() ? std::max(m_, k_) : m_, columns(), random_value(), 1) {}

    void run() {
        SCOPED_TRACE((name_.text<T, I>() + " with m = " + std::to_string(m_)));
        const TestMatrix<T> before = y_;
        TestMatrix<T> expected = y_;
        // Columns before the range keep their old values in `expected`, so a routine that writes
        // outside its range fails the comparison.
        for (Index j = first_column(); j < columns(); ++j) {
            if (name_.type == 'd') {
                apply_main_diagonals(expected, j);
            } else if (name_.solves()) {
                substitute(expected, j);
            } else {
                add_product(expected, j);
            }
        }
        call(find_function(name_.text<T, I>()), name_.solves() ? solve_arguments() : product_arguments());
        ASSERT_TRUE(has_elements(y_, expected));
        // A diagonal solve divides by each stored main diagonal in turn, y / a / b for two of
        // them, while the dense matrix holds the sum a + b. Without one it divides by nothing,
        // while the dense diagonal is zero. Neither case can be multiplied back.
        const bool divides_twice = name_.solves() && std::ranges::count(distances_, 0) != 1;
        if (m_ == k_ && m_ < 100 && !divides_twice) compare_with_dense(before);
    }

private:
    Index columns() const { return name_.has_blocks() ? 4 : 1; }
    Index first_column() const { return name_.has_blocks() && name_.has_range() ? 1 : 0; }
    bool is_mirrored() const { return name_.type == 's' || name_.type == 'h' || name_.type == 'a'; }
    // Symmetric and Hermitian types never count as transposed, since their transpose differs by a
    // conjugation at most, which add_entry applies.
    bool transposes() const {
        return name_.type == 'g' || name_.type == 't' ? name_.op != 'n'
                                                      : name_.type == 'a' && name_.op == 't';
    }
    auto random_value() {
        return [this](Index, Index) { return random_.value<T>(); };
    }

    // Poisons what lies outside A and every diagonal that the name does not read; only the sign of
    // d matters there, hence row 0. For solves the strict entries shrink to an eighth and the main
    // ones are shifted by 3, which gives the diagonal more weight.
    T stored_value(Index i, Index p) {
        const Index d = distances_[p];
        if (d < -i || d >= (transposes() ? m_ : k_) - i || !name_.reads(0, d)) return poison<T>;
        if (!name_.solves()) return random_.value<T>();
        return d == 0 ? random_.value<T>() + number<T>(3) : random_.value<T>() * RealOf<T>(0.125);
    }

    std::vector<const void*> product_arguments() {
        const I* k = name_.type == 'd' ? nullptr : &k_;
        std::vector<const void*> a = {nullptr, nullptr,           &m_,     k,        &alpha_, values_.data(),
                                      &lval_,  distances_.data(), &ndiag_, x_.data()};
        if (name_.has_blocks()) {
            a[0] = &first_;
            a[1] = &n_;
            a.insert(a.end(), {&ldx_, nullptr});
        }
        a.insert(a.end(), {y_.data(), &ldy_});
        return a;
    }

    // Triangular solves first run the finder and then hand its results on. This needs the
    // diagonals of each side to lie together in distances_, and a 0 among them unless the diagonal
    // is unit.
    std::vector<const void*> solve_arguments() {
        const T* val = values_.data();
        const I* idiag = distances_.data();
        if (name_.type == 'd' && name_.has_blocks()) {
            return {&m_, &n_, val, &lval_, idiag, &ndiag_, y_.data(), &ldy_};
        }
        if (name_.type == 'd') return {&m_, val, &lval_, idiag, &ndiag_, y_.data()};

        const std::string finder = std::string(sizeof(I) == 4 ? "vtr_spblas_lp64_" : "vtr_spblas_") +
                                   "find_diag_par_" + name_.triangle + name_.diagonal;
        // References into the member, not copies: the returned addresses are used after this
        // function has ended.
        auto& [dfirst, dlast, tfirst, tlast, status] = found_;
        call(find_function(finder), {idiag, &ndiag_, &dfirst, &dlast, &tfirst, &tlast, &status});
        std::vector<const void*> a = {&m_, val, &lval_, idiag, y_.data(), &dfirst, &dlast};
        if (name_.has_blocks()) {
            a = {&first_, &n_, &m_, val, &lval_, idiag, nullptr, y_.data(), &ldy_, &dfirst, &dlast};
        }
        // The finder's second range includes the main diagonal, which comes last in a lower
        // triangle and first in an upper one. For distances -3, -1, 0, 2, 5 both tlast of the
        // lower and tfirst of the upper are 3.
        if (name_.diagonal == 'n' && name_.triangle == 'l') a.insert(a.end(), {nullptr, &tlast});
        if (name_.diagonal == 'n' && name_.triangle == 'u') a.push_back(&tfirst);
        return a;
    }

    // Repeated main diagonals are applied one after the other, in storage order.
    void apply_main_diagonals(TestMatrix<T>& y, Index j) const {
        for (Index p = 0; p < ndiag_; ++p) {
            for (Index i = 0; i < m_ && distances_[p] == 0; ++i) {
                const T a = conj_if(name_.op == 'c', values_(i, p));
                if (name_.solves()) {
                    y.set(i, j, divided(y(i, j), a));
                } else {
                    // The grouping of the factors decides the rounding: blocks scale the matrix
                    // entry by alpha first, vectors scale x first.
                    y.set(i, j,
                          y(i, j) + (name_.has_blocks() ? (a * alpha_) * x_(i, j) : (x_(i, j) * alpha_) * a));
                }
            }
        }
    }

    // The remainder joins the last side instead of forming a short one: 45001 by 5000 gives nine
    // sides, the last from 40000 to 45001. Anything shorter than one side is a single tile.
    static std::vector<Interval> tile_sides(Index n, Index size) {
        std::vector<Interval> sides;
        for (Index b = 0; b < std::max<Index>(n / size, 1); ++b) sides.push_back({b * size, (b + 1) * size});
        sides.back().end = n;
        return sides;
    }

    // The loop order is the promise under test. Each y(i, j) gathers its terms tile by tile and,
    // within a tile, diagonal by diagonal, so swapping loops changes the bits. The unit diagonal
    // goes first and takes its rounding from axpy.
    void add_product(TestMatrix<T>& y, Index j) const {
        if (name_.diagonal == 'u') {
            const Index m = m_, step = 1;
            BLAS(x, axpy)(&m, &alpha_, x_.data() + j * x_.ld, &step, y.data() + j * y.ld, &step);
        }
        for (const Interval rows : tile_sides(m_, 20000)) {
            for (const Interval columns : tile_sides(k_, 5000)) {
                for (Index p = 0; p < ndiag_; ++p) {
                    if (!name_.reads(0, distances_[p])) continue;
                    const Index e = transposes() ? -Index{distances_[p]} : distances_[p];
                    // Rows of this tile whose column i + e falls into the column tile. For e =
                    // 6000, rows 0 to 20000 and columns 5000 to 10000, the range -1000 to 4000 is
                    // cut to 0 to 4000.
                    const Interval run = rows.within({columns.first - e, columns.end - e});
                    for (Index i = run.first; i < run.end; ++i) {
                        add_entry(y, j, i, i + e, values_(transposes() ? i + e : i, p));
                    }
                }
            }
        }
    }

    // Adds a stored entry at its place in op(A) and, for mirrored types, its counterpart across
    // the diagonal. Main diagonal entries must count once, hence the early return.
    void add_entry(TestMatrix<T>& y, Index j, Index row, Index column, T stored) const {
        const T a =
            conj_if(name_.op == 'c' || (name_.op == 't' && name_.type == 'h' && row != column), stored);
        y.set(row, j, y(row, j) + (a * alpha_) * x_(column, j));
        if (!is_mirrored() || row == column) return;
        const T term = (conj_if(name_.type == 'h', a) * alpha_) * x_(row, j);
        y.set(column, j, name_.type == 'a' ? y(column, j) - term : y(column, j) + term);
    }

    // Solves in blocks as long as the nearest strict distance. No two unknowns of a block then
    // depend on each other, so a whole block can be divided before its values are subtracted from
    // the rows still to come.
    void substitute(TestMatrix<T>& y, Index j) const {
        std::vector<Index> strict;
        Index size = m_, main = 0;
        for (Index p = 0; p < ndiag_; ++p) {
            if (distances_[p] == 0) main = p;
            if (distances_[p] == 0 || !name_.reads(0, distances_[p])) continue;
            strict.push_back(p);
            size = std::min<Index>(size, std::abs(distances_[p]));
        }
        // Several diagonals may update the same target, so their order shows in the last bits.
        if (transposes() && name_.triangle == 'l') std::ranges::reverse(strict);

        const auto value = [&](Index i, Index p) { return conj_if(name_.op == 'c', values_(i, p)); };
        const bool from_top = (name_.triangle == 'l') != transposes();
        for (Index done = 0; done < m_; done += size) {
            // The last block may stick out and is cut to the matrix. With m = 25 and size 3 from
            // the bottom, done = 24 gives -2 to 1, which leaves row 0.
            const Index first = from_top ? done : m_ - done - size;
            const Interval block = Interval{first, first + size}.within({0, m_});
            for (Index i = block.first; i < block.end && name_.diagonal == 'n'; ++i) {
                y.set(i, j, divided(y(i, j), value(i, main)));
            }
            for (const Index p : strict) {
                for (Index source = block.first; source < block.end; ++source) {
                    // Without transposition the entry sits in the row of the target, otherwise in
                    // the row of the source, which turns the sign of the distance.
                    const Index target = transposes() ? source + distances_[p] : source - distances_[p];
                    if (target < 0 || target >= m_) continue;
                    y.set(target, j, y(target, j) - value(transposes() ? source : target, p) * y(source, j));
                }
            }
        }
    }

    // A solve is checked backwards: op(A) times the solution must give the old y. Repeated
    // distances add up in the dense matrix.
    void compare_with_dense(const TestMatrix<T>& before) const {
        const auto stored = [&](Index i, Index c) {
            Wide sum = 0;
            for (Index p = 0; p < ndiag_; ++p) sum += distances_[p] == c - i ? widen(values_(i, p)) : 0;
            return sum;
        };
        const auto op_a = [&](Index i, Index c) { return name_.element(i, c, stored); };
        const auto factor = [&](Index i, Index j) { return widen(name_.solves() ? y_(i, j) : x_(i, j)); };
        const Index j = columns() - 1;
        for (Index i = 0; i < m_; ++i) {
            const Wide product = inner_product(i, j, m_, op_a, factor);
            if (name_.solves()) {
                ASSERT_TRUE(is_close(before(i, j), product, 100));
            } else {
                ASSERT_TRUE(is_close(y_(i, j), widen(before(i, j)) + widen(alpha_) * product, 100));
            }
        }
    }

    Name name_;
    // Must stay ahead of values_, x_, y_ and alpha_, whose initializers draw from it in
    // declaration order.
    Random random_;
    I m_, k_;
    std::vector<I> distances_;
    TestMatrix<T> values_, x_, y_;
    // Copies in the integer type of the routine, which takes their addresses. They must follow the
    // matrices whose ld they read.
    I ndiag_ = distances_.size(), lval_ = values_.ld, ldx_ = x_.ld, ldy_ = y_.ld, first_ = first_column() + 1,
      n_ = columns();
    std::array<I, 5> found_;
    T alpha_ = random_.value<T>();
};

// Both ends are included: band(-19, 18) has 38 distances.
std::vector<Index> band(Index lowest, Index highest) {
    std::vector<Index> distances(highest - lowest + 1);
    std::iota(distances.begin(), distances.end(), lowest);
    return distances;
}

template <Element T>
void check_names(auto is_wanted, const std::vector<Problem>& problems) {
    for (const Name& name : all_names(is_complex<T>)) {
        if (!name.is_dia() || !is_wanted(name)) continue;
        for (const Problem& problem : problems) {
            DiaCheck<T, int64_t>(name, problem).run();
            DiaCheck<T, int32_t>(name, problem).run();
        }
    }
}

// Splits the DIA names between the two typed tests below, one of which takes the negation, so none
// falls between them.
bool is_triangular_solve(const Name& name) { return name.solves() && name.type == 't'; }

template <class T>
class Dia : public testing::Test {};
TYPED_TEST_SUITE(Dia, AllTypes);

TYPED_TEST(Dia, ProductsAndDiagonalSolves) {
    // The 23 by 23 case repeats 3 and 0, has one-element diagonals at 22 and -22, and distances
    // -23 and 40 that miss the matrix.
    const std::vector<Problem> problems = {
        {1, 1, {0}},
        {5, 5, {}},
        {23, 23, {3, 0, -1, 22, -23, 1, -7, 3, 0, 40, -22}},
        {9, 41, {-8, 30, 0, 2, -3, 12, -12}},
        {41, 9, {-8, 30, 0, 2, -3, 12, -12}},
        {331, 331, band(-19, 18)},                            // more runs than go into one batch
        {700, 650, {-1, 400, 0, -500, 600, 1, -300, 2, -2}},  // long runs and short ones
    };
    check_names<TypeParam>(std::not_fn(is_triangular_solve), problems);
}

TYPED_TEST(Dia, TriangularSolves) {
    // Negative distances come before 0 and positive ones after it, because a solve gets its strict
    // diagonals as one contiguous range.
    const std::vector<Problem> problems = {
        {1, 1, {0}},
        {7, 7, {-9, 0, 7}},
        {6, 6, {-2, 0}},
        {6, 6, {0, 2}},
        {24, 24, {-30, -6, -2, -1, 0, 1, 3, 5, 23}},
        {25, 25, {-7, -4, -3, -2, 0, 3, 4, 5, 11}},
        {270, 270, band(-260, 260)},  // too many diagonals to go row by row
        {75, 75, {-40, -20, -19, 0, 21, 22, 50}},
    };
    check_names<TypeParam>(is_triangular_solve, problems);
}

// The blocks need only the nearest distance to be in its place.
TYPED_TEST(Dia, TriangularSolvesKeepTheirOrderWhenDistancesAreUnsortedOrRepeated) {
    const std::vector<Problem> problems = {
        {40, 40, {-2, -6, -3, -1, 0, 1, 5, 2, 4}},
        {40, 40, {-3, -3, -1, -1, 0, 1, 1, 3, 3}},
        {40, 40, {-3, -7, -2, -2, 0, 2, 7, 3, 3}},
    };
    check_names<TypeParam>(is_triangular_solve, problems);
}

TEST(DiaOrder, GoesTileByTile) {
    // The sizes are just over multiples of the tile sides, so the last tiles have 20003 rows and
    // 5001 columns.
    const Problem problems[] = {
        {40003, 45001, {6000, 0, -1, 21000, -7000, 1, -20001, -2, 4999}},
        {40003, 45001, {30000, -39999, 1, -1, 44000}},  // with empty tiles between the others
    };
    for (const Name& name : all_names(/*complex=*/false)) {
        if (!name.is_dia() || name.solves() || name.diagonal == 'u') continue;
        for (const Problem& problem : problems) DiaCheck<float, int32_t>(name, problem).run();
    }
}

TEST(DiaCorners, EmptyMatricesAndHugeDistancesChangeNothing) {
    // Adding a row number to INT64_MAX or negating INT64_MIN would overflow, so distances must be
    // compared with the sizes first. Any value read would turn y into NaN.
    const Index none = 0, two = 2, far[] = {INT64_MIN, INT64_MAX};
    const double val[] = {nan, nan, nan, nan}, x[] = {1, 2};
    std::array<double, 2> y = {3, 4};
    vtr_spblas_ddia1ntluf__mvout_par(nullptr, nullptr, &two, &none, &one<double>, val, &two, far, &two, x,
                                     y.data());
    vtr_spblas_ddia1ntluf__mvout_par(nullptr, nullptr, &none, &two, &one<double>, val, &two, far, &two, x,
                                     y.data());
    vtr_spblas_ddia1tg__f__mvout_par(nullptr, nullptr, &two, &two, &one<double>, val, &two, far, &two, x,
                                     y.data());
    vtr_spblas_ddia1ttuuf__svout_seq(&two, val, &two, far, y.data(), &two, &two);
    EXPECT_EQ(y, (std::array<double, 2>{3, 4}));
}

TEST(DiaCorners, AnEmptyRangeReadsNoDistance) {
    // First above last means no strict diagonals. Even a look at the nearest distance would go
    // through a null pointer.
    const int32_t m = 2, dfirst = 2, dlast = 1;
    std::array<float, 2> y = {3, 4};
    vtr_spblas_lp64_sdia1ttuuf__svout_seq(&m, nullptr, &m, nullptr, y.data(), &dfirst, &dlast);
    EXPECT_EQ(y, (std::array<float, 2>{3, 4}));
}

TEST(DiaCorners, ADiagonalOnTheWrongSideVoidsTheSolveUnlessItLiesBeyondTheMatrix) {
    // With m = 2, distances 1 and 2 leave y at 8, while 3 and 9 are ignored and the division 8 / 2
    // = 4 takes place.
    for (const auto& [distance, expected] : {std::pair<Index, double>{1, 8}, {2, 8}, {3, 4}, {9, 4}}) {
        const Index m = 2, dmain = 1, strict = 2, idiag[] = {0, distance};
        const double val[] = {2, 2, nan, nan};
        std::array<double, 2> y = {8, 8};
        vtr_spblas_ddia1ntlnf__svout_seq(&m, val, &m, idiag, y.data(), &strict, &strict, nullptr, &dmain);
        EXPECT_EQ(y, (std::array{expected, expected})) << distance;
    }
}

TEST(DiaCorners, FloatsAreReallyDivided) {
    const Index m = 40, ndiag = 1, idiag[] = {0};
    // The reciprocal of 1.7e38 is about 5.9e-39, below the smallest normal float, so multiplying
    // by it would lose bits where division gives exactly 1. y is copied before the zero is set, so
    // element 9 becomes infinity.
    std::vector<float> val(m, 1.7e38f), y = val, expected(m, 1);
    val[9] = 0;
    expected[9] = infinity;
    vtr_spblas_sdia1nd_nf__svout_seq(&m, val.data(), &m, idiag, &ndiag, y.data());
    EXPECT_EQ(y, expected);
}

// Positions count from 1, and status is -1 if a non-unit name finds no main diagonal. An empty
// strict range mostly ends before it starts, as 3 to 2 for uu on {-4, 0}, but un gives 2 to 2
// there, the main diagonal itself.
TEST(DiaFinders, ReportTheRangesOfEachTriangle) {
    using Found = std::array<Index, 5>;  // dfirst, dlast, tfirst, tlast, status
    const struct {
        std::vector<Index> distances;
        Found ln, lu, un, uu;
    } cases[] = {
        {{-3, -1, 0, 2, 5}, {1, 2, 1, 3, 0}, {1, 2, 1, 3, 0}, {4, 5, 3, 5, 0}, {4, 5, 3, 5, 0}},
        {{-2, 1, 4}, {1, 1, 1, 2, -1}, {1, 1, 1, 2, 0}, {3, 3, 2, 3, -1}, {2, 3, 2, 3, 0}},
        {{-4, 0}, {1, 1, 1, 2, 0}, {1, 1, 1, 2, 0}, {2, 2, 2, 2, 0}, {3, 2, 2, 2, 0}},
        {{0, 3}, {1, 0, 1, 1, 0}, {1, 0, 1, 1, 0}, {2, 2, 1, 2, 0}, {2, 2, 1, 2, 0}},
        {{-5, -2}, {1, 2, 1, 3, -1}, {1, 2, 1, 3, 0}, {2, 2, 3, 2, -1}, {3, 2, 3, 2, 0}},
        {{}, {1, 0, 1, 1, -1}, {1, 0, 1, 1, 0}, {0, 0, 1, 0, -1}, {1, 0, 1, 0, 0}},
    };
    for (const auto& c : cases) {
        const auto find = [&](auto finder) {
            const Index ndiag = c.distances.size();
            Found f;
            // The guarded copy is a temporary that lives until the end of this statement, long
            // enough for the call.
            finder(guarded(c.distances).data(), &ndiag, &f[0], &f[1], &f[2], &f[3], &f[4]);
            return f;
        };
        EXPECT_EQ(find(vtr_spblas_find_diag_par_ln), c.ln);
        EXPECT_EQ(find(vtr_spblas_find_diag_par_lu), c.lu);
        EXPECT_EQ(find(vtr_spblas_find_diag_par_un), c.un);
        EXPECT_EQ(find(vtr_spblas_find_diag_par_uu), c.uu);
    }
}

}  // namespace
}  // namespace vtr::test
