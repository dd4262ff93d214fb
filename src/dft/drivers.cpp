// Which passes make a whole transform, in which order, and when the input has to be copied first.
#include "dft/drivers.hpp"

namespace vtr::dft {
namespace {

// A transform of so few complex numbers stays in the first-level cache, and gains nothing from going plane by
// plane.
constexpr Index small_problem = 1024;

// body(in, out) for each transform of a batch.
template <RealElement R, std::invocable<Array<R>, Array<R>> Body>
Status for_each_transform(const Array<R>& in, const Array<R>& out, Index count, Body body) {
    for (Index t = 0; t < count; ++t) {
        if (const Status status = body(in.shifted(t * in.distance()), out.shifted(t * out.distance()))) {
            return status;
        }
    }
    return VTR_DFT_SUCCESS;
}

// A batch of rank 1 is a plane whose rows are the transforms.
template <RealElement R>
Plane<R> batch_as_plane(const Array<R>& array) {
    return {array.data, array.elements, array.stride(array.head), array.distance()};
}

template <RealElement R>
[[gnu::noinline]] Status separate_parts_batch(const Node* head, Direction direction, const BatchCall& call) {
    if (head->working_rank != 1) return VTR_DFT_UNSUPPORTED;
    if (call.count < 1) return VTR_DFT_SUCCESS;
    const Index n = head->first_length;
    const Line<R> in = Line<R>::of_parts(static_cast<R* const*>(call.in), n, head->first_input_stride);
    const Line<R> out =
        Line<R>::of_parts(static_cast<R* const*>(call.out), n, stride_of(head, call.output_strides));
    const Index output_distance =
        call.output_strides == Strides::input ? head->input_distance : head->output_distance;
    const LineCall line{in_direction<R>(head->complex_line, direction), head, call.work};
    return LineRunner<R>().run(in, out, Axis{call.count, head->input_distance, output_distance}, line);
}

// Interleaved complex data of any rank.
template <RealElement R>
[[gnu::noinline]] Status batch_by_passes(Direction direction, const Array<R>& in, const Array<R>& out,
                                         Index count, void* work) {
    const Node* head = in.head;
    Passes<R> passes(head, work);

    // Transforms that are woven into each other make the best neighbours in every pass.
    const bool is_woven =
        count > 1 && out.distance() != 0 && std::abs(out.distance()) < std::abs(out.stride(head));
    if (head->working_rank == 1 || is_woven) return passes.dimensions_from(0, direction, in, out, count);

    const PlaneLines lines = own_plane_lines<R>(head, direction);
    const auto transform_plane = [&](Plane<R> from, Plane<R> to) {
        return passes.complex_plane(from, to, lines);
    };
    return for_each_transform(in, out, count, [&](Array<R> from, Array<R> to) {
        if (head->working_rank == 2) return transform_plane(from.first_plane(), to.first_plane());
        if (head->problem_size <= small_problem) return passes.dimensions_from(0, direction, from, to);
        if (const Status status = passes.for_each_plane(from, to, whole_array, transform_plane)) {
            return status;
        }
        return passes.dimensions_from(2, direction, to, to);
    });
}

// A line of the four-step method takes nearly all the stack that a call may use, and leaves no room for the
// scratch area of a line runner. It is contiguous and needs none. For the same reason the two functions
// above, which have a runner in their frames, are not inlined into the caller of this one.
template <RealElement R>
Status four_step_batch(Direction direction, const Array<R>& in, const Array<R>& out, Index count,
                       void* work) {
    const LineCompute line = in_direction<R>(in.head->complex_line, direction);
    if (!line) return VTR_DFT_INTERNAL_ERROR;
    return for_each_transform(
        in, out, count, [&](Array<R> from, Array<R> to) { return line(from.data, to.data, in.head, work); });
}

// Transforms of real data in one direction. Where input and output are one array, a row may be transformed
// where it lies only if its result starts at the same address. Any other layout could overwrite input that is
// still to be read, and goes by way of a dense copy of all the input.
template <RealElement R>
class RealTransforms {
public:
    RealTransforms(const Node* head, Direction direction, void* work)
        : head_(head), direction_(direction), passes_(head, work) {}

    Status batch(const Array<R>& in, const Array<R>& out, Index count) {
        const bool is_one_line = head_->working_rank == 1 && count == 1;
        if (is_one_line || !may_overlap(in.first_plane(), out.first_plane()) ||
            have_same_rows(in, out, count)) {
            return batch_directly(in, out, count);
        }
        Index reals;
        if (__builtin_mul_overflow(2 * head_->spectrum_size, count, &reals)) return VTR_DFT_OUT_OF_MEMORY;
        const WorkBuffer<R> buffer(reals);
        if (!buffer) return VTR_DFT_OUT_OF_MEMORY;
        const Array<R> copy{buffer.data(), in.elements, Strides::dense, head_};
        copy_batch(in, copy, count);
        return batch_directly(copy, out, count);
    }

    Status plane(const Plane<R>& in, const Plane<R>& out) {
        if (!may_overlap(in, out) || have_same_rows(in, out)) return plane_directly(in, out);
        const Index row_reals = 2 * head_->first_half_length;
        const WorkBuffer<R> buffer(row_reals * passes_.row_count());
        if (!buffer) return VTR_DFT_OUT_OF_MEMORY;
        const Plane<R> copy{buffer.data(), in.elements, Index(in.elements), row_reals};
        copy_rows(in, copy, passes_.row_count());
        return plane_directly(copy, out);
    }

    Status planes(const Array<R>& in, const Array<R>& out, Index share) {
        return passes_.for_each_plane(in, out, share,
                                      [&](Plane<R> from, Plane<R> to) { return plane(from, to); });
    }

private:
    // In place, a packed spectrum has the strides of its signal.
    bool may_overlap(const Plane<R>& in, const Plane<R>& out) const {
        const bool is_packed = in.elements == out.elements;
        return !is_packed && (is_in_place(head_) || in.data == out.data);
    }

    bool have_same_rows(const Plane<R>& in, const Plane<R>& out) const {
        const bool rows_are_contiguous =
            in.stride_0 == Index(in.elements) && out.stride_0 == Index(out.elements);
        const bool rows_start_alike =
            in.data == out.data && (passes_.row_count() == 1 || in.stride_1 == out.stride_1);
        return is_in_place(head_) && rows_are_contiguous && rows_start_alike;
    }

    bool have_same_rows(const Array<R>& in, const Array<R>& out, Index count) const {
        if (!have_same_rows(in.first_plane(), out.first_plane())) return false;
        for (const Node* record = head_->next_dimension; record; record = record->next_dimension) {
            if (record->first_length > 1 && in.stride(record) != out.stride(record)) return false;
        }
        return count == 1 || in.distance() == out.distance();
    }

    Index input_row_reals() const {
        return direction_ == Direction::forward ? head_->first_length : stored_spectrum(head_).size();
    }
    Index output_row_reals() const {
        return direction_ == Direction::forward ? stored_spectrum(head_).size() : head_->first_length;
    }

    Status copy_rows(const Plane<R>& from, const Plane<R>& to, Index count) const {
        move_lines(from.row(input_row_reals()), to.row(input_row_reals()),
                   {count, from.stride_1, to.stride_1});
        return VTR_DFT_SUCCESS;
    }

    void copy_batch(const Array<R>& in, const Array<R>& copy, Index count) const {
        if (head_->working_rank == 1) {
            copy_rows(batch_as_plane(in), batch_as_plane(copy), count);
            return;
        }
        const auto copy_plane = [&](Plane<R> from, Plane<R> to) {
            return copy_rows(from, to, passes_.row_count());
        };
        for_each_transform(in, copy, count, [&](Array<R> from, Array<R> to) {
            return passes_.for_each_plane(from, to, whole_array, copy_plane);
        });
    }

    Status plane_directly(const Plane<R>& in, const Plane<R>& out) {
        return direction_ == Direction::forward ? passes_.forward_plane(in, out)
                                                : passes_.backward_plane(in, out);
    }

    Status planes_directly(const Array<R>& in, const Array<R>& out) {
        return passes_.for_each_plane(in, out, whole_array,
                                      [&](Plane<R> from, Plane<R> to) { return plane_directly(from, to); });
    }

    Status batch_directly(const Array<R>& in, const Array<R>& out, Index count) {
        if (head_->working_rank == 1) {
            const LineCompute line = in_direction<R>(head_->line, direction_);
            return passes_.rows(batch_as_plane(in), batch_as_plane(out),
                                {input_row_reals(), output_row_reals()}, count, line, head_);
        }
        if (direction_ == Direction::backward && head_->working_rank > 2) {
            return backward_from_rank_3(in, out, count);
        }
        return for_each_transform(in, out, count, [&](Array<R> from, Array<R> to) {
            if (const Status status = planes_directly(from, to)) return status;
            return passes_.dimensions_from(2, direction_, to, to);
        });
    }

    // The further dimensions come first. Out of place their result fits neither the output nor may it replace
    // the input, so it needs an array of its own.
    Status backward_from_rank_3(const Array<R>& in, const Array<R>& out, Index count) {
        const bool may_write_input = is_in_place(head_) || in.strides == Strides::dense;
        const WorkBuffer<R> buffer(may_write_input ? 0 : 2 * head_->spectrum_size);
        if (!may_write_input && !buffer) return VTR_DFT_OUT_OF_MEMORY;
        const Array<R> own_array{buffer.data(), Elements::complex, Strides::dense, head_};

        return for_each_transform(in, out, count, [&](Array<R> from, Array<R> to) {
            const Array<R>& half_done = may_write_input ? from : own_array;
            if (const Status status = passes_.dimensions_from(2, direction_, from, half_done)) return status;
            return planes_directly(half_done, to);
        });
    }

    const Node* head_;
    Direction direction_;
    Passes<R> passes_;
};

struct SideElements {
    Elements input, output;
};

SideElements sides_of_real_data(Direction direction, Elements spectrum) {
    if (direction == Direction::forward) return {.input = Elements::reals, .output = spectrum};
    return {.input = spectrum, .output = Elements::reals};
}

}  // namespace

template <RealElement R>
Status Drivers<R>::complex_batch(const Node* head, Direction direction, const BatchCall& call) {
    if (has_separate_parts(head)) return separate_parts_batch<R>(head, direction, call);
    if (call.count < 1) return VTR_DFT_SUCCESS;
    if (head->working_rank > 1 && !head->next_dimension) return VTR_DFT_INTERNAL_ERROR;
    const Array<R> in = Array<R>::at(call.in, Elements::complex, Strides::input, head);
    const Array<R> out = Array<R>::at(call.out, Elements::complex, call.output_strides, head);
    if (head->four_step_data && head->working_rank == 1 && has_unit_strides(head)) {
        return four_step_batch(direction, in, out, call.count, call.work);
    }
    return batch_by_passes(direction, in, out, call.count, call.work);
}

template <RealElement R>
Status Drivers<R>::complex_plane(const Node* head, PlaneLines lines, const PlaneCall& call) {
    const Plane<R> in =
        Plane<R>::at(call.in, Elements::complex, call.input_strides[0], call.input_strides[1]);
    const Plane<R> out =
        Plane<R>::at(call.out, Elements::complex, call.output_strides[0], call.output_strides[1]);
    return Passes<R>(head, call.work).complex_plane(in, out, lines);
}

template <RealElement R>
Status Drivers<R>::real_batch(const Node* head, Direction direction, Elements spectrum,
                              const BatchCall& call) {
    if (call.count < 1) return VTR_DFT_SUCCESS;
    if (spectrum == Elements::reals && head->working_rank > 2) return VTR_DFT_UNSUPPORTED;
    if (!in_direction<R>(head->line, direction)) return VTR_DFT_INTERNAL_ERROR;
    const SideElements sides = sides_of_real_data(direction, spectrum);
    const Array<R> in = Array<R>::at(call.in, sides.input, Strides::input, head);
    const Array<R> out = Array<R>::at(call.out, sides.output, call.output_strides, head);
    return RealTransforms<R>(head, direction, call.work).batch(in, out, call.count);
}

template <RealElement R>
Status Drivers<R>::real_plane(const Node* head, Direction direction, Elements spectrum,
                              const PlaneCall& call) {
    const SideElements sides = sides_of_real_data(direction, spectrum);
    const Plane<R> in = Plane<R>::at(call.in, sides.input, call.input_strides[0], call.input_strides[1]);
    const Plane<R> out = Plane<R>::at(call.out, sides.output, call.output_strides[0], call.output_strides[1]);
    return RealTransforms<R>(head, direction, call.work).plane(in, out);
}

template <RealElement R>
Status Drivers<R>::real_planes(Direction direction, const Array<R>& in, const Array<R>& out, Index share,
                               void* work) {
    return RealTransforms<R>(in.head, direction, work).planes(in, out, share);
}

template struct Drivers<float>;
template struct Drivers<double>;

}  // namespace vtr::dft
