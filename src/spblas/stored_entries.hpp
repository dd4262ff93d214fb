// What the CSR and COO kernels share: the stored entries, and the half of a matrix that they may stand for.
//
// These kernels work with indices and positions as they are stored. The base is not subtracted from each; it
// is folded into the pointers once a call, so that in base 1 the first element of x is x[1].
#pragma once

#include "spblas/columns.hpp"

namespace vtr::sparse {

// The values and columns of the entries.
template <Element T, class I>
struct StoredEntries {
    const T* values;
    const I* columns;
    bool conjugated;

    VTR_INLINE Index column(Index p) const { return load(columns + p); }

    // The value of an entry as a factor, and as a divisor.
    VTR_INLINE Factor<T> value(Index p) const { return conj_if(conjugated, load_factor(values + p)); }
    VTR_INLINE T divisor(Index p) const { return conj_if(conjugated, load(values + p)); }
};

// Calls take(p) for the positions in turn for as long as belongs(p) holds, and returns the first position
// that was not taken. Two a round, since a loop this short is otherwise at the mercy of its place in a cache
// line.
template <class Belongs, class Take>
VTR_INLINE Index take_while(Interval positions, Belongs belongs, Take take) {
    Index p = positions.first;
    for (; p + 1 < positions.end; p += 2) {
        if (!belongs(p)) [[unlikely]] {
            return p;
        }
        take(p);
        if (!belongs(p + 1)) [[unlikely]] {
            return p + 1;
        }
        take(p + 1);
    }
    if (p < positions.end && belongs(p)) take(p++);
    return p;
}

// The dense operands of a call, with rows that are numbered from its base.
template <Element T, class I>
VTR_INLINE DenseOperands<T> dense_operands_from_base(const Call<T, I>& call) {
    DenseOperands<T> dense = dense_operands_of(call);
    // Base 1 is always column-major, so going back one row is going back one element.
    if (dense.b) dense.b -= call.kind.base;
    if (dense.c) dense.c -= call.kind.base;
    return dense;
}

// What a kernel walks over, and from which end.
enum class Pass { over_rows, over_rows_backward, over_entries };

// Once row-major operands outgrow the cache, each group of columns would fetch the whole of B and C again,
// because the groups share cache lines and pages. Then all groups pass over a few rows or entries before the
// next ones follow. This is how many of `all` they take at a time.
template <Element T, class I>
Index size_of_part(const Call<T, I>& call, Pass pass, Index all) {
    constexpr Index cache = 32 << 20, entries_in_row = 4;  // about what is usual
    const Index bytes_in_row = call.range().size() * sizeof(T);
    const Index rows = pass == Pass::over_entries ? all / entries_in_row : all;
    if (rows * bytes_in_row * (call.b ? 2 : 1) <= cache) return all;
    if (pass == Pass::over_rows) return std::max<Index>(1, 1024 / bytes_in_row);
    return std::max<Index>(8, 4096 / bytes_in_row);
}

// Runs kernel(part, x, y) for all column groups of the call. An interval goes by reference here and below,
// because a copy of one that was just written stalls a short call.
template <Element T, class I, class... Kernels>
VTR_INLINE void run_on_part(const Call<T, I>& call, const Interval& part, const Kernels&... kernels) {
    for_each_column_group<Pieces::of_all_sizes>(dense_operands_from_base(call), [&](auto x, auto y) {
        (run_kernel(kernels, part.first, part.end, x, y), ...);
    });
}

// The same for `size` of all rows or entries at a time.
template <Element T, class I, class Kernel>
[[gnu::noinline]] void run_in_parts(const Call<T, I>& call, Pass pass, Interval all, Index size,
                                    const Kernel& kernel) {
    while (all.size() > 0) {
        run_on_part(call, all.take(std::min(size, all.size()), pass != Pass::over_rows_backward), kernel);
    }
}

// Runs kernel(part, x, y) for the column groups of a call, until each has met all rows or entries. A second
// kernel meets a group when the first has done all of it.
template <Element T, class I, class... Kernels>
VTR_INLINE void for_each_group_of_call(const Call<T, I>& call, Pass pass, const Interval& all,
                                       const Kernels&... kernels) {
    const bool is_row_major = call.has_blocks() && call.kind.base == 0;
    const Index size = is_row_major ? size_of_part(call, pass, all.size()) : all.size();
    if (size < all.size()) {
        (run_in_parts(call, pass, all, size, kernels), ...);
    } else {
        run_on_part(call, all, kernels...);
    }
}

// Some roundings differ between the two integer widths.
template <class I>
inline constexpr bool has_32_bits = sizeof(I) == 4;

// What an entry (i, j) of a triangle gives to the element (j, i) on the other side of the diagonal.
enum class Mirror {
    none,        // triangular
    added,       // symmetric or Hermitian
    subtracted,  // antisymmetric
};

// A matrix that is given by one triangle. Stored entries that are no part of it are called excess: those of
// the other triangle, and a diagonal that is replaced by ones or zeros.
//
// The side and the mirror would be tested for each entry, so they are constants.
template <Uplo Side, Mirror Images>
struct Half {
    static constexpr bool is_lower = Side == Uplo::lower;
    static constexpr Mirror mirror = Images;

    bool unit, hermitian;

    explicit Half(Kind kind) : unit(kind.unit), hermitian(kind.type == Type::hermitian) {}

    bool ignores_diagonal() const { return unit || mirror == Mirror::subtracted; }

    // In the triangle and not on the diagonal.
    static bool is_inside(Index i, Index j) { return is_lower ? j < i : j > i; }

    bool is_excess(Index i, Index j) const {
        const Index margin = ignores_diagonal() ? 1 : 0;
        return is_lower ? j > i - margin : j < i + margin;
    }

    // The value of an entry's mirror image, but for the sign that add_image gives it.
    template <class AnyFactor>
    VTR_INLINE AnyFactor image_of(AnyFactor value) const {
        return conj_if(mirror == Mirror::added && hermitian, value);
    }

    template <Element T, Layout L>
    VTR_INLINE static void add_image(DenseColumns<T, L> y, Index j, RowOf<T, L> term) {
        if constexpr (mirror == Mirror::added) y.add(j, term);
        if constexpr (mirror == Mirror::subtracted) y.subtract(j, term);
    }
};

template <Uplo Side>
using Triangle = Half<Side, Mirror::none>;

// body(triangle) with the Triangle of a kind.
template <class Body>
VTR_INLINE void with_triangle(Kind kind, Body body) {
    with_constant<Uplo::lower, Uplo::upper>(kind.uplo(),
                                            [&]<Uplo Side>(Constant<Side>) { body(Triangle<Side>(kind)); });
}

// body(half) with the Half of a kind that is neither general nor diagonal.
template <class Body>
VTR_INLINE void with_half(Kind kind, Body body) {
    with_constant<Uplo::lower, Uplo::upper>(kind.uplo(), [&]<Uplo Side>(Constant<Side>) {
        if (kind.type == Type::triangular) {
            body(Half<Side, Mirror::none>(kind));
        } else if (kind.type == Type::antisymmetric) {
            body(Half<Side, Mirror::subtracted>(kind));
        } else {
            body(Half<Side, Mirror::added>(kind));
        }
    });
}

}  // namespace vtr::sparse
