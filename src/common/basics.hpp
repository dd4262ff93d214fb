// What every file of the library needs: the index type, rounding of sizes, access to memory that may
// be misaligned, and loops that unroll at compile time.
#pragma once

#include <vtr/types.h>

#include <array>
#include <type_traits>
#include <utility>

// For the pieces of an inner loop, whose values must stay in registers, and for a function that is to inline
// all that it calls. Under the sanitizers nothing stays in registers, and inlining only takes minutes.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#define VTR_INLINE inline
#define VTR_INLINE_LAMBDA
#define VTR_FLATTEN
#else
#define VTR_INLINE [[gnu::always_inline]] inline
#define VTR_INLINE_LAMBDA __attribute__((always_inline))
#define VTR_FLATTEN [[gnu::flatten]]
#endif

// For a large function or lambda that is only called inside a VTR_FLATTEN function. g++ inlines it from
// there, and VTR_INLINE would only make it optimise the same code once more. The flattening of clang ends
// after one level.
#ifdef __clang__
#define VTR_FLATTENED VTR_INLINE_LAMBDA
#else
#define VTR_FLATTENED
#endif

namespace vtr {

using Index = vtr_int;

// From the first element to the last, or back. A forward Fourier transform has exp(-2 pi i j k / n).
enum class Direction : bool { forward, backward };

// For value >= 0 and step > 0.
constexpr Index round_down(Index value, Index step) { return value / step * step; }
constexpr Index round_up(Index value, Index step) { return round_down(value + step - 1, step); }

// The first address from `address` on that is a multiple of `alignment`, a power of two.
template <class T>
T* align_up(T* address, size_t alignment) {
    return reinterpret_cast<T*>((reinterpret_cast<uintptr_t>(address) + alignment - 1) & -alignment);
}

// A caller's array may start at any byte, so its elements are read and written with `load` and
// `store`, never through the pointer itself. On this processor that costs nothing.
template <class T>
struct [[gnu::packed, gnu::may_alias]] Unaligned {
    T value;
};

template <class T>
VTR_INLINE T load(const T* address) {
    return reinterpret_cast<const Unaligned<T>*>(address)->value;
}

template <class T>
VTR_INLINE void store(T* address, std::type_identity_t<T> value) {
    reinterpret_cast<Unaligned<T>*>(address)->value = value;
}

// Hides how a loop's index moves. g++ would else prepare a pointer for each array and a count of rounds,
// which a short loop never repays.
VTR_INLINE Index opaque(Index index) {
    asm("" : "+r"(index));
    return index;
}

// A value known at compile time, as an argument: `[&](auto i) { std::get<i>(...); }`.
template <auto Value>
using Constant = std::integral_constant<decltype(Value), Value>;

// body(Constant<0>), ..., body(Constant<Count - 1>).
template <int Count, class Body>
VTR_INLINE constexpr void unroll(Body&& body) {
    const auto call_all = [&]<int... I>(std::integer_sequence<int, I...>)
                              VTR_INLINE_LAMBDA { (body(Constant<I>{}), ...); };
    call_all(std::make_integer_sequence<int, Count>{});
}

// {value(Constant<0>), ..., value(Constant<Count - 1>)}
template <int Count>
VTR_INLINE constexpr auto values_of(auto value) {
    std::array<decltype(value(Constant<0>{})), Count> all;
    unroll<Count>([&](auto c) VTR_INLINE_LAMBDA { all[c] = value(c); });
    return all;
}

// Turns a run-time value into a compile-time one: body(Constant<V>) for the V of the list that
// equals `value`, or for the last of the list when none does.
template <auto First, auto... Others, class Value, class Body>
VTR_INLINE constexpr decltype(auto) with_constant(Value value, Body&& body) {
    if constexpr (sizeof...(Others) > 0) {
        if (value != First) return with_constant<Others...>(value, body);
    }
    return body(Constant<First>{});
}

}  // namespace vtr
