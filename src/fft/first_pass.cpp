// The first pass. Its values are complex numbers as they lie in memory, so that a large radix fits the
// registers; a transposition of its results parts the real from the imaginary and one transform from the
// next.
#include "common/loops.hpp"
#include "fft/butterflies.hpp"

namespace vtr::fft {
namespace {

template <int Radix, RealElement R>
VTR_INLINE void transform_all(const Pass<R>& pass, Index count, const uint32_t* place, auto load_at,
                              Direction direction, Split<R>* work) {
    using V = Vec<Complex<R>>;
    constexpr int lanes = Vec<R>::lanes, room = round_up(Radix == any_radix ? largest_radix : Radix, lanes);
    const auto turn = quarter_turn<R>(direction);
    Vec<R>* parts[] = {&work->re, &work->im};
    if (direction == Direction::backward) std::swap(parts[0], parts[1]);

    for_each_vector<Complex<R>, 1>(count, [&, re = parts[0], im = parts[1]](auto at) VTR_INLINE_LAMBDA {
        // The radix of long transforms, whose results land all over a work area that no cache holds.
        if (Radix == 16 && at.index + 8 < count) {
            unroll<at.count * room * sizeof(Complex<R>) / 64>([&](int line) VTR_INLINE_LAMBDA {
                __builtin_prefetch(work + place[at.index + 6 + line % at.count] + 2 * (line / at.count), 1);
            });
        }
        Vec<R> y[room];
        butterfly<Radix, V>(
            pass, [&](Index q) VTR_INLINE_LAMBDA { return in_register(load_at(at, q * count)); }, turn,
            [&](Index k, V value) VTR_INLINE_LAMBDA { y[k] = value.template as<R>(); });

        Index places[at.count];
        unroll<at.count>([&](int t) VTR_INLINE_LAMBDA { places[t] = 2 * Index{place[at.index + t]}; });
        const auto store_group = [&](Index g) VTR_INLINE_LAMBDA {
            std::array<Vec<R>, lanes> rows;
            unroll<lanes>([&](int l) VTR_INLINE_LAMBDA {
                rows[l] = g * lanes + l < (Radix == any_radix ? pass.radix : Radix) ? y[g * lanes + l]
                                                                                    : Vec<R>::zero();
            });
            transpose(rows);
            unroll<at.count>([&](int t) VTR_INLINE_LAMBDA {
                re[places[t] + 2 * g] = rows[2 * t], im[places[t] + 2 * g] = rows[2 * t + 1];
            });
        };
        if constexpr (Radix == any_radix) {
            for (Index g = 0; g < pass.span; ++g) store_group(g);
        } else {
            unroll<room / lanes>(store_group);
        }
    });
}

template <RealElement R, int Radix>
void first_pass(const Pass<R>& pass, Index count, const uint32_t* place, const ComplexArray<const R>& in,
                Direction direction, Split<R>* work) {
    if (const auto* numbers = in.interleaved()) {
        const auto load_at = [=](auto at, Index offset)
                                 VTR_INLINE_LAMBDA { return at.load(numbers + offset); };
        return transform_all<Radix>(pass, count, place, load_at, direction, work);
    }
    const auto load_at = [re = in.re, im = in.im](auto at, Index offset) VTR_INLINE_LAMBDA {
        return complex_from_parts(at.load(re + offset), at.load(im + offset));
    };
    transform_all<Radix>(pass, count, place, load_at, direction, work);
}

}  // namespace

template <RealElement R>
FirstPass<R> find_first_pass(Index radix) {
    static constexpr auto table = values_of<15>([](auto i) { return &first_pass<R, i + 2>; });
    return radix <= 16 ? table[radix - 2] : first_pass<R, any_radix>;
}

template FirstPass<float> find_first_pass<float>(Index);
template FirstPass<double> find_first_pass<double>(Index);

}  // namespace vtr::fft
