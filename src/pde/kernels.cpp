// Each trigonometric transform is one real Fourier transform of the same length n between two linear passes.
//
// The first pass *folds* the data: of two values a and b at mirrored places it forms the sum and the
// difference, and weights one of them with a sine. The symmetric part of the folded data then goes to the
// real parts of the spectrum and the antisymmetric part to the imaginary parts. One of the two is every
// second result; the other is the differences between the remaining results, which the second pass adds up.
// For the sine transform:
//
//     y(j) = (a - b) + 2 sin(pi j / n) (a + b)        where a = x(j) and b = x(n - j)
//     f(2 k) = -Im Y(k)        f(2 k + 1) = f(2 k - 1) + Re Y(k)
//
// The staggered types also turn each Y(k) by the angle pi k / n, and their forward kernels undo the steps of
// the backward ones in the opposite order.
//
// The *bins* are the pairs Re Y(k), Im Y(k) for 0 < k < n / 2. Where they lie depends on the parity of n:
//
//     n = 6:   Y(0)  Y(3)  [Re Im]  [Re Im]
//     n = 5:   Y(0)  [Re Im]  [Re Im]
#include "pde/kernels.hpp"

#include <cmath>
#include <cstring>
#include <numbers>

#include "dft/by_reference.hpp"
#include "pde/lines.hpp"

namespace vtr::pde {
namespace {

// The tables follow one another. With m = n / 2:
//
//     sine                     sin(pi j / n) for j = 1 to m
//     all others, from 0       the rotations: cos(pi j / n) and sin(pi j / n) in turn, for j = 1 to m
//     doubly staggered, from n the quarter sines: sin(pi (2 j + 1) / 4 n) for j < n
//     staggered, after these   the half sines: sin(pi (2 j + 1) / 2 n) for j < m
template <RealElement R>
R* quarter_sines(const Kernel<R>& kernel) {
    return kernel.tables + kernel.n;
}
template <RealElement R>
R* half_sines(const Kernel<R>& kernel) {
    return kernel.tables + (is_doubly_staggered(kernel.type) ? 2 : 1) * kernel.n;
}

constexpr bool is_even(Index n) { return n % 2 == 0; }
constexpr Index bin_count(Index n) { return (n - 1) / 2; }

template <RealElement R>
R* bins_of(Index n, R* x) {
    return is_even(n) ? x + 2 : x + 1;
}

// Results that belong one place beside their bin are formed in the bin and moved afterwards, where writing
// them at once would overwrite a bin that is still to be read.
template <RealElement R>
void move_values(Index count, const R* from, R* to) {
    if (from != to) std::memmove(to, from, count * sizeof(R));
}

// (c u + s v, s u - c v) for the rotations (c, s) of the cursor's bins. Doing it twice gives u and v back.
template <RealElement R>
VTR_INLINE VecPair<R> turn(auto at, const R* rotations, Vec<R> u, Vec<R> v) {
    const auto [c, s] = load_pairs(at, rotations);
    return {c * u + s * v, s * u - c * v};
}

template <RealElement R>
bool to_spectrum(const Kernel<R>& kernel, R* x) {
    return dft::dft_byref_compute_forward(kernel.handle, x) == VTR_DFT_SUCCESS;
}
template <RealElement R>
bool from_spectrum(const Kernel<R>& kernel, R* x) {
    return dft::dft_byref_compute_backward(kernel.handle, x) == VTR_DFT_SUCCESS;
}

// The fold of both sine transforms, over `count` values.
template <RealElement R>
void fold_for_sines(Index count, R* x, const R* sines) {
    for_each_mirrored_pair(count, x, [=](auto at, Vec<R> a, Vec<R> b) {
        const Vec<R> symmetric = R(2) * at.load(sines) * (a + b);
        return VecPair<R>{symmetric + (a - b), symmetric - (a - b)};
    });
    if (!is_even(count)) scale_value(x + count / 2, 4);
}

template <RealElement R>
Status sine(const Kernel<R>& kernel, R* x) {
    const Index n = kernel.n;
    store(x, 0);
    fold_for_sines(n - 1, x + 1, kernel.tables);
    if (!to_spectrum(kernel, x)) return VTR_PDE_TRANSFORM_FAILED;

    const R first_odd = load(x) / 2;
    R* const bins = bins_of(n, x);
    PartialSums<R, Walk::ascending> odd_results(first_odd);
    for_each_vector<R, 2>(bin_count(n), [&](auto at) {
        const auto [re, im] = load_pairs(at, bins);
        store_pairs(at, bins, Vec<R>::zero() - im, odd_results.add(at, re));
    });
    move_values(n - 2, bins, x + 2);
    store(x, 0);
    store(x + 1, first_odd);
    return VTR_PDE_SUCCESS;
}

// Folds x[0] to x[n] into n values. Returns result 1, which the spectrum does not tell.
template <RealElement R>
R fold_for_cosines(Index n, R* x, const R* rotations) {
    Vec<R> sums = Vec<R>::template in_lane<0>(load(x) - load(x + n));
    store(x, load(x) + load(x + n));
    for_each_mirrored_pair(n - 1, x + 1, [&](auto at, Vec<R> a, Vec<R> b) {
        const auto [c, s] = load_pairs(at, rotations);
        const Vec<R> difference = R(2) * (a - b);
        // A single value fills all lanes of its vector, and must count once.
        sums += at.count == 1 ? first_lanes(c * difference, 1) : c * difference;
        return VecPair<R>{(a + b) - s * difference, (a + b) + s * difference};
    });
    if (is_even(n)) scale_value(x + n / 2, 2);

    R sum = 0;
    unroll<Vec<R>::lanes>([&](int lane) { sum += sums[lane]; });
    return sum;
}

template <RealElement R>
Status cosine(const Kernel<R>& kernel, R* x) {
    const Index n = kernel.n;
    const R first_odd = fold_for_cosines(n, x, kernel.tables);
    if (!to_spectrum(kernel, x)) return VTR_PDE_TRANSFORM_FAILED;

    R* const bins = bins_of(n, x);
    PartialSums<R, Walk::ascending> odd_results(first_odd);
    for_each_vector<R, 2>(bin_count(n), [&](auto at) {
        const auto [re, im] = load_pairs(at, bins);
        store_pairs(at, bins, re, odd_results.add(at, -im));
    });
    move_values(2 * bin_count(n), bins, x + 2);
    if (is_even(n)) store(x + n, load(x + 1));
    store(x + 1, first_odd);
    return VTR_PDE_SUCCESS;
}

template <RealElement R>
Status staggered_cosine_backward(const Kernel<R>& kernel, R* x) {
    const Index n = kernel.n;
    for_each_mirrored_pair(n, x, [sines = half_sines(kernel)](auto at, Vec<R> a, Vec<R> b) {
        const Vec<R> antisymmetric = R(2) * at.load(sines) * (a - b);
        return VecPair<R>{(a + b) + antisymmetric, (a + b) - antisymmetric};
    });
    if (!is_even(n)) scale_value(x + n / 2, 2);
    if (!to_spectrum(kernel, x)) return VTR_PDE_TRANSFORM_FAILED;

    const R last_odd = is_even(n) ? load(x + 1) / 2 : 0;
    const R* const rotations = kernel.tables;
    R* const bins = bins_of(n, x);
    PartialSums<R, Walk::descending> odd_results(last_odd);
    for_each_vector_descending<R>(bin_count(n), [&](auto at) {
        const auto [re, im] = load_pairs(at, bins);
        const auto [even, difference] = turn(at, rotations, re, im);
        store_pairs(at, bins, odd_results.add(at, difference), even);
    });
    move_values(2 * bin_count(n), bins, x + 1);
    if (is_even(n)) store(x + n - 1, last_odd);
    return VTR_PDE_SUCCESS;
}

template <RealElement R>
Status staggered_sine_backward(const Kernel<R>& kernel, R* x) {
    const Index n = kernel.n;
    fold_for_sines(n, x, half_sines(kernel));
    if (!to_spectrum(kernel, x)) return VTR_PDE_TRANSFORM_FAILED;

    scale_value(x, 0.5);
    const R last_odd = load(x + 1);
    const R* const rotations = kernel.tables;
    const R* const bins = bins_of(n, x);
    PartialSums<R, Walk::ascending> even_results(load(x));
    for_each_vector<R, 2>(bin_count(n), [&](auto at) {
        const auto [re, im] = load_pairs(at, bins);
        const auto [difference, odd] = turn(at, rotations, re, im);
        store_pairs(at, x + 1, odd, even_results.add(at, difference));
    });
    if (is_even(n)) store(x + n - 1, last_odd);
    return VTR_PDE_SUCCESS;
}

// Undoes the fold of a staggered type: restore(a, b, 4 times their half sine) gives the two results. Only a
// table that the caller has overwritten holds a zero.
template <RealElement R, class Restore>
VTR_INLINE Status unfold(const Kernel<R>& kernel, R* x, Restore restore) {
    const R* const sines = half_sines(kernel);
    Vec<R> smallest = Vec<R>::broadcast(1);
    for_each_mirrored_pair(kernel.n, x, [&](auto at, Vec<R> a, Vec<R> b) {
        const Vec<R> divisor = R(4) * at.load(sines);
        smallest = extreme<Extreme::smallest>(abs_parts(divisor), smallest);
        return restore(a, b, divisor);
    });
    bool has_zero = false;
    unroll<Vec<R>::lanes>([&](int lane) { has_zero |= smallest[lane] == 0; });
    return has_zero ? VTR_PDE_ZERO_DIVISOR : VTR_PDE_SUCCESS;
}

template <RealElement R>
Status staggered_cosine_forward(const Kernel<R>& kernel, R* x) {
    const Index n = kernel.n;
    const R last = load(x + n - 1);
    const auto form_bins = [x, rotations = kernel.tables](auto at, Vec<R> next_odd) VTR_INLINE_LAMBDA {
        const auto [odd, even] = load_pairs(at, x + 1);
        const auto [re, im] = turn(at, rotations, even, odd - next_odd);
        store_pairs(at, x + 1, re, im);
    };
    for_each_vector<R, 2>(n / 2 - 1, [=](auto at) { form_bins(at, load_pairs(at, x + 2).second); });
    if (is_even(n)) {
        move_values(n - 2, x + 1, x + 2);
        store(x + 1, 2 * last);
    } else {
        form_bins(Cursor<1>{bin_count(n) - 1}, Vec<R>::zero());  // x[n] counts as 0
    }
    if (!from_spectrum(kernel, x)) return VTR_PDE_TRANSFORM_FAILED;

    return unfold(kernel, x, [](Vec<R> a, Vec<R> b, Vec<R> divisor) {
        const Vec<R> symmetric = R(0.5) * (a + b);
        const Vec<R> antisymmetric = divide_lanes(a - b, divisor);
        return VecPair<R>{symmetric + antisymmetric, symmetric - antisymmetric};
    });
}

template <RealElement R>
Status staggered_sine_forward(const Kernel<R>& kernel, R* x) {
    const Index n = kernel.n;
    const R last = load(x + n - 1);
    for_each_vector_descending<R>(bin_count(n),
                                  [x, bins = bins_of(n, x), rotations = kernel.tables](auto at) {
                                      const Vec<R> previous_even = load_pairs(at, x).first;
                                      const auto [odd, even] = load_pairs(at, x + 1);
                                      const auto [re, im] = turn(at, rotations, even - previous_even, odd);
                                      store_pairs(at, bins, re, im);
                                  });
    scale_value(x, 2);
    if (is_even(n)) store(x + 1, last);
    if (!from_spectrum(kernel, x)) return VTR_PDE_TRANSFORM_FAILED;

    if (!is_even(n)) scale_value(x + n / 2, 0.5);
    return unfold(kernel, x, [](Vec<R> a, Vec<R> b, Vec<R> divisor) {
        const Vec<R> symmetric = divide_lanes(a + b, divisor);
        const Vec<R> antisymmetric = R(0.5) * (a - b);
        return VecPair<R>{symmetric + antisymmetric, symmetric - antisymmetric};
    });
}

// A doubly staggered transform is its own inverse. Data that is weighted with the quarter sines has a
// staggered transform that is half the differences between neighbouring results. The way back through a
// forward kernel would divide by these small weights and lose digits, so this one serves both directions.
template <RealElement R>
void weight_with_quarter_sines(const Kernel<R>& kernel, R* x) {
    for_each_vector<R>(kernel.n, [x, sines = quarter_sines(kernel)](auto at) {
        at.store(x, R(2) * at.load(sines) * at.load(x));
    });
}

template <RealElement R>
Status doubly_staggered_cosine(const Kernel<R>& kernel, R* x) {
    weight_with_quarter_sines(kernel, x);
    if (const Status status = staggered_sine_backward(kernel, x)) return status;
    PartialSums<R, Walk::descending> results(-load(x + kernel.n - 1) / 2);  // the first term counts half
    for_each_vector_descending<R>(kernel.n, [&](auto at) { at.store(x, results.add(at, at.load(x))); });
    return VTR_PDE_SUCCESS;
}

template <RealElement R>
Status doubly_staggered_sine(const Kernel<R>& kernel, R* x) {
    weight_with_quarter_sines(kernel, x);
    if (const Status status = staggered_cosine_backward(kernel, x)) return status;
    PartialSums<R, Walk::ascending> results(-load(x) / 2);  // the first term counts half
    for_each_vector<R>(kernel.n, [&](auto at) { at.store(x, results.add(at, at.load(x))); });
    return VTR_PDE_SUCCESS;
}

}  // namespace

// Every angle is one product in double precision: a sum of steps would gather their roundings.
template <RealElement R>
void Kernel<R>::fill_tables() const {
    const double step = std::numbers::pi / n;
    if (type == TrigType::sine) {
        for (Index j = 1; j <= n / 2; ++j) store(tables + j - 1, R(std::sin(j * step)));
        return;
    }
    for (Index j = 1; j <= n / 2; ++j) {
        const double cos_j = std::cos(j * step);
        const double sin_j = std::sin(j * step);
        store(tables + 2 * j - 2, R(cos_j));
        store(tables + 2 * j - 1, R(sin_j));
    }
    if (type == TrigType::cosine) return;

    const auto fill_with_odd_multiples = [](R* table, Index count, double angle) {
        for (Index j = 0; j < count; ++j) store(table + j, R(std::sin((2 * j + 1) * angle)));
    };
    fill_with_odd_multiples(half_sines(*this), n / 2, step / 2);
    if (is_doubly_staggered(type)) fill_with_odd_multiples(quarter_sines(*this), n, step / 4);
}

template <RealElement R>
Status Kernel<R>::run(Direction direction, R* x) const {
    if (n < 2) return VTR_PDE_TRANSFORM_FAILED;  // no commit has made a descriptor of this length
    const bool is_forward = direction == Direction::forward;
    switch (type) {
    case TrigType::sine: return sine(*this, x);
    case TrigType::cosine: return cosine(*this, x);
    case TrigType::staggered_cosine:
        return is_forward ? staggered_cosine_forward(*this, x) : staggered_cosine_backward(*this, x);
    case TrigType::staggered_sine:
        return is_forward ? staggered_sine_forward(*this, x) : staggered_sine_backward(*this, x);
    case TrigType::doubly_staggered_cosine: return doubly_staggered_cosine(*this, x);
    case TrigType::doubly_staggered_sine: return doubly_staggered_sine(*this, x);
    }
    __builtin_unreachable();
}

template struct Kernel<float>;
template struct Kernel<double>;

}  // namespace vtr::pde
