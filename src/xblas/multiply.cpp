// Chooses the arithmetic, has the sums of a block of rows computed, and combines them with alpha and beta.
#include "xblas/row_sums.hpp"

namespace vtr::xblas {
namespace {

// body(i, Constant<count>) for `count` rows from i on, until all `rows` are done. With an increment of 0,
// each row must see what the one before it has written.
template <class Math, class Body>
VTR_INLINE void for_rows_of_y(Interval rows, Index increment, Body body) {
    Index i = rows.first;
    if (increment != 0) {
        // Eleven rows in four lanes go as vectors at 0 and 4, then as single rows 8, 9 and 10.
        for (; i + Math::lanes <= rows.end; i += Math::lanes) body(i, Constant<Math::lanes>{});
    }
    // A single row fills all lanes with the same element, and write<1> stores only the first.
    for (; i < rows.end; ++i) body(i, Constant<1>{});
}

template <class Math, class Number>
VTR_INLINE Number in_all_lanes(const typename Math::Data& value) {
    return Math::template prepare<Number>(Math::template read<1>(&value, 0));
}

// y := beta y. A real product is rounded only once in any case, so it needs no other arithmetic than its own.
template <class Math, Element T>
void scale_y(Index rows, T beta, Strided<T> y) {
    // Each part of a complex product is a sum of two real products, so its rounding depends on
    // Math.
    if constexpr (is_complex<T>) {
        const auto factor = in_all_lanes<Math, typename Math::Factor>(beta);
        for_rows_of_y<Math>({0, rows}, y.step, [&](Index i, auto count) VTR_INLINE_LAMBDA {
            Math::template write<count>(Math::prepare(Math::template read<count>(y, i)) * factor, y, i);
        });
    } else {
        for (Index i = 0; i < rows; ++i) y.set(i, y[i] * beta);
    }
}

// Skipping can change results: as a complex factor, 1 + 0i turns an infinite real part into a NaN
// imaginary part, since infinity times 0 is formed.
constexpr bool applies(Shortcut shortcut, bool holds, bool other_holds) {
    return holds && (shortcut == Shortcut::always || (shortcut == Shortcut::if_both && other_holds));
}

template <class Math, Element T>
[[gnu::noinline]] void multiply_in(const Conventions& conventions, std::span<const Region<T>> a,
                                   const Operands<T>& operands) {
    using Sum = typename Math::Sum;
    const Strided<T> y = operands.y;
    // Under full_sums a zero alpha still goes through the sums, so a NaN in A or x reaches y.
    // Otherwise neither is read.
    if (is_zero(operands.alpha) && conventions.zero_alpha != ZeroAlpha::full_sums) {
        if (is_zero(operands.beta) && conventions.zero_alpha == ZeroAlpha::scales_or_clears_y) {
            for (Index i = 0; i < operands.rows; ++i) y.set(i, zero<T>);
        } else {
            // This multiplies even if beta is 0, so a NaN in y survives.
            scale_y<Math>(operands.rows, operands.beta, y);
        }
        return;
    }

    const bool unit_alpha = is_one(operands.alpha), zero_beta = is_zero(operands.beta);
    const bool skips_alpha = applies(conventions.unit_alpha, unit_alpha, zero_beta);
    const bool skips_y = applies(conventions.zero_beta, zero_beta, unit_alpha);
    const Tail tail = conventions.tail;
    // Alpha multiplies finished sums, whereas beta multiplies elements of y as read, hence the two
    // types.
    const auto alpha = in_all_lanes<Math, typename Math::Alpha>(operands.alpha);
    const auto beta = in_all_lanes<Math, typename Math::Factor>(operands.beta);
    const auto times_alpha = [&](Sum sum) VTR_INLINE_LAMBDA { return skips_alpha ? sum : sum * alpha; };

    // Both live on the stack and are reused, as compute clears them for each block. In extra
    // precision, complex sums take 4 x 256 doubles, or 8 KiB, each.
    RowSums<Math> head_sums, tail_sums;
    // A block must not be higher than block_height, the capacity of the sums.
    for_each_block(operands.rows, block_height, [&](Index top, Index height) VTR_INLINE_LAMBDA {
        const Interval rows{top, top + height};
        head_sums.compute(a, rows, operands.columns, operands.x);
        if (tail != Tail::none) tail_sums.compute(a, rows, operands.columns, operands.tail_x);

        for_rows_of_y<Math>(rows, y.step, [&](Index i, auto count) VTR_INLINE_LAMBDA {
            Sum result = head_sums.template get<count>(i);
            if (tail == Tail::added_before_alpha) result = result + tail_sums.template get<count>(i);
            result = times_alpha(result);
            // Alpha is applied to each sum before the addition; factoring it out would change the
            // last bits.
            if (tail == Tail::added_after_alpha)
                result = result + times_alpha(tail_sums.template get<count>(i));
            // The term of y comes last. If it is skipped, y is not read and its old contents
            // cannot matter.
            if (!skips_y) result = result + Math::prepare(Math::template read<count>(y, i)) * beta;
            Math::template write<count>(result, y, i);
        });
    });
}

}  // namespace

template <Element T>
void multiply(Precision precision, const Conventions& conventions, std::span<const Region<T>> a,
              const Operands<T>& operands) {
    // This comes before any arithmetic, so y is not even rewritten. Under full_sums it is the only
    // way out for a zero alpha.
    if (conventions.skips_identity && is_zero(operands.alpha) && is_one(operands.beta)) return;
    switch (precision) {
    case Precision::at_least_single:
        multiply_in<Arithmetic<T, Plain<RealOf<T>>>>(conventions, a, operands);
        break;
    case Precision::at_least_double:
        multiply_in<Arithmetic<T, Plain<double>>>(conventions, a, operands);
        break;
    case Precision::extra: multiply_in<Arithmetic<T, Extra<RealOf<T>>>>(conventions, a, operands); break;
    }
}

// The template is defined only in this file, so entries.cpp links to these instances. Both use the
// same list of types.
#define INSTANTIATE(letter, T) \
    template void multiply(Precision, const Conventions&, std::span<const Region<T>>, const Operands<T>&);
VTR_FOR_ALL_PRECISIONS(INSTANTIATE)

}  // namespace vtr::xblas
