// The direct method as a share of the peak and against the plain loop; the transform method against the
// transforms that it runs, and where it is prone to cliffs, against a neighbouring size. The automatic mode
// stands against the direct one where that is the faster.
#include <vtr/conv.h>
#include <vtr/dft.h>

#include "fft/fft.hpp"
#include "support/bench.hpp"

namespace vtr::bench {
namespace {

using Shape = std::vector<int32_t>;

// A variable rather than a function, because the task's edit call takes the address of its value.
template <Element T>
constexpr int32_t precision_code = std::same_as<RealOf<T>, float> ? VTR_CONV_SINGLE : VTR_CONV_DOUBLE;

// The product is formed in Index, which keeps it clear of the range of the 32-bit lengths.
Index count_of(const Shape& shape) {
    Index count = 1;
    for (const int32_t length : shape) count *= length;
    return count;
}

// {256, 256} becomes "256x256".
std::string text_of(const Shape& shape) {
    std::string text;
    for (const int32_t length : shape) text += (text.empty() ? "" : "x") + std::to_string(length);
    return text;
}

// The positions of the outputs in each dimension: every so many, up to the last one.
struct Outputs {
    // start is a zero-based position in the full convolution and must not pass the last one;
    // decimation must be positive. The defaults keep every output.
    int32_t start = 0, decimation = 1;
};

// A convolution of dense arrays of D, computed in A.
template <Element D, Element A = D>
struct Convolution {
    Shape x_shape, y_shape, z_shape;
    std::vector<D> x, y, z;
    // In elements, with the first dimension varying fastest.
    Shape y_strides;
    // Owned by this object: the constructor creates it and the destructor deletes it, so objects
    // are used in place and not copied.
    vtr_conv_task* task = nullptr;

    // The first dimension of the signal may have a stride.
    Convolution(int32_t mode, const Shape& filter, const Shape& signal, Outputs outputs = {},
                int32_t stride = 1)
        : x_shape(filter), y_shape(signal) {
        // The full result has filter + signal - 1 positions. Lengths 257 and 100000 end at
        // position 100255, and with every 64th output kept there are 100255 / 64 + 1 = 1567.
        for (size_t d = 0; d < filter.size(); ++d) {
            const int32_t last_position = filter[d] + signal[d] - 2;
            z_shape.push_back((last_position - outputs.start) / outputs.decimation + 1);
        }
        x = random_values<D>(count_of(x_shape));
        // A stride spreads the signal out, so the array grows by the same factor.
        y = random_values<D>(stride * count_of(y_shape));
        // A signal of 256x256 gets strides 1 and 256; one of 30000 with stride 2 gets just 2.
        for (int32_t next = stride; const int32_t length : signal) {
            y_strides.push_back(next);
            next *= length;
        }
        z.resize(count_of(z_shape));
        vtr_conv_NewTask(&task, VTR_CONV_CONVOLUTION, 0, mode,
                         is_complex<D> ? VTR_CONV_COMPLEX : VTR_CONV_REAL, precision_code<D>, filter.size(),
                         x_shape.data(), y_shape.data(), z_shape.data());
        // The edits come before the first execution. The sums may use a wider type than the data,
        // as double for float.
        vtr_conv_EditTask(task, VTR_CONV_EDIT_INTERNAL_PRECISION, &precision_code<A>);
        // The temporary Shape lives until the end of this call, and applies the same start to each
        // dimension.
        vtr_conv_EditTask(task, VTR_CONV_EDIT_START, Shape(filter.size(), outputs.start).data());
        vtr_conv_EditTask(task, VTR_CONV_EDIT_DECIMATION, Shape(filter.size(), outputs.decimation).data());
    }
    ~Convolution() { vtr_conv_DeleteTask(&task); }

    void by_library() {
        // Only the signal passes strides; the filter and the result are stored dense.
        vtr_conv_Exec(task, x.data(), nullptr, y.data(), y_strides.data(), z.data(), nullptr);
    }

    // All outputs, at ranks 1 and 2.
    void by_plain_loop() {
        const Index nx = x_shape[0], ny = y_shape[0], nz = z_shape[0];
        // At rank 1 both counts are 1 and the loop over l runs once. This needs a signal of stride
        // 1, since the count comes from the size of the array.
        const Index x_rows = x.size() / nx, y_rows = y.size() / ny;
        for (Index l = 0; l < x_rows + y_rows - 1; ++l) {
            for (Index k = 0; k < nz; ++k) {
                D sum = zero<D>;
                // The bounds keep both j and l - j inside their arrays, so the edges need no test
                // in the inner loops.
                for (Index j = std::max<Index>(0, l + 1 - y_rows); j < std::min(x_rows, l + 1); ++j) {
                    // For a filter of 3 and a signal of 16, output 17 runs from i = 2 to 2 and is
                    // x[2] * y[15] alone.
                    for (Index i = std::max<Index>(0, k + 1 - ny); i < std::min(nx, k + 1); ++i) {
                        sum += x[i + j * nx] * y[k - i + (l - j) * ny];
                    }
                }
                z[k + l * nz] = sum;
            }
        }
    }
};

// The signal comes before the filter in the name, the reverse of the parameters. A second letter
// appears only when the sums have another type than the data.
template <Element D, Element A = D>
std::string name_of(const std::string& method, const Shape& filter, const Shape& signal) {
    const std::string precisions = std::same_as<D, A> ? letter<D> : letter<D> + letter<A>;
    return "conv/" + method + "/" + precisions + "/" + text_of(signal) + "/" + text_of(filter);
}

template <Element D, Element A>
void add_large_direct_cases() {
    const std::pair<Shape, Shape> shapes[] = {{{64}, {4096}}, {{256}, {4096}}, {{9, 9}, {256, 256}}};
    for (const auto& shape : shapes) {
        add(name_of<D, A>("direct", shape.first, shape.second), [=](Run& run) {
            Convolution<D, A> c(VTR_CONV_DIRECT, shape.first, shape.second);
            // Over all outputs each filter element meets each signal element once: 64 and 4096
            // give 262144 terms. The peak is that of A, in which the sums are formed.
            run.against(peak<A>(), flops_per_term<A> * c.x.size() * c.y.size(), [&] { c.by_library(); });
        });
    }
}

template <Element T>
void add_small_cases() {
    // Each pair is filter, then signal. The ranks stay at 1 and 2, which the plain loop requires.
    const std::pair<Shape, Shape> shapes[] = {{{3}, {16}},        {{3}, {1000}},      {{7}, {101}},
                                              {{21}, {1000}},     {{33}, {33}},       {{200}, {200}},
                                              {{3, 3}, {8, 8}},   {{3, 3}, {63, 63}}, {{1, 7}, {100, 100}},
                                              {{5, 1}, {500, 3}}, {{3, 3}, {500, 4}}, {{15, 15}, {17, 17}}};
    for (const auto& shape : shapes) {
        for (const int32_t mode : {VTR_CONV_DIRECT, VTR_CONV_AUTOMATIC}) {
            add(name_of<T>(mode == VTR_CONV_DIRECT ? "small/direct" : "small/automatic", shape.first,
                           shape.second),
                [=](Run& run) {
                    Convolution<T> c(mode, shape.first, shape.second);
                    run.against_loop([&] { c.by_plain_loop(); }, [&] { c.by_library(); });
                });
        }
    }
}

// Against making the spec of so many elements, one transform for the filter, and two for each section.
template <Element T>
void add_line_case(int32_t filter, int32_t signal, Index length, Index sections) {
    using namespace fft;
    using Kind = SpecsByLength<RealOf<T>, is_complex<T> ? Data::complex : Data::real>;
    add(name_of<T>("transform", {filter}, {signal}), [=](Run& run) {
        Convolution<T> c(VTR_CONV_TRANSFORM, {filter}, {signal});
        std::vector<T> in = random_values<T>(length), out(length), work(4 * length);
        const auto transforms = [&] {
            // The spec is made and freed within the measured unit, so its cost counts as part of
            // the transforms.
            Spec* spec = nullptr;
            Kind::create(&spec, length, FFT_SCALE_NONE, 0);
            // 243 sections make 1 + 2 * 243 = 487 transforms. All run forward, including those
            // that stand in for the inverse.
            for (Index t = 0; t < 1 + 2 * sections; ++t) {
                if constexpr (is_complex<T>) {
                    Kind::template run_complex<Direction::forward>(in.data(), out.data(), spec, work.data());
                } else {
                    Kind::template run_real<Direction::forward, Layout::permuted>(in.data(), out.data(), spec,
                                                                                  work.data());
                }
            }
            Kind::free(spec);
        };
        run.in_units_of("its transforms", transforms, [&] { c.by_library(); });
    });
}

// Against three transforms of the grid, out of place.
template <RealElement R>
void add_image_case(int32_t filter, int32_t signal, Index side) {
    add(name_of<R>("transform", {filter, filter}, {signal, signal}), [=](Run& run) {
        Convolution<R> c(VTR_CONV_TRANSFORM, {filter, filter}, {signal, signal});
        // The spectrum of real data is conjugate-even, so one dimension keeps side / 2 + 1 values:
        // 271 for side 540, which is the step between its lines.
        const vtr_int lengths[] = {side, side}, spectrum_strides[] = {0, 1, side / 2 + 1};
        vtr_dft_node* node = nullptr;
        pick<R>(vtr_dft_dfti_create_srmd, vtr_dft_dfti_create_drmd)(&node, 2, lengths);
        // Placement, storage and strides must be set before the commit, which prepares the
        // transform from them.
        node->placement = VTR_DFT_OUT_OF_PLACE;
        node->conjugate_even_storage = VTR_DFT_INTERLEAVED;
        node->methods->set_output_strides(node, spectrum_strides);
        node->methods->commit(node);

        // Each line of 271 complex values takes 542 reals, hence side + 2.
        std::vector<R> in = random_values<R>(side * side), out((side + 2) * side);
        const auto transforms = [&] {
            // One transform each for the filter, the signal and the way back.
            for (int t = 0; t < 3; ++t) node->forward_compute(node, in.data(), out.data(), nullptr, nullptr);
        };
        run.in_units_of("its transforms", transforms, [&] { c.by_library(); });
        node->destroy(node);
    });
}

// The automatic mode against the direct one, for all or some of the outputs.
template <Element T>
void add_automatic_case(const Shape& filter, const Shape& signal, Outputs outputs = {}) {
    const std::string decimation = "/every" + std::to_string(outputs.decimation);
    add(name_of<T>("automatic", filter, signal) + decimation, [=](Run& run) {
        // Both tasks get the same outputs, so only the mode differs between the two sides.
        Convolution<T> automatic(VTR_CONV_AUTOMATIC, filter, signal, outputs);
        Convolution<T> direct(VTR_CONV_DIRECT, filter, signal, outputs);
        run.in_units_of("the direct mode", [&] { direct.by_library(); }, [&] { automatic.by_library(); });
    });
}

// The longest filters for which the automatic mode may add directly, against one more element.
template <Element T>
void add_short_filter_case(int32_t filter) {
    add(name_of<T>("automatic", {filter}, {100'000}), [=](Run& run) {
        Convolution<T> shorter(VTR_CONV_AUTOMATIC, {filter}, {100'000});
        Convolution<T> longer(VTR_CONV_AUTOMATIC, {filter + 1}, {100'000});
        // The unit is the time of the longer filter, so a ratio far from one shows a jump at the
        // switch between methods.
        run.in_units_of("one more element", [&] { longer.by_library(); }, [&] { shorter.by_library(); });
    });
}

// So few outputs that the signal is not packed first.
template <Element T>
void add_strided_case() {
    add(name_of<T>("direct", {100}, {30'000}) + "/stride2", [=](Run& run) {
        // The last position is 100 + 30000 - 2 = 30098, so 599 outputs remain.
        const Outputs last{.start = 29'500};
        Convolution<T> strided(VTR_CONV_DIRECT, {100}, {30'000}, last, 2);
        Convolution<T> dense(VTR_CONV_DIRECT, {100}, {30'000}, last);
        run.in_units_of("stride 1", [&] { dense.by_library(); }, [&] { strided.by_library(); });
    });
}

// Results of side 17 against those of side 16, which is a power of two.
template <Element T>
void add_cube_case(int rank) {
    // Parentheses make rank copies of a length. 8 + 10 - 1 is 17 and 8 + 9 - 1 is 16.
    const Shape filter(rank, 8), signal(rank, 10), shorter_signal(rank, 9);
    add(name_of<T>("transform", filter, signal), [=](Run& run) {
        Convolution<T> of_side_17(VTR_CONV_TRANSFORM, filter, signal);
        Convolution<T> of_side_16(VTR_CONV_TRANSFORM, filter, shorter_signal);
        run.in_units_of("side 16", [&] { of_side_16.by_library(); }, [&] { of_side_17.by_library(); });
    });
}

const Suite suite([] {
    for_each_type([]<class T>(T) { add_large_direct_cases<T, T>(); });
    // Here the data are single precision and the sums double.
    add_large_direct_cases<float, double>();
    add_large_direct_cases<Complex<float>, Complex<double>>();
    for_each_type([]<class T>(T) { add_small_cases<T>(); });
    for_each_type([]<class T>(T) {
        // A section of 512 yields 512 - 99 = 413 new outputs, and 100099 outputs need 243 of them.
        // Likewise 4096 yields 3097, for 33 sections, and 2048 holds all 1999 outputs at once. A
        // change of length needs a new count.
        add_line_case<T>(100, 100'000, /*length=*/512, /*sections=*/243);
        add_line_case<T>(1000, 100'000, /*length=*/4096, /*sections=*/33);
        add_line_case<T>(1000, 1000, /*length=*/2048, /*sections=*/1);
    });
    // The full result has side 17 + 512 - 1 = 528, which a grid of 540 holds without wrapping
    // round.
    add_image_case<double>(17, 512, /*side=*/540);
    add_image_case<float>(17, 512, /*side=*/540);
    for_each_type([]<class T>(T) {
        // A single output, at the position where all 100000 elements of both arrays overlap; the
        // next one would lie past the end.
        add_automatic_case<T>({100'000}, {100'000}, {.start = 99'999, .decimation = 100'000});
        add_automatic_case<T>({257}, {100'000}, {.decimation = 64});
        add_automatic_case<T>({3, 3}, {512, 512});
        // Again one output, at position 511 in both dimensions, where the two squares overlap
        // fully.
        add_automatic_case<T>({512, 512}, {512, 512}, {.start = 511, .decimation = 512});
        add_short_filter_case<T>(is_complex<T> ? 16 : 32);
        add_strided_case<T>();
    });
    for (const int rank : {3, 4, 5}) {
        add_cube_case<double>(rank);
        add_cube_case<float>(rank);
    }
});

}  // namespace
}  // namespace vtr::bench
