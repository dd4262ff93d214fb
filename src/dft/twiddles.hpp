// The twiddle factors between the two passes of a long line, from a table of about 2 sqrt(n) numbers. With
// w = exp(-2 pi i / n) and a power of two L whose square exceeds n, the table holds w^t and then w^(t L) for
// t below L, and any power of w is the product of one from each half.
#pragma once

#include <bit>

#include "dft/node.hpp"

namespace vtr::dft {

template <RealElement R>
struct Twiddles {
    using C = Complex<R>;

    const C* table;
    Index half_size;  // L

    static Index half_size_for(Index n) {
        const int order = std::bit_width(uint64_t(n)) - 1;
        return Index{2} << (order / 2);
    }

    static void fill(C* table, Index n) {
        const Index half_size = half_size_for(n);
        const double fine_angle = 2 * std::numbers::pi / double(n);
        const double coarse_angle = double(half_size) * fine_angle;
        const auto root = [](double angle) { return C{R(std::cos(angle)), R(0 - std::sin(angle))}; };
        for (Index t = 0; t < half_size; ++t) {
            table[t] = root(double(t) * fine_angle);
            table[half_size + t] = root(double(t) * coarse_angle);
        }
    }

    // x[i] *= w^(i step) forward, and its conjugate backward, for i below `length`.
    void multiply(C* x, Index length, Index step, Direction direction) const {
        const C* fine = table;
        const C* coarse = table + half_size;
        const Index mask = half_size - 1;
        const int shift = std::bit_width(uint64_t(half_size)) - 1;
        const bool conjugates = direction == Direction::backward;
        for_each_vector<C, 1>(length, [=]<int Count, bool NewLine>(Cursor<Count, NewLine> at) {
            const auto exponent = [=](int lane) { return (at.index + lane) * step; };
            const auto low =
                Vec<C>::template gather<Count>([=](int lane) { return fine + (exponent(lane) & mask); });
            const auto high =
                Vec<C>::template gather<Count>([=](int lane) { return coarse + (exponent(lane) >> shift); });
            at.store(x, at.load(x) * conj_if(conjugates, low * high));
        });
    }
};

}  // namespace vtr::dft
