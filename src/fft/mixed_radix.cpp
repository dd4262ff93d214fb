// The order in which the passes of a mixed-radix plan run.
#include "fft/mixed_radix.hpp"

#include "common/loops.hpp"

namespace vtr::fft {
namespace {

// Addresses that lie a multiple of this apart compete for the dozen lines of one set of the first cache.
constexpr Index cache_period = 4096;
constexpr Index cache_line = 64;

// The first and the last pass walk along all rows of the caller's data at once. Split data has twice as many
// rows as interleaved data; this tells whether they are too many, and all fall into the same set of the
// cache.
template <class R>
bool rows_collide(const ComplexArray<R>& array, Index rows, Index row_length) {
    if (array.interleaved()) return false;
    if (rows < 8 || row_length * sizeof(R) % cache_period != 0) return false;
    const uintptr_t distance = reinterpret_cast<uintptr_t>(array.im) - reinterpret_cast<uintptr_t>(array.re);
    return (distance + cache_line) % cache_period <= 2 * cache_line;
}

}  // namespace

template <RealElement R>
void MixedRadix<R>::run(const ComplexArray<const R>& in, const ComplexArray<R>& out, Direction direction,
                        void* work_area) const {
    auto* work = static_cast<Split<R>*>(work_area);
    if (rows_collide(in, first().radix, groups_)) {
        run_first_pass_by_tiles(in, direction, work);
    } else {
        first_pass_(first(), groups_, places_, in, direction, work);
    }

    if (last_level_ > 1) join_up_to(last_level_ - 1, work, vectors_);

    if (output_rows_.padding > 0) {
        last_pass_(last(), work, output_rows_, out, direction);
        write_final_vectors(work, out, direction);
    } else if (rows_collide(out, last().radix, output_rows_.row_length)) {
        finish_in_place_and_copy(work, out, direction);
    } else {
        last_pass_(last(), work, output_rows_, out, direction);
    }
}

// The inner passes 1 to `level` on so many vectors: pass by pass if they fit the cache, else piece by piece.
template <RealElement R>
void MixedRadix<R>::join_up_to(int level, Split<R>* work, Index vectors) const {
    constexpr Index cached_vectors = (16 << 10) / sizeof(Split<R>);
    if (vectors <= cached_vectors || level == 1) {
        for (int l = 1; l <= level; ++l) inner_passes_[l](passes_[l], work, vectors);
        return;
    }
    const Pass<R>& pass = passes_[level];
    const Index joined = pass.radix * pass.span;
    for (Index start = 0; start < vectors; start += joined) {
        if (joined <= cached_vectors) {
            join_up_to(level, work + start, joined);
        } else {
            join_up_to(level - 1, work + start, joined);
            inner_passes_[level](pass, work + start, joined);
        }
    }
}

// The padding of a row's final vector would land in the next row, or beyond the output. So the last pass
// stores these vectors on the stack, and only their numbers are copied.
template <RealElement R>
[[gnu::noinline]] void MixedRadix<R>::write_final_vectors(const Split<R>* work, const ComplexArray<R>& out,
                                                          Direction direction) const {
    Complex<R> final_vectors[largest_radix * lanes];
    const OutputRows short_rows{
        .begin = last().span - 1, .end = last().span, .row_length = lanes, .group_vectors = 1, .padding = 0};
    last_pass_(last(), work, short_rows, final_vectors, direction);

    const ComplexArray<R> target = out;
    const Index rows = last().radix;
    const Index row_length = output_rows_.row_length;
    const Index count = lanes - output_rows_.padding;
    for (Index lane = 0; lane < count; ++lane) {
        const Index column = row_length - count + lane;
        for (Index row = 0; row < rows; ++row)
            target.set(row * row_length + column, final_vectors[row * lanes + lane]);
    }
}

// For split input whose rows collide. A few columns at a time are copied, row after row, into an interleaved
// tile, and the first pass reads that.
template <RealElement R>
[[gnu::noinline]] void MixedRadix<R>::run_first_pass_by_tiles(const ComplexArray<const R>& in,
                                                              Direction direction, Split<R>* work) const {
    // Rows collide only if 4 divides the length. The first radix then needs no padding, and is at most 16.
    constexpr Index most_rows = 16;
    constexpr Index width = 512 / sizeof(Complex<R>);
    alignas(cache_line) Complex<R> tile[most_rows * width];

    for (Index column = 0; column < groups_; column += width) {
        for (Index row = 0; row < first().radix; ++row) {
            const R* re = in.re + row * groups_ + column;
            const R* im = in.im + row * groups_ + column;
            Complex<R>* tile_row = tile + row * width;
            for_each_vector<R>(
                width, [=](auto at) { store_interleaved(tile_row + at.index, at.load(re), at.load(im)); });
        }
        first_pass_(first(), width, places_ + column, tile, direction, work);
    }
}

// For split output whose rows collide, in a plan without padding. The last pass runs as an inner one, and the
// result is copied as a single row.
template <RealElement R>
[[gnu::noinline]] void MixedRadix<R>::finish_in_place_and_copy(Split<R>* work, const ComplexArray<R>& out,
                                                               Direction direction) const {
    inner_passes_[last_level_](last(), work, vectors_);
    const Pass<R> copy{.radix = 1, .span = vectors_};
    find_last_pass<R>(1, Padding::none)(copy, work, OutputRows::without_padding(vectors_, lanes), out,
                                        direction);
}

#define INSTANTIATE(p, R)                                                                                    \
    template void MixedRadix<R>::run(const ComplexArray<const R>&, const ComplexArray<R>&, Direction, void*) \
        const;
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::fft
