// The direct correlation at rank 1, in the groups of four outputs that sums.hpp draws. An output of a group
// is (common stretch + head) + tail; the last outputs, and those of a group without a common stretch, are
// each one row of terms.
#include "conv/sums.hpp"

namespace vtr::conv {
namespace {

// How the inputs lie, as far as it changes the code of the loops.
enum class Layout {
    adjacent,  // unit steps and no decimation: the four outputs take neighbouring elements of y
    unit_steps,
    strided
};

template <Element D, Element A, Layout L, Order CommonOrder, Order RowOrder>
class LineKernel {
public:
    explicit LineKernel(const Problem<D>& problem)
        : x_(vector_at<(L != Layout::strided)>(problem.x.first, problem.x.strides[0])),
          y_(vector_at<(L != Layout::strided)>(problem.y.first, problem.y.strides[0])),
          z_(problem.z.first_row()),
          outputs_(problem.z.lengths[0]),
          axis_(axis_of(problem, 0)),
          origins_{problem.x.lowest, problem.y.lowest} {}

    void run() const {
        Index k = 0;
        while (k + group_size <= outputs_) {
            if (axis_.overlap_wholly(k, group_size)) {
                k = compute_inner_groups(k);
            } else {
                compute_group_at_edge(k);
                k += group_size;
            }
        }
        for (; k < outputs_; ++k) compute_alone(k);
    }

private:
    using Vector = std::conditional_t<L == Layout::strided, Strided<const D>, const D*>;
    using Sums = GroupSums<D, A>;

    Index decimation() const { return L == Layout::adjacent ? 1 : axis_.window.decimation; }

    // The sum of some terms of output k.
    [[gnu::noinline]] A sum_of(Index k, Interval indices) const {
        const Vector y = y_ + (axis_.window.position(k) + indices.first);
        return Row<D, A, RowOrder, Vector>{indices.size(), x_ + indices.first, y, origins_}.total();
    }

    void compute_alone(Index k) const { store_output(z_.at(k), sum_of(k, axis_.overlap(k))); }

    // Adds x[i] y[i + m decimation] to output m, one index i after the other.
    VTR_INLINE void add_one_by_one(Sums& sums, Vector x, Vector y, Interval indices) const {
        const Index distance = element(y, decimation()) - element(y, 0);
        const auto add = [&](Index i, Vector y_at_i) VTR_INLINE_LAMBDA {
            sums.add(factor_at<A>(element(x, i)),
                     vector_at<(L == Layout::adjacent)>(element(y_at_i, 0), distance));
        };

        // Where all terms go this way, a round takes two indices. g++ shares the loads of y between them
        // unless `opaque` hides that they meet, and sharing pays only if it spares conversions.
        Index i = indices.first;
        if constexpr (L == Layout::adjacent && CommonOrder.lanes == 1) {
            for (; i + 2 <= indices.end; i += 2) {
                const Vector y_at_i = y + opaque(i);
                add(i, y_at_i);
                add(i + 1, std::same_as<D, A> ? y + opaque(i + 1) : y_at_i + 1);
            }
        }
        for (; i < indices.end; ++i) add(i, y + opaque(i));
    }

    // The same for n indices in the lanes of the common order. Now a vector holds neighbouring terms of one
    // output.
    VTR_INLINE void add_in_lanes(Sums& sums, Vector x, Vector y, Index n) const {
        const Index apart = decimation();
        const auto terms = [=](auto at) VTR_INLINE_LAMBDA {
            const Factor<D, A> factor(load_as<A>(at, x));
            return values_of<group_size>([&](int m)
                                             VTR_INLINE_LAMBDA { return factor.times(at, y + m * apart); });
        };
        sums.set_values(ordered_sums<A, LaneRule<CommonOrder>, group_size>(n, terms, sums.values()));
    }

    // Of the group that starts at output k.
    VTR_INLINE Sums sum_common_stretch(Index k, Interval stretch) const {
        const Index n = stretch.size();
        const Vector x = x_ + stretch.first;
        const Vector y = y_ + (axis_.window.position(k) + stretch.first);
        const D* y_of_last_output = element(y, (group_size - 1) * decimation());
        const Interval in_lanes = terms_in_lanes<CommonOrder>(n, element(x, 0), y_of_last_output, origins_);

        Sums sums;
        if (in_lanes.size() == 0) {
            add_one_by_one(sums, x, y, {0, n});
        } else {
            add_one_by_one(sums, x, y, {0, in_lanes.first});
            add_in_lanes(sums, x + in_lanes.first, y + in_lanes.first, in_lanes.size());
            add_one_by_one(sums, x, y, {in_lanes.end, n});
        }
        return sums;
    }

    // The groups from output k on that use all of x, and so have neither heads nor tails. Answers the first
    // output behind them.
    [[gnu::noinline]] Index compute_inner_groups(Index k) const {
        const LineKernel kernel = *this;  // a copy, which no store to z can change
        const Index last_inner = (axis_.y_length - axis_.x_length - axis_.window.start) / decimation();
        const Index end = std::min(outputs_, last_inner + 1);
        for (; k + group_size <= end; k += group_size) {
            const Sums sums = kernel.sum_common_stretch(k, {0, kernel.axis_.x_length});
            if (kernel.z_.step == 1) {
                sums.store(kernel.z_.first + k);
            } else {
                sums.store(kernel.z_ + k);
            }
        }
        return k;
    }

    void compute_group_at_edge(Index k) const {
        const Interval common = axis_.common_stretch(k);
        if (common.size() < 1) {
            for (int m = 0; m < group_size; ++m) compute_alone(k + m);
            return;
        }

        const std::array<A, group_size> common_sums = sum_common_stretch(k, common).values();
        for (int m = 0; m < group_size; ++m) {
            const Interval overlap = axis_.overlap(k + m);
            A sum = common_sums[m];
            if (overlap.first < common.first) sum += sum_of(k + m, {overlap.first, common.first});
            if (common.end < overlap.end) sum += sum_of(k + m, {common.end, overlap.end});
            store_output(z_.at(k + m), sum);
        }
    }

    Vector x_, y_;
    Strided<D> z_;
    Index outputs_;
    Axis axis_;
    Origins<D> origins_;
};

// Cases that have the same orders share their code.
template <Element D, Element A, Steps S, Job J, bool Decimated>
void run_kernel(const Problem<D>& problem) {
    constexpr Layout contiguous_layout = Decimated ? Layout::unit_steps : Layout::adjacent;
    constexpr Layout layout = S == Steps::unit ? contiguous_layout : Layout::strided;
    constexpr Order common_order = orders<D, A>.common_order(S, J, Decimated);
    constexpr Order row_order = orders<D, A>.row_order(S, J);
    LineKernel<D, A, layout, common_order, row_order>(problem).run();
}

}  // namespace

template <Element D, Element A>
void correlate_line(const Problem<D>& problem, Job asked_for) {
    with_constant<Steps::unit, Steps::other, Steps::zero>(steps_of(problem), [&](auto steps) {
        with_constant<Job::convolution, Job::correlation>(asked_for, [&](auto job) {
            with_constant<false, true>(problem.windows[0].decimation > 1, [&](auto decimated) {
                run_kernel<D, A, decltype(steps)::value, decltype(job)::value, decimated>(problem);
            });
        });
    });
}

#define INSTANTIATE(D, A) template void correlate_line<D, A>(const Problem<D>&, Job);
VTR_FOR_DATA_AND_ARITHMETIC(INSTANTIATE)

}  // namespace vtr::conv
