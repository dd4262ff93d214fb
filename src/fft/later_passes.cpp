// The passes after the first. Each joins `radix` transforms that lie one after the other into one. An inner
// pass and the last one differ only in where the results go.
#include "fft/butterflies.hpp"

namespace vtr::fft {
namespace {

// One butterfly across the transforms that are joined: value q is column[q span] times twiddle factor q.
template <int Radix, RealElement R, class Put>
VTR_INLINE void join_column(const Pass<R>& pass, const Split<R>* column, Index span, const Split<R>* twiddles,
                            Put put) {
    const auto twiddled = [&](Index q) VTR_INLINE_LAMBDA {
        const Split<R> value = in_register(column[q * span]);
        return q == 0 ? value : value * twiddles[q - 1];
    };
    const auto times_minus_i = [](Split<R> x) VTR_INLINE_LAMBDA { return Split<R>{x.im, -x.re}; };
    butterfly<Radix, Split<R>>(pass, twiddled, times_minus_i, put);
}

template <RealElement R, int Radix>
void inner_pass(const Pass<R>& pass, Split<R>* work, Index vectors) {
    const Index radix = radix_of<Radix>(pass);
    const Index span = pass.span;
    const Split<R>* const all_twiddles = pass.twiddles;
    for (Split<R>* joined = work; joined < work + vectors; joined += radix * span) {
        const Split<R>* twiddles = all_twiddles;
        for (Index v = 0; v < span; ++v) {
            join_column<Radix>(pass, joined + v, span, twiddles, [=](Index k, Split<R> x) VTR_INLINE_LAMBDA {
                // Part by part: g++ would copy a whole Split through the stack.
                joined[v + k * span].re = x.re;
                joined[v + k * span].im = x.im;
            });
            twiddles += radix - 1;
        }
    }
}

// store_at(position, x) writes a whole vector to the output, from that number on.
template <int Radix, Padding P, RealElement R, class StoreAt>
VTR_INLINE void join_into_rows(const Pass<R>& pass, const Split<R>* work, OutputRows rows, StoreAt store_at) {
    const Index radix = radix_of<Radix>(pass);
    const Index span = pass.span;
    // Once the compiler knows that rows are spans, the two share their offsets, and the steps back vanish.
    if constexpr (P == Padding::none) rows = OutputRows::without_padding(span, Vec<R>::lanes);
    const Split<R>* twiddles = pass.twiddles + rows.begin * (radix - 1);
    Index position = 0;
    Index v = rows.begin;
    while (v < rows.end) {
        const Index group_end = std::min(v + rows.group_vectors, rows.end);
        for (; v < group_end; ++v) {
            join_column<Radix>(pass, work + v, span, twiddles, [&](Index k, Split<R> x) VTR_INLINE_LAMBDA {
                store_at(position + k * rows.row_length, x);
            });
            twiddles += radix - 1;
            position += Vec<R>::lanes;
        }
        position -= rows.padding;
    }
}

// A backward transform has its parts exchanged in the work area, and gets them back here.
template <RealElement R, int Radix, Padding P>
void last_pass(const Pass<R>& pass, const Split<R>* work, const OutputRows& rows, const ComplexArray<R>& out,
               Direction direction) {
    Complex<R>* const numbers = out.interleaved();
    if (!numbers) {
        const ComplexArray<R> parts = out.facing(direction);
        join_into_rows<Radix, P>(pass, work, rows, [=](Index position, Split<R> x) VTR_INLINE_LAMBDA {
            x.re.store(parts.re + position);
            x.im.store(parts.im + position);
        });
    } else if (direction == Direction::forward) {
        join_into_rows<Radix, P>(pass, work, rows, [=](Index position, Split<R> x) VTR_INLINE_LAMBDA {
            store_interleaved(numbers + position, x.re, x.im);
        });
    } else {
        join_into_rows<Radix, P>(pass, work, rows, [=](Index position, Split<R> x) VTR_INLINE_LAMBDA {
            store_interleaved(numbers + position, x.im, x.re);
        });
    }
}

// pass_of(Constant<radix>) for any radix that choose_next_radix answers.
template <class PassOf>
auto find_pass(Index radix, PassOf pass_of) {
    return with_constant<1, 2, 3, 4, 5, 7, 8, 11, 13, large_prime>(radix, pass_of);
}

}  // namespace

template <RealElement R>
InnerPass<R> find_inner_pass(Index radix) {
    return find_pass(radix, []<int Radix>(Constant<Radix>) { return &inner_pass<R, Radix>; });
}

template <RealElement R>
LastPass<R> find_last_pass(Index radix, Padding padding) {
    return find_pass(radix, [=]<int Radix>(Constant<Radix>) -> LastPass<R> {
        // A length that 4 divides has a first radix that needs no padding.
        if constexpr (Radix != 4 && Radix != 8) {
            if (padding == Padding::some) return last_pass<R, Radix, Padding::some>;
        }
        return last_pass<R, Radix, Padding::none>;
    });
}

#define INSTANTIATE(p, R)                            \
    template InnerPass<R> find_inner_pass<R>(Index); \
    template LastPass<R> find_last_pass<R>(Index, Padding);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::fft
