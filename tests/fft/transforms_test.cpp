/*
 * Drives the transforms the way a caller does: create a spec for a length or an order, ask how
 * large its work area is, run it and free it. For one length at a time, check_length compares the
 * interleaved transform with Fourier and then uses its output as the reference for split data,
 * while real data is compared with Fourier itself. Further tests measure the rounding error, the
 * scaling and the order of scrambled spectra. The rest deal with reported statuses, with creation
 * when allocations fail, and with the small array kernels and codelets.
 */
#include "fft/fft.hpp"
#include "support/environment.hpp"
#include "support/fourier.hpp"

namespace vtr::test {
namespace {

using namespace fft;
using enum Direction;

template <class T>
class Fft : public testing::Test {};
TYPED_TEST_SUITE(Fft, RealTypes);

// A spec, and a work area of exactly the size that it asks for, at an odd address.
template <RealElement R, Data D, bool ByOrder = false>
struct Prepared : Specs<R, D, ByOrder> {
    Spec* spec = nullptr;
    std::shared_ptr<void> work;

    // With ByOrder, `size` is an exponent: 8 stands for 256 points. The buffer size is asked of
    // the finished spec, so creation has to come first. A constructor cannot use the ASSERT
    // macros, so a failure is recorded and construction goes on.
    explicit Prepared(Index size, Scaling scaling = FFT_SCALE_BACKWARD) {
        Index bytes = 0;
        EXPECT_EQ(this->create(&spec, size, scaling, 0), FFT_STATUS_OK);
        EXPECT_EQ(this->get_buffer_size(spec, &bytes), FFT_STATUS_OK);
        work = guarded_bytes(bytes, 1);
    }
    // Each object frees its own spec, so it must not be copied.
    ~Prepared() { EXPECT_EQ(this->free(spec), FFT_STATUS_OK); }
};

// Some frequencies against their sums and the way back check every value between them.
template <Element T>
testing::AssertionResult is_restored(const TestVector<T>& actual, const TestVector<T>& expected) {
    // The allowance grows with the logarithm of the length, from 4 epsilons for a single value to
    // 24 for 1024 values.
    const long double roundings = 4 + 2 * std::log2(expected.n);
    for (Index j = 0; j < expected.n; ++j) {
        // Written as a negated `<=` so that a NaN fails too; a plain `>` would let it pass.
        if (!(magnitude(actual[j] - expected[j]) <= roundings * epsilon<T>))
            return is_close(actual[j], widen(expected[j]), 0) << " at " << j;
    }
    return testing::AssertionSuccess();
}

// The order of the steps matters, because results serve as references later on. `y` is compared
// with Fourier before anything is compared with it, and `in_place` ends up holding the way back,
// which the split transform must then reproduce.
template <RealElement R>
void check_length(Index n, Random& random) {
    using C = Complex<R>;
    SCOPED_TRACE(n);
    const Fourier fourier(n, -1);
    const TestVector<C> x(
        n, 1, [&](Index) { return random.value<C>(); }, n % 7),
        y(n, 1, [](Index) { return poison<C>; }, n % 3), in_place = x;

    const Prepared<R, Data::complex> complex(n);
    complex.template run_complex<forward>(x.data(), y.data(), complex.spec, complex.work.get());
    // Runs in place and with a null work area, and must still give the same result as the call
    // above.
    complex.template run_complex<forward>(in_place.data(), in_place.data(), complex.spec, nullptr);
    ASSERT_TRUE(fourier.matches<C>([&](Index j) { return widen(x[j]); }, [&](Index k) { return y[k]; }));
    ASSERT_TRUE(in_place.storage == y.storage);
    complex.template run_complex<backward>(y.data(), in_place.data(), complex.spec, complex.work.get());
    ASSERT_TRUE(is_restored(in_place, x));

    const Prepared<R, Data::split> split(n);
    const TestVector<R> re(
        n, 1, [&](Index j) { return x[j].re; }, 1),
        im(n, 1, [&](Index j) { return x[j].im; }), signal = re;
    // The first round runs forward and compares with `y`, the second runs backward and compares
    // with `in_place`. Both work in place on re and im, so the second starts from the spectrum
    // that the first one left. `signal` was copied beforehand and still holds the input.
    for (const auto* expected : {&y, &in_place}) {
        const auto run = expected == &y ? pick<R>(fft_dft_forward_split_s, fft_dft_forward_split_d)
                                        : pick<R>(fft_dft_backward_split_s, fft_dft_backward_split_d);
        run(re.data(), im.data(), re.data(), im.data(), split.spec, split.work.get());
        for (Index k = 0; k < n; ++k) ASSERT_EQ((C{re[k], im[k]}), (*expected)[k]);
    }

    const Prepared<R, Data::real> real(n);
    // The layout is a template argument, so it arrives as the type of a Constant. `format` names
    // the same layout to spectrum_at.
    const auto check_layout = [&]<Layout L>(Constant<L>, char format) {
        TestVector<R> spectrum(
            format == 's' ? n / 2 * 2 + 2 : n, 1, [&](Index j) { return j < n ? signal[j] : poison<R>; }, 2);
        real.template run_real<forward, L>(spectrum.data(), spectrum.data(), real.spec, real.work.get());
        ASSERT_TRUE(fourier.matches<C>([&](Index j) { return widen(signal[j]); },
                                       [&](Index k) { return spectrum_at(spectrum, n, format, k); }));
        // These places hold the imaginary parts of frequency 0 and, for even n, of frequency n /
        // 2, which are zero for real data. For n = 10 they are places 1 and 11; for odd n the
        // second does not exist and 0 stands for that. After the check they are poisoned, so the
        // way back must not depend on them.
        for (const Index place : {Index{1}, n % 2 ? 0 : n + 1}) {
            if (format != 's' || place == 0) continue;
            ASSERT_TRUE(is_identical<R>(spectrum[place], 0));
            spectrum.set(place, poison<R>);
        }
        real.template run_real<backward, L>(spectrum.data(), spectrum.data(), real.spec, real.work.get());
        // Compares the first n values only, since the length is taken from `signal`; the extra
        // places of the 's' layout are left out.
        ASSERT_TRUE(is_restored(spectrum, signal));
    };
    // Up to 130 every layout is run. Beyond that the remainder modulo 3 picks one, so 131 runs the
    // 's' layout and three consecutive lengths cover all of them.
    if (n <= 130 || n % 3 == 0) check_layout(Constant<Layout::permuted>{}, 'm');
    if (n <= 130 || n % 3 == 1) check_layout(Constant<Layout::packed>{}, 'k');
    if (n <= 130 || n % 3 == 2) check_layout(Constant<Layout::ccs>{}, 's');
}

TYPED_TEST(Fft, EveryLengthUpTo5000) {
    Random random;
    // Stops after the first length that fails. In sanitized builds the step becomes 37 from length
    // 700 on; as 37 % 3 is 1, those lengths still take turns among the three layouts.
    for (Index n = 1; n <= 5000 && !this->HasFailure(); n += n < 700 || !is_sanitized ? 1 : 37)
        check_length<TypeParam>(n, random);
}

TYPED_TEST(Fft, LongerLengths) {
    Random random;
    // The lengths differ in their factors: powers of two, 3^9 = 19683, the prime 65537, a prime
    // times a power of two, and 255'255 = 3 * 5 * 7 * 11 * 13 * 17.
    for (const Index n : {8192, 19683, 65536, 65537, 100'000, 149 * 1024, 255'255, 1 << 18, 1 << 20})
        check_length<TypeParam>(n, random);
}

// The root of the mean square of the errors over that of the spectrum, for random data.
template <RealElement R>
long double relative_error(Index n, Random& random) {
    using C = Complex<R>;
    const Prepared<R, Data::complex> complex(n);
    const Fourier fourier(n, -1);
    long double errors = 0;
    long double sizes = 0;
    // Short lengths are repeated until 2000 values have been counted: 16 rounds for n = 128, one
    // for n = 2048.
    for (Index values = 0; values < 2000; values += n) {
        std::vector<C> x(n), y(n);
        std::ranges::generate(x, [&] { return random.value<C>(); });
        complex.template run_complex<forward>(x.data(), y.data(), complex.spec, nullptr);
        for (Index k = 0; k < n; ++k) {
            const Wide exact = fourier.frequency(k, [&](Index j) { return widen(x[j]); });
            // Errors and sizes are summed separately and divided once at the end, so a frequency
            // that happens to be almost zero does not dominate the result.
            errors += std::norm(widen(y[k]) - exact);
            sizes += std::norm(exact);
        }
    }
    return std::sqrt(errors / sizes);
}

// Twiddle factors that were off by a unit in the last place would pass the tests above, but not this one.
TYPED_TEST(Fft, ErrorsGrowWithTheRootOfTheLogarithm) {
    // Limits are in units of the roundoff times the root of log2(n). For n = 2048 that allows 0.66
    // * sqrt(11), or about 2.2 roundoffs.
    const std::pair<Index, double> lengths_and_limits[] = {
        {128, 0.63}, {2048, 0.66}, {1000, 0.73}, {729, 0.84}, {625, 0.76}, {1023, 0.78}, {1009, 1.33}};
    // Rounding to nearest is off by at most half the spacing of the numbers, hence half of
    // epsilon.
    const long double unit_roundoff = std::numeric_limits<TypeParam>::epsilon() / 2;
    Random random;
    for (const auto& [n, limit] : lengths_and_limits)
        EXPECT_LT(relative_error<TypeParam>(n, random) / (unit_roundoff * std::sqrt(std::log2(n))), limit)
            << n;
}

// Arrays that lie a multiple of 4096 bytes apart, or nearly, go through other first and last passes.
TYPED_TEST(Fft, SplitDataGivesTheSameBitsAtAnyDistance) {
    using R = TypeParam;
    using C = Complex<R>;
    Random random;
    for (const Index n : {4096, 8192, 3 * 8192, 17 * 1024, 65536}) {
        const Prepared<R, Data::complex> interleaved(n);
        const Prepared<R, Data::split> split(n);
        std::vector<C> x(n), y(n), back(n);
        std::ranges::generate(x, [&] { return random.value<C>(); });
        interleaved.template run_complex<forward>(x.data(), y.data(), interleaved.spec, nullptr);
        interleaved.template run_complex<backward>(y.data(), back.data(), interleaved.spec, nullptr);

        // The imaginary parts start n + gap reals after the real ones. With no gap that distance
        // is a multiple of 4096 bytes for each of these lengths, 4096 floats being 16384 bytes. In
        // single precision the other gaps shift it by 4 and by 512 bytes.
        for (const Index gap : {0, 1, 128}) {
            // One block holds the real parts, then `gap` reals set to 7, then the imaginary parts,
            // which fixes the distance between the two arrays.
            const TestVector<R> block(2 * n + gap, 1, [&](Index j) {
                if (j < n) return x[j].re;
                return j < n + gap ? R{7} : x[j - n - gap].im;
            });
            R* re = block.data();
            R* im = re + n + gap;
            const auto holds = [&](const std::vector<C>& expected) {
                for (Index k = 0; k < n; ++k) {
                    if (!(C{load(re + k), load(im + k)} == expected[k])) return false;
                }
                // The first real after the real parts must still be the 7 put there; without a gap
                // that place belongs to the imaginary parts.
                return gap == 0 || load(re + n) == 7;
            };
            split.template run_split<forward>(re, im, re, im, split.spec, split.work.get());
            EXPECT_TRUE(holds(y)) << n << " with a gap of " << gap;
            split.template run_split<backward>(re, im, re, im, split.spec, split.work.get());
            EXPECT_TRUE(holds(back)) << n << " with a gap of " << gap;
        }
    }
}

// Without an allocation, in just as many bytes as it asks for.
TYPED_TEST(Fft, ASpecInTheCallersMemoryDoesTheSame) {
    using R = TypeParam;
    using C = Complex<R>;
    Random random;
    const auto check = [&]<Data D>(Constant<D>, int32_t order, auto run) {
        const Index n = Index{1} << order;
        // The reference spec and its result are made before memory runs short below.
        const Prepared<R, D, true> created(order, FFT_SCALE_SQRT);
        std::vector<C> x(n), expected(n), y(n);
        std::ranges::generate(x, [&] { return random.value<C>(); });
        run(x.data(), expected.data(), created.spec, created.work.get());

        // While this lives, an allocation by the library fails, so init and the transform have to
        // manage with the blocks handed to them.
        const ShortOfMemory short_of_memory;
        const int64_t blocks = test_allocator.live_blocks;
        Index spec_bytes = 0, init_bytes = 0, work_bytes = 0, buffer_bytes = 0;
        created.get_sizes(order, FFT_SCALE_SQRT, 0, &spec_bytes, &init_bytes, &work_bytes);
        const auto memory = guarded_bytes(spec_bytes, 1), init_buffer = guarded_bytes(init_bytes, 0);
        Spec* spec = nullptr;
        ASSERT_EQ(created.init(&spec, order, FFT_SCALE_SQRT, 0, memory.get(), init_buffer.get()),
                  FFT_STATUS_OK);
        created.get_buffer_size(spec, &buffer_bytes);
        // The size announced before the spec exists must agree with what the finished spec
        // reports.
        EXPECT_EQ(work_bytes, buffer_bytes);
        run(x.data(), y.data(), spec, created.work.get());
        EXPECT_EQ(y, expected) << order;

        EXPECT_EQ(created.free(spec), FFT_STATUS_OK);
        // The spec lay in the caller's memory, which `memory` still holds, so its bytes can be
        // looked at again. The second call must find that they are no longer a valid spec, and the
        // count of live blocks must not have moved.
        EXPECT_EQ(created.free(spec), FFT_STATUS_WRONG_KIND);
        EXPECT_EQ(test_allocator.live_blocks, blocks);
    };
    for (const int32_t order : {0, 5, 6, 7, 10, 15}) {
        check(Constant<Data::complex>{}, order, pick<R>(fft_forward_complex_s, fft_forward_complex_d));
        check(Constant<Data::real>{}, order, [](const C* x, C* y, const Spec* spec, void* work) {
            pick<R>(fft_forward_real_s, fft_forward_real_d)(as_reals(x), as_reals(y), spec, work);
        });
    }
}

TYPED_TEST(Fft, ScalesEachDirectionAsItsFlagSays) {
    using R = TypeParam;
    // For order 8, so 256 points. Every factor is a power of two and thus exact in either
    // precision, which lets the checks below demand equality.
    const std::tuple<Scaling, R, R> cases[] = {{FFT_SCALE_FORWARD, 1 / 256.0, 1},
                                               {FFT_SCALE_BACKWARD, 1, 1 / 256.0},
                                               {FFT_SCALE_SQRT, 1 / 16.0, 1 / 16.0},
                                               {FFT_SCALE_NONE, 1, 1}};
    for (const auto& [flag, there, back] : cases) {
        const Prepared<R, Data::complex, true> complex(8, flag);
        const Prepared<R, Data::real, true> real(8, flag);
        // The transform of a single 1 at place 0 is 1 everywhere, so any output value shows the
        // scale factor itself.
        const Complex<R> impulse[256] = {{1, 0}};
        Complex<R> y[256];
        pick<R>(fft_forward_complex_s, fft_forward_complex_d)(impulse, y, complex.spec, nullptr);
        EXPECT_EQ(y[77].re, there);
        // Here the 1 is frequency 0 of a real spectrum, and its signal is constant. Seen as reals,
        // y[77].re is number 154 of the 256.
        pick<R>(fft_backward_real_s, fft_backward_real_d)(as_reals(impulse), as_reals(y), real.spec, nullptr);
        EXPECT_EQ(y[77].re, back);
    }
}

TYPED_TEST(Fft, LongScrambledSpectraHaveTheirDigitsReversed) {
    using R = TypeParam;
    using C = Complex<R>;
    // Both describe the length 3168 = 2 * 4 * 4 * 3 * 3 * 11. In single precision its spectrum
    // comes out with digits reversed, in double precision in natural order.
    const std::vector<Index> in_single = {2, 4, 4, 3, 3, 11}, natural = {3168};
    // A list with a single factor stands for natural order, since the loop below then gives k =
    // place.
    const std::vector<Index> cases[] = {{2, 4, 4, 3, 5, 13},
                                        {3, 7, 17, 17},
                                        {2, 4, 4, 3, 3, 5, 5, 7},
                                        {3, 47, 47},
                                        {4, 4, 4, 149},
                                        {8192},
                                        {5003},
                                        {2000},
                                        pick<R>(in_single, natural)};
    Random random;
    for (const auto& factors : cases) {
        const Index n = std::reduce(factors.begin(), factors.end(), 1, std::multiplies());
        const Prepared<R, Data::scrambled> scrambled(n);
        const Prepared<R, Data::complex> ordered(n);
        const TestVector<C> x(n, 1, [&](Index) { return random.value<C>(); }), y = x, spectrum = x;
        scrambled.template run_complex<forward>(y.data(), y.data(), scrambled.spec, scrambled.work.get());
        ordered.template run_complex<forward>(x.data(), spectrum.data(), ordered.spec, nullptr);
        for (Index place = 0; place < n; ++place) {
            Index k = 0, rest = place;
            // Takes digits off `place` from the low end and appends them to k, so the first one
            // ends up highest. For the factors 3, 47, 47, place 50 gives the digits 2, 16 and 0,
            // hence k = (2 * 47 + 16) * 47 + 0 = 5170.
            for (const Index radix : factors) k = k * radix + std::exchange(rest, rest / radix) % radix;
            ASSERT_EQ(y[place], spectrum[k]) << n;
        }
        // The way back takes the scrambled order as it is; nothing is sorted in between.
        scrambled.template run_complex<backward>(y.data(), y.data(), scrambled.spec, nullptr);
        EXPECT_TRUE(is_restored(y, x));
    }
}

TEST(FftStatus, OfCreation) {
    // Rows with two bad arguments fix which one is reported. A length of 0 wins over the bad flag
    // 3, but a length of 1 << 28 is found too long only after the flag has passed. For specs by
    // order, 31 is rejected before the flag.
    const std::tuple<decltype(fft_spec_create_real_d), int32_t, int32_t, Status> cases[] = {
        {fft_dft_spec_create_complex_d, 0, 3, FFT_STATUS_BAD_LENGTH},
        {fft_dft_spec_create_complex_d, 1 << 28, 3, FFT_STATUS_BAD_FLAG},
        {fft_dft_spec_create_split_d, 1 << 28, 8, FFT_STATUS_BAD_ORDER},
        {fft_dft_spec_create_real_d, 3 << 25, 8, FFT_STATUS_BAD_LENGTH},
        {fft_dft_spec_create_real_d, 3 * 16'777'213, 8, FFT_STATUS_BAD_LENGTH},
        {fft_dft_spec_create_complex_d, (1 << 26) - 1, 8, FFT_STATUS_BAD_LENGTH},
        {fft_dft_spec_create_complex_scrambled_s, (1 << 27) - 1, 8, FFT_STATUS_BAD_LENGTH},
        {fft_spec_create_complex_s, 31, 3, FFT_STATUS_BAD_ORDER},
        {fft_spec_create_complex_s, 29, 1, FFT_STATUS_BAD_ORDER},
        {fft_spec_create_real_d, 29, 1, FFT_STATUS_BAD_ORDER},
        // The longest ones get as far as their memory.
        {fft_spec_create_real_s, 29, 1, FFT_STATUS_NO_MEMORY},
        {fft_spec_create_complex_d, 27, 1, FFT_STATUS_NO_MEMORY},
        {fft_dft_spec_create_complex_s, (1 << 26) - 1, 1, FFT_STATUS_NO_MEMORY},
    };
    for (const auto& [create, size, flag, expected] : cases) {
        // Makes the sizes that are accepted end in FFT_STATUS_NO_MEMORY instead of claiming huge
        // blocks.
        const ShortOfMemory memory;
        Spec* spec = nullptr;
        EXPECT_EQ(create(&spec, size, flag, 0), expected) << size;
        EXPECT_EQ(spec, nullptr);
    }
    // A null result pointer is reported ahead of any other bad argument.
    EXPECT_EQ(fft_dft_spec_create_real_s(nullptr, 0, 0, 0), FFT_STATUS_NULL_POINTER);
    EXPECT_EQ(fft_spec_create_real_s(nullptr, 31, 0, 0), FFT_STATUS_NULL_POINTER);
}

TEST(FftStatus, OfSizesAndOfASpecInTheCallersMemory) {
    Index bytes[3];
    // The rows show the order of the checks: an order outside the general range, then a null
    // output, then the flag, and last the limit for this data type. Hence 28 gets past the first
    // check but is refused once the flag is valid.
    const std::tuple<int32_t, int32_t, Index*, Status> sizes[] = {
        {-1, 3, nullptr, FFT_STATUS_BAD_ORDER},    {31, 3, nullptr, FFT_STATUS_BAD_ORDER},
        {28, 3, nullptr, FFT_STATUS_NULL_POINTER}, {28, 3, bytes, FFT_STATUS_BAD_FLAG},
        {28, 8, bytes, FFT_STATUS_BAD_ORDER},      {27, 8, bytes, FFT_STATUS_OK}};
    for (const auto& [order, flag, output, expected] : sizes)
        EXPECT_EQ(fft_spec_get_sizes_complex_d(order, flag, 0, bytes + 1, bytes + 2, output), expected);

    // Unlike above, the order 28 is refused here even before the missing memory and the bad flag.
    // A null spec pointer, tried with every row, comes before all of these.
    const std::tuple<int32_t, int32_t, bool, Status> specs[] = {{28, 3, false, FFT_STATUS_BAD_ORDER},
                                                                {2, 3, false, FFT_STATUS_NULL_POINTER},
                                                                {2, 3, true, FFT_STATUS_BAD_FLAG}};
    const auto memory = guarded_bytes(1000, 0);
    Spec* spec = nullptr;
    for (const auto& [order, flag, has_memory, expected] : specs) {
        void* block = has_memory ? memory.get() : nullptr;
        EXPECT_EQ(fft_spec_init_complex_d(&spec, order, flag, 0, block, nullptr), expected);
        EXPECT_EQ(fft_spec_init_complex_d(nullptr, order, flag, 0, block, nullptr), FFT_STATUS_NULL_POINTER);
    }
    EXPECT_EQ(spec, nullptr);
}

TEST(FftStatus, OfTransforms) {
    const Prepared<double, Data::real> real(100);
    // Room for 100 reals and the 2 more that the ccs layout needs.
    double x[102] = {1};
    EXPECT_EQ(fft_dft_forward_real_ccs_d(x, x, nullptr, nullptr), FFT_STATUS_NULL_POINTER);
    // The data pointers are null as well, so this also shows that the kind of the spec is checked
    // before them.
    EXPECT_EQ(fft_dft_forward_complex_d(nullptr, nullptr, real.spec, nullptr), FFT_STATUS_WRONG_KIND);
    // A refused free must leave the spec usable: the next calls need it, and the destructor of
    // `real` expects its own free to succeed.
    EXPECT_EQ(fft_dft_spec_free_real_s(real.spec), FFT_STATUS_WRONG_KIND);
    EXPECT_EQ(fft_dft_forward_real_ccs_d(x, nullptr, real.spec, nullptr), FFT_STATUS_NULL_POINTER);
    const ShortOfMemory memory;
    EXPECT_EQ(fft_dft_backward_real_packed_d(x, x, real.spec, nullptr), FFT_STATUS_NO_MEMORY);
    // The transform that got no memory must not have touched its data.
    EXPECT_EQ(x[1], 0);
}

TEST(FftStatus, ACreationThatFailsKeepsNothing) {
    for (const int32_t n : {2 * 997, 3 * 997}) {
        with_each_allocation_failing([n](const ShortOfMemory& memory) {
            const int64_t before = test_allocator.live_blocks;
            Spec* spec = nullptr;
            const Status status = fft_dft_spec_create_real_s(&spec, n, 8, 0);
            // Success is expected exactly when no allocation was refused, so a failure cannot be
            // passed over in silence.
            EXPECT_EQ(status, memory.refused_any() ? FFT_STATUS_NO_MEMORY : FFT_STATUS_OK);
            // Called after either outcome, so after a failed creation it gets whatever `spec` then
            // holds. The count of live blocks must be back at its start in both cases.
            fft_dft_spec_free_real_s(spec);
            EXPECT_EQ(test_allocator.live_blocks, before);
        });
    }
}

TEST(FftStatus, AScrambledCreationThatFailsKeepsNothing) {
    with_each_allocation_failing([](const ShortOfMemory& memory) {
        const int64_t before = test_allocator.live_blocks;
        Spec* spec = nullptr;
        const Status status = fft_dft_spec_create_complex_scrambled_d(&spec, 6000, FFT_SCALE_NONE, 0);
        EXPECT_EQ(status, memory.refused_any() ? FFT_STATUS_NO_MEMORY : FFT_STATUS_OK);
        fft_dft_spec_free_complex_scrambled_d(spec);
        EXPECT_EQ(test_allocator.live_blocks, before);
    });
}

TEST(FftArrays, ScaleHasItsSpecialFactors) {
    double x[] = {filler<double>(), 2, 3};
    EXPECT_EQ(fft_scale_d(1, x, 3), FFT_STATUS_OK);
    EXPECT_TRUE(is_identical(x[0], filler<double>()));
    // A factor of -0.0 must write plain zeros: a multiplication would turn 2 into -0.0, which
    // same_bits tells apart from 0.0.
    fft_scale_d(-0.0, x, 2), fft_scale_d(nan, x + 2, 1);
    EXPECT_TRUE(same_bits(x[0], 0.0) && same_bits(x[1], 0.0) && std::isnan(x[2]));
    // A null pointer is reported even when the length is bad too.
    EXPECT_EQ(std::pair(fft_scale_d(1, nullptr, 0), fft_scale_d(1, x, 0)),
              std::pair(FFT_STATUS_NULL_POINTER, FFT_STATUS_BAD_LENGTH));
}

TYPED_TEST(Fft, ConjugationInPlaceOnlyFlipsTheSignsOfImaginaryParts) {
    using C = Complex<TypeParam>;
    // The imaginary parts are -2, -1, 0, 1 and -0.0, so zeros of both signs have to flip as well.
    // Five numbers leave one over for code that works on two or four at a time.
    const TestVector<C> x(5, 1, [](Index i) { return i < 4 ? C{-1, TypeParam(i) - 2} : C{3, -0.0}; }, 1);
    const TestVector<C> before = x;
    const auto conjugate = pick<TypeParam>(fft_conj_inplace_kernel_s, fft_conj_inplace_kernel_d);
    EXPECT_EQ(conjugate(x.data(), 5), FFT_STATUS_OK);
    for (Index i = 0; i < 5; ++i) EXPECT_TRUE(is_identical(x[i], conj(before[i])));
}

TEST(FftArrays, ConjugatesOf16BitsSaturate) {
    constexpr int least = -32768;
    // The negative of -32768 does not fit into 16 bits and becomes 32767. A real part of -32768
    // has to stay as it is.
    const std::pair<ComplexInt16, int> numbers_and_conjugates[] = {
        {{1, 5}, -5}, {{least, 0}, 0}, {{-3, least}, 32767}, {{0, 32767}, -32767}, {{2, -1}, 1}};
    const Index n = std::size(numbers_and_conjugates);
    GuardedArray<ComplexInt16> x(n, {}, 1), copy(n, {}, 1), mirror(n, {}, 1), conjugates(n, {}, 1);
    for (Index i = 0; i < n; ++i) x.set(i, numbers_and_conjugates[i].first);

    // The copying kernels must run first, because the conjugation in place changes x, which then
    // serves as the expected result.
    fft_copy_and_mirror_conj_kernel_i16(x.data(), copy.data(), mirror.data(), n);
    EXPECT_TRUE(copy == x);
    fft_copy_conj_kernel_i16(x.data(), conjugates.data(), n);
    fft_conj_inplace_kernel_i16(x.data(), n);
    EXPECT_TRUE(conjugates == x);
    for (Index i = 0; i < n; ++i) {
        const auto& [number, conjugate] = numbers_and_conjugates[i];
        EXPECT_EQ(std::pair(x[i].re, int(x[i].im)), std::pair(number.re, conjugate));
        // The mirrored copy is conjugated and reversed: of five numbers, number 0 ends up at place
        // 4.
        EXPECT_TRUE(same_bits(mirror[n - 1 - i], x[i]));
    }
}

TYPED_TEST(Fft, SmallCodeletTable) {
    using R = TypeParam;
    using C = Complex<R>;
    const auto& table = pick<R>(fft_small_codelet_table_s, fft_small_codelet_table_d);
    Random random;
    for (Index n = 1; n <= 10; ++n) {
        // The same 2 * n random reals serve as n complex numbers for the first two rows and, by
        // their first n values, as real input for the other two.
        const TestVector<R> x(2 * n, 1, [&](Index) { return random.value<R>(); }), y = x;
        // Row 0 is the forward complex transform and row 1 the backward one, as 2 * row - 1 gives
        // the signs -1 and 1. The column is the length less one.
        for (const int row : {0, 1}) {
            table[row][n - 1](x.data(), y.data());
            EXPECT_TRUE(Fourier(n, 2 * row - 1)
                            .matches<C>([&](Index j) { return Wide(x[2 * j], x[2 * j + 1]); },
                                        [&](Index k) { return C{y[2 * k], y[2 * k + 1]}; }));
        }
        table[2][n - 1](x.data(), y.data());
        EXPECT_TRUE(Fourier(n, -1).matches<C>([&](Index j) { return widen(x[j]); },
                                              [&](Index k) { return spectrum_at(y, n, 'm', k); }));
        // Here x is read as a spectrum in the 'm' layout. The result must match the plain sums, so
        // this direction does not scale.
        table[3][n - 1](x.data(), y.data());
        EXPECT_TRUE(Fourier(n, 1).matches<R>([&](Index k) { return widen(spectrum_at(x, n, 'm', k)); },
                                             [&](Index j) { return y[j]; }));
    }
}

}  // namespace
}  // namespace vtr::test
