// The passes after the first. Each joins `radix` transforms that lie one after the other into one, and they
// differ only in where the results go.
#include "fft/butterflies.hpp"

namespace vtr::fft {
namespace {

// put(vector, value) for one joined transform.
template <int Radix, RealElement R>
VTR_INLINE void join(const Pass<R>& pass, Index span, const Split<R>* twiddles, const Split<R>* data,
                     auto put) {
    for (Index v = 0; v < span; ++v, twiddles += (Radix == any_radix ? pass.radix : Radix) - 1) {
        const auto twiddled = [&](Index q) VTR_INLINE_LAMBDA -> Split<R> {
            const Vec<R> re = in_register(data[v + q * span].re), im = in_register(data[v + q * span].im);
            if (q == 0) return {re, im};
            const Split<R>& w = twiddles[q - 1];
            return {re * w.re - im * w.im, re * w.im + im * w.re};
        };
        butterfly<Radix, Split<R>>(
            pass, twiddled,
            [](Split<R> x) VTR_INLINE_LAMBDA {
                return Split<R>{x.im, -x.re};
            },
            [&](Index k, Split<R> value) VTR_INLINE_LAMBDA { put(v + k * span, value); });
    }
}

template <RealElement R, int Radix>
void inner_pass(const Pass<R>& pass, Split<R>* work, Index vectors) {
    const Index span = pass.span, joined = span * pass.radix;
    const Split<R>* twiddles = pass.twiddles;
    for (Split<R>*data = work, *end = work + vectors; data < end; data += joined) {
        join<Radix>(pass, span, twiddles, data, [=](Index v, Split<R> value) VTR_INLINE_LAMBDA {
            data[v].re = value.re, data[v].im = value.im;
        });
    }
}

template <RealElement R, int Radix>
void last_pass(const Pass<R>& pass, Split<R>* work, const ComplexArray<R>& out, Direction direction) {
    constexpr int lanes = Vec<R>::lanes;
    const auto finish = [&](auto put)
                            VTR_INLINE_LAMBDA { join<Radix>(pass, pass.span, pass.twiddles, work, put); };
    if (auto* numbers = out.interleaved()) {
        return with_constant<Direction::forward, Direction::backward>(
            direction, [&](auto way) VTR_INLINE_LAMBDA {
                finish([=](Index v, Split<R> x) VTR_INLINE_LAMBDA {
                    if (way == Direction::backward) std::swap(x.re, x.im);
                    complex_from_parts(x.re, x.im).store(numbers + v * lanes);
                    complex_from_parts<1>(x.re, x.im).store(numbers + v * lanes + lanes / 2);
                });
            });
    }
    finish([target = out.facing(direction)](Index v, Split<R> x)
               VTR_INLINE_LAMBDA { x.re.store(target.re + v * lanes), x.im.store(target.im + v * lanes); });
}

auto with_radix(Index radix, auto body) {
    return with_constant<2, 3, 4, 5, 7, 8, 11, 13, any_radix>(radix, body);
}

}  // namespace

template <RealElement R>
InnerPass<R> find_inner_pass(Index radix) {
    return with_radix(radix, [](auto known) { return &inner_pass<R, known>; });
}

template <RealElement R>
LastPass<R> find_last_pass(Index radix) {
    return with_radix(radix, [](auto known) { return &last_pass<R, known>; });
}

#define INSTANTIATE(p, R)                            \
    template InnerPass<R> find_inner_pass<R>(Index); \
    template LastPass<R> find_last_pass<R>(Index);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::fft
