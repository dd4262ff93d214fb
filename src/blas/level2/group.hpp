// The steps from which every inner loop of level 2 is made: load the same rows of a few neighbouring columns,
// and add multiples of them to a vector.
#pragma once

#include "blas/level2/order.hpp"
#include "common/loops.hpp"

namespace vtr::blas {

// The same rows of Count columns, a vector of each.
template <Element T, size_t Count>
using Across = std::array<Vec<T>, Count>;

// Count neighbouring columns of a matrix.
template <Element T, int Count>
class Group {
public:
    // The columns j, j + direction, ...; the direction is 1 or -1.
    VTR_INLINE Group(const Columns<const T>& a, Index j, Index direction)
        : columns_(values_of<Count>([&](int c) { return a.column(j + c * direction); })),
          ahead_(prefetch_distance(a, j, direction)) {}

    // From column j to the memory worth prefetching: the next group, and at least two pages on. The
    // processor's own prefetcher is lost among columns that are short, or that are read downward while the
    // walk goes to the left.
    VTR_INLINE static Index prefetch_distance(const Columns<const T>& a, Index j, Index direction) {
        const Index to_next_group = a.column(j + Count * direction) - a.column(j);
        return direction * std::max<Index>(direction * to_next_group, 8192 / sizeof(T));
    }

    VTR_INLINE const T* column(int c) const { return columns_[c]; }

    // The rows at a cursor.
    template <class At>
    VTR_INLINE Across<T, Count> load(At at) const {
        Across<T, Count> values;
        unroll<Count>([&](int c) VTR_INLINE_LAMBDA {
            if constexpr (Count <= 4) at.prefetch(columns_[c] + ahead_);  // more streams need no help
            const Vec<T> loaded = at.load(columns_[c]);
            values[c] = is_complex<T> ? in_register(loaded) : loaded;  // a complex product uses it twice
        });
        return values;
    }

    // The same for a loop that uses each value in two products.
    template <class At>
    VTR_INLINE Across<T, Count> load_to_keep(At at) const {
        Across<T, Count> values = load(at);
        if constexpr (!is_complex<T>) {
            unroll<Count>([&](int c) VTR_INLINE_LAMBDA { values[c] = in_register(values[c]); });
        }
        return values;
    }

private:
    std::array<const T*, Count> columns_;
    Index ahead_;
};

// Each factor in all lanes of a vector.
template <Element T, size_t Count>
VTR_INLINE Across<T, Count> broadcast_each(const std::array<T, Count>& factors) {
    return values_of<Count>([&](int c) { return Vec<T>::broadcast(factors[c]); });
}

// y += the sum of values[c] factors[c] at a cursor, in the order that Update spells. The values may be real
// where the rest is complex.
template <Spelling Update, class At, Element A, Element T, size_t Count, class Y>
VTR_INLINE void add_multiples(At at, const Across<A, Count>& values, const Across<T, Count>& factors, Y y) {
    const auto term = [&]<char Letter>(std::integral_constant<char, Letter>) VTR_INLINE_LAMBDA {
        if constexpr (Letter == 'y') {
            return at.load(y);
        } else {
            return values[Letter - '0'] * factors[Letter - '0'];
        }
    };
    at.store(y, spelled_sum<Update.of(Count)>(term));
}

}  // namespace vtr::blas
