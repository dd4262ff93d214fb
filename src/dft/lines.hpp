// The line runner, the one loop behind every driver and slice worker. A line compute wants its line
// contiguous. Lines that are not are gathered into the rows of a scratch area, transformed there and
// scattered back, and neighbours go together so that whole cache lines are used:
//
//     a0 b0 c0 d0 . . .                a0 a1 a2 a3 a4 . .
//     a1 b1 c1 d1 . . .    gather      b0 b1 b2 b3 b4 . .    line compute on each row,
//     a2 b2 c2 d2 . . .    ------>     c0 c1 c2 c3 c4 . .    and then back
//     a3 b3 c3 d3 . . .                d0 d1 d2 d3 d4 . .
//     a4 b4 c4 d4 . . .
//
// A side that is contiguous already is never copied. From here down, all strides and distances count reals.
#pragma once

#include <optional>

#include "common/work_buffer.hpp"
#include "dft/axes.hpp"

namespace vtr::dft {

// What a line compute expects of a line.
enum class LineKind { reals, complex, separate_parts };

// Where the elements of a line lie. The runner writes through it only where it is the output.
template <RealElement R>
struct Line {
    LineKind kind;
    R* re;  // of element 0
    R* im;  // the same for reals. It need not follow re: a packed row with a stride keeps the two apart.
    Index length;
    Index stride;

    static Line of_reals(R* first, Index length, Index stride) {
        return {LineKind::reals, first, first, length, stride};
    }
    static Line of_complex(R* first, Index length, Index stride) {
        return {LineKind::complex, first, first + 1, length, stride};
    }
    static Line of_parts(R* const parts[2], Index length, Index stride) {
        return {LineKind::separate_parts, parts[0], parts[1], length, stride};
    }

    Line shifted(Index reals) const { return {kind, re + reals, im + reals, length, stride}; }

    bool is_interleaved() const { return kind == LineKind::complex && im == re + 1; }
    bool is_contiguous() const {
        if (kind == LineKind::complex) return is_interleaved() && (stride == 2 || length == 1);
        return stride == 1 || length == 1;
    }
};

// Copies lines.count lines of the kind and the length of `from`, bit for bit. The two sides do not overlap.
template <RealElement R>
void move_lines(const Line<R>& from, const Line<R>& to, Axis lines);

// The smallest odd multiple of 64 bytes that holds so many reals. Rows that far apart do not compete for the
// same sets of the cache.
template <RealElement R>
constexpr Index padded_length(Index reals) {
    constexpr Index cache_line = 64 / sizeof(R);
    return (round_up(reals, cache_line) / cache_line | 1) * cache_line;
}

// A line compute with its last two arguments.
struct LineCall {
    LineCompute compute;
    const Node* record;
    void* work;
};

// transform(in, out, number) does to line `number` what a line compute does.
template <class F>
concept LineTransform = std::is_invocable_r_v<Status, F, const void*, void*, Index>;

// A runner keeps its scratch area from one pass to the next.
template <RealElement R>
class LineRunner {
public:
    // So many lines move together, unless they are too long: 256 bytes of complex numbers.
    static constexpr Index block_width = 256 / sizeof(Complex<R>);

    LineRunner() {}  // leaves the small scratch area uninitialised

    // Takes the scratch area for `count` neighbouring complex lines now, so that a transform of several
    // passes can fail before it has touched anything.
    bool reserve(Index length, Index count) {
        const Index pitch = padded_length<R>(2 * length);
        return make_room(lines_in_block(count, pitch, most_scratch_reals) * pitch);
    }

    // Transforms the line `in` into `out`, and likewise at every further position of the axes. Stops at the
    // first status other than 0, and then does not write that block of lines back. VTR_DFT_INTERNAL_ERROR
    // without a line compute, which is the case on a node that the planner has not committed.
    Status run(const Line<R>& in, const Line<R>& out, Axis lines, const LineCall& call);
    Status run(const Line<R>& in, const Line<R>& out, Axes& axes, const LineCall& call);

    template <LineTransform Transform>
    Status run(const Line<R>& in, const Line<R>& out, Axis lines, Transform transform) {
        if (lines.count < 1) return VTR_DFT_SUCCESS;
        const bool gathers = !in.is_contiguous();
        const bool scatters = !out.is_contiguous();
        if (!gathers && !scatters) return run_contiguous(in, out, lines, 0, transform);

        const bool has_neighbours = (gathers && std::abs(lines.input_step) < std::abs(in.stride)) ||
                                    (scatters && std::abs(lines.output_step) < std::abs(out.stride));
        const Index pitch = std::max(scratch_pitch(in), scratch_pitch(out));
        // Neighbours are worth a large scratch area. Other lines save no more than the calls for each, and go
        // together as far as the small one holds them and the cache does not suffer.
        Index width = 1;
        if (has_neighbours) {
            width = lines_in_block(lines.count, pitch, most_scratch_reals);
        } else if (!crowds_cache(in) && !crowds_cache(out)) {
            width = lines_in_block(lines.count, pitch, small_scratch_reals);
        }
        if (!make_room(width * pitch)) return VTR_DFT_OUT_OF_MEMORY;
        const Line<R> gathered = scratch_row(in);
        const Line<R> results = scratch_row(out);

        for (Index first = 0; first < lines.count; first += width) {
            const Index count = std::min(width, lines.count - first);
            const Line<R> source = in.shifted(first * lines.input_step);
            const Line<R> target = out.shifted(first * lines.output_step);
            const Axis rows{count, gathers ? pitch : lines.input_step, scatters ? pitch : lines.output_step};

            if (gathers) move_lines(source, gathered, {count, lines.input_step, pitch});
            const Status status = run_contiguous(gathers ? gathered : source, scatters ? results : target,
                                                 rows, first, transform);
            if (status != VTR_DFT_SUCCESS) return status;
            if (scatters) move_lines(results, target, {count, pitch, lines.output_step});
        }
        return VTR_DFT_SUCCESS;
    }

private:
    static constexpr Index small_scratch_reals = 8192 / sizeof(R);
    // The memory service keeps a buffer of up to 40 MiB. In a larger one every call would meet fresh pages,
    // which cost more than a transform.
    static constexpr Index most_scratch_reals = (40 << 20) / sizeof(R);

    // How many of `count` lines, in scratch rows that far apart, move together.
    static Index lines_in_block(Index count, Index pitch, Index most_reals) {
        Index width = block_width;
        while (width > 1 && width * pitch > most_reals) width /= 2;
        return std::min(count, width);
    }

    // Whether a line has more than a few elements, a multiple of 512 bytes apart. They share so few sets of
    // the cache that those of several lines would push each other out.
    static bool crowds_cache(const Line<R>& line) {
        constexpr Index few_elements = 8;
        return line.length > few_elements && line.stride * sizeof(R) % 512 == 0;
    }

    template <LineTransform Transform>
    VTR_INLINE static Status run_contiguous(const Line<R> in, const Line<R> out, Axis lines,
                                            Index first_number, Transform& transform) {
        for (Index i = 0; i < lines.count; ++i) {
            const Line<R> source = in.shifted(i * lines.input_step);
            const Line<R> target = out.shifted(i * lines.output_step);
            Status status;
            if (in.kind == LineKind::separate_parts) {
                R* source_parts[] = {source.re, source.im};
                R* target_parts[] = {target.re, target.im};
                status = transform(source_parts, target_parts, first_number + i);
            } else {
                status = transform(source.re, target.re, first_number + i);
            }
            if (status != VTR_DFT_SUCCESS) return status;
        }
        return VTR_DFT_SUCCESS;
    }

    // A scratch row holds separate parts one behind the other, each padded.
    static Index scratch_pitch(const Line<R>& line) {
        if (line.kind == LineKind::separate_parts) return padded_length<R>(2 * padded_length<R>(line.length));
        return padded_length<R>(line.kind == LineKind::complex ? 2 * line.length : line.length);
    }

    Line<R> scratch_row(const Line<R>& like) {
        R* row = large_scratch_ ? large_scratch_->data() : small_scratch_;
        if (like.kind == LineKind::reals) return Line<R>::of_reals(row, like.length, 1);
        if (like.kind == LineKind::complex) return Line<R>::of_complex(row, like.length, 2);
        R* const parts[] = {row, row + padded_length<R>(like.length)};
        return Line<R>::of_parts(parts, like.length, 1);
    }

    bool make_room(Index reals) { return reals <= capacity_ || grow(reals); }
    bool grow(Index reals);

    Index capacity_ = small_scratch_reals;
    std::optional<WorkBuffer<R>> large_scratch_;
    alignas(64) R small_scratch_[small_scratch_reals];
};

}  // namespace vtr::dft
