// A scrambled spectrum is the ordered one, moved. Neighbouring places hold frequencies that lie far apart,
// and the other way round; so the digits of a place are taken in three groups. With the factors of 6240:
//
//     radices of the place:        2 4 4 |   3    | 5 13         (least significant first)
//                                   low  | middle | high
//     radices of the frequency:     13 5 |   3    | 4 4 2
//                                   high | middle | low
//
// While the middle digits stand still, the low ones run through neighbouring places and the high ones through
// neighbouring frequencies. That is a tile of which both sides move whole cache lines.
#include <bit>
#include <numeric>

#include "fft/factors.hpp"
#include "fft/transforms.hpp"

namespace vtr::fft {
namespace {

constexpr Index shortest_tile_side = 16;

Index product_of(std::span<const Index> radices) {
    return std::reduce(radices.begin(), radices.end(), Index{1}, std::multiplies());
}

}  // namespace

template <RealElement R>
Status ScrambledTransform<R>::prepare(Index n, BlockCutter& tables) {
    n_ = n;
    if (const Status status = ordered_.prepare(n, tables); status != FFT_STATUS_OK) return status;
    if (n <= LengthLimits<R>::scrambled_above || std::has_single_bit(size_t(n))) return FFT_STATUS_OK;
    const Factors factors = factorise<R>(n);
    if (factors.empty()) return FFT_STATUS_OK;

    const std::span<const Index> all = factors.all();
    size_t low_count = 0;
    while (low_count < all.size() && product_of(all.first(low_count)) < shortest_tile_side) ++low_count;
    const std::span<const Index> rest = all.subspan(low_count);
    size_t high_count = 0;
    while (high_count < rest.size() && product_of(rest.last(high_count)) < shortest_tile_side) ++high_count;

    const std::span<const Index> low = all.first(low_count);
    const std::span<const Index> middle = rest.first(rest.size() - high_count);
    const std::span<const Index> high = rest.last(high_count);
    const auto make_group = [&](std::span<const Index> radices, Index frequency_unit) {
        const Index size = product_of(radices);
        uint32_t* frequencies = tables.take<uint32_t>(size);
        if (!tables.only_counts()) fill_digit_reversal(radices, frequency_unit, frequencies);
        return DigitGroup{size, frequencies};
    };
    high_ = make_group(high, 1);
    middle_ = make_group(middle, high_.size);
    low_ = make_group(low, high_.size * middle_.size);
    return FFT_STATUS_OK;
}

// body(place, frequency) for all places, tile by tile.
template <RealElement R>
template <class Body>
void ScrambledTransform<R>::for_each_place(Body body) const {
    const DigitGroup low = low_;
    for (Index m = 0; m < middle_.size; ++m) {
        for (Index h = 0; h < high_.size; ++h) {
            const Index first_place = (h * middle_.size + m) * low.size;
            const Index first_frequency = high_.frequencies[h] + middle_.frequencies[m];
            for (Index l = 0; l < low.size; ++l) body(first_place + l, first_frequency + low.frequencies[l]);
        }
    }
}

template <RealElement R>
void ScrambledTransform<R>::run(const C* in, C* out, Direction direction, R scale, void* work) const {
    if (has_natural_order()) {
        ordered_.run(in, out, direction, scale, work);
        return;
    }
    C* spectrum = static_cast<C*>(work);
    void* other_work = static_cast<std::byte*>(work) + spectrum_bytes();
    if (direction == Direction::forward) {
        ordered_.run(in, spectrum, direction, scale, other_work);
        for_each_place([=](Index place, Index frequency) { store(out + place, spectrum[frequency]); });
    } else {
        for_each_place([=](Index place, Index frequency) { spectrum[frequency] = load(in + place); });
        ordered_.run(spectrum, out, direction, scale, other_work);
    }
}

template class ScrambledTransform<float>;
template class ScrambledTransform<double>;

}  // namespace vtr::fft
