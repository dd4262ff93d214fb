// The exported drivers.
#include "dft/drivers.hpp"

using namespace vtr;
using namespace vtr::dft;

// The arguments of a driver of one array and of two, and those of a driver of a real plane.
#define IN_PLACE \
    BatchCall { .in = data, .out = data, .output_strides = Strides::input, .count = count, .work = work }
#define IN_TO_OUT \
    BatchCall { .in = in, .out = out, .output_strides = Strides::output, .count = count, .work = work }
#define REAL_PLANE                                                                                        \
    PlaneCall {                                                                                           \
        .in = in, .out = out, .input_strides = {*is0, *is1}, .output_strides = {*os0, *os1}, .work = work \
    }

// r and c are the letters of the real and the complex type. `sides` is rc forward and cr backward, and in
// `plane` the c is doubled.
#define DEFINE_DRIVERS(R, r, c, way, sides, plane)                                          \
    Status vtr_dft_x##c##way(VTR_DFT_DRIVER_PARAMETERS) {                                   \
        return Drivers<R>::complex_batch(node, Direction::way, IN_PLACE);                   \
    }                                                                                       \
    Status vtr_dft_x##c##way##_out(VTR_DFT_DRIVER_OUT_PARAMETERS) {                         \
        return Drivers<R>::complex_batch(node, Direction::way, IN_TO_OUT);                  \
    }                                                                                       \
    Status vtr_dft_x##r##way(VTR_DFT_DRIVER_PARAMETERS) {                                   \
        return Drivers<R>::real_batch(node, Direction::way, Elements::reals, IN_PLACE);     \
    }                                                                                       \
    Status vtr_dft_x##r##way##_out(VTR_DFT_DRIVER_OUT_PARAMETERS) {                         \
        return Drivers<R>::real_batch(node, Direction::way, Elements::reals, IN_TO_OUT);    \
    }                                                                                       \
    Status vtr_dft_x##sides##way(VTR_DFT_DRIVER_OUT_PARAMETERS) {                           \
        return Drivers<R>::real_batch(node, Direction::way, Elements::complex, IN_TO_OUT);  \
    }                                                                                       \
    Status vtr_dft_x##sides##way##_out(VTR_DFT_DRIVER_OUT_PARAMETERS) {                     \
        return Drivers<R>::real_batch(node, Direction::way, Elements::complex, IN_TO_OUT);  \
    }                                                                                       \
    Status vtr_dft_x##sides##dft2d(VTR_DFT_REAL_PLANE_PARAMETERS) {                         \
        return Drivers<R>::real_plane(node, Direction::way, Elements::reals, REAL_PLANE);   \
    }                                                                                       \
    Status vtr_dft_x##plane##dft2d(VTR_DFT_REAL_PLANE_PARAMETERS) {                         \
        return Drivers<R>::real_plane(node, Direction::way, Elements::complex, REAL_PLANE); \
    }
DEFINE_DRIVERS(float, s, c, forward, sc, scc)
DEFINE_DRIVERS(float, s, c, backward, cs, ccs)
DEFINE_DRIVERS(double, d, z, forward, dz, dzz)
DEFINE_DRIVERS(double, d, z, backward, zd, zzd)

#define DEFINE(r, R, c, C)                                                                \
    Status vtr_dft_x##c##dft2d(VTR_DFT_PLANE_PARAMETERS) {                                \
        const PlaneCall plane{.in = data,                                                 \
                              .out = data,                                                \
                              .input_strides = {*s0, *s1},                                \
                              .output_strides = {*s0, *s1},                               \
                              .work = work};                                              \
        return Drivers<R>::complex_plane(node, {.rows = line0, .columns = line1}, plane); \
    }
VTR_FOR_PRECISION_PAIRS(DEFINE)
