// A 16-byte vector of any of the four element types, within SSE2, SSE3 and SSSE3. Its arithmetic
// rounds exactly as the scalar arithmetic of complex.hpp does, so a loop gives the same bits whether
// it takes its elements a vector at a time or one by one.
#pragma once

#include <tmmintrin.h>

#include <array>

#include "common/complex.hpp"

namespace vtr {

template <Element T>
struct Vec {
    using Value = T;
    using Real = RealOf<T>;
    using Register [[gnu::vector_size(16)]] = Real;
    static constexpr int lanes = 16 / sizeof(T);

    Register parts;  // the reals, in the order of memory

    VTR_INLINE static Vec zero() { return {Register{}}; }

    VTR_INLINE static Vec broadcast(T value) {
        if constexpr (std::same_as<T, float>) return {Register{value, value, value, value}};
        if constexpr (std::same_as<T, double>) return {Register{value, value}};
        if constexpr (std::same_as<T, Complex<float>>)
            return {Register{value.re, value.im, value.re, value.im}};
        if constexpr (std::same_as<T, Complex<double>>) return {Register{value.re, value.im}};
    }

    // `value` in one lane, +0 in the others.
    template <int Lane>
    VTR_INLINE static Vec in_lane(T value) {
        Register reals{};
        if constexpr (is_complex<T>) {
            reals[2 * Lane] = value.re;
            reals[2 * Lane + 1] = value.im;
        } else {
            reals[Lane] = value;
        }
        return {reals};
    }

    // Reads Count elements at any address, and not a byte more. Fewer than `lanes` are repeated to
    // fill the vector, so that the spare lanes raise no floating-point exception of their own.
    template <int Count = lanes>
    VTR_INLINE static Vec load(const T* address) {
        constexpr int bytes = Count * sizeof(T);
        static_assert(bytes == 4 || bytes == 8 || bytes == 16);
        if constexpr (bytes == 16) return {Register(_mm_loadu_ps(reinterpret_cast<const float*>(address)))};
        if constexpr (bytes == 8)
            return {Register(_mm_set1_pd(vtr::load(reinterpret_cast<const double*>(address))))};
        if constexpr (bytes == 4) return broadcast(vtr::load(address));
    }

    // For the library's own buffers: only an aligned vector can be the memory operand of an operation.
    VTR_INLINE static Vec load_aligned(const T* address) {
        return {Register(_mm_load_ps(reinterpret_cast<const float*>(address)))};
    }

    // Lane i from address_of(i), for i < Count; repeated as in `load`.
    template <int Count = lanes, class AddressOf>
    VTR_INLINE static Vec gather(AddressOf&& address_of) {
        if constexpr (Count == 1) {
            return load<1>(address_of(0));
        } else if constexpr (lanes == 2) {
            const auto half = [&](int i) {
                return vtr::load(reinterpret_cast<const double*>(address_of(i)));
            };
            return {Register(__m128d{half(0), half(1)})};
        } else {
            const auto part = [&](int i) { return vtr::load(address_of(i % Count)); };
            return {Register{part(0), part(1), part(2), part(3)}};
        }
    }

    // Writes the first Count lanes at any address.
    template <int Count = lanes>
    VTR_INLINE void store(T* address) const {
        constexpr int bytes = Count * sizeof(T);
        static_assert(bytes == 4 || bytes == 8 || bytes == 16);
        if constexpr (bytes == 16) _mm_storeu_ps(reinterpret_cast<float*>(address), __m128(parts));
        if constexpr (bytes == 8) vtr::store(reinterpret_cast<double*>(address), __m128d(parts)[0]);
        if constexpr (bytes == 4) vtr::store(address, parts[0]);
    }

    // Lane i to address_of(i), for i < Count.
    template <int Count = lanes, class AddressOf>
    VTR_INLINE void scatter(AddressOf&& address_of) const {
        unroll<Count>([&](int i) VTR_INLINE_LAMBDA {
            if constexpr (lanes == 1) {
                store(address_of(i));
            } else if constexpr (lanes == 2) {
                vtr::store(reinterpret_cast<double*>(address_of(i)), __m128d(parts)[i]);
            } else {
                vtr::store(address_of(i), parts[i]);
            }
        });
    }

    VTR_INLINE T operator[](int lane) const {
        if constexpr (is_complex<T>) {
            return {parts[2 * lane], parts[2 * lane + 1]};
        } else {
            return parts[lane];
        }
    }

    // The same 16 bytes as a vector of another type.
    template <Element U>
    VTR_INLINE Vec<U> as() const {
        return {typename Vec<U>::Register(parts)};
    }

    VTR_INLINE friend Vec operator+(Vec a, Vec b) { return {a.parts + b.parts}; }
    VTR_INLINE friend Vec operator-(Vec a, Vec b) { return {a.parts - b.parts}; }
    VTR_INLINE friend Vec operator-(Vec a) { return {-a.parts}; }
    VTR_INLINE friend Vec operator*(Vec a, Real factor) { return {a.parts * factor}; }
    VTR_INLINE friend Vec operator*(Real factor, Vec a) { return {a.parts * factor}; }
    VTR_INLINE Vec& operator+=(Vec other) { return *this = *this + other; }
    VTR_INLINE Vec& operator-=(Vec other) { return *this = *this - other; }
};

// The reals of a and b, numbered on from a's first, in the order Picks.
template <int... Picks, Element T>
VTR_INLINE Vec<T> shuffle(Vec<T> a, Vec<T> b) {
    return {__builtin_shufflevector(a.parts, b.parts, Picks...)};
}

// Four-byte words A, B, C, D of x. The integer shuffle, unlike the real ones, needs no copy of its operand.
template <int A, int B, int C, int D, Element T>
VTR_INLINE Vec<T> shuffle_words(Vec<T> x) {
    return {typename Vec<T>::Register(_mm_shuffle_epi32(__m128i(x.parts), _MM_SHUFFLE(D, C, B, A)))};
}

// Every pair of neighbouring reals (re, im) rearranged alike: First and Second are 0 for re, 1 for im.
template <int First, int Second, Element T>
VTR_INLINE Vec<T> shuffle_pairs(Vec<T> x) {
    if constexpr (sizeof(RealOf<T>) == 4) {
        return shuffle_words<First, Second, First + 2, Second + 2>(x);
    } else {
        return shuffle_words<2 * First, 2 * First + 1, 2 * Second, 2 * Second + 1>(x);
    }
}

// clang-format off
template <Element T> VTR_INLINE Vec<T> duplicate_real(Vec<T> x) { return shuffle_pairs<0, 0>(x); }
template <Element T> VTR_INLINE Vec<T> duplicate_imaginary(Vec<T> x) { return shuffle_pairs<1, 1>(x); }
template <Element T> VTR_INLINE Vec<T> swap_parts(Vec<T> x) { return shuffle_pairs<1, 0>(x); }
// clang-format on

// The lanes in the opposite order.
template <RealElement R>
VTR_INLINE Vec<R> reverse_lanes(Vec<R> x) {
    if constexpr (sizeof(R) == 4) {
        return shuffle_words<3, 2, 1, 0>(x);
    } else {
        return swap_parts(x);
    }
}

// Every lane moves up by Distance, which may be negative, and +0 fills the gap.
template <int Distance, RealElement R>
VTR_INLINE Vec<R> shift_lanes(Vec<R> x) {
    constexpr int bytes = Distance * int(sizeof(R));
    if constexpr (bytes > 0) {
        return {typename Vec<R>::Register(_mm_slli_si128(__m128i(x.parts), bytes))};
    } else {
        return {typename Vec<R>::Register(_mm_srli_si128(__m128i(x.parts), -bytes))};
    }
}

// Lane by lane.
template <RealElement R>
VTR_INLINE Vec<R> divide_lanes(Vec<R> a, Vec<R> b) {
    return {a.parts / b.parts};
}

// The complex numbers whose parts are in one half of the lanes of re and im, by default the first.
template <int Half = 0, RealElement R>
VTR_INLINE Vec<Complex<R>> complex_from_parts(Vec<R> re, Vec<R> im) {
    if constexpr (sizeof(R) == 4) {
        return shuffle<2 * Half, 2 * Half + 4, 2 * Half + 1, 2 * Half + 5>(re, im).template as<Complex<R>>();
    } else {
        return shuffle<Half, Half + 2>(re, im).template as<Complex<R>>();
    }
}

// The other way: the parts of all lanes of x, in the first lanes.
template <ComplexElement C>
VTR_INLINE Vec<RealOf<C>> real_parts(Vec<C> x) {
    if constexpr (sizeof(RealOf<C>) == 4) {
        return shuffle_words<0, 2, 0, 2>(x).template as<float>();
    } else {
        return x.template as<double>();
    }
}
template <ComplexElement C>
VTR_INLINE Vec<RealOf<C>> imaginary_parts(Vec<C> x) {
    return real_parts(swap_parts(x));
}

// (a.re - b.re, a.im + b.im)
template <ComplexElement C>
VTR_INLINE Vec<C> subtract_add(Vec<C> a, Vec<C> b) {
    if constexpr (sizeof(RealOf<C>) == 4) {
        return {_mm_addsub_ps(a.parts, b.parts)};
    } else {
        return {_mm_addsub_pd(a.parts, b.parts)};
    }
}

// Real by real: (a.re b.re, a.im b.im) for complex lanes.
template <Element T>
VTR_INLINE Vec<T> multiply_parts(Vec<T> a, Vec<T> b) {
    return {a.parts * b.parts};
}

// Flips the sign of each real whose counterpart in `signs` is -0.0; the others must be +0.0.
template <Element T>
VTR_INLINE Vec<T> flip_signs(Vec<T> x, Vec<T> signs) {
    return {typename Vec<T>::Register(_mm_xor_ps(__m128(x.parts), __m128(signs.parts)))};
}

template <Element T>
VTR_INLINE Vec<T> conj(Vec<T> x) {
    if constexpr (is_complex<T>) {
        return flip_signs(x, Vec<T>::broadcast({0.0, -0.0}));
    } else {
        return x;
    }
}

template <bool Conjugate, Element T>
VTR_INLINE Vec<T> conj_if(Vec<T> x) {
    return Conjugate ? conj(x) : x;
}

// The same for a choice made at run time, still without a branch in the loop.
template <Element T>
VTR_INLINE Vec<T> conj_if(bool conjugate, Vec<T> x) {
    if constexpr (is_complex<T>) {
        return flip_signs(x, Vec<T>::broadcast({0, conjugate ? RealOf<T>(-0.0) : 0}));
    } else {
        return x;
    }
}

// Every real without its sign.
template <Element T>
VTR_INLINE Vec<T> abs_parts(Vec<T> x) {
    const auto signs = Vec<RealOf<T>>::broadcast(-0.0).parts;
    return {typename Vec<T>::Register(_mm_andnot_ps(__m128(signs), __m128(x.parts)))};
}

enum class Extreme { largest, smallest };

// Lane by lane the larger (or smaller) of the two; `so_far` where x is NaN.
template <Extreme Wanted, RealElement R>
VTR_INLINE Vec<R> extreme(Vec<R> x, Vec<R> so_far) {
    constexpr bool larger = Wanted == Extreme::largest;
    if constexpr (sizeof(R) == 4) {
        return {larger ? _mm_max_ps(x.parts, so_far.parts) : _mm_min_ps(x.parts, so_far.parts)};
    } else {
        return {larger ? _mm_max_pd(x.parts, so_far.parts) : _mm_min_pd(x.parts, so_far.parts)};
    }
}

// The first two reals in double precision.
template <Element T>
VTR_INLINE Vec<double> to_double(Vec<T> x) {
    return {_mm_cvtps_pd(x.parts)};
}

// Two doubles rounded to single precision, as the first two reals.
template <Element T>
VTR_INLINE Vec<float> to_single(Vec<T> x) {
    return {_mm_cvtpd_ps(x.parts)};
}

// function(each lane of x, in double precision), rounded once to single precision.
template <class Function>
VTR_INLINE Vec<Complex<float>> in_double_precision(Vec<Complex<float>> x, Function function) {
    const auto first_lane = [&](Vec<Complex<float>> v) VTR_INLINE_LAMBDA {
        return to_single(function(to_double(v).as<Complex<double>>())).parts;
    };
    return {_mm_movelh_ps(first_lane(x), first_lane(shuffle_words<2, 3, 2, 3>(x)))};
}

// The first `count` lanes of x, and +0 in the others whatever they held.
template <RealElement R>
VTR_INLINE Vec<R> first_lanes(Vec<R> x, int count) {
    const __m128i kept = _mm_cmplt_epi32(_mm_setr_epi32(0, 4, 8, 12), _mm_set1_epi32(count * sizeof(R)));
    return {typename Vec<R>::Register(_mm_and_ps(__m128(x.parts), __m128(kept)))};
}

template <Element T>
VTR_INLINE Vec<T> operator*(Vec<T> a, Vec<T> b) {
    if constexpr (is_complex<T>) {
        return subtract_add(multiply_parts(a, duplicate_real(b)),
                            multiply_parts(swap_parts(a), duplicate_imaginary(b)));
    } else {
        return multiply_parts(a, b);
    }
}

// sum + x y with the four products added one at a time: ((re + xr yr) - xi yi, (im + xr yi) + xi yr).
template <ComplexElement C>
VTR_INLINE Vec<C> add_product(Vec<C> sum, Vec<C> x, Vec<C> y) {
    return subtract_add(sum + multiply_parts(duplicate_real(x), y),
                        multiply_parts(duplicate_imaginary(x), swap_parts(y)));
}

// The four real products of x and y, as (xr yr, xi yi) and (xi yr, xr yi). A sum of products keeps them apart
// until join_sums.
template <ComplexElement C>
VTR_INLINE std::array<Vec<C>, 2> products_by_parts(Vec<C> x, Vec<C> y) {
    return {multiply_parts(x, y), multiply_parts(swap_parts(x), y)};
}

// Real numbers, from the first lanes of x, times complex ones.
template <RealElement R>
VTR_INLINE Vec<Complex<R>> operator*(Vec<R> x, Vec<Complex<R>> y) {
    return multiply_parts(complex_from_parts(x, x), y);
}

// A factor that multiplies many vectors, with the lane moves of its side done once.
template <Element T>
class Multiplier {
public:
    Multiplier() = default;
    VTR_INLINE explicit Multiplier(T factor) : Multiplier(Vec<T>::broadcast(factor)) {}
    VTR_INLINE explicit Multiplier(Vec<T> factors) {
        if constexpr (is_complex<T>) {
            parts_ = {duplicate_real(factors), duplicate_imaginary(factors)};
        } else {
            parts_ = {factors};
        }
    }

    VTR_INLINE Vec<T> operator*(Vec<T> x) const {
        if constexpr (is_complex<T>) {
            return subtract_add(multiply_parts(x, parts_[0]), multiply_parts(swap_parts(x), parts_[1]));
        } else {
            return multiply_parts(x, parts_[0]);
        }
    }

private:
    std::array<Vec<T>, is_complex<T> ? 2 : 1> parts_;
};

// For products v x in which v may be conjugated and the result negated, as chosen at run time. The signs go
// into x, once for all the v that it meets, and the bits are those of the plain product.
template <Element T>
class ProductSigns {
public:
    ProductSigns() = default;
    VTR_INLINE ProductSigns(bool conjugate, bool negate) {
        const auto sign = [=](bool flip) { return flip != negate ? RealOf<T>(-0.0) : 0; };
        if constexpr (is_complex<T>) {
            masks_ = {Vec<T>::broadcast({sign(false), sign(conjugate)}),
                      Vec<T>::broadcast({sign(!conjugate), sign(false)})};
        } else {
            masks_ = {Vec<T>::broadcast(sign(false))};
        }
    }

    // The function from v to its product with x.
    VTR_INLINE auto times(Vec<T> x) const {
        if constexpr (is_complex<T>) {
            return [re = flip_signs(duplicate_real(x), masks_[0]),
                    im = flip_signs(duplicate_imaginary(x), masks_[1])](Vec<T> v) VTR_INLINE_LAMBDA {
                return multiply_parts(v, re) + multiply_parts(swap_parts(v), im);
            };
        } else {
            return [signed_x = flip_signs(x, masks_[0])](Vec<T> v) VTR_INLINE_LAMBDA { return v * signed_x; };
        }
    }

private:
    std::array<Vec<T>, parts_of<T>> masks_;
};

// A divisor of many vectors. The results are those of `quotient`.
template <Element T, Division How = Division::twice>
class Divisor {
public:
    Divisor() = default;
    explicit Divisor(T d) : value_(d) {
        if constexpr (is_complex<T>) {
            ordinary_ = squares_safely(d.re) && squares_safely(d.im);
            const Complex<double> wide = ordinary_ ? Complex<double>{d.re, d.im} : one<Complex<double>>;
            conjugate_ = Multiplier(conj(wide));
            norm_ = wide.re * wide.re + wide.im * wide.im;
            if (How == Division::by_reciprocal) norm_ = 1 / norm_;
        }
    }

    VTR_INLINE friend Vec<T> operator/(Vec<T> x, const Divisor& d) {
        if constexpr (!is_complex<T>) {
            return {x.parts / d.value_};
        } else if constexpr (sizeof(T) == 8) {
            if (!d.ordinary_) [[unlikely]]
                return d.slowly(x);
            return in_double_precision(x, [&](Vec<Complex<double>> wide) { return d.divide(wide); });
        } else {
            const auto size = abs_parts(x).parts;
            const auto safe = (size <= largest_safe) & ((size >= smallest_safe) | (size == 0));
            if (!d.ordinary_ || _mm_movemask_pd(__m128d(safe)) != 3) [[unlikely]]
                return d.slowly(x);
            return d.divide(x);
        }
    }

private:
    VTR_INLINE Vec<Complex<double>> divide(Vec<Complex<double>> x) const {
        const auto scaled = (conjugate_ * x).parts;
        return {How == Division::twice ? scaled / norm_ : scaled * norm_};
    }

    [[gnu::noinline, gnu::cold]] Vec<T> slowly(Vec<T> x) const {
        T results[Vec<T>::lanes];
        for (int lane = 0; lane < Vec<T>::lanes; ++lane) results[lane] = quotient<How>(x[lane], value_);
        return Vec<T>::load(results);
    }

    Multiplier<Complex<double>> conjugate_;
    double norm_;  // or its reciprocal
    T value_;
    bool ordinary_;
};

// Rows become columns in a square of `lanes` vectors.
template <Element T>
VTR_INLINE void transpose(std::array<Vec<T>, Vec<T>::lanes>& rows) {
    if constexpr (Vec<T>::lanes == 2) {
        const auto a = rows[0].template as<double>(), b = rows[1].template as<double>();
        rows = {shuffle<0, 2>(a, b).template as<T>(), shuffle<1, 3>(a, b).template as<T>()};
    } else if constexpr (Vec<T>::lanes == 4) {
        const auto low01 = shuffle<0, 4, 1, 5>(rows[0], rows[1]),
                   high01 = shuffle<2, 6, 3, 7>(rows[0], rows[1]);
        const auto low23 = shuffle<0, 4, 1, 5>(rows[2], rows[3]),
                   high23 = shuffle<2, 6, 3, 7>(rows[2], rows[3]);
        rows = {shuffle<0, 1, 4, 5>(low01, low23), shuffle<2, 3, 6, 7>(low01, low23),
                shuffle<0, 1, 4, 5>(high01, high23), shuffle<2, 3, 6, 7>(high01, high23)};
    }
}

// Makes the compiler forget where a value came from. It would otherwise load it again for each use
// in place of copying the register, and a loop that should wait for its multiplies waits for loads.
template <Element T>
VTR_INLINE Vec<T> in_register(Vec<T> x) {
    asm("" : "+x"(x.parts));
    return x;
}

// sum += term in the register that sum has. g++ would else put off the additions of an unrolled loop, and
// copy or spill its sums.
template <Element T>
VTR_INLINE void accumulate(Vec<T>& sum, Vec<T> term) {
    auto total = sum.parts;
    if constexpr (sizeof(RealOf<T>) == 4) {
        asm("addps %1, %0" : "+x"(total) : "x"(term.parts));
    } else {
        asm("addpd %1, %0" : "+x"(total) : "x"(term.parts));
    }
    sum.parts = total;
}

// The same for sum -= term.
template <Element T>
VTR_INLINE void deduct(Vec<T>& sum, Vec<T> term) {
    auto total = sum.parts;
    if constexpr (sizeof(RealOf<T>) == 4) {
        asm("subps %1, %0" : "+x"(total) : "x"(term.parts));
    } else {
        asm("subpd %1, %0" : "+x"(total) : "x"(term.parts));
    }
    sum.parts = total;
}

// sum += a b, real by real, as exactly two instructions that the compiler can neither separate nor
// spill around. `a` is consumed.
template <Element T>
VTR_INLINE void multiply_add(Vec<T>& sum, Vec<T> a, Vec<T> b) {
    auto total = sum.parts;  // an operand that is part of an array would pin the array to memory
    if constexpr (sizeof(RealOf<T>) == 4) {
        asm("mulps %2, %1\n\taddps %1, %0" : "+x"(total), "+x"(a.parts) : "x"(b.parts));
    } else {
        asm("mulpd %2, %1\n\taddpd %1, %0" : "+x"(total), "+x"(a.parts) : "x"(b.parts));
    }
    sum.parts = total;
}

// The same for a b that is read from memory. Compilers that may choose load it into a register first.
template <Element T>
VTR_INLINE void multiply_add_from_memory(Vec<T>& sum, Vec<T> a, const Vec<T>& b) {
    auto total = sum.parts;
    if constexpr (sizeof(RealOf<T>) == 4) {
        asm("mulps %2, %1\n\taddps %1, %0" : "+x"(total), "+x"(a.parts) : "m"(b.parts));
    } else {
        asm("mulpd %2, %1\n\taddpd %1, %0" : "+x"(total), "+x"(a.parts) : "m"(b.parts));
    }
    sum.parts = total;
}

}  // namespace vtr
