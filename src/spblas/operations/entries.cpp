// The entries of the sums and products of CSR matrices. Each routine has its own codes and statuses, which
// are translated here; <vtr/spblas/operations.h> has the table.
#include <vtr/spblas/operations.h>

#include "spblas/operations/products.hpp"
#include "spblas/operations/sums.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

// The order is values, columns, positions, that is a, ja, ia. The last two have the same type, so
// the compiler does not notice when they are swapped.
template <class T, class I>
ConstRows<T, I> read_matrix(const T* values, const I* columns, const I* positions) {
    return {values, columns, positions};
}

// A matrix whose rows may be sorted. That leaves its positions alone.
template <class T, class I>
Rows<T, I> read_sortable_matrix(T* values, I* columns, const I* positions) {
    return {values, columns, const_cast<I*>(positions)};
}

// Turns the caller's inclusive range, which counts from 1, into a half-open one from 0: first 3
// and last 5 become {2, 5}, the rows 2, 3 and 4.
Interval read_rows(Index first, Index last) { return {first - 1, last}; }

// The routines disagree on codes outside the table, so each names its own fallback: mcsr_notr
// fills, multcsr_tr counts, and the others do nothing.
Request read_request(Index code, Request if_unknown) {
    switch (code) {
    case VTR_SPARSE_COUNT_AND_FILL: return Request::count_and_fill;
    case VTR_SPARSE_COUNT: return Request::count;
    case VTR_SPARSE_FILL: return Request::fill;
    default: return if_unknown;
    }
}

template <class T, class I>
Result<T, I> read_result(Request request, T* c, I* jc, I* ic, const I* capacity) {
    // `capacity` is only dereferenced for count_and_fill. The other requests get `unlimited`, so
    // they do not end with no_room.
    return {request, {c, jc, ic}, request == Request::count_and_fill ? *capacity : unlimited};
}

// Real routines do not read the flag.
template <class T, class I>
bool read_conjugation(const I* flag) {
    return is_complex<T> && *flag != 0;
}

Index read_block_size(Index wanted, Index rows) {
    // A size out of range means one block of all rows: with 10 rows, both 0 and 12 give 10. The
    // result is at least 1 even without rows, because RowBlocks divides by it and add_transposed
    // advances by it.
    return 1 <= wanted && wanted <= rows ? wanted : std::max<Index>(rows, 1);
}

// Whether a sum sorts the operand whose own code is `which`.
template <class I>
bool read_sorting(Request request, const I* sort, Index which) {
    // Sorting rearranges the caller's own arrays, so a fill that follows a count with the same
    // sort code finds its operands already sorted.
    const bool may_sort = request == Request::count_and_fill || request == Request::count;
    return may_sort && (*sort == which || *sort == VTR_SPARSE_SORT_BOTH);
}

// `row_zero` is the number by which the routine reports row 0.
Index info_for(Outcome outcome, Index row_zero = 1) {
    // Rows count from 0 here. With row_zero 1, a row 4 that does not fit is reported as 5.
    switch (outcome.status) {
    case Outcome::no_room: return outcome.row + row_zero;
    case Outcome::no_memory: return VTR_SPARSE_NO_MEMORY;
    default: return 0;
    }
}

// A count leaves the bare number of entries of row i in ic[i + 1]. Unlike multiply_transposed,
// nothing here adds them up, so the caller has to make positions of them before a fill.
template <class T, class I>
void mcsr_notr(Interval rows, Index k, ConstRows<T, I> a, ConstRows<T, I> b, const Result<T, I>& result,
               const I* offset, I* info) {
    RowMultiplier<T, I> times_b(b, k);
    if (!times_b) {
        *info = VTR_SPARSE_NO_MEMORY;
        // Leaves before the start of the first row is written, so C is untouched.
        return;
    }
    // form_rows stores only the ends of rows, so the first start must be in place before it runs.
    // `offset` is the number of entries ahead of these rows, 0 for the beginning of the arrays.
    if (result.request == Request::count_and_fill) result.c.set_start(rows.first, *offset);
    *info = info_for(multiply_rows(a, 0, times_b, rows, result));
}

// The blocks in which the caller of multcsr_trom counts the rows of C. The last takes the remainder: 10 rows
// in blocks of 3 are 3 + 3 + 4.
struct RowBlocks {
    Index rows, size;

    Index count() const { return rows / size; }
    Index start_of_block_with(Index row) const {
        // Rows of the remainder belong to the last block: with 10 rows in blocks of 3, row 9 gives
        // 9 / 3 = 3, is held to block 2 and yields start 6. The maximum keeps the index at 0 when
        // there are no rows.
        const Index last_block = std::max<Index>(count() - 1, 0);
        return std::min(row / size, last_block) * size;
    }
};

template <class T, class I>
void multcsr_trom(VTR_MULTCSR_TROM_PARAMETERS(T, I)) {
    if (*m < 1) {
        *info = VTR_SPARSE_NO_MEMORY;
        return;
    }
    const Index rows = std::max<Index>(*n, 0);
    const RowBlocks row_blocks{rows, read_block_size(*block_size, rows)};
    *blocks = std::min<Index>(*blocks, row_blocks.count());

    // A single block includes its remainder, so 10 rows in blocks of 6 are transposed with block
    // size 10, not 6. Only the flag value 1 conjugates here, whereas read_conjugation accepts any
    // value but 0.
    const Transposed<T, I> transposed{.stored = read_matrix(a, ja, ia),
                                      .rows = *m,
                                      .columns = rows,
                                      .conjugated = is_complex<T> && *conjugate == 1,
                                      .block_size = row_blocks.count() == 1 ? rows : row_blocks.size};
    const Result result = read_result(read_request(*request, Request::nothing), c, jc, ic, capacity);
    const Outcome outcome = multiply_transposed(transposed, read_matrix(b, jb, ib), *k, result);

    // The block that failed is not sorted, and `info` counts the rows from its start.
    const Index rows_in_complete_blocks =
        outcome.failed() ? row_blocks.start_of_block_with(outcome.row) : rows;
    // Rows are filled in the order in which their columns are met, so sorting is a separate step.
    // A count writes no entries to sort.
    const bool wants_sorting = result.request != Request::count && 0 <= *sort && *sort <= 3;
    // If row 7 of 10 does not fit and blocks have 3 rows, its block starts at 6: rows 0 to 5 are
    // sorted, and `info` becomes 7 + 1 - 6 = 2.
    if (wants_sorting) sort_rows(result.c, {0, rows_in_complete_blocks});
    *info = info_for(outcome, /*row_zero=*/1 - rows_in_complete_blocks);
}

// The count includes entries whose value turns out to be zero, but filling drops them, so it is an
// upper bound. Filling also writes all positions of C anew, each row starting where the one before
// it ended, even for a plain fill.
template <class T, class I>
void multcsr_tr(VTR_MULTCSR_TR_PARAMETERS(T, I)) {
    // Transposed needs a block size of at least 1, since it rounds its width up to a multiple of
    // it.
    if (*k < 1 || *block_size < 1) return;
    const Transposed<T, I> transposed{.stored = read_matrix(a, ja, ia),
                                      .rows = *m,
                                      .columns = *n,
                                      .conjugated = read_conjugation<T>(conjugate),
                                      .block_size = *block_size};
    const Result result = read_result(read_request(*request, Request::count), c, jc, ic, capacity);
    const ConstRows<T, I> right = read_matrix(b, jb, ib);
    const Outcome outcome =
        result.request == Request::count
            ? multiply_transposed(transposed, right, *k, result)
            : multiply_transposed_without_zeros(transposed, right, *k, result.c, result.capacity);
    *info = info_for(outcome, /*row_zero=*/2);
}

// Only the number of rows is taken from `first` and `last`: 3 and 5 add the rows 0 to 2 of the
// arrays passed. The position arrays must therefore begin at the first row wanted.
template <class T, class I>
void mcsradd_notr(VTR_MCSRADD_NOTR_PARAMETERS(T, I)) {
    const Result result = read_result(read_request(*request, Request::nothing), c, jc, ic, capacity);
    // The merge needs ascending columns in both operands. Columns 1 5 plus an unsorted 5 1 would
    // give 1 5 1, with column 1 twice. `add` sorts each row just before merging it, so rows after
    // a failure keep their order.
    const Summand<T, I> left{read_sortable_matrix(a, ja, ia),
                             read_sorting(result.request, sort, VTR_SPARSE_SORT_A)};
    const Summand<T, I> right{read_sortable_matrix(b, jb, ib),
                              read_sorting(result.request, sort, VTR_SPARSE_SORT_B)};
    *info = info_for(add(left, load(beta), right, read_rows(*first, *last).size(), result));
}

template <class T, class I>
void mcsradd_tr(VTR_MCSRADD_TR_PARAMETERS(T, I)) {
    const Result result = read_result(read_request(*request, Request::nothing), c, jc, ic, capacity);
    const Summand<T, I> left{read_sortable_matrix(a, ja, ia),
                             read_sorting(result.request, sort, VTR_SPARSE_SORT_A)};
    // B is sorted whole and up front, unlike A, because each block of its transpose may draw on
    // every row of B. It must precede the transposition, which uses several blocks only if the
    // rows are sorted.
    if (read_sorting(result.request, sort, VTR_SPARSE_SORT_B))
        sort_rows(read_sortable_matrix(b, jb, ib), {0, *n});

    // B is stored with n rows and m columns, so its transpose has the m rows of A.
    const Transposed<T, I> transposed{.stored = read_matrix(b, jb, ib),
                                      .rows = *n,
                                      .columns = *m,
                                      .conjugated = read_conjugation<T>(conjugate),
                                      .block_size = read_block_size(*block_size, *m)};
    *info = info_for(add_transposed(left, load(beta), transposed, result));
}

}  // namespace
}  // namespace vtr::sparse

using namespace vtr;
using namespace vtr::sparse;

// mcsr_notr has two parameters that nothing reads.
#pragma GCC diagnostic ignored "-Wunused-parameter"

#define DEFINE(start, p, T, I)                                                                           \
    void start##p##sortrow(VTR_SORTROW_PARAMETERS(T, I)) {                                               \
        sort_rows(read_sortable_matrix(a, ja, ia), read_rows(*first, *last));                            \
    }                                                                                                    \
    void start##p##mcsr_notr(VTR_MCSR_NOTR_PARAMETERS(T, I)) {                                           \
        mcsr_notr<T, I>(read_rows(*first, *last), *k, read_matrix(a, ja, ia), read_matrix(b, jb, ib),    \
                        read_result(read_request(*request, Request::fill), c, jc, ic, capacity), offset, \
                        info);                                                                           \
    }                                                                                                    \
    void start##p##multcsr_trom(VTR_MULTCSR_TROM_PARAMETERS(T, I)) {                                     \
        multcsr_trom(conjugate, m, n, k, request, sort, block_size, a, ja, ia, b, jb, ib, c, jc, ic,     \
                     capacity, blocks, info);                                                            \
    }                                                                                                    \
    void start##p##multcsr_tr(VTR_MULTCSR_TR_PARAMETERS(T, I)) {                                         \
        multcsr_tr(conjugate, m, n, k, request, block_size, a, ja, ia, b, jb, ib, c, jc, ic, capacity,   \
                   info);                                                                                \
    }                                                                                                    \
    void start##p##csrmultd_ker(VTR_CSRMULTD_KER_PARAMETERS(T, I)) {                                     \
        multiply_into_dense<T, I>(read_matrix(a, ja, ia), read_conjugation<T>(conjugate),                \
                                  read_matrix(b, jb, ib), *k, read_rows(*first, *last), {c, *ldc});      \
    }                                                                                                    \
    void start##p##mcsradd_notr(VTR_MCSRADD_NOTR_PARAMETERS(T, I)) {                                     \
        mcsradd_notr(first, last, request, sort, a, ja, ia, beta, b, jb, ib, c, jc, ic, capacity, info); \
    }                                                                                                    \
    void start##p##mcsradd_tr(VTR_MCSRADD_TR_PARAMETERS(T, I)) {                                         \
        mcsradd_tr(conjugate, m, n, request, sort, a, ja, ia, beta, b, jb, ib, c, jc, ic, capacity,      \
                   block_size, info);                                                                    \
    }
// Defines the seven entries for each combination in the list. sortrow and csrmultd_ker have no
// `info` and call their kernels directly; the others go through the templates above.
VTR_FOR_SPARSE_TYPES(DEFINE)
