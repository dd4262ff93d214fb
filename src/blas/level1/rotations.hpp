// How plane rotations are found, and the modified ones, which leave their scale factors to the caller.
#pragma once

#include "blas/level1/elementwise.hpp"

namespace vtr::blas {

template <RealElement R>
void make_rotation(R* a_and_r, R* b_and_z, R* cosine, R* sine) {
    const R a = load(a_and_r), b = load(b_and_z), scale = magnitude(a) + magnitude(b);
    R r = 0, z = 0, c = 1, s = 0;
    if (scale != 0) {
        const bool a_leads = magnitude(a) > magnitude(b);
        r = scale * std::sqrt((a / scale) * (a / scale) + (b / scale) * (b / scale));
        if ((a_leads ? a : b) < 0) r = -r;
        c = a / r, s = b / r;
        z = a_leads ? s : c != 0 ? 1 / c : 1;
    }
    store(cosine, c), store(sine, s), store(a_and_r, r), store(b_and_z, z);
}

// The moduli are formed without scaling.
template <ComplexElement C>
void make_rotation(C* a_and_r, const C* b_given, RealOf<C>* cosine, C* sine) {
    using R = RealOf<C>;
    const auto over = [](C z, R divisor) { return C{z.re / divisor, z.im / divisor}; };
    const auto squares = [](R sum, C z) { return (sum + z.re * z.re) + z.im * z.im; };
    const C a = load(a_and_r), b = load(b_given);
    const R size = std::sqrt(squares(0, a));
    if (size == 0) return store(cosine, 0), store(sine, one<C>), store(a_and_r, b);

    const R scale = size + std::sqrt(squares(0, b));
    const R norm = scale * std::sqrt(squares(squares(0, over(a, scale)), over(b, scale)));
    const C direction = over(a, size);
    store(cosine, size / norm), store(sine, over(direction * conj(b), norm)),
        store(a_and_r, direction * norm);
}

// The places of a modified rotation's parameters, and the values of its flag.
enum Parameter { flag, h11, h21, h12, h22 };
enum Form { identity = -2, full = -1, unit_diagonal = 0, unit_off_diagonal = 1 };

template <RealElement R>
void apply_modified_rotation(Index n, Strided<R> x, Strided<R> y, const R* parameters) {
    const Strided<const R> h{parameters, 1};
    if (n < 1 || h[flag] == R(identity)) return;
    if (h[flag] > 0) {
        map_pairs(n, x, y, [a = h[h11], d = h[h22]](auto u, auto v) {
            return std::pair{a * u + v, d * v - u};
        });
    } else if (h[flag] == 0) {
        map_pairs(n, x, y, [b = h[h12], c = h[h21]](auto u, auto v) {
            return std::pair{u + b * v, c * u + v};
        });
    } else {
        map_pairs(n, x, y, [a = h[h11], b = h[h12], c = h[h21], d = h[h22]](auto u, auto v) {
            return std::pair{a * u + b * v, c * u + d * v};
        });
    }
}

// Brings a scale factor d between 2^-24 and 2^24 and tells `rescale` each factor that its row of H
// takes in return. Two of the constants are a little off their powers of two; results rely on them.
template <RealElement R>
void keep_in_range(R& d, auto rescale) {
    constexpr R gamma = 4096, highest = gamma * gamma;
    constexpr R lowest = sizeof(R) == 4 ? 1 / highest : R(5.960464477539e-8);
    constexpr R inverse_gamma = sizeof(R) == 4 ? R(2.44141e-4) : 1 / gamma;
    if (d == 0 || !std::isfinite(d)) return;
    if (magnitude(d) <= lowest) {
        for (; magnitude(d) <= lowest; d *= highest) rescale(inverse_gamma);
    } else {
        for (; magnitude(d) >= highest; d *= lowest) rescale(gamma);
    }
}

template <RealElement R>
void make_modified_rotation(R* d1_place, R* d2_place, R* x1_place, R y1, R* parameters) {
    R d1 = load(d1_place), d2 = load(d2_place), x1 = load(x1_place);
    const R p1 = d1 * x1, p2 = d2 * y1, q1 = p1 * x1, q2 = p2 * y1;
    if (!(d1 < 0) && p2 == 0) return store(parameters + flag, R(identity));

    Form form = full;
    R h[5] = {};
    if (d1 < 0 || (!(magnitude(q1) > magnitude(q2)) && q2 < 0)) {
        d1 = d2 = x1 = 0;
    } else if (magnitude(q1) > magnitude(q2)) {
        form = unit_diagonal;
        h[h11] = h[h22] = 1, h[h21] = 0 - d1 * (y1 / p1), h[h12] = d2 * (y1 / p1);
        const R u = 1 - h[h21] * h[h12];
        x1 *= u, d1 *= 1 / u, d2 *= 1 / u;
    } else {
        form = unit_off_diagonal;
        h[h21] = -1, h[h12] = 1, h[h11] = d1 * (x1 / p2), h[h22] = d2 * (x1 / p2);
        const R u = 1 + h[h11] * h[h22];
        std::swap(d1, d2);
        x1 = y1 * u, d1 *= 1 / u, d2 *= 1 / u;
    }
    keep_in_range(d1, [&](R factor) { form = full, x1 *= factor, h[h11] *= factor, h[h12] *= factor; });
    keep_in_range(d2, [&](R factor) { form = full, h[h21] *= factor, h[h22] *= factor; });

    store(d1_place, d1), store(x1_place, x1), store(d2_place, d2), store(parameters + flag, R(form));
    if (form != unit_diagonal) store(parameters + h11, h[h11]), store(parameters + h22, h[h22]);
    if (form != unit_off_diagonal) store(parameters + h21, h[h21]), store(parameters + h12, h[h12]);
}

}  // namespace vtr::blas
