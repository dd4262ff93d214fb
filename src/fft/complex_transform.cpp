// A complex transform is a codelet if it is short, passes if its factors are small, and else a convolution.
#include <bit>

#include "fft/root_table.hpp"
#include "fft/transforms.hpp"

namespace vtr::fft {
namespace {

template <RealElement R>
struct Limits {
    static constexpr bool in_double = sizeof(R) == 8;
    static constexpr Index largest_divisor = in_double ? 90 : 50;
    static constexpr Index convolved_below = Index{1} << (in_double ? 25 : 26);
    static constexpr Index scrambled_above = in_double ? 5000 : 2000;

    static constexpr Index largest_last_factor(Index n) {
        return n % (in_double ? 2 : 4) == 0 ? largest_radix : largest_divisor;
    }
};

template <RealElement R>
Factors factorise(Index n) {
    Factors factors;
    Index rest = n;
    const auto take = [&](Index factor) { factors.values[factors.count++] = factor, rest /= factor; };
    if (std::countr_zero(size_t(n)) % 2) take(2);
    while (rest % 4 == 0) take(4);
    for (Index d = 3; d * d <= rest; d += 2) {
        if (d > Limits<R>::largest_divisor) return {};
        while (rest % d == 0 && d * d <= rest) take(d);
    }
    if (factors.count == 0 || rest > Limits<R>::largest_last_factor(n)) return {};
    if (rest > 1) take(rest);
    return factors;
}

// The shortest length from `least` on that is a power of two times a small odd number.
Index convenient_length(Index least) {
    Index best = std::bit_ceil(size_t(least));
    for (const Index odd : {3, 5, 7, 9, 15})
        best =
            std::min<Index>(best, odd * std::bit_ceil(size_t(std::max<Index>((least + odd - 1) / odd, 16))));
    return best;
}

// body(place, frequency) for all places of a scrambled spectrum, in order.
void for_each_place(const Factors& factors, int digit, Index& place, Index frequency, Index weight,
                    auto body) {
    for (Index d = 0; d < factors.values[digit]; ++d, frequency += weight) {
        if (digit == 0) {
            body(place++, frequency);
        } else {
            for_each_place(factors, digit - 1, place, frequency, weight * factors.values[digit], body);
        }
    }
}

}  // namespace

template <RealElement R>
bool ComplexTransform<R>::is_too_long(Index n) {
    return n >= Limits<R>::convolved_below && factorise<R>(n).count == 0;
}

template <RealElement R>
Status ComplexTransform<R>::prepare(Index n) {
    n_ = n;
    // The longest codelet of each precision spills so many registers that two passes beat it.
    if (n < (std::same_as<R, double> ? 64 : 32)) codelet_ = find_complex_codelet<R>(n);
    if (codelet_) return FFT_STATUS_OK;
    if (n <= Limits<R>::largest_divisor || factorise<R>(n).count > 0) return prepare_passes(n);
    return is_too_long(n) ? FFT_STATUS_BAD_LENGTH : prepare_convolution();
}

template <RealElement R>
Status ComplexTransform<R>::prepare_passes(Index length) {
    void* memory = fft_malloc(MixedRadix<R>::bytes(length));
    if (!memory) return FFT_STATUS_NO_MEMORY;
    passes_.reset(MixedRadix<R>::build(length, memory));
    work_bytes_ = passes_->work_bytes();
    return FFT_STATUS_OK;
}

// Since 2 j k = j^2 + k^2 - (k - j)^2, the transform is a convolution with the chirp exp(i pi j^2 / n)
// between two products with its conjugate (Bluestein). A cyclic convolution of any length from 2 n - 1 on
// will do.
template <RealElement R>
Status ComplexTransform<R>::prepare_convolution() {
    const Index m = convolution_length_ = convenient_length(2 * n_ - 1);
    if (prepare_passes(m) != FFT_STATUS_OK) return FFT_STATUS_NO_MEMORY;
    chirp_ = make_table<C>(n_), filter_ = make_table<C>(m);
    const auto work = make_table<std::byte>(work_bytes_);
    const auto root_memory = make_table<std::byte>(RootTable::bytes(2 * n_));
    if (!chirp_ || !filter_ || !work || !root_memory) return FFT_STATUS_NO_MEMORY;
    work_bytes_ += m * sizeof(C);

    zero_array(filter_.get(), m);
    const RootTable roots(2 * n_, root_memory.get());
    Index square = 0;  // j^2 modulo 2 n
    for (Index j = 0; j < n_; ++j) {
        const Complex<double> root = roots[square];
        chirp_[j] = {R(root.re), R(-root.im)};
        filter_[j] = {R(root.re / m), R(root.im / m)};
        if (j > 0) filter_[m - j] = filter_[j];
        square += 2 * j + 1;
        if (square >= 2 * n_) square -= 2 * n_;
    }
    passes_->run(filter_.get(), filter_.get(), Direction::forward, work.get());
    return FFT_STATUS_OK;
}

template <RealElement R>
void ComplexTransform<R>::convolve(ComplexArray<const R> in, ComplexArray<R> out, Direction direction,
                                   R scale, void* work) const {
    const Index m = convolution_length_;
    C* signal = static_cast<C*>(work);
    in = in.facing(direction), out = out.facing(direction);
    for (Index j = 0; j < n_; ++j) signal[j] = in[j] * chirp_[j];
    zero_array(signal + n_, m - n_);
    passes_->run(signal, signal, Direction::forward, signal + m);
    multiply_into(filter_.get(), signal, m);
    passes_->run(signal, signal, Direction::backward, signal + m);
    for (Index k = 0; k < n_; ++k) out.set(k, (signal[k] * chirp_[k]) * scale);
}

template <RealElement R>
void ComplexTransform<R>::run_codelet_on_parts(ComplexArray<const R> in, ComplexArray<R> out,
                                               Direction direction, R scale) const {
    C numbers[longest_codelet];
    for (Index j = 0; j < n_; ++j) numbers[j] = in[j];
    codelet_(numbers, numbers, scale, direction);
    for (Index k = 0; k < n_; ++k) out.set(k, numbers[k]);
}

template <RealElement R>
void ComplexTransform<R>::scale_result(ComplexArray<R> out, R scale) const {
    scale_array(scale, out.re, n_ * out.step);
    if (!out.interleaved()) scale_array(scale, out.im, n_);
}

template <RealElement R>
Status ScrambledTransform<R>::prepare(Index n) {
    n_ = n;
    if (n > Limits<R>::scrambled_above && !std::has_single_bit(size_t(n))) factors_ = factorise<R>(n);
    return ordered_.prepare(n);
}

template <RealElement R>
void ScrambledTransform<R>::run(const C* in, C* out, Direction direction, R scale, void* work) const {
    if (factors_.count == 0) return ordered_.run(in, out, direction, scale, work);
    C* spectrum = static_cast<C*>(work);
    void* rest = static_cast<std::byte*>(work) + ordered_bytes();
    Index place = 0;
    if (direction == Direction::forward) {
        ordered_.run(in, spectrum, direction, scale, rest);
        for_each_place(factors_, factors_.count - 1, place, 0, 1,
                       [=](Index p, Index k) { store(out + p, spectrum[k]); });
    } else {
        for_each_place(factors_, factors_.count - 1, place, 0, 1,
                       [=](Index p, Index k) { spectrum[k] = load(in + p); });
        ordered_.run(spectrum, out, direction, scale, rest);
    }
}

#define INSTANTIATE(p, R)               \
    template class ComplexTransform<R>; \
    template class ScrambledTransform<R>;
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::fft
