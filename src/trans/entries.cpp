// The exported copies, transpositions and sums. They read the letters, and see a row-major matrix as the
// column-major one with rows and columns exchanged.
#include <vtr/trans.h>

#include <optional>

#include "trans/trans.hpp"

namespace vtr::trans {
namespace {

// Letters count in either case. An unknown one gives no operation, which the callers below take as
// a reason to return without touching the matrices.
VTR_INLINE std::optional<Operation> read_operation(char letter) {
    switch (upper_case(letter)) {
    case VTR_TRANS_NONE: return unchanged;
    case VTR_TRANS_TRANSPOSE: return transposed;
    case VTR_TRANS_CONJUGATE: return Operation{.conjugates = true};
    case VTR_TRANS_CONJUGATE_TRANSPOSE: return Operation{.transposes = true, .conjugates = true};
    default: return std::nullopt;
    }
}

// Rows and columns in the column-major view.
struct Size {
    Index m, n;
};

// An unknown ordering gives an empty matrix, so that nothing happens.
Size read_size(char ordering, Index rows, Index cols) {
    // Element (i, j) of a row-major matrix lies at i * lda + j, which is element (j, i) in
    // column-major order. A 2 x 3 row-major matrix is therefore handled as m = 3, n = 2, with its
    // leading dimension unchanged.
    switch (upper_case(ordering)) {
    case VTR_TRANS_COLUMN_MAJOR: return {rows, cols};
    case VTR_TRANS_ROW_MAJOR: return {cols, rows};
    default: return {0, 0};
    }
}

// A factor comes by value, but a double complex one by address.
template <Element T>
using Factor = std::conditional_t<std::same_as<T, Complex<double>>, const T*, T>;

// T cannot be deduced through Factor<T>, so each call has to name it.
template <Element T>
T read_factor(Factor<T> factor) {
    // Only the double complex factor is a pointer, and it is read here, once per call.
    if constexpr (std::is_pointer_v<Factor<T>>) {
        return load(factor);
    } else {
        return factor;
    }
}

template <Element T>
VTR_INLINE void omatcopy(VTR_OMATCOPY_PARAMETERS(T, Factor<T>)) {
    const auto [m, n] = read_size(ordering, rows, cols);
    // The factor is read only after the letter has been recognized, so an unknown operation does
    // not dereference a double complex alpha.
    if (const auto operation = read_operation(op))
        copy<T>(*operation, m, n, read_factor<T>(alpha), {a, lda}, {b, ldb});
}

template <Element T>
VTR_INLINE void omatcopy2(VTR_OMATCOPY2_PARAMETERS(T, Factor<T>)) {
    const auto [m, n] = read_size(ordering, rows, cols);
    if (const auto operation = read_operation(op)) {
        // Exchanging rows and columns affects neither the leading dimensions nor the strides
        // between elements, so they pass through as given.
        copy_strided<T>(*operation, m, n, read_factor<T>(alpha), {a, lda, stridea}, {b, ldb, strideb});
    }
}

template <Element T>
VTR_INLINE void imatcopy(VTR_IMATCOPY_PARAMETERS(T, Factor<T>)) {
    // For a square without padding both orderings give the same size, so the ordering letter is
    // not looked at. With rows, cols, lda and ldb all 3, even an unknown letter leads to a 3 x 3
    // operation; with lda = 4 it would give an empty matrix.
    const bool is_unpadded_square = rows == cols && lda == rows && ldb == rows;
    const auto [m, n] = is_unpadded_square ? Size{rows, cols} : read_size(ordering, rows, cols);
    // Source and result share the one array: lda describes the layout before the call, ldb the one
    // after it.
    if (const auto operation = read_operation(op))
        copy_in_place<T>(*operation, m, n, read_factor<T>(alpha), {ab, lda}, ldb);
}

template <Element T>
VTR_INLINE void omatadd(VTR_OMATADD_PARAMETERS(T, Factor<T>)) {
    // Unlike read_size, this takes every letter but the column-major one as row-major, so an
    // unknown ordering still computes a sum.
    const auto [m, n] = upper_case(ordering) == VTR_TRANS_COLUMN_MAJOR ? Size{rows, cols} : Size{cols, rows};
    const std::optional<Operation> on_a = read_operation(opa), on_b = read_operation(opb);
    // Both letters must be known before either factor is read or c is written.
    if (!on_a || !on_b) return;
    add<T>(m, n, {read_factor<T>(alpha), *on_a, {a, lda}}, {read_factor<T>(beta), *on_b, {b, ldb}}, {c, ldc});
}

}  // namespace
}  // namespace vtr::trans

using namespace vtr::trans;

// The exported functions and the templates share the parameter macros, so a change to a list must
// be repeated in the forwarding call here. T is named explicitly, because alpha and beta may be
// pointers.
#define DEFINE(p, T)                                                                     \
    void vtr_trans_vtr_##p##omatcopy(VTR_OMATCOPY_PARAMETERS(T, Factor<T>)) {            \
        omatcopy<T>(ordering, op, rows, cols, alpha, a, lda, b, ldb);                    \
    }                                                                                    \
    void vtr_trans_vtr_##p##omatcopy2(VTR_OMATCOPY2_PARAMETERS(T, Factor<T>)) {          \
        omatcopy2<T>(ordering, op, rows, cols, alpha, a, lda, stridea, b, ldb, strideb); \
    }                                                                                    \
    void vtr_trans_vtr_##p##imatcopy(VTR_IMATCOPY_PARAMETERS(T, Factor<T>)) {            \
        imatcopy<T>(ordering, op, rows, cols, alpha, ab, lda, ldb);                      \
    }                                                                                    \
    void vtr_trans_vtr_##p##omatadd(VTR_OMATADD_PARAMETERS(T, Factor<T>)) {              \
        omatadd<T>(ordering, opa, opb, rows, cols, alpha, a, lda, beta, b, ldb, c, ldc); \
    }
VTR_FOR_ALL_PRECISIONS(DEFINE)
