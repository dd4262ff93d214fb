// The slice workers: one pass over one thread's share, with the line compute that the caller passes.
#include "dft/drivers.hpp"

using namespace vtr;
using namespace vtr::dft;

namespace {

// What a row is before and after its line compute.
enum class Rows { complex, to_packed, to_interleaved, to_reals };

// The arguments that every worker of lines has.
struct SliceCall {
    Index count;
    // Handed on to Passes and not called in this file.
    LineCompute line;
    // Gives Passes its plan and the row workers their lengths. Workers that receive no Side take
    // their strides from it too.
    const Node* node;
    void* work;
};

// A plane of the caller's, before it is known what its strides count.
struct Side {
    // Const even when the side is an output, because one type serves both; the results are written
    // through the Plane made from it.
    const void* data;
    // The in-place row workers put the caller's stride in stride_0 and its distance in stride_1.
    // The unit is one element, real or complex, as the Elements given to plane_of says.
    Index stride_0, stride_1;
};

// Translates the argument lists of the exported workers into calls of Passes. There is no state
// here: each call builds its own Passes from the node and the work area it was given, so nothing
// carries over from one slice to the next.
template <RealElement R>
struct SliceWorkers {
    static Plane<R> plane_of(Elements elements, const Side& side) {
        return Plane<R>::at(side.data, elements, side.stride_0, side.stride_1);
    }

    // Settles two things for each side of a row: what its strides count, and how many reals the
    // row holds. These are separate, since a complex row has strides in complex numbers but a size
    // in reals. For n = 8 a complex row holds 16 reals on both sides.
    static Status rows(Rows kind, const Side& in, const Side& out, const SliceCall& call) {
        const Index n = call.node->first_length;
        const auto run = [&](Elements input, Index input_reals, Elements output, Index output_reals) {
            return Passes<R>(call.node, call.work)
                .rows(plane_of(input, in), plane_of(output, out), {input_reals, output_reals}, call.count,
                      call.line, call.node);
        };
        switch (kind) {
        case Rows::complex: return run(Elements::complex, 2 * n, Elements::complex, 2 * n);
        case Rows::to_packed:
            // The size of the spectrum comes from the node, not from n alone, as it depends on how
            // the node stores it. Both sides are reals, which lets this kind run in place with one
            // pair of strides.
            return run(Elements::reals, n, Elements::reals, stored_spectrum(call.node).size());
        // The spectrum of n reals is conjugate symmetric, so n / 2 + 1 complex numbers describe
        // it. For n = 8 that is 5 numbers or 10 reals, for n = 7 it is 4 numbers or 8 reals.
        case Rows::to_interleaved: return run(Elements::reals, n, Elements::complex, 2 * (n / 2 + 1));
        // The spectrum is addressed as reals here even for the workers whose letters end in ccr,
        // so their strides have to count reals as well.
        case Rows::to_reals:
            return run(Elements::reals, backward_line_spectrum(call.node).size(), Elements::reals, n);
        }
        // Reached only by a value that is none of the four enumerators.
        return VTR_DFT_INTERNAL_ERROR;
    }

    // Input and output share one pair of strides, so the kind must have the same Elements on both
    // sides. That rules out to_interleaved, whose strides would count reals on one side and
    // complex numbers on the other. Each row also needs room for the longer of its two forms.
    static Status rows_in_place(Rows kind, const Side& data, const SliceCall& call) {
        return rows(kind, data, data, call);
    }

    // One pass of complex columns serves both layouts; elements only decides how the plane is
    // addressed. The plane is source and target at once.
    static Status columns_in_place(Elements elements, const Side& data, const SliceCall& call) {
        const Plane<R> plane = plane_of(elements, data);
        return Passes<R>(call.node, call.work).complex_columns(plane, plane, {0, 0}, call.count, call.line);
    }

    // The first half of a backward transform out of place: the columns go from the caller's
    // spectrum straight into the output. The output is addressed as reals, the form in which rows
    // of kind to_reals expect their input. The strides are the node's own, input for the source
    // and output for the target.
    static Status columns_into_real_rows(Elements spectrum, const void* in, void* out,
                                         const SliceCall& call) {
        const Plane<R> from = Array<R>::at(in, spectrum, Strides::input, call.node).first_plane();
        const Plane<R> to = Array<R>::at(out, Elements::reals, Strides::output, call.node).first_plane();
        return Passes<R>(call.node, call.work).complex_columns(from, to, {0, 0}, call.count, call.line);
    }

    static Array<R> complex_array(const void* data, Strides strides, const Node* head) {
        return Array<R>::at(data, Elements::complex, strides, head);
    }
    // Stands at the real end of a transform: the input of the forward plane worker and the output
    // of the backward one.
    static Array<R> real_array(const void* data, Strides strides, const Node* head) {
        return Array<R>::at(data, Elements::reals, strides, head);
    }

    // The Passes object that walks the planes also transforms each of them, so one work area
    // serves the whole share. In and out may be the same array, as in the in-place worker. The
    // plan is taken from in.head.
    static Status complex_planes(const Array<R>& in, const Array<R>& out, Index share, PlaneLines lines,
                                 void* work) {
        Passes<R> passes(in.head, work);
        return passes.for_each_plane(in, out, share, [&](Plane<R> from, Plane<R> to) {
            return passes.complex_plane(from, to, lines);
        });
    }

    // Two nodes are at play: call.node sets up the Passes, while record goes with k to the pass
    // itself. In the backward case the target has dense strides, and the plane worker that makes
    // the reals reads its input with those same dense strides. The two must therefore agree on
    // that layout.
    static Status dimension(const Array<R>& in, const Array<R>& out, Index k, const Node* record,
                            const SliceCall& call) {
        return Passes<R>(call.node, call.work).dimension(k, record, call.line, in, out, call.count);
    }

    // Also serves transforms out of place, whose workers name the output strides: there the data
    // already lies in the output array, and this dimension is done on the spot.
    static Status dimension_in_place(void* data, Strides strides, Index k, const Node* record,
                                     const SliceCall& call) {
        const Array<R> array = complex_array(data, strides, call.node);
        return dimension(array, array, k, record, call);
    }
};

}  // namespace

// The row and column workers report through *status, unlike the dimension and plane workers, which
// return their Status. The letters are pasted into the name, so cr gives vtr_dft_cr2_c_dft.
#define DEFINE_ROWS(R, letters, kind)                                                    \
    void vtr_dft_##letters##2_c_dft(VTR_DFT_ROWS_PARAMETERS) {                           \
        *status = SliceWorkers<R>::rows_in_place(Rows::kind, {data, *stride, *distance}, \
                                                 {*count, line, node, work});            \
    }
// Each side has its own strides, which may count different things. For to_interleaved, is0 and is1
// count reals but os0 and os1 complex numbers, so an os1 of 5 moves by 10 reals.
#define DEFINE_ROWS_OUT(R, letters, kind)                                                \
    void vtr_dft_##letters##2_c_out_dft(VTR_DFT_ROWS_OUT_PARAMETERS) {                   \
        *status = SliceWorkers<R>::rows(Rows::kind, {in, *is0, *is1}, {out, *os0, *os1}, \
                                        {*count, line, node, work});                     \
    }
// The letter in the middle of the name is easily misread: the _r_ workers do columns, and the _c_
// workers above do rows.
#define DEFINE_COLUMNS(R, letters, elements)                                              \
    void vtr_dft_##letters##2_r_dft(VTR_DFT_COLUMNS_PARAMETERS) {                         \
        *status = SliceWorkers<R>::columns_in_place(Elements::elements, {data, *s0, *s1}, \
                                                    {*count, line, node, work});          \
    }
#define DEFINE_COLUMNS_OUT(R, letters, elements)                                       \
    void vtr_dft_##letters##2_r_out_dft(VTR_DFT_COLUMNS_OUT_PARAMETERS) {              \
        *status = SliceWorkers<R>::columns_into_real_rows(Elements::elements, in, out, \
                                                          {*count, line, node, work}); \
    }
// The strides argument names the set that fits the array in data: input for a transform in place,
// output once the data has moved to the output array.
#define DEFINE_DIMENSION(R, name, strides)                                             \
    Status vtr_dft_##name(VTR_DFT_DIMENSION_PARAMETERS) {                              \
        return SliceWorkers<R>::dimension_in_place(data, Strides::strides, *k, record, \
                                                   {*count, line, node, work});        \
    }

// clang-format off
#define DEFINE_FOR_LINES(r, R, c, C)                        \
    DEFINE_ROWS(R, c, complex)                              \
    DEFINE_ROWS(R, r##c, to_packed)                         \
    DEFINE_ROWS(R, c##r, to_reals)                          \
    DEFINE_ROWS(R, c##c##r, to_reals)                       \
    DEFINE_ROWS_OUT(R, c, complex)                          \
    DEFINE_ROWS_OUT(R, r##r##c, to_interleaved)             \
    DEFINE_COLUMNS(R, c, complex)                           \
    DEFINE_COLUMNS(R, r##c, reals)                          \
    DEFINE_COLUMNS(R, c##r, reals)                          \
    DEFINE_COLUMNS_OUT(R, c##r, reals)                      \
    DEFINE_COLUMNS_OUT(R, c##c##r, complex)                 \
    DEFINE_DIMENSION(R, c##1_nd_par, input)                 \
    DEFINE_DIMENSION(R, c##1_nd_out_par, output)            \
    DEFINE_DIMENSION(R, r##r##c##1_nd_out_par, output)
// clang-format on
VTR_FOR_PRECISION_PAIRS(DEFINE_FOR_LINES)

#define DEFINE(r, R, c, C)                                                                                  \
    Status vtr_dft_##c##2_nd_par(VTR_DFT_PLANES_PARAMETERS) {                                               \
        const Array<R> array = SliceWorkers<R>::complex_array(data, Strides::input, node);                  \
        return SliceWorkers<R>::complex_planes(array, array, *count, {line0, line1}, work);                 \
    }                                                                                                       \
    Status vtr_dft_##c##2_nd_out_par(VTR_DFT_PLANES_OUT_PARAMETERS) {                                       \
        const Array<R> from = SliceWorkers<R>::complex_array(in, Strides::input, node);                     \
        const Array<R> to = SliceWorkers<R>::complex_array(out, Strides::output, node);                     \
        return SliceWorkers<R>::complex_planes(from, to, *count, {line0, line1}, work);                     \
    }                                                                                                       \
    Status vtr_dft_##r##r##c##2_nd_out_par(const void* in, void* out, const Index* count, LineCompute,      \
                                           LineCompute, const Node* node, void* work) {                     \
        const Array<R> from = SliceWorkers<R>::real_array(in, Strides::input, node);                        \
        const Array<R> to = SliceWorkers<R>::complex_array(out, Strides::output, node);                     \
        return Drivers<R>::real_planes(Direction::forward, from, to, *count, work);                         \
    }                                                                                                       \
    Status vtr_dft_##c##c##r##1_nd_out_par(VTR_DFT_DIMENSION_BACK_PARAMETERS) {                             \
        const Array<R> from = SliceWorkers<R>::complex_array(in, Strides::input, node);                     \
        const Array<R> to = SliceWorkers<R>::complex_array(out, Strides::dense, node);                      \
        return SliceWorkers<R>::dimension(from, to, *k, record, {*count, line, node, work});                \
    }                                                                                                       \
    Status vtr_dft_##c##c##r##2_nd_out_par(const void* in, void* out, const Index* count, const Node* node, \
                                           const Node*, void* work) {                                       \
        const Array<R> from = SliceWorkers<R>::complex_array(in, Strides::dense, node);                     \
        const Array<R> to = SliceWorkers<R>::real_array(out, Strides::output, node);                        \
        return Drivers<R>::real_planes(Direction::backward, from, to, *count, work);                        \
    }
VTR_FOR_PRECISION_PAIRS(DEFINE)
