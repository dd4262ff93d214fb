// The algorithm for one long real line on the program's threads. The n = m1 m2 reals are a matrix of m2 rows
// and m1 columns, m2 even, and the forward transform has three phases, each one parallel loop:
//
//     1. The real transform of each column. Its frequencies j = 0 to m2 / 2 are the rows of the stage.
//     2. Each row j of the stage times the twiddle factors w^(j c), and its complex transform of length m1.
//        Element p of the row is now X(j + m2 p).
//     3. The stage into the spectrum. A frequency beyond n / 2 goes to its mirror image, conjugated;
//        these are the ones that the missing rows would have given.
//
// The backward transform undoes them in the opposite order.
#include "dft/algorithm.hpp"
#include "dft/core_functions.hpp"
#include "dft/data.hpp"
#include "dft/factors.hpp"
#include "dft/lines.hpp"
#include "dft/owned.hpp"
#include "dft/plans.hpp"
#include "dft/twiddles.hpp"

namespace vtr::dft {
namespace {

using fft::Data;

constexpr Index shortest_length = 16384;
constexpr int32_t fewest_threads = 4;

struct Factors {
    Index m1 = 1;
    Index m2 = 2;
};

// Deals the primes of n / 2 out in turn, but keeps the rows of the stage short enough for the cache.
Factors factorise(Index n) {
    constexpr Index longest_row = 2048;
    const PrimeFactors primes(n / 2);
    Factors factors;
    for (const Index prime : primes.ascending()) {
        if (factors.m1 == 1 || (factors.m1 < factors.m2 && factors.m1 * prime <= longest_row)) {
            factors.m1 *= prime;
        } else {
            factors.m2 *= prime;
        }
    }
    return factors;
}

template <RealElement R>
struct Plan {
    fft::Spectrum spectrum;
    Index m1, m2;
    OwnedSpec<R, Data::real> column_spec;
    OwnedSpec<R, Data::complex> row_spec;
    Owned<Complex<R>> twiddles;
    Owned<Complex<R>> stage;
    Index stage_stride;

    Index stage_rows() const { return m2 / 2 + 1; }
    Complex<R>* stage_row(Index j) const { return stage.get() + j * stage_stride; }
};

template <RealElement R>
struct Job {
    const Plan<R>& plan;
    R* signal;
    R* spectrum;
};

template <RealElement R, Direction Way>
Status transform_columns(int32_t index, int32_t count, void* arguments) {
    const Job<R>& job = *static_cast<const Job<R>*>(arguments);
    const Plan<R>& plan = job.plan;
    const Interval columns = share_of(plan.m1, index, count);
    if (columns.size() < 1) return VTR_DFT_SUCCESS;
    const WorkBuffer<std::byte> work(plan.column_spec.work_bytes);
    if (plan.column_spec.work_bytes > 0 && !work) return VTR_DFT_OUT_OF_MEMORY;

    const auto transform = [&](const void* in, void* out, Index) {
        const auto run = Specs<R, Data::real>::template run_real<Way, fft::Layout::ccs>;
        return status_from(
            run(static_cast<const R*>(in), static_cast<R*>(out), plan.column_spec.spec.get(), work.data()));
    };
    const Line<R> reals = Line<R>::of_reals(job.signal + columns.first, plan.m2, plan.m1);
    const Line<R> staged = Line<R>::of_complex(as_reals(plan.stage_row(0) + columns.first), plan.stage_rows(),
                                               2 * plan.stage_stride);
    if constexpr (Way == Direction::forward) {
        return LineRunner<R>().run(reals, staged,
                                   {.count = columns.size(), .input_step = 1, .output_step = 2}, transform);
    } else {
        return LineRunner<R>().run(staged, reals,
                                   {.count = columns.size(), .input_step = 2, .output_step = 1}, transform);
    }
}

template <RealElement R, Direction Way>
Status transform_rows(int32_t index, int32_t count, void* arguments) {
    const Plan<R>& plan = static_cast<const Job<R>*>(arguments)->plan;
    const Interval rows = share_of(plan.stage_rows(), index, count);
    if (rows.size() < 1) return VTR_DFT_SUCCESS;
    const WorkBuffer<std::byte> work(plan.row_spec.work_bytes);
    if (plan.row_spec.work_bytes > 0 && !work) return VTR_DFT_OUT_OF_MEMORY;

    const Twiddles<R> twiddles{plan.twiddles.get(), Twiddles<R>::half_size_for(plan.spectrum.n)};
    for (Index j = rows.first; j < rows.end; ++j) {
        Complex<R>* row = plan.stage_row(j);
        if (Way == Direction::forward) twiddles.multiply(row, plan.m1, j, Way);
        const fft::Status status = Specs<R, Data::complex>::template run_complex<Way>(
            row, row, plan.row_spec.spec.get(), work.data());
        if (status != fft::FFT_STATUS_OK) return status_from(status);
        if (Way == Direction::backward) twiddles.multiply(row, plan.m1, j, Way);
    }
    return VTR_DFT_SUCCESS;
}

// Between the element of the stage that holds X(frequency) and the caller's spectrum. In the first and the
// last row of the stage both of two mirror images occur, and only the lower one is written.
template <RealElement R, Direction Way>
VTR_INLINE void move_frequency(const fft::Spectrum& shape, R* spectrum, Index frequency, bool row_has_both,
                               Complex<R>& staged) {
    const bool is_mirrored = 2 * frequency > shape.n;
    const Index stored = is_mirrored ? shape.n - frequency : frequency;
    if (stored == 0 || 2 * stored == shape.n) [[unlikely]] {
        R* place = spectrum + (stored == 0 ? 0 : shape.middle());
        if constexpr (Way == Direction::forward) {
            store(place, staged.re);
            if (shape.layout == fft::Layout::ccs) store(place + 1, 0);
        } else {
            staged = {load(place), 0};
        }
        return;
    }
    // Both layouts have frequency k at the reals 2 k and 2 k + 1.
    Complex<R>* place = reinterpret_cast<Complex<R>*>(spectrum) + stored;
    if constexpr (Way == Direction::forward) {
        if (!(is_mirrored && row_has_both)) store(place, conj_if(is_mirrored, staged));
    } else {
        staged = conj_if(is_mirrored, load(place));
    }
}

// A transposition, in bands of rows so that whole cache lines of the spectrum are used.
template <RealElement R, Direction Way>
Status move_spectrum(int32_t index, int32_t count, void* arguments) {
    const Job<R>& job = *static_cast<const Job<R>*>(arguments);
    const Plan<R>& plan = job.plan;
    const fft::Spectrum shape = plan.spectrum;
    const Interval columns = share_of(plan.m1, index, count);
    for_each_block(plan.stage_rows(), LineRunner<R>::block_width, [&](Index first_row, Index row_count) {
        for (Index p = columns.first; p < columns.end; ++p) {
            for (Index j = first_row; j < first_row + row_count; ++j) {
                const bool row_has_both = j == 0 || 2 * j == plan.m2;
                move_frequency<R, Way>(shape, job.spectrum, j + plan.m2 * p, row_has_both,
                                       plan.stage_row(j)[p]);
            }
        }
    });
    return VTR_DFT_SUCCESS;
}

template <RealElement R, Direction Way>
Status compute(Node* node, void* in, void* out, void*, void*) {
    constexpr bool forward = Way == Direction::forward;
    const Operands<R> data = real_operands<R>(node, Way, in, out, reals_per_spectrum_element(node));
    Job<R> job{.plan = *static_cast<const Plan<R>*>(node->algorithm_data),
               .signal = forward ? data.in : data.out,
               .spectrum = forward ? data.out : data.in};

    std::array<vtr_dft_worker, 3> phases{transform_columns<R, Way>, transform_rows<R, Way>,
                                         move_spectrum<R, Way>};
    if (!forward) std::ranges::reverse(phases);
    for (const vtr_dft_worker phase : phases) {
        if (const Status status = run_in_parallel(node, node->thread_count, phase, &job)) return status;
    }
    return VTR_DFT_SUCCESS;
}

// The stage belongs to the node, so only one user thread can compute with it.
bool is_long_line_for_threads(const Node* node) {
    const Index n = node->first_length;
    const bool has_format = node->packed_format == VTR_DFT_CCS_FORMAT ||
                            node->packed_format == VTR_DFT_PERMUTED_FORMAT ||
                            node->packed_format == VTR_DFT_COMPLEX_FORMAT;
    return node->working_rank == 1 && is_one_transform(node) && shortest_length <= n &&
           n <= longest_factored_line && n % 2 == 0 && has_unit_strides(node) && !is_in_place(node) &&
           is_unscaled(node) && has_format && node->thread_count >= fewest_threads && node->user_threads == 1;
}

template <RealElement R>
Status try_long_real_line(const Algorithm* self, Node* node) {
    if (!is_long_line_for_threads(node)) return not_applicable;
    const Index n = node->first_length;
    const auto [m1, m2] = factorise(n);
    if (m1 > INT32_MAX || m2 > INT32_MAX) return not_applicable;

    auto plan = allocate_object<Plan<R>>();
    if (!plan) return VTR_DFT_OUT_OF_MEMORY;
    plan->spectrum = {n, spectrum_layout(node)};
    plan->m1 = m1;
    plan->m2 = m2;
    if (const Status status = plan->column_spec.create(m2)) return status;
    if (const Status status = plan->row_spec.create(m1)) return status;
    plan->stage_stride = m1 < LineRunner<R>::block_width ? m1 : padded_length<R>(2 * m1) / 2;
    plan->stage = allocate_array<Complex<R>>(plan->stage_rows() * plan->stage_stride);
    plan->twiddles = allocate_array<Complex<R>>(2 * Twiddles<R>::half_size_for(n));
    if (!plan->stage || !plan->twiddles) return VTR_DFT_OUT_OF_MEMORY;
    Twiddles<R>::fill(plan->twiddles.get(), n);
    return take_node(node, self,
                     {compute<R, Direction::forward>, compute<R, Direction::backward>, plan.release()});
}

}  // namespace

template <RealElement R>
const Algorithm Algorithms<R>::long_real_line{"long real line", try_long_real_line<R>, free_object<Plan<R>>};

#define INSTANTIATE(p, R) template const Algorithm Algorithms<R>::long_real_line;
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::dft
