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

    // Of these rows and columns of the call.
    VTR_INLINE BlockProduct(const Call<T, I>& call, Interval rows, DenseColumns<const T, L> columns_of_b,
                            DenseColumns<T, L> columns_of_c)
        : a(call, rows),
          alpha(load_factor(call.alpha)),
          x(columns_of_b),
          y(columns_of_c),
          column_major(call.kind.base == 1) {}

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

}  // namespace

template <Element T, class I>
void add_half_times_block(const Call<T, I>& call, Interval rows) {
    with_half(call.kind, [&]<Uplo Side, Mirror Images>(Half<Side, Images> half) {
        const auto finish = [&]<WholeRows Rows>(Constant<Rows>) {
            return [&](Interval part, auto x, auto y) {
                finish_rows<Rows>(BlockProduct(call, part, x, y), half);
            };
        };
        if constexpr (Side == Uplo::upper && Images != Mirror::none) {
            const auto add = [&](Interval part, auto x, auto y) {
                add_whole_rows(BlockProduct(call, part, x, y));
            };
            for_each_group_of_call(call, Pass::over_rows, rows, add,
                                   finish(Constant<WholeRows::have_been_added>{}));
        } else {
            for_each_group_of_call(call, Pass::over_rows, rows,
                                   finish(Constant<WholeRows::are_to_be_added>{}));
        }
    });
}

#define INSTANTIATE(p, T) VTR_INSTANTIATE_FOR_ROWS(add_half_times_block, T)
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::sparse
