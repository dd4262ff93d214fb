// Transforms of any length. Each is prepared twice: first with a BlockCutter that only counts the bytes of
// its tables, and then with a block of so many bytes at a multiple of 16, which must outlive it. Either may
// fail. From then on a transform is only read: it runs on any number of threads, each with a work area of
// work_bytes() at a multiple of 16. Input and output may be the same arrays, at any address. The result is
// multiplied by `scale`.
#pragma once

#include "fft/arrays.hpp"
#include "fft/mixed_radix.hpp"

namespace vtr::fft {

// A work area is cut into parts that start on cache lines.
template <class T>
constexpr size_t work_part_bytes(Index count) {
    return round_up(count * sizeof(T), 64);
}

// How a complex transform goes. The fastest way is a codelet if the length is short, passes if its factors
// are small, and else a convolution. A convolution is possible for any 2 <= n < 2^29.
enum class Method { fastest, convolution };

template <RealElement R>
class ComplexTransform {
public:
    using C = Complex<R>;

    // Whether the length would need a convolution beyond the limit for those.
    static bool is_too_long(Index n);
    // The codelet that `prepare` chooses; null for a length that goes another way.
    static ComplexCodelet<R> codelet_for(Index n);
    Status prepare(Index n, BlockCutter& tables, Method method = Method::fastest);
    size_t work_bytes() const { return work_bytes_; }

    // Input and output are both interleaved, or both split.
    VTR_INLINE void run(const ComplexArray<const R>& in, const ComplexArray<R>& out, Direction direction,
                        R scale, void* work) const {
        if (codelet_ && in.interleaved()) {
            codelet_(in.interleaved(), out.interleaved(), scale, direction);
        } else if (codelet_) {
            run_codelet_on_parts(in, out, direction, scale);
        } else if (chirp_) {
            convolve(in, out, direction, scale, work);
        } else {
            passes_->run(in, out, direction, work);
            if (scale != 1) scale_result(out, scale);
        }
    }

private:
    void prepare_passes(Index length, BlockCutter& tables);
    Status prepare_convolution(BlockCutter& tables);
    void run_codelet_on_parts(ComplexArray<const R> in, ComplexArray<R> out, Direction direction,
                              R scale) const;
    void convolve(ComplexArray<const R> in, ComplexArray<R> out, Direction direction, R scale,
                  void* work) const;
    void scale_result(ComplexArray<R> out, R scale) const;

    Index n_ = 0;
    size_t work_bytes_ = 0;
    ComplexCodelet<R> codelet_ = nullptr;
    const MixedRadix<R>* passes_ = nullptr;  // of n, or of the length of the convolution

    Index convolution_length_ = 0;
    C* chirp_ = nullptr;   // exp(-i pi j^2 / n), for j < n
    C* filter_ = nullptr;  // the spectrum of its conjugate, over the length of the convolution
};

// The same with a block of its own for the tables, so that it is prepared once.
template <RealElement R>
class OwningComplexTransform : public ComplexTransform<R> {
public:
    Status prepare(Index n, Method method = Method::fastest);

private:
    Owned<std::byte[]> tables_;
};

// A complex transform whose spectrum, if it is long, has the order of its reversed digits: with the factors
// r0, r1, ... of factors.hpp, place d0 + r0 (d1 + r1 ...) holds the frequency whose most significant digit is
// d0.
template <RealElement R>
class ScrambledTransform {
public:
    using C = Complex<R>;

    Status prepare(Index n, BlockCutter& tables);
    size_t work_bytes() const { return spectrum_bytes() + ordered_.work_bytes(); }
    void run(const C* in, C* out, Direction direction, R scale, void* work) const;

private:
    // Neighbouring digits of a place, as one digit of so many values, and what each adds to the frequency.
    struct DigitGroup {
        Index size;
        const uint32_t* frequencies;
    };

    template <class Body>
    void for_each_place(Body body) const;
    bool has_natural_order() const { return low_.size == 0; }
    size_t spectrum_bytes() const { return has_natural_order() ? 0 : work_part_bytes<C>(n_); }

    Index n_ = 0;
    ComplexTransform<R> ordered_;
    DigitGroup low_{}, middle_{}, high_{};  // empty where the order is the natural one
};

// Real data of an odd length, and the half of its spectrum that tells all: the real X(0), and the pairs (re,
// im) of X(1) to X(n / 2).
template <RealElement R>
class OddRealTransform {
public:
    using C = Complex<R>;

    Status prepare(Index n, BlockCutter& tables);
    size_t work_bytes() const { return rows_bytes() + row_transform_.work_bytes(); }
    // Answers X(0).
    R forward(const R* in, C* pairs, R scale, void* work) const;
    // `first` is X(0).
    void backward(R first, const C* pairs, R* out, R scale, void* work) const;

private:
    size_t rows_bytes() const { return work_part_bytes<C>((radix_ / 2 + 1) * row_length_); }

    Index radix_ = 0;
    Index row_length_ = 0;
    ComplexTransform<R> row_transform_;
    R* twiddles_ = nullptr;
};

// Real data of any length: a codelet, the transform above, or a complex transform of half the length.
template <RealElement R>
class RealTransform {
public:
    using C = Complex<R>;

    Status prepare(Index n, BlockCutter& tables);
    size_t work_bytes() const {
        if (forward_codelet_) return 0;
        if (n_ % 2 == 1) return odd_.work_bytes();
        return half_spectrum_bytes() + half_.work_bytes();
    }
    // `layout` is that of the spectrum, whichever side it is on.
    void run(const R* in, R* out, Direction direction, Layout layout, R scale, void* work) const;

private:
    void forward(const R* in, R* out, Spectrum spectrum, R scale, void* work) const;
    void backward(const R* in, R* out, Spectrum spectrum, R scale, void* work) const;
    size_t half_spectrum_bytes() const { return work_part_bytes<C>(n_ / 2); }

    Index n_ = 0;
    RealCodelet<R> forward_codelet_ = nullptr;
    RealCodelet<R> backward_codelet_ = nullptr;
    OddRealTransform<R> odd_;
    ComplexTransform<R> half_;
    C* twiddles_ = nullptr;
};

}  // namespace vtr::fft
