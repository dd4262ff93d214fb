#include "dft/kernels.hpp"

#include <vtr/service.h>

#include "support/environment.hpp"
#include "support/fourier.hpp"

namespace vtr::test {
namespace {

using namespace dft;
using Z = Complex<double>;

constexpr double scales[] = {0.3, -2};

dft_node node_with_scales() {
    dft_node node{};
    node.forward_scale_s = node.forward_scale_d = scales[0];
    node.backward_scale_s = node.backward_scale_d = scales[1];
    return node;
}

template <Element T>
TestVector<T> transformed(LineCompute kernel, const TestVector<T>& x, const dft_node& node, size_t gap = 0) {
    const TestVector<T> y(
        x.n, 1, [](Index) { return poison<T>; }, gap);
    EXPECT_EQ(kernel(x.data(), y.data(), &node, nullptr), success);
    return y;
}

template <ComplexElement C>
void check_complex(LineCompute kernel, int way, Index n, const dft_node& node, size_t gap) {
    Random random;
    const TestVector<C> x(
        n, 1, [&](Index) { return random.value<C>(); }, gap),
        y = transformed(kernel, x, node), in_place = x;
    EXPECT_TRUE(
        Fourier(n, 2 * way - 1)
            .matches<C>([&](Index j) { return widen(x[j]); }, [&](Index k) { return y[k]; }, scales[way]));
    kernel(in_place.data(), in_place.data(), &node, nullptr);
    EXPECT_TRUE(in_place.storage == y.storage);
}

TEST(DirectKernels, TransformEveryLengthAndHandOverWhatIsNotAligned) {
    for (Index n = 2; n <= 64; ++n) {
        dft_node node = node_with_scales();
        node.first_length = n;
        for (const int way : {0, 1}) check_complex<Z>(dft_z_direct_table[way][n], way, n, node, 0);

        Z data[65];
        EXPECT_EQ(dft_z_direct_table[0][n](data, as_reals(data) + 1, &node, nullptr), internal_error);
        fft::fft_dft_spec_create_complex_d(&node.complex_spec.d, n, fft::FFT_SCALE_NONE, 0);
        for (const int way : {0, 1}) check_complex<Z>(dft_z_direct_table[way][n], way, n, node, 8);
        fft::fft_dft_spec_free_complex_d(node.complex_spec.d);
    }
}

TEST(DirectKernels, HaveTheirExactProperties) {
    dft_node node = node_with_scales();
    node.backward_scale_d = scales[0];
    Random random;
    for (Index n = 2; n <= 64; ++n) {
        const auto result = [&](int way, auto value) {
            return transformed(dft_z_direct_table[way][n], TestVector<Z>(n, 1, value), node);
        };
        const Z v = random.value<Z>();
        const TestVector<Z> x(n, 1, [&](Index) { return random.value<Z>(); });
        const auto flat = result(0, [&](Index j) { return j == 0 ? v : zero<Z>; }),
                   of_reals = result(0, [&](Index j) {
                       return Z{x[j].re, 0};
                   });
        const auto there = result(0, [&](Index j) { return x[j]; }),
                   back = result(1, [&](Index j) { return x[j]; });
        EXPECT_EQ(result(0, [](Index) { return one<Z>; })[0], number<Z>(n * scales[0]));
        for (Index k = 0; k < n; ++k) {
            ASSERT_EQ(flat[k], v * scales[0]) << n;
            ASSERT_EQ(of_reals[k], conj(of_reals[(n - k) % n])) << n;
            ASSERT_EQ(back[k], there[(n - k) % n]) << n;
        }
    }
}

TEST(PowerOfTwoKernels, OfComplexData) {
    for (int order = 1; order <= 10; ++order) {
        dft_node node = node_with_scales();
        if (order >= 8) make_pow2_twiddles(&node, 1 << order);
        for (const int way : {0, 1}) {
            check_complex<Z>(dft_z_pow2_table[way][order], way, 1 << order, node, 4 * way);
            if (order <= 2)
                check_complex<Complex<float>>(dft_c_pow2_table[way][order], way, 1 << order, node, 4);
        }
        if (order >= 8) {
            EXPECT_EQ(node.work_size, 16u << order);
            const ShortOfMemory memory;
            EXPECT_EQ(dft_z_pow2_table[0][order](nullptr, nullptr, &node, nullptr), out_of_memory);
        }
        vtr_serv_vtr_free(node.twiddles);
    }
}

TEST(PowerOfTwoKernels, AnImpulseShowsTheStoredConstants) {
    dft_node node{};
    node.backward_scale_d = 1;
    const auto y = transformed(dft_z_pow2_table[1][7],
                               TestVector<Z>(128, 1, [](Index j) { return number<Z>(j == 1); }), node);
    EXPECT_EQ(y[1], (Z{0.9987954562051724, 0.049067674327418015}));
    EXPECT_EQ(y[4], (Z{0.9807852804032304, 0.19509032201612825}));
    EXPECT_EQ(y[15], (Z{0.7409511253549592, 0.6715589548470183}));
}

template <RealElement R>
void check_real(const PowerOfTwoTable<6>& table) {
    Random random;
    for (int order = 1; order <= 6; ++order) {
        const Index n = 1 << order;
        for (const auto& [setting, format] : {std::pair{ccs_format, 's'},
                                              {pack_format, 'k'},
                                              {permuted_format, 'm'},
                                              {complex_format, 's'}}) {
            dft_node node = node_with_scales();
            node.packed_format = setting, node.placement = out_of_place;
            const TestVector<R> x(format == 's' ? n + 2 : n, 1, [&](Index) { return random.value<R>(); }),
                y = transformed(table[0][order], x, node);
            EXPECT_TRUE(Fourier(n, -1).matches<Complex<R>>(
                [&](Index j) { return widen(x[j]); }, [&](Index k) { return spectrum_at(y, n, format, k); },
                scales[0]));
            for (const int compact : {0, 1}) {
                node.compact_input = compact;
                const auto signal = transformed(table[1][order], x, node);
                EXPECT_TRUE(Fourier(n, 1).matches<R>(
                    [&](Index k) { return widen(spectrum_at(x, n, compact ? 'm' : format, k)); },
                    [&](Index j) { return signal[j]; }, scales[1]));
            }
        }
    }
}

TEST(PowerOfTwoKernels, OfRealData) {
    check_real<float>(dft_s_pow2_table);
    check_real<double>(dft_d_pow2_table);
}

}  // namespace
}  // namespace vtr::test
