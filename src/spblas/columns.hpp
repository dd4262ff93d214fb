// The dense side of a sparse kernel. A kernel is written for one column of B and C, which it calls x and y:
//
//     y.add(i, x[j] * value);
//
// But x and y may stand for a group of columns. Then x[j] is row j of the group, held in registers, and the
// same line serves them all. Each stored entry is fetched once for the group, and every column still sees the
// same operations in the same order, so its bits do not depend on how the columns were grouped.
#pragma once

#include "common/loops.hpp"
#include "common/prefetch.hpp"
#include "spblas/call.hpp"

// A kernel is a function of its own with all its pieces inlined, so that each gets the registers to itself.
#define VTR_KERNEL [[gnu::noinline]] VTR_FLATTEN

// For a kernel of which g++ would make a copy with fewer parameters, since it does not flatten the copy.
#ifdef __clang__
#define VTR_NOT_COPIED
#else
#define VTR_NOT_COPIED [[gnu::noclone]]
#endif

namespace vtr::sparse {

// One number in a register: a complex one fills a vector.
template <Element T>
using Factor = std::conditional_t<is_complex<T>, Vec<T>, T>;

template <Element T>
VTR_INLINE Factor<T> load_factor(const T* address) {
    if constexpr (is_complex<T>) {
        return Vec<T>::template load<1>(address);
    } else {
        return load(address);
    }
}

// How all sparse solves form a complex quotient.
template <Element T>
inline constexpr Division division =
    std::same_as<T, Complex<double>> ? Division::by_reciprocal : Division::twice;

// One row of a group of columns, in Count registers.
template <class Register, int Count>
struct Values {
    Register registers[Count];

    // Register r is value_at(r).
    template <class ValueAt>
    VTR_INLINE static Values of(ValueAt value_at) {
        Values all;
        unroll<Count>([&](int r) VTR_INLINE_LAMBDA { all.registers[r] = value_at(r); });
        return all;
    }
    VTR_INLINE static Values zero() {
        return of([](int) { return Register{}; });
    }

    VTR_INLINE friend Values operator+(Values x, Values y) {
        return of([&](int r) { return x.registers[r] + y.registers[r]; });
    }
    VTR_INLINE friend Values operator-(Values x, Values y) {
        return of([&](int r) { return x.registers[r] - y.registers[r]; });
    }
    VTR_INLINE Values& operator+=(Values other) { return *this = *this + other; }
    VTR_INLINE Values& operator-=(Values other) { return *this = *this - other; }

    template <class AnyFactor>
    VTR_INLINE friend Values operator*(Values x, AnyFactor factor) {
        return of([&](int r) { return x.registers[r] * factor; });
    }

    template <Element T>
    VTR_INLINE friend Values operator/(Values x, T d) {
        if constexpr (RealElement<Register>) {
            return of([&](int r) { return x.registers[r] / d; });
        } else {
            const Divisor<T, division<T>> divisor(d);
            return of([&](int r) { return x.registers[r] / divisor; });
        }
    }
};

// The kinds of group. A piece is some neighbouring columns of a row-major block.
enum class Layout {
    single,           // one column whose elements are neighbours
    pair,             // two columns in any layout; with a step of 0 across, one column twice
    short_row_piece,  // 16 bytes of each row
    row_piece,        // 32 bytes
    long_row_piece,   // 128 bytes
};

template <class T>
constexpr int columns_in(Layout layout) {
    switch (layout) {
    case Layout::single: return 1;
    case Layout::pair: return 2;
    case Layout::short_row_piece: return 16 / sizeof(T);
    case Layout::row_piece: return 32 / sizeof(T);
    default: return 128 / sizeof(T);
    }
}

// A group of columns. T is const in one that is only read.
template <class T, Layout L>
struct DenseColumns {
    using Element = std::remove_const_t<T>;
    static constexpr int count = columns_in<T>(L);
    static constexpr int lanes = std::min(count, Vec<Element>::lanes);
    using Row = Values<std::conditional_t<L == Layout::single, Factor<Element>, Vec<Element>>, count / lanes>;

    T* data;
    Index down, across;  // the steps to the next row and to the next column

    VTR_INLINE Row operator[](Index i) const {
        return Row::of([&](int r) VTR_INLINE_LAMBDA {
            if constexpr (L == Layout::single) {
                return load_factor<Element>(data + i);
            } else {
                return Cursor<lanes>{r * lanes}.load(row(i));
            }
        });
    }

    VTR_INLINE void set(Index i, Row values) const {
        unroll<count / lanes>([&](int r) VTR_INLINE_LAMBDA {
            if constexpr (L == Layout::single && !is_complex<Element>) {
                store(data + i, values.registers[r]);
            } else {
                Cursor<lanes>{r * lanes}.store(row(i), values.registers[r]);
            }
        });
    }
    VTR_INLINE void add(Index i, Row term) const { set(i, (*this)[i] + term); }
    VTR_INLINE void subtract(Index i, Row term) const { set(i, (*this)[i] - term); }

    // For a solve from the last row: asks for a row that it will soon reach. The processor foresees single
    // columns itself.
    VTR_INLINE void prefetch_before_row(Index i) const {
        if constexpr (L != Layout::single && L != Layout::pair) prefetch(row(i - 4), count);
    }

    // The same columns from row i on.
    VTR_INLINE DenseColumns from_row(Index i) const {
        return {data + (L == Layout::single ? i : i * down), down, across};
    }

private:
    VTR_INLINE auto row(Index i) const {
        if constexpr (L == Layout::pair) {
            return Strided<T>{data + i * down, across};
        } else {
            return data + (L == Layout::single ? i : i * down);
        }
    }
};

template <Element T, Layout L>
using RowOf = typename DenseColumns<T, L>::Row;

// The dense operands of a call: some columns of B and C, or one vector of each. A solve has no B.
template <Element T>
struct DenseOperands {
    const T* b = nullptr;
    Index ldb = 0;
    T* c = nullptr;
    Index ldc = 0;
    Interval columns = {0, 1};
    bool row_major = false;

    // In column-major operands.
    const T* column_of_b(Index j) const { return b + j * ldb; }
    T* column_of_c(Index j) const { return c + j * ldc; }

    // The group that starts at column j of b or c. A pair at the last column holds that column twice.
    template <Layout L, class U>
    DenseColumns<U, L> group(U* block, Index ld, Index j) const {
        const Index down = row_major ? ld : 1, across = row_major ? 1 : ld;
        return {block ? block + j * across : nullptr, down, j + 1 < columns.end ? across : 0};
    }
};

// The vectors of a call, or the columns of its range.
template <Element T, class I>
DenseOperands<T> dense_operands_of(const Call<T, I>& call) {
    return {.b = call.b,
            .ldb = call.ldb ? load(call.ldb) : 0,
            .c = call.c,
            .ldc = call.ldc ? load(call.ldc) : 0,
            .columns = call.has_blocks() ? call.range() : Interval{0, 1},
            .row_major = call.has_blocks() && call.kind.base == 0};
}

// Which pieces of a row-major block a kernel is compiled for: only row_piece, or all three.
enum class Pieces { of_one_size, of_all_sizes };

// kernel(x, y) for groups that cover all the columns, the widest groups first. Nothing outside the columns is
// stored, not even its own value: another thread owns it.
template <Pieces Sizes = Pieces::of_one_size, Element T, class Kernel>
VTR_INLINE void for_each_column_group(const DenseOperands<T>& dense, Kernel kernel) {
    Index j = dense.columns.first;
    const auto take_groups = [&]<Layout L>(Constant<L>, Index fewest_columns) {
        for (; j + fewest_columns <= dense.columns.end; j += columns_in<T>(L)) {
            kernel(dense.template group<L>(dense.b, dense.ldb, j),
                   dense.template group<L>(dense.c, dense.ldc, j));
        }
    };
    const auto take_pieces = [&]<Layout L>(Constant<L> layout) { take_groups(layout, columns_in<T>(L)); };

    if (dense.row_major) {
        constexpr bool all_sizes = Sizes == Pieces::of_all_sizes;
        constexpr bool short_piece_is_of_use = columns_in<T>(Layout::short_row_piece) > 1;
        if constexpr (all_sizes) take_pieces(Constant<Layout::long_row_piece>{});
        take_pieces(Constant<Layout::row_piece>{});
        if constexpr (all_sizes && short_piece_is_of_use) take_pieces(Constant<Layout::short_row_piece>{});
    }
    // The elements of a row-major column are not neighbours, so a last one goes as a pair too.
    take_groups(Constant<Layout::pair>{}, dense.row_major ? 1 : 2);
    take_groups(Constant<Layout::single>{}, 1);
}

// Runs kernel() as a function of its own, with all that it calls inlined. The kernel should build its views
// of the call itself: then they are born in registers, whereas passing them costs as much as ten short rows.
template <class Kernel>
VTR_KERNEL void run_kernel(const Kernel& kernel) {
    kernel();
}

// The same for kernel(part, x, y). The ends of the part go in registers: read from memory as a pair, just
// after they were written, they would stall a short call.
template <class Kernel, class X, class Y>
VTR_KERNEL VTR_NOT_COPIED void run_kernel(const Kernel& kernel, Index first, Index end, const X& x,
                                          const Y& y) {
    kernel(Interval{first, end}, x, y);
}

// For a diagonal matrix: runs kernel(add), where add(i, factor) adds that multiple of row i of B to row i of
// C. In a row-major block that is one loop along the row, since groups of columns would fetch each row once
// for every group. A small number of columns is a constant, so that the loop unrolls.
template <Element T, class Kernel>
VTR_INLINE void run_diagonal_kernel(const DenseOperands<T>& dense, Kernel kernel) {
    if (!dense.row_major) {
        for_each_column_group(dense, [&](auto x, auto y) {
            run_kernel([&] { kernel([=](Index i, Factor<T> factor) { y.add(i, x[i] * factor); }); });
        });
        return;
    }
    with_constant<1, 2, 3, 4, 8, 16, 0>(dense.columns.size(), [&](auto constant) {
        run_kernel([&] {
            const Index n = constant == 0 ? dense.columns.size() : constant;
            const T* b = dense.b + dense.columns.first;
            T* c = dense.c + dense.columns.first;
            kernel([=, ldb = dense.ldb, ldc = dense.ldc](Index i, Factor<T> factor) {
                for_each_vector<T, 2>(n, [=, x = b + i * ldb, y = c + i * ldc](auto at) {
                    at.store(y, at.load(y) + at.load(x) * factor);
                });
            });
        });
    });
}

// y += alpha x over m rows. Unlike axpy it has no shortcut for an alpha of zero.
template <Element T, Layout L>
VTR_KERNEL void add_identity(Index m, Factor<T> alpha, DenseColumns<const T, L> x, DenseColumns<T, L> y) {
    for (Index i = 0; i < m; ++i) y.add(i, x[i] * alpha);
}

// The same for all columns.
template <Element T>
void add_identity(Index m, Factor<T> alpha, const DenseOperands<T>& dense) {
    run_diagonal_kernel(dense, [&](auto add) {
        // Copies, which no store to C can change, stay in registers.
        const Index rows = m;
        const Factor<T> factor = alpha;
        for (Index i = 0; i < rows; ++i) add(i, factor);
    });
}

// The sum of term(p) over some positions: whole groups of four in four partial sums, ((s0 + s1) + s2) + s3,
// and then the rest one by one. The terms are Values and are formed in ascending order, so `term` may store
// as well.
template <class Term>
VTR_INLINE auto four_way_sum(Interval positions, Term term) {
    using Row = decltype(term(0));
    Row sum = Row::zero();
    Index p = positions.first;
    if (p + 4 <= positions.end) {
        Row s1 = sum, s2 = sum, s3 = sum;
        do {
            sum += term(p);
            s1 += term(p + 1);
            s2 += term(p + 2);
            s3 += term(p + 3);
            p = opaque(p + 4);
        } while (p < positions.end - 3);
        sum = ((sum + s1) + s2) + s3;
    }
    for (; p < positions.end; ++p) sum += term(p);
    return sum;
}

}  // namespace vtr::sparse
