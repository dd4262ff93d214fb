// The entries of the conversions. Each reads its own codes from the job array, and only those that its
// direction needs; <vtr/spblas/conversions.h> tells what they mean.
#include <vtr/spblas/conversions.h>

#include "spblas/conversions/bsr.hpp"
#include "spblas/conversions/coo_csc.hpp"
#include "spblas/conversions/dense.hpp"
#include "spblas/conversions/dia.hpp"
#include "spblas/conversions/skyline.hpp"
#include "spblas/operations/row_sort.hpp"
#include "spblas/types.hpp"

namespace vtr::sparse {
namespace {

// Turns the raw arrays and integer codes of six conversions into typed views, and hands those to
// the templates that do the work. Job reads a code from the caller's array each time it is asked,
// so a conversion never loads one that its direction does not need. The views carry each side's
// base, which is why converting also renumbers between the bases. Most functions take any
// direction but forward as the way back. The macro at the end stamps out the public entries, which
// dereference the scalar arguments and call these templates.
template <class I>
class Job {
public:
    explicit Job(const I* codes) : codes_(codes) {}

    Index direction() const { return load(codes_ + VTR_JOB_DIRECTION); }
    Index first_base() const { return load(codes_ + VTR_JOB_FIRST_BASE); }
    Index second_base() const { return load(codes_ + VTR_JOB_SECOND_BASE); }
    Index part() const { return load(codes_ + VTR_JOB_PART); }
    Index capacity() const { return load(codes_ + VTR_JOB_CAPACITY); }
    Index output() const { return load(codes_ + VTR_JOB_OUTPUT); }

    bool is_forward() const { return direction() == VTR_CONVERT_FORWARD; }

private:
    const I* codes_;
};

// An unknown code becomes `none` instead of an error: forward, dnscsr then picks up no entries,
// and backward it clears nothing before writing.
Part read_part(Index code) {
    switch (code) {
    case VTR_CONVERT_LOWER: return Part::lower;
    case VTR_CONVERT_UPPER: return Part::upper;
    case VTR_CONVERT_WHOLE: return Part::whole;
    default: return Part::none;
    }
}

template <class T, class I>
void dnscsr(const Job<I> job, Index m, Index n, T* elements, Index lda, T* values, I* columns,
            I* row_positions, I* info) {
    // For this conversion the first base code selects the layout of the dense side: 0 means
    // row-major, anything else column-major.
    const DenseMatrix<T> dense{
        .data = elements, .m = m, .n = n, .ld = lda, .row_major = job.first_base() == 0};
    const CompressedRows<T, I> csr{values, columns, row_positions, job.second_base() == 0 ? 0 : 1};
    const Part part = read_part(job.part());

    // Holds a row counted from 0. It is reported plus one, because 0 stands for success: stopping
    // in row 0 gives 1, in row 4 gives 5.
    FailedRow failed;
    if (job.direction() == VTR_CONVERT_BACK) {
        failed = csr_to_dense(csr, part, dense);
    } else if (job.is_forward()) {
        // Both forward routines write only the ends of rows, so the start of row 0 has to be set
        // here. Without it the first row would begin at whatever the array held.
        store(row_positions, job.second_base());
        if (part != Part::none && job.output() == VTR_DNSCSR_POSITIONS) {
            // Needs neither values nor columns, and does not look at the capacity.
            count_dense_entries(dense, part, csr);
        } else if (part != Part::none) {
            // On failure, the rows before the failed one are complete, but the end of the failed
            // row is not written.
            failed = dense_to_csr(dense, part, csr, job.capacity());
        }
    }
    *info = failed ? *failed + 1 : 0;
}

// These two return the status.
template <class T, class I>
Index csrcoo_forward(const Job<I> job, Index m, CompressedRows<T, I> csr, Coordinates<T, I> coo, I* nnz) {
    // The difference of two positions, so the base cancels out: positions 1, 3, 6 give 5 entries.
    // Both checks below come before the first write, so a refused call leaves the COO arrays and
    // `nnz` as they were.
    const Index entries = csr.start(m) - csr.start(0), output = job.output();
    if (entries > job.capacity()) return VTR_CSRCOO_NO_ROOM;
    if (output < VTR_CSRCOO_ROWS || output > VTR_CSRCOO_ALL) return VTR_CSRCOO_UNKNOWN_OUTPUT;

    // The outputs build on each other: rows are always written, columns for every code above the
    // lowest, and values only for the highest.
    if (output == VTR_CSRCOO_ALL) copy_values(csr.values, coo.values, entries);
    if (output != VTR_CSRCOO_ROWS) copy_columns(csr, coo, entries);
    expand_rows(csr, m, coo);
    *nnz = entries;
    return 0;
}

// Here `entries` is an input, taken from the caller's `nnz`; forward, the same argument receives
// the result.
template <class T, class I>
Index csrcoo_back(const Job<I> job, Index m, CompressedRows<T, I> csr, Coordinates<T, I> coo, Index entries) {
    const Index output = job.output();
    // Only copies, so the row positions stay untouched, and the call returns before any sorting,
    // even if the direction asks for it.
    if (output == VTR_CSRCOO_COPY_ENTRIES) {
        copy_values(coo.values, csr.values, entries);
        copy_columns(coo, csr, entries);
        return 0;
    }
    // The capacity matters for this output code alone. An empty matrix passes whatever the
    // capacity, even a negative one.
    if (output == VTR_CSRCOO_ALL_WITHIN_CAPACITY && entries > 0 && entries > job.capacity())
        return VTR_CSRCOO_NO_ROOM;

    if (output == VTR_CSRCOO_POSITIONS) {
        count_coo_entries(coo, entries, m, csr);
    } else {
        coo_to_csr(coo, entries, m, csr);
    }
    if (job.direction() == VTR_CSRCOO_BACK_AND_SORT) sort_rows(csr, {0, m});
    return 0;
}

template <class T, class I>
void csrcoo(const Job<I> job, Index m, T* values, I* columns, I* row_positions, I* nnz, T* coo_values,
            I* coo_rows, I* coo_columns, I* info) {
    const CompressedRows<T, I> csr{values, columns, row_positions, job.first_base()};
    const Coordinates<T, I> coo{coo_values, coo_rows, coo_columns, job.second_base()};
    *info = job.is_forward() ? csrcoo_forward(job, m, csr, coo, nnz) : csrcoo_back(job, m, csr, coo, *nnz);
}

template <class T, class I>
void csrcsc(const Job<I> job, Index m, T* values, I* columns, I* row_positions, T* csc_values, I* rows,
            I* column_positions, I* info) {
    const CompressedRows<T, I> csr{values, columns, row_positions, job.first_base()};
    const CompressedRows<T, I> csc{csc_values, rows, column_positions, job.second_base()};
    // Without values, neither value array is read or written.
    const bool with_values = job.output() != VTR_CSRCSC_PATTERN;
    if (job.is_forward()) {
        transpose_rows(csr, m, with_values, csc);
    } else {
        // The way back is the same transposition with the two views exchanged.
        transpose_rows(csc, m, with_values, csr);
    }
    *info = 0;
}

template <class T, class I>
void csrdia(const Job<I> job, Index m, T* values, I* columns, I* row_positions, T* dia_values, Index lval,
            I* distances, I* ndiag, T* rest_values, I* rest_columns, I* rest_row_positions) {
    const CompressedRows<T, I> csr{values, columns, row_positions, job.first_base()};
    // The output code packs two choices: the quotient by VTR_CSRDIA_CHOOSE_DIAGONALS says whether
    // to list the diagonals anew, the remainder what to do with entries that lie on none of them.
    const bool chooses = job.is_forward() && job.output() / VTR_CSRDIA_CHOOSE_DIAGONALS != 0;
    StoredDiagonals<T, I> dia{{dia_values, lval}, distances, chooses ? 0 : *ndiag};
    if (!job.is_forward()) {
        dia_to_csr(dia, m, job.output() == VTR_CSRDIA_SKIP_ZEROS ? Zeros::skip : Zeros::keep, csr);
        return;
    }

    // Must come before the filling, which reads the list and clears as many columns as `dia.count`
    // says. The list can grow to one distance for each occupied diagonal, at most 2m - 1.
    if (chooses) {
        choose_diagonals(csr, m, dia);
        *ndiag = dia.count;
    }
    // Left empty, it makes csr_to_dia drop the entries off the listed diagonals. After choosing,
    // every entry has a diagonal, so a rest that is asked for gets only empty rows.
    std::optional<CompressedRows<T, I>> rest;
    if (job.output() % VTR_CSRDIA_CHOOSE_DIAGONALS != VTR_CSRDIA_DROP_REST) {
        rest = {rest_values, rest_columns, rest_row_positions, job.second_base()};
    }
    csr_to_dia(csr, m, dia, rest);
}

template <class T, class I>
void csrsky(const Job<I> job, Index m, T* values, I* columns, I* row_positions, T* skyline_values,
            I* pointers, I* info) {
    const CompressedRows<T, I> csr{values, columns, row_positions, job.first_base()};
    const Uplo uplo = job.part() == VTR_CONVERT_LOWER ? Uplo::lower : Uplo::upper;
    const SkylineTriangle<T, I> skyline{uplo, skyline_values, pointers, job.second_base()};
    if (!job.is_forward()) {
        skyline_to_csr(skyline, m, csr);
        return;
    }

    // Leaves lengths, not positions, in `pointers`, so each branch below has to accumulate them.
    // Every profile counts at least its diagonal: for m = 3 and a lower triangle whose only entry
    // off the diagonal is (2, 0), the lengths are 1, 1, 3 and the size is 5.
    const Index size = measure_profiles(csr, m, skyline);
    if (job.output() != VTR_CSRSKY_ALL) {
        accumulate_counts(pointers, m, skyline.base);
    } else if (size > job.capacity()) {
        accumulate_counts(pointers, m, uplo == Uplo::lower ? 1 : skyline.base);
        *info = VTR_CSRSKY_NO_ROOM;
    } else {
        accumulate_counts(pointers, m, skyline.base);
        // Relies on the accumulated pointers, since it finds each place from the end of its
        // profile. In the example above, (2, 0) goes to 5 - 1 - 2 = 2, the start of the last
        // profile.
        fill_profiles(csr, m, skyline);
        *info = 0;
    }
}

// Returns the status.
template <class T, class I>
Index csrbsr_forward(Index output, Index m, CompressedRows<T, I> csr, StoredBlocks<T, I> bsr) {
    // Comes first because the two checks after it divide by the order.
    if (bsr.order < 1) return VTR_CSRBSR_BAD_ORDER;
    // One integer for each block column, so m = 7 with order 3 takes 3. The minimum of 1 keeps an
    // empty matrix from requesting a buffer of no elements.
    const WorkBuffer<Index> work(std::max<Index>(blocks_covering(m, bsr.order), 1));
    if (!work) return VTR_CSRBSR_NO_MEMORY;
    // Tests that a block of order * order values fits in the stride, without forming a product
    // that could overflow. For order 3, a stride of 8 gives 2 and is refused, while 9 gives 3 and
    // passes.
    if (bsr.stride / bsr.order < bsr.order) return VTR_CSRBSR_BAD_STRIDE;

    if (output == VTR_CSRBSR_COUNT) {
        // The first position receives the bare number of blocks, without the base; nothing else of
        // the BSR matrix is written.
        store(bsr.index.positions, csr_to_bsr<BlockOutput::count>(csr, m, bsr, work.data()));
    } else if (output >= VTR_CSRBSR_ALL) {
        csr_to_bsr<BlockOutput::all>(csr, m, bsr, work.data());
    } else {
        csr_to_bsr<BlockOutput::pattern>(csr, m, bsr, work.data());
    }
    return 0;
}

template <class T, class I>
void csrbsr(const Job<I> job, Index m, Index lb, Index block_stride, T* values, I* columns, I* row_positions,
            T* bsr_values, I* block_columns, I* block_row_positions, I* info) {
    const CompressedRows<T, I> csr{values, columns, row_positions, job.first_base()};
    const StoredBlocks<T, I> bsr{
        {bsr_values, block_columns, block_row_positions, job.second_base()}, lb, block_stride};
    if (job.is_forward()) {
        *info = csrbsr_forward(job.output(), m, csr, bsr);
    } else {
        const Zeros zeros = job.part() == VTR_CSRBSR_SKIP_ZEROS ? Zeros::skip : Zeros::keep;
        // On the way back `m` counts block rows, while forward it counts rows of the CSR matrix.
        // With m = 2 and lb = 3 this writes 6 rows, so `row_positions` needs room for 7 integers.
        bsr_to_csr(bsr, m, zeros, job.output() != VTR_CSRBSR_PATTERN, csr);
        *info = 0;
    }
}

}  // namespace
}  // namespace vtr::sparse

using namespace vtr::sparse;

// Job deduces its integer type from the pointer it is given. csrdia alone passes no `info`, so it
// has no status to report.
#define DEFINE(start, p, T, I)                                                                              \
    void start##vtr_##p##dnscsr(VTR_DNSCSR_PARAMETERS(T, I)) {                                              \
        dnscsr(Job(job), *m, *n, dense, *lda, values, columns, row_positions, info);                        \
    }                                                                                                       \
    void start##vtr_##p##csrcoo(VTR_CSRCOO_PARAMETERS(T, I)) {                                              \
        csrcoo(Job(job), *m, values, columns, row_positions, nnz, coo_values, coo_rows, coo_columns, info); \
    }                                                                                                       \
    void start##vtr_##p##csrcsc(VTR_CSRCSC_PARAMETERS(T, I)) {                                              \
        csrcsc(Job(job), *m, values, columns, row_positions, csc_values, rows, column_positions, info);     \
    }                                                                                                       \
    void start##vtr_##p##csrdia(VTR_CSRDIA_PARAMETERS(T, I)) {                                              \
        csrdia(Job(job), *m, values, columns, row_positions, dia_values, *lval, distances, ndiag,           \
               rest_values, rest_columns, rest_row_positions);                                              \
    }                                                                                                       \
    void start##vtr_##p##csrsky(VTR_CSRSKY_PARAMETERS(T, I)) {                                              \
        csrsky(Job(job), *m, values, columns, row_positions, skyline_values, pointers, info);               \
    }                                                                                                       \
    void start##vtr_##p##csrbsr(VTR_CSRBSR_PARAMETERS(T, I)) {                                              \
        csrbsr(Job(job), *m, *lb, *block_stride, values, columns, row_positions, bsr_values, block_columns, \
               block_row_positions, info);                                                                  \
    }
VTR_FOR_SPARSE_TYPES(DEFINE)
