// Statuses, memory, and the plain operations on arrays that the transforms and their users share.
#pragma once

#include <algorithm>
#include <cstring>
#include <memory>

#include "common/loops.hpp"
#include "service/allocator.hpp"

namespace vtr::fft {

enum Status : int32_t {
    FFT_STATUS_OK = 0,
    FFT_STATUS_BAD_LENGTH = -6,
    FFT_STATUS_NULL_POINTER = -8,
    FFT_STATUS_NO_MEMORY = -9,
    FFT_STATUS_BAD_ORDER = -15,
    FFT_STATUS_BAD_FLAG = -16,
    FFT_STATUS_WRONG_KIND = -17,
};

// A block at a multiple of 32; null for a size below 1.
inline void* fft_malloc(Index bytes) { return bytes > 0 ? serv_malloc_aligned32(bytes) : nullptr; }
inline void fft_free(void* block) { serv_free_aligned32(block); }

// The owner of a block of fft_malloc. It runs no destructor.
struct Free {
    void operator()(const void* block) const { fft_free(const_cast<void*>(block)); }
};
template <class T>
using Owned = std::unique_ptr<T, Free>;

// So many uninitialised elements; null when memory is short.
template <class T>
Owned<T[]> make_table(Index count) {
    return Owned<T[]>(static_cast<T*>(fft_malloc(count * sizeof(T))));
}

// Hands out the parts of a block one after the other, each at a multiple of 16. Without a block it hands out
// null and only counts. So one function lays tables out twice: first to learn their size, then to fill them.
class BlockCutter {
public:
    BlockCutter() = default;
    explicit BlockCutter(void* block) : block_(static_cast<std::byte*>(block)) {}

    template <class T>
    T* take(Index count) {
        const size_t start = round_up(bytes_, 16);
        bytes_ = start + count * sizeof(T);
        return block_ ? reinterpret_cast<T*>(block_ + start) : nullptr;
    }
    size_t bytes() const { return bytes_; }
    bool only_counts() const { return !block_; }

private:
    std::byte* block_ = nullptr;
    size_t bytes_ = 0;
};

// What the operations below answer: whether the arrays are there, and then whether they have an element.
template <class... T>
Status check_arrays(Index n, const T*... arrays) {
    if ((... || !arrays)) return FFT_STATUS_NULL_POINTER;
    return n < 1 ? FFT_STATUS_BAD_LENGTH : FFT_STATUS_OK;
}

template <class T>
Status zero_array(T* x, Index n) {
    const Status status = check_arrays(n, x);
    if (status == FFT_STATUS_OK) std::memset(x, 0, n * sizeof(T));
    return status;
}

inline Status fft_copy_bytes(const void* from, void* to, Index n) {
    const Status status = check_arrays(n, from, to);
    if (status == FFT_STATUS_OK) std::memcpy(to, from, n);
    return status;
}

// A factor of one touches nothing, and one of zero writes +0 whatever was there.
template <RealElement R>
Status scale_array(R factor, R* x, Index n) {
    if (factor == 0) return zero_array(x, n);
    const Status status = check_arrays(n, x);
    if (status == FFT_STATUS_OK && factor != 1)
        for_each_vector<R>(n, [=](auto at) { at.store(x, at.load(x) * factor); });
    return status;
}

// `to` may be `from`.
template <ComplexElement C>
Status copy_conjugates(const C* from, C* to, Index n) {
    const Status status = check_arrays(n, from, to);
    if (status == FFT_STATUS_OK) for_each_vector<C>(n, [=](auto at) { at.store(to, conj(at.load(from))); });
    return status;
}

template <ComplexElement C>
Status conjugate_array(C* x, Index n) {
    return copy_conjugates(x, x, n);
}

// to := a b, element by element; `to` may be a or b.
template <ComplexElement C>
Status multiply_arrays(const C* a, const C* b, C* to, Index n) {
    const Status status = check_arrays(n, a, b, to);
    if (status == FFT_STATUS_OK)
        for_each_vector<C>(n, [=](auto at) { at.store(to, at.load(a) * at.load(b)); });
    return status;
}

// b := a b
template <ComplexElement C>
Status multiply_into(const C* a, C* b, Index n) {
    return multiply_arrays(a, b, b, n);
}

inline Status fft_zero_bytes(void* x, Index n) { return zero_array(static_cast<char*>(x), n); }

// The same under names that end in the letter of a precision, s or d.
#define VTR_NAME_ARRAY_OPERATIONS(p, R)                                              \
    inline constexpr auto fft_zero_real_##p = zero_array<R>;                         \
    inline constexpr auto fft_zero_complex_##p = zero_array<Complex<R>>;             \
    inline constexpr auto fft_scale_##p = scale_array<R>;                            \
    inline constexpr auto fft_copy_conj_complex_##p = copy_conjugates<Complex<R>>;   \
    inline constexpr auto fft_conj_inplace_kernel_##p = conjugate_array<Complex<R>>; \
    inline constexpr auto fft_complex_multiply_##p = multiply_arrays<Complex<R>>;    \
    inline constexpr auto fft_complex_multiply_inplace_##p = multiply_into<Complex<R>>;
VTR_FOR_REAL_PRECISIONS(VTR_NAME_ARRAY_OPERATIONS)

// A complex number of 16-bit integers. The conjugate of an imaginary part of -32768 is 32767.
struct ComplexInt16 {
    int16_t re, im;

    constexpr ComplexInt16 conjugate() const { return {re, int16_t(-std::max<int>(im, -32767))}; }
};

// `to` may be `from`.
inline Status fft_copy_conj_kernel_i16(const ComplexInt16* from, ComplexInt16* to, Index n) {
    const Status status = check_arrays(n, from, to);
    if (status != FFT_STATUS_OK) return status;
    for (Index i = 0; i < n; ++i) store(to + i, load(from + i).conjugate());
    return FFT_STATUS_OK;
}

inline Status fft_conj_inplace_kernel_i16(ComplexInt16* x, Index n) {
    return fft_copy_conj_kernel_i16(x, x, n);
}

// `copy` receives the numbers, and `mirror` their conjugates in the opposite order.
inline Status fft_copy_and_mirror_conj_kernel_i16(const ComplexInt16* from, ComplexInt16* copy,
                                                  ComplexInt16* mirror, Index n) {
    const Status status = check_arrays(n, from, copy, mirror);
    if (status != FFT_STATUS_OK) return status;
    for (Index i = 0; i < n; ++i) {
        const ComplexInt16 value = load(from + i);
        store(copy + i, value);
        store(mirror + n - 1 - i, value.conjugate());
    }
    return FFT_STATUS_OK;
}

}  // namespace vtr::fft
