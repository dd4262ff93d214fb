// A dispatcher adds the offsets to the caller's pointers and takes the shortest road that the planner has
// allowed: straight to the line compute, to the driver of one plane, to the general driver, or to the
// program's threads.
#include "dft/dispatch.hpp"

#include "common/work_buffer.hpp"
#include "dft/core_functions.hpp"
#include "dft/data.hpp"
#include "dft/drivers.hpp"
#include "dft/threads.hpp"

namespace vtr::dft {
namespace {

enum class Domain { complex, real };

// What a node keeps in md_driver, and in md_forward and md_backward.
using ComplexPlaneDriver = decltype(&Drivers<double>::complex_plane);
using RealPlaneDriver = decltype(&Drivers<double>::real_plane);

template <RealElement R, Domain Of, Direction Way>
struct Dispatcher {
    static Status compute(Node* node, void* a, void* b, void* c, void* d) {
        if constexpr (Of == Domain::real) {
            const Operands<R> data = real_operands<R>(node, Way, a, b, reals_per_spectrum_element(node));
            return choose_road(node, data.in, data.out);
        } else if (has_separate_parts(node)) {
            SeparateOperands<R> data = separate_operands<R>(node, a, b, c, d);
            return choose_road(node, data.in, data.out);
        } else {
            const Operands<R> data = complex_operands<R>(node, a, b);
            return choose_road(node, data.in, data.out);
        }
    }

private:
    VTR_INLINE static Status choose_road(Node* node, const void* in, void* out) {
        if (node->flags & calls_line) return call_line(node, in, out, node->workspace);
        if (node->flags & calls_plane_driver) return call_plane_driver(node, in, out);
        if (node->user_threads > 1) return compute_in_own_share(node, in, out);
        if (node->thread_count == 1 || has_separate_parts(node)) {
            return call_driver(node, in, out, node->workspace);
        }
        return call_program(node, in, out);
    }

    static Status call_line(const Node* node, const void* in, void* out, void* work) {
        const vtr_dft_lines& lines = Of == Domain::real ? node->line : node->complex_line;
        return in_direction<R>(lines, Way)(in, out, node, work);
    }

    // In place, only an interleaved spectrum of real data has output strides of its own.
    static Strides output_strides(const Node* node) {
        const bool has_two_sides =
            !is_in_place(node) || (Of == Domain::real && has_interleaved_spectrum(node));
        return has_two_sides ? Strides::output : Strides::input;
    }

    [[gnu::noinline]] static Status call_plane_driver(const Node* node, const void* in, void* out) {
        const Node* next = node->next_dimension;
        const PlaneCall plane{
            .in = in,
            .out = out,
            .input_strides = {node->first_input_stride, next->first_input_stride},
            .output_strides = {stride_of(node, output_strides(node)), stride_of(next, output_strides(node))},
            .work = node->workspace,
        };
        if constexpr (Of == Domain::real) {
            const vtr_dft_routine driver =
                in_precision<R>(Way == Direction::forward ? node->md_forward : node->md_backward);
            return reinterpret_cast<RealPlaneDriver>(driver)(node, Way, spectrum_elements(node), plane);
        } else {
            const vtr_dft_routine driver = in_precision<R>(node->md_driver);
            return reinterpret_cast<ComplexPlaneDriver>(driver)(node, own_plane_lines<R>(node, Way), plane);
        }
    }

    [[gnu::noinline]] static Status call_driver(const Node* node, const void* in, void* out, void* work) {
        const BatchCall batch{.in = in,
                              .out = out,
                              .output_strides = output_strides(node),
                              .count = node->transform_count,
                              .work = work};
        if constexpr (Of == Domain::real) {
            return Drivers<R>::real_batch(node, Way, spectrum_elements(node), batch);
        } else {
            return Drivers<R>::complex_batch(node, Way, batch);
        }
    }

    [[gnu::noinline]] static Status compute_in_own_share(const Node* node, const void* in, void* out) {
        const WorkspaceShare share(node);
        if (node->flags & is_one_line) return call_line(node, in, out, share.data());
        return call_driver(node, in, out, share.data());
    }

    [[gnu::noinline]] static Status call_program(Node* node, const void* in, void* out) {
        const LineCompute threaded_line = in_direction<R>(node->threaded, Way);
        if (Of == Domain::complex && node->working_rank == 1 && node->transform_count == 1 && threaded_line) {
            return call_threaded_line(threaded_line, node, in, out);
        }

        const CoreFunctions& all = in_precision<R>(core_functions);
        const bool has_two_sides = Of == Domain::real && has_interleaved_spectrum(node);
        const CoreComputes& of_real_data = has_two_sides ? all.interleaved_spectrum : all.packed_spectrum;
        const CoreComputes& computes = Of == Domain::real ? of_real_data : all.complex_data;
        constexpr bool forward = Way == Direction::forward;
        Node* block = node;
        const CoreFunction& out_of_place = forward ? computes.forward_out : computes.backward_out;
        const CoreFunction& in_place = forward ? computes.forward : computes.backward;
        if (!is_in_place(node)) return out_of_place(&block, in, out);
        return has_two_sides ? in_place(&block, in, out) : in_place(&block, out);
    }

    // A program's own compute of one line. Without a four-step plan it exists only in double precision, where
    // it gets the node's twiddles, and a line at a multiple of 16.
    static Status call_threaded_line(LineCompute line, const Node* node, const void* in, void* out) {
        if (node->four_step_data) return line(in, out, node, node->workspace);
        if (std::same_as<R, float>) return VTR_DFT_INTERNAL_ERROR;

        const Index bytes = node->first_length * sizeof(Complex<R>);
        const bool copies_input = !is_aligned(in) && in != out;
        const bool copies_output = !is_aligned(out);
        const WorkBuffer<std::byte> input_copy(copies_input ? bytes : 0);
        const WorkBuffer<std::byte> output_copy(copies_output ? bytes : 0);
        if ((copies_input && !input_copy) || (copies_output && !output_copy)) return VTR_DFT_OUT_OF_MEMORY;

        void* aligned_out = copies_output ? std::memcpy(output_copy.data(), out, bytes) : out;
        const void* aligned_in = in == out ? aligned_out : in;
        if (copies_input) aligned_in = std::memcpy(input_copy.data(), in, bytes);
        const Status status = line(aligned_in, aligned_out, node, node->twiddles);
        if (copies_output) std::memcpy(out, aligned_out, bytes);
        return status;
    }
};

template <RealElement R, Domain Of>
void install(Node* head) {
    mark_committed(head, Dispatcher<R, Of, Direction::forward>::compute,
                   Dispatcher<R, Of, Direction::backward>::compute);
}

}  // namespace

template <RealElement R>
void install_dispatchers(Node* head) {
    if (head->working_rank == 2 && is_real(head)) {
        const auto driver = reinterpret_cast<vtr_dft_routine>(Drivers<R>::real_plane);
        in_precision<R>(head->md_forward) = in_precision<R>(head->md_backward) = driver;
    } else if (head->working_rank == 2) {
        in_precision<R>(head->md_driver) = reinterpret_cast<vtr_dft_routine>(Drivers<R>::complex_plane);
    }
    if (is_real(head)) {
        install<R, Domain::real>(head);
    } else {
        install<R, Domain::complex>(head);
    }
}

#define INSTANTIATE(p, R) template void install_dispatchers<R>(Node*);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::dft
