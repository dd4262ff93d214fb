// An even number of reals is half as many complex numbers, whose spectrum Z holds those of the even and of
// the odd values. With h = n / 2 and t(k) = (1 - i exp(-2 pi i k / n)) / 2,
//
//     X(k) = b + (a - b) t(k),   X(h - k) = conj(a - (a - b) t(k)),   where a = Z(k) and b = conj Z(h - k),
//
// and the same with conj t(k) leads back.
#include "fft/root_table.hpp"
#include "fft/transforms.hpp"

namespace vtr::fft {
namespace {

// For 0 < k < h. Element k of `from`, `to` and `twiddles` has the index k - 1.
template <Direction Way, ComplexElement C>
void mix_mirror_images(Index h, const C* from, C* to, const C* twiddles, RealOf<C> factor) {
    const Strided<const C> from_end{from + h - 2, -1};
    const Strided<C> to_end{to + h - 2, -1};
    for_each_vector<C, 2>(h / 2, [=](auto at) {
        const Vec<C> a = at.load(from), b = conj(at.load(from_end));
        const Vec<C> d = (a - b) * conj_if<Way == Direction::backward>(at.load(twiddles));
        at.store(to, (b + d) * factor);
        at.store(to_end, conj(a - d) * factor);
    });
}

}  // namespace

template <RealElement R>
Status RealTransform<R>::prepare(Index n) {
    n_ = n;
    for (const Direction direction : {Direction::forward, Direction::backward})
        codelets_[int(direction)] = find_real_codelet<R>(n, direction);
    if (codelets_[0]) return FFT_STATUS_OK;
    if (n % 2) return odd_.prepare(n);
    if (const Status status = complex_.prepare(n / 2)) return status;

    twiddles_ = make_table<C>(n / 4);
    const auto root_memory = make_table<std::byte>(RootTable::bytes(n));
    if (!twiddles_ || !root_memory) return FFT_STATUS_NO_MEMORY;
    const RootTable roots(n, n / 4, root_memory.get());
    for (Index k = 1; k <= n / 4; ++k) {
        const Complex<double> root = roots[k];
        twiddles_[k - 1] = {R((1 - root.im) / 2), R(-root.re / 2)};
    }
    return FFT_STATUS_OK;
}

template <RealElement R>
void RealTransform<R>::run(const R* in, R* out, Direction direction, Layout layout, R scale,
                           void* work) const {
    if (codelets_[0]) return codelets_[int(direction)](in, out, scale, layout);
    const Spectrum spectrum{n_, layout};
    const Index h = n_ / 2;
    C* z = static_cast<C*>(work);
    void* rest = static_cast<std::byte*>(work) + numbers_bytes();

    if (direction == Direction::forward) {
        C* pairs = reinterpret_cast<C*>(out + spectrum.first_pair());
        if (n_ % 2) return spectrum.store_ends(out, odd_.forward(in, pairs, scale, work), R{});
        complex_.run(reinterpret_cast<const C*>(in), z, direction, 1, rest);
        mix_mirror_images<Direction::forward>(h, z + 1, pairs, twiddles_.get(), scale);
        return spectrum.store_ends(out, (z[0].re + z[0].im) * scale, (z[0].re - z[0].im) * scale);
    }

    const C* pairs = reinterpret_cast<const C*>(in + spectrum.first_pair());
    if (n_ % 2) return odd_.backward(load(in), pairs, out, scale, work);
    const R first = load(in), middle = load(in + spectrum.middle());
    z[0] = C{first + middle, first - middle} * scale;
    mix_mirror_images<Direction::backward>(h, pairs, z + 1, twiddles_.get(), 2 * scale);
    complex_.run(z, reinterpret_cast<C*>(out), direction, 1, rest);
}

template class RealTransform<float>;
template class RealTransform<double>;

}  // namespace vtr::fft
