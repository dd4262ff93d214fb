// One call of a sparse kernel: the letters of its name, and the addresses of its arguments. The letters are
// run-time values, so that a few bodies serve thousands of names. An argument is read only by the kernel
// that needs it, because callers may pass anything for the others.
#pragma once

#include "common/views.hpp"

namespace vtr::sparse {

enum class Type : char {
    general = 'g',
    symmetric = 's',
    hermitian = 'h',
    antisymmetric = 'a',
    diagonal = 'd',
    triangular = 't'
};

struct Kind {
    int8_t base;
    Type type;
    bool transposed;  // whether the kernel reads the stored rows as columns
    bool conjugated;  // the stored values
    int8_t side;      // of the diagonal, on which the triangle lies: -1 below, 1 above
    bool unit;

    // From the base, op, type, triangle and diagonal letters of a name.
    consteval Kind(const char* letters)
        : base(letters[0] - '0'),
          type(Type(letters[2])),
          transposed(transposes(type, letters[1])),
          conjugated(letters[1] == 'c' || letters[1] == 's' ||
                     (letters[1] == 't' && type == Type::hermitian)),
          side(letters[3] == 'u' ? 1 : -1),
          unit(letters[4] == 'u') {}

    constexpr Uplo uplo() const { return side < 0 ? Uplo::lower : Uplo::upper; }

    // Positive inside the triangle, zero on the diagonal, negative beyond it.
    Index depth(Index i, Index j) const { return (j - i) * side; }

    // Whether the stored diagonal is not part of the matrix.
    bool is_strict() const { return unit || type == Type::antisymmetric; }
    bool counts(Index i, Index j) const { return depth(i, j) >= is_strict(); }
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
};

template <Element T, class I>
struct Call {
    Kind kind;
    const I *first = nullptr, *last = nullptr, *m = nullptr;
    const T *alpha = nullptr, *values = nullptr;
    const I* columns = nullptr;
    const I *row_starts = nullptr, *row_ends = nullptr;  // CSR
    const I *rows = nullptr, *entries = nullptr;         // COO
    const T* b = nullptr;                                // or x
    const I* ldb = nullptr;                              // null for vectors
    T* c = nullptr;                                      // or y
    const I* ldc = nullptr;

    bool has_blocks() const { return ldc != nullptr; }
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

#define VTR_INSTANTIATE_FOR_CALLS(kernel, T)       \
    template void kernel(const Call<T, int32_t>&); \
    template void kernel(const Call<T, int64_t>&);
