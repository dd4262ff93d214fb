// An odd number n = r m of reals, seen as r rows of m. Transforms of length r go down the columns, twiddle
// factors follow, and row k is then the signal whose spectrum is X(k), X(k + r), X(k + 2 r), ... Since the
// data is real, the rows beyond r / 2 would only give the mirror images of the others: they are never formed,
// which saves nearly half of the work. A length that is short or has no small factor is a single row.
#include "fft/root_table.hpp"
#include "fft/transforms.hpp"

namespace vtr::fft {
namespace {

constexpr Index largest_column = 15;

void with_radix(Index radix, auto body) { with_constant<largest_column, 13, 11, 9, 7, 5, 3, 1>(radix, body); }

template <class C>
auto real_parts(C* z) {
    return Strided{as_reals(z), 2};
}
template <class C>
auto imaginary_parts(C* z) {
    return Strided{as_reals(z) + 1, 2};
}

// The twiddle factors exp(2 pi i j k / n) of row k are m cosines and m sines, from 2 m (k - 1) on.
template <int Radix, RealElement R>
void columns_forward(Index m, const R* in, const R* twiddles, Complex<R>* rows) {
    for_each_vector<R, 1>(m, [=](auto at) {
        const auto put = [&](int k, Vec<R> re, Vec<R> im) {
            at.store(real_parts(rows + k * m), re), at.store(imaginary_parts(rows + k * m), im);
        };
        const auto sums =
            Generator<Vec<R>, R>::template sums<Radix>([=](int q) { return at.load(in + q * m); });
        put(0, sums.c[0], Vec<R>::zero());
        unroll<Radix / 2>([&](int t) {
            const Vec<R> cosine = at.load(twiddles + 2 * t * m), sine = at.load(twiddles + (2 * t + 1) * m);
            const Vec<R> c = sums.c[t + 1], s = sums.s[t + 1];
            put(t + 1, c * cosine - s * sine, -(c * sine + s * cosine));
        });
    });
}

// Re - Im of a column's spectrum is its Hartley transform, which is its own inverse.
template <int Radix, RealElement R>
void columns_backward(Index m, const Complex<R>* rows, const R* twiddles, R* out, R scale) {
    for_each_vector<R, 1>(m, [=](auto at) {
        Vec<R> hartley[Radix];
        hartley[0] = at.load(real_parts(rows));
        unroll<Radix / 2>([&](int t) {
            const Vec<R> cosine = at.load(twiddles + 2 * t * m), sine = at.load(twiddles + (2 * t + 1) * m);
            const Vec<R> x = at.load(real_parts(rows + (t + 1) * m)),
                         y = at.load(imaginary_parts(rows + (t + 1) * m));
            const Vec<R> re = x * cosine - y * sine, im = x * sine + y * cosine;
            hartley[t + 1] = re - im, hartley[Radix - 1 - t] = re + im;
        });
        const auto sums = Generator<Vec<R>, R>::template sums<Radix>([&](int k) { return hartley[k]; });
        unroll<Radix>([&](int q) { at.store(out + q * m, sums.hartley(q) * scale); });
    });
}

}  // namespace

template <RealElement R>
Status OddRealTransform<R>::prepare(Index n) {
    if (row_transform_.is_too_long(n)) return FFT_STATUS_BAD_LENGTH;
    radix_ = largest_column;
    while (radix_ > 1 && (n % radix_ != 0 || n < 3 * radix_ * radix_)) radix_ -= 2;  // short rows are slow
    const Index m = row_length_ = n / radix_;
    if (const Status status = row_transform_.prepare(m); status != FFT_STATUS_OK || radix_ == 1)
        return status;

    twiddles_ = make_table<R>(n - m);
    const auto root_memory = make_table<std::byte>(RootTable::bytes(n));
    if (!twiddles_ || !root_memory) return FFT_STATUS_NO_MEMORY;
    const RootTable roots(n, n / 2, root_memory.get());
    for (Index t = 0; t < radix_ / 2; ++t) {
        for (Index j = 0; j < m; ++j) {
            const Complex<double> root = roots[j * (t + 1)];
            twiddles_[2 * t * m + j] = root.re;
            twiddles_[(2 * t + 1) * m + j] = root.im;
        }
    }
    return FFT_STATUS_OK;
}

template <RealElement R>
R OddRealTransform<R>::forward(const R* in, C* pairs, R scale, void* work) const {
    const Index r = radix_, m = row_length_;
    C* rows = static_cast<C*>(work);
    with_radix(r, [&](auto radix) { columns_forward<radix>(m, in, twiddles_.get(), rows); });
    for (Index k = 0; k <= r / 2; ++k) {
        C* row = rows + k * m;
        row_transform_.run(row, row, Direction::forward, 1, static_cast<std::byte*>(work) + rows_bytes());
        for (Index l = k == 0; l <= m / 2; ++l) store(pairs + r * l + k - 1, row[l] * scale);
        for (Index l = 1; k > 0 && l <= m / 2; ++l) store(pairs + r * l - k - 1, conj(row[m - l]) * scale);
    }
    return rows[0].re * scale;
}

template <RealElement R>
void OddRealTransform<R>::backward(R first, const C* pairs, R* out, R scale, void* work) const {
    const Index r = radix_, m = row_length_;
    C* rows = static_cast<C*>(work);
    for (Index k = 0; k <= r / 2; ++k) {
        C* row = rows + k * m;
        row[0] = k == 0 ? C{first, 0} : load(pairs + k - 1);
        for (Index l = 1; l <= m / 2; ++l) {
            row[l] = load(pairs + r * l + k - 1), row[m - l] = conj(load(pairs + r * l - k - 1));
        }
        row_transform_.run(row, row, Direction::backward, 1, static_cast<std::byte*>(work) + rows_bytes());
    }
    with_radix(r, [&](auto radix) { columns_backward<radix>(m, rows, twiddles_.get(), out, scale); });
}

template class OddRealTransform<float>;
template class OddRealTransform<double>;

}  // namespace vtr::fft
