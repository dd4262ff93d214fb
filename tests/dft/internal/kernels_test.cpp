#include "dft/kernels.hpp"

#include <vtr/service.h>

#include "dft/plans.hpp"
#include "support/environment.hpp"
#include "support/fourier.hpp"

namespace vtr::test {
namespace {

using namespace dft;
using Z = Complex<double>;

constexpr double scales[] = {0.3, -2};

Node node_with_scales() {
    Node node{};
    node.forward_scale_s = node.forward_scale_d = scales[0];
    node.backward_scale_s = node.backward_scale_d = scales[1];
    return node;
}

template <Element T>
TestVector<T> transformed(LineCompute kernel, const TestVector<T>& x, const Node& node, size_t gap = 0) {
    const TestVector<T> y(x.n, 1, [](Index) { return poison<T>; }, gap);
    EXPECT_EQ(kernel(x.data(), y.data(), &node, nullptr), VTR_DFT_SUCCESS);
    return y;
}

template <ComplexElement C>
void check_complex(LineCompute kernel, int way, Index n, const Node& node, size_t gap) {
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
        Node node = node_with_scales();
        node.first_length = n;
        for (const int way : {0, 1}) check_complex<Z>(dft_z_direct_table[way][n], way, n, node, 0);

        Z data[65];
        EXPECT_EQ(dft_z_direct_table[0][n](data, as_reals(data) + 1, &node, nullptr), VTR_DFT_INTERNAL_ERROR);
        ASSERT_EQ((GeneralPlan<double, fft::Data::complex>::make(&node)), VTR_DFT_SUCCESS);
        for (const int way : {0, 1}) check_complex<Z>(dft_z_direct_table[way][n], way, n, node, 8);
        free_specs(&node);
    }
}

TEST(DirectKernels, HaveTheirExactProperties) {
    Node node = node_with_scales();
    node.backward_scale_d = scales[0];
    Random random;
    for (Index n = 2; n <= 64; ++n) {
        const auto result = [&](int way, auto value) {
            return transformed(dft_z_direct_table[way][n], TestVector<Z>(n, 1, value), node);
        };
        const Z v = random.value<Z>();
        const TestVector<Z> x(n, 1, [&](Index) { return random.value<Z>(); });
        const auto flat = result(0, [&](Index j) { return j == 0 ? v : zero<Z>; }),
                   of_reals = result(0, [&](Index j) { return Z{x[j].re, 0}; });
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
        Node node = node_with_scales();
        if (order >= 8) make_pow2_twiddles(&node, 1 << order);
        for (const int way : {0, 1}) {
            check_complex<Z>(dft_z_pow2_table[way][order], way, 1 << order, node, 4 * way);
            if (order <= 4) {
                check_complex<Complex<float>>(dft_c_pow2_table[way][order], way, 1 << order, node, 4);
            }
        }
        if (order >= 8) {
            EXPECT_EQ(node.work_size, 16u << order);
            const ShortOfMemory memory;
            EXPECT_EQ(dft_z_pow2_table[0][order](nullptr, nullptr, &node, nullptr), VTR_DFT_OUT_OF_MEMORY);
        }
        vtr_serv_vtr_free(node.twiddles);
    }
}

// cos(2 pi a / 128) for a from 0 to 32, as the kernels promise them.
constexpr double stored_cosines[] = {1,
                                     0.9987954562051724,
                                     0.9951847266721969,
                                     0.989176509964781,
                                     0.9807852804032304,
                                     0.970031253194544,
                                     0.9569403357322088,
                                     0.9415440651830208,
                                     0.9238795325112867,
                                     0.9039892931234433,
                                     0.881921264348355,
                                     0.8577286100002721,
                                     0.8314696123025452,
                                     0.8032075314806449,
                                     0.773010453362737,
                                     0.7409511253549592,
                                     0.7071067811865476,
                                     0.6715589548470183,
                                     0.6343932841636455,
                                     0.5956993044924334,
                                     0.5555702330196022,
                                     0.5141027441932217,
                                     0.47139673682599764,
                                     0.4275550934302821,
                                     0.3826834323650898,
                                     0.33688985339222005,
                                     0.29028467725446233,
                                     0.24298017990326387,
                                     0.19509032201612825,
                                     0.14673047445536175,
                                     0.0980171403295606,
                                     0.049067674327418015,
                                     0};

TEST(PowerOfTwoKernels, AnImpulseShowsTheStoredConstants) {
    Node node{};
    node.forward_scale_d = node.backward_scale_d = 1;
    node.packed_format = VTR_DFT_CCS_FORMAT;
    for (int order = 3; order <= 7; ++order) {
        const Index n = 1 << order;
        const auto root = [=](Index k) {
            return Z{stored_cosines[128 * k / n], stored_cosines[32 - 128 * k / n]};
        };
        const TestVector<Z> impulse(n, 1, [](Index j) { return number<Z>(j == 1); });
        const auto there = transformed(dft_z_pow2_table[0][order], impulse, node);
        const auto back = transformed(dft_z_pow2_table[1][order], impulse, node);
        for (Index k = 0; k <= n / 4; ++k) {
            EXPECT_EQ(there[k], conj(root(k))) << k << " of " << n;
            EXPECT_EQ(back[k], root(k)) << k << " of " << n;
        }
        if (order == 7) continue;
        const TestVector<double> real_impulse(n + 2, 1, [](Index j) { return double(j == 1); });
        const auto spectrum = transformed(dft_d_pow2_table[0][order], real_impulse, node);
        for (Index k = 0; k <= n / 4; ++k) {
            EXPECT_EQ(spectrum_at(spectrum, n, 's', k), conj(root(k))) << k << " of " << n;
        }
    }
}

template <RealElement R>
void check_real(const PowerOfTwoTable<6>& table) {
    Random random;
    for (int order = 1; order <= 6; ++order) {
        const Index n = 1 << order;
        for (const auto& [setting, format] : {std::pair{VTR_DFT_CCS_FORMAT, 's'},
                                              {VTR_DFT_PACK_FORMAT, 'k'},
                                              {VTR_DFT_PERMUTED_FORMAT, 'm'},
                                              {VTR_DFT_COMPLEX_FORMAT, 's'}}) {
            Node node = node_with_scales();
            node.packed_format = setting;
            node.placement = VTR_DFT_OUT_OF_PLACE;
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
