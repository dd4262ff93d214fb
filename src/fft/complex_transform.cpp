// A complex transform is a codelet if it is short, passes if its factors are small, and else a convolution.
// This file makes that choice and holds the convolution.
#include <bit>

#include "fft/factors.hpp"
#include "fft/root_table.hpp"
#include "fft/transforms.hpp"

namespace vtr::fft {
namespace {

// The longest codelet of each precision spills too many registers, and those of 47 and 59 have one
// convolution inside another.
template <RealElement R>
bool passes_beat_codelet(Index n) {
    return n == longest_complex_codelet<R> || n == 47 || n == 59;
}

// The shortest length from `least` on that is a power of two, or 16 or more times a small odd number.
Index convenient_length(Index least) {
    Index best = std::bit_ceil(size_t(least));
    for (const Index odd : {3, 5, 7, 9, 15}) {
        const Index least_factor = std::max<Index>((least + odd - 1) / odd, 16);
        const Index power_of_two = std::bit_ceil(size_t(least_factor));
        best = std::min(best, odd * power_of_two);
    }
    return best;
}

}  // namespace

template <RealElement R>
bool ComplexTransform<R>::is_too_long(Index n) {
    return n >= LengthLimits<R>::convolved_below && factorise<R>(n).empty();
}

template <RealElement R>
ComplexCodelet<R> ComplexTransform<R>::codelet_for(Index n) {
    return passes_beat_codelet<R>(n) ? nullptr : find_complex_codelet<R>(n);
}

template <RealElement R>
Status ComplexTransform<R>::prepare(Index n, BlockCutter& tables, Method method) {
    n_ = n;
    if (method == Method::convolution) return prepare_convolution(tables);
    codelet_ = codelet_for(n);
    if (codelet_) return FFT_STATUS_OK;

    const bool has_small_factors = n <= LengthLimits<R>::largest_divisor || !factorise<R>(n).empty();
    if (has_small_factors) {
        prepare_passes(n, tables);
        return FFT_STATUS_OK;
    }
    if (is_too_long(n)) return FFT_STATUS_BAD_LENGTH;
    return prepare_convolution(tables);
}

template <RealElement R>
void ComplexTransform<R>::prepare_passes(Index length, BlockCutter& tables) {
    MixedRadix<R> plan(length);
    work_bytes_ = plan.work_bytes();
    passes_ = plan.lay_out(tables);
}

// Since 2 j k = j^2 + k^2 - (k - j)^2, with the chirp c(j) = exp(-i pi j^2 / n) the transform is
//
//     X(k) = c(k) sum of (x(j) c(j)) conj c(k - j),
//
// a convolution between two products (Bluestein). A cyclic one of any length m from 2 n - 1 on will do.
template <RealElement R>
Status ComplexTransform<R>::prepare_convolution(BlockCutter& tables) {
    const Index m = convenient_length(2 * n_ - 1);
    convolution_length_ = m;
    prepare_passes(m, tables);
    work_bytes_ += m * sizeof(C);
    chirp_ = tables.take<C>(n_);
    filter_ = tables.take<C>(m);
    if (tables.only_counts()) return FFT_STATUS_OK;

    const auto work = make_table<std::byte>(passes_->work_bytes());
    const auto root_memory = make_table<std::byte>(RootTable::bytes(2 * n_));
    if (!work || !root_memory) return FFT_STATUS_NO_MEMORY;

    // The filter also takes the 1 / m of the way back. Its negative indices lie at the end.
    zero_array(filter_, m);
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
    passes_->run(filter_, filter_, Direction::forward, work.get());
    return FFT_STATUS_OK;
}

template <RealElement R>
void ComplexTransform<R>::convolve(ComplexArray<const R> in, ComplexArray<R> out, Direction direction,
                                   R scale, void* work) const {
    const Index m = convolution_length_;
    C* signal = static_cast<C*>(work);
    void* work_of_passes = signal + m;
    const ComplexArray<const R> source = in.facing(direction);
    const ComplexArray<R> target = out.facing(direction);

    for (Index j = 0; j < n_; ++j) signal[j] = source[j] * chirp_[j];
    zero_array(signal + n_, m - n_);
    passes_->run(signal, signal, Direction::forward, work_of_passes);
    multiply_into<C>(filter_, signal, m);
    passes_->run(signal, signal, Direction::backward, work_of_passes);
    for (Index k = 0; k < n_; ++k) target.set(k, (signal[k] * chirp_[k]) * scale);
}

// Codelets only know interleaved numbers.
template <RealElement R>
void ComplexTransform<R>::run_codelet_on_parts(ComplexArray<const R> in, ComplexArray<R> out,
                                               Direction direction, R scale) const {
    C numbers[longest_complex_codelet<R>];
    for_each_vector<C>(
        n_, [&](auto at) { at.store(numbers, complex_from_parts(at.load(in.re), at.load(in.im))); });
    codelet_(numbers, numbers, scale, direction);
    for_each_vector<C>(n_, [&](auto at) {
        const Vec<C> x = at.load(numbers);
        at.store(out.re, real_parts(x));
        at.store(out.im, imaginary_parts(x));
    });
}

template <RealElement R>
void ComplexTransform<R>::scale_result(ComplexArray<R> out, R scale) const {
    if (out.interleaved()) {
        scale_array(scale, out.re, 2 * n_);
    } else {
        scale_array(scale, out.re, n_);
        scale_array(scale, out.im, n_);
    }
}

template <RealElement R>
Status OwningComplexTransform<R>::prepare(Index n, Method method) {
    BlockCutter counter;
    const Status status = ComplexTransform<R>::prepare(n, counter, method);
    if (status != FFT_STATUS_OK || counter.bytes() == 0) return status;
    tables_ = make_table<std::byte>(counter.bytes());
    if (!tables_) return FFT_STATUS_NO_MEMORY;
    BlockCutter tables(tables_.get());
    return ComplexTransform<R>::prepare(n, tables, method);
}

template class ComplexTransform<float>;
template class ComplexTransform<double>;
template class OwningComplexTransform<float>;
template class OwningComplexTransform<double>;

}  // namespace vtr::fft
