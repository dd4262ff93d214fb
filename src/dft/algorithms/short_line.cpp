// The algorithms for one short contiguous complex line, which go from the compute function straight to a
// kernel or a spec, and take no memory on the way.
#include <optional>

#include "dft/algorithm.hpp"
#include "dft/kernels.hpp"
#include "dft/plans.hpp"

namespace vtr::dft {
namespace {

using fft::Data;

bool is_one_plain_line(const Node* node) {
    const bool input_is_plain = node->first_input_stride == 1 && node->input_offset == 0;
    const bool output_is_plain = node->first_output_stride == 1 && node->output_offset == 0;
    return node->working_rank == 1 && is_one_transform(node) &&
           node->complex_storage == VTR_DFT_INTERLEAVED && !is_for_planner_only(node) && input_is_plain &&
           (is_in_place(node) || output_is_plain);
}

// From 32 single values on, the passes of a spec beat straight-line code.
template <RealElement R>
constexpr Index longest_kernel = std::same_as<R, double> ? longest_kernel_without_twiddles : 16;

template <RealElement R, Direction Way>
Status compute_by_kernel(Node* node, void* in, void* out, void*, void*) {
    return in_direction<R>(node->complex_line, Way)(in, is_in_place(node) ? in : out, node, nullptr);
}

template <RealElement R>
Status try_kernel(const Algorithm* self, Node* node) {
    const Index n = node->first_length;
    const bool has_kernel = 2 <= n && n <= longest_kernel<R> && std::has_single_bit(uint64_t(n));
    if (!has_kernel || !is_one_plain_line(node) || !is_unscaled(node)) return not_applicable;
    take_node(node, self,
              {compute_by_kernel<R, Direction::forward>, compute_by_kernel<R, Direction::backward>});
    return install_complex_power_of_two_kernels<R>(node);
}

// The scaling that a spec can do by itself, if the node's two scales are exactly such a pair.
std::optional<fft::Scaling> scaling_of(const Node* node) {
    const double n = double(node->first_length);
    const std::pair scales{node->forward_scale, node->backward_scale};
    if (scales == std::pair{1.0, 1.0}) return fft::FFT_SCALE_NONE;
    if (scales == std::pair{1 / n, 1.0}) return fft::FFT_SCALE_FORWARD;
    if (scales == std::pair{1.0, 1 / n}) return fft::FFT_SCALE_BACKWARD;
    if (scales == std::pair{1 / std::sqrt(n), 1 / std::sqrt(n)}) return fft::FFT_SCALE_SQRT;
    return std::nullopt;
}

constexpr Index stack_work_bytes = 2048;

template <RealElement R, Direction Way>
Status compute_by_spec(Node* node, void* in, void* out, void*, void*) {
    using C = Complex<R>;
    alignas(64) std::byte work[stack_work_bytes];
    const auto* spec = static_cast<const fft::Spec*>(node->algorithm_data);
    C* result = static_cast<C*>(is_in_place(node) ? in : out);
    return status_from(
        Specs<R, Data::complex>::template run_complex<Way>(static_cast<const C*>(in), result, spec, work));
}

template <RealElement R>
Status try_spec(const Algorithm* self, Node* node) {
    // A work area holds at least the line, so a longer one need not be tried.
    const Index n = node->first_length;
    if (n < 1 || n > stack_work_bytes / Index(sizeof(Complex<R>)) || !is_one_plain_line(node)) {
        return not_applicable;
    }
    const std::optional<fft::Scaling> scaling = scaling_of(node);
    if (!scaling) return not_applicable;

    OwnedSpec<R, Data::complex> made;
    if (const Status status = made.create(n, *scaling)) return status;
    if (made.work_bytes > stack_work_bytes) return not_applicable;
    return take_node(node, self,
                     {compute_by_spec<R, Direction::forward>, compute_by_spec<R, Direction::backward>,
                      made.spec.release()});
}

template <RealElement R>
void free_spec(void* spec) {
    if (spec) Specs<R, Data::complex>::free(static_cast<fft::Spec*>(spec));
}

}  // namespace

template <RealElement R>
const Algorithm Algorithms<R>::short_line_by_kernel{"short line by kernel", try_kernel<R>};
template <RealElement R>
const Algorithm Algorithms<R>::short_line_by_spec{"short line by spec", try_spec<R>, free_spec<R>};

#define INSTANTIATE(p, R)                                         \
    template const Algorithm Algorithms<R>::short_line_by_kernel; \
    template const Algorithm Algorithms<R>::short_line_by_spec;
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::dft
