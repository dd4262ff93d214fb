// One call of a CSR or COO kernel: the letters of its name, and the addresses of its arguments. The letters
// arrive as run-time values, so that a few bodies serve thousands of names; a kernel turns those that its
// inner loop would test into constants. An argument is read only by the kernel that needs it, because callers
// may pass anything for the others.
#pragma once

#include "common/views.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {

enum class Type : char {
    general = 'g',
    symmetric = 's',
    hermitian = 'h',
    antisymmetric = 'a',
    diagonal = 'd',
    triangular = 't'
};

// What the letters of a coded name say about the matrix, in any format. <vtr/spblas.h> has their key.
struct Kind {
    int8_t base;
    Type type;
    bool transposed;  // the kernel reads the stored rows as columns
    bool conjugated;  // the kernel conjugates the stored values
    int8_t side;      // where the triangle lies: -1 below the diagonal, 1 above it
    bool unit;        // the diagonal is all ones

    // From the five letters base, op, type, triangle and diagonal, as in "1nsln".
    consteval Kind(const char* letters)
        : base(letters[0] - '0'),
          type(Type(letters[2])),
          transposed(transposes(type, letters[1])),
          conjugated(conjugates(type, letters[1])),
          side(letters[3] == 'u' ? 1 : -1),
          unit(letters[4] == 'u') {}

    constexpr Uplo uplo() const { return side < 0 ? Uplo::lower : Uplo::upper; }

    // Positive inside the triangle, zero on the diagonal, negative beyond it.
    Index depth(Index i, Index j) const { return (j - i) * side; }

    // Whether the stored diagonal is not part of the matrix.
    bool is_strict() const { return unit || type == Type::antisymmetric; }

    // Whether a stored entry (i, j) is part of a matrix that is given by a triangle.
    bool counts(Index i, Index j) const { return is_strict() ? depth(i, j) > 0 : depth(i, j) >= 0; }

    bool is_identity() const { return type == Type::diagonal && unit; }
    bool is_mirrored() const {
        return type == Type::symmetric || type == Type::hermitian || type == Type::antisymmetric;
    }

private:
    // Op c only conjugates the other types, and so does op t a Hermitian matrix.
    static consteval bool transposes(Type type, char op) {
        if (type == Type::general || type == Type::triangular) return op == 't' || op == 'c';
        return type == Type::antisymmetric && op == 't';
    }
    static consteval bool conjugates(Type type, char op) {
        return op == 'c' || op == 's' || (op == 't' && type == Type::hermitian);
    }
};

// What a name's parameter list does not have is null.
template <Element T, class I>
struct Call {
    Kind kind;
    const I *first = nullptr, *last = nullptr;  // an mm without a range has its n as `last`
    const I* m = nullptr;
    const T* alpha = nullptr;

    const T* values = nullptr;
    const I* columns = nullptr;
    const I *row_starts = nullptr, *row_ends = nullptr;  // CSR
    const I *rows = nullptr, *entries = nullptr;         // COO; `entries` is their number

    const T* b = nullptr;  // or x
    const I* ldb = nullptr;
    T* c = nullptr;  // or y
    const I* ldc = nullptr;

    // Whether this is an mm or sm.
    bool has_blocks() const { return ldc != nullptr; }

    // Counted from 0.
    Interval range() const { return {first ? Index{load(first)} - 1 : 0, load(last)}; }
};

template <Element T, class I>
void csr_product(const Call<T, I>& call);
template <Element T, class I>
void csr_solve(const Call<T, I>& call);
template <Element T, class I>
void coo_product(const Call<T, I>& call);
template <Element T, class I>
void coo_solve(const Call<T, I>& call);

}  // namespace vtr::sparse
