// A transform of n complex values counts as 5 n log2(n) operations, one of reals as half of that. Tables and
// work area are ready, except in the cases that time the making of a spec.
#include <malloc.h>

#include "fft/fft.hpp"
#include "fft/steps.hpp"
#include "support/bench.hpp"

namespace vtr::bench {
namespace {

using namespace fft;

// A spec with its arrays. Split data lies in the two halves of one block, which is the hard case.
template <RealElement R, Data D>
class ForwardTransform {
public:
    using Kind = SpecsByLength<R, D>;

    // Arrays of n + 1 complex values serve all kinds of data: split parts take 2 n reals and a ccs
    // spectrum 2 (n / 2 + 1), so for n = 20 that is 40 and 22 of the 42 reals there are. y_ starts
    // as a copy of x_, so its memory has been written before the first timed run.
    explicit ForwardTransform(Index n) : n_(n), x_(random_values<Complex<R>>(n + 1)), y_(x_) {
        Index bytes = 0;
        Kind::create(&spec_, n, FFT_SCALE_NONE, 0);
        // The size of the work area is asked of the finished spec, so the spec must be created
        // first and the area resized before any run.
        Kind::get_buffer_size(spec_, &bytes);
        work_.resize(bytes);
    }
    // The destructor frees the spec, so a copy would free it twice.
    ForwardTransform(const ForwardTransform&) = delete;
    ~ForwardTransform() { Kind::free(spec_); }

    // The kind of data is settled at compile time, so no choice falls into the timed call.
    // Scrambled data shares the last branch with ordered complex data; what differs lies in the
    // Kind that was chosen by D.
    void run() {
        constexpr Direction forward = Direction::forward;
        const R* x = as_reals(x_.data());
        R* y = as_reals(y_.data());
        if constexpr (D == Data::real) {
            Kind::template run_real<forward, Layout::ccs>(x, y, spec_, work_.data());
        } else if constexpr (D == Data::split) {
            // Imaginary parts begin n reals after the real parts. For n = 4096 in single precision
            // that is 16384 bytes, a multiple of 4096, so the two parts of a value have the same
            // offset within a page.
            Kind::template run_split<forward>(x, x + n_, y, y + n_, spec_, work_.data());
        } else {
            Kind::template run_complex<forward>(x_.data(), y_.data(), spec_, work_.data());
        }
    }

private:
    Index n_;
    Spec* spec_ = nullptr;
    std::vector<Complex<R>> x_, y_;
    std::vector<char> work_;
};

using Lengths = std::initializer_list<Index>;

template <RealElement R>
std::string case_name(const std::string& kind, Index n) {
    return "fft/" + letter<R> + "/" + kind + "/" + std::to_string(n);
}

// Each length becomes a case of its own, and its spec and arrays are made when the case runs, not
// when it is registered.
template <RealElement R, Data D>
void add_against_peak(const std::string& kind, Lengths lengths) {
    for (const Index n : lengths) {
        add(case_name<R>(kind, n), [=](Run& run) {
            ForwardTransform<R, D> transform(n);
            // For n = 1024 this is 5 * 1024 * 10 = 51200, or 25600 for reals. It depends on n
            // alone, so whatever extra work an awkward length needs shows as a smaller share of
            // the peak.
            const double operations = (D == Data::real ? 2.5 : 5) * n * std::log2(n);
            run.against(peak<R>(), operations, [&] { transform.run(); });
        });
    }
}

// Measures creating and freeing a spec in units of one transform of the same length. The figure
// tells how many transforms it takes before a spec has paid for itself.
template <RealElement R, Data D>
void add_making_of_spec(const std::string& kind, Lengths lengths) {
    for (const Index n : lengths) {
        add(case_name<R>("make_" + kind, n), [=](Run& run) {
            // Freed blocks stay with the process, so that page faults on fresh memory are not timed.
            mallopt(M_MMAP_THRESHOLD, 32 << 20);
            // The setting before this one takes blocks below 32 MiB from the heap instead of
            // mapping them one by one; this one lets up to 64 MiB of free memory remain at its
            // end. Both hold for the whole process, so for later cases too.
            mallopt(M_TRIM_THRESHOLD, 64 << 20);
            ForwardTransform<R, D> transform(n);
            const auto transform_once = [&] { transform.run(); };
            run.in_units_of("a transform", transform_once, [&] {
                // A second spec, apart from the one that the reference transform goes on using.
                Spec* spec = nullptr;
                SpecsByLength<R, D>::create(&spec, n, FFT_SCALE_NONE, 0);
                SpecsByLength<R, D>::free(spec);
            });
        });
    }
}

// The unit is the ordered transform of the same length, so a figure below one is the share that is
// left when the order of the result does not matter.
template <RealElement R>
void add_scrambled(Lengths lengths) {
    for (const Index n : lengths) {
        add(case_name<R>("scrambled", n), [=](Run& run) {
            ForwardTransform<R, Data::complex> ordered(n);
            ForwardTransform<R, Data::scrambled> scrambled(n);
            const auto in_order = [&] { ordered.run(); };
            run.in_units_of("ordered", in_order, [&] { scrambled.run(); });
        });
    }
}

// The same transform by the single steps of steps.hpp, in the two ways that are drawn there.
template <RealElement R>
class TransformBySteps {
public:
    // The 16 spare bytes let the table start at a multiple of 16 and still fit. The roots are
    // built inside root_memory_, which must therefore be declared before roots_.
    explicit TransformBySteps(Index n)
        : n_(n),
          x_(random_values<Complex<R>>(n)),
          y_(n),
          work_(n),
          root_memory_(RootTable::bytes(n) + 16),
          roots_(n, align_up(root_memory_.data(), 16)) {
        // One prepared transform of length n / 8 serves all eight columns.
        column_.prepare(n / 8);
    }

    // The bit-reversed copy puts the values where joining in place needs them; with 8 values,
    // numbers 1 and 4 would change places. It needs a power of two for n. All joining happens in
    // y_, so x_ can serve the next call.
    void by_halves() {
        copy_with_reversed_bits(x_.data(), y_.data(), n_);
        join_neighbours<Direction::forward>(y_.data(), n_, 1, roots_, 512);
    }
    // Splits the values into eight columns of m, transforms them two at a time and joins the
    // results in y_. For this n must be a multiple of 8.
    void by_columns() {
        const Index m = n_ / 8;
        R* y = as_reals(y_.data());
        // Column c goes to the complex position c * m, which is 2 * c * m in reals. For n = 1024
        // the pair at c = 2 starts at real 512 and fills 4 m = 512 reals, up to where the next
        // pair begins.
        for (Index c = 0; c < 8; c += 2)
            transform_column_pair<Direction::forward, R>(x_.data() + c, y + 2 * c * m, m, column_,
                                                         work_.data());
        // Source and target are the same memory, once seen as reals and once as complex values.
        join_columns<Direction::forward, R>(y, y_.data(), m, m, roots_);
    }

private:
    Index n_;
    std::vector<Complex<R>> x_, y_, work_;
    std::vector<std::byte> root_memory_;
    RootTable roots_;
    OwningComplexTransform<R> column_;
};

template <RealElement R>
void add_steps(Lengths lengths) {
    // The way is a pointer to a member function, so both ways share this code. The unit is the
    // complete transform of the same length.
    const auto add_way = [](const std::string& kind, Index n, auto way) {
        add(case_name<R>(kind, n), [=](Run& run) {
            ForwardTransform<R, Data::complex> whole(n);
            TransformBySteps<R> steps(n);
            run.in_units_of("a transform", [&] { whole.run(); }, [&] { (steps.*way)(); });
        });
    };
    for (const Index n : lengths) {
        add_way("halves", n, &TransformBySteps<R>::by_halves);
        add_way("columns", n, &TransformBySteps<R>::by_columns);
    }
}

// The defining sum with a table of roots: what a user would write for a short length.
template <RealElement R>
void add_against_plain_sums(Lengths lengths) {
    using C = Complex<R>;
    for (const Index n : lengths) {
        add(case_name<R>("short", n), [=](Run& run) {
            ForwardTransform<R, Data::complex> transform(n);
            const std::vector<C> x = random_values<C>(n);
            std::vector<C> y(n), roots(n);
            // The conjugate gives the forward sign, and rounding to R comes after the root has
            // been computed.
            for (Index k = 0; k < n; ++k) roots[k] = conj(rounded<R>(unit_root(k, n)));
            const auto plain_sums = [&] {
                for (Index k = 0; k < n; ++k) {
                    C sum{};
                    Index angle = 0;
                    for (Index j = 0; j < n; ++j) {
                        sum += x[j] * roots[angle];
                        angle += k;
                        // Both angle and k are below n, so one subtraction brings the sum back
                        // into the table: n = 7 and k = 3 give 0, 3, 6, 2, 5, 1, 4.
                        if (angle >= n) angle -= n;
                    }
                    y[k] = sum;
                }
            };
            run.against_loop(plain_sums, [&] { transform.run(); });
        });
    }
}

template <RealElement R>
void add_cases() {
    const auto add_complex = [](Lengths lengths) { add_against_peak<R, Data::complex>("complex", lengths); };
    // Powers of two, from 16 up to 4194304 values.
    add_complex({16, 32, 64, 128, 256, 512, 1024, 2048, 4096, 16384, 65536, 1 << 20, 1 << 22});
    add_complex({20, 25, 31});                                                         // in one piece
    add_complex({40, 48, 56, 60, 120, 360, 480, 720, 1000, 1080, 1920, 3600, 48000});  // small factors
    add_complex({250, 750, 625, 729, 1155, 3125, 19683});                              // with padding
    add_complex({47, 61, 67, 89, 1023, 1025, 2047, 7921});                             // large prime factors
    add_complex({97, 1009, 2049});                                                     // by convolution

    add_against_peak<R, Data::real>("real",
                                    {20, 25, 31, 32, 1024, 65536, 60, 100, 500, 1000, 1500, 44100, 48000});
    // These lengths are all odd, so their spectrum has (n + 1) / 2 complex values: 53 for 105.
    add_against_peak<R, Data::real>("real", {105, 1155, 2187, 3125, 19683, 1009});
    add_against_peak<R, Data::split>("split", {28, 1024, 4096, 16384, 65536});
    add_scrambled<R>({6000, 48000, 100'000, 1'000'000});
    // Both ways of TransformBySteps need powers of two that are at least 8.
    add_steps<R>({1024, 65536});
    add_making_of_spec<R, Data::complex>("complex", {64, 1024, 4096, 65536, 1009});
    add_making_of_spec<R, Data::real>("real", {1024, 4096, 65536});
    add_against_plain_sums<R>({2, 3, 7, 17, 30});
}

const Suite suite([] {
    add_cases<double>();
    add_cases<float>();
});

}  // namespace
}  // namespace vtr::bench
