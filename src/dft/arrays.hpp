// A caller's data as planes and as arrays of any rank, and the lines that lie in them. A row is a line along
// dimension 0 and a column one along dimension 1.
#pragma once

#include "dft/lines.hpp"

namespace vtr::dft {

// What the elements of one side are, and so what a caller's strides count. The value is the reals in one.
enum class Elements { reals = 1, complex = 2 };

inline Elements spectrum_elements(const Node* node) {
    return has_interleaved_spectrum(node) ? Elements::complex : Elements::reals;
}

template <RealElement R>
struct Plane {
    R* data;
    Elements elements;
    Index stride_0, stride_1;  // in reals

    // From a caller's strides, which count elements.
    static Plane at(const void* data, Elements elements, Index stride_0, Index stride_1) {
        return {static_cast<R*>(const_cast<void*>(data)), elements, stride_0 * Index(elements),
                stride_1 * Index(elements)};
    }

    Plane shifted(Index reals) const { return {data + reals, elements, stride_0, stride_1}; }

    // The first so many reals of row 0. In a plane of complex numbers they are pairs.
    Line<R> row(Index reals) const {
        if (elements == Elements::complex) return Line<R>::of_complex(data, reals / 2, stride_0);
        return Line<R>::of_reals(data, reals, stride_0);
    }

    // Columns are named by their place among the reals of a row, so that a packed spectrum and an interleaved
    // one look alike: a complex column has its parts at `place` and place + 1.
    Line<R> real_column(Index place, Index length) const {
        return Line<R>::of_reals(real_at(place), length, stride_1);
    }
    Line<R> complex_column(Index place, Index length) const {
        return {LineKind::complex, real_at(place), real_at(place + 1), length, stride_1};
    }
    Index complex_column_step() const { return elements == Elements::complex ? stride_0 : 2 * stride_0; }

private:
    R* real_at(Index place) const {
        return elements == Elements::complex ? data + place / 2 * stride_0 + place % 2
                                             : data + place * stride_0;
    }
};

// Where an array has its strides from: one side of the records, or the dense spectrum of real data, whose
// rows of n / 2 + 1 complex numbers follow each other without a gap. Reals in such an array start where those
// rows do.
enum class Strides { input, output, dense };

inline Index stride_of(const Node* record, Strides side) {
    return side == Strides::input ? record->first_input_stride : record->first_output_stride;
}

// The data of a batch of transforms. All its answers count reals.
template <RealElement R>
struct Array {
    R* data;
    Elements elements;
    Strides strides;
    const Node* head;

    static Array at(const void* data, Elements elements, Strides strides, const Node* head) {
        return {static_cast<R*>(const_cast<void*>(data)), elements, strides, head};
    }

    Array shifted(Index reals) const { return {data + reals, elements, strides, head}; }

    Index stride(const Node* record) const {
        if (strides != Strides::dense) return stride_of(record, strides) * Index(elements);
        if (record == head) return Index(elements);
        Index reals = 2 * head->first_half_length;
        for (const Node* before = head->next_dimension; before != record; before = before->next_dimension) {
            reals *= before->first_length;
        }
        return reals;
    }

    Index distance() const {
        if (strides == Strides::dense) return 2 * head->spectrum_size;
        return (strides == Strides::input ? head->input_distance : head->output_distance) * Index(elements);
    }

    // At rank 1 it has one row.
    Plane<R> first_plane() const {
        return {data, elements, stride(head), head->next_dimension ? stride(head->next_dimension) : 0};
    }
};

}  // namespace vtr::dft
