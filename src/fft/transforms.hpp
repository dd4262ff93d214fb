// Transforms of any length. Each is prepared once, which takes memory and may fail, and is then only read:
// it runs on any number of threads, each with a work area of work_bytes() at a multiple of 16. Input and
// output may be the same arrays.
#pragma once

#include "fft/arrays.hpp"
#include "fft/mixed_radix.hpp"

namespace vtr::fft {

// The factors of n as callers see them in a scrambled spectrum: a 2 if the 4s leave one, the 4s, and the odd
// primes in ascending order. There are none if n is a prime or has factors too large for passes of their own.
struct Factors {
    int count = 0;
    Index values[20];
};

template <RealElement R>
class ComplexTransform {
public:
    using C = Complex<R>;

    // For a length that would need a convolution beyond its limit.
    static bool is_too_long(Index n);
    Status prepare(Index n);
    // In place of `prepare`: by a convolution, whatever the factors of n and beyond that limit. 2 <= n <
    // 2^29.
    Status prepare_as_convolution(Index n) {
        n_ = n;
        return prepare_convolution();
    }
    size_t work_bytes() const { return work_bytes_; }

    VTR_INLINE void run(const ComplexArray<const R>& in, const ComplexArray<R>& out, Direction direction,
                        R scale, void* work) const {
        if (codelet_ && in.interleaved() && out.interleaved())
            return codelet_(in.interleaved(), out.interleaved(), scale, direction);
        if (codelet_ || chirp_)
            return codelet_ ? run_codelet_on_parts(in, out, direction, scale)
                            : convolve(in, out, direction, scale, work);
        passes_->run(in, out, direction, work);
        if (scale != 1) scale_result(out, scale);
    }

private:
    Status prepare_passes(Index length);
    Status prepare_convolution();
    void run_codelet_on_parts(ComplexArray<const R> in, ComplexArray<R> out, Direction direction,
                              R scale) const;
    void convolve(ComplexArray<const R> in, ComplexArray<R> out, Direction direction, R scale,
                  void* work) const;
    void scale_result(ComplexArray<R> out, R scale) const;

    Index n_ = 0;
    size_t work_bytes_ = 0;
    ComplexCodelet<R> codelet_ = nullptr;
    Owned<const MixedRadix<R>> passes_;  // of n, or of the length of the convolution
    Index convolution_length_ = 0;
    Owned<C[]> chirp_, filter_;
};

// The same with the spectrum of a long transform in the order of its reversed digits: place d0 + r0 (d1 + r1
// ...) holds the frequency whose most significant digit is d0.
template <RealElement R>
class ScrambledTransform {
public:
    using C = Complex<R>;

    Status prepare(Index n);
    size_t work_bytes() const { return ordered_bytes() + ordered_.work_bytes(); }
    void run(const C* in, C* out, Direction direction, R scale, void* work) const;

private:
    size_t ordered_bytes() const { return factors_.count > 0 ? round_up(n_ * sizeof(C), 64) : 0; }

    Index n_ = 0;
    Factors factors_;  // none where the order is the natural one
    ComplexTransform<R> ordered_;
};

// Real data of an odd length, and the half of its spectrum that tells all: X(0), and the pairs X(1) to
// X(n / 2).
template <RealElement R>
class OddRealTransform {
public:
    using C = Complex<R>;

    Status prepare(Index n);
    size_t work_bytes() const { return rows_bytes() + row_transform_.work_bytes(); }
    // Answers X(0).
    R forward(const R* in, C* pairs, R scale, void* work) const;
    void backward(R first, const C* pairs, R* out, R scale, void* work) const;

private:
    size_t rows_bytes() const { return round_up((radix_ / 2 + 1) * row_length_ * sizeof(C), 64); }

    Index radix_ = 0, row_length_ = 0;
    ComplexTransform<R> row_transform_;
    Owned<R[]> twiddles_;
};

template <RealElement R>
class RealTransform {
public:
    using C = Complex<R>;

    Status prepare(Index n);
    size_t work_bytes() const {
        return codelets_[0] ? 0 : n_ % 2 ? odd_.work_bytes() : numbers_bytes() + complex_.work_bytes();
    }
    void run(const R* in, R* out, Direction direction, Layout layout, R scale, void* work) const;

private:
    size_t numbers_bytes() const { return round_up(n_ / 2 * sizeof(C), 64); }

    Index n_ = 0;
    RealCodelet<R> codelets_[2] = {};
    OddRealTransform<R> odd_;
    ComplexTransform<R> complex_;
    Owned<C[]> twiddles_;
};

}  // namespace vtr::fft
