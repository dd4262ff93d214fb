// The products in extended precision against plain loops in the same arithmetic that take one sum at a time.
#include "support/bench.hpp"
#include "xblas/scalar.hpp"

namespace vtr::bench {
namespace {

// Registers benchmarks that time the extended-precision matrix-vector products against plain
// loops. The suite walks element types, precisions and shapes; each add function turns one
// combination into a named run. When it starts, a run allocates its own Data, describes row i of
// the matrix to a generic loop, and hands that loop and the library call to compare. Both sides
// update the same y, and the library takes even its scalars by address, which is why the increment
// 1 has a name here.
const Index unit = 1;

template <Element T>
struct Data {
    std::vector<T> a, x, y;
    // With beta at 0.5, repeated updates of y stay bounded: they approach 2 alpha A x instead of
    // growing with the number of repetitions.
    T alpha = random_values<T>(1)[0], beta = from_real<T>(0.5);

    Data(Index elements, Index length)
        : a(random_values<T>(elements)), x(random_values<T>(length)), y(random_values<T>(length)) {}
};

// y := alpha A x + beta y. for_terms(i, add) calls add(j, element) along row i.
template <class Number, Element T, class ForTerms>
[[gnu::noinline, gnu::flatten]] void plain_product(Index rows, Data<T>& data, ForTerms for_terms) {
    for (Index i = 0; i < rows; ++i) {
        Number sum;
        for_terms(i, [&](Index j, T element) { sum = sum + Number::product(element, data.x[j]); });
        // Rounding to T happens once per row, after the sum and both scalings. Row i reads only
        // its own y[i], so y can be updated in place.
        data.y[i] = (sum * data.alpha + Number::product(data.y[i], data.beta)).rounded();
    }
}

template <Element T>
void compare(Run& run, int32_t prec, Index rows, Data<T>& data, auto for_terms, auto call) {
    // The run-time precision becomes the type Number here, outside the timed loop. The value
    // passed in serves only to carry that type.
    scalar::with_arithmetic<T>(prec, [&]<class Number>(Number) {
        run.against_loop([&] { plain_product<Number>(rows, data, for_terms); }, call);
    });
}

template <Element T>
std::string name_of(const char* routine, int32_t prec, const std::string& shape) {
    const char* precisions[] = {"single", "double", "indigenous", "extra"};
    // The codes must be consecutive from VTR_XBLAS_SINGLE in the order of the names; another code
    // would index outside the array.
    return "xblas/" + letter<T> + routine + "/" + precisions[prec - VTR_XBLAS_SINGLE] + "/" + shape;
}

template <Element T>
void add_general(int32_t prec, int32_t trans, Index m, Index n) {
    const bool transposed = trans != VTR_XBLAS_NO_TRANSPOSE;
    add(name_of<T>("gemv_x", prec, (transposed ? "T" : "N") + std::to_string(m) + "x" + std::to_string(n)),
        [=](Run& run) {
            // x needs n elements and y needs m, or the reverse when transposed. Both get the
            // larger, so 3x500 gives each 500.
            Data<T> d(m * n, std::max(m, n));
            // Storage is by columns with leading dimension m. With m = 3, i = 1 and j = 2, the
            // plain product reads a[1 + 2 * 3] = a[7], the transposed one a[1 * 3 + 2] = a[5].
            const Index down = transposed ? m : 1, across = transposed ? 1 : m, columns = transposed ? m : n;
            const auto for_terms = [&](Index i, auto add_term) {
                for (Index j = 0; j < columns; ++j) add_term(j, d.a[i * down + j * across]);
            };
            compare(run, prec, transposed ? n : m, d, for_terms, [&] {
                gemv_x<T>(&trans, &m, &n, &d.alpha, d.a.data(), &m, d.x.data(), &unit, &d.beta, d.y.data(),
                          &unit, &prec);
            });
        });
}

// With k diagonals on either side of the main one.
template <Element T>
void add_band(int32_t prec, Index n, Index k) {
    add(name_of<T>("gbmv_x", prec, std::to_string(n) + "k" + std::to_string(k)), [=](Run& run) {
        const int32_t trans = VTR_XBLAS_NO_TRANSPOSE;
        const Index ld = 2 * k + 1;
        Data<T> d(ld * n, n);
        const auto for_terms = [&](Index i, auto add_term) {
            // The band is clipped at the matrix edges. With k = 1 and ld = 3, row 0 covers columns
            // 0 and 1 and reads a[1] and a[3]; the main diagonal is at offset k of each column.
            const Index end = std::min(n, i + k + 1);
            for (Index j = std::max<Index>(0, i - k); j < end; ++j) add_term(j, d.a[k + i - j + j * ld]);
        };
        compare(run, prec, n, d, for_terms, [&] {
            gbmv_x<T>(&trans, &n, &n, &k, &k, &d.alpha, d.a.data(), &ld, d.x.data(), &unit, &d.beta,
                      d.y.data(), &unit, &prec);
        });
    });
}

template <Element T>
void add_symmetric(int32_t prec, Index n) {
    add(name_of<T>("symv_x", prec, std::to_string(n)), [=](Run& run) {
        const int32_t uplo = VTR_XBLAS_UPPER;
        Data<T> d(n * n, n);
        const auto for_terms = [&](Index i, auto add_term) {
            // Only the upper triangle is read, so elements left of the diagonal come from their
            // mirror images in column i. For n = 5, row 2 reads a[10] and a[11], then a[12], a[17]
            // and a[22].
            for (Index j = 0; j < i; ++j) add_term(j, d.a[j + i * n]);
            for (Index j = i; j < n; ++j) add_term(j, d.a[i + j * n]);
        };
        compare(run, prec, n, d, for_terms, [&] {
            symv_x<T>(&uplo, &n, &d.alpha, d.a.data(), &n, d.x.data(), &unit, &d.beta, d.y.data(), &unit,
                      &prec);
        });
    });
}

const Suite suite([] {
    for_each_type([]<class T>(T) {
        for (const int32_t prec : {VTR_XBLAS_SINGLE, VTR_XBLAS_DOUBLE, VTR_XBLAS_EXTRA}) {
            // Types built on double already work in double, so single would add no precision.
            if (prec == VTR_XBLAS_SINGLE && std::same_as<RealOf<T>, double>) continue;
            for (const int32_t trans : {VTR_XBLAS_NO_TRANSPOSE, VTR_XBLAS_TRANSPOSE}) {
                for (const auto& [m, n] : {std::pair{200, 200}, {5, 5}, {3, 500}, {2000, 2000}})
                    add_general<T>(prec, trans, m, n);
            }
            // These give 3, 21 and 101 diagonals.
            for (const Index k : {1, 10, 50}) add_band<T>(prec, 1000, k);
            for (const Index n : {5, 31, 200}) add_symmetric<T>(prec, n);
        }
    });
});

}  // namespace
}  // namespace vtr::bench
