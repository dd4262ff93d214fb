// The choice of radices, the tables, and the order in which the passes run.
#include "fft/mixed_radix.hpp"

#include <bit>
#include <new>
#include <span>
#include <tuple>

namespace vtr::fft {
namespace {

// The candidate that wastes the fewest lanes. Among those 8 is the fastest in the cache, since it fits the
// registers; else the largest, for the fewest passes.
Index choose_first_radix(Index n, Index lanes) {
    const auto merit = [&](Index radix) {
        return std::tuple(double(radix) / round_up(radix, lanes), n < 32768 && radix == 8, radix);
    };
    Index best = 0;
    for (Index radix = 2; radix <= std::min<Index>(n, largest_radix); ++radix) {
        if (n % radix != 0 || (radix > 16 && smallest_prime_factor(radix) != radix)) continue;
        if (best == 0 || merit(radix) > merit(best)) best = radix;
    }
    return best;
}

// Odd primes come first, while the data is in the cache; then fours until only eights are left.
Index choose_next_radix(Index rest) {
    const int twos = std::countr_zero(size_t(rest));
    if (rest >> twos > 1) return smallest_prime_factor(rest >> twos);
    return twos == 1 ? 2 : twos % 3 == 0 ? 8 : 4;
}

}  // namespace

template <RealElement R>
MixedRadix<R>::MixedRadix(Index n) {
    const Index first = choose_first_radix(n, lanes);
    transforms_ = n / first, vectors_ = round_up(first, lanes) / lanes;
    passes_[count_++] = {first, vectors_, nullptr, nullptr};
    for (Index rest = n / first; rest > 1; ++count_) {
        const Index radix = choose_next_radix(rest);
        passes_[count_] = {radix, vectors_, nullptr, nullptr};
        inner_passes_[count_] = find_inner_pass<R>(radix);
        rest /= radix, vectors_ *= radix;
    }
    first_pass_ = find_first_pass<R>(first);
    last_pass_ = count_ > 1 && first % lanes == 0 ? find_last_pass<R>(passes_[count_ - 1].radix) : nullptr;
}

template <RealElement R>
const MixedRadix<R>* MixedRadix<R>::build(Index n, void* memory) {
    auto* plan = new (memory) MixedRadix(n);
    plan->lay_out_tables(static_cast<std::byte*>(memory));
    return plan;
}

// Answers the size of the block; with memory, fills the tables too.
template <RealElement R>
size_t MixedRadix<R>::lay_out_tables(std::byte* memory) {
    size_t size = sizeof(*this);
    const auto take = [&]<class T>(const T*& table, Index count, auto fill) {
        const size_t start = round_up(size, 16);
        size = start + count * sizeof(T);
        if (memory) table = reinterpret_cast<T*>(memory + start), fill(reinterpret_cast<T*>(memory + start));
    };
    const Index first = passes_[0].radix, padded = passes_[0].span * lanes;
    take(places_, transforms_, [&](uint32_t* place) { fill_places(place, count_ - 1, 1, 0); });

    for (Pass<R>& pass : std::span(passes_, count_)) {
        take(pass.roots, pass.radix > 16 ? pass.radix : 0, [&](Complex<R>* roots) {
            for (Index k = 0; k < pass.radix && pass.radix > 16; ++k)
                roots[k] = rounded<R>(unit_root(k, pass.radix));
        });
        if (&pass == passes_) continue;
        const Index places = pass.span * lanes, length = places / padded * first * pass.radix;
        take(pass.twiddles, pass.span * (pass.radix - 1), [&](Split<R>* twiddles) {
            for (Index i = 0; i < places; ++i) {
                for (Index q = 1; q < pass.radix; ++q) {
                    const Root w = unit_root(q * (i / padded * first + i % padded), length);
                    Split<R>& entry = twiddles[i / lanes * (pass.radix - 1) + q - 1];
                    entry.re.parts[i % lanes] = w.cosine, entry.im.parts[i % lanes] = -w.sine;
                }
            }
        });
    }
    return size;
}

// The pass at `level` joins the subsequences of every radix-th value, and wants them one after the other.
template <RealElement R>
void MixedRadix<R>::fill_places(uint32_t* place, int level, Index stride, Index first) const {
    if (level == 0) return void(*place = first);
    const Pass<R>& pass = passes_[level];
    for (Index q = 0; q < pass.radix; ++q)
        fill_places(place + q * stride, level - 1, stride * pass.radix, first + q * pass.span);
}

// The passes 1 to `level` on so many vectors: pass by pass if they fit the cache, else piece by piece.
template <RealElement R>
void MixedRadix<R>::join_up_to(int level, Split<R>* work, Index vectors) const {
    constexpr Index cached_vectors = (16 << 10) / sizeof(Split<R>);
    if (vectors <= cached_vectors || level <= 1) {
        for (int l = 1; l <= level; ++l) inner_passes_[l](passes_[l], work, vectors);
        return;
    }
    const Index piece = passes_[level].span * passes_[level].radix;
    if (piece < vectors) {
        for (Index start = 0; start < vectors; start += piece) join_up_to(level, work + start, piece);
        return;
    }
    join_up_to(level - 1, work, vectors);
    inner_passes_[level](passes_[level], work, vectors);
}

template <RealElement R>
void MixedRadix<R>::run(const ComplexArray<const R>& in, const ComplexArray<R>& out, Direction direction,
                        void* work_area) const {
    auto* work = static_cast<Split<R>*>(work_area);
    const Pass<R>&first = passes_[0], &last = passes_[count_ - 1];
    first_pass_(first, transforms_, places_, in, direction, work);
    if (const int level = count_ - (last_pass_ ? 2 : 1); level > 0) join_up_to(level, work, vectors_);
    if (last_pass_) return last_pass_(last, work, out, direction);

    const ComplexArray<R> target = out.facing(direction);
    for (Index j = 0; j < transforms_; ++j, work += first.span) {
        for (Index k = 0; k < first.radix; ++k)
            target.set(j * first.radix + k, {work[k / lanes].re[k % lanes], work[k / lanes].im[k % lanes]});
    }
}

template class MixedRadix<float>;
template class MixedRadix<double>;

}  // namespace vtr::fft
