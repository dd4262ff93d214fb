// Transforms through a descriptor, on one thread. One of N complex values counts as 5 N log2(N) operations,
// one of reals as half of that. Unless a name says otherwise it is forward and out of place, and the spectrum
// of reals is interleaved.
#include <vtr/dft.h>

#include <numbers>
#include <numeric>

#include "support/bench.hpp"

namespace vtr::bench {
namespace {

// Registers timed cases, made from tables of shapes for each element type. A Shape holds lengths,
// batch count and variant; Side turns it into strides and a distance for the signal or the
// spectrum; Transform hands both to a node, commits it and owns the arrays that its calls work on.
// Large shapes are measured against the peak, small complex ones against PlainSums, which gets its
// result from the definition. The enumerators index the suffixes in Shape::name, so both lists
// must keep the same order.
enum class Variant {
    plain,
    interleaved_batch,
    first_of_512,  // an interleaved batch that is the start of a larger one
    every_second,
    every_512th,
    last_index_fastest,
    two_index_orders,  // from the fastest, 0 2 1 in the signal and 1 0 2 in the spectrum
    in_place,
    backward,
    packed,
    separate_parts
};

enum class Array { signal, spectrum };

// The first length belongs to index 0, the one that is halved in the spectrum of reals. Thus
// 3x1000 has spectrum rows of 2 values and 1000x3 has rows of 501.
struct Shape {
    std::vector<Index> lengths;
    Index count = 1;
    Variant variant = Variant::plain;

    Index size() const {
        Index product = 1;
        for (const Index length : lengths) product *= length;
        return product;
    }

    // Such a batch has its transforms side by side, at distance 1, so the step within a line must
    // be at least the count.
    bool has_neighbouring_lines() const {
        return variant == Variant::interleaved_batch || variant == Variant::first_of_512;
    }

    // The step between neighbours along the fastest index, in elements. An interleaved batch of
    // 256 steps by 256, which leaves no gaps; first_of_512 steps by 512 however small its count,
    // which leaves gaps.
    Index first_stride() const {
        switch (variant) {
        case Variant::interleaved_batch: return count;
        case Variant::every_second: return 2;
        case Variant::first_of_512:
        case Variant::every_512th: return 512;
        default: return 1;
        }
    }

    // Gives the positions in lengths, ordered from the smallest stride to the largest. The two
    // fixed orders name three positions, so two_index_orders needs a shape of exactly three
    // lengths.
    std::vector<size_t> indices_from_fastest(Array array) const {
        if (variant == Variant::two_index_orders) {
            if (array == Array::signal) return {0, 2, 1};
            return {1, 0, 2};
        }
        std::vector<size_t> indices(lengths.size());
        std::iota(indices.begin(), indices.end(), 0);
        if (variant == Variant::last_index_fastest) std::ranges::reverse(indices);
        return indices;
    }

    std::string name() const {
        constexpr const char* suffixes[] = {"",
                                            "/interleaved",
                                            "/first_of_512",
                                            "/every_second",
                                            "/every_512th",
                                            "/last_index_fastest",
                                            "/two_index_orders",
                                            "/in_place",
                                            "/backward",
                                            "/packed",
                                            "/separate_parts"};
        // The count leads the name of a batch: 256 interleaved transforms of 64 become
        // 256_of_64/interleaved, while a single 64 by 64 becomes 64x64.
        std::string text = count > 1 ? std::to_string(count) + "_of_" : "";
        for (size_t d = 0; d < lengths.size(); ++d) text += (d > 0 ? "x" : "") + std::to_string(lengths[d]);
        return text + suffixes[int(variant)];
    }
};

// One side of a transform: its offset and strides, and the distance of a batch.
struct Side {
    std::vector<Index> offset_and_strides;
    Index distance;

    // Strides grow by the room that each index takes, from the fastest on. The spectrum of 256x256
    // reals has a row length of 129, which gives the strides 1 and 129 and a distance of 129 * 256
    // = 33024.
    Side(const Shape& shape, Array array, Index row_length) {
        // Entry 0 is the offset and stays at the zero that resize puts there; the stride of index
        // d goes to entry d + 1.
        offset_and_strides.resize(shape.lengths.size() + 1);
        Index stride = shape.first_stride();
        for (const size_t d : shape.indices_from_fastest(array)) {
            offset_and_strides[d + 1] = stride;
            // Index 0 takes the row length, not its own length, wherever it stands in the order,
            // because rows may be halved or padded.
            stride *= d == 0 ? row_length : shape.lengths[d];
        }
        // After the loop the stride is the extent of a whole transform, so the next one of an
        // ordinary batch starts right behind it. For 16 transforms of 32 at stride 512 that is
        // 16384.
        distance = shape.has_neighbouring_lines() ? 1 : stride;
    }
};

template <Element T>
vtr_dft_node* create(const std::vector<Index>& lengths) {
    // The entries must stand in the order in which precision_index counts the element types. The
    // list for several lengths below follows the same order.
    constexpr std::array of_one_length{vtr_dft_dfti_create_sr1d, vtr_dft_dfti_create_dr1d,
                                       vtr_dft_dfti_create_sc1d, vtr_dft_dfti_create_dc1d};
    constexpr std::array of_several{vtr_dft_dfti_create_srmd, vtr_dft_dfti_create_drmd,
                                    vtr_dft_dfti_create_scmd, vtr_dft_dfti_create_dcmd};
    vtr_dft_node* node = nullptr;
    if (lengths.size() == 1) {
        of_one_length[precision_index<T>](&node, lengths[0]);
    } else {
        of_several[precision_index<T>](&node, lengths.size(), lengths.data());
    }
    return node;
}

// A committed node with arrays for it.
template <Element T>
class Transform {
public:
    explicit Transform(const Shape& shape)
        : node_(create<T>(shape.lengths)), is_backward_(shape.variant == Variant::backward) {
        const Index n = shape.lengths[0];
        // The spectrum of n reals repeats itself in conjugates, so n / 2 + 1 complex values hold
        // it. The packed form fits into n reals and keeps the full row length.
        const bool has_half_spectrum = !is_complex<T> && shape.variant != Variant::packed;
        const bool in_place = shape.variant == Variant::in_place;
        // In place, a row of reals must have room for its own spectrum: 256 reals are padded to
        // 258, the size of 129 complex values. Signal strides count reals here, spectrum strides
        // count complex values.
        const Side signal(shape, Array::signal, has_half_spectrum && in_place ? 2 * (n / 2 + 1) : n);
        const Side spectrum(shape, Array::spectrum, has_half_spectrum ? n / 2 + 1 : n);
        // A backward transform reads the spectrum and writes the signal, so the two sides change
        // roles.
        const Side& input = is_backward_ ? spectrum : signal;
        const Side& output = is_backward_ ? signal : spectrum;

        node_->placement = in_place ? VTR_DFT_IN_PLACE : VTR_DFT_OUT_OF_PLACE;
        if (has_half_spectrum) node_->conjugate_even_storage = VTR_DFT_INTERLEAVED;
        if (shape.variant == Variant::packed) node_->packed_format = VTR_DFT_PACK_FORMAT;
        if (shape.variant == Variant::separate_parts) node_->complex_storage = VTR_DFT_SEPARATE_PARTS;
        // Everything that describes the layout is set before the commit, since the commit prepares
        // the computation from these settings.
        const vtr_dft_methods& methods = *node_->methods;
        methods.set_input_strides(node_, input.offset_and_strides.data());
        methods.set_output_strides(node_, output.offset_and_strides.data());
        methods.set_input_distance(node_, input.distance);
        methods.set_output_distance(node_, output.distance);
        methods.set_transform_count(node_, shape.count);
        // A node that failed to commit has nothing to measure, so the program ends here and no
        // wrong figure is reported.
        if (methods.commit(node_) != VTR_DFT_SUCCESS) std::abort();

        // Zeros neither grow nor vanish when they are transformed in place again and again.
        const Index elements_apart = shape.variant == Variant::interleaved_batch ? 1 : shape.first_stride();
        // Room for the larger side, in reals. For 256x256 reals it is 65536 / 256 * 258 = 66048,
        // just the 256 rows of 129 complex values. The division is exact because n is a factor of
        // the size. An interleaved batch counts as 1 apart, as its stride is the count, which is a
        // factor already.
        const Index reals = elements_apart * shape.count * shape.size() / n * (is_complex<T> ? 2 * n : n + 2);
        for (int i = 0; i < node_->data_pointer_count; ++i) {
            arrays_[i] = in_place ? std::vector<RealOf<T>>(reals) : random_values<RealOf<T>>(reals);
        }
    }
    ~Transform() { node_->destroy(node_); }
    // The destructor destroys the node, so a copy would destroy it a second time.
    Transform(const Transform&) = delete;

    void operator()() {
        // All four pointers are passed whatever the layout; the constructor filled as many arrays
        // as the node asks for, and the others are empty.
        const vtr_dft_compute compute = is_backward_ ? node_->backward_compute : node_->forward_compute;
        compute(node_, arrays_[0].data(), arrays_[1].data(), arrays_[2].data(), arrays_[3].data());
    }

private:
    vtr_dft_node* node_;
    bool is_backward_;
    std::vector<RealOf<T>> arrays_[4];
};

template <Element T>
void add_against_peak(const Shape& shape) {
    // The shape is captured by value, because the case runs after this call, when a shape written
    // in the argument list is gone.
    add("dft/" + letter<T> + "/" + shape.name(), [=](Run& run) {
        Transform<T> transform(shape);
        // The logarithm of the whole size is the sum over all dimensions: 256x256 complex values
        // give 5 * 65536 * 16 = 5242880. The factor makes the product a double from the start.
        const double operations =
            (is_complex<T> ? 5 : 2.5) * shape.count * shape.size() * std::log2(shape.size());
        run.against(peak<T>(), operations, std::ref(transform));
    });
}

// What a user would write for a few values: the defining sum along each dimension, with a table of roots.
template <RealElement R>
class PlainSums {
public:
    // Both buffers hold the whole batch. They start as zeros and remain so, however often a result
    // becomes the next input.
    explicit PlainSums(const Shape& shape) : shape_(shape), from_(shape.size() * shape.count), to_(from_) {
        for (const Index n : shape.lengths) {
            std::vector<Complex<R>>& roots = roots_.emplace_back();
            for (Index k = 0; k < n; ++k) {
                // Angles are taken in double and rounded to R at the end. The minus sign on the
                // sine makes the transform a forward one.
                const double angle = 2 * std::numbers::pi * k / n;
                roots.push_back({R(std::cos(angle)), R(-std::sin(angle))});
            }
        }
    }

    // Each pass transforms one dimension, whose lines start at the first stride values of every
    // block. For 100 of 4x4, the second pass has stride 4 and blocks of 16. Blocks run on through
    // the whole buffer, so the batch needs no loop of its own.
    void operator()() {
        Index stride = 1;
        for (const std::vector<Complex<R>>& roots : roots_) {
            const Index n = roots.size();
            for (Index block = 0; block < std::ssize(from_); block += n * stride) {
                for (Index first = block; first < block + stride; ++first) sum_line(roots, first, stride);
            }
            // The output of this dimension is the input of the next; after the last one the result
            // is in from_.
            std::swap(from_, to_);
            stride *= n;
        }
    }

private:
    // Each output needs all n inputs of the line, so the sums go to the other buffer.
    void sum_line(const std::vector<Complex<R>>& roots, Index first, Index stride) {
        const Index n = roots.size();
        for (Index k = 0; k < n; ++k) {
            Complex<R> sum{};
            for (Index j = 0, angle = 0; j < n; ++j) {
                sum += from_[first + j * stride] * roots[angle];
                // Keeps angle at j * k modulo n without a division. Both terms are below n, so one
                // subtraction is enough: n = 5 and k = 3 give 0, 3, 1, 4, 2.
                angle += angle + k < n ? k : k - n;
            }
            to_[first + k * stride] = sum;
        }
    }

    Shape shape_;
    std::vector<std::vector<Complex<R>>> roots_;
    std::vector<Complex<R>> from_, to_;
};

template <ComplexElement C>
void add_against_loop(const Shape& shape) {
    add("dft/small/" + letter<C> + "/" + shape.name(), [=](Run& run) {
        Transform<C> transform(shape);
        PlainSums<RealOf<C>> loop(shape);
        run.against_loop(std::ref(loop), std::ref(transform));
    });
}

const Shape large_shapes[] = {
    {{64}},
    {{1024}},
    {{4096}},
    {{8}, 1000},
    {{8}, 1000, Variant::every_second},
    {{16}, 512},
    {{64}, 256},
    {{64}, 256, Variant::interleaved_batch},
    {{2048}, 3, Variant::first_of_512},
    {{32}, 16, Variant::every_512th},
    {{180'000}, 16, Variant::interleaved_batch},
    {{64, 64}},
    {{256, 256}},
    {{1000, 1000}},
    {{1024, 1024}},
    {{2048, 2048}},
    {{32, 32, 32}},
    {{64, 64, 64}},
    {{128, 128, 128}},
    {{128, 128, 128}, 1, Variant::last_index_fastest},
    {{32, 32, 128}, 1, Variant::two_index_orders},
    {{16, 180'000}},
    {{256, 256}, 1, Variant::every_second},
    {{512, 512}, 1, Variant::every_second},
    {{256, 256}, 1, Variant::in_place},
    {{256, 256}, 1, Variant::backward},
    {{8, 8, 8}},
    {{16, 16}},
    {{16, 16, 16}},
    {{3, 1000}},
    {{1000, 3}},
    {{45, 77}},
};
// PlainSums looks at lengths and count alone, so these shapes must keep the plain variant for both
// sides to do the same work.
const Shape small_shapes[] = {{{2}},    {{3}},    {{7}},         {{2}, 100},  {{5}, 3},
                              {{2, 2}}, {{3, 5}}, {{4, 4}, 100}, {{2, 2, 2}}, {{2, 3, 2, 3}}};

const Suite suite([] {
    for_each_type([]<Element T>(T) {
        for (const Shape& shape : large_shapes) add_against_peak<T>(shape);
        // This variant depends on the element type, so the shape cannot stand in the table:
        // separate parts go with complex values, the packed format with reals.
        add_against_peak<T>({{256, 256}, 1, is_complex<T> ? Variant::separate_parts : Variant::packed});
        // In double precision its work area is too large for the memory service to keep.
        if constexpr (!is_complex<T>) add_against_peak<T>({{192, 192, 192}, 1, Variant::backward});
        // The loop is written for complex elements, and its constraint would reject a real type at
        // compile time.
        if constexpr (is_complex<T>) {
            for (const Shape& shape : small_shapes) add_against_loop<T>(shape);
        }
    });
});

}  // namespace
}  // namespace vtr::bench
