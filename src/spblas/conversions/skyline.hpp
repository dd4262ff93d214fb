// Between CSR and one triangle in skyline storage, which <vtr/spblas/skyline.h> draws. An element of either
// triangle lies in the profile of the larger of its two indices, as many places before the end as they
// differ.
#pragma once

#include "spblas/compressed_rows.hpp"
#include "spblas/counting_sort.hpp"

namespace vtr::sparse {

template <Element T, class I>
struct SkylineTriangle {
    Uplo uplo;
    T* values;
    I* pointers;
    Index base;

    Index start(Index profile) const { return load(pointers + profile) - base; }
};

// body(position, profile, distance from the diagonal) for the entries of one triangle.
template <Element T, class I, class Body>
VTR_INLINE void for_each_in_triangle(const CompressedRows<T, I> csr, Index m, Uplo uplo, Body body) {
    if (uplo == Uplo::lower) {
        csr.for_each_entry(m, [&](Index p, Index i, Index j) {
            if (j <= i) body(p, i, i - j);
        });
    } else {
        csr.for_each_entry(m, [&](Index p, Index i, Index j) {
            if (j >= i) body(p, j, j - i);
        });
    }
}

// Leaves the length of each profile where the pointer to its end belongs, and returns the sum of the lengths.
template <Element T, class I>
Index measure_profiles(const CompressedRows<T, I> csr, Index m, const SkylineTriangle<T, I> skyline) {
    I* const lengths = skyline.pointers + 1;
    for (Index profile = 0; profile < m; ++profile) store(lengths + profile, 1);

    Index total = m;
    for_each_in_triangle(csr, m, skyline.uplo, [&](Index, Index profile, Index distance) {
        const Index missing = distance + 1 - load(lengths + profile);
        if (missing <= 0) return;
        store(lengths + profile, distance + 1);
        total += missing;
    });
    return total;
}

// Writes the values of a skyline whose pointers are complete.
template <Element T, class I>
void fill_profiles(const CompressedRows<T, I> csr, Index m, const SkylineTriangle<T, I> skyline) {
    set_to_zero(skyline.values, skyline.start(m));
    for_each_in_triangle(csr, m, skyline.uplo, [=](Index p, Index profile, Index distance) {
        store(skyline.values + (skyline.start(profile + 1) - 1 - distance), csr.value(p));
    });
}

template <Element T, class I>
void skyline_to_csr(const SkylineTriangle<T, I> skyline, Index m, const CompressedRows<T, I> csr) {
    // body(row, column, value) for all elements that are not zero.
    const auto for_each_element = [=](auto body) {
        for (Index profile = 0; profile < m; ++profile) {
            const Index diagonal = skyline.start(profile + 1) - 1;
            for (Index p = skyline.start(profile); p <= diagonal; ++p) {
                const T value = load(skyline.values + p);
                if (is_zero(value)) continue;
                const Index other = profile - (diagonal - p);
                if (skyline.uplo == Uplo::lower) {
                    body(profile, other, value);
                } else {
                    body(other, profile, value);
                }
            }
        }
    };

    const CountingSort sort(csr.positions, m, csr.base);
    for_each_element([=](Index i, Index, T) { sort.count(i); });
    sort.start_placing();
    for_each_element([=](Index i, Index j, T value) { csr.set_entry(sort.place(i), j, value); });
}

}  // namespace vtr::sparse
