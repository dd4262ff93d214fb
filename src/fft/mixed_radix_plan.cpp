// The making of a mixed-radix plan: the choice of its radices, and its tables.
#include <bit>
#include <new>
#include <tuple>

#include "fft/mixed_radix.hpp"
#include "fft/root_table.hpp"

namespace vtr::fft {
namespace {

bool is_large_prime(Index radix) {
    return radix >= smallest_large_prime && smallest_prime_factor(radix) == radix;
}

// The radix that wastes the fewest lanes on padding. Among those 8 is the fastest up to a length that was
// found by measuring, since it fits the registers; beyond that the largest, for the fewest passes.
Index choose_first_radix(Index n, Index lanes) {
    const bool is_short = n < (lanes == 2 ? 131072 : 32768);
    const auto merit = [=](Index radix) {
        const double share_of_lanes = double(radix) / round_up(radix, lanes);
        const bool is_fast = is_short && radix == 8;
        return std::tuple(share_of_lanes, is_fast, radix);
    };
    Index best = 0;
    const auto consider = [&](Index radix) {
        if (best == 0 || merit(radix) > merit(best)) best = radix;
    };

    // With two lanes little is wasted anyway, and 25 and 27 do not repay their spills in a short transform.
    const Index largest_straight = lanes == 2 && n < 256 ? 16 : 27;
    for (const Index radix : straight_first_radices) {
        if (radix <= largest_straight && n % radix == 0) consider(radix);
    }
    for (Index rest = n; rest > 1;) {
        const Index prime = smallest_prime_factor(rest);
        if (prime >= smallest_large_prime) consider(prime);
        rest /= prime;
    }
    return best;
}

// Odd primes come first, while the data is in the cache; then fours until only eights are left.
Index choose_next_radix(Index rest) {
    const int twos = std::countr_zero(size_t(rest));
    const Index odd_part = rest >> twos;
    if (odd_part > 1) return smallest_prime_factor(odd_part);
    if (twos < 2) return rest;
    return twos % 3 == 0 ? 8 : 4;
}

template <RealElement R>
void fill_prime_tables(int p, uint8_t* powers, PrimeWeight<R>* weights) {
    const int g = primitive_root(p);
    const int pairs = p / 2;
    int power = 1;
    for (int m = 0; m < prime_table_length(p); ++m) {
        powers[m] = power;
        if (m < pairs) {
            const Complex<R> root = rounded<R>(unit_root(power, p));
            weights[m] = {Vec<R>::broadcast(root.re), Vec<R>::broadcast(root.im)};
        } else {
            weights[m] = {weights[m - pairs].cosine, -weights[m - pairs].sine};  // g^pairs is -1
        }
        power = power * g % p;
    }
}

}  // namespace

// Everything but the tables.
template <RealElement R>
MixedRadix<R>::MixedRadix(Index n) : n_(n) {
    const Index first_radix = choose_first_radix(n, lanes);
    const Index group_vectors = round_up(first_radix, lanes) / lanes;
    groups_ = n / first_radix;
    vectors_ = groups_ * group_vectors;
    passes_[0] = {.radix = first_radix, .span = group_vectors};

    last_level_ = 0;
    Index span = group_vectors;
    do {
        const Index radix = choose_next_radix(vectors_ / span);
        ++last_level_;
        passes_[last_level_] = {.radix = radix, .span = span};
        inner_passes_[last_level_] = find_inner_pass<R>(radix);
        span *= radix;
    } while (span < vectors_);

    first_pass_ = find_first_pass<R>(first_radix);
    const Index padding = group_vectors * lanes - first_radix;
    last_pass_ = find_last_pass<R>(last().radix, padding == 0 ? Padding::none : Padding::some);
    if (padding == 0) {
        output_rows_ = OutputRows::without_padding(last().span, lanes);
    } else {
        output_rows_ = {.begin = 0,
                        .end = last().span - 1,
                        .row_length = n / last().radix,
                        .group_vectors = group_vectors,
                        .padding = padding};
    }
}

template <RealElement R>
const MixedRadix<R>* MixedRadix<R>::lay_out(BlockCutter& block) {
    MixedRadix* place = block.take<MixedRadix>(1);
    uint32_t* places = block.take<uint32_t>(groups_);

    Split<R>* twiddles[most_passes];
    for (int level = 1; level <= last_level_; ++level) {
        twiddles[level] = block.take<Split<R>>(passes_[level].span * (passes_[level].radix - 1));
        passes_[level].twiddles = twiddles[level];
    }
    for (Pass<R>& pass : std::span(passes_, last_level_ + 1)) {
        if (!is_large_prime(pass.radix)) continue;
        auto* powers = block.take<uint8_t>(prime_table_length(pass.radix));
        auto* weights = block.take<PrimeWeight<R>>(prime_table_length(pass.radix));
        if (!block.only_counts()) fill_prime_tables(pass.radix, powers, weights);
        pass.powers = powers;
        pass.weights = weights;
    }
    // Only needed here, but it is small, and a block of its own could be refused.
    std::byte* root_memory = block.take<std::byte>(RootTable::bytes(n_));
    if (block.only_counts()) return nullptr;

    fill_places(places);
    places_ = places;
    const RootTable roots(n_, root_memory);
    for (int level = 1; level <= last_level_; ++level) fill_twiddles(passes_[level], roots, twiddles[level]);
    return new (place) MixedRadix(*this);
}

template <RealElement R>
size_t MixedRadix<R>::bytes(Index n) {
    BlockCutter counter;
    MixedRadix(n).lay_out(counter);
    return counter.bytes();
}

template <RealElement R>
const MixedRadix<R>* MixedRadix<R>::build(Index n, void* memory) {
    BlockCutter block(memory);
    return MixedRadix(n).lay_out(block);
}

// The last pass joins the transforms of every radix-th value, and wants those one after the other. So the
// lowest digit of a column's number, in the last radix, is the highest digit of its place, and so on down.
template <RealElement R>
void MixedRadix<R>::fill_places(uint32_t* places) const {
    Index radices[most_passes];
    for (int digit = 0; digit < last_level_; ++digit) radices[digit] = passes_[last_level_ - digit].radix;
    fill_digit_reversal(std::span(radices, last_level_), first().span, places);
}

// A pass that makes transforms of length m multiplies frequency k of its transform q by exp(-2 pi i q k / m).
template <RealElement R>
void MixedRadix<R>::fill_twiddles(const Pass<R>& pass, const RootTable& roots, Split<R>* twiddles) const {
    const Index group_size = first().radix;
    const Index joined_length = pass.span / first().span * group_size;
    const Index root_step = n_ / (joined_length * pass.radix);

    for (Index group = 0; group < joined_length; group += group_size) {
        for (Index start = 0; start < group_size; start += lanes) {
            // The lanes of the padding hold zeros, and may repeat the group's last factor.
            const auto frequencies =
                values_of<lanes>([&](int lane) { return group + std::min(start + lane, group_size - 1); });
            for (Index q = 1; q < pass.radix; ++q) {
                const auto factors = values_of<lanes>(
                    [&](int lane) VTR_INLINE_LAMBDA { return roots[q * root_step * frequencies[lane]]; });
                const auto cosines = values_of<lanes>([&](int lane) { return R(factors[lane].re); });
                const auto sines = values_of<lanes>([&](int lane) { return R(factors[lane].im); });
                twiddles->re = Vec<R>::gather([&](int lane) { return &cosines[lane]; });
                twiddles->im = -Vec<R>::gather([&](int lane) { return &sines[lane]; });
                ++twiddles;
            }
        }
    }
}

#define INSTANTIATE(p, R)                                               \
    template MixedRadix<R>::MixedRadix(Index);                          \
    template const MixedRadix<R>* MixedRadix<R>::lay_out(BlockCutter&); \
    template size_t MixedRadix<R>::bytes(Index);                        \
    template const MixedRadix<R>* MixedRadix<R>::build(Index, void*);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::fft
