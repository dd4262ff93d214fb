#include "dft/by_reference.hpp"

#include "support/arrays.hpp"

namespace vtr::test {
namespace {

using namespace dft;

class ByReference : public testing::Test {
protected:
    ~ByReference() override { dft_byref_free(&node); }

    vtr_dft_status create(double precision, Index domain, Index rank, Index length) {
        return dft_byref_create_1d_d(&node, &precision, &domain, &rank, &length);
    }
    vtr_dft_status set(Index code, Index value) { return dft_byref_set_value(&node, &code, &value); }

    vtr_dft_node* node = nullptr;
};

TEST_F(ByReference, TransformsInPlace) {
    const float precision = VTR_DFT_SINGLE_PRECISION;
    const Index domain = VTR_DFT_REAL_DOMAIN, rank = 1, length = 4;
    ASSERT_EQ(dft_byref_create_1d_s(&node, &precision, &domain, &rank, &length), VTR_DFT_SUCCESS);
    std::vector<float> data{1, 2, 3, 4};
    EXPECT_EQ(dft_byref_compute_forward_s(&node, data.data()), VTR_DFT_BAD_VALUE);

    ASSERT_EQ(set(parameter::packed_format, VTR_DFT_PERMUTED_FORMAT), VTR_DFT_SUCCESS);
    ASSERT_EQ(dft_byref_commit(&node), VTR_DFT_SUCCESS);
    EXPECT_EQ(dft_byref_compute_forward_s(&node, data.data()), VTR_DFT_SUCCESS);
    EXPECT_EQ(data, (std::vector<float>{10, -2, -2, 2}));
    EXPECT_EQ(dft_byref_compute_backward_s(&node, data.data()), VTR_DFT_SUCCESS);
    EXPECT_EQ(data, (std::vector<float>{4, 8, 12, 16}));

    EXPECT_EQ(set(16, 0), VTR_DFT_UNSUPPORTED);
    EXPECT_EQ(dft_byref_compute_forward_s(&node, data.data()), VTR_DFT_BAD_ARGUMENT);
    EXPECT_EQ(dft_byref_free(&node), VTR_DFT_SUCCESS);
    EXPECT_EQ(dft_byref_commit(&node), VTR_DFT_NO_DESCRIPTOR);
    EXPECT_EQ(dft_byref_free(&node), VTR_DFT_NO_DESCRIPTOR);
    EXPECT_EQ(dft_byref_free(nullptr), VTR_DFT_BAD_VALUE);
}

TEST_F(ByReference, RefusesBadArgumentsAndValues) {
    EXPECT_EQ(create(VTR_DFT_SINGLE_PRECISION, VTR_DFT_REAL_DOMAIN, 1, 8), VTR_DFT_BAD_ARGUMENT);
    EXPECT_EQ(create(VTR_DFT_DOUBLE_PRECISION, 34, 1, 8), VTR_DFT_BAD_ARGUMENT);
    EXPECT_EQ(create(VTR_DFT_DOUBLE_PRECISION, VTR_DFT_REAL_DOMAIN, 2, 8), VTR_DFT_BAD_ARGUMENT);
    EXPECT_EQ(create(VTR_DFT_DOUBLE_PRECISION, VTR_DFT_REAL_DOMAIN, 1, -8), VTR_DFT_BAD_ARGUMENT);
    ASSERT_EQ(create(VTR_DFT_DOUBLE_PRECISION, VTR_DFT_REAL_DOMAIN, 1, 8), VTR_DFT_SUCCESS);

    struct Setting {
        Index code, value;
        vtr_dft_status status;
    };
    const Setting settings[] = {
        {-1, 0, VTR_DFT_BAD_VALUE},
        {6, 0, VTR_DFT_UNSUPPORTED},
        {17, 0, VTR_DFT_SUCCESS},
        {27, 0, VTR_DFT_BAD_VALUE},
        {parameter::complex_storage, VTR_DFT_PACKED_REALS, VTR_DFT_UNSUPPORTED},
        {parameter::conjugate_even_storage, VTR_DFT_INTERLEAVED, VTR_DFT_SUCCESS},
        {parameter::placement, 45, VTR_DFT_BAD_VALUE},
        {parameter::ordering, VTR_DFT_SCRAMBLED, VTR_DFT_UNSUPPORTED},
        {parameter::user_threads, Index{1} << 31, VTR_DFT_BAD_VALUE},
        {parameter::transform_count, 3, VTR_DFT_SUCCESS},
    };
    for (const Setting& setting : settings) {
        EXPECT_EQ(set(setting.code, setting.value), setting.status) << setting.code;
    }
    EXPECT_EQ(node->packed_format, VTR_DFT_COMPLEX_FORMAT);
    EXPECT_EQ(node->user_threads, 1);
    EXPECT_EQ(node->transform_count, 3);
}

TEST_F(ByReference, PadsOrCutsAMessage) {
    const auto message = [](Index status, Index length) {
        std::string buffer(length + 1, '#');
        dft_byref_error_message(buffer.data(), length, &status);
        return buffer;
    };
    EXPECT_EQ(message(VTR_DFT_OUT_OF_MEMORY, 38), "Fourier transform: not enough memory  #");
    EXPECT_EQ(message(VTR_DFT_SUCCESS, 7), "Fourier#");
    EXPECT_EQ(message(4, 80), message(-1, 80));
    EXPECT_NE(message(VTR_DFT_TOO_LONG, 80), message(10, 80));
}

}  // namespace
}  // namespace vtr::test
