// The direct correlation at ranks 2 to 7. Here the groups of four outputs that sums.hpp draws lie along
// dimension 1, so the common stretch, a head and a tail are each some rows of x.
//
// The terms of an output fill a box of indices of x. A slab is the part of the box that has the same indices
// from dimension 2 on; at rank 2 there is only one. An output first receives the terms of the common stretch
// of all slabs, one by one. Then each slab of its head, and then each of its tail, is summed on its own and
// added.
#include "conv/sums.hpp"

namespace vtr::conv {
namespace {

// The slabs of the outputs of one plane, which are those that have the same indices from dimension 2 on.
template <Element D>
class Slabs {
public:
    Slabs(const Problem<D>& problem, const Indices& plane)
        : x_(problem.x), y_(problem.y), x_first_(x_.first), y_first_(y_.first) {
        for (int d = 2; d < x_.rank; ++d) {
            const Interval overlap = axis_of(problem, d).overlap(plane[d]);
            counts_[d] = overlap.size();
            x_first_ += overlap.first * x_.strides[d];
            y_first_ += (overlap.first + problem.windows[d].position(plane[d])) * y_.strides[d];
        }
    }

    // body(x, y) with the addresses at which the indices of dimensions 0 and 1 are zero.
    template <class Body>
    VTR_INLINE void for_each(Body body) const {
        Indices slab{};
        do {
            body(x_first_ + x_.offset(slab, 2), y_first_ + y_.offset(slab, 2));
        } while (advance(slab, counts_, 2, x_.rank));
    }

private:
    const Array<const D>&x_, &y_;
    const D *x_first_, *y_first_;
    Indices counts_{};
};

// Computes the outputs of one plane. Output (k, l) has the index k in dimension 0 and l in dimension 1.
template <Element D, Element A, bool UnitSteps, Order RowOrder>
class PlaneKernel {
public:
    PlaneKernel(const Problem<D>& problem, const Indices& plane)
        : x_(problem.x),
          y_(problem.y),
          z_(problem.z),
          slabs_(problem, plane),
          z_first_(z_.first + z_.offset(plane, 2)),
          along_rows_(axis_of(problem, 0)),
          across_rows_(axis_of(problem, 1)) {}

    // Outputs are stored in this order, which shows when they share an element of z.
    void run() const {
        Index l = 0;
        for (; l + group_size <= z_.lengths[1]; l += group_size) compute_four_rows(l);
        for (; l < z_.lengths[1]; ++l) compute_row_alone(l);
    }

private:
    using Vector = std::conditional_t<UnitSteps, const D*, Strided<const D>>;

    // A block is the groups of some neighbouring k, which go side by side in two vectors for each of the four
    // rows.
    using BlockRow = SideBySide<D, A, 2>;
    static constexpr int block_width = BlockRow::outputs;

    D* output(Index k, Index l) const { return z_first_ + k * z_.strides[0] + l * z_.strides[1]; }

    // How far apart the elements of y are that the outputs of a group take for one element of x.
    Index distance_in_y() const { return across_rows_.window.decimation * y_.strides[1]; }

    // For output (k, l) and some rows of x: in each slab body(x, y, n) for each row of n terms, and then
    // end_of_slab().
    template <class Body, class EndOfSlab>
    VTR_INLINE void for_each_row(Index k, Index l, Interval rows, Body body, EndOfSlab end_of_slab) const {
        const Interval columns = along_rows_.overlap(k);
        const Index x_step = x_.strides[0], x_row_step = x_.strides[1];
        const Index y_step = y_.strides[0], y_row_step = y_.strides[1];
        const Index x_offset = columns.first * x_step + rows.first * x_row_step;
        const Index y_offset = (columns.first + along_rows_.window.position(k)) * y_step +
                               (rows.first + across_rows_.window.position(l)) * y_row_step;
        slabs_.for_each([&](const D* x_slab, const D* y_slab) VTR_INLINE_LAMBDA {
            for (Index row = 0; row < rows.size(); ++row) {
                const Vector x = vector_at<UnitSteps>(x_slab + x_offset + row * x_row_step, x_step);
                const Vector y = vector_at<UnitSteps>(y_slab + y_offset + row * y_row_step, y_step);
                body(x, y, columns.size());
            }
            end_of_slab();
        });
    }

    // sum + the terms that output (k, l) has in some rows of x, slab by slab.
    [[gnu::noinline]] A add_slabs(A sum, Index k, Index l, Interval rows) const {
        const Origins<D> origins{x_.lowest, y_.lowest};
        A slab_sum = zero<A>;
        const auto add_row = [&](Vector x, Vector y, Index n) VTR_INLINE_LAMBDA {
            slab_sum = Row<D, A, RowOrder, Vector>{n, x, y, origins}.added_to(slab_sum);
        };
        for_each_row(k, l, rows, add_row,
                     [&]() VTR_INLINE_LAMBDA { sum += std::exchange(slab_sum, zero<A>); });
        return sum;
    }

    // The same for the outputs (k, l) to (k + block_width - 1, l), if all their terms go one by one.
    VTR_INLINE void add_slabs_side_by_side(BlockRow& sums, Index k, Index l, Interval rows) const {
        BlockRow slab_sums;
        const auto add_row = [&](const D* x, const D* y, Index n) VTR_INLINE_LAMBDA {
            for (Index i = 0; i < n; ++i) slab_sums.add(factor_at<A>(x + i), y + opaque(i));
        };
        const auto add_slab = [&]() VTR_INLINE_LAMBDA { sums.add(std::exchange(slab_sums, {})); };
        for_each_row(k, l, rows, add_row, add_slab);
    }

    void compute_alone(Index k, Index l) const {
        store_output(output(k, l), add_slabs(zero<A>, k, l, across_rows_.overlap(l)));
    }

    // Adds head and tail to the sum of the common stretch, and stores the output.
    void finish(A sum, Index k, Index l, Interval common) const {
        const Interval overlap = across_rows_.overlap(l);
        if (overlap.first < common.first) sum = add_slabs(sum, k, l, {overlap.first, common.first});
        if (common.end < overlap.end) sum = add_slabs(sum, k, l, {common.end, overlap.end});
        store_output(output(k, l), sum);
    }

    // The outputs (k, l) to (k, l + 3).
    void compute_group(Index k, Index l, Interval common) const {
        const Index distance = distance_in_y();
        GroupSums<D, A> sums;
        const auto add_row = [&](Vector x, Vector y, Index n) VTR_INLINE_LAMBDA {
            for (Index i = 0; i < n; ++i)
                sums.add(factor_at<A>(element(x, i)), Strided<const D>{element(y, i), distance});
        };
        for_each_row(k, l, common, add_row, [] {});

        if (across_rows_.overlap_wholly(l, group_size)) {
            sums.store(Strided<D>{output(k, l), z_.strides[1]});
        } else {
            const std::array<A, group_size> values = sums.values();
            for (int m = 0; m < group_size; ++m) finish(values[m], k, l + m, common);
        }
    }

    // The same for the groups k to k + block_width - 1, which all use whole rows of x.
    void compute_block(Index k, Index l, Interval common) const {
        const Index distance = distance_in_y();
        std::array<BlockRow, group_size> sums;
        const auto add_row = [&](const D* x, const D* y, Index n) VTR_INLINE_LAMBDA {
            for (Index i = 0; i < n; ++i) {
                const Factor<D, A> factor = factor_at<A>(x + i);
                const D* column = y + opaque(i);  // g++ would else keep old loads of y, and spill a sum
                unroll<group_size>([&](int m)
                                       VTR_INLINE_LAMBDA { sums[m].add(factor, column + m * distance); });
            }
        };
        for_each_row(k, l, common, add_row, [] {});

        if (block_rows_lie_apart() && across_rows_.overlap_wholly(l, group_size)) {
            unroll<group_size>([&](int m) VTR_INLINE_LAMBDA { sums[m].store(output(k, l + m)); });
        } else {
            const auto values =
                values_of<group_size>([&](int m) VTR_INLINE_LAMBDA { return sums[m].values(); });
            for (int c = 0; c < block_width; ++c) {
                for (int m = 0; m < group_size; ++m) finish(values[m][c], k + c, l + m, common);
            }
        }
    }

    // The same where outputs have heads or tails, or no common stretch at all, if their terms go one by one.
    // Each row of the block then stands alone. Out of line, it leaves the loops of the other blocks their
    // registers.
    [[gnu::noinline]] void compute_block_at_edge(Index k, Index l, Interval common) const {
        for (int m = 0; m < group_size; ++m) {
            const Interval overlap = across_rows_.overlap(l + m);
            BlockRow sums;
            if (common.size() < 1) {
                add_slabs_side_by_side(sums, k, l + m, overlap);
            } else {
                const auto add_row = [&](const D* x, const D* y, Index n) VTR_INLINE_LAMBDA {
                    for (Index i = 0; i < n; ++i) sums.add(factor_at<A>(x + i), y + opaque(i));
                };
                for_each_row(k, l + m, common, add_row, [] {});
                if (overlap.first < common.first)
                    add_slabs_side_by_side(sums, k, l + m, {overlap.first, common.first});
                if (common.end < overlap.end)
                    add_slabs_side_by_side(sums, k, l + m, {common.end, overlap.end});
            }
            sums.store(output(k, l + m));
        }
    }

    void compute_four_rows(Index l) const {
        const Index width = z_.lengths[0];
        const Interval common = across_rows_.common_stretch(l);
        const bool has_edge_blocks =
            !across_rows_.overlap_wholly(l, group_size) && block_rows_lie_apart() && terms_go_one_by_one();
        Index k = 0;
        while (k < width) {
            if (has_edge_blocks && has_block_at(k)) {
                if constexpr (UnitSteps) compute_block_at_edge(k, l, common);
                k += block_width;
            } else if (common.size() < 1) {
                for (int m = 0; m < group_size; ++m) compute_alone(k, l + m);
                ++k;
            } else if (has_block_at(k)) {
                if constexpr (UnitSteps) compute_block(k, l, common);
                k += block_width;
            } else {
                compute_group(k, l, common);
                ++k;
            }
        }
    }

    // The outputs (k, l) to (k + block_width - 1, l), if their terms go one by one anyway.
    void compute_side_by_side(Index k, Index l) const {
        BlockRow sums;
        add_slabs_side_by_side(sums, k, l, across_rows_.overlap(l));
        sums.store(Strided<D>{output(k, l), z_.strides[0]});
    }

    // A row of outputs that belongs to no group.
    void compute_row_alone(Index l) const {
        const bool allows_blocks = terms_go_one_by_one();
        Index k = 0;
        while (k < z_.lengths[0]) {
            if (allows_blocks && has_block_at(k)) {
                if constexpr (UnitSteps) compute_side_by_side(k, l);
                k += block_width;
            } else {
                compute_alone(k, l);
                ++k;
            }
        }
    }

    bool terms_go_one_by_one() const { return Row<D, A, RowOrder, Vector>::goes_one_by_one(x_.lengths[0]); }

    // Whether the outputs of a block can be stored row by row, because no two of them share an element of z.
    bool block_rows_lie_apart() const { return z_.strides[0] == 1 && std::abs(z_.strides[1]) >= block_width; }

    bool has_block_at(Index k) const {
        return UnitSteps && along_rows_.window.decimation == 1 && k + block_width <= z_.lengths[0] &&
               along_rows_.overlap_wholly(k, block_width);
    }

    const Array<const D>&x_, &y_;
    const Array<D>& z_;
    Slabs<D> slabs_;
    D* z_first_;
    Axis along_rows_, across_rows_;
};

}  // namespace

template <Element D, Element A>
void correlate_grid(const Problem<D>& problem) {
    with_constant<Steps::unit, Steps::other, Steps::zero>(steps_of(problem), [&](auto steps) {
        using Kernel = PlaneKernel<D, A, steps == Steps::unit, orders<D, A>.grid_row_order(steps)>;
        Indices plane{};
        do {
            Kernel(problem, plane).run();
        } while (advance(plane, problem.z.lengths, 2, problem.rank()));
    });
}

// The kernel is slower in rows of outputs that are left over from the groups, or that lie at an edge. There
// each row of terms also takes as long as some thirty more, unless it goes side by side with others.
template <Element D, Element A>
double cost_of_grid_correlation(const Problem<D>& problem) {
    constexpr Order row_order = orders<D, A>.grid_row_order(Steps::unit);
    const Index width = problem.x.lengths[0];
    const Index extra_terms = Row<D, A, row_order, const D*>::goes_one_by_one(width) ? 0 : 30;

    const Index rows = problem.z.lengths[1];
    const Index rows_at_edge = axis_of(problem, 1).overlap_wholly(0, rows) ? 0 : group_size;
    const double slow_share = std::min(1.0, double(rows % group_size + rows_at_edge) / rows);

    // An element of x meets each element of y at one position, and so has a term in at most so many outputs.
    double outputs = 1;
    for (int d = 0; d < problem.rank(); ++d) {
        const Index meetings = problem.y.lengths[d] / problem.windows[d].decimation + 1;
        outputs *= std::min(problem.z.lengths[d], meetings);
    }
    const double rows_of_terms = outputs * (problem.x.count() / width);
    return rows_of_terms * (width + slow_share * (width + extra_terms));
}

#define INSTANTIATE(D, A)                                  \
    template void correlate_grid<D, A>(const Problem<D>&); \
    template double cost_of_grid_correlation<D, A>(const Problem<D>&);
VTR_FOR_DATA_AND_ARITHMETIC(INSTANTIATE)

}  // namespace vtr::conv
