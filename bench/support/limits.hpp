// Loops that run as fast as the machine allows within SSE3. Benchmarks are measured against them.
#pragma once

#include <functional>

#include "common/complex.hpp"

namespace vtr::bench {

// Does something so many times.
using Repeated = std::function<void(Index times)>;

struct Limit {
    const char* name;  // "peak"
    const char* unit;  // "flop"
    double work;       // units that the loop does each time
    Repeated loop;
};

// Independent 128-bit multiplies and adds, one add for each multiply.
Limit multiply_add_peak(int lanes);
template <Element T>
Limit peak() {
    return multiply_add_peak(16 / sizeof(RealOf<T>));
}

// A plain loop that reads so many bytes again and again.
Limit read_bandwidth(Index bytes);

// A plain loop that adds one half of so many bytes into the other. Its work is the footprint too.
Limit update_bandwidth(Index bytes);

// A plain loop that copies so many bytes into another array, by 16-byte loads and stores. Its work is the
// bytes copied.
Limit copy_bandwidth(Index bytes);

}  // namespace vtr::bench
