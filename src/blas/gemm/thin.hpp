// Thin products with a transposed B. Column j of op(B) is row j of B as it is stored, and has a cache line
// and often a page of its own for every term:
//
//     row j        x . . . . x . . . . x . . .        one x for each of the k terms
//     row j + 1    x . . . . x . . . . x . . .        shares their lines, if the cache still has them
//
// The small kernel takes such rows one after the other, which goes well as long as the cache holds a row's
// lines. Larger products reach it here in parts for which it does, or go along the stored columns instead.
// The sums and their order stay the same.
#pragma once

#include "blas/gemm/gemm.hpp"
#include "common/loops.hpp"
#include "common/work_buffer.hpp"

namespace vtr::blas {

// The fewest terms for which a part may be needed.
inline constexpr Index many_terms = 65;

// Whether the lines of a row of B outgrow the cache, so that copying them pays. With a multiple of 256 as
// leading dimension they all fall into a few sets of the cache, and some dozens fill those.
template <Element T>
constexpr bool row_outgrows_cache(Index terms, Index ld) {
    constexpr Index too_many = is_complex<T> ? 8192 : 3072;
    return ld % 256 == 0 ? terms >= many_terms : terms > too_many && ld >= 64;
}

// C += alpha op(A) op(B), term by term: in slices of some terms.
template <Element T>
void add_in_slices(const Product<T>& p) {
    constexpr Index terms_at_once = 512;
    for_each_block(p.k, terms_at_once, [&](Index l, Index terms) {
        Product<T> slice = p;
        slice.k = terms;
        slice.a = p.a.block(0, l);
        slice.b = p.b.block(l, 0);
        add_small_product(slice);
    });
}

// Which C is computed along the stored columns of B: one with at most so many rows, each at least so long.
template <Element T>
inline constexpr Index most_long_rows = is_complex<T> ? 1 : 3;
inline constexpr Index shortest_long_row = 64;

// The same for a few long rows of C, which are copied to the stack. Each column of the stored B is read along
// its length:
//
//     row of C      + = a(i, l) (alpha column l of B), element by element
template <Element T>
void add_to_long_rows(const Product<T>& p) {
    constexpr Index columns_at_once = 2048 / sizeof(T);
    alignas(16) T copy[most_long_rows<T>][columns_at_once];
    const Multiplier<T> alpha(p.alpha);
    const Matrix<const T> a = p.a.stored;
    const Matrix<const T> b = p.b.stored;

    for_each_block(p.n, columns_at_once, [&](Index j, Index columns) {
        const auto row_of_c = [&](Index i) { return p.c.block(i, j).row(0); };
        const auto add_terms = [&](Index i, Index l, auto count) {
            const auto factors = values_of<count>([&](int t) {
                return Vec<T>::broadcast(load(p.a.op == Op::none ? a.at(i, l + t) : a.at(l + t, i)));
            });
            for_each_vector<T, 1>(columns, [&](auto at) {
                Vec<T> sum = at.load(copy[i]);
                unroll<count>([&](int t) {
                    const Vec<T> element = conj_if(p.b.conjugated(), at.load(b.at(j, l + t)));
                    sum += factors[t] * (alpha * element);
                });
                at.store(copy[i], sum);
            });
        };

        for (Index i = 0; i < p.m; ++i) {
            for_each_vector<T, 1>(columns, [&](auto at) { at.store(copy[i], at.load(row_of_c(i))); });
        }
        Index l = 0;
        for (; l + 4 <= p.k; l += 4) {
            for (Index i = 0; i < p.m; ++i) add_terms(i, l, Constant<4>{});
        }
        for (; l < p.k; ++l) {
            for (Index i = 0; i < p.m; ++i) add_terms(i, l, Constant<1>{});
        }
        for (Index i = 0; i < p.m; ++i) {
            for_each_vector<T, 1>(columns, [&](auto at) { at.store(row_of_c(i), at.load(copy[i])); });
        }
    });
}

// C += alpha op(A) op(B) with a sum for each element of C: some columns of op(B) at a time are copied first.
// False, with nothing done, when memory is short.
template <Element T>
bool add_by_copied_columns(const Product<T>& p) {
    constexpr Index cache_line = 64 / sizeof(T);
    constexpr Index columns_at_once = 4 * cache_line;
    constexpr Index terms_at_once = 8;
    const Index ld = round_up(p.k, cache_line) + cache_line;  // no power of two
    const WorkBuffer<T> buffer(ld * std::min(p.n, columns_at_once));
    if (!buffer) return false;

    const Matrix<T> copy{buffer.data(), ld};
    for_each_block(p.n, columns_at_once, [&](Index j, Index columns) {
        for_each_block(p.k, terms_at_once, [&](Index l, Index terms) {
            const Matrix<const T> b = p.b.stored.block(j, l);
            for (Index c = 0; c < columns; ++c) {
                // Each column asks for one line of the next terms, which makes all of them.
                __builtin_prefetch(b.at(round_down(c, cache_line), terms_at_once + c % cache_line));
                for_each_vector<T, 1>(terms, [&](auto at) {
                    at.store(copy.at(l, c), conj_if(p.b.conjugated(), at.load(b.row(c))));
                });
            }
        });
        Product<T> part = p;
        part.n = columns;
        part.b = {Op::none, copy};
        part.c = p.c.block(0, j);
        add_small_product(part);
    });
    return true;
}

// C += alpha op(A) op(B) for a transposed B and many terms.
template <Element T>
[[gnu::noinline]] VTR_FLATTEN void add_thin_product(const Product<T>& p) {
    const bool term_by_term =
        p.a.op == Op::none || (is_complex<T> && p.a.op == Op::transpose && p.b.conjugated());
    if (term_by_term && p.m <= most_long_rows<T> && p.n >= shortest_long_row) {
        add_to_long_rows(p);
    } else if (term_by_term) {
        add_in_slices(p);
    } else if (p.n == 1 || !row_outgrows_cache<T>(p.k, p.b.stored.ld) || !add_by_copied_columns(p)) {
        add_small_product(p);
    }
}

}  // namespace vtr::blas
