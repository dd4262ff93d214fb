// The general plans of the four kinds of data, and the plan for very long lines without factors.
#include "dft/plans.hpp"

#include "common/work_buffer.hpp"
#include "dft/owned.hpp"

namespace vtr::dft {
namespace {

using fft::Data;
using fft::Layout;

// Maps a kind of data to the Node member that holds its specs, one slot for each precision. The
// kinds have separate members, so one record can hold several at once: a further dimension of a
// real transform has a complex spec and may have a real one too.
template <Data D>
constexpr vtr_dft_specs Node::* spec_field() {
    switch (D) {
    case Data::complex: return &Node::complex_spec;
    case Data::split: return &Node::split_spec;
    case Data::real: return &Node::real_spec;
    case Data::scrambled: return &Node::scrambled_spec;
    }
}

template <RealElement R, Data D>
const fft::Spec* spec_of(const Node* record) {
    return static_cast<const fft::Spec*>(in_precision<R>(record->*spec_field<D>()));
}

// The slot is emptied before the spec is freed, so a second call finds null and does nothing. The
// slot is an untyped pointer, so R and D must be those the spec was made with.
template <RealElement R, Data D>
void free_spec(Node* record) {
    void*& spec = in_precision<R>(record->*spec_field<D>());
    if (spec) Specs<R, D>::free(static_cast<fft::Spec*>(std::exchange(spec, nullptr)));
}

template <RealElement R>
void free_specs_in_precision(Node* record) {
    free_spec<R, Data::complex>(record);
    free_spec<R, Data::split>(record);
    free_spec<R, Data::real>(record);
    free_spec<R, Data::scrambled>(record);
}

// What a record keeps in spec_entries.
template <RealElement R>
using RealSpecEntry = fft::Status (*)(const R* in, R* out, const fft::Spec* spec, void* work);

// The layout is a run-time value, but run_real takes it as a template argument. Choosing the
// instance here, once for each plan, spares each line the choice. The pointer is stored under a
// general type and real_line must cast it back to exactly this one.
template <RealElement R, Direction Way>
void set_spec_entry(Node* record, Layout layout) {
    const RealSpecEntry<R> entry = with_constant<Layout::permuted, Layout::packed, Layout::ccs>(
        layout, [](auto known) { return &Specs<R, Data::real>::template run_real<Way, known>; });
    in_direction<R>(record->spec_entries, Way) = reinterpret_cast<vtr_dft_routine>(entry);
}

template <RealElement R, Direction Way>
Status real_line(const R* in, R* out, const Node* record, void* work) {
    const auto entry = reinterpret_cast<RealSpecEntry<R>>(in_direction<R>(record->spec_entries, Way));
    if (const fft::Status status = entry(in, out, spec_of<R, Data::real>(record), work)) {
        return status_from(status);
    }

    const Index n = record->first_length;
    const bool is_ccs = spectrum_layout(record) == Layout::ccs;
    if constexpr (Way == Direction::forward) {
        // A packed or permuted spectrum has n reals. A CCS one of n = 7 has four complex values,
        // thus n + 1 = 8 reals; one of n = 8 has ten, but the last is an imaginary part that is
        // zero and needs no scaling.
        scale_reals(scale_of<R>(record, Way), out, is_ccs ? n + 1 : n);
    } else {
        scale_reals(scale_of<R>(record, Way), out, n);
        // The CCS spectrum reached past the n reals of the signal, so in place a leftover of it
        // would stay behind them. With n = 8, out[8] held the real part of the last value. Out of
        // place, out + n may not belong to this line, so it is left alone.
        const bool clears_next_real =
            in == out && is_in_place(record) && record->packed_format == VTR_DFT_CCS_FORMAT;
        if (clears_next_real) store(out + n, 0);
    }
    return VTR_DFT_SUCCESS;
}

// Both arguments are tables of two pointers, one for each part, and not the data itself. Each part
// has n reals, so each is scaled on its own.
template <RealElement R, Direction Way>
Status split_line(const R* const* in, R* const* out, const Node* record, void* work) {
    const fft::Spec* spec = spec_of<R, Data::split>(record);
    const fft::Status status =
        Specs<R, Data::split>::template run_split<Way>(in[0], in[1], out[0], out[1], spec, work);
    if (status != fft::FFT_STATUS_OK) return status_from(status);
    for (R* part : {out[0], out[1]}) scale_reals(scale_of<R>(record, Way), part, record->first_length);
    return VTR_DFT_SUCCESS;
}

// Serves ordered and scrambled data alike: one factor applies to all 2n reals, so their order does
// not matter to the scaling.
template <RealElement R, Data D, Direction Way>
Status complex_line(const Complex<R>* in, Complex<R>* out, const Node* record, void* work) {
    const fft::Status status = Specs<R, D>::template run_complex<Way>(in, out, spec_of<R, D>(record), work);
    if (status != fft::FFT_STATUS_OK) return status_from(status);
    scale_reals(scale_of<R>(record, Way), out, 2 * record->first_length);
    return VTR_DFT_SUCCESS;
}

template <RealElement R, Data D, Direction Way>
Status general_line(const void* in, void* out, const Node* record, void* work) {
    if constexpr (D == Data::real) {
        return real_line<R, Way>(static_cast<const R*>(in), static_cast<R*>(out), record, work);
    } else if constexpr (D == Data::split) {
        return split_line<R, Way>(static_cast<const R* const*>(in), static_cast<R* const*>(out), record,
                                  work);
    } else {
        return complex_line<R, D, Way>(static_cast<const Complex<R>*>(in), static_cast<Complex<R>*>(out),
                                       record, work);
    }
}

// The work argument is ignored, because the buffer is taken for each call and make_bluestein_plan
// does not raise the record's work_size. If there is no memory, the line fails before anything is
// written to out.
template <RealElement R, Direction Way>
Status bluestein_line(const void* in, void* out, const Node* record, void*) {
    const auto& transform = *static_cast<const fft::OwningComplexTransform<R>*>(record->bluestein_data);
    const WorkBuffer<std::byte> work(transform.work_bytes());
    if (!work) return VTR_DFT_OUT_OF_MEMORY;
    transform.run(static_cast<const Complex<R>*>(in), static_cast<Complex<R>*>(out), Way, 1, work.data());
    scale_reals(scale_of<R>(record, Way), out, 2 * record->first_length);
    return VTR_DFT_SUCCESS;
}

template <RealElement R>
void release_bluestein_plan(Node* record) {
    free_object<fft::OwningComplexTransform<R>>(std::exchange(record->bluestein_data, nullptr));
}

}  // namespace

// The length is checked before create narrows it to 32 bits. For example, 3 * 2^23 is over the
// 2^24 limit for doubles, but within the 2^25 for floats.
template <RealElement R, Data D>
Status GeneralPlan<R, D>::make(Node* record) {
    if (!is_within_spec_limits<R>(record->first_length)) return VTR_DFT_TOO_LONG;
    OwnedSpec<R, D> made;
    if (const Status status = made.create(record->first_length)) return status;
    attach(record, std::move(made));
    return VTR_DFT_SUCCESS;
}

template <RealElement R, Data D>
void GeneralPlan<R, D>::attach(Node* record, OwnedSpec<R, D> made) {
    free_spec<R, D>(record);
    in_precision<R>(record->*spec_field<D>()) = made.spec.release();
    // Complex, split and scrambled plans share complex_line, so the one attached last is the one
    // that runs. Real plans use line, and so can stand beside a complex plan.
    in_precision<R>(D == Data::real ? record->line : record->complex_line) = {.backward = backward,
                                                                              .forward = forward};
    // Takes the maximum, since a record with a complex and a real plan needs a work area that is
    // enough for either.
    record->work_size = std::max<uint64_t>(record->work_size, made.work_bytes);
    record->plan_flag = 1;
    // The two directions may read and write different layouts. Both are fixed here, so the
    // record's settings must be in place before the plan is attached.
    if constexpr (D == Data::real) {
        set_spec_entry<R, Direction::forward>(record, spectrum_layout(record));
        set_spec_entry<R, Direction::backward>(record, backward_line_layout(record));
    }
}

template <RealElement R, Data D>
Status GeneralPlan<R, D>::forward(const void* in, void* out, const Node* record, void* work) {
    return general_line<R, D, Direction::forward>(in, out, record, work);
}

template <RealElement R, Data D>
Status GeneralPlan<R, D>::backward(const void* in, void* out, const Node* record, void* work) {
    return general_line<R, D, Direction::backward>(in, out, record, work);
}

// Leaves the line computes and any Bluestein plan in place, so the record needs a new plan before
// its general lines can run again.
void free_specs(Node* record) {
    free_specs_in_precision<float>(record);
    free_specs_in_precision<double>(record);
}

template <RealElement R>
Status make_bluestein_plan(Node* record) {
    if (record->first_length >= Index{1} << 29) return VTR_DFT_TOO_LONG;
    auto transform = allocate_object<fft::OwningComplexTransform<R>>();
    if (!transform) return VTR_DFT_OUT_OF_MEMORY;
    if (const fft::Status status = transform->prepare(record->first_length, fft::Method::convolution)) {
        return status_from(status);
    }

    // The old plan goes through its own release function, which knows its precision, and only once
    // the new one is ready. This must come before the assignment below, or it would free the new
    // plan.
    if (record->bluestein_release) record->bluestein_release(record);
    record->bluestein_data = transform.release();
    record->bluestein_release = release_bluestein_plan<R>;
    in_precision<R>(record->complex_line) = {.backward = bluestein_line<R, Direction::backward>,
                                             .forward = bluestein_line<R, Direction::forward>};
    return VTR_DFT_SUCCESS;
}

#define INSTANTIATE(p, R)                            \
    template struct GeneralPlan<R, Data::complex>;   \
    template struct GeneralPlan<R, Data::split>;     \
    template struct GeneralPlan<R, Data::real>;      \
    template struct GeneralPlan<R, Data::scrambled>; \
    template Status make_bluestein_plan<R>(Node*);
VTR_FOR_REAL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::dft
