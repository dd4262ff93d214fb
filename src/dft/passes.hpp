// A transform of several dimensions is one pass of the line runner for each. The two passes of a plane follow
// each other while the plane is in the cache; every further dimension has a pass over the whole array.
// Drivers put these pieces together, and slice workers run one of them on a share.
#pragma once

#include "dft/arrays.hpp"

namespace vtr::dft {

// The complex line computes of the first two dimensions.
struct PlaneLines {
    LineCompute rows, columns;
};

template <RealElement R>
PlaneLines own_plane_lines(const Node* head, Direction direction) {
    return {in_direction<R>(head->complex_line, direction),
            in_direction<R>(head->next_dimension->complex_line, direction)};
}

// The part of an array that a pass covers: so many indices of the last dimension that it does not transform,
// or all of them.
using Share = std::optional<Index>;
inline constexpr Share whole_array = std::nullopt;

// Unless a function says otherwise, `out` may be `in` if each line or row starts at the same address in both.
template <RealElement R>
class Passes {
public:
    Passes(const Node* head, void* work) : head_(head), work_(work) {}

    // `count` rows by a line compute of `record`. So many reals of a row are read, and so many written.
    struct RowSizes {
        Index input, output;
    };
    Status rows(const Plane<R>& in, const Plane<R>& out, RowSizes sizes, Index count, LineCompute line,
                const Node* record);

    // `count` complex columns, of which the first lies at these places of the rows.
    struct FirstColumn {
        Index input, output;
    };
    Status complex_columns(const Plane<R>& in, const Plane<R>& out, FirstColumn first, Index count,
                           LineCompute line);

    Status complex_plane(const Plane<R>& in, const Plane<R>& out, PlaneLines lines);

    // From reals to their spectrum, packed or interleaved as the elements of its plane say, and back. At rank
    // 1 a plane is one row. On the way back, a node in place uses an interleaved input as its work area.
    Status forward_plane(const Plane<R>& signal, const Plane<R>& spectrum);
    Status backward_plane(const Plane<R>& spectrum, const Plane<R>& signal);

    // All complex lines along the dimension of `record`, which is number k, in `batch_count` transforms.
    Status dimension(Index k, const Node* record, LineCompute line, const Array<R>& in, const Array<R>& out,
                     Share share = whole_array, Index batch_count = 1);

    // The same for each dimension from `first` on, by the records' own line computes. Only the first pass
    // reads `in`.
    Status dimensions_from(Index first, Direction direction, const Array<R>& in, const Array<R>& out,
                           Index batch_count = 1);

    // body(plane of in, plane of out) for each plane of one transform.
    template <std::invocable<Plane<R>, Plane<R>> Body>
    Status for_each_plane(const Array<R>& in, const Array<R>& out, Share share, Body body) const {
        Axes planes;
        const Node* second = head_->next_dimension;
        for (const Node* record = second ? second->next_dimension : nullptr; record;
             record = record->next_dimension) {
            const Index count =
                record->next_dimension ? record->first_length : share.value_or(record->first_length);
            planes.add({count, in.stride(record), out.stride(record)});
        }
        const Plane<R> first_in = in.first_plane();
        const Plane<R> first_out = out.first_plane();
        return planes.for_each_position([&](Index input_offset, Index output_offset) {
            return body(first_in.shifted(input_offset), first_out.shifted(output_offset));
        });
    }

    Index row_count() const { return head_->next_dimension ? head_->next_dimension->first_length : 1; }

private:
    Status backward_real_line(const Line<R>& spectrum, const Line<R>& signal, const Node* record);

    const Node* head_;
    void* work_;
    LineRunner<R> runner_;
};

// The reals of a spectrum of the record's length, as the caller holds it and as the backward line compute
// reads it.
inline fft::Spectrum stored_spectrum(const Node* record) {
    return {record->first_length, spectrum_layout(record)};
}
inline fft::Spectrum backward_line_spectrum(const Node* record) {
    return {record->first_length, backward_line_layout(record)};
}

}  // namespace vtr::dft
