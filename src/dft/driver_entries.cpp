// The exported drivers.
#include "dft/drivers.hpp"

using namespace vtr;
using namespace vtr::dft;

namespace {

BatchCall in_to_out(const void* in, void* out, Index count, void* work) {
    return {.in = in, .out = out, .output_strides = Strides::output, .count = count, .work = work};
}

BatchCall in_place(void* data, Index count, void* work) {
    return {.in = data, .out = data, .output_strides = Strides::input, .count = count, .work = work};
}

}  // namespace

// r and c are the letters of the real and the complex type. `sides` is rc forward and cr backward, and in
// `plane` the c is doubled.
#define DEFINE_DRIVERS(R, r, c, way, sides, plane)                                                         \
    Status vtr_dft_x##c##way(VTR_DFT_DRIVER_PARAMETERS) {                                                  \
        return Drivers<R>::complex_batch(node, Direction::way, in_place(data, count, work));               \
    }                                                                                                      \
    Status vtr_dft_x##c##way##_out(VTR_DFT_DRIVER_OUT_PARAMETERS) {                                        \
        return Drivers<R>::complex_batch(node, Direction::way, in_to_out(in, out, count, work));           \
    }                                                                                                      \
    Status vtr_dft_x##r##way(VTR_DFT_DRIVER_PARAMETERS) {                                                  \
        return Drivers<R>::real_batch(node, Direction::way, Elements::reals, in_place(data, count, work)); \
    }                                                                                                      \
    Status vtr_dft_x##r##way##_out(VTR_DFT_DRIVER_OUT_PARAMETERS) {                                        \
        return Drivers<R>::real_batch(node, Direction::way, Elements::reals,                               \
                                      in_to_out(in, out, count, work));                                    \
    }                                                                                                      \
    Status vtr_dft_x##sides##way(VTR_DFT_DRIVER_OUT_PARAMETERS) {                                          \
        return Drivers<R>::real_batch(node, Direction::way, Elements::complex,                             \
                                      in_to_out(in, out, count, work));                                    \
    }                                                                                                      \
    Status vtr_dft_x##sides##way##_out(VTR_DFT_DRIVER_OUT_PARAMETERS) {                                    \
        return Drivers<R>::real_batch(node, Direction::way, Elements::complex,                             \
                                      in_to_out(in, out, count, work));                                    \
    }                                                                                                      \
    Status vtr_dft_x##sides##dft2d(VTR_DFT_REAL_PLANE_PARAMETERS) {                                        \
        const PlaneCall call{in, out, {*is0, *is1}, {*os0, *os1}, work};                                   \
        return Drivers<R>::real_plane(node, Direction::way, Elements::reals, call);                        \
    }                                                                                                      \
    Status vtr_dft_x##plane##dft2d(VTR_DFT_REAL_PLANE_PARAMETERS) {                                        \
        const PlaneCall call{in, out, {*is0, *is1}, {*os0, *os1}, work};                                   \
        return Drivers<R>::real_plane(node, Direction::way, Elements::complex, call);                      \
    }
DEFINE_DRIVERS(float, s, c, forward, sc, scc)
DEFINE_DRIVERS(float, s, c, backward, cs, ccs)
DEFINE_DRIVERS(double, d, z, forward, dz, dzz)
DEFINE_DRIVERS(double, d, z, backward, zd, zzd)

#define DEFINE(r, R, c, C)                                                                \
    Status vtr_dft_x##c##dft2d(VTR_DFT_PLANE_PARAMETERS) {                                \
        const PlaneCall plane{data, data, {*s0, *s1}, {*s0, *s1}, work};                  \
        return Drivers<R>::complex_plane(node, {.rows = line0, .columns = line1}, plane); \
    }
VTR_FOR_PRECISION_PAIRS(DEFINE)
