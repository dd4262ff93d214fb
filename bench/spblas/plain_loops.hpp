// The loops that a user would write in place of the CSR and COO kernels. They know the letters of the
// kernel's name at compile time, and test every entry against the triangle, as the library must.
#pragma once

#include "spblas/stencils.hpp"

namespace vtr::bench {

// As in a kernel's name: "1nsln".
struct Letters {
    // `base` holds a number, not a character, so that it can be subtracted from stored indices.
    // "1nsln" gives base 1, op 'n', type 's', triangle 'l' and diagonal 'n'.
    char base, op, type, triangle, diagonal;

    consteval Letters(const char* text)
        : base(text[0] - '0'), op(text[1]), type(text[2]), triangle(text[3]), diagonal(text[4]) {}

    // Strict for a triangle: with 'l' and i = 2, column 1 is inside but 2 and 3 are not, so
    // callers treat the diagonal in a branch of its own. For type 'g' the diagonal is inside too,
    // and that branch is never reached.
    constexpr bool is_inside(Index i, Index j) const {
        return type == 'g' || (triangle == 'l' ? j < i : j > i);
    }
    constexpr bool uses_diagonal() const { return diagonal == 'n'; }
};

template <Element T>
using Matrix32 = StencilMatrix<T, int32_t>;

// y += alpha op(A) x
template <Letters Name, Element T>
[[gnu::noinline]] void plain_csr_product(const Matrix32<T>& a, T alpha, const T* x, T* y) {
    // Row i gathers into `sum` for op 'n' and scatters `scaled` into y[j] for a transpose or a
    // mirrored entry. x and y must not overlap, since y[j] changes while later rows still read x.
    const T* values = a.values.data();
    const int32_t *columns = a.columns.data(), *positions = a.positions.data();
    for (Index i = 0, m = a.m; i < m; ++i) {
        const T scaled = alpha * x[i];
        T sum = zero<T>;
        // Less the base, the positions form a half-open range from 0: with base 1, positions 1 and
        // 3 give p = 0 and 1.
        for (Index p = positions[i] - Name.base, end = positions[i + 1] - Name.base; p < end; ++p) {
            const Index j = Index{columns[p]} - Name.base;
            const T value = values[p];
            if (Name.is_inside(i, j)) {
                if (Name.op == 'n') sum += value * x[j];
                // A symmetric matrix stores one triangle, so an entry (i, j) also acts as (j, i)
                // and updates two elements of y.
                if (Name.op == 't' || Name.type == 's') y[j] += value * scaled;
                // The mirror image of a skew entry has the opposite sign.
                if (Name.type == 'a') y[j] -= value * scaled;
            } else if (j == i && Name.uses_diagonal()) {
                // A diagonal entry is its own mirror image, so it counts once even for type 's'.
                if (Name.op == 'n') sum += value * x[j];
                if (Name.op == 't') y[j] += value * scaled;
            }
        }
        if (Name.op == 'n') y[i] += alpha * sum;
        // A unit diagonal is not read from the matrix: 1 * alpha * x[i] is added here, and stored
        // diagonal entries were skipped above.
        if (Name.diagonal == 'u') y[i] += scaled;
    }
}

// y := inverse(op(A)) y
template <Letters Name, Element T>
[[gnu::noinline]] void plain_csr_solve(const Matrix32<T>& a, T* y) {
    const T* values = a.values.data();
    const int32_t *columns = a.columns.data(), *positions = a.positions.data();
    // A transposed lower triangle is an upper one, so 'l' with 'n' and 'u' with 't' start at row
    // 0, and the other two pairs at the last row.
    constexpr bool from_top = (Name.triangle == 'l') == (Name.op == 'n');
    for (Index step = 0, m = a.m; step < m; ++step) {
        const Index i = from_top ? step : m - 1 - step;
        const Index first = positions[i] - Name.base, end = positions[i + 1] - Name.base;
        // The diagonal is found by its place, not by a search: it must be the last entry of a row
        // of a lower triangle and the first of an upper one. A unit triangle has no division.
        const auto divided = [&](T x) {
            return Name.uses_diagonal() ? quotient(x, values[Name.triangle == 'l' ? end - 1 : first]) : x;
        };
        // For op 'n' the element is final after the known ones are subtracted, so the division
        // comes last. For 't' it must come first, because the final element is then subtracted
        // from the others. With rows (2) and (1, 4), 'n' turns (2, 9) into (1, 2), and 't' turns
        // (4, 8) into (1, 2).
        T element = Name.op == 'n' ? y[i] : divided(y[i]);
        for (Index p = first; p < end; ++p) {
            const Index j = Index{columns[p]} - Name.base;
            if (!Name.is_inside(i, j)) continue;
            if (Name.op == 'n') element -= values[p] * y[j];
            if (Name.op == 't') y[j] -= values[p] * element;
        }
        y[i] = Name.op == 'n' ? divided(element) : element;
    }
}

// What one entry adds to C += alpha op(A) B, for row-major B and C of n columns.
template <Letters Name, Element T>
VTR_INLINE void add_entry(Index i, Index j, T scaled_value, Index n, const T* b, T* c) {
    // Whole rows of B and C take the place of the single elements in the CSR product, under the
    // same rules for mirrored entries.
    const auto add_row = [&](Index to, T factor, Index from) {
        for (Index k = 0; k < n; ++k) c[to * n + k] += factor * b[from * n + k];
    };
    if (Name.is_inside(i, j)) {
        if (Name.op == 'n') add_row(i, scaled_value, j);
        if (Name.op == 't' || Name.type == 's') add_row(j, scaled_value, i);
        if (Name.type == 'a') add_row(j, -scaled_value, i);
    } else if (j == i && Name.uses_diagonal()) {
        add_row(i, scaled_value, i);
    }
}

// For a stored diagonal. Columns is an Index, or Constant<1> for a vector.
template <Letters Name, Element T, class Columns>
[[gnu::noinline]] void plain_coo_product(const Matrix32<T>& a, T alpha, Columns n, const T* b, T* c) {
    const T* values = a.values.data();
    const int32_t *rows = a.rows.data(), *columns = a.columns.data();
    // Entries may come in any order, as each adds its share on its own.
    for (Index p = 0, entries = a.entries; p < entries; ++p) {
        add_entry<Name>(Index{rows[p]} - Name.base, Index{columns[p]} - Name.base, alpha * values[p], n, b,
                        c);
    }
}

// For a stored diagonal and base 0.
template <Letters Name, Element T>
[[gnu::noinline]] void plain_row_major_product(const Matrix32<T>& a, T alpha, Index n, const T* b, T* c) {
    const T* values = a.values.data();
    const int32_t *columns = a.columns.data(), *positions = a.positions.data();
    for (Index i = 0, m = a.m; i < m; ++i) {
        for (Index p = positions[i]; p < positions[i + 1]; ++p)
            add_entry<Name>(i, columns[p], alpha * values[p], n, b, c);
    }
}

// For a lower triangle with a stored diagonal, and base 0.
template <Letters Name, Element T>
[[gnu::noinline]] void plain_row_major_solve(const Matrix32<T>& a, Index n, T* c) {
    const T* values = a.values.data();
    const int32_t *columns = a.columns.data(), *positions = a.positions.data();
    for (Index step = 0, m = a.m; step < m; ++step) {
        const Index i = Name.op == 'n' ? step : m - 1 - step;
        const auto divide_row = [&] {
            // One division for the row, then n multiplications. The diagonal must be the last
            // entry of its row.
            const T reciprocal = quotient(one<T>, values[positions[i + 1] - 1]);
            for (Index k = 0; k < n; ++k) c[i * n + k] = c[i * n + k] * reciprocal;
        };
        // With 't', row i must be final before it is subtracted from the rows above it. With 'n',
        // it first collects from the finished rows and is divided afterwards.
        if (Name.op == 't') divide_row();
        for (Index p = positions[i]; p < positions[i + 1]; ++p) {
            // `c` serves as both B and C, which works because j < i keeps the row read apart from
            // the row written. The test also holds back the diagonal, which add_entry would
            // otherwise subtract from row i itself.
            if (columns[p] < i) add_entry<Name>(i, columns[p], -values[p], n, c, c);
        }
        if (Name.op == 'n') divide_row();
    }
}

}  // namespace vtr::bench
