/*
 * Checks a Fourier transform against a slow reference computed in long double. A Case is first
 * given a complete layout, then random signals and their reference spectra are turned into lists
 * of single reals with their places in memory. The check writes one list into guarded arrays, runs
 * the transform and compares the result with the other list, and it also looks for writes into
 * gaps or into the input. The node under test gets its settings from the same completed Case, so
 * both sides agree on where each number lies.
 */
#include "dft/checker.hpp"

#include <numbers>
#include <numeric>

namespace vtr::test {
namespace {

using Indices = std::vector<Index>;

// No numbers give 1, the start value.
Index product(const Indices& numbers) {
    return std::reduce(numbers.begin(), numbers.end(), Index{1}, std::multiplies{});
}

// body(indices) for all indices below the extents, the first running fastest.
void for_each_index(const Indices& extents, const std::function<void(const Indices&)>& body) {
    // Counts like an odometer: a digit that reaches its extent goes back to 0 and carries into the
    // next. Extents {2, 3} give (0,0), (1,0), (0,1) and so on. An extent of 0 makes the product 0,
    // and body is not called.
    Indices at(extents.size(), 0);
    for (Index left = product(extents); left > 0; --left) {
        body(at);
        for (size_t d = 0; d < at.size() && ++at[d] == extents[d]; ++d) at[d] = 0;
    }
}

// The defining sum. A length with a factor is cut in two (Cooley and Tukey), so that long lines can be
// checked too.
std::vector<Wide> transform_line(const std::vector<Wide>& x, const std::vector<Wide>& roots) {
    const Index n = x.size();
    if (n == 1) return x;
    // Finds the smallest factor, which is a prime. For a prime length it is n itself, the parts
    // have length 1 and the loops below are the plain sum.
    Index factor = 2;
    while (n % factor != 0) ++factor;
    const Index part_length = n / factor;
    // The table of roots belongs to the full line and is shared by all levels. With 12 roots, a
    // part of length 6 uses every second one.
    const Index root_step = roots.size() / n;

    std::vector<Wide> sums(n), part(part_length);
    for (Index first = 0; first < factor; ++first) {
        for (Index j = 0; j < part_length; ++j) part[j] = x[first + j * factor];
        const std::vector<Wide> spectrum = transform_line(part, roots);
        // A part's spectrum repeats with period part_length, hence the remainder. Reducing first *
        // k modulo n before the scaling keeps the index inside the table.
        for (Index k = 0; k < n; ++k) {
            const Wide a = spectrum[k % part_length], w = roots[first * k % n * root_step];
            sums[k] +=
                Wide(a.real() * w.real() - a.imag() * w.imag(), a.real() * w.imag() + a.imag() * w.real());
        }
    }
    return sums;
}

// Forward, in place in a dense array.
void transform_array(std::vector<Wide>& values, const Indices& lengths) {
    Index stride = 1;
    // Transforms one dimension after the other, each working on the output of the one before. The
    // stride is the product of the lengths already done.
    for (const Index n : lengths) {
        std::vector<Wide> roots(n), line(n);
        for (Index k = 0; k < n; ++k) {
            roots[k] = std::polar(1.0L, -2 * std::numbers::pi_v<long double> * k / n);
        }
        for (Index first = 0; first < std::ssize(values); ++first) {
            // Lets through only places whose index along this dimension is 0, where a line begins.
            // For lengths {2, 3} and the second dimension the stride is 2, so lines begin at 0 and
            // 1.
            if (first / stride % n != 0) continue;
            for (Index j = 0; j < n; ++j) line[j] = values[first + j * stride];
            line = transform_line(line, roots);
            for (Index k = 0; k < n; ++k) values[first + k * stride] = line[k];
        }
        stride *= n;
    }
}

// What one real of a packed spectrum of length n holds.
struct PackedReal {
    Index frequency;
    bool is_imaginary;
};

// For n = 4 the CCS form holds Re0, Im0, Re1, Im1, Re2, Im2, the packed form Re0, Re1, Im1, Re2,
// and the permuted form Re0, Re2, Re1, Im1. For odd n the last two are alike.
PackedReal packed_real_at(Form form, Index n, Index place) {
    if (form == Form::real_ccs) return {place / 2, place % 2 == 1};
    if (place == 0) return {0, false};
    if (form == Form::real_packed || n % 2 == 1) return {(place + 1) / 2, place % 2 == 0};
    if (place == 1) return {n / 2, false};
    return {place / 2, place % 2 == 1};
}

long double part_of(Wide value, bool imaginary) { return imaginary ? value.imag() : value.real(); }

// The elements of the spectrum along each dimension.
Indices spectrum_extents(const Case& c) {
    Indices extents = c.lengths;
    // Counted in complex elements: the other frequencies follow by conjugation. Length 8 keeps 5.
    if (c.form == Form::real_interleaved) extents[0] = extents[0] / 2 + 1;
    if (c.form == Form::real_ccs) {
        // Counted in reals, with two for each frequency up to n / 2: lengths 4 and 5 both take 6.
        // A second dimension longer than 1 grows in the same way.
        extents[0] = extents[0] / 2 * 2 + 2;
        if (extents.size() > 1 && extents[1] > 1) extents[1] = extents[1] / 2 * 2 + 2;
    }
    return extents;
}

// The distance serves as the running product, so it ends as the size of one transform. Extents {2,
// 3} give strides 1 and 2 and distance 6.
Side dense_side(const Indices& extents) {
    Side side{.distance = 1};
    for (const Index extent : extents) {
        side.strides.push_back(side.distance);
        side.distance *= extent;
    }
    return side;
}

// Turns places counted in complex elements into places counted in reals.
Side doubled(Side side) {
    side.offset *= 2;
    side.distance *= 2;
    for (Index& stride : side.strides) stride *= 2;
    return side;
}

// Rows of reals that start where the contiguous rows of an interleaved spectrum do.
Side reals_in_rows_of(const Side& spectrum) {
    Side side = doubled(spectrum);
    side.strides[0] = 1;
    return side;
}

Case with_layout(Case c) {
    // The spectrum must be settled first, since the signal may be derived from it. Empty strides
    // mean that no layout was chosen.
    if (c.spectrum.strides.empty()) c.spectrum = dense_side(spectrum_extents(c));
    // Both sides share one layout here, and a signal layout given by the caller is replaced. The
    // spectrum's is the one kept because its extents are at least the lengths of the signal.
    if (c.placement == VTR_DFT_IN_PLACE && c.form != Form::real_interleaved) c.signal = c.spectrum;
    if (c.signal.strides.empty()) {
        c.signal = c.placement == VTR_DFT_IN_PLACE ? reals_in_rows_of(c.spectrum) : dense_side(c.lengths);
    }
    return c;
}

// One real of an operand. Separate parts have their imaginary parts in array 1.
struct Entry {
    int array;
    Index place;
    long double value;
};
using Entries = std::vector<Entry>;

Index place_of(const Side& side, Index transform, const Indices& at) {
    return std::inner_product(at.begin(), at.end(), side.strides.begin(),
                              side.offset + transform * side.distance);
}

// The place counts complex elements. Place 3 becomes reals 6 and 7 of array 0, or real 3 of both
// arrays if the parts are separate.
void add_complex(Entries& entries, Form form, Index place, Wide value) {
    const bool apart = form == Form::separate_parts;
    entries.push_back({0, apart ? place : 2 * place, value.real()});
    entries.push_back({apart ? 1 : 0, apart ? place : 2 * place + 1, value.imag()});
}

void add_packed(Entries& entries, const Case& c, Index place, const Indices& at,
                const std::vector<Wide>& spectrum) {
    const Index n0 = c.lengths[0];
    const Index n1 = at.size() > 1 ? c.lengths[1] : 1;
    const Index row = at.size() > 1 ? at[1] : 0;
    const PackedReal in_row = packed_real_at(c.form, n0, at[0]);
    // True for frequency 0 and, with even n0, for n0 / 2. Along the second dimension these columns
    // are conjugate even themselves.
    const bool is_real_column = 2 * in_row.frequency % n0 == 0;

    // Such a column is packed a second time, down the rows, so the row number selects a frequency
    // and a part instead of being the frequency.
    if (is_real_column && !in_row.is_imaginary && n1 > 1) {
        const PackedReal in_column = packed_real_at(c.form, n1, row);
        entries.push_back(
            {0, place,
             part_of(spectrum[in_row.frequency + n0 * in_column.frequency], in_column.is_imaginary)});
    } else if (row < n1) {
        // The CCS form has places for imaginary parts that vanish, and these must hold zero. Its
        // extra rows beyond n1 get no entry outside the real columns, so the check treats them as
        // gaps.
        const bool is_zero = is_real_column && in_row.is_imaginary;
        entries.push_back(
            {0, place, is_zero ? 0 : part_of(spectrum[in_row.frequency + n0 * row], in_row.is_imaginary)});
    }
}

// Random signals and their spectra, as they lie in memory.
struct Operands {
    Entries signal, spectrum;

    explicit Operands(const Case& c) {
        Random random;
        const Side dense = dense_side(c.lengths);
        for (Index t = 0; t < c.count; ++t) {
            std::vector<Wide> values;
            for_each_index(c.lengths, [&](const Indices& at) {
                // Drawn in single precision, so the signal is exact in either precision. Real
                // forms drop the imaginary part.
                const Complex<float> value = random.value<Complex<float>>();
                values.push_back(is_real(c.form) ? widen(value.re) : widen(value));
                if (is_real(c.form)) {
                    signal.push_back({0, place_of(c.signal, t, at), value.re});
                } else {
                    add_complex(signal, c.form, place_of(c.signal, t, at), values.back());
                }
            });
            // Overwrites the signal with its spectrum, which is why the signal entries are
            // collected before this.
            transform_array(values, c.lengths);
            for_each_index(spectrum_extents(c), [&](const Indices& at) {
                if (is_packed(c.form)) {
                    add_packed(spectrum, c, place_of(c.spectrum, t, at), at, values);
                } else {
                    // The reference holds the full spectrum densely, so its index comes from the
                    // dense side and the target from the layout of the case.
                    add_complex(spectrum, c.form, place_of(c.spectrum, t, at),
                                values[place_of(dense, 0, at)]);
                }
            });
        }
    }
};

Index size_for(const Entries& entries) {
    Index size = 0;
    for (const Entry& entry : entries) size = std::max(size, entry.place + 1);
    return size;
}

template <RealElement R>
testing::AssertionResult check(const Case& c,
                               const std::function<vtr_dft_status(const DataPointers&)>& transform) {
    const Operands operands(c);
    const bool forward = c.way == Way::forward;
    const bool in_place = c.placement == VTR_DFT_IN_PLACE;
    const Entries& input = forward ? operands.signal : operands.spectrum;
    const Entries& expected = forward ? operands.spectrum : operands.signal;

    using Arrays = std::array<GuardedArray<R>, 2>;
    const auto make_arrays = [](Index size) {
        return Arrays{GuardedArray<R>(size, filler<R>()), GuardedArray<R>(size, filler<R>())};
    };
    // In place one array has to hold both the input and the result, whichever reaches further.
    Arrays in = make_arrays(in_place ? std::max(size_for(input), size_for(expected)) : size_for(input));
    Arrays own_out = make_arrays(in_place ? 0 : size_for(expected));
    Arrays& out = in_place ? in : own_out;
    // Places without an entry keep the filler, which is how stray writes are found later.
    for (const Entry& entry : input) in[entry.array].set(entry.place, R(entry.value));
    const Arrays input_before = in;

    DataPointers data{in[0].data(), in_place ? nullptr : out[0].data()};
    if (c.form == Form::separate_parts) {
        // The old data[1], the output, moves to third place. It is read before the assignment
        // changes it.
        data = {in[0].data(), in[1].data(), data[1], in_place ? nullptr : out[1].data()};
    }
    if (const vtr_dft_status status = transform(data)) {
        return testing::AssertionFailure() << "status " << status;
    }

    const long double n = product(c.lengths);
    // A backward transform does not divide by n, so it returns the signal times n. With n = 8 and
    // scale 0.125 the factor is 1.
    const long double factor = (forward ? 1 : n) * c.scale;
    // The allowance follows the typical size of the results, sqrt(n) forward and n backward, and
    // grows with the logarithm of the length. For n = 16 and scale 1 it is 4 * 8 = 32 forward and
    // 16 * 8 = 128 backward.
    const long double roundings = std::abs(c.scale) * (forward ? std::sqrt(n) : n) * (4 + std::log2(n));
    for (const Entry& entry : expected) {
        auto close = is_close<R>(out[entry.array][entry.place], entry.value * factor, roundings);
        if (!close) return close << " at real " << entry.place;
    }
    // This has to come before the fillers are written below, as those change the input array too.
    if (!in_place && in != input_before) return testing::AssertionFailure() << "the input has changed";

    // In place, what is left of the input has no meaning.
    for (const Entry& entry : expected) out[entry.array].set(entry.place, filler<R>());
    for (const Entry& entry : input) in[entry.array].set(entry.place, filler<R>());
    // With all known entries wiped the arrays must equal fresh ones, so any other value left is a
    // write where none belongs.
    if (out != make_arrays(out[0].size())) return testing::AssertionFailure() << "a gap has been written";
    return testing::AssertionSuccess();
}

// Takes the dimensions and the batch in a random order.
Side random_side(Indices extents, Index count, Random& random) {
    // The batch is treated as one more dimension, and its stride becomes the distance at the end.
    extents.push_back(count);
    Indices order(extents.size());
    std::iota(order.begin(), order.end(), 0);
    if (random.between(0, 2) > 0) std::shuffle(order.begin(), order.end(), std::mt19937_64(random.bits()));

    Side side{.offset = random.between(0, 3), .strides = Indices(extents.size())};
    Index step = random.between(0, 3) == 0 ? 2 : 1;
    for (const Index d : order) {
        const bool descends = random.between(0, 4) == 0;
        side.strides[d] = descends ? -step : step;
        // Moves the start to the far end so that the places run down to the old offset. Extent 4
        // with step 2 adds 6 and visits 6, 4, 2, 0.
        if (descends) side.offset += step * (extents[d] - 1);
        // The next step is at least the span of this dimension, so no two elements share a place.
        // The random extra leaves a gap to be checked.
        step = step * extents[d] + random.between(0, 1);
    }
    side.distance = side.strides.back();
    side.strides.pop_back();
    return side;
}

void print(std::ostream& out, const char* name, const Side& side) {
    out << ", " << name << " at " << side.offset << " by " << testing::PrintToString(side.strides) << " and "
        << side.distance;
}

}  // namespace

std::ostream& operator<<(std::ostream& out, const Case& c) {
    out << c.count << " of " << testing::PrintToString(c.lengths) << ", form " << int(c.form)
        << ", precision " << c.precision << ", placement " << c.placement
        << (c.way == Way::forward ? ", forward" : ", backward") << ", scale " << c.scale;
    print(out, "signal", c.signal);
    print(out, "spectrum", c.spectrum);
    return out;
}

std::vector<Case> variants_of(const Case& c) {
    std::vector<Case> variants;
    for (const int32_t precision : both_precisions) {
        for (const int32_t placement : both_placements) {
            for (const Way way : both_ways) {
                // The reference is used up before the next emplace_back, which may move the
                // elements.
                Case& variant = variants.emplace_back(c);
                variant.precision = precision;
                variant.placement = placement;
                variant.way = way;
            }
        }
    }
    return variants;
}

// Form, lengths, count and placement must be set before, since they decide the layout. For the
// other forms in place, with_layout later gives the signal the spectrum's side.
void scatter_layout(Case& c, Random& random) {
    c.spectrum = random_side(spectrum_extents(c), c.count, random);
    c.signal = random_side(c.lengths, c.count, random);
    if (c.placement != VTR_DFT_IN_PLACE || c.form != Form::real_interleaved) return;

    // The commit wants offsets and further strides of 2 to 1, either way round. Only in the first of these
    // layouts are the two sides the same bytes.
    if (c.spectrum.strides[0] == 1) {
        c.signal = reals_in_rows_of(c.spectrum);
    } else if (random.between(0, 1) == 0) {
        c.spectrum = doubled(c.signal);
    } else {
        // Both of these layouts grow from the side drawn for the signal, which has room for n
        // places in a row. The side drawn for the spectrum has only n / 2 + 1, so signal rows
        // built from it could overlap.
        c.spectrum = c.signal;
        c.signal = doubled(c.spectrum);
    }
}

NodeHandle make_node(const Case& c) {
    const bool in_double = c.precision == VTR_DFT_DOUBLE_PRECISION;
    vtr_dft_node* node = nullptr;
    if (c.lengths.size() == 1 && is_real(c.form)) {
        (in_double ? vtr_dft_dfti_create_dr1d : vtr_dft_dfti_create_sr1d)(&node, c.lengths[0]);
    } else if (c.lengths.size() == 1) {
        (in_double ? vtr_dft_dfti_create_dc1d : vtr_dft_dfti_create_sc1d)(&node, c.lengths[0]);
    } else if (is_real(c.form)) {
        (in_double ? vtr_dft_dfti_create_drmd : vtr_dft_dfti_create_srmd)(&node, c.lengths.size(),
                                                                          c.lengths.data());
    } else {
        (in_double ? vtr_dft_dfti_create_dcmd : vtr_dft_dfti_create_scmd)(&node, c.lengths.size(),
                                                                          c.lengths.data());
    }
    // A failed creation is recognised by the node that stayed null, and is passed on as an empty
    // handle.
    if (!node) return nullptr;
    apply_settings(c, node);
    return NodeHandle(node);
}

void apply_settings(const Case& given, vtr_dft_node* node) {
    const Case c = with_layout(given);
    node->placement = c.placement;
    // Only storage that differs from the node's initial settings is written.
    if (c.form == Form::separate_parts) node->complex_storage = VTR_DFT_SEPARATE_PARTS;
    if (c.form == Form::real_interleaved) node->conjugate_even_storage = VTR_DFT_INTERLEAVED;
    if (c.form == Form::real_packed) node->packed_format = VTR_DFT_PACK_FORMAT;
    if (c.form == Form::real_permuted) node->packed_format = VTR_DFT_PERMUTED_FORMAT;

    // The node expects one array with the offset in front: offset 3 and strides {1, 8} become {3,
    // 1, 8}.
    const auto offset_and_strides = [](Side side) {
        side.strides.insert(side.strides.begin(), side.offset);
        return side.strides;
    };
    const bool forward = c.way == Way::forward;
    // Input and output follow the direction, so a node set up here serves the way named in the
    // case.
    const Side& input = forward ? c.signal : c.spectrum;
    const Side& output = forward ? c.spectrum : c.signal;
    node->methods->set_input_strides(node, offset_and_strides(input).data());
    node->methods->set_input_distance(node, input.distance);
    // In the remaining in-place forms both sides have the same layout, and the input settings
    // describe it.
    if (c.placement == VTR_DFT_OUT_OF_PLACE || c.form == Form::real_interleaved) {
        node->methods->set_output_strides(node, offset_and_strides(output).data());
        node->methods->set_output_distance(node, output.distance);
    }
    node->methods->set_transform_count(node, c.count);
    node->methods->set_scale(node, c.scale, forward ? VTR_DFT_FORWARD : VTR_DFT_BACKWARD);
    // Comes last, so that a case can override anything set above.
    if (c.adjust) c.adjust(node);
}

NodeHandle committed_node(const Case& c) {
    NodeHandle node = make_node(c);
    EXPECT_EQ(node->methods->commit(node.get()), VTR_DFT_SUCCESS) << c;
    return node;
}

vtr_dft_status compute(vtr_dft_node* node, Way way, const DataPointers& data) {
    const vtr_dft_compute function = way == Way::forward ? node->forward_compute : node->backward_compute;
    // A node that has no function for this way yields a status instead of a call through null.
    return function ? function(node, data[0], data[1], data[2], data[3]) : VTR_DFT_NO_DESCRIPTOR;
}

testing::AssertionResult computes_right(const Case& given,
                                        const std::function<vtr_dft_status(const DataPointers&)>& transform) {
    // Completes the layout just as apply_settings does, so the arrays match a node made from the
    // same case.
    const Case c = with_layout(given);
    auto result =
        c.precision == VTR_DFT_DOUBLE_PRECISION ? check<double>(c, transform) : check<float>(c, transform);
    return result ? result : result << "\nin " << c;
}

testing::AssertionResult computes_right(const Case& c, vtr_dft_node* node) {
    return computes_right(c, [&](const DataPointers& data) { return compute(node, c.way, data); });
}

// The temporary handle lives until the whole check has returned, so the bare pointer stays valid
// during it.
testing::AssertionResult computes_right(const Case& c) { return computes_right(c, committed_node(c).get()); }

}  // namespace vtr::test
