// An even number n of reals is h = n / 2 complex numbers, whose spectrum Z holds the spectra of the even and
// of the odd values. Each Z(k) and its mirror image Z(h - k) give two frequencies of the reals:
//
//     X(k) = b + (a - b) t(k),   X(h - k) = conj(a - (a - b) t(k)),   where a = Z(k) and b = conj Z(h - k),
//
// with the twiddle factor t(k) = (1 - i exp(-2 pi i k / n)) / 2. The same with conj t(k) leads back.
#include "fft/root_table.hpp"
#include "fft/transforms.hpp"

namespace vtr::fft {
namespace {

// The formulas above for 0 < k < h, times `factor`. In all three arrays, that of k has the index k - 1.
template <Direction Way, ComplexElement C>
void mix_mirror_images(Index h, const C* from, C* to, const C* twiddles, RealOf<C> factor) {
    const Strided<const C> from_end{from + h - 2, -1};
    const Strided<C> to_end{to + h - 2, -1};
    for_each_vector<C, 2>(h / 2, [=](auto at) {
        const Vec<C> a = at.load(from);
        const Vec<C> b = conj(at.load(from_end));
        const Vec<C> twiddled = (a - b) * conj_if<(Way == Direction::backward)>(at.load(twiddles));
        at.store(to, (b + twiddled) * factor);
        at.store(to_end, conj(a - twiddled) * factor);
    });
}

}  // namespace

template <RealElement R>
Status RealTransform<R>::prepare(Index n, BlockCutter& tables) {
    n_ = n;
    forward_codelet_ = find_real_codelet<R>(n, Direction::forward);
    backward_codelet_ = find_real_codelet<R>(n, Direction::backward);
    if (forward_codelet_) return FFT_STATUS_OK;
    if (n % 2 == 1) return odd_.prepare(n, tables);
    if (const Status status = half_.prepare(n / 2, tables); status != FFT_STATUS_OK) return status;

    twiddles_ = tables.take<C>(n / 4);
    std::byte* root_memory = tables.take<std::byte>(RootTable::bytes(n));
    if (tables.only_counts()) return FFT_STATUS_OK;
    const RootTable roots(n, n / 4, root_memory);
    for (Index k = 1; k <= n / 4; ++k) {
        const Complex<double> root = roots[k];
        twiddles_[k - 1] = {R((1 - root.im) / 2), R(-root.re / 2)};
    }
    return FFT_STATUS_OK;
}

template <RealElement R>
VTR_INLINE void RealTransform<R>::forward(const R* in, R* out, Spectrum spectrum, R scale, void* work) const {
    C* pairs = reinterpret_cast<C*>(out + spectrum.first_pair());
    if (n_ % 2 == 1) {
        const R first = odd_.forward(in, pairs, scale, work);
        spectrum.store_ends(out, first, R{});
        return;
    }
    C* z = static_cast<C*>(work);
    void* other_work = static_cast<std::byte*>(work) + half_spectrum_bytes();
    half_.run(reinterpret_cast<const C*>(in), z, Direction::forward, 1, other_work);
    mix_mirror_images<Direction::forward>(n_ / 2, z + 1, pairs, twiddles_, scale);
    spectrum.store_ends(out, (z[0].re + z[0].im) * scale, (z[0].re - z[0].im) * scale);
}

template <RealElement R>
VTR_INLINE void RealTransform<R>::backward(const R* in, R* out, Spectrum spectrum, R scale,
                                           void* work) const {
    const R first = load(in);
    const C* pairs = reinterpret_cast<const C*>(in + spectrum.first_pair());
    if (n_ % 2 == 1) {
        odd_.backward(first, pairs, out, scale, work);
        return;
    }
    C* z = static_cast<C*>(work);
    void* other_work = static_cast<std::byte*>(work) + half_spectrum_bytes();
    const R middle = load(in + spectrum.middle());
    // This makes 2 Z: the way back of half the length multiplies by h, where that of n multiplies by 2 h.
    z[0] = C{first + middle, first - middle} * scale;
    mix_mirror_images<Direction::backward>(n_ / 2, pairs, z + 1, twiddles_, 2 * scale);
    half_.run(z, reinterpret_cast<C*>(out), Direction::backward, 1, other_work);
}

template <RealElement R>
void RealTransform<R>::run(const R* in, R* out, Direction direction, Layout layout, R scale,
                           void* work) const {
    const RealCodelet<R> codelet = direction == Direction::forward ? forward_codelet_ : backward_codelet_;
    if (codelet) {
        codelet(in, out, scale, layout);
    } else if (direction == Direction::forward) {
        forward(in, out, Spectrum{n_, layout}, scale, work);
    } else {
        backward(in, out, Spectrum{n_, layout}, scale, work);
    }
}

template class RealTransform<float>;
template class RealTransform<double>;

}  // namespace vtr::fft
