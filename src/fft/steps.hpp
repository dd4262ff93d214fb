// The single steps of a long transform, for code that has work of its own between them; without such work a
// ComplexTransform is 1.4 to 4 times as fast. There are two ways to take one apart: into halves all the way
// down, or once into eight columns.
//
// clang-format off
//
//   x0 x1 x2 x3 x4 x5 x6 x7          x0  x1    x2  x3    x4  x5    x6  x7
//                                    x8  x9    x10 x11   x12 x13   x14 x15
//         reverse_bits               ...       ...       ...       ...
//                                    x56 x57   x58 x59   x60 x61   x62 x63
//   x0 x4 x2 x6 x1 x5 x3 x7          A   B     C   D     E   F     G   H
//   '---' '---' '---' '---'
//         join_neighbours                transform_column_pair, once for each pair
//   '---------' '---------'
//   '---------------------'          A0 ... A7 B0 ... B7 C0 ... C7  ...  H0 ... H7
//
//   X0 X1 X2 X3 X4 X5 X6 X7              join_columns
//
//                                    X0 X1 X2 X3  ...  X63
//
// clang-format on
//
// Between the steps of the second way the numbers are *grouped*: as many as a vector has lanes lie together,
// first their real parts and then their imaginary parts. In double precision that is
//
//     re0 re1 im0 im1  re2 re3 im2 im3  ...
//
// gather_block and its neighbours take a block of a matrix to a buffer and back, and can group the numbers on
// the way.
//
// Arrays may start at any byte, and nothing is scaled. No step takes memory, checks its arguments or can
// fail: the caller brings the RootTable of the whole length, and an OwningComplexTransform of that of a
// column.
#pragma once

#include <bit>
#include <cstring>

#include "fft/root_table.hpp"
#include "fft/transforms.hpp"

namespace vtr::fft {

// body(i, j) for the places i <= j below n, a power of two, whose numbers have each other's bits in the
// opposite order: for n = 8 they are (0, 0), (1, 4), (2, 2), (3, 6), (5, 5) and (7, 7).
template <class Body>
VTR_INLINE void for_each_reversed_pair(Index n, Body body) {
    // Reversal moves a tile of 4 x 4 places, in rows of n / 4, to one other tile. Each cache line that it
    // touches is then used at once.
    constexpr Index reversed_digit[] = {0, 2, 1, 3};
    const Index side = n >= 16 ? 4 : 1;
    const Index row_length = n / side;
    const Index tiles = row_length / side;
    Index reversed_tile = 0;
    for (Index tile = 0; tile < tiles; ++tile) {
        for (Index row = 0; row < side && tile <= reversed_tile; ++row) {
            for (Index column = 0; column < side; ++column) {
                const Index i = row * row_length + tile * side + column;
                const Index j =
                    reversed_digit[column] * row_length + reversed_tile * side + reversed_digit[row];
                if (tile < reversed_tile || i <= j) body(i, j);
            }
        }
        // One more flips the lowest bits up to the first 0, and so the highest ones of the reversed number.
        reversed_tile ^= tiles - (tiles >> (std::countr_one(size_t(tile)) + 1));
    }
}

// Each element changes places with the one whose number has the same bits in the opposite order.
template <class T>
void reverse_bits(T* x, Index n) {
    for_each_reversed_pair(n, [=](Index i, Index j) VTR_INLINE_LAMBDA {
        const T value = load(x + i);
        store(x + i, load(x + j));
        store(x + j, value);
    });
}

// The same into another array.
template <class T>
void copy_with_reversed_bits(const T* from, T* to, Index n) {
    for_each_reversed_pair(n, [=](Index i, Index j) VTR_INLINE_LAMBDA {
        store(to + j, load(from + i));
        store(to + i, load(from + j));
    });
}

// exp(-2 pi i k / n) forward and exp(2 pi i k / n) backward.
template <Direction Way, RealElement R>
VTR_INLINE Complex<R> twiddle_factor(const RootTable& roots, Index k) {
    const Complex<double> root = conj_if<(Way == Direction::forward)>(roots[k]);
    return {R(root.re), R(root.im)};
}

// x holds n / m transforms of length m, in the order of reversed bits. They are joined two by two, until
// there is one of length n. `roots` has order n. Of each pair, `block` numbers are joined before the next
// pair has its turn; this changes no result.
template <Direction Way, ComplexElement C>
void join_neighbours(C* x, Index n, Index m, const RootTable& roots, Index block) {
    constexpr Index most_factors = 256;
    C factors[most_factors];
    for (Index half = m; half < n; half *= 2) {
        for_each_block(half, std::min(block / 2, most_factors), [&](Index start, Index count) {
            const Index step = n / (2 * half);
            for (Index j = 0; j < count; ++j)
                factors[j] = twiddle_factor<Way, RealOf<C>>(roots, (start + j) * step);

            for (C* low = x + start; low < x + n; low += 2 * half) {
                C* high = low + half;
                for_each_vector<C, 1>(count, [=, &factors](auto at) {
                    const Vec<C> even = at.load(low);
                    const Vec<C> odd = at.load(high) * at.load(factors);
                    at.store(low, even + odd);
                    at.store(high, even - odd);
                });
            }
        });
    }
}

// The numbers from place i on, as many as a vector has lanes.
template <RealElement R>
VTR_INLINE Split<R> load_split(const ComplexArray<const R>& x, Index i) {
    if (x.interleaved()) {
        const auto first = Vec<R>::load(x.re + 2 * i);
        const auto second = Vec<R>::load(x.re + 2 * i + Vec<R>::lanes);
        if constexpr (Vec<R>::lanes == 2) {
            return {shuffle<0, 2>(first, second), shuffle<1, 3>(first, second)};
        } else {
            return {shuffle<0, 2, 4, 6>(first, second), shuffle<1, 3, 5, 7>(first, second)};
        }
    }
    return {Vec<R>::load(x.re + i), Vec<R>::load(x.im + i)};
}
template <RealElement R>
VTR_INLINE void store_split(const ComplexArray<R>& x, Index i, Split<R> value) {
    if (Complex<R>* numbers = x.interleaved()) {
        store_interleaved(numbers + i, value.re, value.im);
    } else {
        value.re.store(x.re + i);
        value.im.store(x.im + i);
    }
}

// The same where the numbers are grouped.
template <RealElement R>
VTR_INLINE Split<R> load_group(const R* x, Index i) {
    return {Vec<R>::load(x + 2 * i), Vec<R>::load(x + 2 * i + Vec<R>::lanes)};
}
template <RealElement R>
VTR_INLINE void store_group(R* x, Index i, Split<R> value) {
    value.re.store(x + 2 * i);
    value.im.store(x + 2 * i + Vec<R>::lanes);
}

// Makes a block of `rows` rows of so many numbers, `stride` apart, one piece of memory.
template <class T>
void gather_block(const T* from, T* to, Index stride, Index rows, Index columns) {
    for (Index row = 0; row < rows; ++row)
        std::memcpy(to + row * columns, from + row * stride, columns * sizeof(T));
}

// The same, and groups the numbers. Here and below, the columns must fill whole groups.
// Where g++ 14 sees that numbers are interleaved, it warns of the code for split ones; so it is not inlined.
template <RealElement R>
[[gnu::noinline]] void gather_groups(const ComplexArray<const R>& from, R* to, Index stride, Index rows,
                                     Index columns) {
    for (Index row = 0; row < rows; ++row) {
        for (Index column = 0; column < columns; column += Vec<R>::lanes)
            store_group(to, row * columns + column, load_split(from, row * stride + column));
    }
}

// The way back.
template <RealElement R>
[[gnu::noinline]] void scatter_groups(const ComplexArray<R>& to, const R* from, Index stride, Index rows,
                                      Index columns) {
    for (Index row = 0; row < rows; ++row) {
        for (Index column = 0; column < columns; column += Vec<R>::lanes)
            store_split(to, row * stride + column, load_group(from, row * columns + column));
    }
}

// What the numbers of a block are: interleaved like those of the matrix, or grouped.
enum BlockLayout : int32_t { FFT_BLOCK_INTERLEAVED = 0, FFT_BLOCK_GROUPED = 1 };

template <ComplexElement C>
void scatter_block(C* to, const C* from, Index stride, Index rows, Index columns, BlockLayout layout) {
    if (layout == FFT_BLOCK_GROUPED) {
        scatter_groups<RealOf<C>>(to, as_reals(from), stride, rows, columns);
        return;
    }
    for (Index row = 0; row < rows; ++row)
        std::memcpy(to + row * stride, from + row * columns, columns * sizeof(C));
}

// Transforms the first two columns of a matrix with n rows of eight numbers, and reads no others. `to`
// receives the 2 n results, grouped. `transform` has length n, a multiple of the lanes.
template <Direction Way, RealElement R>
void transform_column_pair(const ComplexArray<const R>& from, R* to, Index n,
                           const ComplexTransform<R>& transform, void* work) {
    Complex<R>* first = reinterpret_cast<Complex<R>*>(to);
    Complex<R>* second = first + n;
    for (Index row = 0; row < n; ++row) {
        store(first + row, from[8 * row]);
        store(second + row, from[8 * row + 1]);
    }
    transform.run(first, first, Way, 1, work);
    transform.run(second, second, Way, 1, work);
    gather_groups<R>(first, to, 0, 1, 2 * n);
}

// Joins the transforms of all eight columns, which lie one after the other, m grouped numbers each, into that
// of the whole. `roots` has order 8 m. Of each column, only the first `count` numbers are joined, a multiple
// of the lanes; they give the first so many numbers of each eighth of the result. An interleaved result may
// lie in the place of the columns.
template <Direction Way, RealElement R>
void join_columns(const R* from, const ComplexArray<R>& to, Index m, Index count, const RootTable& roots) {
    constexpr int lanes = Vec<R>::lanes;
    const auto quarter_turn = [](Split<R> x) VTR_INLINE_LAMBDA {
        return Way == Direction::forward ? Split<R>{x.im, -x.re} : Split<R>{-x.im, x.re};
    };
    for (Index j = 0; j < count; j += lanes) {
        const auto twiddled = [&](Index column) VTR_INLINE_LAMBDA {
            const Split<R> value = load_group(from, column * m + j);
            const auto factors = values_of<lanes>([&](int lane) VTR_INLINE_LAMBDA {
                return twiddle_factor<Way, R>(roots, column * (j + lane));
            });
            return column == 0 ? value : value * load_split<R>(factors.data(), 0);
        };
        const auto put = [&](Index eighth, Split<R> value)
                             VTR_INLINE_LAMBDA { store_split(to, eighth * m + j, value); };
        Generator<Split<R>, R>::template transform<8>(twiddled, quarter_turn, put);
    }
}

// The steps also have names of their own, which end in the letter of a precision. Where the numbers are
// split, the first argument of a gather and of a pair of columns, and the second of a join, is {re, im}.
#define VTR_NAME_STEPS_IN_DIRECTION(p, R, way)                                                               \
    inline constexpr auto fft_pow2_column_pair_##way##_complex_##p =                                         \
        transform_column_pair<Direction::way, R>;                                                            \
    inline constexpr auto fft_pow2_column_pair_##way##_split_##p = transform_column_pair<Direction::way, R>; \
    inline constexpr auto fft_radix8_combine_##way##_complex_##p = join_columns<Direction::way, R>;          \
    inline constexpr auto fft_radix8_combine_##way##_split_##p = join_columns<Direction::way, R>;            \
    inline constexpr auto fft_pow2_radix2_stages_##way##_complex_##p =                                       \
        join_neighbours<Direction::way, Complex<R>>;

#define VTR_NAME_STEPS(p, R)                                                                 \
    VTR_NAME_STEPS_IN_DIRECTION(p, R, forward)                                               \
    VTR_NAME_STEPS_IN_DIRECTION(p, R, backward)                                              \
    inline constexpr auto fft_bitrev_blocked_complex_##p = reverse_bits<Complex<R>>;         \
    inline constexpr auto fft_bitrev_blocked_real_##p = reverse_bits<R>;                     \
    inline constexpr auto fft_bitrev_swap_complex_##p = reverse_bits<Complex<R>>;            \
    inline constexpr auto fft_bitrev_swap_real_##p = reverse_bits<R>;                        \
    inline constexpr auto fft_bitrev_copy_complex_##p = copy_with_reversed_bits<Complex<R>>; \
    inline constexpr auto fft_bitrev_copy_real_##p = copy_with_reversed_bits<R>;             \
    inline constexpr auto fft_gather_block_complex_##p = gather_block<Complex<R>>;           \
    inline constexpr auto fft_scatter_block_complex_##p = scatter_block<Complex<R>>;         \
    inline constexpr auto fft_gather_block_split_##p = gather_groups<R>;                     \
    inline constexpr auto fft_scatter_block_split_##p = scatter_groups<R>;
VTR_FOR_REAL_PRECISIONS(VTR_NAME_STEPS)

inline constexpr auto fft_bitrev_swap_w4 = reverse_bits<uint32_t>;
inline constexpr auto fft_bitrev_swap_w8 = reverse_bits<uint64_t>;
inline constexpr auto fft_bitrev_copy_w4 = copy_with_reversed_bits<uint32_t>;
inline constexpr auto fft_bitrev_copy_w8 = copy_with_reversed_bits<uint64_t>;

}  // namespace vtr::fft
