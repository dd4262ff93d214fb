// A transform of n complex values counts as 5 n log2(n) operations, one of reals as half of that.
#include "fft/fft.hpp"
#include "support/bench.hpp"

namespace vtr::bench {
namespace {

using namespace fft;

template <RealElement R, Data D>
void add_case(const std::string& name, Index n, auto call) {
    add("fft/" + letter<R> + "/" + name + "/" + std::to_string(n), [=](Run& run) {
        using Kind = Specs<R, D, false>;
        Spec* spec = nullptr;
        Index bytes = 0;
        Kind::create(&spec, n, FFT_SCALE_NONE, 0);
        Kind::get_buffer_size(spec, &bytes);
        auto x = random_values<Complex<R>>(n + 1), y = x;
        std::vector<char> work(bytes);
        run.against(peak<R>(), (D == Data::real ? 2.5 : 5) * n * std::log2(n),
                    [&] { call(Kind{}, x.data(), y.data(), spec, work.data()); });
        Kind::free(spec);
    });
}

template <RealElement R>
void add_cases() {
    for (const Index n :
         {16, 32, 64, 128, 256, 512, 1024, 2048, 4096, 65536, 1 << 20, 60, 1000, 3600, 1155, 61, 1009}) {
        add_case<R, Data::complex>("complex", n, [](auto kind, auto... arguments) {
            kind.template run_complex<Direction::forward>(arguments...);
        });
    }
    for (const Index n : {32, 1024, 1000, 65536, 105, 1155, 2187, 1009}) {
        add_case<R, Data::real>("real", n, [](auto kind, auto x, auto y, auto... rest) {
            kind.template run_real<Direction::forward, Layout::ccs>(as_reals(x), as_reals(y), rest...);
        });
    }
}

const Suite suite([] { add_cases<double>(), add_cases<float>(); });

}  // namespace
}  // namespace vtr::bench
