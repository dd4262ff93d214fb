// The plan of the four-step method, its steps as calls of the line runner, and the line computes that put
// them together. A line of n = m k values is a matrix of m rows and k columns, and the layouts differ in
// where that matrix is transposed:
//
//     layout 0, in place              columns into a work array; its rows transposed into the result
//     layout 0 or 1, out of place     columns transposed into the result; rows in place
//     any other                       the matrix transposed first; columns in place; rows in place
//
// Out of place the result can serve as the work array. A fresh one of that size costs more in page faults
// than the whole transform.
#include "dft/four_step.hpp"

#include "dft/factors.hpp"
#include "dft/lines.hpp"
#include "dft/owned.hpp"
#include "dft/plans.hpp"
#include "dft/twiddles.hpp"
#include "trans/trans.hpp"

namespace vtr::dft {
namespace {

using Plan = vtr_dft_four_step;

// The smaller of two factors that are as near to each other as dealing out the primes can make them.
Index smaller_factor(Index n) {
    if (std::has_single_bit(uint64_t(n))) return Index{1} << (std::countr_zero(uint64_t(n)) / 2);
    Index root = Index(std::sqrt(double(n)));
    while (__int128_t(root) * root < n) ++root;

    const PrimeFactors primes(n);
    Index a = 1;
    Index b = 1;
    for (size_t i = primes.ascending().size(); i-- > 0;) {
        const Index prime = primes.ascending()[i];
        if (a <= b && a * prime <= root) {
            a *= prime;
        } else {
            b *= prime;
        }
    }
    return std::min(a, b);
}

// Whole cache lines, and no multiple of a page.
template <RealElement R>
Index padded_stride(Index length) {
    const Index bytes = round_up(length * sizeof(Complex<R>), 64);
    return (bytes % 4096 == 0 ? bytes + 64 : bytes) / sizeof(Complex<R>);
}

template <RealElement R>
Status make_child(Index length, OwnedNode& child) {
    const auto create = std::same_as<R, double> ? vtr_dft_dfti_create_dc1d : vtr_dft_dfti_create_sc1d;
    Node* node = nullptr;
    if (const Status status = create(&node, length)) return status;
    child.reset(node);
    node->requested_threads = 1;
    node->flags |= VTR_DFT_PLANNER_ONLY;
    if (const Status status = node->methods->commit(node)) return status;
    vtr_serv_vtr_free(std::exchange(node->workspace, nullptr));
    return VTR_DFT_SUCCESS;
}

void release_plan(Node* record) {
    Plan* plan = std::exchange(record->four_step_data, nullptr);
    if (!plan) return;
    if (plan->row_child != plan->column_child) plan->row_child->destroy(plan->row_child);
    plan->column_child->destroy(plan->column_child);
    vtr_serv_vtr_free(plan->twiddles);
    vtr_serv_vtr_free(plan);
}

// A matrix of complex numbers, with the steps in elements from one row to the next and from one column to the
// next.
template <RealElement R>
struct Grid {
    R* data;
    Index row_step, column_step;

    static Grid by_rows(const void* data, Index stride) {
        return {static_cast<R*>(const_cast<void*>(data)), stride, 1};
    }
    static Grid by_columns(void* data, Index stride) { return {static_cast<R*>(data), 1, stride}; }

    Line<R> column(Index length) const { return Line<R>::of_complex(data, length, 2 * row_step); }
    Line<R> row(Index length) const { return Line<R>::of_complex(data, length, 2 * column_step); }
};

// Steps 1 and 2 on the columns of the numbers `columns`, of which `from` and `to` start with the first.
// This and row_step are not inlined: the stack has no room for a line runner during a transposition.
template <RealElement R>
[[gnu::noinline]] Status column_step(Grid<R> from, Grid<R> to, Index m, Interval columns, LineCall child,
                                     Twiddles<R> twiddles, Direction direction) {
    const Axis axis{columns.size(), 2 * from.column_step, 2 * to.column_step};
    return LineRunner<R>().run(from.column(m), to.column(m), axis, [&](const void* in, void* out, Index j) {
        const Status status = child.compute(in, out, child.record, child.work);
        if (status == VTR_DFT_SUCCESS) {
            twiddles.multiply(static_cast<Complex<R>*>(out), m, columns.first + j, direction);
        }
        return status;
    });
}

// Step 3, and with it step 4 if the two grids differ.
template <RealElement R>
[[gnu::noinline]] Status row_step(Grid<R> from, Grid<R> to, Index k, Index row_count, LineCall child,
                                  R scale) {
    const Axis axis{row_count, 2 * from.row_step, 2 * to.row_step};
    return LineRunner<R>().run(from.row(k), to.row(k), axis, [&](const void* in, void* out, Index) {
        const Status status = child.compute(in, out, child.record, child.work);
        if (status == VTR_DFT_SUCCESS) scale_reals(scale, out, 2 * k);
        return status;
    });
}

template <RealElement R, Direction Way>
Status four_step_line(const void* in, void* out, const Node* record, void*) {
    using C = Complex<R>;
    if (!out) out = const_cast<void*>(in);  // in place, a caller need not repeat the address
    const Plan& plan = *record->four_step_data;
    const Index m = plan.m;
    const Index k = plan.k;
    const bool has_work_array = plan.layout_mode == 0 && in == out;
    const bool transposes_first = plan.layout_mode != 0 && (plan.layout_mode != 1 || in == out);
    const Index child_bytes = std::max(plan.column_child->work_size, plan.row_child->work_size);
    const WorkBuffer<C> work_array(has_work_array ? m * plan.row_stride : 0);
    const WorkBuffer<std::byte> child_work(child_bytes);
    if ((has_work_array && !work_array) || (child_bytes > 0 && !child_work)) return VTR_DFT_OUT_OF_MEMORY;

    const Grid<R> result = Grid<R>::by_columns(out, m);
    const Grid<R> between = has_work_array ? Grid<R>::by_rows(work_array.data(), plan.row_stride) : result;
    Grid<R> source = Grid<R>::by_rows(in, k);
    R scale = scale_of<R>(record, Way);
    if (transposes_first) {
        const C factor = from_real<C>(std::exchange(scale, 1));
        if (in == out) {
            trans::copy_in_place<C>(trans::transposed, k, m, factor, {static_cast<C*>(out), k}, m);
        } else {
            trans::copy<C>(trans::transposed, k, m, factor, {static_cast<const C*>(in), k},
                           {static_cast<C*>(out), m});
        }
        source = result;
    }

    const auto call_of = [&](const Node* child) {
        return LineCall{in_direction<R>(child->complex_line, Way), child, child_work.data()};
    };
    const Twiddles<R> twiddles{static_cast<const C*>(plan.twiddles), plan.half_size};
    if (const Status status =
            column_step(source, between, m, {0, k}, call_of(plan.column_child), twiddles, Way)) {
        return status;
    }
    return row_step(between, result, k, m, call_of(plan.row_child), scale);
}

template <RealElement R>
Status steps_1_and_2(VTR_DFT_STEP_1_2_PARAMETERS) {
    const Plan& plan = *node->four_step_data;
    Grid<R> from = Grid<R>::by_rows(src, srcld);
    Grid<R> to;
    if (plan.layout_mode == 0) {
        to = Grid<R>::by_rows(dst, plan.row_stride);
    } else if (plan.layout_mode == 1 && !is_in_place(node)) {
        to = Grid<R>::by_columns(dst, m);
    } else {
        from = to = Grid<R>::by_columns(src, m);
    }
    const Interval columns{first2 / 2, first2 / 2 + count};
    const Twiddles<R> table{static_cast<const Complex<R>*>(twiddles), half_size};
    const Direction direction = dir == 1 ? Direction::forward : Direction::backward;
    return column_step(from, to, m, columns, {line, plan.column_child, work}, table, direction);
}

template <RealElement R>
void step_4(VTR_DFT_STEP_4_PARAMETERS(R)) {
    using C = Complex<R>;
    constexpr Index rows_in_cache = 64;
    for_each_block(ncols > 0 ? nrows : 0, rows_in_cache, [&](Index first, Index count) {
        const Matrix<const C> source{static_cast<const C*>(in) + first, srcld};
        const Matrix<C> target{static_cast<C*>(out) + first * dstld, dstld};
        trans::copy<C>(trans::transposed, count, ncols, one<C>, source, target);
        // Part by part: as a complex factor, the scale would turn an infinite part into NaN in the other.
        for (Index r = 0; r < count; ++r) scale_reals(scale, target.column(r), 2 * ncols);
    });
}

}  // namespace

template <RealElement R>
Status make_four_step_plan(Node* record) {
    const Index n = record->first_length;
    if (n > longest_factored_line) return VTR_DFT_TOO_LONG;
    const Index m = n > 0 ? smaller_factor(n) : 1;
    if (m == 1) return VTR_DFT_NO_SPLIT;
    const Index k = n / m;

    OwnedNode column_child, row_child;
    if (const Status status = make_child<R>(m, column_child)) return status;
    if (k != m) {
        if (const Status status = make_child<R>(k, row_child)) return status;
    }
    const Index half_size = Twiddles<R>::half_size_for(n);
    auto twiddles = allocate_array<Complex<R>>(2 * half_size);
    auto plan = allocate_object<Plan>();
    if (!twiddles || !plan) return VTR_DFT_OUT_OF_MEMORY;
    Twiddles<R>::fill(twiddles.get(), n);

    Node* columns = column_child.release();
    *plan = {
        .m = m,
        .k = k,
        .scratch_stride = padded_stride<R>(m),
        .row_stride = padded_stride<R>(k),
        .column_child = columns,
        .row_child = k == m ? columns : row_child.release(),
        .twiddles = twiddles.release(),
        .half_size = half_size,
        .layout_mode = record->four_step_request,
    };
    if (record->four_step_release) record->four_step_release(record);
    record->four_step_data = plan.release();
    record->four_step_release = release_plan;
    return VTR_DFT_SUCCESS;
}

template <RealElement R>
void install_four_step_lines(Node* record) {
    in_precision<R>(record->complex_line) = {.backward = four_step_line<R, Direction::backward>,
                                             .forward = four_step_line<R, Direction::forward>};
}

#define INSTANTIATE(p, R)                          \
    template Status make_four_step_plan<R>(Node*); \
    template void install_four_step_lines<R>(Node*);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::dft

using namespace vtr;
using namespace vtr::dft;

#define DEFINE(r, R, c, C)                                                                                \
    Status vtr_dft_x##c##_init_data_1d_via_2d(Node* record, Node*) {                                      \
        return make_four_step_plan<R>(record);                                                            \
    }                                                                                                     \
    Status vtr_dft_x##c##_4step_1_2(VTR_DFT_STEP_1_2_PARAMETERS) {                                        \
        return steps_1_and_2<R>(node, m, srcld, src, dst, line, count, work, twiddles, first2, half_size, \
                                dir);                                                                     \
    }                                                                                                     \
    Status vtr_dft_x##c##_4step_3(void* data, Index lda, Index linelen, Index, LineCompute line,          \
                                  Index count, const Node* child, void* work) {                           \
        const Grid<R> matrix = Grid<R>::by_columns(data, lda);                                            \
        return row_step<R>(matrix, matrix, linelen, count, {line, child, work}, 1);                       \
    }                                                                                                     \
    void vtr_dft_x##c##_4step_4(Index nrows, const void* in, Index srcld, void* out, Index dstld, R,      \
                                Index ncols) {                                                            \
        step_4<R>(nrows, in, srcld, out, dstld, 1, ncols);                                                \
    }                                                                                                     \
    void vtr_dft_x##c##_4step_scale_4(VTR_DFT_STEP_4_PARAMETERS(R)) {                                     \
        step_4<R>(nrows, in, srcld, out, dstld, scale, ncols);                                            \
    }
VTR_FOR_PRECISION_PAIRS(DEFINE)
