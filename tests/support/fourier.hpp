// The Fourier transform as its defining sum, in higher precision.
#pragma once

#include <numbers>

#include "support/arrays.hpp"

namespace vtr::test {

class Fourier {
public:
    // sign is -1 forward and 1 backward.
    Fourier(Index n, int sign) : roots_(n) {
        for (Index k = 0; k < n; ++k)
            roots_[k] = std::polar(1.0L, sign * 2 * std::numbers::pi_v<long double> * k / n);
    }

    // X(k) for the values x(j).
    Wide frequency(Index k, auto x) const {
        const Index n = roots_.size();
        long double re = 0, im = 0;
        for (Index j = 0, angle = 0; j < n; ++j) {
            const Wide value = x(j), w = roots_[angle];
            re += value.real() * w.real() - value.imag() * w.imag();
            im += value.real() * w.imag() + value.imag() * w.real();
            angle += k;
            if (angle >= n) angle -= n;
        }
        return {re, im};
    }

    // Whether actual(k) is scale X(k) for the values x(j) of size 1, to the rounding of T. Of a long
    // transform only some frequencies are summed.
    template <Element T>
    testing::AssertionResult matches(auto x, auto actual, long double scale = 1) const {
        const Index n = roots_.size(), count = n <= 130 ? n : 5;
        for (Index sample = 0; sample < count; ++sample) {
            const Index k = count == n ? sample : std::array<Index, 5>{0, 1, n / 2, n * 5 / 7, n - 1}[sample];
            auto close = is_close<T>(actual(k), frequency(k, x) * scale,
                                     std::abs(scale) * std::sqrt(n) * (2 + std::log2(n)));
            if (!close) return close << " at " << k << " of " << n;
        }
        return testing::AssertionSuccess();
    }

private:
    std::vector<Wide> roots_;
};

// The spectrum of n reals as the formats hold it: 'm' permuted, 'k' packed, 's' with its two zeros.
template <RealElement R>
Complex<R> spectrum_at(const TestVector<R>& x, Index n, char format, Index k) {
    if (2 * k > n) return conj(spectrum_at(x, n, format, n - k));
    if (k == 0) return {x[0], 0};
    if (2 * k == n) return {x[format == 'm' ? 1 : format == 'k' ? n - 1 : n], 0};
    const Index place = format == 's' || (format == 'm' && n % 2 == 0) ? 2 * k : 2 * k - 1;
    return {x[place], x[place + 1]};
}

}  // namespace vtr::test
