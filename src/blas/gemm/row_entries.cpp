// The routines that each kernel row has of its own, and the slots that hold them.
#include "blas/gemm/descriptor.hpp"
#include "blas/gemm/inner_kernel.hpp"
#include "blas/gemm/split.hpp"

using namespace vtr;
using namespace vtr::blas;

// X(..., index of the row, ending of its names)
#define FOR_KERNEL_ROWS(X, ...) X(__VA_ARGS__, 0, ) X(__VA_ARGS__, 1, _qev)

// A row without an ending here would leave its slots null.
#define COUNT_ROW(unused, row, ending) +1
// Each row contributes one +1, so the two rows expand to +1 +1 and the check holds only while
// kernel_rows is 2. A new row of the table needs its own X(...) entry with an ending that no other
// row uses, since the endings keep the generated function names apart.
static_assert(FOR_KERNEL_ROWS(COUNT_ROW, ) == kernel_rows, "FOR_KERNEL_ROWS lists every row of the table");
#undef COUNT_ROW

namespace {

// The work buffer of the descriptor is not needed: B is expanded on the stack.
template <Element T, int Row>
void kernel_entry(const char*, const char* transb, const Index* m, const Index* n, const Index* k, const T*,
                  const T* a, const Index* lda, const T* b, const Index* ldb, const T* beta, T* c,
                  const Index* ldc, T*, int32_t layout) {
    // Alpha has no name in the parameter list because the copy routine for A has already
    // multiplied it into the panels; using it here would apply it twice.
    auto block = packed_b<Row>(*n, Panels<const T>{b, *ldb});
    // Nothing here scales C by beta. Apart from a zero beta in the real case, the block is added
    // to C as it stands, so any other beta has to be in C before the call.
    Update update = Update::add;
    if constexpr (!is_complex<T>) {
        // Only a real kernel can get B unpacked. Then b and ldb describe the stored matrix and
        // transb says how to read it, so this view takes the place of the packed one. With packed
        // panels transb is not looked at.
        if (layout != VTR_GEMM_B_PACKED) block = b_in_place(read_operand(transb, b, ldb));
        // Replacing C means that its old contents do not enter the result, so C may be
        // uninitialised when beta is zero.
        if (is_zero(load(beta))) update = Update::replace;
    }
    // The row matters here only through its shuffled_rows flag, which must agree with the row
    // whose copy routine filled the panels of A.
    multiply_block<T, GemmTraits<T, Row>::row.shuffled_rows>(*m, *n, *k, {a, *lda}, block, update, {c, *ldc});
}

// The arguments of an external copy, which say what they are only once the format is known.
template <RealElement R>
struct ExternalCopy {
    const char* trans;
    const void* source;
    // Counted in real elements even where the source is complex; operand() converts it.
    const Index* ld;
    void* const* buffers;
    const Index* stride;

    template <Element T>
    Operand<T> operand() const {
        // With two reals to a complex element, an ld of 200 becomes 100 complex elements; for a
        // real T it stays 200.
        return {read_op<T>(trans), {static_cast<const T*>(source), *ld / parts_of<T>}};
    }
    template <size_t Count>
    PanelTargets<R, Count> targets() const {
        // One stride serves all targets. The caller's array must hold at least Count pointers: one
        // for a mixed A, two for a mixed B, three for either operand in three parts.
        PanelTargets<R, Count> all{{}, *stride};
        for (size_t t = 0; t < Count; ++t) all.data[t] = static_cast<R*>(buffers[t]);
        return all;
    }
};

// The mixed format is open to every row, while three parts also needs its bit in the path mask of
// the row. The copy functions below test only for mixed and take anything else as three parts, so
// this check has to come before them.
template <RealElement R, int Row>
constexpr bool has_format(int32_t format) {
    return format == VTR_GEMM_MIXED ||
           (format == VTR_GEMM_THREE_PARTS && GemmTraits<R, Row>::row.path_mask & format);
}

template <RealElement R, int Row>
void copy_a_external(int32_t format, Index m, Index k, ExternalCopy<R> copy, const void*) {
    if (format == VTR_GEMM_MIXED) {
        // In the mixed format A is real and is copied unchanged. Alpha is complex and goes into B
        // instead, which is why this function ignores its last argument.
        pack_rows<Row>(m, k, copy.template operand<R>(), copy.template targets<1>(), Copied<R>{});
    } else {
        // The three targets receive re, im and re + im. A conjugated 3 + 4i gives 3, -4 and -1.
        // The panels have the layout of row 0 whichever row was asked for.
        const auto a = copy.template operand<Complex<R>>();
        pack_rows<0>(m, k, a, copy.template targets<3>(), ThreeParts<Complex<R>>{a.conjugated()},
                     Padding::whole_step);
    }
}

template <RealElement R, int Row>
void copy_b_external(int32_t format, Index k, Index n, ExternalCopy<R> copy, const void* alpha) {
    using C = Complex<R>;
    const auto b = copy.template operand<C>();
    if (format == VTR_GEMM_MIXED) {
        // Conjugation comes before the product with alpha: for alpha = i, a conjugated 3 + 4i is 3
        // - 4i and is stored as the parts 4 and 3. This is the only place where the alpha pointer
        // is read, so it must be valid for this format.
        const TwoParts<C> scale{b.conjugated(), load(static_cast<const C*>(alpha))};
        pack_columns<Row>(k, n, b, copy.template targets<2>(), scale);
    } else {
        // Alpha is not applied to either operand in three parts, so the packed data stand for the
        // plain product.
        pack_columns<0>(k, n, b, copy.template targets<3>(), ThreeParts<C>{b.conjugated()});
    }
}

}  // namespace

// Alpha enters through A alone; the copy of B takes none, so the product carries it exactly once.
// The letter in the name fixes the operation, and no transpose argument is read.
#define DEFINE_COPIES(p, T, letter, op, row, ending)                                   \
    void vtr_blas_##p##gemm_copya##letter##ending(VTR_GEMM_COPYA_PARAMETERS(T)) {      \
        pack_a<row, T>(*m, *k, load(alpha), {op, {a, *lda}}, {panels, *panel_stride}); \
    }                                                                                  \
    void vtr_blas_##p##gemm_copyb##letter##ending(VTR_GEMM_COPYB_PARAMETERS(T)) {      \
        pack_b<row, T>(*k, *n, {op, {b, *ldb}}, {panels, *panel_stride});              \
    }

// The block sizes depend on the row, the buffer sizes do not. size_buffers reports success as
// true, and the negation turns that into the 0 that callers of the C interface get.
#define DEFINE_ROW(p, T, row, ending)                                                                    \
    constexpr auto blas_##p##gemm_kernel_entry##ending = kernel_entry<T, row>;                           \
    DEFINE_COPIES(p, T, n, Op::none, row, ending)                                                        \
    DEFINE_COPIES(p, T, t, Op::transpose, row, ending)                                                   \
    void vtr_blas_##p##gemm_get_blks_size##ending(VTR_GEMM_GET_BLKS_SIZE_PARAMETERS(Descriptor<T>)) {    \
        choose_block_sizes<T, row>(*m, *n, *k, *d);                                                      \
    }                                                                                                    \
    int32_t vtr_blas_##p##gemm_get_bufs_size##ending(VTR_GEMM_GET_BUFS_SIZE_PARAMETERS(Descriptor<T>)) { \
        return !size_buffers<T>(kind, mode, *m, *n, *k, *d);                                             \
    }

// Returns 1 for a format that the row lacks, before any target is written, and 0 after packing.
// The two extents are m and k for A, but k and n for B.
#define DEFINE_EXTERNAL(p, R, x, row, ending)                                                              \
    int32_t vtr_blas_##p##gemm_copy##x##_ext##ending(                                                      \
        int32_t format, const char* trans, const void*, const void*, const void*, const Index* rows,       \
        const Index* columns, const void* source, const Index* ld, void* const* targets,                   \
        const Index* stride, const void* alpha) {                                                          \
        if (!has_format<R, row>(format)) return 1;                                                         \
        copy_##x##_external<R, row>(format, *rows, *columns, {trans, source, ld, targets, stride}, alpha); \
        return 0;                                                                                          \
    }

// Packs nothing and leaves the targets untouched. It only answers, with the same 0 or 1, whether
// row 0 has the format.
#define DEFINE_IDLE_EXTERNAL(p, R, x)                                                                 \
    int32_t vtr_blas_##p##gemm_copy##x##_ext(int32_t format, const char*, const void*, const void*,   \
                                             const void*, const Index*, const Index*, const void*,    \
                                             const Index*, void* const*, const Index*, const void*) { \
        return !has_format<R, 0>(format);                                                             \
    }

// The real precision of each pair gets the working external copies, the complex one the idle ones.
// Only the complex one needs conjugate-transposing copies.
#define DEFINE(q, R, p, T)                                           \
    FOR_KERNEL_ROWS(DEFINE_ROW, q, R)                                \
    FOR_KERNEL_ROWS(DEFINE_EXTERNAL, q, R, a)                        \
    FOR_KERNEL_ROWS(DEFINE_EXTERNAL, q, R, b)                        \
    FOR_KERNEL_ROWS(DEFINE_ROW, p, T)                                \
    FOR_KERNEL_ROWS(DEFINE_COPIES, p, T, c, Op::conjugate_transpose) \
    DEFINE_IDLE_EXTERNAL(p, R, a)                                    \
    DEFINE_IDLE_EXTERNAL(p, R, b)
// Expanded outside the unnamed namespace, so these functions can be linked from elsewhere, and
// ahead of the slot macros, which use their names.
VTR_FOR_PRECISION_PAIRS(DEFINE)

// A real matrix is its own conjugate, so `c` is t for the real precisions.
#define FILL_SLOTS(p, T, c, external_a, external_b, index, ending)  \
    if (row == index) {                                             \
        d.get_blks_size = vtr_blas_##p##gemm_get_blks_size##ending; \
        d.get_bufs_size = vtr_blas_##p##gemm_get_bufs_size;         \
        d.get_bufs = vtr_blas_##p##gemm_get_bufs;                   \
        d.copyan = vtr_blas_##p##gemm_copyan##ending;               \
        d.copyat = vtr_blas_##p##gemm_copyat##ending;               \
        d.copyac = vtr_blas_##p##gemm_copya##c##ending;             \
        d.copybn = vtr_blas_##p##gemm_copybn##ending;               \
        d.copybt = vtr_blas_##p##gemm_copybt##ending;               \
        d.copybc = vtr_blas_##p##gemm_copyb##c##ending;             \
        d.copya_ext = external_a;                                   \
        d.copyb_ext = external_b;                                   \
        d.inner_kernel = blas_##p##gemm_kernel_entry##ending;       \
    }
#define FILL_REAL_SLOTS(p, T, index, ending)                                                               \
    FILL_SLOTS(p, T, t, vtr_blas_##p##gemm_copya_ext##ending, vtr_blas_##p##gemm_copyb_ext##ending, index, \
               ending)
#define FILL_COMPLEX_SLOTS(p, T, index, ending) \
    FILL_SLOTS(p, T, c, vtr_blas_cgemm_copya_ext, vtr_blas_cgemm_copya_ext, index, ending)

#define DEFINE_FILL(q, R, p, T)                                \
    template <>                                                \
    void vtr::blas::fill_slots<R>(int row, Descriptor<R>& d) { \
        FOR_KERNEL_ROWS(FILL_REAL_SLOTS, q, R)                 \
    }                                                          \
    template <>                                                \
    void vtr::blas::fill_slots<T>(int row, Descriptor<T>& d) { \
        FOR_KERNEL_ROWS(FILL_COMPLEX_SLOTS, p, T)              \
    }
VTR_FOR_PRECISION_PAIRS(DEFINE_FILL)
