// The transform method at rank 1. The shorter input is the filter and the longer one the signal. The filter
// is transformed once; the signal goes through in sections, each of which begins with the last elements of
// the one before it (overlap-save). With a filter of 3 elements and transforms of 8:
//
//     signal       0 1 2 3 4 5 6 7 8 9 . . .
//     section 1    r r r r r r
//     section 2            w w r r r r r r          r: a right output
//     section 3                        w w r r ...  w: one that has wrapped round, and is dropped
//
// A signal that is not much longer than the filter is a single section.
#include <cstring>

#include "conv/cyclic.hpp"
#include "fft/fft.hpp"

namespace vtr::conv {
namespace {

// Cyclic convolutions of one length, with the spec of their transforms.
template <Element A>
class CyclicConvolution {
public:
    using R = RealOf<A>;

    explicit CyclicConvolution(Index length) : length_(length) {
        const bool fits = length <= std::numeric_limits<int32_t>::max();
        if (fits && Specs::create(&spec_, length, fft::FFT_SCALE_NONE, 0) == fft::FFT_STATUS_OK) {
            Specs::get_buffer_size(spec_, &work_bytes_);
        }
    }
    ~CyclicConvolution() { Specs::free(spec_); }
    CyclicConvolution(const CyclicConvolution&) = delete;
    CyclicConvolution& operator=(const CyclicConvolution&) = delete;

    bool is_prepared() const { return spec_ != nullptr; }

    // Elements of A for the filter's spectrum, a section, and the work area of the transforms.
    Index memory_needed() const {
        return 2 * room_for_a_line() + round_up(work_bytes_, sizeof(A)) / sizeof(A);
    }
    void use_memory(A* memory) {
        filter_ = memory;
        section_ = filter_ + room_for_a_line();
        work_ = section_ + room_for_a_line();
    }

    // Keeps its spectrum, with the factor that the backward transforms need.
    template <Element D>
    void set_filter(Strided<const D> filter, Index count) {
        transform_forward(filter, count, filter_);
        fft::scale_array(1 / R(length_), as_reals(filter_), length_ * parts_of<A>);
    }

    // Convolves the filter with `count` elements. The result lasts until the next call.
    template <Element D>
    const A* convolve(Strided<const D> signal, Index count) {
        transform_forward(signal, count, section_);
        multiply_spectra();
        transform<Direction::backward>(section_, section_);
        return section_;
    }

private:
    using Specs = fft::SpecsByLength<R, is_complex<A> ? fft::Data::complex : fft::Data::real>;

    Index room_for_a_line() const { return round_up(length_, 16); }

    // With its spec and its work area a transform cannot fail.
    template <Direction Way>
    void transform(const A* in, A* out) const {
        if constexpr (is_complex<A>) {
            Specs::template run_complex<Way>(in, out, spec_, work_);
        } else {
            Specs::template run_real<Way, fft::Layout::permuted>(in, out, spec_, work_);
        }
    }

    // The spectrum of `count` elements and zeros behind them.
    template <Element D>
    void transform_forward(Strided<const D> input, Index count, A* spectrum) const {
        if constexpr (std::same_as<D, A>) {
            if (input.step == 1 && count == length_) {
                transform<Direction::forward>(input.first, spectrum);
                return;
            }
        }
        copy_row(count, input, Strided<A>{spectrum, 1});
        std::memset(spectrum + count, 0, (length_ - count) * sizeof(A));
        transform<Direction::forward>(spectrum, spectrum);
    }

    // The spectrum of reals begins with its real values, one for an odd length and two for an even one.
    void multiply_spectra() {
        if constexpr (is_complex<A>) {
            fft::multiply_into(filter_, section_, length_);
        } else {
            const Index reals = 2 - length_ % 2;
            for (Index i = 0; i < reals; ++i) section_[i] *= filter_[i];
            fft::multiply_into(reinterpret_cast<const Complex<R>*>(filter_ + reals),
                               reinterpret_cast<Complex<R>*>(section_ + reals), (length_ - reals) / 2);
        }
    }

    Index length_;
    fft::Spec* spec_ = nullptr;
    Index work_bytes_ = 0;
    A *filter_ = nullptr, *section_ = nullptr, *work_ = nullptr;
};

// The part of a convolution that has some positions as its result.
struct Section {
    Interval signal;     // the elements that it needs
    Interval positions;  // in the convolution of these alone
};

template <Element D>
Section section_for(const Problem<D>& problem, Interval positions) {
    const Index history = problem.x.lengths[0] - 1;
    const Interval signal =
        Interval{positions.first - history, positions.end}.within({0, problem.y.lengths[0]});
    return {.signal = signal, .positions = {positions.first - signal.first, positions.end - signal.first}};
}

}  // namespace

template <Element D, Element A>
Status compute_line_by_transforms(Problem<D>& problem) {
    problem.turn_into(Job::convolution);
    problem.put_shorter_input_first();

    // The filter is read before the first output is stored, but the signal is not.
    DenseCopy<D> signal_copy;
    if (share_memory(problem.y, problem.z) && !signal_copy.replace(problem.y)) return VTR_CONV_NO_WORK_MEMORY;

    const Index filter_length = problem.x.lengths[0];
    const Index all_outputs = problem.z.lengths[0];
    const Window window = problem.windows[0];

    const Index whole_length =
        shortest_cycle(filter_length, problem.y.lengths[0], window.span({0, all_outputs}));
    const Index section_length =
        std::bit_ceil(size_t(std::max(shortest_section, filters_in_a_section * filter_length)));
    constexpr Index length_factor = 8;  // for whole vectors
    const bool in_one_piece = whole_length <= 2 * section_length;
    const Index length = in_one_piece ? fast_length(whole_length, length_factor) : section_length;
    const Index outputs_a_section =
        in_one_piece ? all_outputs : (length - filter_length) / window.decimation + 1;

    CyclicConvolution<A> cyclic(length);
    if (!cyclic.is_prepared()) return VTR_CONV_TRANSFORM_FAILED;
    const WorkBuffer<A> memory(cyclic.memory_needed());
    if (!memory) return VTR_CONV_NO_WORK_MEMORY;
    cyclic.use_memory(memory.data());
    cyclic.set_filter(problem.x.first_row(), filter_length);

    for_each_block(all_outputs, outputs_a_section, [&](Index first_output, Index outputs) {
        const Section section = section_for(problem, window.span({first_output, first_output + outputs}));
        const A* result =
            cyclic.convolve(problem.y.first_row() + section.signal.first, section.signal.size());
        const Strided<const A> wanted{result + section.positions.first, window.decimation};
        copy_row(outputs, wanted, problem.z.first_row() + first_output);
    });
    return VTR_CONV_SUCCESS;
}

#define INSTANTIATE(D, A) template Status compute_line_by_transforms<D, A>(Problem<D>&);
VTR_FOR_DATA_AND_ARITHMETIC(INSTANTIATE)

}  // namespace vtr::conv
