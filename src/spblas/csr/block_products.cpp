// C += alpha A B in CSR, where A is given by one triangle. Here alpha meets each entry, and an element of C
// takes three things in this order: the terms of its whole stored row, one by one; the mirror images that
// earlier rows send it; and its correction, which adds a unit diagonal and takes the excess back. Images from
// later rows follow.
//
// Only an upper triangle sends images to later rows. It needs one pass for the whole rows and one for the
// rest; all other kinds do everything in one.
#include "common/ordered_sum.hpp"
#include "spblas/csr/products.hpp"

namespace vtr::sparse {
namespace {

template <Element T, class I, Layout L>
struct BlockProduct {
    using Row = RowOf<T, L>;

    Csr<T, I> a;
    Factor<T> alpha;
    DenseColumns<const T, L> x;
    DenseColumns<T, L> y;
    bool column_major;

    VTR_INLINE Row term(Index p) const { return x[a.column(p)] * (a.value(p) * alpha); }

    // sum + term_at(p) for the positions in turn. In column-major floats, whole sixteens of entries go
    // through eight partial sums.
    template <class TermAt>
    VTR_INLINE Row add_terms(Row sum, Interval positions, TermAt term_at) const {
        Index p = positions.first;
        if constexpr (std::same_as<T, float> && (L == Layout::single || L == Layout::pair)) {
            if (column_major && p + 16 <= positions.end) {
                auto partial = values_of<8>([&](int lane) { return lane == 0 ? sum : Row::zero(); });
                for (const Index end = p + round_down(positions.size(), 16); p < end; p += 8) {
                    unroll<8>([&](int lane) { partial[lane] += term_at(p + lane); });
                }
                sum = fold::Halves::of(partial);
            }
        }
        for (; p < positions.end; ++p) sum += term_at(p);
        return sum;
    }
};

template <Element T, class I, Layout L>
void add_whole_rows(const BlockProduct<T, I, L> product) {
    product.a.for_each_row([&](Index i, Interval row) {
        product.y.set(i, product.add_terms(product.y[i], row, [&](Index p) { return product.term(p); }));
    });
}

enum class WholeRows { are_to_be_added, have_been_added };

// Sends the mirror images and corrects each row.
template <WholeRows Rows, Element T, class I, Layout L, class AnyHalf>
void finish_rows(const BlockProduct<T, I, L> product, const AnyHalf half) {
    using Row = RowOf<T, L>;
    const Csr<T, I>& a = product.a;
    const Factor<T> alpha = product.alpha;
    a.for_each_row([&](Index i, Interval row) {
        const Row x_i = product.x[i], scaled = x_i * alpha;
        Row excess = Row::zero();
        const auto mirror_or_collect = [&](Index p, Index j) VTR_INLINE_LAMBDA {
            if (AnyHalf::mirror == Mirror::added && half.is_inside(i, j)) {
                half.add_image(product.y, j, scaled * half.image_of(a.value(p)));
            } else if (AnyHalf::mirror == Mirror::subtracted && half.is_inside(i, j)) {
                half.add_image(product.y, j, x_i * (a.value(p) * alpha));
            } else if (half.is_excess(i, j)) [[unlikely]] {
                excess += product.term(p);
            }
        };

        Row sum = product.y[i];
        if constexpr (Rows == WholeRows::have_been_added) {
            a.for_each_entry(row, mirror_or_collect);
        } else {
            sum = product.add_terms(sum, row, [&](Index p) VTR_INLINE_LAMBDA {
                const Row term = product.term(p);
                mirror_or_collect(p, a.column(p));
                return term;
            });
        }
        if (half.unit) sum += scaled;
        product.y.set(i, sum - excess);
    });
}

// The passes of an upper triangle. All rows take the first before one takes the second, so a matrix that goes
// in parts goes twice.
enum class Step { add_whole_rows, finish_rows, both };

}  // namespace

template <Element T, class I>
void add_half_times_block(const Call<T, I>& call, Interval rows) {
    // body(product) for the groups of columns, and for all rows or parts of them.
    const auto for_each_product = [&](auto body) {
        for_each_group_of_call(
            call, Pass::over_rows, rows,
            [&]<Layout L>(Interval part, DenseColumns<const T, L> x, DenseColumns<T, L> y) {
                body(BlockProduct<T, I, L>{.a = Csr(call, part),
                                           .alpha = load_factor(call.alpha),
                                           .x = x,
                                           .y = y,
                                           .column_major = call.kind.base == 1});
            });
    };
    with_half(call.kind, [&]<Uplo Side, Mirror Images>(Half<Side, Images> half) {
        if constexpr (Side == Uplo::upper && Images != Mirror::none) {
            const auto take = [&](Step step) {
                for_each_product([=](const auto& product) {
                    if (step != Step::finish_rows) add_whole_rows(product);
                    if (step != Step::add_whole_rows) finish_rows<WholeRows::have_been_added>(product, half);
                });
            };
            if (goes_in_parts(call, Pass::over_rows, rows)) {
                take(Step::add_whole_rows);
                take(Step::finish_rows);
            } else {
                take(Step::both);
            }
        } else {
            for_each_product(
                [&](const auto& product) { finish_rows<WholeRows::are_to_be_added>(product, half); });
        }
    });
}

#define INSTANTIATE(p, T) VTR_INSTANTIATE_FOR_ROWS(add_half_times_block, T)
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::sparse
