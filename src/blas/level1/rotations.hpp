// How plane rotations are found, and the modified ones, which leave their scale factors to the caller.
#pragma once

#include "blas/level1/elementwise.hpp"

namespace vtr::blas {

// The rotation (c, s) that turns (a, b) into (r, 0). r takes the place of a, and that of b takes a number z
// from which c and s can be recovered.
template <RealElement R>
void make_rotation(R* a_and_r, R* b_and_z, R* cosine, R* sine) {
    const R a = load(a_and_r);
    const R b = load(b_and_z);
    const R scale = magnitude(a) + magnitude(b);
    R r = 0;
    R z = 0;
    R c = 1;
    R s = 0;
    if (scale != 0) {
        const bool a_leads = magnitude(a) > magnitude(b);
        r = scale * std::sqrt((a / scale) * (a / scale) + (b / scale) * (b / scale));
        if ((a_leads ? a : b) < 0) r = -r;
        c = a / r;
        s = b / r;
        if (a_leads) {
            z = s;
        } else {
            z = c != 0 ? 1 / c : 1;
        }
    }
    store(cosine, c);
    store(sine, s);
    store(a_and_r, r);
    store(b_and_z, z);
}

// The same for complex numbers, which leaves b alone. The moduli of a and b are formed without scaling.
template <ComplexElement C>
void make_rotation(C* a_and_r, const C* b_given, RealOf<C>* cosine, C* sine) {
    using R = RealOf<C>;
    const auto over = [](C z, R divisor) { return C{z.re / divisor, z.im / divisor}; };
    const auto plus_squares = [](R sum, C z) { return (sum + z.re * z.re) + z.im * z.im; };
    const C a = load(a_and_r);
    const C b = load(b_given);
    const R size_of_a = std::sqrt(plus_squares(0, a));
    if (size_of_a == 0) {
        store(cosine, 0);
        store(sine, one<C>);
        store(a_and_r, b);
        return;
    }

    const R scale = size_of_a + std::sqrt(plus_squares(0, b));
    const R norm = scale * std::sqrt(plus_squares(plus_squares(0, over(a, scale)), over(b, scale)));
    const C direction = over(a, size_of_a);
    store(cosine, size_of_a / norm);
    store(sine, over(direction * conj(b), norm));
    store(a_and_r, direction * norm);
}

// A modified rotation is a 2 x 2 matrix H, kept in an array of five parameters. The first is its form, which
// says what entries are implied and so neither read nor written:
//
//     identity     full       unit_diagonal   unit_off_diagonal
//       1  0     h11  h12       1   h12           h11   1
//       0  1     h21  h22      h21   1            -1   h22
namespace modified {
enum Place { form, h11, h21, h12, h22 };
enum Form { identity = -2, full = -1, unit_diagonal = 0, unit_off_diagonal = 1 };
}  // namespace modified

// (x, y) := (h11 x + h12 y, h21 x + h22 y)
template <RealElement R>
void apply_modified_rotation(Index n, Strided<R> x, Strided<R> y, const R* parameters) {
    if (n < 1) return;
    const Strided<const R> h{parameters, 1};
    const R form = h[modified::form];
    if (form == R(modified::identity)) return;

    if (form > R(modified::unit_diagonal)) {
        const R h11 = h[modified::h11];
        const R h22 = h[modified::h22];
        map_pairs(n, x, y, [=](Vec<R> u, Vec<R> v) { return std::pair{h11 * u + v, h22 * v - u}; });
    } else if (form == R(modified::unit_diagonal)) {
        const R h12 = h[modified::h12];
        const R h21 = h[modified::h21];
        map_pairs(n, x, y, [=](Vec<R> u, Vec<R> v) { return std::pair{u + h12 * v, h21 * u + v}; });
    } else {
        const R h11 = h[modified::h11];
        const R h12 = h[modified::h12];
        const R h21 = h[modified::h21];
        const R h22 = h[modified::h22];
        map_pairs(n, x, y,
                  [=](Vec<R> u, Vec<R> v) { return std::pair{h11 * u + h12 * v, h21 * u + h22 * v}; });
    }
}

// Brings a scale factor d between 2^-24 and 2^24 and tells `rescale` each factor that its row of H
// takes in return. Two of the constants are a little off their powers of two; results rely on them.
template <RealElement R, class Rescale>
void keep_in_range(R& d, Rescale rescale) {
    constexpr bool single = std::same_as<R, float>;
    constexpr R gamma = 4096;
    constexpr R highest = gamma * gamma;
    constexpr R lowest = single ? 1 / highest : R(5.960464477539e-8);
    constexpr R inverse_gamma = single ? R(2.44141e-4) : 1 / gamma;
    if (d == 0 || !std::isfinite(d)) return;
    if (magnitude(d) <= lowest) {
        for (; magnitude(d) <= lowest; d *= highest) rescale(inverse_gamma);
    } else {
        for (; magnitude(d) >= highest; d *= lowest) rescale(gamma);
    }
}

// The modified rotation that clears the second entry of (sqrt(d1) x1, sqrt(d2) y1), and the new d1, d2 and
// x1. Where there is none, because of a negative scale factor, all of them become zero.
template <RealElement R>
void make_modified_rotation(R* d1_place, R* d2_place, R* x1_place, R y1, R* parameters) {
    R d1 = load(d1_place);
    R d2 = load(d2_place);
    R x1 = load(x1_place);
    const R p1 = d1 * x1;
    const R p2 = d2 * y1;
    const R q1 = p1 * x1;
    const R q2 = p2 * y1;
    if (!(d1 < 0) && p2 == 0) {
        store(parameters + modified::form, R(modified::identity));
        return;
    }

    modified::Form form = modified::full;
    R h11 = 0, h12 = 0, h21 = 0, h22 = 0;
    const bool first_leads = magnitude(q1) > magnitude(q2);
    if (d1 < 0 || (!first_leads && q2 < 0)) {
        d1 = d2 = x1 = 0;
    } else if (first_leads) {
        form = modified::unit_diagonal;
        h11 = 1;
        h12 = d2 * (y1 / p1);
        h21 = 0 - d1 * (y1 / p1);
        h22 = 1;
        const R determinant = 1 - h21 * h12;
        x1 *= determinant;
        d1 *= 1 / determinant;
        d2 *= 1 / determinant;
    } else {
        form = modified::unit_off_diagonal;
        h11 = d1 * (x1 / p2);
        h12 = 1;
        h21 = -1;
        h22 = d2 * (x1 / p2);
        const R determinant = 1 + h11 * h22;
        std::swap(d1, d2);
        x1 = y1 * determinant;
        d1 *= 1 / determinant;
        d2 *= 1 / determinant;
    }

    keep_in_range(d1, [&](R factor) {
        form = modified::full;
        x1 *= factor;
        h11 *= factor;
        h12 *= factor;
    });
    keep_in_range(d2, [&](R factor) {
        form = modified::full;
        h21 *= factor;
        h22 *= factor;
    });

    store(d1_place, d1);
    store(x1_place, x1);
    store(d2_place, d2);
    store(parameters + modified::form, R(form));
    if (form != modified::unit_diagonal) {
        store(parameters + modified::h11, h11);
        store(parameters + modified::h22, h22);
    }
    if (form != modified::unit_off_diagonal) {
        store(parameters + modified::h21, h21);
        store(parameters + modified::h12, h12);
    }
}

}  // namespace vtr::blas
