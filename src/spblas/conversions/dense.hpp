// Between a dense matrix of either layout and CSR.
#pragma once

#include <optional>

#include "spblas/compressed_rows.hpp"

namespace vtr::sparse {

enum class Part { lower, upper, whole, none };

// Of a row of n elements that meets the diagonal at element i, those that belong to the part.
inline Interval columns_in_part(Part part, Index i, Index n) {
    switch (part) {
    case Part::lower: return {0, std::min(i + 1, n)};
    case Part::upper: return {i, n};
    case Part::whole: return {0, n};
    default: return {0, 0};
    }
}

template <Element T>
struct DenseMatrix {
    T* data;
    Index m, n, ld;
    bool row_major;

    Strided<T> row(Index i) const {
        return row_major ? Strided<T>{data + i * ld, 1} : Strided<T>{data + i, ld};
    }

    void clear(Part part) const {
        if (row_major) {
            clear_lines(part, m, n);
        } else if (part == Part::lower) {
            clear_lines(Part::upper, n, m);  // a column is a row of the transpose
        } else if (part == Part::upper) {
            clear_lines(Part::lower, n, m);
        } else {
            clear_lines(part, n, m);
        }
    }

private:
    void clear_lines(Part part, Index lines, Index length) const {
        for (Index line = 0; line < lines; ++line) {
            const Interval cleared = columns_in_part(part, line, length);
            if (cleared.size() > 0) set_to_zero(data + line * ld + cleared.first, cleared.size());
        }
    }
};

// The row in which a conversion stopped, if it did.
using FailedRow = std::optional<Index>;

// Writes the ends of the rows that the part would have in CSR.
template <Element T, class I>
void count_dense_entries(const DenseMatrix<T> dense, Part part, const CompressedRows<T, I> csr) {
    Index entries = 0;
    for (Index i = 0; i < dense.m; ++i) {
        const Strided<T> row = dense.row(i);
        const Interval columns = columns_in_part(part, i, dense.n);
        for (Index j = columns.first; j < columns.end; ++j) entries += !is_zero(row[j]);
        csr.set_end(i, entries);
    }
}

// Writes the ends of the rows and their entries, until the capacity runs out.
template <Element T, class I>
FailedRow dense_to_csr(const DenseMatrix<T> dense, Part part, const CompressedRows<T, I> csr,
                       Index capacity) {
    Index entries = 0;
    for (Index i = 0; i < dense.m; ++i) {
        const Strided<T> row = dense.row(i);
        const Interval columns = columns_in_part(part, i, dense.n);
        for (Index j = columns.first; j < columns.end; ++j) {
            if (is_zero(row[j])) continue;
            if (entries >= capacity) return i;
            csr.set_entry(entries++, j, row[j]);
        }
        csr.set_end(i, entries);
    }
    return std::nullopt;
}

// Clears the part and writes all entries, until one lies outside the matrix.
template <Element T, class I>
FailedRow csr_to_dense(const CompressedRows<T, I> csr, Part cleared, const DenseMatrix<T> dense) {
    dense.clear(cleared);
    for (Index i = 0; i < dense.m; ++i) {
        const Strided<T> row = dense.row(i);
        const Interval entries = csr.row(i);
        for (Index p = entries.first; p < entries.end; ++p) {
            const Index j = csr.column(p);
            if (j < 0 || j >= dense.n) return i;
            row.set(j, csr.value(p));
        }
    }
    return std::nullopt;
}

}  // namespace vtr::sparse
