// How a caller's operands are stored. A view is a pointer and a few integers, and owns nothing. A view of
// `const T` only reads. Views are passed by value, except `Columns`, whose copy would stall a short call.
#pragma once

#include <algorithm>

#include "common/options.hpp"

namespace vtr {

// A vector whose element i lies at first + i step. The step may be negative or zero.
template <class T>
struct Strided {
    using Value = std::remove_const_t<T>;

    T* first;
    Index step;

    T* at(Index i) const { return first + i * step; }
    Value operator[](Index i) const { return load(at(i)); }
    void set(Index i, Value value) const { store(at(i), value); }

    // The vector from element i on, as for a pointer.
    Strided operator+(Index i) const { return {at(i), step}; }
    operator Strided<const T>() const { return {first, step}; }
};

// A vector of n >= 1 elements as callers pass it: by its lowest address, which for a negative
// increment is that of the last element.
template <class T>
Strided<T> strided(T* lowest, Index n, Index increment) {
    return {increment < 0 ? lowest - (n - 1) * increment : lowest, increment};
}

// As entries receive it.
template <class T>
Strided<T> read_vector(T* lowest, Index n, const Index* increment) {
    return strided(lowest, std::max<Index>(n, 1), *increment);
}

// A contiguous vector on a 16-byte boundary: only such can be the memory operand of an operation.
template <class T>
struct Aligned {
    T* first;
};
inline bool is_aligned(const void* address) { return reinterpret_cast<uintptr_t>(address) % 16 == 0; }

template <class X>
inline constexpr bool is_contiguous = std::is_pointer_v<X>;
template <class T>
inline constexpr bool is_contiguous<Aligned<T>> = true;

// Element i of a vector that is a pointer or Strided.
template <class T>
VTR_INLINE T* element(T* x, Index i) {
    return x + i;
}
template <class T>
VTR_INLINE T* element(Strided<T> x, Index i) {
    return x.at(i);
}

// body(vectors...), with pointers in place of the vectors if all their steps are 1.
template <class... T>
VTR_INLINE auto with_unit_steps(auto&& body, Strided<T>... vectors) {
    return (... && (vectors.step == 1)) ? body(vectors.first...) : body(vectors...);
}

// A dense column-major matrix.
template <class T>
struct Matrix {
    using Value = std::remove_const_t<T>;

    T* data;
    Index ld;

    T* at(Index i, Index j) const { return data + i + j * ld; }
    Value operator()(Index i, Index j) const { return load(at(i, j)); }
    void set(Index i, Index j, Value value) const { store(at(i, j), value); }

    T* column(Index j) const { return at(0, j); }
    Strided<T> row(Index i) const { return {at(i, 0), ld}; }

    // The matrix from element (i, j) on.
    Matrix block(Index i, Index j) const { return {at(i, j), ld}; }
    operator Matrix<const T>() const { return {data, ld}; }

    // A copy that is read field by field. A plain copy is one 16-byte load, which stalls for a dozen cycles
    // when the caller has only just written the two fields.
    Matrix reread() const { return {data, opaque(ld)}; }
};

// Rows, columns or positions `first` to end - 1.
struct Interval {
    Index first, end;

    Index size() const { return end - first; }
    bool has(Index i) const { return first <= i && i < end; }
    Interval within(Interval limits) const {
        return {std::max(first, limits.first), std::min(end, limits.end)};
    }

    // Cuts off so many at one end, and returns them.
    Interval take(Index count, bool from_start) {
        if (from_start) {
            first += count;
            return {first - count, first};
        }
        end -= count;
        return {end, end + count};
    }
};

// Those of `all` rows that a triangle has beside a diagonal block.
inline Interval beside(Uplo uplo, Interval block, Interval all) {
    return uplo == Uplo::upper ? Interval{all.first, block.first} : Interval{block.end, all.end};
}

enum class Storage { dense, packed, band };

// Dense, packed and band storage all keep the stored part of a column in one piece, and this view
// describes them all: row 0 of column j lies, or would lie, at j step + curve j (j + 1) / 2.
template <class T>
struct Columns {
    Storage storage;
    T* data;
    Index step, curve;
    Interval all_rows;
    Index above, below;  // column j has the rows j - above to j + below

    static Columns dense(Index m, Index n, Matrix<T> a) {
        return {Storage::dense, a.data, a.ld, 0, {0, m}, n, m};
    }
    static Columns band(Index m, Index below, Index above, Matrix<T> a) {
        return {Storage::band, a.data + above, a.ld - 1, 0, {0, m}, above, below};
    }

    static Columns triangle(Uplo uplo, Index n, Matrix<T> a) { return dense(n, n, a).half(uplo); }
    static Columns band_triangle(Uplo uplo, Index n, Index k, Matrix<T> a) {
        return uplo == Uplo::upper ? band(n, 0, k, a) : band(n, k, 0, a);
    }
    static Columns packed_triangle(Uplo uplo, Index n, T* a) {
        return uplo == Uplo::upper ? Columns{Storage::packed, a, 0, 1, {0, n}, n, 0}
                                   : Columns{Storage::packed, a, n, -1, {0, n}, 0, n};
    }

    T* column(Index j) const { return data + j * step + curve * (j * (j + 1) >> 1); }
    std::remove_const_t<T> operator()(Index i, Index j) const { return load(column(j) + i); }
    Interval rows(Index j) const { return Interval{j - above, j + below + 1}.within(all_rows); }

    // The same storage with fewer elements: one triangle from its diagonal `innermost` on (0 is the
    // main diagonal, 1 the next), or some rows.
    Columns half(Uplo uplo, Index innermost = 0) const {
        const bool upper = uplo == Uplo::upper;
        return {storage, data, step, curve, all_rows, upper ? above : -innermost, upper ? -innermost : below};
    }
    Columns only(Interval kept) const {
        return {storage, data, step, curve, all_rows.within(kept), above, below};
    }
};

// op(X) for a dense matrix X that is only read.
template <class T>
struct Operand {
    Op op;
    Matrix<const T> stored;

    T operator()(Index i, Index j) const {
        const T value = op == Op::none ? stored(i, j) : stored(j, i);
        return op == Op::conjugate_transpose ? conj(value) : value;
    }

    // Without the conjugation.
    Strided<const T> column(Index j) const {
        return op == Op::none ? Strided<const T>{stored.column(j), 1} : stored.row(j);
    }
    bool conjugated() const { return op == Op::conjugate_transpose; }

    // op(X) from its element (i, j) on.
    Operand block(Index i, Index j) const {
        return {op, op == Op::none ? stored.block(i, j) : stored.block(j, i)};
    }
};

// As entries receive it.
template <Element T>
Operand<T> read_operand(const char* option, const T* x, const Index* ld) {
    return {read_op<T>(option), {x, *ld}};
}

}  // namespace vtr
