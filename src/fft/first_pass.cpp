// The first pass. It computes on complex numbers as they lie in memory, one register for each value, so that
// a large radix fits the registers. A register holds one number in double precision, and in single precision
// those of two neighbouring transforms, A and B. A transposition then gives the form of the work area:
//
//     result 0:  A0.re A0.im B0.re B0.im              A0.re A1.re A2.re A3.re  \  a vector of A
//     result 1:  A1.re A1.im B1.re B1.im     -->      A0.im A1.im A2.im A3.im  /
//     result 2:  A2.re A2.im B2.re B2.im              B0.re B1.re B2.re B3.re  \  a vector of B
//     result 3:  A3.re A3.im B3.re B3.im              B0.im B1.im B2.im B3.im  /
#include "common/loops.hpp"
#include "fft/butterflies.hpp"
#include "fft/codelets.hpp"

namespace vtr::fft {
namespace {

// Where the transforms go. The later passes only know the forward direction, so a backward transform stores
// its real parts as imaginary ones and the other way round.
template <RealElement R>
class Destination {
public:
    VTR_INLINE Destination(Split<R>* work, Direction direction) : re_(&work->re), im_(&work->im) {
        if (direction == Direction::backward) std::swap(re_, im_);
    }

    VTR_INLINE void store(Index vector, Vec<R> re, Vec<R> im) const {
        re_[2 * vector] = re;
        im_[2 * vector] = im;
    }

private:
    Vec<R>* re_;
    Vec<R>* im_;
};

// Radix 16 is that of long transforms, whose results land all over a work area that no cache holds. This asks
// for the memory of Count transforms, some way ahead of transform j.
template <int Count, RealElement R>
VTR_INLINE void prefetch_for_radix_16(Index j, Index count, const uint32_t* places, const Split<R>* work) {
    constexpr int ahead = 6;
    constexpr int vectors_in_line = 64 / sizeof(Split<R>);
    constexpr int lines = 16 * sizeof(Complex<R>) / 64;
    if (j + ahead + Count > count) return;
    unroll<Count * lines>([&](int i) VTR_INLINE_LAMBDA {
        __builtin_prefetch(work + places[j + ahead + i % Count] + i / Count * vectors_in_line, 1);
    });
}

// Transposes the results of Count transforms, pads them with zeros and stores them at their places.
template <int Radix, int Count, RealElement R>
VTR_INLINE void store_transforms(const Pass<R>& pass, const Vec<R>* results, const uint32_t* places,
                                 Destination<R> destination) {
    constexpr int lanes = Vec<R>::lanes;
    Index starts[Count];
    unroll<Count>([&](int t) VTR_INLINE_LAMBDA { starts[t] = places[t]; });

    const auto store_vector = [&](Index v) VTR_INLINE_LAMBDA {
        std::array<Vec<R>, lanes> rows;
        unroll<lanes>([&](int lane) VTR_INLINE_LAMBDA {
            const Index k = v * lanes + lane;
            rows[lane] = k < radix_of<Radix>(pass) ? results[k] : Vec<R>::zero();
        });
        transpose(rows);
        unroll<Count>(
            [&](int t) VTR_INLINE_LAMBDA { destination.store(starts[t] + v, rows[2 * t], rows[2 * t + 1]); });
    };
    if constexpr (Radix == large_prime) {
        for (Index v = 0; v < pass.span; ++v) store_vector(v);
    } else {
        unroll<round_up(Radix, lanes) / lanes>(store_vector);
    }
}

// load_numbers(at, offset) answers the input's numbers that lie `offset` beyond the cursor.
template <int Radix, RealElement R, class LoadNumbers>
VTR_INLINE void transform_all(const Pass<R>& pass, Index count, const uint32_t* places,
                              LoadNumbers load_numbers, Direction direction, Split<R>* work) {
    using V = Vec<Complex<R>>;
    constexpr int most_results = round_up(Radix == large_prime ? largest_radix : Radix, Vec<R>::lanes);
    const auto turn = quarter_turn<R>(direction);
    const Destination<R> destination(work, direction);

    for_each_vector<Complex<R>, 1>(count, [&]<class At>(At at) VTR_INLINE_LAMBDA {
        if constexpr (Radix == 16) prefetch_for_radix_16<At::count>(at.index, count, places, work);
        Vec<R> results[most_results];
        const auto input = [&](Index q)
                               VTR_INLINE_LAMBDA { return in_register(load_numbers(at, q * count)); };
        const auto put = [&](Index k, V value) VTR_INLINE_LAMBDA { results[k] = value.template as<R>(); };
        butterfly<Radix, V>(pass, input, turn, put);
        store_transforms<Radix, At::count>(pass, results, places + at.index, destination);
    });
}

template <RealElement R, int Radix>
void first_pass(const Pass<R>& pass, Index count, const uint32_t* places, const ComplexArray<const R>& in,
                Direction direction, Split<R>* work) {
    if (const Complex<R>* numbers = in.interleaved()) {
        const auto load_interleaved = [=](auto at, Index offset)
                                          VTR_INLINE_LAMBDA { return at.load(numbers + offset); };
        transform_all<Radix>(pass, count, places, load_interleaved, direction, work);
    } else {
        const auto load_split = [re = in.re, im = in.im](auto at, Index offset) VTR_INLINE_LAMBDA {
            return complex_from_parts(at.load(re + offset), at.load(im + offset));
        };
        transform_all<Radix>(pass, count, places, load_split, direction, work);
    }
}

}  // namespace

template <RealElement R>
FirstPass<R> find_first_pass(Index radix) {
    static constexpr auto passes = values_of<straight_first_radices.size()>(
        []<int I>(Constant<I>) -> FirstPass<R> { return first_pass<R, straight_first_radices[I]>; });
    for (size_t i = 0; i < passes.size(); ++i) {
        if (straight_first_radices[i] == radix) return passes[i];
    }
    return first_pass<R, large_prime>;
}

template FirstPass<float> find_first_pass<float>(Index);
template FirstPass<double> find_first_pass<double>(Index);

}  // namespace vtr::fft
