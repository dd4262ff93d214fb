// An odd number n = r m of reals, seen as r rows of m. Transforms of length r go down the columns, twiddle
// factors follow, and row k is then the signal whose spectrum is X(k), X(k + r), X(k + 2 r), ...
// With 3 rows of 5:
//
//     x0  x1  x2  x3  x4                  row 0  -->  X0  X3  X6  X9  X12
//     x5  x6  x7  x8  x9    -- columns    row 1  -->  X1  X4  X7  X10 X13     X10 = conj X5, X13 = conj X2
//     x10 x11 x12 x13 x14                (row 2  -->  X2  X5  X8  X11 X14)
//
// Since the data is real, the rows beyond r / 2 would only give the mirror images of the others: they are
// never formed, which saves nearly half of the work. A length that is short or has no small factor is a
// single row.
#include "fft/root_table.hpp"
#include "fft/transforms.hpp"

namespace vtr::fft {
namespace {

constexpr Index largest_column = 15;

// body(Constant<radix>), for an odd radix up to largest_column.
template <class Body>
void with_column_radix(Index radix, Body body) {
    with_constant<int{largest_column}, 13, 11, 9, 7, 5, 3, 1>(radix, body);
}

// The longest column that leaves rows of three times its length: shorter rows are slow.
Index choose_column_radix(Index n) {
    for (Index radix = largest_column; radix > 1; radix -= 2) {
        if (n % radix == 0 && n / radix >= 3 * radix) return radix;
    }
    return 1;
}

template <class C>
auto real_parts(C* z) {
    return Strided{as_reals(z), 2};
}
template <class C>
auto imaginary_parts(C* z) {
    return Strided{as_reals(z) + 1, 2};
}

// The twiddle factors exp(2 pi i j k / n) of each row k from 1 on: m cosines, then m sines.
template <class R>
struct RowTwiddles {
    R* table;
    Index m;

    R* cosines(Index k) const { return table + 2 * (k - 1) * m; }
    R* sines(Index k) const { return cosines(k) + m; }
};

template <int Radix, RealElement R>
void columns_forward(Index m, const R* in, RowTwiddles<const R> twiddles, Complex<R>* rows) {
    for_each_vector<R, 1>(m, [=](auto at) {
        const auto put = [&](int k, Vec<R> re, Vec<R> im) {
            at.store(real_parts(rows + k * m), re);
            at.store(imaginary_parts(rows + k * m), im);
        };
        const auto sums =
            Generator<Vec<R>, R>::template sums<Radix>([=](int q) { return at.load(in + q * m); });
        put(0, sums.c[0], Vec<R>::zero());
        unroll_from<1, Radix / 2>([&](int k) {
            // (C - i S) times the conjugate of the twiddle factor
            const Vec<R> cosine = at.load(twiddles.cosines(k));
            const Vec<R> sine = at.load(twiddles.sines(k));
            put(k, sums.c[k] * cosine - sums.s[k] * sine, -(sums.c[k] * sine + sums.s[k] * cosine));
        });
    });
}

// Re - Im of a column's spectrum is its Hartley transform, which is its own inverse.
template <int Radix, RealElement R>
void columns_backward(Index m, const Complex<R>* rows, RowTwiddles<const R> twiddles, R* out, R scale) {
    for_each_vector<R, 1>(m, [=](auto at) {
        Vec<R> hartley[Radix];
        hartley[0] = at.load(real_parts(rows));
        unroll_from<1, Radix / 2>([&](int k) {
            const Split<R> value{at.load(real_parts(rows + k * m)), at.load(imaginary_parts(rows + k * m))};
            const Split<R> twiddle{at.load(twiddles.cosines(k)), at.load(twiddles.sines(k))};
            const Split<R> product = value * twiddle;
            hartley[k] = product.re - product.im;
            hartley[Radix - k] = product.re + product.im;
        });
        const auto sums = Generator<Vec<R>, R>::template sums<Radix>([&](int k) { return hartley[k]; });
        unroll<Radix>([&](int q) { at.store(out + q * m, sums.hartley(q) * scale); });
    });
}

}  // namespace

template <RealElement R>
Status OddRealTransform<R>::prepare(Index n, BlockCutter& tables) {
    if (ComplexTransform<R>::is_too_long(n)) return FFT_STATUS_BAD_LENGTH;
    radix_ = choose_column_radix(n);
    row_length_ = n / radix_;
    if (const Status status = row_transform_.prepare(row_length_, tables); status != FFT_STATUS_OK) {
        return status;
    }
    if (radix_ == 1) return FFT_STATUS_OK;

    twiddles_ = tables.take<R>(n - row_length_);
    std::byte* root_memory = tables.take<std::byte>(RootTable::bytes(n));
    if (tables.only_counts()) return FFT_STATUS_OK;
    const RootTable roots(n, n / 2, root_memory);
    const RowTwiddles<R> twiddles{twiddles_, row_length_};
    for (Index k = 1; k <= radix_ / 2; ++k) {
        for (Index j = 0; j < row_length_; ++j) {
            const Complex<double> root = roots[j * k];
            twiddles.cosines(k)[j] = root.re;
            twiddles.sines(k)[j] = root.im;
        }
    }
    return FFT_STATUS_OK;
}

// Element l of row k is X(r l + k), and element m - l is the conjugate of X(r l - k). X(f) is pairs[f - 1].
template <RealElement R>
R OddRealTransform<R>::forward(const R* in, C* pairs, R scale, void* work) const {
    const Index r = radix_;
    const Index m = row_length_;
    C* rows = static_cast<C*>(work);
    void* other_work = static_cast<std::byte*>(work) + rows_bytes();
    with_column_radix(
        r, [&]<int Radix>(Constant<Radix>) { columns_forward<Radix, R>(m, in, {twiddles_, m}, rows); });

    // The second half of row 0 mirrors its own first half.
    row_transform_.run(rows, rows, Direction::forward, 1, other_work);
    for (Index l = 1; l <= m / 2; ++l) store(pairs + r * l - 1, rows[l] * scale);

    for (Index k = 1; k <= r / 2; ++k) {
        C* row = rows + k * m;
        row_transform_.run(row, row, Direction::forward, 1, other_work);
        store(pairs + k - 1, row[0] * scale);
        for (Index l = 1; l <= m / 2; ++l) {
            store(pairs + r * l + k - 1, row[l] * scale);
            store(pairs + r * l - k - 1, conj(row[m - l]) * scale);
        }
    }
    return rows[0].re * scale;
}

template <RealElement R>
void OddRealTransform<R>::backward(R first, const C* pairs, R* out, R scale, void* work) const {
    const Index r = radix_;
    const Index m = row_length_;
    C* rows = static_cast<C*>(work);
    void* other_work = static_cast<std::byte*>(work) + rows_bytes();
    for (Index k = 0; k <= r / 2; ++k) {
        C* row = rows + k * m;
        row[0] = k == 0 ? C{first, 0} : load(pairs + k - 1);
        for (Index l = 1; l <= m / 2; ++l) {
            row[l] = load(pairs + r * l + k - 1);
            row[m - l] = conj(load(pairs + r * l - k - 1));
        }
        row_transform_.run(row, row, Direction::backward, 1, other_work);
    }
    with_column_radix(r, [&]<int Radix>(Constant<Radix>) {
        columns_backward<Radix, R>(m, rows, {twiddles_, m}, out, scale);
    });
}

template class OddRealTransform<float>;
template class OddRealTransform<double>;

}  // namespace vtr::fft
