// The passes over a plane and over a further dimension.
//
// After the rows of real data, two kinds of column are left. With six reals a row, in the CCS layout:
//
//     R0 0  R1 I1  R2 I2  R3 0        the columns of R0 and of R3 hold reals,
//     R0 0  R1 I1  R2 I2  R3 0        and those between them complex numbers
//     ...
//
// An interleaved spectrum treats them all as complex on the way there. Otherwise the real columns take the
// real line computes of dimension 1, and have a half spectrum of their own.
#include "dft/passes.hpp"

#include <cstring>

namespace vtr::dft {
namespace {

// From the CCS layout to the permuted one, which is two reals shorter, or one for an odd n. `to` may be
// `from`. Where g++ 14 inlines it, it warns of an overflow that cannot happen.
template <RealElement R>
[[gnu::noinline]] void compact_spectrum(Index n, const R* from, R* to) {
    const fft::Spectrum ccs{n, fft::Layout::ccs};
    const fft::Spectrum permuted{n, fft::Layout::permuted};
    store(to, load(from));
    if (n % 2 == 0) store(to + permuted.middle(), load(from + ccs.middle()));
    std::memmove(to + permuted.first_pair(), from + ccs.first_pair(), 2 * ccs.pairs() * sizeof(R));
}

// One column of real values for an odd row length, and two for an even one.
int real_column_count(const fft::Spectrum& row) { return row.n % 2 == 0 ? 2 : 1; }
Index real_column_place(const fft::Spectrum& row, int column) { return column == 0 ? 0 : row.middle(); }

}  // namespace

template <RealElement R>
Status Passes<R>::rows(const Plane<R>& in, const Plane<R>& out, RowSizes sizes, Index count, LineCompute line,
                       const Node* record) {
    const Axis axis{count, in.stride_1, out.stride_1};
    return runner_.run(in.row(sizes.input), out.row(sizes.output), axis, LineCall{line, record, work_});
}

template <RealElement R>
Status Passes<R>::complex_columns(const Plane<R>& in, const Plane<R>& out, FirstColumn first, Index count,
                                  LineCompute line) {
    const Index length = row_count();
    const Axis axis{count, in.complex_column_step(), out.complex_column_step()};
    return runner_.run(in.complex_column(first.input, length), out.complex_column(first.output, length), axis,
                       LineCall{line, head_->next_dimension, work_});
}

template <RealElement R>
Status Passes<R>::complex_plane(const Plane<R>& in, const Plane<R>& out, PlaneLines lines) {
    const Index n = head_->first_length;
    if (!runner_.reserve(row_count(), n)) return VTR_DFT_OUT_OF_MEMORY;
    if (const Status status = rows(in, out, {2 * n, 2 * n}, row_count(), lines.rows, head_)) return status;
    if (row_count() == 1) return VTR_DFT_SUCCESS;
    return complex_columns(out, out, {0, 0}, n, lines.columns);
}

template <RealElement R>
Status Passes<R>::forward_plane(const Plane<R>& signal, const Plane<R>& spectrum) {
    const fft::Spectrum row = stored_spectrum(head_);
    const LineCompute row_line = in_precision<R>(head_->line).forward;
    if (!runner_.reserve(row_count(), head_->first_half_length)) return VTR_DFT_OUT_OF_MEMORY;
    if (const Status status = rows(signal, spectrum, {row.n, row.size()}, row_count(), row_line, head_)) {
        return status;
    }
    if (row_count() == 1) return VTR_DFT_SUCCESS;

    const Node* record = head_->next_dimension;
    const LineCompute complex_line = in_precision<R>(record->complex_line).forward;
    if (spectrum.elements == Elements::complex) {
        return complex_columns(spectrum, spectrum, {0, 0}, head_->first_half_length, complex_line);
    }
    const fft::Spectrum column = stored_spectrum(record);
    const LineCall real_call{in_precision<R>(record->line).forward, record, work_};
    for (int c = 0; c < real_column_count(row); ++c) {
        const Index place = real_column_place(row, c);
        const Status status = runner_.run(spectrum.real_column(place, column.n),
                                          spectrum.real_column(place, column.size()), once, real_call);
        if (status != VTR_DFT_SUCCESS) return status;
    }
    return complex_columns(spectrum, spectrum, {row.first_pair(), row.first_pair()}, row.pairs(),
                           complex_line);
}

// One line from a spectrum as the caller holds it, which is not always how the line compute reads it.
template <RealElement R>
Status Passes<R>::backward_real_line(const Line<R>& spectrum, const Line<R>& signal, const Node* record) {
    const LineCompute line = in_precision<R>(record->line).backward;
    if (!line || !reads_compact_spectrum(record)) {
        return runner_.run(spectrum, signal, once, LineCall{line, record, work_});
    }
    return runner_.run(spectrum, signal, once, [&](const void* in, void* out, Index) {
        compact_spectrum(record->first_length, static_cast<const R*>(in), static_cast<R*>(out));
        return line(out, out, record, work_);
    });
}

template <RealElement R>
Status Passes<R>::backward_plane(const Plane<R>& spectrum, const Plane<R>& signal) {
    const fft::Spectrum row = stored_spectrum(head_);
    if (row_count() == 1) return backward_real_line(spectrum.row(row.size()), signal.row(row.n), head_);
    if (!runner_.reserve(row_count(), head_->first_half_length)) return VTR_DFT_OUT_OF_MEMORY;

    // Between the two passes the rows are parked in the layout that their line compute reads.
    const bool is_interleaved = spectrum.elements == Elements::complex;
    const Plane<R>& parked = is_interleaved && is_in_place(head_) ? spectrum : signal;
    const fft::Spectrum parked_row = backward_line_spectrum(head_);

    const Node* record = head_->next_dimension;
    const fft::Spectrum column = stored_spectrum(record);
    for (int c = 0; c < real_column_count(row); ++c) {
        const Index place = real_column_place(row, c);
        const Line<R> half = is_interleaved ? spectrum.complex_column(place, column.size() / 2)
                                            : spectrum.real_column(place, column.size());
        const Line<R> reals = parked.real_column(real_column_place(parked_row, c), column.n);
        if (const Status status = backward_real_line(half, reals, record)) return status;
    }
    if (row.pairs() > 0) {
        const FirstColumn first{row.first_pair(), parked_row.first_pair()};
        const Status status = complex_columns(spectrum, parked, first, row.pairs(),
                                              in_precision<R>(record->complex_line).backward);
        if (status != VTR_DFT_SUCCESS) return status;
    }
    return rows(parked, signal, {parked_row.size(), row.n}, row_count(),
                in_precision<R>(head_->line).backward, head_);
}

template <RealElement R>
Status Passes<R>::dimension(Index k, const Node* record, LineCompute line, const Array<R>& in,
                            const Array<R>& out, Share share, Index batch_count) {
    // Only the head has a scale, so any other line of one element stays as it is.
    if (k > 0 && record->first_length == 1 && in.data == out.data) return VTR_DFT_SUCCESS;

    const Index last = head_->working_rank - 1;
    const Index shared_dimension = k == last ? last - 1 : last;
    const Node* transformed = nullptr;
    Axes others;
    others.add({batch_count, in.distance(), out.distance()});
    Index d = 0;
    for (const Node* other = head_; other; other = other->next_dimension, ++d) {
        if (d == k) {
            transformed = other;
            continue;
        }
        const Index length = d == 0 && is_real(head_) ? other->first_half_length : other->first_length;
        others.add(
            {d == shared_dimension ? share.value_or(length) : length, in.stride(other), out.stride(other)});
    }
    if (!transformed) return VTR_DFT_BAD_ARGUMENT;

    const Line<R> first_in = Line<R>::of_complex(in.data, record->first_length, in.stride(transformed));
    const Line<R> first_out = Line<R>::of_complex(out.data, record->first_length, out.stride(transformed));
    return runner_.run(first_in, first_out, others, LineCall{line, record, work_});
}

template <RealElement R>
Status Passes<R>::dimensions_from(Index first, Direction direction, const Array<R>& in, const Array<R>& out,
                                  Index batch_count) {
    Index k = 0;
    for (const Node* record = head_; record; record = record->next_dimension, ++k) {
        if (k < first) continue;
        const LineCompute line = in_direction<R>(record->complex_line, direction);
        const Status status =
            dimension(k, record, line, k == first ? in : out, out, whole_array, batch_count);
        if (status != VTR_DFT_SUCCESS) return status;
    }
    return VTR_DFT_SUCCESS;
}

template class Passes<float>;
template class Passes<double>;

}  // namespace vtr::dft
