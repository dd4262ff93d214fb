// The descriptor, and the worker as a program that packs operands itself uses it.
#include <vtr/service.h>

#include "blas/gemm/routines.hpp"

namespace vtr::test {
namespace {

template <class T>
class Worker : public testing::Test {};
TYPED_TEST_SUITE(Worker, AllTypes);

// Callers own the descriptor and have these offsets compiled in, so a field that moves or changes
// size breaks programs that are already built.
static_assert(offsetof(vtr_dgemm_descriptor, mb) == 16 && offsetof(vtr_dgemm_descriptor, a) == 88 &&
              offsetof(vtr_dgemm_descriptor, get_blks_size) == 152 &&
              offsetof(vtr_dgemm_descriptor, inner_kernel) == 248 && sizeof(vtr_dgemm_descriptor) == 280);

TEST(Descriptor, IsFilledAndClearedWithoutLosingWhatMustStay) {
    vtr_zgemm_descriptor d{};
    vtr_blas_zgemm_set_blks_size(7, 0, 9, &d);
    // One row past the last and row -1 are both refused with 1, and mu is still 0 afterwards.
    EXPECT_EQ(vtr_blas_zgemm_get_kernel(kernel_rows(), &d) + vtr_blas_zgemm_get_kernel(-1, &d), 2);
    EXPECT_EQ(d.mu, 0);

    const PretendProcessor processor({.kernel_row = 5});
    vtr_blas_zgemm_get_optimal_kernel(&d);
    // The mb and kb set above outlive the filling in. The mask 0x6a is 2 + 8 + 32 + 64, the paths
    // that row 1 offers.
    EXPECT_EQ(std::tuple(d.row, d.path_mask, d.mb, d.kb, d.ku), std::tuple(1, 0x6au, 7, 9, 4));
    EXPECT_EQ(d.copybc, vtr_blas_zgemm_copybc_qev);
    EXPECT_EQ(d.copyb_ext, vtr_blas_cgemm_copya_ext);

    vtr_blas_zgemm_zero_desc(&d);
    EXPECT_EQ(std::tuple(d.row, d.mb, d.ku, d.copybc), std::tuple(0, 0, 0, nullptr));
    EXPECT_EQ(std::tuple(d.minimum_m, d.minimum_k, d.work_multiplier), std::tuple(2, 4, 1));
}

template <Element T>
std::array<Index, 3> blocks(int row, Shape s, Index preset_kb = 0, int32_t second_level = 0) {
    const PretendProcessor processor({.cache = {second_level > 0, 0, second_level, {}}});
    auto d = descriptor_of_row<T>(row);
    d.kb = preset_kb;
    d.get_blks_size(&s.m, &s.n, &s.k, &d);
    return {d.mb, d.nb, d.kb};
}

TEST(Descriptor, ChoosesBlockSizes) {
    using C = Complex<float>;
    using Z = Complex<double>;
    // Each expected triple is mb, nb, kb. A kb may exceed k, as 201 gives 204, while 300 is cut
    // into 152 and 148. A kb set beforehand is kept, and mb shrinks from 112 to 4 as k grows from
    // 1000 to a million.
    const std::array<Index, 3> cases[][2] = {
        {blocks<double>(0, {1, 3, 100}), {512, 4, 128}},
        {blocks<double>(0, {1, 20000, 300}), {512, 10000, 152}},
        {blocks<double>(1, {1, 10, 256}), {1000, 12, 256}},
        {blocks<double>(1, {1, 10, 511}, 0, 3 << 20), {448, 12, 256}},
        {blocks<float>(1, {1, 9999, 201}, 0, (3 << 20) + 1), {2000, 5000, 204}},
        {blocks<C>(0, {5000, 5, 100}), {1124, 5, 256}},
        {blocks<C>(0, {900, 5, 384}), {880, 5, 128}},
        {blocks<C>(0, {900, 5, 1000}, 128), {112, 5, 128}},
        {blocks<C>(0, {900, 5, 1'000'000}, 128), {4, 5, 128}},
        {blocks<C>(1, {1, 5, 1024}), {1000, 6, 128}},
        {blocks<Z>(0, {1, 3000, 448}), {2, 2000, 224}},
        {blocks<Z>(0, {999, 1, 300}), {374, 2, 150}},
        {blocks<Z>(1, {1, 1, 1025}, 0, 1 << 20), {256, 2, 256}},
    };
    for (const auto& [actual, expected] : cases) EXPECT_EQ(actual, expected);
}

TEST(Descriptor, SizesAndCarvesBuffers) {
    auto d = descriptor_of_row<double>(0);
    const Index ten = 10;
    d.get_blks_size(&ten, &ten, &ten, &d);
    // Both calls return 1 for numbers that are not accepted, and no size is set.
    EXPECT_EQ(
        d.get_bufs_size(100, 109, &ten, &ten, &ten, &d) + d.get_bufs_size(107, 107, &ten, &ten, &ten, &d), 2);
    EXPECT_EQ(d.a.bytes, 0);
    ASSERT_EQ(d.get_bufs_size(VTR_GEMM_BUFFERS_ABW, VTR_GEMM_CLIPPED_BLOCKS, &ten, &ten, &ten, &d), 0);
    // Of the 5248 bytes, 1152 are three panels of 48 doubles; the other 4096 leave room to start
    // on a page boundary.
    EXPECT_EQ(std::tuple(d.a.bytes, d.a.panel_stride, d.b.bytes, d.w.bytes),
              std::tuple(5248, 48, 5248, 4864));

    void* handle = &d;
    EXPECT_EQ(d.get_bufs(99, &handle, &d), 1);
    // The handle starts out non-null, so this shows that a refused call clears it.
    EXPECT_EQ(handle, nullptr);
    ASSERT_EQ(d.get_bufs(VTR_GEMM_BUFFERS_ABW, &handle, &d), 0);
    EXPECT_EQ(d.a.data, align_up(handle, 4096));
    // w follows a at once. It ends at 5248 + 4864 = 10112 bytes, and b begins on the next page, at
    // 12288.
    EXPECT_EQ(std::pair(d.w.data - d.a.data, d.b.data - d.a.data),
              (std::pair<Index, Index>(5248 / 8, 12288 / 8)));
    vtr_blas_dgemm_free_bufs(handle);

    vtr_blas_dgemm_get_bufs_size_qev(VTR_GEMM_BUFFERS_A, VTR_GEMM_WHOLE_BLOCKS, &ten, &ten, &ten, &d);
    // A now has room for a whole block of 512 by 128; B was not asked for and keeps its earlier
    // size.
    EXPECT_EQ(std::pair(d.a.bytes, d.b.bytes), (std::pair<Index, Index>(512 * 128 * 8 + 4096, 5248)));
}

// Packs what the path wants from its caller, and runs the worker.
template <Element T>
int32_t run_path(ProductCase<T>& p, int32_t path, auto d) {
    const Index depth = round_up(p.k, d.ku), a_stride = d.mu * depth, b_stride = d.nu * depth;
    const GuardedArray<T> a(round_up(p.m, d.mu) * depth, poison<T>),
        b(round_up(p.n, d.nu) * depth, poison<T>);
    (p.transa == 'N' ? d.copyan : d.copyac)(&p.m, &p.k, p.a.data(), &p.a.ld, a.data(), &a_stride, &p.alpha);
    (p.transb == 'N' ? d.copybn : d.copybc)(&p.k, &p.n, p.b.data(), &p.b.ld, b.data(), &b_stride);
    const bool given_a = path & (8 | 16 | 64), given_b = path & (32 | 64);
    // On path 64 alpha is null, since it is already in the packed A.
    return BLAS(x, gemm_par)(&p.transa, &p.transb, &p.m, &p.n, &p.k, path == 64 ? nullptr : &p.alpha,
                             given_a ? a.data() : p.a.data(), given_a ? &a_stride : &p.a.ld,
                             given_b ? b.data() : p.b.data(), given_b ? &b_stride : &p.b.ld, &p.beta,
                             p.c.data(), &p.c.ld, path, &d);
}

TYPED_TEST(Worker, HasAsManyRowsAsItSays) {
    using T = TypeParam;
    int32_t count = 0;
    BLAS(, gemm_num_kernels)(&count);
    auto d = descriptor_of_row<T>(count - 1);
    EXPECT_EQ(BLAS(, gemm_get_kernel)(count, &d), 1);
    EXPECT_EQ(BLAS(, gemm_api_support)(), 1);
}

TYPED_TEST(Worker, TakesEveryPathOfItsRowAndRefusesOthers) {
    using T = TypeParam;
    for_each_row([](int row) {
        auto d = descriptor_of_row<T>(row);
        for (const int32_t path : {0, 2, 4, 8, 16, 32, 64, 1, 6, 128, 256}) {
            // Path 6 has two bits set, and 1, 128 and 256 lie outside 0x7e, so no row takes them.
            // Path 0 is open in every row.
            const bool offered =
                path == 0 || (std::has_single_bit(uint32_t(path)) && path & d.path_mask & 0x7e);
            for (const char* ops : {"NN", "CC"}) {
                for (const Shape shape : {Shape{1, 1, 1}, Shape{21, 11, 7}, Shape{22, 9, 301}}) {
                    // A caller's panels run through all of k, so on paths from 8 on kb is set to
                    // 304, which covers the largest k of 301. The small kb elsewhere splits the
                    // sums into several blocks.
                    BLAS(, gemm_set_blks_size)(shape.k > 7 ? 16 : 5, 6, path < 8 ? 5 : 304, &d);
                    ProductCase<T> product(ops, shape, number<T>(2, 1), number<T>(path == 64 ? 1 : 3));
                    ASSERT_EQ(run_path(product, path, d), !offered) << path;
                    ASSERT_TRUE(offered ? product.is_right()
                                        : testing::AssertionResult(product.is_untouched()))
                        << path;
                }
            }
        }
    });
}

TYPED_TEST(Worker, WithoutMemoryGivesTheResultOrLeavesC) {
    using T = TypeParam;
    const ShortOfMemory memory;
    for (const int32_t path : {2, 8, 32, 64}) {
        ProductCase<T> product("NN", {12, 8, 8}, one<T>, number<T>(path == 64 ? 1 : 3));
        // Paths 8 and 32 get one operand packed and need memory for the other. Path 64 has nothing
        // left to pack, and path 2 still has to give the result.
        const bool fails = path == 8 || path == 32;
        EXPECT_EQ(run_path(product, path, descriptor_of_row<T>(0)), fails);
        EXPECT_TRUE(fails ? product.is_untouched() : product.is_right()) << path;
    }
}

TYPED_TEST(Worker, OnGivenPanelsBetaZeroReplacesRealCAndAddsToComplexC) {
    using T = TypeParam;
    ProductCase<T> product("NN", {11, 5, 4}, one<T>, is_complex<T> ? one<T> : zero<T>);
    // The worker gets a beta of zero, while is_right is to judge by the beta that this amounts to:
    // one for complex C, where the product is added, and zero for real C. It is put back before
    // the check.
    const T meant = std::exchange(product.beta, zero<T>);
    run_path(product, VTR_GEMM_GIVEN_BOTH, descriptor_of_row<T>(1));
    product.beta = meant;
    EXPECT_TRUE(product.is_right());
}

}  // namespace
}  // namespace vtr::test
